/*
 * Checks the progress bar, the dialog around it and the wait cursor. Time comes from a rehearsal
 * clock that the tests push forward, so delays can be checked without real waiting. The bar is
 * judged by its pixels, the dialog by what its functions return, and the cursor by comparing it
 * with loaded ones. One dialog can be open at a time, so tests that open one also close it or let
 * the program's end do so.
 */
#include "player/ui/progress.h"

#include <gtest/gtest.h>

#include "platform/controls/dialogs.h"
#include "platform/system/clock.h"
#include "platform/windows/cursors.h"
#include "player/ui/progress_bar.h"
#include "tests/platform/test_screen.h"

namespace player {
namespace {

using namespace platform;

class ProgressTest : public testing::Test {
 protected:
    ProgressTest() {
        StartRehearsalClock(5000);
        RegisterProgressClass();
    }
    TestScreen screen;
};

// How much of the bar is filled, in percent.
int FilledPercent(WindowId bar) {
    Canvas canvas = WindowCanvas(bar);
    // The frame of 2 pixels is left out. A bar 204 wide then has 200 columns, two for each
    // percent.
    Rect inside = GetClientRect(bar).Inset(2, 2);
    int filled = 0;
    for (int x = inside.left; x < inside.right; ++x)
        filled += canvas.PixelAt(x, inside.top) == Rgb(0, 0, 255);
    return filled * 100 / inside.width();
}

TEST_F(ProgressTest, TheBarShowsItsShareOfAnyRange) {
    WindowId bar =
        CreateWindow(kProgressBarClass, "", kWsPopup | kWsVisible, {10, 10, 204, 20}, kNoWindow, 0, 0);
    auto setRange = [bar](int32_t minimum, int32_t maximum) {
        ProgressRange range{minimum, maximum};
        // The bar gets the address of a local range. That works because SendMessage returns after
        // the message has been handled.
        SendMessage(bar, kBarSetRange, 0, reinterpret_cast<LParam>(&range));
    };
    setRange(100, 200);
    EXPECT_EQ(FilledPercent(bar), 0);
    SendMessage(bar, kBarSetPosition, 0, 150);
    EXPECT_EQ(FilledPercent(bar), 50);
    // Half of 100 to 200 becomes half of the new range, 1,000,000,000. Adding 500,000,000 then
    // gives three quarters.
    setRange(0, 2'000'000'000);
    EXPECT_EQ(FilledPercent(bar), 50) << "the position keeps its share";
    SendMessage(bar, kBarAdvance, 0, 500'000'000);
    EXPECT_EQ(FilledPercent(bar), 75);
    // A position below the range counts as its start, and a range without length, as below, shows
    // a full bar.
    SendMessage(bar, kBarSetPosition, 0, -5);
    EXPECT_EQ(FilledPercent(bar), 0);
    setRange(7, 7);
    EXPECT_EQ(FilledPercent(bar), 100);
}

TEST_F(ProgressTest, OneDialogAtATimeStaysLongEnoughToBeRead) {
    uint32_t opened = ClockMs();
    ASSERT_TRUE(ShowProgressDialog("Reading", 0, 10, true, ProgressForm::kPlayer));
    EXPECT_FALSE(ShowProgressDialog("Again", 0, 10, true, ProgressForm::kPlayer));
    AdvanceRehearsalClock(100);
    CloseProgressDialog();
    // The clock was moved by 100 ms only. Closing waits out the rest, so that the dialog has been
    // up for about 300 ms.
    EXPECT_NEAR(ClockMs() - opened, 300, 20);
    EXPECT_TRUE(ShowProgressDialog("Later", 0, 10, true, ProgressForm::kPlayer));
    CloseProgressDialog();
}

TEST_F(ProgressTest, StopIsToldOnce) {
    ASSERT_TRUE(ShowProgressDialog("Reading", 0, 10, true, ProgressForm::kPlugins));
    EXPECT_FALSE(PumpProgressMessages());
    // The click only puts input in the queue. The next pump handles it and reports the stop, and
    // the one after that reports nothing new.
    TestScreen::Click(TestScreen::MiddleOf(GetDlgItem(GetActiveWindow(), kIdCancel)));
    EXPECT_TRUE(PumpProgressMessages());
    EXPECT_FALSE(PumpProgressMessages());
    CloseProgressDialog();
}

// Closing the main window takes the dialog with it. A pump after that answers true, so that a loop
// still at work stops.
TEST_F(ProgressTest, OneThatWasLeftOpenClosesWithTheProgram) {
    RegisterClass({"any", DefWindowProc, 0, 0, 0, kColorWindow});
    const WindowId main = CreateWindow("any", "", kWsPopup | kWsVisible, {0, 0, 99, 99}, kNoWindow, 0, 0);
    SetMainWindow(main);
    SetActiveWindow(main);
    ASSERT_TRUE(ShowProgressDialog("Reading", 0, 10, true, ProgressForm::kPlugins));
    InputEvent close;
    close.kind = InputEvent::kCloseBox;
    PutInput(close);
    screen.Run();
    EXPECT_FALSE(IsWindow(main));
    EXPECT_TRUE(PumpProgressMessages()) << "should the operation go on after all";
}

TEST_F(ProgressTest, TheWaitCursorComesOnlyInALongWait) {
    auto isShown = [](int number) { return GetCursor() == LoadCursor(number); };
    auto wait = [](uint32_t milliseconds) {
        AdvanceRehearsalClock(milliseconds);
        AnimateWaitCursor();
    };
    // Waits are nested: two begins need two ends before the arrow returns.
    BeginWaitCursor();
    BeginWaitCursor();
    // After 1400 ms there is still the arrow, and after 1600 the first picture. From then on a
    // picture changes after 510 ms, and 104 is followed by 101.
    wait(1400);
    EXPECT_TRUE(isShown(kCursorArrow));
    wait(200);
    EXPECT_TRUE(isShown(101));
    for (int next : {102, 103, 104, 101}) {
        wait(510);
        EXPECT_TRUE(isShown(next)) << next;
    }
    EndWaitCursor();
    EXPECT_TRUE(isShown(101)) << "the outer wait goes on";
    EndWaitCursor();
    EXPECT_TRUE(isShown(kCursorArrow));
}

}  // namespace
}  // namespace player
