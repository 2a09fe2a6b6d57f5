// Whole pieces in the real player, from its start to its end.
#include "tests/shell/rehearsed_player.h"
#include "tests/store/test_pieces.h"

namespace {

class PlayedPieces : public testing::Test {
 protected:
    void Make(const std::string& name, std::string_view text) {
        player::Bytes piece = MakeTestPiece(text);
        player_.Write(name, {piece.begin(), piece.end()});
    }

    RehearsedPlayer player_;
};

TEST_F(PlayedPieces, CalculationsWriteTheirResults) {
    player_.CopyCase("calc.q6r", "c/CALC.Q6R");
    EXPECT_EQ(player_.Play("wait 100\n", "'C:\\CALC.Q6R'").status, 0);
    player::Bytes expected = ReadCase("calc.out");
    EXPECT_EQ(player_.Read("c/OUT.TXT"), std::string(expected.begin(), expected.end()));
}

TEST_F(PlayedPieces, GoOnWhereTheyWereLeft) {
    Make("c/A.Q6R", R"(
piece "A"
    property 0x200 0x308 = 1
variable n
decision "D"
    property 0x200 0x5E0 = 3
    expression 1002 = "3"
    map "Lap" kind 1
        calculation "Count"
            script
                n := n + 1
                AppendExtFile("C:\\LOG.TXT", n ^ " ")
        wait "Key"
            property 0x200 0x640 = 1
calculation "End"
    script
        AppendExtFile("C:\\LOG.TXT", "end of " ^ RepCount ^ " laps in " ^ Sessions ^ " sessions")
        QuitRestart(1)
)");
    auto play = [this](const std::string& steps) { return player_.Play(steps, "'C:\\A.Q6R'").status; };
    EXPECT_EQ(play("wait 100\nclose\n"), 0);
    EXPECT_EQ(player_.Read("c/LOG.TXT"), "1 ");
    EXPECT_EQ(play("wait 100\nkey Enter\nwait 100\nclose\n"), 0);
    EXPECT_EQ(player_.Read("c/LOG.TXT"), "1 2 ");
    EXPECT_EQ(play("wait 100\nkey Enter\nwait 100\nkey Enter\nwait 100\n"), 0);
    EXPECT_EQ(player_.Read("c/LOG.TXT"), "1 2 3 end of 3 laps in 3 sessions");
    // It ended with a restart, so the next start is a first one.
    EXPECT_EQ(play("wait 100\nclose\n"), 0);
    EXPECT_EQ(player_.Read("c/LOG.TXT"), "1 2 3 end of 3 laps in 3 sessions1 ");
}

}  // namespace
