// Shapes that scripts draw. They are not painted at once but join the function picture of the icon whose script runs,
// in the style and layer that scripts have set before; these last for the run and are saved with it.
#pragma once

#include "player/display/objects/shape_objects.h"

namespace player {

// The style for a pen argument. A pen of 0 or more stays set; a negative one means a plain black shape, this once.
DrawStyle TakeScriptPen(ShapeKind kind, int32_t pen);
// Adds the shape to the icon's function picture and shows it.
void AddScriptShape(NodeId icon, ShapeKind kind, const DrawStyle& style, Point start, Point end);

void StartDrawingFunctions();  // start-up: the rows, and their part of the run state

}  // namespace player
