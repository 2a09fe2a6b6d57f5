/*
 * Does the player's work on files and folders that are named by a FileSpec. UsablePath first turns
 * the specification into a path or an error, the platform does the work, and CodeOf translates its
 * errors. The searches take the first candidate that FileIsReadable can really open. Questions
 * about a disk go through DriveOf, which finds a drive even for a bare name. The one shared state
 * is diskRequest, which SetDiskRequest sets and OpenFileSpec passes to the files it opens.
 */
#include "player/store/files/file_layer.h"

#include <algorithm>

#include "platform/system/codepage.h"
#include "platform/system/modules.h"

namespace player {
namespace {

// The largest int32_t, because sizes and free space are returned in that type.
constexpr int32_t kMostSpace = 0x7FFFFFFF;

DiskRequest diskRequest;

// The path to use, when the file specification names something on a disk. A drive alone is no file.
platform::Result<std::string, ErrorCode> UsablePath(const FileSpec& spec) {
    if (spec.kind() != FileSpec::Kind::kDisk || !FileSpecIsValid(spec)) return ErrorCode::kInvalidName;
    if (spec.GetName().empty() && spec.GetFolder().empty()) return ErrorCode::kNoSuchFile;
    return spec.Path();
}

// The full path of a root, such as "C:\", has three characters, and that of anything below it has
// more.
bool IsDriveRoot(std::string_view path) { return platform::FullPath(path).size() == 3; }

bool IsMissing(platform::FileError error) {
    return error == platform::FileError::kNotFound || error == platform::FileError::kPathNotFound;
}

// A specification without a folder is never missing one. Any failure to get information about the
// folder counts as missing.
bool FolderIsMissing(const FileSpec& spec) {
    return !spec.GetFolder().empty() && !platform::GetFileInfo(spec.GetFolder());
}

// The drive that questions about a disk are meant for. A bare name asks for the system's.
char DriveOf(const FileSpec& spec) {
    // A drive in the specification wins over the folder. A relative folder is completed first:
    // with the current folder on D:, it gives 'D'.
    const std::string place = spec.GetDrive().empty() ? spec.GetFolder() : spec.GetDrive();
    return platform::FullPath(place.empty() ? platform::SystemFolder() : place)[0];
}

struct ClassRow {
    FileClass fileClass;
    // Capitals and digits in groups of exactly three, separated by spaces. ClassifyFileType
    // searches this as plain text and relies on that form.
    std::string_view extensions;
};

constexpr ClassRow kClasses[] = {
    {FileClass::kPiece, "TQK QSW Q3W Q4W Q5W Q6W Q3M QPM Q4P Q5P Q6P"},
    {FileClass::kPackagedPiece, "QPP Q4R Q5R Q6R"},
    {FileClass::kModel, "MOD Q4D Q5D Q6D"},
    {FileClass::kSound, "AIF MID PCM WAV TDL VOX MP3"},
    {FileClass::kMovie, "AVI CEL MQL FLC FLI MMM MOV MPG MVE"},
    {FileClass::kExternalCode, "UCD U32 DLL"},
    {FileClass::kText, "TXT RTF"},
    {FileClass::kProgram, "BAT COM EXE PIF"},
    {FileClass::kLibrary, "QPL Q3L Q4L Q5L Q6L"},
    {FileClass::kPackagedLibrary, "QPR Q4E Q5E Q6E"},
    {FileClass::kPicture, "BMP DIB EMF EPS GIF JPE JPG PXF PCT PCX PIC PNG PNT PS3 PSD RLE TGA TIF WMF"},
    {FileClass::kPlugin, "K16 K32"},
};

// Gives kNone both for a specification without a drive and for a letter that belongs to no drive.
platform::DriveKind GetDriveTypeOfSpec(const FileSpec& spec) {
    const std::string letter = spec.GetDrive();
    const platform::Drive* drive = letter.empty() ? nullptr : platform::FindDrive(letter[0]);
    return drive ? drive->kind : platform::DriveKind::kNone;
}

// Finds out by trying: it makes a temporary file in the root of the drive and deletes it again.
// Whatever prevents either step counts as protection.
bool IsDriveWriteProtected(const FileSpec& spec) {
    std::string path;
    {
        // The inner block ends the life of the file object before the deletion, because an open
        // file could stand in its way.
        auto file = platform::File::NewTemporary(std::string{DriveOf(spec), ':', '\\'}, "tqk");
        if (!file) return true;
        path = file->path();
    }
    return platform::DeleteFile(path) != platform::FileError::kNone;
}

}  // namespace

void SetDiskRequest(DiskRequest ask) { diskRequest = std::move(ask); }

OpenedFile OpenFileSpec(const FileSpec& spec, FileMode mode) {
    auto path = UsablePath(spec);
    if (!path) return path.error();
    auto access = mode == FileMode::kReadWrite ? platform::Access::kReadWrite : platform::Access::kRead;
    // Only kReadShared lets others write meanwhile. The other modes keep writers out as long as
    // the file is open.
    auto share = mode == FileMode::kReadShared ? platform::Share::kAny : platform::Share::kDenyWrite;
    auto file = platform::File::Open(*path, access, share);
    if (!file) return CodeOf(file.error());
    return OpenedFile(std::make_unique<SpecFile>(std::move(*file), access, share, diskRequest));
}

ErrorCode CreateEmptyFile(const FileSpec& spec, Existing existing) {
    auto path = UsablePath(spec);
    if (!path) return path.error();
    // The folders come first, since creating a file does not create the folders that lead to it.
    // They stay even if the file then fails.
    if (ErrorCode error = MakeFolderPath(spec); error != ErrorCode::kOk) return error;
    auto create = existing == Existing::kKeep ? platform::Create::kNew : platform::Create::kAlways;
    // Only the error is wanted: the opened file is a temporary object and is gone at the end of
    // the statement.
    return CodeOf(
        platform::File::Open(*path, platform::Access::kReadWrite, platform::Share::kDenyWrite, create)
            .error());
}

platform::Result<FileSpec, ErrorCode> MakeTemporary() {
    auto file = platform::File::NewTemporary(platform::TemporaryFolder(), "untit");
    if (!file) return CodeOf(file.error());
    // Only the path leaves here. The file object goes, but the file stays on the disk, so the
    // caller has to replace or delete it.
    return FileSpec(file->path());
}

bool FileIsReadable(const FileSpec& spec) {
    auto path = UsablePath(spec);
    // Opens the file for a moment instead of looking at its attributes. Sharing everything lets
    // the test succeed while another program is writing to it.
    return path && platform::File::Open(*path, platform::Access::kRead, platform::Share::kAny);
}

std::optional<FileSpec> FindReadableFile(const FileSpec& spec) {
    // The name as given goes first, then its short form. The caller gets the one that opened,
    // which need not be the one it passed.
    for (const FileSpec& named : {spec, spec.ShortNamed()}) {
        if (FileIsReadable(named)) return named;
    }
    return std::nullopt;
}

platform::Result<int32_t, ErrorCode> GetFileSizeBySpec(const FileSpec& spec) {
    auto path = UsablePath(spec);
    if (!path) return path.error();
    if (IsDriveRoot(*path)) return ErrorCode::kNoSuchFile;
    auto info = platform::GetFileInfo(*path);
    if (!info) return IsMissing(info.error()) ? ErrorCode::kNoSuchFile : CodeOf(info.error());
    // A size above 2,147,483,647 would not fit the result, so it is an error and not a wrong
    // number.
    if (info->size > kMostSpace) return ErrorCode::kInvalidArgument;
    return static_cast<int32_t>(info->size);
}

// Other readers matter only to someone who wants to write. An unusable path returns its own error,
// so callers must compare with kOpenElsewhere and not just test for kOk.
ErrorCode FileInUseByOtherInstance(const FileSpec& spec, bool forWriting) {
    auto path = UsablePath(spec);
    if (!path) return path.error();
    platform::OpenElsewhere open = platform::IsOpenElsewhere(*path);
    bool inUse = open == platform::OpenElsewhere::kForWriting ||
                 (forWriting && open == platform::OpenElsewhere::kForReading);
    return inUse ? ErrorCode::kOpenElsewhere : ErrorCode::kOk;
}

FileClass ClassifyFileType(const FileSpec& spec) {
    auto path = UsablePath(spec);
    if (!path || IsDriveRoot(*path)) return FileClass::kNone;
    auto info = platform::GetFileInfo(*path);
    if (!info) return FileClass::kNone;
    if (info->attributes & platform::kAttributeFolder) return FileClass::kFolder;
    // "JPEG" counts as "JPE".
    const std::string extension = platform::AnsiUpper(spec.GetExtension().substr(0, 3));
    // Anything but three characters without a space could match across two entries: "D Q" lies
    // inside "MOD Q4D".
    if (extension.size() < 3 || extension.find(' ') != std::string::npos) return FileClass::kOther;
    const auto* row = std::find_if(std::begin(kClasses), std::end(kClasses), [&](const ClassRow& candidate) {
        return candidate.extensions.find(extension) != std::string_view::npos;
    });
    return row == std::end(kClasses) ? FileClass::kOther : row->fileClass;
}

std::optional<FileSpec> FindFileOnPathList(std::string_view folders, const FileSpec& spec) {
    while (!folders.empty()) {
        // Without a further semicolon, find gives npos and the minimum makes it the rest of the
        // list. "A;;B" yields "A", an empty entry that is skipped, and "B"; the minimum below then
        // stops at the end of the text.
        size_t end = std::min(folders.find(';'), folders.size());
        std::string_view folder = folders.substr(0, end);
        folders.remove_prefix(std::min(end + 1, folders.size()));
        if (folder.empty()) continue;
        FileSpec candidate = spec;
        candidate.SetFolder(folder);
        if (!FileIsReadable(candidate)) continue;
        // Folders in the list may be relative, so the match is resolved before it is handed out.
        ResolveFileSpecRelative(candidate);
        return candidate;
    }
    return std::nullopt;
}

// The order decides between files of the same name: the player's own folder, then that of Windows,
// then the system's.
std::optional<FileSpec> FindInstalledFile(const FileSpec& spec) {
    for (const std::string& folder :
         {platform::ProgramFolder(), platform::WindowsFolder(), platform::SystemFolder()}) {
        FileSpec candidate = spec;
        candidate.SetFolder(folder);
        if (FileIsReadable(candidate)) return candidate;
    }
    return std::nullopt;
}

std::optional<FileSpec> FindFileInStandardFolders(const FileSpec& spec) {
    // A file beside the piece hides an installed one of the same name. Without a folder for the
    // piece, only the installed ones are searched.
    if (const std::string folder = PieceFile().GetFolder(); !folder.empty()) {
        FileSpec beside = spec;
        beside.SetFolder(folder);
        if (FileIsReadable(beside)) return beside;
    }
    return FindInstalledFile(spec);
}

platform::Result<std::vector<FolderMatch>, ErrorCode> FindInFolder(const FileSpec& folder,
                                                                   std::string_view pattern) {
    // Only the folder of the specification counts here; a name in it is ignored in favour of the
    // pattern.
    auto files = platform::ListFolder(folder.GetFolder(), pattern);
    if (!files) return CodeOf(files.error());
    std::vector<FolderMatch> matches;
    for (platform::FileInfo& file : *files) {
        matches.push_back({std::move(file.name), (file.attributes & platform::kAttributeFolder) != 0});
    }
    return matches;
}

// What is already gone counts as deleted, at each of the three steps: no name at all, nothing
// found, or gone by the time of the deletion.
ErrorCode DeleteFileSpec(const FileSpec& spec) {
    auto path = UsablePath(spec);
    if (!path) return path.error() == ErrorCode::kNoSuchFile ? ErrorCode::kOk : path.error();
    auto info = platform::GetFileInfo(*path);
    if (!info) return IsMissing(info.error()) ? ErrorCode::kOk : CodeOf(info.error());
    bool isFolder = (info->attributes & platform::kAttributeFolder) != 0;
    const platform::FileError error = isFolder ? platform::RemoveFolder(*path) : platform::DeleteFile(*path);
    return IsMissing(error) ? ErrorCode::kOk : CodeOf(error);  // only a long name had this short form
}

ErrorCode MoveFileSpec(const FileSpec& from, const FileSpec& to) {
    auto fromPath = UsablePath(from);
    if (!fromPath) return fromPath.error();
    auto toPath = UsablePath(to);
    if (!toPath) return toPath.error();
    ErrorCode error = CodeOf(platform::RenameFile(*fromPath, *toPath));
    if (error != ErrorCode::kNoSuchFile) return error;
    // The rename does not say which side was at fault. If either folder is missing, the error
    // becomes kNoSuchPath, otherwise it stays kNoSuchFile.
    return FolderIsMissing(from) || FolderIsMissing(to) ? ErrorCode::kNoSuchPath : error;
}

ErrorCode MakeFolderPath(const FileSpec& spec) {
    if (!FileSpecIsValid(spec)) return ErrorCode::kInvalidName;
    if (spec.GetFolder().empty()) return ErrorCode::kOk;
    if (!DriveIsReady(spec)) return ErrorCode::kNoSuchFile;
    const std::string folder = platform::FullPath(spec.GetFolder());
    // Starting behind the root's backslash, each further one ends a part: "C:\A\B\" gives "C:\A"
    // at 4 and "C:\A\B" at 6. A last name without a backslash after it is not made. AnsiFind is
    // used because in double-byte code pages a backslash can be half of a character.
    for (size_t end = 2; (end = platform::AnsiFind(folder, "\\", end + 1)) != std::string::npos;) {
        const std::string part = folder.substr(0, end);
        auto info = platform::GetFileInfo(part);
        // A file with the name of the folder does not pass here; it goes on to MakeFolder, whose
        // error ends the loop. Parts made earlier remain.
        if (info && info->attributes & platform::kAttributeFolder) continue;
        if (ErrorCode error = CodeOf(platform::MakeFolder(part)); error != ErrorCode::kOk) return error;
    }
    return ErrorCode::kOk;
}

FileSpec GetDriveCurrentFolder(char drive) {
    // Drive 0 stands for the current drive.
    return FileSpec::OfFolder(platform::CurrentFolder(drive == 0 ? platform::CurrentDrive() : drive));
}

// Changes the current drive and folder of the whole process. If the folder then fails, the change
// of drive is not undone.
ErrorCode ChangeToSpecFolder(const FileSpec& spec) {
    const std::string drive = spec.GetDrive();
    if (!drive.empty() && !platform::SetCurrentDrive(drive[0])) return ErrorCode::kNoSuchFile;
    const std::string folder = spec.GetFolder();
    return folder.empty() || platform::SetCurrentFolder(folder) ? ErrorCode::kOk : ErrorCode::kNoSuchPath;
}

FileSpec GetModulePath() { return FileSpec(platform::ProgramPath()); }
FileSpec GetProgramFolderSpec() { return FileSpec(platform::ProgramFolder()); }

// A drive counts as ready when it can tell its space, which one without a disk cannot.
bool DriveIsReady(const FileSpec& spec) { return static_cast<bool>(platform::GetDiskSpace(DriveOf(spec))); }

ErrorCode CheckWritableMedium(const FileSpec& spec, bool makeFolders, bool createFile) {
    // Only removable drives are tested. On others it returns at once, so neither folders nor a
    // file are made there, whatever the flags say.
    if (GetDriveTypeOfSpec(spec) != platform::DriveKind::kRemovable) return ErrorCode::kOk;
    // Must come before the protection test, which would take an empty drive for a protected one.
    if (!DriveIsReady(spec)) return ErrorCode::kNoSuchFile;
    if (IsDriveWriteProtected(spec)) return ErrorCode::kDiskWriteProtected;
    if (makeFolders) {
        if (ErrorCode error = MakeFolderPath(spec); error != ErrorCode::kOk) return error;
    }
    return createFile ? CreateEmptyFile(spec) : ErrorCode::kOk;
}

int32_t GetFreeDiskSpace(const FileSpec& spec) {
    FileSpec resolved = spec;
    // DriveOf alone would send a bare name to the system's drive, so the name is resolved first.
    ResolveFileSpecRelative(resolved);
    auto space = platform::GetDiskSpace(DriveOf(resolved));
    // With 5 GB free the answer is 2,147,483,647, since a plain cast could turn negative. 0 means
    // a full disk or one that gives no answer.
    return space ? static_cast<int32_t>(std::min<uint64_t>(space->free, kMostSpace)) : 0;
}

uint32_t GetFileSpecClusterSize(const FileSpec& spec) {
    auto space = platform::GetDiskSpace(DriveOf(spec));
    // 0 means that the drive gave no answer, so a caller must check before dividing by it.
    return space ? space->clusterSize : 0;
}

}  // namespace player
