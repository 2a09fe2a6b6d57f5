// Buttons as the learner meets them, in the real program.
#include <gtest/gtest.h>

#include "tests/engine/played_piece.h"

namespace {

using platform::Rect;

constexpr uint32_t kFace = 0xC0C0C0, kWhite = 0xFFFFFF;

// The extra text lands directly after the piece's own settings, so an indented line such as "
// order big\n" becomes one more setting, while an unindented one starts a new item. It must bring
// its own line end.
std::string Head(const std::string& more = "") {
    return "piece \"Buttons\"\n    size = own\n    window = i16 0 0 300 200\n    continue_label = text \"Go "
           "on\"\n" +
           more;
}

TEST(Buttons, PushButtonHasItsEdgesUpAndPressed) {
    PlayedPiece piece(Head() + R"(
interaction "Ask"
    map "" button
        definition = 6
        area = 0 0 40 20
)");
    piece.Play("wait 50\nshot up.png\npress 10,10\nshot down.png\nmove 100,100\nshot left.png\n");
    const ShotPicture up = piece.Shot("up.png"), down = piece.Shot("down.png");
    // Each row gives a point of the 40 by 20 button with its colour when up and when pressed. The
    // edges swap: the top row 0 goes from white to black and the bottom row 19 from black to
    // white, while the face at 5,5 keeps its colour.
    const struct {
        int x, y;
        uint32_t up, down;
    } pixels[] = {{20, 0, kWhite, 0},        {20, 1, kFace, 0x808080},  {5, 5, kFace, kFace},
                  {20, 18, 0x808080, kFace}, {38, 10, 0x808080, kFace}, {20, 19, 0x000000, kWhite},
                  {39, 10, 0, kWhite}};
    for (const auto& pixel : pixels) {
        EXPECT_EQ(up.At(pixel.x, pixel.y), pixel.up) << pixel.x << "," << pixel.y;
        EXPECT_EQ(down.At(pixel.x, pixel.y), pixel.down) << pixel.x << "," << pixel.y;
    }
    // The mouse button is still held when the pointer moves off to 100,100, yet the push button
    // must look raised again, pixel for pixel.
    EXPECT_EQ(piece.Shot("left.png"), up);
}

TEST(Buttons, OverLookFollowsADialogThatOpensAndClosesUnderThePointer) {
    PlayedPiece piece(R"(
piece "Dialog"
    size = screen
button_look "Lamp" size 600,200 frames up over
    rectangle 0,0 600,200 fill 0xFF0000
    rectangle 0,201 600,401 fill 0x00FF00
interaction "Ask"
    navigate "Find" button
        definition = record "Lamp"
        area = 20 140 620 340
        destination = find
)");
    // The pointer stays at 500,150 from the first move on. The click there opens the dialog and
    // Esc closes it, so both changes of look must come without any further mouse movement.
    piece.Play(
        "wait 50\nmove 500,150\nwait 50\nshot over.png\nclick 500,150\nwait 50\nshot open.png\n"
        "key Esc\nwait 50\nshot closed.png\n");
    // The look's second frame, the green one from row 201, serves while the pointer is over the
    // button. With the dialog open the same point must be back to the red first frame.
    EXPECT_EQ(piece.Shot("over.png").At(25, 240), 0x00FF00u);
    EXPECT_EQ(piece.Shot("open.png").At(25, 240), 0xFF0000u);
    EXPECT_EQ(piece.Shot("closed.png").At(500, 150), 0x00FF00u);
}

TEST(Buttons, EveryBoxShowsItsMarkAndLosesIt) {
    for (int number : {2, 3, 4, 5, 7, 8, 10, 11}) {
        PlayedPiece piece(Head() + R"(
interaction "Ask"
    calculation "Box" button
        area = 10 10 90 30
        script
            Note(Checked@"Box" + 0)
        cursor = )" + std::to_string(number % 2 * 6) +
                          "\n        definition = " + std::to_string(number) + "\n");
        // Play returns what the script noted. The first click checks the box and notes 1, the
        // second unchecks it and notes 0, hence "10".
        EXPECT_EQ(
            piece.Play(
                "wait 50\nshot a.png\nclick 60,20\nwait 600\nshot b.png\nclick 60,20\nwait 50\nshot c.png\n"),
            "10")
            << number;
        // Only the leftmost 13 columns of the area are counted, where the box itself stands, so
        // its mark must add more than 8 black pixels there.
        const Rect box(10, 10, 23, 30);
        EXPECT_GT(piece.Shot("b.png").Count(0, box), piece.Shot("a.png").Count(0, box) + 8) << number;
        EXPECT_EQ(piece.Shot("c.png"), piece.Shot("a.png")) << number;
    }
}

