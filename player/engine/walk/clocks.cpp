// Time limits. A clock's task runs when its time is over, and before that only to move a face. The stored form:
//
//     block   u32 icon and u32 limit of the time-out, u32 and u16 that are 1 while it runs, u16 record (0: none)
//     record  for each clock: u32 icon, u32 duration, its paused timer (8 bytes), u16 flags
#include "player/engine/walk/clocks.h"

#include <algorithm>
#include <map>
#include <utility>

#include "platform/controls/dialogs.h"
#include "player/core/bytes.h"
#include "player/engine/plugins/tracking.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/clock_face.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/step_plan.h"
#include "player/engine/walk/sync_points.h"
#include "player/script/language/property_value.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

// About 24.8 days in milliseconds. ClockTicks and the restoring code cut longer times down to it.
constexpr uint32_t kLongestTime = 0x7FFFFFFF;

// A task of 0 means that nothing is scheduled; RingDueClocks finds such clocks by it. TimeLeft
// stops at 0 instead of wrapping: a duration of 5000 with 5200 elapsed leaves 0.
struct RunningClock : Clock {
    TaskId task = 0;

    uint32_t TimeLeft() const {
        uint32_t elapsed = TimerElapsed(timer);
        return elapsed < duration ? duration - elapsed : 0;
    }
};
using ClockKey = std::pair<NodeId, ClockOwner>;
// An icon can have two clocks, one per owner. Map entries stay where they are when others come or
// go, so a pointer from FindClock holds until that very clock is erased.
std::map<ClockKey, RunningClock> clocks;
uint16_t record = 0;

RunningClock* FindClock(ClockKey key) {
    auto found = clocks.find(key);
    return found == clocks.end() ? nullptr : &found->second;
}

// Chooses by owner first, then by where the icon hangs or its type. What is called here may start
// or erase clocks, so `clock` isn't touched after such a call.
void Expire(ClockKey key, Clock& clock) {
    const auto [icon, owner] = key;
    const bool isResponse = owner == ClockOwner::kResponse && NodeParentIsType4(icon);
    // The clock stays in the map without a task. If it still runs at the next RingDueClocks, it
    // gets a new one and comes here again.
    if (PlanLeaves(isResponse ? NodeGetParent(icon) : icon)) return;  // it is left anyway
    if (isResponse) return TimeLimitReached(icon);
    if (owner == ClockOwner::kResponse) {
        TimerControl(clock.timer, TimerOperation::kHold);
        return SyncSendTo(icon, SyncMessage::kTimeReached);
    }
    if (clock.shown) platform::MessageBeep(platform::BoxIcon::kNone);
    if (NodeGetType(icon) == kDecisionIcon) {
        DecisionTimeExpired(icon);
    } else {
        EndWaitIcon(icon);
    }
}

// A hidden clock sleeps until its end. A shown one wakes for about 128 steps of its face, within
// bounds: 60 s gives 468 ms, 1 s gives 16 instead of 7, and 30 minutes give 10000 instead of
// 14062. The time left cuts the last step short.
uint32_t TimeToNextTick(const RunningClock& clock) {
    constexpr uint32_t kStepsOfFace = 128, kShortestStep = 16, kLongestStep = 10000;
    if (!clock.shown) return clock.TimeLeft();
    return std::min(clock.TimeLeft(), std::clamp(clock.duration / kStepsOfFace, kShortestStep, kLongestStep));
}

// Brings the task in line with the timer, so it has to follow each change of timer or duration. A
// timer that stands still or carries a mark gets no task.
void Schedule(ClockKey key, RunningClock& clock) {
    if (!clock.timer.IsRunning() || clock.timer.mark) {
        RemoveTaskById(std::exchange(clock.task, 0));
        return;
    }
    // Captures the key, not the clock, which may have been erased by the time this runs.
    auto ring = [key] {
        RunningClock* found = FindClock(key);
        if (found == nullptr) return TaskAnswer::kRemove;
        // This task ends now, so its id must not be handed to AddTaskAt again. Schedule below adds
        // a new task with an id of its own, which is why the answer is kRemove even when the clock
        // goes on.
        found->task = 0;
        RedrawClockFace(key.first);
        if (found->TimeLeft() == 0) {
            Expire(key, *found);
        } else {
            Schedule(key, *found);
        }
        return TaskAnswer::kRemove;
    };
    clock.task = AddTaskAt(clock.task, ring, TimeToNextTick(clock) + kTaskLead, kEngineTasks);
}

