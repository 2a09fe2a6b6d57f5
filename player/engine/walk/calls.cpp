// Calls: an icon is entered, and when it is finished the walk returns to where it was.
#include "player/engine/walk/calls.h"

#include <algorithm>
#include <span>
#include <vector>

#include "player/engine/pages/navigation.h"
#include "player/engine/pages/page_history.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/presentation/sequences.h"
#include "player/engine/responses/cursor_areas.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/erasing.h"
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

void SendEnteredByJump(NodeId from, NodeId to) {
    ForEachNotHolding(from, to, [](NodeId each) { CallIconExec({.code = kMsgEnteredByJump, .icon = each}); });
}

// Triggers are looked at only once the call or return is complete: they may move the walk themselves.
void SendJumpMessages(NodeId from, NodeId to) {
    KernelSetLastCurrentIcon(to);
    ForEachNotHolding(to, from, [](NodeId each) { CallIconExec({.code = kMsgExitedByJump, .icon = each}); });
    SendEnteredByJump(from, to);
    MarkWatchedBetween(from, to);
}

bool IsWaitingOrHeld(EngineState state) { return state == kStateWait || state == kStateHold; }

void TellOfReturn(const KernelPlace& caller) {
    if (IsWaitingOrHeld(caller.state)) CallIconExec({.code = kMsgCallBack, .icon = caller.icon});
}

// After each change of the list: a container knows whether one of its icons is on it.
void NoteCallOf(NodeId called) {
    const NodeId container = NodeGetParent(called);
    ChangeBranchData(container).childIsCalled = std::ranges::any_of(
        kernel.calls, [=](const CallListEntry& call) { return NodeGetParent(call.called) == container; });
    RaiseEvent(EngineEvent::kCallList);
}

CallListEntry TakeLastCall() {
    const CallListEntry call = kernel.calls.back();
    kernel.calls.pop_back();
    NoteCallOf(call.called);
    ForgetPagesSince(call.history);
    if (NodeIsValid(call.interaction)) {
        ChangeBranchData(call.interaction).value = call.interactionValue;
        RaiseEvent(EngineEvent::kInteraction);
    }
    return call;
}

bool IsLastCall(NodeId called) { return !kernel.calls.empty() && kernel.calls.back().called == called; }

bool PopCall(NodeId called) {
    if (!IsLastCall(called) || !NodeIsValid(kernel.calls.back().caller.icon)) return false;
    kernel.place = TakeLastCall().caller;
    KernelSetLastCurrentIcon(kernel.place.icon);
    KernelEndSyncWait();
    return true;
}

// --- What a response that returned has displayed ---

struct PendingDisplay {
    NodeId icon = 0;
    unsigned first = 0;  // 0: the icon's own number, when it is erased
    unsigned last = 0;
} pendingDisplay;

// The caller and the maps around it that have shown nothing yet. They have the number of their first picture to come, which
// the call has used up: without a new one, that picture would stay after a jump back to before the map.
std::vector<NodeId> IconsWithNumberUsedUp(NodeId caller, unsigned used) {
    std::vector<NodeId> found;
    if ((ShownSequences() >> used)[0]) return found;  // when the numbers ran out, a display has got this one
    auto find = [&found, used](NodeId icon) {
        // One that was called itself keeps its number, which tells at its return what that call has used up.
        if (NodeIsContainerType(NodeGetType(icon)) || IsOnCallList(icon) || GetIconSequence(icon) != used)
            return false;
        found.push_back(icon);
        return !NodeHangsInContainer(icon);
    };
    if (find(caller)) NodeForEachChild(caller, NodeWalk::kAncestors, find);
    return found;
}

