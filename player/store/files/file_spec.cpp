#include "player/store/files/file_spec.h"

#include "platform/system/codepage.h"
#include "platform/system/paths.h"
#include "player/core/str.h"
#include "player/store/files/path_text.h"

namespace player {
namespace {

// The machine's own limits, not the 8 and 3 characters of the disks that pieces were made on.
constexpr size_t kLongestName = 255;
constexpr size_t kLongestPath = 4096;

FileSpec pieceFile;

bool SameText(std::string_view a, std::string_view b) {
    return a.size() == b.size() && platform::AnsiUpper(a) == platform::AnsiUpper(b);
}

std::string_view ExtensionOf(std::string_view name) {
    size_t dot = name.rfind('.');
    return dot == std::string_view::npos ? std::string_view() : name.substr(dot + 1);
}

}  // namespace

FileSpec::FileSpec(std::string_view path) {
    size_t separator = platform::AnsiFindLast(path, kPathSeparators);
    size_t colon = path.find(':');
    if (separator != std::string_view::npos) {
        place_ = path.substr(0, separator + 1);
        name_ = path.substr(separator + 1);
    } else {
        if (colon == 1) place_ = path.substr(0, 2);
        name_ = path.substr(colon + 1);  // npos + 1 is 0
    }
}

FileSpec FileSpec::OfFolder(std::string_view folder) {
    FileSpec spec;
    spec.SetFolder(folder);
    return spec;
}

FileSpec FileSpec::OfAddress(std::string_view address) {
    FileSpec spec;
    spec.kind_ = Kind::kInternet;
    size_t name = platform::AnsiFindLast(address.substr(0, address.find('?')), kPathSeparators) + 1;
    spec.place_ = address.substr(0, name);
    spec.name_ = address.substr(name);
    return spec;
}

bool FileSpec::HasDrive() const { return kind_ == Kind::kDisk && place_.size() > 1 && place_[1] == ':'; }
bool FileSpec::HasFolder() const { return platform::AnsiEndsWith(place_, kPathSeparators); }

std::string FileSpec::GetDrive() const { return HasDrive() ? place_.substr(0, 2) + '\\' : ""; }
std::string FileSpec::GetFolder() const { return HasFolder() ? place_ : ""; }

std::string FileSpec::GetBaseName() const { return name_.substr(0, name_.rfind('.')); }
std::string FileSpec::GetExtension() const { return std::string(ExtensionOf(name_)); }

void FileSpec::SetFolder(std::string_view folder) {
    if (kind_ == Kind::kInternet) {
        *this = OfAddress(std::string(folder) + name_);
        return;
    }
    place_ = folder;
    if (!place_.empty() && !platform::AnsiEndsWith(place_, kPathSeparators)) place_ += '\\';
}

ErrorCode FileSpec::SetName(std::string_view name) {
    if (kind_ == Kind::kInternet) {
        *this = OfAddress(place_ + std::string(name));
        return ErrorCode::kOk;
    }
    std::string last = FileSpec(name).name_;
    if (last.size() > kLongestName) return ErrorCode::kInvalidName;
    name_ = std::move(last);
    return ErrorCode::kOk;
}

ErrorCode FileSpec::SetExtension(std::string_view extension) {
    std::string name = GetBaseName();
    if (!extension.empty()) (name += '.') += extension;
    return SetName(name);
}

FileSpec FileSpec::ShortNamed() const {
    constexpr size_t kNameSize = 9, kExtensionSize = 4;  // with a zero behind them
    FileSpec cut = *this;
    if (kind_ == Kind::kInternet) return cut;
    cut.name_ = StrCopyBounded(GetBaseName(), kNameSize);
    const std::string extension = StrCopyBounded(GetExtension(), kExtensionSize);
    if (!extension.empty()) (cut.name_ += '.') += extension;
    return cut;
}

bool FileSpec::Equals(const FileSpec& other) const {
    return kind_ == Kind::kDisk && other.kind_ == Kind::kDisk && SameText(place_, other.place_) &&
           SameText(name_, other.name_);
}

bool FileSpec::SameFolder(const FileSpec& other) const {
    if (kind_ == Kind::kInternet) return SameText(place_, other.place_);
    return GetFolder() == other.GetFolder();
}

bool FileSpec::SameName(const FileSpec& other) const { return SameText(name_, other.name_); }

bool FileSpec::SameExtension(const FileSpec& other) const {
    return SameText(ExtensionOf(name_), ExtensionOf(other.name_));
}

void FileSpec::MakeRelative(const FileSpec& base) {
    const std::string baseFolder = base.GetFolder();
    if (kind_ == Kind::kInternet || place_.starts_with(".\\") || baseFolder.empty()) return;
    if (SameText(std::string_view(place_).substr(0, baseFolder.size()), baseFolder)) {
        place_.replace(0, baseFolder.size(), ".\\");
    }
}

void FileSpec::ResolveRelative(const FileSpec& base) {
    if (kind_ == Kind::kInternet || !HasFolder() || HasDrive() || place_.starts_with("\\\\")) return;
    if (IsPathSeparator(place_[0])) {
        if (base.HasDrive()) place_.insert(0, base.place_, 0, 2);
    } else {
        if (place_.starts_with(".\\") || place_.starts_with("./")) place_.erase(0, 2);
        place_.insert(0, base.GetFolder());
    }
}

std::string FileSpec::InfoText(int selector, size_t size) const {
    constexpr std::string_view kUnknown = "Unknown";
    bool isAddress = kind_ == Kind::kInternet;
    std::string text;
    switch (selector) {
        case 0: text = empty() ? kUnknown : ShortenPathText(name_, size); break;
        case 1:
            if (empty()) {
                text = kUnknown;
                break;
            }
            for (char c : ShortenPathText(Path(), size, isAddress ? "\xC9" : "...")) {
                text += c;
                if (c == '&' && !isAddress) text += c;
            }
            break;
        case 3:
            if (isAddress) {
                text = "Internet";
                break;
            }
            [[fallthrough]];
        case 2:
        case 4: text = isAddress && empty() ? kUnknown : Path(); break;
        default: break;
    }
    return size == 0 ? "" : text.substr(0, platform::AnsiFit(text, size - 1));
}

bool FileSpecIsValid(const FileSpec& spec) {
    if (spec.kind() == FileSpec::Kind::kInternet) {
        return !spec.empty() && spec.Path().find(' ') == std::string::npos;
    }
    return spec.GetName().size() <= kLongestName && spec.Path().size() <= kLongestPath;
}

void SetPieceFile(const FileSpec& file) { pieceFile = file; }
const FileSpec& PieceFile() { return pieceFile; }

std::string GetFileSpecFullPath(const FileSpec& spec) {
    if (spec.empty() || spec.kind() == FileSpec::Kind::kInternet) return spec.Path();
    FolderVisit visit(pieceFile);
    return platform::FullPath(spec.Path());
}

void ResolveFileSpecRelative(FileSpec& spec) { spec.ResolveRelative(pieceFile); }

FolderVisit::FolderVisit(const FileSpec& folder) : drive_(platform::CurrentDrive()) {
    const std::string path = folder.GetFolder();
    if (path.empty()) return;
    char drive = platform::FullPath(path)[0];
    folder_ = platform::CurrentFolder(drive);
    if (platform::SetCurrentFolder(path)) platform::SetCurrentDrive(drive);
}

FolderVisit::~FolderVisit() {
    if (!folder_.empty()) platform::SetCurrentFolder(folder_);
    platform::SetCurrentDrive(drive_);
}

}  // namespace player
