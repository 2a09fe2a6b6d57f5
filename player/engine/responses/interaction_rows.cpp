// What scripts may ask of interactions, their responses and the last click.
#include "platform/system/clock.h"
#include "player/core/str.h"
#include "player/engine/responses/clicks.h"
#include "player/engine/responses/entry_field.h"
#include "player/engine/responses/response_areas.h"
#include "player/engine/responses/response_handlers.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/misc_state.h"
#include "player/engine/state/timing.h"
#include "player/script/language/function_table.h"
#include "player/script/language/variable_table.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

// --- Responses ---

int32_t TimesMatched(NodeId response) {
    return static_cast<int32_t>(IconRunStateGet(response, IconField::kTimesTaken));
}
// Only a judgement of kCorrect counts here; a response with another judgement is not correct, even
// if it is not wrong either.
bool IsCorrect(NodeId response) { return Setting(response, kResponseJudgement) == Judgement::kCorrect; }

// Counts responses, not matches: one that was taken five times adds 1, as the comparison gives a
// bool. Without a judgement every matched response counts. The callback returns true for each
// child, so that the walk never ends early.
int32_t CountMatched(NodeId interaction, std::optional<Judgement> judgement = std::nullopt) {
    int32_t count = 0;
    NodeForEachChild(interaction, NodeWalk::kChildren, [&](NodeId response) {
        count +=
            TimesMatched(response) != 0 && (!judgement || Setting(response, kResponseJudgement) == judgement);
        return true;
    });
    return count;
}

// The walk stops at the first correct response that has not been matched and hands back its id, so
// 0 means that none is left. An interaction without correct responses therefore counts as all
// matched, and so does one outside kPieceSlot, whose responses are not looked at.
bool AllCorrectMatched(NodeId interaction) {
    auto isSettled = [](NodeId response) { return !IsCorrect(response) || TimesMatched(response) != 0; };
    return SlotOf(interaction) != kPieceSlot ||
           NodeForEachChild(interaction, NodeWalk::kChildren, isSettled) == 0;
}

// The callback returns false for a correct response, which ends the walk there and makes that
// response the result. It is 0 when none is correct, and both callers test for that.
NodeId FirstCorrect(NodeId interaction) {
    return NodeForEachChild(interaction, NodeWalk::kChildren,
                            [](NodeId response) { return !IsCorrect(response); });
}

// Only the first alternative of the title is the answer: "Paris|paris" gives "Paris". Without a
// correct response the result is an empty text.
ScriptValue CorrectAnswer(const VariableCall& call) {
    NodeId response = FirstCorrect(call.icon);
    std::string title = response != 0 ? GetIconTitle(response) : std::string();
    return title.substr(0, StrFindChar(title, '|'));
}

// The position among the branches of the same response that CorrectAnswer names; 0 when there is
// none.
ScriptValue CorrectChoice(const VariableCall& call) {
    NodeId response = FirstCorrect(call.icon);
    return response != 0 ? NodeBranchPosition(response) : 0;
}

// The stored id is checked before its title is read; when it is not valid the script gets an empty
// text.
ScriptValue ObjectMatched(const VariableCall& call) {
    NodeId icon = BranchDataOf(call.icon).matchedObject;
    return NodeIsValid(icon) ? GetIconTitle(icon) : std::string();
}

// Scripts number the branches otherwise than icons do. The table leads both ways.
constexpr int32_t kBranchPaths[] = {2, 1, 0, 3};

// The table swaps 0 and 2 and leaves 1 and 3 as they are, so it is its own inverse and serves
// reading and writing alike. That must stay so if it is changed. A path outside 0 to 3 is ignored,
// as it would index past the table. The new branch goes into the run state of the response.
void SetBranchPath(NodeId response, int32_t path) {
    if (path < 0 || path >= std::ssize(kBranchPaths)) return;
    IconRunStateSet(response, IconField::kBranchKind, static_cast<unsigned>(kBranchPaths[path]));
}

// What is on display decides first. A response that is not shown falls back on the rectangle of
// its icon, except a button, which then has an empty one.
Rect ShownArea(NodeId icon) {
    std::optional<Rect> area = GetIconObjectRect(ObjectKind::kResponse, icon);
    if (!area && NodeGetKind(icon) != kButtonResponse) area = IconGetRect(icon);
    return area.value_or(Rect());
}

// Scripts get times in seconds, with fractions: 1500 ms becomes 1.5.
double Seconds(uint32_t milliseconds) { return milliseconds * 0.001; }

