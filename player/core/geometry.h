// Rectangles, resize handles and distances. Coordinates are 16 bits wide; products are formed in 64.
#pragma once

#include <cstdint>

#include "platform/system/types.h"

namespace player {

using platform::Point;
using platform::Rect;

// --- Placing ---
Point GetRectCenter(const Rect& rect);  // halved toward zero
Rect RectFromPoints(Point p, Point q);
Rect MoveRectTo(Point topLeft, const Rect& rect);
Rect CenterRectOnPoint(Point center, const Rect& rect);
// By the least move; a side that is too long is aligned left or top.
Rect KeepRectInside(const Rect& rect, const Rect& bounds);
// Nothing in the player uses this.
Rect ClipRectTo(const Rect& bounds, const Rect& rect);  // each edge into the bounds
bool RectsTouch(const Rect& a, const Rect& b);          // overlap or share an edge

// --- Mapping between frames, as members of a group follow its size ---
enum MirrorFlags : int { kMirrorNone = 0, kMirrorHorizontally = 1, kMirrorVertically = 2 };
Rect MapRectBetween(const Rect& rect, const Rect& from, const Rect& to, int mirrorFlags);
// Nothing in the player uses this.
Point MapPointBetween(Point point, const Rect& from, const Rect& to, int mirrorFlags);

// --- Resize handles: 1 top left, 2 top, 3 top right, 4 right and so on clockwise; 0 none. The point of an
// edge handle is 0 on the axis that the handle does not move. ---
int OppositeHandle(int handle);
int CornerHandleOf(Point p, Point q);  // where p lies seen from q
Point CombineHandlePoint(Point bottomRight, Point topLeft, int handle);
// The flags that a resize gives when the handle opposite the anchor is dragged to a point.
// Nothing in the player uses this.
int ResizeMirrorFlags(Point anchor, int anchorHandle, Point drag);

// --- Distances ---
int64_t SquaredDistance(Point p, Point q);
int PointDistance(Point p, Point q);  // cut to a whole number
// The foot of the perpendicular from q onto the line through a and b.
Point NearestPointOnLine(Point a, Point b, Point q);

}  // namespace player
