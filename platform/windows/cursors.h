// The pointer's shape and the text caret. Both lie over the finished picture and are never part of it.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/drawing/surface.h"
#include "platform/system/types.h"

namespace platform {

// 32 x 32 as two masks: result = (screen and `keep`) xor `flip`; 1 in both inverts.
struct Cursor {
    Point hotSpot;
    Surface keep{32, 32, 1};
    Surface flip{32, 32, 1};
};

// The system's own shapes; other numbers are the player's cursor resources.
constexpr int kCursorArrow = 32512;
constexpr int kCursorIBeam = 32513;
constexpr int kCursorWait = 32514;
constexpr int kCursorCross = 32515;
constexpr int kCursorSizeNorthWestSouthEast = 32642;
constexpr int kCursorSizeNorthEastSouthWest = 32643;
constexpr int kCursorSizeWestEast = 32644;
constexpr int kCursorSizeNorthSouth = 32645;

std::shared_ptr<const Cursor> LoadCursor(int number);  // null when there is none
// Null hides the pointer. The next pointer move over a window with a class cursor sets that one again.
void SetCursor(std::shared_ptr<const Cursor> cursor);
std::shared_ptr<const Cursor> GetCursor();

// One caret for all windows, which blinks over the finished picture.
void CreateCaret(WindowId window, int width, int height);
void SetCaretPos(Point client);
void ShowCaret(WindowId window);
void DestroyCaret();
void DestroyCaret(WindowId window);  // if it is that window's

// Whether a text is open that is edited without an edit field: characters of two bytes can be typed then, as they can
// wherever there is a caret.
void EnableInputMethod(bool enabled);

}  // namespace platform