// What call.icon stands for depends on the row: the rows on tries and choices expect the
// interaction, those from ChoiceNumber to ResponseHeight a response, which is why PreviousMatch
// asks the parent for its data. PresetEntry can only be assigned, and clears its flag whatever the
// value is. ClickSeconds counts from the start time of the performance state while there has been
// no click.
constexpr VariableHandler kVariables[] = {
    ASSIGNABLE_ROW("EntryText", EntryTextOf(call.icon), SetEntryTextItem(call.icon, value.text())),
    {VariableId("PresetEntry"), nullptr,
     [](const VariableCall&, const ScriptValue&) { ExecMiscSetFlag(false); }},
    ASSIGNABLE_ROW("ForceCaps", int32_t{BranchDataOf(call.icon).forceCaps},
                   ChangeBranchData(call.icon).forceCaps = ValueIsTrue(value)),

    VARIABLE_ROW("Tries", static_cast<int32_t>(BranchDataOf(call.icon).count)),
    VARIABLE_ROW("TimeInInteraction", Seconds(TimerElapsed(BranchDataOf(call.icon).timeInIcon))),
    VARIABLE_ROW("ResponseTime", Seconds(BranchDataOf(call.icon).timeOfLastTry)),
    VARIABLE_ROW("ResponseStatus", int32_t{BranchDataOf(call.icon).status}),
    VARIABLE_ROW("ChoiceCount", NodeCountBranch2(call.icon)),
    VARIABLE_ROW("ChoicesMatched", CountMatched(call.icon)),
    VARIABLE_ROW("CorrectChoicesMatched", CountMatched(call.icon, Judgement::kCorrect)),
    VARIABLE_ROW("WrongChoicesMatched", CountMatched(call.icon, Judgement::kWrong)),
    VARIABLE_ROW("AllCorrectMatched", int32_t{AllCorrectMatched(call.icon)}),
    {VariableId("Correct"), CorrectAnswer},
    {VariableId("CorrectChoice"), CorrectChoice},
    {VariableId("ObjectMatched"), ObjectMatched},

    VARIABLE_ROW("ChoiceNumber", NodeBranchPosition(call.icon)),
    VARIABLE_ROW("MatchedIconTitle", GetIconTitle(call.icon)),
    VARIABLE_ROW("ResponseType", NodeGetKind(call.icon) - 1),
    VARIABLE_ROW("TimesMatched", TimesMatched(call.icon)),
    VARIABLE_ROW("MatchedEver", static_cast<int32_t>(IconRunStateGet(call.icon, IconField::kLeft))),
    VARIABLE_ROW("PreviousMatch", int32_t{BranchDataOf(NodeGetParent(call.icon)).value == call.icon}),
    ASSIGNABLE_ROW("BranchPath", kBranchPaths[static_cast<size_t>(ResponseBranchOf(call.icon))],
                   SetBranchPath(call.icon, ValueToInteger(value))),
    VARIABLE_ROW("ResponseLeft", int32_t{ShownArea(call.icon).left}),
    VARIABLE_ROW("ResponseTop", int32_t{ShownArea(call.icon).top}),
    VARIABLE_ROW("ResponseWidth", ShownArea(call.icon).width()),
    VARIABLE_ROW("ResponseHeight", ShownArea(call.icon).height()),

    VARIABLE_ROW("ClickX", int32_t{ClickGetPoints().point.x}),
    VARIABLE_ROW("ClickY", int32_t{ClickGetPoints().point.y}),
    VARIABLE_ROW("DoubleClick", int32_t{ClickGetPoints().isDouble}),
    VARIABLE_ROW("ClickSeconds",
                 Seconds(platform::ClockMs() - ClickGetPoints().time.value_or(GetPerfState().startedAt))),
};

// --- Giving a hot object or a target area its object ---

ScriptValue SetResponseObject(const CallArguments& arguments, int32_t whenMisused) {
    // The two functions differ in their answer to a wrong number or type of arguments:
    // SetHotObject gives 0 and SetTargetObject gives 1. The results further down are the same for
    // both.
    if (arguments.count() != 2 || !arguments[0].IsInteger() || !arguments[1].IsInteger()) return whenMisused;
    auto response = static_cast<NodeId>(arguments.Integer(0)),
         icon = static_cast<NodeId>(arguments.Integer(1));
    bool isTarget = NodeGetKind(response) == kTargetAreaResponse;
    // A first argument that is no response of the two kinds changes nothing and still gives 1, so
    // a script cannot tell this from success.
    if (!NodeParentIsType4(response) || (!isTarget && NodeGetKind(response) != kHotObjectResponse)) return 1;
    bool displays = NodeTypeHasDisplay(NodeGetType(icon));
    // Only an icon that has a display, or one that runs a script, can be the object. The second
    // sort is found by its function picture, hence the other ObjectKind below.
    if (!NodeIsValid(icon) || (!displays && !Setting(icon, kIconRunsScript))) return 0;

    ObjectKind kind = displays ? ObjectKind::kDisplay : ObjectKind::kFunctionPicture;
    // The entry is four bytes: the icon's number, then the object kind, 16 bits each.
    ByteWriter entry;
    entry.U16(NumberOf(icon));
    entry.U16(static_cast<uint16_t>(kind));
    // Stored before anything else is touched: when this fails, neither the movable setting nor the
    // area of the response has changed.
    if (WorldSetNodeItemData(response, isTarget ? kDropObjectItem : kHotObjectsItem, entry.bytes()) !=
        ErrorCode::kOk) {
        return 0;
    }
    // An object that can never be moved could not be dropped on its target, so it becomes freely
    // movable, in its setting and in the run state. Any other way of moving is kept.
    if (isTarget && displays && Setting(icon, kDisplayMovable) == Movable::kNever) {
        SetSetting(icon, kDisplayMovable, Movable::kFreely);
        IconRunStateSet(icon, IconField::kMovable, 1);
    }
    // A hot object's response takes over the rectangle where its object is shown now, as four
    // 16-bit edges. If the object is not on display, the response keeps the area that it had.
    if (std::optional<Rect> shown = GetIconObjectRect(kind, icon); shown && !isTarget) {
        ByteWriter area;
        for (int16_t edge : {shown->left, shown->top, shown->right, shown->bottom}) area.I16(edge);
        NodeWriteData(response, kResponseAreaData, area.bytes());
    }
    return 1;
}

// The last argument is the result for misuse, the one thing in which the two rows differ.
constexpr FunctionHandler kFunctions[] = {
    FUNCTION_ROW("SetHotObject", SetResponseObject(arguments, 0)),
    FUNCTION_ROW("SetTargetObject", SetResponseObject(arguments, 1)),
};

}  // namespace

void StartInteractionRows() {
    SetVariableHandlers(kVariables);
    SetFunctionHandlers(kFunctions);
}

}  // namespace player
