// Time limits. A clock's task runs when its time is over, and before that only to move a face. The stored form:
//
//     block   u32 icon and u32 limit of the time-out, u32 and u16 that are 1 while it runs, u16 record (0: none)
//     record  for each clock: u32 icon, u32 duration, its paused timer (8 bytes), u16 flags
#include "player/engine/state/clocks.h"

#include <algorithm>
#include <map>

#include "platform/controls/dialogs.h"
#include "player/core/bytes.h"
#include "player/engine/plugins/tracking.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/showing/clock_face.h"
#include "player/engine/showing/presentation.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/sync_points.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/property_value.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

// The longest time in milliseconds, about 24.8 days. Times given in seconds and times read from a
// saved run are capped to it.
constexpr uint32_t kLongestTime = 0x7FFFFFFF;

struct RunningClock : Clock {
    TaskId task = 0;

    uint32_t TimeLeft() const {
        uint32_t elapsed = TimerElapsed(timer);
        // A tick may come late. With 1200 elapsed of 1000 the unsigned difference would wrap to a
        // huge time, so the answer is 0.
        return elapsed < duration ? duration - elapsed : 0;
    }
};
std::map<NodeId, RunningClock> clocks;
uint16_t record = 0;

RunningClock* FindClock(NodeId icon) {
    auto found = clocks.find(icon);
    return found == clocks.end() ? nullptr : &found->second;
}

// A clock below a movie or sound icon belongs to a sync point, any other to a response of an
// interaction.
void TellResponse(NodeId icon) {
    uint8_t parent = NodeGetType(NodeGetParent(icon));
    if (parent == kMovieIcon || parent == kSoundIcon) {
        SyncSendTo(icon, SyncMessage::kTimeReached);
    } else {
        TimeLimitReached(icon);
    }
}

void Expire(NodeId icon, Clock& clock) {
    // Held before the owner is told, so that the clock stands still whatever the owner does next.
    // Nothing here reads the clock after that call, so the owner may erase it.
    TimerControl(clock.timer, TimerOperation::kHold);
    if (clock.owner == ClockOwner::kResponse) return TellResponse(icon);
    if (clock.shown) platform::MessageBeep(platform::BoxIcon::kNone);
    if (NodeGetType(icon) == kDecisionIcon) {
        DecisionTimeExpired(icon);
    } else {
        EndWaitIcon(icon);
    }
}

// A hidden clock needs one tick at its end. A shown one ticks about 128 times: 60000 ms gives a
// step of 468, 1000 ms is raised to 16, and 2000000 ms is lowered to 10000. The time left caps the
// step, so the last tick falls on the end.
uint32_t TimeToNextTick(const RunningClock& clock) {
    constexpr uint32_t kStepsOfFace = 128, kShortestStep = 16, kLongestStep = 10000;
    if (!clock.shown) return clock.TimeLeft();
    return std::min(clock.TimeLeft(), std::clamp(clock.duration / kStepsOfFace, kShortestStep, kLongestStep));
}

void Schedule(NodeId icon, RunningClock& clock) {
    // A clock that stands still or is suspended must have no task waiting, or its face would go on
    // moving.
    if (!clock.timer.IsRunning() || clock.timer.mark) {
        RemoveTaskById(clock.task);
        return;
    }
    // Captures the icon and not the clock, which may be erased before the task runs; the lookup
    // then finds nothing and the task ends.
    auto ring = [icon] {
        RunningClock* found = FindClock(icon);
        if (found == nullptr) return TaskAnswer::kRemove;
        // This task removes itself by its answer, so its number is forgotten before Schedule asks
        // for the next one.
        found->task = 0;
        RedrawClockFace(icon);
        if (found->TimeLeft() == 0) {
            Expire(icon, *found);
        } else {
            Schedule(icon, *found);
        }
        return TaskAnswer::kRemove;
    };
    clock.task = AddTaskAt(clock.task, ring, TimeToNextTick(clock) + kTaskLead, kEngineTasks);
}

