// The one clock: unsigned 32-bit milliseconds that do not start near 0 and wrap after 49.7 days, so times are
// compared by signed difference. In a rehearsal the clock is a made-up one: it jumps to the next due time
// whenever the player sleeps and moves a little at each reading, so that polling loops end.
#pragma once

#include <cstdint>

namespace platform {

uint32_t ClockMs();

// Since the machine was started, in whole milliseconds but without a wrap: scripts keep it in variables, also from one
// session to the next.
double MachineSeconds();
// The machine may be started anew between two sessions, and what the scripts have kept must not lie ahead: who goes on with
// a session hands in what it has kept. Once a script has read the seconds, they leap no more.
uint32_t MachineSecondsToKeep();
void GoOnWithMachineSeconds(uint32_t kept);

// For whoever measures his own work. In a rehearsal only waiting takes time, not the reading of this clock: the same
// steps must give the same pixels on every machine, and nobody above has to know that it is a rehearsal.
uint32_t WorkClockMs();

// Whether the time has come.
constexpr bool IsDue(uint32_t now, uint32_t due) { return static_cast<int32_t>(now - due) >= 0; }

// A busy program's pause. No message is handled, but what was drawn is shown, the pointer follows the mouse, input is
// taken into the queue and a playing sound is fed. So a long loop only has to sleep now and then, be it for 0 ms.
void Sleep(uint32_t milliseconds);

void PassTime(uint32_t milliseconds);  // nothing else happens
// How to sleep while there is a screen: handed in by the windows when they start, null when they end.
void SetSleeper(void (*sleeper)(uint32_t milliseconds));

// Seconds since 1 January 1970 of the local wall clock, without zone rules. A rehearsal has a day of its own.
int64_t LocalWallClock();
int64_t LocalTimeOf(int64_t time);  // what that clock showed at a file's time

// The rehearsal's side: from now on the clock is made up, starts at the given value and moves only by
// reading and by AdvanceRehearsalClock.
void StartRehearsalClock(uint32_t start);
void AdvanceRehearsalClock(uint32_t milliseconds);
bool IsRehearsalClock();

}  // namespace platform
