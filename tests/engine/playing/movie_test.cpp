// Movie and video icons in the real program.
#include <gmock/gmock.h>

#include <regex>

#include "tests/engine/played_piece.h"

namespace {

using testing::HasSubstr;

// Plays small movies and video clips in the real program and compares the outcome with a timeline
// worked out by hand. Lights, Script and Wait put together the text of a piece, and Seen plays it
// and takes one colour a second. Tests with a driver call Install before the first Play, then read
// the log that the driver leaves in the test's folder. Where a test plays the same piece twice,
// the second Play is the next session on the same files. Pixels show what was drawn, and notes in
// the log show when the walk went on.
constexpr uint32_t kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF, kYellow = 0xFFFF00;

// The ground is yellow, a colour none of the films contains, so a see-through or missing pixel can
// be told apart. The variable speed is the knob that scripts turn to change a rate, a range or a
// condition.
const std::string kGround = R"(
piece "Movies"
    resumes
variable speed = 0
display "Ground"
    rectangle 0,0 100,100 fill yellow
)";

// The first pixel is red, green and blue, a second each; the next one is always white, on a yellow ground.
std::string Lights(const std::string& settings, const std::string& rest = "") {
    std::string text = kGround + R"(movie "Lights"
    positioning = 1
    position = i16 10 10
    frames 1
)";
    for (const std::string color : {"FF0000", "00FF00", "0000FF"})
        text += "        frame\n            o = " + color + "\n            w = FFFFFF\n            ow\n";
    // The settings are indented lines that belong to the movie, so they must come before the icons
    // in rest. The final wait keeps the piece from ending before the last shot.
    return text + settings + rest + "wait \"End\"\n    time = \"1000\"\n";
}

std::string Script(const std::string& statement) {
    return "calculation \"C\"\n    script\n        " + statement + '\n';
}
std::string Wait(const std::string& seconds) { return "wait \"W\"\n    time = \"" + seconds + "\"\n"; }

// Shots fall at 0.5, 1.5, 2.5 and 3.5 seconds, in the middle of frames that last one second, so a
// small delay does not change the colour seen.
std::vector<uint32_t> Seen(PlayedPiece& piece, std::string* log = nullptr) {
    const std::string noted = piece.Play(
        "wait 500\nshot 0.png\nwait 1000\nshot 1.png\nwait 1000\nshot 2.png\nwait 1000\nshot 3.png\n");
    if (log != nullptr) *log = noted;
    std::vector<uint32_t> colors;
    for (const char* name : {"0.png", "1.png", "2.png", "3.png"})
        colors.push_back(piece.Shot(name).At(10, 10));
    return colors;
}

TEST(FrameMovie, PlaysItsRangeAsItsIconSays) {
    // Each row gives the settings and the colours of the four shots. A fixed play keeps its last
    // frame; a repeated one starts over. A last frame of 99 is cut to the 3 that exist, so a range
    // from 2 shows 2, 3, 2, 3. With in_motion and no motion, the first frame stays.
    const std::pair<std::string, std::vector<uint32_t>> kCases[] = {
        {"    play = fixed\n", {kRed, kGreen, kBlue, kBlue}},
        {"    play = repeatedly\n", {kRed, kGreen, kBlue, kRed}},
        {"    play = fixed\n    rate = \"-1\"\n", {kBlue, kGreen, kRed, kRed}},
        {"    first_frame = \"2\"\n    last_frame = \"99\"\n", {kGreen, kBlue, kGreen, kBlue}},
        {"    play = fixed\n    every_frame\n    rate = \"1\"\n", {kRed, kGreen, kBlue, kBlue}},
        {"    first_frame = \"2\"\n    every_frame\n    rate = \"1\"\n", {kGreen, kBlue, kGreen, kBlue}},
        {"    play = until_true\n    until = \"MediaPosition@\\\"Lights\\\" = 3\"\n",
         {kRed, kGreen, kBlue, kBlue}},
        {"    play = in_motion\n", {kRed, kRed, kRed, kRed}},
    };
    for (const auto& [settings, colors] : kCases) {
        PlayedPiece piece(Lights(settings));
        EXPECT_EQ(Seen(piece), colors) << settings;
    }
}

