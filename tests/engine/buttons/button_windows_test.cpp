/*
 * Checks the two button window classes by sending mouse messages straight to a button and reading
 * what reaches its parent. The fixture's handler appends each command message to one string, as
 * its first parameter, a colon and the notification. Click empties that string as it returns it,
 * so an expectation sees only its own click. Looks are read as pixel colours off the screen after
 * Run.
 */
#include "player/engine/buttons/button_windows.h"

#include "platform/windows/screen.h"
#include "tests/platform/window_fixture.h"

namespace player {
namespace {

using namespace platform;

class ButtonWindows : public WindowTest {
 protected:
    ButtonWindows() {
        RegisterBmpButtonClass();
        RegisterCustomButtonClass();
        Handle(parent, [this](MessageNumber message, WParam id, LParam lParam) -> std::optional<LResult> {
            if (message == kWmCommand)
                told += std::to_string(id) + ":" + std::to_string(NotificationOf(lParam)) + " ";
            return std::nullopt;
        });
    }
    WindowId Button(std::string_view windowClass, uint32_t style, int id) {
        // Button 1 spans x 50 to 90, so a release at 45 in its own coordinates is 5 pixels past
        // its right edge.
        return CreateWindow(windowClass, "", kWsChild | kWsVisible | style, {id * 50, 0, 40, 20}, parent, id,
                            0);
    }
    std::string Click(WindowId button, int releaseX = 5) {
        SendMessage(button, kWmLButtonDown, 0, MakeLParam(5, 5));
        SendMessage(button, kWmLButtonUp, 0, MakeLParam(releaseX, 5));
        Run();
        return std::exchange(told, "");
    }

    WindowId parent = Make({0, 0, 300, 100});
    std::string told;
};

TEST_F(ButtonWindows, PlainPictureButtonTellsOfAReleaseInside) {
    WindowId button = Button(kBmpButtonClass, 0, 1);
    EXPECT_EQ(Click(button), "1:0 ");
    EXPECT_EQ(Click(button, 45), "");
    EXPECT_EQ(SendMessage(button, kBmpGetDown, 0, 0), 0);
    EXPECT_EQ(GetCapture(), kNoWindow);

    // Samples two neighbouring pixels of button 1: both are coloured while it is enabled, but only
    // one when it is disabled.
    auto faces = [] {
        return (ScreenSurface().ColorAt(60, 10) != kWhite) + (ScreenSurface().ColorAt(61, 10) != kWhite);
    };
    EXPECT_EQ(faces(), 2);
    EnableWindow(button, false);
    Run();
    EXPECT_EQ(faces(), 1);
}

TEST_F(ButtonWindows, OneOfAGroupStaysDown) {
    const WindowId buttons[] = {Button(kBmpButtonClass, kBmpStaysDown | kWsGroup, 1),
                                Button(kBmpButtonClass, kBmpStaysDown, 2),
                                Button(kBmpButtonClass, kBmpStaysDown | kWsGroup, 3)};
    // Clicks the third, first, second and second again. The third starts a group of its own and
    // stays down; the second releases the first, and clicking it again does not raise it: "011".
    for (int i : {2, 0, 1, 1}) EXPECT_EQ(Click(buttons[i]), std::to_string(i + 1) + ":0 ");
    std::string down;
    for (WindowId button : buttons) down += std::to_string(SendMessage(button, kBmpGetCheck, 0, 0));
    EXPECT_EQ(down, "011");
}

TEST_F(ButtonWindows, DrawnButtonReportsAsItsStyleSays) {
    WindowId plain = Button(kCustomButtonClass, 0, 1);
    EXPECT_EQ(Click(plain), "0:1 ");
    EXPECT_EQ(Click(plain, 45), "");
    EXPECT_EQ(Click(Button(kCustomButtonClass, kCustomReportsMouse, 2)), "0:2 0:4 0:1 ");
    // The same outside release that told nothing above does not matter here, since the press has
    // already reported.
    EXPECT_EQ(Click(Button(kCustomButtonClass, kCustomClicksAtPress, 3), 45), "0:1 ");

    SendMessage(plain, kCustomSetNumber, 6, 0);
    auto topEdgeIn = [&](WParam state) {
        SendMessage(plain, kCustomSetState, state, 0);
        Run();
        return ScreenSurface().ColorAt(70, 0);
    };
    EXPECT_EQ(topEdgeIn(2), kBlack);
    EXPECT_EQ(topEdgeIn(4000), kWhite);
    EnableWindow(plain, false);
    EXPECT_EQ(topEdgeIn(2), kWhite);
}

}  // namespace
}  // namespace player
