// The walk along the flowline: maps, calculations, waits and what scripts see of it.
#include "player/engine/walk/kernel.h"
#include "player/engine/responses/clicks.h"

#include "platform/system/clock.h"
#include "player/engine/responses/keys.h"
#include "player/engine/state/misc_state.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/executors.h"
#include "tests/engine/piece_run.h"

namespace player {
namespace {

TEST(Walk, ReachesTheEndStepByStep) {
    PieceRun piece(R"(
piece "Steps"
calculation "One"
map "Empty"
calculation "Two"
)");
    // The exact number pins how finely the walk is cut into steps. Whoever adds a state to these
    // icons or takes one away has to count again here.
    EXPECT_EQ(piece.Run(), 12);
    EXPECT_TRUE(KernelIsEnded());
}

TEST(Walk, TakesIconsInTheirOrderAndMapsFromTheInside) {
    PieceRun piece(R"(
piece "Order"
variable s = ""
calculation "A"
    script
        s := s ^ "A"
display "Nobody shows this yet"
map "M"
    calculation "B"
        script
            s := s ^ "B"
    map "N"
        calculation "C"
            script
                s := s ^ "C"
calculation "D"
    script
        s := s ^ "D"
)");
    // The walk goes into a map before it takes the map's next sibling: B, then N with its C, and D
    // last. The display between A and M adds no letter and must not stop the walk.
    piece.Run();
    EXPECT_TRUE(KernelIsEnded());
    EXPECT_EQ(PieceRun::Value("s"), "ABCD");
}

TEST(Walk, AQuitLeavesTheIconToBeLeftNextTime) {
    PieceRun piece(R"(
piece "Quit"
variable n
calculation "Q"
    script
        n := 1
        Quit()
        n := 2
calculation "Later"
    script
        n := 3
)");
    // Quit ends the script at once, so n stays 1, and the walk stands still on Q in its run state.
    // Had it gone on to the next icon, n would be 3.
    piece.Run();
    EXPECT_EQ(PieceRun::Value("n"), "1");
    EXPECT_EQ(KernelCurrentIcon(), PieceRun::Icon("Q"));
    EXPECT_EQ(KernelState(), kStateRun);
    EXPECT_FALSE(KernelIsBusy());
}

// Of two requests posted before the same step the second is dropped, not queued: called would be
// 11 if both ran and 10 if the later one replaced the first.
TEST(Requests, TheFirstOneCounts) {
    PieceRun piece("piece \"R\"\ncalculation \"A\"\ncalculation \"B\"\n");
    int called = 0;
    PostExecRequest({ExecRequestKind::kCall, 0, [&called] { called += 1; }});
    PostExecRequest({ExecRequestKind::kCall, 0, [&called] { called += 10; }});
    EXPECT_FALSE(ExecKernelStep());
    EXPECT_EQ(called, 1);
}

// --- Waits ---

constexpr std::string_view kWait = R"(
piece "Wait"
variable n
wait "W"
    %s
calculation "After"
    script
        n := 1
)";

// Puts one setting into the place that kWait keeps for it. The line is already indented; a setting
// of several lines would have to indent the others itself.
std::string WaitWith(const std::string& setting) {
    std::string text(kWait);
    return text.replace(text.find("%s"), 2, setting);
}

// Without a button, a time, a key or a click nothing could ever end this wait, so the walk passes
// it.
TEST(Waits, EndAtOnceWithoutAReasonToWait) {
    PieceRun piece(WaitWith("shows_button = no"));
    piece.Run();
    EXPECT_TRUE(KernelIsEnded());
}

TEST(Waits, EndWithTheirTime) {
    PieceRun piece(WaitWith("time = \"0.5\""));
    piece.Run();
    EXPECT_EQ(KernelState(), kStateWait);
    // The clock is read after the wait has begun, so the time left is a little less than 500 ms
    // minus what is measured from here; the 60 ms below allow for that. The two waits add up to
    // 600 ms, which is past the end.
    uint32_t start = platform::ClockMs();
    PieceRun::Wait(450);
    EXPECT_EQ(KernelState(), kStateWait);
    EXPECT_NEAR(ClockTimeLeft(KernelCurrentIcon()), 500 - (platform::ClockMs() - start), 60);
    PieceRun::Wait(150);
    EXPECT_TRUE(KernelIsEnded());
    EXPECT_EQ(PieceRun::Value("n"), "1");
}

TEST(Waits, EndByAKeyWhenTheyMay) {
    // The other setting is a time of 60 seconds, far longer than the test runs, so that nothing
    // but the key could end the wait.
    for (bool byKey : {false, true}) {
        PieceRun piece(WaitWith(byKey ? "ends_by_key" : "time = \"60\""));
        piece.Run();
        QueueKeyRecord({KeyEvent::Kind::kDown, 'a', false});
        PieceRun::Wait(20);
        EXPECT_EQ(KernelIsEnded(), byKey);
        EXPECT_FALSE(KeyIsWaiting());  // used up in any case
    }
}

TEST(Waits, EndByAClickWhenTheyMay) {
    constexpr struct {
        const char* setting;
        // A wait that ends by a key ends by a click as well, but one with just a time does not.
        bool ends;
    } kCases[] = {{"ends_by_click", true}, {"ends_by_key", true}, {"time = \"60\"", false}};
    for (const auto& [setting, ends] : kCases) {
        PieceRun piece(WaitWith(setting));
        piece.Run();
        for (auto message : {platform::kWmLButtonDown, platform::kWmLButtonUp})
            MouseDispatch(message, {10, 10});
        PieceRun::Wait(20);
        EXPECT_EQ(KernelIsEnded(), ends) << setting;
    }
}

TEST(Waits, CostNothing) {
    PieceRun piece(WaitWith("time = \"10\""));
    piece.Run();
    ExecIdleLoop(kAllTasks);
    uint32_t start = platform::ClockMs();
    // The limit of 20 seconds lies well behind the end of the wait at 10. Waking before 9.9
    // seconds would mean that the player polls; the 100 ms make up for the time spent before the
    // clock was read.
    platform::WaitForMessage(20000);  // woken for the end of the wait, not before
    EXPECT_GE(platform::ClockMs() - start, 9900U);
}

TEST(Waits, GiveUpOnALearnerWhoDoesNothing) {
    PieceRun piece(R"(
piece "Time-out"
calculation "Limit"
    script
        TimeOutLimit := 5
        TimeOutGoTo(IconID@"Home")
wait "Alone"
    ends_by_key
wait "Home"
    ends_by_key
)");
    piece.Run();
    // The input comes after the waiting, so each call starts the limit of 5 seconds anew. Two
    // calls of 4 seconds make 8 in all and still do not reach it; the 5.1 seconds of the third do.
    auto waitWithInputAfter = [](uint32_t milliseconds) {
        PieceRun::Wait(milliseconds);
        NoteLearnerInput();
    };
    waitWithInputAfter(4000);
    EXPECT_EQ(KernelCurrentIcon(), PieceRun::Icon("Alone"));
    waitWithInputAfter(4000);
    EXPECT_EQ(KernelCurrentIcon(), PieceRun::Icon("Alone"));
    waitWithInputAfter(5100);
    EXPECT_EQ(KernelCurrentIcon(), PieceRun::Icon("Home"));
}

TEST(Waits, HoldAPathUntilAKeyComes) {
    PieceRun piece(R"(
piece "Hold"
decision "D"
    calculation "P"
        pauses_after
)");
    piece.Run();
    // The pause belongs to the path: the walk is held on P after P has run, and does not go back
    // to D before the key.
    EXPECT_EQ(KernelState(), kStateHold);
    EXPECT_EQ(KernelCurrentIcon(), PieceRun::Icon("P"));
    QueueKeyRecord({KeyEvent::Kind::kDown, ' ', false});
    PieceRun::Wait(20);
    EXPECT_TRUE(KernelIsEnded());
}

// --- What scripts see ---

TEST(IconLog, KeepsTheLastIcons) {
    PieceRun piece(R"(
piece "Log"
variable titles
variable none
calculation "First"
    script
        IconLog := 3
calculation "Second"
calculation "Third"
    script
        titles := IconLogTitle(0, 3)
        none := IconLogID(4)
)");
    piece.Run();
    // The log holds three icons, the newest first, and the running icon counts as the newest.
    // Entry 4 lies beyond the length that First has set, so its ID is 0.
    EXPECT_EQ(PieceRun::Value("titles"), "Third\rSecond\rFirst");
    EXPECT_EQ(PieceRun::Value("none"), "0");
    EXPECT_EQ(PieceRun::Value("IconLog"), "3");
}

TEST(Icons, AnswerScripts) {
    PieceRun piece(R"(
piece "Tree"
variable s
map "Top"
    calculation "One"
    calculation "Two"
        script
            s := IconTitle(IconNext(IconID("One"))) ^ "," ^ IconTitle(IconParent(IconID("One")))
            s := s ^ "," ^ IconNumChildren(IconID("Top")) ^ "," ^ IconTypeName(IconType(IconID("Top")))
            s := s ^ "," ^ IconTitle(ChildNumToID(IconID("Top"), 2)) ^ "," ^ ChildIDToNum(IconID("Top"), IconID("Two"))
            s := s ^ "," ^ IconLastChild(IconID("One")) ^ IconTypeName(16)
    calculation "Twin"
    calculation "Twin"
        script
            s := s ^ "," ^ IconID("Twin") ^ "," ^ EvalStatus
)");
    piece.Run();
    // The last values are the refusals: an icon without children has last child 0, type 16 has an
    // empty name, and a title that two icons share gives ID 0 with status 26.
    EXPECT_EQ(PieceRun::Value("s"), "Two,Top,4,Map,Two,2,0,0,26");
}

TEST(Scripts, AreToldThatAnEmptyTitleNamesNoIcon) {
    PieceRun piece(R"(
piece "Titles"
calculation "Reads"
    script
        IconID("")
)");
    piece.Run();
    EXPECT_EQ(PieceRun::Value("EvalStatus"), "23") << "an empty title names no icon";
}

TEST(Titles, OfConditionalResponsesAreTheirConditions) {
    PieceRun piece(R"(
piece "Titles"
variable n
interaction "I"
    map "" conditional
        condition = "n > 2"
)");
    // The piece is not run: the title comes from the condition's text, which stands in for the
    // map's empty title, and not from its value.
    EXPECT_EQ(GetIconTitle(NodeFirstChild(PieceRun::Icon("I"))), "n > 2");
}

}  // namespace
}  // namespace player
