// Clocks limit the time of an icon: a wait, a decision, a response, a sync point. Each icon has at most one. The
// piece as a whole has another, which jumps to an icon when the learner has done nothing for a while.
//
// Clocks live here and nowhere else, and are saved with the run: it goes on with the time that was left. A clock's
// face (clock_face.h) is only a view of it, and comes and goes with it: ClockErase takes both.
#pragma once

#include <cstdint>
#include <vector>

#include "player/core/timers.h"
#include "player/store/records/record_id.h"

namespace player {

enum class ClockOwner {
    kIcon,      // a wait or decision, which ends
    kResponse,  // a response or a sync point, which gets a message
};

struct Clock {
    // Paused for the first reason while the run is, for the second by ClockPauseOwn; held once the time is over;
    // marked while suspended.
    TimerRecord timer;
    uint32_t duration = 0;  // milliseconds
    bool shown = false;
    ClockOwner owner = ClockOwner::kIcon;
};
const Clock* ClockOf(NodeId icon);  // null when it has none
std::vector<NodeId> IconsWithClocks();

uint32_t ClockTicks(double seconds);  // milliseconds; 0 for what is not positive
// Begins the time that its author gave to a wait or a decision; false when there is no limit.
bool StartTimeLimit(NodeId icon);
void ClockStart(NodeId icon, uint32_t duration, bool shown, ClockOwner owner);  // unless it has one
void ClockRestartWith(NodeId icon, uint32_t duration);
void ClockErase(NodeId icon);
void ClockPauseOwn(NodeId icon);  // time limits of responses
void ClockResumeOwn(NodeId icon);
void HoldChildClocks(NodeId icon);
void ClockSuspend(NodeId icon);  // sync points, while their movie jumps
void ClockUnsuspend(NodeId icon);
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
