// Jumps from one piece to another, with the real program.
#include <gmock/gmock.h>

#include "tests/engine/played_piece.h"
#include "tests/shell/rehearsed_player.h"
#include "tests/store/test_pieces.h"

namespace {

using testing::HasSubstr;

// Builds pieces from text, plays them with scripted input and judges the jumps by what the pieces
// append to a common log. Files, records and log stay in the player's folders from one Play to the
// next within a test, so a later Play can resume what an earlier one left, and its expected text
// repeats the earlier entries. Make has to write a piece before a Play that uses it, and making it
// again under the same name replaces it.
class PieceJumps : public testing::Test {
 protected:
    void Make(const std::string& name, std::string_view text) {
        player::Bytes piece = MakeTestPiece(text);
        player.Write(name, {piece.begin(), piece.end()});
    }
    // Plays the piece and gives what the pieces have written so far.
    std::string Play(const std::string& steps = "wait 2000\n", const std::string& piece = "c/A/FIRST.Q6R") {
        run = player.Play(steps, piece);
        EXPECT_EQ(run.status, 0) << run.output;
        return player.Read("c/LOG.TXT");
    }

    RehearsedPlayer player;
    // Play replaces it, so the messages checked after a Play are those of the latest run only.
    RehearsedPlayer::Run run;
};

// The names differ from those of the first piece in upper and lower case, and "other" has a value
// of its own, so the log shows which variables were matched and carried. The new name tests the
// way back.
constexpr std::string_view kSecond = R"(
piece "Second"
variable scoreA = 0
variable scoreb = 0
variable name = "nobody"
variable other = 7
calculation "C"
    script
        AppendExtFile("C:\\LOG.TXT", "second " ^ scoreA ^ scoreb ^ name ^ other ^ FirstName ^ " ")
        name := "Bob"
        Quit()
)";

// The settings must be indented lines directly under the piece line. "Back" also writes Sessions,
// which tells whether the piece simply went on (1) or was left and opened again (2). The last wait
// keeps it open.
std::string First(const std::string& jump, const std::string& settings = "") {
    return "piece \"First\"\n" + settings + R"(
variable ScoreA = 1
variable ScoreB = 2
variable Name = "Ann"
variable Other = 3
calculation "Jump"
    script
        UserName := "Miller, kim"
        AppendExtFile("C:\\LOG.TXT", "first ")
        )" +
           jump + R"(
calculation "Back"
    script
        AppendExtFile("C:\\LOG.TXT", "back " ^ ScoreA ^ Name ^ Sessions ^ " ")
wait "W"
    ends_by_key
)";
}

// It begins with a setting, so it has to follow the piece line directly. The third read shows
// which file the write before it has reached.
const std::string kReads = R"(    resumes
calculation "C"
    script
        AppendExtFile("C:\\LOG.TXT", ReadExtFile("DATA.") ^ " " ^ ReadExtFile("Measurements.txt") ^ " ")
        WriteExtFile("Measurements.txt", "3")
        AppendExtFile("C:\\LOG.TXT", ReadExtFile("Measurements.txt") ^ " ")
wait "W"
    ends_by_key
)";

