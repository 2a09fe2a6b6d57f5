/*
 * Changes the characters of a text together with the marks that hang on them: runs, spans and the
 * selection. Each change of characters goes through Replace, which notes how much of the layout is
 * outdated, and is paired with a shift of the marks, so that the runs stay sorted and cover the
 * text from 0. The edits don't touch the lines, which are out of date while layoutFrom is set. The
 * remaining functions look up runs, spans and styles for a place or for the selection.
 */
#include "player/text/editing/text_edit.h"

#include <algorithm>

#include "player/core/str.h"
#include "player/text/editing/text_layout.h"

namespace player {

namespace {

std::string_view CutToRoom(std::string_view text, int bytesBeside) {
    auto room = static_cast<size_t>(std::max(kLongestText - bytesBeside, 0));
    return text.size() <= room ? text : text.substr(0, StrFitLength(text, room + 1));
}

// Changes the characters alone.
void Replace(TextEditState& state, TextRange range, std::string_view text) {
    // Counted before the change. Replacing 40 to 50 in 100 characters leaves a tail of 50 and a
    // layout from 40; until the next layout, further changes keep the smaller of each.
    int tail = state.length() - range.end;
    state.unchangedTail = state.layoutFrom ? std::min(state.unchangedTail, tail) : tail;
    state.layoutFrom = std::min(state.layoutFrom.value_or(range.start), range.start);
    state.text.replace(range.start, range.end - range.start, text);
}

// Gives every run but the first, and both bounds of every span, the place that the function makes of its old one.
template <class Move>
void MoveMarks(TextEditState& state, Move move) {
    // The first run must stay at 0, or the characters before it would have no run.
    for (size_t i = 1; i < state.runs.size(); ++i) state.runs[i].start = move(state.runs[i].start);
    for (TextSpan& span : state.spans) {
        span.start = move(span.start);
        span.end = move(span.end);
    }
}

void MergeRuns(TextEditState& state) {
    std::vector<TextRun> merged;
    for (const TextRun& run : state.runs) {
        // Runs that begin at the end or behind it have no characters left. The first is kept,
        // since a text needs at least one.
        if (!merged.empty() && run.start >= state.length()) break;
        // Of two runs with the same start the earlier is empty and gives way.
        if (!merged.empty() && merged.back().start == run.start) merged.pop_back();
        if (merged.empty() || merged.back().style != run.style || merged.back().flags != run.flags) {
            merged.push_back(run);
        }
    }
    state.runs = std::move(merged);
}

// Leaves a gap of that many bytes in the runs and in the spans of styles.
void SplitMarks(TextEditState& state, int point, int gap) {
    // A run is split only in its inside, not at its start or at the end of the text. The second
    // half then moves behind the gap with the runs after it.
    if (TextRun split = state.runs[TextRunAt(state, point)]; split.start < point && point < state.length()) {
        split.start = point;
        state.runs.insert(state.runs.begin() + static_cast<ptrdiff_t>(TextRunAt(state, point)) + 1, split);
    }
    for (TextRun& run : state.runs) run.start += run.start >= point ? gap : 0;
    std::vector<TextSpan> rests;
    for (TextSpan& span : state.spans) {
        // Inserted text must not take on the style around it: with a gap of 3 at 5, a style span
        // from 2 to 10 becomes 2 to 5 and 8 to 13, while a span of another kind stretches to 2 to
        // 13.
        if (span.kind == SpanKind::kStyle && span.start < point && point < span.end) {
            rests.push_back({point + gap, span.end + gap, span.value, span.kind});
            span.end = point;
            continue;
        }
        for (int* bound : {&span.start, &span.end}) *bound += *bound >= point ? gap : 0;
    }
    state.spans.insert(state.spans.end(), rests.begin(), rests.end());
}

}  // namespace

TextEditState::TextEditState(const Rect& view, uint16_t slot)
    : styleSlot(slot), viewRect(view), layoutRect(view), lines(2, {0, view.top, view.left, view.top}) {}

// Inserts at the start of the selection without removing what is selected;
// TextEditReplaceSelection deletes that first.
void TextEditInsertText(TextEditState& state, std::string_view text) {
    text = CutToRoom(text, state.length());
    int point = state.selection.start;
    int count = static_cast<int>(text.size());
    // At the start of a paragraph the new text joins what follows, elsewhere what stands before it.
    bool joinsNext = state.StartsParagraph(point) && (point == 0 || point < state.length());
    Replace(state, {point, point}, text);
    // With 3 characters put in at 5, a bound at 5 stays when the text joins what follows.
    // Otherwise it moves to 8, and the run before it grows.
    MoveMarks(state, [=](int at) { return at > point || (at == point && !joinsNext) ? at + count : at; });
    state.selection = {point + count, point + count};
    state.pendingStyles.clear();
}

void TextEditDeleteSelection(TextEditState& state) {
    TextRange gone = state.selection;
    if (gone.empty()) return;
    Replace(state, gone, {});
    // Deleting 10 to 15 takes a bound at 12 to 10 and one at 20 to 15.
    MoveMarks(state,
              [gone](int at) { return at > gone.start ? gone.start + std::max(at - gone.end, 0) : at; });
    state.selection.end = gone.start;
    if (!state.keepRuns) MergeRuns(state);
}

void TextEditReplaceSelection(TextEditState& state, std::string_view text) {
    TextEditDeleteSelection(state);
    TextEditInsertText(state, text);
}

void TextEditInsertStyled(TextEditState& state, const TextEditState& source) {
    std::string_view text = CutToRoom(source.text, state.length());
    int point = state.selection.start;
    int count = static_cast<int>(text.size());
    state.pendingStyles.insert(source.pendingStyles.begin(), source.pendingStyles.end());
    state.keepRuns = true;
    // Two empty texts go on, so that the target takes over the runs of the source.
    if (count == 0 && !state.text.empty()) return;

    SplitMarks(state, point, count);
    if (state.text.empty()) state.runs.clear();
    for (TextRun run : source.runs) {
        if (run.start >= count && !state.runs.empty()) break;
        run.start += point;
        state.runs.insert(std::ranges::upper_bound(state.runs, run.start, {}, &TextRun::start), run);
    }
    for (const TextSpan& span : source.spans) {
        if (span.start >= count) continue;
        state.spans.push_back({point + span.start, point + std::min(span.end, count), span.value, span.kind});
    }
    // Comes last, since splitting the marks and the test for an empty text need the old
    // characters.
    Replace(state, {point, point}, text);
    state.selection = {point + count, point + count};
}

void InsertTextRun(TextEditState& state, std::string_view text, TextRange range) {
    range.start = std::clamp(range.start, 0, state.length());
    range.end = std::clamp(range.end, range.start, state.length());
    int beside = state.length() - (range.end - range.start);
    text = CutToRoom(text, beside);
    uint16_t& flags = state.runs[TextRunAt(state, range.start)].flags;
    flags = text.empty() ? flags | kPlaceholderRun : flags & ~kPlaceholderRun;
    // A brace stands in for an empty value, so that the run and its span keep a character. The
    // flag set above tells it from a real brace.
    if (text.empty()) text = CutToRoom("{", beside);

    int newEnd = range.start + static_cast<int>(text.size());
    Replace(state, range, text);
    state.layoutFrom = std::min(*state.layoutFrom, std::max(range.start - 1, 0));
    // When 10 to 20 become 4 characters, a bound at 25 moves to 19, one at 17 to 14, and one at 12
    // stays.
    MoveMarks(state,
              [=](int at) { return at >= range.end ? at - range.end + newEnd : std::min(at, newEnd); });
    for (int* bound : {&state.selection.start, &state.selection.end}) {
        *bound = *bound >= range.end ? *bound - range.end + newEnd : std::min(*bound, range.start);
    }
}

void InvalidateTextLayout(TextEditState& state) {
    state.layoutFrom = 0;
    state.unchangedTail = 0;
}

void TextEditHighlightRange(TextEditState& state, TextRange range, std::optional<platform::Color> color) {
    range = {std::clamp(range.start, 0, state.length()), std::clamp(range.end, 0, state.length())};
    if (color) {
        if (!range.empty()) state.spans.push_back({range.start, range.end, *color, SpanKind::kHighlight});
    } else {
        // Highlights that lie only partly in the range stay.
        std::erase_if(state.spans, [range](const TextSpan& span) {
            return span.kind == SpanKind::kHighlight && span.start >= range.start && span.end <= range.end;
        });
    }
    NoteTextChanged(state, range);
}

// The search begins behind the first run, so the result is valid as long as there is one. With
// runs at 0, 5 and 9, place 4 gives 0 and place 5 gives 1. Of runs with equal starts the last is
// found.
size_t TextRunAt(const TextEditState& state, int position) {
    auto behind =
        std::ranges::upper_bound(state.runs.begin() + 1, state.runs.end(), position, {}, &TextRun::start);
    return static_cast<size_t>(behind - state.runs.begin()) - 1;
}

int TextRunEnd(const TextEditState& state, size_t run) {
    return run + 1 < state.runs.size() ? state.runs[run + 1].start : state.length();
}

const TextStyle& TextEdStyleAt(const TextEditState& state, int position) {
    return state.StyleOf(state.runs[TextRunAt(state, position)]);
}

// Joins the hot spans that contain the place: with 5 to 10 and 8 to 15, place 9 gives 5 to 15, but
// place 6 only 5 to 10.
std::optional<TextRange> TextEdHotTextSpanAt(const TextEditState& state, int position) {
    TextRange joined = {position, position};
    for (const TextSpan& span : state.spans) {
        if (span.kind != SpanKind::kStyle || position < span.start || position >= span.end) continue;
        if (!GetStyle(static_cast<int>(span.value), state.styleSlot).Defines(kStyleHotText)) continue;
        joined = {std::min(joined.start, span.start), std::max(joined.end, span.end)};
    }
    return joined.empty() ? std::nullopt : std::optional(joined);
}

std::string_view TextEditRange(const TextEditState& state, TextRange range) {
    int start = std::clamp(range.start, 0, state.length());
    return std::string_view(state.text).substr(start, std::max(range.end - start, 0));
}

TextStyle PendingTextStyle(const TextEditState& state) {
    TextStyle style;
    MergeStyle(GetStyle(kBaseStyle, state.styleSlot), style);
    for (int pending : state.pendingStyles) MergeStyle(GetStyle(pending, state.styleSlot), style);
    return style;
}

SelectionStyle TextEditGetInfo(const TextEditState& state) {
    constexpr uint32_t kReported = 0x4003FF7F;
    auto [start, end] = state.selection;
    if (start == end) {
        if (!state.pendingStyles.empty()) return {PendingTextStyle(state), kReported};
        // A caret reports the style of the character before it, but at the start of a paragraph
        // that of the one behind.
        return {TextEdStyleAt(state, state.StartsParagraph(start) ? start : start - 1), kReported};
    }
    // When the selection has grown from its anchor towards the front, its last character gives the
    // style instead of its first.
    bool fixedAtEnd = state.anchor.start != start && state.anchor.end == end;
    SelectionStyle info = {TextEdStyleAt(state, fixedAtEnd ? end - 1 : start), kReported};
    for (size_t run = TextRunAt(state, start); run < TextRunAt(state, end - 1); ++run) {
        // Comparing neighbours is enough, as whatever differs within the selection must change at
        // some border between two runs.
        info.uniform &= ~StyleDifferences(state.StyleOf(state.runs[run]), state.StyleOf(state.runs[run + 1]));
    }
    return info;
}

}  // namespace player
