/*
 * Makes icon objects follow the pointer. StartDrag works out once what confines the object, keeps
 * that in the trailer's drag data and marks the object as dragged. DragAllTo then moves the
 * objects so marked, and EndAllDrags hands them to FinishMotion, which empties the drag data and
 * makes them idle. The constraint is a path, an area or neither, and is not worked out again while
 * the drag lasts.
 */
#include "player/engine/showing/dragging.h"

#include <algorithm>

#include "platform/windows/windows.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/showing/animation.h"
#include "player/engine/showing/motion.h"
#include "player/engine/showing/positioning.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

void ConfineAsPositioned(IconObjectTrailer& trailer, Point centre) {
    NodeId icon = trailer.icon;
    Positioning positioning = Setting(icon, kIconPositioning);
    std::optional<Rect> range = RangeRectOf(icon);
    if (positioning == Positioning::kOnPath) {
        const MotionPath& path = trailer.drag.path.emplace(WorldGetNodeItemPtr(icon, kPathItem));
        // This fixes the first segment; ClampToConstraint hands it to PathPositionToPoint and
        // keeps the one returned for the next move.
        PathPlace place = path.NearestPathPoint(centre);
        trailer.drag.segment = place.segment;
        trailer.position.fraction = path.PathFractionAt(place);
    } else if (positioning == Positioning::kInArea && range) {
        trailer.drag.area = RectFromPoints(range->origin(), {range->right, range->bottom});
    } else {
        // The drag data stay empty here, so ClampToConstraint lets the centre go anywhere.
        return;
    }
    if (trailer.position.icon != icon) TakeValueRanges(icon, trailer.position);
}

DragConstraint& Confine(DisplayObject& object) {
    IconObjectTrailer& trailer = TrailerOf(object);
    trailer.drag = {};
    Movable movable =
        trailer.kind == ObjectKind::kDisplay ? Setting(trailer.icon, kDisplayMovable) : Movable::kFreely;
    if (movable == Movable::kAsPositioned) ConfineAsPositioned(trailer, GetRectCenter(object.bounds));
    if (movable == Movable::kInWindow) {
        Rect window = ScreenOffsetRect(platform::GetClientRect(ScreenWindow()));
        // The area bounds the centre, not the edges: in a window from 0 to 640, an object 100 wide
        // keeps its centre between 50 and 590.
        trailer.drag.area = window.Inset(object.bounds.width() / 2, object.bounds.height() / 2);
    }
    return trailer.drag;
}

// The area of an object larger than the window is inside out, which std::clamp does not allow.
int Between(int value, int low, int high) { return value < low ? low : std::min(value, high); }

Point ClampToConstraint(IconObjectTrailer& trailer, Point pointer) {
    DragConstraint& drag = trailer.drag;
    Point centre = pointer + drag.grab;
    if (drag.area) {
        return {Between(centre.x, drag.area->left, drag.area->right),
                Between(centre.y, drag.area->top, drag.area->bottom)};
    }
    if (!drag.path) return centre;
    PathPlace place = drag.path->PathPositionToPoint(centre, drag.segment);
    drag.segment = place.segment;
    trailer.position.fraction = drag.path->PathFractionAt(place);
    return place.point;
}

void ForEachDragged(const std::function<void(DisplayObject&)>& callback) {
    ForEachIconObject([&](DisplayObject& object) {
        if (TrailerOf(object).motionState == MotionState::kDragged) callback(object);
        return true;
    });
}

}  // namespace

void StartDrag(ObjectKind kind, NodeId icon, Point press) {
    DisplayObjectPtr object = FindIconObject(kind, icon);
    if (!object) return;
    // Confine empties the drag data, so the grab can only be set after it. A centre at 100, 80
    // pressed at 90, 85 gives 10, -5, which is added to each later pointer position.
    Confine(*object).grab = GetRectCenter(object->bounds) - press;
    PrepareMovingObject(*object, MotionState::kDragged);
}

void DragAllTo(Point pointer) {
    ClearDisplayTransition();
    ForEachDragged([=](DisplayObject& object) {
        MoveObjectCenterTo(object, ClampToConstraint(TrailerOf(object), pointer));
    });
    AnimationTick();
}

void EndAllDrags() { ForEachDragged(FinishMotion); }

}  // namespace player
