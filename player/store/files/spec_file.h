// An open file of the file layer. On a disk that may be taken out it is closed after each use; the next use
// opens it again and makes sure that it is still the same file.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "platform/system/files.h"
#include "player/store/files/byte_file.h"

namespace player {

// Asks for the disk with the file; false gives the file up.
using DiskRequest = std::function<bool(const std::string& fileName, char drive)>;

class SpecFile : public ByteFile {
 public:
    SpecFile(platform::File file, platform::Access access, platform::Share share, DiskRequest ask);

    platform::Result<size_t, ErrorCode> ReadAt(uint64_t position, std::span<uint8_t> into) const override;
    ErrorCode WriteAt(uint64_t position, std::span<const uint8_t> bytes) override;
    uint64_t size() const override;
    // A file that is cut to a whole multiple of 256 bytes keeps one byte more, as such files always have.
    ErrorCode SetSize(uint64_t size) override;
    ErrorCode Commit() override;
    bool IsInPlace() const override { return !file_ || file_->IsInPlace(); }

 private:
    ErrorCode Unpark() const;
    void Park() const;

    std::string path_;
    platform::Access access_;
    platform::Share share_;
    DiskRequest ask_;
    bool parks_;
    mutable std::optional<platform::File> file_;  // none while parked
    mutable platform::FileInfo parked_;           // how it was left
};

}  // namespace player
