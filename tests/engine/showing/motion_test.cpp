// Motions, dragging and transitions, with the real program.
#include "tests/engine/played_piece.h"

namespace {

constexpr uint32_t kRed = 0xFF0000, kBlue = 0x0000FF;

// A block with its centre at 10,10.
std::string WithBlock(const std::string& rest, const std::string& ofPiece = "") {
    // Lines in rest that start with four spaces go on describing the display "B", up to the first
    // line that names a new icon. Lines in ofPiece belong to the piece itself and must end with a
    // line break.
    return "piece \"Motion\"\n" + ofPiece + "variable v = 0\nvariable t = 5\n" +
           "display \"B\"\n    rectangle 0,0 20,20 fill 0xFF0000\n" + rest;
}
std::string Calculation(const std::string& line) {
    return "calculation \"\"\n    script\n        " + line + "\n";
}
std::string Wait(const std::string& seconds) { return "wait \"\"\n    time = \"" + seconds + "\"\n"; }
// These strings are put together at start-up in the order in which they stand here, and later ones
// such as kFollowsV use earlier ones. Moving one above those it needs would read a string that is
// not yet made.
const std::string kAwaitKey = "wait \"\"\n    ends_by_key\n";
const std::string kNoteX = Calculation(R"(Note(DisplayX@"B" ^ " "))");
const std::string kMotion = "motion \"M\"\n    target \"B\"\n";

// Looks only along row 10, which meets the block while its centre stays at that height. Without
// any red there the result is the width of the picture.
int LeftOfBlock(const ShotPicture& shot) {
    int x = 0;
    while (x < shot.width() && shot.At(x, 10) != kRed) ++x;
    return x;
}

// The way is 200 pixels long. At 2.5 seconds, half of it takes 1250 ms. The rate of 0.5 agrees
// with half a second for 72 pixels: 200 / 72 * 0.5 s = 1389 ms, and half of that is 694.
TEST(Motion, GoesByTimeOrRate) {
    constexpr int kKeyIsHeld = 50;  // milliseconds, in a rehearsal
    const struct {
        const char* speed;
        int halfTime;
    } kCases[] = {{"time = \"2.5\"", 1250}, {"time_is_rate\n    time = \"0.5\"", 694}};
    for (auto [speed, halfTime] : kCases) {
        PlayedPiece piece(
            WithBlock(kAwaitKey + kMotion + "    x = \"210\"\n    y = \"10\"\n    " + speed + "\n" + kNoteX));
        // The motion starts when the key goes down, so the time for which the key is held is taken
        // off the wait. Half way, the centre is at 110 and the left side at 100.
        EXPECT_EQ(piece.Play("wait 100\nkey Enter\nwait " + std::to_string(halfTime - kKeyIsHeld) +
                             "\nshot a.png\nwait 1500\n"),
                  "210 ");
        EXPECT_NEAR(LeftOfBlock(piece.Shot("a.png")), 100, 3) << speed;
    }
    PlayedPiece atOnce(
        WithBlock(kMotion + "    x = \"210\"\n    time_is_rate\n    time = \"-1\"\n" + kNoteX));
    // A negative rate brings the object to its end at once, well within the 50 ms.
    EXPECT_EQ(atOnce.Play("wait 50\n"), "210 ");
}

// The values 0 to 100 are spread over the 400 pixels from 10 to 410, so one unit is 4 pixels and a
// value of 50 puts the centre at 10 + 200 = 210. Being perpetual, the motion goes on following v
// while the flow moves to the next icons.
const std::string kFollowsV = kMotion + R"(    moves = to_path_point
    concurrency = perpetual
    path 10,10 410,10
    x = "0"
    end_x = "100"
    value_x = "v"
)";

// The block is held 10 pixels below its top. With the pointer at y 0 its top would be at -10, so
// half of it would be cut off. All 100 * 20 dots must still be found in the first 20 rows.
TEST(Dragging, InTheWindowKeepsTheWholeObjectThere) {
    PlayedPiece piece(
        "piece \"P\"\ndisplay \"B\"\n    rectangle 0,0 100,20 fill 0xFF0000\n    movable = in_window\n" +
        kAwaitKey);
    piece.Play("wait 100\npress 50,10\nmove 200,90\nmove 200,0\nrelease 200,0\nwait 100\nshot a.png\n");
    EXPECT_EQ(piece.Shot("a.png").Count(kRed, {0, 0, 400, 20}), 100 * 20);
}

