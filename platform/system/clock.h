// The one clock: unsigned 32-bit milliseconds that do not start near 0 and wrap after 49.7 days, so times are
// compared by signed difference. In a rehearsal the clock is a made-up one: it jumps to the next due time
// whenever the player sleeps and moves a little at each reading, so that polling loops end.
#pragma once

#include <cstdint>

namespace platform {

uint32_t ClockMs();

// Whether the time has come.
constexpr bool IsDue(uint32_t now, uint32_t due) { return static_cast<int32_t>(now - due) >= 0; }

// Sleeps without taking any input (short pauses of effects). What was drawn is shown first.
void Sleep(uint32_t milliseconds);

// What shows the screen: handed in by the windows when they start, null when they end.
void SetPresentHook(void (*present)());

// Seconds since 1 January 1970 of the local wall clock, without zone rules. A rehearsal has a day of its own.
int64_t LocalWallClock();
int64_t LocalTimeOf(int64_t time);  // what that clock showed at a file's time

// The rehearsal's side: from now on the clock is made up, starts at the given value and moves only by
// reading and by AdvanceRehearsalClock.
void StartRehearsalClock(uint32_t start);
void AdvanceRehearsalClock(uint32_t milliseconds);
bool IsRehearsalClock();

}  // namespace platform
