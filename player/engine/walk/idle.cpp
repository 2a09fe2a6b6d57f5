#include "player/engine/walk/idle.h"

#include <algorithm>
#include <optional>

#include "platform/system/clock.h"
#include "platform/windows/windows.h"
#include "player/core/internal_error.h"
#include "player/core/player_state.h"
#include "player/engine/plugins/modlet_events.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/buttons.h"
#include "player/engine/responses/keys.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/kernel.h"
#include "player/host/services/notifications.h"
#include "player/ui/input_polling.h"

namespace player {

using namespace platform;

namespace {

constexpr int kIdleTimer = 2;  // of the main window
constexpr uint32_t kLongestSleep = 0xFFFE;
constexpr uint32_t kPace = 4;  // milliseconds of sleep between two runs of a task that is always due
constexpr uint32_t kSpan = 4;  // milliseconds that the walk runs before others get their turn

bool (*pumpMessages)() = nullptr;
unsigned rests = 0;

bool CanPlay() { return !RunIsPaused() && RecordSessionIsActive() && IsWindow(GetMainWindow()); }

// A decision that waits only lets messages through.
bool WalkIsBusy() {
    return KernelIsBusy() || (KernelState() == kStateWait && KernelCurrentType() == kDecisionIcon);
}

// One step, and what may interrupt the walk before it. True when there is nothing to do now.
bool ExecEngineSlice() {
    static_cast<void>(ZelBroadcastNotification(kZelNotifyTimer));
    EventQueueDispatch();
    while (ProcessKeyQueue() && !KernelIsBusy() && !InputIsWaiting()) continue;
    return ExecKernelStep();
}

// With an icon given, whose script waits, the walk goes no further than from it to another one: the rest of the script
// comes before whatever follows.
void WalkOneSpan(NodeId scriptIcon) {
    uint32_t end = ClockMs() + kSpan;
    auto mayGoOn = [scriptIcon] { return CanPlay() && (scriptIcon == 0 || KernelStaysAt(scriptIcon)); };
    while (mayGoOn() && !ExecEngineSlice()) {
        if (KernelState() == kStateRun) continue;  // nothing comes between entering an icon and running it
        if (NewTaskIsDue() || IsDue(ClockMs(), end) || InputIsWaiting()) return;
    }
}

void SetAlarm() {
    uint32_t next = std::min(TaskTimeToNext(), ZelTimerNotifyDelay(false));
    if (next == kNoTask) {
        KillTimer(GetMainWindow(), kIdleTimer);
    } else {
        SetIdleTimer(next == 0 ? kPace : std::min(next, kLongestSleep));
    }
}

bool IdleStep(uint16_t taskClasses, NodeId scriptIcon) {
    WalkOneSpan(scriptIcon);
    static_cast<void>(ZelBroadcastNotification(kZelNotifyTimer));
    RunDueTasks(taskClasses);
    // A movie marks triggers at every turn. Left to the next pass, they would never let the player sleep.
    if (TriggersArePending()) WalkOneSpan(scriptIcon);
    StartTimeoutClock();
    // A key that was refused before the last step or task may be welcome now.
    if (CanPlay() && (WalkIsBusy() || ProcessKeyQueue())) return false;
    FlushPendingButtonLooks();
    FlushDisplay();
    if (CanPlay() && (TriggersArePending() || EventQueueHasDeliverable())) return false;
    SetAlarm();
    ++rests;
    return true;
}

// Whether the loop has to stop for a message. Its own alarm is only taken away: the loop is at work already, and on a
// slow display a short alarm would always come first.
bool MustStopForMessage() {
    Message message;
    if (!PeekMessage(message, kNoWindow, 0, 0, Peek::kKeep)) return false;
    const WindowId window = GetMainWindow();
    const bool isAlarm =
        message.window == window && message.message == kWmTimer && message.wParam == kIdleTimer;
    if (isAlarm) PeekMessage(message, window, kWmTimer, kWmTimer, Peek::kRemove);
    return !isAlarm;
}

}  // namespace

unsigned WalkRests() { return rests; }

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

bool ExecIdleStep(uint16_t taskClasses) { return IdleStep(taskClasses, 0); }

void ExecIdleLoop(uint16_t taskClasses) {
    while (!PlayerIsQuitting() && !MustStopForMessage()) {
        if (ExecIdleStep(taskClasses)) return;
    }
}

bool IdleWithinScript(uint16_t taskClasses, uint32_t longestSleep) {
    if (pumpMessages == nullptr) ReportInternalError("idle", 1);
    if (IdleStep(taskClasses, KernelCurrentIcon())) WaitForMessage(longestSleep);
    return pumpMessages();
}

bool LearnerStopsScript() {
    constexpr uint32_t kTimeToEnd = 1000;
    static std::optional<uint32_t> leavesSince;
    if (PlayerIsQuitting() || IsBreakKeyPressed()) return true;
    Message message;
    const bool leaves =
        PeekMessage(message, kNoWindow, 0, 0, Peek::kKeep) && (IsClosingAskedFor() || QuitKeyIsPressed());
    if (!leaves) {
        leavesSince.reset();
        return false;
    }
    const uint32_t now = ClockMs();
    if (!leavesSince) leavesSince = now;
    return now - *leavesSince >= kTimeToEnd;
}

void SetMessagePump(bool (*pump)()) { pumpMessages = pump; }

void SetIdleTimer(uint32_t milliseconds) { SetTimer(GetMainWindow(), kIdleTimer, milliseconds); }

void KickIdleTimer() { PostMessage(GetMainWindow(), kWmTimer, kIdleTimer, 0); }

}  // namespace player
