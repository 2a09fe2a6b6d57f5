// Clocks limit the time of an icon: a wait, a decision, a response, a sync point. An icon has one for each of its two
// parts: a time-limit response that is itself a timed wait needs both. The piece as a whole has another, which jumps to
// an icon when the learner has done nothing for a while.
//
// Clocks live here and nowhere else, and are saved with the run: it goes on with the time that was left. A clock's
// face (clock_face.h) is only a view of it, and comes and goes with it: ClockErase takes both.
//
// A time that is over rings until somebody has acted on it: the jump that it asks for may have to wait for a framework's
// exit pane, and be given up there for another one.
#pragma once

#include <cstdint>
#include <vector>

#include "player/core/timers.h"
#include "player/store/records/record_id.h"

namespace player {

enum class ClockOwner {
    kIcon,      // the wait or decision, which ends
    kResponse,  // the response or sync point, which gets a message
};

struct Clock {
    // Paused for the first reason while the run is, for the second by ClockPauseOwn; held once the time is over and
    // somebody has acted on it; marked while suspended.
    TimerRecord timer;
    uint32_t duration = 0;  // milliseconds
    bool shown = false;
};
const Clock* ClockOf(NodeId icon, ClockOwner owner);  // null when it has none
const Clock* ShownClockOf(NodeId icon);               // whose face is to be seen
std::vector<NodeId> IconsWithClocks();

uint32_t ClockTicks(double seconds);  // milliseconds; 0 for what is not positive
// Begins the time that its author gave to a wait or a decision; false when there is no limit.
bool StartTimeLimit(NodeId icon);
void ClockStart(NodeId icon, uint32_t duration, bool shown, ClockOwner owner);  // unless it has one
void ClockErase(NodeId icon);                                                   // both of the icon's
void ClockErase(NodeId icon, ClockOwner owner);
void RingDueClocks();  // rings again those whose jump has been given up

// --- Clocks of responses ---
void ClockRestartWith(NodeId response, uint32_t duration);
void ClockPauseOwn(NodeId response);
void ClockResumeOwn(NodeId response);
void ClockHoldIfOver(NodeId response);  // the response has been taken
void HoldChildClocks(NodeId interaction);

// --- Clocks of sync points ---
void ClockSuspend(NodeId child);  // while their movie jumps
void ClockUnsuspend(NodeId child);

uint32_t ClockTimeLeft(NodeId icon);  // the least of the icon's and its children's; 0 when there is none

// --- The piece's time-out ---
void SetTimeOutGoTo(NodeId icon);
void SetTimeOutLimit(double seconds);
double GetTimeOutLimit();
double GetTimeOutRemaining();
void NoteLearnerInput();   // begins the time anew; the message loop calls it for each key and mouse message
void StartTimeoutClock();  // when a limit is set and it doesn't run yet; in each idle pass

void StartClocks();  // start-up: hands in the clocks' part of the run state

}  // namespace player
