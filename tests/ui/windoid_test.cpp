/*
 * Checks the small tool windows with a thin caption that float over the main window. The fixture
 * registers a class with the windoid's procedure and an owner, and Open shows a tool without
 * activating it. Tests then send clicks or a switch of program through the screen's input and run
 * the queue. Results are read from visibility, frame insets and the pixels of the caption.
 */
#include "player/ui/windoid.h"

#include <gtest/gtest.h>

#include "player/ui/player_window.h"
#include "tests/platform/test_screen.h"

namespace player {
namespace {

using namespace platform;

class WindoidTest : public testing::Test {
 protected:
    WindoidTest() {
        RegisterClass({"main", DefWindowProc, 0, 0, 0, kColorWindow});
        RegisterClass({"tool", WindoidWndProc, 0, 0, 0, kColorWindow});
        owner = CreateWindow("main", "Main", kWsCaption | kWsSysMenu | kWsVisible, {20, 20, 500, 400},
                             kNoWindow, 0, 0);
        SetMainWindow(owner);
        SetActiveWindow(owner);
    }
    // Shown without activation, so that the owner stays the active window, and run once so that it
    // is painted.
    WindowId Open(std::string_view title, uint32_t style = 0) {
        WindowId window = CreateWindow("tool", title, kWsPopup | style, {100, 100, 120, 60}, owner, 0, 0);
        ShowWindow(window, Show::kShowNoActivate);
        screen.Run();
        return window;
    }
    void SwitchProgram(bool toUs) {
        InputEvent event;
        event.kind = toUs ? InputEvent::kActivate : InputEvent::kDeactivate;
        PutInput(event);
        screen.Run();
    }
    // In screen coordinates, 5 pixels in from the window's corner.
    static Point CloseBox(WindowId window) { return GetWindowRect(window).origin() + Point(5, 5); }

    TestScreen screen;
    WindowId owner;
};

TEST_F(WindoidTest, TheClientAreaLiesBelowTheThinCaption) {
    WindowId plain = Open("Tool");
    int height = WindoidCaptionHeight();
    // The rectangle holds four widths, not a place: left, top, right and bottom.
    EXPECT_EQ(GetFrameInsets(plain), Rect(1, height, 1, 1));
    // The caption height includes a border line of 1 pixel. A thick frame puts its 4 pixels in
    // place of that line, hence the minus 1.
    EXPECT_EQ(GetFrameInsets(Open("Tool", kWsThickFrame)), Rect(4, 4 + height - 1, 4, 4));
}

TEST_F(WindoidTest, OnlyAReleaseInsideTheCloseBoxHidesIt) {
    WindowId window = Open("Tool");
    screen.Press(CloseBox(window));
    // The tool covers 100 to 220 across and 100 to 160 down, so 300,300 is outside it and the
    // press comes to nothing.
    screen.Release({300, 300});
    screen.Run();
    EXPECT_TRUE(IsWindowVisible(window));

    screen.Click(CloseBox(window));
    screen.Run();
    EXPECT_FALSE(IsWindowVisible(window));
}

// The tool is hidden when another program comes to the front and shown again on return, without
// being opened anew.
TEST_F(WindoidTest, GoesAndComesWithTheProgram) {
    WindowId window = Open("Tool");
    SwitchProgram(false);
    EXPECT_FALSE(IsWindowVisible(window));
    SwitchProgram(true);
    EXPECT_TRUE(IsWindowVisible(window));
}

TEST_F(WindoidTest, ATitleTooLongForItsCaptionStaysInside) {
    WindowId window = Open("A title that is much too long for such a small windoid");
    // Counts pixels in the colour of the caption text between two columns. The first and last rows
    // are left out.
    auto captionInk = [&](int from, int to) {
        Canvas canvas = WholeWindowCanvas(window);
        int ink = 0;
        for (int x = from; x < to; ++x) {
            for (int y = 1; y < WindoidCaptionHeight() - 1; ++y) {
                ink += canvas.PixelAt(x, y) == GetSysColor(kColorCaptionText);
            }
        }
        return ink;
    };
    EXPECT_GT(captionInk(20, 110), 50);
    // The queue runs after each change of width, so the caption is painted anew before its pixels
    // are counted.
    for (int width : {40, 20}) {
        SetWindowPos(window, kInsertAtTop, {0, 0, width, 60}, kSwpNoMove);  // narrower than "..." in the end
        screen.Run();
    }
    // At a width of 20, column 19 is the border, so the count stops before it. No text may be left
    // beyond the start.
    EXPECT_EQ(captionInk(WindoidCaptionHeight(), 19), 0);
}

}  // namespace
}  // namespace player
