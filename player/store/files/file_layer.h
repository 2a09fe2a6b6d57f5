// Files by FileSpec: opening, looking up, asking about, making and removing them. All of the player's files
// go through here. Errors are the codes that scripts see; a name that FileSpecIsValid refuses, and an
// internet address, give kInvalidName.
//
// Files on removable disks are closed after each use, so that the disk may be taken out. When the next use
// doesn't find the very same file, the person is asked to put the disk back.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/paths.h"
#include "platform/system/result.h"
#include "player/core/error_code.h"
#include "player/store/files/byte_file.h"
#include "player/store/files/file_spec.h"
#include "player/store/files/spec_file.h"

namespace player {

// --- Opening ---
enum class FileMode {
    kRead,       // others may read, too
    kReadWrite,  // others may not even read
    kReadShared  // others may do anything
};
using OpenedFile = platform::Result<std::unique_ptr<ByteFile>, ErrorCode>;
OpenedFile OpenFileSpec(const FileSpec& spec, FileMode mode);

// Makes the file and missing folders on its way. One that exists is emptied, or left alone with kFileExists.
enum class Existing { kEmpty, kKeep };
ErrorCode CreateEmptyFile(const FileSpec& spec, Existing existing = Existing::kEmpty);
// A new empty file of a name of its own among the temporary files.
// Nothing in the player uses this.
platform::Result<FileSpec, ErrorCode> MakeTemporary();

// Who asks for a disk that was taken out ("Cannot find ..., Please insert in drive ..."). Without one the
// file is given up at once.
void SetDiskRequest(DiskRequest ask);

// --- Asking ---
bool FileIsReadable(const FileSpec& spec);
// Also under its short name, when there is none of the whole name.
std::optional<FileSpec> FindReadableFile(const FileSpec& spec);
platform::Result<int32_t, ErrorCode> GetFileSizeBySpec(const FileSpec& spec);  // an error from 2 GB on
// kOpenElsewhere when a player holds the file so that it can't be used that way; this player's own files
// count.
ErrorCode FileInUseByOtherInstance(const FileSpec& spec, bool forWriting);

// By extension, for scripts and dialogs.
enum class FileClass : int {
    kNone = 0,  // no usable name, no such file, or the root of a drive
    kFolder = 1,
    kPiece = 2,
    kPackagedPiece = 3,
    kModel = 4,
    kSound = 5,
    kMovie = 6,
    kExternalCode = 8,
    kText = 9,
    kProgram = 10,
    kOther = 11,
    kLibrary = 12,
    kPackagedLibrary = 13,
    kPicture = 14,
    kPlugin = 15,
};
FileClass ClassifyFileType(const FileSpec& spec);

// --- Looking up ---
// Along folders divided by ";"; what is found is led on from the running piece's folder.
std::optional<FileSpec> FindFileOnPathList(std::string_view folders, const FileSpec& spec);
// In the folders of the player and the system.
std::optional<FileSpec> FindInstalledFile(const FileSpec& spec);
// In the piece's folder, then in those.
std::optional<FileSpec> FindFileInStandardFolders(const FileSpec& spec);

struct FolderMatch {
    std::string name;
    bool isFolder = false;
};
// What the folder of a file specification holds, sorted by name; hidden files are left out.
platform::Result<std::vector<FolderMatch>, ErrorCode> FindInFolder(const FileSpec& folder,
                                                                   std::string_view pattern = "*.*");

// --- Changing ---
ErrorCode DeleteFileSpec(const FileSpec& spec);  // a file or an empty folder; kOk when there is none
ErrorCode MoveFileSpec(const FileSpec& from, const FileSpec& to);  // never onto an existing file
ErrorCode MakeFolderPath(const FileSpec& spec);                    // every missing folder on the way to it

// --- Current folders and drives ---
FileSpec GetDriveCurrentFolder(char drive = 0);  // of the current drive; names nothing without such a drive
ErrorCode ChangeToSpecFolder(const FileSpec& spec);
FileSpec GetModulePath();  // the player's own file
FileSpec GetProgramFolderSpec();

bool DriveIsReady(const FileSpec& spec);
// Of a removable disk: whether it is there and can be written to. Then makes folders and file, when asked to.
ErrorCode CheckWritableMedium(const FileSpec& spec, bool makeFolders, bool createFile);
int32_t GetFreeDiskSpace(const FileSpec& spec);  // 0 when the drive doesn't answer
// Nothing in the player uses this.
uint32_t GetFileSpecClusterSize(const FileSpec& spec);

}  // namespace player
