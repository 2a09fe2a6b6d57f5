// Showing where a response lies that has no look of its own: inverted while it is pressed, or as a dotted outline with
// its title.
#pragma once

#include "player/store/records/record_id.h"

namespace player {

// Straight in the window: the area, or the objects of a hot object. A second call undoes it.
void InvertResponseArea(NodeId response);
void FlashResponseArea(NodeId response);  // for a moment

void ShowResponseArea(NodeId response);  // gives it the outline as its object, unless it has one

void StartResponseOutlines();

}  // namespace player
