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

}  // namespace
