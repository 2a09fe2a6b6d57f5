// Imported images on the presentation, in the real program.
#include "tests/engine/played_piece.h"

namespace {

// A bitmap file of two pixels: a colour, then white.
std::string Bitmap(const std::string& blueGreenRed) {
    // The size 62 is 54 bytes of headers plus one row: two pixels of three bytes make 6, and two
    // zero bytes fill the row up to a multiple of four.
    return "chars \"BM\" u32 62 0 54 40 2 1 u16 1 24 zeros 24 hex " + blueGreenRed + " FF FF FF 00 00\n";
}
// Bitmaps store blue first, so 00 00 FF is red. With "resumes", a second Play goes on where the
// first one stopped.
const std::string kHead = "piece \"Images\"\n    resumes\ndata \"red\" = " + Bitmap("00 00 FF");
// Ends most pieces here, so that the presentation is still standing when the shot is taken.
const std::string kStay = "wait \"Stay\"\n    time = \"1000\"\n";

TEST(MediaMembers, MoveAreHitAndComeBackInTheNextSession) {
    PlayedPiece piece(kHead + R"(
display "Ground"
    rectangle 0,0 300,100 fill 0x00FF00
display "Images"
    image 10,10 50,30 embedded BMP data "red" ink transparent
    image 10,40 50,60 stored BMP data "red" ink opaque part 0,0 1,1
    movable = freely
)" + kStay);
    // The first drag starts at 40,20, on the white half of the transparent image, and must move
    // nothing. The second starts at 15,15 on the red half and carries it 100 to the right.
    piece.Play(
        "wait 100\npress 40,20\nmove 40,90\nrelease 40,90\npress 15,15\nmove 115,15\nrelease 115,15\nwait "
        "100\nshot a.png\n");
    const ShotPicture moved = piece.Shot("a.png");
    // The transparent image stretches two pixels over 40 x 20, which leaves 20 x 20 = 400 red. The
    // other one shows only its red pixel, over 40 x 20 = 800.
    EXPECT_EQ(moved.Count(0xFF0000), 1200);
    EXPECT_EQ(moved.Count(0xFF0000, {110, 10, 130, 30}), 400);
    // The white half now lies over 130 to 150, and the green ground shows through it.
    EXPECT_EQ(moved.At(140, 20), 0x00FF00u);
    // No drag this time: the moved places must come from the records of the first session.
    piece.Play("wait 100\nshot b.png\n");
    EXPECT_TRUE(piece.Shot("b.png") == moved);
}

TEST(MediaMembers, AreDescribedAndPreloaded) {
    PlayedPiece piece(kHead + R"(
calculation "Ask"
    script
        things := GetIconContents(IconID@"Images")
        Note(things[1][#storage] ^ things[1][#Format] ^ " " ^ things[2][#filename] ^ things[2][#Format] ^ " ")
        Note(Preload(IconID@"All") ^ " " ^ Preload(IconID@"Choice") ^ " " ^ Preload(99999) ^ " ")
        Note(Unload(IconID@"All") ^ Unload(-1))
variable things
map "All"
    display "Images"
        image 10,10 50,30 stored BMP data "red"
        image 10,40 50,60 linked "gone.tif"
    decision "Choice"
        map "Path"
)" + kStay);
    // The number 99999 belongs to no icon of this small piece, so Preload gives 0 for it. Unload
    // gives 0 for a map and for -1 alike.
    EXPECT_EQ(piece.Play("wait 100\nshot a.png\n"), "#internalBMP gone.tifTIFF 4 1 0 00");
    // Only the stored image adds red, half of its 40 x 20. The file gone.tif does not exist, and
    // the empty output below shows that the learner is not told of it.
    EXPECT_EQ(piece.Shot("a.png").Count(0xFF0000), 400);
    EXPECT_EQ(piece.output(), "");
}

// With the ceiling at 0 only what takes no memory counts. An interaction fails with what hangs on it.
TEST(MediaMembers, PreloadingStopsAtTheMemoryCeiling) {
    // These 256 maps push "Far" onto another page of the piece than the icons at its start.
    std::string filler;
    for (int i = 0; i < 256; ++i) filler += "    map \"Filler\"\n";
    PlayedPiece piece(kHead + R"(
calculation "Ask"
    script
        BackDoor(7, -2000000000)
        Note(Preload(IconID@"All") ^ " " ^ Preload(IconID@"Far"))
        Quit()
map "All"
    interaction "Question"
        map "Answer" keypress
            display "Ball"
                ellipse 10,10 110,60 fill red
map "Many"
)" + filler + "calculation \"Far\"\n    script\n        Quit()\n");
    EXPECT_EQ(piece.Play("wait 100\n"), "-2 0");  // the data of the far one's page are not in memory
}

// A linked bitmap file of one pixel.
std::string BitmapFile(const char (&blueGreenRed)[4]) {
    // The length is given because the zero bytes would otherwise end the string. 30 + 24 header
    // bytes and 4 for the row make 58, the 0x3A at the front. The parameter takes three colour
    // bytes, and the closing zero of the literal serves as the row's padding.
    return std::string("BM\x3A\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\1\0\0\0\1\0\0\0\1\0\x18\0", 30) +
           std::string(24, '\0') + std::string(blueGreenRed, 4);
}

TEST(MediaMembers, APreloadedFileIsKeptUntilItIsUnloaded) {
    // The script deletes the file after preloading it, so what is shown can only come from memory:
    // all of 40 x 20 = 800 when it was kept, nothing once it was unloaded.
    for (const auto& [unload, reds] : {std::pair("0", 800), {R"(Unload(IconID@"Image"))", 0}}) {
        PlayedPiece piece(kHead + R"(
calculation "Ahead"
    script
        Note(Preload(IconID@"Image"))
        DeleteFile(FileLocation ^ "A.BMP")
        done := )" + unload +
                          R"(
variable done
display "Image"
    image 10,10 50,30 linked "A.BMP"
)" + kStay);
        piece.Write("c/A.BMP", BitmapFile("\0\0\xFF"));
        EXPECT_EQ(piece.Play("wait 100\nshot a.png\n"), "1");
        EXPECT_EQ(piece.Shot("a.png").Count(0xFF0000), reds);
    }
}

TEST(MediaMembers, FollowTheirFileWhenShownAgainAndAfterAResume) {
    PlayedPiece piece(kHead + R"(
variable name = "A.BMP"
variable rounds
display "Image"
    updates_variables
    image 10,10 50,30 named "name"
calculation "Again"
    script
        rounds := rounds + 1
        if rounds = 1 then GoTo(IconID@"Image")
calculation "Second"
    script
        name := "B.BMP"
wait "Pause"
    time = "1"
calculation "Third"
    script
        name := "A.BMP"
)" + kStay);
    piece.Write("c/A.BMP", BitmapFile("\0\0\xFF"));
    piece.Write("c/B.BMP", BitmapFile("\xFF\0\0"));
    // Within 300 ms the image is shown, shown again by the one GoTo, and then switched to B.BMP;
    // the shot falls into the pause of one second.
    piece.Play("wait 300\nshot a.png\n");
    EXPECT_EQ(piece.Shot("a.png").Count(0x0000FF), 800);
    // The second session finishes the pause and sets the name back, so the resumed image has to
    // follow its variable to the red file.
    piece.Play("wait 2000\nshot b.png\n");
    EXPECT_EQ(piece.Shot("b.png").Count(0xFF0000), 800);
}

// Its icons and records then have other numbers, and in a session without it there is nothing to see.
TEST(MediaMembers, ThoseOfAChangedLibraryAreBackAfterAResume) {
    PlayedPiece piece(R"(
piece "Linked"
    resumes
    links_by_name
variable n
display "Mixed"
    link "SHARED.Q6E" 7 "Mixed"
    updates_variables
interaction ""
    calculation "l" keypress
        script
            n := n + 1
)");
    // Writes the library anew under the same name. Whatever comes in as "first" stands before
    // "Mixed" and shifts the numbers of the icons and records after it.
    auto addLibrary = [&](const std::string& first) {
        piece.Add("SHARED.Q6E", "library \"Shared\"\nvariable n\ndata \"red\" = " + Bitmap("00 00 FF") +
                                    "data \"blue\" = " + Bitmap("FF 00 00") + first + R"(
display "Mixed"
    image 10,10 50,30 stored BMP data "red"
    text 10,100 300,130 "n is {n}"
    image 10,40 50,60 stored BMP data "blue"
)");
    };
    addLibrary("");
    piece.Play("wait 100\n");
    addLibrary("display \"New\"\n    image 0,0 9,9 stored BMP data \"blue\"\n    text 0,0 100,20 \"new\"\n");
    const std::string kSteps = "wait 100\ntype l\nwait 100\nshot ";
    piece.Play(kSteps + "resumed.png\n");
    EXPECT_EQ(piece.Shot("resumed.png").Count(0xFF0000, {10, 10, 50, 30}), 400);
    // Without the saved records the next session starts from the beginning. One typed l makes n 1
    // there as well as in the resumed session, so both pictures must be alike.
    std::filesystem::remove_all(piece.Path("c/WINDOWS/Q6W_DATA"));
    piece.Play(kSteps + "fresh.png\n");
    EXPECT_TRUE(piece.Shot("resumed.png") == piece.Shot("fresh.png"));

    std::filesystem::rename(piece.Path("c/SHARED.Q6E"), piece.Path("c/AWAY"));
    // A session without the library: Cancel answers the question about it, and the typed l still
    // changes n.
    piece.Play("answer Cancel\nwait 100\ntype l\nwait 100\n");
    std::filesystem::rename(piece.Path("c/AWAY"), piece.Path("c/SHARED.Q6E"));
    piece.Play("wait 100\nshot back.png\ntype l\nwait 100\nshot next.png\n");
    EXPECT_EQ(piece.Shot("back.png").Count(0xFF0000, {10, 10, 50, 30}), 400);
    // Only the typed l lies between the two shots, so the difference must come from the text
    // showing n.
    EXPECT_FALSE(piece.Shot("back.png") == piece.Shot("next.png")) << "the text still follows its variable";
}

TEST(MediaMembers, ThoseOfALibraryFindTheirFilesAndRecords) {
    PlayedPiece piece(R"(
piece "Linked"
variable name = "A.BMP"
display "Images"
    link "SHARED.Q6E" 7 "Images"
    updates_variables
sound "Bell"
    link "SHARED.Q6E" 8 "Bell"
    concurrency = concurrent
calculation "Change"
    script
        Note(MediaLength@"Bell" ^ " " ^ SoundBytes@"Bell")
        name := "B.BMP"
)" + kStay);
    // Here "name" is the second variable, while in the piece it is the first, so a link by
    // position would find the wrong one.
    piece.Add("SHARED.Q6E", "library \"Shared\"\ndata \"red\" = " + Bitmap("00 00 FF") + R"(
variable other
variable name
display "Images"
    image 10,10 50,30 linked "A.BMP"
    image 10,40 50,60 named "name"
    image 10,70 50,90 stored BMP data "red"
sound "Bell"
    audio linked "A.WAV"
)");
    piece.Write("c/A.BMP", BitmapFile("\0\0\xFF"));
    piece.Write("c/B.BMP", BitmapFile("\xFF\0\0"));
    piece.Write(
        "c/A.WAV",
        std::string(
            "RIFF\x88\0\0\0WAVEfmt \x10\0\0\0\1\0\1\0\x10\x27\0\0\x10\x27\0\0\1\0\x08\0data\x64\0\0\0", 44) +
            std::string(100, '\x80'));
    // The sound has 100 samples at 10000 a second, which is 10 ms. Its file has 44 bytes of header
    // and those 100, which is 144.
    EXPECT_EQ(piece.Play("wait 300\nshot a.png\n"), "10 144");
    // Red comes from A.BMP with 800 and from the stored bitmap's left half with 400. Blue is
    // B.BMP, reached through the piece's own variable.
    EXPECT_EQ(piece.Shot("a.png").Count(0xFF0000), 1200);
    EXPECT_EQ(piece.Shot("a.png").Count(0x0000FF), 800);
}

TEST(SmoothText, HasGreyEdges) {
    PlayedPiece piece(R"(
piece "Texts"
display "Both"
    text 10,10 200,40 "Wavy words" smooth
    text 10,50 200,80 "Wavy words"
)" + kStay);
    piece.Play("wait 100\nshot a.png\n");
    const ShotPicture shot = piece.Shot("a.png");
    const auto greys = [&](const platform::Rect& area) {
        // Whatever is neither black nor white counts as grey, so the areas must hold nothing but
        // text on the plain ground.
        return area.width() * area.height() - shot.Count(0, area) - shot.Count(0xFFFFFF, area);
    };
    EXPECT_GT(greys({10, 10, 200, 40}), 100);
    EXPECT_EQ(greys({10, 50, 200, 80}), 0);
}

}  // namespace
