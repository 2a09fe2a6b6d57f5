/*
 * Gives plug-ins and the player a file object that is little more than a path, together with
 * streams that open the file at that path. FileObject and FileStream belong to one instance and
 * share its FileData: the object sets path and buffer size, and a stream takes them from there.
 * Paths enter through Take, which bounds their length and trims the ending backslash, so the other
 * methods can rely on that form. NameStart splits a path into folder and last name, and Join puts
 * one together. The disk is asked anew at each call, and nothing about the file is remembered.
 */
#include "modlets/common/file_class.h"

#include <algorithm>
#include <chrono>
#include <cstring>

#include "modlets/common/file_stream.h"
#include "platform/system/clock.h"
#include "platform/system/codepage.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "zel/file.h"
#include "zel/stream_base.h"
#include "zel/text.h"

namespace {

// Belongs to the instance and is shared by its file object and its streams. The path is empty
// until one is set, need not exist, and is always shorter than kZelPathSize.
struct FileData {
    std::string path;
    int32_t bufferSize = 0;
};

// --- Paths. A folder has no backslash at its end, but for a root. ---

std::string WithoutEndingBackslash(std::string path) {
    if (path.size() > 1 && platform::AnsiEndsWith(path, "\\") && path[path.size() - 2] != ':')
        path.pop_back();
    return path;
}

// An empty name gives the folder itself, as the backslash that JoinPath adds is taken off again.
std::string Join(const std::string& folder, std::string_view name) {
    return WithoutEndingBackslash(JoinPath(folder, name));
}

// Where the last name of a path begins: at the end for a drive or root, npos for an empty path.
size_t NameStart(const std::string& path) {
    if (path.empty()) return std::string::npos;
    const std::string_view head(path.data(), path.size() - (platform::AnsiEndsWith(path, "\\") ? 1 : 0));
    if (head.empty() || head.ends_with(':')) return path.size();
    return platform::AnsiFindLast(head, "\\:") + 1;
}

// Asks through the interface, since the file may come from another class and need not have our
// data. The buffer starts zeroed, so path gets a proper text even if the call fails; a null file
// leaves it alone.
ZelError PathOf(IZelFile* file, std::string& path) {
    if (file == nullptr) return ZelError::kBadArgument;
    char buffer[kZelPathSize] = {};
    const ZelError error = file->GetSysSpec(buffer, sizeof(buffer));
    path = buffer;
    return error;
}

// An empty path names nothing here; the machine would take it for the current folder.
platform::Result<platform::FileInfo, platform::FileError> InfoOf(const std::string& path) {
    if (path.empty()) return platform::FileError::kNotFound;
    return platform::GetFileInfo(path);
}

// Each failure to get the information counts as not existing, whatever its cause.
bool Exists(const std::string& path) { return static_cast<bool>(InfoOf(path)); }

bool IsFolder(const std::string& path) {
    const auto info = InfoOf(path);
    return info && (info->attributes & platform::kAttributeFolder) != 0;
}

// Completes a relative path first, so that it gets the drive it would be looked up on. The answer
// is a zero character for an empty path or one without a drive letter.
char DriveOf(const std::string& path) {
    const std::string full = path.empty() ? path : platform::FullPath(path);
    return full.size() > 1 && full[1] == ':' ? full[0] : '\0';
}

// Tries eight-digit hexadecimal names from 00000001 on until one is free; number 26 gives
// 0000001A. It creates nothing, so a second call gives the same path until a file stands there.
std::string NewTemporaryPath(const std::string& folder) {
    for (uint32_t number = 1;; ++number) {
        constexpr char kDigits[] = "0123456789ABCDEF";
        std::string name(8, '0');
        for (size_t i = 0; i < name.size(); ++i) name[7 - i] = kDigits[number >> (4 * i) & 15];
        const std::string path = Join(folder, name);
        if (!Exists(path)) return path;
    }
}

// Empties a folder before removing it, calling itself for each entry. It stops at the first
// failure, and what was deleted until then stays deleted.
ZelError DeleteTree(const std::string& path) {
    const bool isLink = platform::IsLink(path);  // deleted itself, never what it leads to
    if (isLink || !IsFolder(path)) {
        const platform::FileError error = isLink ? platform::DeleteLink(path) : platform::DeleteFile(path);
        return error == platform::FileError::kNone ? ZelError::kOk : ZelError::kInputOutput;
    }
    const auto entries = platform::ListFolder(path, "*.*");
    if (!entries) return ZelError::kFolderFailure;
    for (const platform::FileInfo& entry : *entries) {
        // These two lead to the folder itself and to its parent; following them would never end or
        // would delete far too much.
        if (entry.name == "." || entry.name == "..") continue;
        if (const ZelError error = DeleteTree(Join(path, entry.name)); error != ZelError::kOk) return error;
    }
    return platform::RemoveFolder(path) == platform::FileError::kNone ? ZelError::kOk
                                                                      : ZelError::kFolderFailure;
}

ZelError Move(const std::string& from, const std::string& to) {
    return platform::RenameFile(from, to) == platform::FileError::kNone ? ZelError::kOk
                                                                        : ZelError::kFolderFailure;
}

// Each stream has the file open on its own.
class FileStream final : public ZelStreamBase<ZelInterface<FileStream, IZelStream, FileData>> {
 public:
    // The buffer size is read once, here, so a later GetStream with another size does not touch
    // streams that exist already.
    explicit FileStream(ZelInstanceHeader* instance) : ZelStreamBase(instance), file_(data().bufferSize) {}

