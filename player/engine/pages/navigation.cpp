/*
 * Turns a link into a move of the walk. NavigateBy handles the exit and the dialogs itself and
 * leaves the rest to PageOf or GoBack, which find a page for LeadTo to check. NavigateToPage then
 * calls the page or jumps to it. On arrival NotePageShown enters it in the history, which GoBack
 * reads, and ForgetPagesSince takes a call's pages out again when the call is over.
 */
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
    // A caller inside the framework counts as well, since the walk returns there after the call.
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
            // Past the last page it starts over with the first, and before the first page the case
            // below leads to the last.
            if (NodeId next = NodeNextSibling(current); next != 0) return next;
            [[fallthrough]];
        case Destination::kFirst: return NodeFirstChild(framework);
        case Destination::kPrevious:
            if (current != NodeFirstChild(framework)) return NodePrevSibling(current);
            [[fallthrough]];
        case Destination::kLast: return NodeLastChild(framework);
        case Destination::kCalculated:
            // A value that is no page, such as the 0 used when there is none, is turned down by
            // LeadTo.
            return static_cast<NodeId>(IconPropLong(link.calcIcon, link.calcProperty, 0));
        default: return 0;
    }
}

bool LeadTo(NodeId page, const HotTextLink& link, uint16_t jumpFlags) {
    if (!NodeIsValid(page) || !NodeIsInBranch(page)) return false;
    // Tells the jump that the link does not itself lie in the framework it leads to.
    const uint16_t outside = NodeIsAncestor(link.source, NodeGetParent(page)) ? 0 : kFromOutside;
    NavigateToPage(page, link.calls, jumpFlags | outside);
    return true;
}

// A step back from the page that was called returns from there, also while its framework still opens. One more, while
// it closes, does nothing. From the first page of a book in a response it leads to the page before. The button for this
// link is a response, too, but has shown no page.
bool GoBack(const HotTextLink& link) {
    // From the innermost call outwards, as the latest one decides what a step back means.
    for (const CallListEntry& call : std::views::reverse(KernelCallList())) {
        if (NodeIsInBranch(call.called)) {
            // With kNoPage as its position, the mark offers nothing from before the call. If the
            // history stood at 5 and page 6 shows, no earlier page belongs to the call, so the
            // framework is left and the call returns.
            const NodeId page = HistoryBack({call.history.newest, kNoPage});
            return page != 0 ? LeadTo(page, link, kNoPageHistory) : ExitFramework(NodeGetParent(call.called));
        }
        // This call has shown pages of its own. With the history at 5 before it, a step back from
        // 7 gives 6, and one from 6 gives the page where the history stood. A call that showed
        // none is passed over for the one around it.
        if (GetHistoryMark().position > call.history.newest)
            return LeadTo(HistoryBack(call.history), link, kNoPageHistory);
    }
    // HistoryBack has already moved the position, so the jump must not be recorded as a new page.
    return LeadTo(HistoryBack(kNoCall), link, kNoPageHistory);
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
    // Done for each link, before it is known whether it leads anywhere.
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
    // A framework that the walk is in, or will return to, is not called a second time; such a link
    // becomes a plain jump. The jump flags have no part in a call.
    if (calls && !IsOnTheWay(NodeGetParent(page)) && !InCalledScope(page)) {
        CallPage(page);
    } else {
        GoTo(page, kPageTurn | jumpFlags);
    }
}

void NotePageShown(NodeId page, uint16_t jumpFlags) {
    const std::vector<CallListEntry>& calls = KernelCallList();
    // The mark tells the history where the innermost call began, so that its first page is entered
    // even if the same page came just before.
    const HistoryMark call = calls.empty() ? kNoCall : calls.back().history;
    const bool isRecorded = (jumpFlags & kNoPageHistory) == 0 && HistoryAdd(page, call);
    // Raised for steps back and repeated pages too, since the page that shows may have changed;
    // only a new entry changes the list of recent pages.
    RaiseEvent(EngineEvent::kPageShown);
    RaiseHistoryEvents();
    if (isRecorded) RefreshRecentPages();
}

void ForgetPagesSince(const HistoryMark& call) {
    if (!HistoryCutBack(call)) return;
    RaiseHistoryEvents();
    RefreshRecentPages();
}

}  // namespace player
