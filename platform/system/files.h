// Files by player path. Errors are the old numbers, which pieces see. An open file is locked against other
// players by its own lock: several may read, one may write. Who opens or replaces a file that is in use waits for
// it, up to a second. Sizes and positions are 64 bits here; the player's stored forms keep 32.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/result.h"

namespace platform {

enum class [[nodiscard]] FileError : uint16_t{
    kNone = 0,        kNotFound = 2, kPathNotFound = 3, kTooManyOpen = 4, kAccessDenied = 5, kNoMemory = 12,
    kPermission = 13, kExists = 17,  kOtherDevice = 18, kNotReady = 21,   kDiskFull = 28,    kInUse = 32,
};

enum class Access { kRead, kWrite, kReadWrite };
enum class Share { kAny, kDenyWrite };        // what other players may do meanwhile
enum class Create { kNever, kNew, kAlways };  // kNew fails when the file exists; kAlways empties it

class File {
 public:
    static Result<File, FileError> Open(std::string_view path, Access access, Share share = Share::kAny,
                                        Create create = Create::kNever);
    // A nameless file that is gone when closed.
    // Nothing in the player uses this.
    static Result<File, FileError> Temporary();
    // A new empty file in the folder that only this user may open: the prefix, a number and ".TMP".
    static Result<File, FileError> NewTemporary(std::string_view folder, std::string_view prefix);
    File(File&& other) noexcept;
    File& operator=(File&& other) noexcept;
    ~File();

    // Whole counts; fewer bytes only at the end of the file. A full disk takes what fits.
    Result<size_t, FileError> ReadAt(uint64_t position, std::span<uint8_t> into) const;
    FileError WriteAt(uint64_t position, std::span<const uint8_t> bytes);
    uint64_t size() const;
    FileError SetSize(uint64_t size);
    FileError Commit();                                // returns when the bytes are on the disk
    bool IsInPlace() const;                            // false once it was moved, replaced or deleted
    const std::string& path() const { return path_; }  // full player path

 private:
    File(int descriptor, std::string path, bool isNew)
        : descriptor_(descriptor), path_(std::move(path)), isNew_(isNew) {}
    static Result<File, FileError> TryToOpen(std::string_view path, Access access, Share share,
                                             Create create);
    void Close();

    int descriptor_ = -1;
    std::string path_;
    bool isNew_ = false;  // its entry in the folder may not be on the disk yet
};

// Whether another player has the file open, by its lock.
enum class OpenElsewhere { kForReading = 0, kForWriting = 1, kNo = 2 };
OpenElsewhere IsOpenElsewhere(std::string_view path);

constexpr unsigned kAttributeReadOnly = 1, kAttributeHidden = 2, kAttributeFolder = 16;

struct FileInfo {
    std::string name;  // without folder
    uint64_t size = 0;
    int64_t modified = 0;  // seconds since 1970, by the clock of whoever wrote it
    int64_t arrived = 0;   // when it came here or was last changed, by this machine's
    unsigned attributes = 0;
};

Result<FileInfo, FileError> GetFileInfo(std::string_view path);
// Nothing in the player uses this.
FileError SetFileTime(std::string_view path, int64_t modified);

// All entries whose name matches (old patterns: "*.*" matches everything, '?' also the end of a name), sorted
// by name without regard to case; hidden files are left out.
Result<std::vector<FileInfo>, FileError> ListFolder(std::string_view folder, std::string_view pattern);
bool MatchesPattern(std::string_view name, std::string_view pattern);

FileError DeleteFile(std::string_view path);  // refuses folders and write-protected files
FileError RenameFile(std::string_view from, std::string_view to);  // fails when the target exists
FileError MakeFolder(std::string_view path);
FileError RemoveFolder(std::string_view path);  // an empty one
// Everything else follows a symbolic link; these two mean the link itself.
bool IsLink(std::string_view path);
FileError DeleteLink(std::string_view path);

// Puts the bytes in place of the file in one step: who reads it sees the old or the new text, never a part. Only where
// the folder takes no new file, or one that others share would change hands, is the old one written over.
FileError ReplaceFile(std::string_view path, std::span<const uint8_t> bytes);
Result<std::vector<uint8_t>, FileError> ReadWholeFile(std::string_view path);

struct DiskSpace {
    uint64_t free = 0;
    uint64_t total = 0;
    uint32_t clusterSize = 0;
};
Result<DiskSpace, FileError> GetDiskSpace(char drive);

}  // namespace platform
