/*
 * Implements ByteFile twice: over a block of memory that grows when written to, and over a disk
 * file whose platform errors become ErrorCodes.
 */
#include "player/store/files/byte_file.h"

#include <algorithm>

namespace player {

platform::Result<size_t, ErrorCode> MemoryFile::ReadAt(uint64_t position, std::span<uint8_t> into) const {
    if (position >= bytes_.size()) return size_t{0};
    // With 10 bytes, position 8 and room for 4, count is 2. The test above keeps the subtraction
    // from wrapping.
    size_t count = std::min(into.size(), bytes_.size() - static_cast<size_t>(position));
    std::copy_n(bytes_.begin() + static_cast<ptrdiff_t>(position), count, into.begin());
    return count;
}

ErrorCode MemoryFile::WriteAt(uint64_t position, std::span<const uint8_t> bytes) {
    // Writing 2 bytes at 6 into 4 bytes makes 8, with zeros in the gap.
    if (position + bytes.size() > bytes_.size()) bytes_.resize(position + bytes.size());
    std::copy(bytes.begin(), bytes.end(), bytes_.begin() + static_cast<ptrdiff_t>(position));
    return ErrorCode::kOk;
}

ErrorCode MemoryFile::SetSize(uint64_t size) {
    bytes_.resize(size);
    return ErrorCode::kOk;
}

platform::Result<size_t, ErrorCode> DiskFile::ReadAt(uint64_t position, std::span<uint8_t> into) const {
    auto count = file_.ReadAt(position, into);
    if (!count) return CodeOf(count.error());
    return *count;
}

ErrorCode DiskFile::WriteAt(uint64_t position, std::span<const uint8_t> bytes) {
    return CodeOf(file_.WriteAt(position, bytes));
}

}  // namespace player
