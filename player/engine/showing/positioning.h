// Where an icon's settings put its object, and putting it there. Objects are placed by their centres.
#pragma once

#include "player/engine/showing/icon_objects.h"
#include "player/store/icons/icon_settings.h"

namespace player {

// True when the settings decide the centre. `params` takes the range that it was worked out from.
bool DisplayPositionPoint(NodeId icon, const Rect& bounds, Point& centre, DisplayPositionParams& params);

// The same for one way of positioning, for Motion icons too. Without a point of its own the first gives false and the
// place that the icon names for its placed object; the others give false for an icon without a line or area.
bool ComputedPositionPoint(NodeId icon, Point& centre);
bool LinePositionPoint(NodeId icon, BeyondRange beyond, Point& centre, DisplayPositionParams& params);
bool AreaPositionPoint(NodeId icon, BeyondRange beyond, Point& centre, DisplayPositionParams& params);
// Where the icon's value lies between its begin and its end.
Fixed FractionAlongRange(NodeId icon, BeyondRange beyond, DisplayPositionParams& params);
void TakeValueRanges(NodeId icon, DisplayPositionParams& params);  // as if it had placed the object
std::optional<Rect> RangeRectOf(NodeId icon);  // its area, or its line from left, top to right, bottom

void CenterObjectOn(DisplayObject& object, Point centre);      // invalidates nothing
void MoveObjectTo(DisplayObject& object, Point topLeft);       // the next pass shows it there
void MoveObjectCenterTo(DisplayObject& object, Point centre);  // nothing when it is there

// The object that an icon moves or follows, and the top-left corner that it names for it.
struct PlacedObject {
    IconObjectRef object;
    Point topLeft;
};
std::optional<PlacedObject> PlacedObjectOf(NodeId icon);

std::optional<Point> ReadIconPoint(NodeId icon, uint16_t item, size_t at = 0);
Point StoredDisplaySize(NodeId icon);  // width and height as the author left them; 0 when it has none

}  // namespace player
