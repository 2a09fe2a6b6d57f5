// Whole pieces in the real player, from its start to its end.
#include "tests/engine/played_piece.h"

namespace {

TEST(PlayedPieces, CalculationsWriteTheirResults) {
    RehearsedPlayer player;
    player.CopyCase("calc.q6r", "c/CALC.Q6R");
    EXPECT_EQ(player.Play("wait 100\n", "'C:\\CALC.Q6R'").status, 0);
    player::Bytes expected = ReadCase("calc.out");
    EXPECT_EQ(player.Read("c/OUT.TXT"), std::string(expected.begin(), expected.end()));
}

TEST(PlayedPieces, GoOnWhereTheyWereLeft) {
    PlayedPiece piece(R"(
piece "A"
    resumes
variable n
decision "D"
    repeat = fixed
    times = "3"
    map "Lap"
        calculation "Count"
            script
                n := n + 1
                Note(n ^ " ")
        wait "Key"
            ends_by_key
calculation "End"
    script
        Note("end of " ^ RepCount ^ " laps in " ^ Sessions ^ " sessions")
        QuitRestart(1)
)");
    EXPECT_EQ(piece.Play("wait 100\nclose\n"), "1 ");
    EXPECT_EQ(piece.Play("wait 100\nkey Enter\nwait 100\nclose\n"), "2 ");
    EXPECT_EQ(piece.Play("wait 100\nkey Enter\nwait 100\nkey Enter\nwait 100\n"),
              "3 end of 3 laps in 3 sessions");
    // It ended with a restart, so the next start is a first one.
    EXPECT_EQ(piece.Play("wait 100\nclose\n"), "1 ");
}

TEST(PlayedPieces, ShowTheirWindow) {
    PlayedPiece piece("piece \"Empty\"\n    size = 0\n");
    piece.Play("wait 100\nshot a.png\n");
    ShotPicture shot = piece.Shot("a.png");
    EXPECT_EQ(shot.width(), 512);
    EXPECT_EQ(shot.Count(shot.At(0, 0)), 512 * 342);
}

// The library is on the second disk: it is asked for when the piece opens, and again when that disk has been taken out.
TEST(PlayedPieces, AskForTheDiskWithTheirLibrary) {
    PlayedPiece piece(R"(
piece "Disks"
display "Red"
    link "A:\\SHARED.Q6E" 7 "Red"
wait "Look"
    ends_by_key
display "Blue"
    link "A:\\SHARED.Q6E" 8 "Blue"
wait "Look"
    ends_by_key
)");
    piece.Add("DISK2/SHARED.Q6E", R"(
library "Shared"
display "Red"
    rectangle 0,0 20,20 fill 0xFF0000
display "Blue"
    rectangle 20,0 40,20 fill 0x0000FF
)");
    std::filesystem::create_directories(piece.Path("c/DISK1"));
    setenv("Q6_DRIVES", "A=c/DISK1,removable", 1);
    piece.Play(R"(disk A=c/DISK2
file A:\SHARED.Q6E
wait 200
shot one.png
disk A=c/DISK1
key Enter
wait 100
screen asked.png
answer OK
wait 100
disk A=c/DISK2
answer OK
wait 200
shot two.png
)");
    // A disk that is lost does not keep the player from ending.
    piece.Play("disk A=c/DISK2\nfile A:\\SHARED.Q6E\nwait 200\ndisk A=c/DISK1\nkey Enter\nwait 100\n");
    unsetenv("Q6_DRIVES");
    EXPECT_EQ(piece.Shot("one.png").Count(0xFF0000), 400);
    EXPECT_EQ(piece.Shot("two.png").Count(0x0000FF), 400);
}

}  // namespace
