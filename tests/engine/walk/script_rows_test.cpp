// Functions and variables that ask the machine or the piece's stored data, and scripts that must not hang the player.
#include <gtest/gtest.h>

#include "tests/engine/played_piece.h"

namespace {

TEST(ScriptRows, AskAndPlaceTheWindow) {
    PlayedPiece piece(R"(piece "Demo"
    window = i16 0 0 400 300
calculation "Ask"
    script
        ResizeWindow(200, 100)
        MoveWindow(50, 70)
        Note(WindowLeft ^ "," ^ WindowTop ^ " " ^ WindowWidth ^ "x" ^ WindowHeight ^ " " ^ ScreenWidth)
        repeat while ~MouseDown
        end repeat
        Note(" " ^ CursorX ^ "," ^ CursorY ^ " " ^ ShiftDown ^ ControlDown ^ RightMouseDown)
        WaitMouseUp()
        Note(" " ^ MouseDown ^ " " ^ CursorX)
)");
    // MoveWindow takes the top before the left, so (50, 70) is read back as "70,50". The empty
    // loop ends only if the player takes in the mouse while a script runs. The digits 100 are
    // Shift, Control and the right button, in that order.
    EXPECT_EQ(
        piece.Play(
            "wait 300\nhold Shift\npress 20,30\nwait 300\nmove 25,30\nwait 50\nrelease 25,30\nwait 300\n"),
        "70,50 200x100 640 20,30 100 0 25");
}

TEST(ScriptRows, AWindowInSightTakesTheScreenWithIt) {
    PlayedPiece piece(R"(piece "Demo"
    size = own
    window = i16 -1000 -1000 400 300
calculation "Resize"
    script
        ResizeWindow(500, 400)
        Note(ScreenWidth ^ "x" ^ ScreenHeight)
        MoveWindow(0, 0)
        ResizeWindow(800, 600)
        Note(" " ^ ScreenWidth ^ "x" ^ ScreenHeight)
        ResizeWindow(32767, 32767)
        Note(" " ^ WindowWidth ^ "x" ^ WindowHeight)
        Quit()
)");
    // While the window lies out of sight at -1000, its new size leaves the screen at 640x480. Once
    // it is moved to 0,0 the screen follows it to 800x600. A size of 32767 is cut down to 4096.
    EXPECT_EQ(piece.Play("wait 300\n"), "640x480 800x600 4096x4096");
}

TEST(ScriptRows, ReadWhatIconsStore) {
    PlayedPiece piece(R"(piece "Demo"
calculation "Ask"
    script
        Note(IconTitleShort(IconID@"Page-- first") ^ "|" ^ (PageContaining(IconID@"Deep") = IconID@"Page-- first"))
        Note(PageContaining(IconID@"Ask") ^ PageContaining(IconID@"Deep", IconID@"Ask") ^ "|")
        Note(String(GetPostSize(IconID@"Deep", #display)) ^ String(GetPostSize(IconID@"Typed", #response)))
        Note(GetPostSize(IconID@"Deep", #response) ^ "|" ^ Keywords(IconID@"Deep"))
        Note(SetMotionObject(IconID@"Move", IconID@"Deep") ^ SetMotionObject(IconID@"Ask", IconID@"Deep"))
        Note("|" ^ RGB(300, 1, 2) ^ "|" ^ CutIcons() ^ String(GetSelectedIcons()))
        Quit()
framework "Book"
    map "Page-- first"
        display "Deep"
            item 75 = i16 30 40
motion "Move"
interaction "Question"
    map "Typed" kind 2
)");
    // The short title ends before the "--". Icons that do not fit the question answer with 0 or
    // with nothing. RGB keeps the low byte of each part and puts red lowest: 300 becomes 44, and
    // 44 + 1 * 256 + 2 * 65536 is 131372.
    EXPECT_EQ(piece.Play("wait 300\n"), "Page|100|point(30, 40)point(170, 18)|10|131372|0[]");
}

TEST(ScriptRows, TellTheTextsOfADisplay) {
    PlayedPiece piece(R"(piece "Demo"
variable none
variable things
calculation "Ask"
    script
        none := GetDispText(@"Words", 3)
        things := GetIconContents(@"Words")
        Note(String(things[2]) ^ GetDispText(@"Words", 1) ^ none ^ "|" ^ DisplayText@"Words")
display "Words"
    text 10,70 200,90 "one"
    text 10,100 200,120 "two"
)");
    // Asking for a third text where there are two gives an empty string, which is why nothing
    // stands between "one" and the bar.
    EXPECT_EQ(piece.Play("wait 100\n"),
              "[#type:#text, #rect:rect(10, 100, 200, 120), #text:\"two\"]one|one\r\ntwo");
}

TEST(ScriptRows, OnlyTheWalkStandsStillWhileTheLearnerDraws) {
    PlayedPiece piece(R"(piece "Demo"
display "Ball"
    rectangle 0,20 20,40 fill red
wait "Press"
    time = "0.15"
motion "Roll"
    target "Ball"
    concurrency = concurrent
    x = "300"
    y = "30"
    time = "0.5"
calculation "Band"
    script
        DrawBox(-1)
calculation "Ask"
    script
        Note(LastX ^ " " ^ DisplayX@"Ball")
)");
    // The button goes down during the wait before the motion, and DrawBox holds the walk until the
    // release. The ball needs half a second and the learner draws for longer, so it is already at
    // 300 when Ask reads it.
    EXPECT_EQ(piece.Play("wait 100\npress 100,25\nwait 100\nmove 200,60\nwait 1000\nmove 110,35\n"
                         "release 110,35\nwait 100\nshot a.png\n"),
              "110 300");
    // The box runs from 100,25 to 110,35, hence 10 by 10 black pixels. Anything more would be left
    // over from the larger box at 200,60.
    EXPECT_EQ(piece.Shot("a.png").Count(0), 10 * 10);
}

TEST(ScriptRows, LibrariesAreFoundOnTheSearchPath) {
    PlayedPiece piece(R"(piece "Demo"
    item 38 = text "C:\\OWN"
calculation "Ask"
    script
        Note(SearchPath)
        SearchPath := "C:\\X"
        Note(" " ^ SearchPath)
        Initialize()
        Note(" " ^ SearchPath)
        Quit()
display "Logo"
    link "SHARED.Q6E" 7 "Logo"
)");
    for (const char* folder : {"c/LIBS", "c/WINDOWS"})
        std::filesystem::create_directories(piece.Path(folder));
    // The library lies in the last folder of the search path, so the ones before it have to be
    // tried and passed over.
    piece.Add("LIBS/SHARED.Q6E", "library \"Shared\"\ndisplay \"Logo\"\n");
    piece.Write("c/WINDOWS/Q6W.INI", "[Directory]\r\nSearchPath=C:\\ALL\r\n[PIECE]\r\nSearchPath=D:\\\r\n");
    piece.Write("c/Q6W.INI", "[Directory]\r\nSearchPath=LIBS\r\n");  // the lesson's own
    // The piece's own path comes first, then the entry for this piece, the general one, and the
    // one beside the piece. A script's value replaces the whole path until Initialize brings it
    // back.
    EXPECT_EQ(piece.Play("wait 300\n"), R"(C:\OWN;D:\;C:\ALL;LIBS C:\X C:\OWN;D:\;C:\ALL;LIBS)");
    EXPECT_EQ(piece.output(), "");
}

TEST(ScriptRows, ALoopOfSlowStepsHearsTheCloseBox) {
    PlayedPiece piece(R"(piece "Demo"
variable a
variable b
variable turns
calculation "Compare"
    script
        a := Array(1.5, 4000)
        b := CopyList(a)
        Note("begun")
        repeat while a = b
            turns := turns + 1
            if turns = 30000 then Note(" and deaf")
        end repeat
)");
    // The lists are equal, so the loop has no end of its own, and each comparison goes through
    // 4000 values. If the player listened too seldom, the loop would reach 30000 turns and the log
    // would tell.
    EXPECT_EQ(piece.Play("wait 100\n"), "begun");
}

}  // namespace
