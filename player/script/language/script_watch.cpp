#include "player/script/language/script_watch.h"

#include <ctime>

#include "platform/system/clock.h"

namespace player {

bool ScriptWatch::ReadClock() {
    constexpr uint32_t kLongestDeafness = 50, kLongestInRehearsal = 1000;  // ms
    stepsUntilReading_ = kStepsBetweenReadings;
    // A rehearsal's clock knows nothing of work. The processor's time does; it moves the rehearsal on
    // only for scripts so heavy that their steps would never come, since all others must repeat exactly.
    bool isRehearsal = platform::IsRehearsalClock();
    uint32_t now =
        isRehearsal ? static_cast<uint32_t>(std::clock() / (CLOCKS_PER_SEC / 1000)) : platform::ClockMs();
    if (!askedAt_) askedAt_ = now;
    uint32_t passed = now - *askedAt_;
    if (passed < (isRehearsal ? kLongestInRehearsal : kLongestDeafness)) return false;
    if (isRehearsal) platform::AdvanceRehearsalClock(passed);
    askedAt_ = now;
    return true;
}

}  // namespace player
