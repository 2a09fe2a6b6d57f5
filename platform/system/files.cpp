/*
 * Carries out file work on player paths with Linux calls. A path is made full, Locate turns it
 * into a host path or an error, and a failed call's errno becomes an old number through ErrorOf.
 * File owns one descriptor, whose lock shows other openers that the file is in use;
 * IsOpenElsewhere asks for such locks, and deleting, renaming and replacing heed the answer. Where
 * a drive has a free space limit, HasRoom checks growth beforehand and CountSpace books it
 * afterwards. ReplaceFile renames a newly written file over the old one; Overwrite is its second
 * way.
 */
#include "platform/system/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <new>
#include <thread>

#include "platform/system/codepage.h"
#include "platform/system/paths.h"
#include "platform/system/paths_listing.h"

namespace platform {
namespace {

// Needs errno as the failed call left it, before another call changes it. Numbers without a case
// of their own, such as EPERM or EIO, come out as kAccessDenied.
FileError ErrorOf(int number) {
    switch (number) {
        case 0: return FileError::kNone;
        case ENOENT: return FileError::kNotFound;
        case ENOTDIR:
        case ENAMETOOLONG:
        case ELOOP: return FileError::kPathNotFound;
        case EMFILE:
        case ENFILE: return FileError::kTooManyOpen;
        case ENOMEM: return FileError::kNoMemory;
        case EEXIST: return FileError::kExists;
        case EXDEV: return FileError::kOtherDevice;
        case ENOSPC:
        case EDQUOT:
        case EFBIG: return FileError::kDiskFull;
        default: return FileError::kAccessDenied;
    }
}

// Where the host has the file, when its drive lets us do that there.
Result<std::string, FileError> Locate(const std::string& fullPath, Purpose purpose) {
    // Needs a full path such as "C:\A.TXT". The order of the checks decides which error is told: a
    // write-protected drive that is not ready gives kNotReady.
    const Drive* drive = fullPath.size() > 1 && fullPath[1] == ':' ? FindDrive(fullPath[0]) : nullptr;
    if (!drive) return FileError::kPathNotFound;
    if (!drive->ready) return FileError::kNotReady;
    if (purpose == Purpose::kChange && drive->writeProtected) return FileError::kAccessDenied;
    std::optional<std::string> host = HostPath(fullPath, purpose);
    if (!host) return FileError::kPathNotFound;
    return *std::move(host);
}

// "C:\" has three characters, "C:\A" four. Give it results of FullPath, for a relative "ABC" has
// three as well.
bool IsRoot(std::string_view fullPath) { return fullPath.size() == 3; }

// What a file holds more or less counts against a limit of its drive's free space, where one is set.
bool HasRoom(std::string_view path, uint64_t more) {
    const Drive* drive = path.empty() ? nullptr : FindDrive(path[0]);
    return !drive || !drive->freeSpaceLimit || more <= *drive->freeSpaceLimit;
}

// The limit is what is still free. The difference is unsigned and wraps: with a limit of 500,
// growing from 100 to 130 adds 2^64 - 30 and leaves 470. Growth beyond the limit would wrap to a
// huge number, so callers ask HasRoom first.
void CountSpace(std::string_view path, uint64_t oldSize, uint64_t newSize) {
    const Drive* drive = path.empty() ? nullptr : FindDrive(path[0]);
    if (!drive || !drive->freeSpaceLimit) return;
    Drive changed = *drive;
    *changed.freeSpaceLimit += oldSize - newSize;
    SetDrive(path[0], changed);
}

// One may write or several may read. An open that lets others do anything doesn't mind a writer when it only
// reads, and isn't seen by others.
FileError Lock(int descriptor, Access access, Share share) {
    if (access == Access::kRead && share == Share::kAny) return FileError::kNone;
    // The lock belongs to this opening, not to the process: a second opening in the same player
    // can be refused too, and closing the descriptor ends the lock. The zeros matter: l_len 0
    // covers the file however it grows, and l_pid must be 0 for this kind of lock.
    struct flock lock = {};
    lock.l_type = access == Access::kRead ? F_RDLCK : F_WRLCK;
    lock.l_whence = SEEK_SET;
    if (fcntl(descriptor, F_OFD_SETLK, &lock) == 0) return FileError::kNone;
    // File systems without locks are used without.
    return errno == EAGAIN || errno == EACCES ? FileError::kInUse : FileError::kNone;
}

// Two learners may want one file at the same moment, and each needs it only briefly: as the old system did, the later
// one tries again, for a second. It is a real second, also in a rehearsal: the other player does not know its clock.
class Patience {
 public:
    // False when it is at its end.
    bool WaitsOn() const {
        // The end is fixed when the object is made, so the caller's own tries count too. Make it
        // before the loop; a new one in each round would not run out.
        if (std::chrono::steady_clock::now() >= end_) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        return true;
    }

