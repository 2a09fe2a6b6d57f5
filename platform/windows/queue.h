// What the queue shares with timers and input.
#pragma once

#include "platform/windows/messages.h"

namespace platform {

constexpr uint32_t kForever = 0xFFFFFFFF;

void StartQueue();
void ForgetPosted(WindowId window);

// Whether a message of this window (kNoWindow: any) with this number is asked for. A filter for a window also
// means its children; 0, 0 stands for all numbers.
bool PassesFilter(WindowId target, MessageNumber number, WindowId window, MessageNumber first,
                  MessageNumber last);

// What Sleep does while there is a screen.
void SleepWithScreen(uint32_t milliseconds);

// --- Timers (timers.cpp) ---

void StartTimers();
bool FindDueTimer(Message& message, WindowId window, MessageNumber first, MessageNumber last, Peek peek);
uint32_t TimeToNextTimer(uint32_t now);  // kForever without one

}  // namespace platform
