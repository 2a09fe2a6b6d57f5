// The player's variables about files and folders, the outcome of file functions, and the learner's name.
#include <algorithm>

#include "platform/system/codepage.h"
#include "player/core/resources.h"
#include "player/script/functions/functions.h"
#include "player/script/functions/text_pattern.h"
#include "player/script/language/variable_table.h"
#include "player/store/files/file_layer.h"
#include "player/store/icons/node_record.h"
#include "player/store/pieces/piece_file.h"
#include "player/store/records/record_store.h"

namespace player {

namespace {

constexpr int kUntitled = 1508;
constexpr uint32_t kLargestInteger = 0x7FFFFFFF;

std::string startFolder;

ScriptValue FileName() {
    return WorldSlotIsUntitled(kPieceSlot) ? LoadResString(kUntitled) : PieceFile().GetName();
}

ScriptValue FileSize() {
    auto size = GetFileSizeBySpec(PieceFile());
    return size ? *size : 0;
}

ScriptValue DiskBytes() {
    return PieceIsOpen() ? std::min(GetRecordStoreEnd(kPieceSlot), kLargestInteger) : 0;
}

ScriptValue IoMessage() {
    return FileErrorText(static_cast<ErrorCode>(ValueToInteger(GetKeptVariable(VariableId("IOStatus")))));
}

// A setting of the piece, until a script assigns another one. It is a bit of the root icon's type area.
template <uint16_t kBit>
ScriptValue GetFileSetting(const VariableCall& call) {
    constexpr uint16_t kSettings = 0x20A;
    ScriptValue kept = GetKeptVariable(call.id);
    return kept.IsCleared() ? ScriptValue(NodeGetProperty(MakeId(kPieceSlot, 1), kSettings, kBit)) : kept;
}
void SetFileSetting(const VariableCall& call, const ScriptValue& value) { KeepVariable(call.id, value); }

// "Miller, ann b." is called Ann.
void SetUserName(const VariableCall&, const ScriptValue& value) {
    ValueText name(value);
    std::string_view rest = name.view().substr(name.view().find(',') + 1);
    std::string first(NextWord(rest));
    if (!first.empty()) first[0] = static_cast<char>(platform::AnsiUpper(static_cast<uint8_t>(first[0])));
    KeepVariable(VariableId("FirstName"), first);
}

// Each row: a variable and the expression for its value.
#define VARIABLE(name, expression)                                                      \
    {                                                                                   \
        VariableId(name), [](const VariableCall&) -> ScriptValue { return expression; } \
    }

constexpr VariableHandler kVariables[] = {
    VARIABLE("FileTitle", GetPieceTitle()),
    VARIABLE("FileName", FileName()),
    VARIABLE("FileSize", FileSize()),
    VARIABLE("DiskBytes", DiskBytes()),
    VARIABLE("FileLocation", PieceFile().GetFolder()),
    VARIABLE("RecordsLocation", RecordsFolder()),
    VARIABLE("OrigWorkingDirectory", startFolder),
    VARIABLE("IOMessage", IoMessage()),

    {VariableId("PathType"), GetFileSetting<0x780>, SetFileSetting},
    {VariableId("FileNameType"), GetFileSetting<0x640>, SetFileSetting},
    {VariableId("UserName"), nullptr, SetUserName},
};

#undef VARIABLE

}  // namespace

void StartFileVariables() {
    startFolder = GetDriveCurrentFolder().GetFolder();
    SetVariableHandlers(kVariables);
}

}  // namespace player