 private:
    std::chrono::steady_clock::time_point end_ = std::chrono::steady_clock::now() + std::chrono::seconds(1);
};

// Whether this player has the file open itself. Then there is nobody to wait for.
bool IsOpenHere(std::string_view path) {
    // Device and inode are compared, not names, so that another spelling or a link to the same
    // file is recognised as well.
    const std::optional<std::string> host = HostPath(path);
    struct stat wanted, own;
    if (!host || stat(host->c_str(), &wanted) != 0) return false;
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd", ignored)) {
        if (stat(entry.path().c_str(), &own) == 0 && own.st_dev == wanted.st_dev &&
            own.st_ino == wanted.st_ino)
            return true;
    }
    return false;
}

// Both tests are needed: root passes faccessat when no write bit is set, and a write bit may be
// meant for somebody else.
bool IsWritable(const std::string& host, const struct stat& status) {
    return (status.st_mode & 0222) != 0 && faccessat(AT_FDCWD, host.c_str(), W_OK, AT_EACCESS) == 0;
}

// Folders and files; nothing else on the host exists for the player.
bool FillInfo(const std::string& host, FileInfo& info) {
    struct stat status;
    if (stat(host.c_str(), &status) != 0) return false;
    bool isFolder = S_ISDIR(status.st_mode);
    if (!isFolder && !S_ISREG(status.st_mode)) {
        // Callers make their error from errno, and stat has just succeeded, so a number is put
        // there: a pipe is told as kAccessDenied.
        errno = EACCES;
        return false;
    }
    info.size = isFolder ? 0 : static_cast<uint64_t>(status.st_size);
    info.modified = status.st_mtim.tv_sec;
    info.arrived = status.st_ctim.tv_sec;
    info.attributes = isFolder ? kAttributeFolder : 0;
    if (!IsWritable(host, status)) info.attributes |= kAttributeReadOnly;
    // The caller has to set the name beforehand; with an empty one, as in DeleteFile, this
    // attribute stays off.
    if (info.name.starts_with('.')) info.attributes |= kAttributeHidden;
    return true;
}

// "/a/b" gives "/a"; "/a" has its slash at 0 and gives "/", where a plain cut would leave nothing.
std::string HostFolderOf(const std::string& host) {
    size_t slash = host.rfind('/');
    return slash == 0 || slash == std::string::npos ? "/" : host.substr(0, slash);
}

// Makes sure that the entries of a folder are on the disk.
void CommitFolder(const std::string& hostFolder) {
    // Syncing a file need not cover its entry in the folder, so a new name could be lost in a
    // power cut. Failure is passed over.
    int folder = open(hostFolder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0) return;
    fsync(folder);
    close(folder);
}

// pwrite may take fewer bytes than asked: of 100 at 0, with 60 written, 40 follow at 60. After an
// error, what went before stays in the file.
FileError WriteAll(int descriptor, uint64_t position, std::span<const uint8_t> bytes) {
    while (!bytes.empty()) {
        ssize_t written = pwrite(descriptor, bytes.data(), bytes.size(), static_cast<off_t>(position));
        if (written < 0) {
            if (errno == EINTR) continue;
            return ErrorOf(errno);
        }
        if (written == 0) return FileError::kDiskFull;
        bytes = bytes.subspan(static_cast<size_t>(written));
        position += static_cast<uint64_t>(written);
    }
    return FileError::kNone;
}

}  // namespace

