// How long the learner has been at the piece, and the one measurement that a script can ask for: the time since an
// icon finished its work.
#pragma once

#include <cstdint>

#include "player/core/time_stamp.h"
#include "player/store/records/record_id.h"

namespace player {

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
    uint16_t measuredMode = 0;  // 0: no icon is waited for
};
const PerfState& GetPerfState();
uint32_t GetElapsedSeconds();  // of all sessions

void StartPerfTiming(uint16_t mode, NodeId icon);
void StopPerfTiming(uint16_t mode, uint8_t type,
                    NodeId icon);  // executors call it when an icon's work is done
uint32_t PerfElapsed();
bool PerfTimeoutReached(double seconds);

void StartTiming();  // start-up: hands in its part of the run state

}  // namespace player
