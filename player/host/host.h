// The room as a whole: the player's session with its plug-ins, and the services that these find in it.
#pragma once

namespace player {

void ZelSessionInit();  // start-up
void ZelSessionShutdown();

}  // namespace player
