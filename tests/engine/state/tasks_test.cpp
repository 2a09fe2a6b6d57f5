// Timed tasks: when they run, and what they may do meanwhile.
#include "player/engine/state/tasks.h"

#include "tests/engine/piece_run.h"

namespace player {
namespace {

// Checks the list of timed tasks by letting a rehearsal clock pass and reading which tasks have
// run. Tell makes a task that adds its letter to told, and Pass moves the clock and then runs what
// is due, so told shows both the order and the number of runs. The last test goes through the
// engine's tasks, which are known by a kind and two numbers instead of an id; they stand still
// while the run is paused.
class Tasks : public testing::Test {
 protected:
    static void Pass(uint32_t milliseconds, uint16_t classes = kAllTasks) {
        platform::AdvanceRehearsalClock(milliseconds);
        RunDueTasks(classes);
    }
    std::function<TaskAnswer()> Tell(char name, TaskAnswer answer = TaskAnswer::kKeep) {
        return [this, name, answer] {
            told += name;
            return answer;
        };
    }

    PieceRun piece{"piece \"Tasks\"\n"};
    std::string told;
};

TEST_F(Tasks, RunALittleBeforeTheirIntervalIsOver) {
    AddTask(Tell('a'), 1000, kMediaTasks);
    AddTaskAt(0, Tell('b', TaskAnswer::kRemove), 1000, kEngineTasks);
    Pass(0);
    EXPECT_EQ(told, "a");
    EXPECT_LE(TaskTimeToNext(), 1000 - kTaskLead);
    // At 900 neither task is due, at 950 both are, so the lead lies between 50 and 100
    // milliseconds. The class asked for then lets b through and holds a back until the next pass.
    Pass(900);
    EXPECT_EQ(told, "a");
    Pass(50, kEngineTasks);
    EXPECT_EQ(told, "ab") << "only tasks of the classes asked for";
    Pass(0);
    EXPECT_EQ(told, "aba");
    Pass(2000);
    EXPECT_EQ(told, "abaa") << "once, however late";
}

TEST_F(Tasks, MayAddRemoveAndWaitWhileTheyRun) {
    TaskId last = 0;
    AddTask(
        [&] {
            told += 'a';
            RemoveTaskById(last);
            AddTask(Tell('n', TaskAnswer::kRemove), 1, kMediaTasks);
            // The pass begun in here must not call this task again, nor c, which was removed
            // before its turn. It may already run b, so the test does not ask which pass did.
            RunDueTasks(kAllTasks);  // as a task does that waits for something
            return TaskAnswer::kRemove;
        },
        1, kMediaTasks);
    AddTask(Tell('b'), 1, kMediaTasks);
    last = AddTask(Tell('c'), 1, kMediaTasks);
    Pass(0);
    EXPECT_EQ(told.substr(0, 2), "ab");
    EXPECT_EQ(std::ranges::count(told, 'a'), 1);
    EXPECT_EQ(std::ranges::count(told, 'c'), 0);
    Pass(100);
    EXPECT_EQ(std::ranges::count(told, 'n'), 1);

    AddTask(Tell('s', TaskAnswer::kStop), 1, kMediaTasks);
    AddTask(Tell('t'), 1, kMediaTasks);
    Pass(100);
    EXPECT_EQ(told.back(), 's') << "nothing behind it in that pass";
}

TEST_F(Tasks, KeepTheirIntervalWhenAnotherTakesLong) {
    AddTask(
        [&] {
            platform::AdvanceRehearsalClock(500);
            AddTaskAt(0, Tell('a'), 1000, kMediaTasks);
            return TaskAnswer::kRemove;
        },
        1, kMediaTasks);
    Pass(0);
    EXPECT_EQ(told, "");
    Pass(1000);
    EXPECT_EQ(told, "a");
}

TEST_F(Tasks, AreDueWhenTheClockGoesBack) {
    AddTaskAt(0, Tell('a'), 1000, kMediaTasks);
    Pass(0);
    platform::StartRehearsalClock(0x800000);
    Pass(0);
    EXPECT_EQ(told, "a");
}

int engineRuns = 0;

TEST_F(Tasks, OfTheEngineAreNamedAndStandStillWithTheRun) {
    SetTaskFunction(TaskKind::kAnimation, [](uint32_t a, uint32_t b) {
        engineRuns += static_cast<int>(a);
        return b != 0;
    });
    engineRuns = 0;
    QueueTask(TaskKind::kAnimation, 1, 1, 100);
    QueueTask(TaskKind::kAnimation, 1, 1, 100);
    QueueTask(TaskKind::kAnimation, 10, 0, 100);
    Pass(0);
    // The second of two equal tasks does not count: 1 + 10, not 12.
    EXPECT_EQ(engineRuns, 11);
    EXPECT_TRUE(HasEngineTask(TaskKind::kAnimation, 1, 1));
    EXPECT_FALSE(HasEngineTask(TaskKind::kAnimation, 10, 0));

    PauseRunState(false);
    QueueTask(TaskKind::kAnimation, 100, 0, 1);
    Pass(1000);
    EXPECT_EQ(engineRuns, 11);
    EXPECT_EQ(TaskTimeToNext(), kNoTask) << "nothing to wake for";
    PauseRunState(true);
    Pass(1000);
    // The task that stayed adds 1 and the one queued during the pause 100 to the 11 from before.
    EXPECT_EQ(engineRuns, 112);
    RemoveEngineTask(TaskKind::kAnimation, 1, 1);
    Pass(1000);
    EXPECT_EQ(engineRuns, 112);
}

}  // namespace
}  // namespace player
