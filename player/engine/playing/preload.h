// Preload and Unload: scripts bring what icons need into memory ahead of their use, as far as the memory ceiling
// allows, and let it go again. Only maps and frameworks make the walk go down into branches.
#pragma once

namespace player {

void StartPreloading();

}  // namespace player