TEST_F(PieceJumps, CarryVariablesThereAndBack) {
    std::filesystem::create_directories(player.Path("c/A/SECOND"));  // no piece, though of that name
    Make("c/A/SECOND.Q6R", kSecond);
    Make("c/A/FIRST.Q6R", First(R"(ResumeIcon := IconID@"Back"
        JumpFileReturn("SECOND", "score*, name"))"));
    // "score*" brings 1 and 2, Name brings Ann, while "other" keeps its 7, and "Miller, kim" gives
    // the first name Kim. On return "Back" runs twice, once as ResumeIcon and once as the icon
    // behind the jump.
    EXPECT_EQ(Play(), "first second 12Ann7Kim back 1Bob2 back 1Bob2 ");
    EXPECT_FALSE(player.Has("c/WINDOWS/Q6W_DATA/RESUME.QP0"));
}

// Discs had names of 8 and 3 characters, and scripts could say more. Files are written under their whole names.
TEST_F(PieceJumps, FindFilesByTheirShortNames) {
    Make("c/A/INTRODUC.Q6R", "piece \"Short\"\n" + kReads);
    Make("c/A/FIRST.Q6R", First(R"(JumpFile("Introduction"))"));
    player.Write("c/A/DATA", {'1'});
    player.Write("c/A/MEASUREM.TXT", {'2'});
    EXPECT_EQ(Play(), "first 1 2 3 ");
    // Reading fell back on the short name, but writing made a new file under the long one, which
    // the next read then preferred.
    EXPECT_EQ(player.Read("c/A/MEASUREM.TXT"), "2");
    EXPECT_TRUE(player.Has("c/WINDOWS/Q6W_DATA/Introduc.rec"));
}

// A lesson is the same one by its long name and by the short form that old systems gave it.
TEST_F(PieceJumps, KnowLongNamesByTheirShortForms) {
    Make("c/A/Measuring with care.q6r", "piece \"Long\"\n" + kReads);
    Make("c/A/FIRST.Q6R", First(R"(JumpFile("MEASUR~1"))"));
    // The two spaces come from reading two files that do not exist yet. The second Play adds only
    // "first ", because the lesson resumes at its wait and does not run its script again.
    EXPECT_EQ(Play("wait 200\n", "'c/A/Measuring with care.q6r'"), "  3 ");
    EXPECT_EQ(Play(), "  3 first ") << "it goes on where it was left";
    EXPECT_EQ(run.output, "");
}

TEST_F(PieceJumps, GiveEachCarriedVariableAListOfItsOwn) {
    const std::string kVariables = "variable a\nvariable b\ncalculation \"C\"\n    script\n";
    // In the first piece both variables hold the same list. After the jump a change to b must
    // leave a as it was, so each has to arrive with its own.
    Make("c/A/FIRST.Q6R", "piece \"First\"\n" + kVariables + R"(
        a := [1, #red]
        b := a
        JumpFile("SECOND", "?")
)");
    Make("c/A/SECOND.Q6R", "piece \"Second\"\n" + kVariables + R"(
        AddLinear(b, 9)
        AppendExtFile("C:\\LOG.TXT", String(a) ^ String(b))
)");
    EXPECT_EQ(Play(), "[1, #red][1, #red, 9]");
}

// Its records were saved only for the return to it.
TEST_F(PieceJumps, ResumeAPieceThatKeepsNoRecordsAtItsStart) {
    Make("c/A/MENU.Q6R", "piece \"Menu\"\ncalculation \"C\"\n    script\n        ResumeFile()\n");
    Make("c/A/FIRST.Q6R", First(R"(JumpFileReturn("MIDDLE"))"));
    Make("c/A/SECOND.Q6R", "piece \"Second\"\ncalculation \"C\"\n    script\n        Quit()\n");
    Make("c/A/MIDDLE.Q6R", R"(
piece "Middle"
calculation "C"
    script
        AppendExtFile("C:\\LOG.TXT", "middle ")
        JumpFileReturn("SECOND")
calculation "D"
    script
        Quit(1)
)");
    // "middle " appears once, so the return from the second piece led to "D" and not back to the
    // start. Quit(1) then ends there without going back to the first piece.
    EXPECT_EQ(Play(), "first middle ");
    // Resumed from the menu, the middle piece begins at its start and notes its word again.
    EXPECT_EQ(Play("wait 2000\n", "c/A/MENU.Q6R"), "first middle middle ");
}

TEST_F(PieceJumps, StayWhereTheyAreWhenThePieceCannotBeFound) {
    Make("c/A/FIRST.Q6R", First(R"(JumpFile("NOWHERE"))"));
    // Sessions is still 1: after Cancel the piece goes on behind the jump without having been
    // left.
    EXPECT_EQ(Play("answer Cancel\nwait 1000\n"), "first back 1Ann1 ");
    Make("c/A/FIRST.Q6R", First(R"(JumpFile(""))"));
    EXPECT_EQ(Play(), "first back 1Ann1 first back 1Ann1 ");
    EXPECT_THAT(run.output, HasSubstr("message 28 "));
    Make("c/A/FIRST.Q6R", First(R"(JumpFile("FIRST", "", "Q:\\RECORDS"))"));
    Play();
    EXPECT_THAT(run.output, HasSubstr("not on-line"));
}

TEST_F(PieceJumps, ADamagedPieceBringsTheOldOneBack) {
    player.Write("c/A/SECOND.Q6R", "no piece at all");
    Make("c/A/FIRST.Q6R", First(R"(JumpFileReturn("SECOND"))"));
    // Here Sessions is 2, so the first piece had been closed and was opened again, with its
    // variables kept.
    EXPECT_EQ(Play("wait 1000\n"), "first back 1Ann2 ");
    EXPECT_THAT(run.output, HasSubstr("message 15 "));
}

// Whether its file or its records can't be opened: the old piece goes on as it was, also where nothing of it is saved.
TEST_F(PieceJumps, LoseNothingWhenTheNextPieceDoesNotOpen) {
    constexpr std::string_view kLesson = R"(
variable score = 0
calculation "Begin"
    script
        AppendExtFile("C:\\LOG.TXT", "begin ")
interaction "Menu"
    calculation "a" keypress
        script
            Resume := 0
            score := score + 20
    calculation "d" keypress
        script
            JumpFile("DAMAGED")
    calculation "r" keypress
        script
            JumpFileReturn("RECORDS")
    calculation "x" keypress
        script
            AppendExtFile("C:\\LOG.TXT", score ^ " ")
)";
    player.Write("c/A/DAMAGED.Q6R", "no piece at all");
    Make("c/A/RECORDS.Q6R", "piece \"Records\"\n    resumes\n");
    // A folder with something in it stands where the records file belongs, so the piece can be
    // found but its records can't be opened.
    std::filesystem::create_directories(player.Path("c/WINDOWS/Q6W_DATA/RECORDS.rec/full"));
    for (const char* settings : {"", "    resumes\n"}) {
        Make("c/A/FIRST.Q6R", "piece \"First\"\n" + std::string(settings) + std::string(kLesson));
        // The a makes the score 20 and x writes it. After the failed d another x still writes 20,
        // and after the failed r the next a makes it 40. The last x follows two more failures.
        // "begin " comes once in each run, so the lesson never starts over.
        Play(
            "wait 300\ntype axd\nwait 300\ntype xr\nwait 300\ntype axr\nwait 300\ntype d\nwait 300\n"
            "type x\nwait 300\n");
    }
    EXPECT_EQ(player.Read("c/LOG.TXT"), "begin 20 20 40 40 begin 20 20 40 40 ");
}

TEST_F(PieceJumps, ToADamagedPieceLeaveTheCloseBoxInReach) {
    player.Write("c/A/SECOND.Q6R", "no piece at all");
    Make("c/A/FIRST.Q6R", R"(
piece "First"
decision "For ever"
    repeat = until_true
    until = "0"
    calculation "C"
        script
            AppendExtFile("C:\\LOG.TXT", "j")
            JumpFile("SECOND")
)");
    // The jump fails and is tried again without end, so the run can finish only if closing the
    // window is noticed between the tries. Three entries show that it really was repeated.
    EXPECT_THAT(Play(), testing::StartsWith("jjj"));
}

// On the other machine for which pieces were made, ":" divided folders.
TEST_F(PieceJumps, UnderstandPathsWithColons) {
    Make("c/A/UNITS/SECOND.Q6R",
         "piece \"Second\"\n    resumes\ncalculation \"C\"\n    script\n        Quit(1)\n");
    // The leading colon starts from the folder of the piece, so this means A/UNITS/SECOND.Q6R,
    // with its records in A/KEPT.
    Make("c/A/FIRST.Q6R", First(R"(JumpFile(":UNITS:SECOND", "", ":KEPT"))"));
    Make("c/A/MENU.Q6R", R"(
piece "Menu"
calculation "C"
    script
        AppendExtFile("C:\\LOG.TXT", ResumeFileName(":KEPT"))
)");
    Play();
    EXPECT_TRUE(player.Has("c/A/KEPT/SECOND.rec"));
    EXPECT_EQ(Play("wait 100\n", "c/A/MENU.Q6R"), "first SECOND.q6r");
}

// Who quits on the way can go on there another day, and still comes back to the first piece.
TEST_F(PieceJumps, AreRememberedFromDayToDay) {
    const std::string kKeeps = "    resumes\n";
    Make("c/A/SECOND.Q6R", "piece \"Second\"\n" + kKeeps + R"(
calculation "C"
    script
        AppendExtFile("C:\\LOG.TXT", "second ")
        Quit(1)
calculation "D"
    script
        AppendExtFile("C:\\LOG.TXT", "on ")
        Quit()
)");
    Make("c/A/FIRST.Q6R", First(R"(JumpFileReturn("SECOND"))", kKeeps));
    Make("c/A/MENU.Q6R", R"(
piece "Menu"
calculation "C"
    script
        AppendExtFile("C:\\LOG.TXT", ResumeFileName() ^ " ")
        ResumeFile()
)");
    EXPECT_EQ(Play(), "first second ");
    EXPECT_TRUE(player.Has("c/WINDOWS/Q6W_DATA/RESUME.QP0"));
    // The second piece goes on at "D", and its plain Quit returns to the first piece, although the
    // program has been closed since the jump.
    EXPECT_EQ(Play("wait 2000\n", "c/A/MENU.Q6R"), "first second SECOND.q6r on back 1Ann2 ");
    EXPECT_EQ(Play("wait 2000\n", "c/A/MENU.Q6R"), "first second SECOND.q6r on back 1Ann2 FIRST.Q6R ")
        << "the first piece was closed at its last wait";
}

// A menu that knows no name must not take the learner's from the lesson that it resumes.
TEST_F(PieceJumps, LeaveTheNameThatAPieceHasKept) {
    Make("c/A/SECOND.Q6R", R"(
piece "Second"
    resumes
calculation "Sign in"
    script
        UserName := "Ann Lee"
interaction ""
    calculation "v" keypress
        script
            AppendExtFile("C:\\LOG.TXT", UserName ^ " " ^ FirstName ^ ";")
)");
    // On the first run nothing can be resumed, so it jumps. On the second it resumes the lesson
    // without having set a UserName, and that must not overwrite the saved one.
    Make("c/A/FIRST.Q6R", R"(
piece "First"
calculation "C"
    script
        if ResumeFileName() <> "" then ResumeFile()
        JumpFile("SECOND")
)");
    const std::string kSteps = "wait 200\ntype v\nwait 200\n";
    EXPECT_EQ(Play(kSteps), "Ann Lee Ann;");
    EXPECT_EQ(Play(kSteps), "Ann Lee Ann;Ann Lee Ann;");
}

// Not only the empty window, with the page behind it at once.
TEST_F(PieceJumps, BringAWholePageThroughTheirTransition) {
    const std::string settings = "    transition = wipe_right\n    transition_time = \"1\"\n";
    Make("c/A/SECOND.Q6R", R"(
piece "Second"
display "Head"
    rectangle 0,0 400,100 fill red
display "Text"
    rectangle 0,100 400,200 fill red
wait ""
    ends_by_key
)");
    Make("c/A/FIRST.Q6R", "piece \"First\"\n" + settings +
                              "wait \"\"\n    ends_by_key\n"
                              "calculation \"\"\n    script\n        JumpFile(\"SECOND\")\n");
    // The first picture is taken halfway through the wipe of one second, the other after its end.
    Play("wait 100\ntype x\nwait 500\nshot wipe.png\nwait 1000\nshot page.png\n");
    // The heights 50 and 150 lie in "Head" and "Text". At half time both are red at the left edge
    // and still white at the right, so the two displays come in together.
    for (int y : {50, 150}) {
        EXPECT_EQ(ShotPicture(player.Path("wipe.png")).At(5, y), 0xFF0000u);
        EXPECT_EQ(ShotPicture(player.Path("wipe.png")).At(395, y), 0xFFFFFFu);
        EXPECT_EQ(ShotPicture(player.Path("page.png")).At(395, y), 0xFF0000u);
    }
}

}  // namespace
