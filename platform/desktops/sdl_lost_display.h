// A display can go away under a running program, as at a logout. The library of X would then end the process on the
// spot, with nothing saved; that of Wayland may wait for ever.
#pragma once

struct SDL_Window;

namespace platform {

// From now on the loss can be asked for below. Nothing of the window may be used once that is true.
void OutliveDisplayOf(SDL_Window* window);
bool IsDisplayLost();

}  // namespace platform
