// The main window as the frame of a piece: where the author's settings put it.
#include "player/display/presentation_window.h"

#include "platform/windows/screen.h"
#include "player/shell/main_window.h"
#include "player/shell/piece_host.h"
#include "player/store/files/file_spec.h"
#include "player/store/pieces/piece_file.h"
#include "tests/platform/test_screen.h"
#include "tests/store/test_pieces.h"

namespace player {
namespace {

using namespace platform;

constexpr const char* kKeepCaption = "    caption\n";

class PresentationTest : public testing::Test {
 protected:
    // The screen member is constructed before this body runs, so there is one by the time the
    // window class is registered and the host set up.
    PresentationTest() {
        RegisterMainWindowClass();
        InitPieceHost();
    }
    // The settings become further lines of the root icon, so each has to be indented and end with
    // a line break. The last piece is closed before its file is written over, as every call uses
    // the same path. A failed ASSERT leaves only this function, and the test goes on.
    void Open(const std::string& settings, unsigned flags = 0) {
        ClosePiece();
        ASSERT_EQ(ReplaceFile("C:\\X.Q6R", MakeTestPiece("piece \"Harbour\"\n" + settings)),
                  FileError::kNone);
        ASSERT_EQ(OpenPieceFile(FileSpec("C:\\X.Q6R"), nullptr, flags), ErrorCode::kOk);
    }
    // GetClientRect starts at 0,0, so the rectangle is moved by the place of that corner on the
    // screen to be comparable with the cases.
    static Rect Client() {
        Point corner = ClientToScreen(GetMainWindow(), {});
        return GetClientRect(GetMainWindow()).Offset(corner.x, corner.y);
    }

