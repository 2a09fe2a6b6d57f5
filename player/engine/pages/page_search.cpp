// Its part of the run state:
//
//     block   three times i16 left, top, width, height; u32 0, u32 bytes of hits, u32 hits, u16 record (0: none),
//             u16 1 with a record, u16 highlighted
//     record  for each hit: u32 reported icon, u32 icon, i16 text, i32 first and i32 last character, u16 kind
#include "player/engine/pages/page_search.h"

#include <algorithm>
#include <array>
#include <memory>
#include <unordered_set>
#include <utility>

#include "player/core/str.h"
#include "player/display/objects/display_list.h"
#include "player/display/objects/object_codec.h"
#include "player/display/presentation_window.h"
#include "player/engine/pages/page_dialogs.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/variable_table.h"
#include "player/text/search/hyperlinks.h"
#include "player/ui/progress.h"

namespace player {

namespace {

// Save writes the placements, the record's number and the highlight flag into the block, and the
// hits into a record of their own. The percentage and the match count are not written, so both are
// 0 after Restore.
struct SearchState {
    std::array<DialogPlacement, 3> placements;  // by form; without a size: none
    std::vector<SearchHit> hits;
    uint16_t record = 0;
    bool highlighted = false;
    int32_t percent = 0;
    int32_t matchCount = 0;
} state;

// It is held by shared pointers because what it calls may end it: the slice that is at work keeps
// its own pointer, and so the state and the listener's functions stay alive until it returns.
struct Search {
    SearchOptions options;
    SearchListener listener;
    FindState find;
    // The icons or pages that are in the list already. Without everyOccurrence a second match in
    // the same one adds no hit.
    std::unordered_set<NodeId> reported;
    TaskId task = 0;
    bool paused = false;
};
// Null while nothing goes on in the background. A search within its first slice is not here yet;
// HotTextSearch moves it in when the slice was too short.
std::shared_ptr<Search> inBackground;

void SetSearchPercent(int32_t percent) {
    state.percent = percent;
    NoteVariableChanged(VariableId("SearchPercentComplete"));
}

void SetMatchCount(int32_t count) {
    state.matchCount = count;
    NoteVariableChanged(VariableId("MatchCount"));
}

void BroadcastSearchHighlight(bool on) {
    // The flag is set before the broadcast, because HighlightedRanges gives nothing while it is
    // off, and the objects may ask for their ranges as they redraw.
    state.highlighted = on;
    PresentationDisplayList().Broadcast(&DisplayObject::ShowSearchHighlight, on);
}

void ClearHits() {
    state.hits.clear();
    // With the number set back to 0, the next Save that has hits makes a new record.
    DropRecord(std::exchange(state.record, 0));
    RemoveSearchHighlight();
}

// --- Searching ---

FindRequest RequestOf(std::string_view text, const SearchOptions& options) {
    constexpr size_t kTextSize = 410;
    // HighlightedRanges sends the kept query through here as well, so that it is bounded just as
    // the text of the search was. A match type outside 0 to 2 leaves both texts and keywords
    // unsearched.
    return {.text = StrCopyBounded(text, kTextSize),
            .scopeIcon = options.range,
            .searchText = options.matchType == kMatchText || options.matchType == kMatchBoth,
            .searchKeywords = options.matchType == kMatchKeywords || options.matchType == kMatchBoth,
            .wholeWords = !options.partsOfWords,
            .verifyText = options.everyOccurrence,
            .background = options.background,
            .booleanMode = true,
            .showErrors = true,
            .findTerms = options.everyOccurrence};
}

// With pagesOnly, a match outside every page has 0 as its page and is dropped here, though
// RunSlice still counts it. A listener gets the hit in place of the list, and repeated pages are
// not filtered out for it.
void CollectHit(Search& search, const FindMatch& match) {
    SearchHit hit = {search.options.pagesOnly ? FindEnclosingFrameworkPage(match.icon) : match.icon, match};
    if (hit.reported == 0) return;
    if (search.listener.found) return search.listener.found(hit);
    AnimateWaitCursor();
    if (search.options.everyOccurrence || search.reported.insert(hit.reported).second) AddHit(hit);
}

// Until the end, or that of the slice. The number of matches.
int32_t RunSlice(Search& search) {
    int32_t count = 0;
    // FindNext gives nothing both at the end and when the slice is used up; the callers tell the
    // two apart by stopReason.
    for (; std::optional<FindMatch> match = FindNext(search.find); ++count) CollectHit(search, *match);
    SetSearchPercent(search.find.percent());
    if (search.listener.sliceEnded) search.listener.sliceEnded();
    return count;
}

// A search in keywords alone turns no highlight on, nor does one in a piece whose setting is off.
void HighlightFound(const Search& search) {
    if (search.find.request.searchText && Setting(kRootIcon, kPieceHighlightsFound))
        BroadcastSearchHighlight(true);
}

TaskAnswer ContinueSearchTask() {
    std::shared_ptr<Search> search = inBackground;  // an expression in a text may stop it
    BeginFindSlice(search->find);
    RunSlice(*search);
    // When the search was stopped or replaced during the slice, StopSearch has removed its task
    // already and nothing more may be done for it. The same answer keeps the task for another
    // slice when the time ran out.
    if (search != inBackground || search->find.stopReason == FindStop::kSliceUsed) return TaskAnswer::kKeep;
    HighlightFound(*search);
    StopSearch();
    return TaskAnswer::kRemove;
}

// The search must be in inBackground before this is called, since the task's number is kept there
// for StopSearch and for pausing.
void ScheduleSearch() { inBackground->task = AddTaskAt(0, ContinueSearchTask, 0, kSearchTasks); }

// --- The run state ---

constexpr uint32_t kStoredHit = 20;

ErrorCode Restore(std::span<const uint8_t> block) {
    state = {};
    ByteReader in(block);
    for (DialogPlacement& placement : state.placements) placement = {RestorePoint(in), RestorePoint(in)};
    // The zero and the byte count are passed over; the size is checked against the record itself.
    in.Skip(2 * sizeof(uint32_t));
    uint64_t count = in.U32();
    state.record = in.U16();
    in.Skip(sizeof(uint16_t));
    state.highlighted = in.U16() != 0;
    if (state.record == 0) return ErrorCode::kOk;
    std::optional<Bytes> stored = LoadRecordsRecord(state.record);
    // A hit takes 4 + 4 + 2 + 4 + 4 + 2 = 20 bytes, so three hits need a record of exactly 60. The
    // count is held in 64 bits, and the product cannot wrap around.
    if (!stored || stored->size() != count * kStoredHit) return ErrorCode::kWrongSize;
    for (ByteReader each(*stored); each.left() != 0;) {
        SearchHit& hit = state.hits.emplace_back();
        hit.reported = each.U32();
        hit.match.icon = each.U32();
        hit.match.item = each.I16();
        hit.match.range.start = std::clamp(each.I32(), 0, kLongestText);
        // The file holds the last character, the range the one behind it: a range from 4 to 9 is
        // saved as 4 and 8. An end of 0 is saved as -1, hence the lower bound. Clamping comes
        // before the addition, which so cannot overflow.
        hit.match.range.end = std::clamp(each.I32(), -1, kLongestText) + 1;
        hit.match.kind = static_cast<MatchKind>(each.U16());
    }
    return ErrorCode::kOk;
}

ErrorCode Save(std::span<uint8_t> block) {
    // The record is made at the first save that has hits, and its number is reused by later ones
    // until the hits are cleared.
    if (state.record == 0 && !state.hits.empty()) state.record = NewRecord();
    ByteWriter head, hits;
    for (const SearchHit& hit : state.hits) {
        hits.U32(hit.reported);
        hits.U32(hit.match.icon);
        hits.U16(static_cast<uint16_t>(hit.match.item));
        hits.I32(hit.match.range.start);
        hits.I32(hit.match.range.end - 1);
        hits.U16(static_cast<uint16_t>(hit.match.kind));
    }
    for (const DialogPlacement& placement : state.placements) {
        SavePoint(placement.corner, head);
        SavePoint(placement.size, head);
    }
    for (size_t number : {size_t{0}, hits.size(), state.hits.size()}) head.U32(static_cast<uint32_t>(number));
    head.U16(state.record);
    head.U16(state.record != 0);
    head.U16(state.highlighted);
    // The head has 42 bytes: 24 for the three placements, 12 for the three numbers and 6 for the
    // last three fields. The copy does not check the block's size, so it must be at least that
    // long.
    std::ranges::copy(head.bytes(), block.begin());
    return state.hits.empty() ? ErrorCode::kOk : WriteRecord(state.record, hits.Take());
}

void EndSearchAndDialogs() {
    StopSearch();
    ClosePageDialogs();
}

void Release() {
    // This goes before the clearing, so that whatever a listener or a closing dialog still writes
    // into the state is wiped with the rest.
    EndSearchAndDialogs();
    state = {};
}

void Reset() {
    // Release sets the record's number to 0, so the record has to be dropped first.
    DropRecord(state.record);
    Release();
}

void HandleEvent(RunStateEvent event) {
    // The hits and placements are left alone here, for Save to find them.
    if (event == RunStateEvent::kPause) EndSearchAndDialogs();
}

}  // namespace

// The old search is stopped before the text is looked at, so a text of nothing but spaces ends it
// too and gives 0.
int32_t HotTextSearch(std::string_view text, const SearchOptions& options, SearchListener listener) {
    StopSearch();
    while (!text.empty() && TextIsSpace(text)) text.remove_prefix(StrCharLength(text, 0));
    if (text.empty()) return 0;
    SetSearchPercent(0);
    SetMatchCount(0);
    FindRequest request = RequestOf(text, options);
    KeepVariable(VariableId("LastSearchString"), std::string(text));

    auto search = std::make_shared<Search>();
    search->options = options;
    search->listener = std::move(listener);
    // The hits are cleared after this point, so a request that cannot be started leaves the
    // earlier ones in the list.
    if (!SearchIconText(search->find, request)) return 0;
    bool makesWait = !search->listener.found && !options.background;
    if (makesWait) BeginWaitCursor();
    ClearHits();
    int32_t count = RunSlice(*search);
    // AddHit has counted hits during the slice; now the number of matches takes their place. Three
    // matches on one page with pagesOnly, and without everyOccurrence, give one hit and a count of
    // 3.
    SetMatchCount(count);
    if (makesWait) EndWaitCursor();
    // Something called during the slice may have started a background search of its own. That one
    // stays, and this one is not continued.
    if (search->find.stopReason == FindStop::kSliceUsed && !inBackground) {
        inBackground = std::move(search);
        ScheduleSearch();
    } else {
        HighlightFound(*search);
    }
    return count;
}

void StopSearch() {
    // The pointer is emptied first, so that within taskEnded SearchGoesOn is false and another
    // StopSearch returns at once.
    std::shared_ptr<Search> search = std::exchange(inBackground, nullptr);
    if (!search) return;
    RemoveTaskById(search->task);
    if (search->listener.taskEnded) search->listener.taskEnded();
}

bool SearchGoesOn() { return inBackground != nullptr; }

// A paused search stays in inBackground without a task. Its FindState keeps the place, and going
// on merely adds a new task.
SearchRun PauseResumeSearch() {
    if (!inBackground) return SearchRun::kNone;
    inBackground->paused = !inBackground->paused;
    if (inBackground->paused) {
        RemoveTaskById(inBackground->task);
        return SearchRun::kPaused;
    }
    ScheduleSearch();
    return SearchRun::kRuns;
}

int32_t GetSearchPercent() { return state.percent; }
int32_t GetMatchCount() { return state.matchCount; }

// --- The hits ---

void AddHit(const SearchHit& hit) {
    state.hits.push_back(hit);
    SetMatchCount(state.matchCount + 1);
}

int32_t HitCount() { return static_cast<int32_t>(state.hits.size()); }

std::optional<SearchHit> HotTextGetHit(int32_t n) {
    if (n < 1 || n > HitCount()) return std::nullopt;
    return state.hits[static_cast<size_t>(n - 1)];
}

// --- The highlight ---

void RemoveSearchHighlight() {
    if (state.highlighted) BroadcastSearchHighlight(false);
}

platform::Color SearchHighlightValue() {
    // Green is used when the root icon has no colour of its own. The mask clears whatever bits of
    // the item lie outside those of white.
    return WorldReadNodeItem4(kRootIcon, kFoundColorItem).value_or(platform::Rgb(0, 255, 0)) &
           platform::kWhite;
}

// A hit that knows its text and range gives that range. A hit of this icon with a negative text
// index has no place, and then the words of the query are looked up in the text instead. The
// ranges come hit by hit, then word by word, so they need not be in the order of the text and may
// overlap.
FoundRanges HighlightedRanges(NodeId icon, int textIndex, std::string_view text) {
    FoundRanges found;
    if (!state.highlighted) return found;
    for (const SearchHit& hit : state.hits) {
        if (hit.match.icon != icon) continue;
        found.byWords |= hit.match.item < 0;
        if (hit.match.item == textIndex && hit.match.kind != MatchKind::kKeyword)
            found.ranges.push_back(hit.match.range);
    }
    if (!found.byWords) return found;

    FindRequest request = GetLastFindRequest();
    // The other settings come from the last request, but the words come from the kept variable.
    // The default options do not matter, as just the text is taken.
    request.text = RequestOf(ValueToString(GetKeptVariable(VariableId("LastSearchString"))), {}).text;
    for (const std::string& word : SearchWordList(request, icon)) {
        bool endsWithItsWord = word.ends_with('*');  // and not with the text
        int from = 0;
        while (std::optional<TextRange> range = FindInText(text, word, from, endsWithItsWord)) {
            found.ranges.push_back(*range);
            // Going on behind the range keeps the finds of one word from overlapping each other.
            from = range->end;
        }
    }
    return found;
}

// --- The dialogs ---

std::optional<DialogPlacement> GetEngineDialogRect(int form) {
    // The form must be one of the three in PageForm: 100 to 102 become 0 to 2, and at() throws for
    // others. A saved placement counts when neither side of its size is 0; otherwise the root
    // icon's item for that form is read.
    const DialogPlacement& saved = state.placements.at(static_cast<size_t>(form - kFindForm));
    if (saved.size.x != 0 && saved.size.y != 0) return saved;
    auto item = static_cast<uint16_t>(kFindPlaceItem + form - kFindForm);
    std::optional<Rect> stored = ReadIconRect(kRootIcon, item, true, false);
    if (!stored) return std::nullopt;
    // The last two numbers of the item are taken as width and height: 10, 20, 300, 200 is a dialog
    // of 300 by 200 at 10, 20.
    return DialogPlacement{stored->origin(), Point(stored->right, stored->bottom)};
}

void SaveEngineDialogRect(int form, const DialogPlacement& placement) {
    state.placements.at(static_cast<size_t>(form - kFindForm)) = placement;
}

void StartPageSearch() {
    SetRunStateHandler(
        RunStateModule::kPageSearch,
        {.restore = Restore, .save = Save, .release = Release, .reset = Reset, .event = HandleEvent});
}

}  // namespace player