// Does nothing without a clock, so callers needn't check whether the icon has one.
void Control(ClockKey key, TimerOperation operation) {
    RunningClock* clock = FindClock(key);
    if (clock == nullptr) return;
    TimerControl(clock->timer, operation);
    Schedule(key, *clock);
}

void ControlResponse(NodeId icon, TimerOperation operation) {
    Control({icon, ClockOwner::kResponse}, operation);
}

// --- The piece's time-out ---

struct TimeOut {
    NodeId icon = 0;
    uint32_t limit = 0;  // milliseconds
    bool runs = false;
    TimerRecord timer;
    TaskId task = 0;

    // While it doesn't run, the whole limit is left. The smaller value is taken so that a late
    // look can't wrap below 0.
    uint32_t TimeLeft() const { return limit - (runs ? std::min(TimerElapsed(timer), limit) : 0); }
} timeOut;

void StopTimeoutClock() {
    if (!timeOut.runs) return;
    RemoveTaskById(timeOut.task);
    timeOut.runs = false;
    timeOut.task = 0;
}

TaskAnswer TimeOutExpired() {
    // The icon is copied and the clock stopped before the walk moves, since the call or jump may
    // set a new target or start the time-out again.
    NodeId icon = timeOut.icon;
    StopTimeoutClock();
    if (!NodeIsValid(icon)) return TaskAnswer::kRemove;
    if (Setting(kRootIcon, kPieceTracksTimeOut)) CallCMISetTimedOut();
    if (ResponseBranchOf(icon) == ResponseBranch::kReturn) {
        if (!IsCalledIcon(icon)) CallIcon(icon, false);  // else the learner is there already
    } else {
        GoTo(icon, kEraseLeft);
    }
    return TaskAnswer::kRemove;
}

// `runs` stays true through a pause, so the resume still finds the time-out. With a limit of 60000
// paused after 20000, the new task is set for the remaining 40000 and the lead.
void ControlTimeOut(TimerOperation operation) {
    if (!timeOut.runs) return;
    TimerControl(timeOut.timer, operation);
    RemoveTaskById(timeOut.task);
    if (!timeOut.timer.IsRunning()) return;
    timeOut.task = AddTaskAt(0, TimeOutExpired, timeOut.TimeLeft() + kTaskLead, kEngineTasks);
}

// --- The run state ---

constexpr size_t kStoredClock = 18;
enum StoredFlag : uint16_t { kShown = 1, kOfResponse = 2 };

// Forgets the clocks in memory but leaves the stored record alone. The tasks go first, because
// their ids are lost with the entries; likewise the time-out is stopped before it is cleared.
void Release() {
    for (auto& [key, clock] : clocks) RemoveTaskById(clock.task);
    clocks.clear();
    record = 0;
    StopTimeoutClock();
    timeOut = {};
}

void Reset() {
    // Has to come before Release, which sets the record number to 0.
    DropRecord(record);
    Release();
}

ErrorCode StartNew(bool) {
    Release();
    return ErrorCode::kOk;
}

Bytes StoreClocks() {
    ByteWriter writer;
    for (const auto& [key, clock] : clocks) {
        writer.U32(key.first);
        writer.U32(clock.duration);
        WriteTimer(writer, clock.timer);
        writer.U16((clock.shown ? kShown : 0) | (key.second == ClockOwner::kResponse ? kOfResponse : 0));
    }
    return writer.Take();
}

// Reads all 18 bytes before it looks at the icon, so the next clock starts at the right place even
// when this one is dropped. The restored clock has no task until Control or RingDueClocks
// schedules it.
void RestoreClock(ByteReader& reader) {
    NodeId icon = reader.U32();
    RunningClock clock;
    clock.duration = std::min(reader.U32(), kLongestTime);
    clock.timer = ReadTimer(reader);
    uint16_t flags = reader.U16();
    clock.shown = (flags & kShown) != 0;
    const ClockOwner owner = (flags & kOfResponse) != 0 ? ClockOwner::kResponse : ClockOwner::kIcon;
    if (NodeIsValid(icon)) clocks[{icon, owner}] = clock;
}

