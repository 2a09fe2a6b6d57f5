// How vector graphics look, and the primitives that draw them. Shapes of stored pictures, shapes that scripts draw,
// buttons and frames all go through here, so one style gives the same pixels everywhere.
//
// `background` is what ink mode kErase paints with. A primitive leaves the canvas's state as it found it.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "platform/drawing/canvas.h"
#include "player/core/geometry.h"

namespace player {

using platform::Canvas;
using platform::Color;

// Stored pictures may hold other numbers.
enum class InkMode : uint8_t {
    kMatted = 0,  // opaque, but a bitmap's mask counts
    kTransparent = 1,
    kInverse = 2,
    kErase = 3,
    kOpaque = 4,
    kThroughAlpha = 7,  // only imported images and sprites have it
};

enum LineEnds : uint8_t { kNoArrows = 0, kArrowAtStart = 1, kArrowAtEnd = 2, kArrowsAtBoth = 3 };

// A byte a row. Bits of 0 take the foreground colour, so all zeros is solid.
using Pattern = std::array<uint8_t, 8>;

struct DrawStyle {
    InkMode mode = InkMode::kOpaque;
    LineEnds lineEnds = kNoArrows;
    bool fillOn = true;
    Color fillForeground = platform::kBlack;
    Color fillBackground = platform::kWhite;
    Pattern fillPattern = {};
    bool penOn = true;
    int16_t penWidth = 1;
    int16_t penHeight = 1;
    Color penColor = platform::kBlack;
    Color penBackground = platform::kWhite;
    Pattern penPattern = {};  // all ones: the pen draws in white

    friend bool operator==(const DrawStyle&, const DrawStyle&) = default;
};

void DrawRectangleObject(Canvas& canvas, const DrawStyle& style, const Rect& rect, Color background);
void DrawEllipseObject(Canvas& canvas, const DrawStyle& style, const Rect& rect, Color background);
void DrawRoundRectObject(Canvas& canvas, const DrawStyle& style, const Rect& rect, platform::Size corner,
                         Color background);
void DrawArcObject(Canvas& canvas, const DrawStyle& style, const Rect& rect, Point start, Point end,
                   Color background);
void DrawPieObject(Canvas& canvas, const DrawStyle& style, const Rect& rect, Point start, Point end,
                   Color background);
void DrawPolygonObject(Canvas& canvas, const DrawStyle& style, std::span<const Point> points,
                       Color background);
void DrawLineObject(Canvas& canvas, const DrawStyle& style, Point start, Point end, Color background);
// An outline with the canvas's own pen. Nothing in the player uses this.
void DrawFrameRect(Canvas& canvas, const Rect& rect);

// All that a line with this pen may touch.
Rect LineObjectBounds(Point start, Point end, int pen, bool arrows);

// The colour behind everything that the open piece shows; white without a piece.
Color PieceWindowColor();

}  // namespace player