Result<File, FileError> File::Open(std::string_view path, Access access, Share share, Create create) {
    // Each time by its name: meanwhile another file may have taken the place of the one that was in use.
    const Patience patience;
    while (true) {
        Result<File, FileError> file = TryToOpen(path, access, share, create);
        // Only Lock gives kInUse, so other results, success too, go back at once. The sleep in
        // WaitsOn comes last and is spared when this player holds the file itself.
        if (file.error() != FileError::kInUse || IsOpenHere(path) || !patience.WaitsOn()) return file;
    }
}

Result<File, FileError> File::TryToOpen(std::string_view path, Access access, Share share, Create create) {
    std::string full = FullPath(path);
    // Creating a file changes the folder, so it needs a writable drive even with kRead.
    bool changes = access != Access::kRead || create != Create::kNever;
    Result<std::string, FileError> host = Locate(full, changes ? Purpose::kChange : Purpose::kLook);
    if (!host) return host.error();

    // Opening a device or a pipe may already do something, so it is left alone.
    struct stat status;
    bool exists = stat(host->c_str(), &status) == 0;
    if (exists && create == Create::kNew) return FileError::kExists;
    if (exists && !S_ISREG(status.st_mode)) return FileError::kAccessDenied;
    // open would let root write here, so the write bits are looked at directly.
    if (exists && changes && (status.st_mode & 0222) == 0) return FileError::kAccessDenied;

    // Another thing may take the name after the look above: O_NONBLOCK keeps open from hanging on
    // a pipe, O_NOCTTY from taking on a terminal, and O_EXCL makes open itself refuse a file that
    // has just appeared.
    int flags = O_CLOEXEC | O_NONBLOCK | O_NOCTTY;
    flags |= access == Access::kRead ? O_RDONLY : access == Access::kWrite ? O_WRONLY : O_RDWR;
    if (create != Create::kNever) flags |= O_CREAT;
    if (create == Create::kNew) flags |= O_EXCL;
    int descriptor = open(host->c_str(), flags, 0666);
    if (descriptor < 0) return ErrorOf(errno);
    // File owns the descriptor from here on, so the error returns below close it. The kind is
    // tested again on what was really opened, and status now holds that file's size.
    File file(descriptor, std::move(full), !exists);
    if (fstat(descriptor, &status) != 0 || !S_ISREG(status.st_mode)) return FileError::kAccessDenied;
    // Emptied only once it is ours.
    if (FileError error = Lock(descriptor, access, share); error != FileError::kNone) return error;
    // O_TRUNC is not among the flags because it would act in open, before Lock has answered.
    // SetSize also books the old bytes as free.
    if (create == Create::kAlways && status.st_size > 0) {
        if (FileError error = file.SetSize(0); error != FileError::kNone) return error;
    }
    return file;
}

Result<File, FileError> File::Temporary() {
    const char* folder = std::getenv("TMPDIR");
    std::string name = (folder && *folder ? std::string(folder) : "/tmp") + "/q6XXXXXX";
    int descriptor = mkostemp(name.data(), O_CLOEXEC);
    if (descriptor < 0) return ErrorOf(errno);
    // The file lives on through its descriptor alone. Its empty path means no drive and no limit
    // to HasRoom and CountSpace.
    unlink(name.c_str());
    return File(descriptor, "", false);
}

Result<File, FileError> File::NewTemporary(std::string_view folder, std::string_view prefix) {
    std::string full = FullPath(folder);
    Result<std::string, FileError> host = Locate(full, Purpose::kChange);
    if (!host) return host.error();
    std::optional<std::string> hostPrefix = HostNameOf(prefix);
    if (!hostPrefix) return FileError::kPathNotFound;
    std::string name = *host + '/' + *hostPrefix + "XXXXXX.TMP";
    // The 4 is the length of ".TMP", so that mkostemps finds the six X before it. It tries other
    // names while one is taken.
    int descriptor = mkostemps(name.data(), 4, O_CLOEXEC);
    if (descriptor < 0) return ErrorOf(errno);
    // One backslash must stand between folder and name; a root such as "C:\" has it already. The
    // name is the part of the host path behind the folder and its slash.
    if (!AnsiEndsWith(full, "\\")) full += '\\';
    File file(descriptor, full + AnsiFromUtf8(name.substr(host->size() + 1)), true);
    if (FileError error = Lock(descriptor, Access::kReadWrite, Share::kDenyWrite);
        error != FileError::kNone) {
        return error;
    }
    return file;
}

