// Pieces in the real program that fetch from a server of the test's own. "$" in their texts is its address.
#include <gmock/gmock.h>

#include "tests/engine/played_piece.h"
#include "tests/platform/test_server.h"

namespace {

using namespace std::string_literals;

// One red pixel; and a second of silence at 11025 bytes.
const std::string kGif = "GIF89a\1\0\1\0\x80\0\0\xFF\0\0\0\0\0,\0\0\0\0\1\0\1\0\0\2\2\x44\1\0;"s;
// The header counts 0x2B11 = 11025 bytes of data, and 36 more for the whole. Samples are unsigned
// bytes, in which 0x80 is silence. The s suffix keeps the zero bytes, which would otherwise end
// the text.
const std::string kWave =
    "RIFF\x35\x2B\0\0WAVEfmt \x10\0\0\0\1\0\1\0\x11\x2B\0\0\x11\x2B\0\0\1\0\x08\0data\x11\x2B\0\0"s +
    std::string(11025, '\x80');

class Downloads : public testing::Test {
 protected:
    std::string Piece(std::string icons, const std::string& settings = "") const {
        // Replaces every "$", so the server's address must not contain one itself, or the loop
        // would not end. The settings go right under the piece's line and need their own line end.
        for (size_t at; (at = icons.find('$')) != icons.npos;) icons.replace(at, 1, server_.Url(""));
        return "piece \"Net\"\n" + settings + "variable text\nvariable start\n" + icons;
    }
    TestServer server_;
};

TEST_F(Downloads, APieceFetchesATextAnImageAndASound) {
    // A text ends where a script's does; nobody waits for the rest.
    server_.Put("/text", TestServer::Head(400'000'000) + "one\r\ntwo\n" + NumberedText(40'000),
                TestServer::kFallsSilent);
    // The first address ends in .txt and the one it leads to has no extension, yet the image must
    // be shown.
    server_.PutRedirect("/red.gif?v=1.2/x.txt", "/moved");
    server_.PutFile("/moved", kGif);
    server_.PutFile("/bell.wav", kWave);
    PlayedPiece piece(Piece(R"(
calculation "Text"
    script
        text := ReadURL("$/text")
        Note(GetLine(text, 2) ^ " " ^ CharCount(text) ^ " " ^ IOStatus ^ " ")
        Note(ReadExtFile("$/missing") ^ IOStatus ^ " " ^ ReadExtFile("file:C:\\NEAR.TXT") ^ " ")
        GlobalPreroll := 4000
        start := SystemSeconds
display "Image"
    image 10,10 30,30 linked "$/red.gif?v=1.2/x.txt"
sound "Sound"
    audio linked "$/bell.wav"
sound "Again"
    audio linked "$/bell.wav"
sound "Missing"
    audio linked "$/missing.wav"
calculation "End"
    script
        Note(Int(SystemSeconds - start) ^ " " ^ Bandwidth(#external, 1) ^ " " ^ Bandwidth(7, 0))
wait "Stay"
    time = "5"
)"));
    piece.Write("c/NEAR.TXT", "near");
    // The text is cut to 31999 characters with status 0, and the missing file gives no text and
    // 5006. Two plays of a one-second sound take 2 seconds. The byte count holds the image and one
    // sound, but not the text that ReadURL fetched.
    EXPECT_EQ(piece.Play("wait 3000\nshot a.png\n"),
              "two 31999 0 5006 near 2 " + std::to_string(kGif.size() + kWave.size()) + " 0");
    // The single red pixel is stretched over the area of 20 by 20.
    EXPECT_EQ(piece.Shot("a.png").Count(0xFF0000), 400);
    EXPECT_EQ(piece.output(), "sound 11025 Hz mono\nsound 11025 Hz mono\n");
    EXPECT_EQ(server_.Requests("/bell.wav"), 1);
}

TEST_F(Downloads, WhatIsPreloadedIsNotFetchedAgainUntilItIsUnloaded) {
    server_.PutFile("/get.cgi?file=red.gif", kGif);
    server_.PutFile("/bell.wav", kWave);
    PlayedPiece piece(Piece(R"(
calculation "Ahead"
    script
        Note(NetPreload(IconID@"Media") ^ " ")
        Unload(IconID@"Sound")
map "Media"
    display "Image"
        image 10,10 30,30 linked "$/get.cgi?file=red.gif"
    sound "Sound"
        audio linked "$/bell.wav"
calculation "End"
    script
        Note(Bandwidth("external", 1))
wait "Stay"
    time = "5"
)"));
    // The figure covers just the sound that was fetched when it was played; the bytes that
    // preloading fetched are not in it.
    EXPECT_EQ(piece.Play("wait 3000\nshot a.png\n"), "3 " + std::to_string(kWave.size()));
    EXPECT_EQ(piece.Shot("a.png").Count(0xFF0000), 400);
    EXPECT_EQ(server_.Requests("/get.cgi?file=red.gif"), 1);
    // Once ahead, and once more because it was unloaded before its turn.
    EXPECT_EQ(server_.Requests("/bell.wav"), 2);
}

TEST_F(Downloads, SilenceEndsByEscapeOrAfterThirtySecondsAndHalfATextIsNone) {
    server_.PutSilence("/silent");
    server_.Put("/cut", TestServer::Head(10) + "half");
    PlayedPiece piece(Piece(R"(
calculation "Fetch"
    script
        repeat with text in ["/silent", "/silent", "/cut"]
            start := SystemSeconds
            Note(ReadURL("$" ^ text) ^ IOStatus ^ "/" ^ Int(SystemSeconds - start) ^ " ")
        end repeat
)"));
    // Key A does not stop the first fetch, but Esc does after 2 seconds. The second gives up by
    // itself after 30. The third was promised 10 bytes and got 4, so it fails at once, and no
    // "half" appears in front of its status.
    EXPECT_EQ(piece.Play("wait 1000\nkey A\nwait 1000\nkey Esc\nwait 40000\n"), "5006/2 5006/30 5006/0 ");
}

// The icons do without, as without a file that is gone, and the next session resumes.
TEST_F(Downloads, AFailedTransferCostsOnlyItsMedium) {
    for (const std::string type : {".gif", ".wav"}) {
        server_.Put("/busy" + type, "HTTP/1.1 503 Busy\r\nConnection: close\r\n\r\nlater");
        server_.Put("/cut" + type, TestServer::Head(100) + (type == ".gif" ? kGif : "RIFF"));
        server_.Put("/hung-up" + type, "");
        server_.PutFile("/empty" + type, "");
        // This address redirects to itself, so following it has to stop at some point.
        server_.PutRedirect("/ring" + type, "/ring" + type);
        server_.PutSilence("/silent" + type);
    }
    for (const std::string address : {"http://127.0.0.1:1/a", "rtsp://127.0.0.1/a", "$/busy", "$/cut",
                                      "$/hung-up", "$/empty", "$/ring", "$/silent"}) {
        std::string text = R"(
calculation "Begin"
    script
        Note("begin")
display "Page"
    rectangle 60,10 100,50
    image 10,10 40,40 linked "@.gif"
sound "Sound"
    audio linked "@.wav"
calculation "End"
    script
        Note(" end")
wait "Stay"
    time = "100"
)";
        // Addresses go in first, because some of them bring a "$" that Piece has yet to replace.
        for (size_t at; (at = text.find('@')) != text.npos;) text.replace(at, 1, address);
        PlayedPiece piece(Piece(text, "    resumes\n"));
        // Of silence, the learner gives up the image, and the player the sound.
        EXPECT_EQ(piece.Play("wait 1000\nkey Esc\nwait 15000\nshot a.png\n"), "begin end") << address;
        EXPECT_EQ(piece.output(), "") << address;
        // The rectangle's black outline is still drawn, so the display has lost only its image.
        EXPECT_GT(piece.Shot("a.png").Count(0x000000), 0) << address;
        // The second session goes on at the last wait; starting over would note "begin" again.
        EXPECT_EQ(piece.Play("wait 100\n"), "") << address;
    }
}

TEST_F(Downloads, AWebPageInPlaceOfAMediumCostsOnlyThat) {
    const std::string page = "\r\n<!DOCTYPE html><title>This address is for sale</title>";
    server_.PutFile("/a.gif", page);
    server_.PutFile("/a.wav", page);
    PlayedPiece piece(Piece(R"(
calculation "Ahead"
    script
        Preload(IconID@"Image")
decision "Twice"
    repeat = fixed
    times = "2"
    map ""
        display "Image"
            image 10,10 40,40 linked "$/a.gif"
        sound "Sound"
            audio linked "$/a.wav"
calculation "End"
    script
        Note(1)
)"));
    // The page is tried by preloading and again in both rounds, and the piece must still reach its
    // end without playing a sound.
    EXPECT_EQ(piece.Play("wait 1000\n"), "1");
    EXPECT_EQ(piece.output(), "");
}

TEST_F(Downloads, ASoundWhoseServerFallsSilentEnds) {
    constexpr size_t kLength = 600'000;  // more than is read at the start
    // Keeps the header up to the data's length and writes 600000 there, which is 0x0927C0; the
    // length of the whole, 36 more, is put in at byte 4.
    std::string wave = kWave.substr(0, 40) + "\xC0\x27\x09\0"s + std::string(kLength, '\x80');
    wave.replace(4, 4, "\xE4\x27\x09\0"s);
    server_.Put("/long.wav", TestServer::Head(wave.size()) + wave.substr(0, kLength / 2),
                TestServer::kFallsSilent);
    PlayedPiece piece(Piece(R"(
calculation "Start"
    script
        GlobalPreroll := 4000
        start := SystemSeconds
sound "Sound"
    audio linked "$/long.wav"
calculation "End"
    script
        Note(Int((SystemSeconds - start) / 10))
)"));
    // The whole sound would last 54 seconds and note 5. Only about 27 seconds of it arrive, and
    // the piece must go on in the thirties.
    EXPECT_EQ(piece.Play("wait 60000\n"), "3");
    EXPECT_EQ(piece.output(), "sound 11025 Hz mono\n");
}

TEST_F(Downloads, TheCloseBoxEndsAWaitEvenBehindOtherInput) {
    server_.PutSilence("/silent.gif");
    server_.PutSilence("/silent.wav");
    for (const char* waiting :
         {"calculation \"Text\"\n    script\n        text := ReadURL(\"$/silent.gif\")\n",
          "display \"Image\"\n    image 10,10 30,30 linked \"$/silent.gif\"\n",
          "sound \"Sound\"\n    audio linked \"$/silent.wav\"\n"}) {
        PlayedPiece piece(
            Piece("calculation \"Start\"\n    script\n        start := SystemSeconds\n"s + waiting +
                  "calculation \"End\"\n    script\n        Note(Int(SystemSeconds - start))\n"));
        // The mouse movement comes in ahead of the close box and must not hide it. The piece may
        // end before its last note or just after it, but the wait must not run its full length.
        EXPECT_THAT(piece.Play("wait 1000\nmove 5,5\nclose\n"), testing::AnyOf("", "1")) << waiting;
        EXPECT_EQ(piece.output(), "");
    }
}

TEST_F(Downloads, TheProfileIsLoggedAtQuitWhenAFileAsksForIt) {
    PlayedPiece piece(Piece(R"(
calculation "Read"
    script
        start := Bandwidth(#piece, 1)
        text := ReadExtFile("C:\\NEAR.TXT")
        ResetBandwidth(#piece)
        Note(Bandwidth(0, 1) - start)
        Quit(0)
)"));
    piece.Write("c/NEAR.TXT", "near");
    piece.Write("c/BIN/NETPROF.on", "");
    // The program runs as a copy in c/BIN, beside NETPROF.on and where the log is read afterwards.
    // Its library has to be found from there as well, hence the link.
    std::filesystem::copy_file(piece.program, piece.Path("c/BIN/q6play"));
    std::filesystem::create_symlink(BinariesFolder() + "/libplatform.so", piece.Path("c/BIN/libplatform.so"));
    piece.program = piece.Path("c/BIN/q6play");
    // The 4 is the length of "near": the reading is counted under the piece's own figure, which 0
    // names as well.
    EXPECT_EQ(piece.Play("wait 100\n"), "4");  // without a bandwidth there is nothing to reset
    EXPECT_THAT(piece.Read("c/BIN/NETPROF.txt"),
                testing::MatchesRegex("INET_READ_FILE +BytesRead = [0-9]+ .*\n"));
}

}  // namespace
