// What the pointer does on the presentation. A press is offered to the object under it, then judged as a click; when
// nobody takes it, it drags a movable object, or its release goes where a key would go. Objects are remembered by icon
// and kind, so one that is erased under the pointer is simply not told any more. Nothing here is saved.
#pragma once

#include <functional>
#include <optional>

#include "platform/windows/messages.h"
#include "player/engine/presentation/icon_objects.h"

namespace player {

// A mouse message of the presentation's window, with its point in the presentation's coordinates.
void MouseDispatch(platform::MessageNumber message, Point point);
// The window has lost the pointer or the keyboard: whatever is pressed counts as released far outside.
void CancelPresses();
bool LeftButtonIsTracked();               // between a press and its release
bool PerpetualResponseIsAt(Point point);  // a live button or hot spot
// Until the left button is released, or the press is cancelled, the pointer belongs to the caller.
void ClickCapture(std::function<void(Point)> moved, std::function<void(Point)> released);

struct LastClick {
    IconObjectRef object;
    Point point;
    std::optional<uint32_t> time;  // nothing before the first one
    bool isDouble = false;
};
const LastClick& ClickGetPoints();
std::optional<Rect> RectBeforeDrag(IconObjectRef object);  // nothing unless it was dragged last

}  // namespace player
