// Calls: an icon is entered, and when it is finished the walk returns to where it was.
#include "player/engine/walk/calls.h"

#include "player/engine/state/branch_data.h"
#include "player/engine/showing/erasing.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/state/sequences.h"
#include "player/engine/walk/stage.h"
#include "player/engine/state/triggers.h"

namespace player {

namespace {

constexpr int kPages = 2;

// Tells the icon and those around it that do not hold `other`, innermost first.
void TellUpwards(IconMessageCode code, NodeId icon, NodeId other) {
    auto tell = [code, other](NodeId each) {
        if (NodeIsAncestor(other, each)) return false;
        RaiseIfWatched(each);
        CallIconExec({.code = code, .icon = each});
        return true;
    };
    if (tell(icon)) NodeForEachChild(icon, NodeWalk::kAncestors, tell);
}

void SendJumpMessages(NodeId from, NodeId to) {
    RaiseEvent(EngineEvent::kCallList);
    KernelSetLastCurrentIcon(to);
    TellUpwards(kMsgExitedByJump, from, to);
    TellUpwards(kMsgEnteredByJump, to, from);
    RunPendingTriggers();
}

bool IsWaitingOrHeld() { return KernelState() == kStateWait || KernelState() == kStateHold; }

void PushCall(NodeId icon, NodeId parent) {
    CallListEntry call;
    call.caller = KernelCurrentPlace();
    call.called = icon;
    if (NodeGetType(parent) == kInteractionIcon) {
        call.interaction = parent;
        call.interactionValue = BranchDataOf(parent).value;
    }
    KernelCallList().push_back(call);
    ++KernelCurrentPlace().callDepth;
    SendJumpMessages(KernelCurrentIcon(), icon);
    ChangeBranchData(parent).childIsCalled = true;
    if (IsWaitingOrHeld()) CallIconExec({.code = kMsgCallAway, .icon = KernelCurrentIcon()});
    NextSequenceNumber();
}

bool PopCall(NodeId icon) {
    std::vector<CallListEntry>& calls = KernelCallList();
    if (calls.empty() || calls.back().called != icon || !NodeIsValid(calls.back().caller.icon)) return false;
    const CallListEntry call = calls.back();
    calls.pop_back();
    KernelCurrentPlace() = call.caller;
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
    if (!stage.keepsDisplayByPointer(icon)) FlushPendingSequence();
}

}  // namespace

void SetPendingReturn(NodeId icon) { pendingDisplay = {.icon = icon}; }

void FlushPendingSequence() {
    if (pendingDisplay.icon == 0) return;
    PendingDisplay display = pendingDisplay;
    pendingDisplay = {};
    if (display.first == 0) display = {display.icon, GetIconSequence(display.icon), CurrentSequenceNumber()};
    if (display.first == 0) return;
    stage.clearTransition();
    stage.eraseSequences(display.first, display.last);
    FreeSequenceRange(display.first, display.last);
}

void CallIcon(NodeId icon, bool erase) {
    if (!NodeIsValid(icon)) return;
    NodeId parent = NodeGetParent(icon);
    PushCall(icon, parent);
    KernelJumpTo(parent, icon, erase ? kJumpFlag2 : 0);
}

bool CallReturn(NodeId icon) {
    if (!PopCall(icon)) return false;
    NodeId caller = KernelCurrentIcon();
    SendJumpMessages(icon, caller);
    SettleReturnedDisplay(icon);
    if (KernelCurrentType() == kInteractionIcon) NoteContainerEntered(caller);
    if (IsWaitingOrHeld()) CallIconExec({.code = kMsgCallBack, .icon = caller});
    return true;
}

void ReturnFromCall(NodeId response) {
    NodeId parent = NodeGetParent(response);
    CallReturn(response);
    ChangeBranchData(parent).childIsCalled = false;
    GoTo(parent, 0);
    GiveSequenceNumber(parent);
}

void DropCall(NodeId called) {
    std::vector<CallListEntry>& calls = KernelCallList();
    if (calls.empty() || calls.back().called != called) return;
    calls.pop_back();
    RaiseEvent(EngineEvent::kCallList);
}

bool SameCallScope(NodeId target, NodeId called, NodeId parent) {
    switch (NodeGetType(parent)) {
        case kInteractionIcon: return IconRunStateGet(target, IconField::kBranchKind) == kBranchReturns;
        case kFrameworkIcon: return NodeIsInBranch(target) && NodeIsInBranch(called);
        default: return false;
    }
}

void RetargetCall(NodeId called, NodeId target) {
    std::vector<CallListEntry>& calls = KernelCallList();
    if (calls.empty() || calls.back().called != called) return;
    NodeId parent = NodeGetParent(called);
    if (NodeGetParent(target) != parent || !SameCallScope(target, called, parent)) return;
    calls.back().called = target;
    RaiseEvent(EngineEvent::kCallList);
}

bool IsCalledIcon(NodeId icon) {
    if (NodeGetType(icon) == kNavigateIcon && NodeGetProperty(icon, 0x202, 0x308) != 0) return false;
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
            NodeGetType(call.called) == kFrameworkIcon && NodeBranchSlot(call.called, child) == kPages;
        if (!isPage) return true;
    }
    return false;
}

}  // namespace player
