// What scripts can ask of objects that move or are dragged.
#include "player/engine/showing/motion.h"
#include "player/engine/showing/positioning.h"
#include "player/engine/state/branch_data.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

// An icon without a display object is neither moving nor dragged, so the script gets false.
bool IsIn(MotionState state, NodeId icon) {
    DisplayObjectPtr object = FindIconObject(ObjectKind::kDisplay, icon);
    return object && TrailerOf(*object).motionState == state;
}

// Turns the stored fraction back into the units of the icon's range: from 10 to 30 with a fraction
// of half kFixedOne, 10 + 20 * 1/2 gives 20.
double PathPosition(NodeId icon) {
    DisplayObjectPtr object = FindIconObject(ObjectKind::kDisplay, icon);
    if (!object) return 0;
    const DisplayPositionParams& position = TrailerOf(*object).position;
    return position.beginX + (position.endX - position.beginX) * position.fraction / kFixedOne;
}

// The values that would put the object where it is, in the area of the icon that placed it.
struct AreaPosition {
    double x = 0, y = 0;
};
// The reverse of AreaPositionPoint, worked out from the object's present bounds: with a range of 0
// to 100 and an area 200 wide, a centre 50 from the left edge gives 25. Nothing is clamped, so an
// object outside the area gives values beyond the range. Both values are 0 without an object, a
// placing icon or an area.
AreaPosition PositionInArea(NodeId icon) {
    DisplayObjectPtr object = FindIconObject(ObjectKind::kDisplay, icon);
    if (!object || TrailerOf(*object).position.icon == 0) return {};
    const DisplayPositionParams& position = TrailerOf(*object).position;
    std::optional<Rect> area = RangeRectOf(position.icon);
    if (!area) return {};
    auto value = [](double begin, double end, int way, int side) {
        // An area without width or height would mean a division by zero, so begin is the answer
        // there.
        return side == 0 ? begin : begin + (end - begin) * way / side;
    };
    Point centre = GetRectCenter(object->bounds);
    return {value(position.beginX, position.endX, centre.x - area->left, area->width()),
            value(position.beginY, position.endY, centre.y - area->top, area->height())};
}

constexpr VariableHandler kVariables[] = {
    VARIABLE_ROW("Moving", IsIn(MotionState::kMoving, call.icon)),
    VARIABLE_ROW("Dragging", IsIn(MotionState::kDragged, call.icon)),
    VARIABLE_ROW("PathPosition", PathPosition(call.icon)),
    VARIABLE_ROW("PositionX", PositionInArea(call.icon).x),
    VARIABLE_ROW("PositionY", PositionInArea(call.icon).y),
    ASSIGNABLE_ROW("Movable", IconRunStateGet(call.icon, IconField::kMovable) != 0,
                   IconRunStateSet(call.icon, IconField::kMovable, ValueIsTrue(value))),
};

}  // namespace

void StartMotionVariables() { SetVariableHandlers(kVariables); }

}  // namespace player
