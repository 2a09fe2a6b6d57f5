// What an asset may ask of the player, in the real player. No sprite icon is reached, so there are no actors.
#include "tests/engine/plugins/plugged_piece.h"
#include "tests/platform/test_server.h"

namespace {

TEST(AssetCallbacks, ReachTheFileOfTheIcon) {
    PluggedPiece piece({"inquirer"}, R"(
piece "Test"
    resumes
variable s
calculation "Linked file"
    script
        s := IconID@"Linked"
        Note(CallIcon(s, #has) ^ CallIcon(s, #load) ^ CallIcon(s, #open) ^ CallIcon(s, #stream))
        Note(CallIcon(s, #link, "LOST.TXT") ^ CallIcon(s, #link, "C:\\B.TXT") ^ CallIcon(s, #unload) ^ " ")
calculation "Stored media"
    script
        s := IconID@"Stored"
        Note(CallIcon(s, #has) ^ CallIcon(s, #load) ^ CallIcon(s, #open) ^ CallIcon(s, #copy, "X"))
        Note(CallIcon(s, #link, "http://a.example/b") ^ CallIcon(s, #open) ^ CallIcon(s, #stream) ^ " ")
        Note(CallIcon(s, #flag, "on") ^ CallIcon(s, #caps) ^ CallIcon(s, #flag) ^ CallIcon(s, #caps))
wait "Closed here"
    time = "1"
calculation "Resumed"
    script
        Note(CallIcon(IconID@"Linked", #load))
        Quit(0)
sprite "Linked"
    asset "Inquirer" = chars "one"
    file = "\"A.TXT\""
    linked_file = u8 1
sprite "Stored"
    asset "Inquirer" = chars "two"
    media = chars "inside"
)");
    // The third name the script uses, LOST.TXT, is not written, so linking to it has to fail.
    piece.Write("c/A.TXT", {'a'});
    piece.Write("c/B.TXT", {'b'});
    // Each answer ends with a slash. The linked icon reads A.TXT, fails with 6 on the lost file,
    // and then reads B.TXT. The stored one has its media but no path, so opening it gives 1 until
    // the copy or the link provides one. The first #flag call adds 4000 to the 12 that #caps
    // gives, and the second takes it away again.
    EXPECT_EQ(piece.Play("wait 100\n"),
              "1 props one/0 media a/0 path A.TXT/1/6/0 media b/0 freed/ "
              "0 props two/0 media inside/1/0 path X/"
              "0/0 address http://a.example/b/1/ "
              "1/4012/0/12/");
    // The link that the asset made to B.TXT outlasts the session, though the icon itself names
    // A.TXT.
    EXPECT_THAT(piece.Play("wait 2000\n"), testing::EndsWith(" media b/"));
}

TEST(AssetCallbacks, OpenTheAddressOfTheIcon) {
    TestServer server;
    // The first answer comes in chunks, so its length is not known beforehand. Nothing is put at
    // the second address.
    const std::string found = server.PutChunked("/a", "fetched"), missing = server.Url("/b");
    PluggedPiece piece({"inquirer"}, R"(
piece "Test"
variable address
calculation "Ask"
    script
        repeat with address in [")" + found +
                                         "\", \"" + missing + R"("]
            Note(CallIcon(IconID@"Linked", #stream))
        end repeat
sprite "Linked"
    asset "Inquirer" = chars "one"
    file = "address"
    linked_file = u8 1
)");
    // The icon's file is the variable itself, so each turn of the loop opens another address. The
    // missing one gives 6, as a lost file does.
    EXPECT_THAT(piece.Play("wait 100\nclose\n"), testing::EndsWith(" stream fetched/6/"));
}

TEST(AssetCallbacks, PropertiesOfUnknownSizeAreKept) {
    PluggedPiece piece({"inquirer"}, R"(
piece "Test"
calculation "Twice"
    script
        Note(CallIcon(IconID@"New", #has))
        Unload(IconID@"New")
        Note(CallIcon(IconID@"New", #has))
        Quit(0)
sprite "New"
    asset "Inquirer"
)");
    // The new icon has no properties at first. Unload makes the asset write them, and the second
    // call shows that they were read back.
    EXPECT_EQ(piece.Play("wait 100\n"), "0/0 props kept/");
}

TEST(AssetCallbacks, NotificationsComeWhileThePieceWaits) {
    PluggedPiece piece({"inquirer"}, R"(
piece "Test"
display "Dot"
    rectangle 10,10 20,20 fill red
calculation "Tempo"
    script
        GlobalTempo := 4
        CallIcon(IconID@"Ear", #steps)
motion "Starts the ticks, which go on for whoever listens"
    target "Dot"
    time = "0.1"
wait "Four ticks in all"
    time = "0.8"
calculation "Timer"
    script
        Note(CallIcon(IconID@"Ear", #deaf))
        CallIcon(IconID@"Ear", #timer)
wait "Two intervals"
    time = "1"
calculation "Stop"
    script
        Note(CallIcon(IconID@"Ear", #deaf))
wait "Nothing"
    time = "1"
calculation "End"
    script
        Note(CallIcon(IconID@"Ear", #deaf))
        Quit(0)
sprite "Ear"
    asset "Inquirer"
)");
    // Each #deaf call brings out what came since the call before and stops the listening: four
    // ticks, then two timer intervals. The last answer is empty, although a whole second has
    // passed, because the timer no longer reaches the asset.
    EXPECT_EQ(piece.Play("wait 4000\n"), "0 2 2 2 2/0 1:25 1:25/0/");
}

}  // namespace
