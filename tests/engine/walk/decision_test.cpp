// Decisions: which paths they take, how often, and what ends them.
#include "player/engine/responses/keys.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/walk/kernel.h"
#include "tests/engine/piece_run.h"

namespace player {
namespace {

// A decision with paths 1 to 3, each of which adds its number to s.
std::string DecisionWith(const std::string& settings) {
    // The settings go straight under the decision, ahead of its script, so each needs four spaces
    // and a final newline. The script counts in n how often a path is worked out, apart from the
    // paths, which write to s.
    std::string text =
        "piece \"Decide\"\nvariable s = \"\"\nvariable n\nvariable seen = \"\"\ndecision \"D\"\n" + settings +
        "    script\n        n := n + 1\n";
    for (std::string path : {"1", "2", "3"}) {
        text += "    calculation \"P" + path + "\"\n        script\n            s := s ^ \"" + path +
                "\"\n            seen := seen ^ PathSelected ^ RepCount ^ \" \"\n";
    }
    return text + "calculation \"After\"\n";
}

TEST(Decisions, TakePathsAsTheirSettingsSay) {
    struct Case {
        std::string settings;
        std::string paths;
        std::string calculations;
    };
    // The script runs before the path is worked out, and "until" is tested after the path. So with
    // "n + 1" the first lap has n = 1 and takes path 2, and with "n >= 2" path 2 still runs. Path
    // numbers 0 and 9 lie outside 1 to 3: s stays empty, but n is 1 all the same. Four laps over
    // three paths begin again at 1.
    const Case cases[] = {
        {"", "1", "1"},                                                    // once
        {"    repeat = all_paths\n", "123", "3"},                          // until all were taken
        {"    repeat = fixed\n    times = \"4\"\n", "1231", "4"},          // a fixed number
        {"    repeat = until_true\n    until = \"n >= 2\"\n", "12", "2"},  // until it is true
        {"    branching = calculated\n    path = \"n + 1\"\n", "2", "1"},  // calculated
        {"    branching = calculated\n    path = \"0\"\n", "", "1"},       // no path
        {"    branching = calculated\n    path = \"9\"\n", "", "1"},
    };
    for (const Case& each : cases) {
        PieceRun piece(DecisionWith(each.settings));
        piece.Run();
        EXPECT_TRUE(KernelIsEnded()) << each.settings;
        EXPECT_EQ(PieceRun::Value("s"), each.paths) << each.settings;
        EXPECT_EQ(PieceRun::Value("n"), each.calculations) << each.settings;
    }
}

TEST(Decisions, TellWhichPathRuns) {
    PieceRun piece(DecisionWith("    repeat = all_paths\n"));
    piece.Run();
    EXPECT_EQ(PieceRun::Value("seen"), "11 22 33 ");
    EXPECT_EQ(PieceRun::Value("AllSelected"), "1");
}

TEST(Decisions, TakeRandomPathsOnceEach) {
    PieceRun piece(DecisionWith("    branching = random_unused\n    repeat = all_paths\n"));
    piece.Run();
    std::string paths = PieceRun::Value("s");
    // The order differs from run to run, so only the sorted digits can be compared. A path taken
    // twice would show as a doubled digit.
    std::ranges::sort(paths);
    EXPECT_EQ(paths, "123");
}

TEST(Decisions, RepeatUntilAKeyComes) {
    PieceRun piece(DecisionWith("    repeat = until_key\n"));
    for (int i = 0; i < 100; ++i) EXPECT_FALSE(ExecKernelStep());
    QueueKeyRecord({KeyEvent::Kind::kDown, 'x', false});
    PieceRun::Wait(20);
    EXPECT_TRUE(KernelIsEnded());
    // The key that ended the decision is used up and not left for a later icon.
    EXPECT_FALSE(KeyIsWaiting());
}

TEST(Decisions, AreLeftWhenTheirTimeIsOver) {
    PieceRun piece(R"(
piece "Limit"
variable n
decision "D"
    repeat = until_true
    until = "0"
    time = "2"
    wait "Long"
        time = "60"
calculation "After"
    script
        n := TimeExpired
)");
    // At 1.5 seconds the limit of 2 has not passed and the inner wait still runs. A second later
    // it has been cut short, long before its own 60 seconds.
    PieceRun::Wait(1500);
    EXPECT_EQ(KernelCurrentIcon(), PieceRun::Icon("Long"));
    PieceRun::Wait(1000);
    EXPECT_TRUE(KernelIsEnded());
    EXPECT_EQ(PieceRun::Value("n"), "1");
}

}  // namespace
}  // namespace player
