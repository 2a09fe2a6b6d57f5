// Scripts and the two scripting plug-ins in the real player, and the piece as plug-ins see it.
#include <gmock/gmock.h>

#include "player/host/registry/instance.h"
#include "player/host/registry/player_classes.h"
#include "player/host/registry/session.h"
#include "player/host/services/zel_values.h"
#include "tests/engine/piece_run.h"
#include "tests/engine/plugins/plugged_piece.h"
#include "zel/services.h"

using namespace player;

namespace {

// A piece of one calculation, with the variables o and t.
std::string Calculation(std::string_view lines, std::string_view head = "") {
    std::string text = "piece \"Test\"\n" + std::string(head) +
                       "variable o\nvariable t\ncalculation \"Do\"\n    script\n        ";
    // Each line break is followed by eight spaces, so that later lines keep the indentation of the
    // script block and still belong to it.
    for (const char character : lines) text += character == '\n' ? "\n        " : std::string(1, character);
    return text + "\n";
}

TEST(ScriptObjects, FilesEndSoundly) {
    // Traces the kemtrix file calls past the end and on bad names. After the single word a second
    // readWord gives empty text and leaves the position at 303. From position 999 readFile gives
    // nothing with status 0, and readChar gives nothing with status -1. The negative numbers after
    // that are the statuses for opening a folder, for delete, for mode 3 and for an empty name, in
    // that order.
    PlayedPiece piece(Calculation(R"(o := NewObject("kemtrix")
CallObject(o, "openFile", "blanks.txt", 0)
Note(CallObject(o, "readWord") ^ "/" ^ CallObject(o, "readWord") ^ "/" ^ CallObject(o, "getPosition"))
CallObject(o, "setPosition", 999)
Note(" " ^ CallObject(o, "readFile") ^ CallObject(o, "status") ^ CallObject(o, "readChar") ^ CallObject(o, "status"))
CallObject(o, "setPosition", 0)
Note(" " ^ CharCount(CallObject(o, "readLine")))
CallObject(o, "writeChar", "")
CallObject(o, "closeFile")
CallObject(o, "openFile", "C:\\WINDOWS", 0)
Note(" " ^ CallObject(o, "status"))
CallObject(o, "delete")
Note(" " ^ CallObject(o, "status"))
CallObject(o, "openFile", "blanks.txt", 3)
Note(" " ^ CallObject(o, "status"))
CallObject(o, "openFile", "", 0)
Note(" " ^ CallObject(o, "status"))
Note(" " ^ CallObject(o, "displaySave", "Keep", "NOTES")))"));
    // Three letters and 300 spaces make 303 bytes, the number that both getPosition and the length
    // of readLine must show. The script opens the file in another case than it is written here.
    piece.Write("c/Blanks.txt", "one" + std::string(300, ' '));
    EXPECT_EQ(piece.Play("file C:\\NOTES.TXT\nanswer Yes\nwait 100\n"),
              "one//303 0-1 303 -36 -38 -36 -37 C:\\NOTES.TXT");
    // Writing an empty character at the end appends one zero byte: byte 302 is the last space and
    // byte 303 the new one.
    EXPECT_EQ(piece.Read("c/Blanks.txt").substr(302), std::string(" \0", 2));
}

TEST(ScriptObjects, TheFileDialogsGiveWhatTheLearnerChose) {
    PlayedPiece piece(Calculation(R"(o := NewObject("kemtrix")
CallObject(o, "setFilterMask", "Data,*.dat,Rest")
Note(CallObject(o, "displayOpen") ^ "/" ^ CallObject(o, "displayOpen") ^ "/")
Note(CallObject(o, "displaySave", "Keep", "NOTES") ^ "/" ^ CallObject(o, "displaySave", "Keep", "NOTES")))"));
    piece.Write("c/ONLY.DAT", "");
    // The answers go to the dialogs in turn. A cancelled displayOpen gives 0, while a cancelled
    // displaySave gives empty text, so the log ends in a bare slash.
    EXPECT_EQ(
        piece.Play(
            "click @100,120\nanswer OK\nanswer Cancel\nanswer OK\nanswer Yes\nanswer Cancel\nwait 100\n"),
        R"(C:\ONLY.DAT/0/C:\NOTES.TXT/)");
}

TEST(ScriptObjects, TheTrustFileIsReadUpToItsDamageAndSitesCannotWriteLines) {
    PlayedPiece piece(Calculation(R"(o := NewObject("SecurityInstaller")
Note(CallObject(o, "GetWarnTrusted") ^ CallObject(o, "GetTrustAll") ^ String(CallObject(o, "GetTrustedUrls")))
t := ["", 5, "h://*.a/", "h://x.a/", "h://a/", "H://A/B", "h://c/" ^ Return ^ "Security = TrustAll"]
CallObject(o, "SetTrustedUrls", t)
Note(String(CallObject(o, "GetTrustedUrls"))))"));
    // The value of warntrusted stands on the next line and ends at the comment sign. The line
    // "Odd" stops the reading, so the site before it counts and the TrustAll after it does not:
    // the getters give 1, 0 and ["s"].
    piece.Write("c/WINDOWS/TSTHNDL.INI",
                "# old\nversion 2 warntrusted=\non#so\nTrustedSite = s\nOdd\nSecurity = TrustAll");
    EXPECT_EQ(piece.Play("wait 100\n"), R"(10["s"]["h://*.a/", "h://a/", "h://c/"])");
}

TEST(ScriptObjects, AnObjectIsBackAfterAResume) {
    PlayedPiece piece(R"(
piece "Test"
    resumes
variable o
variable file
calculation "Make"
    script
        o := NewObject("SecurityInstaller")
        file := NewObject("kemtrix")
wait "Long"
    time = "10"
calculation "Use"
    script
        Note(Sessions ^ " " ^ CallObject(o, "GetWarnNonTrusted"))
        CallObject(file, "openFile", "A.TXT", 1)
        Note(CallObject(file, "readFile"))
)");
    piece.Write("c/A.TXT", " read");
    // One second ends this session inside the ten-second wait, after both objects are made and
    // before they are used.
    EXPECT_EQ(piece.Play("wait 1000\n"), "");
    // The second session calls the objects that the first one made: Sessions is 2, the getter
    // gives 1, and the file object still opens and reads the text " read".
    EXPECT_EQ(piece.Play("wait 20000\n"), "2 1 read");
}

TEST(ScriptObjects, ASessionWithoutTheirPlugInLosesNone) {
    // Three sessions share one saved run. The middle one has no plug-in and reports that it cannot
    // restore the object, yet it must keep what was saved of it, since the third session calls the
    // same object again and gets 0 replies with no message.
    PluggedPiece piece({"rogue"}, R"(
piece "Test"
    resumes
variable o
calculation "Make"
    script
        o := NewObject("Rogue")
interaction "Wait"
    calculation "F2" keypress
        script
            Note(CallObject(o, "replies"))
)");
    piece.Play("wait 100\n");
    piece.Unplug("rogue");
    piece.Play("wait 100\n");
    EXPECT_THAT(piece.output(), testing::HasSubstr("Cannot restore"));
    piece.Plug("rogue");
    EXPECT_EQ(piece.Play("wait 100\nkey F2\nwait 50\n"), "0");
    EXPECT_EQ(piece.output(), "");
}

TEST(ScriptObjects, GlobalMethodsAreCalledByName) {
    // The two records pair up by item number: the function getOSDirectory belongs to kemtrix and
    // lost to gone. The first letter of a prototype is not part of the plug-in's name, as the
    // message about "gone" shows. A function whose plug-in is not there gives 0 and the script
    // goes on.
    PlayedPiece piece(Calculation(R"-(Note(Eval("getOSDirectory()") ^ " " ^ Eval("lost()")))-", R"(
record "names" type 17
    item 1 = text "getOSDirectory"
    item 2 = text "lost"
record "prototypes" type 15
    item 1 = text "Xkemtrix"
    item 2 = text "Xgone"
)"));
    EXPECT_EQ(piece.Play("wait 100\n"), "C:\\WINDOWS 0");
    EXPECT_THAT(piece.output(), testing::HasSubstr("\"gone\" needed by function \"lost\""));
}

TEST(PieceObject, ReachesVariablesAndIcons) {
    PieceRun run(Calculation("o := 4"));
    run.Run();
    ZelSession session("");
    ASSERT_EQ(session.AddBuiltIn(PlayerEntryPoints()), ZelError::kOk);
    ASSERT_EQ(session.Start(), ZelError::kOk);
    ZelRef<IZelPiece> piece;
    ASSERT_EQ(ZelQuery<IZelHostPlayer>(session.callback())->GetPieceObject(piece.Out()), ZelError::kOk);

    ZelMMValue value;
    // The name is found whatever its case: the script's variable is a small o.
    ASSERT_EQ(piece->GetVariable("O", 0, &value), ZelError::kOk);
    // With 0 as third argument an unknown variable is an error; with 1, as below, it is created.
    // Sessions exists but cannot be set.
    EXPECT_TRUE(IsFailure(piece->SetVariable("fresh", 0, 0, &value)));
    EXPECT_EQ(piece->SetVariable("Sessions", 0, 0, &value), ZelError::kNotAssignable);
    ASSERT_EQ(piece->SetVariable("fresh", 0, 1, &value), ZelError::kOk);
    // Both variables hold 4, so the result is 4 * 10 + 4 = 44.
    ASSERT_EQ(piece->EvaluateText("fresh * 10 + o", &value, 0, 0, nullptr, nullptr), ZelError::kOk);
    EXPECT_EQ(ZelValueTake(value).integer(), 44);
    int32_t start = 0, end = 0, icon = 0;
    EXPECT_TRUE(IsFailure(piece->EvaluateText("1 + nobody", &value, 0, 0, &start, &end)));
    // The range marks the unknown name in "1 + nobody": it starts at offset 4 and ends at 10, one
    // past its last letter.
    EXPECT_EQ(std::pair(start, end), std::pair(4, 10));
    EXPECT_EQ(piece->FindIconByTitle("Do", &icon), ZelError::kOk);
    EXPECT_EQ(static_cast<NodeId>(icon), PieceRun::Icon("Do"));
}

}  // namespace
