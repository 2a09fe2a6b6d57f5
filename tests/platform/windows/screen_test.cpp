/*
 * Compares two pictures: the screen surface into which windows draw, and the surface that a
 * desktop made for these tests fills when it is presented with changes. StartScreen installs that
 * desktop before any window is made, and ShowScreen passes on what has changed since. The first
 * test looks for things that may appear in the shown picture alone, the second for colours that
 * change without any new drawing.
 */
#include "platform/windows/screen.h"

#include "platform/windows/cursors.h"
#include "platform/windows/input.h"
#include "platform/windows/screen_palette.h"
#include "tests/platform/window_fixture.h"

namespace platform {
namespace {

// Keeps what it is shown, as a real one does.
class WatchingDesktop : public Desktop {
 public:
    explicit WatchingDesktop(Surface& shown) : shown_(shown) {}

    // Copies the changed rectangles and no more. If the screen forgot to report an area, the old
    // pixels would stay in shown_ and a comparison would find them.
    void Present(const Surface& screen, const Region& changed) override {
        for (const Rect& rect : changed.rects()) Canvas(shown_).StretchBlt(rect, screen, rect);
    }
    // The desktop has no events of its own; the tests bring their input through PutInput.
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

// Counts the pixels of the area that differ; right and bottom edges are not included. The area
// must lie within both surfaces, as it is not clipped here.
int Differences(const Surface& a, const Surface& b, const Rect& area) {
    int count = 0;
    for (int y = area.top; y < area.bottom; ++y) {
        for (int x = area.left; x < area.right; ++x) count += a.PixelAt(x, y) != b.PixelAt(x, y);
    }
    return count;
}

// Pointer and caret are laid over the picture on its way to the desktop. The screen surface must
// never hold them, or drawing and copying would pick them up.
TEST_F(WindowTest, PointerAndCaretAreShownButNeverStayOnTheScreen) {
    Surface shown(640, 480, 32);
    StartScreen({640, 480}, std::make_unique<WatchingDesktop>(shown));
    const WindowId window = Make({0, 0, 640, 480});
    Canvas(ScreenSurface()).FillRect(shown.bounds(), Rgb(0, 128, 128));
    // A copy of the screen before pointer and caret appear, used as the measure for both surfaces.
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
        // The strip of 2 by 5 pixels at the pointer's tip has to differ in the shown picture. At
        // (635, 475) it reaches down to 480, the very edge of the screen, and still fits.
        EXPECT_GT(Differences(shown, drawn, {place.x, place.y, place.x + 2, place.y + 5}), 0);
        EXPECT_EQ(Differences(ScreenSurface(), drawn, drawn.bounds()), 0);
    }
    // By now the pointer is in the far corner, so within this area the caret alone may differ, 2
    // by 12 or 24 pixels. Remains of the pointer from (98, 98) would raise the number.
    EXPECT_EQ(Differences(shown, drawn, {0, 0, 600, 400}), 2 * 12);
}

TEST_F(WindowTest, AScreenOf256ColoursChangesWithItsPalette) {
    Surface shown(640, 480, 32);
    StartScreen({640, 480}, std::make_unique<WatchingDesktop>(shown));
    // A depth that is refused leaves the screen as it was, at 32 bits.
    EXPECT_FALSE(ChooseScreenDepth("16"));
    EXPECT_EQ(ScreenSurface().bitsPerPixel(), 32);
    ASSERT_TRUE(ChooseScreenDepth("8"));
    int changes = 0;
    const WindowId window = Make({0, 0, 640, 480}, kWsPopup | kWsVisible, kNoWindow, "plain",
                                 [&](MessageNumber message, WParam, LParam) {
                                     changes += message == kWmPaletteChanged;
                                     return std::nullopt;
                                 });
    constexpr Color kSky = Rgb(10, 20, 200), kSea = Rgb(0, 90, 120), kDusk = Rgb(90, 20, 30);
    // Four colours, with a flag for the first alone: entry 0 may be animated, the other three may
    // not.
    const Palette palette = {{kSky, kSea, kWhite, kDusk}, {kAnimatedEntry}};
    RealizePalette(window, palette, PaletteUse::kKeepsSystemColors);
    // Realizing the same palette again changes no entry, so the window must not hear of it a
    // second time.
    RealizePalette(window, palette, PaletteUse::kKeepsSystemColors);
    EXPECT_EQ(changes, 1);

    Canvas canvas = WindowCanvas(window);
    canvas.FillRect({0, 0, 10, 10}, kSky);
    canvas.FillRect({10, 0, 20, 10}, kSea);
    // This red is not in the palette. It is drawn with the nearest entry there is, and seen as
    // (255, 0, 0).
    canvas.FillRect({20, 0, 30, 10}, Rgb(250, 5, 5));
    // The copy is taken before the animation and never drawn to again. That it turns to kDusk
    // below shows that its pixels are entry numbers, read through the palette of the moment.
    const Surface copy = ScreenSurface();
    // Shows the screen, then reads the middle of each of the three blocks drawn above.
    const auto seen = [&] {
        ShowScreen();
        return std::vector{shown.ColorAt(5, 5), shown.ColorAt(15, 5), shown.ColorAt(25, 5)};
    };
    EXPECT_EQ(seen(), (std::vector{kSky, kSea, Rgb(255, 0, 0)}));
    AnimatePalette(0, std::vector{kDusk, kDusk});
    EXPECT_EQ(seen(), (std::vector{kDusk, kSea, Rgb(255, 0, 0)})) << "only that entry is animated";
    EXPECT_EQ(copy.ColorAt(5, 5), kDusk);
    // Inverting turns entry number n into 255 - n, not the colour into its opposite. Red therefore
    // becomes the colour at the mirrored place, (0, 128, 128), where plain arithmetic on the
    // colour would give (0, 255, 255).
    canvas.InvertRect({20, 0, 30, 10});
    EXPECT_EQ(seen()[2], Rgb(0, 128, 128)) << "the entry at the other end of the table";

    EXPECT_EQ(GetSysColor(kColorBtnFace), Rgb(192, 192, 192));
    // When the palette may take all entries, the grey of button faces has no place left, and
    // GetSysColor answers with white.
    RealizePalette(window, palette, PaletteUse::kTakesAllEntries);
    EXPECT_EQ(GetSysColor(kColorBtnFace), kWhite);
    // A picture taken of the screen has full colours even while the screen itself has 8 bits.
    EXPECT_EQ(ScreenPicture({0, 0, 1, 1}).bitsPerPixel(), 32);
    RealizePalette(window, {}, PaletteUse::kKeepsSystemColors);
}

}  // namespace
}  // namespace platform
