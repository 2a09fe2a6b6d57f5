// The file class that readers, viewers and scripting objects use (zel/file.h).
#include <algorithm>
#include <cstring>
#include <filesystem>
#include <string>
#include <string_view>

#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "player/host/data/file_stream.h"
#include "player/host/registry/folder_scan.h"
#include "player/host/services/player_classes.h"
#include "zel/file.h"
#include "zel/implement.h"

namespace player {
namespace {

constexpr size_t kPathSize = 260;  // with the zero

struct FileData {
    std::string path;
    int32_t bufferSize = 0;
};

// --- Paths. A folder has no backslash at its end, but for a root. ---

std::string WithoutEndingBackslash(std::string path) {
    if (path.size() > 1 && path.ends_with('\\') && path[path.size() - 2] != ':') path.pop_back();
    return path;
}

std::string Join(const std::string& folder, std::string_view name) {
    std::string path = folder;
    if (!path.empty() && !path.ends_with('\\')) path += '\\';
    return WithoutEndingBackslash(path + std::string(name));
}

ZelError CopyOut(const std::string& path, char* buffer, int32_t size) {
    if (buffer == nullptr) return ZelError::kBadArgument;
    if (size < 0 || path.size() >= static_cast<size_t>(size)) return ZelError::kBadPath;
    std::memcpy(buffer, path.c_str(), path.size() + 1);
    return ZelError::kOk;
}

// Where the last name of a path begins: at the end for a drive or root, npos for an empty path.
size_t NameStart(const std::string& path) {
    if (path.empty()) return std::string::npos;
    const std::string_view head(path.data(), path.size() - (path.ends_with('\\') ? 1 : 0));
    if (head.empty() || head.ends_with(':')) return path.size();
    return head.find_last_of("\\:") + 1;
}

ZelError PathOf(IZelFile* file, std::string& path) {
    if (file == nullptr) return ZelError::kBadArgument;
    char buffer[kPathSize] = {};
    const ZelError error = file->GetSysSpec(buffer, sizeof(buffer));
    path = buffer;
    return error;
}

bool Exists(const std::string& path) { return static_cast<bool>(platform::GetFileInfo(path)); }

bool IsFolder(const std::string& path) {
    const auto info = platform::GetFileInfo(path);
    return info && (info->attributes & platform::kAttributeFolder) != 0;
}

char DriveOf(const std::string& path) {
    const std::string full = platform::FullPath(path);
    return full.size() > 1 && full[1] == ':' ? full[0] : '\0';
}

// A link is deleted itself, never what it leads to.
bool IsLink(const std::string& path) {
    std::error_code ignored;
    const auto host = platform::HostPath(path);
    return host && std::filesystem::is_symlink(*host, ignored);
}

std::string NewTemporaryPath(const std::string& folder) {
    for (uint32_t number = 1;; ++number) {
        constexpr char kDigits[] = "0123456789ABCDEF";
        std::string name(8, '0');
        for (size_t i = 0; i < name.size(); ++i) name[7 - i] = kDigits[number >> (4 * i) & 15];
        const std::string path = Join(folder, name);
        if (!Exists(path)) return path;
    }
}

ZelError DeleteTree(const std::string& path) {
    if (IsLink(path)) {
        std::error_code error;
        std::filesystem::remove(*platform::HostPath(path), error);
        return error ? ZelError::kInputOutput : ZelError::kOk;
    }
    if (!IsFolder(path))
        return platform::DeleteFile(path) == platform::FileError::kNone ? ZelError::kOk
                                                                        : ZelError::kInputOutput;
    const auto entries = platform::ListFolder(path, "*.*");
    if (!entries) return ZelError::kFolderFailure;
    for (const platform::FileInfo& entry : *entries) {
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
class FileStream final : public ZelInterface<FileStream, IZelStream, FileData> {
 public:
    explicit FileStream(ZelInstanceHeader* instance) : ZelInterface(instance), stream_(data().bufferSize) {}

    ZelError Open(ZelStreamMode mode, ZelStreamAccess access) override {
        if (stream_.isOpen()) return ZelError::kAlreadyOpen;
        if (mode < ZelStreamMode::kRead || mode > ZelStreamMode::kWrite) return ZelError::kNotAllowed;
        if (access < ZelStreamAccess::kSequential || access > ZelStreamAccess::kRandom)
            return ZelError::kBadPosition;
        mode_ = mode;
        access_ = access;
        return stream_.Open(data().path, mode);
    }
    ZelError Close() override { return stream_.Close(); }
    ZelError Read(void* buffer, int32_t count, int32_t* done) override {
        int32_t read = 0;
        const ZelError error = stream_.Read(buffer, count, read);
        if (done != nullptr) *done = read;
        return error;
    }
    ZelError ReadAhead(void* buffer, int32_t count, int32_t* done) override {
        const int64_t position = stream_.position();
        const ZelError error = Read(buffer, count, done);
        if (!stream_.isOpen()) return error;
        const ZelError back = stream_.SetPosition(position);
        return error == ZelError::kOk ? back : error;
    }
    ZelError Write(const void* buffer, int32_t count, int32_t* done) override {
        int32_t written = 0;
        const ZelError error = stream_.Write(buffer, count, written);
        if (done != nullptr) *done = written;
        return error;
    }
    ZelError GetPosition(int32_t* position) override {
        if (!stream_.isOpen()) return ZelError::kNotOpen;
        *position = static_cast<int32_t>(stream_.position());
        return ZelError::kOk;
    }
    ZelError SetPosition(int32_t position) override {
        if (!stream_.isOpen()) return ZelError::kNotOpen;
        if (access_ == ZelStreamAccess::kSequential) return ZelError::kBadPosition;
        return stream_.SetPosition(position);
    }
    ZelError GetEnd(int32_t* length) override {
        if (!stream_.isOpen()) return ZelError::kNotOpen;
        if (access_ == ZelStreamAccess::kSequential) return ZelError::kBadPosition;
        if (stream_.end() > INT32_MAX) return ZelError::kInputOutput;
        *length = static_cast<int32_t>(stream_.end());
        return ZelError::kOk;
    }
    ZelError Flush() override { return stream_.Flush(); }
    ZelError GetModes(ZelStreamMode* mode, ZelStreamAccess* access) override {
        if (!stream_.isOpen()) return ZelError::kNotOpen;
        *mode = mode_;
        *access = access_;
        return ZelError::kOk;
    }

 private:
    ZelFileStream stream_;
    ZelStreamMode mode_ = ZelStreamMode::kRead;
    ZelStreamAccess access_ = ZelStreamAccess::kSequential;
};

class FileObject final : public ZelInterface<FileObject, IZelFileObject, FileData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError SetSpec(IZelFile* folder, const char* name) override {
        if (name == nullptr || std::strpbrk(name, "\\:") != nullptr) return ZelError::kBadArgument;
        std::string path;
        if (const ZelError error = FolderOrCurrent(folder, path); error != ZelError::kOk) return error;
        return Take(Join(path, name));
    }
    ZelError SetNewTempSpec(IZelFile* folder) override {
        std::string path = platform::TemporaryFolder();
        if (folder != nullptr)
            if (const ZelError error = PathOf(folder, path); error != ZelError::kOk) return error;
        return Take(NewTemporaryPath(path));
    }
    ZelError GetSysSpec(char* buffer, int32_t size) override { return CopyOut(data().path, buffer, size); }
    ZelError SetSysSpec(const char* path, int32_t) override {
        return path == nullptr ? ZelError::kBadArgument : Take(path);
    }
    ZelError GetPathnameSpec(char* buffer, int32_t size) override { return GetSysSpec(buffer, size); }
    ZelError SetPathnameSpec(const char* path, int32_t flag) override { return SetSysSpec(path, flag); }

    ZelError CreateFile() override {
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
        if (!Exists(data().path) && !IsLink(data().path)) return ZelError::kNotFound;
        return DeleteTree(data().path);
    }

    ZelError SwapFile(IZelFile* other) override {
        const std::string& own = data().path;
        std::string others;
        if (const ZelError error = PathOf(other, others); error != ZelError::kOk) return error;
        const char drive = DriveOf(own);
        if (IsFolder(own) || IsFolder(others) || drive == '\0' || drive != DriveOf(others))
            return ZelError::kBadPath;
        if (!Exists(others)) return Move(own, others);
        const std::string aside = NewTemporaryPath(own.substr(0, NameStart(own)));
        if (const ZelError error = Move(own, aside); error != ZelError::kOk) return error;
        ZelError error = Move(others, own);
        if (error == ZelError::kOk) {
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
        return CopyOut(data().path.substr(start), buffer, size);
    }
    ZelError SetFilename(const char* name) override {
        if (name == nullptr) return ZelError::kBadArgument;
        const size_t start = NameStart(data().path);
        if (start == std::string::npos) return ZelError::kNoMemory;
        return Take(Join(data().path.substr(0, start), name));
    }
    ZelError GetSize(int32_t* size) override {
        const auto info = platform::GetFileInfo(data().path);
        if (!info) return ZelError::kFolderFailure;
        *size = static_cast<int32_t>(std::min<uint64_t>(info->size, INT32_MAX));
        return ZelError::kOk;
    }
    ZelError SetSize(int32_t size) override {
        if (size < 0 || IsFolder(data().path)) return ZelError::kFolderFailure;
        auto file = platform::File::Open(data().path, platform::Access::kWrite);
        const bool isDone = file && file->SetSize(static_cast<uint64_t>(size)) == platform::FileError::kNone;
        return isDone ? ZelError::kOk : ZelError::kFolderFailure;
    }
    ZelError GetAccess(int32_t* access) override {
        constexpr int32_t kReadOnly = 1, kReadAndWrite = 3;
        const auto info = platform::GetFileInfo(data().path);
        const bool isReadOnly = info && (info->attributes & platform::kAttributeReadOnly) != 0;
        *access = isReadOnly ? kReadOnly : kReadAndWrite;
        return static_cast<ZelError>(info.error());
    }
    ZelError GetDates(int32_t* created, int32_t* modified) override {
        *created = *modified = 0;
        const auto info = platform::GetFileInfo(data().path);
        if (info) *modified = static_cast<int32_t>(PackFileDate(info->modified).date);
        return static_cast<ZelError>(info.error());
    }
    ZelError GetDirectory(IZelFile** folder) override {
        *folder = nullptr;
        const size_t start = NameStart(data().path);
        if (start == std::string::npos) return ZelError::kFolderFailure;
        return NewFile(data().path.substr(0, start), folder);
    }
    ZelError IsDirectory() override {
        const auto info = platform::GetFileInfo(data().path);
        if (!info) return ZelError::kFolderFailure;
        return (info->attributes & platform::kAttributeFolder) != 0 ? ZelError::kOk : ZelError::kNotFound;
    }
    ZelError IsExisting() override { return Exists(data().path) ? ZelError::kOk : ZelError::kNotFound; }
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
            if (answer != ZelError::kOk) return answer;
        }
        return isAny ? ZelError::kOk : static_cast<ZelError>(platform::FileError::kNotFound);
    }

    ZelError GetStream(int32_t bufferSize, IZelStream** stream) override {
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
        if (renamed.size() >= kPathSize) return ZelError::kBadPath;
        const ZelError error = Move(data().path, renamed);
        return error == ZelError::kOk ? Take(renamed) : error;
    }
    ZelError Clone(IZelFile** file) override { return NewFile(data().path, file); }

 private:
    ZelError Take(std::string path) {
        if (path.size() >= kPathSize) return ZelError::kBadPath;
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
        ZelError error = host().CreateInstance(kZelFileObject, IZelFileObject::kId, &made);
        ZelRef<IZelFile> object(static_cast<IZelFileObject*>(made));
        if (error == ZelError::kOk) error = object->SetSysSpec(path.c_str(), 0);
        *file = error == ZelError::kOk ? object.Detach() : nullptr;
        return error;
    }
};

}  // namespace

ZelClass FileObjectClass() { return ZelMakeClass<FileData, FileObject, FileStream>(kZelFileObject, 1); }

}  // namespace player
