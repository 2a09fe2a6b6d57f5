// BackDoor: the hidden script function whose numbered operations reach buffers, caches and tables of the player.
#pragma once

namespace player {

void StartBackDoor();  // start-up: hands in its row

}  // namespace player