// The item of a movie of 2 x 1 pixels and one frame a second.
std::string Item(int frames, bool wraps) {
    // Only the number of frames and the wrap flag differ between the tests.
    return "    frame_movie = u16 4098 u32 " + std::to_string(frames) + " u16 0 0 0 0 0 2 1 " +
           std::to_string(wraps) + " 0 0 0 0 0 0 1\n";
}

TEST(FrameMovie, ItsWrapFrameStandsForTheFirstFromTheSecondRoundOn) {
    PlayedPiece piece(Lights(Item(2, true)));
    // The item counts two frames although three are there; the third is the wrap frame. The rounds
    // run 1, 2, then wrap, 2, so blue appears where red would have come back.
    EXPECT_EQ(Seen(piece), std::vector({kRed, kGreen, kBlue, kGreen}));
}

TEST(FrameMovie, MissingFramesAreToldOnceAndThePieceGoesOn) {
    // The item promises 200 frames but only three exist, so each of the frames 198 to 200 is
    // missing.
    PlayedPiece piece(
        Lights(Item(200, false) + "    play = fixed\n    first_frame = \"198\"\n", Script("Note(\"on\")")));
    EXPECT_EQ(piece.Play("answer Continue\nwait 4000\n"), "on");
    EXPECT_THAT(piece.output(), HasSubstr("message 56"));
    // The first and the last find are the same place, so there is one message. The check above
    // rules out that there is none.
    EXPECT_EQ(piece.output().find("message"), piece.output().rfind("message"));
}

TEST(FrameMovie, ItsInkSaysWhatLetsThrough) {
    constexpr uint32_t kWhite = 0xFFFFFF;
    // The two frames hold the same colours in a different order. A see-through pixel of the second
    // must show the yellow ground and not what the first left there.
    const std::string frames = R"(    frames 1
        frame
            w = FFFFFF
            k = 000000
            r = FF0000
            rwk
        frame
            w = FFFFFF
            k = 000000
            r = FF0000
            wkr
)";
    // Colours of the second frame, whose pixels are white, black and red. Transparency 2 inverts
    // the pixel and combines it with the ground by exclusive or: red becomes 00FFFF, and with
    // FFFF00 that gives FF00FF. White leaves the ground as it is, and black turns it blue.
    const std::pair<std::string, std::vector<uint32_t>> kCases[] = {
        {"", {kWhite, 0, kRed}},
        {"    direct\n", {kWhite, 0, kRed}},
        {"    transparency = 0\n", {kYellow, 0, kRed}},
        {"    transparency = 0\n    keys_black\n", {kWhite, kYellow, kRed}},
        {"    transparency = 1\n", {kWhite, 0, kRed}},
        {"    transparency = 2\n", {kYellow, kBlue, 0xFF00FF}},
        {"    transparency = 0\n    concurrency = concurrent\n" + Script("DirectToScreen@\"Inks\" := 1") +
             Wait("9"),
         {kYellow, 0, kRed}},
    };
    for (const auto& [settings, colors] : kCases) {
        PlayedPiece piece(kGround + "movie \"Inks\"\n    positioning = 1\n    position = i16 10 10\n" +
                          frames + settings);
        piece.Play("wait 1500\nshot a.png\n");
        const ShotPicture shot = piece.Shot("a.png");
        EXPECT_EQ(std::vector({shot.At(10, 10), shot.At(11, 10), shot.At(12, 10)}), colors) << settings;
    }
}

