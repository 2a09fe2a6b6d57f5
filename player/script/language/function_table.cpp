/*
 * Keeps one handler per function, in a table parallel to kSysFuncTable, and answers the compiler's
 * questions from the rows. SetFunctionHandlers must fill the table before scripts run; CallSysFunc
 * then converts the arguments by the row's signature and calls the handler. In a signature a
 * capital letter is a required argument, a small one an optional argument, and a final dot repeats
 * the letter before it.
 */
#include "player/script/language/function_table.h"

#include "player/core/internal_error.h"
#include "player/script/values/name_index.h"

namespace player {

namespace {

SysFuncHandler handlers[kSysFuncCount];

// Does not check the id, so callers must pass one for which IsSysFunc holds.
const SysFuncEntry& RowOf(uint16_t id) { return kSysFuncTable[id - kFirstSysFunc]; }

constexpr ValueType TypeOfLetter(char letter) {
    switch (letter | 0x20) {
        case 'l': return ValueType::kInteger;
        case 'n': return ValueType::kNumber;
        case 'r': return ValueType::kReal;
        case 's': return ValueType::kString;
        case 'y': return ValueType::kSymbol;
        case 'q': return ValueType::kRect;
        case 't': return ValueType::kPoint;
        case 'o': return ValueType::kLinearList;
        case 'p': return ValueType::kPropertyList;
        case 'v': return ValueType::kReference;
        default: return ValueType::kAny;
    }
}

// Stays on the last letter once it is reached: with "Sn." the first argument is converted as S and
// each later one as n. Numbers of either kind fit N, and references are left alone so that the
// handler can see which variable was named.
void ConvertArguments(std::string_view signature, std::span<ScriptValue> arguments) {
    if (signature.empty()) return;
    size_t letter = 0;
    for (ScriptValue& argument : arguments) {
        ValueType type = TypeOfLetter(signature[letter]);
        bool fits = type == argument.type() || type == ValueType::kAny || type == ValueType::kReference ||
                    (type == ValueType::kNumber && argument.IsNumber());
        if (!fits) ValueConvert(argument, type);
        if (letter + 1 < signature.size() && signature[letter + 1] != '.') ++letter;
    }
}

// Functions that are there for old pieces only, and Test, which the compiler handles itself.
bool AnswersNothing(uint16_t id) {
    constexpr uint16_t kOthers[] = {FunctionId("NBF__"),          FunctionId("InfoWindRect"),
                                    FunctionId("InfoWindFull"),   FunctionId("KillTrigger"),
                                    FunctionId("SetVideoDevice"), FunctionId("Test")};
    return RowOf(id).category == FunctionGroup::kAbsent || std::ranges::count(kOthers, id) != 0;
}

}  // namespace

const ScriptValue CallArguments::kMissing;

void SetFunctionHandlers(std::span<const FunctionHandler> list) {
    for (const FunctionHandler& entry : list) handlers[entry.id - kFirstSysFunc] = entry.handler;
}

bool SysFuncHasHandler(uint16_t id) {
    return IsSysFunc(id) && (handlers[id - kFirstSysFunc] != nullptr || AnswersNothing(id));
}

ScriptValue CallSysFunc(NodeId icon, uint16_t id, std::span<ScriptValue> arguments) {
    if (!IsSysFunc(id)) return {};
    SysFuncHandler handler = handlers[id - kFirstSysFunc];
    if (handler == nullptr) {
        if (!AnswersNothing(id)) ReportInternalError("function", id);
        // The integer 0, unlike the empty value for an id outside the table.
        return 0;
    }
    ConvertArguments(RowOf(id).signature, arguments);
    return handler(CallArguments(icon, arguments));
}

uint16_t FindSysFuncByName(std::string_view name) {
    static const NameIndex index(kSysFuncTable, kFirstSysFunc);
    return index.Find(name);
}

ScriptError CheckSysFuncName(std::string_view name, uint16_t& id) {
    id = 0;
    if (name.size() > kNameLimit) return ScriptError::kNameTooLong;
    id = FindSysFuncByName(name);
    if (id == 0) return ScriptError::kUnknownFunction;
    if (RowOf(id).category == FunctionGroup::kReserved) return ScriptError::kReservedWord;
    // Reads as unknown to the script's author, though the id is already set for the caller.
    if (RowOf(id).category == FunctionGroup::kAbsent) return ScriptError::kUnknownFunction;
    return ScriptError::kNone;
}

std::string_view GetSysFuncName(uint16_t id) { return IsSysFunc(id) ? RowOf(id).name : std::string_view(); }

int SysFuncMinArgs(uint16_t id) {
    int count = 0;
    for (char letter : RowOf(id).signature) {
        // Required letters come first, so the first other sign ends the count: "SLn." needs 2.
        if (letter < 'A' || letter > 'Z') break;
        ++count;
    }
    return count;
}

int SysFuncMaxArgs(uint16_t id) {
    std::string_view signature = RowOf(id).signature;
    return signature.ends_with('.') ? kNoArgumentLimit : static_cast<int>(signature.size());
}

ValueType SysFuncArgType(uint16_t id, int argument) {
    std::string_view signature = RowOf(id).signature;
    if (argument >= SysFuncMaxArgs(id)) return ValueType::kNone;
    // For "Sn." last is 1, so argument 5 has the type of n. An empty signature has returned above,
    // before the subtraction could wrap around.
    size_t last = signature.ends_with('.') ? signature.size() - 2 : signature.size() - 1;
    return TypeOfLetter(signature[std::min(static_cast<size_t>(argument), last)]);
}

bool SysFuncHasFlag(uint16_t id, uint16_t mask) { return IsSysFunc(id) && (RowOf(id).flags & mask) != 0; }

}  // namespace player
