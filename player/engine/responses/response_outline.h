// Showing where a response lies that has no look of its own: inverted while it is pressed, or as a dotted outline with
// its title.
#pragma once

#include "player/store/records/record_id.h"

namespace player {

// Inverts the area, or the objects of a hot object, straight in the window.
void HighlightResponseArea(NodeId response);
void EndResponseHighlight();              // leaves no trace, whatever has been drawn there meanwhile
void FlashResponseArea(NodeId response);  // for a moment

void ShowResponseArea(NodeId response);  // gives it the outline as its object, unless it has one

void StartResponseOutlines();

}  // namespace player
