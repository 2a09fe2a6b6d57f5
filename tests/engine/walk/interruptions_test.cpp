// What comes between, in the real program: perpetual responses, calls, time limits, renumbering, the session's end.
#include "tests/engine/played_piece.h"

namespace {

constexpr const char* kStart = "piece \"A\"\n    resumes\nvariable x\n";
constexpr const char* kEnd = R"(
calculation "After"
    script
        Note("after" ^ CallStackText)
wait "End"
    ends_by_key
)";
// A page to be called, whose entry pane takes its time.
constexpr const char* kGlossary = R"(
framework "Glossary"
    list entry
        wait "Slow"
            time = "2"
    navigate "Word"
        destination = exit_framework
        script
            Note("word;")
)";

std::string Piece(const std::string& icons) { return kStart + icons + kEnd; }

std::string WhenTrue(const std::string& condition, const std::string& note) {
    return "interaction \"\"\n    calculation \"\" conditional\n        perpetual\n        branch = return\n"
           "        condition = \"" +
           condition + "\"\n        script\n            Note(\"" + note + "\")\n";
}

TEST(Interruptions, AResponseThatWaitsForAnIconRunsBeforeIt) {
    PlayedPiece piece(Piece(WhenTrue(R"(Within@\"Watched\")", "response;") + R"(
calculation "Watched"
    script
        Note("icon;")
)"));
    EXPECT_EQ(piece.Play("wait 100\n"), "response;icon;after");
}

TEST(Interruptions, TwoCallsAtOnceBothReturn) {
    PlayedPiece piece(Piece(WhenTrue("x = 1", "one;") + WhenTrue("x > 0", "two;") + R"(
display "Watches the calls"
    updates_variables
    text 0,0 300,100 "{CallStackText}"
calculation "Set"
    script
        x := 1
)"));
    EXPECT_EQ(piece.Play("wait 100\n"), "two;one;after");
}

TEST(Interruptions, SyncPointsWaitForACallToReturn) {
    PlayedPiece piece(Piece(R"(
interaction "Keys"
    wait "Help" button
        perpetual
        branch = return
        keys = text "h"
        time = "2"
        script
            x := 1
movie "Film"
    calculation "By condition"
        sync_condition = "x = 1"
        script
            Note("condition;")
    calculation "By time"
        sync = time
        sync_time = "1"
        script
            Note("time;")
)"));
    EXPECT_EQ(piece.Play("wait 500\ntype h\nwait 1500\n"), "");
    EXPECT_EQ(piece.Play("wait 1500\n"), "condition;time;after");
}

TEST(Interruptions, AWaitEndsWhileTheEntryPaneOfACalledPageRuns) {
    PlayedPiece piece(Piece(R"(
style "default" font "Courier New" size 15
style "hot" hot click
display "Link"
    text 0,0 300,100 "<hot: calls \"Word\">x"
wait "A second"
    time = "1"
)") + kGlossary);
    EXPECT_EQ(piece.Play("wait 500\nclick 6,12\nwait 3000\n"), "word;after");
}

TEST(Interruptions, AJumpGoesOnAfterTheCallInAnEntryPane) {
    PlayedPiece piece(Piece(R"(
calculation "Jump"
    script
        GoTo(IconID@"Second")
framework "Book"
    list entry
        navigate "Call"
            calls
            target = icon "Word"
    map "First"
    navigate "Second"
        destination = exit_framework
)") + kGlossary);
    EXPECT_EQ(piece.Play("wait 3000\n"), "word;after");
}

std::string TimedBook(const std::string& exitPane) {
    return R"(
decision "Timed"
    time = "2"
    framework "Book"
        list exit
)" + exitPane +
           R"(
        calculation "Page"
            script
                Note("page;")
)";
}

TEST(Interruptions, ADecisionWhoseTimeIsOverIsLeftAlsoInTheNextSession) {
    PlayedPiece piece(Piece(TimedBook("            wait \"Slow\"\n                time = \"2\"")));
    EXPECT_EQ(piece.Play("wait 3000\n"), "page;");
    EXPECT_EQ(piece.Play("wait 1500\n"), "after");
}

TEST(Interruptions, ADecisionThatWasLeftAnotherWayBeginsAnew) {
    PlayedPiece piece(Piece(TimedBook(R"(
            calculation "Divert"
                script
                    if x = 0 then GoTo(IconID@"Again"))") +
                            R"(
calculation "Again"
    script
        x := x + 1
        if x = 1 then GoTo(IconID@"Timed")
)"));
    EXPECT_EQ(piece.Play("wait 5000\n"), "page;page;after");
}

TEST(Interruptions, RenumberingLeavesNoDisplayBehind) {
    PlayedPiece piece(Piece(R"(
decision "Laps"
    repeat = fixed
    times = "1100"
    map "Lap"
        script
            if DisplayWidth@"Box" > 0 then Note(RepCount ^ ";")
        display "Box"
            rectangle 0,0 20,20 fill red
)"));
    EXPECT_EQ(piece.Play("wait 10000\n"), "after");
}

TEST(WatchedExpressions, ADisplayFollowsEveryChangeInsideAList) {
    PlayedPiece piece(Piece(R"(
variable items = list "[]"
display "List"
    updates_variables
    text 0,0 300,100 "{items}"
decision "Grow"
    repeat = fixed
    times = "3"
    wait "Look"
        ends_by_key
        script
            AddLinear(items, 1)
)"));
    piece.Play("wait 100\ntype a\nwait 100\nshot two.png\ntype a\nwait 100\nshot three.png\n");
    EXPECT_GT(piece.Shot("three.png").Count(0), piece.Shot("two.png").Count(0));
}

}  // namespace
