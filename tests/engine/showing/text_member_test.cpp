// Texts of display icons in the real program.
#include "tests/engine/played_piece.h"

namespace {

constexpr uint32_t kRed = 0xFF0000, kBlue = 0x0000FF;

// Its characters are 12 pixels wide, its lines 24 high.
std::string Piece(const std::string& settings, const std::string& icons) {
    // Settings go between the piece's line and the styles. They may be indented lines for the
    // piece or a whole further style.
    return "piece \"Text\"\n" + settings + R"(
style "default" font "Courier New" size 15 bold color red
style "blue" color blue decimals 2
style "hot" hot click highlights
variable n = 5
)" + icons;
}

// The box is 120 pixels wide, room for ten characters. The short value stays in the line from 10
// to 34, while the long one runs on into the line from 34 to 58, below the box as it was given.
constexpr const char* kCounter = R"(
display "Count"
    updates_variables
    text 10,10 130,34 "n=<blue>{n}"
wait "First"
    ends_by_key
calculation "Grow"
    script
        n := 1234567
wait "Second"
    ends_by_key
calculation "Shrink"
    script
        n := 5
wait "Last"
    ends_by_key
)";

TEST(TextMember, AValueFollowsItsVariableAlsoAfterResuming) {
    PlayedPiece piece(Piece("    resumes\n    order big", kCounter));
    piece.Play("wait 100\nshot short.png\nkey Enter\nwait 100\nshot long.png\n");
    // The second session starts with the long value on the screen. The key then sets n to 5, and
    // the text must shrink to exactly its first look.
    piece.Play("wait 100\nshot resumed.png\nkey Enter\nwait 100\nshot back.png\n");
    const platform::Rect secondLine(10, 34, 130, 58);
    EXPECT_GT(piece.Shot("short.png").Count(kBlue), 100);
    EXPECT_EQ(piece.Shot("short.png").Count(kBlue, secondLine), 0);
    EXPECT_GT(piece.Shot("long.png").Count(kBlue, secondLine), 20);
    EXPECT_TRUE(piece.Shot("resumed.png") == piece.Shot("long.png"));
    EXPECT_TRUE(piece.Shot("back.png") == piece.Shot("short.png"));
}

// Drawn directly, the text has to clear the second line by itself when the value gets short again.
TEST(TextMember, AValueDrawnDirectlyLeavesNothingOfTheOneBefore) {
    std::string counter = kCounter;
    counter.insert(counter.find("    updates_variables"), "    direct\n");
    PlayedPiece piece(Piece("", counter));
    piece.Play("wait 100\nshot short.png\nkey Enter\nwait 100\nkey Enter\nwait 100\nshot back.png\n");
    EXPECT_TRUE(piece.Shot("back.png") == piece.Shot("short.png"));
}

