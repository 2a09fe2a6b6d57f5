// Virtual keys by the desktop's keys.
#pragma once

#include <SDL.h>

namespace platform {

// Latin letters follow the layout, all other keys their place on the keyboard; on a layout without Latin letters these
// keep their places, too. 0 only for a key that types nothing and that pieces don't know.
int VirtualKeyOf(const SDL_Keysym& key, bool hasLatinLetters);

}  // namespace platform