// The other File is left with -1, so its destructor closes nothing and the lock goes along with
// the descriptor.
File::File(File&& other) noexcept
    : descriptor_(std::exchange(other.descriptor_, -1)),
      path_(std::move(other.path_)),
      isNew_(other.isNew_) {}

File& File::operator=(File&& other) noexcept {
    if (this != &other) {
        // Without this the old descriptor and its lock would stay until the process ends. The test
        // above keeps a self-assignment from closing its own file.
        Close();
        descriptor_ = std::exchange(other.descriptor_, -1);
        path_ = std::move(other.path_);
        isNew_ = other.isNew_;
    }
    return *this;
}

File::~File() { Close(); }

void File::Close() {
    if (descriptor_ >= 0) close(descriptor_);
    descriptor_ = -1;
}

Result<size_t, FileError> File::ReadAt(uint64_t position, std::span<uint8_t> into) const {
    size_t taken = 0;
    while (taken < into.size()) {
        // pread leaves the descriptor's position alone. It may give fewer bytes than asked before
        // the end; 0 means the end.
        ssize_t count = pread(descriptor_, into.data() + taken, into.size() - taken,
                              static_cast<off_t>(position + taken));
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return ErrorOf(errno);
        if (count == 0) break;
        taken += static_cast<size_t>(count);
    }
    return taken;
}

FileError File::WriteAt(uint64_t position, std::span<const uint8_t> bytes) {
    uint64_t oldSize = size();
    uint64_t end = position + bytes.size();
    FileError error = FileError::kNone;
    // Too much is cut down to what fits, and kDiskFull is told after that was written. With 100
    // bytes in the file, 50 free and 80 to write at 90, the end would be 170; limit is 150, so 60
    // bytes go in. HasRoom was false, so the drive and its limit exist.
    if (end > oldSize && !HasRoom(path_, end - oldSize)) {
        uint64_t limit = oldSize + *FindDrive(path_[0])->freeSpaceLimit;
        bytes = bytes.first(limit > position ? static_cast<size_t>(limit - position) : 0);
        error = FileError::kDiskFull;
    }
    FileError written = WriteAll(descriptor_, position, bytes);
    // Books the size that is really there, since a failed write may still have lengthened the
    // file.
    CountSpace(path_, oldSize, size());
    return written != FileError::kNone ? written : error;
}

uint64_t File::size() const {
    struct stat status;
    return fstat(descriptor_, &status) == 0 ? static_cast<uint64_t>(status.st_size) : 0;
}

FileError File::SetSize(uint64_t newSize) {
    uint64_t oldSize = size();
    // Shrinking needs no room and works even where the limit is used up.
    if (newSize > oldSize && !HasRoom(path_, newSize - oldSize)) return FileError::kDiskFull;
    while (ftruncate(descriptor_, static_cast<off_t>(newSize)) != 0) {
        if (errno != EINTR) return ErrorOf(errno);
    }
    CountSpace(path_, oldSize, newSize);
    return FileError::kNone;
}

FileError File::Commit() {
    // Brings bytes and size to the disk, but not a new file's name; that takes the folder, once.
    // If this fails, isNew_ stays true and a later Commit sees to the folder.
    if (fdatasync(descriptor_) != 0) return ErrorOf(errno);
    if (isNew_) {
        if (std::optional<std::string> host = HostPath(path_)) CommitFolder(HostFolderOf(*host));
        isNew_ = false;
    }
    return FileError::kNone;
}