    // An open stream that may not go to position 0 has no end to report; a closed one gets the
    // base class's answer.
    ZelError GetEnd(int32_t* length) override {
        return state_.isOpen && !MayGoTo(0) ? ZelError::kBadPosition : ZelStreamBase::GetEnd(length);
    }

 private:
    ZelStreamState& state() override { return state_; }
    // The mode is tested first, so if both values are bad the caller sees kNotAllowed.
    ZelError CheckModes(ZelStreamMode mode, ZelStreamAccess access) override {
        if (!IsValid(mode)) return ZelError::kNotAllowed;
        return IsValid(access) ? ZelError::kOk : ZelError::kBadPosition;
    }
    // An empty path and a folder are turned down before anything is opened, each with its own
    // error.
    ZelError Begin(ZelStreamMode mode) override {
        if (data().path.empty()) return ZelError::kInputOutput;
        return IsFolder(data().path) ? ZelError::kNotAllowed : file_.Open(data().path, mode);
    }
    void End() override { file_.Close(); }
    ZelError ReadAt(int32_t position, std::span<uint8_t> into, int32_t& done) override {
        return file_.ReadAt(position, into, done);
    }
    // Sets done only if all the bytes were written; on an error it keeps the value it had.
    ZelError WriteAt(int32_t position, std::span<const uint8_t> bytes, int32_t& done) override {
        const ZelError error = file_.WriteAt(position, bytes);
        if (error == ZelError::kOk) done = static_cast<int32_t>(bytes.size());
        return error;
    }
    int64_t Length() override { return file_.size(); }

    ZelFileStream file_;
    ZelStreamState state_;
};

// Most methods only read or change the path as text, or ask the disk about it once. Setting a path
// never creates, renames or opens anything; the methods for that are CreateFile, CreateDirectory,
// Rename, SwapFile, SetSize, Delete and the streams.
class FileObject final : public ZelInterface<FileObject, IZelFileObject, FileData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError SetSpec(IZelFile* folder, const char* name) override {
        // One single name is wanted: a backslash or colon could lead to another folder or drive
        // than the one given.
        if (name == nullptr || std::strpbrk(name, "\\:") != nullptr) return ZelError::kBadArgument;
        std::string path;
        if (const ZelError error = FolderOrCurrent(folder, path); error != ZelError::kOk) return error;
        return Take(Join(path, name));
    }
    ZelError SetNewTempSpec(IZelFile* folder) override {
        // The system's temporary folder serves when the caller names none. Only the path is set;
        // CreateFile has to follow to make the file.
        std::string path = platform::TemporaryFolder();
        if (folder != nullptr)
            if (const ZelError error = PathOf(folder, path); error != ZelError::kOk) return error;
        return Take(NewTemporaryPath(path));
    }
    ZelError GetSysSpec(char* buffer, int32_t size) override {
        return ZelCopyText(data().path, buffer, size, ZelError::kBadPath);
    }
    ZelError SetSysSpec(const char* path, int32_t) override {
        return path == nullptr ? ZelError::kBadArgument : Take(path);
    }
    ZelError GetPathnameSpec(char* buffer, int32_t size) override { return GetSysSpec(buffer, size); }
    ZelError SetPathnameSpec(const char* path, int32_t flag) override { return SetSysSpec(path, flag); }

