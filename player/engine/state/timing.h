// How long the learner has been at the piece, and the one measurement that a script can ask for: the time since an
// icon finished its work.
#pragma once

#include <cstdint>

#include "player/core/time_stamp.h"
#include "player/store/records/record_id.h"

namespace player {

// The moment in an icon's work from which the measurement counts.
enum MeasureMode : uint16_t {
    kMeasureNothing = 0,  // no icon is waited for
    kMeasureFromStart = 1,
    kMeasureFromEnd = 2,
    kMeasureFromExit = 3,  // of an interaction
};

struct PerfState {
    uint16_t sessions = 0;
    TimeStamp firstStart = 0;
    TimeStamp previousStart = 0;
    TimeStamp thisStart = 0;
    uint32_t startedAt = 0;  // clock
    uint32_t savedAt = 0;    // clock, 0: not in this session
    uint32_t earlierSeconds = 0;
    uint32_t measuredFrom = 0;
    NodeId measuredIcon = 0;
    MeasureMode measuredMode = kMeasureNothing;
    // When the learner last clicked or typed, in seconds since 1970, but for the very last time: that may only have closed the
    // lesson. Not in the block.
    int64_t actedAt = 0, lastActAt = 0;
};
const PerfState& GetPerfState();
uint32_t GetElapsedSeconds();  // of all sessions
void NoteLearnerAct();
void GoOnFromLearnerAct(int64_t actedAt);  // in an earlier session

// Asks for the measurement; it begins when the icon reaches that moment.
void StartPerfTiming(MeasureMode mode, NodeId icon);
// Executors call it when an icon has reached a moment. If the measurement waits for that one, it stops waiting and
// counts from now on: in spite of the name, this starts it.
void StopPerfTiming(MeasureMode mode, uint8_t type, NodeId icon);
bool PerfTimeoutReached(double seconds);

void StartTiming();  // start-up: hands in its part of the run state

}  // namespace player