bool File::IsInPlace() const {
    // The descriptor stays with its file wherever that goes, while the path is looked up anew.
    // After a rename by ReplaceFile the path leads to another inode.
    const std::optional<std::string> host = HostPath(path_);
    struct stat own, found;
    return host && fstat(descriptor_, &own) == 0 && stat(host->c_str(), &found) == 0 &&
           own.st_dev == found.st_dev && own.st_ino == found.st_ino;
}

// A file that is missing, can't be opened or lies where locks don't work counts as not open. Locks
// belong to openings, so one that this player holds is found too; ReplaceFile therefore also asks
// IsOpenHere.
OpenElsewhere IsOpenElsewhere(std::string_view path) {
    Result<std::string, FileError> host = Locate(FullPath(path), Purpose::kLook);
    struct stat status;
    if (!host || stat(host->c_str(), &status) != 0 || !S_ISREG(status.st_mode)) return OpenElsewhere::kNo;
    int descriptor = open(host->c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOCTTY);
    if (descriptor < 0) return OpenElsewhere::kNo;
    struct flock lock = {};
    // Asks what would stand in the way of a write lock, as readers and writers both do; a read
    // lock would meet writers only. Nothing gets locked: the call fills in the lock that it found,
    // or F_UNLCK.
    lock.l_type = F_WRLCK;
    lock.l_whence = SEEK_SET;
    bool known = fcntl(descriptor, F_OFD_GETLK, &lock) == 0;
    close(descriptor);
    if (!known || lock.l_type == F_UNLCK) return OpenElsewhere::kNo;
    return lock.l_type == F_RDLCK ? OpenElsewhere::kForReading : OpenElsewhere::kForWriting;
}

Result<FileInfo, FileError> GetFileInfo(std::string_view path) {
    std::string full = FullPath(path);
    Result<std::string, FileError> host = Locate(full, Purpose::kLook);
    if (!host) return host.error();
    FileInfo info;
    // A root keeps an empty name; the last part of its host folder would be a name that is not in
    // the player's path.
    if (!IsRoot(full)) info.name = PlayerNameOf(HostFolderOf(*host), host->substr(host->rfind('/') + 1));
    if (!FillInfo(*host, info)) return ErrorOf(errno);
    return info;
}

FileError SetFileTime(std::string_view path, int64_t modified) {
    Result<std::string, FileError> host = Locate(FullPath(path), Purpose::kChange);
    if (!host) return host.error();
    // The first entry is the time of last access, which UTIME_OMIT leaves as it was.
    timespec times[2] = {{0, UTIME_OMIT}, {modified, 0}};
    return utimensat(AT_FDCWD, host->c_str(), times, 0) == 0 ? FileError::kNone : ErrorOf(errno);
}

Result<std::vector<FileInfo>, FileError> ListFolder(std::string_view folder, std::string_view pattern) {
    Result<std::string, FileError> host = Locate(FullPath(folder), Purpose::kLook);
    if (!host) return host.error();
    std::shared_ptr<const FolderListing> listing = ListHostFolder(*host);
    if (!listing) return ErrorOf(errno);
    std::vector<FileInfo> found;
    const auto add = [&](const FolderEntry& entry) {
        FileInfo info{.name = entry.name};
        // An entry that has vanished since it was listed, or is a pipe or device, is left out
        // without an error.
        if (FillInfo(*host + '/' + entry.hostName, info)) found.push_back(std::move(info));
    };
    for (const FolderEntry& entry : listing->entries()) {
        if (!entry.name.starts_with('.') && MatchesPattern(entry.name, pattern)) add(entry);
    }
    // Asked for only when nothing was found by name, so real names go first.
    const FolderEntry* longNamed = found.empty() ? listing->FindShortForm(pattern) : nullptr;
    if (longNamed != nullptr) add(*longNamed);
    return found;
}

