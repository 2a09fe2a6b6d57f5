// Input on its way from the desktop to windows: events wait here as they happened, and become messages only
// when somebody takes them, since only then it is known which window is under the pointer or has the focus.
#pragma once

#include <optional>

#include "platform/windows/desktop.h"
#include "platform/windows/messages.h"

namespace platform {

constexpr uint32_t kDoubleClickTime = 500;  // milliseconds

void StartInput();

// Takes what the desktop has; at most once a millisecond unless `now` is set. Whoever does so in a loop has
// his drawing shown in time.
void TakeInput(bool now);

void DoBackgroundWork(uint32_t now);  // that of long_work.h

// Forgets what waits, so that a press meant for something that is gone by now hits nobody else.
void DropInput();

// The oldest waiting event as it came, for a loop that may run no window procedure. No message is made of it.
std::optional<InputEvent> TakeRawEvent();

// Carries out the oldest waiting event if it is no message itself: closing, activation, end of the session.
bool PerformNextEvent();

// The first waiting input that passes the filter as a message. Taking it sends the messages that go with it
// (activation, pointer shape) and moves the key states.
bool FindInputMessage(Message& message, WindowId window, MessageNumber first, MessageNumber last, Peek peek);

Point PointerPosition();

// The key or button that went down last, as far as messages have told.
int LastPressTaken();

}  // namespace platform
