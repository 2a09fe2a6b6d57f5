#include "player/engine/pages/navigation.h"

#include "player/engine/pages/page_dialogs.h"
#include "player/engine/pages/page_history.h"
#include "player/engine/pages/page_search.h"
#include "player/engine/showing/erasing.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/sync_points.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/step_plan.h"
#include "player/script/language/function_table.h"
#include "player/script/language/property_value.h"

namespace player {

namespace {

constexpr uint16_t kPageTurn = kEraseLeft | kCountsTry;

// The entry pane runs first; then the walk comes back to where it is now, so that the call returns there.
void NavCallPage(NodeId page) {
    NodeId framework = NodeGetParent(page);
    SyncSendIfAwaited(SyncMessage::kSuspend);  // none may take the walk out of the entry pane
    PlanReset(OldPlan::kKeep);
    PlanPush({.kind = StepKind::kNumber, .a = framework});
    EnterListSteps(kEntryPaneList, framework, 0, page);
    PlanPush(
        {.kind = StepKind::kArriveAndCall, .a = KernelCurrentIcon(), .argument = KernelState(), .b = page});
    RunStepPlan();
}

// The page that a jump or call is on its way to while the framework's entry pane runs; else 0.
NodeId AwaitedPage(NodeId framework) {
    NodeId page = KernelNavigation().to;
    return page != 0 && NodeGetParent(page) == framework ? page : 0;
}

// A page that is turned to before the called one has come is called in its place.
bool TurnFromEntryPane(NodeId page) {
    NodeId awaited = AwaitedPage(NodeGetParent(page));
    if (awaited == 0 || !PlanRedirectCall(awaited, page)) return false;
    KernelReleaseHold(true);
    PlanReset(OldPlan::kKeep);
    ExitSteps(KernelLastCurrentIcon(), page, 0, kPageTurn);
    RunStepPlan();
    return true;
}

bool ExitFramework(NodeId framework) {
    PlanReset(OldPlan::kKeep);
    ExitEnd end = ExitSteps(KernelLastCurrentIcon(), 0, framework, kPageTurn);
    int list = NodeBranchSlot(framework, end.icon);
    if (end.icon == 0 || list == kExitPaneList) {  // the walk is not inside, or on its way out already
        PlanWithdraw();
        return false;
    }
    KernelReleaseHold(true);
    NodeId awaited = AwaitedPage(framework);
    bool wasToBeCalled = awaited != 0 && PlanRedirectCall(awaited, 0);
    if (awaited != 0) MarkEntryPaneErase(framework);
    EnterListSteps(kExitPaneList, framework, list == kChildrenList ? end.icon : 0, 0);
    if (end.wasCalled || wasToBeCalled) {
        PlanPush({.kind = StepKind::kEraseLevel, .a = framework, .flags = kLevelLeave});
        PlanPush({.kind = StepKind::kDisarmResponses, .a = framework});
        if (end.wasCalled) PlanPush({.kind = StepKind::kReturn, .a = end.icon});
    } else {
        if (awaited != 0) {  // the jump to it ends here
            PlanDropKept();
            PlanPush({.kind = StepKind::kNavigation});
        }
        PlanPush({.kind = StepKind::kExit, .a = framework, .flags = kPageTurn});
        PlanPush({.kind = StepKind::kLeave, .a = framework});
    }
    RunStepPlan();
    return true;
}

NodeId PageOf(const HotTextLink& link, NodeId framework) {
    NodeId current = framework != 0 ? BranchDataOf(framework).value : 0;
    switch (link.kind) {
        case Destination::kTarget: return link.target;
        case Destination::kNext:
            if (NodeId next = NodeNextSibling(current); next != 0) return next;
            [[fallthrough]];
        case Destination::kFirst: return NodeFirstChild(framework);
        case Destination::kPrevious:
            if (current != NodeFirstChild(framework)) return NodePrevSibling(current);
            [[fallthrough]];
        case Destination::kLast: return NodeLastChild(framework);
        case Destination::kBack: return HistoryBack();
        case Destination::kCalculated:
            return static_cast<NodeId>(IconPropLong(link.calcIcon, link.calcProperty, 0));
        default: return 0;
    }
}

}  // namespace

uint16_t ExecNavigateIcon(const IconExecMessage& message) {
    if (message.code != kMsgStart) return 0;
    if (std::optional<HotTextLink> link = GetHotTextLinkInfo(message.icon)) NavigateBy(*link);
    return 0;
}

bool NavigateBy(const HotTextLink& link) {
    NodeId framework = FindEnclosingFramework(link.source);
    RemoveSearchHighlight();
    switch (link.kind) {
        case Destination::kExitFramework: return framework != 0 && ExitFramework(framework);
        case Destination::kRecentPages: OpenRecentPages(); return true;
        case Destination::kFind: OpenFindDialog(link); return true;
        default: break;
    }
    NodeId page = PageOf(link, framework);
    if (!NodeIsValid(page) || !NodeIsInBranch(page)) return false;
    NavigateToPage(page, link.calls, link.kind == Destination::kBack);
    return true;
}

void NavigateToPage(NodeId page, bool calls, bool back) {
    if (calls && !NodeIsAncestor(KernelLastCurrentIcon(), NodeGetParent(page)) && !InCalledScope(page)) {
        NavCallPage(page);
    } else if (!TurnFromEntryPane(page)) {
        GoTo(page, back ? kPageTurn | kNoPageHistory : kPageTurn);
    }
}

void NotePageShown(NodeId page, uint16_t jumpFlags) {
    bool isRecorded = (jumpFlags & kNoPageHistory) == 0 && HistoryAdd(page);
    RaiseEvent(EngineEvent::kPageShown);
    RaiseEvent(EngineEvent::kFunctionValue, FunctionId("PageHistoryID"));
    RaiseEvent(EngineEvent::kFunctionValue, FunctionId("PageHistoryTitle"));
    if (isRecorded) RefreshRecentPages();
}

}  // namespace player