// A name without a dot counts as one with an empty extension when the pattern has a dot. '?' is one character
// of the name or the extension, or none at its end.
bool MatchesPattern(std::string_view name, std::string_view pattern) {
    std::string text = AnsiUpper(name);
    std::string mask = AnsiUpper(pattern);
    // "README" is compared as "README.", so "*.*" matches it: the second '*' takes the empty rest.
    if (text.find('.') == std::string::npos && mask.find('.') != std::string::npos) text += '.';
    size_t at = 0;
    size_t m = 0;
    size_t star = std::string::npos;  // the last '*' passed, and the text that it has taken so far ends here
    size_t starEnd = 0;
    // When text and mask part, only the last '*' is tried again. "*B" on "ABB": 'A' goes to the
    // '*', the first B matches but text is left over, so that B goes to the '*' too, and the
    // second B ends both.
    while (true) {
        if (m < mask.size() && mask[m] == '*') {
            star = ++m;
            starEnd = at;
        } else if (m < mask.size() && mask[m] == '?') {
            ++m;
            if (at < text.size() && text[at] != '.') at += AnsiCharLength(text, at);
        } else if (m < mask.size() && at < text.size() && mask[m] == text[at]) {
            ++m;
            ++at;
        } else if (m == mask.size() && at == text.size()) {
            return true;
        } else if (star != std::string::npos && starEnd < text.size()) {
            // The '*' takes one character more and the mask goes on behind it. starEnd grows each
            // time, so the loop ends.
            m = star;
            at = starEnd += AnsiCharLength(text, starEnd);
        } else {
            return false;
        }
    }
}

FileError DeleteFile(std::string_view path) {
    std::string full = FullPath(path);
    Result<std::string, FileError> host = Locate(full, Purpose::kChange);
    if (!host) return host.error();
    FileInfo info;
    // The size is needed after the file is gone. unlink goes by the rights to the folder, so the
    // file's own write protection is tested here.
    if (!FillInfo(*host, info)) return ErrorOf(errno);
    if (info.attributes & (kAttributeFolder | kAttributeReadOnly)) return FileError::kPermission;
    if (IsOpenElsewhere(full) != OpenElsewhere::kNo) return FileError::kInUse;
    if (unlink(host->c_str()) != 0) return errno == ENOENT ? FileError::kNotFound : FileError::kPermission;
    CountSpace(full, info.size, 0);
    return FileError::kNone;
}

bool IsLink(std::string_view path) {
    const std::optional<std::string> host = HostPath(path);
    // lstat looks at the link itself, where stat would follow it.
    struct stat status;
    return host && lstat(host->c_str(), &status) == 0 && S_ISLNK(status.st_mode);
}

FileError DeleteLink(std::string_view path) {
    Result<std::string, FileError> host = Locate(FullPath(path), Purpose::kChange);
    if (!host) return host.error();
    // IsLink is asked first, so that a plain file is refused and not deleted.
    return IsLink(path) && unlink(host->c_str()) == 0 ? FileError::kNone : FileError::kPermission;
}

FileError RenameFile(std::string_view from, std::string_view to) {
    std::string fullFrom = FullPath(from);
    std::string fullTo = FullPath(to);
    Result<std::string, FileError> hostFrom = Locate(fullFrom, Purpose::kChange);
    if (!hostFrom) return hostFrom.error();
    Result<std::string, FileError> hostTo = Locate(fullTo, Purpose::kChange);
    if (!hostTo) return hostTo.error();
    if (IsRoot(fullFrom)) return FileError::kAccessDenied;
    if (IsOpenElsewhere(fullFrom) != OpenElsewhere::kNo) return FileError::kInUse;
    // RENAME_NOREPLACE makes the system refuse an existing target in the same step, where a plain
    // rename would replace a file silently.
    if (renameat2(AT_FDCWD, hostFrom->c_str(), AT_FDCWD, hostTo->c_str(), RENAME_NOREPLACE) == 0) {
        return FileError::kNone;
    }
    if (errno != EINVAL && errno != ENOSYS)
        return errno == EEXIST ? FileError::kAccessDenied : ErrorOf(errno);
    // This file system can't refuse by itself.
    struct stat status;
    // With lstat, a link that leads nowhere counts as an existing target too.
    if (lstat(hostTo->c_str(), &status) == 0) return FileError::kAccessDenied;
    return rename(hostFrom->c_str(), hostTo->c_str()) == 0 ? FileError::kNone : ErrorOf(errno);
}

