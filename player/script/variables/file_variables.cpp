// The player's variables about files and folders, the outcome of file functions, and the learner's name.
#include <algorithm>

#include "platform/system/codepage.h"
#include "player/core/settings.h"
#include "player/script/language/variable_table.h"
#include "player/script/values/text_pattern.h"
#include "player/script/variables/player_variables.h"
#include "player/store/files/file_layer.h"
#include "player/store/icons/icon_items.h"
#include "player/store/pieces/piece_file.h"
#include "player/store/records/record_store.h"

namespace player {

namespace {

constexpr NodeId kRoot = MakeId(kPieceSlot, kPieceRootNumber);
constexpr uint32_t kLargestInteger = 0x7FFFFFFF;

std::string startFolder;
std::string recordsFolder;

// A file whose size cannot be found counts as 0.
ScriptValue FileSize() {
    auto size = GetFileSizeBySpec(PieceFile());
    return size ? *size : 0;
}

ScriptValue DiskBytes() {
    // Script integers are signed, so a larger end is held at the top: 3000000000 is reported as
    // 2147483647 and not as a negative number.
    return PieceIsOpen() ? std::min(GetRecordStoreEnd(kPieceSlot), kLargestInteger) : 0;
}

ScriptValue IoMessage() {
    // Worked out from the kept IOStatus at each reading, so the message follows whatever was last
    // stored there.
    return FileErrorText(static_cast<ErrorCode>(ValueToInteger(GetKeptVariable(VariableId("IOStatus")))));
}

// A setting of the piece, until a script assigns another one.
template <const IconSetting<uint16_t>& kSetting>
ScriptValue GetFileSetting(const VariableCall& call) {
    // An assigned value only covers the setting and does not change the piece. Once the kept
    // variable is cleared, the setting shows again.
    ScriptValue kept = GetKeptVariable(call.id);
    return kept.IsCleared() ? ScriptValue(Setting(kRoot, kSetting)) : kept;
}
void SetFileSetting(const VariableCall& call, const ScriptValue& value) { KeepVariable(call.id, value); }

// "Miller, ann b." is called Ann.
void SetUserName(const VariableCall&, const ScriptValue& value) {
    ValueText name(value);
    // Without a comma find() gives npos, and npos + 1 is 0, so the whole text is searched for the
    // first word. With "Miller, ann b." the search starts at " ann b.".
    std::string_view rest = name.view().substr(name.view().find(',') + 1);
    std::string first(NextWord(rest));
    // An empty word has no first character to raise. The cast to uint8_t keeps letters above 127
    // from turning negative.
    if (!first.empty()) first[0] = static_cast<char>(platform::AnsiUpper(static_cast<uint8_t>(first[0])));
    KeepVariable(VariableId("FirstName"), first);
}

// PathType and FileNameType share one setter, which tells them apart by call.id alone.
constexpr VariableHandler kVariables[] = {
    VARIABLE_ROW("FileTitle", GetPieceTitle()),
    VARIABLE_ROW("FileName", GetPieceFileTitle(true)),
    VARIABLE_ROW("FileSize", FileSize()),
    VARIABLE_ROW("DiskBytes", DiskBytes()),
    VARIABLE_ROW("FileLocation", PieceFile().GetFolder()),
    VARIABLE_ROW("RecordsLocation", RecordsFolder()),
    VARIABLE_ROW("OrigWorkingDirectory", startFolder),
    VARIABLE_ROW("SearchPath", GetSearchPath()),
    VARIABLE_ROW("IOMessage", IoMessage()),

    {VariableId("PathType"), GetFileSetting<kPiecePathType>, SetFileSetting},
    {VariableId("FileNameType"), GetFileSetting<kPieceFileNameType>, SetFileSetting},
    {VariableId("UserName"), nullptr, SetUserName},
};

}  // namespace

// A path assigned by a script replaces all the other sources, even if it is empty.
std::string GetSearchPath() {
    ScriptValue assigned = GetKeptVariable(VariableId("SearchPath"));
    if (!assigned.IsCleared()) return ValueToString(assigned);
    constexpr std::string_view kKey = "SearchPath", kGeneral = "Directory";
    const std::string folder = PieceFile().GetFolder(), piece = PieceFile().GetBaseName();
    std::string path;
    // The order of the parts is the order in the path. Empty parts add no separator: "A", "" and
    // "B" give "A;B".
    for (const std::string& part :
         {ItemGetString(WorldNodeDataPtr(kRoot), kSearchPathItem, kItemLengthLimit),
          ReadPieceFolderSetting(piece, kKey), ReadFolderSetting(kKey),
          ReadLessonFolderSetting(folder, piece, kKey), ReadLessonFolderSetting(folder, kGeneral, kKey)}) {
        if (!path.empty() && !part.empty()) path += ';';
        path += part;
    }
    return path;
}

void SetRecordsFolder(std::string folder) { recordsFolder = std::move(folder); }
const std::string& RecordsFolder() { return recordsFolder; }

void StartFileVariables() {
    // Read once, before scripts can ask for it, so OrigWorkingDirectory keeps its value when the
    // current folder changes later.
    startFolder = GetDriveCurrentFolder().GetFolder();
    SetVariableHandlers(kVariables);
}

}  // namespace player
