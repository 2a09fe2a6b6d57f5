// PrintScreen in the real program. The pages of a rehearsal are rendered by pdftoppm.
#include <gmock/gmock.h>

#include "tests/engine/played_piece.h"

namespace {

using testing::HasSubstr;

const std::string kPiece = R"(
piece "Print"
    caption
    size = own
    window = i16 0 0 400 300
display "Box"
    rectangle 20,20 220,120 fill 0x3060A0
calculation "Print"
    script
        PrintScreen()
        PrintScreen()
        Note("done")
wait "Stay"
    time = "1000"
)";

// At 96 dots to the inch a pixel of the printed window comes out as one pixel of the page. With
// -singlefile the name is page.png without a number, so a second call replaces the first picture.
ShotPicture Rendered(const PlayedPiece& piece, const std::string& page) {
    const std::string command =
        "cd '" + piece.Path("") + "' && pdftoppm -r 96 -png -singlefile " + page + " page 2>errors";
    EXPECT_EQ(std::system(command.c_str()), 0);
    EXPECT_EQ(piece.Read("errors"), "");
    return piece.Shot("page.png");
}

TEST(PrintScreen, PrintsTheWindowAtItsSizeAndKeepsTheSettings) {
    PlayedPiece piece(kPiece);
    // Landscape is chosen for the first page alone. The second dialog gets just OK, so its page is
    // wide only if the setting was kept.
    EXPECT_EQ(piece.Play("answer Landscape\nanswer OK\nanswer OK\nwait 500\n"), "done");
    EXPECT_THAT(piece.output(), HasSubstr("page -> page-2.pdf"));
    for (const char* name : {"page-1.pdf", "page-2.pdf"}) {
        const ShotPicture page = Rendered(piece, name);
        EXPECT_GT(page.width(), page.height());
        // The box is 200 by 100 pixels. Its outline is some 600 pixels long, so 700 leaves room
        // for edges that are blended or shifted.
        EXPECT_NEAR(page.Count(0x3060A0), 200 * 100, 700);
    }
}

TEST(PrintScreen, PrintsNothingAfterCancelOrWithoutAPrinter) {
    PlayedPiece piece(kPiece);
    // Both calls are cancelled, and the script still goes on to its note.
    EXPECT_EQ(piece.Play("answer Cancel\nanswer Cancel\nwait 500\n"), "done");
    piece.Write("c/WINDOWS/WIN.INI", "[windows]\r\ndevice=\r\n");
    EXPECT_EQ(piece.Play("wait 500\n"), "done");
    EXPECT_THAT(piece.output(), HasSubstr("message 36 \"Cannot load default printer."));
    // Holds for both sessions, as neither may leave a page behind.
    EXPECT_FALSE(piece.Has("page-1.pdf"));
}

}  // namespace
