// The player's variables about an icon that need no running engine, and what an interaction's typed text holds.
#include "player/core/str.h"
#include "player/script/language/code.h"
#include "player/script/functions/functions.h"
#include "player/script/functions/text_parts.h"
#include "player/script/functions/text_pattern.h"
#include "player/script/language/variable_table.h"
#include "player/store/icons/node_record.h"

namespace player {

namespace {

constexpr uint16_t kIconItself = 8374;  // has no name
constexpr uint16_t kAttachedCalculation = 1001;

ScriptValue CalcText(const VariableCall& call) {
    return StrCrLfToCr(ExprDecompile(call.icon, WorldGetNodeItemPtr(call.icon, kAttachedCalculation)));
}

std::string EntryText(NodeId interaction) {
    const VariablePlace* place = GetScriptHost().FindPlace(interaction, interaction, VariableId("EntryText"));
    return place == nullptr ? std::string() : ValueToString(place->value);
}

template <int kNumber>
ScriptValue EntryNumber(const VariableCall& call) {
    std::string text = EntryText(call.icon);
    std::string_view rest = text, number;
    for (int i = 0; i < kNumber; ++i) number = NextNumber(rest);
    return number;
}

// Each row: a variable and the expression for its value.
#define VARIABLE(name, expression)                                                           \
    {                                                                                        \
        VariableId(name), [](const VariableCall& call) -> ScriptValue { return expression; } \
    }

constexpr VariableHandler kVariables[] = {
    {VariableId("RootIcon"), [](const VariableCall&) -> ScriptValue { return MakeId(kPieceSlot, 1); }},
    {kIconItself, [](const VariableCall& call) -> ScriptValue { return call.icon; }},
    VARIABLE("IconID", call.icon),
    VARIABLE("IconTitle", GetIconTitle(call.icon)),
    {VariableId("CalcText"), CalcText},

    {VariableId("NumEntry"), EntryNumber<1>},
    {VariableId("NumEntry2"), EntryNumber<2>},
    {VariableId("NumEntry3"), EntryNumber<3>},
    VARIABLE("NumCount", TextNumberCount(EntryText(call.icon))),
    VARIABLE("WordCount", TextWordCount(EntryText(call.icon))),
    VARIABLE("CharCount", StrLenChars(EntryText(call.icon))),
};

#undef VARIABLE

}  // namespace

void StartIconVariables() { SetVariableHandlers(kVariables); }

}  // namespace player
