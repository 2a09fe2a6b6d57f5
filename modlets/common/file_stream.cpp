/*
 * Reads and writes an open platform file at positions that the caller gives, with one block of
 * bytes read ahead. Open has to succeed before any read or write. Reads look in the block first
 * and refill it on a miss, while a write throws it away, so that a later read can't return old
 * bytes.
 */
#include "modlets/common/file_stream.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr int32_t kSmallestBuffer = 4096, kLargestBuffer = 1 << 20;

ZelError FromFileError(platform::FileError error) {
    switch (error) {
        case platform::FileError::kAccessDenied:
        case platform::FileError::kPermission: return ZelError::kNotAllowed;
        case platform::FileError::kNoMemory: return ZelError::kNoMemory;
        default: return ZelError::kInputOutput;
    }
}

}  // namespace

// The default of 0 becomes 4096, and anything above 1048576 is cut to that. No memory is taken
// until a read needs the buffer.
ZelFileStream::ZelFileStream(int32_t bufferSize)
    : bufferSize_(static_cast<size_t>(std::clamp(bufferSize, kSmallestBuffer, kLargestBuffer))) {}

ZelError ZelFileStream::Open(const std::string& path, ZelStreamMode mode) {
    // Indexed by the mode's number, so the order here must follow the values of ZelStreamMode.
    constexpr platform::Access kAccess[] = {platform::Access::kRead, platform::Access::kReadWrite,
                                            platform::Access::kWrite};
    auto opened = platform::File::Open(path, kAccess[static_cast<size_t>(mode)], platform::Share::kDenyWrite);
    if (!opened) return FromFileError(opened.error());
    file_ = std::move(*opened);
    return ZelError::kOk;
}

void ZelFileStream::Close() {
    file_.reset();
    buffer_.clear();
}

// Adds to done without resetting it, so the caller starts it at 0. After an error it still counts
// the bytes delivered by earlier rounds.
ZelError ZelFileStream::ReadAt(int64_t position, std::span<uint8_t> into, int32_t& done) {
    while (!into.empty()) {
        const int64_t ahead = position - bufferStart_;
        // Stays 0 after a refill: the next round then finds the position in the buffer and copies
        // from there.
        size_t some = 0;
        if (ahead >= 0 && ahead < static_cast<int64_t>(buffer_.size())) {
            some = std::min(buffer_.size() - static_cast<size_t>(ahead), into.size());
            std::memcpy(into.data(), buffer_.data() + ahead, some);
        } else {
            const bool isDirect = into.size() >= bufferSize_;  // large pieces go straight to the caller
            buffer_.resize(isDirect ? 0 : bufferSize_);
            const auto read = file_->ReadAt(static_cast<uint64_t>(position), isDirect ? into : buffer_);
            // Cut to what was really read, since the test for a hit trusts the buffer's size. A
            // failed or direct read leaves it empty.
            buffer_.resize(read && !isDirect ? *read : 0);
            bufferStart_ = position;
            if (!read) return ZelError::kInputOutput;
            if (*read == 0) break;
            if (isDirect) some = *read;
        }
        into = into.subspan(some);
        position += static_cast<int64_t>(some);
        done += static_cast<int32_t>(some);
    }
    return ZelError::kOk;
}

ZelError ZelFileStream::WriteAt(int64_t position, std::span<const uint8_t> bytes) {
    buffer_.clear();
    const platform::FileError error = file_->WriteAt(static_cast<uint64_t>(position), bytes);
    return error == platform::FileError::kNone ? ZelError::kOk : ZelError::kInputOutput;
}
