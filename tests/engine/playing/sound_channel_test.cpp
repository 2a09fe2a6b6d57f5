// Sound icons in the real program. Times are noted in tenths of a second.
#include "tests/engine/played_piece.h"

namespace {

// Two seconds at 11025 bytes each, as a WAVE file and in the old form; the packed one has half the data rate.
const std::string kHead = R"(
piece "Sounds"
    resumes
variable start
variable speed = 100
variable name = "A.WAV"
data "wave" = chars "RIFF" u32 22086 chars "WAVEfmt " u32 16 u16 1 1 u32 11025 11025 u16 1 8 chars "data" u32 22050 zeros 22050
data "old" = zeros 6 u32 22050 zeros 14 u8 1 0 8 5 zeros 10 u32 11025 zeros 22056
data "packed" = zeros 6 u32 22050 zeros 14 u8 1 0 8 5 zeros 10 u32 5512 zeros 22056
record "old" type 55 = data "old"
)";

// The script is one line, since only its first line gets the indent.
std::string Calculation(const std::string& title, const std::string& script) {
    return "calculation \"" + title + "\"\n    script\n        " + script + "\n";
}
std::string Wait(const std::string& seconds) {
    return "wait \"" + seconds + "\"\n    time = \"" + seconds + "\"\n";
}
const std::string kStart = Calculation("Start", "start := SystemSeconds");
const std::string kTime = R"(Note(Int((SystemSeconds - start) * 10 + 0.2) ^ " "))";

TEST(SoundIcons, ScriptsAskPauseAndSeek) {
    // Notes three values without a gap: the position in tenths of a second, whether sound is
    // heard, and whether the icon counts as playing.
    const std::string place =
        R"(Note(Int(MediaPosition@"S" / 100 + 0.3) ^ SoundPlaying ^ MediaPlaying@"S" ^ " "))";
    PlayedPiece piece(
        kHead + Calculation("Before", R"(Note(MediaLength@"S" ^ " " ^ SoundBytes@"S" ^ " "))") + R"(
sound "S"
    audio stored WAV data "wave"
    concurrency = concurrent
)" + Wait("0.5") +
        Calculation("Pause", R"(MediaPause(IconID@"S", 1))") + Wait("3") + Calculation("a", place) +
        Calculation("Seek", R"(MediaSeek(IconID@"S", 1500))") + Wait("0.3") +
        Calculation("Go on", R"(MediaPause(IconID@"S", 0))") + Calculation("b", place) + Wait("0.7") +
        Calculation("c", place) + Calculation("Again", R"(MediaPlay(IconID@"S"))") + Calculation("d", place));
    // Length and size are known before the icon is reached; the size is 22050 bytes of sound and a
    // header of 44. Then 501 is position 5, silent but still playing, as a pause does not end it.
    // The seek works during the pause and gives 1511. After 0.7 seconds the remaining half second
    // is over, so 000, and a new play starts at 0 with 011.
    EXPECT_EQ(piece.Play("wait 9000\n"), "2000 22094 501 1511 000 011 ");
}

TEST(SoundIcons, SyncPointsAreEnteredOnTheWayAndTheEndIsAwaited) {
    PlayedPiece piece(kHead + kStart + R"(
sound "S"
    audio embedded WAV data "wave"
    calculation "By time"
        sync = time
        sync_time = "0.5"
        script
            )" + kTime +
                      R"(
    calculation "By position"
        sync_condition = "MediaPosition@\"S\" > 1200"
        script
            )" + kTime +
                      "\n" + Calculation("End", kTime));
    // The first two notes come at 0.5 and 1.2 seconds while the sound goes on. Without a
    // concurrency the icon holds the walk to its end, so the last note is 20.
    EXPECT_EQ(piece.Play("wait 5000\n"), "5 12 20 ");
}

TEST(SoundIcons, APerpetualOneFollowsItsRateAndItsFile) {
    PlayedPiece piece(
        kHead + R"(
sound "S"
    audio named "name"
    concurrency = perpetual
    rate = "speed"
)" + Calculation("Slow", "speed := 33") +
        Wait("3") + Calculation("a", R"(Note(MediaRate@"S" ^ " " ^ SoundPlaying))") + Wait("4") +
        Calculation("b", "Note(SoundPlaying)") + Calculation("Other", R"(name := "B.WAV")") + Wait("0.2") +
        Calculation("c", "Note(SoundPlaying)") + Calculation("Halt", "speed := 0") + Wait("0.3"));
    // The length 44 is given because the text holds zero bytes, at the first of which a plain
    // conversion would stop. The numbers are those of the data "wave", low byte first: 46 56 is
    // 22086 and 22 56 is 22050.
    const std::string wave = std::string(
        "RIFF\x46\x56\0\0WAVEfmt \x10\0\0\0\1\0\1\0\x11\x2B\0\0\x11\x2B\0\0\1\0\x08\0data\x22\x56\0\0", 44);
    // In eight-bit WAVE sound the byte 80 is silence.
    for (const char* name : {"c/A.WAV", "c/B.WAV"}) piece.Write(name, wave + std::string(22050, '\x80'));
    // A speed of 33 is reported as 32. At that rate the two seconds take a little over six, so the
    // sound is heard after 3 seconds and over after 7. The new file name starts it again, which
    // gives the last 1.
    EXPECT_EQ(piece.Play("wait 9000\n"), "32 101");
}

