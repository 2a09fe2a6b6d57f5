// Calls: an icon is entered, and when it is finished the walk returns to where it was.
#include "player/engine/walk/calls.h"

#include "player/engine/buttons/cursor_areas.h"
#include "player/engine/showing/erasing.h"
#include "player/engine/showing/presentation.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/sequences.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel_data.h"

namespace player {

namespace {

// The icon and those around it that do not hold `other`, innermost first.
template <class Action>
void ForEachNotHolding(NodeId other, NodeId icon, Action action) {
    auto visit = [other, action](NodeId each) {
        if (NodeIsAncestor(other, each)) return false;
        action(each);
        return true;
    };
    if (visit(icon)) NodeForEachChild(icon, NodeWalk::kAncestors, visit);
}

// Triggers are looked at only once the call or return is complete: they may move the walk themselves.
void SendJumpMessages(NodeId from, NodeId to) {
    RaiseEvent(EngineEvent::kCallList);
    KernelSetLastCurrentIcon(to);
    ForEachNotHolding(to, from, [](NodeId each) { CallIconExec({.code = kMsgExitedByJump, .icon = each}); });
    ForEachNotHolding(from, to, [](NodeId each) { CallIconExec({.code = kMsgEnteredByJump, .icon = each}); });
    MarkWatchedBetween(from, to);
}

bool IsWaitingOrHeld() { return KernelState() == kStateWait || KernelState() == kStateHold; }

void PushCall(NodeId icon, NodeId parent) {
    CallListEntry call;
    call.caller = kernel.place;
    // The drawing that paused it ends while the walk is away.
    if (call.caller.state == kStatePaused) call.caller.state = kStateRun;
    call.called = icon;
    if (NodeGetType(parent) == kInteractionIcon) {
        call.interaction = parent;
        call.interactionValue = BranchDataOf(parent).value;
    }
    kernel.calls.push_back(call);
    SendJumpMessages(KernelCurrentIcon(), icon);
    ChangeBranchData(parent).childIsCalled = true;
    if (IsWaitingOrHeld()) CallIconExec({.code = kMsgCallAway, .icon = KernelCurrentIcon()});
    NextSequenceNumber();
}

bool PopCall(NodeId icon) {
    std::vector<CallListEntry>& calls = kernel.calls;
    if (calls.empty() || calls.back().called != icon || !NodeIsValid(calls.back().caller.icon)) return false;
    const CallListEntry call = calls.back();
    calls.pop_back();
    kernel.place = call.caller;
    KernelSetLastCurrentIcon(call.caller.icon);
    KernelEndSyncWait();
    if (NodeIsValid(call.interaction)) {
        ChangeBranchData(call.interaction).value = call.interactionValue;
        RaiseEvent(EngineEvent::kInteraction);
    }
    return true;
}

// --- What a response that returned has displayed ---

struct PendingDisplay {
    NodeId icon = 0;
    unsigned first = 0;  // 0: the icon's own number, when it is erased
    unsigned last = 0;
} pendingDisplay;

void SettleReturnedDisplay(NodeId icon) {
    unsigned number = GetIconSequence(icon);
    if (number == 0) return;
    int level = EraseLevel(icon);
    NodeId container = CurrentContainer();
    if (level != kLevelBranch && !NodeIsInBranch(icon)) {
        if (container != 0) {
            RecordDisplayInContainer(container, icon);
            if (container == KernelCurrentIcon()) return;
            AddContainerEraseEntry(container, CurrentSequenceNumber(),
                                   EraseLevel(ChildOnPath(container, KernelLastCurrentIcon())));
            return;
        }
        if (level > kLevelLeave) return;
    }
    pendingDisplay = {icon, number, CurrentSequenceNumber() - 1};
    if (!KeepsDisplayByPointer(icon)) FlushPendingSequence();
}

}  // namespace

void SetPendingReturn(NodeId icon) { pendingDisplay = {.icon = icon}; }

void FlushPendingSequence() {
    if (pendingDisplay.icon == 0) return;
    PendingDisplay display = pendingDisplay;
    pendingDisplay = {};
    if (display.first == 0) display = {display.icon, GetIconSequence(display.icon), CurrentSequenceNumber()};
    if (display.first == 0) return;
    ClearDisplayTransition();
    EraseObjectsInSequenceRange(display.first, display.last);
    FreeSequenceRange(display.first, display.last);
}

void MarkWatchedBetween(NodeId from, NodeId to) {
    ForEachNotHolding(to, from, MarkIfWatched);
    ForEachNotHolding(from, to, MarkIfWatched);
}

void CallIcon(NodeId icon, bool countsTry) {
    if (!NodeIsValid(icon)) return;
    NodeId parent = NodeGetParent(icon);
    PushCall(icon, parent);
    KernelJumpTo(parent, icon, countsTry ? kCountsTry : 0);
    RunPendingTriggers();
}

bool CallReturn(NodeId icon) {
    if (!PopCall(icon)) return false;
    NodeId caller = KernelCurrentIcon();
    SendJumpMessages(icon, caller);
    SettleReturnedDisplay(icon);
    if (KernelCurrentType() == kInteractionIcon) NoteContainerEntered(caller);
    if (IsWaitingOrHeld()) CallIconExec({.code = kMsgCallBack, .icon = caller});
    RunPendingTriggers();
    return true;
}

bool ReturnFromCall(NodeId response) {
    NodeId parent = NodeGetParent(response);
    bool hasReturned = CallReturn(response);
    ChangeBranchData(parent).childIsCalled = false;
    if (hasReturned) return true;
    GoTo(parent, 0);
    GiveSequenceNumber(parent);
    return false;
}

void DropCall(NodeId called) {
    std::vector<CallListEntry>& calls = kernel.calls;
    if (calls.empty() || calls.back().called != called) return;
    calls.pop_back();
    RaiseEvent(EngineEvent::kCallList);
}

bool SameCallScope(NodeId target, NodeId called, NodeId parent) {
    switch (NodeGetType(parent)) {
        case kInteractionIcon: return ResponseBranchOf(target) == ResponseBranch::kReturn;
        case kFrameworkIcon: return NodeIsInBranch(target) && NodeIsInBranch(called);
        default: return false;
    }
}

void RetargetCall(NodeId called, NodeId target) {
    std::vector<CallListEntry>& calls = kernel.calls;
    if (calls.empty() || calls.back().called != called) return;
    NodeId parent = NodeGetParent(called);
    if (NodeGetParent(target) != parent || !SameCallScope(target, called, parent)) return;
    calls.back().called = target;
    RaiseEvent(EngineEvent::kCallList);
}

bool IsCalledIcon(NodeId icon) {
    if (NodeGetType(icon) == kNavigateIcon && Setting(icon, kNavigateCalls)) return false;
    for (const CallListEntry& call : KernelCallList()) {
        if (call.called == icon) return true;
    }
    return false;
}

bool InCalledScope(NodeId page) {
    NodeId framework = NodeGetParent(page);
    for (const CallListEntry& call : KernelCallList()) {
        if (framework == call.called || !NodeIsAncestor(framework, call.called)) continue;
        NodeId child = ChildOnPath(call.called, framework);
        bool isPage =
            NodeGetType(call.called) == kFrameworkIcon && NodeBranchSlot(call.called, child) == kChildrenList;
        if (!isPage) return true;
    }
    return false;
}

}  // namespace player
