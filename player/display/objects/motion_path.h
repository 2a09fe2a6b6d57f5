// The path along which an object is moved or dragged: points joined by straight segments, or by circular arcs that
// meet without a kink where a point is smooth. A stored path carries its arcs and lengths, and they are used as they
// stand; only a path made from bare points works them out. Segments count from 1, and a place on the path is a 16.16
// fraction of its length.
//
// Stored, each point takes 32 bytes, with the segment that starts at it:
//
//     0  i16 x, y      4  u16 smooth     6  u16 straight     8  i32 tangent angle    12 i32 chord angle
//     16 i16 centre    20 i16 radius     22 i32 start angle  26 i32 sweep            30 i16 length
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "player/core/bytes.h"
#include "player/core/fixed.h"
#include "player/core/geometry.h"

namespace player {

struct PathVertex {
    Point point;
    bool smooth = false;
};

struct PathSegment : PathVertex {
    bool straight = true;
    Fixed tangent = 0;
    Fixed chord = 0;
    Point centre;
    int radius = 0;
    Fixed startAngle = 0;
    Fixed sweep = 0;
    int length = 0;
};

struct PathPlace {
    Point point;
    int segment = 0;
};

class MotionPath {
 public:
    MotionPath() = default;
    explicit MotionPath(std::span<const uint8_t> stored);
    explicit MotionPath(std::span<const PathVertex> vertices);
    MotionPath(Point from, Point to);
    Bytes Stored() const;

    std::span<const PathSegment> points() const { return points_; }
    int32_t length() const { return length_; }

    // Below 0 the first segment is drawn out; above 1 it stops.
    Point PathPointAtFraction(Fixed fraction) const;
    Fixed PathFractionAt(PathPlace place) const;
    PathPlace NearestPathPoint(Point point) const;
    // The nearest place that can be reached from a segment without moving away from the point, so that a dragged
    // object never leaps to another bend.
    PathPlace PathPositionToPoint(Point point, int fromSegment) const;

 private:
    void RecalcPathCurves();
    void SumLengths();
    int count() const { return static_cast<int>(points_.size()); }
    std::span<const PathSegment, 2> Segment(int number) const;  // with the point where it ends

    std::vector<PathSegment> points_;
    int32_t length_ = 0;
};

// A whole number times a 16.16 one, to the nearest whole number; halves away from zero.
constexpr int64_t RoundedProduct(int64_t number, int64_t fixed) {
    int64_t product = number * fixed;
    return (product + (product < 0 ? 0x7FFF : 0x8000)) >> 16;
}
// The coordinate at that fraction of the way from a to b.
int16_t Interpolate(Fixed fraction, int a, int b);

}  // namespace player
