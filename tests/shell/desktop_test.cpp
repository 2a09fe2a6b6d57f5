// What the desktop and the user's folder can do to the running player.
#include <gmock/gmock.h>

#include "platform/controls/dialogs.h"
#include "platform/windows/cursors.h"
#include "player/shell/main_window.h"
#include "player/ui/show_message.h"
#include "tests/engine/played_piece.h"
#include "tests/platform/test_screen.h"
#include "tests/shell/rehearsed_player.h"
#include "tests/store/test_pieces.h"

namespace player {
namespace {

using namespace platform;
using testing::HasSubstr;

// The piece waits far longer than a test takes, so it does not end by itself. A picture taken late
// in the steps therefore exists exactly when nothing has closed the player.
void WriteWaitingPiece(const RehearsedPlayer& player) {
    auto piece =
        MakeTestPiece("piece \"Waits\"\n    caption\n    resumes\nwait \"Long\"\n    time = \"1000\"\n");
    player.Write("a.q6r", {piece.begin(), piece.end()});
}

InputEvent CloseBox() {
    InputEvent close;
    close.kind = InputEvent::kCloseBox;
    return close;
}

TEST(DesktopTest, OnlyAltSpaceDropsTheSystemMenu) {
    const std::pair<std::string, bool> kCases[] = {{"key AltX", false},
                                                   {"key Alt", false},
                                                   {"hold Alt\nfocus off\nfocus on", false},
                                                   {"hold Alt\ntype  \nlet Alt", true}};
    for (const auto& [steps, drops] : kCases) {
        RehearsedPlayer player;
        WriteWaitingPiece(player);
        // The key c is the probe: in an open system menu it chooses to close, and the picture is
        // never taken. Without a menu it does nothing and the picture appears.
        EXPECT_EQ(player.Play("wait 500\n" + steps + "\nkey c\nwait 500\nscreen still.png", "a.q6r").status,
                  0);
        EXPECT_EQ(player.Has("still.png"), !drops) << steps;
    }
}

TEST(DesktopTest, ADoubleClickOnTheSystemBoxClosesOnlyAtItsEdge) {
    auto piece = MakeTestPiece(R"(
piece "Waits"
    caption
    size = own
    window = i16 30 40 400 200
wait "Long"
    time = "1000"
)");
    // The window begins at x 30, so 31 is at the edge of its system box and 40 is well inside. The
    // third case shows what the inner double click does instead of closing: it leaves the menu
    // open, where c then closes.
    const std::pair<std::string, bool> kCases[] = {
        {"double @31,50", true}, {"double @40,50", false}, {"double @40,50\nkey c", true}};
    for (const auto& [steps, closes] : kCases) {
        RehearsedPlayer player;
        player.Write("a.q6r", {piece.begin(), piece.end()});
        EXPECT_EQ(player.Play("wait 500\n" + steps + "\nwait 500\nscreen still.png", "a.q6r").status, 0);
        EXPECT_EQ(player.Has("still.png"), !closes) << steps;
    }
}

TEST(DesktopTest, TheCloseBoxLeavesAnOpenMenu) {
    RehearsedPlayer player;
    WriteWaitingPiece(player);
    // The menu is opened as in the first test, but then the close box is used while the menu is
    // waiting for a choice.
    EXPECT_EQ(
        player.Play("wait 500\nhold Alt\ntype  \nlet Alt\nclose\nwait 500\nscreen still.png", "a.q6r").status,
        0);
    EXPECT_FALSE(player.Has("still.png"));
}

TEST(DesktopTest, TheCloseBoxDoesNotWaitForAHeldButton) {
    auto piece = MakeTestPiece(R"(
piece "Held"
    size = 640x480
display "Page"
    text 10,10 130,106 scrolls "1\r2\r3\r4\r5\r6"
navigate "Recent"
    destination = recent_pages
wait "Long"
    time = "1000"
)");
    // The text's scroll bar and the form's caption.
    for (std::string place : {"122,100", "600,12"}) {
        RehearsedPlayer player;
        player.Write("a.q6r", {piece.begin(), piece.end()});
        // The button is pressed and not let go before the steps end. The player still has to come
        // to its end with status 0, though a scroll bar or a caption is being held.
        EXPECT_EQ(player.Play("wait 500\npress " + place + "\nwait 100", "a.q6r").status, 0) << place;
    }
}

TEST(DesktopTest, TheEndOfTheSessionKeepsTheLearnersPlace) {
    // In a wait, under a dialog and in a script that does not end.
    for (std::string statement : {"seen := seen", R"(JumpOutReturn("C:\\LOST.EXE"))",
                                  "repeat while Sessions = 1\n        end repeat"}) {
        PlayedPiece piece(R"(
piece "P"
    resumes
variable seen
calculation "Before"
    script
        seen := seen + 1
calculation "Busy"
    script
        )" + statement + R"(
wait "A while"
    time = "2"
calculation "After"
    script
        Note(Sessions ^ " " ^ seen)
)");
        // The session ends while the statement is at work, so "After" is not reached and the log
        // is empty. The picture would need a player that is still there 5000 later.
        EXPECT_EQ(piece.Play("wait 500\nlogout\nwait 5000\nscreen still.png"), "") << statement;
        EXPECT_FALSE(piece.Has("still.png")) << statement;
        // The second run goes on from the saved place and gets through to the note. "2 1" means
        // the second session with seen still 1: "Before" was not run again, and the variable was
        // kept. The loop ends now because Sessions is no longer 1.
        EXPECT_EQ(piece.Play("wait 5000"), "2 1") << statement;
    }
}

TEST(DesktopTest, WhoeverClosesThePlayerLetsAScriptComeToItsEnd) {
    // A loop that ends in time is allowed to finish and write its note. One without an end is
    // broken off, so its log is empty. SyncWait(100) is cut short, and the script goes on behind
    // it.
    const std::pair<std::string, std::string> kCases[] = {
        {"repeat while SystemSeconds < due\n        end repeat", "kept"},
        {"repeat while TRUE\n        end repeat", ""},
        {"SyncWait(100)", "kept"}};
    for (std::string step : {"close", "key CtrlQ"}) {
        for (const auto& [statement, log] : kCases) {
            PlayedPiece piece(R"(
piece "P"
variable due
wait ""
    time = "0.2"
calculation "Results"
    script
        due := SystemSeconds + 0.8
        SyncPoint(0)
        )" + statement + R"(
        Note("kept")
wait "A while"
    time = "1000"
)");
            // The script starts after 0.2 seconds and its timed loop lasts 0.8, so closing at 600
            // falls into the middle of it. By 3000 the player has to be gone, even from the
            // endless loop.
            const std::string steps = "after 600 " + step + "\nafter 3000 screen still.png\nwait 5000";
            EXPECT_EQ(piece.Play(steps), log) << step << " " << statement;
            EXPECT_FALSE(piece.Has("still.png")) << step << " " << statement;
        }
    }
}

TEST(DesktopTest, WhoeverClosesThePlayerWaitsForNoTransition) {
    for (std::string step : {"close", "key CtrlQ"}) {
        for (std::string effect : {"transition = dissolve", "modlet_transition \"Push Left\""}) {
            PlayedPiece piece(R"(
piece "P"
display "Square"
    rectangle 10,10 90,90 fill blue
    transition = wipe_down
    transition_time = "3"
erase ""
    objects = "Square"
    )" + effect + R"(
    transition_time = "3"
wait "A while"
    time = "1000"
)");
            // At 400 the display's own wipe of three seconds is running and the erase is still to
            // come. The picture at 1500 would succeed if the player waited even for the first of
            // the two.
            piece.Play("after 400 " + step + "\nafter 1500 screen still.png\nwait 5000");
            EXPECT_FALSE(piece.Has("still.png")) << step << " " << effect;
        }
    }
}

TEST(DesktopTest, TheCloseBoxEndsBoxesThatHaveOneButton) {
    TestScreen screen;
    ASSERT_TRUE(RegisterMainWindowClass());
    // The waiting cursor is set so that the arrow seen inside the box must come from the box
    // itself.
    SetCursor(LoadCursor(kCursorWait));
    // ShowMessage does not return before the box is answered, so the answer has to be arranged
    // beforehand. The close box then counts as the single button, number 1.
    screen.Then([] {
        EXPECT_EQ(GetCursor(), LoadCursor(kCursorArrow));
        PutInput(CloseBox());
    });
    EXPECT_EQ(ShowMessage(15, 1, "a", "b"), 1);
    // The fatal box gives no result to compare; the test passes this point if the box closes at
    // all.
    screen.AtNextLook(CloseBox());
    ShowFatalBox("Internal Error", "here");
}

TEST(DesktopTest, AUserFolderThatCannotBeMadeIsNamed) {
    RehearsedPlayer player;
    WriteWaitingPiece(player);
    std::filesystem::remove_all(player.Path("c"));
    // A file under the folder's name keeps the folder from being made, where a missing folder
    // alone could simply be created.
    player.Write("c", "a file in its place");
    EXPECT_THAT(player.Play("wait 500", "a.q6r").output, HasSubstr("/c cannot be made"));
}

}  // namespace
}  // namespace player
