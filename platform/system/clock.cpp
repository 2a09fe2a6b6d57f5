/*
 * Gives the time from one of two sources: the system's clocks, or counters that move only by
 * readings and by being advanced. Starting the rehearsal clock switches ClockMs, the machine's
 * seconds, the wall clock and PassTime over together. The machine's seconds also carry a lead, so
 * that they can continue from an earlier session.
 */
#include "platform/system/clock.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <ctime>
#include <limits>
#include <thread>

namespace platform {
namespace {

using Milliseconds = std::chrono::milliseconds;

// The real clock starts here at its first reading, however long the machine has been up.
constexpr uint32_t kFirstReading = 100'000'000;

// A reading moves the rehearsal clock by 1 ms once in so many times.
constexpr int kReadingsPerMillisecond = 10;

// Every rehearsal takes place on Monday, 3 January 2000, from 9 o'clock on.
constexpr int64_t kRehearsalDay = 946'890'000;

struct RehearsalClock {
    bool running = false;
    uint32_t start = 0;
    uint64_t elapsed = 0;
    uint64_t readingTime = 0;  // of that
    int readings = 0;
};
RehearsalClock rehearsal;

struct {
    double ahead = 0;  // of the time since the machine was started
    bool areTold = false;
} machine;

void (*sleepWithScreen)(uint32_t milliseconds) = nullptr;

double SecondsSinceStart() {
    if (rehearsal.running) {
        ClockMs();  // a reading
        // Adds in 64 bits, so these seconds go on where ClockMs wraps.
        return static_cast<double>(rehearsal.start + rehearsal.elapsed) / 1000;
    }
    timespec up = {};
    clock_gettime(CLOCK_BOOTTIME, &up);  // goes on while the machine sleeps
    return static_cast<double>(up.tv_sec * 1000 + up.tv_nsec / 1'000'000) / 1000;
}

}  // namespace

uint32_t ClockMs() {
    if (rehearsal.running) {
        if (++rehearsal.readings == kReadingsPerMillisecond) {
            rehearsal.readings = 0;
            ++rehearsal.elapsed;
            // Counted apart so that WorkClockMs can take it off again.
            ++rehearsal.readingTime;
        }
        return static_cast<uint32_t>(rehearsal.start + rehearsal.elapsed);
    }
    static const auto first = std::chrono::steady_clock::now();
    auto elapsed = std::chrono::duration_cast<Milliseconds>(std::chrono::steady_clock::now() - first);
    return static_cast<uint32_t>(kFirstReading + elapsed.count());
}

double MachineSeconds() {
    // From here on GoOnWithMachineSeconds has no effect, so a value already read is not followed
    // by a leap.
    machine.areTold = true;
    return machine.ahead + SecondsSinceStart();
}

uint32_t MachineSecondsToKeep() {
    constexpr double kMost = std::numeric_limits<uint32_t>::max();
    // Rounds up so that the kept number is not below what was read: 12.345 becomes 13. The limit
    // comes before the cast, which is undefined for larger values.
    return static_cast<uint32_t>(std::min(std::ceil(machine.ahead + SecondsSinceStart()), kMost));
}

void GoOnWithMachineSeconds(uint32_t kept) {
    // With 5000 kept and the machine up for 60 seconds, the lead becomes 4940. If it has been up
    // for longer than that, the difference is negative and the lead stays as it is.
    if (!machine.areTold) machine.ahead = std::max(machine.ahead, kept - SecondsSinceStart());
}

uint32_t WorkClockMs() {
    return rehearsal.running ? static_cast<uint32_t>(rehearsal.elapsed - rehearsal.readingTime) : ClockMs();
}

void Sleep(uint32_t milliseconds) {
    sleepWithScreen != nullptr ? sleepWithScreen(milliseconds) : PassTime(milliseconds);
}

void PassTime(uint32_t milliseconds) {
    if (rehearsal.running) {
        AdvanceRehearsalClock(milliseconds);
    } else {
        std::this_thread::sleep_for(Milliseconds(milliseconds));
    }
}

void SetSleeper(void (*sleeper)(uint32_t milliseconds)) { sleepWithScreen = sleeper; }

int64_t LocalWallClock() {
    // Uses the elapsed time without the start value, so the day begins at the same moment whatever
    // value the clock starts at.
    if (rehearsal.running) return kRehearsalDay + static_cast<int64_t>(rehearsal.elapsed / 1000);
    return LocalTimeOf(std::time(nullptr));
}

int64_t LocalTimeOf(int64_t time) {
    const std::time_t seconds = time;
    std::tm local{};
    // Adds the zone's offset at that time, summer time included; a time that cannot be converted
    // comes back unchanged.
    return localtime_r(&seconds, &local) == nullptr ? time : time + local.tm_gmtoff;
}

void StartRehearsalClock(uint32_t start) {
    rehearsal = {.running = true, .start = start};
    // Drops any lead taken over earlier, which would make rehearsals differ.
    machine = {};
}
void AdvanceRehearsalClock(uint32_t milliseconds) { rehearsal.elapsed += milliseconds; }
bool IsRehearsalClock() { return rehearsal.running; }

}  // namespace platform
