/*
 * Answers the messages that the walk sends to a framework icon. A start clears the counts and
 * starts the timer, a run leads to a list or the first page, and a jump to a page makes that page
 * the current one through TurnTo. The current page is kept in the framework's BranchData as value,
 * with 0 for none, and navigation reads it from there to find the next or previous page. TurnTo
 * defers display updates, and the message that the page is done lets them through again.
 */
#include "player/engine/pages/framework.h"

#include "player/engine/pages/navigation.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/presentation/sequences.h"
#include "player/engine/responses/arming.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/erasing.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/step_plan.h"
#include "player/script/language/property_value.h"

namespace player {

namespace {

void Start(NodeId framework) {
    BranchData& data = ChangeBranchData(framework);
    data.count = 0;
    data.value = 0;
    TimerControl(data.timeInIcon, TimerOperation::kStart);
    NodeForEachChild(framework, NodeWalk::kChildren, [](NodeId page) {
        IconRunStateSet(page, IconField::kTimesTaken, 0);
        return true;
    });
}

void Leave(NodeId framework) {
    TimerControl(ChangeBranchData(framework).timeInIcon, TimerOperation::kHold);
    RaiseIconEvent(EngineEvent::kFramework, framework);
    DisarmPerpetualResponsesUnder(framework);
}

void TurnTo(NodeId framework, NodeId page) {
    BranchData& data = ChangeBranchData(framework);
    // Done while value still names the page that is being left; right after a start it is 0 and
    // there is nothing to disarm.
    if (data.value != 0) DisarmPerpetualResponsesUnder(data.value);
    data.value = page;
    NotePageEntered(page);
    ++data.count;
    IconRunStateAdd(page, IconField::kTimesTaken, 1);
    SetDisplayTransition(Setting(framework, kFrameworkTransition), framework, kTransitionTitleItem);
    SetDisplayUpdatesDeferred(true);  // all of the page comes through that transition
}

// False for a framework without pages, so that the caller can hold the walk instead.
bool ShowFirstPage(NodeId framework) {
    NodeId page = NodeFirstChild(framework);
    if (page == 0) return false;
    KernelJumpTo(framework, page, kCountsTry);
    NotePageShown(page, 0);
    return true;
}

// Decides where the walk goes after the last icon of a list. After a page list nothing is left to
// do; after the exit pane the walk goes on past the framework; after any other pane it turns to
// the first page, or holds if there is none.
IconAnswer EndList(NodeId framework, NodeId last) {
    int list = NodeBranchSlot(framework, last);
    if (list == kChildrenList) return kWalkMoved;
    MarkPaneErase(framework, list, kLevelLeave);
    // Asked after the pane is marked for erasing and before any move, so that a plan that must
    // wait for the pane runs first.
    if (PlanAwaitsPane(NodeListHead(framework, list))) return kRunPlan;
    if (list == kExitPaneList) return kGoOn;  // a jump led straight into it
    return ShowFirstPage(framework) ? kWalkMoved : kHoldWalk;
}

}  // namespace

uint16_t ExecFrameworkIcon(const IconExecMessage& message) {
    NodeId framework = message.icon;
    switch (message.code) {
        case kMsgStart:
            Start(framework);
            // Pending triggers run only when the framework is entered in the normal course; a
            // start by a jump skips this.
            if (IconRunOnEnter(framework)) RunPendingTriggers();
            break;
        case kMsgStartByJump: Start(framework); break;
        case kMsgLeave:
        case kMsgErase: Leave(framework); break;
        case kMsgJumpFrom:
            // Only a jump to a page changes the current page and the counts, but the event is
            // raised for other targets too.
            if (NodeIsInBranch(message.param)) TurnTo(framework, message.param);
            RaiseEvent(EngineEvent::kFramework, framework);
            break;
        case kMsgRun:
            if (!JumpToList(framework)) ShowFirstPage(framework);
            break;
        case kMsgChildDone: SetDisplayUpdatesDeferred(false); return kHoldWalk;
        case kMsgPagesEnded: return EndList(framework, message.param);
        default: break;
    }
    return kGoOn;
}

}  // namespace player
