/*
 * Plays small pieces written as text and checks what display icons leave on the screen, what
 * scripts are told about them, and what survives a resumed session or a restart. A play takes a
 * list of timed steps and gives back what the scripts noted, while the pictures shot on the way
 * are counted colour by colour or compared whole. Playing the same piece object again starts a
 * further session on the same stored files, which is how resuming is tried. The last two tests
 * leave the scripts aside and call the object list and the palette reader directly.
 */
#include "player/engine/showing/display_icon.h"

#include "player/display/drawing/palette_file.h"
#include "tests/engine/piece_run.h"
#include "tests/engine/played_piece.h"

namespace player {
namespace {

constexpr uint32_t kRed = 0xFF0000, kBlue = 0x0000FF, kWhite = 0xFFFFFF;

// The key that would end "Look" is not sent, so "Later" is not shown when the script asks about
// it. It therefore has layer -1 and overlaps nothing, yet its contents can be read.
TEST(Display, PlacesObjectsAndTellsScriptsOfThem) {
    PlayedPiece piece(R"(
piece "Places"
display "Fixed"
    rectangle 0,0 40,20 fill 0xFF0000
    positioning = fixed
    position = i16 100 50
display "Centred"
    rectangle 0,0 40,20 fill 0x0000FF
    x = "130"
    y = "70"
    layer = "3"
display "Own layer"
    rectangle 300,0 340,20 fill 0x0000FF
    script
        LayerDisplay(7)
calculation "Ask"
    script
        Note(DisplayLeft@"Fixed" ^ " " ^ DisplayY@"Fixed" ^ " " ^ DisplayTop@"Centred" ^ " " ^ DisplayWidth@"Centred")
        Note(", " ^ Layer@"Centred" ^ " " ^ Layer@"Own layer" ^ " " ^ Layer@"Later" ^ ", ")
        Note(Overlapping(IconID@"Fixed", IconID@"Centred") ^ Overlapping(IconID@"Fixed", IconID@"Later"))
        DirectToScreen@"Fixed" := 1
        Note(" " ^ String(GetPostPoint(IconID@"Fixed", #display)))
        Note(" " ^ String(GetIconContents(IconID@"Later")))
wait "Look"
    ends_by_key
display "Later"
    bitmap at 20,20 size 30,20
        o = FF0000
        o
    line 20,20 30,30
)");
    // DisplayLeft is an edge, but DisplayY is the centre: "Fixed" has its top at 50 and is 20
    // high, hence 60. "Centred" has its centre at y 70, so its top is 60 too. The two objects
    // share the area from 110,60 to 140,70, which gives the 1 of the first Overlapping.
    EXPECT_EQ(
        piece.Play("wait 100\nshot a.png\n"),
        "100 60 60 40, 3 7 -1, 10 point(100, 50) [[#type:#image, #rect:rect(20, 20, 50, 40), #filename:\"\", "
        "#storage:#internal, #Format:\"BMP\"], [#type:#lineArt]]");
    ShotPicture shot = piece.Shot("a.png");
    // "Centred" lies in layer 3, over a corner of "Fixed", until the script sets DirectToScreen. A
    // full count of red shows that "Fixed" has come out on top.
    EXPECT_EQ(shot.Count(kRed), 40 * 20);
    EXPECT_EQ(shot.Count(kRed, {100, 50, 140, 70}), 40 * 20);
    EXPECT_EQ(shot.At(145, 75), kBlue);
}

// The first play ends at "Look" inside the map. The second one resumes there, and only then does
// the key leave the map and set off its erasing.
TEST(Display, AResumedPieceShowsAllAsItWasAndGoesOnErasing) {
    PlayedPiece piece(R"(
piece "Resumed"
    resumes
display "Stays"
    ellipse 10,10 110,60 fill 0x00FF00
    x = "200"
    y = "200"
decision "Once"
    map "Path"
        erased = on_exit
        display "Above"
            rectangle 20,20 60,60 fill 0xFF0000
            layer = "2"
        calculation "Draws"
            script
                SetFill(1, RGB(0, 0, 255))
                SetFrame(0)
                Box(1, 80, 80, 40, 40)
        wait "Look"
            ends_by_key
calculation "Draws again"
    script
        Box(1, 300, 0, 310, 10)
wait "End"
    ends_by_key
)");
    piece.Play("wait 100\nshot before.png\n");
    piece.Play("wait 100\nshot resumed.png\nkey a\nwait 100\nshot left.png\n");
    ShotPicture before = piece.Shot("before.png"), left = piece.Shot("left.png");
    // The box was drawn after the rectangle, from 40,40 to 80,80, but the rectangle's layer 2
    // keeps it on top at 50,50. Blue shows only outside it, as at 70,70.
    EXPECT_EQ(before.At(50, 50), kRed);
    EXPECT_EQ(before.At(70, 70), kBlue);
    EXPECT_TRUE(before == piece.Shot("resumed.png"));
    // Leaving the map must erase both its display and what its script drew, although both were put
    // there in the session before.
    EXPECT_EQ(left.Count(kWhite, {0, 0, 100, 100}), 100 * 100);
    EXPECT_EQ(left.At(200, 200), 0x00FF00u);
    EXPECT_EQ(left.Count(kBlue), 100);  // in the style that was set in the first session
}

TEST(Display, ARestartAndAClosedDialogLeaveNoTrace) {
    PlayedPiece piece(R"(
piece "Again"
display "First"
    rectangle 0,0 500,340 fill 0xFF0000
wait "One"
    ends_by_key
display "Damaged"
    picture = hex 00 00 50 49 47 00 57 49 4e 00 30 30 31 00 02 00 00 00 30 00 00 00 00 00 00 00
        hex 00 00 00 00 64 00 64 00 00 00 00 00 64 00 64 00 c8 00 00 00 00 00
display "Second"
    rectangle 0,0 10,10 fill 0x0000FF
wait "Two"
    ends_by_key
calculation "Over"
    script
        Restart()
)");
    // The first key ends "One" and leads to the damaged picture, whose message is answered with
    // Continue. The second key ends "Two" and leads to the restart, so that c.png shows the piece
    // at "One" again.
    piece.Play(
        "wait 100\nshot a.png\nkey a\nanswer Continue\nwait 100\nshot b.png\nkey a\nwait 100\nshot c.png\n");
    EXPECT_NE(piece.output().find("message 56"), std::string::npos) << piece.output();
    EXPECT_EQ(piece.Shot("b.png").Count(kBlue), 100);
    // The red ground is complete but for the 10 by 10 blue square, so the closed dialog has left
    // no hole in it.
    EXPECT_EQ(piece.Shot("b.png").Count(kRed), 500 * 340 - 100);
    EXPECT_TRUE(piece.Shot("a.png") == piece.Shot("c.png"));
}

// "B" is already erased when the script shows it anew. The branch then leaves the interaction,
// which must not take the icon away with it.
TEST(Display, AScriptMayShowAnIconUntilItIsErased) {
    PlayedPiece piece(R"(
piece "P"
display "B"
    rectangle 0,0 20,20 fill 0xFF0000
erase ""
    objects = "B"
interaction "Ask"
    calculation "a" keypress
        branch = exit_interaction
        script
            DisplayIconNoErase(IconID@"B")
wait ""
)");
    piece.Play("wait 100\nkey a\nwait 100\nshot a.png\n");
    EXPECT_EQ(piece.Shot("a.png").Count(kRed), 20 * 20);
}

// The icon's script runs before its x is worked out, so the block stands at 100 in the first pass
// and at 200 in the second. In that second pass it also rises from layer 0 to layer 1. A total of
// 20 * 20 red dots proves that nothing is left at 100.
TEST(Display, AnObjectThatGoesBackAndRisesAtOnceLeavesNoTrace) {
    PlayedPiece piece(R"(
piece "Rises"
variable x = 0
variable l = 0
map "Again"
    display "Block"
        rectangle 0,0 20,20 fill 0xFF0000
        x = "x"
        y = "50"
        script
            x := x + 100
            LayerDisplay(l)
wait "Look"
    ends_by_key
calculation "Loop"
    script
        l := 1
        GoTo(IconID@"Again")
)");
    piece.Play("wait 100\nkey a\nwait 100\nshot a.png\n");
    EXPECT_EQ(piece.Shot("a.png").At(200, 50), kRed);
    EXPECT_EQ(piece.Shot("a.png").Count(kRed), 20 * 20);
}

// "Below" comes later but in a lower layer, so the inverting rectangle has to be applied again to
// the new ground: white turns black inside, and the black frame at x 10 turns white.
TEST(Display, InvertingInkDrawnDirectlyStaysWhenAnotherComesUnderIt) {
    PlayedPiece piece(R"(piece "Direct"
display "Above"
    rectangle 0,0 40,40 fill black ink inverse
    layer = "1"
    direct
display "Below"
    rectangle 10,10 90,90
    direct
wait ""
    ends_by_key
)");
    piece.Play("wait 100\nshot a.png\n");
    EXPECT_EQ(piece.Shot("a.png").At(20, 20), 0x000000u);
    EXPECT_EQ(piece.Shot("a.png").At(10, 20), 0xFFFFFFu) << "the black frame, inverted";
}

TEST(Display, InvertingInkStaysWhenAButtonComesUnderIt) {
    PlayedPiece piece(R"(piece "Round"
display "Above"
    rectangle 0,0 100,100 fill black ink inverse
interaction "Below"
    layer = "-1"
    map "Continue" button
        area = 20 20 120 50
        definition = 1
)");
    piece.Play("wait 100\nshot a.png\n");
    // The point is within the button's area, near its left edge. The inverted ground must remain
    // there, and not be wiped by a plain rectangle behind the button.
    EXPECT_EQ(piece.Shot("a.png").At(22, 35), 0x000000u) << "where the button has nothing to draw";
}

TEST(Display, AMenuBarOnAFullScreenKeepsItsCaptionOutOfSight) {
    PlayedPiece piece(R"(piece "Full"
    size = screen
    menu_bar
    menu_overlays
calculation "Ask"
    script
        Note(WindowTop)
)");
    EXPECT_EQ(piece.Play("wait 100\n"), "19");
}

// The press comes after 100 ms and "Press" ends after 150 ms, so the mouse button is already down
// when DrawBox runs. All of the limiting rectangle's coordinates are 0, which must mean no limit:
// the box reaches from 20,20 to 50,40.
TEST(Display, AnEmptyRectangleDoesNotConfineWhatTheLearnerDraws) {
    PlayedPiece piece(R"(
piece "Draws"
wait "Press"
    time = "0.15"
calculation "Band"
    script
        DrawBox(-1, 0, 0, 0, 0)
wait "Look"
    ends_by_key
)");
    piece.Play("wait 100\npress 20,20\nwait 100\nmove 50,40\nrelease 50,40\nwait 100\nshot a.png\n");
    EXPECT_EQ(piece.Shot("a.png").Count(0, {20, 20, 50, 40}), 30 * 20);
}

// The loop draws 5001 * 3 boxes, but later ones hide the earlier, so few need to be kept for
// resuming. Boxes drawn in mode 2 are different: each one changes the result, and dropping one of
// the three would turn the square white again.
TEST(Display, WhatAScriptDrawsOverAndOverIsKeptOnce) {
    PlayedPiece piece(R"(
piece "Rests"
    resumes
variable n = 0
calculation "Draws"
    script
        SetFrame(0)
        repeat with n := 1 to 5001
            SetFill(1, RGB(0, 0, 255))
            Box(0, 20, 20, 60, 60)
            SetFill(1, RGB(255, 0, 0))
            Box(0, 0, 0, 40, 40)
            Box(0, 0, MOD(n, 30), 40, 40)
        end repeat
        SetFill(1, RGB(0, 0, 255))
        Box(0, 20, 20, 60, 60)
        SetMode(2)
        repeat with n := 1 to 3
            Box(0, 100, 0, 110, 10)
        end repeat
wait "Look"
    ends_by_key
)");
    piece.Play("wait 100\nshot a.png\n");
    ShotPicture shot = piece.Shot("a.png");
    EXPECT_EQ(shot.Count(kBlue), 40 * 40) << "the last one lies on top";
    EXPECT_EQ(shot.Count(kRed), 40 * 40 - 20 * 20);
    EXPECT_EQ(shot.Count(0), 10 * 10) << "inverted three times";
    // The second session draws the picture from what was stored, so equality shows that leaving
    // out hidden boxes has changed neither colours nor order.
    piece.Play("wait 100\nshot b.png\n");
    EXPECT_TRUE(shot == piece.Shot("b.png"));
    // One byte for each box drawn would already exceed this limit.
    EXPECT_LT(std::filesystem::file_size(piece.Path("c/WINDOWS/Q6W_DATA/PIECE.rec")), 5000u);
}

TEST(IconObjects, AreHitFromTheTopAndKeepTheOrderOfTheirLayers) {
    PieceRun run(R"(
piece "Hits"
display "Ring"
    ellipse 0,0 100,100
    layer = "2"
    x = "150"
    y = "150"
display "A"
    rectangle 100,100 200,200 fill red
display "B"
    rectangle 100,100 200,200 fill blue
wait "Look"
    ends_by_key
)");
    PieceRun::Wait(50);
    auto at = [](Point point) {
        DisplayObjectPtr hit = IconObjectAtPoint(point);
        return hit ? GetIconTitle(TrailerOf(*hit).icon) : "";
    };
    // The ring is not filled: it is hit on its line at 101,150, but at its middle the hit goes
    // through to "B", which was shown after "A" in the same layer.
    EXPECT_EQ(at({101, 150}), "Ring");
    EXPECT_EQ(at({150, 150}), "B");
    // The ring's line would pass here if it stood where it was drawn. It was moved to a centre of
    // 150,150, so nothing is hit.
    EXPECT_EQ(at({1, 50}), "");

    NodeId a = NodeFindByName(kPieceSlot, "A").icon;
    // Moves "A" and lists the titles from the bottom to the top. The moves add up, since each call
    // starts from the order that the one before has left.
    auto order = [&](int32_t layer, LayerPlace place) {
        SetIconObjectLayer(ObjectKind::kDisplay, a, layer, place);
        std::string titles;
        ForEachIconObject(
            [&](DisplayObject& object) { return (titles += GetIconTitle(TrailerOf(object).icon)), true; });
        return titles;
    };
    // "A" is in layer 0 already, and kAnywhere leaves it beneath "B" instead of raising it within
    // the layer.
    EXPECT_EQ(order(0, LayerPlace::kAnywhere), "ABRing");
    EXPECT_EQ(order(2, LayerPlace::kBelow), "BARing");
    EXPECT_EQ(order(2, LayerPlace::kAbove), "BRingA");
    EXPECT_EQ(order(-1, LayerPlace::kAnywhere), "ABRing");

    HideIconObject(ObjectKind::kDisplay, NodeFindByName(kPieceSlot, "B").icon);
    EXPECT_EQ(at({150, 150}), "A");
}

// The colour table begins after 14 + 40 = 54 bytes. One bit for a dot allows two colours, so the
// count of 7 is cut to 2 and the table needs 8 bytes. With the first colour alone the file is
// refused, and with the second one added it is read.
TEST(PaletteFile, MustHoldAllTheColoursThatItCounts) {
    ByteWriter file;
    file.Text("BM");
    file.Zeros(12);
    file.U32(40);
    file.Zeros(10);
    file.U16(1);
    file.Zeros(16);
    file.U32(7);  // colours in use, which one bit cannot name
    file.Zeros(4);
    file.U32(0x112233);
    EXPECT_FALSE(ReadPaletteFile(file.bytes()));
    file.U32(0);
    EXPECT_EQ(ReadPaletteFile(file.bytes()).value().colors,
              (std::vector{platform::Rgb(0x11, 0x22, 0x33), Color{0}}));
}

}  // namespace
}  // namespace player
