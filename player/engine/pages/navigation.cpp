#include "player/engine/pages/navigation.h"

#include <algorithm>
#include <ranges>

#include "player/engine/pages/page_dialogs.h"
#include "player/engine/pages/page_history.h"
#include "player/engine/pages/page_search.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/function_table.h"
#include "player/script/language/property_value.h"

namespace player {

namespace {

// Whether the walk is in the framework, or will be when the calls have returned.
bool IsOnTheWay(NodeId framework) {
    auto isInside = [framework](const CallListEntry& call) {
        return NodeIsAncestor(call.caller.icon, framework);
    };
    return NodeIsAncestor(KernelLastCurrentIcon(), framework) ||
           std::ranges::any_of(KernelCallList(), isInside);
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
        case Destination::kCalculated:
            return static_cast<NodeId>(IconPropLong(link.calcIcon, link.calcProperty, 0));
        default: return 0;
    }
}

bool LeadTo(NodeId page, const HotTextLink& link, uint16_t jumpFlags) {
    if (!NodeIsValid(page) || !NodeIsInBranch(page)) return false;
    const uint16_t outside = NodeIsAncestor(link.source, NodeGetParent(page)) ? 0 : kFromOutside;
    NavigateToPage(page, link.calls, jumpFlags | outside);
    return true;
}

// Of the last page that was called and has not returned; 0 without one.
NodeId CalledFramework() {
    const auto calls = std::views::reverse(KernelCallList());
    const auto page = std::ranges::find_if(calls, NodeIsInBranch, &CallListEntry::called);
    return page == calls.end() ? 0 : NodeGetParent(page->called);
}

// A step back from the page that was called returns from there, also while its framework still opens. One more, while it
// closes, does nothing.
bool GoBack(const HotTextLink& link) {
    const NodeId called = CalledFramework();
    if (called != 0 && !HistoryStaysInCall(called)) return ExitFramework(called);
    return LeadTo(HistoryBack(), link, kNoPageHistory);
}

void RaiseHistoryEvents() {
    RaiseEvent(EngineEvent::kFunctionValue, FunctionId("PageHistoryID"));
    RaiseEvent(EngineEvent::kFunctionValue, FunctionId("PageHistoryTitle"));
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
        case Destination::kBack: return GoBack(link);
        default: return LeadTo(PageOf(link, framework), link, 0);
    }
}

void NavigateToPage(NodeId page, bool calls, uint16_t jumpFlags) {
    if (calls && !IsOnTheWay(NodeGetParent(page)) && !InCalledScope(page)) {
        CallPage(page);
    } else {
        GoTo(page, kPageTurn | jumpFlags);
    }
}

void NotePageShown(NodeId page, uint16_t jumpFlags) {
    const std::vector<CallListEntry>& calls = KernelCallList();
    const NodeId calledFrom = calls.empty() ? 0 : NodeGetParent(calls.back().called);
    const NodeId container = NodeIsAncestor(page, calledFrom) ? calledFrom : 0;
    const bool isRecorded = (jumpFlags & kNoPageHistory) == 0 && HistoryAdd(page, container);
    RaiseEvent(EngineEvent::kPageShown);
    RaiseHistoryEvents();
    if (isRecorded) RefreshRecentPages();
}

void ForgetPagesOfCall(NodeId called) {
    if (!HistoryForgetCall(NodeGetParent(called))) return;
    RaiseHistoryEvents();
    RefreshRecentPages();
}

}  // namespace player
