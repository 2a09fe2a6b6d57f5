// Text of a canvas: single lines in the current font.
#include <algorithm>
#include <cstdlib>

#include "platform/drawing/canvas.h"
#include "platform/drawing/raster.h"

namespace platform {
namespace {

// The font as it must be drawn under a mapping that is not 1 to 1: scaled as everything else.
std::shared_ptr<const Font> DeviceFont(const Canvas::State& state) {
    if (state.windowSize == state.viewportSize) return state.font;
    auto scaled = [](int length, int viewport, int window) {
        int64_t numerator = std::abs(int64_t{length} * viewport);
        return static_cast<int>((numerator + std::abs(window) / 2) / std::max(std::abs(window), 1));
    };
    const FontMetrics& metrics = state.font->metrics();
    FontRequest request = state.font->request();
    int em = metrics.height - metrics.internalLeading;
    request.height = -std::max(scaled(em, state.viewportSize.height, state.windowSize.height), 1);
    int width = scaled(metrics.averageWidth, state.viewportSize.width, state.windowSize.width);
    int sameShape = scaled(metrics.averageWidth, state.viewportSize.height, state.windowSize.height);
    if (width != sameShape || request.width != 0) request.width = std::max(width, 1);
    return GetFont(request);
}

int DeviceExtra(const Canvas::State& state) {
    if (state.windowSize == state.viewportSize || state.windowSize.width == 0) return state.textExtra;
    return static_cast<int>(int64_t{state.textExtra} * std::abs(state.viewportSize.width) /
                            std::abs(state.windowSize.width));
}

int WidthOf(const Font& font, int extra, std::string_view text) {
    return font.TextWidth(text) + extra * static_cast<int>(text.size());
}

// The common part of an area and a rectangle whose numbers may pass 16 bits.
Rect PartOf(const Rect& area, int left, int top, int right, int bottom) {
    Rect part(std::max<int>(area.left, left), std::max<int>(area.top, top), std::min<int>(area.right, right),
              std::min<int>(area.bottom, bottom));
    return part.empty() ? Rect() : part;
}

// A line of text on its way to the surface, in device pixels.
struct TextLine {
    const Font& font;
    std::string_view text;
    int extra;
    int left;
    int baseline;
    int width;

    // Where ink may fall: slanted and accented letters reach out of their cells.
    Rect Reach(const Rect& area) const {
        int margin = font.metrics().height;
        return PartOf(area, left - margin, baseline - font.metrics().ascent - margin, left + width + margin,
                      baseline + font.metrics().descent + margin);
    }

    // Both return the area that they may have changed.
    Rect Fill(Surface& surface, const Region& clip, int top, int height, Color color) const {
        Ink ink = Ink::Solid(surface.ValueOf(color));
        Rect changed;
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
        for (char c : text) {
            const Glyph& glyph = font.GlyphOf(static_cast<uint8_t>(c));
            int from = x + glyph.left;
            int top = baseline - glyph.top;
            Rect area = PartOf(bounds, from, top, from + glyph.width, top + glyph.height);
            if (!area.empty()) {
                PaintCoverage(surface, clip, Point(from, top), {glyph.width, glyph.height}, glyph.coverage,
                              color);
                changed = Union(changed, area);
            }
            x += glyph.advance + extra;
        }
        auto rule = [&](int top) {
            changed = Union(changed, Fill(surface, clip, top, metrics.lineThickness, color));
        };
        if (font.request().underline) rule(baseline + metrics.underlineTop);
        if (font.request().strikeOut) rule(baseline - metrics.strikeOutTop);
        return changed;
    }
};

// Where a text starts in device pixels, and how far it moves the drawing position.
struct Placement {
    int left;
    int baseline;
    int step;
};

Placement Place(unsigned align, Point at, int width, const FontMetrics& metrics) {
    constexpr unsigned kHorizontal = kAlignCenter, kVertical = kAlignBaseline;
    Placement place{at.x, at.y, width};
    if ((align & kHorizontal) == kAlignRight) {
        place.left -= width;
        place.step = -width;
    } else if ((align & kHorizontal) == kAlignCenter) {
        place.left -= width / 2;
        place.step = 0;
    }
    if ((align & kVertical) == kAlignTop) place.baseline += metrics.ascent;
    if ((align & kVertical) == kAlignBottom) place.baseline -= metrics.descent;
    return place;
}

void DrawLine(Canvas& canvas, Region clip, Point at, std::string_view text) {
    Canvas::State& state = canvas.state;
    std::shared_ptr<const Font> font = DeviceFont(state);
    bool moves = (state.textAlign & kAlignUpdatePosition) != 0;
    Point start = canvas.ToDevice(moves ? state.position : at);
    int extra = DeviceExtra(state);
    int width = WidthOf(*font, extra, text);
    Placement place = Place(state.textAlign, start, width, font->metrics());
    if (moves) state.position.x = canvas.ToLogical(Point(start.x + place.step, start.y)).x;

    TextLine line{*font, text, extra, place.left, place.baseline, width};
    Surface& surface = canvas.surface();
    clip.IntersectWith(line.Reach(surface.bounds()));
    if (text.empty() || clip.empty()) return;
    Rect changed;
    if (state.backMode == BackMode::kOpaque) {
        const FontMetrics& metrics = font->metrics();
        changed = line.Fill(surface, clip, place.baseline - metrics.ascent, metrics.height, state.backColor);
    }
    surface.MarkChanged(Union(changed, line.Draw(surface, clip, state.textColor)));
}

}  // namespace

void Canvas::TextOut(Point at, std::string_view text) { DrawLine(*this, EffectiveClip(), at, text); }

void Canvas::TextOut(Point at, std::string_view text, const Rect& clip, bool fillClip) {
    if (fillClip) FillRect(clip, state.backColor);
    Region visible = EffectiveClip();
    visible.IntersectWith(Ordered(ToDevice(clip)));
    DrawLine(*this, visible, at, text);
}

Size Canvas::TextExtent(std::string_view text) const {
    std::shared_ptr<const Font> font = DeviceFont(state);
    Size size = {WidthOf(*font, DeviceExtra(state), text), font->metrics().height};
    if (state.windowSize == state.viewportSize) return size;
    auto logical = [](int length, int window, int viewport) {
        return static_cast<int>(std::abs(int64_t{length} * window / (viewport == 0 ? 1 : viewport)));
    };
    return {logical(size.width, state.windowSize.width, state.viewportSize.width),
            logical(size.height, state.windowSize.height, state.viewportSize.height)};
}

}  // namespace platform
