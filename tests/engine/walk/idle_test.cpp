// What happens between two steps of the walk, and while it waits: through the real message loop.
#include <sys/times.h>
#include <unistd.h>

#include "player/engine/responses/keys.h"
#include "tests/engine/piece_run.h"
#include "tests/engine/played_piece.h"

namespace player {
namespace {

// The messages of start-up would wake a loop that sleeps by mistake: they pass first.
std::string AfterStartUp(const std::string& script, const std::string& waitSetting = "ends_by_key") {
    // The log tells how the wait ended: going on past it notes "behind", and a jump by TimeOutGoTo
    // notes "out after" with the whole seconds of the session. Both icons quit, so a run notes
    // only one of them.
    return R"(
piece "Idle"
wait "Start-up"
    time = "0.5"
calculation "Script"
    script
        )" +
           script + R"(
wait "Wait"
    )" + waitSetting +
           R"(
calculation "Behind"
    script
        Note("behind")
        Quit()
calculation "Out"
    script
        Note("out after " ^ INT(SessionHours * 3600))
        Quit()
)";
}

TEST(TimeOut, ComesForALearnerWhoDoesNothing) {
    PlayedPiece piece(AfterStartUp("TimeOutLimit := 2\n        TimeOutGoTo(IconID@\"Out\")"));
    EXPECT_EQ(piece.Play("wait 20000\n"), "out after 2");
}

TEST(TimeOut, BeginsAnewWithInputButNotWithASave) {
    PlayedPiece piece(
        AfterStartUp("SaveRecords(1)\n        TimeOutLimit := 90\n        TimeOutGoTo(IconID@\"Out\")"));
    // The pointer moves at 10.5 seconds and the limit of 90 counts from there, which gives 100.5
    // and, without its fraction, 100. Counted from the start it would be about 90.
    EXPECT_EQ(piece.Play("wait 10500\nmove 50,50\nwait 600000\n"), "out after 100");
}

TEST(QueuedKeys, AreOfferedBeforeTheLoopSleeps) {
    // The script itself queues the key before the wait begins, so no later input would wake a loop
    // that went to sleep first.
    EXPECT_EQ(PlayedPiece(AfterStartUp("PressKey(\"a\")")).Play("wait 2000\n"), "behind");
    // Here the key comes at 1 second, while SyncWait still holds the script, and has to be kept
    // until the wait is reached.
    PlayedPiece typedEarly(AfterStartUp("SyncPoint(0)\n        SyncWait(2)"));
    EXPECT_EQ(typedEarly.Play("wait 1000\nkey a\nwait 3000\n"), "behind");
}

TEST(QueuedKeys, AreOfferedBeforeEveryStep) {
    PlayedPiece piece(R"(
piece "Laps"
wait "Start-up"
    time = "0.5"
decision "Until a key"
    repeat = until_key
    calculation "Lap"
        script
            if RepCount = 3 then PressKey("a")
calculation "End"
    script
        Note(RepCount)
        Quit()
)");
    // The key is queued during lap 3, and RepCount is still 3 behind the decision, so no fourth
    // lap has begun.
    EXPECT_EQ(piece.Play("wait 2000\n"), "3");
    EXPECT_EQ(piece.PlayOnRealClock(), "3");
}

TEST(WaitingDecisions, SleepBetweenTheirTurns) {
    PlayedPiece piece(R"(
piece "Waits"
decision "Wait"
    repeat = until_key
    time = "3"
    map ""
calculation "End"
    script
        Quit()
)");
    // These fields count the processor time of child processes that have ended and been waited
    // for, in clock ticks, so the difference between two calls is what the run in between used.
    auto used = [] {
        tms spent{};
        times(&spent);
        return static_cast<double>(spent.tms_cutime + spent.tms_cstime) /
               static_cast<double>(sysconf(_SC_CLK_TCK));
    };
    const double before = used();
    piece.PlayOnRealClock();
    // The decision has an empty path and lasts 3 seconds. A loop that spun through its laps would
    // keep the processor busy for about that long.
    EXPECT_LT(used() - before, 2.3);
}

TEST(QueuedKeys, DoNotOutliveTheirRun) {
    PlayedPiece piece(R"(
piece "First"
calculation "Begin"
    script
        Note("begin ")
wait "Key"
    ends_by_key
calculation "Again"
    script
        PressKey("a")
        Restart()
)");
    // The key b ends the first wait. If the "a" queued before Restart were kept, it would end the
    // second wait too, and "begin " would be noted again and again.
    EXPECT_EQ(piece.Play("wait 500\nkey b\nwait 500\n"), "begin begin ");
}

TEST(SaveRecords, SavesBeforeTheNextIcon) {
    constexpr std::string_view kPiece = R"(
piece "Saves"
    resumes
calculation "A"
    script
        Note("A")
        Resume := 0
calculation "B"
    script
        Note("B")
        SaveRecords()
calculation "C"
    script
        Note("C")
calculation "D"
    script
        Note("D")
        Quit()
)";
    PlayedPiece rehearsed(kPiece), real(kPiece);
    // The second run begins at C: the records were written after B's script and before C, and how
    // far the first run went after that left no trace in them.
    for (const char* expected : {"ABCD", "CD"}) {
        EXPECT_EQ(rehearsed.Play("wait 500\n"), expected);
        EXPECT_EQ(real.PlayOnRealClock(), expected);
    }
}

TEST(TimeLimits, GoOnWithTheTimeThatWasLeft) {
    PlayedPiece piece(R"(
piece "Limit"
    resumes
variable t = 10
decision "D"
    time = "t"
    map "Path"
        calculation "Longer"
            script
                t := 100
        wait "Key"
            ends_by_key
calculation "End"
    script
        Note(Round(SessionHours * 3600))
)");
    EXPECT_EQ(piece.Play("wait 4000\n"), "");
    // The limit was worked out as 10 when the decision began, and 4 seconds passed in the first
    // session. The second one ends it after the remaining 6, although t is 100 by now.
    EXPECT_EQ(piece.Play("wait 200000\n"), "6");
}

TEST(TimeLimits, EndWhenTheirClockIsErased) {
    PlayedPiece piece(R"(
piece "Limit"
decision "D"
    time = "1"
    map "Path"
        calculation "Erases"
            script
                EraseAll()
        wait "Longer"
            time = "3"
calculation "End"
    script
        Note(TimeExpired ^ " after " ^ Round(SessionHours * 3600))
)");
    // With its clock erased the limit of 1 second does not strike, so the inner wait lasts its
    // full 3 seconds and TimeExpired stays 0.
    EXPECT_EQ(piece.Play("wait 5000\n"), "0 after 3");
}

TEST(IdleLoop, PacesWhatIsAlwaysDueAlsoWhileAKeyIsRefused) {
    PieceRun piece("piece \"Moves\"\n");
    KernelBeginPreloadWait();
    QueueKeyRecord({KeyEvent::Kind::kDown, 'a', false});
    int passes = 0;
    auto move = [&passes] {
        ++passes;
        return TaskAnswer::kKeep;
    };
    AddTask(move, 1, kMediaTasks);
    PieceRun::Wait(1000);
    EXPECT_TRUE(KeyIsWaiting());
    // The task stays due and the refused key stays queued, so a loop without a pause would make
    // far more passes in this second than the upper bound allows.
    EXPECT_GT(passes, 120);
    EXPECT_LE(passes, 260);
}

}  // namespace
}  // namespace player
