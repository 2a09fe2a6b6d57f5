// Files and folders for scripts, and texts from the internet. Each function leaves its result code in IOStatus.
//
// Scripts name files as they like: bare names lie in the piece's folder, but those of files to delete and of folders
// to make in the folder of the learner's records.
#include <algorithm>

#include "platform/system/codepage.h"
#include "player/core/net_profile.h"
#include "player/core/str.h"
#include "player/script/functions/functions.h"
#include "player/script/language/function_table.h"
#include "player/script/language/variable_table.h"
#include "player/script/values/symbols.h"
#include "player/store/files/file_layer.h"
#include "player/store/files/path_text.h"
#include "player/store/files/url_text.h"
#include "player/store/pieces/piece_file.h"

namespace player {

namespace {

constexpr size_t kFileTextLimit = 30000;     // bytes that are read of a file
constexpr size_t kAddressTextLimit = 32000;  // and of an internet text
constexpr size_t kAddressLimit = 2047;       // characters of an address
constexpr uint8_t kOldFileEnd = 26;          // Ctrl-Z, behind the text of some old files

AddressReader readAddress = nullptr;

int32_t SetIoStatus(ErrorCode error) {
    KeepVariable(VariableId("IOStatus"), Number(error));
    return Number(error);
}

ScriptValue NoText(ErrorCode error) {
    SetIoStatus(error);
    return "";
}

// Text from outside: it ends at a zero, its lines end with a carriage return.
std::string ScriptText(std::string text) {
    text.resize(std::min(text.find('\0'), text.size()));
    return StrCrLfToCr(text, true);
}

// --- Reading ---

ScriptValue ReadTextAt(const std::string& address) {
    if (address.size() > kAddressLimit) return NoText(ErrorCode::kInvalidName);
    std::optional<std::string> text =
        readAddress == nullptr ? std::nullopt : readAddress(address, kAddressTextLimit);
    if (!text) return NoText(ErrorCode::kShortRead);
    SetIoStatus(ErrorCode::kOk);
    return ScriptText(std::move(*text));
}

ScriptValue ReadURL(const CallArguments& arguments) {
    std::string address(arguments.Text(0));
    return ClassifyUrl(address, kMediaSchemes) ? ReadTextAt(address) : NoText(ErrorCode::kInvalidName);
}

ScriptValue ReadExtFile(const CallArguments& arguments) {
    std::string path = NormalizePathText(arguments.Text(0));
    if (ClassifyUrl(path, kMediaSchemes)) return ReadTextAt(path);
    FolderVisit visit(PieceFile());
    FileSpec spec(path);
    if (auto found = FindReadableFile(spec)) spec = *found;
    // Scripts test for one code, whether the file, its folder or its drive is missing.
    if (auto size = GetFileSizeBySpec(spec); !size && size.error() == ErrorCode::kNoSuchFile)
        return NoText(size.error());
    OpenedFile file = OpenFileSpec(spec, FileMode::kRead);
    if (!file) return NoText(file.error());
    Bytes bytes(static_cast<size_t>(std::min<uint64_t>((*file)->size(), kFileTextLimit)));
    auto count = (*file)->ReadAt(0, bytes);
    if (!count) return NoText(count.error());
    SetIoStatus(ErrorCode::kOk);
    return ScriptText({bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(*count)});
}

// --- Writing ---

Bytes FileText(std::string_view text) {
    Bytes bytes;
    for (char c : text) {
        bytes.push_back(static_cast<uint8_t>(c));
        if (c == '\r') bytes.push_back('\n');
    }
    return bytes;
}

// Of the disk that the file will lie on; a bare name asks for that of the records.
ErrorCode CheckDisk(const FileSpec& spec) {
    if (!FileSpecIsValid(spec)) return ErrorCode::kInvalidName;
    bool isBare = spec.GetFolder().empty() && spec.GetDrive().empty();
    return CheckWritableMedium(isBare ? FileSpec::OfFolder(RecordsFolder()) : spec, false, false);
}

// The old text stays until the new one is whole.
ErrorCode WriteText(const FileSpec& spec, std::string_view text) {
    ErrorCode error = CheckDisk(spec);
    if (error == ErrorCode::kOk) error = MakeFolderPath(spec);
    return error == ErrorCode::kOk ? CodeOf(platform::ReplaceFile(spec.Path(), FileText(text))) : error;
}

// A new file is made only where there is none: one that cannot be opened is somebody's.
ErrorCode AppendText(const FileSpec& spec, std::string_view text) {
    if (ErrorCode error = CheckDisk(spec); error != ErrorCode::kOk) return error;
    OpenedFile file = OpenFileSpec(spec, FileMode::kReadWrite);
    if (!file && (file.error() == ErrorCode::kNoSuchFile || file.error() == ErrorCode::kNoSuchPath)) {
        ErrorCode error = CreateEmptyFile(spec, Existing::kKeep);
        // Another learner may have made it just now.
        if (error != ErrorCode::kOk && error != ErrorCode::kFileExists) return error;
        file = OpenFileSpec(spec, FileMode::kReadWrite);
    }
    if (!file) return file.error();
    uint64_t end = (*file)->size();
    uint8_t last = 0;
    if (end > 0) {
        if (auto count = (*file)->ReadAt(end - 1, {&last, 1}); !count) return count.error();
    }
    return (*file)->WriteAt(last == kOldFileEnd ? end - 1 : end, FileText(text));
}

template <ErrorCode (*kWrite)(const FileSpec&, std::string_view)>
ScriptValue WriteFile(const CallArguments& arguments) {
    FolderVisit visit(PieceFile());
    return SetIoStatus(kWrite(FileSpec(NormalizePathText(arguments.Text(0))), arguments.Text(1)));
}

// --- Files as a whole ---

// A path, or the name of something in the records folder; empty for what names neither.
std::string PathInRecordsFolder(std::string_view name) {
    std::string path = NormalizePathText(name);
    if (platform::AnsiFind(path, "\\/:") != std::string::npos) return path;
    if (path.empty() || path == "." || path == "..") return {};
    FileSpec folder = FileSpec::OfFolder(RecordsFolder());
    return folder.GetFolder() + path;
}

ScriptValue DeleteFile(const CallArguments& arguments) {
    FolderVisit visit(PieceFile());
    std::string path = PathInRecordsFolder(arguments.Text(0));
    return SetIoStatus(path.empty() ? ErrorCode::kInvalidName : DeleteFileSpec(FileSpec(path)));
}

ScriptValue CreateFolder(const CallArguments& arguments) {
    FolderVisit visit(PieceFile());
    std::string path = PathInRecordsFolder(arguments.Text(0));
    return SetIoStatus(path.empty() ? ErrorCode::kInvalidName : MakeFolderPath(FileSpec::OfFolder(path)));
}

// What the new name leaves out, folder or name, it has from the old one.
ErrorCode Rename(const FileSpec& from, FileSpec to) {
    if (from.empty() || to.empty()) return ErrorCode::kInvalidName;
    if (ErrorCode error = CheckDisk(to); error != ErrorCode::kOk) return error;
    if (to.GetFolder().empty() && to.GetDrive().empty()) to.SetFolder(from.GetFolder());
    if (to.GetName().empty()) {
        if (ErrorCode error = to.SetName(from.GetName()); error != ErrorCode::kOk) return error;
    }
    return MoveFileSpec(from, to);
}

ScriptValue RenameFile(const CallArguments& arguments) {
    FolderVisit visit(PieceFile());
    return SetIoStatus(Rename(FileSpec(NormalizePathText(arguments.Text(0))),
                              FileSpec(NormalizePathText(arguments.Text(1)))));
}

ScriptValue Catalog(const CallArguments& arguments) {
    FolderVisit visit(PieceFile());
    std::string_view options = arguments.Text(1);
    bool wantsFiles = !arguments.Has(1) || options.find_first_of("fF") != options.npos;
    bool wantsFolders = !arguments.Has(1) || options.find_first_of("dD") != options.npos;
    FileSpec folder = FileSpec::OfFolder(NormalizePathText(arguments.Text(0)));
    if (!FileSpecIsValid(folder)) return NoText(ErrorCode::kInvalidName);
    if (!DriveIsReady(folder)) return NoText(ErrorCode::kNoSuchFile);
    auto entries = FindInFolder(folder);
    if (!entries) return NoText(entries.error());
    SetIoStatus(ErrorCode::kOk);
    std::string names;
    for (const FolderMatch& entry : *entries) {
        if (entry.name.starts_with('.') || !(entry.isFolder ? wantsFolders : wantsFiles)) continue;
        if (!names.empty()) names += '\r';
        names += entry.name;
    }
    return names;
}

ScriptValue FileType(const CallArguments& arguments) {
    FolderVisit visit(PieceFile());
    return static_cast<int>(ClassifyFileType(FileSpec(NormalizePathText(arguments.Text(0)))));
}

// --- The bandwidth profile ---

// A number, or one of three symbols.
std::optional<NetProfKind> KindOfTransfer(const CallArguments& arguments) {
    constexpr std::pair<std::string_view, NetProfKind> kNamed[] = {{"piece", NetProfKind::kFileRead},
                                                                   {"external", NetProfKind::kUrlTransfer},
                                                                   {"plugin", NetProfKind::kPluginTransfer}};
    if (!arguments.Has(0) || arguments[0].IsInteger()) return static_cast<NetProfKind>(arguments.Integer(0));
    const std::string_view symbol = SymbolToString(ValueToSymbol(arguments[0]));
    for (const auto& [name, kind] : kNamed) {
        if (StrCompareNoCase(symbol, name) == 0) return kind;
    }
    return {};
}

ScriptValue Bandwidth(const CallArguments& arguments) {
    const std::optional<NetProfKind> kind = KindOfTransfer(arguments);
    return kind ? NetProfGetStat(*kind, static_cast<NetProfStat>(arguments.Integer(1))) : 0;
}

ScriptValue ResetBandwidth(const CallArguments& arguments) {
    const std::optional<NetProfKind> kind = KindOfTransfer(arguments);
    if (kind && NetProfGetStat(*kind, NetProfStat::kBandwidth) != 0) NetProfResetKind(*kind);
    return 0;
}

// --- The network of old: these answer as a player without a browser does ---

ScriptValue PostURL(const CallArguments&) { return NoText(ErrorCode::kOk); }

ScriptValue NetLastModDate(const CallArguments& arguments) {
    SetIoStatus(ErrorCode::kOk);
    return arguments.Integer(2) == 1 ? ScriptValue(-1.0) : ScriptValue("");
}

template <int kAnswer>
ScriptValue Always(const CallArguments&) {
    return kAnswer;
}
ScriptValue Nothing(const CallArguments&) { return ""; }

constexpr FunctionHandler kHandlers[] = {
    {FunctionId("ReadExtFile"), ReadExtFile},
    {FunctionId("WriteExtFile"), WriteFile<WriteText>},
    {FunctionId("AppendExtFile"), WriteFile<AppendText>},
    {FunctionId("DeleteFile"), DeleteFile},
    {FunctionId("CreateFolder"), CreateFolder},
    {FunctionId("RenameFile"), RenameFile},
    {FunctionId("Catalog"), Catalog},
    {FunctionId("FileType"), FileType},

    {FunctionId("ReadURL"), ReadURL},
    {FunctionId("Bandwidth"), Bandwidth},
    {FunctionId("ResetBandwidth"), ResetBandwidth},
    {FunctionId("PostURL"), PostURL},
    {FunctionId("GoToNetPage"), Always<0>},
    {FunctionId("NetDownload"), Nothing},
    {FunctionId("NetDownloadBackground"), Always<0>},
    {FunctionId("NetDownloadName"), Nothing},
    {FunctionId("NetAbort"), Always<0>},
    {FunctionId("NetPercentDone"), Always<100>},
    {FunctionId("NetError"), Always<-15>},
    {FunctionId("NetFileSize"), Always<-1>},
    {FunctionId(""), Always<-1>},  // a second NetFileSize that scripts cannot name
    {FunctionId("NetLastModDate"), NetLastModDate},
    {FunctionId("SurgewellStatus"), [](const CallArguments&) -> ScriptValue { return "Runtime enabled"; }},
    {FunctionId("TestPlatform"),
     [](const CallArguments& arguments) { return arguments.Has(2) ? arguments.Take(2) : ScriptValue(0); }},
};

}  // namespace

void SetAddressReader(AddressReader reader) { readAddress = reader; }

void StartFileFunctions() { SetFunctionHandlers(kHandlers); }

}  // namespace player
