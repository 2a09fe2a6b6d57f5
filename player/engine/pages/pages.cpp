// What scripts may ask about pages and searches, and the start of all modules here.
#include "player/engine/pages/pages.h"

#include <algorithm>

#include "player/engine/pages/framework.h"
#include "player/engine/pages/hit_context.h"
#include "player/engine/pages/navigation.h"
#include "player/engine/pages/page_dialogs.h"
#include "player/engine/pages/page_history.h"
#include "player/engine/pages/page_search.h"
#include "player/engine/state/branch_data.h"
#include "player/script/language/function_table.h"
#include "player/script/language/variable_table.h"
#include "player/script/values/text_pattern.h"

namespace player {

namespace {

// A number that is no hit's gives an empty hit, whose reported icon is 0.
NodeId FoundIcon(int32_t n) { return HotTextGetHit(n).value_or(SearchHit()).reported; }

// Of the entries from the first argument to the second, a line each.
std::string Titles(const CallArguments& arguments, NodeId (*entry)(int32_t), int32_t count) {
    std::string titles;
    int32_t first = arguments.Integer(0);
    // Without a second argument the list is one entry long. The range is then cut to what exists:
    // from 0 to 5 with three entries gives 1 to 3, and a first number behind the last gives an
    // empty text.
    int32_t last = std::min(arguments.Integer(1, first), count);
    for (int32_t n = std::max(first, 1); n <= last; ++n) {
        std::string title = PreparePattern(GetIconTitle(entry(n)));
        // An entry without a title leaves no line, so the lines need not match the numbers. The
        // last line has its return as well.
        if (!title.empty()) titles += title + '\r';
    }
    return titles;
}

// This list ends at the first number that is no hit's.
ScriptValue PageFoundTitle(const CallArguments& arguments) {
    // A first number below 1 passes a count of 0, and the loop in Titles does not run. The
    // history's titles, in contrast, begin at 1 in that case.
    return Titles(arguments, FoundIcon, arguments.Integer(0) >= 1 ? HitCount() : 0);
}

ScriptValue GetTextContaining(const CallArguments& arguments) {
    constexpr int32_t kUsualWidth = 50;
    int32_t width = arguments.Integer(2, kUsualWidth);
    // A width of 40000 is passed on as it is, one of 70000 becomes 32767. A missing second
    // argument stands for the number of the last hit.
    if (width > UINT16_MAX) width = INT16_MAX;
    return HitContextText(arguments.Integer(0), arguments.Integer(1, HitCount()), width).text;
}

// An empty text ends the running search and gives 1; otherwise the result is the number of matches
// found before the call returns.
ScriptValue FindText(const CallArguments& arguments) {
    auto range = static_cast<NodeId>(arguments.Integer(1));
    if (arguments.Text(0).empty()) {
        StopSearch();
        return 1;
    }
    // A range that was given must be of a fitting icon type. One that is not gives 0 before
    // HotTextSearch is reached, so a search in the background goes on.
    if (arguments.Has(1) && !NodeIsType6or15(range) && !NodeIsContainerType(NodeGetType(range))) return 0;
    return HotTextSearch(arguments.Text(0), {.range = range,
                                             .matchType = arguments.Integer(2),
                                             .partsOfWords = arguments.Integer(3) != 0,
                                             .everyOccurrence = arguments.Integer(4) != 0,
                                             .pagesOnly = arguments.Integer(5) != 0,
                                             .background = arguments.Integer(6) != 0});
}

// Each row's expression is worked out from the arguments of the call. Purging has no result of its
// own, and the comma gives 0 for it.
constexpr FunctionHandler kFunctions[] = {
    FUNCTION_ROW("PageHistoryID", static_cast<int32_t>(HistoryGetEntry(arguments.Integer(0)))),
    FUNCTION_ROW("PageHistoryTitle", Titles(arguments, HistoryGetEntry, HistoryCount())),
    FUNCTION_ROW("PurgePageHistory", (ClearPageHistory(), 0)),
    FUNCTION_ROW("PageFoundID", static_cast<int32_t>(FoundIcon(arguments.Integer(0)))),
    {FunctionId("PageFoundTitle"), PageFoundTitle},
    {FunctionId("GetTextContaining"), GetTextContaining},
    {FunctionId("FindText"), FindText},
};

// The first three are worked out for the icon of the call. The last two read numbers that the
// search stores, and their names must be the same as those it announces in page_search.cpp when
// they change.
constexpr VariableHandler kVariables[] = {
    VARIABLE_ROW("PageCount", NodeCountBranch2(call.icon)),
    VARIABLE_ROW("CurrentPageID", static_cast<int32_t>(BranchDataOf(call.icon).value)),
    VARIABLE_ROW("CurrentPageNum", NodeBranchPosition(BranchDataOf(call.icon).value)),
    VARIABLE_ROW("MatchCount", GetMatchCount()),
    VARIABLE_ROW("SearchPercentComplete", GetSearchPercent()),
};

}  // namespace

void StartPages() {
    SetIconExecutor(kFrameworkIcon, ExecFrameworkIcon);
    SetIconExecutor(kNavigateIcon, ExecNavigateIcon);
    StartPageHistory();
    StartPageSearch();
    StartFindDialog();
    StartRecentPages();
    SetFunctionHandlers(kFunctions);
    SetVariableHandlers(kVariables);
}

}  // namespace player
