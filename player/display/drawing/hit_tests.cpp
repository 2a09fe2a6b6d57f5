#include "player/display/drawing/hit_tests.h"

#include <cstdlib>
#include <utility>

namespace player {

using platform::Size;

namespace {

// A shape whose top and bottom add up to 0 has no bounds and meets everything.
bool RectsMeet(const Rect& box, const Rect& shape) {
    return shape.top + shape.bottom == 0 || RectsTouch(box, shape);
}

// The part of an unfilled shape in which clicks pass through.
Rect Hollow(const Rect& box, const Rect& shape, Size pen) {
    return shape.Inset(pen.width + box.width(), pen.height + box.height());
}

Point Transposed(Point point) { return {point.y, point.x}; }

// Whether the edge crosses the ray from the point to the right. Its lower end is not part of it, so that a
// corner on the ray counts once, and a tip twice or never.
bool CrossesRay(Point from, Point upper, Point lower) {
    if (upper.y > lower.y) std::swap(upper, lower);
    if (from.y < upper.y || from.y >= lower.y) return false;
    return int64_t{lower.x - upper.x} * (from.y - upper.y) >= int64_t{from.x - upper.x} * (lower.y - upper.y);
}

bool PointInEllipse(Point point, const Rect& rect) {
    // The squares of the distance from the centre and of the radius along one axis, in 9 bits at most.
    auto squares = [](int at, int low, int high) {
        const int center = (low + high) >> 1;
        int64_t distance = at - center;
        int64_t radius = high - center;
        while (std::abs(distance) > 256 || std::abs(radius) > 256) {
            distance >>= 1;
            radius >>= 1;
        }
        return std::pair(distance * distance, radius * radius);
    };
    const auto [dx, rx] = squares(point.x, rect.left, rect.right);
    const auto [dy, ry] = squares(point.y, rect.top, rect.bottom);
    return dx * ry + dy * rx <= rx * ry;
}

}  // namespace

bool HitRectFrame(const Rect& box, const Rect& shape, Size pen, bool filled) {
    return RectsMeet(box, shape) && (filled || !RectsMeet(box, Hollow(box, shape, pen)));
}

bool HitEllipse(const Rect& box, const Rect& shape, Size pen, bool filled) {
    const Point center = GetRectCenter(box);
    return PointInEllipse(center, shape.Inset(-box.width(), -box.height())) &&
           (filled || !PointInEllipse(center, Hollow(box, shape, pen)));
}

bool HitSegment(const Rect& box, Point start, Point end, Size pen) {
    const int reach = pen.width / 2 + box.width();
    const Rect around = RectFromPoints(start, end).Inset(-reach, -reach);
    if (!RectsMeet(box, around)) return false;
    Point click = GetRectCenter(box);
    if (around.height() > around.width()) {
        start = Transposed(start);
        end = Transposed(end);
        click = Transposed(click);
    }
    // The line's slope must lie between those of the ways to the click from above and from below its start.
    const int64_t dx = end.x == start.x ? 1 : end.x - start.x;
    const int64_t dy = end.y - start.y;
    const int64_t toClick = click.x - start.x;
    const int sign = toClick * dx < 0 ? -1 : 1;
    auto steeperFrom = [&](int y) { return sign * ((click.y - y) * dx - dy * toClick) > 0; };
    return steeperFrom(start.y - reach) != steeperFrom(start.y + reach);
}

bool HitPolygon(const Rect& box, std::span<const Point> points, const Rect& bounds, Size pen, bool closed) {
    if (points.empty() || !RectsMeet(box, bounds)) return false;
    bool inside = false;
    const size_t edges = closed ? points.size() : points.size() - 1;
    for (size_t i = 0; i < edges; ++i) {
        const Point from = points[i];
        const Point to = points[(i + 1) % points.size()];
        if (from != to && HitSegment(box, from, to, pen)) return true;
        if (CrossesRay(GetRectCenter(box), from, to)) inside = !inside;
    }
    return closed && inside;
}

}  // namespace player