TEST(SoundIcons, OldSoundsPlayUnlessTheyArePacked) {
    PlayedPiece piece(kHead + kStart + R"(
sound "Old"
    records = u32 2 0 record "old"
sound "Wave"
    audio stored Q3Snd data "wave"
sound "Packed"
    audio stored Q3Snd data "packed"
)" + Calculation("End", R"(Note(Int(SystemSeconds - start) ^ " "))") +
                      Calculation("Length", R"(Note(MediaLength@"Old"))"));
    // Two sounds of two seconds make 4. The packed one adds no time, as it is refused with a
    // message that names its icon.
    EXPECT_EQ(piece.Play("wait 5000\n"), "4 2000");
    EXPECT_NE(piece.output().find("message 90"), std::string::npos);
    EXPECT_NE(piece.output().find("Packed"), std::string::npos);
}

TEST(SoundIcons, AMissingFileIsSkippedButAMissingNameIsTold) {
    PlayedPiece piece(kHead + R"(
sound "Gone"
    audio linked "GONE.WAV"
sound "Nameless"
    media = u32 2 zeros 32 u16 1 u32 6 56 0 62 u16 0 u32 2 u16 1700
)" + Calculation("End", R"(Note("end"))"));
    // The note shows that the walk gets past both icons. They differ only in what the user is
    // told.
    EXPECT_EQ(piece.Play("wait 1000\n"), "end");
    EXPECT_EQ(piece.output().find("Gone"), std::string::npos);
    EXPECT_NE(piece.output().find("Nameless"), std::string::npos);
}

TEST(SoundIcons, APieceClosedWhileItWaitsGoesOnBehindTheSound) {
    for (const char* concurrency : {"waits", "concurrent"}) {
        PlayedPiece piece(kHead + R"(
sound "First"
    audio stored WAV data "wave"
    concurrency = )" + concurrency +
                          R"(
sound "Second"
    audio stored WAV data "wave"
    waits_for_previous
)" + Calculation("End", R"(Note("end"))"));
        // The first session ends during the first sound. With "waits" the walk stands at that
        // icon, with "concurrent" at the second one, which waits for it.
        EXPECT_EQ(piece.Play("wait 500\n"), "");
        // The wait is long enough for the second sound's two seconds but not for both, so the
        // first must not be played again.
        EXPECT_EQ(piece.Play("wait 2500\n"), "end") << concurrency;
    }
}

// Though the sound would hold the walk at its own icon, or at a calculation.
TEST(SoundIcons, OneThatAScriptPlaysHoldsAndEndsNoQuestion) {
    const std::string play = "    script\n        MediaPlay(IconID@\"S\")\n";
    // Three icons that wait for the user, each with a script that starts the sound: a question, a
    // wait, and a map whose script runs before the wait inside it.
    for (const std::string& icon : {
             "interaction \"Ask\"\n" + play + "    map \"a\" keypress\n        branch = exit_interaction\n",
             "wait \"Key\"\n    ends_by_key\n" + play,
             "map \"Map\"\n" + play + "    wait \"Key\"\n        ends_by_key\n",
         }) {
        // The jump passes over the sound icon, so it is only the script that plays it.
        PlayedPiece piece(kHead + Calculation("Go", R"(GoTo(IconID@"Begin"))") +
                          "sound \"S\"\n    audio stored WAV data \"wave\"\nmap \"Begin\"\n" + icon +
                          Calculation("End", R"(Note("end"))"));
        // The sound is long over by then, and its end must not have answered the question.
        EXPECT_EQ(piece.Play("wait 5000\n"), "") << icon;
        // The key works at once, while two seconds of sound would not fit into this wait.
        EXPECT_EQ(piece.Play("type a\nwait 100\n"), "end") << icon;
    }
}

TEST(SoundIcons, AButtonHasItsOwnSoundAndAnIconMayWaitForIt) {
    for (const char* audio : {R"(WAV data "wave")", R"(Q3Snd data "old" bare)"}) {
        PlayedPiece piece(kHead + "button_look \"Click\" size 60,40 frames up down audio stored " + audio +
                          R"(
    rectangle 0,0 60,81 fill red
)" + kStart + R"(
interaction "Ask"
    map "Go" button
        area = 10 10 70 50
        definition = record "Click"
        branch = exit_interaction
sound "Next"
    audio stored WAV data "wave"
    waits_for_previous
    concurrency = concurrent
)" + Calculation("End", kTime));
        // The button is pressed at 1.0 seconds and its sound lasts two, which makes 30. Had the
        // sound begun with the release, it would be 31. The icon "Next" waits for the button's
        // sound but not for its own end.
        EXPECT_EQ(piece.Play("wait 1000\npress 30,30\nwait 100\nrelease 30,30\nwait 3000\n"), "30 ") << audio;
    }
}

