// Working out the plan of a jump.
#include "player/engine/walk/jumps.h"

#include <utility>
#include <vector>

#include "player/engine/state/branch_data.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/calls.h"
#include "player/engine/walk/erasing.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/step_plan.h"

namespace player {

namespace {

bool IsFramework(NodeId icon) { return NodeGetType(icon) == kFrameworkIcon; }

// Lets one of the framework's panes run, while scripts see the page that is left or entered.
void RunPane(Plan& plan, int list, NodeId framework, NodeId from, NodeId to) {
    constexpr uint16_t kNavigating = 1;
    NodeId head = NodeListHead(framework, list);
    if (head == 0) return;
    const NavigationContext before = KernelNavigation();
    plan.push_back({.kind = StepKind::kNavigation, .icon = from, .other = to, .flags = kNavigating});
    plan.push_back({.kind = StepKind::kRunList, .icon = framework, .other = head});
    plan.push_back(
        {.kind = StepKind::kNavigation, .icon = before.from, .other = before.to, .flags = before.navigating});
}

// --- The way out ---

// Leaves icons from the inside out, up to the one for which `endsAt` holds. The answer is that one; 0 at the root.
template <class Predicate>
NodeId ExitUpTo(Plan& plan, CallPlace place, NodeId target, uint16_t flags, Predicate endsAt) {
    NodeId previous = 0;
    uint64_t left = WorldNodeCount(SlotOf(place.icon));  // damaged links may lead in a ring
    for (NodeId icon = place.icon; icon != 0 && left > 0; --left) {
        const int list = IsFramework(icon) && previous != 0 ? NodeBranchSlot(icon, previous) : 0;
        const bool isOver = place.isOver && previous == 0 && IsFramework(icon);
        const bool turnsBack = list == kExitPaneList && NodeIsInBranch(ChildOnPath(icon, target));
        if (list == kEntryPaneList) MarkPaneErase(icon, list, kLevelLeave);
        if (turnsBack) MarkPaneErase(icon, list, kLevelJump);
        if (!isOver && endsAt(icon)) return icon;
        if (IsFramework(icon) && list != kExitPaneList && !isOver)
            RunPane(plan, kExitPaneList, icon, previous, 0);
        plan.push_back({.kind = StepKind::kExit, .icon = icon, .other = target, .flags = flags});
        previous = icon;
        icon = NodeGetParent(icon);
    }
    return 0;
}

void LeaveCalls(Plan& plan, size_t callsLeft, NodeId target, uint16_t flags) {
    const std::vector<CallListEntry>& calls = KernelCallList();
    for (size_t call = calls.size(); call > callsLeft; --call) {
        const NodeId called = calls[call - 1].called, container = NodeGetParent(called);
        const NodeId outside = NodeGetParent(ScopeOf(called));
        ExitUpTo(plan, PlaceWithin(call), target, flags, [outside](NodeId icon) { return icon == outside; });
        if ((flags & kEraseLeft) != 0 || IsFramework(container))
            plan.push_back({.kind = StepKind::kEraseLevel, .icon = container, .flags = kLevelLeave});
        plan.push_back({.kind = StepKind::kDropCall, .icon = called});
    }
}

// The answer is the icon that holds both ends.
NodeId ExitSteps(Plan& plan, NodeId target, uint16_t flags) {
    KernelReleaseHold(true);
    const size_t callsLeft = CallsLeftAt(target);
    GiveUpPlansFor(target, callsLeft);
    LeaveCalls(plan, callsLeft, target, flags);
    const NodeId common = ExitUpTo(plan, PlaceWithin(callsLeft), target, flags, [target](NodeId icon) {
        return icon != target && NodeIsAncestor(target, icon);
    });
    if (callsLeft > 0) {
        const NodeId called = KernelCallList()[callsLeft - 1].called;
        const NodeId child = ChildOnPath(NodeGetParent(called), target);
        if (child != called && (!NodeIsInBranch(called) || NodeIsInBranch(child)))
            plan.push_back({.kind = StepKind::kRetargetCall, .icon = called, .other = child});
    }
    return common;
}

// --- The way in ---

void EnterFramework(Plan& plan, NodeId framework, NodeId child) {
    plan.push_back({.kind = StepKind::kNumber, .icon = framework});
    int list = NodeBranchSlot(framework, child);
    if (list == kChildrenList) {
        RunPane(plan, kEntryPaneList, framework, 0, child);
    } else {
        plan.push_back({.kind = StepKind::kNumber, .icon = NodeListHead(framework, list)});
    }
}

// The walk is in the framework's entry pane, or will come back to it from a call. In a response that was called there,
// such as a button that stays, it is not.
bool IsOpening(NodeId framework) {
    for (size_t calls = 0; calls <= KernelCallList().size(); ++calls) {
        const NodeId scope = calls > 0 ? ScopeOf(KernelCallList()[calls - 1].called) : 0;
        const NodeId child = ChildOnPath(framework, PlaceWithin(calls).icon);
        const bool isInside = child != 0 && (scope == framework || !NodeIsAncestor(scope, framework));
        if (isInside && NodeBranchSlot(framework, child) == kEntryPaneList) return true;
    }
    return false;
}

// The framework around the target whose entry pane still runs, when the jump is none of its own. Its pages need all that
// the pane shows and arms, such as the button that closes it.
NodeId HalfEnteredFramework(NodeId target, uint16_t flags) {
    const NodeId found = NodeForEachChild(target, NodeWalk::kAncestors,
                                          [](NodeId icon) { return !IsFramework(icon) || !IsOpening(icon); });
    const bool isOwn = (flags & kFromOutside) == 0 && NodeIsAncestor(KernelLastCurrentIcon(), found);
    return isOwn ? 0 : found;
}

// Enters icons from the outside in. The one that holds both ends is passed, too: its next branch is chosen.
// The walk may have come to that one without having entered it yet.
void EntrySteps(Plan& plan, NodeId common, NodeId halfEntered, NodeId target, uint16_t flags) {
    const CallPlace from = PlaceWithin(CallsLeftAt(target));
    const NodeId entered = from.isAhead && from.icon == common ? 0 : common;
    std::vector<NodeId> path;
    NodeForEachChild(target, NodeWalk::kAncestors, [&](NodeId icon) {
        path.push_back(icon);
        return icon != common;
    });
    for (size_t i = path.size(); i > 0; --i) {
        NodeId icon = path[i - 1];
        NodeId child = i > 1 ? path[i - 2] : target;
        const bool entersAnew = icon == halfEntered && NodeBranchSlot(icon, child) == kChildrenList;
        if (IsFramework(icon) && (icon != entered || entersAnew)) EnterFramework(plan, icon, child);
        plan.push_back({.kind = StepKind::kPassThrough,
                        .icon = icon,
                        .argument = entered,
                        .other = child,
                        .flags = flags});
    }
}

}  // namespace

void GoTo(NodeId target, uint16_t flags) {
    if (!NodeIsValid(target)) return;
    Plan plan;
    const NodeId halfEntered = HalfEnteredFramework(target, flags);
    const NodeId common = ExitSteps(plan, target, flags);
    EntrySteps(plan, common, halfEntered, target, flags);
    plan.push_back({.kind = StepKind::kArrive, .icon = target, .argument = kStateEnter, .flags = flags});
    RunPlan(plan);
}

void FinishIcon(NodeId icon) {
    Plan plan;
    ExitSteps(plan, icon, kEraseLeft);
    plan.push_back({.kind = StepKind::kLeave, .icon = icon});
    RunPlan(plan);
}

void CallPage(NodeId page) {
    PushCall(page);
    Plan plan;
    EnterFramework(plan, NodeGetParent(page), page);
    plan.push_back({.kind = StepKind::kArriveInCall, .icon = NodeGetParent(page), .other = page});
    RunPlan(plan);
}

bool StayAfterCall(NodeId response) {
    if (!UndoCall(response)) return false;
    Plan plan;
    ExitSteps(plan, response, kEraseLeft);
    plan.push_back({.kind = StepKind::kGoOnBehind, .icon = response});
    RunPlan(plan);
    return true;
}

bool ExitFramework(NodeId framework) {
    // A button of the framework's own panes is called, too, and leads nowhere but back.
    auto isInside = [framework](size_t calls) {
        return NodeIsAncestor(PlaceWithin(calls).icon, framework) &&
               NodeIsAncestor(framework, ScopeOf(KernelCallList()[calls - 1].called));
    };
    size_t callsLeft = KernelCallList().size();
    while (callsLeft > 0 && !isInside(callsLeft)) --callsLeft;
    const NodeId child = ChildOnPath(framework, PlaceWithin(callsLeft).icon);
    const int list = NodeBranchSlot(framework, child);
    if (child == 0 || list == kExitPaneList) return false;  // not inside, or on the way out already

    KernelReleaseHold(true);
    GiveUpPlansFor(framework, callsLeft);
    Plan plan;
    LeaveCalls(plan, callsLeft, 0, kPageTurn);
    ExitUpTo(plan, PlaceWithin(callsLeft), 0, kPageTurn,
             [framework](NodeId icon) { return icon == framework; });
    RunPane(plan, kExitPaneList, framework, list == kChildrenList ? child : 0, 0);
    const NodeId called = callsLeft > 0 ? KernelCallList()[callsLeft - 1].called : 0;
    if (called != 0 && NodeGetParent(called) == framework) {
        plan.push_back({.kind = StepKind::kEraseLevel, .icon = framework, .flags = kLevelLeave});
        plan.push_back({.kind = StepKind::kDisarmResponses, .icon = framework});
        plan.push_back({.kind = StepKind::kReturn, .icon = called});
    } else {
        plan.push_back({.kind = StepKind::kExit, .icon = framework, .flags = kPageTurn});
        plan.push_back({.kind = StepKind::kLeave, .icon = framework});
    }
    RunPlan(plan);
    return true;
}

void JumpToIcon(NodeId icon) {
    bool returns = NodeParentIsType4(icon) && Setting(icon, kResponseBranch) == ResponseBranch::kReturn;
    if (returns) {
        CallIcon(icon, true);
    } else {
        GoTo(icon, kEraseLeft | kCountsTry);
    }
}

void KernelJumpTo(NodeId from, NodeId to, uint16_t flags) {
    if ((flags & kEraseLeft) != 0) EraseContainerLevel(from, kLevelJump);
    CallIconExec({.code = kMsgJumpFrom, .icon = from, .param = to, .flags = flags});
    NodeId previous = KernelLastCurrentIcon();
    KernelSetCurrent(to, kStateEnter);
    if (!NodeIsAncestor(to, previous)) MarkWatchedBetween(previous, to);
}

bool JumpToList(NodeId framework) {
    NodeId head = NodeListHead(framework, kEntryPaneList);
    if (head == 0) return false;
    KernelSetCurrent(head, kStateEnter);
    return true;
}

}  // namespace player
