// Engine tasks are saved as the items of one record, 34 bytes each; the block of their part of the run state is the
// record's number.
//
//      0  u16 34, u32 task, u32 0, u32 interval, u32 due, u16 class, u16 inactive, u16 removed
//     24  u16 kind, u32 b, u32 a
#include "player/engine/state/tasks.h"

#include <algorithm>
#include <array>
#include <list>
#include <utility>

#include "platform/system/clock.h"
#include "player/core/item_list.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/kernel.h"

namespace player {

namespace {

// These three values are the whole identity of an engine task. FindEngineTask compares them, so
// the same kind with the same numbers is queued only once, whatever its interval.
struct EngineTask {
    TaskKind kind = TaskKind::kTrigger;
    uint32_t a = 0, b = 0;
    friend bool operator==(const EngineTask&, const EngineTask&) = default;
};

// Removal only sets the removed mark, because a pass may be standing on this very element.
// RunDueTasks erases it later. While runs is set the task is passed over, so a callback that
// starts another pass is not entered twice.
struct Task {
    TaskId id = 0;
    std::function<TaskAnswer()> callback;
    uint32_t interval = 0;
    uint32_t due = 0;
    uint16_t taskClass = 0;
    bool inactive = false;
    bool runs = false;
    bool removed = false;
    std::optional<EngineTask> engineTask;