TEST(FrameMovie, ScriptsPauseSeekAndChangeTheRate) {
    // Paused on frame 3, the movie still counts as playing, hence 3, 3 and 1 in the log. It goes
    // on at 2 seconds, stays blue until 3 and then starts over with red.
    PlayedPiece paused(Lights(
        "    concurrency = concurrent\n",
        Script("MediaPause(IconID@\"Lights\", 1)") + Script("MediaSeek(IconID@\"Lights\", 3)") + Wait("2") +
            Script("Note(MediaPosition@\"Lights\" ^ MediaLength@\"Lights\" ^ MoviePlaying)") +
            Script("MediaPause(IconID@\"Lights\", 0)")));
    std::string log;
    EXPECT_EQ(Seen(paused, &log), std::vector({kBlue, kBlue, kBlue, kRed}));
    EXPECT_EQ(log, "331");

    // The seek at 1.2 seconds starts red again for a full second, so green comes at 2.2 and blue
    // at 3.2.
    PlayedPiece sought(Lights("    concurrency = concurrent\n    play = fixed\n",
                              Wait("1.2") + Script("MediaSeek(IconID@\"Lights\", 1)")));
    EXPECT_EQ(Seen(sought), std::vector({kRed, kRed, kGreen, kBlue}));

    std::string same;  // only every sixteenth frame is whole
    for (int i = 0; i < 17; ++i)
        same += "        frame\n            b = 0000FF\n            w = FFFFFF\n            bw\n";
    // The new frames follow the three of Lights, which makes 20 in all, and number 17 is one of
    // the blue ones.
    PlayedPiece far(
        Lights(same + "    concurrency = concurrent\n", Script("MediaSeek(IconID@\"Lights\", 17)")));
    EXPECT_EQ(Seen(far).front(), kBlue);

    // The rate is 0 at first and holds the red frame. A perpetual movie notices the change at 2
    // seconds, and the next frame is due one second later.
    PlayedPiece watched(
        Lights("    concurrency = perpetual\n    rate = \"speed\"\n", Wait("2") + Script("speed := 1")));
    EXPECT_EQ(Seen(watched), std::vector({kRed, kRed, kRed, kGreen}));

    // Changing the rate sets the paused movie going, so green comes at 1 second; the second pause
    // at 1.2 then holds it.
    PlayedPiece slower(Lights("    concurrency = perpetual\n    rate = \"speed\"\n",
                              Script("MediaPause(IconID@\"Lights\", 1)") + Script("speed := 1") +
                                  Wait("1.2") + Script("MediaPause(IconID@\"Lights\", 1)")));
    EXPECT_EQ(Seen(slower), std::vector({kRed, kGreen, kGreen, kGreen}));

    // Both ends of the range are the same frame, so the variable picks the picture. Its first
    // value 0 lies below the range and shows frame 1.
    PlayedPiece still(
        Lights("    concurrency = perpetual\n    first_frame = \"speed\"\n    last_frame = \"speed\"\n",
               Wait("1") + Script("speed := 3") + Wait("1") + Script("speed := 2")));
    EXPECT_EQ(Seen(still), std::vector({kRed, kBlue, kGreen, kGreen}));

    // The condition stops the movie at 1.7 seconds on green. After it is false again, MediaPlay at
    // 2.7 begins anew with red.
    PlayedPiece stopped(Lights("    concurrency = concurrent\n    play = until_true\n    until = \"speed\"\n",
                               Wait("1.7") + Script("speed := 1") + Wait("1") + Script("speed := 0") +
                                   Script("MediaPlay(IconID@\"Lights\")")));
    EXPECT_EQ(Seen(stopped), std::vector({kRed, kGreen, kGreen, kRed}));

    // MediaPlay goes back to where the last play began, also when the range has grown.
    PlayedPiece replayed(Lights("    play = fixed\n    first_frame = \"2 - speed\"\n",
                                Script("speed := 1") + Script("MediaPlay(IconID@\"Lights\")")));
    // The first play covers frames 2 and 3 and ends at 2 seconds. By then the range begins at 1,
    // yet the replay shows green and not red.
    EXPECT_EQ(Seen(replayed), std::vector({kGreen, kBlue, kGreen, kBlue}));
}

