/*
 * Breaks a text into lines and answers where its characters are. LayoutTextEdit starts one line
 * before the first out-of-date position; LayOutFrom lets LineFiller find each line's end, aligns
 * the line, lets MeasureLine set its height, and stops early once the old lines below can stay.
 * The questions about lines, points and carets read `lines` and don't start a layout themselves,
 * so after an edit LayoutTextEdit has to run before them. Ruler gives the widths both for filling
 * and for placing, so PlaceTextLine agrees with the line breaks; hit tests, carets and range
 * rectangles build on its places.
 */
#include "player/text/editing/text_layout.h"

#include <algorithm>
#include <cstdlib>

#include "platform/system/codepage.h"
#include "player/core/str.h"
#include "player/text/editing/text_scroll.h"
#include "player/text/editing/word_breaks.h"

namespace player {

namespace {

// Passing this number of lines, or the lowest bottom below, ends the layout with kTextTooLong; the
// lines that fit are kept.
constexpr size_t kMostLines = 8190;
constexpr int kLowestBottom = INT16_MAX;

// The widths of a text's bytes; quick for whoever walks through it.
class Ruler {
 public:
    // Keeps the range and font of the last run it looked up, so it must not be used across a
    // change of the text, its runs or its styles.
    explicit Ruler(const TextEditState& state) : state_(state), doubleByte_(GetStrSettings().doubleByte) {}

    int Next(int at) const { return at + (doubleByte_ ? TextCharLength(state_.text, at) : 1); }

    // Of the character that begins there.
    int Advance(int position) {
        // The kept range starts out empty, so the first call looks the run up; walking on costs
        // one lookup for each run.
        if (!run_.Contains(position)) {
            size_t index = TextRunAt(state_, position);
            const TextRun& run = state_.runs[index];
            run_ = {run.start, TextRunEnd(state_, index)};
            font_ = run.IsPlaceholder() ? nullptr : GetStyleFont(state_.StyleOf(run)).get();
        }
        if (!font_) return 0;
        if (doubleByte_)
            return font_->Advance(platform::AnsiCharAt(state_.text, static_cast<size_t>(position)));
        // Without the cast a byte above 127 could become a negative character code.
        return font_->Advance(static_cast<uint8_t>(state_.text[position]));
    }
    int Width(int from, int to) {
        int width = 0;
        for (; from < to; from = Next(from)) width += Advance(from);
        return width;
    }

 private:
    const TextEditState& state_;
    bool doubleByte_;
    TextRange run_;
    const platform::Font* font_ = nullptr;
};

// Where the text behind the tab at `position` begins when the tab stands at x; nothing without a stop ahead.
std::optional<int> NextTabStop(const TextEditState& state, const ParagraphFormat& format, int position,
                               int x) {
    constexpr int kLeastGap = 3;
    // The first stop beyond x counts, in the order of the list; a tab that stands exactly on a
    // stop goes on to the next. Distances are from the view's left edge, not from the paragraph's
    // indent.
    for (int tab : format.tabs) {
        int stop = state.viewRect.left + std::abs(tab);
        if (stop <= x) continue;
        if (tab >= 0) return stop;
        // A negative tab lines up decimal points: the text up to the point, a space or the end is
        // measured and moved left of the stop.
        int point = position + 1;
        while (point < state.length() && state.text[point] != '.' &&
               static_cast<uint8_t>(state.text[point]) > ' ')
            ++point;
        // With the stop at 100 and x at 40, a number 30 wide begins at 70. One 80 wide is held to
        // 100 - 40 - 3 = 57 and begins at 43, so that it keeps a gap and doesn't run back over the
        // text before the tab.
        return stop -
               std::min(MeasureTextWidth(state, {position + 1, point}), std::max(stop - x - kLeastGap, 0));
    }
    return std::nullopt;
}

// `end` takes in the closing return and the spaces at a wrap, `x` leaves them out; otherwise
// right-aligned and centred lines would be shifted by what doesn't show.
struct Filled {
    int end;
    int x;  // behind what counts for the alignment
};

class LineFiller {
 public:
    explicit LineFiller(const TextEditState& state)
        : state_(state), text_(state.text), ruler_(state), doubleByte_(GetStrSettings().doubleByte) {}