    bool IsActive() const { return !inactive && !removed; }
    bool IsDueAt(uint32_t now) const { return platform::IsDue(now, due); }
    // With an interval of 1000 a task is due 944 milliseconds after now. With 56 or less it is due
    // at once.
    void Schedule(uint32_t now) { due = now + interval - kTaskLead; }
};
std::list<Task> tasks;  // tasks that run may add and remove others
TaskId lastId = 0;
int passes = 0;
bool newTaskIsDue = false;
uint32_t lastPass = 0;

// No task waits for longer than its interval, though the clock has gone back.
void FollowClockBack(uint32_t now) {
    if (!platform::IsDue(now, lastPass)) {
        for (Task& task : tasks) {
            // Unsigned arithmetic: if the clock falls from 50000 to 10000, a task with interval
            // 1000 that was due at 50944 would wait 40944, so it becomes due now. A due time
            // already past wraps to a huge difference and ends up the same.
            if (task.due - now > task.interval) task.due = now;
        }
    }
    lastPass = now;
}

Task& Append(std::function<TaskAnswer()> callback, uint32_t interval, uint16_t taskClass) {
    Task& task = tasks.emplace_back();
    // Counting starts at 1, which leaves 0 to mean no task.
    task.id = ++lastId;
    task.callback = std::move(callback);
    task.interval = interval;
    // Due immediately; AddTaskAt moves this on with Schedule.
    task.due = platform::ClockMs();
    task.taskClass = taskClass;
    return task;
}

}  // namespace

TaskId AddTask(std::function<TaskAnswer()> callback, uint32_t interval, uint16_t taskClass) {
    newTaskIsDue = true;
    return Append(std::move(callback), interval, taskClass).id;
}

TaskId AddTaskAt(TaskId replaced, std::function<TaskAnswer()> callback, uint32_t interval,
                 uint16_t taskClass) {
    // With 0, or the number of a task long gone, this finds nothing and the new task is simply
    // added.
    RemoveTaskById(replaced);
    Task& task = Append(std::move(callback), interval, taskClass);
    task.Schedule(platform::ClockMs());
    // Such a short interval is over already once the lead is taken off, so the idle loop must not
    // sleep first.
    newTaskIsDue |= interval <= kTaskLead;
    return task.id;
}

void RemoveTaskById(TaskId id) {
    auto task = std::ranges::find(tasks, id, &Task::id);
    if (task != tasks.end()) task->removed = true;
}

bool RunDueTasks(uint16_t taskClasses) {
    // Passes nest when a callback waits and runs other tasks meanwhile. Only the outermost one may
    // erase, since the outer loops still hold places in the list.
    ++passes;
    // Cleared before the loop, so that a task added by a callback sets it again and is noticed
    // after the pass.
    newTaskIsDue = false;
    uint32_t now = platform::ClockMs();
    FollowClockBack(now);
    for (Task& task : tasks) {
        if (!task.IsActive() || task.runs || (task.taskClass & taskClasses) == 0 || !task.IsDueAt(now))
            continue;
        task.runs = true;
        TaskAnswer answer = task.callback();
        task.runs = false;
        // Counts from the start of the pass, not from the end of the callback, so time spent in
        // the callback is part of the interval.
        task.Schedule(now);
        if (answer == TaskAnswer::kRemove) task.removed = true;
        // The answer only ends this pass. The task itself stays and has its next time already.
        if (answer == TaskAnswer::kStop) break;
    }
    if (--passes == 0) tasks.remove_if([](const Task& task) { return task.removed; });
    // Covers tasks of all classes, also those this pass was not asked to run.
    return std::ranges::any_of(tasks, &Task::IsActive);
}

bool NewTaskIsDue() { return newTaskIsDue; }

uint32_t TaskTimeToNext() {
    uint32_t now = platform::ClockMs(), next = kNoTask;
    for (const Task& task : tasks) {
        // A running task is left out: it gets its next time only when its callback returns, and
        // its old one would read as due and keep a waiting callback from sleeping.
        if (task.IsActive() && !task.runs) next = std::min(next, task.IsDueAt(now) ? 0 : task.due - now);
    }
    return next;
}

// --- Engine tasks ---

namespace {

constexpr size_t kStoredTask = 34;
constexpr size_t kTaskKinds = 6;

std::array<TaskFunction, kTaskKinds> functions;
uint16_t record = 0;

// Paused tasks are found too, those marked as removed are not. Tasks added by AddTask have no
// engineTask and so never match.
Task* FindEngineTask(const EngineTask& wanted) {
    auto task = std::ranges::find_if(
        tasks, [&wanted](const Task& each) { return !each.removed && each.engineTask == wanted; });
    return task == tasks.end() ? nullptr : &*task;
}

Task& AppendEngineTask(const EngineTask& which, uint32_t interval) {
    auto run = [which] {
        // The function is looked up at each run, so a task may be queued or restored before its
        // kind has one. If there is still none when it runs, the task is removed.
        TaskFunction function = functions[static_cast<size_t>(which.kind)];
        return function != nullptr && function(which.a, which.b) ? TaskAnswer::kKeep : TaskAnswer::kRemove;
    };
    Task& task = Append(run, interval, kEngineTasks);
    task.engineTask = which;
    return task;
}

bool SaveAgainAndAgain(uint32_t, uint32_t goesOn) {
    PostSaveRequest();
    return goesOn != 0;
}

// --- The run state ---

Bytes StoreTask(const Task& task) {
    // The fields add up to kStoredTask bytes, and b goes before a. The task must have its
    // engineTask.
    ByteWriter writer;
    writer.U16(kStoredTask);
    writer.U32(task.id);
    writer.U32(0);
    writer.U32(task.interval);
    writer.U32(task.due);
    writer.U16(task.taskClass);
    writer.U16(task.inactive);
    writer.U16(0);
    writer.U16(static_cast<uint16_t>(task.engineTask->kind));
    writer.U32(task.engineTask->b);
    writer.U32(task.engineTask->a);
    return writer.Take();
}

void RestoreTask(std::span<const uint8_t> stored) {
    ByteReader reader(stored);
    // Skips size, number and the zero field. The second skip passes due time, class and both
    // marks: a restored task gets a new number and is due at once.
    reader.Skip(10);
    uint32_t interval = reader.U32();
    reader.Skip(10);
    uint16_t kind = reader.U16();
    EngineTask which{static_cast<TaskKind>(kind), 0, reader.U32()};
    which.a = reader.U32();
    // The kind indexes the functions, so a larger one is dropped here. A task queued already is
    // not doubled. What is added stays inactive until SetEngineTasksActive wakes it.
    if (kind < kTaskKinds && FindEngineTask(which) == nullptr)
        AppendEngineTask(which, interval).inactive = true;
}

void Release() {
    // Only engine tasks belong to the run; the others live on.
    for (Task& task : tasks) task.removed |= task.engineTask.has_value();
    record = 0;
}

void Reset() {
    // Must come first, as Release forgets the record's number.
    DropRecord(record);
    Release();
}

ErrorCode StartNew(bool) {
    record = NewRecord();
    return record != 0 ? ErrorCode::kOk : ErrorCode::kTooManyRecords;
}

ErrorCode Restore(std::span<const uint8_t> block) {
    record = LoadU16(&block[0]);
    std::optional<Bytes> stored = LoadRecordsRecord(record);
    if (!stored) return ErrorCode::kWrongSize;
    ItemListForEach(TaggedItemList(std::move(*stored)), [](uint16_t, std::span<const uint8_t> task) {
        // An item of another length is passed over without failing the whole restore.
        if (task.size() == kStoredTask) RestoreTask(task);
        return true;
    });
    return ErrorCode::kOk;
}

ErrorCode Save(std::span<uint8_t> block) {
    TaggedItemList list;
    uint16_t item = 0;
    for (const Task& task : tasks) {
        // The item number rises only for tasks that are stored, so items run from 1 without gaps.
        if (task.engineTask && !task.removed && !ItemSet(list, ++item, StoreTask(task), true))
            return ErrorCode::kMemoryFull;
    }
    StoreU16(&block[0], record);
    return WriteRecord(record, list.bytes());
}

void HandleEvent(RunStateEvent event) {
    switch (event) {
        case RunStateEvent::kPause:
        case RunStateEvent::kWindowClosing: return SetEngineTasksActive(false);
        case RunStateEvent::kResume: return SetEngineTasksActive(true);
        // A window shown during a pause must not wake the tasks.
        case RunStateEvent::kShown: return SetEngineTasksActive(!RunIsPaused());
        default: return;
    }
}

}  // namespace

void SetTaskFunction(TaskKind kind, TaskFunction function) {
    functions[static_cast<size_t>(kind)] = function;
}

void QueueTask(TaskKind kind, uint32_t a, uint32_t b, uint32_t interval) {
    EngineTask which{kind, a, b};
    // The queued task keeps its interval and due time even if the new request names another
    // interval.
    if (FindEngineTask(which) != nullptr) return;
    AppendEngineTask(which, interval).inactive = RunIsPaused();
    newTaskIsDue = true;
}

void RemoveEngineTask(TaskKind kind, uint32_t a, uint32_t b) {
    if (Task* task = FindEngineTask({kind, a, b})) task->removed = true;
}

bool HasEngineTask(TaskKind kind, uint32_t a, uint32_t b) { return FindEngineTask({kind, a, b}) != nullptr; }

void SetEngineTasksActive(bool active) {
    for (Task& task : tasks) {
        // Goes by class and not by engineTask, so a task given exactly this class through AddTask
        // is halted too.
        if (task.taskClass == kEngineTasks) task.inactive = !active;
    }
}

void InitTasks() {
    SetTaskFunction(TaskKind::kSave, SaveAgainAndAgain);
    SetRunStateHandler(RunStateModule::kTasks, {.startNew = StartNew,
                                                .restore = Restore,
                                                .save = Save,
                                                .release = Release,
                                                .reset = Reset,
                                                .event = HandleEvent});
}

// Erases at once instead of marking, so it must not be called from inside a task: the pass would
// go on from an element that is gone.
void FreeTasks() { tasks.clear(); }

}  // namespace player
