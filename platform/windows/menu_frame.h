// Where window frames and menus meet: what a frame asks of the menu code, and what a menu asks of the frame.
#pragma once

#include "platform/drawing/canvas.h"
#include "platform/system/types.h"

namespace platform {

// --- Menus answer (menus.cpp) ---

// Height of the window's menu bar when the frame leaves it that width, its lower line included (one row:
// kMenuHeight + 1); 0 without a bar.
int MenuBarHeight(WindowId window, int innerWidth);
void PaintMenuBar(WindowId window, Canvas& wholeWindow, const Rect& bar);  // in whole-window coordinates
void TrackMenuBar(WindowId window, Point screen);                          // the button went down on the bar
void TrackSystemMenu(WindowId window);                // ... on the system box, or a minimised window's icon
void TrackMenuByKey(WindowId window, int character);  // 0: Alt or F10 alone; ' ': the system menu
void LeaveOpenMenu();                                 // something else needs the screen
void ForgetMenus(WindowId window);                    // the window is gone

// --- Frames answer (frames.cpp) ---

// Both on the screen; empty without such a part.
Rect SystemBoxRect(WindowId window);  // the box at the caption's left end
Rect MenuBarRect(WindowId window);

}  // namespace platform