    // Goes from tab to tab: FitPiece takes the text between them, then the tab itself is placed.
    // The result's `end` is beyond `start` unless the text ends there, which is what keeps the
    // layout moving.
    Filled Fill(const ParagraphFormat& format, int start, int left) {
        // Asked at the text's end, where a decimal tab has nothing to measure: it matters just
        // whether any stop lies ahead of the line's left edge. If none does, tabs are as wide as
        // their own character.
        bool hasStops = NextTabStop(state_, format, state_.length(), left).has_value();
        for (Filled line = {start, left};;) {
            if (!FitPiece(line, format.right)) return Finish(line, start);
            if (line.end == state_.length()) return line;
            if (text_[line.end] == '\r') return {line.end + 1, line.x};
            std::optional<int> stop = line.x + ruler_.Advance(line.end);
            if (hasStops) stop = NextTabStop(state_, format, line.end, line.x);
            // A tab whose stop is past the margin, or that has none left, begins the next line. If
            // it is already the first character it is taken anyway, or the line would be empty.
            if (!stop || *stop > format.right) return {std::max(line.end, start + 1), line.x};
            line = {line.end + 1, *stop};
        }
    }

 private:
    int Next(int at) const { return ruler_.Next(at); }
    bool IsSpace(int at) const { return doubleByte_ ? TextIsWordSpace(text_, at) : text_[at] == ' '; }

    // Goes on to the next tab or paragraph end. When that is too far: false, and on to the last end of a word that
    // fits, or without one to the last character.
    bool FitPiece(Filled& line, int right) {
        // Where the last word that fits has ended. With room for four equal letters, "ab cd" fails
        // at the "d" and falls back to 2, behind "ab"; Finish then takes the space, so the next
        // line starts at 3 with "cd".
        std::optional<Filled> wordEnd;
        int previous = -1;
        while (line.end < state_.length() && text_[line.end] != '\r' && text_[line.end] != '\t') {
            int at = line.end;
            // No break is recorded before the first character of a piece, so a word right behind a
            // tab isn't parted from it here. Double-byte text may also break between two
            // characters without a space.
            if (previous >= 0 && !IsSpace(previous) &&
                (IsSpace(at) ||
                 (doubleByte_ && TextBreakAllowed(text_.substr(previous), text_.substr(at), kBreakRules)))) {
                wordEnd = line;
            }
            int x = line.x + ruler_.Width(at, Next(at));
            if (x > right) {
                line = wordEnd.value_or(line);
                return false;
            }
            line = {Next(at), x};
            previous = at;
        }
        return true;
    }

    // A line takes one character at least, and the spaces behind it even beyond the margin.
    Filled Finish(Filled line, int start) {
        // Without this a character wider than the column would give an empty line, and the layout
        // would not come to an end.
        if (line.end == start) line = {Next(start), line.x + ruler_.Width(start, Next(start))};
        while (line.end < state_.length() && IsSpace(line.end)) line.end = Next(line.end);
        return line;
    }

