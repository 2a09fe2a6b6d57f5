// Objects that follow the pointer. Each keeps the distance at which it was seized, and stays where its icon's settings
// confine it: on its path, in its area or in the window.
#pragma once

#include "player/engine/presentation/icon_objects.h"

namespace player {

void StartDrag(ObjectKind kind, NodeId icon, Point press);
void DragAllTo(Point pointer);
void EndAllDrags();

}  // namespace player
