/*
 * Gives buffered access to one file through a single buffer, which holds either bytes read ahead
 * or bytes waiting to be written, never both. isWaiting_ tells which, and bufferStart_ ties the
 * first byte to its place in the file. Read and SetPosition flush before they move position_, so
 * waiting bytes form one unbroken run that ends at position_. Open has to come first: without a
 * file, the calls that return an error answer kNotOpen.
 */
#include "player/host/data/file_stream.h"

#include <algorithm>
#include <cstring>
#include <span>

namespace player {
namespace {

ZelError FromFileError(platform::FileError error) {
    switch (error) {
        case platform::FileError::kNone: return ZelError::kOk;
        case platform::FileError::kAccessDenied:
        case platform::FileError::kPermission: return ZelError::kNotAllowed;
        case platform::FileError::kNoMemory: return ZelError::kNoMemory;
        default: return ZelError::kInputOutput;
    }
}

}  // namespace

// Zero, negative and small sizes are raised to 4096, while 10000 stays 10000.
ZelFileStream::ZelFileStream(int32_t bufferSize)
    : bufferSize_(std::max(static_cast<size_t>(std::max(bufferSize, 0)), kSmallestBuffer)) {}

ZelError ZelFileStream::Open(const std::string& path, ZelStreamMode mode) {
    if (file_) return ZelError::kAlreadyOpen;
    // Indexed by the number of the mode, so the order here must stay that of ZelStreamMode.
    constexpr platform::Access kAccess[] = {platform::Access::kRead, platform::Access::kReadWrite,
                                            platform::Access::kWrite};
    auto opened = platform::File::Open(path, kAccess[static_cast<size_t>(mode)], platform::Share::kDenyWrite);
    if (!opened) return FromFileError(opened.error());
    file_ = std::move(*opened);
    mode_ = mode;
    position_ = 0;
    buffer_.clear();
    isWaiting_ = false;
    return ZelError::kOk;
}

ZelError ZelFileStream::Close() {
    if (!file_) return ZelError::kNotOpen;
    // The file is let go even if this fails, as Flush has dropped the bytes by then and a second
    // try would have nothing to write.
    const ZelError error = Flush();
    file_.reset();
    return error;
}

ZelError ZelFileStream::Read(void* buffer, int32_t count, int32_t& done) {
    done = 0;
    if (!file_) return ZelError::kNotOpen;
    if (mode_ == ZelStreamMode::kWrite) return ZelError::kNotAllowed;
    if (count < 0) return ZelError::kBadMode;
    if (const ZelError error = Flush(); error != ZelError::kOk) return error;
    auto* const target = static_cast<uint8_t*>(buffer);
    while (done < count) {
        const auto missing = static_cast<size_t>(count - done);
        // With bufferStart_ 4096, 4096 bytes held and position_ 5000, this is 904, and up to 3192
        // bytes can be copied. A negative value or one past the held bytes means a new read.
        const int64_t ahead = position_ - bufferStart_;
        if (ahead < 0 || ahead >= static_cast<int64_t>(buffer_.size())) {
            // Large pieces go straight to the caller.
            const bool isDirect = missing >= bufferSize_;
            if (!isDirect) buffer_.resize(bufferSize_);
            const auto read =
                file_->ReadAt(static_cast<uint64_t>(position_),
                              isDirect ? std::span(target + done, missing) : std::span(buffer_));
            // Cut to what really arrived, so that stale bytes are never served. After a direct or
            // failed read the buffer is empty and the next pass misses it.
            buffer_.resize(read && !isDirect ? *read : 0);
            bufferStart_ = position_;
            if (!read) return ZelError::kInputOutput;
            if (*read == 0) return ZelError::kEndOfData;
            if (isDirect) {
                done += static_cast<int32_t>(*read);
                position_ += static_cast<int64_t>(*read);
            }
            continue;
        }
        const auto from = static_cast<size_t>(ahead);
        const size_t some = std::min(buffer_.size() - from, missing);
        std::memcpy(target + done, buffer_.data() + from, some);
        done += static_cast<int32_t>(some);
        position_ += static_cast<int64_t>(some);
    }
    return ZelError::kOk;
}

ZelError ZelFileStream::Write(const void* buffer, int32_t count, int32_t& done) {
    done = 0;
    if (!file_) return ZelError::kNotOpen;
    if (mode_ == ZelStreamMode::kRead) return ZelError::kNotAllowed;
    if (count < 0) return ZelError::kBadMode;
    if (!isWaiting_) buffer_.clear();
    // Later writes only append, without looking at position_ again; that works because SetPosition
    // and Read flush first.
    if (buffer_.empty()) bufferStart_ = position_;
    isWaiting_ = true;
    const auto* const bytes = static_cast<const uint8_t*>(buffer);
    buffer_.insert(buffer_.end(), bytes, bytes + count);
    position_ += count;
    done = count;
    return buffer_.size() >= bufferSize_ ? Flush() : ZelError::kOk;
}

ZelError ZelFileStream::SetPosition(int64_t position) {
    if (!file_) return ZelError::kNotOpen;
    if (position < 0 || position > INT32_MAX) return ZelError::kBadPosition;
    // Must come before the move, or the next Write would append to a run that belongs elsewhere.
    // The new position holds even if this fails.
    const ZelError error = Flush();
    position_ = position;
    return error;
}

ZelError ZelFileStream::Flush() {
    if (!file_) return ZelError::kNotOpen;
    if (!isWaiting_) return ZelError::kOk;
    const platform::FileError error = file_->WriteAt(static_cast<uint64_t>(bufferStart_), buffer_);
    buffer_.clear();  // also when it failed: the caller knows
    isWaiting_ = false;
    return error == platform::FileError::kNone ? ZelError::kOk : ZelError::kInputOutput;
}

int64_t ZelFileStream::end() const {
    const int64_t stored = file_ ? static_cast<int64_t>(file_->size()) : 0;
    // Waiting bytes may lie inside the file: with 100 stored, 10 bytes waiting at 50 leave the end
    // at 100, at 95 they make it 105.
    return isWaiting_ ? std::max(stored, bufferStart_ + static_cast<int64_t>(buffer_.size())) : stored;
}

}  // namespace player
