#include "platform/desktops/sdl_lost_display.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <dlfcn.h>

namespace platform {

namespace {

bool lost = false;

}  // namespace

void OutliveDisplayOf([[maybe_unused]] SDL_Window* window) {
#ifdef SDL_VIDEO_DRIVER_X11
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (SDL_GetWindowWMInfo(window, &info) == SDL_FALSE || info.subsystem != SDL_SYSWM_X11) return;
    // Looked up, not linked: the player must also start where there is no X.
    void* library = dlopen("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD);
    if (library == nullptr) return;
    using Report = int (*)(Display*);
    using Exit = void (*)(Display*, void*);
    auto setReport = reinterpret_cast<Report (*)(Report)>(dlsym(library, "XSetIOErrorHandler"));
    auto setExit =
        reinterpret_cast<void (*)(Display*, Exit, void*)>(dlsym(library, "XSetIOErrorExitHandler"));
    if (setReport == nullptr || setExit == nullptr) return;
    setReport([](Display*) { return 0; });
    setExit(
        info.info.x11.display, [](Display*, void*) { lost = true; }, nullptr);
#endif
}

bool IsDisplayLost() { return lost; }

}  // namespace platform
