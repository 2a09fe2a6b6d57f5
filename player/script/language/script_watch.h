// Keeps an eye on one running evaluation: on the memory that it takes, and on the time since the host was last asked
// whether it may go on. The interpreter counts the turns of loops itself; but a single call, or a step on a large
// list, may take as long as a million turns. So every step that may take long or allocate ends with
// NEXT_AFTER_SLOW, which asks here.
#pragma once

#include <algorithm>

#include "platform/system/work_watch.h"
#include "player/script/values/script_memory.h"

namespace player {

class ScriptWatch {
 public:
    // An evaluation that finds the memory full may still run, so that it can free some.
    bool IsOutOfMemory() const { return ScriptMemory::used() > ceiling_; }

    // After each step of unknown cost. The clock is read only after several: it takes longer than most of them.
    bool HostIsDue() {
        if (--stepsUntilReading_ >= 0) return false;
        stepsUntilReading_ = kStepsBetweenReadings;
        return sinceHostWasAsked_.IsLong();
    }
    void NoteHostAsked() { sinceHostWasAsked_.Restart(); }

 private:
    static constexpr int kStepsBetweenReadings = 16;

    size_t ceiling_ = std::max(ScriptMemory::kBound, ScriptMemory::used());
    int stepsUntilReading_ = kStepsBetweenReadings;
    platform::WorkWatch sinceHostWasAsked_;
};

}  // namespace player
