// Text of a canvas: single lines in the current font.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <numeric>

#include "platform/drawing/canvas.h"
#include "platform/drawing/metafile_recorder.h"
#include "platform/drawing/raster.h"

namespace platform {
namespace {

// The font as it must be drawn under a mapping that is not 1 to 1: scaled as everything else.
std::shared_ptr<const Font> DeviceFont(const Canvas::State& state) {
    // Equal sizes mean a scale of 1, so the font can be used as it is.
    if (state.windowSize == state.viewportSize) return state.font;
    auto scaled = [](int length, int viewport, int window) {
        // Rounds to the nearest pixel and drops the sign, so a flipped mapping does not turn the
        // letters over. With viewport 3 and window 2, a length of 13 gives (39 + 1) / 2 = 20. A
        // window size of 0 divides by 1 instead.
        int64_t numerator = std::abs(int64_t{length} * viewport);
        return static_cast<int>((numerator + std::abs(window) / 2) / std::max(std::abs(window), 1));
    };
    const FontMetrics& metrics = state.font->metrics();
    FontRequest request = state.font->request();
    int em = metrics.height - metrics.internalLeading;
    // The height is asked for as a negative number, which by the Windows convention means the em
    // height without internal leading. An em of 13 at double size becomes -26. The lower limit of
    // 1 keeps it from becoming 0.
    request.height = -std::max(scaled(em, state.viewportSize.height, state.windowSize.height), 1);
    int width = scaled(metrics.averageWidth, state.viewportSize.width, state.windowSize.width);
    // The width that the letters would get from the vertical scale alone. If the horizontal scale
    // agrees, the font keeps its natural proportions; at 3 x 2 an average width of 6 gives 18
    // against 12, so a width must be asked for. One that was already set has to be scaled in
    // either case.
    int sameShape = scaled(metrics.averageWidth, state.viewportSize.height, state.windowSize.height);
    if (width != sameShape || request.width != 0) request.width = std::max(width, 1);
    return GetFont(request);
}

int DeviceExtra(const Canvas::State& state) {
    // A window width of 0 cannot be divided by, so the extra then stays unscaled. Otherwise it
    // follows the horizontal scale and is cut towards zero: 3 at half size becomes 1.
    if (state.windowSize == state.viewportSize || state.windowSize.width == 0) return state.textExtra;
    return static_cast<int>(int64_t{state.textExtra} * std::abs(state.viewportSize.width) /
                            std::abs(state.windowSize.width));
}

int WidthOf(const Font& font, int extra, std::string_view text) {
    int width = font.TextWidth(text);
    // Counted by characters, not by bytes: one that takes two bytes gets the extra once.
    if (extra != 0) ForEachCharacter(text, [&](AnsiCharacter, size_t) { width += extra; });
    return width;
}

// The common part of an area and a rectangle whose numbers may pass 16 bits.
Rect PartOf(const Rect& area, int left, int top, int right, int bottom) {
    // Compared as int before a Rect is made. Past this test the larger left and the smaller right
    // lie within reach of the area: for an area 0..100, a span from -40000 to 50 becomes 0..50.
    if (left >= area.right || top >= area.bottom || right <= area.left || bottom <= area.top) return {};
    Rect part(std::max<int>(area.left, left), std::max<int>(area.top, top), std::min<int>(area.right, right),
              std::min<int>(area.bottom, bottom));
    // A span without width or height inside the area passes the test above, and is turned into the
    // plain empty rectangle here.
    return part.empty() ? Rect() : part;
}

// A line of text on its way to the surface, in device pixels.
struct TextLine {
    // Borrowed, like the text and the advances: PaintText keeps the font alive while the line is
    // in use.
    const Font& font;
    std::string_view text;
    int extra;
    int left;
    int baseline;
    int width;
    std::span<const int> advances;  // one for each byte; none: the font's own

    int Advance(AnsiCharacter character, size_t at) const {
        if (advances.empty()) return font.Advance(character) + extra;
        // A character above 0xFF takes two bytes and so the room of both: 6 and 5 make 11. Given
        // advances are final, and the extra is not added to them.
        return character > 0xFF ? advances[at] + advances[at + 1] : advances[at];
    }