TEST(TextMember, HotTextCountsWhenItIsLetGoInside) {
    PlayedPiece piece(Piece("", R"(
style "twice" hot double
style "over" hot rollover highlights
display "Page"
    text 0,0 240,96 ink opaque "<hot>one two<>\r<twice>three<>\rfour\r<over>five<>"
wait "Clicks"
    time = "3"
calculation "Tell"
    script
        Note(HotTextClicked ^ "|" ^ WordClicked ^ "|" ^ LineClicked)
)"));
    const std::string end = "wait 4000\n";
    // Press and release are on different words of the same hot text, so it counts. WordClicked
    // tells the word of the press, "one", and not that of the release.
    EXPECT_EQ(piece.Play("wait 100\npress 18,10\nwait 100\nshot down.png\nrelease 66,10\n" + end),
              "one two|one|1");
    EXPECT_EQ(piece.Shot("down.png").Count(kRed, {0, 0, 84, 24}), 0);  // inverted
    // The release is on the third line, outside the hot text, so no hot text is clicked, but the
    // word and the line of the press are still told.
    EXPECT_EQ(piece.Play("wait 100\npress 18,10\nrelease 18,60\n" + end), "|one|1");
    // The style "twice" wants a double click; a single one gives just the word and the line.
    EXPECT_EQ(piece.Play("wait 100\nclick 18,34\n" + end), "|three|2");
    EXPECT_EQ(piece.Play("wait 100\ndouble 18,34\n" + end), "three|three|2");
    // Moving over the text is enough for a rollover, so there is neither a word nor a line of a
    // click.
    EXPECT_EQ(piece.Play("wait 100\nmove 18,82\nwait 100\nshot over.png\n" + end), "five||0");
    EXPECT_GT(piece.Shot("over.png").Count(kRed, {0, 72, 48, 96}), 0);  // not inverted
}

// Shown anew by a script, it has values that its triggers have not seen.
TEST(TextMember, AValueFollowsItsVariableAfterBeingShownAnew) {
    // At the second key the value seen last is 0. The loop leaves a 5 on the screen, and n goes
    // back to 0. Comparing n only with the value seen last would find no change and keep the 5.
    PlayedPiece piece(Piece("", R"(
display "Count"
    updates_variables
    text 10,10 130,34 "{n}"
interaction "Ask"
    calculation "a" keypress
        script
            repeat with n := 1 to 5
                DisplayIcon(IconID@"Count")
            end repeat
            n := 0
)"));
    piece.Play("wait 100\nkey a\nwait 100\nshot zero.png\nkey a\nwait 100\nshot again.png\n");
    EXPECT_TRUE(piece.Shot("again.png") == piece.Shot("zero.png"));
}

TEST(TextMember, AnUnderlineRunsEvenlyThroughAJustifiedLineOfSmoothText) {
    PlayedPiece piece(Piece("style \"lined\" font \"Times New Roman\" size 24 underline justified\n", R"(
display "Page"
    text 20,20 320,140 smooth style "lined" "These are some words that fill several lines"
wait "Look"
    ends_by_key
)"));
    piece.Play("wait 100\nshot a.png\n");
    const ShotPicture shot = piece.Shot("a.png");
    int even = 0;  // rows of one colour that is not the ground's
    for (int y = 20; y < 60; ++y) {
        const uint32_t color = shot.At(100, y);
        // The row must have one colour over all 296 pixels, the widened gaps between the words
        // included. A break in the underline at any gap would make the count fall short.
        even += color != 0xFFFFFF && shot.Count(color, {22, y, 318, y + 1}) == 296;
    }
    EXPECT_GT(even, 0);
}

// The box is given as 10 pixels high, but the lower arrow is clicked at y 34, below its stated end
// at 20. The box must therefore have grown to hold both arrows.
TEST(TextMember, LowScrollingTextHasRoomForItsArrows) {
    PlayedPiece piece(Piece("", R"(
display "Page"
    text 10,10 130,20 ink opaque scrolls "1\r2\r3\r4"
interaction "Ask"
    keypress "a"
)"));
    piece.Play(
        "wait 100\nshot top.png\nclick 122,34\nwait 100\nshot below.png\nclick 122,16\nwait 100\nshot "
        "up.png\n");
    EXPECT_FALSE(piece.Shot("below.png") == piece.Shot("top.png"));
    EXPECT_TRUE(piece.Shot("up.png") == piece.Shot("top.png"));
}

// The 2000 line breaks of 24 pixels make 48000 pixels, more than a signed 16-bit coordinate can
// hold. Dragging the scroll box to its end must still show figures there, and resuming must keep
// that place.
TEST(TextMember, OfTooManyLinesShowsThoseThatCoordinatesReach) {
    PlayedPiece piece(Piece("    resumes", R"(
display "Page"
    text 10,10 130,82 ink opaque scrolls "{RepeatString(Return ^ Return ^ 8, 1000)}"
interaction "Ask"
    keypress "a"
)"));
    piece.Play(
        "wait 100\nshot top.png\npress 122,34\nmove 122,200\nrelease 122,200\nwait 50\nshot end.png\n");
    piece.Play("wait 100\nshot resumed.png\n");
    const platform::Rect text(10, 10, 130, 82);
    EXPECT_GT(piece.Shot("top.png").Count(kRed, text), 20);
    EXPECT_GT(piece.Shot("end.png").Count(kRed, text), 20);
    EXPECT_FALSE(piece.Shot("end.png") == piece.Shot("top.png"));
    EXPECT_TRUE(piece.Shot("resumed.png") == piece.Shot("end.png"));
}

TEST(TextMember, OldScrollBarsLastUntilTheRestart) {
    // Ends in the middle of a script, so that the text appended next becomes its line.
    const std::string page = R"(
display "Page"
    text 10,10 130,106 ink opaque scrolls "1\r2\r3\r4\r5\r6"
wait "Look"
    ends_by_key
calculation "Next"
    script
        )";
    // The first key switches the style and shows the page again, and the second restarts the
    // piece, which must bring back the bars it had at first.
    PlayedPiece piece(Piece("", page + "OldStyleScrollBars()" + page + "Restart()\n"));
    piece.Play(
        "wait 100\nshot new.png\nkey Enter\nwait 100\nshot old.png\nkey Enter\nwait 100\nshot again.png\n");
    EXPECT_FALSE(piece.Shot("old.png") == piece.Shot("new.png"));
    EXPECT_TRUE(piece.Shot("again.png") == piece.Shot("new.png"));
}

TEST(TextMember, ScriptsReadStoredTexts) {
    PlayedPiece piece(Piece("", R"(
display "Page"
    text 10,10 130,34 "one"
    text 10,50 130,74
        two\
        fold

        three
calculation "Read"
    script
        Note(GetDispText(IconID@"Page", 2) ^ "|" ^ GetDispText(IconID@"Page", 3) ^ "|" ^ DisplayText@"Page")
)"));
    // The backslash joins "two" and "fold" without a break, and the empty line is kept. There is
    // no third text, so nothing stands between the second pair of bars. DisplayText gives both
    // texts with a line break between them.
    EXPECT_EQ(piece.Play("wait 100\n"), "twofold\r\n\r\nthree||one\r\ntwofold\r\n\r\nthree");
}

}  // namespace
