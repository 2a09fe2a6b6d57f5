/*
 * Checks which player window is active and how far tool windows may stray from the main one. The
 * main window and its children share one window procedure that keeps a running count of activation
 * messages. Tests create children, activate or destroy them and compare the active window and that
 * count. The main window must be set first, as tool windows are placed against its client area.
 */
#include "player/ui/player_window.h"

#include <gtest/gtest.h>

#include "tests/platform/test_screen.h"

namespace player {
namespace {

using namespace platform;

// Activations less deactivations, over all windows of the counting class. With one window active
// it should be 1.
int activations = 0;
LResult Count(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kActivatePlayerWindow) activations += wParam != 0 ? 1 : -1;
    return DefWindowProc(window, message, wParam, lParam);
}

class PlayerWindowTest : public testing::Test {
 protected:
    PlayerWindowTest() {
        activations = 0;
        RegisterClass({"counting", Count, 0, 0, 0, kColorWindow});
        // Its client area is 300 x 200, with 100 and 50 pixels of the screen to its left and top.
        Rect frame = AdjustWindowRect({100, 50, 400, 250}, kWsCaption, false);
        // AdjustWindowRect gives edges, while CreateWindow wants a corner with width and height.
        main = CreateWindow("counting", "Main", kWsCaption | kWsVisible,
                            {frame.left, frame.top, frame.width(), frame.height()}, kNoWindow, 0, 0);
        SetMainWindow(main);
    }
    WindowId AddChild() {
        return CreateWindow("counting", "", kWsChild | kWsVisible, {10, 10, 50, 50}, main, 1, 0);
    }

    TestScreen screen;
    WindowId main;
};

TEST_F(PlayerWindowTest, WhenTheActiveOneGoesTheTopmostChildTakesItsPlace) {
    WindowId below = AddChild();
    WindowId active = AddChild();
    BringWindowToTop(active);
    ActivatePlayerWindow(active, true);
    EXPECT_EQ(ActivePlayerWindow(), active);
    EXPECT_EQ(GetFocus(), active);

    // The count goes 1 for the first window, 0 when it is told to stop, and 1 again for the child
    // that takes over.
    DestroyTrackedWindow(active);
    EXPECT_EQ(ActivePlayerWindow(), below);
    EXPECT_EQ(activations, 1) << "one was told that it is active no more";
    DestroyTrackedWindow(below);
    EXPECT_EQ(ActivePlayerWindow(), kNoWindow);
}

// The rectangles are relative to the 300 x 200 client area and keep their size. At least 6 pixels
// stay within it: 900 becomes 300 - 6 = 294, and a width of 40 beyond the left edge ends up at 6 -
// 40 = -34. The top never goes above 0.
TEST_F(PlayerWindowTest, ToolWindowsStayWithinReachOfTheMainWindow) {
    const struct {
        Rect rect;
        bool alsoOnScreen;
        Rect kept;
    } kCases[] = {
        {{20, 30, 60, 50}, false, {20, 30, 60, 50}},        {{20, 500, 60, 520}, false, {20, 194, 60, 214}},
        {{-90, -10, -50, 10}, false, {-34, 0, 6, 20}},      {{900, 20, 940, 40}, false, {294, 20, 334, 40}},
        {{900, 600, 940, 620}, true, {294, 194, 334, 214}},
    };
    for (const auto& expected : kCases) {
        EXPECT_EQ(KeepRectNearMainClient(expected.rect, expected.alsoOnScreen), expected.kept)
            << expected.rect.left << ',' << expected.rect.top;
    }
}

}  // namespace
}  // namespace player
