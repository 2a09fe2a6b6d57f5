#include "platform/windows/screen.h"

#include "platform/windows/cursors.h"
#include "platform/windows/input.h"
#include "tests/platform/window_fixture.h"

namespace platform {
namespace {

// Keeps what it is shown, as a real one does.
class WatchingDesktop : public Desktop {
 public:
    explicit WatchingDesktop(Surface& shown) : shown_(shown) {}

    void Present(const Surface& screen, const Region& changed) override {
        for (const Rect& rect : changed.rects()) Canvas(shown_).StretchBlt(rect, screen, rect);
    }
    std::optional<InputEvent> NextEvent() override { return {}; }
    void WaitForEvent(uint32_t) override {}
    bool IsKeyLocked(int) override { return false; }
    void SetTitle(std::string_view) override {}
    std::optional<std::string> ClipboardText() override { return {}; }
    void SetClipboardText(std::string_view) override {}
    void Beep() override {}

 private:
    Surface& shown_;
};

int Differences(const Surface& a, const Surface& b, const Rect& area) {
    int count = 0;
    for (int y = area.top; y < area.bottom; ++y) {
        for (int x = area.left; x < area.right; ++x) count += a.PixelAt(x, y) != b.PixelAt(x, y);
    }
    return count;
}

TEST_F(WindowTest, PointerAndCaretAreShownButNeverStayOnTheScreen) {
    Surface shown(640, 480, 32);
    StartScreen({640, 480}, std::make_unique<WatchingDesktop>(shown));
    const WindowId window = Make({0, 0, 640, 480});
    Canvas(ScreenSurface()).FillRect(shown.bounds(), Rgb(0, 128, 128));
    const Surface drawn = ScreenSurface();
    CreateCaret(window, 2, 12);
    SetCaretPos({100, 100});
    ShowCaret(window);
    SetCursor(LoadCursor(kCursorArrow));

    // Over the caret, then half over the screen's edge.
    for (Point place : {Point(98, 98), Point(635, 475)}) {
        InputEvent move;
        move.kind = InputEvent::kPointerMove;
        move.point = place;
        PutInput(move);
        Message message;
        ASSERT_TRUE(PeekMessage(message, window, kWmMouseMove, kWmMouseMove, Peek::kRemove));
        ShowScreen();
        EXPECT_GT(Differences(shown, drawn, {place.x, place.y, place.x + 2, place.y + 5}), 0);
        EXPECT_EQ(Differences(ScreenSurface(), drawn, drawn.bounds()), 0);
    }
    EXPECT_EQ(Differences(shown, drawn, {0, 0, 600, 400}), 2 * 12);
}

}  // namespace
}  // namespace platform
