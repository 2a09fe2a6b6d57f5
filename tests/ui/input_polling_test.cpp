/*
 * Checks the polls that look for a key during long work without running the message loop. Input is
 * put in the queue of a focused window, a poll is called, and Waits shows what is still there. The
 * polls differ in what they leave behind: one takes its key alone, one takes nothing, and one
 * empties the queue of other input.
 */
#include "player/ui/input_polling.h"

#include <gtest/gtest.h>

#include "tests/platform/test_screen.h"

namespace player {
namespace {

using namespace platform;

class InputPollingTest : public testing::Test {
 protected:
    InputPollingTest() {
        RegisterClass({"any", DefWindowProc, 0, 0, 0, kColorWindow});
        window = CreateWindow("any", "", kWsPopup | kWsVisible, {0, 0, 99, 99}, kNoWindow, 0, 0);
        SetFocus(window);
        screen.Run();
    }
    // Looks without removing, so asking does not change the queue.
    bool Waits(MessageNumber message) {
        Message found;
        return PeekMessage(found, window, message, message, Peek::kKeep);
    }
    TestScreen screen;
    WindowId window;
};

TEST_F(InputPollingTest, EscIsTakenFromBehindWhatKeepsItsTurn) {
    screen.Press({5, 5});
    screen.Key('A', "a");
    EXPECT_FALSE(CheckEscapeKey(window));
    screen.Key(kVkEscape);
    EXPECT_TRUE(CheckEscapeKey(window));
    EXPECT_FALSE(CheckEscapeKey(window));
    EXPECT_TRUE(Waits(kWmLButtonDown));
    EXPECT_TRUE(Waits(kWmKeyDown));
}

TEST_F(InputPollingTest, AWaitIsGivenUpByTheKeyThatQuits) {
    screen.Key('Q', "q");
    EXPECT_FALSE(LearnerGivesUp());
    screen.Key('Q', "", {kVkControl});
    EXPECT_TRUE(LearnerGivesUp());
    EXPECT_TRUE(LearnerGivesUp()) << "it stays for the piece";
}

TEST_F(InputPollingTest, BreakForgetsTheOtherInput) {
    screen.Press({5, 5});
    EXPECT_FALSE(IsBreakKeyPressed());
    InputEvent key;
    key.kind = InputEvent::kKeyDown;
    // Both keys go down and neither comes up, so they are held together when the poll looks.
    // Afterwards not even their own key messages are left.
    for (int held : {kVkControl, kVkCancel}) {
        key.virtualKey = held;
        PutInput(key);
    }
    EXPECT_TRUE(IsBreakKeyPressed());
    EXPECT_FALSE(Waits(kWmLButtonDown));
    EXPECT_FALSE(Waits(kWmKeyDown));
}

}  // namespace
}  // namespace player