TEST(SoundIcons, EndWithTheDisplaysOfTheirResponse) {
    PlayedPiece piece(kHead + R"(
interaction "I"
    map "1" keypress
        erased = at_next_branch
        sound "S"
            concurrency = concurrent
            audio stored WAV data "wave"
    calculation "2" keypress
        script
            Note(SoundPlaying)
)");
    // The sound would last two seconds, but the second response erases the first one and its sound
    // with it, long before that.
    EXPECT_EQ(piece.Play("wait 100\nkey 1\nwait 100\nkey 2\nwait 100\n"), "0");
}

// That it was made true before, when no trigger listened, is no change.
TEST(SoundIcons, APerpetualOneWhoseEndHasComePlaysOnce) {
    // The variable is set before the walk comes to the sound, and nothing changes it afterwards.
    // The wait of 3 seconds would let a second play begin.
    PlayedPiece piece(kHead + "variable over\n" + Calculation("Over", "over := 1") + R"(
sound "S"
    audio stored WAV data "wave"
    concurrency = perpetual
    play = until_true
    until = "over"
)" + Wait("3"));
    piece.Play("listen heard\nwait 4000\n");
    // The recording has to match to the byte, so even the start of another play would show.
    EXPECT_EQ(piece.Read("heard-1.wav").size(), 44u + 2 * 22050);
}

TEST(SoundIcons, AHeldScrollArrowLeavesNoGap) {
    std::string words;
    // Far more text than the box can hold, so that the arrow has something to scroll.
    for (int i = 0; i < 600; ++i) words += "word ";
    PlayedPiece piece(kHead + R"(
sound "S"
    audio stored WAV data "wave"
    concurrency = concurrent
    play = until_true
display "Text"
    text 10,10 100,60 ")" +
                      words + "\" scrolls\n" + Wait("9") +
                      Calculation("End", R"(Note(Int(MediaPosition@"S" / 1000 + 0.1)))"));
    // The position counts on over the repeats, beyond the length of 2000. After 9 seconds it may
    // lag by a tenth at most: 8900 still gives 9, anything less gives 8.
    EXPECT_EQ(piece.Play("wait 500\npress 94,54\nwait 8000\nrelease 94,54\nwait 1500\n"), "9");
}

TEST(SoundIcons, AnOpenMenuLeavesNoGap) {
    // The head is cut before its first variable, which drops its own piece lines and leaves room
    // for one with a menu bar.
    PlayedPiece piece("piece \"Menu\"\n    menu_bar\n" + kHead.substr(kHead.find("variable")) + R"(
sound "S"
    audio stored WAV data "wave"
    concurrency = concurrent
    play = until_true
decision "The walk never rests"
    repeat = until_key
    map ""
)" + Calculation("End", R"(Note(Int(MediaPosition@"S" / 1000)))"));
    // The menu stays open for nearly the whole time, and the position must have gone on counting
    // meanwhile. The key typed at the end stops the decision, which repeats without a pause until
    // then.
    EXPECT_EQ(piece.Play("wait 100\nkey Altf\nwait 9500\nkey Esc\nkey Esc\ntype a\nwait 100\n"), "10");
}

TEST(SoundIcons, WhoAwaitsTheEndOfOneThatClosingStoppedIsToldInTheNextSession) {
    // Both forms end in the name of a setting, to which the same condition is added below. The
    // click matters to the button alone; the other response has to match by itself.
    for (const char* response : {"button\n        area = 10 10 90 40\n        active",
                                 "conditional\n        auto_match = becomes_true\n        condition"}) {
        PlayedPiece piece(kHead + R"(
sound "S"
    audio stored WAV data "wave"
    concurrency = concurrent
interaction ""
    map "Next" )" + response +
                          " = \"~SoundPlaying\"\n        branch = exit_interaction\n" +
                          Calculation("End", "Note(1)"));
        EXPECT_EQ(piece.Play("wait 300\nclick 30,20\nwait 300\n"), "");
        // Closing stopped the sound, so the condition holds from the start of the new session. The
        // button must be active, and for the conditional response this must count as becoming
        // true.
        EXPECT_EQ(piece.Play("wait 300\nclick 30,20\nwait 300\n"), "1") << response;
    }
}

// Longer than what is queued at the start.
TEST(SoundIcons, ALongCalculationLeavesNoGap) {
    PlayedPiece piece(kHead + kStart + R"(
sound "S"
    audio stored WAV data "wave"
    concurrency = concurrent
    play = fixed
    times = "10"
calculation "Long"
    script
        repeat while SystemSeconds < start + 12
        end repeat
        Note(Int(MediaPosition@"S" / 1000 + 0.1))
)");
    // Ten plays last 20 seconds, so the sound cannot run out during the 12 that the loop keeps the
    // script busy.
    EXPECT_EQ(piece.Play("wait 30000\n"), "12");
}

}  // namespace
