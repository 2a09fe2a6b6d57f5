/*
 * Turns an icon's positioning settings into a centre point, and moves display objects onto such
 * points. DisplayPositionPoint picks the way of positioning; on a path, line or area the icon's
 * value, begin and end expressions become a Fixed fraction, which picks the point, and the
 * caller's DisplayPositionParams keeps the range and the fraction. CenterObjectOn and
 * MoveObjectCenterTo both get the top-left corner from CentredWithinRange, so they place an object
 * alike. An icon item too short to read counts as absent.
 */
#include "player/engine/showing/positioning.h"

#include <algorithm>

#include "player/display/objects/object_codec.h"
#include "player/engine/playing/video_icon.h"
#include "player/engine/state/triggers.h"
#include "player/script/language/property_value.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

// kWraps keeps the part below kFixedOne: 1.25 becomes 0.25, and -0.25 becomes 0.75. Exactly
// kFixedOne is let through, as the mask would throw an object at the end of its range back to the
// beginning. Settings other than these two let the fraction run past either end.
Fixed ApplyBeyondRange(Fixed fraction, BeyondRange beyond) {
    if (beyond == BeyondRange::kStops) return std::clamp(fraction, 0, kFixedOne);
    return beyond == BeyondRange::kWraps && fraction != kFixedOne ? fraction & (kFixedOne - 1) : fraction;
}

struct RangeExpressions {
    uint16_t value, begin, end;
};
constexpr RangeExpressions kAlongX = {kValueXExpression, kBeginXExpression, kEndXExpression};
constexpr RangeExpressions kAlongY = {kValueYExpression, kBeginYExpression, kEndYExpression};

// The range may run backwards: value 25 between 100 and 0 gives -75 / -100 = 0.75. A range without
// length would divide by zero and counts as reached. Both ends are written in either case.
Fixed FractionFromProperties(NodeId icon, RangeExpressions range, double& begin, double& end) {
    double value = IconPropReal(icon, range.value, 0);
    begin = IconPropReal(icon, range.begin, 0);
    end = IconPropReal(icon, range.end, 0);
    return begin == end ? kFixedOne : FixFromReal((value - begin) / (end - begin));
}

bool PathPositionPoint(NodeId icon, Point& centre, DisplayPositionParams& params) {
    MotionPath path(WorldGetNodeItemPtr(icon, kPathItem));
    if (path.points().empty()) return false;
    params.fraction = FractionAlongRange(icon, BeyondRange::kStops, params);
    centre = path.PathPointAtFraction(params.fraction);
    return true;
}

// The item holds a top-left corner while callers want a centre, so the size in bounds is needed to
// convert it.
bool FixedPoint(NodeId icon, const Rect& bounds, Point& centre) {
    std::optional<Point> topLeft = ReadIconPoint(icon, kPositionItem);
    if (topLeft) centre = GetRectCenter(MoveRectTo(*topLeft, bounds));
    return topLeft.has_value();
}

// An edge beyond the range of coordinates would come round on the other side, and the object lie across the window.
// The centre of an odd size is rounded toward 0, so the longer half lies away from it.
Rect CentredWithinRange(Point centre, const Rect& bounds) {
    // For size 51, middle 100 gives 100 - 25 = 75, and middle -100 gives -100 - 26 = -126. The
    // upper limit leaves room for the size, so that the far edge stays within INT16_MAX too.
    auto edge = [](int middle, int size) {
        return std::clamp(middle - (middle < 0 ? size + 1 : size) / 2, INT16_MIN, INT16_MAX - size);
    };
    return MoveRectTo({edge(centre.x, bounds.width()), edge(centre.y, bounds.height())}, bounds);
}

// The next pass shows it there.
void MoveObjectTo(DisplayObject& object, Point topLeft) {
    object.InvalidateBelow();
    object.TakeNatural();
    object.SetBounds(MoveRectTo(topLeft, object.bounds));
    object.InvalidateBelow();
    RaiseEvent(EngineEvent::kObjectChanged, TrailerOf(object).icon);
    VideoObjectMoved(TrailerOf(object).icon);
}

}  // namespace

std::optional<Point> ReadIconPoint(NodeId icon, uint16_t item, size_t at) {
    ByteReader in(WorldGetNodeItemPtr(icon, item));
    in.Skip(at);
    Point point = RestorePoint(in);
    return in.ok() ? std::optional(point) : std::nullopt;
}

Point StoredDisplaySize(NodeId icon) {
    constexpr size_t kInFrameMovie = 16, kInExternalMovie = 8;
    if (NodeGetType(icon) != kMovieIcon) return ReadIconPoint(icon, kShownSizeItem).value_or(Point());
    std::optional<Point> size = ReadIconPoint(icon, kFrameMovieItem, kInFrameMovie);
    return size ? *size : ReadIconPoint(icon, kExternalMovieItem, kInExternalMovie).value_or(Point());
}