    // Where ink may fall: slanted and accented letters reach out of their cells.
    Rect Reach(const Rect& area) const {
        // One font height of margin on each side. With height 16, ascent 13, descent 3 and the
        // baseline at 100, the reach goes from 71 to 119.
        int margin = font.metrics().height;
        return PartOf(area, left - margin, baseline - font.metrics().ascent - margin, left + width + margin,
                      baseline + font.metrics().descent + margin);
    }

    // Both return the area that they may have changed.
    Rect Fill(Surface& surface, const Region& clip, int top, int height, Color color) const {
        Ink ink = Ink::Solid(surface.ValueOf(color));
        Rect changed;
        // The rectangle is cut by each part of the clip in turn, because FillArea knows nothing of
        // a clip. The result is the box around the pieces.
        for (const Rect& part : clip.rects()) {
            Rect area = PartOf(part, left, top, left + width, top + height);
            FillArea(surface, area, ink, kTablePattern);
            changed = Union(changed, area);
        }
        return changed;
    }

    Rect Draw(Surface& surface, const Region& clip, Color color) const {
        const FontMetrics& metrics = font.metrics();
        Rect bounds = clip.Bounds();
        Rect changed;
        int x = left;
        ForEachCharacter(text, [&](AnsiCharacter character, size_t at) {
            const Glyph& glyph = font.GlyphOf(character);
            int from = x + glyph.left;
            // A glyph's top counts upwards from the baseline, while the surface counts downwards.
            int top = baseline - glyph.top;
            Rect area = PartOf(bounds, from, top, from + glyph.width, top + glyph.height);
            // Blank glyphs and those outside the clip's bounds are passed over. The bounds are
            // just a quick test; PaintCoverage gets the full clip.
            if (!area.empty()) {
                PaintCoverage(surface, clip, Point(from, top), {glyph.width, glyph.height}, glyph.coverage,
                              color);
                changed = Union(changed, area);
            }
            // The place moves on even when the glyph was not drawn, or the rest of the line would
            // shift.
            x += Advance(character, at);
        });
        // Rules span the full width of the line, gaps between characters included, so they are
        // drawn once and not letter by letter.
        auto rule = [&](int top) {
            changed = Union(changed, Fill(surface, clip, top, metrics.lineThickness, color));
        };
        if (font.request().underline) rule(baseline + metrics.underlineTop);
        if (font.request().strikeOut) rule(baseline - metrics.strikeOutTop);
        return changed;
    }
};

// Paints the parts of a line as if it were turned around a point. Each pixel asks what lay at its place before.
class TurnedPainter {
 public:
    // The angle is in tenths of a degree: 900 x pi / 1800 is a quarter turn.
    TurnedPainter(Surface& surface, const Region& clip, Point centre, int angle)
        : surface_(surface),
          clip_(clip),
          centre_(centre),
          cosine_(std::cos(angle * std::numbers::pi / 1800)),
          sine_(std::sin(angle * std::numbers::pi / 1800)) {}

    void Draw(const TextLine& line, const Canvas::State& state) const {
        const FontMetrics& metrics = line.font.metrics();
        auto bar = [&](int top, int height, Color color) {
            Paint(line.left, top, {line.width, height}, {}, color);
        };
        // The background goes first, as the glyphs are painted over it. Each piece is turned by
        // itself around the same centre, so together they still form one line.
        if (state.backMode == BackMode::kOpaque)
            bar(line.baseline - metrics.ascent, metrics.height, state.backColor);
        int x = line.left;
        ForEachCharacter(line.text, [&](AnsiCharacter character, size_t at) {
            const Glyph& glyph = line.font.GlyphOf(character);
            Paint(x + glyph.left, line.baseline - glyph.top, {glyph.width, glyph.height}, glyph.coverage,
                  state.textColor);
            x += line.Advance(character, at);
        });
        if (line.font.request().underline)
            bar(line.baseline + metrics.underlineTop, metrics.lineThickness, state.textColor);
        if (line.font.request().strikeOut)
            bar(line.baseline - metrics.strikeOutTop, metrics.lineThickness, state.textColor);
    }