    const TextEditState& state_;
    std::string_view text_;
    Ruler ruler_;
    bool doubleByte_;
};

// Justified lines start at the left like others; PlaceTextLine widens them later. A right-aligned
// line with a negative indent ends that much before the margin: at left 20, indent -10, width 50
// and right 200 the leftover is 140 and the line runs from 140 to 190.
int AlignedLeft(const ParagraphFormat& format, int indent, int leftover) {
    int left = format.left + indent;
    if (format.alignment == TextAlignment::kCenter) return left + leftover / 2;
    return format.alignment == TextAlignment::kRight ? left + leftover + std::min(indent, 0) : left;
}

// Sets the baseline of the line and the raise of its runs; gives the top of the next one.
int MeasureLine(TextEditState& state, TextLine& line, int end) {
    auto metricsOf = [&state](size_t run) {
        return GetStyleMetrics(state.StyleOf(state.runs[run]), state.foreign && state.storedMetrics);
    };
    auto scriptOf = [&state](size_t run) {
        return state.StyleOf(state.runs[run]).attributes & (kTextSuperscript | kTextSubscript);
    };
    size_t first = TextRunAt(state, line.start);
    // `end` already belongs to the next line, hence one less; an empty line takes the run at its
    // start.
    size_t last = TextRunAt(state, std::max(end - 1, line.start));
    // A line may begin with raised or lowered letters. Their shift goes by the nearest plain run
    // before them, even on an earlier line, or by the first run if none is plain.
    size_t plain = first;
    while (plain > 0 && scriptOf(plain) != 0) --plain;
    int shift = metricsOf(plain).ascent / 2;
    int ascent = 0;
    int descent = 0;
    for (size_t run = first; run <= last; ++run) {
        LineMetrics metrics = metricsOf(run);
        int script = scriptOf(run);
        if (script == 0) shift = metrics.ascent / 2;
        // Half the ascent of the plain text: at 12 a superscript is raised by 6, and with an
        // ascent of 8 of its own it needs 14, which makes the whole line higher.
        int raise = script == 0 ? 0 : (script & kTextSuperscript) != 0 ? shift : -shift;
        state.runs[run].raise = raise;
        ascent = std::max(ascent, metrics.ascent + std::max(raise, 0));
        descent = std::max(descent, metrics.descent + metrics.leading + std::max(-raise, 0));
    }
    line.baseline = line.top + ascent;
    if (state.lineSpacing < kSingleSpacing) return line.top + state.lineSpacing + ascent + descent;
    // The height is rounded up to an even number so that half lines are whole pixels. For 15
    // pixels, single spacing gives 8 * 2 = 16 and the next step 8 * 3 = 24.
    return line.top + (ascent + descent + 1) / 2 * (state.lineSpacing - kSingleSpacing + 2);
}

// The old line from which on all stay as they are, when the next new one would be `next`.
std::optional<int> FirstUnchangedLine(const TextEditState& state, const TextLine& next) {
    // Counts from the end, because offsets before the edit and after it differ but the distance to
    // the end doesn't. With 3 bytes inserted into 100, a new line at 63 has 40 left and answers to
    // the old line at 60. The return before it must lie in the untouched tail too, hence the
    // strict comparison.
    int rest = state.length() - next.start;
    if (rest >= state.unchangedTail || !state.StartsParagraph(next.start)) return std::nullopt;
    int oldStart = state.lines.back().start - rest;
    int old = TextLineAt(state, oldStart);
    // The top must agree as well, or the lines below would have to move. Stored lines are not
    // reused, as they were not laid out here.
    bool same =
        old >= state.storedLines && state.lines[old].start == oldStart && state.lines[old].top == next.top;
    return same ? std::optional(old) : std::nullopt;
}

void NoteRowsChanged(TextEditState& state, int top, int bottom) {
    // Accents and raised letters may reach out of their line.
    constexpr int kReach = 2;
    // Held to what 16 bits can take, the range of the rectangles' coordinates.
    Rect rows(state.viewRect.left, std::max(top - kReach, INT16_MIN), state.viewRect.right,
              std::min(bottom + kReach, INT16_MAX));
    state.changed = Union(state.changed, rows);
}

ErrorCode LayOutFrom(TextEditState& state, int first) {
    std::vector<TextLine>& lines = state.lines;
    std::vector<TextLine> fresh;
    std::optional<int> unchanged;
    bool fits = true;
    LineFiller filler(state);
    // A later line keeps its old start and top, so everything before `first` has to be up to date.
    TextLine line = first == 0 ? TextLine{0, state.layoutRect.top} : lines[first];
    const int changedTop = line.top;
    ParagraphFormat format = ParagraphFormatAt(state, line.start);
    int scrolled = state.scroll ? state.scroll->position : 0;
    for (bool more = true; more && !unchanged;) {
        int indent = 0;
        if (state.StartsParagraph(line.start)) {
            // The format changes at paragraph starts alone; wrapped lines go on with it, without
            // the first line's indent.
            format = ParagraphFormatAt(state, line.start);
            indent = format.firstIndent;
        }
        Filled filled = filler.Fill(format, line.start, format.left + indent);
        line.left = AlignedLeft(format, indent, format.right - filled.x);
        int nextTop = MeasureLine(state, line, filled.end);
        // Scrolling moves the tops, so the pixels above the view are added back; the limit then
        // doesn't depend on how far the text is scrolled.
        fits = first + fresh.size() < kMostLines && std::abs(nextTop + scrolled) <= kLowestBottom;
        if (!fits) break;
        fresh.push_back(line);
        // Behind a closing carriage return comes an empty line.
        more = filled.end < state.length() || (filled.end > line.start && state.StartsParagraph(filled.end));
        // Start and top of the next line. If no more follows, this becomes the extra entry that
        // holds the end of the text and its bottom.
        line = {filled.end, nextTop, format.left, nextTop};
        if (more) unchanged = FirstUnchangedLine(state, line);
    }

    if (first + fresh.size() == 0) return ErrorCode::kTextTooLong;  // not even one fits: the old ones stay
    // Must come before `lines` is replaced: the old bottom is needed so that rows a shorter text
    // no longer fills are drawn again.
    NoteRowsChanged(state, changedTop, unchanged ? line.top : std::max(line.top, TextBottom(state)));
    if (unchanged) {
        // The last old entry still holds the length before the edit. The kept lines, that entry
        // included, move by the difference; their tops already agree.
        int growth = state.length() - lines.back().start;
        for (auto old = lines.begin() + *unchanged; old != lines.end(); ++old) {
            fresh.emplace_back(*old).start += growth;
        }
    } else {
        fresh.push_back(line);
    }
    lines.resize(first);
    lines.insert(lines.end(), fresh.begin(), fresh.end());
    state.storedLines = std::min(state.storedLines, first);
    return fits ? ErrorCode::kOk : ErrorCode::kTextTooLong;
}

// Spreads what is left of the line's width over the gaps behind its last tab.
void Justify(const TextEditState& state, TextRange range, int right, std::vector<int>& places) {
    // `places` has an entry for each byte of the range and one behind the last; offsets here count
    // from the line's start.
    std::string_view text = TextEditRange(state, range);
    std::vector<int> gaps;  // by the byte behind each
    int inkEnd = 0;
    for (int at = 0, next = 0; at < std::ssize(text); at = next) {
        next = at + TextCharLength(text, at);
        bool space = TextIsWordSpace(text, at);
        if (!space) inkEnd = next;
        if (text[at] == '\t') {
            // Text before a tab stays where it is, as widening it would push it past the tab's
            // stop.
            gaps.clear();
        } else if (space || (TextBreakAllowed(text.substr(at), text.substr(next), kBreakRules) &&
                             !TextIsWordSpace(text, next))) {
            gaps.push_back(next);
        }
    }
    // Spaces behind the last visible character get no share, so the visible text reaches the
    // margin.
    std::erase_if(gaps, [inkEnd](int gap) { return gap >= inkEnd; });
    int leftover = right - places[inkEnd];
    if (gaps.empty() || leftover <= 0) return;
    constexpr int64_t kPixel = 1024;
    // Shares are kept in 1024ths of a pixel and rounded from the running total, so errors don't
    // add up. 10 pixels over 3 gaps give a share of 3413 and shifts of 3, 7 and 10: the gaps grow
    // by 3, 4 and 3.
    int64_t share = leftover * kPixel / std::ssize(gaps);
    int64_t passed = 0;
    for (int at = 0; at < std::ssize(places); ++at) {
        if (passed < std::ssize(gaps) && gaps[passed] == at) ++passed;
        places[at] +=
            passed == std::ssize(gaps) ? leftover : static_cast<int>((passed * share + kPixel / 2) / kPixel);
    }
}

// The character of the line under x, counted from the line's start; its length behind the last one.
int CharacterAt(std::string_view text, const std::vector<int>& places, int x) {
    // Steps by whole characters, so the result doesn't fall between the two bytes of one.
    int at = 0;
    while (at < std::ssize(text) && places[at + TextCharLength(text, at)] <= x)
        at += TextCharLength(text, at);
    return at;
}

}  // namespace

ErrorCode LayoutTextEdit(TextEditState& state) {
    if (!state.layoutFrom) return ErrorCode::kOk;
    // One line earlier, because a word that an edit has shortened may now fit at the end of the
    // line before.
    int first = std::max(TextLineAt(state, *state.layoutFrom) - 1, 0);
    ErrorCode error = LayOutFrom(state, first);
    if (error != ErrorCode::kOk) {
        // After a failure the lines may not reach the end of the text, or may be old ones that go
        // past it. Counting them all as stored keeps the next layout from reusing them.
        for (TextLine& line : state.lines) line.start = std::min(line.start, state.length());
        state.storedLines = state.lineCount();
    }
    // Cleared after a failure too, so the layout isn't tried again until something changes.
    state.layoutFrom.reset();
    if (state.scroll) SetTextScrollRange(state, TextVisibleRect(state).height());
    return error;
}

void FitViewToText(TextEditState& state) {
    state.viewRect.bottom = static_cast<int16_t>(std::max<int>(TextBottom(state), state.viewRect.top));
}

void TextEdMoveBy(TextEditState& state, int dx, int dy) {
    for (Rect* rect : {&state.viewRect, &state.changed}) *rect = rect->Offset(dx, dy);
    if (state.scroll) state.scroll->bar.rect = state.scroll->bar.rect.Offset(dx, dy);
    MoveTextLines(state, dx, dy);
}

void MoveTextLines(TextEditState& state, int dx, int dy) {
    // kNoBottom is a mark and not a coordinate, so it must not move with the rest.
    bool bottomless = state.layoutRect.bottom == kNoBottom;
    state.layoutRect = state.layoutRect.Offset(dx, dy);
    if (bottomless) state.layoutRect.bottom = kNoBottom;
    for (TextLine& line : state.lines) line = {line.start, line.top + dy, line.left + dx, line.baseline + dy};
}

Rect TextVisibleRect(const TextEditState& state) {
    // With a view 500 high and `belowView` at -300, the upper 200 pixels show.
    const Rect& view = state.viewRect;
    return {view.left, view.top, view.right, view.bottom + (state.scroll ? state.scroll->belowView : 0)};
}

Rect TextEdGetFrameRect(const TextEditState& state) {
    Rect frame = state.frameStyle > 1 ? TextVisibleRect(state).Inset(-1, -1) : TextVisibleRect(state);
    if (state.Scrolls()) frame.right = static_cast<int16_t>(frame.right + kScrollBarWidth);
    return frame;
}

ParagraphFormat ParagraphFormatAt(const TextEditState& state, int position) {
    constexpr int kNarrowestFirstLine = 20;
    // The style of a paragraph's first character sets the format of the whole paragraph. A return
    // at `position` itself isn't found, as it still belongs to the paragraph it ends.
    size_t before = TextEditRange(state, {0, position}).rfind('\r');
    const TextStyle& style =
        TextEdStyleAt(state, before == std::string_view::npos ? 0 : static_cast<int>(before) + 1);
    int left = state.viewRect.left + style.leftIndent;
    int right = state.viewRect.right - style.rightIndent;
    // A hanging first line stops at the view's edge: a left indent of 20 with -30 gives -20. A
    // positive indent leaves at least 20 pixels of the column: in one 100 wide, 90 becomes 80.
    int indent = style.leftIndent + style.firstIndent < 0
                     ? -style.leftIndent
                     : std::min<int>(style.firstIndent, std::max(right - left - kNarrowestFirstLine, 0));
    return {style.alignment, left, right, indent, style.tabs};
}

int TextLineAt(const TextEditState& state, int position) {
    // Needs at least one line and the extra entry behind it. Both are left out of the search, so
    // positions before the text give the first line and the end of the text the last. A position
    // where a line wraps belongs to the later line.
    auto second = state.lines.begin() + 1;
    return static_cast<int>(
        std::ranges::upper_bound(second, state.lines.end() - 1, position, {}, &TextLine::start) - second);
}

int TextLineAtHeight(const TextEditState& state, int y) {
    auto second = state.lines.begin() + 1;
    auto below =
        std::find_if(second, state.lines.end() - 1, [y](const TextLine& line) { return line.top > y; });
    return static_cast<int>(below - second);
}

TextRange TextLineRange(const TextEditState& state, int line) {
    // Cut to the text, since the lines may be older than the last edit.
    return {std::min(state.lines[line].start, state.length()),
            std::min(state.lines[line + 1].start, state.length())};
}

std::vector<int> PlaceTextLine(const TextEditState& state, int line) {
    TextRange range = TextLineRange(state, line);
    ParagraphFormat format = ParagraphFormatAt(state, range.start);
    Ruler ruler(state);
    // One x for each byte and one behind the last: a line at 10 with letters 6 and 7 wide gives
    // 10, 16, 23. Both ends of a character can so be read by offset.
    std::vector<int> places = {state.lines[line].left};
    for (int at = range.start, next = 0; at < range.end; at = next) {
        next = std::min(ruler.Next(at), range.end);
        int x = places.back();
        std::optional<int> stop = state.text[at] == '\t' ? NextTabStop(state, format, at, x) : std::nullopt;
        int behind = stop ? *stop : state.text[at] == '\r' ? x : x + ruler.Advance(at);
        places.insert(places.end(), static_cast<size_t>(next - at), behind);
    }
    // The last line of a paragraph is not widened.
    bool endsParagraph = range.end == state.length() || state.StartsParagraph(range.end);
    if (format.alignment == TextAlignment::kJustified && !endsParagraph)
        Justify(state, range, format.right, places);
    return places;
}

int MeasureTextWidth(const TextEditState& state, TextRange range) {
    // Adds up plain character widths: tab stops and justification are left out, for which
    // PlaceTextLine is needed.
    return Ruler(state).Width(std::max(range.start, 0), std::min(range.end, state.length()));
}

// Strict, unlike TextNearestPlace: beside, above or below the characters there is no hit.
std::optional<int> TextHitTest(const TextEditState& state, Point point) {
    if (point.y < state.lines.front().top || point.y >= TextBottom(state)) return std::nullopt;
    int line = TextLineAtHeight(state, point.y);
    TextRange range = TextLineRange(state, line);
    if (point.x < state.lines[line].left) return std::nullopt;
    int position =
        range.start + CharacterAt(TextEditRange(state, range), PlaceTextLine(state, line), point.x);
    return position < range.end ? std::optional(position) : std::nullopt;
}

CaretPlace TextNearestPlace(const TextEditState& state, Point point) {
    if (point.y < state.lines.front().top) return {0};
    if (point.y >= TextBottom(state)) return {state.length()};
    int line = TextLineAtHeight(state, point.y);
    TextRange range = TextLineRange(state, line);
    std::string_view text = TextEditRange(state, range);
    std::vector<int> places = PlaceTextLine(state, line);
    int at = CharacterAt(text, places, point.x);
    if (at < std::ssize(text)) {
        int next = at + TextCharLength(text, at);
        // Past the middle of a character the place behind it is nearer: for one from 10 to 18, x
        // 15 goes behind it and 14 before it.
        if (2 * point.x > places[at] + places[next]) at = next;
    }
    if (at < std::ssize(text) || text.empty()) return {range.start + at};
    // Behind a return the caret would be on the next line, so it stays before it. At a wrap the
    // same position also begins the next line, and the flag keeps the caret on this one.
    return text.back() == '\r' ? CaretPlace{range.end - 1} : CaretPlace{range.end, true};
}

Rect TextCaretRect(const TextEditState& state, CaretPlace place) {
    int position = std::clamp(place.position, 0, state.length());
    int line = TextLineAt(state, position);
    bool wrappedHere = line > 0 && state.lines[line].start == position && !state.StartsParagraph(position);
    // A wrapped tab begins its line, but the caret before it shows behind the text of the line
    // above.
    if (wrappedHere && (place.atLineEnd || state.text[position] == '\t')) --line;
    std::vector<int> places = PlaceTextLine(state, line);
    int offset =
        std::clamp(position - TextLineRange(state, line).start, 0, static_cast<int>(places.size()) - 1);
    // Leaves room for the one pixel of width within 16 bits.
    int x = std::min(places[offset], INT16_MAX - 1);
    return {x, state.lines[line].top, x + 1, state.lines[line + 1].top};
}

std::vector<Rect> TextRangeRects(const TextEditState& state, TextRange range, int left, int right) {
    if (range.empty()) return {};
    Rect from = TextCaretRect(state, {range.start});
    // The end counts as the end of its line, so a range that stops at a wrap doesn't reach into
    // the next line.
    Rect to = TextCaretRect(state, {range.end, true});
    std::vector<Rect> rects = {{from.left, from.top, to.left, from.bottom}};
    if (from.top != to.top) {
        // First line from the start to the right side, whole lines between, last line up to the
        // end. For neighbouring lines the middle one has no height.
        rects = {{from.left, from.top, right, from.bottom},
                 {left, from.bottom, right, to.top},
                 {left, to.top, to.left, to.bottom}};
    }
    for (Rect& rect : rects) rect = Intersect(rect, TextVisibleRect(state));
    return rects;
}

void NoteTextChanged(TextEditState& state, TextRange range) {
    if (range.empty()) return;
    // One position earlier, so that a range at the start of a line takes in the line before, where
    // its edge may show. At 0 this still finds the first line.
    NoteRowsChanged(state, state.lines[TextLineAt(state, range.start - 1)].top,
                    state.lines[TextLineAt(state, range.end) + 1].top);
}

std::optional<TextHitInfo> TextEditHitInfo(const TextEditState& state, Point point) {
    // The visible part is asked first, as lines scrolled out of sight still have places that a
    // point could hit.
    std::optional<int> position =
        TextVisibleRect(state).Contains(point) ? TextHitTest(state, point) : std::nullopt;
    if (!position) return std::nullopt;
    TextRange word = {TextEditWordBoundary(state.text, *position, WordSide::kStart),
                      TextEditWordBoundary(state.text, *position, WordSide::kEnd)};
    return TextHitInfo{static_cast<int>(StrCountLines(TextEditRange(state, {0, *position}))) + 1,
                       TextLineAt(state, *position) + 1, std::string(TextEditRange(state, word))};
}

}  // namespace player
