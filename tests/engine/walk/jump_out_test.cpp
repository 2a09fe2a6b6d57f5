// Jumps out to programs and documents, in the real program. A rehearsal tells what it would start.
#include "tests/engine/played_piece.h"

namespace {

// Plays a piece that makes one jump out, and checks both what the rehearsal reports as started,
// opened or printed and what the piece noted afterwards. The jump stands in the middle of a
// script: "goes on" in the log means that the piece continued at the next icon, and an empty log
// that it ended with the jump.
std::string Calling(const std::string& call) {
    return "piece \"Out\"\ncalculation \"Jump\"\n    script\n        " + call + R"(
        Note("same script ")
calculation "Next"
    script
        Note("goes on")
        Quit(1)
)";
}

TEST(JumpsOut, StartOpenAndPrint) {
    const struct {
        const char *call, *steps, *output, *log;
    } kCases[] = {
        {R"(JumpOutReturn("NOTEPAD"))", "", "start \"NOTEPAD.EXE\"\n", "goes on"},
        {R"(JumpOut("NOTEPAD", "a b;c.txt"))", "", "start \"NOTEPAD.EXE\" \"C:\\a b;c.txt\"\n", ""},
        {R"(JumpOutReturn("", "a b;c.txt"))", "", "open \"C:\\a b;c.txt\"\n", "goes on"},
        {R"(JumpPrintReturn("a b;c.txt"))", "", "print \"C:\\a b;c.txt\"\n", "goes on"},
        {R"(JumpPrintReturn("NOTEPAD", "C:\\a b;c.txt"))", "", "print \"C:\\a b;c.txt\"\n", "goes on"},
        {R"(JumpOut("C:\\GONE\\VIEW.EXE"))", "", "", "goes on"},
        {R"(JumpOut("C:\\GONE\\VIEW.EXE"))", "file C:\\TOOLS\\VIEW.EXE\n", "start \"C:\\TOOLS\\VIEW.EXE\"\n",
         ""},
        {R"(JumpOutReturn("", "gone.txt"))", "file C:\\a b;c.txt\n", "open \"C:\\a b;c.txt\"\n", "goes on"},
    };
    // "same script " is expected in no case, so the rest of the script is dropped even when the
    // program is not found and the piece goes on. Where the steps name a file, it replaces the
    // missing one.
    for (const auto& [call, steps, output, log] : kCases) {
        PlayedPiece piece(Calling(call));
        piece.Write("c/a b;c.txt", "words");
        piece.Write("c/TOOLS/VIEW.EXE", "MZ");
        EXPECT_EQ(piece.Play(std::string(steps) + "wait 100\n"), log) << call;
        EXPECT_EQ(piece.output(), output) << call;
    }
}

}  // namespace
