/*
 * Reads, writes and resizes a file that may have to be closed between uses. Reads, writes, size
 * changes and commits start with Unpark and, once that succeeds, end with Park. Park notes the
 * size and modification time it leaves behind; Unpark opens the path again only when both still
 * match, and otherwise keeps asking through ask_ until they do or the request is refused. Where
 * parks_ is false, file_ stays open and both return at once.
 */
#include "player/store/files/spec_file.h"

#include "platform/system/codepage.h"
#include "platform/system/paths.h"
#include "player/core/net_profile.h"
#include "player/core/settings.h"
#include "player/core/str.h"

namespace player {
namespace {

// Drives A and B; Japanese systems give removable disks any letter.
bool MayBeTakenOut(const std::string& path) {
    const platform::Drive* drive = path.empty() ? nullptr : platform::FindDrive(path[0]);
    if (!drive || drive->kind == platform::DriveKind::kFixed) return false;
    bool isDisketteDrive = std::string_view("AaBb").find(path[0]) != std::string_view::npos;
    // A CloseFiles preference of 0 keeps files open on such disks too.
    return (isDisketteDrive || GetStrSettings().JapaneseRules()) &&
           ReadSettingInt("Preferences", "CloseFiles", 1) != 0;
}

}  // namespace

// Members are initialised in the order of their declaration, so path_ has to stay before parks_,
// which is worked out from it, and before file_, which takes the file over.
SpecFile::SpecFile(platform::File file, platform::Access access, platform::Share share, DiskRequest ask)
    : path_(file.path()),
      access_(access),
      share_(share),
      ask_(std::move(ask)),
      parks_(MayBeTakenOut(path_)),
      file_(std::move(file)) {
    Park();
}

void SpecFile::Park() const {
    if (!parks_ || !file_) return;
    file_.reset();
    auto info = platform::GetFileInfo(path_);
    parked_ = info ? *info : platform::FileInfo();
}

ErrorCode SpecFile::Unpark() const {
    while (!file_) {
        auto info = platform::GetFileInfo(path_);
        if (info && info->size == parked_.size && info->modified == parked_.modified) {
            auto file = platform::File::Open(path_, access_, share_);
            if (!file) return CodeOf(file.error());
            file_ = std::move(*file);
        } else if (!ask_ || !ask_(path_.substr(platform::AnsiFindLast(path_, ":\\") + 1), path_[0])) {
            return ErrorCode::kNoSuchFile;
        }
    }
    return ErrorCode::kOk;
}

platform::Result<size_t, ErrorCode> SpecFile::ReadAt(uint64_t position, std::span<uint8_t> into) const {
    if (ErrorCode error = Unpark(); error != ErrorCode::kOk) return error;
    NetProfTimer timer(NetProfKind::kFileRead);
    auto count = file_->ReadAt(position, into);
    timer.Update(count ? static_cast<uint32_t>(*count) : 0);
    // Parks before the result is looked at, so that a failed read closes the file as well.
    Park();
    if (!count) return CodeOf(count.error());
    return *count;
}

ErrorCode SpecFile::WriteAt(uint64_t position, std::span<const uint8_t> bytes) {
    if (ErrorCode error = Unpark(); error != ErrorCode::kOk) return error;
    ErrorCode result = CodeOf(file_->WriteAt(position, bytes));
    Park();
    return result;
}

uint64_t SpecFile::size() const { return file_ ? file_->size() : parked_.size; }

ErrorCode SpecFile::SetSize(uint64_t newSize) {
    if (ErrorCode error = Unpark(); error != ErrorCode::kOk) return error;
    // With 1000 bytes in the file, a cut to 512 leaves 513. A cut to 0, growth and an unchanged
    // size are taken as given.
    if (newSize != 0 && newSize % 256 == 0 && newSize < file_->size()) ++newSize;
    ErrorCode result = CodeOf(file_->SetSize(newSize));
    Park();
    return result;
}

ErrorCode SpecFile::Commit() {
    if (ErrorCode error = Unpark(); error != ErrorCode::kOk) return error;
    ErrorCode result = CodeOf(file_->Commit());
    Park();
    return result;
}

}  // namespace player
