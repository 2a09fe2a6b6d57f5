#include "player/engine/walk/idle.h"

#include <algorithm>

#include "platform/system/clock.h"
#include "platform/windows/windows.h"
#include "player/core/player_state.h"
#include "player/engine/state/clocks.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/responses/keys.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/stage.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/triggers.h"
#include "player/host/services/notifications.h"

namespace player {

using namespace platform;

namespace {

constexpr int kIdleTimer = 2;  // of the main window
constexpr uint32_t kLongestSleep = 0xFFFE;
constexpr uint32_t kShortestSleep = 2;  // things that move always are due: they keep pace with the display
constexpr uint32_t kSpan = 4;           // milliseconds that the walk runs before others get their turn

bool CanPlay() { return !KernelIsPaused() && RecordSessionIsActive() && IsWindow(GetMainWindow()); }

// A decision that waits only lets messages through.
bool WalkIsBusy() {
    return KernelIsBusy() || (KernelState() == kStateWait && KernelCurrentType() == kDecisionIcon);
}

void ExecEngineSlice() {
    stage.deliverPluginEvents();
    while (ProcessKeyQueue() && !KernelIsBusy()) continue;
    uint32_t end = ClockMs() + kSpan;
    while (!ExecKernelStep() && CanPlay() && !IsDue(ClockMs(), end) && !InputIsWaiting()) continue;
}

}  // namespace

bool InputIsWaiting() {
    static uint32_t lookedAt = 0;
    static bool waiting = false;
    uint32_t now = ClockMs();
    if (now != lookedAt) {
        lookedAt = now;
        Message message;
        waiting = PeekMessage(message, kNoWindow, 0, 0, Peek::kKeep);
    }
    return waiting;
}

bool ExecIdleStep(uint16_t taskClasses) {
    if (CanPlay()) ExecEngineSlice();
    static_cast<void>(ZelBroadcastNotification(kZelNotifyTimer));
    RunDueTasks(taskClasses);
    if (CanPlay() && (WalkIsBusy() || TriggersArePending())) return false;
    stage.updateButtons();
    if (stage.wantsIdleUpdate()) stage.flushDisplay();
    if (stage.deliverOnePluginEvent()) return false;

    uint32_t next = std::min(TaskTimeToNext(), ZelTimerNotifyDelay(true));
    if (next == kNoTask) {
        KillTimer(GetMainWindow(), kIdleTimer);
    } else {
        SetTimer(GetMainWindow(), kIdleTimer, std::clamp(next, kShortestSleep, kLongestSleep));
    }
    return true;
}

void ExecIdleLoop(uint16_t taskClasses) {
    Message message;
    while (!PlayerIsQuitting() && !PeekMessage(message, kNoWindow, 0, 0, Peek::kKeep)) {
        if (ExecIdleStep(taskClasses)) return;
        StartTimeoutClock();
    }
}

void KickIdleTimer() { PostMessage(GetMainWindow(), kWmTimer, kIdleTimer, 0); }

}  // namespace player