// A value of 125 wraps to 25 and gives 10 + 100 = 110, and -25 wraps to 75 and gives 310. The end
// itself does not wrap: 100 stays at 410, while 200 falls on the start. PathPosition gives the
// wrapped value, 50 for 150.
TEST(Motion, FollowsAValueAndWraps) {
    std::string text = kFollowsV + "    beyond_range = wraps\n";
    for (const char* value : {"125", "-25", "100", "200"})
        text += Calculation(std::string("v := ") + value) + kNoteX;
    text += Calculation("v := 150") + Calculation(R"(Note(PathPosition@"B"))");
    EXPECT_EQ(PlayedPiece(WithBlock(text)).Play("wait 200\n"), "110 310 410 10 50");
}

// The path would lead to 10 - 400000, which does not fit into 16 bits. The text makes the object
// 100 wide, and with its left side held at -32768 its centre is at -32718. Cutting off the high
// bits instead could bring the object back into view. Afterwards a value of 50 must find the right
// place again.
TEST(Motion, FarPastItsEndsTheObjectIsOutOfSight) {
    std::string text = "    text 0,30 100,50 ink opaque ground blue \"Far\"\n" + kFollowsV +
                       "    beyond_range = goes_past\n" + Calculation("v := -100000") + kNoteX + kAwaitKey +
                       Calculation("v := 50") + kNoteX;
    PlayedPiece piece(WithBlock(text));
    EXPECT_EQ(piece.Play("wait 100\nshot a.png\nkey Enter\nwait 100\n"), "-32718 210 ");
    EXPECT_EQ(piece.Shot("a.png").Count(kBlue), 0);
}

// The side is 31 pixels, so the exact middle falls between two pixels. The point asked for must
// come back unchanged for negative places too, where rounding toward zero goes the other way than
// it does for positive ones.
TEST(Motion, PutsTheCentreOfAnOddSizeOnThePoint) {
    auto move = [](const std::string& to) {
        return "motion \"M\"\n    target \"Odd\"\n    x = \"" + to + "\"\n    y = \"" + to + "\"\n" +
               Calculation(R"(Note(DisplayX@"Odd" ^ "," ^ DisplayY@"Odd" ^ " "))");
    };
    PlayedPiece piece("piece \"P\"\ndisplay \"Odd\"\n    rectangle -60,-60 -29,-29 fill red\n" + move("100") +
                      move("-100") + move("101"));
    EXPECT_EQ(piece.Play("wait 200\n"), "100,100 -100,-100 101,101 ");
}

// After 2.5 of 5 seconds the centre is at 210. Under the new time of 100 the remaining half takes
// 50 seconds, so 25 seconds later it is near 310. A time of 0 ends the motion at 410, and setting
// 5 again does not start it anew. Dividing by 10 hides small differences in timing.
TEST(Motion, ChangesItsTimeOnTheWay) {
    std::string noteNearly = Calculation(R"(Note(Round(DisplayX@"B" / 10) ^ "/" ^ Moving@"B" ^ " "))");
    PlayedPiece piece(WithBlock(kFollowsV + "    time = \"t\"\n" + Calculation("v := 100") + Wait("2.5") +
                                Calculation("t := 100") + Wait("0.1") + noteNearly + Wait("25") + noteNearly +
                                Calculation("t := 0") + Calculation("t := 5") + Wait("0.1") + noteNearly));
    EXPECT_EQ(piece.Play("wait 30000\n"), "21/1 31/1 41/0 ");
}

// Nothing moves until v is 1. After 2.5 seconds the third walk of one second is under way, and it
// is finished even though v is then 0. So the notes are 0, 1, 1, 0, and at last the end of the
// path, 410.
TEST(Motion, RepeatsWhileItsConditionHolds) {
    std::string noteMoving = Calculation(R"(Note(Moving@"B"))");
    PlayedPiece piece(WithBlock(kMotion + R"(    moves = to_path_end
    concurrency = perpetual
    path 10,10 410,10
    time = "1"
    while = "v"
)" + noteMoving + Calculation("v := 1") +
                                Wait("2.5") + noteMoving + Calculation("v := 0") + noteMoving + Wait("0.6") +
                                noteMoving + kNoteX));
    EXPECT_EQ(piece.Play("wait 4000\n"), "0110410 ");
}

// 400 pixels in 4 seconds make 100 pixels a second. The motion holds up the flow, so the note is
// written when it is over.
const std::string kSlowMotion = kMotion + "    x = \"410\"\n    y = \"10\"\n    time = \"4\"\n" + kNoteX;

TEST(Motion, LeavesTheObjectInItsOwnLayer) {
    PlayedPiece piece(WithBlock(kMotion +
                                "    x = \"110\"\n    y = \"10\"\n    time = \"1\"\n    layer = \"5\"\n" +
                                Calculation(R"(Note(Layer@"B"))")));
    // Layer 5 belongs to the motion; the object's own layer is still 0 afterwards.
    EXPECT_EQ(piece.Play("wait 1500\n"), "0");
}

