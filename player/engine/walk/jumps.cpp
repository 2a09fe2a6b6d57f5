// Working out the plan of a jump.
#include "player/engine/walk/jumps.h"

#include <utility>
#include <vector>

#include "player/engine/showing/erasing.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/calls.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/step_plan.h"

namespace player {

namespace {

bool IsFramework(NodeId icon) { return NodeGetType(icon) == kFrameworkIcon; }

void LeaveCallSteps(NodeId icon, NodeId parent, uint16_t flags) {
    if (IsFramework(parent)) {
        EnterListSteps(kExitPaneList, parent, icon, 0);
        PlanPush({.kind = StepKind::kDisarmResponses, .a = parent});
    }
    if ((flags & kEraseLeft) != 0 || IsFramework(parent)) {
        PlanPush({.kind = StepKind::kEraseLevel, .a = parent, .flags = kLevelLeave});
    }
    PlanPush({.kind = StepKind::kDropCall, .a = icon});
}

void FrameworkEntrySteps(NodeId framework, NodeId child) {
    PlanPush({.kind = StepKind::kNumber, .a = framework});
    int list = NodeBranchSlot(framework, child);
    if (list == kChildrenList) {
        EnterListSteps(kEntryPaneList, framework, 0, child);
    } else {
        PlanPush({.kind = StepKind::kNumber, .a = NodeListHead(framework, list)});
    }
}

// Enters icons from the outside in. The one that holds both ends is passed, too: its next branch is chosen.
void EntrySteps(NodeId common, NodeId target, uint16_t flags) {
    std::vector<NodeId> path;
    NodeForEachChild(target, NodeWalk::kAncestors, [&](NodeId icon) {
        path.push_back(icon);
        return icon != common;
    });
    for (size_t i = path.size(); i > 0; --i) {
        NodeId icon = path[i - 1];
        NodeId child = i > 1 ? path[i - 2] : target;
        if (IsFramework(icon) && icon != common) FrameworkEntrySteps(icon, child);
        PlanPush({.kind = StepKind::kPassThrough, .a = icon, .argument = common, .b = child, .flags = flags});
    }
}

}  // namespace

void EnterListSteps(int list, NodeId framework, NodeId from, NodeId to) {
    constexpr uint16_t kNavigating = 1;
    NodeId head = NodeListHead(framework, list);
    if (head == 0) return;
    const NavigationContext before = KernelNavigation();
    PlanPush({.kind = StepKind::kNavigation, .a = from, .b = to, .flags = kNavigating});
    PlanPush({.kind = StepKind::kRunList, .a = framework, .b = head});
    PlanPush({.kind = StepKind::kNavigation, .a = before.from, .b = before.to, .flags = before.navigating});
}

ExitEnd ExitSteps(NodeId from, NodeId target, NodeId stopAt, uint16_t flags,
                  std::vector<PlanStep> waitingCalls) {
    const std::vector<CallListEntry>& calls = KernelCallList();
    NodeId targetParent = NodeGetParent(target);
    size_t call = calls.size();
    NodeId previous = 0;
    // No way out is longer than this, unless damaged links lead in a ring.
    uint64_t left = uint64_t{WorldNodeCount(SlotOf(from))} * (calls.size() + waitingCalls.size() + 1);
    for (NodeId icon = from; icon != 0 && left > 0; --left) {
        NodeId parent = NodeGetParent(icon);
        int list = IsFramework(icon) && previous != 0 ? NodeBranchSlot(icon, previous) : 0;
        if (list == kEntryPaneList) MarkEntryPaneErase(icon);
        if (target != 0 && icon != target && NodeIsAncestor(target, icon)) return {icon};
        if (IsFramework(icon) && list != kExitPaneList) EnterListSteps(kExitPaneList, icon, previous, 0);
        PlanPush({.kind = StepKind::kExit, .a = icon, .b = target, .flags = flags});

        bool wasCalled = call != 0 && calls[call - 1].called == icon;
        if (stopAt != 0 && parent == stopAt) return {icon, wasCalled};
        if (!wasCalled && !waitingCalls.empty() && NodeGetParent(waitingCalls.back().b) == icon) {
            previous = 0;
            icon = waitingCalls.back().a;
            waitingCalls.pop_back();
            continue;
        }
        if (!wasCalled) {
            previous = icon;
            icon = parent;
            continue;
        }
        if (target != 0 && parent == targetParent && SameCallScope(target, icon, parent)) {
            PlanPush({.kind = StepKind::kRetargetCall, .a = icon, .b = target});
            return {parent};
        }
        LeaveCallSteps(icon, parent, flags);
        previous = 0;
        icon = calls[--call].caller.icon;
    }
    return {};
}

void GoTo(NodeId target, uint16_t flags) {
    if (!NodeIsValid(target)) return;
    NodeId from = KernelLastCurrentIcon();
    KernelReleaseHold(true);
    std::vector<PlanStep> waitingCalls = PlanWaitingCalls();
    PlanReset(OldPlan::kDrop);
    if (target != GetExpiredDecision()) SetExpiredDecision(0);  // the way there ends with the old plan
    KernelSetNavigation({});
    EntrySteps(ExitSteps(from, target, 0, flags, std::move(waitingCalls)).icon, target, flags);
    PlanPush({.kind = StepKind::kArrive, .a = target, .argument = kStateEnter, .flags = flags});
    RunStepPlan();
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
