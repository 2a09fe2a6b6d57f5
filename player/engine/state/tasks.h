// Timed tasks: everything that happens later or again and again. There are no timer callbacks; the idle loop runs
// what is due and sleeps exactly until the next task.
//
// A task is a function with an interval. Engine tasks are named by a kind and two numbers instead, so that they can
// be saved with the run's state; each kind's owner hands in its function. Tasks may add and remove tasks while they
// run. A task never runs inside itself, even when it waits and lets others run meanwhile.
#pragma once

#include <cstdint>
#include <functional>

namespace player {

using TaskId = uint32_t;  // 0: none

// A task is due this much before its interval is over: the clock once ticked every 55 milliseconds.
constexpr uint32_t kTaskLead = 56;

enum TaskClass : uint16_t { kMediaTasks = 1, kSearchTasks = 2, kEngineTasks = 4, kAllTasks = 0x7FFF };

enum class TaskAnswer { kKeep = 0, kRemove = 1, kStop = 2 };  // kStop: no further task in this pass

// Runs in the next pass, then each `interval` milliseconds.
TaskId AddTask(std::function<TaskAnswer()> callback, uint32_t interval, uint16_t taskClass);
// Runs after the interval for the first time. Takes the place of the task `replaced`, if there is one.
TaskId AddTaskAt(TaskId replaced, std::function<TaskAnswer()> callback, uint32_t interval,
                 uint16_t taskClass);
void RemoveTaskById(TaskId task);

bool RunDueTasks(uint16_t taskClasses);  // true when active tasks remain
bool NewTaskIsDue();                     // since the last RunDueTasks one was added that is to run at once
constexpr uint32_t kNoTask = 0xFFFFFFFF;
uint32_t TaskTimeToNext();  // milliseconds, 0 when one is due

// --- Engine tasks ---
enum class TaskKind : uint16_t {
    kTrigger = 0,  // a: property, b: icon
    kVideo = 1,
    kAnimation = 2,
    kSave = 3,       // b: 1 to save again and again
    kCondition = 5,  // b: the response
};
using TaskFunction = bool (*)(uint32_t a, uint32_t b);  // false: the task is done
void SetTaskFunction(TaskKind kind, TaskFunction function);

// One that is queued already stays as it is.
void QueueTask(TaskKind kind, uint32_t a, uint32_t b, uint32_t interval);
void RemoveEngineTask(TaskKind kind, uint32_t a, uint32_t b);
// Nothing in the player uses this.
bool HasEngineTask(TaskKind kind, uint32_t a, uint32_t b);
void SetEngineTasksActive(bool active);

void InitTasks();  // start-up: hands in the tasks' part of the run state
void FreeTasks();

}  // namespace player
