// Requests that a library sends to the real program, and the display objects that it serves.
#include "tests/shell/outside/outside_piece.h"

namespace {

constexpr auto Script = OutsidePiece::Script;
constexpr uint32_t kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF;

TEST(ClientRequests, ExpressionsVariablesAndPalettes) {
    OutsidePiece piece(
        WizardryFunctions() + "variable score = 5\n",
        Script({
            "Meet()",
            R"(? Work("score + 1", 3) ^ Work("score / 2", 3) ^ Work("score / 2", 1) ^ Work("[1]", 3))",
            R"(? Work("score := 7", 0) ^ score)",
            R"(? Work("", 3) ^ Work("nobody", 3) ^ Work("1", 9))",
            R"(? Read("score", "", 0) ^ Read("IconTitle", "Other", 0))",
            R"(? Read("IconTitle", "", IconID@"Other") ^ Read("score", "", 999))",
            R"(? Write("score", "many", 0) ^ score ^ Write("Pi", "3", 0))",
            R"(? Write("fresh", "a", 0) ^ " " ^ Write("fresh", "b", 1) ^ Read("fresh", "", 0))",
            R"(? Colors(5) ^ " " ^ Request(24582, 0, 0) ^ " " ^ Colors(0))",
            R"(? Request(24585, 0, 0) ^ " " ^ Request(24589, 0, 0) ^ " " ^ Request(24586, 2, 7))",
        }) + "map \"Other\"\n");
    EXPECT_EQ(piece.Play("wait 100\n"),
              "integer 6real 2.500000integer 2text [1]|text 77|error 20error 22error 20|integer 7text Other|"
              "text Othererror 23|0many12|22 0text b|5 0 256|18 0 -1|");
}

TEST(ClientRequests, ObjectsAreDrawnPressedMovedResumedAndErased) {
    const std::string wait = "wait \"Key\"\n    ends_by_key\n";
    OutsidePiece piece(
        WizardryFunctions() + "variable a\nvariable b\n",
        Script({
            "Meet()",
            R"(? MakePatch("WIZARDRY.DLL", "Patch", "x", 0, 1025) ^ MakePatch("NO.DLL", "Patch", "x", 0, 4))",
            R"(? MakePatch("WIZARDRY.DLL", "Missing", "x", 0, 4))",
            R"(a := MakePatch("WIZARDRY.DLL", "Patch", "a", 10, 4))",
            R"(b := MakePatch("WIZARDRY.DLL", "Patch", "b", 100, 1024))",
            "? Seen() ^ TellPatch(a, 1, 20)",
        }) + wait +
            Script({
                "? Seen()",
                R"(SetProperty("B", "color", 16711680))",
                R"(? GetProperty("a", "color") ^ GetProperty("c", "color") ^ MovePatch(b, 200))",
            }) +
            wait + Script({"Meet()", R"(CloseWindow("a"))", "Request(24577, 0, b)"}) + wait +
            Script({"? Seen()"}));
    EXPECT_EQ(piece.Play("wait 100\nshot made.png\nclick 15,20\nkey A\nwait 100\nshot moved.png\n"),
              "-30|-1|a0;b0;21|a5;a7;|color2550|");
    ShotPicture made = piece.Shot("made.png"), moved = piece.Shot("moved.png");
    EXPECT_EQ(made.Count(kRed), 2 * 1599);
    EXPECT_EQ(made.At(100, 10), kGreen);
    EXPECT_EQ(moved.Count(kRed), 1599);
    EXPECT_EQ(moved.Count(kBlue, {200, 10, 240, 50}), 1599);

    EXPECT_EQ(piece.Play("wait 100\nshot resumed.png\nkey A\nwait 100\nshot erased.png\nkey A\nwait 100\n"),
              "a4;b4;a12;b1;a1;|");
    EXPECT_TRUE(piece.Shot("resumed.png") == moved);
    EXPECT_EQ(piece.Shot("erased.png").Count(kRed) + piece.Shot("erased.png").Count(kBlue), 0);
}

}  // namespace
