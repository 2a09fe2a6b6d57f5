/*
 * Places, maps and measures rectangles and points without keeping any state. Mapping treats the
 * two directions separately: an Axis is built for each from the two frames, and its results are
 * cut to 16 bits. Resize handles are looked up in one table that tells which side each handle
 * takes on each axis, and the functions for handle points and mirroring both read it.
 */
#include "player/core/geometry.h"

#include <algorithm>
#include <cmath>

#include "player/core/fixed.h"

namespace player {

namespace {

// Keeps the low 16 bits as a signed number, so values outside the range wrap: 40000 becomes
// -25536.
int Cut(int64_t coordinate) { return static_cast<int16_t>(coordinate); }

// One axis of a mapping between frames.
struct Axis {
    // The order matters: members are initialized as declared here, and the two lengths are
    // computed from the four edges before them.
    int64_t fromLow, fromHigh, toLow, toHigh, fromLength, toLength;

    Axis(int fromA, int fromB, int toA, int toB, bool mirror)
        : fromLow(fromA),
          fromHigh(fromB),
          toLow(mirror ? toB : toA),
          toHigh(mirror ? toA : toB),
          fromLength(fromHigh - fromLow),
          toLength(toHigh - toLow) {
        // A frame without extent would divide by zero. If the target has none either, both lengths
        // become 1 and distances from the edge are kept as they are.
        if (fromLength == 0) {
            fromLength = 1;
            if (toLength == 0) toLength = 1;
        }
    }
    // Low measures from the low edge and High from the high edge, so an edge that lies on the
    // frame lands exactly on the target's edge despite rounding. From 0..100 to 200..400, Low(25)
    // is 250 and High(50) is 300. Mirrored, the target length is -200 and Low(25) is 350.
    int Low(int value) const { return Cut(toLow + toLength * (value - fromLow) / fromLength); }
    int High(int value) const { return Cut(toHigh + toLength * (value - fromHigh) / fromLength); }
};

Axis HorizontalAxis(const Rect& from, const Rect& to, int mirrorFlags) {
    return {from.left, from.right, to.left, to.right, (mirrorFlags & kMirrorHorizontally) != 0};
}
Axis VerticalAxis(const Rect& from, const Rect& to, int mirrorFlags) {
    return {from.top, from.bottom, to.top, to.bottom, (mirrorFlags & kMirrorVertically) != 0};
}

// Returns the distance to move. 90..120 within 0..100 gives -20. For 0..150 the high edge asks for
// -50, but the low edge allows no less than 0, and the outer maximum lets the low edge win.
int MoveInside(int low, int high, int boundLow, int boundHigh) {
    return std::max(boundLow - low, std::min(0, boundHigh - high));
}

// By handle: which side of the rectangle its point takes, 0 when the handle does not move that axis.
enum Side : int8_t { kNone, kLow, kHigh };
struct HandleSides {
    Side x, y;
};
constexpr HandleSides kHandles[9] = {{kNone, kNone}, {kLow, kLow},   {kNone, kLow},
                                     {kHigh, kLow},  {kHigh, kNone}, {kHigh, kHigh},
                                     {kNone, kHigh}, {kLow, kHigh},  {kLow, kNone}};

// Any number outside 1 to 8 is treated as handle 0, which moves neither axis, so the table is
// never read out of range.
HandleSides SidesOf(int handle) { return kHandles[handle >= 1 && handle <= 8 ? handle : 0]; }

int OnSide(Side side, int low, int high) { return side == kNone ? 0 : side == kLow ? low : high; }

}  // namespace

Point GetRectCenter(const Rect& rect) { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }

Rect RectFromPoints(Point p, Point q) {
    return {std::min(p.x, q.x), std::min(p.y, q.y), std::max(p.x, q.x), std::max(p.y, q.y)};
}

Rect MoveRectTo(Point topLeft, const Rect& rect) {
    return rect.Offset(topLeft.x - rect.left, topLeft.y - rect.top);
}

Rect CenterRectOnPoint(Point center, const Rect& rect) {
    Point now = GetRectCenter(rect);
    return rect.Offset(center.x - now.x, center.y - now.y);
}

Rect KeepRectInside(const Rect& rect, const Rect& bounds) {
    return rect.Offset(MoveInside(rect.left, rect.right, bounds.left, bounds.right),
                       MoveInside(rect.top, rect.bottom, bounds.top, bounds.bottom));
}

Rect ClipRectTo(const Rect& bounds, const Rect& rect) {
    // A rectangle wholly outside collapses onto the nearest edge of the bounds: 120..150 in 0..100
    // becomes 100..100.
    auto clip = [](int value, int low, int high) { return std::max(low, std::min(value, high)); };
    return {clip(rect.left, bounds.left, bounds.right), clip(rect.top, bounds.top, bounds.bottom),
            clip(rect.right, bounds.left, bounds.right), clip(rect.bottom, bounds.top, bounds.bottom)};
}

bool RectsTouch(const Rect& a, const Rect& b) {
    return a.right >= b.left && b.right >= a.left && a.bottom >= b.top && b.bottom >= a.top;
}

Rect MapRectBetween(const Rect& rect, const Rect& from, const Rect& to, int mirrorFlags) {
    Axis x = HorizontalAxis(from, to, mirrorFlags);
    Axis y = VerticalAxis(from, to, mirrorFlags);
    // Mirroring swaps low and high results, so the corners are sorted again to keep left before
    // right and top before bottom.
    return RectFromPoints({x.Low(rect.left), y.Low(rect.top)}, {x.High(rect.right), y.High(rect.bottom)});
}

Point MapPointBetween(Point point, const Rect& from, const Rect& to, int mirrorFlags) {
    return {HorizontalAxis(from, to, mirrorFlags).Low(point.x),
            VerticalAxis(from, to, mirrorFlags).Low(point.y)};
}

// Four steps around the ring of eight: 1 gives 5, and 6 gives 9 % 8 + 1 = 2.
int OppositeHandle(int handle) { return handle < 1 || handle > 8 ? 0 : (handle + 3) % 8 + 1; }

int CornerHandleOf(Point p, Point q) {
    // y grows downward, so a larger y is the bottom. Equal coordinates count as left and top: two
    // equal points give 1.
    if (p.x > q.x) return p.y > q.y ? 5 : 3;
    return p.y > q.y ? 7 : 1;
}

Point CombineHandlePoint(Point bottomRight, Point topLeft, int handle) {
    HandleSides sides = SidesOf(handle);
    return {OnSide(sides.x, topLeft.x, bottomRight.x), OnSide(sides.y, topLeft.y, bottomRight.y)};
}

// A drag point level with the anchor counts as crossing only for anchors on the right and at the top.
int ResizeMirrorFlags(Point anchor, int anchorHandle, Point drag) {
    HandleSides sides = SidesOf(anchorHandle);
    int flags = kMirrorNone;
    // An axis flips when the drag point lies on the side that the anchor itself takes. With handle
    // 1 anchored at (10, 10) and a drag to (5, 20), x has passed the anchor and y has not, so only
    // the horizontal flag is set.
    if (anchor.x != 0 && sides.x == (drag.x < anchor.x ? kLow : kHigh)) flags |= kMirrorHorizontally;
    if (anchor.y != 0 && sides.y == (drag.y > anchor.y ? kHigh : kLow)) flags |= kMirrorVertically;
    return flags;
}

int64_t SquaredDistance(Point p, Point q) {
    int64_t dx = q.x - p.x;
    int64_t dy = q.y - p.y;
    return dx * dx + dy * dy;
}

int PointDistance(Point p, Point q) {
    return Cut(static_cast<int64_t>(std::sqrt(static_cast<double>(SquaredDistance(p, q)))));
}

Point NearestPointOnLine(Point a, Point b, Point q) {
    // Level and upright lines are answered first, because one of the two quotients below would
    // divide by zero.
    if (a.y == b.y) return {q.x, a.y};
    if (a.x == b.x) return {a.x, q.y};
    double dx = b.x - a.x;
    double dy = b.y - a.y;
    double slope = dy / dx;
    double inverse = dx / dy;
    // Where the line through a meets the line through q with slope -inverse. The slope and its
    // inverse share a sign, so their sum is not 0. For a (0, 0), b (10, 10) and q (10, 0), x is 10
    // / 2 = 5 and y is 5. The foot may lie beyond a or b.
    double x = (slope * a.x + inverse * q.x + (q.y - a.y)) / (slope + inverse);
    return {static_cast<int>(x), a.y + static_cast<int>(slope * (x - a.x))};
}

}  // namespace player
