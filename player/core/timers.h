// Timers of media, clocks and motions, which can be held and paused, and the stopwatch.
#pragma once

#include <cstdint>
#include <span>

#include "player/core/bytes.h"
#include "player/core/fixed.h"

namespace player {

enum class TimerOperation : int {
    kStart = 0,
    kRelease = 1,
    kHold = 2,
    kPauseFirst = 3,  // two reasons to pause, which do not end each other
    kResumeFirst = 4,
    kPauseSecond = 5,
    kResumeSecond = 6,
    kSetMark = 7,  // does not stop the timer
    kClearMark = 8,
};

// Stored in 8 bytes of run state: u32 start, u8 pause flags, u8 hold flag, u8 mark, u8 0.
struct TimerRecord {
    uint32_t start = 0;      // when it started; while it stands still, the milliseconds that had passed
    uint8_t pauseFlags = 0;  // bit 0 and 1: the first and the second reason
    bool held = false;
    bool mark = false;

    bool IsRunning() const { return pauseFlags == 0 && !held; }
    bool IsPausedForSecond() const { return (pauseFlags & 2) != 0; }
};

constexpr size_t kTimerRecordSize = 8;
TimerRecord ReadTimerRecord(std::span<const uint8_t, kTimerRecordSize> stored);
void WriteTimerRecord(const TimerRecord& timer, std::span<uint8_t, kTimerRecordSize> stored);
TimerRecord ReadTimer(ByteReader& reader);
void WriteTimer(ByteWriter& writer, const TimerRecord& timer);

void TimerControl(TimerRecord& timer, TimerOperation operation);
uint32_t TimerElapsed(const TimerRecord& timer);
void TimerSetElapsed(TimerRecord& timer, uint32_t milliseconds);
Fixed TimerElapsedScaled(const TimerRecord& timer, uint32_t duration);  // 1.0 for a duration of 0

// How far a repeated movement is: the fraction of the current period times the scale. Done once `limit`
// periods have passed (0: never); the value is then not changed.
bool TimerProgress(const TimerRecord& timer, uint32_t period, int32_t scale, uint32_t limit, int32_t& value);

// Nothing in the player uses this.
class Stopwatch {
 public:
    void Start();
    // Milliseconds since the start. When read now and then, it goes on past the wrap of the clock.
    uint64_t Read();

 private:
    uint32_t lastTick_ = 0;
    uint64_t total_ = 0;
};

}  // namespace player