TEST(FrameMovie, AScriptShowsItBeforeItsIconRuns) {
    // Lights begins with the same ground, which is cut off here so that the piece has one header.
    // DisplayIcon shows the first frame standing still; the icon itself runs at 2.2 seconds, so
    // green is due at 3.2.
    PlayedPiece piece(kGround + Script("DisplayIcon(IconID@\"Lights\")") + Wait("2.2") +
                      Lights("    play = fixed\n").substr(kGround.size()));
    EXPECT_EQ(Seen(piece), std::vector({kRed, kRed, kRed, kGreen}));
}

TEST(FrameMovie, SyncPointsComeAtTheirFrames) {
    PlayedPiece piece(Lights(R"(    play = fixed
    calculation "Second"
        sync_condition = "MediaPosition@\"Lights\" = 2"
        script
            Note(MediaPosition@"Lights" ^ MoviePlaying)
)",
                             Script("Note(\" \" ^ MediaPosition@\"Lights\" ^ MoviePlaying)")));
    // The nested script runs at frame 2 while the movie plays; the icon after it runs when the
    // fixed play is over, at frame 3 and no longer playing.
    EXPECT_EQ(piece.Play("wait 4000\n"), "21 30");
}

TEST(FrameMovie, PlaysOnceForAMotion) {
    // The motion takes 0.6 seconds and the frames are set to one a second, so reaching frame 3
    // shows that the cycle is fitted to the motion.
    PlayedPiece piece(Lights("    play = per_motion\n    cycles = \"1\"\n", Wait("1") + R"(motion "Go"
    target "Lights" to 80,10
    time = "0.6"
)" + Script("Note(MediaPosition@\"Lights\")")));
    EXPECT_EQ(piece.Play("wait 2500\nshot a.png\n"), "3");
    EXPECT_EQ(piece.Shot("a.png").At(80, 10), kBlue);
    // The place the movie left shows the ground again.
    EXPECT_EQ(piece.Shot("a.png").At(10, 10), kYellow);
}

TEST(FrameMovie, GoesOnFromItsFrameInTheNextSession) {
    PlayedPiece piece(Lights("    play = fixed\n", Script("Note(\"over\")")));
    // The session ends in the middle of frame 2. Nothing is noted, because a fixed play holds the
    // walk until its end.
    EXPECT_EQ(piece.Play("wait 1500\n"), "");
    std::string log;
    // The next session begins with green, and "over" is noted once blue has been reached.
    EXPECT_EQ(Seen(piece, &log), std::vector({kGreen, kBlue, kBlue, kBlue}));
    EXPECT_EQ(log, "over");

    PlayedPiece paused(
        Lights("    concurrency = concurrent\n", Wait("1.5") + Script("MediaPause(IconID@\"Lights\", 1)")));
    paused.Play("wait 2000\n");
    // The pause came at 1.5 seconds on green, and it outlasts the session.
    EXPECT_EQ(Seen(paused), std::vector({kGreen, kGreen, kGreen, kGreen}));
}

// Drivers lie beside the program, so it is copied into the test's folder.
void Install(PlayedPiece& piece, const std::string& library, const std::string& name) {
    namespace fs = std::filesystem;
    // Has to be called before Play, since it also changes which program is started. The name given
    // to the driver matters, as its ending tells the player what kind of driver it is.
    const fs::path from = BinariesFolder(), to = piece.Path("c/PLAYER");
    fs::create_directories(to);
    fs::copy_file(from / "q6play", to / "q6play");
    fs::create_symlink(from / "libplatform.so", to / "libplatform.so");
    fs::copy_file(from / "TEST_LIBRARIES" / (library + ".so"), to / name);
    piece.program = to / "q6play";
}

const std::string kReel = R"(
piece "Reels"
movie "Reel"
    external_movie = u16 8192 u32 0 u16 0 0 0 0
    file = "\"A.REL\""
    play = fixed
    first_frame = "11"
)";