TEST(Motion, ResumesOnItsWay) {
    PlayedPiece piece(WithBlock(kSlowMotion + kAwaitKey, "    resumes\n"));
    EXPECT_EQ(piece.Play("wait 1000\n"), "");
    EXPECT_EQ(piece.Play("wait 1000\nshot a.png\nwait 2200\n"), "410 ");
    EXPECT_NEAR(LeftOfBlock(piece.Shot("a.png")), 200, 10);
    // A single whole block, so the place where the first session stopped shows no second one.
    EXPECT_EQ(piece.Shot("a.png").Count(kRed), 20 * 20);
}

// After one second the centre is at 110, where the mouse button is pressed. The motion had three
// seconds to go, but the next icons are reached within 100 ms.
TEST(Motion, TheWalkGoesOnWhenTheLearnerSeizesTheObject) {
    PlayedPiece piece(
        WithBlock("    movable = freely\n" + kSlowMotion + Calculation(R"(Note(Dragging@"B"))") + kAwaitKey));
    std::string log = piece.Play("wait 1000\npress 110,10\nwait 100\n");
    // The place noted first depends on the exact moment of the press, so it is cut off up to the
    // space. What is left is the note of Dragging.
    EXPECT_EQ(log.substr(log.find(' ') + 1), "1");
}

// The block is seized 2 pixels right of and below its centre, so the pointer at 300,37 asks for
// 298,35. The area ends at x 210, which has the value 10. At y 35, a quarter of the way from 10 to
// 110, the value has gone from 100 to 75. The mouse button is not let go, yet the next session
// must not begin with a drag.
TEST(Dragging, InAnAreaGivesItsValuesAndEndsWithTheSession) {
    PlayedPiece piece(WithBlock(R"(    movable = as_positioned
    positioning = in_area
    range = i16 10 10 210 110
    end_x = "10"
    y = "100"
    value_y = "100"
    end_y = "0"
)" + kAwaitKey + Calculation(R"(Note(PositionX@"B" ^ " " ^ PositionY@"B" ^ " " ^ Dragging@"B"))") +
                                    kAwaitKey,
                                "    resumes\n"));
    piece.Play("wait 100\npress 12,12\nmove 300,37\nwait 100\n");
    EXPECT_EQ(piece.Play("wait 100\nkey Enter\nwait 100\n"), "10 75 0");
}

TEST(Transitions, AZoomKeepsTheGroundAndErasesToo) {
    PlayedPiece piece(R"(
piece "Zoom"
display "Ground"
    rectangle 0,0 300,300 fill 0x0000FF
display "Disc"
    ellipse 50,50 250,250 fill 0xFF0000
erase "All but the ground"
    transition = zoom_from_point
    transition_time = "4"
    erases = all_but_listed
    objects = u16 icon "Ground" 0
wait ""
    ends_by_key
)");
    piece.Play("wait 2000\nshot half.png\nwait 3000\nshot done.png\n");
    ShotPicture half = piece.Shot("half.png");
    // After 2 of 4 seconds the disc's radius is half of 100, and 3.14 * 50 * 50 is about 7850.
    EXPECT_NEAR(half.Count(kRed), 7850, 2500);
    // Red and blue together fill the ground's square, so the zoom uncovers the ground and not the
    // white beneath it.
    EXPECT_EQ(half.Count(kRed) + half.Count(kBlue), 300 * 300);
    EXPECT_EQ(piece.Shot("done.png").Count(kBlue), 300 * 300);
}

