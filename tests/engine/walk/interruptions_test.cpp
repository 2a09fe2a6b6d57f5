// What comes between, in the real program: perpetual responses, calls, time limits, renumbering, the session's end.
#include "tests/engine/played_piece.h"

namespace {

// Plays small pieces through scripted input and compares what their scripts note with the expected
// log, whose order shows what ran before what. Piece() puts the icons under test between a common
// head, which declares x and makes the piece resume, and a common tail. Because the piece resumes,
// a second Play on the same object goes on where the first one stopped, and an empty log from the
// first means that nothing was noted up to then. Text added behind Piece() lies after the last
// wait, so it is meant to be reached by a call or a jump.
constexpr const char* kStart = "piece \"A\"\n    resumes\nvariable x\n";
// The call stack is written right after the word, so a plain "after" also proves that no call is
// still waiting to return. The wait then holds the piece there.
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

// The response is perpetual and returns to where the piece was. The condition is placed inside a
// quoted setting, so quotes within it must be given with a backslash, as in Within@\"Watched\".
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
    // Setting x to 1 makes both conditions true at once. The second response runs first and the
    // first one after it, and the empty call stack behind "after" shows that both have returned.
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
    calculation "Held from the start"
        sync_condition = "x < 2"
        script
            Note("again;")
    calculation "By condition"
        sync_condition = "x = 1"
        script
            Note("condition;")
            x := 2
    calculation "By time"
        sync = time
        sync_time = "1"
        script
            Note("time;")
            x := 0
)"));
    // The call begins at 0.5 seconds and waits for 2, so at 2 seconds it is still open. Both x = 1
    // and the movie's first second have come by then, yet nothing may be noted.
    EXPECT_EQ(piece.Play("wait 500\ntype h\nwait 1500\n"), "");
    // After the return "By condition" sets x to 2 and "By time" sets it to 0. "x < 2" was true
    // from the start and so did not count. It has to turn false and then true again before
    // "again;" is noted.
    EXPECT_EQ(piece.Play("wait 1500\n"), "condition;time;again;after");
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
    // The click at 0.5 seconds starts an entry pane that lasts until 2.5, while the wait is over
    // at 1. Its end has to be remembered until the called page returns, and then leads straight to
    // "after".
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
    // The jump to "Second" passes through the entry pane, which makes a call of its own. The
    // jump's aim must outlast that call, since "Second" is what leads out of the framework here.
    EXPECT_EQ(piece.Play("wait 3000\n"), "word;after");
}

// The learner presses a key while the entry pane runs on the way to "Second".
TEST(Interruptions, AnEntryPaneIsLeftBeforeItsPageHasCome) {
    // The entry pane lasts 2 seconds, and a key pressed meanwhile can leave the framework (x),
    // choose the first page instead (f) or jump right out of the call (g). The last calculation is
    // reached only when the book is left without a call to return to.
    const std::string book = R"(
framework "Book"
    list entry
        interaction ""
            navigate "" button
                perpetual
                branch = return
                keys = "x"
                destination = exit_framework
            navigate "" button
                perpetual
                branch = return
                keys = "f"
                destination = first
            calculation "" button
                perpetual
                branch = return
                keys = "g"
                script
                    GoTo(IconID@"After")
        wait ""
            time = "2"
    navigate "First"
        destination = exit_framework
        script
            Note("first;")
    navigate "Second"
        destination = exit_framework
        script
            Note("second;")
calculation ""
    script
        Note("behind" ^ Navigating)
)";
    const std::string film = R"(
style "default" font "Courier New" size 15
style "hot" hot click
display "Link"
    text 0,0 300,100 "<hot: calls \"Second\">x"
movie "Film"
    calculation ""
        sync = time
        sync_time = "1"
        script
            Note("sync;")
)";
    // The link is taken over from the text before "movie", so that here the call interrupts a
    // question with a time limit instead of a film.
    const std::string question = film.substr(0, film.find("movie")) + R"(