// The item names the object by number only; the slot of this icon completes the id. A number below
// 1 names none.
std::optional<PlacedObject> PlacedObjectOf(NodeId icon) {
    ByteReader in(WorldGetNodeItemPtr(icon, kPlacedObjectItem));
    int16_t number = in.I16();
    auto kind = static_cast<ObjectKind>(in.U16());
    Point topLeft = RestorePoint(in);
    if (!in.ok() || number < 1) return std::nullopt;
    return PlacedObject{{MakeId(SlotOf(icon), static_cast<uint16_t>(number)), kind}, topLeft};
}

std::optional<Rect> RangeRectOf(NodeId icon) {
    ByteReader in(WorldGetNodeItemPtr(icon, kRangeRectItem));
    Rect rect = RestoreRect(in);
    return in.ok() ? std::optional(rect) : std::nullopt;
}

// Reads the X expressions alone, so one value drives both coordinates on a line, and the Y range
// in params stays as it was.
Fixed FractionAlongRange(NodeId icon, BeyondRange beyond, DisplayPositionParams& params) {
    return ApplyBeyondRange(FractionFromProperties(icon, kAlongX, params.beginX, params.endX), beyond);
}

// The fractions are dropped and params.fraction is left alone. PositionInArea needs params.icon to
// find the area.
void TakeValueRanges(NodeId icon, DisplayPositionParams& params) {
    FractionFromProperties(icon, kAlongX, params.beginX, params.endX);
    FractionFromProperties(icon, kAlongY, params.beginY, params.endY);
    params.icon = icon;
}

// One of the two expressions is enough; the other coordinate is then asked for with 0 as its
// fallback. A false result does not mean that centre is unchanged.
bool ComputedPositionPoint(NodeId icon, Point& centre) {
    if (!WorldGetNodeItemPtr(icon, kBeginXExpression).empty() ||
        !WorldGetNodeItemPtr(icon, kBeginYExpression).empty()) {
        centre = {IconPropLong(icon, kBeginXExpression, 0), IconPropLong(icon, kBeginYExpression, 0)};
        return true;
    }
    std::optional<PlacedObject> placed = PlacedObjectOf(icon);
    std::optional<Rect> rect =
        placed ? GetIconObjectRect(placed->object.kind, placed->object.icon) : std::nullopt;
    if (rect) centre = GetRectCenter(MoveRectTo(placed->topLeft, *rect));
    return false;
}

bool LinePositionPoint(NodeId icon, BeyondRange beyond, Point& centre, DisplayPositionParams& params) {
    std::optional<Rect> line = RangeRectOf(icon);
    if (!line) return false;
    params.fraction = FractionAlongRange(icon, beyond, params);
    centre = {Interpolate(params.fraction, line->left, line->right),
              Interpolate(params.fraction, line->top, line->bottom)};
    return true;
}

bool AreaPositionPoint(NodeId icon, BeyondRange beyond, Point& centre, DisplayPositionParams& params) {
    std::optional<Rect> area = RangeRectOf(icon);
    if (!area) return false;
    params.fraction = FractionAlongRange(icon, beyond, params);
    Fixed down = ApplyBeyondRange(FractionFromProperties(icon, kAlongY, params.beginY, params.endY), beyond);
    centre = {Interpolate(params.fraction, area->left, area->right),
              Interpolate(down, area->top, area->bottom)};
    return true;
}

bool DisplayPositionPoint(NodeId icon, const Rect& bounds, Point& centre, DisplayPositionParams& params) {
    switch (Setting(icon, kIconPositioning)) {
        case Positioning::kNone: return ComputedPositionPoint(icon, centre);
        case Positioning::kOnPath: return PathPositionPoint(icon, centre, params);
        case Positioning::kOnLine: return LinePositionPoint(icon, BeyondRange::kStops, centre, params);
        case Positioning::kInArea: return AreaPositionPoint(icon, BeyondRange::kStops, centre, params);
        default: return FixedPoint(icon, bounds, centre);
    }
}

void CenterObjectOn(DisplayObject& object, Point centre) {
    object.TakeNatural();
    object.SetBounds(CentredWithinRange(centre, object.bounds));
}

// The comparison uses the clamped corner, so an object held at the limit of the coordinates is not
// moved, nor reported as changed, again and again.
void MoveObjectCenterTo(DisplayObject& object, Point centre) {
    Point topLeft = CentredWithinRange(centre, object.bounds).origin();
    if (topLeft != object.bounds.origin()) MoveObjectTo(object, topLeft);
}

}  // namespace player
