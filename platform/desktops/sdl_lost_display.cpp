/*
 * Keeps the program running when its X or Wayland display goes away, and lets it ask whether that
 * has happened. OutliveDisplayOf must come first: it hooks into Xlib, which then sets a flag by
 * itself, or remembers the Wayland display, which IsDisplayLost asks each time. Once set, the flag
 * stays.
 */
#include "platform/desktops/sdl_lost_display.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <dlfcn.h>

namespace platform {

namespace {

bool lost = false;

// Both libraries are looked up, not linked: the player must also start where there is only one of them.
template <typename Function>
Function Find(const char* library, const char* name) {
    // RTLD_NOLOAD finds the library only if it is already loaded, as by SDL.
    void* found = dlopen(library, RTLD_LAZY | RTLD_NOLOAD);
    return found != nullptr ? reinterpret_cast<Function>(dlsym(found, name)) : nullptr;
}

#ifdef SDL_VIDEO_DRIVER_X11
void OutliveX(Display* display) {
    using Report = int (*)(Display*);
    using Exit = void (*)(Display*, void*);
    auto setReport = Find<Report (*)(Report)>("libX11.so.6", "XSetIOErrorHandler");
    auto setExit = Find<void (*)(Display*, Exit, void*)>("libX11.so.6", "XSetIOErrorExitHandler");
    // Both hooks or neither: the second is what keeps Xlib from ending the process after the first
    // returns.
    if (setReport == nullptr || setExit == nullptr) return;
    setReport([](Display*) { return 0; });
    setExit(
        display, [](Display*, void*) { lost = true; }, nullptr);
}
#endif

#ifdef SDL_VIDEO_DRIVER_WAYLAND
wl_display* wayland = nullptr;
int (*waylandError)(wl_display*) = nullptr;
#endif

}  // namespace

void OutliveDisplayOf(SDL_Window* window) {
    SDL_SysWMinfo info;
    // SDL reads the version to learn the layout of the struct, so it must be filled in before the
    // call.
    SDL_VERSION(&info.version);
    if (SDL_GetWindowWMInfo(window, &info) == SDL_FALSE) return;
#ifdef SDL_VIDEO_DRIVER_X11
    if (info.subsystem == SDL_SYSWM_X11) OutliveX(info.info.x11.display);
#endif
#ifdef SDL_VIDEO_DRIVER_WAYLAND
    if (info.subsystem != SDL_SYSWM_WAYLAND) return;
    wayland = info.info.wl.display;
    waylandError = Find<int (*)(wl_display*)>("libwayland-client.so.0", "wl_display_get_error");
#endif
}

bool IsDisplayLost() {
#ifdef SDL_VIDEO_DRIVER_WAYLAND
    if (waylandError != nullptr && waylandError(wayland) != 0) lost = true;
#endif
    return lost;
}

}  // namespace platform