// The log is a list of call numbers, some with an argument. Frames count from 0 there: the play
// from 11 to 20 appears as 17:10 and 16:19, and twice because of the two times.
TEST(DriverMovie, IsOpenedPlayedDrawnAndClosed) {
    PlayedPiece piece(kReel + "    times = \"2\"\n" +
                      Script("Note(MediaPosition@\"Reel\" ^ \" \" ^ GetMovieInstance(IconID@\"Reel\"))") +
                      Wait("9"));
    Install(piece, "reel_driver", "REEL.XMO");
    // A file with the right ending that cannot be loaded must not keep the player from finding the
    // real driver.
    piece.Write("c/PLAYER/OLD.XMO", "MZ of the old machine");
    piece.Write("c/A.REL", "20");
    EXPECT_EQ(piece.Play("wait 3000\nshot a.png\n"), "20 4711");
    EXPECT_THAT(piece.Read("REEL.LOG"),
                testing::StartsWith("4 10 7 11 11 13 22 15 25 17:10 19 17:10 16:19> 17:10 16:19> "));
    EXPECT_THAT(piece.Read("REEL.LOG"), testing::EndsWith(" 5 6 "));
    // The driver paints a green that tells the frame: 200 plus 19, the last one counted from 0.
    EXPECT_EQ(piece.Shot("a.png").Count(219 << 8), 40 * 30);
}

TEST(DriverMovie, APreloadedOneOutlivesItsDisplay) {
    PlayedPiece piece(kReel + "    rate = \"-10\"\n" + Script("Preload(IconID@\"Reel\")") +
                      Script("EraseIcon(IconID@\"Reel\")") +
                      Script("Note(GetMovieInstance(IconID@\"Reel\"))") + Script("Unload(IconID@\"Reel\")") +
                      Script("Note(\" \" ^ GetMovieInstance(IconID@\"Reel\"))"));
    Install(piece, "reel_driver", "REEL.XMO");
    piece.Write("c/A.REL", "20");
    // The instance is still there after the erase because of the preload, and is 0 once the icon
    // is unloaded.
    EXPECT_EQ(piece.Play("wait 3000\n"), "4711 0");
    // A negative rate starts at the end, frame 20, and plays down to the first frame, 11.
    EXPECT_THAT(piece.Read("REEL.LOG"), HasSubstr("17:19 16:10< "));
}

TEST(DriverMovie, StaysPausedInTheNextSessionAndGoesOnFromItsFrame) {
    // The header of kReel is cut off and written anew, because "resumes" has to stand in it.
    PlayedPiece piece("piece \"Reels\"\n    resumes\n" + kReel.substr(kReel.find("movie")) +
                      "    concurrency = concurrent\n" + Script("MediaPause(IconID@\"Reel\", 1)") +
                      Script("MediaSeek(IconID@\"Reel\", 15)") + Wait("2") +
                      Script("Note(MediaPosition@\"Reel\")") + Script("MediaPause(IconID@\"Reel\", 0)") +
                      Wait("9"));
    Install(piece, "reel_driver", "REEL.XMO");
    piece.Write("c/A.REL", "20");
    piece.Play("wait 1000\n");
    // Emptied so that what is read below was written by the second session alone.
    piece.Write("REEL.LOG", "");
    EXPECT_EQ(piece.Play("wait 2000\n"), "15");
    const std::string told = piece.Read("REEL.LOG");
    EXPECT_THAT(told, HasSubstr("17:14 16:19> "));
    // One play in the whole session: the movie did not start while it was still paused, but only
    // when the script let it go on.
    EXPECT_EQ(told.find("16:"), told.rfind("16:"));
}

