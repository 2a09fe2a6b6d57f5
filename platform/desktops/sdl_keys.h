// Virtual keys by the desktop's keys.
#pragma once

#include <SDL.h>

namespace platform {

// Letters follow the layout, all other keys their place on the keyboard; 0 for a key that pieces don't know.
int VirtualKeyOf(const SDL_Keysym& key);

}  // namespace platform
