// The player's variables about an icon that need no running engine, and what an interaction's typed text holds.
#include "player/core/str.h"
#include "player/script/language/code.h"
#include "player/script/language/variable_table.h"
#include "player/script/values/text_parts.h"
#include "player/script/values/text_pattern.h"
#include "player/script/variables/player_variables.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

ScriptValue CalcText(const VariableCall& call) {
    // The text is rebuilt from the stored code at each reading, then its line ends are shortened
    // to a single CR.
    return StrCrLfToCr(ExprDecompile(call.icon, WorldGetNodeItemPtr(call.icon, kScriptItem)));
}

void SetMentorixId(NodeId icon, std::string_view id) {
    ByteWriter item;
    // The item is stored with a closing zero, which ZeroEnded adds.
    item.ZeroEnded(id);
    static_cast<void>(WorldSetNodeItemData(icon, kMentorixIdItem, item.bytes()));
}

std::string EntryText(NodeId interaction) {
    const VariablePlace* place = GetScriptHost().FindPlace(interaction, interaction, VariableId("EntryText"));
    // An interaction without a place for EntryText counts as having an empty entry, so the numbers
    // and counts below need no case of their own.
    return place == nullptr ? std::string() : ValueToString(place->value);
}

template <int kNumber>
ScriptValue EntryNumber(const VariableCall& call) {
    std::string text = EntryText(call.icon);
    std::string_view rest = text, number;
    // Each call goes on in rest where the one before stopped, and only the last result is kept.
    // For "3 of 12", EntryNumber<2> passes over 3 and returns 12. Both views look into text, which
    // therefore has to stay until the end.
    for (int i = 0; i < kNumber; ++i) number = NextNumber(rest);
    return number;
}

constexpr VariableHandler kVariables[] = {
    VARIABLE_ROW("RootIcon", MakeId(kPieceSlot, kPieceRootNumber)),
    {kIconItself, [](const VariableCall& call) -> ScriptValue { return call.icon; }},
    VARIABLE_ROW("IconID", call.icon),
    VARIABLE_ROW("IconTitle", GetIconTitle(call.icon)),
    ASSIGNABLE_ROW("MentorixID",
                   ItemGetString(WorldNodeDataPtr(call.icon), kMentorixIdItem, kItemLengthLimit),
                   SetMentorixId(call.icon, value.text())),
    {VariableId("CalcText"), CalcText},

    {VariableId("NumEntry"), EntryNumber<1>},
    {VariableId("NumEntry2"), EntryNumber<2>},
    {VariableId("NumEntry3"), EntryNumber<3>},
    VARIABLE_ROW("NumCount", TextNumberCount(EntryText(call.icon))),
    VARIABLE_ROW("WordCount", TextWordCount(EntryText(call.icon))),
    VARIABLE_ROW("CharCount", StrLenChars(EntryText(call.icon))),
};

}  // namespace

void StartIconVariables() { SetVariableHandlers(kVariables); }

}  // namespace player
