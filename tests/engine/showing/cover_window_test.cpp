/*
 * Sends the same click before, during and after the life of a cover window, to show that the cover
 * swallows clicks for the window beneath while the screen's picture and the active window stay as
 * they were.
 */
#include "player/engine/showing/cover_window.h"

#include "platform/windows/screen.h"
#include "tests/platform/window_fixture.h"

using namespace platform;

namespace {

class CoverWindow : public WindowTest {};

TEST_F(CoverWindow, KeepsClicksFromWhatItCoversAndIsNotSeen) {
    const WindowId window = Make({100, 50, 60, 40});
    SetActiveWindow(window);
    Run();
    const std::vector<MessageNumber> presses = {kWmLButtonDown};
    Click({120, 70});
    Run();
    EXPECT_EQ(Told(window, presses), presses);
    Canvas(ScreenSurface()).FillRect({110, 60, 120, 70}, kBlack);

    const WindowId cover = player::CreateCoverWindow(window);
    // The cover reaches one pixel past the window at the right and bottom: 100 + 60 + 1 = 161 and
    // 50 + 40 + 1 = 91.
    EXPECT_EQ(GetWindowRect(cover), Rect(100, 50, 161, 91));
    EXPECT_EQ(GetActiveWindow(), window);
    Run();
    Click({120, 70});
    Run();
    EXPECT_EQ(Told(window, presses), std::vector<MessageNumber>());
    EXPECT_EQ(ScreenSurface().ColorAt(115, 65), kBlack);
    EXPECT_EQ(GetActiveWindow(), window);

    DestroyWindow(cover);
    Click({120, 70});
    Run();
    EXPECT_EQ(Told(window, presses), presses);
}

}  // namespace