    ZelError CreateFile() override {
        // Opening with kNew creates the file, and it is closed again when made goes out of scope.
        // Existence is looked at only after a failure, to choose the error, so there is no gap
        // between test and creation.
        const auto made = platform::File::Open(data().path, platform::Access::kWrite, platform::Share::kAny,
                                               platform::Create::kNew);
        if (made) return ZelError::kOk;
        return Exists(data().path) ? ZelError::kFileExists : ZelError::kInputOutput;
    }
    ZelError CreateDirectory() override {
        if (Exists(data().path)) return ZelError::kFileExists;
        return platform::MakeFolder(data().path) == platform::FileError::kNone ? ZelError::kOk
                                                                               : ZelError::kFolderFailure;
    }
    ZelError Delete() override {
        const std::string& path = data().path;
        // A link is asked about separately, because it can be there although what it leads to is
        // gone.
        if (path.empty() || (!Exists(path) && !platform::IsLink(path))) return ZelError::kNotFound;
        return DeleteTree(path);
    }

    // Exchanges two files by renaming, so both must be on one drive and neither may be a folder.
    // With A.TXT as own and B.TXT as the other, A.TXT goes to 00000001, B.TXT to A.TXT, and
    // 00000001 to B.TXT. The paths in both objects stay as they are; only the contents behind them
    // change places.
    ZelError SwapFile(IZelFile* other) override {
        const std::string& own = data().path;
        std::string others;
        if (const ZelError error = PathOf(other, others); error != ZelError::kOk) return error;
        const char drive = DriveOf(own);
        if (IsFolder(own) || IsFolder(others) || drive == '\0' || drive != DriveOf(others))
            return ZelError::kBadPath;
        // With nothing at the other path there is no exchange to make, and a single rename does
        // it.
        if (!Exists(others)) return Move(own, others);
        // The spare name lies in the file's own folder, so moving aside does not cross to another
        // drive.
        const std::string aside = NewTemporaryPath(own.substr(0, NameStart(own)));
        if (const ZelError error = Move(own, aside); error != ZelError::kOk) return error;
        ZelError error = Move(others, own);
        if (error == ZelError::kOk) {
            // If this last step fails, the second one is undone first, since own must be free
            // again before the file put aside can return. The caller gets the error of the step
            // that failed, not that of the undoing.
            error = Move(aside, others);
            if (error == ZelError::kOk) return error;
            (void)Move(own, others);
        }
        (void)Move(aside, own);  // both as they were
        return error;
    }