TEST(DriverMovie, GetsItsCaptionClicksAndKeys) {
    PlayedPiece piece(R"(
piece "Reels"
movie "Reel"
    external_movie = u16 8192 u32 0 u16 0 0 0 0
    file = "\"LIVE.REL\""
    play = with_caption
    rate = "0"
    positioning = 1
    position = i16 10 10
)");
    Install(piece, "reel_driver", "REEL.XMO");
    piece.Write("c/LIVE.REL", "20");
    // The movie covers 40 pixels from 10 on, so the click at 90,20 lies beside it and the others
    // fall inside.
    piece.Play(
        "wait 100\nshot a.png\nclick 90,20\nclick 20,45\ntype a\nright 21,20\nmiddle 22,20\nwait 100\n");
    EXPECT_EQ(piece.Shot("a.png").Count(200 << 8), 40 * 38);
    // How many of the entries "19 " come in between depends on timing, so they are taken out
    // before the order is compared.
    const std::string told = std::regex_replace(piece.Read("REEL.LOG"), std::regex("19 "), "");
    EXPECT_THAT(told, HasSubstr("17:0 27:20 38:1 28 37:97 40:97 39:97 29 30 31 13 "));
}

TEST(LinkedMovie, BothKindsPlayFromALibrary) {
    PlayedPiece piece(kGround + R"(
movie "Blink"
    link "SHARED.Q6E" 7 "Blink"
    play = fixed
movie "Reel"
    link "SHARED.Q6E" 8 "Reel"
    play = fixed
    positioning = 1
    position = i16 200 200
)" + Script("Note(MediaPosition@\"Blink\" ^ \" \" ^ MediaPosition@\"Reel\")") +
                      Wait("9"));
    piece.Add("SHARED.Q6E", R"(
library "Shared"
movie "Blink"
    frames 10
        frame
            o = FF0000
            oo
        frame
            o = 0000FF
            oo
movie "Reel"
    external_movie = u16 8192 u32 0 u16 0 0 0 0
    file = "\"A.REL\""
)");
    Install(piece, "reel_driver", "REEL.XMO");
    piece.Write("c/A.REL", "20");
    // The frame movie ends at its second frame and the driver's at 20. Both positions are read
    // through the icons of the piece, although the data lie in the library.
    EXPECT_EQ(piece.Play("wait 5000\nshot a.png\n"), "2 20");
    EXPECT_EQ(piece.Shot("a.png").Count(kBlue), 2);
}

TEST(LinkedMovie, IsBackAfterASessionWithoutItsLibrary) {
    PlayedPiece piece(kGround + R"(
movie "Blink"
    link "SHARED.Q6E" 7 "Blink"
    play = fixed
)" + Script("Note(\"on\")") +
                      Wait("9"));
    piece.Add("SHARED.Q6E", R"(
library "Shared"
movie "Blink"
    frames 1
        frame
            o = FF0000
            oo
        frame
            o = 00FF00
            oo
        frame
            o = 0000FF
            oo
)");
    // The session stops in frame 2, before the fixed play lets the walk reach the note.
    EXPECT_EQ(piece.Play("wait 1500\n"), "");
    const std::string library = piece.Path("c/SHARED.Q6E"), away = piece.Path("c/AWAY");
    std::filesystem::rename(library, away);
    // Without the library there is no movie to wait for, so the walk goes on to the note.
    EXPECT_EQ(piece.Play("wait 500\nshot a.png\n"), "on");
    EXPECT_EQ(piece.Shot("a.png").Count(kGreen), 0);
    std::filesystem::rename(away, library);
    // The frame reached in the first session has survived the one in between: green again, then
    // blue a second later.
    piece.Play("wait 500\nshot b.png\nwait 1000\nshot c.png\n");
    EXPECT_EQ(piece.Shot("b.png").Count(kGreen), 2);
    EXPECT_EQ(piece.Shot("c.png").Count(kBlue), 2);
}

