/*
 * Turns a DrawStyle into pen, brush, pattern colours and draw mode, and draws shapes and lines on
 * a canvas with them. Shapes go through DrawInStyle, which may run the drawing code twice to leave
 * holes in a pattern; round shapes may also be split into fill and outline. Line bodies are mostly
 * painted as filled areas, and arrowheads are polygons. Tools puts the canvas's drawing state back
 * when a primitive ends.
 */
#include "player/display/drawing/draw_style.h"

#include <algorithm>
#include <cmath>

namespace player {

using platform::Brush;
using platform::DrawMode;
using platform::kBlack;
using platform::kWhite;
using platform::Pen;

namespace {

constexpr Pattern kSolid = {};
constexpr Pattern kAllOnes = {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};
constexpr Pen kNoPen = {platform::PenStyle::kNull, 1, kBlack};

// Lends the canvas's tools to one primitive. Saving the whole state would copy the clip each time.
class Tools {
 public:
    explicit Tools(Canvas& canvas)
        : state_(canvas.state),
          pen_(state_.pen),
          brush_(state_.brush),
          textColor_(state_.textColor),
          backColor_(state_.backColor),
          drawMode_(state_.drawMode) {}
    Tools(const Tools&) = delete;
    Tools& operator=(const Tools&) = delete;
    // Runs on early returns too, and puts back the five values that the constructor copied.
    ~Tools() {
        Take(pen_, brush_, drawMode_);
        SetPatternColors(textColor_, backColor_);
    }

    void Take(const Pen& pen, const Brush& brush, DrawMode mode) {
        state_.pen = pen;
        state_.brush = brush;
        state_.drawMode = mode;
    }
    void SetPatternColors(Color zeros, Color ones) {
        state_.textColor = zeros;
        state_.backColor = ones;
    }

