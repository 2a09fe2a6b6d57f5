// Drawing pieces of the classic frame that controls, menus and other frames use as well, and the frame's own
// steps that the usual window procedure calls.
#pragma once

#include <string_view>

#include "platform/drawing/canvas.h"
#include "platform/system/types.h"

namespace platform {

struct Window;

void DrawRaisedBox(Canvas& canvas, const Rect& box, bool pressed);
void DrawSystemBox(Canvas& canvas, const Rect& box);  // with the line at its right
// Centred, cut at its end.
void DrawTitle(Canvas& canvas, const Rect& strip, std::string_view text, Color color);

void PaintFrame(Window& window);
void CalculateFrame(const Window& window, Rect& rect);  // the window's rectangle becomes its client area's
int HitTestFrame(const Window& window, Point screen);
void ShowBoxPressed(const Window& window, int hit, bool pressed);  // minimise and maximise box

// --- Tracking (window_drag.cpp): loops of their own, in which all other windows live on ---

void PressFrame(Window& window, int hit, Point screen);      // the button went down on the frame
void DragWindow(Window& window, int command, Point screen);  // kScMove, kScSize + a border's number

}  // namespace platform
