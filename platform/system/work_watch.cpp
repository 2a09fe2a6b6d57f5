#include "platform/system/work_watch.h"

#include <ctime>

#include "platform/system/clock.h"

namespace platform {

// Work so heavy that a rehearsal's next step would never come moves its clock after all, by the processor's time.
bool WorkWatch::IsLong() {
    constexpr uint32_t kLong = 50, kLongInRehearsal = 1000;  // ms
    const bool isRehearsal = IsRehearsalClock();
    const uint32_t now =
        isRehearsal ? static_cast<uint32_t>(std::clock() / (CLOCKS_PER_SEC / 1000)) : ClockMs();
    if (!startedAt_) startedAt_ = now;
    const uint32_t passed = now - *startedAt_;
    if (passed < (isRehearsal ? kLongInRehearsal : kLong)) return false;
    if (isRehearsal) AdvanceRehearsalClock(passed);
    startedAt_ = now;
    return true;
}

}  // namespace platform