 private:
    Canvas::State& state_;
    Pen pen_;
    Brush brush_;
    Color textColor_;
    Color backColor_;
    DrawMode drawMode_;
};

DrawMode DrawModeOf(const DrawStyle& style) {
    return style.mode == InkMode::kInverse ? DrawMode::kXor : DrawMode::kCopy;
}

// What the ink mode makes of a colour.
Color InkColor(const DrawStyle& style, Color own, Color background) {
    if (style.mode == InkMode::kErase) return background;
    // White has all its bits set, so under kXor it inverts what lies below; the style's own
    // colours play no part.
    return style.mode == InkMode::kInverse ? kWhite : own;
}

Pen StylePen(const DrawStyle& style, Color background) {
    if (!style.penOn || style.penWidth <= 0 || style.penHeight <= 0) return kNoPen;
    const Color own = style.penPattern == kAllOnes ? kWhite : style.penColor;
    return {platform::PenStyle::kSolid, style.penWidth, InkColor(style, own, background)};
}

// Whether what lies below shows through the ones of the fill pattern.
bool FillHasHoles(const DrawStyle& style) {
    if (!style.fillOn) return false;
    // An erasing fill counts even when solid, though it then has no ones. A transparent fill
    // counts only if it has a pattern whose ones would be white.
    return style.mode == InkMode::kErase || (style.mode == InkMode::kTransparent &&
                                             style.fillPattern != kSolid && style.fillBackground == kWhite);
}

// Has `draw` called, once or twice, with the canvas's tools set for the style.
template <class Draw>
void DrawInStyle(Canvas& canvas, const DrawStyle& style, Color background, Draw draw) {
    Tools tools(canvas);
    const Pen pen = StylePen(style, background);
    const Color fill = InkColor(style, style.fillForeground, background);
    const Brush brush = !style.fillOn                 ? Brush::Null()
                        : style.fillPattern == kSolid ? Brush::Solid(fill)
                                                      : Brush::Pattern(style.fillPattern);
    if (FillHasHoles(style)) {
        // What will be painted is made white first; then white is the colour that changes nothing.
        tools.Take({pen.style, pen.width, kWhite}, Brush::Pattern(style.fillPattern), DrawMode::kMerge);
        // Take a pixel P. Under a zero of the pattern it becomes white, and white masked with
        // `fill` is `fill`. Under a one it is merged with black and then masked with white, and
        // stays P. `draw` must cover the same pixels in both calls.
        tools.SetPatternColors(kWhite, kBlack);
        draw();
        tools.Take(pen, brush, DrawMode::kMask);
        tools.SetPatternColors(fill, kWhite);
    } else {
        tools.Take(pen, brush, DrawModeOf(style));
        // Under kXor black changes nothing, so the pattern's ones leave the picture alone when
        // inverting.
        tools.SetPatternColors(fill, style.mode == InkMode::kInverse ? kBlack : style.fillBackground);
    }
    draw();
}

// Pens have their middle on a shape's edge; this edge keeps the outline inside the rectangle.
Rect InsetRectForPen(const DrawStyle& style, const Rect& rect) {
    // For (0, 0, 10, 10), pen 3 gives (1, 1, 9, 9) and pen 2 gives (1, 1, 10, 10). A pen of 0
    // counts as even, so a shape without outline gets (0, 0, 11, 11). The height of the pen serves
    // for both directions.
    const int pen = style.penOn ? style.penHeight : 0;
    const int grown = pen % 2 == 0 ? 1 : 0;
    return Rect(rect.left, rect.top, rect.right + grown, rect.bottom + grown).Inset(pen / 2, pen / 2);
}

DrawStyle WithoutPen(DrawStyle style) {
    style.penOn = false;
    return style;
}

DrawStyle WithoutFill(DrawStyle style) {
    style.fillOn = false;
    return style;
}

template <class Draw>
void DrawRoundShape(Canvas& canvas, const DrawStyle& style, const Rect& rect, Color background, Draw draw) {
    auto drawPart = [&](const DrawStyle& part, const Rect& area) {
        DrawInStyle(canvas, part, background, [&] { draw(InsetRectForPen(part, area)); });
    };
    // Under kXor a pixel painted by both fill and outline would turn back, so the fill is drawn
    // apart and further in. For (0, 0, 10, 10) it gets (1, 1, 9, 9), which InsetRectForPen grows
    // to (1, 1, 10, 10).
    if (style.mode == InkMode::kInverse && style.penOn && style.fillOn && style.penHeight == 1) {
        drawPart(WithoutPen(style), rect.Inset(1, 1));
        drawPart(WithoutFill(style), rect);
    } else {
        drawPart(style, rect);
    }
}

// --- Lines ---

int ArrowSize(int penWidth) { return penWidth == 1 ? 10 : penWidth == 2 ? 13 : (penWidth + 4) * 5 / 2 - 1; }

// The way that so many pixels of the line cover.
Point WalkAlong(int dx, int dy, int steps) {
    // The longer direction gets `steps` pixels and the other its share, rounded: for 30, -10 and 7
    // steps, 450 / 60 = 7 and 170 / 60 = 2, so (7, -2). dx and dy must not both be 0;
    // DrawLineObject calls this only for lines longer than their arrowheads.
    const int64_t longer = std::max(std::abs(dx), std::abs(dy));
    auto share = [&](int way) {
        const auto size = static_cast<int>((int64_t{2} * steps * std::abs(way) + longer) / (2 * longer));
        return way < 0 ? -size : size;
    };
    return {share(dx), share(dy)};
}

// `along` leads from the tip to the middle of the base, `across` from there to a corner. At size
// 11, halfWidth is 4.47 cut to 4.
void DrawArrowheads(Canvas& canvas, const DrawStyle& line, Point start, Point end, int size,
                    Color background) {
    constexpr double kSineOfHalfTheTip = 0.4067366;
    constexpr double kRightAngle = 1.57079635;
    const double angle = std::atan2(end.y - start.y, end.x - start.x);
    const auto halfWidth = static_cast<int>(size * kSineOfHalfTheTip);
    const Point along(static_cast<int>(size * std::cos(angle) + 0.5),
                      static_cast<int>(size * std::sin(angle) + 0.5));
    const Point across(static_cast<int>(halfWidth * std::cos(angle - kRightAngle)),
                       static_cast<int>(halfWidth * std::sin(angle - kRightAngle)));
    DrawStyle style;
    style.mode = line.mode;
    style.penOn = false;
    style.fillForeground = line.penColor;
    auto draw = [&](Point tip, Point base) {
        const Point corners[] = {tip, base - across, base + across, tip};
        DrawPolygonObject(canvas, style, corners, background);
    };
    if ((line.lineEnds & kArrowAtStart) != 0) draw(start, start + along);
    if ((line.lineEnds & kArrowAtEnd) != 0) draw(end, end - along);
}

// The pen is a rectangle with its middle on the line.
void DrawLineBody(Canvas& canvas, const DrawStyle& style, Point start, Point end, Color background) {
    auto penAt = [&](Point at) {
        const Point corner(at.x - style.penWidth / 2, at.y - style.penHeight / 2);
        return Rect(corner.x, corner.y, corner.x + style.penWidth, corner.y + style.penHeight);
    };
    Tools tools(canvas);
    const bool slants = start.x != end.x && start.y != end.y;
    // A slanting line one pixel wide is a polyline. With `start` moved to `end`, the branch for
    // straight lines then adds the pen's rectangle at the end.
    if (slants && style.penWidth == 1) {
        tools.Take(StylePen(style, background), Brush::Null(), DrawModeOf(style));
        const Point ends[] = {start, end};
        canvas.Polyline(ends);
        start = end;  // the last pixel is still to come
    }
    tools.Take(kNoPen, Brush::Solid(InkColor(style, style.penColor, background)), DrawModeOf(style));
    if (start.x == end.x || start.y == end.y) {
        // A 3 by 3 pen from (0, 0) to (10, 0) covers (-1, -1, 2, 2) up to (9, -1, 12, 2), so the
        // body is (-1, -1, 12, 2). The 1 added to it matches what InsetRectForPen does without a
        // pen.
        const Rect body = Union(penAt(start), penAt(end));
        canvas.Rectangle({body.left, body.top, body.right + 1, body.bottom + 1});
        return;
    }
    // With the start on the left, the area the pen sweeps is one of two hexagons: one for falling
    // lines, one for rising.
    if (start.x > end.x) std::swap(start, end);
    const Rect a = penAt(start);
    const Rect b = penAt(end);
    using Sweep = std::array<Point, 6>;
    const Sweep downwards = {{{a.left, a.top},
                              {a.right, a.top},
                              {b.right, b.top},
                              {b.right, b.bottom},
                              {b.left, b.bottom},
                              {a.left, a.bottom}}};
    const Sweep upwards = {{{a.left, a.top},
                            {b.left, b.top},
                            {b.right, b.top},
                            {b.right, b.bottom},
                            {a.right, a.bottom},
                            {a.left, a.bottom}}};
    canvas.Polygon(start.y < end.y ? downwards : upwards);
}

}  // namespace

void DrawRectangleObject(Canvas& canvas, const DrawStyle& style, const Rect& rect, Color background) {
    DrawInStyle(canvas, style, background, [&] { canvas.Rectangle(InsetRectForPen(style, rect)); });
}

void DrawEllipseObject(Canvas& canvas, const DrawStyle& style, const Rect& rect, Color background) {
    DrawRoundShape(canvas, style, rect, background, [&](const Rect& edge) { canvas.Ellipse(edge); });
}

void DrawRoundRectObject(Canvas& canvas, const DrawStyle& style, const Rect& rect, platform::Size corner,
                         Color background) {
    DrawRoundShape(canvas, style, rect, background,
                   [&](const Rect& edge) { canvas.RoundRect(edge, corner); });
}

void DrawArcObject(Canvas& canvas, const DrawStyle& style, const Rect& rect, Point start, Point end,
                   Color background) {
    // The fill is a pie without outline, painted first so that the arc lies on top.
    if (style.fillOn) DrawPieObject(canvas, WithoutPen(style), rect, start, end, background);
    DrawInStyle(canvas, style, background, [&] { canvas.Arc(InsetRectForPen(style, rect), start, end); });
}

void DrawPieObject(Canvas& canvas, const DrawStyle& style, const Rect& rect, Point start, Point end,
                   Color background) {
    DrawInStyle(canvas, style, background, [&] { canvas.Pie(InsetRectForPen(style, rect), start, end); });
}

void DrawPolygonObject(Canvas& canvas, const DrawStyle& style, std::span<const Point> points,
                       Color background) {
    if (points.empty()) return;
    // Polygon also joins the last point to the first. An open shape with a pen is therefore filled
    // on its own and then outlined: A, B, C fills a triangle but gets only the edges AB and BC.
    if (!style.penOn || points.front() == points.back()) {
        DrawInStyle(canvas, style, background, [&] { canvas.Polygon(points); });
        return;
    }
    if (style.fillOn) DrawPolygonObject(canvas, WithoutPen(style), points, background);
    DrawInStyle(canvas, style, background, [&] { canvas.Polyline(points); });
}

void DrawLineObject(Canvas& canvas, const DrawStyle& style, Point start, Point end, Color background) {
    if (!style.penOn || style.penWidth <= 0 || style.penHeight <= 0) return;
    const int dx = end.x - start.x;
    const int dy = end.y - start.y;
    const bool atStart = (style.lineEnds & kArrowAtStart) != 0;
    const bool atEnd = (style.lineEnds & kArrowAtEnd) != 0;
    const int size = ArrowSize(style.penWidth);
    const int arrows = atStart + atEnd;
    // Heads are left out when they would use up the line. With pen 1 a head is 10 long, so two of
    // them appear on a line of 21 but not on one of 20.
    if (arrows > 0 && arrows * size < static_cast<int>(std::hypot(dx, dy) + 0.5)) {
        DrawArrowheads(canvas, style, start, end, size + 1, background);
        // The body stops inside the head, so that its width does not show beside the tip: at size
        // 10 it ends 7 pixels earlier along the longer direction. The heads are drawn before this
        // because they need the true ends.
        const Point shortening = WalkAlong(dx, dy, 7 * size / 10);
        if (atStart) start = start + shortening;
        if (atEnd) end = end - shortening;
    }
    DrawLineBody(canvas, style, start, end, background);
}

void DrawFrameRect(Canvas& canvas, const Rect& rect) {
    // Needed only to put the brush back; pen and draw mode stay the caller's.
    Tools tools(canvas);
    canvas.state.brush = Brush::Null();
    canvas.Rectangle(rect);
}

Rect LineObjectBounds(Point start, Point end, int pen, bool arrows) {
    // Pen 3 has a margin of 1, or with arrows 1 + 7 * 5 / 4 = 9. An odd pen reaches one pixel
    // further right and down: at x, pen 3 covers x - 1 to x + 1, and the right edge lies just past
    // that.
    const int margin = pen / 2 + (arrows ? (pen == 1 ? 4 : pen + 4) * 5 / 4 : 0);
    const Rect bounds = RectFromPoints(start, end).Inset(-margin, -margin);
    return {bounds.left, bounds.top, bounds.right + (pen & 1), bounds.bottom + (pen & 1)};
}

}  // namespace player
