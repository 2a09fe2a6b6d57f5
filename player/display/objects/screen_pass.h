// The screen pass makes the window show the display list. It composes only the noted areas, pass by pass: the bottom
// buffer over the background, the middle buffer over that, and the window over the middle buffer. So what moves in a
// higher pass never makes the pictures below it draw again.
#pragma once

#include <optional>

#include "player/display/objects/display_object.h"

namespace player {

void ScreenUpdateNow();  // does nothing inside a pass
void ScreenInvalidateRect(const Rect& rect, DrawPass pass);
void SetUpdatePending();
bool UpdatePending();

// --- The presentation's window ---
void ScreenAttachWindow(platform::WindowId window);
void ScreenDetachWindow();
platform::WindowId ScreenWindow();  // kNoWindow when none is attached
Rect ClientRect();                  // in the presentation's coordinates
// For drawing over the finished picture, in the presentation's coordinates. Make one for each drawing.
std::optional<Canvas> ScreenGetDC();

// A menu bar that lies over the presentation moves its coordinates against the client area's.
Point ScreenGetScrollOrigin();
void ScreenSetScrollOrigin(Point origin);
Point ScreenToDisplayPoint(Point point);
Point DisplayToScreenPoint(Point point);

}  // namespace player