    TestScreen screen;
};

TEST_F(PresentationTest, TheAuthorsSettingsPlaceIt) {
    const std::string caption = kKeepCaption;
    // Centred, 512 x 342 leaves (640 - 512) / 2 = 64 at the left and (480 - 342) / 2 = 69 above. A
    // window placed at 10,20 has its client area one pixel further in, at 11,21. A caption takes
    // 19 more: 40 + 1 + 19 = 60. In the centred case the caption is cut from the piece's own
    // height, so the top moves from 69 to 88 and the bottom stays at 411. The width of -400 counts
    // as 400.
    const struct {
        std::string settings;
        Rect client;  // on the screen of 640 x 480
        bool caption;
    } kCases[] = {
        {"    size = 512x342\n", {64, 69, 576, 411}, false},
        {"    size = 512x342\n    window = i16 10 20 0 0\n", {11, 21, 523, 363}, false},
        {"    size = 512x342\n    window = i16 10 20 0 0\n    centred\n", {64, 69, 576, 411}, false},
        {"    size = screen\n", {0, 0, 640, 480}, false},
        {"    size = 640x480\n    window = i16 30 40 0 0\n", {0, 0, 640, 480}, false},
        {"    size = screen\n" + caption, {0, 19, 640, 480}, true},
        {"    size = own\n    window = i16 30 40 -400 200\n" + caption, {31, 60, 431, 260}, true},
        {"    size = 512x342\n" + caption, {64, 88, 576, 411}, true},
    };
    for (const auto& expected : kCases) {
        Open(expected.settings);
        Rect client = Client();
        EXPECT_EQ(client, expected.client) << expected.settings << client.left << ' ' << client.top << ' '
                                           << client.right << ' ' << client.bottom;
        // The whole mask is compared, because a caption style may consist of several bits, as
        // WS_CAPTION does in Windows, and a mere border would then pass for a caption.
        EXPECT_EQ((GetWindowStyle(GetMainWindow()) & kWsCaption) == kWsCaption, expected.caption)
            << expected.settings;
        EXPECT_EQ(GetWindowText(GetMainWindow()), "Harbour");
    }
}

TEST_F(PresentationTest, TheScreenGrowsToHoldThePieceUnlessItsSizeIsSet) {
    const std::string own = "    size = own\n    window = i16 ", caption = kKeepCaption;
    // Where the screen grows, it ends with the window's border: placed at 256,213 the client area
    // begins at 257,214, and 257 + 512 + 1 = 770 and 214 + 342 + 1 = 557. A window slightly beyond
    // the upper left corner is pulled in, one at -1000 is left where its author put it.
    const struct {
        std::string settings;
        Point client;
        Size screen;
    } kCases[] = {
        {"    size = 800x600\n", {0, 0}, {800, 600}},
        {"    size = 800x600\n    window = i16 30 40 0 0\n    menu_bar\n", {0, 1}, {800, 600}},
        {"    size = 512x342\n    window = i16 256 213 0 0\n", {257, 214}, {770, 557}},
        {own + "0 0 640 480\n", {1, 1}, {640, 480}},
        {own + "192 144 640 480\n", {193, 145}, {834, 626}},
        {own + "700 500 400 300\n" + caption, {701, 520}, {1102, 821}},
        {own + "50 50 760 540\n    centred\n", {0, 0}, {760, 540}},
        {own + "-50 -40 400 300\n" + caption, {0, 19}, {640, 480}},
        {own + "-1000 -1000 400 300\n", {-999, -999}, {640, 480}},
    };
    for (const auto& expected : kCases) {
        // Without this a case would begin on the screen that the one before had enlarged.
        ResizeScreen({640, 480});
        Open(expected.settings);
        EXPECT_EQ(Client().origin(), expected.client) << expected.settings;
        EXPECT_EQ(ScreenSurface().bounds(), Rect(0, 0, expected.screen.width, expected.screen.height))
            << expected.settings << ScreenSurface().width() << ' ' << ScreenSurface().height();
    }
    // Comes after the loop, since the cases there count on a screen that grows. With a size set,
    // even a larger piece leaves it at 700 x 500.
    SetScreenSize("700x500");
    Open("    size = 800x600\n");
    EXPECT_EQ(ScreenSurface().bounds(), Rect(0, 0, 700, 500));
}

TEST_F(PresentationTest, TheNextPieceIsHeldWhereTheLastOneStood) {
    const std::string own = "    size = own\n    centred\n    window = i16 0 0 ";
    Open(own + "300 200\n");
    const Point corner = GetWindowRect(GetMainWindow()).origin();
    // The larger window keeps the upper left corner of the smaller one, and it is the screen that
    // gives way: it ends exactly at the window's right and lower edge.
    Open(own + "760 540\n", kKeepWindowPlace);
    EXPECT_EQ(GetWindowRect(GetMainWindow()).origin(), corner);
    EXPECT_EQ(GetWindowRect(GetMainWindow()).right, ScreenSurface().width());
    EXPECT_EQ(GetWindowRect(GetMainWindow()).bottom, ScreenSurface().height());

    Open("    size = 1024x768\n");
    Open(std::string("    size = 640x480\n") + kKeepCaption, kKeepWindowPlace);
    EXPECT_EQ(Client().origin(), Point(0, 19)) << "its caption can be reached";

    // The two zeros are no size, as kSwpNoSize leaves the size alone. At 3000,3000 the window lies
    // outside the screen, which is still 1024 x 768 from the piece above, so the next one is
    // centred at 362,284 and the old place is dropped.
    SetWindowPos(GetMainWindow(), kInsertAtTop, {3000, 3000, 0, 0}, kSwpNoSize);
    Open(own + "300 200\n", kKeepWindowPlace);
    EXPECT_EQ(Client().origin(), Point((1024 - 300) / 2, (768 - 200) / 2)) << "not out of sight";
}

TEST_F(PresentationTest, AMovedWindowStaysWhenTheNextPieceIsAsLarge) {
    Open(kKeepCaption);
    SetWindowPos(GetMainWindow(), kInsertAtTop, {5, 6, 0, 0}, kSwpNoSize);
    Open(kKeepCaption, kKeepWindowPlace);
    EXPECT_EQ(GetWindowRect(GetMainWindow()).origin(), Point(5, 6));
    // The client area stays where it was under the caption: 5 + 1 = 6 and 6 + 1 + 19 = 26. The
    // second opening starts from a window without caption; if the caption's height were added
    // again, the client area would slide down to 45.
    Open("", kKeepWindowPlace);
    Open("", kKeepWindowPlace);
    EXPECT_EQ(Client().origin(), Point(6, 26)) << "the same without a caption, twice";
    Open(kKeepCaption);
    EXPECT_NE(GetWindowRect(GetMainWindow()).origin(), Point(5, 6));
}

TEST_F(PresentationTest, APieceThatOpensInAMinimisedWindowIsSeenWhole) {
    Open(kKeepCaption);
    // The place of a minimised window is no place for a piece, so the flag to keep it must have no
    // effect here.
    SendMessage(GetMainWindow(), kWmSysCommand, kScMinimize, 0);
    Open("    size = 800x600\n", kKeepWindowPlace);
    EXPECT_EQ(Client(), Rect(0, 0, 800, 600));
}

}  // namespace
}  // namespace player
