// FileSpec names a file or a folder, by a path on a disk or by an internet address, and knows the parts of
// the name: drive, folder, name, extension. Everything that remembers a file remembers one of these.
//
//     C:\DATA\X.TXT    drive "C:\", folder "C:\DATA\", name "X.TXT", base name "X", extension "TXT"
//     C:X.TXT          drive and name, no folder
//     DATA\            a folder only
//
// A path stays as it was given, relative or not, with "\" or "/", in its letter case. Relative paths lead
// from the current folder, or from the running piece's where a function says so.
//
// Long names are welcome. A name that is too long is refused where it is given, never cut, so that no other
// file is ever written or deleted in its place. Only who reads may also look for the ShortNamed one.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "player/core/error_code.h"

namespace player {

class FileSpec {
 public:
    enum class Kind : uint8_t { kDisk = 4, kInternet = 6 };

    FileSpec() = default;                      // names nothing
    explicit FileSpec(std::string_view path);  // a path on a disk
    static FileSpec OfFolder(std::string_view folder);
    static FileSpec OfAddress(std::string_view address);

    Kind kind() const { return kind_; }
    bool empty() const { return place_.empty() && name_.empty(); }
    std::string Path() const { return place_ + name_; }

    // --- Parts; an empty text when the path has no such part ---
    std::string GetDrive() const;   // "C:\"
    std::string GetFolder() const;  // drive included, with its last separator
    const std::string& GetName() const { return name_; }
    std::string GetBaseName() const;   // the name up to its last "."
    std::string GetExtension() const;  // what follows that "."

    void SetFolder(std::string_view folder);  // drive included
    // Only the last part of a longer path counts. kInvalidName, and no change, for a name that is too long.
    ErrorCode SetName(std::string_view name);
    ErrorCode SetExtension(std::string_view extension);  // an empty one takes it off

    // With at most 8 characters and an extension of 3, as on the disks that pieces were made on.
    FileSpec ShortNamed() const;

    // --- Comparing ---
    // Nothing in the player uses this.
    bool Equals(const FileSpec& other) const;      // the same parts, in any letter case; never addresses
    bool SameFolder(const FileSpec& other) const;  // letter by letter; addresses in any letter case
    bool SameName(const FileSpec& other) const;    // in any letter case, like the next one
    // Nothing in the player uses this.
    bool SameExtension(const FileSpec& other) const;

    // --- Relative folders ---
    // A folder below the base's becomes ".\" and the rest.
    // Nothing in the player uses this.
    void MakeRelative(const FileSpec& base);
    // A folder without a drive is looked for in the base's folder, or from the root of its drive when it
    // begins with a separator. Names without a folder stay as they are.
    void ResolveRelative(const FileSpec& base);

    // What people are shown: 0 the name, 1 the whole path ("&" doubled, as dialogs want it), both shortened
    // to less than `size` characters; 2 to 4 the path as it is.
    std::string InfoText(int selector, size_t size) const;

 private:
    bool HasDrive() const;
    bool HasFolder() const;

    Kind kind_ = Kind::kDisk;
    std::string place_;  // drive and folder, or only a drive
    std::string name_;
};

// Whether files can have such a name: not too long, and an address without blanks.
bool FileSpecIsValid(const FileSpec& spec);

// The running piece's file, told by whoever opens and closes pieces; one that names nothing while none runs.
void SetPieceFile(const FileSpec& file);
const FileSpec& PieceFile();

// The path with drive and folder, led on from the running piece's folder.
std::string GetFileSpecFullPath(const FileSpec& spec);
void ResolveFileSpecRelative(FileSpec& spec);  // against the running piece's file

// Makes a folder current while it exists, for looking up what is named relative to that folder.
class FolderVisit {
 public:
    explicit FolderVisit(const FileSpec& folder);
    ~FolderVisit();
    FolderVisit(const FolderVisit&) = delete;
    FolderVisit& operator=(const FolderVisit&) = delete;

 private:
    char drive_;          // the current one before
    std::string folder_;  // the current folder before, of the drive that was visited
};

}  // namespace player