TEST(Buttons, ThoseWithoutALookAreHitAllTheSame) {
    for (int number : {13, 51, 52, 0xFFFF}) {
        PlayedPiece piece(Head() + R"(
interaction "Ask"
    calculation "Unseen" button
        area = 10 10 90 30
        script
            Note("hit")
        definition = )" + std::to_string(number) +
                          "\n");
        // The right and bottom edges of an area do not belong to it: a click at x 90 misses, while
        // 89,29, its last pixel, hits. So "hit" is noted once.
        EXPECT_EQ(piece.Play("wait 50\nshot a.png\nclick 90,20\nwait 600\nclick 89,29\nwait 50\n"), "hit")
            << number;
        // All 60000 pixels of the window stay white, so the button shows nothing although it can
        // be clicked.
        EXPECT_EQ(piece.Shot("a.png").Count(kWhite), 300 * 200) << number;
    }
}

TEST(Buttons, OwnOnesComeFromEitherByteOrderAndAreHitOnlyOnTheirPixels) {
    for (const char* order : {"", "    order big\n"}) {
        PlayedPiece piece(Head(order) + R"(
button_look "Ball" size 40,40 frames up down checked holes toggles
    ellipse 0,0 40,40 fill 0xFF0000
    ellipse 0,41 40,81 fill 0x0000FF
    ellipse 0,81 40,121 fill 0x00FF00
interaction "Ask"
    calculation "Ball" button
        definition = record "Ball"
        area = 100 50 140 90
        script
            Note("ball")
)");
        // The first click, at 101,51, lies in the corner of the area that the round ball leaves
        // empty, so it notes nothing; only the press and release at the centre do.
        EXPECT_EQ(
            piece.Play(
                "wait 50\nclick 101,51\nwait 600\nshot a.png\npress 120,70\nshot b.png\nrelease 120,70\n"
                "wait 50\nshot c.png\n"),
            "ball");
        // Red is the raised frame, which shows that the missed click did not toggle it. Blue shows
        // while pressed, and green stays after the release because the look toggles.
        EXPECT_EQ(piece.Shot("a.png").At(120, 70), 0xFF0000u);
        EXPECT_EQ(piece.Shot("b.png").At(120, 70), 0x0000FFu);
        EXPECT_EQ(piece.Shot("c.png").At(120, 70), 0x00FF00u);
        // Everything below the area's bottom edge at 90 is white, so none of the look's other
        // frames spill out under the button.
        EXPECT_EQ(piece.Shot("c.png").Count(kWhite, {0, 90, 300, 200}), 300 * 110);
    }
}

TEST(Buttons, RestWhileAResponseWaitsAndComeBackWithTheSession) {
    PlayedPiece piece(Head("    resumes\n") + R"(
interaction "Ask"
    erased = on_exit
    map "Think" button
        area = 100 10 180 40
        wait "Long"
            ends_by_key
    calculation "Dim" button
        dims
        default
        area = 100 50 180 80
        script
            Note("dim")
    calculation "Always" button
        perpetual
        branch = return
        area = 100 90 180 120
        script
            Note("always")
)");
    // Clicking "Think" starts its response, which waits for a key. The later click on "Dim" must
    // then be ignored, so nothing is noted.
    EXPECT_EQ(
        piece.Play(
            "wait 50\nshot armed.png\nclick 120,20\nwait 600\nshot rests.png\nclick 120,60\nwait 600\n"),
        "");
    const ShotPicture rests = piece.Shot("rests.png");
    // A resting button without "dims" vanishes altogether, while "Dim" stays visible in gray.
    EXPECT_EQ(rests.Count(kFace, {100, 10, 180, 40}), 0);
    EXPECT_GT(rests.Count(0x7F7F7F, {100, 50, 180, 80}), 20);

    // The second session resumes inside the waiting response. "Always" is perpetual and still
    // answers; key x then ends the wait, which revives the others, and Enter presses the default
    // button "Dim".
    EXPECT_EQ(
        piece.Play(
            "wait 50\nshot again.png\nclick 120,100\nwait 50\nkey x\nwait 50\nshot back.png\nkey Enter\n"
            "wait 300\n"),
        "alwaysdim");
    EXPECT_EQ(piece.Shot("again.png"), rests);
    EXPECT_EQ(piece.Shot("back.png"), piece.Shot("armed.png"));
}

