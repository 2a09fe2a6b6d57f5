// The face of a clock that is shown: an icon object that draws how much of its icon's time (clocks.h) has passed. It
// keeps nothing but its place; the clock makes it, has it drawn again and erases it.
#pragma once

#include "player/store/records/record_id.h"

namespace player {

void ShowClockFace(NodeId icon);
void RedrawClockFace(NodeId icon);  // nothing when there is none

void StartClockFaces();  // start-up: their maker

}  // namespace player
