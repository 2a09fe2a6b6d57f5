// The video icon plays a range of frames on the videodisc player and has the overlay show them in the presentation. It
// has no display object. A task asks the player until it has finished, and then lets the walk go on; without a player
// the icon is walked past.
#pragma once

#include "player/store/records/record_id.h"

namespace player {

NodeId GetVideoIcon();  // the current one, also after it has played; 0 for none
void VideoClose();
void VideoObjectMoved(NodeId icon);  // for any icon's object: the overlay's picture may follow it

void StartVideoIcons();  // start-up
void VideoShutdown();

}  // namespace player
