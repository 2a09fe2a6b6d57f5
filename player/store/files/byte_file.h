// The bytes under a record file: a file on disk or a block of memory. Record files know only this.
#pragma once

#include <cstdint>
#include <span>

#include "platform/system/files.h"
#include "platform/system/result.h"
#include "player/core/bytes.h"
#include "player/core/error_code.h"

namespace player {

class ByteFile {
 public:
    virtual ~ByteFile() = default;
    // Fewer bytes than asked for only at the end of the file.
    virtual platform::Result<size_t, ErrorCode> ReadAt(uint64_t position, std::span<uint8_t> into) const = 0;
    virtual ErrorCode WriteAt(uint64_t position, std::span<const uint8_t> bytes) = 0;
    virtual uint64_t size() const = 0;
    virtual ErrorCode SetSize(uint64_t size) = 0;
    virtual ErrorCode Commit() = 0;  // returns when the bytes are safe
    // Whether it is a file that its name still leads to: open files can be moved, replaced and deleted.
    virtual bool IsInPlace() const { return false; }
};

class MemoryFile : public ByteFile {
 public:
    MemoryFile() = default;
    explicit MemoryFile(Bytes bytes) : bytes_(std::move(bytes)) {}

    platform::Result<size_t, ErrorCode> ReadAt(uint64_t position, std::span<uint8_t> into) const override;
    ErrorCode WriteAt(uint64_t position, std::span<const uint8_t> bytes) override;
    uint64_t size() const override { return bytes_.size(); }
    ErrorCode SetSize(uint64_t size) override;
    ErrorCode Commit() override { return ErrorCode::kOk; }
    const Bytes& bytes() const { return bytes_; }

 private:
    Bytes bytes_;
};

class DiskFile : public ByteFile {
 public:
    explicit DiskFile(platform::File file) : file_(std::move(file)) {}

    platform::Result<size_t, ErrorCode> ReadAt(uint64_t position, std::span<uint8_t> into) const override;
    ErrorCode WriteAt(uint64_t position, std::span<const uint8_t> bytes) override;
    uint64_t size() const override { return file_.size(); }
    ErrorCode SetSize(uint64_t size) override { return CodeOf(file_.SetSize(size)); }
    ErrorCode Commit() override { return CodeOf(file_.Commit()); }

 private:
    platform::File file_;
};

}  // namespace player