FileError MakeFolder(std::string_view path) {
    Result<std::string, FileError> host = Locate(FullPath(path), Purpose::kChange);
    if (!host) return host.error();
    return mkdir(host->c_str(), 0777) == 0 ? FileError::kNone : ErrorOf(errno);
}

FileError RemoveFolder(std::string_view path) {
    std::string full = FullPath(path);
    Result<std::string, FileError> host = Locate(full, Purpose::kChange);
    if (!host) return host.error();
    // On the host a drive's root is a folder like others, which rmdir could remove when empty. A
    // folder that still has entries makes rmdir fail and gives kPermission.
    if (IsRoot(full)) return FileError::kPermission;
    if (rmdir(host->c_str()) == 0) return FileError::kNone;
    return errno == ENOENT ? FileError::kNotFound : FileError::kPermission;
}

namespace {

// A new file with a name of its own, or -1 where the folder takes none.
int CreateBeside(const std::string& folder, std::string& name) {
    // The dot keeps the name out of ListFolder's matches, and the process number keeps players
    // apart; O_EXCL passes over a file that is there already. Any other error ends the search,
    // with errno left for the caller.
    for (int number = 0; number < 1000; ++number) {
        name = folder + "/.q6-" + std::to_string(getpid()) + '-' + std::to_string(number);
        const int descriptor = open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (descriptor >= 0 || errno != EEXIST) return descriptor;
    }
    return -1;
}

// Whoever shares the old file has the same rights to the new one. False when that can't be.
bool TakeRights(int descriptor, const std::string& old, const struct stat& status) {
    constexpr const char* kAccessList = "system.posix_acl_access";
    // The order counts: a change of owner may clear the set-user and set-group bits, so the mode
    // follows it. The access list comes last, as it also sets the mode's group bits.
    if (fchown(descriptor, status.st_uid, status.st_gid) != 0) return false;
    if (fchmod(descriptor, status.st_mode & 07777) != 0) return false;
    const ssize_t size = getxattr(old.c_str(), kAccessList, nullptr, 0);
    if (size <= 0) {
        // The folder may have given it a list that the old one has not; most files have none.
        fremovexattr(descriptor, kAccessList);
        return true;
    }
    // The call without a buffer told the size. If the list has another size by now, the result is
    // false.
    std::vector<uint8_t> list(static_cast<size_t>(size));
    return getxattr(old.c_str(), kAccessList, list.data(), list.size()) == size &&
           fsetxattr(descriptor, kAccessList, list.data(), list.size(), 0) == 0;
}

// A new file takes the old one's place, if there is one. `refused`: the folder or the old file doesn't let it.
FileError PutInPlace(const std::string& host, const struct stat* old, std::span<const uint8_t> bytes,
                     bool& refused) {
    const std::string folder = HostFolderOf(host);
    std::string fresh;
    const int descriptor = CreateBeside(folder, fresh);
    // Tells ReplaceFile to try Overwrite. It stays false when writing or fsync fails, so a disk
    // that fills up on the way leaves the old file untouched.
    refused = descriptor < 0 || (old != nullptr && !TakeRights(descriptor, host, *old));
    if (descriptor < 0) return ErrorOf(errno);
    FileError error = refused ? FileError::kAccessDenied : WriteAll(descriptor, 0, bytes);
    // Must come before the rename, or a power cut could leave the name with a file whose bytes are
    // missing.
    if (error == FileError::kNone && fsync(descriptor) != 0) error = ErrorOf(errno);
    close(descriptor);
    if (error == FileError::kNone && rename(fresh.c_str(), host.c_str()) != 0) {
        refused = true;
        error = ErrorOf(errno);
    }
    if (error == FileError::kNone) {
        CommitFolder(folder);
    } else {
        // error already holds its value, so it no longer matters what unlink does to errno.
        unlink(fresh.c_str());
    }
    return error;
}

// Into the old file. What needs more room goes first, so that a full disk leaves the old text.
FileError Overwrite(std::string_view path, std::span<const uint8_t> bytes) {
    Result<File, FileError> file = File::Open(path, Access::kWrite, Share::kDenyWrite);
    if (!file) return file.error();
    const uint64_t oldSize = file->size();
    // From 10 bytes to 14, common is 10: the last 4 go to position 10, then the first 10 over the
    // old ones. From 10 to 6, the first write is empty and SetSize cuts off 4 at the end.
    const auto common = static_cast<size_t>(std::min<uint64_t>(oldSize, bytes.size()));
    FileError error = file->WriteAt(common, bytes.subspan(common));
    if (error != FileError::kNone) {
        // Takes off a tail that was written in part; the old bytes before it are still unchanged.
        static_cast<void>(file->SetSize(oldSize));
        return error;
    }
    error = file->WriteAt(0, bytes.first(common));
    if (error == FileError::kNone) error = file->SetSize(bytes.size());
    return error == FileError::kNone ? file->Commit() : error;
}

}  // namespace

