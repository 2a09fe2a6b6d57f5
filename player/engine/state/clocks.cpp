// Time limits. A clock's task runs when its time is over; nothing polls. The block of the time-out's part of the run
// state: u32 icon, u32 limit in milliseconds, two u32 that are 1 while it runs.
#include "player/engine/state/clocks.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "platform/system/clock.h"
#include "platform/controls/dialogs.h"
#include "player/core/bytes.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/stage.h"
#include "player/engine/state/sync_points.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/triggers.h"
#include "player/script/language/property_value.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

constexpr uint32_t kLongestTime = 0x7FFFFFFF;

struct Clock {
    TimerRecord timer;
    uint32_t duration = 0;
    bool shown = false;
    ClockOwner owner = ClockOwner::kIcon;
    TaskId task = 0;

    uint32_t TimeLeft() const {
        uint32_t elapsed = TimerElapsed(timer);
        return elapsed < duration ? duration - elapsed : 0;
    }
};
std::unordered_map<NodeId, Clock> clocks;
bool isRestored = false;

Clock* FindClock(NodeId icon) {
    auto found = clocks.find(icon);
    return found == clocks.end() ? nullptr : &found->second;
}

void TellResponse(NodeId icon) {
    uint8_t parent = NodeGetType(NodeGetParent(icon));
    if (parent == kMovieIcon || parent == kSoundIcon) {
        SyncSendTo(icon, SyncMessage::kTimeReached);
    } else {
        stage.clockReachedResponse(icon);
    }
}

void Expire(NodeId icon, Clock& clock) {
    TimerControl(clock.timer, TimerOperation::kHold);
    if (clock.owner == ClockOwner::kResponse) return TellResponse(icon);
    if (clock.shown) platform::MessageBeep(platform::BoxIcon::kNone);
    if (NodeGetType(icon) == kDecisionIcon) {
        DecisionTimeExpired(icon);
    } else {
        EndWaitIcon(icon);
    }
}

// Has a running clock's task stand at the moment when the time is over.
void Schedule(NodeId icon, Clock& clock) {
    if (!clock.timer.IsRunning() || clock.timer.mark) {
        RemoveTaskById(clock.task);
        return;
    }
    auto ring = [icon] {
        Clock* found = FindClock(icon);
        if (found == nullptr) return TaskAnswer::kRemove;
        found->task = 0;
        if (found->TimeLeft() == 0) {
            Expire(icon, *found);
        } else {
            Schedule(icon, *found);
        }
        return TaskAnswer::kRemove;
    };
    clock.task = AddTaskAt(clock.task, ring, clock.TimeLeft() + kTaskLead, kEngineTasks);
}

void Control(NodeId icon, TimerOperation operation) {
    Clock* clock = FindClock(icon);
    if (clock == nullptr) return;
    TimerControl(clock->timer, operation);
    Schedule(icon, *clock);
}

void ControlAll(TimerOperation operation) {
    for (auto& [icon, clock] : clocks) {
        TimerControl(clock.timer, operation);
        Schedule(icon, clock);
    }
}

void ForgetClocks() {
    for (auto& [icon, clock] : clocks) RemoveTaskById(clock.task);
    clocks.clear();
}

// Clocks themselves are not saved. The timer in the icon's branch data is, and tells how much time had passed.
void ContinueTimeLimits() {
    for (NodeId icon : IconsWithBranchData()) {
        const TimerRecord timer = BranchDataOf(icon).timerA;
        if (!timer.mark || !StartTimeLimit(icon)) continue;
        uint32_t passed = TimerElapsed(timer);
        Clock& clock = *FindClock(icon);
        TimerSetElapsed(clock.timer, passed);
        TimerSetElapsed(ChangeBranchData(icon).timerA, passed);
        Schedule(icon, clock);
    }
}

// --- The piece's time-out ---

struct TimeOut {
    NodeId icon = 0;
    uint32_t limit = 0;  // milliseconds
    bool runs = false;
    uint32_t startedAt = 0;
    TaskId task = 0;
} timeOut;

void StopTimeoutClock() {
    if (!timeOut.runs) return;
    RemoveTaskById(timeOut.task);
    timeOut.runs = false;
    timeOut.task = 0;
}

TaskAnswer TimeOutExpired() {
    NodeId icon = timeOut.icon;
    timeOut.runs = false;
    timeOut.task = 0;
    if (KernelIsPaused() || !NodeIsValid(icon)) return TaskAnswer::kRemove;
    if (IconRunStateGet(icon, IconField::kBranchKind) == kBranchReturns) {
        CallIcon(icon, false);
    } else {
        GoTo(icon, kEraseLeft);
    }
    return TaskAnswer::kRemove;
}

ErrorCode StartNew(bool) {
    ForgetClocks();
    StopTimeoutClock();
    timeOut = {};
    return ErrorCode::kOk;
}

