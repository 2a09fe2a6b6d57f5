// Lines, rectangles and ellipses as members of a group. Scripts draw them.
#pragma once

#include "player/display/objects/display_object.h"

namespace player {

enum class ShapeKind { kLine, kRectangle, kEllipse };

// A rectangle or an ellipse lies between the two points, in whichever order they come.
DisplayObjectPtr MakeShapeObject(ShapeKind kind, const DrawStyle& style, Point start, Point end);
// Whether the two are shapes that draw the same. Never in inverting ink, in which the second one undoes the first.
bool IsSameShape(const DisplayObject& one, const DisplayObject& other);

void StartShapeObjects();  // start-up: hands in their makers

}  // namespace player
