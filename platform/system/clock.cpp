#include "platform/system/clock.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <ctime>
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

double secondsOfEarlierStarts = 0;  // of the machine

void (*sleepWithScreen)(uint32_t milliseconds) = nullptr;

}  // namespace

uint32_t ClockMs() {
    if (rehearsal.running) {
        if (++rehearsal.readings == kReadingsPerMillisecond) {
            rehearsal.readings = 0;
            ++rehearsal.elapsed;
            ++rehearsal.readingTime;
        }
        return static_cast<uint32_t>(rehearsal.start + rehearsal.elapsed);
    }
    static const auto first = std::chrono::steady_clock::now();
    auto elapsed = std::chrono::duration_cast<Milliseconds>(std::chrono::steady_clock::now() - first);
    return static_cast<uint32_t>(kFirstReading + elapsed.count());
}

double MachineSeconds() {
    if (rehearsal.running) {
        ClockMs();  // a reading
        return secondsOfEarlierStarts + static_cast<double>(rehearsal.start + rehearsal.elapsed) / 1000;
    }
    timespec up = {};
    clock_gettime(CLOCK_BOOTTIME, &up);  // goes on while the machine sleeps
    return secondsOfEarlierStarts + static_cast<double>(up.tv_sec * 1000 + up.tv_nsec / 1'000'000) / 1000;
}

uint32_t MachineSecondsBegan() {
    const int64_t now = rehearsal.running ? LocalWallClock() : std::time(nullptr);
    return static_cast<uint32_t>(now - std::llround(MachineSeconds()));
}

void GoOnWithMachineSeconds(uint32_t began) {
    constexpr uint32_t kMostClockError = 60;  // somebody has set the wall clock right
    const uint32_t now = MachineSecondsBegan();
    if (began != 0 && now > began + kMostClockError) secondsOfEarlierStarts += now - began;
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
    if (rehearsal.running) return kRehearsalDay + static_cast<int64_t>(rehearsal.elapsed / 1000);
    return LocalTimeOf(std::time(nullptr));
}

int64_t LocalTimeOf(int64_t time) {
    const std::time_t seconds = time;
    std::tm local{};
    return localtime_r(&seconds, &local) == nullptr ? time : time + local.tm_gmtoff;
}

void StartRehearsalClock(uint32_t start) {
    rehearsal = {.running = true, .start = start};
    secondsOfEarlierStarts = 0;
}
void AdvanceRehearsalClock(uint32_t milliseconds) { rehearsal.elapsed += milliseconds; }
bool IsRehearsalClock() { return rehearsal.running; }

}  // namespace platform