FileError ReplaceFile(std::string_view path, std::span<const uint8_t> bytes) {
    std::string full = FullPath(path);
    Result<std::string, FileError> located = Locate(full, Purpose::kChange);
    if (!located) return located.error();
    // Through a link, the file that it names is replaced and the link stays.
    char* resolved = realpath(located->c_str(), nullptr);
    // realpath gives null for a file that does not exist yet; then the located path serves.
    std::string host = resolved ? resolved : *located;
    std::free(resolved);

    const Patience patience;
    while (IsOpenElsewhere(full) != OpenElsewhere::kNo) {
        if (IsOpenHere(full) || !patience.WaitsOn()) return FileError::kInUse;
    }
    struct stat status;
    bool exists = stat(host.c_str(), &status) == 0;
    // A rename goes by the rights to the folder, so without this test a write-protected file would
    // be replaced.
    if (exists && (!S_ISREG(status.st_mode) || !IsWritable(host, status))) return FileError::kAccessDenied;
    uint64_t oldSize = exists ? static_cast<uint64_t>(status.st_size) : 0;
    // Only growth counts against the limit: from 100 to 130 bytes takes 30, though the disk holds
    // both files for a moment.
    if (bytes.size() > oldSize && !HasRoom(full, bytes.size() - oldSize)) return FileError::kDiskFull;

    bool refused = false;
    const FileError error = PutInPlace(host, exists ? &status : nullptr, bytes, refused);
    // Without an old file there is nothing to write over. Overwrite books its space in WriteAt and
    // SetSize, so CountSpace must not follow it.
    if (refused && exists) return Overwrite(full, bytes);
    if (error == FileError::kNone) CountSpace(full, oldSize, bytes.size());
    return error;
}

Result<std::vector<uint8_t>, FileError> ReadWholeFile(std::string_view path) {
    // With the default kAny this takes no lock, so it neither waits for a writer nor holds one up.
    Result<File, FileError> file = File::Open(path, Access::kRead);
    if (!file) return file.error();
    try {
        std::vector<uint8_t> bytes(static_cast<size_t>(file->size()));
        Result<size_t, FileError> count = file->ReadAt(0, bytes);
        if (!count) return count.error();
        // The file may have become shorter since its size was asked; bytes added since then are
        // not read.
        bytes.resize(*count);
        return bytes;
    } catch (const std::bad_alloc&) {
        return FileError::kNoMemory;
    }
}

Result<DiskSpace, FileError> GetDiskSpace(char drive) {
    const Drive* place = FindDrive(drive);
    if (!place) return FileError::kPathNotFound;
    if (!place->ready) return FileError::kNotReady;
    struct statvfs status;
    const std::string folder = place->hostFolder.empty() ? "/" : place->hostFolder;
    if (statvfs(folder.c_str(), &status) != 0) return ErrorOf(errno);
    uint64_t unit = std::max<uint64_t>(status.f_frsize, 512);
    // f_bavail leaves out the blocks kept for root, so free is what an ordinary user can fill. A
    // limit can lower free further, while total stays the disk's own.
    DiskSpace space{status.f_bavail * unit, status.f_blocks * unit, static_cast<uint32_t>(unit)};
    if (place->freeSpaceLimit) space.free = std::min(space.free, *place->freeSpaceLimit);
    return space;
}

}  // namespace platform