TEST(DriverMovie, AFileIsAskedForAndAMissingDriverIsTold) {
    // No driver is installed here and A.REL is not on the drive, so both the question for the file
    // and the message about the driver come up. The folder of the chosen file is kept in the
    // settings.
    PlayedPiece piece(kReel + Script("Note(\"on\")"));
    piece.Write("c/FILMS/B.REL", "20");
    EXPECT_EQ(piece.Play("file C:\\FILMS\\B.REL\nwait 1000\n"), "on");
    EXPECT_THAT(piece.output(), HasSubstr("message 101 \"Unable to load external movie driver for: B.REL."));
    EXPECT_THAT(piece.Read("c/WINDOWS/Q6W.INI"), HasSubstr("Movies=C:\\FILMS"));
}

TEST(FrameMovie, OneThatIsAPageGoesWithIt) {
    PlayedPiece piece(R"(
piece "Book"
interaction ""
    calculation "" button
        perpetual
        branch = return
        keys = "n"
        script
            Note(DisplayWidth@"Film")
            GoTo(IconID@"Second")
framework ""
    movie "Film"
        frames 1
            frame
                o = FF0000
                oo
    calculation "Second"
        script
            Note(DisplayWidth@"Film")
)");
    // The movie is two pixels wide while its page is shown, and 0 after the script has gone to the
    // next page.
    EXPECT_EQ(piece.Play("wait 100\ntype n\nwait 100\n"), "20");
}

const std::string kClip = R"(
video "Clip"
    first_frame = "100"
    last_frame = "150"
    speed = 3
    shows_picture
    first_channel
)";
const std::string kChosen = "[Video]\r\nPort=COM1\r\nPlayer=spinner\r\nPlayerDriver=DISC.VDR\r\n";

TEST(Video, WithoutDevicesTheLearnerIsAskedOnce) {
    PlayedPiece piece("piece \"V\"" + kClip + kClip +
                      Script("Note(VideoFrame ^ VideoResponding ^ VideoSpeed(6))"));
    // Two clips want a player, but one answer is enough for the session. Without a device the
    // functions give 0.
    EXPECT_EQ(piece.Play("answer Continue Without Video\nwait 1000\n"), "000");
    EXPECT_THAT(piece.output(), HasSubstr("message 208"));
    EXPECT_EQ(piece.output().find("message"), piece.output().rfind("message"));
}

TEST(Video, TheWalkWaitsForThePlayer) {
    PlayedPiece piece("piece \"V\"" + kClip +
                      Script("Note(VideoFrame ^ VideoDone ^ VideoResponding ^ VideoSend(\"hi\", 0))") +
                      Script("VideoPlay(70000)"));
    Install(piece, "disc_driver", "DISC.VDR");
    piece.Write("c/WINDOWS/Q6W.INI", kChosen);
    // The note begins with 150, the clip's last frame, so the walk waited for the disc to get
    // there.
    EXPECT_EQ(piece.Play("wait 3000\n"), "15011hi!");
    // The numbers of the clip can be found again in the log: speed 3, first frame 100, last frame
    // 150. The 70000 of the script arrives as 65535, the highest a 16-bit number can hold.
    EXPECT_THAT(piece.Read("DISC.LOG"),
                testing::StartsWith("1:COM1 9:3 5:100 12:1 11:0 10:1 4:150 4:65535 "));
    EXPECT_THAT(piece.Read("DISC.LOG"), testing::EndsWith("10:0 2:0 "));
}

TEST(Video, AKeyAClickOrItsConditionStopsIt) {
    // Each way must end the clip early, so the note checks for a frame below 150. The last case
    // needs no input; its step only fills the place.
    for (const auto& [settings, step] : {std::pair("    stops_by_key\n", "key Enter"),
                                         {"    stops_by_key\n", "click 5,5"},
                                         {"    until = \"MediaPosition@\\\"Clip\\\" > 110\"\n", "wait 1"}}) {
        PlayedPiece piece("piece \"V\"" + kClip + settings + Script("Note(VideoFrame < 150)") + Wait("9"));
        Install(piece, "disc_driver", "DISC.VDR");
        piece.Write("c/WINDOWS/Q6W.INI", kChosen);
        EXPECT_EQ(piece.Play(std::string("wait 400\n") + step + "\nwait 3000\n"), "1") << settings << step;
    }
}

