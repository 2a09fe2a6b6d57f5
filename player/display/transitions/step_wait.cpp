#include "player/display/transitions/step_wait.h"

#include <algorithm>
#include <optional>

#include "platform/system/clock.h"
#include "platform/windows/long_work.h"
#include "player/display/objects/screen_pass.h"
#include "player/ui/input_polling.h"

namespace player {

namespace {

constexpr int32_t kFrameTime = 16, kLongestSleep = 40;

uint32_t lastStepBegan = 0;

int32_t Since(uint32_t time) { return static_cast<int32_t>(platform::ClockMs() - time); }

int32_t DueTime(int32_t duration, int count, int step) {
    return static_cast<int32_t>(int64_t{duration} * step / std::max(count, 1));
}

bool LearnerIsInAHurry() {
    return CheckEscapeKey(ScreenWindow()) || platform::ControlKeyWaits('Q') || IsClosingAskedFor();
}

// Times count from `start`. Answers the time at which it ends; nothing when the learner does not want to wait.
std::optional<int32_t> WaitUntil(uint32_t start, int32_t due, int32_t duration) {
    for (;;) {
        if (LearnerIsInAHurry()) return std::nullopt;
        int32_t now = Since(start);
        if (now >= due) return now;
        int32_t sleep = std::clamp(due - now, kFrameTime, kLongestSleep);
        platform::Sleep(static_cast<uint32_t>(std::min(sleep, std::max(duration, due) - now)));
    }
}

}  // namespace

bool TransitionStepWait(uint32_t start, int32_t duration, int count, int step) {
    // Where drawing is slow, a step begins early so as to end in time.
    int32_t lead = step > 1 ? 2 * Since(lastStepBegan) : 0;
    std::optional<int32_t> now =
        WaitUntil(start, step < 1 ? 0 : DueTime(duration, count, step) - lead, duration);
    lastStepBegan = start + static_cast<uint32_t>(now.value_or(0));
    return now.has_value();
}

CellPace::CellPace(int32_t duration, int cells)
    : start_(platform::ClockMs()), duration_(duration), cells_(cells) {}

bool CellPace::WaitForNext() {
    int32_t due = DueTime(duration_, cells_, ++done_);
    if (due <= elapsed_) return true;
    std::optional<int32_t> now = WaitUntil(start_, due, duration_);
    elapsed_ = now.value_or(elapsed_);
    return now.has_value();
}

}  // namespace player
