// The file plug-in: an object by which scripts read and write text files, and the file class under it.
#include <algorithm>
#include <vector>

#include "modlets/common/file_class.h"
#include "modlets/framework/host_services.h"
#include "modlets/framework/modlet.h"
#include "modlets/framework/script_call.h"
#include "modlets/scripting/files/text_file.h"
#include "platform/controls/dialogs.h"
#include "platform/system/codepage.h"
#include "platform/system/paths.h"
#include "zel/services.h"

namespace {

constexpr ZelID kKemtrix = "AD27ED36-000A-ED0C-0000-0800076E489A";

constexpr char kMessageTable[] = R"(modlet kemtrix
new object me -- create a new child instance
-- KEMTRIX --
fileName object me -- return fileName string of the open file
status object me -- return the error code of the last method called
error object me, int error -- return the error string of the error
setFilterMask object me, string mask -- set the filter mask for dialogs
openFile object me, string fileName, int mode -- opens named file. valid modes: 0=r/w 1=r 2=w
closeFile object me -- close the file
displayOpen object me -- displays an open dialog and returns the selected fileName to tarsk
displaySave object me, string title, string defaultFileName -- displays save dialog and returns selected fileName to tarsk
createFile object me, string fileName -- creates a new file called fileName
setPosition object me, int position -- set the file position
getPosition object me -- get the file position
getLength object me -- get the length of the open file
writeChar object me, string theChar -- write a single character (by ASCII code) to the file
writeString object me, string theString -- write a null-terminated string to the file
readChar object me -- read the next character of the file and return it as an ASCII code value
readLine object me -- read the next line of the file (including the next RETURN) and return as a string
readFile object me -- read from current position to EOF and return as a string
readWord object me -- read the next word of the file and return it as a string
readToken object me, string skip, string break -- read the next token and return it as a string
getFinderInfo object me -- get the finder info for the open file (Mac Only)
setFinderInfo object me, string attributes -- set the finder info for the open file (Mac Only)
delete object me -- deletes the open file
+ version modletRef -- display Kemtrix version and build information in the message window
* getOSDirectory -- returns the full path to the Mac System Folder or Windows Directory
)";

// In the order of the table.
enum Method : int32_t {
    kNew,
    kFileName,
    kStatus,
    kError,
    kSetFilterMask,
    kOpenFile,
    kCloseFile,
    kDisplayOpen,
    kDisplaySave,
    kCreateFile,
    kSetPosition,
    kGetPosition,
    kGetLength,
    kWriteChar,
    kWriteString,
    kReadChar,
    kReadLine,
    kReadFile,
    kReadWord,
    kReadToken,
    kGetFinderInfo,
    kSetFinderInfo,
    kDelete,
    kVersion,
    kGetOsDirectory,
};

constexpr size_t kLongestText = 256;  // of masks, titles and sets of characters

// "description,pattern,description,pattern"
std::vector<std::string> FiltersOf(std::string_view mask) {
    if (mask.empty()) return {"All Files", "*.*"};
    std::vector<std::string> filters;
    while (!mask.empty() && mask[0] != ',') {  // an empty item ends the list
        filters.emplace_back(mask.substr(0, mask.find(',')));
        mask.remove_prefix(std::min(filters.back().size() + 1, mask.size()));
    }
    if (filters.size() % 2 != 0) filters.push_back("*.*");
    return filters;
}

struct KemtrixData : HostServices<IZelHostValue, IZelHostDialogs, IZelHostPlayer> {
    using HostServices::HostServices;
    TextFile file;
    std::string filterMask;
    bool isStarted = false;
};