 private:
    // Without coverage the whole rectangle is painted.
    void Paint(int left, int top, Size size, std::span<const uint8_t> coverage, Color color) const {
        // The middle of the piece is turned first, and its pixels are then found relative to it.
        // With y growing downwards these signs turn counter-clockwise: at 90 degrees a middle 10
        // pixels to the right of the centre lands 10 pixels above it.
        const double middleX = left - centre_.x + size.width / 2.0;
        const double middleY = top - centre_.y + size.height / 2.0;
        const double turnedX = centre_.x + middleX * cosine_ + middleY * sine_;
        const double turnedY = centre_.y - middleX * sine_ + middleY * cosine_;
        // Half the diagonal and one pixel to spare: a square of this reach around the middle holds
        // the piece at any angle. A piece of 6 x 8 needs 10 / 2 + 1 = 6.
        const double reach = std::hypot(size.width, size.height) / 2 + 1;
        // Limited while still a double, so that a far-off value fits a coordinate. What lies below
        // 0 is off the surface anyway.
        auto coordinate = [](double value) {
            return static_cast<int>(std::clamp<double>(value, 0, INT16_MAX));
        };
        const Rect area =
            Intersect(clip_.Bounds(), {coordinate(turnedX - reach), coordinate(turnedY - reach),
                                       coordinate(turnedX + reach), coordinate(turnedY + reach)});
        std::vector<uint8_t> turned;
        for (int y = area.top; y < area.bottom; ++y) {
            for (int x = area.left; x < area.right; ++x) {
                // The pixel's middle is what gets tested, hence the half.
                const double dx = x + 0.5 - turnedX;
                const double dy = y + 0.5 - turnedY;
                // The turn is undone here, and half the size added to count from the piece's
                // corner. Going back from the target leaves no holes, as going forward from the
                // glyph could. Rounding must be downwards: cutting -0.3 to 0 would draw a column
                // too many.
                const int column = static_cast<int>(std::floor(dx * cosine_ - dy * sine_ + size.width / 2.0));
                const int row = static_cast<int>(std::floor(dx * sine_ + dy * cosine_ + size.height / 2.0));
                const bool inside = column >= 0 && column < size.width && row >= 0 && row < size.height;
                // Pixels outside the piece are stored as 0 too, since the coverage must have an
                // entry for every pixel of the area, row by row.
                turned.push_back(!inside ? 0
                                 : coverage.empty()
                                     ? 255
                                     : coverage[static_cast<size_t>(row * size.width + column)]);
            }
        }
        if (turned.empty()) return;
        PaintCoverage(surface_, clip_, area.origin(), {area.width(), area.height()}, turned, color);
        surface_.MarkChanged(area);
    }

