/*
 * Covers the life of windows: how they are stacked, clipped, framed, activated and destroyed, and
 * how input finds them. Handlers given to Make or Handle see a message first; an empty result lets
 * the usual treatment follow, a value ends it. The fixture notes what windows are told in told_,
 * and Told picks chosen numbers of one window from it, while Run returns just what came through
 * the queue. Pixels are checked on the screen, so a test that expects painting has to call Run
 * first.
 */
#include "platform/windows/long_work.h"
#include "tests/platform/window_fixture.h"

namespace platform {
namespace {

using Numbers = std::vector<MessageNumber>;

class WindowsTest : public WindowTest {
 protected:
    // A handler that fills what is invalid with a colour and counts how often it had to.
    static Handler Painter(WindowId& window, Color color, int& count) {
        // The handler keeps references to the window and the counter, so both must live as long as
        // it may be called. Taking the window by reference also lets it be used for an id that is
        // assigned later.
        return [&window, color, &count](MessageNumber message, WParam, LParam) -> std::optional<LResult> {
            if (message != kWmPaint) return {};
            PaintCanvas paint(window);
            // Fills the whole client area, but the canvas lets through just the invalid part.
            // Pixels outside it keep what they had, and the tests rely on that.
            paint.canvas.FillRect(GetClientRect(window), color);
            ++count;
            return 0;
        };
    }
    static Color At(int x, int y) { return ScreenCanvas().PixelAt(x, y); }
};

constexpr Color kRed = Rgb(255, 0, 0);
constexpr Color kGreen = Rgb(0, 255, 0);

TEST_F(WindowsTest, DrawingStaysInTheVisiblePartAndMovesCopyIt) {
    int redPaints = 0, greenPaints = 0;
    WindowId red = Make({0, 0, 100, 100});
    WindowId green = Make({50, 50, 100, 100});
    Handle(red, Painter(red, kRed, redPaints));
    Handle(green, Painter(green, kGreen, greenPaints));
    Run();
    // Green covers red from (50, 50) on. The black fill therefore stops at 49, and green keeps its
    // colour although red was told to fill everything.
    WindowCanvas(red).FillRect(Rect(0, 0, 100, 100), kBlack);
    EXPECT_EQ(At(49, 50), kBlack);
    EXPECT_EQ(At(50, 50), kGreen);

    redPaints = greenPaints = 0;
    // The pixel lies at (149, 149) on the screen. After the move to (60, 70) it must appear at
    // (159, 169), and green must not have painted: its picture was copied.
    WindowCanvas(green).SetPixel(99, 99, kWhite);
    MoveWindow(green, {60, 70, 100, 100}, true);
    EXPECT_EQ(At(159, 169), kWhite);  // the picture came along
    Run();
    EXPECT_EQ(greenPaints, 0);
    EXPECT_EQ(redPaints, 1);
    // The point (55, 55) was under green and is now free, so red paints it. The point (10, 10) was
    // never covered and stays black, which shows that red did not paint everywhere.
    EXPECT_EQ(At(55, 55), kRed);  // only what came to light was painted
    EXPECT_EQ(At(10, 10), kBlack);
    // Green left this point when its top moved from 50 to 70. Red ends at 100, so the background
    // shows through.
    EXPECT_EQ(At(110, 60), GetSysColor(kColorBackground));

    DestroyWindow(green);
    Run();
    EXPECT_EQ(At(99, 99), kRed);
    EXPECT_EQ(At(120, 120), GetSysColor(kColorBackground));
}

// Without kWsClipChildren the parent paints over its child, which must then paint once more; with
// it, the child is left out and has nothing to do. Either way the child's colour must be on the
// screen in the end.
TEST_F(WindowsTest, ParentsSpareTheirChildrenWhenAskedTo) {
    for (uint32_t style : {0u, kWsClipChildren}) {
        int childPaints = 0, parentPaints = 0;
        WindowId parent = Make({0, 0, 100, 100}, kWsPopup | kWsVisible | style);
        WindowId child = Make({10, 10, 20, 20}, kWsChild | kWsVisible, parent);
        Handle(parent, Painter(parent, kRed, parentPaints));
        Handle(child, Painter(child, kGreen, childPaints));
        Run();
        EXPECT_EQ(At(15, 15), kGreen);
        childPaints = 0;
        InvalidateRect(parent, nullptr, false);
        Run();
        EXPECT_EQ(childPaints, style == 0 ? 1 : 0);
        EXPECT_EQ(At(15, 15), kGreen);
        EXPECT_EQ(At(5, 5), kRed);
        // The area of a hidden child falls back to the parent, which has to paint it even if it
        // otherwise clips its children.
        ShowWindow(child, Show::kHide);
        Run();
        EXPECT_EQ(At(15, 15), kRed);

        WindowId framed = Make({40, 40, 20, 20}, kWsChild | kWsVisible | kWsBorder, parent);
        Run();
        // The parent is painted again around or over the child. The child's frame is not part of
        // its client area, so it has to be restored as well.
        InvalidateRect(parent, nullptr, true);
        Run();
        EXPECT_EQ(At(40, 40), GetSysColor(kColorWindowFrame)) << framed;
        // Takes the children along, hidden ones included, and clears the screen for the next
        // style.
        DestroyWindow(parent);
        EXPECT_FALSE(IsWindow(child));
    }
}

// Procedures that destroy their window, its parent or its neighbours in the midst of anything; the sanitizers
// watch over this test.
TEST_F(WindowsTest, WindowsMayGoWhileTheyAreUsed) {
    const MessageNumber moments[] = {
        kWmNcCreate,  kWmCreate,        kWmSize,      kWmMove,       kWmShowWindow,
        kWmNcPaint,   kWmEraseBkgnd,    kWmActivate,  kWmSetFocus,   kWmPaint,
        kWmKillFocus, kWmNcCalcSize,    kWmDestroy,   kWmNcDestroy,  kWmWindowPosChanged,
        kWmNcHitTest, kWmMouseActivate, kWmSetCursor, kWmLButtonDown};
    // 19 moments with 3 victims each make 57 rounds. In each the child destroys itself, its parent
    // or the owner of its parent the first time it hears the chosen message.
    for (MessageNumber moment : moments) {
        for (int victim = 0; victim < 3; ++victim) {
            WindowId owner = Make({0, 0, 200, 200}, kWsCaption | kWsVisible | kWsSysMenu);
            WindowId parent = Make({0, 0, 100, 100}, kWsPopup | kWsVisible, owner);
            WindowId child = kNoWindow;
            bool done = false;
            child = Make({10, 10, 40, 40}, kWsChild | kWsVisible | kWsBorder, parent, "plain",
                         [&](MessageNumber message, WParam, LParam) -> std::optional<LResult> {
                             if (message != moment || done) return {};
                             // Set before the destruction, which sends messages of its own. The
                             // handler would otherwise start again from within itself.
                             done = true;
                             // Some of the moments come while Make is still at work, when child is
                             // still kNoWindow. The child is therefore looked up as the top window
                             // within its parent.
                             WindowId self = GetTopWindow(parent);
                             DestroyWindow(victim == 0 ? self : victim == 1 ? parent : owner);
                             return {};
                         });
            // From here on any of the three ids may belong to a window that is gone. Focus, clicks
            // and moves are tried all the same and have to cope with it.
            SetFocus(child);
            Run();
            Click({20, 20});
            Run();
            SetFocus(owner);
            MoveWindow(child, {12, 12, 30, 30}, true);
            Run();
            // Removes whatever the round left over. If the owner was the victim this is a second
            // call for the same id. Afterwards no window may remain at the top level.
            DestroyWindow(owner);
            EXPECT_FALSE(IsWindow(child));
            EXPECT_FALSE(IsWindow(parent));
            EXPECT_EQ(GetTopWindow(kNoWindow), kNoWindow);
        }
    }
}

TEST_F(WindowsTest, TellsItsStoryInTheUsualOrder) {
    WindowId first = Make({0, 0, 100, 100}, kWsCaption | kWsVisible);
    const Numbers life = {kWmNcCreate, kWmNcCalcSize, kWmCreate,    kWmSize,    kWmMove,     kWmShowWindow,
                          kWmActivate, kWmSetFocus,   kWmKillFocus, kWmDestroy, kWmNcDestroy};
    // Told reports what has come since it was last asked. The next check on first can therefore
    // name just the two messages that the second window causes.
    EXPECT_EQ(Told(first, life), (Numbers{kWmNcCreate, kWmNcCalcSize, kWmCreate, kWmSize, kWmMove,
                                          kWmShowWindow, kWmActivate, kWmSetFocus}));
    WindowId second = Make({0, 0, 50, 50}, kWsPopup | kWsVisible, first);
    EXPECT_EQ(GetActiveWindow(), second);
    // The owned window becomes active as it is made, so first loses activation and focus. When
    // second is destroyed, both go back to first.
    EXPECT_EQ(Told(first, life), (Numbers{kWmActivate, kWmKillFocus}));
    DestroyWindow(second);
    EXPECT_EQ(GetFocus(), first);
    told_.clear();
    DestroyWindow(first);
    EXPECT_EQ(Told(first, {kWmDestroy, kWmNcDestroy}), (Numbers{kWmDestroy, kWmNcDestroy}));
    EXPECT_NE(Make({0, 0, 1, 1}), first);  // numbers are not used again soon
}

// Side is the width of the frame at left, right and bottom; top includes the caption. With border
// and caption these are 1 and 20, so the client area (50, 60, 150, 120) needs the window (49, 40,
// 151, 121).
TEST_F(WindowsTest, FramesFitAroundTheirClientArea) {
    struct Case {
        uint32_t style;
        int side;
        int top;
    };
    const Case cases[] = {{kWsPopup, 0, 0},
                          {kWsPopup | kWsBorder, 1, 1},
                          {kWsPopup | kWsCaption, 1, 20},
                          {kWsPopup | kWsCaption | kWsThickFrame, 4, 23},
                          {kWsPopup | kWsCaption | 0x80, 4, 23},
                          {kWsPopup | kWsDlgFrame, 4, 4}};
    for (const Case& test : cases) {
        Rect outside = AdjustWindowRect(Rect(50, 60, 150, 120), test.style, false);
        EXPECT_EQ(outside, Rect(50 - test.side, 60 - test.top, 150 + test.side, 120 + test.side));
        // The way back: a window made with the outer size must have its client area exactly where
        // the calculation started, at (50, 60) and 100 by 60 large.
        WindowId window = Make({outside.left, outside.top, outside.width(), outside.height()}, test.style);
        EXPECT_EQ(ClientToScreen(window, {}), Point(50, 60));
        EXPECT_EQ(GetClientRect(window), Rect(0, 0, 100, 60));
    }
}

TEST_F(WindowsTest, OwnedWindowsStayAboveTheirOwner) {
    WindowId owner = Make({0, 0, 100, 100});
    WindowId owned = Make({0, 0, 50, 50}, kWsPopup | kWsVisible, owner);
    WindowId other = Make({0, 0, 80, 80});
    EXPECT_EQ(WindowFromPoint({10, 10}), other);
    // Raising the owner lifts its owned window too, which stays in front of it. The point (70, 70)
    // lies outside the owned window but inside other, so it proves that the owner itself has
    // passed other.
    BringWindowToTop(owner);
    EXPECT_EQ(WindowFromPoint({10, 10}), owned);
    EXPECT_EQ(WindowFromPoint({70, 70}), owner);
    EXPECT_EQ(GetLastActivePopup(owner), owned);
    // Minimizing the owner hides what it owns, and activation goes to the window that is left.
    // Restoring brings back the owned window and the former place.
    ShowWindow(owner, Show::kMinimize);
    EXPECT_FALSE(IsWindowVisible(owned));
    EXPECT_EQ(GetActiveWindow(), other);
    ShowWindow(owner, Show::kRestore);
    EXPECT_TRUE(IsWindowVisible(owned));
    EXPECT_EQ(GetWindowRect(owner), Rect(0, 0, 100, 100));
}

TEST_F(WindowsTest, PressesReachWhoMayHaveThem) {
    WindowId below = Make({0, 0, 100, 100});
    WindowId above = Make({50, 0, 100, 100});
    Run();
    Click({10, 10});
    Run();
    EXPECT_EQ(GetActiveWindow(), below);

    Handle(above, [&](MessageNumber message, WParam, LParam) -> std::optional<LResult> {
        // Refuses activation but not the press. The click at (120, 10), where above lies alone,
        // still delivers its kWmLButtonDown while below stays active.
        if (message == kWmMouseActivate) return kMouseNoActivate;
        return {};
    });
    Click({120, 10});
    Run();
    EXPECT_EQ(GetActiveWindow(), below);
    EXPECT_EQ(Told(above, {kWmLButtonDown}), Numbers{kWmLButtonDown});

    // With the capture, below gets moves that happen over the other window. Its client area begins
    // at (0, 0), so the place in lParam equals the one on the screen.
    SetCapture(below);
    Pointer(InputEvent::kPointerMove, {130, 20});
    Run();
    EXPECT_EQ(told_.back().window, below);
    EXPECT_EQ(told_.back().lParam, MakeLParam(130, 20));
    ReleaseCapture();

    EnableWindow(above, false);
    told_.clear();
    Click({120, 10});
    EXPECT_EQ(Run(), Numbers{});
    // A disabled window gets no button messages, but is still asked for the cursor, once for the
    // press and once for the release.
    EXPECT_EQ(Told(above, {kWmLButtonDown, kWmSetCursor}), (Numbers{kWmSetCursor, kWmSetCursor}));
}

TEST_F(WindowsTest, CaptionsDragAndBoxesAct) {
    WindowId window = Make({100, 100, 200, 100}, kWsSysMenu | kWsMinimizeBox | kWsMaximizeBox | kWsVisible);
    Run();
    // The press on the caption and the move to (190, 125) shift the window by 10 and 15. Its
    // rectangle (100, 100, 300, 200) becomes (110, 115, 310, 215).
    Pointer(InputEvent::kButtonDown, {180, 110});
    Pointer(InputEvent::kPointerMove, {190, 125});
    Pointer(InputEvent::kButtonUp, {190, 125});
    Run();
    EXPECT_EQ(GetWindowRect(window), Rect(110, 115, 310, 215));
    Click({300, 125});  // the maximise box
    Run();
    EXPECT_TRUE(IsMaximized(window));
    // The client area is as wide as the whole screen, so the side frames of a maximized window
    // take nothing away from it.
    EXPECT_EQ(GetClientRect(window).width(), GetSystemMetrics(Metric::kScreenWidth));
    ShowWindow(window, Show::kRestore);
    EXPECT_EQ(GetWindowRect(window), Rect(110, 115, 310, 215));

    SendMessage(window, kWmSysCommand, kScMinimize, 0);
    // The place of the icon is read from the window and not assumed. Two clicks there without any
    // time between them make the double click that restores it.
    Point icon(GetWindowRect(window).left + 20, GetWindowRect(window).top + 10);
    Click(icon);
    Click(icon);
    Run();
    EXPECT_FALSE(IsMinimized(window));
}

// One close event has to pass three nested windows. Question answers the command itself and stays,
// so the event is kept waiting. After question is gone it goes on by itself, closing first dialog
// and then main.
TEST_F(WindowsTest, TheCloseBoxGoesThroughAllDialogsToTheMainWindow) {
    WindowId main = Make({0, 0, 100, 100}, kWsSysMenu | kWsVisible);
    SetMainWindow(main);
    WindowId dialog = Make({0, 0, 50, 50}, kWsPopup | kWsVisible, main);
    WindowId question = Make({0, 0, 40, 40}, kWsPopup | kWsVisible, dialog);
    Handle(question, [](MessageNumber message, WParam, LParam) {
        return message == kWmSysCommand ? std::optional<LResult>(0) : std::nullopt;  // wants an answer
    });
    Handle(dialog, [main](MessageNumber message, WParam, LParam) {
        // Main is disabled while its dialog is open. The dialog enables it again and returns
        // nothing, so that the usual closing follows and the event can then reach main.
        if (message == kWmSysCommand) EnableWindow(main, true);
        return std::optional<LResult>();
    });
    // Both windows behind the question are disabled, as modal dialogs would leave them.
    EnableWindow(main, false);
    EnableWindow(dialog, false);
    Run();
    InputEvent event;
    event.kind = InputEvent::kCloseBox;
    PutInput(event);
    EXPECT_EQ(Run(), std::vector<MessageNumber>{kWmSysCommand});
    EXPECT_TRUE(IsWindow(question) && IsWindow(dialog) && IsWindow(main));
    EXPECT_TRUE(ClosingEventWaits());
    DestroyWindow(question);
    EnableWindow(dialog, true);
    Run();
    EXPECT_FALSE(IsWindow(dialog) || IsWindow(main) || ClosingEventWaits());
}

TEST_F(WindowsTest, AWindowThatMovesItsPixelsLeavesOutWhatLiesOverIt) {
    WindowId window = Make({0, 0, 100, 100});
    Make({40, 0, 20, 20}, kWsPopup | kWsVisible, window);
    Run();
    Canvas canvas = WindowCanvas(window);
    canvas.FillRect({0, 0, 100, 100}, kBlack);
    // Moves the pixels 30 to the left. What lands on (15, 5) comes from (45, 5), which the other
    // window covers; the result must be black and not a piece of that window's picture.
    canvas.Blt({0, 0, 70, 100}, canvas, {30, 0});
    EXPECT_EQ(canvas.PixelAt(15, 5), kBlack);
    // Set directly on the screen at a place nothing covers. The same move carries it from 80 to
    // 50, which shows that visible pixels are really copied.
    ScreenCanvas().SetPixel(80, 50, kWhite);
    canvas.Blt({0, 0, 70, 100}, canvas, {30, 0});
    EXPECT_EQ(canvas.PixelAt(50, 50), kWhite);
}

TEST_F(WindowsTest, TheDesktopsWishesReachTheMainWindow) {
    WindowId main = Make({0, 0, 100, 100}, kWsSysMenu | kWsVisible);
    WindowId dialog = Make({0, 0, 50, 50}, kWsPopup | kWsVisible, main);
    Run();
    // The dialog was active last. With it gone, main is the window that the desktop's activation
    // has to find.
    DestroyWindow(dialog);
    InputEvent event;
    WindowId field = Make({0, 0, 10, 10}, kWsChild | kWsVisible, main);
    SetFocus(field);
    event.kind = InputEvent::kDeactivate;
    // Losing the desktop's attention leaves no window active and none with the focus. On return
    // both come back, the focus to the child field and not merely to main.
    PutInput(event);
    Run();
    EXPECT_EQ(GetActiveWindow(), kNoWindow);
    EXPECT_EQ(GetFocus(), kNoWindow);
    event.kind = InputEvent::kActivate;
    PutInput(event);
    Run();
    EXPECT_EQ(GetActiveWindow(), main);
    EXPECT_EQ(GetFocus(), field);

    told_.clear();
    event.kind = InputEvent::kEndSession;
    PutInput(event);
    Run();
    EXPECT_EQ(told_.back().message, kWmEndSession);
    EXPECT_EQ(told_.back().wParam, 1u);
}

}  // namespace
}  // namespace platform
