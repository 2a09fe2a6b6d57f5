// Presses on the scroll bar, in a window that does not lie at the screen's corner.
#include "player/text/editing/scroll_bar.h"

#include <gmock/gmock.h>

#include "player/display/objects/screen_pass.h"
#include "tests/platform/window_fixture.h"

using namespace player;
using namespace platform;
using testing::ElementsAre;

namespace {

class ScrollBarTest : public WindowTest {
 protected:
    ScrollBarTest() { ScreenAttachWindow(Make({100, 50, 200, 200})); }
    ~ScrollBarTest() override {
        ScreenDetachWindow();
        SetScrollBarStyle(ScrollBarStyle::kNew);
    }

    // Presses at that height and moves to the other, then lets go at the given number of changes. The positions told.
    static std::vector<int> Hold(int pressAt, int moveTo, size_t changes, int height = 147) {
        ScrollBar bar;
        bar.rect = {0, 0, kScrollBarWidth, height};
        bar.SetRange({1000, 100, 5, 30});
        bar.SetPosition(500);
        auto onScreen = [](int y) { return ClientToScreen(ScreenWindow(), {8, y}); };
        Pointer(InputEvent::kButtonDown, onScreen(pressAt));
        Run();
        Pointer(InputEvent::kPointerMove, onScreen(moveTo));
        if (changes == 0) Pointer(InputEvent::kButtonUp, onScreen(moveTo));
        std::vector<int> positions;
        EXPECT_TRUE(bar.Track({8, pressAt}, [&] {
            positions.push_back(bar.position());
            if (positions.size() == changes) Pointer(InputEvent::kButtonUp, onScreen(moveTo));
        }));
        Run();
        return positions;
    }
};

TEST_F(ScrollBarTest, ArrowsAndPagesRepeat) {
    EXPECT_THAT(Hold(5, 5, 3), ElementsAre(488, 476, 464, 464));  // the last: the arrow comes up again
    EXPECT_THAT(Hold(120, 120, 2), ElementsAre(600, 700));
    EXPECT_THAT(Hold(30, 30, 2), ElementsAre(400, 300));
    SetScrollBarStyle(ScrollBarStyle::kOld);
    EXPECT_THAT(Hold(146, 135, 3), ElementsAre(530, 530, 525, 525));
}

TEST_F(ScrollBarTest, TheThumbFollowsThePointer) {
    EXPECT_THAT(Hold(70, 45, 1), ElementsAre(250));
    EXPECT_THAT(Hold(70, 190, 1), ElementsAre(1000));
    EXPECT_THAT(Hold(20, 40, 0, 47), ElementsAre());  // no room to move
}

}  // namespace
