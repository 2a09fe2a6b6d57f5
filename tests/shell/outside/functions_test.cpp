// Outside functions, called by scripts in the real program; and BackDoor.
#include "tests/shell/outside/outside_piece.h"

using testing::HasSubstr;

namespace {

std::string Function(const std::string& name, const std::string& prototype, const std::string& entry = "",
                     const std::string& library = "TOOLBOX.UCD") {
    return "function \"" + name + "\" \"" + prototype + "\"" +
           (library.empty() ? "" : " library \"" + library + "\"") +
           (entry.empty() ? "" : " entry \"" + entry + "\"") + "\n";
}

constexpr auto Script = OutsidePiece::Script;

TEST(OutsideFunctions, EachLetterPassesAndReturnsItsType) {
    std::string functions = Function("Show", "SBCIWLUFDPS") + Function("Half", "FF") +
                            Function("Third", "DD") + Function("Scribble", "SS") +
                            Function("ByAddress", "SP", "Scribble") + Function("AfterContext", "LAL") +
                            Function("Skipping", "LL?L", "Sum") + Function("Never", "?L", "Same") +
                            "variable word = \"abcdefg\"\n";
    for (std::string letter : {"B", "C", "I", "W", "U", "V"})
        functions += Function("As" + letter, letter + "L", "Same");
    OutsidePiece piece(functions, Script({
                                      R"(? Show(511, 255, 65535, -1, "70000", -1, 1.5, 2.5, -3, 12))",
                                      "? Show(1)",
                                      R"(? AsB(-2) ^ " " ^ AsC(254) ^ " " ^ AsI(65534) ^ " " ^ AsW(-2))",
                                      R"(? AsU(-2) ^ " " ^ AsV(5) ^ " " ^ Never(5))",
                                      R"(? Half(3) ^ " " ^ Third(7.5, "dropped"))",
                                      "? Scribble(word) ^ ByAddress(word) ^ word",
                                      R"(? AfterContext(42) ^ " " ^ Skipping(1, 20, 300))",
                                      R"-(? Eval("Half(1) + Half(2, 3)"))-",
                                  }));
    EXPECT_EQ(
        piece.Play("wait 100\n"),
        "255 -1 -1 65535 70000 4294967295 15 25 -3 <12>|1 0 0 0 0 0 0 0 0 <>|254 -2 -2 65534|-2 0 |1.5 2.5|"
        "*bcdefg*bcdefgabcdefg|42 301|1.5|");
    EXPECT_EQ(piece.output(), "");
}

TEST(OutsideFunctions, EntriesAndLibrariesAreFoundByOtherNames) {
    OutsidePiece piece(
        Function("Plus", "") + Function("Twelve", "L", "@12") +
            Function("Wide", "L", "Count", "D:\\\\X\\\\TOOLBOX.U32") +
            Function("Plain", "L", "Count", "toolbox.dll") + Function("ordinal_12", "") +
            Function("Second", "L", "Count", "SECOND.DLL"),
        Script({"? Wide()", "? Plain()", "? Plus(2, 3)", "? Twelve()", "? ordinal_12()", "? Second()"}));
    piece.Copy("toolbox", "SECOND.DLL");
    EXPECT_EQ(piece.Play("wait 100\n"), "1|2|5|12|12|1|");
    EXPECT_EQ(piece.output(), "");

    std::filesystem::remove(piece.Path("c/SECOND.DLL"));
    std::filesystem::remove_all(piece.Path("c/WINDOWS"));
    piece.Play("wait 100\n");
    EXPECT_THAT(piece.output(), HasSubstr("no entry point named \"ordinal_12\""));
}

TEST(OutsideFunctions, OpenTheFilesThatScriptsName) {
    OutsidePiece piece(Function("FirstLine", "SS"),
                       Script({R"(? FirstLine(FileLocation ^ "WORDS.TXT"))", R"(? FirstLine("words.txt"))",
                               R"(? FirstLine("C:\\WHAT?.TXT"))", R"(? FirstLine(""))"}));
    piece.Write("c/Words.txt", "hello\n");
    EXPECT_EQ(piece.Play("wait 100\n"), "hello|hello|no path|no path|");
}

TEST(OutsideFunctions, LibrariesAreUnloadedWithTheirPiece) {
    OutsidePiece piece(Function("Tally", "L", "Count"),
                       Script({"? Tally()", "? Tally()", R"(JumpFile("NEXT.Q6R"))"}));
    piece.Add("NEXT.Q6R", "piece \"Next\"\n" + Function("Twelve", "L", "@12") +
                              Function("Tally", "L", "Count") + Script({"? Twelve()", "? Tally()"}));
    EXPECT_EQ(piece.Play("wait 500\n"), "1|2|12|1|");
}

TEST(OutsideFunctions, EachFailureHasItsMessageAndThePieceGoesOn) {
    struct Case {
        std::string function, call, message;
        int length = 0;
    };
    const Case kCases[] = {
        {Function("F", "L", "", "NONE.DLL"), "F()",
         "Unable to locate a component needed by this file (NONE.ucd)"},
        {Function("F", "L", "", "PE.DLL"), "F()",
         "not loadable as a native 16 bit dll on this platform (PE.DLL)"},
        {Function("F", "L", "", "NE.U32"), "F()",
         "not loadable as a native 16 bit dll on this platform (NE.U32)"},
        {Function("F", "L", "", "CUT.DLL"), "F()", "(CUT.DLL). [LoadLibrary reports error 11.]"},
        {Function("F", ""), "F()", "This file may be damaged."},
        {Function("F", "LL", "", ""), "F()", "in icon \"Script\". Wrong number of parameters."},
        {Function("F", "L", "getpid"), "F()", "no entry point named \"getpid\""},
        {Function("F", "SL", "Unended"), "F(-1)", "handle returned from user code function Unended"},
        {Function("F", "SL", "Unended"), "F(0) ^ F(40000)", "truncated to 30000 bytes", 30000},
        {Function("F", "SL", "Unended"), "F(100)", "Unended is not zero-terminated", 99},
    };
    for (const Case& test : kCases) {
        std::string line = "? CharCount(" + test.call + ")", length = std::to_string(test.length) + "|";
        OutsidePiece piece(test.function, Script({line, line}));
        const std::string stub = "MZ" + std::string(0x3A, '\0') + std::string("\x40\0\0\0", 4);
        piece.Write("c/PE.DLL", stub + std::string("PE\0\0", 4));
        piece.Write("c/NE.U32", stub + "NE\5\1");
        piece.Write("c/CUT.DLL", piece.Read("c/TOOLBOX.UCD").substr(0, 2000));
        EXPECT_EQ(piece.Play("answer Don't Show Further Errors\nwait 100\n"), length + length)
            << test.message;
        EXPECT_THAT(piece.output(), HasSubstr(test.message));
        EXPECT_EQ(std::ranges::count(piece.output(), '\n'), 2) << piece.output();  // one beep, one message
    }
}

// For whoever builds one.
TEST(OutsideFunctions, TheLogSaysWhyALibraryDoesNotLoad) {
    OutsidePiece piece(Function("F", "L", "", "CUT.DLL"), Script({"F()", "F()"}));
    piece.Write("c/CUT.DLL", piece.Read("c/TOOLBOX.UCD").substr(0, 2000));
    piece.Write("c/WINDOWS/Q6W.INI", "[Debug]\r\nShowErrors=yes\r\n");
    piece.Play("wait 100\n");
    EXPECT_THAT(piece.Read("c/WINDOWS/Q6W.LOG"), HasSubstr("CUT.DLL cannot be loaded: it is no library"));
}

TEST(BackDoor, OperationsAnswerAndKeepToTheirBounds) {
    OutsidePiece piece("",
                       "display \"Cover\"\n    covers_frame\n" +
                           Script({
                               "? BackDoor(0) ^ BackDoor(27) ^ BackDoor(8) ^ BackDoor(14) ^ BackDoor(20)",
                               "? BackDoor(1) ^ BackDoor(1, 2) ^ BackDoor(2) ^ BackDoor(1, 7)",
                               R"(? BackDoor(3, IconID@"Cover") ^ BackDoor(3, 999))",
                               "? BackDoor(6) ^ BackDoor(6, 99999999) ^ BackDoor(5, -1)",
                               R"(? BackDoor(7, 2147483647) ^ " " ^ BackDoor(7, -2147483647))",
                               "? BackDoor(11, 0) ^ BackDoor(11, 1) ^ BackDoor(18, 70000) ^ BackDoor(12, 0)",
                               "? (BackDoor(22, 1) > 2) ^ BackDoor(22, 70000)",
                           }));
    EXPECT_EQ(piece.Play("wait 100\n"), "0001|0223|10|-11|1073741823 0|10|10|");
}

}  // namespace
