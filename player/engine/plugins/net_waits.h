// What a running piece does while the player waits for the network.
#pragma once

namespace player {

void StartNetWaits();

}  // namespace player
