// Timers of windows. A timer never queues anything: whoever asks for a message when it is due gets one, and
// then it runs anew.
#include <algorithm>
#include <vector>

#include "platform/system/clock.h"
#include "platform/windows/input.h"
#include "platform/windows/queue.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

constexpr uint32_t kLongest = 0xFFFF;

struct Timer {
    WindowId window;
    int id;
    uint32_t period;
    uint32_t due;
};
std::vector<Timer> timers;

auto FindTimer(WindowId window, int id) {
    return std::find_if(timers.begin(), timers.end(),
                        [&](const Timer& timer) { return timer.window == window && timer.id == id; });
}

}  // namespace

void StartTimers() { timers.clear(); }

bool SetTimer(WindowId window, int id, uint32_t milliseconds) {
    if (!IsWindow(window)) return false;
    uint32_t period = std::clamp(milliseconds, 1u, kLongest);
    auto old = FindTimer(window, id);
    if (old != timers.end()) timers.erase(old);
    timers.push_back({window, id, period, ClockMs() + period});
    return true;
}

bool KillTimer(WindowId window, int id) {
    auto timer = FindTimer(window, id);
    if (timer == timers.end()) return false;
    timers.erase(timer);
    return true;
}

void ForgetTimers(WindowId window) {
    std::erase_if(timers, [&](const Timer& timer) { return timer.window == window; });
}

// The one that has waited longest comes first, so that a quick timer never keeps the others from their turn.
bool FindDueTimer(Message& message, WindowId window, MessageNumber first, MessageNumber last, Peek peek) {
    if (timers.empty() || !PassesFilter(window, kWmTimer, window, first, last)) return false;
    uint32_t now = ClockMs();
    Timer* longest = nullptr;
    for (Timer& timer : timers) {
        if (!IsDue(now, timer.due) || !PassesFilter(timer.window, kWmTimer, window, first, last)) continue;
        if (longest == nullptr || now - timer.due > now - longest->due) longest = &timer;
    }
    if (longest == nullptr) return false;
    message = {longest->window, kWmTimer, static_cast<WParam>(longest->id), 0, now, PointerPosition()};
    if (peek == Peek::kRemove) longest->due = now + longest->period;
    return true;
}

uint32_t TimeToNextTimer(uint32_t now) {
    uint32_t wait = kForever;
    for (const Timer& timer : timers) wait = std::min(wait, IsDue(now, timer.due) ? 0 : timer.due - now);
    return wait;
}

}  // namespace platform