ErrorCode Restore(std::span<const uint8_t> block) {
    ByteReader reader(block);
    timeOut = {};
    timeOut.icon = reader.U32();
    timeOut.limit = reader.U32();
    isRestored = true;
    return ErrorCode::kOk;
}

ErrorCode Save(std::span<uint8_t> block) {
    ByteWriter writer;
    writer.U32(timeOut.icon);
    writer.U32(timeOut.limit);
    writer.U32(timeOut.runs);
    writer.U32(timeOut.runs);
    std::ranges::copy(writer.bytes(), block.begin());
    return ErrorCode::kOk;
}

void Release() { static_cast<void>(StartNew(false)); }

void HandleEvent(RunStateEvent event) {
    if (event == RunStateEvent::kPause) {
        ControlAll(TimerOperation::kPauseFirst);
        StopTimeoutClock();
    } else if (event == RunStateEvent::kResume) {
        ControlAll(TimerOperation::kResumeFirst);
        if (std::exchange(isRestored, false)) ContinueTimeLimits();
    }
}

}  // namespace

uint32_t ClockTicks(double seconds) {
    constexpr double kTicks = 1000;
    if (!(seconds > 0)) return 0;
    return static_cast<uint32_t>(std::min(seconds * kTicks, double{kLongestTime}));
}

bool StartTimeLimit(NodeId icon) {
    constexpr uint16_t kMarks = 0x200;
    bool waits = NodeGetType(icon) == kWaitIcon;
    uint16_t seconds = waits ? 1007 : 1005, shown = waits ? 0x410 : 0x204;
    if (WorldGetNodeItemPtr(icon, seconds).empty()) return false;
    uint32_t limit = ClockTicks(IconPropReal(icon, seconds, 0));
    if (limit == 0 && !waits) return false;  // a wait without time is over at once
    ClockStart(icon, limit, NodeGetProperty(icon, kMarks, shown) != 0, ClockOwner::kIcon);
    TimerRecord& timer = ChangeBranchData(icon).timerA;
    TimerControl(timer, TimerOperation::kStart);
    TimerControl(timer, TimerOperation::kSetMark);
    return true;
}

void ClockStart(NodeId icon, uint32_t duration, bool shown, ClockOwner owner) {
    auto [place, isNew] = clocks.try_emplace(icon);
    if (!isNew) return;
    Clock& clock = place->second;
    clock.duration = duration;
    clock.shown = shown;
    clock.owner = owner;
    Control(icon, TimerOperation::kStart);
}

void ClockErase(NodeId icon) {
    Clock* clock = FindClock(icon);
    if (clock == nullptr) return;
    if (clock->owner == ClockOwner::kIcon)
        TimerControl(ChangeBranchData(icon).timerA, TimerOperation::kClearMark);
    RemoveTaskById(clock->task);
    clocks.erase(icon);
}

void ClockSuspend(NodeId icon) { Control(icon, TimerOperation::kSetMark); }
void ClockUnsuspend(NodeId icon) { Control(icon, TimerOperation::kClearMark); }

uint32_t ClockTimeLeft(NodeId icon) {
    uint32_t least = UINT32_MAX;
    for (const auto& [each, clock] : clocks) {
        if (each == icon || NodeGetParent(each) == icon) least = std::min(least, clock.TimeLeft());
    }
    return least == UINT32_MAX ? 0 : least;
}

// --- The piece's time-out ---

void SetTimeOutGoTo(NodeId icon) {
    bool goesOn = timeOut.icon != 0 && icon != 0;
    timeOut.icon = icon;
    if (!goesOn) StopTimeoutClock();
}

void SetTimeOutLimit(double seconds) {
    uint32_t limit = ClockTicks(seconds);
    if (limit == timeOut.limit) return;
    timeOut.limit = limit;
    StopTimeoutClock();
    RaiseEvent(EngineEvent::kVariableChanged, VariableId("TimeOutLimit"));
}

double GetTimeOutLimit() { return timeOut.limit * 0.001; }

double GetTimeOutRemaining() {
    uint32_t passed = timeOut.runs ? platform::ClockMs() - timeOut.startedAt : 0;
    return passed < timeOut.limit ? (timeOut.limit - passed) * 0.001 : 0;
}

void NoteLearnerInput() { StopTimeoutClock(); }

void StartTimeoutClock() {
    if (timeOut.runs || timeOut.icon == 0 || timeOut.limit == 0 || KernelIsPaused()) return;
    timeOut.runs = true;
    timeOut.startedAt = platform::ClockMs();
    timeOut.task = AddTaskAt(0, TimeOutExpired, timeOut.limit + kTaskLead, kEngineTasks);
}

void StartClocks() {
    SetRunStateHandler(RunStateModule::kClocks, {.startNew = StartNew,
                                                 .restore = Restore,
                                                 .save = Save,
                                                 .release = Release,
                                                 .reset = Release,
                                                 .event = HandleEvent});
}

}  // namespace player