// Changes the timer and then brings the task in line with it. Changing the timer alone could leave
// a resumed clock without a tick.
void Control(NodeId icon, TimerOperation operation) {
    RunningClock* clock = FindClock(icon);
    if (clock == nullptr) return;
    TimerControl(clock->timer, operation);
    Schedule(icon, *clock);
}

// --- The piece's time-out ---

struct TimeOut {
    NodeId icon = 0;
    uint32_t limit = 0;  // milliseconds
    bool runs = false;
    TimerRecord timer;
    TaskId task = 0;

    // While it isn't running the whole limit is left. Elapsed time is capped at the limit, so 7000
    // of 5000 gives 0 and not a wrapped value.
    uint32_t TimeLeft() const { return limit - (runs ? std::min(TimerElapsed(timer), limit) : 0); }
} timeOut;

// Icon and limit stay, so that StartTimeoutClock can begin again with the full limit.
void StopTimeoutClock() {
    if (!timeOut.runs) return;
    RemoveTaskById(timeOut.task);
    timeOut.runs = false;
    timeOut.task = 0;
}

TaskAnswer TimeOutExpired() {
    NodeId icon = timeOut.icon;
    // Stopped before the jump or call, so that a later idle pass can start the time-out anew; it
    // starts only what doesn't run.
    StopTimeoutClock();
    if (!NodeIsValid(icon)) return TaskAnswer::kRemove;
    if (Setting(kRootIcon, kPieceTracksTimeOut)) CallCMISetTimedOut();
    // An icon whose branch is kReturn is called; any other is jumped to.
    if (ResponseBranchOf(icon) == ResponseBranch::kReturn) {
        CallIcon(icon, false);
    } else {
        GoTo(icon, kEraseLeft);
    }
    return TaskAnswer::kRemove;
}

void ControlTimeOut(TimerOperation operation) {
    if (!timeOut.runs) return;
    TimerControl(timeOut.timer, operation);
    // The old task goes in any case. A new one is added only if the timer still runs after the
    // operation, so a paused time-out has none.
    RemoveTaskById(timeOut.task);
    if (!timeOut.timer.IsRunning()) return;
    timeOut.task = AddTaskAt(0, TimeOutExpired, timeOut.TimeLeft() + kTaskLead, kEngineTasks);
}

// --- The run state ---

constexpr size_t kStoredClock = 18;
enum StoredFlag : uint16_t { kShown = 1, kOfResponse = 2 };

void Release() {
    // A task left behind could find a new clock of the same icon in the next run and tick for it.
    for (auto& [icon, clock] : clocks) RemoveTaskById(clock.task);
    clocks.clear();
    record = 0;
    StopTimeoutClock();
    timeOut = {};
}

void Reset() {
    DropRecord(record);
    Release();
}

// No record is reserved here; Save makes one when there is first a clock to store.
ErrorCode StartNew(bool) {
    Release();
    return ErrorCode::kOk;
}

// Each clock takes 4 + 4 + 8 + 2 = 18 bytes, which is kStoredClock. Tasks aren't stored, as
// Schedule makes them anew.
Bytes StoreClocks() {
    ByteWriter writer;
    for (const auto& [icon, clock] : clocks) {
        writer.U32(icon);
        writer.U32(clock.duration);
        WriteTimer(writer, clock.timer);
        writer.U16((clock.shown ? kShown : 0) | (clock.owner == ClockOwner::kResponse ? kOfResponse : 0));
    }
    return writer.Take();
}

void RestoreClock(ByteReader& reader) {
    NodeId icon = reader.U32();
    RunningClock clock;
    clock.duration = std::min(reader.U32(), kLongestTime);
    clock.timer = ReadTimer(reader);
    uint16_t flags = reader.U16();
    clock.shown = (flags & kShown) != 0;
    clock.owner = (flags & kOfResponse) != 0 ? ClockOwner::kResponse : ClockOwner::kIcon;
    // Checked only after the whole entry is read, so that the next one begins in the right place
    // even if this icon is gone.
    if (NodeIsValid(icon)) clocks[icon] = clock;
}

