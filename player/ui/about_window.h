// The picture with the player's name and version that the system menu's "About..." shows for three seconds, or
// until a key or a mouse button is pressed.
#pragma once

namespace player {

void ShowAboutWindow();

}  // namespace player
