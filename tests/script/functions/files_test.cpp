// Functions and variables about files. The piece lies in C:\PIECE, the learner's records in C:\RECORDS.
#include <sys/stat.h>

#include "player/store/files/file_spec.h"
#include "tests/platform/test_drives.h"
#include "tests/script/expression_cases.h"

namespace player {
namespace {

// The piece file, the records folder and the address reader are set outside the fixture and would
// outlive it, so the destructor takes them back. The drives are declared before the runner: they
// exist when the constructor makes its folders, and go after the runner.
class FileFunctions : public testing::Test {
 protected:
    FileFunctions() {
        for (const char* folder : {"C:\\PIECE", "C:\\RECORDS"})
            EXPECT_EQ(platform::MakeFolder(folder), platform::FileError::kNone);
        SetPieceFile(FileSpec("C:\\PIECE\\DEMO.Q6R"));
        SetRecordsFolder("C:\\RECORDS\\");
    }
    ~FileFunctions() override {
        SetPieceFile({});
        SetRecordsFolder({});
        SetAddressReader(nullptr);
    }
    // Runs a function on files and adds what it left in IOStatus.
    std::string Call(const std::string& call) { return runner.Run("x := " + call, "x ^ \"/\" ^ IOStatus"); }

    TestDrives drives;
    ScriptRunner runner;
};

TEST_F(FileFunctions, TextsGoOutWithFullLineEndsAndComeBackWithout) {
    // In files a Return is stored as carriage return and line feed, and reading turns the pair
    // back into one character. Writing also makes the missing folder "new". Backslash, colon and
    // slash all separate folders.
    EXPECT_EQ(Call("WriteExtFile(\"new\\\\a.txt\", \"a\" ^ Return ^ \"b\")"), "0/0");
    EXPECT_EQ(TextOf("C:\\PIECE\\new\\a.txt"), "a\r\nb");
    EXPECT_EQ(Call("AppendExtFile(\":new:a.txt\", \"c\" ^ Return)"), "0/0");
    EXPECT_EQ(Call("ReadExtFile(\"new/a.txt\")"), "a\rbc\r/0");
    // A final 0x1A marks the end of the text. Appending takes it away first, so "y" follows "x"
    // directly instead of standing behind the mark.
    ASSERT_TRUE(WriteText("C:\\PIECE\\old.txt", "x\x1A"));
    EXPECT_EQ(Call("AppendExtFile(\"old.txt\", \"y\")"), "0/0");
    EXPECT_EQ(TextOf("C:\\PIECE\\old.txt"), "xy");
    EXPECT_EQ(Call("AppendExtFile(\"fresh.txt\", \"y\") ^ AppendExtFile(\"fresh.txt\", \"\")"), "00/0");
    EXPECT_EQ(TextOf("C:\\PIECE\\fresh.txt"), "y");

    // Reading stops at 30000 characters without an error: the status stays 0.
    ASSERT_TRUE(WriteText("C:\\PIECE\\long.txt", std::string(40000, 'a')));
    EXPECT_EQ(Call("CharCount(ReadExtFile(\"long.txt\"))"), "30000/0");
    EXPECT_EQ(Call("ReadExtFile(\"none.txt\")"), "/2");
    EXPECT_EQ(runner.Eval("IOMessage"), "no such file or directory");
    // An empty name, a folder, an unknown drive and a file used as a folder all give the same
    // status as a missing file.
    for (std::string missing : {"", "C:/", "Q:/a.txt", "old.txt/a.txt"})
        EXPECT_EQ(Call("ReadExtFile(\"" + missing + "\")"), "/2") << missing;
    EXPECT_EQ(Call("RenameFile(\"old.txt\", \"none/old.txt\")"), "3/3");
}

TEST_F(FileFunctions, AProtectedFileStaysAsItIs) {
    ASSERT_TRUE(WriteText("C:\\PIECE\\kept.txt", "old"));
    // Takes away the right to write on the host's side. Both ways of writing must report 5 and
    // leave the old text untouched.
    ASSERT_EQ(chmod(drives.Host("c/PIECE/kept.txt").c_str(), 0444), 0);
    EXPECT_EQ(Call("AppendExtFile(\"kept.txt\", \"x\")"), "5/5");
    EXPECT_EQ(Call("WriteExtFile(\"kept.txt\", \"x\")"), "5/5");
    EXPECT_EQ(TextOf("C:\\PIECE\\kept.txt"), "old");
}

TEST_F(FileFunctions, LongPathsArriveWhole) {
    runner.Run("s := RepeatString(\"n\", 200)", "s");
    EXPECT_EQ(Call("WriteExtFile(\"C:\\\\PIECE\\\\\" ^ s, \"x\")"), "0/0");
    EXPECT_EQ(TextOf("C:\\PIECE\\" + std::string(200, 'n')), "x");
    // One name of 200 characters is accepted, one of 400 is refused with 6 and not shortened. The
    // catalog below therefore holds a single name, of full length.
    EXPECT_EQ(Call("WriteExtFile(s ^ s, \"x\")"), "6/6");
    EXPECT_EQ(Call("CharCount(Catalog(\"\"))"), "200/0");
}

TEST_F(FileFunctions, BareNamesToDeleteAndFoldersToMakeLieWithTheRecords) {
    ASSERT_TRUE(WriteText("C:\\PIECE\\t.txt", "piece") && WriteText("C:\\RECORDS\\t.txt", "records"));
    // The same name exists in both folders. A bare name to delete means the one with the records,
    // and the piece keeps its own.
    EXPECT_EQ(Call("DeleteFile(\"t.txt\")"), "0/0");
    EXPECT_EQ(TextOf("C:\\PIECE\\t.txt"), "piece");
    EXPECT_FALSE(platform::GetFileInfo("C:\\RECORDS\\t.txt"));
    // These names would stand for the folder itself or the one above it. They are refused, and the
    // check below makes sure that the records folder is still there.
    for (const char* nothing : {"", ".", ".."}) {
        EXPECT_EQ(Call("DeleteFile(\"" + std::string(nothing) + "\")"), "6/6") << nothing;
    }
    EXPECT_TRUE(platform::GetFileInfo("C:\\RECORDS"));
    // A bare folder name goes to the records, a path with a separator to the piece. For "B\C" the
    // missing B is made on the way.
    EXPECT_EQ(Call("CreateFolder(\"A\") ^ CreateFolder(\"B\\\\C\")"), "00/0");
    EXPECT_TRUE(platform::GetFileInfo("C:\\RECORDS\\A") && platform::GetFileInfo("C:\\PIECE\\B\\C"));
    EXPECT_EQ(runner.Eval("RecordsLocation ^ FileLocation ^ FileName"), "C:\\RECORDS\\C:\\PIECE\\DEMO.Q6R");
}

TEST_F(FileFunctions, RenamingAndListing) {
    ASSERT_TRUE(WriteText("C:\\PIECE\\x.txt", "x") && WriteText("C:\\PIECE\\y.txt", "y"));
    ASSERT_EQ(platform::MakeFolder("C:\\PIECE\\z"), platform::FileError::kNone);
    EXPECT_EQ(Call("Catalog(\"C:\\\\PIECE\")"), "x.txt\ry.txt\rz/0");
    EXPECT_EQ(Call("Catalog(\"\", \"d\") ^ \"|\" ^ Catalog(\"z\")"), "z|/0");
    EXPECT_EQ(Call("Catalog(\"Q:\\\\\")"), "/2");
    // An existing target is not overwritten. A target that ends in a backslash means "into this
    // folder under the old name", and a bare new name leaves the file in the folder where it lies.
    EXPECT_EQ(Call("RenameFile(\"x.txt\", \"y.txt\")"), "5/5");
    EXPECT_EQ(Call("RenameFile(\"x.txt\", \"z\\\\\")"), "0/0");
    EXPECT_EQ(Call("RenameFile(\"z\\\\x.txt\", \"w.txt\")"), "0/0");
    EXPECT_EQ(TextOf("C:\\PIECE\\z\\w.txt"), "x");
    EXPECT_EQ(runner.Eval("FileType(\"y.txt\") ^ \" \" ^ FileType(\"z\") ^ \" \" ^ FileType(\"none\")"),
              "9 1 0");
}

TEST_F(FileFunctions, AddressesAreReadByWhoeverCan) {
    EXPECT_EQ(Call("ReadURL(\"C:\\\\x.txt\")"), "/6");
    // Without a reader, a web address fails with 5006, while a path on a drive is no address at
    // all and gives 6.
    EXPECT_EQ(Call("ReadURL(\"http://host/a\")"), "/5006");
    // Returns at most the number of characters asked for, starting with the address and a full
    // line end, so the checks can see both the address and the limit.
    SetAddressReader([](const std::string& address, size_t most) {
        return std::optional((address + "\r\n" + std::string(40000, 'a')).substr(0, most));
    });
    EXPECT_EQ(Call("GetLine(ReadExtFile(\"http://host/a\"), 1)"), "http://host/a/0");
    // The pair at the line end shrinks to one character after the limit has been applied. That is
    // why the count is one below 32000.
    EXPECT_EQ(Call("CharCount(ReadURL(\"http://host/a\"))"), "31999/0");
    EXPECT_EQ(Call("NetPercentDone(1) ^ NetError(1) ^ NetFileSize(\"a\") ^ TestPlatform(1, 2, 3)"),
              "100-15-13/0");
}

}  // namespace
}  // namespace player
