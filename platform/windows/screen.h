// The virtual screen's pixels and their way to the desktop. Windows draw on the surface; pointer and caret
// are laid over it only for the moment in which it is shown, and only what has changed is shown.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "platform/drawing/surface.h"
#include "platform/windows/desktop.h"

namespace platform {

void StartScreen(Size size, std::unique_ptr<Desktop> desktop);
void StopScreen();
void ResizeScreen(Size size);  // all windows are painted again
bool HasScreen();              // between the two

Surface& ScreenSurface();
Desktop& TheDesktop();

void ShowScreen();          // what has changed since the last time
void ShowScreenWhenLate();  // only when it has waited for longer than a frame

// The picture that a rehearsal keeps: with the caret, without the pointer.
Surface ScreenPicture(const Rect& area);

// The pointer's picture leaves the screen while the real pointer is somewhere else.
void ShowPointer(bool inside);

// --- The caret's side (caret.cpp) ---

Region VisibleCaret();                     // on the screen; empty while it is hidden or in its dark half
uint32_t TimeToCaretChange(uint32_t now);  // kForever without a caret
std::optional<Rect> TextInputPlace();      // as the desktop wants to know it

}  // namespace platform