// The clocks go on when the run is resumed. The time-out begins anew: the learner has just come back.
ErrorCode Restore(std::span<const uint8_t> block) {
    Release();
    ByteReader reader(block);
    timeOut.icon = reader.U32();
    timeOut.limit = std::min(reader.U32(), kLongestTime);
    // These are the two marks that it was running, which don't matter because it begins anew.
    reader.Skip(sizeof(uint32_t) + sizeof(uint16_t));
    record = reader.U16();
    // Number 0 means that there were no clocks when the run was saved.
    if (record == 0) return ErrorCode::kOk;
    std::optional<Bytes> stored = LoadRecordsRecord(record);
    // The record must hold whole clocks: 36 bytes are two, 40 are refused.
    if (!stored || stored->size() % kStoredClock != 0) return ErrorCode::kWrongSize;
    for (ByteReader each(*stored); each.left() != 0;) RestoreClock(each);
    return ErrorCode::kOk;
}

ErrorCode Save(std::span<uint8_t> block) {
    // Without clocks the record is given up, and the 0 stored in the block tells Restore so.
    if (clocks.empty()) {
        DropRecord(record);
        record = 0;
    } else {
        // The record is made at the first need and used again by later saves. If none can be made
        // the number stays 0, WriteRecord returns an error, and the block is left unwritten.
        if (record == 0) record = NewRecord();
        if (ErrorCode error = WriteRecord(record, StoreClocks()); error != ErrorCode::kOk) return error;
    }
    ByteWriter writer;
    writer.U32(timeOut.icon);
    writer.U32(timeOut.limit);
    writer.U32(timeOut.runs);
    writer.U16(timeOut.runs);
    writer.U16(record);
    std::ranges::copy(writer.bytes(), block.begin());
    return ErrorCode::kOk;
}

void HandleEvent(RunStateEvent event) {
    if (event != RunStateEvent::kPause && event != RunStateEvent::kResume) return;
    auto operation =
        event == RunStateEvent::kPause ? TimerOperation::kPauseFirst : TimerOperation::kResumeFirst;
    // Control changes only timers and tasks, not the map, so the loop may call it for each clock.
    for (const auto& [icon, clock] : clocks) Control(icon, operation);
    ControlTimeOut(operation);
}

}  // namespace

const Clock* ClockOf(NodeId icon) { return FindClock(icon); }

// A separate list, so that the caller may erase clocks while going through it.
std::vector<NodeId> IconsWithClocks() {
    std::vector<NodeId> icons;
    for (const auto& [icon, clock] : clocks) icons.push_back(icon);
    return icons;
}

uint32_t ClockTicks(double seconds) {
    constexpr double kTicks = 1000;
    // Written this way round so that NaN also gives 0.
    if (!(seconds > 0)) return 0;
    // Capped before the cast, which is undefined for a double too large for 32 bits. 1.5 seconds
    // give 1500; 3000000 seconds give 2147483647.
    return static_cast<uint32_t>(std::min(seconds * kTicks, double{kLongestTime}));
}

bool StartTimeLimit(NodeId icon) {
    bool waits = NodeGetType(icon) == kWaitIcon;
    uint16_t seconds = waits ? kWaitTimeExpression : kDecisionTimeExpression;
    if (WorldGetNodeItemPtr(icon, seconds).empty()) return false;
    uint32_t limit = ClockTicks(IconPropReal(icon, seconds, 0));
    // A decision whose expression gives 0 or less has no limit at all.
    if (limit == 0 && !waits) return false;  // a wait without time is over at once
    ClockStart(icon, limit, Setting(icon, waits ? kWaitShowsCountdown : kDecisionShowsCountdown),
               ClockOwner::kIcon);
    return true;
}