// The clocks go on when the run is resumed. The time-out begins anew: the learner has just come back.
ErrorCode Restore(std::span<const uint8_t> block) {
    Release();
    ByteReader reader(block);
    timeOut.icon = reader.U32();
    timeOut.limit = std::min(reader.U32(), kLongestTime);
    // Passes over both running flags; StartTimeoutClock will start the count from the full limit.
    reader.Skip(sizeof(uint32_t) + sizeof(uint16_t));
    record = reader.U16();
    if (record == 0) return ErrorCode::kOk;
    std::optional<Bytes> stored = LoadRecordsRecord(record);
    // A length that isn't a multiple of 18 is refused before any clock is read. The time-out's
    // icon and limit have been taken over by then.
    if (!stored || stored->size() % kStoredClock != 0) return ErrorCode::kWrongSize;
    for (ByteReader each(*stored); each.left() != 0;) RestoreClock(each);
    return ErrorCode::kOk;
}

// Fills 16 bytes of the block, which must be at least that long. The record is used again from
// save to save and dropped once no clocks are left. When writing it fails, the block stays as it
// was.
ErrorCode Save(std::span<uint8_t> block) {
    if (clocks.empty()) {
        DropRecord(record);
        record = 0;
    } else {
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
    // Control changes entries but adds and erases none, so the loop may call it.
    for (const auto& [key, clock] : clocks) Control(key, operation);
    ControlTimeOut(operation);
}

}  // namespace

const Clock* ClockOf(NodeId icon, ClockOwner owner) { return FindClock({icon, owner}); }

// Both clocks of an icon share one face; the icon's own goes before the response's.
const Clock* ShownClockOf(NodeId icon) {
    for (ClockOwner owner : {ClockOwner::kIcon, ClockOwner::kResponse}) {
        if (const Clock* clock = ClockOf(icon, owner); clock != nullptr && clock->shown) return clock;
    }
    return nullptr;
}

// An icon with two clocks is listed twice, in neighbouring places.
std::vector<NodeId> IconsWithClocks() {
    std::vector<NodeId> icons;
    for (const auto& [key, clock] : clocks) icons.push_back(key.first);
    return icons;
}

uint32_t ClockTicks(double seconds) {
    constexpr double kTicks = 1000;
    // Written this way round, the test catches NaN as well as zero and negative times. The limit
    // is applied before the cast, since converting a double that doesn't fit is undefined. 1.5
    // gives 1500.
    if (!(seconds > 0)) return 0;
    return static_cast<uint32_t>(std::min(seconds * kTicks, double{kLongestTime}));
}

// True means that the icon has a clock afterwards, though perhaps one that was there already.
// False means no time was given, or a decision's time came to nothing.
bool StartTimeLimit(NodeId icon) {
    bool waits = NodeGetType(icon) == kWaitIcon;
    uint16_t seconds = waits ? kWaitTimeExpression : kDecisionTimeExpression;
    if (WorldGetNodeItemPtr(icon, seconds).empty()) return false;
    uint32_t limit = ClockTicks(IconPropReal(icon, seconds, 0));
    if (limit == 0 && !waits) return false;  // a wait without time is over at once
    ClockStart(icon, limit, Setting(icon, waits ? kWaitShowsCountdown : kDecisionShowsCountdown),
               ClockOwner::kIcon);
    return true;
}

void ClockStart(NodeId icon, uint32_t duration, bool shown, ClockOwner owner) {
    auto [place, isNew] = clocks.try_emplace({icon, owner});
    // A clock that is there keeps its time, duration and face; ClockRestartWith is the way to
    // begin a response's anew.
    if (!isNew) return;
    Clock& clock = place->second;
    clock.duration = duration;
    clock.shown = shown;
    if (shown) ShowClockFace(icon);
    // Comes after duration and `shown` are set, because Schedule works out the first wait from
    // them.
    Control(place->first, TimerOperation::kStart);
    ClearDisplayTransition();
}

