// Where an icon's settings put its object, and putting it there. Objects are placed by their centres.
#pragma once

#include "player/engine/presentation/icon_objects.h"
#include "player/store/icons/icon_settings.h"

namespace player {

// Works out the centre; false when the settings leave it open. `params` takes the range that it was worked out from.
bool DisplayPositionPoint(NodeId icon, const Rect& bounds, Point& centre, DisplayPositionParams& params);

// The same for one way of positioning each; Motion icons use them too. ComputedPositionPoint takes the point that the
// icon's expressions give. Without them it is false, and `centre` is where the icon wants the object that it names, if
// that one shows. The other two are false for an icon without a line or area.
bool ComputedPositionPoint(NodeId icon, Point& centre);
bool LinePositionPoint(NodeId icon, BeyondRange beyond, Point& centre, DisplayPositionParams& params);
bool AreaPositionPoint(NodeId icon, BeyondRange beyond, Point& centre, DisplayPositionParams& params);
// Where the icon's value lies between its begin and its end.
Fixed FractionAlongRange(NodeId icon, BeyondRange beyond, DisplayPositionParams& params);
// Fills `params` as if the icon had placed the object.
void TakeValueRanges(NodeId icon, DisplayPositionParams& params);
std::optional<Rect> RangeRectOf(NodeId icon);  // its area, or its line from left, top to right, bottom

void CenterObjectOn(DisplayObject& object, Point centre);      // invalidates nothing
void MoveObjectCenterTo(DisplayObject& object, Point centre);  // does nothing when it is there already

// The object that an icon moves or follows, and the top-left corner that it names for it.
struct PlacedObject {
    IconObjectRef object;
    Point topLeft;
};
std::optional<PlacedObject> PlacedObjectOf(NodeId icon);

std::optional<Point> ReadIconPoint(NodeId icon, uint16_t item, size_t at = 0);
Point StoredDisplaySize(NodeId icon);  // width and height as the author left them; 0 when it has none

}  // namespace player
