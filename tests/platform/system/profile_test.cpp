/*
 * Checks that settings are read from and written to files of sections and keys. Each test puts a
 * text on the temporary drive D:, calls the profile functions with a bare file name, which is
 * found there as D: is current, and compares the values or the whole text, where damage to other
 * lines would show.
 */
#include "platform/system/profile.h"

#include <gtest/gtest.h>

#include "platform/system/paths.h"
#include "tests/platform/test_drives.h"

namespace platform {
namespace {

class ProfileTest : public testing::Test {
 protected:
    TestDrives drives;
};

TEST_F(ProfileTest, ReadsValuesAsTheyWereMeant) {
    // A section name inside a comment, a key before any section, blanks within the brackets and
    // mixed line ends must not mislead the reader.
    ASSERT_TRUE(
        WriteText("a.ini",
                  "; [Preferences]\nfirst=0\n[ preferences ]\r\n;Size=1\n Size = 12 px \nName=\" x \"\n"
                  "Empty=\nPair=a=b\n[Other]\nLate=1"));
    EXPECT_EQ(ReadProfile("a.ini", "Preferences", "SIZE", ""), "12 px");
    EXPECT_EQ(ReadProfile("a.ini", "Preferences", "name", ""), " x ");
    // A key without a value gives an empty text; the default is for missing keys only.
    EXPECT_EQ(ReadProfile("a.ini", "Preferences", "Empty", "d"), "");
    EXPECT_EQ(ReadProfile("a.ini", "Preferences", "Pair", ""), "a=b");
    // Late stands under the next section, where the search must not go.
    EXPECT_EQ(ReadProfile("a.ini", "Preferences", "Late", "d"), "d");
    EXPECT_EQ(ReadProfile("none.ini", "Preferences", "Late", "d"), "d");
    EXPECT_EQ(ReadProfileInt("a.ini", "Preferences", "Size", 5), 12);
    // A value that is no number gives 0, not the default 5.
    EXPECT_EQ(ReadProfileInt("a.ini", "Preferences", "Name", 5), 0);
    EXPECT_EQ(ReadProfileInt("a.ini", "Preferences", "None", 5), 5);
}

TEST_F(ProfileTest, WritingKeepsAllOtherLines) {
    ASSERT_TRUE(WriteText("a.ini", "; mine\n[One]\nodd line\nKey=1\n\n[Two]\nKey=2"));
    // The line is replaced where it stands and takes the key's new spelling.
    EXPECT_EQ(WriteProfile("a.ini", "ONE", "key", "7"), FileError::kNone);
    // A new key goes before the blank line that ends the section.
    EXPECT_EQ(WriteProfile("a.ini", "one", "More", "8"), FileError::kNone);
    // The two line-break bytes become two blanks, so the value can't open a section.
    EXPECT_EQ(WriteProfile("a.ini", "Two", "More", "9\r\n[Evil]"), FileError::kNone);
    EXPECT_EQ(WriteProfile("a.ini", "Three", "Key", ""), FileError::kNone);
    EXPECT_EQ(TextOf("a.ini"),
              "; mine\n[One]\nodd line\nkey=7\nMore=8\n\n[Two]\nKey=2\nMore=9  [Evil]\n\n[Three]\nKey=\n");

    EXPECT_EQ(WriteProfile("new.ini", "One", "Key", "1"), FileError::kNone);
    EXPECT_EQ(TextOf("new.ini"), "[One]\r\nKey=1\r\n");
}

TEST_F(ProfileTest, BothUtf8AndTheOldCodePageAreUnderstood) {
    // The letter in the comment is not in code page 1252; rewriting the file in that page would
    // lose it.
    ASSERT_TRUE(WriteText("new.ini", "\xEF\xBB\xBF[Caf\xC3\xA9]\n; \xD0\xB6\nFolder=C:\\Jos\xC3\xA9\n"));
    ASSERT_TRUE(WriteText("old.ini", "[Caf\xE9]\nFolder=C:\\Jos\xE9\n"));
    for (const char* file : {"new.ini", "old.ini"}) {
        EXPECT_EQ(ReadProfile(file, "CAF\xC9", "Folder", ""), "C:\\Jos\xE9") << file;
        // The same call writes ë as C3 AB in the one file and as EB in the other, each as the file
        // was.
        EXPECT_EQ(WriteProfile(file, "caf\xE9", "Folder", "C:\\No\xEBl"), FileError::kNone);
    }
    EXPECT_EQ(TextOf("new.ini"), "\xEF\xBB\xBF[Caf\xC3\xA9]\n; \xD0\xB6\nFolder=C:\\No\xC3\xABl\n");
    EXPECT_EQ(TextOf("old.ini"), "[Caf\xE9]\nFolder=C:\\No\xEBl\n");
}

TEST_F(ProfileTest, FoldersMayBeThoseOfThisSystem) {
    std::filesystem::create_directory(drives.Host("d/\u0416"));
    // The same folder twice, as a drive path and as a host path; both must come out alike, and
    // RECORDS untouched.
    ASSERT_TRUE(WriteText("a.ini", "[Directory]\nPath=RECORDS;D:\\\u0416;" + drives.Host("d/\u0416") + "\n"));
    const std::string folder = PlayerPath(drives.Host("d/\u0416"));
    EXPECT_EQ(ReadProfilePaths("a.ini", "Directory", "Path"), "RECORDS;" + folder + ';' + folder);
    EXPECT_EQ(ReadProfilePaths("a.ini", "Directory", "None"), "");
}

// A file that is there but can't be read isn't begun anew.
TEST_F(ProfileTest, UnreadableFilesStay) {
    ASSERT_EQ(MakeFolder("a.ini"), FileError::kNone);
    EXPECT_EQ(WriteProfile("a.ini", "One", "Key", "1"), FileError::kAccessDenied);
}

}  // namespace
}  // namespace platform
