/*
 * Checks which cursor the player shows, whether a script chose it, a piece brought it along, or
 * the area under the pointer has its own. Most tests run a piece inside the test process, drive it
 * with keys or direct calls, and then read the current cursor, which is shared state that each
 * step inherits from the one before. The last test plays the real program instead and compares its
 * pictures over two sessions.
 */
#include "player/engine/buttons/cursors.h"

#include <gtest/gtest.h>

#include "platform/windows/cursors.h"
#include "player/engine/responses/cursor_areas.h"
#include "player/engine/responses/keys.h"
#include "tests/engine/piece_run.h"
#include "tests/engine/played_piece.h"

namespace player {
namespace {

using platform::GetCursor;
using platform::LoadCursor;

constexpr int kHand = 121, kThinCross = 123;

std::string KeyDoes(char key, const std::string& script) {
    // The text is indented as a response, so it must follow directly on an interaction or its
    // other responses.
    return std::string("    calculation \"") + key + "\" keypress\n        script\n            " + script +
           "\n";
}

void Press(PieceRun& run, char key) {
    PostKey(static_cast<KeyCode>(key));
    // Posting only queues the key; the piece has to run on for a moment before the cursor can be
    // read.
    run.Wait(20);
}

TEST(Cursors, ScriptsChooseAndHideThePiecesCursor) {
    PieceRun run("piece \"Cursors\"\ncursor_look \"Dot\" hot 1,2\n    Xo!.\ninteraction \"Keys\"\n" +
                 KeyDoes('a', "SetCursor(51)") + KeyDoes('b', "SetCursor(9)") +
                 KeyDoes('h', "ShowCursor(0)") + KeyDoes('s', "ShowCursor(1)") +
                 KeyDoes('m', "SetCursor(77)"));
    run.Run();
    Press(run, 'a');
    const auto dot = GetCursor();
    ASSERT_TRUE(dot);
    EXPECT_EQ(dot->hotSpot, Point(1, 2));
    std::string bits;
    // Each pixel gives its keep bit and then its flip bit. "Xo!." thus reads 00 for black, 01 for
    // white, 11 for inverting and 10 for leaving the screen as it is.
    for (int x = 0; x < 4; ++x)
        bits += std::to_string(dot->keep.PixelAt(x, 0)) + std::to_string(dot->flip.PixelAt(x, 0));
    EXPECT_EQ(bits, "00011110");
    Press(run, 'm');
    EXPECT_EQ(GetCursor(), dot);  // there is no such one
    Press(run, 'b');
    EXPECT_EQ(GetCursor(), LoadCursor(platform::kCursorArrow));
    // Hiding does not count up: after two calls to hide, a single call to show brings the cursor
    // back.
    Press(run, 'h');
    Press(run, 'h');
    EXPECT_EQ(GetCursor(), nullptr);
    Press(run, 's');
    EXPECT_EQ(GetCursor(), LoadCursor(platform::kCursorArrow));
}

TEST(Cursors, DamagedOnesAreLeftOut) {
    for (const char* data :
         {"i16 0 0 0 32 32 0 zeros 255", "i16 0 0 0 -8 1 0 zeros 8", "i16 0 0 0 8 300 0 zeros 600", "u8 1"}) {
        PieceRun run(std::string("piece \"Damaged\"\nrecord \"C\" type cursors\n    item 1 = ") + data +
                     "\n");
        ShowCursorRef(MakeCursorRef(kPieceSlot, 51));
        EXPECT_EQ(GetCursor(), LoadCursor(platform::kCursorArrow)) << data;
    }
}

TEST(Cursors, AreReadWithAndWithoutTheirFirstWord) {
    for (std::string first : {"7 ", ""}) {
        // After the optional first word come the hot spot 3,1, the size 8 by 2 and a zero, then
        // two rows of each mask. Keep row 7F clears pixel 0; flip row 40 sets only pixel 1 of the
        // second row.
        PieceRun run("piece \"P\"\nrecord \"C\" type cursors\n    item 1 = i16 " + first +
                     "3 1 8 2 0 hex 7F FF 00 40\n");
        ShowCursorRef(MakeCursorRef(kPieceSlot, 51));
        const auto cursor = GetCursor();
        ASSERT_TRUE(cursor);
        EXPECT_EQ(cursor->hotSpot, Point(3, 1)) << first;
        EXPECT_EQ(cursor->keep.PixelAt(0, 0), 0u) << first;
        EXPECT_EQ(cursor->flip.PixelAt(1, 1), 1u) << first;
    }
}

TEST(Cursors, OfABigEndianPieceKeepTheirShape) {
    PieceRun run("piece \"Big\"\n    order big\ncursor_look \"Dot\" hot 1,2\n    Xo!.\n");
    ShowCursorRef(MakeCursorRef(kPieceSlot, 51));
    const auto dot = GetCursor();
    ASSERT_TRUE(dot);
    EXPECT_EQ(dot->hotSpot, Point(1, 2));
    EXPECT_EQ(dot->keep.PixelAt(0, 0), 0u);
    EXPECT_EQ(dot->keep.PixelAt(2, 0), 1u);
}

TEST(Cursors, ButtonsAndAreasHaveTheirOwnInEitherByteOrder) {
    StartButtonConversion();
    for (const char* order : {"", "    order big\n"}) {
        PieceRun run(std::string("piece \"Areas\"\n") + order + R"(
variable live = 1
interaction "Always"
    hot_spot "Cross"
        perpetual
        cursor = 2
        area = 50 0 100 50
        active = "live"
interaction "Ask"
    hot_spot "Text"
        cursor = 1
        area = 0 0 100 100
    button "Hand"
        cursor = 6
        area = 0 60 40 80
)" + KeyDoes('w', "SetCursor(5)") +
                     KeyDoes('o', "live := 0"));
        run.Run();
        auto at = [](int x, int y) {
            UpdateCursorAt(Point(x, y), true, true);
            return GetCursor();
        };
        // "Cross" overlaps "Text" and "Hand" lies within it. The perpetual area wins only while
        // its condition holds, and the button wins over the hot spot around it.
        EXPECT_EQ(at(10, 10), LoadCursor(platform::kCursorIBeam));
        EXPECT_EQ(at(60, 10), LoadCursor(kThinCross));  // the perpetual one wins
        Press(run, 'o');
        EXPECT_EQ(at(60, 10), LoadCursor(platform::kCursorIBeam));
        EXPECT_EQ(at(10, 70), LoadCursor(kHand));
        platform::SetCursor(LoadCursor(platform::kCursorArrow));  // as the window's frame does
        // The pointer has moved by one pixel within the same button, yet the hand must be set
        // again because something else has replaced it.
        EXPECT_EQ(at(10, 71), LoadCursor(kHand));
        Press(run, 'w');
        EXPECT_EQ(GetCursor(), LoadCursor(kHand));  // until the pointer leaves
        CursorReset();
        EXPECT_EQ(GetCursor(), nullptr);
        // Outside all areas the script's choice of 5, made while the button's own cursor was
        // showing, finally takes effect.
        EXPECT_EQ(at(200, 200), LoadCursor(platform::kCursorWait));
    }
}

TEST(Cursors, EnteredAreaShowsItsDisplayUntilThePointerLeavesAlsoInTheNextSession) {
    PlayedPiece piece(R"(
piece "Tips"
    resumes
    size = own
    window = i16 0 0 200 100
variable x = 100
interaction "Look"
    display "Tip" hot_spot
        perpetual
        branch = return
        on_entry
        erased = after_branch
        area = 0 0 50 50
        computed_area
        area_left = "x"
        rectangle 0,60 20,80 fill 0xFF0000
wait "Here"
    ends_by_key
)");
    for (int session = 0; session < 2; ++session) {  // each ends with the pointer inside
        // The area's left edge is computed as 100, so it spans 100 to 150 and x 20 lies outside,
        // although the written area would cover it. Moving on within the area keeps the display.
        piece.Play(
            "wait 50\nshot before.png\nmove 120,20\nwait 50\nmove 121,21\nwait 50\nshot in.png\n"
            "move 20,20\nwait 50\nshot out.png\nmove 120,20\nwait 50\n");
        // In the second round this also shows that the display left standing at the end of the
        // first session is not brought back.
        EXPECT_EQ(piece.Shot("before.png").At(10, 70), 0xFFFFFFu) << session;
        EXPECT_EQ(piece.Shot("in.png").At(10, 70), 0xFF0000u) << session;
        EXPECT_EQ(piece.Shot("out.png").At(10, 70), 0xFFFFFFu) << session;
    }
}

}  // namespace
}  // namespace player
