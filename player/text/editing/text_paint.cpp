/*
 * Paints a text from back to front: background, highlights, lines, and last the selection, which
 * inverts what is already there. The lines must be laid out before. `PaintLine` asks the layout
 * for the place of each byte and cuts the line into pieces of one style and even spacing;
 * `DrawPiece` then picks the smooth, inverse or plain way for each. Canvas settings made on the
 * way last until `TextEditPaint` restores the canvas.
 */
#include "player/text/editing/text_paint.h"

#include <algorithm>

#include "player/core/str.h"
#include "player/display/drawing/draw_style.h"
#include "player/text/editing/text_layout.h"
#include "player/text/editing/word_breaks.h"

namespace player {

using namespace platform;

namespace {

constexpr int kLeftReach = 16;  // slanted letters begin left of their place

// One drawer serves all texts; while it is null, pieces are drawn without smoothing.
SmoothTextDrawer smoothDrawer = nullptr;

bool FillsBackground(const TextEditState& state) {
    return state.IsOpaque() || state.drawMode == TextDrawMode::kFilled;
}

// Through a mask, of which only what the clip lets through is made.
void DrawInverse(Canvas& canvas, Point at, std::string_view piece) {
    constexpr int kMargin = 8;
    const FontMetrics& metrics = canvas.state.font->metrics();
    // With the baseline at 50, an ascent of 12 and a descent of 3, the cells cover rows 38 to 52.
    // The margin around them leaves room for letters that reach out of their cells.
    Rect cells(at.x, at.y - metrics.ascent, at.x + canvas.TextExtent(piece).width, at.y + metrics.descent);
    Rect area = Intersect(cells.Inset(-kMargin, -kMargin), canvas.ClipBox());
    if (area.empty()) return;
    Surface mask(area.width(), area.height(), 1);
    Canvas letters(mask);
    letters.PatBlt(mask.bounds(), kWhiteness);
    letters.state.font = canvas.state.font;
    letters.state.textAlign = kAlignBaseline;
    letters.state.textExtra = canvas.state.textExtra;
    letters.state.backMode = BackMode::kTransparent;
    // The mask begins at the area's corner, so the place is shifted by it: x 100 in an area that
    // starts at 92 becomes 8.
    letters.TextOut(at - area.origin(), piece);
    canvas.state.textColor = kBlack;
    canvas.state.backColor = kWhite;
    canvas.Blt(area, mask, {}, kSrcEqual);
}

void DrawPiece(const TextEditState& state, Canvas& canvas, Point at, std::string_view piece,
               const TextStyle& style) {
    // The smooth drawer is asked first, whatever the draw mode. When it declines, the piece falls
    // through to the inverse or plain way.
    bool smooth = state.antialiased && !state.active && smoothDrawer != nullptr;
    if (smooth && smoothDrawer(canvas, at, piece, style, state.drawMode)) return;
    if (state.drawMode == TextDrawMode::kInverse) return DrawInverse(canvas, at, piece);
    canvas.state.textColor = state.drawMode == TextDrawMode::kErase ? PieceWindowColor() : style.color;
    canvas.TextOut(at, piece);
}

void PaintLine(const TextEditState& state, Canvas& canvas, int line, int right) {
    TextRange range = TextLineRange(state, line);
    std::vector<int> places = PlaceTextLine(state, line);
    const bool doubleByte = GetStrSettings().doubleByte;
    // There is one place more than the line has bytes, so the line's end may be asked for too.
    auto placeOf = [&](int position) { return places[position - range.start]; };
    for (int at = range.start, end = 0; at < range.end && placeOf(at) < right; at = end) {
        size_t index = TextRunAt(state, at);
        const TextRun& run = state.runs[index];
        // A run may go on in the next line, so it is cut at this one's end.
        int runEnd = std::min(TextRunEnd(state, index), range.end);
        auto nextTo = [&](int position) {
            // Steps over whole characters; the limit keeps a character's length from leading past
            // the last place.
            return doubleByte ? std::min(position + TextCharLength(state.text, position), range.end)
                              : position + 1;
        };
        end = run.IsPlaceholder() ? runEnd : nextTo(at);
        // A placeholder's characters are not drawn, but their room stays because the places
        // already count it.
        if (run.IsPlaceholder()) continue;
        const TextStyle& style = state.StyleOf(run);
        canvas.state.font = GetStyleFont(style);
        // How much wider the character stands than its font makes it: a space that advances 4 but
        // has its next character 7 further on is stretched by 3.
        auto stretchOf = [&](int position) {
            AnsiCharacter character = doubleByte ? AnsiCharAt(state.text, static_cast<size_t>(position))
                                                 : static_cast<uint8_t>(state.text[position]);
            return placeOf(nextTo(position)) - placeOf(position) - canvas.state.font->Advance(character);
        };
        // A stretched gap is a piece of its own, so that an underline runs through it. A tab is drawn only when it
        // stands for a space.
        canvas.state.textExtra = stretchOf(at);
        if (canvas.state.textExtra != 0 && static_cast<uint8_t>(state.text[at]) < ' ') continue;
        while (canvas.state.textExtra == 0 && end < runEnd && stretchOf(end) == 0) end = nextTo(end);
        // A positive raise lifts the piece: baseline 50 and raise 4 draw at 46.
        const Point start = {placeOf(at), state.lines[line].baseline - run.raise};
        DrawPiece(state, canvas, start, TextEditRange(state, {at, end}), style);
        DrawTextUnderline(canvas, start, placeOf(end) - start.x, style);
    }
}

// Over several lines it fills the widest margins of its paragraphs.
void PaintHighlight(const TextEditState& state, Canvas& canvas, const TextSpan& span) {
    // Begins with the paragraph the span starts in, even when it starts in its middle. Margins of
    // 20 to 180 and 5 to 200 together give 5 to 200.
    ParagraphFormat widest = ParagraphFormatAt(state, span.start);
    for (int at = span.start; at < std::min(span.end, state.length()); ++at) {
        if (!state.StartsParagraph(at)) continue;
        ParagraphFormat format = ParagraphFormatAt(state, at);
        widest.left = std::min(widest.left, format.left);
        widest.right = std::max(widest.right, format.right);
    }
    for (const Rect& rect : TextRangeRects(state, {span.start, span.end}, widest.left, widest.right)) {
        canvas.FillRect(rect, span.value & kWhite);
    }
}

}  // namespace

bool DrawSmoothText(Canvas& canvas, Point at, std::string_view piece, const TextStyle& style) {
    return smoothDrawer != nullptr && smoothDrawer(canvas, at, piece, style, TextDrawMode::kTransparent);
}

void DrawTextUnderline(Canvas& canvas, Point at, int width, const TextStyle& style) {
    if (!GetStrSettings().doubleByte || (style.attributes & kTextUnderline) == 0) return;
    canvas.FillRect({at.x, at.y + 1, at.x + width, at.y + 2}, style.color);
}

void SetSmoothTextDrawer(SmoothTextDrawer drawer) { smoothDrawer = drawer; }

void TextEditPaint(const TextEditState& state, Canvas& canvas, const Rect& clip) {
    Rect area = Intersect(Intersect(TextVisibleRect(state), clip), canvas.ClipBox());
    if (area.empty()) return;
    int saved = canvas.Save();
    canvas.IntersectClip(area);
    if (FillsBackground(state)) canvas.FillRect(area, state.background);
    for (const TextSpan& span : state.spans) {
        if (span.kind == SpanKind::kHighlight) PaintHighlight(state, canvas, span);
    }
    // Opaque cells would paint over the highlights drawn just before, so they are used only in
    // modes beyond `kOpaque` whose background was not filled. This relies on the order of the
    // `TextDrawMode` values.
    bool fillsCells = state.drawMode > TextDrawMode::kOpaque && !FillsBackground(state);
    canvas.state.backMode = fillsCells ? BackMode::kOpaque : BackMode::kTransparent;
    canvas.state.textAlign = kAlignBaseline;
    // Tight lines reach into their neighbours.
    int last = std::min(TextLineAtHeight(state, area.bottom - 1) + 1, state.lineCount() - 1);
    for (int line = std::max(TextLineAtHeight(state, area.top) - 1, 0); line <= last; ++line) {
        // Going past the right edge includes letters that begin outside the area but slant back
        // into it.
        PaintLine(state, canvas, line, area.right + kLeftReach);
    }
    if (state.active) TextEditInvertRange(state, canvas, state.selection);
    canvas.Restore(saved);
}

// Inverting the same range a second time brings the old picture back.
void TextEditInvertRange(const TextEditState& state, Canvas& canvas, TextRange range) {
    for (const Rect& rect : TextRangeRects(state, range, state.layoutRect.left, state.layoutRect.right)) {
        canvas.InvertRect(rect);
    }
}

}  // namespace player