void SettleReturnedDisplay(NodeId icon) {
    unsigned number = GetIconSequence(icon);
    if (number == 0) return;
    const int level = EraseLevelOfShown(icon);
    const auto [container, child] = CurrentContainer();
    if (level != kLevelBranch && !NodeIsInBranch(icon)) {
        if (container != 0) {
            // What follows is not of its interaction, which may yet erase the display. That ends with a number of its own,
            // since the next icon may be one that goes earlier.
            if (const NodeId parent = NodeGetParent(icon); parent != container)
                AddContainerEraseEntry(parent, NextSequenceNumber(), kLevelNever);
            RecordReturnedDisplay(container, icon, NextSequenceNumber(),
                                  child != 0 ? EraseLevel(child) : kLevelNever);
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
    EraseSequenceRange(display.first, display.last);
}

void MarkWatchedBetween(NodeId from, NodeId to) {
    ForEachNotHolding(to, from, MarkIfWatched);
    ForEachNotHolding(from, to, MarkIfWatched);
}

void PushCall(NodeId called) {
    CallListEntry call;
    call.caller = kernel.place;
    // The drawing that paused it ends while the walk is away.
    if (call.caller.state == kStatePaused) call.caller.state = kStateRun;
    call.called = called;
    call.history = GetHistoryMark();
    if (NodeParentIsType4(called)) {
        call.interaction = NodeGetParent(called);
        call.interactionValue = BranchDataOf(call.interaction).value;
    }
    kernel.calls.push_back(call);
    NoteCallOf(called);
    SendJumpMessages(KernelCurrentIcon(), called);
    if (IsWaitingOrHeld(KernelState())) CallIconExec({.code = kMsgCallAway, .icon = KernelCurrentIcon()});
    NextSequenceNumber();
}

void CallIcon(NodeId icon, bool countsTry) {
    if (!NodeIsValid(icon)) return;
    PushCall(icon);
    KernelJumpTo(NodeGetParent(icon), icon, countsTry ? kCountsTry : 0);
    RunPendingTriggers();
}

bool CallReturn(NodeId icon) {
    const ExecRequest request = kernel.calls.empty() ? ExecRequest() : kernel.calls.back().request;
    if (!PopCall(icon)) return false;
    NodeId caller = KernelCurrentIcon();
    SendJumpMessages(icon, caller);
    // The called icon came right behind the number that the call has used up, and has lost its own if it has shown nothing.
    const unsigned number = IconRunStateGet(ScopeOf(icon), IconField::kSequence);
    const std::vector<NodeId> renumbered =
        IconsWithNumberUsedUp(caller, (number != 0 ? number : CurrentSequenceNumber()) - 1);
    SettleReturnedDisplay(icon);
    for (const NodeId each : renumbered) IconRunStateSet(each, IconField::kSequence, ComingSequenceNumber());
    if (KernelCurrentType() == kInteractionIcon) NoteContainerEntered(caller);
    TellOfReturn(kernel.place);
    RunPendingTriggers();
    if (request.kind != ExecRequestKind::kNone) PostExecRequest(request);
    return true;
}

bool ReturnFromCall(NodeId response) {
    if (CallReturn(response)) return true;
    NodeId parent = NodeGetParent(response);
    EraseContainerLevel(parent, kLevelBranch);
    // What is to stay longer has numbers below the interaction's new one, which are still its own to erase.
    AddContainerEraseEntry(parent, ComingSequenceNumber(), kLevelNever);
    GoTo(parent, 0);
    GiveSequenceNumber(parent);
    return false;
}

bool UndoCall(NodeId called) {
    if (!PopCall(called)) return false;
    SendEnteredByJump(called, KernelCurrentIcon());
    TellOfReturn(kernel.place);
    return true;
}

void LeaveCall(NodeId called) {
    if (!IsLastCall(called)) return;
    const KernelPlace caller = TakeLastCall().caller;
    SendJumpMessages(called, caller.icon);
    TellOfReturn(caller);
}

NodeId ScopeOf(NodeId called) { return NodeIsInBranch(called) ? NodeGetParent(called) : called; }

void RetargetCall(NodeId called, NodeId target) {
    if (!IsLastCall(called) || NodeGetParent(target) != NodeGetParent(called)) return;
    kernel.calls.back().called = target;
    RaiseEvent(EngineEvent::kCallList);
}

namespace {

bool StaysInCall(NodeId target, size_t call) {
    const NodeId called = kernel.calls[call].called, child = ChildOnPath(NodeGetParent(called), target);
    if (child == 0 || child == called || NodeIsInBranch(called)) return child != 0;
    const auto earlier = std::span(kernel.calls).first(call);
    const bool awaitsReturn = std::ranges::find(earlier, child, &CallListEntry::called) != earlier.end();
    return NodeParentIsType4(called) && ResponseBranchOf(child) == ResponseBranch::kReturn && !awaitsReturn;
}

}  // namespace

size_t CallsLeftAt(NodeId target) {
    size_t left = kernel.calls.size();
    while (left > 0 && !StaysInCall(target, left - 1)) --left;
    return left;
}

CallPlace PlaceWithin(size_t calls) {
    const bool isCurrent = calls == kernel.calls.size();
    const EngineState state = isCurrent ? kernel.place.state : kernel.calls[calls].caller.state;
    return {isCurrent ? kernel.lastCurrent : kernel.calls[calls].caller.icon, state == kStateEnter,
            state != kStateEnter && state != kStateRun};
}

bool IsOnCallList(NodeId icon) {
    return std::ranges::find(kernel.calls, icon, &CallListEntry::called) != kernel.calls.end();
}

bool IsCalledIcon(NodeId icon) {
    return IsOnCallList(icon) && !(NodeGetType(icon) == kNavigateIcon && Setting(icon, kNavigateCalls));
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
