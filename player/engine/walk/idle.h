// The idle loop: what the player does while no window message waits. The walk runs in short spans, between which
// messages and repeating tasks get their turn. What a piece can notice never depends on where a span ends: keys and
// plug-in events are offered before every step, and a task that a step has queued for now runs before the next one.
//
// With nothing to do the loop sleeps on a timer of the main window. Tasks that are always due, as those that move or
// poll something, are run at a steady pace instead of over and over.
#pragma once

#include <cstdint>

namespace player {

// All work that is waiting, until a window message comes or the player may sleep. The message loop calls this after
// each message.
void ExecIdleLoop(uint16_t taskClasses);
bool ExecIdleStep(uint16_t taskClasses);  // one pass of it; true when the loop may sleep
void KickIdleTimer();                     // wakes a sleeping loop; for what comes without a window message
// Sets its timer now, as a sleep would. The loops of menus and dialogs let that through to the main window.
void SetIdleTimer(uint32_t milliseconds);
unsigned WalkRests();  // how often there was nothing left to do

// Whether a window message waits. Looks at most once a millisecond, so that every step of the walk may ask.
bool InputIsWaiting();

// For scripts that wait while the windows stay alive: an idle pass, a sleep of at most that many milliseconds, and
// the messages that came. False when the player is to close.
bool IdleWithinScript(uint16_t taskClasses, uint32_t longestSleep);
// A script that never ends is stopped by Ctrl+Break, or by closing the player. One that is only at work has a moment
// then to come to its end, since its rest may be what keeps the results.
bool LearnerStopsScript();
// Start-up: `pump` handles all messages that wait, and answers as IdleWithinScript does.
void SetMessagePump(bool (*pump)());

}  // namespace player
