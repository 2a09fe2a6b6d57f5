/*
 * Checks how files are opened, created, deleted, classified and searched for, on drives that are
 * folders of the host. Every test starts with new drives and a removable A:, whose description it
 * can change and set again to take the disk out or protect it. Results are compared as error
 * codes, and the host's own view of the folders serves as a second witness. The disk request and
 * the piece file outlive a test, so the fixture puts both back.
 */
#include "player/store/files/file_layer.h"

#include <gtest/gtest.h>

#include "tests/platform/test_drives.h"

namespace player {
namespace {

class FileLayerTest : public testing::Test {
 protected:
    // The drives are constructed before this body, so the host folder for A: can be made among
    // theirs. diskA stays at hand as the description of the disk when it is in.
    FileLayerTest() {
        std::filesystem::create_directory(drives.Host("a"));
        diskA.hostFolder = drives.Host("a");
        diskA.kind = platform::DriveKind::kRemovable;
        platform::SetDrive('A', diskA);
    }
    // A request set by a test may hold references to its local variables, so it must not be left
    // for the next test to call.
    ~FileLayerTest() override {
        SetDiskRequest(nullptr);
        SetPieceFile({});
    }
    TestDrives drives;
    platform::Drive diskA;
};

TEST_F(FileLayerTest, CreatesFoldersOnTheWayAndSparesWhatExists) {
    const FileSpec spec("new\\folders\\a.txt");
    EXPECT_EQ(OpenFileSpec(spec, FileMode::kRead).error(), ErrorCode::kNoSuchFile);
    EXPECT_EQ(CreateEmptyFile(spec, Existing::kKeep), ErrorCode::kOk);
    EXPECT_EQ(CreateEmptyFile(spec, Existing::kKeep), ErrorCode::kFileExists);
    {
        // The block ends the life of this file. The checks inside need it open, so that a second
        // opening is refused, while those after it need it closed.
        auto file = OpenFileSpec(spec, FileMode::kReadWrite);
        ASSERT_TRUE(file);
        EXPECT_EQ((*file)->WriteAt(0, Bytes(1000)), ErrorCode::kOk);
        EXPECT_EQ(FileInUseByOtherInstance(spec, false), ErrorCode::kOpenElsewhere);
        EXPECT_EQ(OpenFileSpec(spec, FileMode::kRead).error(), ErrorCode::kOpenElsewhere);
        EXPECT_TRUE(FileIsReadable(spec));
        // A file cut to whole 256 bytes keeps one more.
        for (auto [asked, got] : {std::pair(512u, 513u), {300u, 300u}, {512u, 512u}, {0u, 0u}}) {
            // The file has 1000 bytes at first. Cut to 512, which is 2 x 256, it keeps 513; cut to
            // 300 it keeps just that. From 300 to 512 it grows, so nothing is added, and 0 stays 0
            // though it too is a multiple of 256.
            EXPECT_EQ((*file)->SetSize(asked), ErrorCode::kOk);
            EXPECT_EQ((*file)->size(), got);
        }
    }
    EXPECT_EQ(*GetFileSizeBySpec(spec), 0);
    EXPECT_EQ(GetFileSizeBySpec(FileSpec("C:\\")).error(), ErrorCode::kNoSuchFile);
    // A file stands where a folder would be needed, and it is not replaced.
    EXPECT_EQ(CreateEmptyFile(FileSpec("new\\folders\\a.txt\\b")), ErrorCode::kFileExists);
    EXPECT_EQ(MakeFolderPath(FileSpec("Q:\\a\\b")), ErrorCode::kNoSuchFile);
}

TEST_F(FileLayerTest, DeletesWhatIsNamedAndNothingElse) {
    ASSERT_TRUE(WriteText("a.txt", ""));
    ASSERT_EQ(platform::MakeFolder("empty"), platform::FileError::kNone);
    EXPECT_EQ(DeleteFileSpec(FileSpec("A.TXT")), ErrorCode::kOk);
    // Deleting what is already gone succeeds, since the outcome is the same.
    EXPECT_EQ(DeleteFileSpec(FileSpec("A.TXT")), ErrorCode::kOk);
    // From inside this folder an empty name or a bare "D:" could be taken for the folder itself.
    // It has to survive all four names in the loop and go only when it is named in full.
    platform::SetCurrentFolder("empty");
    for (const FileSpec& nothing : {FileSpec(), FileSpec("D:"), FileSpec("none\\"), FileSpec("Q:\\x")}) {
        EXPECT_EQ(DeleteFileSpec(nothing), ErrorCode::kOk) << nothing.Path();
    }
    EXPECT_EQ(DeleteFileSpec(FileSpec::OfAddress("http://h/a")), ErrorCode::kInvalidName);
    EXPECT_TRUE(std::filesystem::exists(drives.Host("d/empty")));
    EXPECT_EQ(DeleteFileSpec(FileSpec("D:\\empty")), ErrorCode::kOk);
    EXPECT_FALSE(std::filesystem::exists(drives.Host("d/empty")));
}

TEST_F(FileLayerTest, ClassesFollowTheExtension) {
    const std::pair<const char*, int> cases[] = {{"x.tdl", 5}, {"x.K16", 15}, {"x", 11},   {"x.jpeg", 14},
                                                 {"x.q6r", 3}, {"x.w q", 11}, {"x.b", 11}, {"folder\\", 1},
                                                 {"C:\\", 0},  {"none", 0}};
    ASSERT_EQ(platform::MakeFolder("folder"), platform::FileError::kNone);
    for (auto [path, code] : cases) {
        // Only the names that begin with x are created as files. The folder exists already, and
        // the root and "none" must give 0 without any file.
        ASSERT_TRUE(path[0] != 'x' || WriteText(path, ""));
        EXPECT_EQ(static_cast<int>(ClassifyFileType(FileSpec(path))), code) << path;
    }
    auto matches = FindInFolder(FileSpec());
    ASSERT_TRUE(matches);
    // Seven files and the folder. The folder comes first although its name would not put it apart,
    // and then the files by name, beginning with the bare "x".
    ASSERT_EQ(matches->size(), 8u);
    EXPECT_EQ((*matches)[0].name, "folder");
    EXPECT_TRUE((*matches)[0].isFolder);
    EXPECT_EQ((*matches)[1].name, "x");
}

TEST_F(FileLayerTest, FilesAreFoundAlongPathsAndInStandardFolders) {
    for (const char* folder : {"C:\\PIECE", "C:\\PIECE\\MEDIA"}) {
        ASSERT_EQ(platform::MakeFolder(folder), platform::FileError::kNone);
    }
    ASSERT_TRUE(WriteText("C:\\PIECE\\MEDIA\\a.wav", ""));
    ASSERT_TRUE(WriteText("C:\\WINDOWS\\b.wav", ""));
    SetPieceFile(FileSpec("C:\\PIECE\\P.Q6R"));
    // Makes the piece's folder the current one while it lives, so that the relative "media" below
    // can be found.
    FolderVisit visit(PieceFile());
    // Only the name of the wanted file counts, not its X:\, and the empty entry between the
    // semicolons is passed over. The result is spelled as it was asked for, not as on the disk.
    EXPECT_EQ(FindFileOnPathList("nowhere;;media", FileSpec("X:\\A.WAV"))->Path(), "C:\\PIECE\\media\\A.WAV");
    EXPECT_FALSE(FindFileOnPathList("", FileSpec("A.WAV")));
    EXPECT_FALSE(FindFileOnPathList("nowhere", FileSpec("A.WAV")));
    EXPECT_EQ(FindFileInStandardFolders(FileSpec("b.wav"))->Path(), "C:\\WINDOWS\\b.wav");
    ASSERT_TRUE(WriteText("C:\\PIECE\\b.wav", ""));
    // The same name now exists in two folders, and the piece's own comes before that of Windows.
    EXPECT_EQ(FindFileInStandardFolders(FileSpec("b.wav"))->Path(), "C:\\PIECE\\b.wav");
    // This file lies in MEDIA, and folders below the piece's are not searched.
    EXPECT_FALSE(FindFileInStandardFolders(FileSpec("a.wav")));
}

// A disk may be taken out while its file is in use; only the same file lets the player go on.
TEST_F(FileLayerTest, RemovedDisksAreAskedFor) {
    ASSERT_TRUE(WriteText("A:\\a.txt", "text"));
    std::string asked;
    int times = 0;
    // Plays the user: the first time a disk comes back on which a.txt is a different file, the
    // second time the right file is put in its place. Both times it answers that there is a disk,
    // so it is left to the player to notice the wrong one.
    SetDiskRequest([&](const std::string& fileName, char drive) {
        asked = fileName + drive;
        if (++times == 1) {  // another disk with a file of that name
            platform::SetDrive('A', diskA);
            return true;
        }
        std::filesystem::remove(drives.Host("a/a.txt"));
        std::filesystem::rename(drives.Host("a/right"), drives.Host("a/a.txt"));
        return true;
    });
    auto file = OpenFileSpec(FileSpec("A:\\a.txt"), FileMode::kReadWrite);
    ASSERT_TRUE(file);
    // The open file on the removable disk does not count as in use, so it can be exchanged under
    // it below.
    EXPECT_EQ(platform::IsOpenElsewhere("A:\\a.txt"), platform::OpenElsewhere::kNo);

    std::filesystem::rename(drives.Host("a/a.txt"), drives.Host("a/right"));
    ASSERT_TRUE(WriteText("A:\\a.txt", "other text"));
    // A copy, because the request above needs diskA unchanged to put the disk back in.
    platform::Drive out = diskA;
    out.ready = false;
    platform::SetDrive('A', out);
    Bytes bytes(4);
    // 4 is the length of "text"; the wrong file with "other text" would give 10.
    EXPECT_EQ((*file)->size(), 4u);
    auto count = (*file)->ReadAt(0, bytes);
    ASSERT_TRUE(count);
    EXPECT_EQ(bytes, (Bytes{'t', 'e', 'x', 't'}));
    // One request for the missing disk and one more after the wrong file was turned down.
    EXPECT_EQ(times, 2);
    EXPECT_EQ(asked, "a.txtA");

    // Written behind the four bytes that are there, which makes 8: the file is fully usable again
    // after the exchange.
    EXPECT_EQ((*file)->WriteAt(4, bytes), ErrorCode::kOk);
    EXPECT_EQ((*file)->size(), 8u);
    platform::SetDrive('A', out);
    // Now the user gives up, and the opening fails with the drive's own error.
    SetDiskRequest([](const std::string&, char) { return false; });
    auto second = OpenFileSpec(FileSpec("A:\\a.txt"), FileMode::kRead);
    EXPECT_EQ(second.error(), CodeOf(platform::FileError::kNotReady));
}

TEST_F(FileLayerTest, RemovableDisksAreTriedBeforeWriting) {
    const FileSpec spec("A:\\new\\a.txt");
    EXPECT_EQ(CheckWritableMedium(spec, true, true), ErrorCode::kOk);
    // On a removable disk the check leaves the file and its folder in place. The one entry in the
    // root is the folder "new".
    EXPECT_TRUE(FileIsReadable(spec));
    EXPECT_EQ(FindInFolder(FileSpec("A:\\"))->size(), 1u);  // no trial file stays
    diskA.writeProtected = true;
    platform::SetDrive('A', diskA);
    EXPECT_EQ(CheckWritableMedium(spec, true, true), ErrorCode::kDiskWriteProtected);
    diskA.ready = false;
    platform::SetDrive('A', diskA);
    EXPECT_EQ(CheckWritableMedium(spec, false, false), ErrorCode::kNoSuchFile);
    EXPECT_EQ(CheckWritableMedium(FileSpec("C:\\a"), true, true), ErrorCode::kOk);
    // On a fixed disk the check succeeds without creating anything.
    EXPECT_FALSE(FileIsReadable(FileSpec("C:\\a")));
    EXPECT_EQ(GetFreeDiskSpace(FileSpec("A:\\")), 0);
    EXPECT_GT(GetFreeDiskSpace(FileSpec("C:\\")), 0);  // also on disks of more than 2 GB
}

}  // namespace
}  // namespace player
