// The engine's side of Find (find.h): one search at a time, the list of its hits, and the highlight on what was found.
// A background search that is not done within its first slice of time goes on as a task. The hits and the places of the
// page dialogs are part of the run state; a search that still runs is not: pausing the run, as each
// save does, ends it and closes the dialogs.
#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "player/text/search/find.h"

namespace player {

struct SearchHit {
    NodeId reported = 0;  // the icon that matched, or its page
    FindMatch match;
};

enum SearchMatchType : int32_t { kMatchText = 0, kMatchKeywords = 1, kMatchBoth = 2 };

struct SearchOptions {
    NodeId range = 0;  // 0: the whole piece
    int32_t matchType = kMatchText;
    bool partsOfWords = false;
    bool everyOccurrence = false;
    bool pagesOnly = false;
    bool background = false;
};

// Whoever keeps the hits himself, in place of the search.
struct SearchListener {
    std::function<void(const SearchHit& hit)> found;  // with pagesOnly not for those outside every page
    std::function<void()> sliceEnded;
    std::function<void()> taskEnded;
};

// Gives the number of matches found before it returns. It ends a search that still runs; an empty text does only that.
int32_t HotTextSearch(std::string_view text, const SearchOptions& options, SearchListener listener = {});
void StopSearch();
bool SearchGoesOn();  // in the background, paused or not
enum class SearchRun { kPaused = -1, kNone = 0, kRuns = 1 };
SearchRun PauseResumeSearch();  // pauses the search or lets it go on; gives how it is then
int32_t GetSearchPercent();
int32_t GetMatchCount();

// --- The hits, in the order in which they were found ---
void AddHit(const SearchHit& hit);  // and counts it
int32_t HitCount();
std::optional<SearchHit> HotTextGetHit(int32_t n);  // from 1

// --- The highlight ---
void RemoveSearchHighlight();
platform::Color SearchHighlightValue();
struct FoundRanges {
    std::vector<TextRange> ranges;
    bool byWords = false;  // the hit had no place: these are wherever the words of the query stand
};
// What is to be highlighted now in a text of an icon.
FoundRanges HighlightedRanges(NodeId icon, int textIndex, std::string_view text);

// --- Where the dialogs stand, in the main window's client area ---
enum PageForm : int { kFindForm = 100, kFindInContextForm = 101, kRecentPagesForm = 102 };
struct DialogPlacement {
    Point corner;
    Point size;
};
// Where the dialog was last, or where the author wants it.
std::optional<DialogPlacement> GetEngineDialogRect(int form);
void SaveEngineDialogRect(int form, const DialogPlacement& placement);

void StartPageSearch();  // start-up: hands in its part of the run state

}  // namespace player