void ClockStart(NodeId icon, uint32_t duration, bool shown, ClockOwner owner) {
    auto [place, isNew] = clocks.try_emplace(icon);
    // A clock already there keeps its duration and time; ClockRestartWith is the way to change
    // them.
    if (!isNew) return;
    Clock& clock = place->second;
    clock.duration = duration;
    clock.shown = shown;
    clock.owner = owner;
    // Duration and owner are set before this, since the face is a view of the clock.
    if (shown) ShowClockFace(icon);
    Control(icon, TimerOperation::kStart);
    ClearDisplayTransition();
}

void ClockRestartWith(NodeId icon, uint32_t duration) {
    RunningClock* clock = FindClock(icon);
    if (clock == nullptr) return;
    clock->duration = duration;
    RedrawClockFace(icon);
    Control(icon, TimerOperation::kStart);
}

void ClockErase(NodeId icon) {
    RunningClock* clock = FindClock(icon);
    if (clock == nullptr) return;
    // The task is taken off while the clock still exists, because its number is lost with the
    // entry.
    RemoveTaskById(clock->task);
    clocks.erase(icon);
    EraseIconObject(icon, ObjectKind::kClock);
}

// The pause of the whole run uses the first reason, so resuming the run doesn't end a pause made
// here.
void ClockPauseOwn(NodeId icon) { Control(icon, TimerOperation::kPauseSecond); }
void ClockResumeOwn(NodeId icon) { Control(icon, TimerOperation::kResumeSecond); }

// Reaches only direct children. Their clocks stay in the map, standing still and without tasks.
void HoldChildClocks(NodeId icon) {
    for (const auto& [each, clock] : clocks) {
        if (NodeGetParent(each) == icon) Control(each, TimerOperation::kHold);
    }
}

// Schedule treats a marked clock like one that stands still, so no tick comes until the mark is
// cleared.
void ClockSuspend(NodeId icon) { Control(icon, TimerOperation::kSetMark); }
void ClockUnsuspend(NodeId icon) { Control(icon, TimerOperation::kClearMark); }

uint32_t ClockTimeLeft(NodeId icon) {
    // Stands for none found. Clocks with 5000 and 1200 left give 1200.
    uint32_t least = UINT32_MAX;
    for (const auto& [each, clock] : clocks) {
        if (each == icon || NodeGetParent(each) == icon) least = std::min(least, clock.TimeLeft());
    }
    return least == UINT32_MAX ? 0 : least;
}

// --- The piece's time-out ---

void SetTimeOutGoTo(NodeId icon) {
    // Changing from one icon to another lets the time run on. Setting the first icon or taking it
    // away stops the clock.
    bool goesOn = timeOut.icon != 0 && icon != 0;
    timeOut.icon = icon;
    if (!goesOn) StopTimeoutClock();
}

void SetTimeOutLimit(double seconds) {
    uint32_t limit = ClockTicks(seconds);
    // Assigning the same limit again neither begins the time anew nor raises an event.
    if (limit == timeOut.limit) return;
    timeOut.limit = limit;
    StopTimeoutClock();
    RaiseEvent(EngineEvent::kVariableChanged, VariableId("TimeOutLimit"));
}

double GetTimeOutLimit() { return timeOut.limit * 0.001; }

double GetTimeOutRemaining() { return timeOut.TimeLeft() * 0.001; }

// Only stops the clock; the next idle pass starts it with the full limit.
void NoteLearnerInput() { StopTimeoutClock(); }

void StartTimeoutClock() {
    if (timeOut.runs || timeOut.icon == 0 || timeOut.limit == 0 || KernelIsPaused()) return;
    // Must be set first, since ControlTimeOut ignores a time-out that doesn't run.
    timeOut.runs = true;
    ControlTimeOut(TimerOperation::kStart);
}

void StartClocks() {
    SetRunStateHandler(RunStateModule::kClocks, {.startNew = StartNew,
                                                 .restore = Restore,
                                                 .save = Save,
                                                 .release = Release,
                                                 .reset = Reset,
                                                 .event = HandleEvent});
}

}  // namespace player
