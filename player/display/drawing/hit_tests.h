// Whether a click touches a shape. A click is a small box around the pointer, so that thin lines can be hit; an
// unfilled shape is hit only on its outline. Shapes of pictures and those that scripts draw are tested alike.
#pragma once

#include <span>

#include "player/core/geometry.h"

namespace player {

constexpr Rect HitBoxAround(Point point) { return {point.x - 2, point.y - 2, point.x + 2, point.y + 2}; }

bool HitRectFrame(const Rect& box, const Rect& shape, platform::Size pen, bool filled);
bool HitEllipse(const Rect& box, const Rect& shape, platform::Size pen, bool filled);
bool HitSegment(const Rect& box, Point start, Point end, platform::Size pen);
// A closed polygon has an edge from its last point to its first, and is hit inside too.
bool HitPolygon(const Rect& box, std::span<const Point> points, const Rect& bounds, platform::Size pen,
                bool closed);

}  // namespace player