TEST(Video, TheOverlayGetsItsKeyAndFollowsTheWindow) {
    PlayedPiece piece("piece \"V\"" + kClip + "    range = i16 10 20 110 120\n" + Script("MoveWindow(5, 6)") +
                      Script("VideoChromaKey(0, 0, 256)") + Script("VideoChromaKey(65535, 0, 0)"));
    Install(piece, "disc_driver", "DISC.VDR");
    piece.Write("c/WINDOWS/Q6W.INI", "[Video]\r\nOverlay=Glass\r\nOverlayDriver=DISC.VDR\r\n");
    piece.Play("wait 1000\n");
    // The window begins in the middle of the screen, at 64,69.
    EXPECT_EQ(piece.Read("DISC.LOG"),
              "25:0 29:0,0,0,0 28:16711935 29:74,89,174,189 29:16,25,116,125 28:65536 29:0,0,0,0 26:0 ");
    // The last colour does not reach the driver; the learner gets a message instead.
    EXPECT_THAT(piece.output(), HasSubstr("Chromakey color with Glass."));
}

TEST(Video, ASaveStopsTheDiscAndPlaysOnFromThere) {
    PlayedPiece piece("piece \"V\"" + kClip + "    concurrent\n" + Script("SaveRecords()") + Wait("2") +
                      Script("Note(VideoFrame)"));
    Install(piece, "disc_driver", "DISC.VDR");
    piece.Write("c/WINDOWS/Q6W.INI", kChosen);
    EXPECT_EQ(piece.Play("wait 3000\n"), "150");
    // After the stop for the save the speed is set again, but there is no 5:100, so the disc goes
    // on from where it stood and not from the clip's start.
    EXPECT_THAT(piece.Read("DISC.LOG"), HasSubstr("4:150 8:0 9:3 12:1 11:0 10:1 4:150 "));
}

TEST(Video, TheSetupDialogOpensTheChosenDevice) {
    PlayedPiece piece("piece \"V\"" + kClip + Script("Note(VideoFrame)"));
    Install(piece, "disc_driver", "DISC.VDR");
    // The settings name a driver that does not exist, which brings up the question; the dialog
    // then replaces it with the one installed.
    piece.Write("c/WINDOWS/Q6W.INI", "[Video]\r\nPort=COM2\r\nPlayer=Spinner\r\nPlayerDriver=GONE.VDR\r\n");
    // Set in the test's own process, from which the played program inherits it. It stays set for
    // the tests after this one.
    setenv("Q6_PORTS", "/dev/null:/dev/ptmx", 1);
    EXPECT_EQ(piece.Play("answer Setup Video\nanswer OK\nwait 3000\n"), "150");
    EXPECT_THAT(piece.output(), HasSubstr("message 18"));
    EXPECT_THAT(piece.Read("c/WINDOWS/Q6W.INI"), HasSubstr("PlayerDriver=DISC.VDR"));
}

TEST(Video, TheControllerHoldsTheWalkUntilItIsClosed) {
    PlayedPiece piece("piece \"V\"" + kClip + "    controller\n    button_place = i16 50 50\n" +
                      Script("Note(\"on\")"));
    Install(piece, "disc_driver", "DISC.VDR");
    piece.Write("c/WINDOWS/Q6W.INI", kChosen);
    // A click on one of the controller's buttons sends the disc back to frame 100 at another
    // speed, and the walk still does not go on.
    EXPECT_EQ(piece.Play("wait 3000\nclick 60,75\nwait 3000\n"), "");
    EXPECT_THAT(piece.Read("DISC.LOG"), HasSubstr("9:5 4:100 "));
    // This piece does not resume, so the clip starts over; the click at 55,55 closes the
    // controller and lets the walk reach the note.
    EXPECT_EQ(piece.Play("wait 3000\nclick 55,55\nwait 1000\n"), "on");
}

}  // namespace