void ClockErase(NodeId icon) {
    ClockErase(icon, ClockOwner::kIcon);
    ClockErase(icon, ClockOwner::kResponse);
}

void ClockErase(NodeId icon, ClockOwner owner) {
    RunningClock* clock = FindClock({icon, owner});
    if (clock == nullptr) return;
    RemoveTaskById(clock->task);
    clocks.erase({icon, owner});
    // Asked after the entry is gone, or it would find the clock just erased. The face stays if the
    // icon's other clock is shown.
    if (ShownClockOf(icon) == nullptr) EraseIconObject(icon, ObjectKind::kClock);
}

// Picks up clocks without a task, such as restored ones or those whose end Expire passed over. One
// that is over isn't handled here but by its task, after the lead.
void RingDueClocks() {
    for (auto& [key, clock] : clocks) {
        if (clock.task == 0) Schedule(key, clock);
    }
}

// --- Clocks of responses ---

void ClockRestartWith(NodeId response, uint32_t duration) {
    RunningClock* clock = FindClock({response, ClockOwner::kResponse});
    if (clock == nullptr) return;
    clock->duration = duration;
    RedrawClockFace(response);
    ControlResponse(response, TimerOperation::kStart);
}

void ClockPauseOwn(NodeId response) { ControlResponse(response, TimerOperation::kPauseSecond); }
void ClockResumeOwn(NodeId response) { ControlResponse(response, TimerOperation::kResumeSecond); }

// A clock with time left goes on undisturbed.
void ClockHoldIfOver(NodeId response) {
    RunningClock* clock = FindClock({response, ClockOwner::kResponse});
    if (clock != nullptr && clock->TimeLeft() == 0) ControlResponse(response, TimerOperation::kHold);
}

void HoldChildClocks(NodeId interaction) {
    for (const auto& [key, clock] : clocks) {
        // An icon's own clock may bring its key here too, but ControlResponse touches just the
        // response's.
        if (NodeGetParent(key.first) == interaction) ControlResponse(key.first, TimerOperation::kHold);
    }
}

// --- Clocks of sync points ---

void ClockSuspend(NodeId child) { ControlResponse(child, TimerOperation::kSetMark); }
// Schedule gives a marked timer no task, so clearing the mark is what lets the clock ring again.
void ClockUnsuspend(NodeId child) { ControlResponse(child, TimerOperation::kClearMark); }

// The least time among the icon's clocks and its children's, paused ones included: 3000 and 1200
// give 1200. Without any clock the answer is 0, the same as for one that is over.
uint32_t ClockTimeLeft(NodeId icon) {
    uint32_t least = UINT32_MAX;
    for (const auto& [key, clock] : clocks) {
        if (key.first == icon || NodeGetParent(key.first) == icon) least = std::min(least, clock.TimeLeft());
    }
    return least == UINT32_MAX ? 0 : least;
}

// --- The piece's time-out ---

void SetTimeOutGoTo(NodeId icon) {
    // Changing from one target to another keeps the count going. Setting the first target or
    // taking it away stops it.
    bool goesOn = timeOut.icon != 0 && icon != 0;
    timeOut.icon = icon;
    if (!goesOn) StopTimeoutClock();
}

void SetTimeOutLimit(double seconds) {
    uint32_t limit = ClockTicks(seconds);
    // Compared in whole milliseconds, so setting the same limit again neither stops the count nor
    // raises the event.
    if (limit == timeOut.limit) return;
    timeOut.limit = limit;
    StopTimeoutClock();
    RaiseEvent(EngineEvent::kVariableChanged, VariableId("TimeOutLimit"));
}

double GetTimeOutLimit() { return timeOut.limit * 0.001; }

double GetTimeOutRemaining() { return timeOut.TimeLeft() * 0.001; }

// The time passed is forgotten; the next StartTimeoutClock counts from the full limit.
void NoteLearnerInput() { StopTimeoutClock(); }

void StartTimeoutClock() {
    // May be called again and again: a running count isn't disturbed, and without a target or
    // limit nothing starts.
    if (timeOut.runs || timeOut.icon == 0 || timeOut.limit == 0 || RunIsPaused()) return;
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