    ZelError GetFilename(char* buffer, int32_t size) override {
        const size_t start = NameStart(data().path);
        if (start == std::string::npos) return ZelError::kBadArgument;
        return ZelCopyText(data().path.substr(start), buffer, size, ZelError::kBadPath);
    }
    // Changes only the path: D:\F1\A.TXT with B.TXT becomes D:\F1\B.TXT, and the disk is not
    // touched. Rename does the same and renames the file as well.
    ZelError SetFilename(const char* name) override {
        if (name == nullptr) return ZelError::kBadArgument;
        const size_t start = NameStart(data().path);
        if (start == std::string::npos) return ZelError::kNoMemory;
        return Take(Join(data().path.substr(0, start), name));
    }
    // The interface has 32 bits with a sign, so a larger file is reported as INT32_MAX. On failure
    // size is left unset.
    ZelError GetSize(int32_t* size) override {
        const auto info = InfoOf(data().path);
        if (!info) return ZelError::kFolderFailure;
        *size = static_cast<int32_t>(std::min<uint64_t>(info->size, INT32_MAX));
        return ZelError::kOk;
    }
    ZelError SetSize(int32_t size) override {
        // Negative sizes must stop here, as the cast below would turn them into huge ones.
        if (size < 0 || IsFolder(data().path)) return ZelError::kFolderFailure;
        auto file = platform::File::Open(data().path, platform::Access::kWrite);
        const bool isDone = file && file->SetSize(static_cast<uint64_t>(size)) == platform::FileError::kNone;
        return isDone ? ZelError::kOk : ZelError::kFolderFailure;
    }
    ZelError GetAccess(int32_t* access) override {
        constexpr int32_t kReadOnly = 1, kReadAndWrite = 3;
        const auto info = InfoOf(data().path);
        const bool isReadOnly = info && (info->attributes & platform::kAttributeReadOnly) != 0;
        *access = isReadOnly ? kReadOnly : kReadAndWrite;
        // The platform's error goes out by its number, here as in GetDates and EachFile, so the
        // values of both enumerations have to match, kNone with kOk included. A file that is not
        // found reports read and write access along with the error.
        return static_cast<ZelError>(info.error());
    }
    ZelError GetDates(int32_t* created, int32_t* modified) override {
        *created = *modified = 0;
        const auto info = InfoOf(data().path);
        // Only the date half is given out, without the time of day. The creation date stays 0 in
        // every case.
        if (info) *modified = static_cast<int32_t>(PackFileDate(info->modified).date);
        return static_cast<ZelError>(info.error());
    }
    ZelError GetDirectory(IZelFile** folder) override {
        *folder = nullptr;
        const size_t start = NameStart(data().path);
        if (start == std::string::npos) return ZelError::kFolderFailure;
        // The folder part of D:\F1\A.TXT is D:\F1\, and the new object trims it to D:\F1. A root
        // gives itself, so a walk upwards has to stop when the path no longer changes.
        return NewFile(data().path.substr(0, start), folder);
    }
    // Three answers: kOk for a folder, kNotFound for something that is no folder, and
    // kFolderFailure if nothing is there.
    ZelError IsDirectory() override {
        const auto info = InfoOf(data().path);
        if (!info) return ZelError::kFolderFailure;
        return (info->attributes & platform::kAttributeFolder) != 0 ? ZelError::kOk : ZelError::kNotFound;
    }
    ZelError IsExisting() override { return Exists(data().path) ? ZelError::kOk : ZelError::kNotFound; }
    // Compares the paths as text and ignores case for A to Z only. A relative and a full path to
    // one file therefore count as different.
    ZelError IsSameFile(IZelFile* other) override {
        std::string path;
        if (const ZelError error = PathOf(other, path); error != ZelError::kOk) return error;
        const auto isSame = [](char a, char b) {
            const auto lower = [](char letter) {
                return letter >= 'A' && letter <= 'Z' ? letter + 32 : letter;
            };
            return lower(a) == lower(b);
        };
        return std::ranges::equal(path, data().path, isSame) ? ZelError::kOk : ZelError::kNotFound;
    }

    ZelError EachFile(int32_t, ZelEachFileCallback callback, void* refcon) override {
        if (callback == nullptr) return ZelError::kBadArgument;
        // A copy, so that the walk keeps its path even if the callback sets another one on this
        // object.
        const std::string path = data().path;
        const bool isFolder = IsFolder(path);
        const size_t start = isFolder ? path.size() : std::min(NameStart(path), path.size());
        const auto entries = platform::ListFolder(isFolder ? path : path.substr(0, start),
                                                  isFolder ? "*.*" : path.substr(start));
        if (!entries) return static_cast<ZelError>(entries.error());
        bool isAny = false;
        for (const platform::FileInfo& entry : *entries) {
            if (entry.name == "." || entry.name == "..") continue;
            isAny = true;
            const std::string full = isFolder ? Join(path, entry.name) : path;
            const bool isFolderEntry = (entry.attributes & platform::kAttributeFolder) != 0;
            const ZelError answer =
                callback(full.c_str(), entry.name.c_str(), isFolderEntry ? 1 : 0,
                         static_cast<int32_t>(PackFileDate(entry.modified).date), 0, 0, refcon);
            // The callback ends the walk with any answer but kOk, and the caller gets that answer.
            if (answer != ZelError::kOk) return answer;
        }
        // An empty folder and a pattern without a match both end as not found, so kOk means that
        // the callback was called at least once.
        return isAny ? ZelError::kOk : static_cast<ZelError>(platform::FileError::kNotFound);
    }

