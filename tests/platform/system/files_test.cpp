/*
 * These tests use the file functions with the player's paths, which have drive letters,
 * backslashes and no regard for case, and prepare or inspect the same files through the host's own
 * calls. The fixture sets up drives for each test, and Host() gives the real path behind them.
 * Much of it concerns locks: a File holds one while it lives, so scopes and reset() decide when
 * others may open the file. Some tests fork, because a lock can outlast its File in another
 * process.
 */
#include "platform/system/files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <functional>
#include <thread>

#include "tests/platform/test_drives.h"

namespace platform {
namespace {

class FilesTest : public testing::Test {
 protected:
    TestDrives drives;
};

FileError ErrorOfOpen(std::string_view path, Access access, Share share = Share::kDenyWrite,
                      Create create = Create::kNever) {
    // The File is a temporary and closes at the end of this statement, so a successful try leaves
    // no lock behind for the next check.
    return File::Open(path, access, share, create).error();
}

TEST_F(FilesTest, SeveralMayReadOneMayWrite) {
    ASSERT_TRUE(WriteText("a", "text"));
    {
        // The file was written as "a", so this also finds it in another case.
        auto reader = File::Open("A", Access::kRead, Share::kDenyWrite);
        ASSERT_TRUE(reader);
        EXPECT_EQ(IsOpenElsewhere("a"), OpenElsewhere::kForReading);
        EXPECT_EQ(ErrorOfOpen("a", Access::kRead), FileError::kNone);
        EXPECT_EQ(ErrorOfOpen("a", Access::kReadWrite), FileError::kInUse);
        EXPECT_EQ(DeleteFile("a"), FileError::kInUse);
    }
    {
        auto writer = File::Open("a", Access::kReadWrite, Share::kDenyWrite);
        ASSERT_TRUE(writer);
        EXPECT_EQ(IsOpenElsewhere("a"), OpenElsewhere::kForWriting);
        EXPECT_EQ(ErrorOfOpen("a", Access::kRead), FileError::kInUse);
        // A reader who allows others anything may look on while the file is being written.
        EXPECT_EQ(ErrorOfOpen("a", Access::kRead, Share::kAny), FileError::kNone);
        // Emptying waits for the lock.
        EXPECT_EQ(ErrorOfOpen("a", Access::kWrite, Share::kDenyWrite, Create::kAlways), FileError::kInUse);
        // The refused Create::kAlways must not have emptied the file before it noticed the lock.
        EXPECT_EQ(writer->size(), 4u);
    }
    EXPECT_EQ(IsOpenElsewhere("a"), OpenElsewhere::kNo);
}

// Two learners who want one file at the same moment both get it.
TEST_F(FilesTest, WhatIsInUseIsWaitedFor) {
    ASSERT_TRUE(WriteText("a", "old"));
    // The order counts: the second wish writes the text that the third reads.
    const std::function<bool()> wishes[] = {[] { return bool{File::Open("a", Access::kReadWrite)}; },
                                            [] { return WriteText("a", "new"); },
                                            [] { return TextOf("a") == "new"; }};
    for (const auto& wish : wishes) {
        std::optional writer(File::Open("a", Access::kReadWrite));
        ASSERT_TRUE(*writer);
        // The child inherits the open file and with it the lock, which therefore lasts until the
        // child ends, about 100 ms after the parent has closed its own.
        const pid_t other = fork();  // another player, who keeps it a little longer
        if (other == 0) {
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            // _exit leaves without destructors or the test framework's own ending, which belong to
            // the parent.
            _exit(0);
        }
        writer.reset();
        // The wish starts while the child still holds the file, so it succeeds only by waiting.
        EXPECT_TRUE(wish());
        waitpid(other, nullptr, 0);
    }
}

// A program started by the player (a viewer, say) may outlive it.
TEST_F(FilesTest, ChildProgramsHoldNoLocks) {
    ASSERT_TRUE(WriteText("a", "text"));
    pid_t child;
    {
        auto writer = File::Open("a", Access::kReadWrite, Share::kDenyWrite);
        ASSERT_TRUE(writer);
        int started[2];
        // Both ends close themselves when another program is loaded, which makes the end of the
        // pipe a signal for that moment.
        ASSERT_EQ(pipe2(started, O_CLOEXEC), 0);
        child = fork();
        if (child == 0) {
            execlp("sleep", "sleep", "60", nullptr);
            _exit(1);
        }
        // The parent's copy of the writing end must go first, or the read below would never see
        // the end.
        close(started[1]);
        char none;
        EXPECT_EQ(read(started[0], &none, 1), 0);  // ends when the child's program has been loaded
        close(started[0]);
    }
    // The writer is closed and sleep still runs. Had the file stayed open in that program, its
    // lock would show here.
    EXPECT_EQ(IsOpenElsewhere("a"), OpenElsewhere::kNo);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
}

TEST_F(FilesTest, OnlyRegularFilesOpen) {
    ASSERT_EQ(MakeFolder("folder"), FileError::kNone);
    // Opening a pipe without a writer normally blocks, so the refusal must come without waiting
    // for one.
    ASSERT_EQ(mkfifo(drives.Host("d/pipe").c_str(), 0600), 0);
    for (const char* path : {"folder", "pipe", "Z:\\dev\\null"}) {
        EXPECT_EQ(ErrorOfOpen(path, Access::kRead), FileError::kAccessDenied) << path;
    }
    EXPECT_EQ(ErrorOfOpen("none", Access::kRead), FileError::kNotFound);
    // A drive that does not exist is told apart from a file that is missing on a known one.
    EXPECT_EQ(ErrorOfOpen("Q:\\none", Access::kRead), FileError::kPathNotFound);
    EXPECT_EQ(ErrorOfOpen("folder\\new", Access::kWrite, Share::kDenyWrite, Create::kNew), FileError::kNone);
    // Linux would allow both names side by side. For the player they are the same file.
    EXPECT_EQ(ErrorOfOpen("folder\\NEW", Access::kWrite, Share::kDenyWrite, Create::kNew),
              FileError::kExists);
}

TEST_F(FilesTest, DriveStateDecides) {
    // The limit counts bytes, which makes the free space easy to follow: 10 - 8 = 2, and after
    // shrinking to one byte 10 - 1 = 9.
    Drive drive{.hostFolder = drives.Host("d"), .freeSpaceLimit = 10};
    SetDrive('D', drive);
    auto file = File::Open("a", Access::kReadWrite, Share::kDenyWrite, Create::kNew);
    ASSERT_TRUE(file);
    std::array<uint8_t, 8> bytes{1, 2, 3, 4, 5, 6, 7, 8};
    EXPECT_EQ(file->WriteAt(0, bytes), FileError::kNone);
    EXPECT_EQ(GetDiskSpace('D')->free, 2u);
    // The eight bytes would end at 14. Those up to the limit are written before the error, so the
    // size becomes 10.
    EXPECT_EQ(file->WriteAt(6, bytes), FileError::kDiskFull);
    EXPECT_EQ(file->size(), 10u);
    EXPECT_EQ(file->SetSize(1), FileError::kNone);
    EXPECT_EQ(GetDiskSpace('D')->free, 9u);

    drive.writeProtected = true;
    SetDrive('D', drive);
    EXPECT_EQ(ErrorOfOpen("b", Access::kWrite, Share::kAny, Create::kNew), FileError::kAccessDenied);
    // Write protection refuses the new file above but still lets an old one be read.
    EXPECT_EQ(ErrorOfOpen("a", Access::kRead, Share::kAny), FileError::kNone);
    drive.ready = false;
    SetDrive('D', drive);
    // A drive that is not ready is reported as such, although the file is still in its folder.
    EXPECT_EQ(ErrorOfOpen("a", Access::kRead), FileError::kNotReady);
    EXPECT_EQ(GetDiskSpace('D').error(), FileError::kNotReady);
}

TEST_F(FilesTest, PatternsKnowNamesWithoutExtension) {
    struct Case {
        const char* name;
        const char* pattern;
        bool matches;
    };
    const Case cases[] = {
        {"README", "*.*", true},        {"readme", "READ??.*", true}, {"readme", "read????.???", true},
        {"a.txt", "*.", false},         {"README", "*.", true},       {"a.b.txt", "*.TXT", true},
        {"a.txt", "?.txt", true},       {"ab.txt", "?.txt", false},   {"aXbXc", "a*b*c", true},
        {"aXbXd", "a*b*c", false},      {"a.txt", "a", false},        {"\xE4.txt", "\xC4.*", true},
        {"anything.at.all", "*", true}, {"a.tx", "a.t?x", false},     {"", "*.*", true},
    };
    for (const Case& c : cases)
        EXPECT_EQ(MatchesPattern(c.name, c.pattern), c.matches) << c.name << ' ' << c.pattern;
}

TEST_F(FilesTest, ListsTellFoldersAndLeaveOutHiddenFiles) {
    ASSERT_TRUE(WriteText("b.txt", "12345"));
    ASSERT_TRUE(WriteText("A.txt", ""));
    ASSERT_TRUE(WriteText(".hidden.txt", ""));
    ASSERT_EQ(MakeFolder("c.txt"), FileError::kNone);
    // Without the right to write, the file has to appear as read-only in the list.
    ASSERT_EQ(chmod(drives.Host("d/A.txt").c_str(), 0444), 0);
    auto list = ListFolder("", "*.TXT");
    ASSERT_TRUE(list);
    // Four entries fit the pattern, but the one with a leading dot is left out. The indexes below
    // rely on the order by name.
    ASSERT_EQ(list->size(), 3u);
    EXPECT_EQ((*list)[0].name, "A.txt");
    EXPECT_EQ((*list)[0].attributes, kAttributeReadOnly);
    EXPECT_EQ((*list)[1].size, 5u);
    EXPECT_EQ((*list)[2].attributes, kAttributeFolder);
    EXPECT_EQ(ListFolder("nowhere", "*.*").error(), FileError::kNotFound);
}

TEST_F(FilesTest, RenamingAndDeletingSpareOthers) {
    ASSERT_TRUE(WriteText("a", "1"));
    ASSERT_TRUE(WriteText("b", "2"));
    // The host's rename would silently replace "b", so the target has to be looked for first, in
    // any case of letters.
    EXPECT_EQ(RenameFile("a", "B"), FileError::kAccessDenied);
    EXPECT_EQ(TextOf("b"), "2");
    EXPECT_EQ(RenameFile("A", "c"), FileError::kNone);
    EXPECT_EQ(TextOf("c"), "1");
    ASSERT_EQ(chmod(drives.Host("d/c").c_str(), 0444), 0);
    // On the host the folder's rights decide about deleting, not the file's, so DeleteFile has to
    // respect the protection itself.
    EXPECT_EQ(DeleteFile("c"), FileError::kPermission);
    ASSERT_EQ(MakeFolder("f"), FileError::kNone);
    EXPECT_EQ(DeleteFile("f"), FileError::kPermission);
    ASSERT_TRUE(WriteText("f\\x", ""));
    // A folder goes only when it is empty, and it can be removed once the file in it is deleted.
    EXPECT_EQ(RemoveFolder("f"), FileError::kPermission);
    EXPECT_EQ(DeleteFile("f\\x"), FileError::kNone);
    EXPECT_EQ(RemoveFolder("F"), FileError::kNone);
    EXPECT_EQ(RemoveFolder("D:\\"), FileError::kPermission);
}

TEST_F(FilesTest, ReplacingKeepsPermissionsLinksAndProtection) {
    ASSERT_TRUE(WriteText("a", "old"));
    ASSERT_EQ(chmod(drives.Host("d/a").c_str(), 0640), 0);
    // The link's target is relative and so is looked up beside the link.
    std::filesystem::create_symlink("a", drives.Host("d/link"));
    // Replacing the path as given would put a file in the link's place. The new text must go to
    // the file behind it.
    EXPECT_TRUE(WriteText("link", "new"));
    EXPECT_TRUE(std::filesystem::is_symlink(drives.Host("d/link")));
    EXPECT_EQ(TextOf("a"), "new");
    struct stat status;
    ASSERT_EQ(stat(drives.Host("d/a").c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 07777, 0640u);

    ASSERT_EQ(chmod(drives.Host("d/a").c_str(), 0444), 0);
    EXPECT_FALSE(WriteText("a", "newer"));
    EXPECT_EQ(TextOf("a"), "new");
    size_t entries = 0;
    for ([[maybe_unused]] auto& entry : std::filesystem::directory_iterator(drives.Host("d"))) ++entries;
    // The two are "a" and its link, so neither the successful nor the refused write has left a
    // temporary file.
    EXPECT_EQ(entries, 2u);  // nothing left behind
}

// What several people share stays everybody's: its group and owner, and in a folder that takes no new files the file.
TEST_F(FilesTest, ReplacingKeepsASharedFileShared) {
    const bool isRoot = geteuid() == 0;
    constexpr uid_t kSomebody = 65534;
    const std::string file = drives.Host("d/a");
    ASSERT_TRUE(WriteText("a", "old"));
    // Everybody may write the file itself, which is what the later writes under another user
    // depend on.
    ASSERT_EQ(chmod(file.c_str(), 0666), 0);
    if (isRoot) {
        // Giving a file to another owner needs root. Other users run the test with their own
        // numbers.
        ASSERT_EQ(chown(file.c_str(), 1234, 4321), 0);
    }
    EXPECT_TRUE(WriteText("a", "new"));
    // Without the right to write in the folders no new file can be put in place of the old, so the
    // text has to go into the existing one.
    for (const char* folder : {"", "d"}) ASSERT_EQ(chmod(drives.Host(folder).c_str(), 0555), 0);
    if (isRoot) {
        // Root is not bound by these permissions, so the test becomes an ordinary user for the
        // writes.
        ASSERT_EQ(seteuid(kSomebody), 0);
    }
    EXPECT_TRUE(WriteText("a", "a longer text"));
    // The second text is shorter, so the file must also be cut, or the end of the longer one would
    // remain.
    EXPECT_TRUE(WriteText("a", "short"));
    EXPECT_FALSE(WriteText("b", "there is no such file"));
    if (isRoot) {
        // The user must be root again before the folders get their rights back, which the cleanup
        // needs too.
        ASSERT_EQ(seteuid(0), 0);
    }
    for (const char* folder : {"", "d"}) ASSERT_EQ(chmod(drives.Host(folder).c_str(), 0755), 0);
    EXPECT_EQ(TextOf("a"), "short");
    struct stat status;
    ASSERT_EQ(stat(file.c_str(), &status), 0);
    EXPECT_EQ(status.st_uid, isRoot ? 1234 : geteuid());
    EXPECT_EQ(status.st_gid, isRoot ? 4321 : getegid());
}

TEST_F(FilesTest, ReplacingKeepsTheAccessList) {
    constexpr const char* kAccessList = "system.posix_acl_access";
    // Version 2, and u16 for whom, u16 rights, u32 number: the owner, user 1234, the group, the most of these, others.
    constexpr uint32_t kList[] = {2,          0x60001, 0xFFFFFFFF, 0x60002, 1234,      0x40004,
                                  0xFFFFFFFF, 0x60010, 0xFFFFFFFF, 0x20,    0xFFFFFFFF};
    const std::string file = drives.Host("d/a"), other = drives.Host("d/b");
    ASSERT_TRUE(WriteText("a", "old"));
    if (setxattr(file.c_str(), kAccessList, kList, sizeof kList, 0) != 0)
        GTEST_SKIP() << "no access lists here";
    // A hard link names the same file, not a copy. It keeps the old text only if "a" was replaced
    // by a new file instead of being written over.
    std::filesystem::create_hard_link(file, other);
    EXPECT_TRUE(WriteText("a", "new"));
    EXPECT_EQ(TextOf("b"), "old") << "a kill while it was written over would have torn it";
    uint32_t list[std::size(kList)] = {};
    // The length is compared as well, so a list with fewer entries does not pass.
    EXPECT_EQ(getxattr(file.c_str(), kAccessList, list, sizeof list), ssize_t{sizeof kList});
    EXPECT_TRUE(std::ranges::equal(list, kList));
}

TEST_F(FilesTest, TemporaryFilesAreForTheirUserOnly) {
    auto named = File::NewTemporary(TemporaryFolder(), "untit");
    ASSERT_TRUE(named);
    EXPECT_TRUE(named->path().starts_with("C:\\WINDOWS\\TEMP\\untit")) << named->path();
    struct stat status;
    ASSERT_EQ(stat(HostPath(named->path())->c_str(), &status), 0);
    // The rights are exactly reading and writing for the owner.
    EXPECT_EQ(status.st_mode & 07777, 0600u);

    auto nameless = File::Temporary();
    ASSERT_TRUE(nameless);
    std::array<uint8_t, 3> bytes{1, 2, 3};
    // Three bytes at 5 make a file of 8. Reading from 4 therefore gives 4 bytes, the gap first,
    // and the last of them is the 3.
    EXPECT_EQ(nameless->WriteAt(5, bytes), FileError::kNone);
    std::array<uint8_t, 10> read{};
    auto count = nameless->ReadAt(4, read);
    ASSERT_TRUE(count);
    EXPECT_EQ(*count, 4u);
    EXPECT_EQ(read[3], 3);
}

}  // namespace
}  // namespace platform
