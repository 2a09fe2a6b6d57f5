// Variables about the walk, decisions and time limits, and which icon a variable means.
#include "player/engine/scripting/engine_functions.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/script_host.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

// --- Which icon ---

NodeId IfType(NodeId icon, IconType type) { return NodeGetType(icon) == type ? icon : 0; }

// The icon itself when it hangs on such a container, or the branch that such a container has taken.
NodeId BranchOf(NodeId icon, IconType container) {
    // The container is checked first: an interaction that itself hangs on another interaction
    // gives the branch it has taken, not itself as a branch of the outer one. An icon that fits
    // neither case gives 0.
    if (NodeGetType(icon) == container) return BranchDataOf(icon).value;
    return NodeGetType(NodeGetParent(icon)) == container ? icon : 0;
}

// Code of a library's icon speaks of the icon for which it runs.
NodeId InContext(NodeId icon) {
    NodeId context = RunVariables().VariableContext();
    // Icon 0 counts as outside a library and comes back as 0. A library icon also stays as it is
    // while no context is set.
    bool inLibrary = icon != 0 && NodeIsAncestor(icon, MakeId(SlotOf(icon), kLibraryRootNumber));
    return inLibrary && context != 0 ? context : icon;
}

// For an icon that is named in the script. The context is put in before the type is checked, so
// for library code the type of the icon it runs for decides. An invalid icon or one of the wrong
// type gives 0.
NodeId NamedIcon(VariableOf reference, NodeId icon) {
    if (!NodeIsValid(icon)) return 0;
    icon = InContext(icon);
    switch (reference) {
        case VariableOf::kInteraction: return IfType(icon, kInteractionIcon);
        case VariableOf::kDecision: return IfType(icon, kDecisionIcon);
        case VariableOf::kResponse: return BranchOf(icon, kInteractionIcon);
        case VariableOf::kPath: return BranchOf(icon, kDecisionIcon);
        case VariableOf::kFramework: return IfType(icon, kFrameworkIcon);
        case VariableOf::kMentorix: return IfType(icon, kMentorixIcon);
        default: return icon;
    }
}

// Chooses the icon that a variable's value is read from. A named icon decides alone: if it does
// not fit, the result is 0 and the last interaction or decision does not step in. Without a name,
// most kinds fall back on what the walk met last, while kAnyIcon and kMentorix go by the calling
// icon.
NodeId ResolveSysVarIcon(NodeId callIcon, const SysVarEntry& row, NodeId namedIcon) {
    if (namedIcon != 0) return NamedIcon(row.iconKind, namedIcon);
    NodeId icon = InContext(callIcon);
    switch (row.iconKind) {
        case VariableOf::kAnyIcon: return icon;
        case VariableOf::kInteraction: return GetLastInteractionIcon();
        case VariableOf::kDecision: return GetLastDecisionIcon();
        case VariableOf::kResponse: {
            // These two speak of the response last taken even when the calling code belongs to a
            // response itself. Other response variables mean the calling icon in that case.
            bool alwaysLast = row.name == "ChoiceNumber" || row.name == "MatchedIconTitle";
            return !alwaysLast && NodeParentIsType4(icon) ? icon
                                                          : BranchDataOf(GetLastInteractionIcon()).value;
        }
        case VariableOf::kPath: return BranchDataOf(GetLastDecisionIcon()).value;
        case VariableOf::kExecutingIcon: return KernelCurrentIcon();
        case VariableOf::kFramework: return GetLastFrameworkIcon();
        case VariableOf::kMentorix: return IfType(icon, kMentorixIcon);
        default: return 0;
    }
}

// --- Values ---

bool IsOfPiece(NodeId icon) { return SlotOf(icon) == kPieceSlot; }

// A path counts by its kLeft mark, the same that SelectedEver reads, and not by the number of
// times it was taken. For a decision outside the piece's slot the answer is true without a look at
// its paths.
bool AllPathsWereTaken(NodeId decision) {
    return !IsOfPiece(decision) || NodeForEachChild(decision, NodeWalk::kChildren, [](NodeId path) {
                                       return IconRunStateGet(path, IconField::kLeft) != 0;
                                   }) == 0;
}

// The expressions work on call.icon, the icon that ResolveSysVarIcon has settled on, which is why
// ExecutingIconID can simply return it. Assignable rows have a second expression, run with the new
// `value`. TimeRemaining is scaled by a thousandth, so 2500 left on the clock reads as 2.5.
constexpr VariableHandler kVariables[] = {
    VARIABLE_ROW("RepCount", static_cast<int32_t>(BranchDataOf(call.icon).count)),
    VARIABLE_ROW("PathSelected", NodeBranchPosition(call.icon)),
    VARIABLE_ROW("TimesSelected", static_cast<int32_t>(IconRunStateGet(call.icon, IconField::kTimesTaken))),
    VARIABLE_ROW("SelectedEver", IconRunStateGet(call.icon, IconField::kLeft) != 0),
    VARIABLE_ROW("AllSelected", AllPathsWereTaken(call.icon)),
    VARIABLE_ROW("PathCount", NodeCountBranch2(call.icon)),
    VARIABLE_ROW("TimeExpired", BranchDataOf(call.icon).timeExpired),

    VARIABLE_ROW("ExecutingIconID", call.icon),
    VARIABLE_ROW("ExecutingIconTitle", GetIconTitle(call.icon)),
    VARIABLE_ROW("Within", NodeIsAncestor(KernelCurrentIcon(), call.icon)),
    VARIABLE_ROW("CalledFrom", GetCalledFrom(call.icon)),
    VARIABLE_ROW("CallStackText", CallStackText()),
    VARIABLE_ROW("Navigating", int32_t{KernelNavigation().navigating}),
    VARIABLE_ROW("NavTo", KernelNavigation().to),
    VARIABLE_ROW("NavFrom", KernelNavigation().from),

    ASSIGNABLE_ROW("Resume", GetAutoSave(), SetAutoSave(ValueIsTrue(value))),
    ASSIGNABLE_ROW("ResumeIcon", GetResumeIcon(), SetResumeIcon(static_cast<NodeId>(ValueToInteger(value)))),
    ASSIGNABLE_ROW("IconLog", GetIconLogDepth(), SetIconLogDepth(ValueToInteger(value))),

    VARIABLE_ROW("TimeRemaining", ClockTimeLeft(call.icon) * 0.001),
    VARIABLE_ROW("TimeOutRemaining", GetTimeOutRemaining()),
    ASSIGNABLE_ROW("TimeOutLimit", GetTimeOutLimit(), SetTimeOutLimit(ValueToReal(value))),
};

}  // namespace

void StartFlowVariables() {
    // Both calls are needed: the table supplies the values, and the resolver supplies the icon
    // they are taken from. The table is a constant with static storage, so it stays valid as long
    // as the player runs.
    SetVariableHandlers(kVariables);
    SetSysVarIconResolver(ResolveSysVarIcon);
}

}  // namespace player
