// What the player's own windows have in common: places measured against the main window, and the active player
// window. That is the one among the main window's children and tool windows that shows the look and the caret
// of the active one, whichever window the desktop holds for active.
#pragma once

#include <functional>

#include "platform/windows/windows.h"

namespace player {

// --- The active player window ---

// Tells a player window that it becomes (wParam 1) or stops being (0) the active one. An answer of 0 lets it have
// the focus as well.
constexpr platform::MessageNumber kActivatePlayerWindow = platform::kWmUser + 100;

platform::WindowId ActivePlayerWindow();  // kNoWindow while there is none
void ActivatePlayerWindow(platform::WindowId window, bool activate);
// The next in order takes its place as the active one.
void DestroyTrackedWindow(platform::WindowId window);

// Every change of the focus by the player itself goes here, so that whoever shows a focus of its own inside the
// presentation hears of it.
void SetFocusTracked(platform::WindowId window);
void SetFocusListener(std::function<void()> focusMoved);

// --- Places ---

// Of windows without a parent: on the screen.
platform::Rect GetWindowRectInParent(platform::WindowId window);
// What a frame takes at each side of the client area, as left, top, right and bottom.
platform::Rect GetFrameInsets(platform::WindowId window);

// The window rectangle around a client area of that size, with its own corner or the client area's at the place.
enum class PlaceCorner { kWindow, kClient };
platform::Rect WindowRectForClient(uint32_t style, bool hasMenu, platform::Point place, platform::Size client,
                                   PlaceCorner corner);

// Moves a rectangle of the main window's client coordinates so that a strip of it stays within reach there. One
// that lies far off is first brought back to the screen when `alsoOnScreen` is set.
// Nothing in the player uses this.
platform::Rect KeepRectNearMainClient(platform::Rect rect, bool alsoOnScreen);

// These change neither size nor order nor activation.
void MoveWindowTo(platform::WindowId window, platform::Point place);
void CentreOnScreen(platform::WindowId window);

}  // namespace player
