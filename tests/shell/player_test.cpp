// The whole program from outside: how it starts, what it shows and how it ends.
#include <gmock/gmock.h>

#include <regex>

#include "tests/shell/rehearsed_player.h"
#include "tests/store/test_pieces.h"

namespace {

using testing::HasSubstr;

// Each test gets a fixture of its own, and with it a fresh temporary folder that goes when the
// test ends. What the program did is judged by its exit status, its output and the files it leaves
// there.
class PlayerTest : public testing::Test {
 protected:
    // With a piece its client area can be seen; the open dialog is cancelled, and there is nothing to see.
    bool Opens(const std::string& arguments) {
        // A picture left by an earlier call would count as this one's and make an argument that
        // opens nothing look as if it had opened a piece.
        std::filesystem::remove(player.Path("piece.png"));
        RehearsedPlayer::Run run = player.Play("shot piece.png\n", arguments);
        EXPECT_EQ(run.status, 0) << arguments << ": " << run.output;
        return player.Has("piece.png");
    }

    RehearsedPlayer player;
};

TEST_F(PlayerTest, TheWholeCommandLineNamesThePiece) {
    player.CopyCase("p0.q6r", "X.q6r");
    player.CopyCase("p0.q6r", "two words.q6r");
    player.CopyCase("p0.q6r", "c/LESSON.Q6R");
    // Play hands the arguments to the shell unquoted, so "two words.q6r" reaches the program as
    // two arguments and opens only if they are joined again. The single quotes around the C: path
    // are for the shell too, which would otherwise swallow the backslash.
    const std::pair<const char*, bool> kCases[] = {
        {"X.q6r", true},
        {"x.Q6R", true},
        {"X.DOC", true},  // there is none, but the piece of that name
        {"X", false},     // no extension is added
        {"", false},
        {"two words.q6r", true},
        {"'C:\\LESSON.Q6R'", true},
        {"-TARGETWINDOW 12 X.q6r", false},
    };
    for (auto [arguments, opens] : kCases) EXPECT_EQ(Opens(arguments), opens) << arguments;
}

TEST_F(PlayerTest, EverySystemFunctionAndVariableHasItsHandler) {
    // Play runs whatever this member names, so the same folder and command line serve for another
    // program.
    player.program = BinariesFolder() + "/script_console";
    RehearsedPlayer::Run run = player.Play("", "--missing");
    EXPECT_EQ(run.status, 0);
    // Error output is collected together with normal output, so a single complaint on either
    // channel fails this.
    EXPECT_EQ(run.output, "");
}

TEST_F(PlayerTest, ThePieceViewerShowsPiecesAndWhatIsLeftOfThem) {
    const player::Bytes piece = MakeTestPiece(R"(
piece "Viewed"
display "Logo"
    text 10,10 90,30 "Some words"
wait "Key"
    ends_by_key
)");
    player.program = BinariesFolder() + "/show_piece";
    // Writes only the first size bytes of the piece under the same name, then runs the viewer on
    // them. Write replaces the file, so nothing of the longer piece remains behind the shorter
    // one. The output is returned for checks that differ from call to call.
    auto show = [&](size_t size, const std::string& arguments, int status) {
        player.Write("A.Q6R", {piece.begin(), piece.begin() + static_cast<ptrdiff_t>(size)});
        RehearsedPlayer::Run run = player.Play("", "A.Q6R" + arguments);
        EXPECT_EQ(run.status, status) << run.output;
        return run.output;
    };
    const std::string whole = show(piece.size(), "", 0);
    EXPECT_THAT(whole, HasSubstr("piece title \"Viewed\""));
    EXPECT_THAT(whole, HasSubstr("7 display \"Logo\"\n"));
    EXPECT_THAT(whole, HasSubstr("8 wait \"Key\", ends_by_key\n"));
    // The dot does not match a line end, so number and word come from one line of the listing. The
    // captured number is then passed back as the record to show. The match points into whole,
    // which therefore has to be a named string that outlives it.
    const std::regex picture(" +(\\d+) .* picture\n");
    std::smatch found;
    ASSERT_TRUE(std::regex_search(whole, found, picture));
    EXPECT_THAT(show(piece.size(), " record " + found[1].str(), 0), HasSubstr("Some words"));
    // Half of the file is enough to be listed in part, but the exit status has to turn to 1.
    EXPECT_THAT(show(piece.size() / 2, "", 1), HasSubstr("error 5000"));
}

TEST_F(PlayerTest, ADamagedPieceIsToldAndAnotherAskedFor) {
    player.Write("BROKEN.Q6R", "no piece at all");
    player.CopyCase("p0.q6r", "GOOD.Q6R");
    // The steps answer what the program is expected to ask, in that order: first the message about
    // the broken file, then the dialog for another one. The picture proves that the second file
    // was opened.
    RehearsedPlayer::Run run =
        player.Play("answer Cancel\nfile " + player.Path("GOOD.Q6R") + "\nshot piece.png\n", "BROKEN.Q6R");
    EXPECT_EQ(run.status, 0);
    // Compared only up to the colon, so the wording of the reason may change without breaking the
    // test.
    EXPECT_THAT(run.output,
                HasSubstr("message 15 \"The file \"BROKEN.Q6R\" cannot be opened because the following "
                          "error has occurred: "));
    EXPECT_TRUE(player.Has("piece.png"));
}

TEST_F(PlayerTest, APieceRunsToItsEndAndClosesThePlayer) {
    player.CopyCase("calc.q6r", "calc.q6r");
    EXPECT_EQ(player.Play("wait 1000\n", "calc.q6r").status, 0);
    // CopyCase throws if the expected text is missing. Read would return an empty string instead,
    // and two missing files would then compare as equal.
    player.CopyCase("calc.out", "expected");
    EXPECT_EQ(player.Read("OUT.TXT"), player.Read("expected"));
}

TEST_F(PlayerTest, TheSameStepsGiveTheSamePixels) {
    player.CopyCase("p0.q6r", "X.q6r");
    const std::string kSteps =
        "click @72,78\nwait 100\nscreen menu.png\nclick @100,230\nwait 300\nscreen about.png\nwait 4000\n"
        "screen last.png\n";
    // The second run writes its pictures over those of the first, so their contents are kept here
    // and not their names.
    std::vector<std::string> first;
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(player.Play(kSteps, "X.q6r").status, 0);
        std::vector<std::string> pictures;
        for (const char* name : {"menu.png", "about.png", "last.png"}) pictures.push_back(player.Read(name));
        // Two runs in which the clicks did nothing would also be equal, so the pictures of one run
        // must first differ from each other.
        EXPECT_NE(pictures[0], pictures[2]) << "the menu was open";
        EXPECT_NE(pictures[1], pictures[2]) << "the About picture was there, and went";
        if (time == 0) {
            first = pictures;
        } else {
            EXPECT_EQ(pictures, first);
        }
    }
}

