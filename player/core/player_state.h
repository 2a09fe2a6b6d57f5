// Whether the player is on its way out. Long loops everywhere look here and end.
#pragma once

namespace player {

void PlayerSetQuitting();  // for good
bool PlayerIsQuitting();
bool RequestPlayerClose();  // asks the main window to close, once everything waiting before is done

}  // namespace player
