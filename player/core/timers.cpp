/*
 * Measures time in milliseconds with timers that can be held, paused and stored, and with a
 * stopwatch that sums up across reads. The start field has two meanings: a clock value while the
 * timer runs, and the time passed while it stands still. TimerControl converts it whenever the
 * timer stops or goes on, and TimerElapsed and TimerSetElapsed ask IsRunning which meaning holds.
 */
#include "player/core/timers.h"

#include "platform/system/clock.h"
#include "player/core/bytes.h"

namespace player {

TimerRecord ReadTimerRecord(std::span<const uint8_t, kTimerRecordSize> stored) {
    return {LoadU32(&stored[0]), stored[4], stored[5] != 0, stored[6] != 0};
}

void WriteTimerRecord(const TimerRecord& timer, std::span<uint8_t, kTimerRecordSize> stored) {
    StoreU32(&stored[0], timer.start);
    stored[4] = timer.pauseFlags;
    stored[5] = timer.held;
    stored[6] = timer.mark;
    stored[7] = 0;
}

void WriteTimer(ByteWriter& writer, const TimerRecord& timer) {
    uint8_t stored[kTimerRecordSize];
    WriteTimerRecord(timer, stored);
    writer.Raw(stored);
}

TimerRecord ReadTimer(ByteReader& reader) {
    std::span<const uint8_t> stored = reader.Span(kTimerRecordSize);
    return stored.empty() ? TimerRecord() : ReadTimerRecord(stored.first<kTimerRecordSize>());
}

void TimerControl(TimerRecord& timer, TimerOperation operation) {
    // Taken before the flags change, to compare with at the end. Started at 1000 and paused at
    // 1500, start becomes 500; resumed at 4000, it becomes 3500. An operation that leaves the
    // timer running or stopped as it was keeps start.
    bool wasRunning = timer.IsRunning();
    switch (operation) {
        case TimerOperation::kStart: timer = {.start = platform::ClockMs(), .mark = timer.mark}; return;
        case TimerOperation::kRelease: timer.held = false; break;
        case TimerOperation::kHold: timer.held = true; break;
        case TimerOperation::kPauseFirst: timer.pauseFlags |= 1; break;
        case TimerOperation::kResumeFirst: timer.pauseFlags &= 0xFE; break;
        case TimerOperation::kPauseSecond: timer.pauseFlags |= 2; break;
        case TimerOperation::kResumeSecond: timer.pauseFlags &= 0xFD; break;
        case TimerOperation::kSetMark: timer.mark = true; break;
        case TimerOperation::kClearMark: timer.mark = false; break;
    }
    // The same step leads from a start time to the time passed and back.
    if (timer.IsRunning() != wasRunning) timer.start = platform::ClockMs() - timer.start;
}

uint32_t TimerElapsed(const TimerRecord& timer) {
    // Unsigned subtraction stays right when the clock wraps: from 0xFFFFFF00 to 0x100 is 512.
    return timer.IsRunning() ? platform::ClockMs() - timer.start : timer.start;
}

void TimerSetElapsed(TimerRecord& timer, uint32_t milliseconds) {
    timer.start = timer.IsRunning() ? platform::ClockMs() - milliseconds : milliseconds;
}

Fixed TimerElapsedScaled(const TimerRecord& timer, uint32_t duration) {
    if (duration == 0) return kFixedOne;
    return FixDiv(static_cast<Fixed>(TimerElapsed(timer)), static_cast<Fixed>(duration));
}

bool TimerProgress(const TimerRecord& timer, uint32_t period, int32_t scale, uint32_t limit, int32_t& value) {
    uint32_t elapsed = TimerElapsed(timer);
    // A period of 0 counts as one finished period. Once the limit is reached, value is left as it
    // was; a limit of 0 sets no end.
    uint32_t periods = period == 0 ? 1 : elapsed / period;
    if (limit != 0 && periods >= limit) return true;
    Fixed fraction = kFixedOne;
    if (period != 0) fraction = FixDiv(static_cast<Fixed>(elapsed % period), static_cast<Fixed>(period));
    // With 2500 elapsed, period 1000 and scale 200, the rest of 500 is one half and gives 100.
    value = static_cast<int32_t>(int64_t{fraction} * scale >> 16);
    return false;
}

void Stopwatch::Start() {
    lastTick_ = platform::ClockMs();
    total_ = 0;
}

uint64_t Stopwatch::Read() {
    uint32_t now = platform::ClockMs();
    // Adds just the time since the last read, so the total can outgrow 32 bits if reads come less
    // than one turn of the clock apart.
    total_ += now - lastTick_;
    lastTick_ = now;
    return total_;
}

}  // namespace player