interaction ""
    calculation "" time_limit
        limit = "4"
        script
            Note("late;")
)";
    const std::string jump = "calculation \"\"\n    script\n        GoTo(IconID@\"Second\")\n";
    const struct {
        const std::string& start;
        // F2 matches no response, so the called page comes, and the sync point of 1 second waits
        // for its return. With x or f the page "Second" is dropped, but the call still returns to
        // the film. With g the jump ends the call and also leaves the question, so "late;" must
        // not come. With a plain jump, x goes on behind the book, and Navigating is 0 because the
        // old aim is forgotten.
        std::string key, log;
    } cases[] = {{film, "F2", "second;sync;after"},
                 {film, "x", "sync;after"},
                 {film, "f", "first;sync;after"},
                 {question, "g", "after"},
                 {jump, "x", "behind0"}};
    for (const auto& [start, key, log] : cases) {
        PlayedPiece piece(Piece(start) + book);
        EXPECT_EQ(piece.Play("wait 500\nclick 6,12\nwait 1000\nkey " + key + "\nwait 5000\n"), log) << key;
    }
}

TEST(Interruptions, AJumpIntoASyncPointGoesOnBehindItsMovie) {
    PlayedPiece piece(Piece(R"(
calculation ""
    script
        GoTo(IconID@"First")
movie "Film"
    map "First"
        sync = time
    map "Second"
        sync = time
)"));
    // After "First" the piece must neither run on into "Second" nor wait for a movie that was not
    // started.
    EXPECT_EQ(piece.Play("wait 100\n"), "after");
}

TEST(Interruptions, AKeyOrClickDuringAWaitEndsTheDecisionAroundIt) {
    for (const char* step : {"type a", "click 50,50"}) {
        PlayedPiece piece(Piece(R"(
decision "Blinking"
    repeat = until_key
    map ""
        wait ""
            time = "0.5"
)"));
        // Without input the laps of half a second go on, so an end in the second session can only
        // come from the key or click.
        EXPECT_EQ(piece.Play("wait 1200\n"), "");
        EXPECT_EQ(piece.Play("wait 1200\n" + std::string(step) + "\nwait 1000\n"), "after") << step;
    }
}

TEST(Interruptions, AKeyEndsADecisionAfterAnInnerOneHasTakenItsOwn) {
    PlayedPiece piece(Piece(R"(
decision "Outer"
    repeat = until_key
    map ""
        decision "Inner"
            repeat = until_key
            map ""
        decision "A second"
            repeat = until_true
            until = "0"
            time = "1"
            map ""
)"));
    // The key a ends "Inner" and is used up there. The key b comes during "A second", which keys
    // do not end, and must still count for "Outer" once that decision's second is over.
    EXPECT_EQ(piece.Play("wait 300\ntype a\nwait 300\ntype b\nwait 1500\n"), "after");
}

TEST(Interruptions, WhatEndsWhileAnObjectIsPutBackIsNotLost) {
    constexpr const char* kLimit = R"(
    map "Late" time_limit
        limit = "2"
        branch = exit_interaction
)";
    // The first two lines carry on the settings of "Wrong", to which this text is joined. Being
    // perpetual, that response lets the piece go on to the movie, whose end it then awaits.
    constexpr const char* kMovie = R"(
        perpetual
        branch = return
movie "Awaited"
    frames 1
        frame
            o = FF0000
            o
        frame
            o = 00FF00
            o
    play = fixed
    times = "1"
)";
    for (const char* rest : {kLimit, kMovie}) {
        PlayedPiece piece(Piece(std::string(R"(
display "Box"
    rectangle 10,200 50,240 fill red
    movable = freely
interaction ""
    map "Wrong" target_area
        area = 0 0 400 100
        any_object
        after_drop = put_back)") +
                                rest));
        // The box is picked up at 30,220, inside its rectangle, and dropped at 200,50, inside the
        // target area, so it is put back. The time limit or the end of the movie must still lead
        // on to "after".
        EXPECT_EQ(piece.Play("wait 1000\npress 30,220\nmove 200,50\nrelease 200,50\nwait 3000\n"), "after")
            << rest;
    }
}

std::string TimedBook(const std::string& exitPane) {
    // The exit pane's icons are put under "list exit" and so need twelve spaces. The page notes
    // its word and stays, so it is the decision's limit of 2 seconds that sends the piece through
    // the exit pane.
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
    // The first session stopped at 3 seconds, halfway through the slow exit pane. The second one
    // finishes the pane and must still know that the time is over, or the decision would go on
    // instead of being left.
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
    // The first time, the exit pane jumps away because x is 0, and "Again" sends the piece back to
    // "Timed". A decision still marked as over would skip the second "page;". The second time x is
    // 1, the pane lets the piece out, and "Again" makes x 2 and goes on.
    EXPECT_EQ(piece.Play("wait 5000\n"), "page;page;after");
}

TEST(Interruptions, ALeftScriptDoesNotPutOffWhatTheLearnerAsksFor) {
    std::string text = R"(
piece "Damaged"
    packed
framework "Book"
    list entry
        interaction "Bar"
            navigate "Next" button
                perpetual
                branch = return
                area = 0 0 20 20
                destination = next
    calculation "Page 1"
        script
            SyncPoint(0)
            SyncWait(2)
            DisplayIcon(IconID@"Picture")
    calculation "Page 2"
        script
            Note("page 2")
display "Picture"
)";
    for (int x = 0; x < 60; ++x) {
        const std::string corner = std::to_string(3 * x) + "," + std::to_string(5 * x);
        text += "    rectangle " + corner + " " + std::to_string(9 + 7 * x) + ",400 fill red\n";
    }
    PlayedPiece piece(text);
    std::string damaged = piece.Read("c/PIECE.Q6R");
    // Six bytes are exchanged for six others, so the file keeps its length and only the data at
    // this place is spoilt.
    piece.Write("c/PIECE.Q6R", damaged.replace(damaged.size() - 200, 6, "damage"));
    // The click asks for page 2 while the script is held by SyncWait. When the script then shows
    // the damaged picture, the message is answered with Quit, and that must end the run before
    // page 2 comes.
    EXPECT_EQ(piece.Play("answer Quit\nwait 300\nclick 10,10\nwait 5000\n"), "");
    EXPECT_NE(piece.output().find("-> Quit"), std::string::npos) << piece.output();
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
    // The script runs at the start of a lap, before its box is shown, so a width above 0 means
    // that the box of the lap before is still there. RepCount would tell in which lap.
    EXPECT_EQ(piece.Play("wait 10000\n"), "after");
}

