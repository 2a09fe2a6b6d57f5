// For work that runs long and handles no messages. It keeps in touch with the user by sleeping now and then
// (system/clock.h) or by looking for input; here it asks whether it should stop. What the user did otherwise stays
// in the queue, in its order.
#pragma once

#include "platform/system/types.h"

namespace platform {

// The close box was pressed or the session ends, and the main window has not been told yet. Such an event is carried
// out in its turn, so the input in front of it would hide it from anybody who only peeks at the queue.
bool ClosingEventWaits();

// Takes the first press of a key out of the queue, whatever waits before it; false when there is none. It must be
// meant for the window (kNoWindow: any) or a child of it.
bool TakeKeyPress(WindowId window, int virtualKey);
bool ControlKeyWaits(int virtualKey);  // a press of the key with Ctrl, which stays there

// What must go on however busy the program is, as a playing sound: done whenever the machine sleeps, waits or looks
// for input, with the time. It may neither handle messages nor show anything. Null: nothing.
void SetBackgroundWork(void (*work)(uint32_t now));

}  // namespace platform