TEST(Transitions, AZoomShowsWhatTheObjectShows) {
    const std::string zoom = "    transition = zoom_from_line\n    transition_time = \"2\"\n" + kAwaitKey;
    auto halfWay = [&](const std::string& picture) {
        PlayedPiece piece("piece \"Zoom\"\n    background = u32 0x00FF00\nvariable v = 42\ndisplay \"D\"\n" +
                          picture + zoom);
        piece.Play("wait 1200\nshot half.png\n");
        return piece.Shot("half.png");
    };
    // In the erase ink the blue rectangle shows the piece's green background, and {v} shows as 42.
    // The zoom must therefore look just like that of the second picture, which has the green and
    // the digits written out.
    const ShotPicture half = halfWay(R"(
    rectangle 60,40 340,260 fill 0x0000FF ink erase
    text 60,100 340,130 "{v} points"
)");
    EXPECT_TRUE(half == halfWay(R"(
    rectangle 60,40 340,260 fill 0x00FF00
    text 60,100 340,130 "42 points"
)"));
    // Black comes only from the letters, so this makes sure that the two equal pictures have text
    // in them.
    EXPECT_GT(half.Count(0), 50);
}

TEST(Transitions, APatternLiesAlikeWhereverTheWindowStands) {
    // The second place differs by one pixel each way. A pattern counted from the corner of the
    // screen would then uncover another of the four dots first.
    for (const std::string place : {"10, 40", "11, 41"}) {
        PlayedPiece piece("piece \"Pattern\"\n" + Calculation("MoveWindow(" + place + ")") + R"(
display "Block"
    rectangle 0,0 2,2 fill 0xFF0000
    transition = pattern_dissolve
    transition_time = "4"
)" + kAwaitKey);
        piece.Play("wait 1400\nshot a.png\nwait 3000\n");
        EXPECT_EQ(piece.Shot("a.png").Count(kRed), 1) << place;
        EXPECT_EQ(piece.Shot("a.png").At(0, 0), kRed) << place;
    }
}

// Whatever else happens while a page is made, the old one stays until the transition brings the new one.
TEST(Transitions, GoFromPageToPage) {
    constexpr std::string_view kBook = R"(
piece "Book"
    size = own
    window = i16 0 0 300 200
    closes_page_dialogs
variable due = 0
button_look "Lamp" size 60,30 frames up over
    rectangle 0,0 60,30 fill 0x00FF00
    rectangle 0,31 60,61 fill 0xFFFF00
framework "Book"
    transition = wipe_right
    transition_time = "4"
    list entry
        display "Mark"
            rectangle 0,175 10,185 fill 0x808080
        motion "It follows the page"
            target "Mark"
            concurrency = perpetual
            moves = to_line_point
            range = i16 10 180 90 180
            end_x = "2"
            value_x = "CurrentPageNum@\"Book\""
            time = "0.1"
        interaction "Bar"
            navigate "" button
                area = 100 170 160 200
                definition = record "Lamp"
                destination = next
                perpetual
                branch = return
            navigate "" button
                area = 200 170 260 200
                destination = recent_pages
                perpetual
                branch = return
    display "Red"
        rectangle 0,0 300,170 fill 0xFF0000
    display "Blue"
        rectangle 0,0 300,170 fill 0x0000FF
        script
            due := SystemSeconds + 0.5
            repeat while SystemSeconds < due
            end repeat
)";
    // The blue page's script takes half a second before the wipe of four seconds can begin. In the
    // second case the pointer leaves the button meanwhile, so its look changes. In the third the
    // blue page is complete before the list of recent pages is opened, and a double click in it
    // leads back to red.
    const struct {
        const char* steps;
        uint32_t next;
    } kCases[] = {{"click 130,185\nwait 2500\n", kBlue},
                  {"after 0 click 130,185\nafter 250 move 10,10\nwait 3000\n", kBlue},
                  {"click 130,185\nwait 7000\nclick 230,185\nwait 200\ndouble 262,53\nwait 2000\n", kRed}};
    for (const auto& [steps, next] : kCases) {
        PlayedPiece piece(kBook);
        piece.Play("wait 6000\n" + std::string(steps) + "shot half.png\n");
        const ShotPicture half = piece.Shot("half.png");
        EXPECT_EQ(half.At(20, 100), next) << steps;
        // The exclusive or with both colours turns red into blue and blue into red, which gives
        // the colour of the page being left.
        EXPECT_EQ(half.At(295, 100), next ^ kRed ^ kBlue) << steps;
        // No third colour may show in the page area, such as the white ground or a remnant of the
        // list.
        EXPECT_EQ(half.Count(kRed, {0, 0, 300, 170}) + half.Count(kBlue, {0, 0, 300, 170}), 300 * 170)
            << steps;
    }
}

// "First" names no transition. Quitting "Second" goes back to it with the downward wipe that
// "Second" has set. The rectangles are larger than the window, so each piece fills it whatever its
// size.
TEST(Transitions, AReturnIsRevealedAsThePieceThatIsLeftSays) {
    PlayedPiece piece("piece \"First\"\ndisplay \"\"\n    rectangle 0,0 2000,2000 fill 0xFF0000\n" +
                      Calculation(R"(JumpFileReturn("SECOND"))") + kAwaitKey);
    piece.Add("SECOND.Q6R", R"(
piece "Second"
    transition = wipe_down
    transition_time = "4"
    transition_smoothness = "64"
display ""
    rectangle 0,0 2000,2000 fill 0x0000FF
)" + kAwaitKey + Calculation("Quit()"));
    piece.Play("wait 500\nkey Enter\nwait 2000\nshot half.png\nwait 3000\nshot done.png\n");
    ShotPicture half = piece.Shot("half.png"), done = piece.Shot("done.png");
    // After 2 of 4 seconds the edge is near the middle. Looking at 40 and 60 percent of the height
    // leaves room for small differences in timing.
    EXPECT_EQ(half.At(50, half.height() * 4 / 10), kRed);
    EXPECT_EQ(half.At(50, half.height() * 6 / 10), kBlue);
    EXPECT_EQ(done.Count(kRed), done.width() * done.height());
}

}  // namespace