TEST(Interruptions, RenumberingKeepsNoPageOfALongBook) {
    PlayedPiece piece(Piece(R"(
interaction "Bar"
    display "Help" button
        perpetual
        branch = return
        erased = on_exit
        keys = "h"
        rectangle 0,0 20,20 fill blue
framework "Book"
    list entry
        interaction "Pages"
            navigate "Next" button
                perpetual
                branch = return
                erased = on_exit
                keys = "n"
                destination = next
    map "Odd"
        calculation "Is the last one gone?"
            script
                if DisplayWidth@"Even page" > 0 then Note("stays;")
        display "Odd page"
            rectangle 20,0 40,20 fill red
    map "Even"
        display "Even page"
            rectangle 40,0 60,20 fill red
)"));
    std::string steps = "wait 100\n";
    // Each turn shows the help display and goes to the next page, from the last one back to the
    // first. After 401 turns, an odd number, the piece stands on "Even".
    for (int turn = 0; turn < 401; ++turn) steps += "type hn\nwait 1\n";
    EXPECT_EQ(piece.Play(steps + "shot last.png\n"), "");
    EXPECT_EQ(piece.Shot("last.png").At(30, 10), 0xFFFFFFu);
    EXPECT_EQ(piece.Shot("last.png").At(50, 10), 0xFF0000u) << "the second page, after so many turns";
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
    // The script of "Look" adds its item before the wait, so there is one item before the first
    // key, and the pictures show two and three. AddLinear changes the list in place, without a new
    // value for the variable, and the longer text has more black points.
    piece.Play("wait 100\ntype a\nwait 100\nshot two.png\ntype a\nwait 100\nshot three.png\n");
    EXPECT_GT(piece.Shot("three.png").Count(0), piece.Shot("two.png").Count(0));
}

}  // namespace
