/*
 * Builds a path's segments and answers questions about places on it. The constructors fill points_
 * and length_, either from stored segments taken as they are or by fitting arcs; the queries then
 * only read. Fitting works run by run between corners: chord angles first, then the tangents that
 * follow from them, then the arcs. Angles are 16.16 radians, with 0 towards greater y and a
 * quarter turn towards greater x.
 */
#include "player/display/objects/motion_path.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "player/display/objects/object_codec.h"

namespace player {

namespace {

constexpr size_t kStoredPointSize = 32;
constexpr Fixed kLeastTurn = 3428;  // about 3 degrees; a flatter arc is straight

using Ends = std::span<const PathSegment, 2>;

// The range is symmetric, -32767 to 32767, so a negative radius can change its sign and still fit
// 16 bits.
int16_t Narrowed(int64_t value) {
    return static_cast<int16_t>(std::clamp<int64_t>(value, -INT16_MAX, INT16_MAX));
}

// Far more turns than any path makes, and few enough that sums of angles cannot overflow.
Fixed Bounded(int64_t angle) { return static_cast<Fixed>(std::clamp<int64_t>(angle, -(1 << 28), 1 << 28)); }

Fixed FixCos(Fixed angle) { return FixSin(angle + kQuarterTurn); }

Point PointOnArc(const PathSegment& arc, Fixed angle) {
    return {Narrowed(arc.centre.x + RoundedProduct(arc.radius, FixSin(angle))),
            Narrowed(arc.centre.y + RoundedProduct(arc.radius, FixCos(angle)))};
}

// How far round from the arc's start the point lies, seen from its centre.
Fixed TurnFromStart(const PathSegment& arc, Point point) {
    // Normalizing about the arc's middle keeps long arcs whole: with a sweep of 270 degrees the
    // answers run from -45 to 315, so a point 260 degrees round is not read as -100.
    return FixNormalizeAngle(FixAngleBetween(arc.centre, point), arc.startAngle + arc.sweep / 2) -
           arc.startAngle;
}

// --- Fitting arcs ---

// Each arc's chord is the mean of the tangents at its ends, so the first tangent decides all; this one bends least.
Fixed StartTangent(std::span<const PathSegment> run) {
    if (run.size() < 2) return run.front().chord;
    auto count = static_cast<int64_t>(run.size());
    int64_t sum = 0;
    for (int64_t i = 0; i < count; ++i) {
        // Weights alternate in sign and fall by 4 to a last one of 2. For chords of 0 and 90
        // degrees they are 6 and -2, and -180 / 4 gives -45: the tangents run -45, 45, 135, and
        // both arcs bend equally.
        int64_t weight = 2 + 4 * (count - 1 - i);
        sum += (i % 2 == 0 ? weight : -weight) * (run[static_cast<size_t>(i)].chord >> 6);
    }
    return Bounded(sum / count * 32);
}

// Answers the tangent at the run's end.
Fixed SetTangents(std::span<PathSegment> run) {
    Fixed tangent = StartTangent(run);
    for (PathSegment& segment : run) {
        segment.tangent = tangent;
        tangent = Bounded(2 * int64_t{segment.chord} - tangent);
    }
    return tangent;
}

// The angle between tangent and chord is half the sweep, so the radius is half the chord's length
// over its sine. A distance of 100 and a turn of 30 degrees give a radius of about 100, a sweep of
// -60 degrees and a length of about 105. A segment too flat to bend keeps the length it already
// has.
void BendSegment(PathSegment& segment, Point end) {
    Fixed turn = FixNormalizeAngle(segment.tangent - segment.chord, 0);
    Fixed sine = FixSin(turn);
    if (std::abs(turn) <= kLeastTurn || sine == 0) return;
    int radius = Narrowed(int64_t{PointDistance(segment.point, end)} * (kFixedOne / 2) / sine);
    segment.straight = false;
    segment.radius = std::abs(radius);
    segment.centre = {Narrowed(segment.point.x - RoundedProduct(radius, FixCos(segment.tangent))),
                      Narrowed(segment.point.y + RoundedProduct(radius, FixSin(segment.tangent)))};
    segment.startAngle = segment.tangent + (radius > 0 ? kQuarterTurn : -kQuarterTurn);
    segment.sweep = -2 * turn;
    segment.length = Narrowed(RoundedProduct(segment.radius, std::abs(segment.sweep)));
}

// From a corner or the path's start to the next corner or its end, both included.
void FitRun(std::span<PathSegment> points) {
    size_t segments = points.size() - 1;
    Fixed reference = 0;
    for (size_t i = 0; i < segments; ++i) {
        // Takes each chord angle near the tangent reached so far, so that angles run on through
        // more than one turn. Each new chord changes the best first tangent, which is why
        // SetTangents starts over from the beginning of the run.
        points[i].chord = FixNormalizeAngle(FixAngleBetween(points[i].point, points[i + 1].point), reference);
        reference = SetTangents(points.first(i + 1));
    }
    for (size_t i = 0; i < segments; ++i) BendSegment(points[i], points[i + 1].point);
}

// --- The nearest point of one segment ---

enum class Side { kBefore, kOn, kPast };
struct Nearest {
    Point point;
    Side side;
};

Nearest NearestOnStraight(Point from, Point to, Point point) {
    Point foot = NearestPointOnLine(from, to, point);
    // Growing the box by 1 on each side lets a level or upright segment, whose own box has no
    // area, contain the foot.
    if (RectFromPoints(from, to).Inset(-1, -1).Contains(foot)) return {foot, Side::kOn};
    if (SquaredDistance(point, to) <= SquaredDistance(point, from)) return {to, Side::kPast};
    return {from, Side::kBefore};
}

Nearest NearestOnSegment(Ends ends, Point point) {
    const PathSegment& segment = ends[0];
    if (segment.straight) return NearestOnStraight(segment.point, ends[1].point, point);
    Fixed turn = TurnFromStart(segment, point);
    if ((turn <= segment.sweep) != (turn < 0))
        return {PointOnArc(segment, segment.startAngle + turn), Side::kOn};
    if ((turn > 0) == (segment.sweep > 0))
        return {PointOnArc(segment, segment.startAngle + segment.sweep), Side::kPast};
    return {PointOnArc(segment, segment.startAngle), Side::kBefore};
}

}  // namespace

int16_t Interpolate(Fixed fraction, int a, int b) { return Narrowed(a + RoundedProduct(b - a, fraction)); }

// --- Making ---

MotionPath::MotionPath(std::span<const uint8_t> stored) {
    constexpr size_t kMostPoints = INT16_MAX;
    points_.resize(std::min(stored.size() / kStoredPointSize, kMostPoints));
    ByteReader in(stored);
    for (PathSegment& segment : points_) {
        segment.point = RestorePoint(in);
        segment.smooth = in.U16() != 0;
        segment.straight = in.U16() != 0;
        segment.tangent = in.I32();
        segment.chord = in.I32();
        segment.centre = RestorePoint(in);
        segment.radius = in.I16();
        // Bounded because the queries add these two angles; tangent and chord enter no query.
        segment.startAngle = Bounded(in.I32());
        segment.sweep = Bounded(in.I32());
        segment.length = std::max<int>(in.I16(), 0);
    }
    SumLengths();
}

MotionPath::MotionPath(std::span<const PathVertex> vertices) : points_(vertices.size()) {
    for (size_t i = 0; i < vertices.size(); ++i) static_cast<PathVertex&>(points_[i]) = vertices[i];
    RecalcPathCurves();
}

MotionPath::MotionPath(Point from, Point to) : MotionPath(std::array{PathVertex{from}, PathVertex{to}}) {}

Bytes MotionPath::Stored() const {
    ByteWriter out;
    for (const PathSegment& segment : points_) {
        SavePoint(segment.point, out);
        out.U16(segment.smooth);
        out.U16(segment.straight);
        out.I32(segment.tangent);
        out.I32(segment.chord);
        SavePoint(segment.centre, out);
        out.I16(static_cast<int16_t>(segment.radius));
        out.I32(segment.startAngle);
        out.I32(segment.sweep);
        out.I16(static_cast<int16_t>(segment.length));
    }
    return out.Take();
}

// With points 0 to 4, of which 1 and 2 are smooth, the first run ends at 3: FitRun gets points 0
// to 3, and the segment from 3 to 4 stays straight. Plain distances go in first, and BendSegment
// replaces those of the arcs.
void MotionPath::RecalcPathCurves() {
    size_t corner = 0;
    for (size_t i = 1; i < points_.size(); ++i) {
        points_[i - 1].length = Narrowed(PointDistance(points_[i - 1].point, points_[i].point));
        if (points_[i].smooth && i + 1 < points_.size()) continue;
        if (i > corner + 1) FitRun(std::span(points_).subspan(corner, i + 1 - corner));
        corner = i;
    }
    SumLengths();
}

// Adds to length_ without clearing it, so it may run only once for a path. The last point starts
// no segment and is left out.
void MotionPath::SumLengths() {
    for (size_t i = 0; i + 1 < points_.size(); ++i) length_ += points_[i].length;
}

// --- Asking ---

Ends MotionPath::Segment(int number) const { return Ends(&points_[static_cast<size_t>(number - 1)], 2); }

// Uses up the way segment by segment. With lengths 100 and 50, fraction 0.8 is a way of 120: the
// first segment takes 100, and 20 / 50 is 0.4 of the second. A way that is never used up ends at
// the last point; a negative one stays in the first segment.
Point MotionPath::PathPointAtFraction(Fixed fraction) const {
    if (points_.empty()) return {};
    if (fraction == 0) return points_.front().point;
    int64_t way = RoundedProduct(length_, fraction);
    for (int number = 1; number < count(); ++number) {
        const PathSegment& segment = Segment(number)[0];
        if (way >= segment.length) {
            way -= segment.length;
            continue;
        }
        if (segment.length == 0) return segment.point;
        Fixed part = Bounded(way * kFixedOne / segment.length);
        if (!segment.straight)
            return PointOnArc(segment, segment.startAngle + Bounded(FixMul(part, segment.sweep)));
        Point end = Segment(number)[1].point;
        return {Interpolate(part, segment.point.x, end.x), Interpolate(part, segment.point.y, end.y)};
    }
    return points_.back().point;
}

// The way back from a place to its fraction. A place on no segment, or a path without length,
// counts as the end.
Fixed MotionPath::PathFractionAt(PathPlace place) const {
    if (place.segment < 1 || place.segment >= count() || length_ == 0) return kFixedOne;
    int64_t way = 0;
    for (int number = 1; number < place.segment; ++number) way += Segment(number)[0].length;
    const PathSegment& segment = Segment(place.segment)[0];
    way += segment.straight ? PointDistance(place.point, segment.point)
                            : RoundedProduct(segment.radius, std::abs(TurnFromStart(segment, place.point)));
    return Bounded(way * kFixedOne / length_);
}

// Tries every segment; of equally near places the one on the earliest segment wins.
PathPlace MotionPath::NearestPathPoint(Point point) const {
    if (points_.empty()) return {point, 0};
    PathPlace best = {points_.front().point, 1};
    for (int number = 1; number < count(); ++number) {
        Point nearest = NearestOnSegment(Segment(number), point).point;
        if (number == 1 || SquaredDistance(point, nearest) < SquaredDistance(point, best.point))
            best = {nearest, number};
    }
    return best;
}

// Walks from segment to segment towards the point and never turns round, so it ends at the latest
// at an end of the path. If the point is past segment 1 but before segment 2, it lies outside the
// bend between them, and the answer is their joint, on segment 2. With fewer than two points
// nothing holds the object, and the point itself comes back.
PathPlace MotionPath::PathPositionToPoint(Point point, int fromSegment) const {
    if (count() < 2) return {point, 1};
    Side cameFor = Side::kOn;
    for (int number = std::clamp(fromSegment, 1, count() - 1);;) {
        auto [nearest, side] = NearestOnSegment(Segment(number), point);
        bool isAtJoint = cameFor != Side::kOn && side != cameFor;
        if (side == Side::kOn || isAtJoint) return {nearest, number};
        if (side == Side::kBefore && number == 1) return {points_.front().point, number};
        if (side == Side::kPast && number == count() - 1) return {points_.back().point, number};
        number += side == Side::kPast ? 1 : -1;
        cameFor = side;
    }
}

}  // namespace player