    Surface& surface_;
    // Refers to the caller's clip, which must outlive the painter.
    const Region& clip_;
    Point centre_;
    double cosine_;
    double sine_;
};

// Where a text starts in device pixels, and how far it moves the drawing position.
struct Placement {
    int left;
    int baseline;
    // Signed: right-aligned text moves the position to the left, centred text not at all.
    int step;
};

Placement Place(unsigned align, Point at, int width, const FontMetrics& metrics) {
    constexpr unsigned kHorizontal = kAlignCenter, kVertical = kAlignBaseline;
    Placement place{at.x, at.y, width};
    // The whole field is compared, not a single bit: kAlignCenter is 6 and contains the 2 of
    // kAlignRight, just as 24 contains the 8 of kAlignBottom. Right-aligned at 100 with a width of
    // 40, the text starts at 60 and the step is -40.
    if ((align & kHorizontal) == kAlignRight) {
        place.left -= width;
        place.step = -width;
    } else if ((align & kHorizontal) == kAlignCenter) {
        place.left -= width / 2;
        place.step = 0;
    }
    // The baseline lies an ascent below the top and a descent above the bottom; for kAlignBaseline
    // the point is already on it.
    if ((align & kVertical) == kAlignTop) place.baseline += metrics.ascent;
    if ((align & kVertical) == kAlignBottom) place.baseline -= metrics.descent;
    return place;
}

}  // namespace

void Canvas::PaintText(Region clip, Point at, std::string_view text, std::span<const int> advances) {
    std::shared_ptr<const Font> font = DeviceFont(state);
    bool moves = (state.textAlign & kAlignUpdatePosition) != 0;
    // With kAlignUpdatePosition the point given by the caller is ignored and the drawing position
    // takes its place.
    Point start = ToDevice(moves ? state.position : at);
    int extra = DeviceExtra(state);
    int width =
        advances.empty() ? WidthOf(*font, extra, text) : std::accumulate(advances.begin(), advances.end(), 0);
    Placement place = Place(state.textAlign, start, width, font->metrics());
    // Only x moves, and it does so even if nothing is visible, so the next call continues at the
    // right place.
    if (moves) state.position.x = ToLogical(Point(start.x + place.step, start.y)).x;

    TextLine line{*font, text, extra, place.left, place.baseline, width, advances};
    Surface& surface = *surface_;
    if (recorder_ != nullptr) {
        // One step for each byte. The second byte of a two-byte character keeps 0, because the
        // first carries the whole advance.
        std::vector<int> steps(text.size());
        ForEachCharacter(text,
                         [&](AnsiCharacter character, size_t i) { steps[i] = line.Advance(character, i); });
        recorder_->Text(clip, start, text, *font, steps);
    }
    // Whole turns count as no turn and take the quicker way below. TurnedPainter tells the surface
    // about its changes itself.
    if (state.textAngle % 3600 != 0)
        return TurnedPainter(surface, clip, start, state.textAngle).Draw(line, state);
    // Narrowing the clip to what the line can reach spares the work on its other parts.
    clip.IntersectWith(line.Reach(surface.bounds()));
    if (text.empty() || clip.empty()) return;
    Rect changed;
    if (state.backMode == BackMode::kOpaque) {
        const FontMetrics& metrics = font->metrics();
        changed = line.Fill(surface, clip, place.baseline - metrics.ascent, metrics.height, state.backColor);
    }
    // Drawn after the background, and both are reported as one change.
    surface.MarkChanged(Union(changed, line.Draw(surface, clip, state.textColor)));
}

void Canvas::TextOut(Point at, std::string_view text) { PaintText(EffectiveClip(), at, text, {}); }

void Canvas::TextOut(Point at, std::string_view text, std::span<const int> advances) {
    // A list that does not match the text byte for byte is dropped in favour of the font's own
    // advances. TextLine::Advance relies on this when it reads the entry after a first byte.
    PaintText(EffectiveClip(), at, text, advances.size() == text.size() ? advances : std::span<const int>());
}

void Canvas::TextOut(Point at, std::string_view text, const Rect& clip, bool fillClip) {
    // Filled before the text, and with the logical rectangle, since FillRect maps it itself.
    if (fillClip) FillRect(clip, state.backColor);
    Region visible = EffectiveClip();
    visible.IntersectWith(Ordered(ToDevice(clip)));
    PaintText(visible, at, text, {});
}

Size Canvas::TextExtent(std::string_view text) const {
    // Font and extra come from the same helpers as in PaintText, so what is measured is what will
    // be drawn.
    std::shared_ptr<const Font> font = DeviceFont(state);
    Size size = {WidthOf(*font, DeviceExtra(state), text), font->metrics().height};
    if (state.windowSize == state.viewportSize) return size;
    // The mapping backwards: 30 pixels with window 2 and viewport 3 are 20 logical units. The sign
    // is dropped, as a size stays positive under a flipped mapping, and a viewport of 0 counts as
    // 1.
    auto logical = [](int length, int window, int viewport) {
        return static_cast<int>(std::abs(int64_t{length} * window / (viewport == 0 ? 1 : viewport)));
    };
    return {logical(size.width, state.windowSize.width, state.viewportSize.width),
            logical(size.height, state.windowSize.height, state.viewportSize.height)};
}

}  // namespace platform
