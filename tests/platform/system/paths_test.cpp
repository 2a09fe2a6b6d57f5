/*
 * Checks how paths with drive letters lead to files of the host and back again. Each test gets
 * fresh drives in a temporary folder, with D: as the current one. It places files straight in the
 * host folder or through the platform's own functions, then compares what both sides say. The
 * current folders and the code page are set by free functions and not held by the fixture, so
 * later lines of a test build on what earlier ones have set.
 */
#include "platform/system/paths.h"

#include <gtest/gtest.h>

#include <fstream>

#include "platform/system/codepage.h"
#include "tests/platform/test_drives.h"

namespace platform {
namespace {

class PathsTest : public testing::Test {
 protected:
    // Goes past the platform's functions, so the test alone decides the spelling and bytes of the
    // host name. The parent folders come first because an ofstream makes none.
    void MakeHostFile(const std::string& below, const std::string& text = "x") {
        std::filesystem::create_directories(std::filesystem::path(drives.Host(below)).parent_path());
        std::ofstream(drives.Host(below)) << text;
    }
    TestDrives drives;
};

TEST_F(PathsTest, FullPathsFollowTheCurrentFolders) {
    ASSERT_EQ(MakeFolder("D:\\Lessons"), FileError::kNone);
    ASSERT_EQ(MakeFolder("C:\\Data"), FileError::kNone);
    // No drive is named, so this is for D:. The spelling given here, and not the one on the disk,
    // comes back from FullPath below.
    EXPECT_TRUE(SetCurrentFolder("lessons/"));
    // Each drive has a current folder of its own: setting that of C: leaves D: the current drive,
    // and the failed call after it leaves C:\\Data in place.
    EXPECT_TRUE(SetCurrentFolder("C:\\Data"));
    EXPECT_FALSE(SetCurrentFolder("C:\\Nowhere"));
    EXPECT_EQ(CurrentDrive(), 'D');
    EXPECT_EQ(CurrentFolder('c'), "C:\\Data");
    EXPECT_EQ(CurrentFolder('Q'), "");

    const std::pair<const char*, const char*> cases[] = {
        {"a.q6r", "D:\\lessons\\a.q6r"},
        {"..\\x/./y", "D:\\x\\y"},
        {"\\X.TXT", "D:\\X.TXT"},
        {"C:X.TXT", "C:\\Data\\X.TXT"},
        {"c:\\a\\..\\..\\..\\b\\", "c:\\b\\"},
        {"C:\\", "C:\\"},
        {"", "D:\\lessons"},
        {"\\\\SRV\\SHARE\\F.TXT", "\\\\SRV\\SHARE\\F.TXT"},
    };
    for (auto [path, full] : cases) EXPECT_EQ(FullPath(path), full) << path;
    EXPECT_FALSE(HostPath("\\\\SRV\\SHARE\\F.TXT"));
    EXPECT_FALSE(HostPath("Q:\\F.TXT"));
}

TEST_F(PathsTest, NamesAreFoundInAnyCaseTheExactOneFirst) {
    MakeHostFile("d/Media/intro.wav");
    EXPECT_EQ(HostPath("D:\\MEDIA\\INTRO.WAV"), drives.Host("d/Media/intro.wav"));
    // A second name that differs only in case must be seen at once; a remembered listing of the
    // folder would still lead to intro.wav.
    MakeHostFile("d/Media/INTRO.WAV");  // right after the folder was read
    EXPECT_EQ(HostPath("D:\\MEDIA\\INTRO.WAV"), drives.Host("d/Media/INTRO.WAV"));
    EXPECT_EQ(HostPath("D:\\media\\intro.wav"), drives.Host("d/Media/intro.wav"));
    // Only the part that exists takes the host's spelling, MEDIA becoming Media; the rest stays as
    // written, ready to be created.
    EXPECT_EQ(HostPath("D:\\MEDIA\\New\\File.TXT"), drives.Host("d/Media/New/File.TXT"));
    EXPECT_EQ(PlayerPath(drives.Host("d/Media/intro.wav")), "D:\\Media\\intro.wav");
    EXPECT_EQ(PlayerPath("/"), "Z:\\");
    std::filesystem::remove(drives.Host("d/Media/INTRO.WAV"));
    EXPECT_EQ(HostPath("D:\\MEDIA\\INTRO.WAV"), drives.Host("d/Media/intro.wav"));
}

TEST_F(PathsTest, HalfACharacterDividesNoPath) {
    SetCodePage(932);
    // In code page 932 the second byte of all three characters is 5C, the same as a backslash. So
    // after 94 the first backslash belongs to the character and only the next one divides.
    const std::string path = "D:\\\x94\\\\\x83\\\x95\\.txt";  // a folder of one character, a name of two
    MakeHostFile("d/\u80FD/\u30BD\u8868.txt", "found");
    EXPECT_EQ(TextOf(path), "found");
    EXPECT_EQ(PlayerPath(drives.Host("d/\u80FD/\u30BD\u8868.txt")), path);
    // The last backslash is half of the character, so FullPath must still add a divider before the
    // a.
    EXPECT_TRUE(SetCurrentFolder("D:\\\x94\\"));
    EXPECT_EQ(FullPath("a"), "D:\\\x94\\\\a");
    // The question mark has to match both bytes of the first character as one.
    EXPECT_EQ(ListFolder("D:\\\x94\\", "?\x95\\.*")->size(), 1u);
    EXPECT_EQ(DeleteFile(path), FileError::kNone);
    EXPECT_FALSE(std::filesystem::exists(drives.Host("d/\u80FD/\u30BD\u8868.txt")));
    // The tests further down write é as the single byte E9, which needs this code page.
    SetCodePage(1252);
}

TEST_F(PathsTest, ShortFormsOfLongNamesAreRead) {
    // Each file holds its own name, so the text read tells which file was found.
    for (const char* name :
         {"Steam engine.jpeg", "Steam engine.bmp", "steamers + 1.bmp", "STEAME.BMP", "My files/a.b c.txt"})
        MakeHostFile("d/" + std::string(name), name);
    // A short form takes six characters without blanks, a number, and three letters of the
    // extension. Both long .bmp names give STEAME and are numbered 1 and 2, while the .jpeg counts
    // separately and is 1 again.
    EXPECT_EQ(TextOf("STEAME~1.BMP"), "Steam engine.bmp");
    EXPECT_EQ(TextOf("steame~2.bmp"), "steamers + 1.bmp");
    EXPECT_EQ(TextOf("STEAME~1.JPE"), "Steam engine.jpeg");
    EXPECT_EQ(TextOf("MYFILE~1\\ABC~1.TXT"), "My files/a.b c.txt");
    // No number, too few letters before the tilde, no extension, and something after the number:
    // none of these is a short form.
    for (const char* name : {"STEAME~.BMP", "STEAM~1.BMP", "STEAME~1", "STEAME~1X.BMP"})
        EXPECT_FALSE(GetFileInfo(name)) << name;

    // What is made, changed or deleted is never another file; in whose folder it lies is known.
    EXPECT_EQ(DeleteFile("STEAME~1.BMP"), FileError::kNotFound);
    // Makes a real file of this very name, which from then on wins over the short form.
    EXPECT_TRUE(WriteText("STEAME~1.BMP", "new"));
    EXPECT_EQ(TextOf("STEAME~1.BMP"), "new");
    EXPECT_EQ(TextOf("Steam engine.bmp"), "Steam engine.bmp");
    EXPECT_TRUE(WriteText("MYFILE~1\\NEW.TXT", "new"));
    EXPECT_TRUE(std::filesystem::exists(drives.Host("d/My files/NEW.TXT")));
}

TEST_F(PathsTest, PeopleWritePathsOfEitherSystem) {
    const std::string cyrillic = "\u0416\u0430\u043D\u043D\u0430";
    MakeHostFile("d/Eva/" + cyrillic + "/a.txt");
    EXPECT_EQ(PathFromUtf8("C:\\Jos\u00E9\\"), "C:\\Jos\xE9\\");
    EXPECT_EQ(PathFromUtf8(drives.Host("d/Eva")), "D:\\Eva");
    // The code page has no such letters, yet the converted path must still lead to the folder, and
    // in any case.
    EXPECT_EQ(TextOf(PathFromUtf8("D:\\EVA\\" + cyrillic + "\\A.TXT")), "x");
    EXPECT_EQ(TextOf(PathFromUtf8(drives.Host("d/Eva/" + cyrillic)) + "\\A.TXT"), "x");
    // A folder that is yet to be made gets its own name.
    EXPECT_EQ(MakeFolder(PathFromUtf8("D:\\" + cyrillic)), FileError::kNone);
    EXPECT_TRUE(std::filesystem::exists(drives.Host("d/" + cyrillic)));
}

// Every file can be listed, read and deleted by the name shown, and no other file is touched by it.
TEST_F(PathsTest, NamesOutsideTheCodePageLeadToTheirOwnFile) {
    // If foreign letters simply became underscores, both Cyrillic names would clash with ___.txt,
    // and a\\b.txt with a_b.txt. On the host a backslash or a question mark is an ordinary
    // character of a name.
    const std::string names[] = {"\xC3\x84pfel.txt",              // in the code page
                                 "\xC4pfel.txt",                  // the same, not in UTF-8
                                 "\xD0\xBA\xD0\xBE\xD1\x82.txt",  // Cyrillic
                                 "\xD0\xBA\xD0\xB8\xD1\x82.txt",
                                 "___.txt",
                                 "a\\b.txt",
                                 "a_b.txt",
                                 "what?.txt"};
    for (const std::string& name : names) MakeHostFile("d/" + name, name);

    EXPECT_EQ(TextOf("D:\\\xC4PFEL.TXT"), names[0]);
    // One file goes in each round, so a deletion that took a second file with it would show in the
    // next count. The text of the file gives its host name.
    for (size_t left = std::size(names); left > 0; --left) {
        auto list = ListFolder("D:\\", "*.*");
        ASSERT_EQ(list->size(), left);
        std::string path = "D:\\" + list->back().name;
        std::string hostFile = drives.Host("d/" + TextOf(path));
        EXPECT_EQ(PlayerPath(hostFile), path);
        EXPECT_EQ(DeleteFile(path), FileError::kNone) << path;
        EXPECT_FALSE(std::filesystem::exists(hostFile)) << path;
    }
    EXPECT_EQ(File::Open("D:\\a:b", Access::kWrite, Share::kAny, Create::kNew).error(),
              FileError::kPathNotFound);
}

}  // namespace
}  // namespace platform