TEST(Buttons, ComputedAreaMovesItsButton) {
    PlayedPiece piece(Head() + R"(
variable x = 10
interaction "Ask"
    calculation "Run" button
        definition = 6
        area = 0 10 80 40
        computed_area
        area_left = "x"
        script
            x := x + 100
            Note(x)
)");
    // With x at 10 the button spans 10 to 90, so the first click hits and sets x to 110. The
    // button then spans 110 to 190: the second click at 20 misses, and the third at 120 hits and
    // notes 210.
    EXPECT_EQ(
        piece.Play(
            "wait 50\nclick 20,20\nwait 600\nshot a.png\nclick 20,20\nwait 600\nclick 120,20\nwait 50\n"),
        "110210");
    EXPECT_EQ(piece.Shot("a.png").Count(kFace, {0, 0, 110, 200}), 0);
    // Column 189 is the last of the moved button, 110 + 80 - 1, and shows its black right edge, so
    // the width has been kept.
    EXPECT_EQ(piece.Shot("a.png").At(189, 20), 0u);
}

TEST(Buttons, PictureOfAComputedAreaHasItsCentreOnThatOfTheArea) {
    PlayedPiece piece(Head() + R"(
button_look "Odd" size 21,21 frames up
    rectangle 0,0 21,21 fill 0xFF0000
interaction "Ask"
    map "Odd" button
        definition = record "Odd"
        area = 10 10 50 50
        computed_area
)");
    piece.Play("wait 50\nshot a.png\n");
    // The area runs from 10 to 50, so its centre is 30. An odd 21 pixels start at 30 - 10 = 20 and
    // end before 41, and all 441 must be there.
    EXPECT_EQ(piece.Shot("a.png").Count(0xFF0000, {20, 20, 41, 41}), 21 * 21);
}

TEST(Buttons, ContinueButtonNeedsNoSettingAndStepsAside) {
    PlayedPiece piece(R"(
piece "Plain"
    size = own
    window = i16 0 0 300 200
interaction "Corner"
    map "" button
        perpetual
        area = 4 24 36 49
wait "Here"
    shows_button
calculation "After"
    script
        Note("on")
)");
    // Neither a key nor a click elsewhere may end this wait; only the button does.
    EXPECT_EQ(piece.Play("wait 50\nkey x\nclick 200,100\nwait 600\n"), "");
    // The piece does not resume, so this run starts afresh. The click lies to the right of and
    // below the corner area, which ends at 36,49.
    EXPECT_EQ(piece.Play("wait 50\nclick 42,55\nwait 50\n"), "on");
}

TEST(Buttons, OldOrDamagedLibraryIsToldAndThePiecePlays) {
    PlayedPiece piece(Head() + R"(
record "Buttons" type buttons
    item 1 = u16 1
    item 52 = u8 1 0 9 9
interaction "Ask"
    calculation "Short" button
        definition = 52
        area = 10 10 90 30
        script
            Note("hit")
)");
    // Item 52, the one that the definition names, has only four bytes. The button must still
    // answer in its area, and the message must appear in the program's output.
    EXPECT_EQ(piece.Play("wait 50\nclick 20,20\nwait 50\n"), "hit");
    EXPECT_NE(piece.output().find("message 122"), std::string::npos);
}

}  // namespace