    ZelError GetStream(int32_t bufferSize, IZelStream** stream) override {
        // Must come before QueryInterface, because the stream made there reads the size in its
        // constructor.
        data().bufferSize = bufferSize;
        void* made = nullptr;
        const ZelError error = QueryInterface(IZelStream::kId, &made);
        *stream = static_cast<IZelStream*>(made);
        return error;
    }
    ZelError Rename(const char* name) override {
        if (name == nullptr) return ZelError::kBadArgument;
        const size_t start = NameStart(data().path);
        if (start == std::string::npos) return ZelError::kNoMemory;
        const std::string renamed = Join(data().path.substr(0, start), name);
        // Tested before the file is moved. Otherwise Take could refuse the new path after the disk
        // had changed, and the object would point to a file that is gone.
        if (renamed.size() >= kZelPathSize) return ZelError::kBadPath;
        const ZelError error = Move(data().path, renamed);
        return error == ZelError::kOk ? Take(renamed) : error;
    }
    // Only the path goes along; the clone has data of its own, without this object's buffer size.
    ZelError Clone(IZelFile** file) override { return NewFile(data().path, file); }

 private:
    // The limit leaves room for the ending zero in a buffer of kZelPathSize, such as the one in
    // PathOf. A path that is too long is refused, and the old one stays.
    ZelError Take(std::string path) {
        if (path.size() >= kZelPathSize) return ZelError::kBadPath;
        data().path = WithoutEndingBackslash(std::move(path));
        return ZelError::kOk;
    }
    static ZelError FolderOrCurrent(IZelFile* folder, std::string& path) {
        if (folder != nullptr) return PathOf(folder, path);
        path = platform::CurrentFolder(platform::CurrentDrive());
        return path.empty() ? ZelError::kBadPath : ZelError::kOk;
    }
    ZelError NewFile(const std::string& path, IZelFile** file) {
        void* made = nullptr;
        const ZelID& classId = *instance()->classId;
        // The new object is of the same class as this one. A kZelFile is asked for as IZelFile,
        // the interface under which PluginFileClass offers it, and the other class as
        // IZelFileObject.
        ZelError error =
            host().CreateInstance(classId, classId == kZelFile ? IZelFile::kId : IZelFileObject::kId, &made);
        ZelRef<IZelFile> object(static_cast<IZelFileObject*>(made));
        // The path goes through the object's own SetSysSpec, so length and ending are checked as
        // usual. If that fails, the caller gets null and not an object without a path.
        if (error == ZelError::kOk) error = object->SetSysSpec(path.c_str(), 0);
        *file = error == ZelError::kOk ? object.Detach() : nullptr;
        return error;
    }
};

}  // namespace

ZelClass PlayerFileClass() { return ZelMakeClass<FileData, FileObject, FileStream>(kZelFileObject, 1); }

ZelClass PluginFileClass() {
    // Static, so that the table is still there for the class returned to the caller.
    static constexpr ZelOffer kOffers[] = {{IZelFile::kId, ZelBuild<FileObject>},
                                           {FileStream::kId, ZelBuild<FileStream>}};
    ZelClass file = ZelMakeClass<FileData>(kZelFile, 3);
    file.offers = kOffers;
    return file;
}

std::string JoinPath(std::string_view folder, std::string_view name) {
    std::string path(folder);
    if (!path.empty() && !platform::AnsiEndsWith(path, "\\")) path += '\\';
    return path.append(name);
}

ZelFileDate PackFileDate(int64_t modified) {
    using namespace std::chrono;
    // The seconds are already shifted to local time; the system clock's type serves only to split
    // them into calendar parts, without another shift.
    const sys_seconds local(seconds(platform::LocalTimeOf(modified)));
    const year_month_day date(floor<days>(local));
    const hh_mm_ss time(local - floor<days>(local));
    // The year has seven bits and counts from 1980, so earlier years become 1980 and those after
    // 2107 become 2107. Month and day are kept.
    const auto year = static_cast<uint32_t>(std::clamp(static_cast<int>(date.year()) - 1980, 0, 127));
    // Packs as the FAT file system does, the time first and then the date; seconds are halved to
    // fit five bits. 13:45:31 gives 26624 + 1440 + 15 = 28079, and 17 May 2001 gives 10752 + 160 +
    // 17 = 10929.
    return {static_cast<uint32_t>(time.hours().count() << 11 | time.minutes().count() << 5 |
                                  time.seconds().count() / 2),
            year << 9 | static_cast<unsigned>(date.month()) << 5 | static_cast<unsigned>(date.day())};
}