TEST_F(PlayerTest, SettingsBesideTheProgramComeBeforeThoseInTheWindowsFolder) {
    std::filesystem::create_directory(player.Path("program"));
    // The program is copied so that a Q6W.INI can be put beside it without touching the folder of
    // the built binaries. Its library goes with it.
    std::filesystem::copy_file(player.program, player.Path("program/q6play"));
    std::filesystem::copy_file(BinariesFolder() + "/libplatform.so", player.Path("program/libplatform.so"));
    player.program = player.Path("program/q6play");
    player.CopyCase("p0.q6r", "c/A/LESSON.Q6R");
    // The step below gives a bare file name, so the lesson is found only through this folder.
    player.Write("c/WINDOWS/Q6W.INI", "[Directory]\r\nPackages=C:\\A\r\n");
    const std::string kSteps = "file LESSON.Q6R\nshot piece.png\n";
    EXPECT_EQ(player.Play(kSteps).status, 0);
    EXPECT_TRUE(player.Has("piece.png"));

    std::filesystem::remove(player.Path("piece.png"));
    // This file names a folder without the lesson, while the one in C:\WINDOWS still names the
    // right one. That nothing opens now shows which of the two is followed.
    player.Write("program/Q6W.INI", "[Directory]\r\nPackages=C:\\WINDOWS\r\n");
    player.Play(kSteps);
    EXPECT_FALSE(player.Has("piece.png"));
}

TEST_F(PlayerTest, WithoutADisplayItSaysSoButStillHelps) {
    const struct {
        std::string arguments;
        int status;
        std::string output;
    } kCases[] = {{"", 1, "no display"}, {"--help", 0, "Usage: q6play"}};
    for (const auto& [arguments, status, output] : kCases) {
        // The command is put together here because Play would start a rehearsal. The env options
        // take away the variables through which a display could be found.
        std::string command = "env -u DISPLAY -u WAYLAND_DISPLAY -u SDL_VIDEODRIVER Q6_HOME='" +
                              player.Path("c") + "' " + ShellWord(player.program) + " " + arguments + " >'" +
                              player.Path("output") + "' 2>&1";
        EXPECT_EQ(WEXITSTATUS(std::system(command.c_str())), status);
        EXPECT_THAT(player.Read("output"), HasSubstr(output));
    }
}

}  // namespace
