// The screen pass makes the window show the display list. It composes only the noted areas, pass by pass: the bottom
// buffer over the background, the middle buffer over that, and the window over the middle buffer. So what moves in a
// higher pass never makes the pictures below it draw again.
#pragma once

#include <functional>
#include <optional>

#include "player/display/objects/display_object.h"

namespace player {

// Brings the areas that changed from the finished `picture` into the window, as a transition does. Both canvases have
// the presentation's coordinates; the window's is clipped around opaque objects of its own pass. It adds
// to the areas what else it has painted over.
using RevealHook = std::function<void(RList& areas, Canvas& picture, Canvas& window)>;

void ScreenUpdateNow(const RevealHook& reveal = {});  // does nothing inside a pass
void ScreenInvalidateRect(const Rect& rect, DrawPass pass);
void SetUpdatePending();
bool UpdatePending();

// --- The presentation's window ---
void ScreenAttachWindow(platform::WindowId window);
void ScreenDetachWindow();
void ScreenUpdateClientRect();      // its size has changed
platform::WindowId ScreenWindow();  // kNoWindow when none is attached
Rect ClientRect();                  // in the presentation's coordinates
// For drawing over the finished picture, in the presentation's coordinates. Make one for each drawing.
std::optional<Canvas> ScreenGetDC();

// A menu bar that lies over the presentation moves its coordinates against the client area's.
Point ScreenGetScrollOrigin();
void ScreenSetScrollOrigin(Point origin);
Point ScreenToDisplayPoint(Point point);
Point DisplayToScreenPoint(Point point);
Rect ScreenOffsetRect(const Rect& client);  // from the client area's coordinates

void SetBackgroundColor(Color color);

// --- For maintenance ---
// 1: no buffers, 2: the middle one, 3: both; any other mode changes nothing. Answers the mode that holds now.
int SetScreenBufferMode(int mode);
void SetDisplayOption(uint16_t flash);  // not 0: each pass first shows its areas in a colour of its own

}  // namespace player
