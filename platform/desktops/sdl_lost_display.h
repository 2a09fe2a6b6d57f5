// An X display can go away under a running program, as at a logout. Its library would then end the process on
// the spot, with nothing saved.
#pragma once

struct SDL_Window;

namespace platform {

// From now on the loss only sets the mark below. Nothing of the window may be used once it is set.
void OutliveDisplayOf(SDL_Window* window);
bool IsDisplayLost();

}  // namespace platform