class KemtrixScript final : public ZelInterface<KemtrixScript, IZelMMXScript, KemtrixData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError Call(ZelMMCallInfo* info) override {
        ScriptCall call(data().Service<IZelHostValue>(), *info);
        TextFile& file = data().file;
        const auto text = [&](int32_t index) { return call.Text(index).substr(0, kLongestText); };
        const auto answer = [&](const auto& result) {
            if (result) call.Return(*result);
        };
        // An object that is back after a resume has never heard "new".
        if (info->method == kNew || !data().isStarted) Start();
        switch (info->method) {
            case kFileName: call.Return(file.name()); break;
            case kStatus: call.Return(static_cast<int32_t>(file.status)); break;
            case kError: (void)call.Return(FileStatusText(call.Integer(1))); break;
            case kSetFilterMask: data().filterMask = text(1); break;
            case kOpenFile: Open(std::string(call.Text(1)), call.Integer(2)); break;
            case kCloseFile: file.Close(); break;
            case kDisplayOpen: answer(AskToOpen()); break;
            case kDisplaySave: call.Return(AskToSave(text(1), text(2)).value_or("")); break;
            case kCreateFile: Create(std::string(call.Text(1))); break;
            case kSetPosition:
                file.position = call.Integer(1);
                file.status = FileStatus::kOk;
                break;
            case kGetPosition:
                call.Return(file.position);
                file.status = FileStatus::kOk;
                break;
            case kGetLength: answer(file.Length()); break;
            case kWriteChar:  // of an empty text, its zero
                file.Write(
                    {call.Text(1).data(), std::max<size_t>(platform::AnsiCharLength(call.Text(1), 0), 1)});
                break;
            case kWriteString: file.Write(call.Text(1)); break;
            case kReadChar: answer(file.ReadCharacter()); break;
            case kReadLine: answer(file.ReadToken("", "\r")); break;
            case kReadFile: answer(file.ReadRest()); break;
            case kReadWord: answer(file.ReadToken(" ", " ")); break;
            case kReadToken: answer(file.ReadToken(text(1), text(2))); break;
            case kDelete: file.Delete(); break;
            case kVersion: (void)call.Return("Kemtrix for Marquell 6.0 (1.0.4 Dec  9 1997)"); break;
            case kGetOsDirectory: call.Return(platform::WindowsFolder()); break;
            default: break;  // "new" is done, and files of this machine have no finder info
        }
        return ZelError::kOk;
    }

 private:
    void Start() {
        ZelRef<IZelFile> file;
        (void)ModletCreate(host(), kZelFile, file);
        data().file.Start(std::move(file));
        data().filterMask.clear();
        data().isStarted = true;
    }

    // As the piece finds its files, else as given. The piece's folder is the current one afterwards.
    std::string Locate(const std::string& name) {
        ZelRef<IZelPiece> piece;
        char path[kZelPathSize];
        const bool isFound = !name.empty() && !data().file.isOpen() &&
                             data().Service<IZelHostPlayer>().GetPieceObject(piece.Out()) == ZelError::kOk &&
                             piece->FindFile(name.c_str(), path, kZelPathSize) == ZelError::kOk;
        return isFound ? path : name;
    }

    void Open(const std::string& name, int32_t mode) { data().file.Open(name, Locate(name), mode); }

    void Create(const std::string& name) {
        if (platform::AnsiFind(name, "\\/:") == name.npos)
            Locate(name);  // so it is made where it will be looked for
        data().file.Create(name);
    }

    std::optional<std::string> AskToOpen() { return Ask({}); }

    std::optional<std::string> AskToSave(std::string_view title, std::string_view name) {
        platform::FileDialog dialog;
        dialog.save = dialog.askBeforeOverwriting = dialog.askBeforeCreating = true;
        dialog.title = title;
        dialog.name = name;
        dialog.defaultExtension = "TXT";
        return Ask(std::move(dialog));
    }

    std::optional<std::string> Ask(platform::FileDialog dialog) {
        IZelHostDialogs& dialogs = data().Service<IZelHostDialogs>();
        (void)dialogs.GetHostHandles(nullptr, &dialog.owner);
        dialog.filters = FiltersOf(data().filterMask);
        (void)dialogs.BeginModal(0);
        const bool isChosen = platform::RunFileDialog(dialog) == platform::FileDialogResult::kChosen;
        (void)dialogs.EndModal(0);
        data().file.status = FileStatus::kOk;
        return isChosen ? std::optional(dialog.name) : std::nullopt;
    }
};

void Describe(RegistryWriter& registry) {
    registry.Entry(kKemtrix, IZelMMXScript::kId).Text(kZelKeyMsgTable, kMessageTable);
}

}  // namespace

MODLET_FILE(ZelMakeClass<KemtrixData, KemtrixScript, ModletRegister<Describe>>(kKemtrix, 2),
            PluginFileClass())
