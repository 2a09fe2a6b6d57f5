/*
 * Keeps zero-ended texts in one block behind room for an 8-byte header, so an offset is simply an
 * index into the block. Attach and Detach convert from and to the stored form; in between, the
 * header bytes are not kept up to date.
 */
#include "player/core/grow_buf.h"

#include <utility>

namespace player {

GrowBuf::GrowBuf() : bytes_(kHeaderSize) {}

GrowBuf::GrowBuf(std::span<const uint8_t> source) : GrowBuf() {
    bytes_.insert(bytes_.end(), source.begin(), source.end());
}

std::optional<GrowBuf> GrowBuf::Attach(Bytes stored) {
    if (stored.size() < kHeaderSize) return std::nullopt;
    uint32_t used = LoadU32(&stored[4]);
    if (used < kHeaderSize || used > stored.size()) return std::nullopt;
    GrowBuf buffer;
    buffer.bytes_ = std::move(stored);
    // Bytes after the used length are dropped, so the next text is appended right behind the used
    // part.
    buffer.bytes_.resize(used);
    return buffer;
}

Bytes GrowBuf::Detach() {
    StoreU32(&bytes_[0], 0);
    StoreU32(&bytes_[4], Length());
    return std::exchange(bytes_, Bytes(kHeaderSize));
}

// The text must not be a view from ReadString of this buffer, since growing can move the bytes. In
// an empty buffer "ab" gets offset 8 and the next text 11.
uint32_t GrowBuf::AppendString(std::string_view text) {
    uint32_t offset = Length();
    bytes_.insert(bytes_.end(), text.begin(), text.end());
    bytes_.push_back(0);
    return offset;
}

std::string_view GrowBuf::ReadString(uint32_t offset) const {
    if (offset < kHeaderSize || offset >= bytes_.size()) return {};
    std::string_view text(reinterpret_cast<const char*>(&bytes_[offset]), bytes_.size() - offset);
    // Without a closing zero the text runs to the end of the block.
    return text.substr(0, text.find('\0'));
}

uint32_t GrowBuf::Replace(uint32_t offset, uint32_t oldLength, uint32_t newLength) {
    if (offset < kHeaderSize) offset = Length();
    // The offset is checked first, so the subtraction cannot wrap.
    if (offset > Length() || oldLength > Length() - offset) return 0;
    auto end = bytes_.begin() + static_cast<std::ptrdiff_t>(offset) + static_cast<std::ptrdiff_t>(oldLength);
    if (newLength > oldLength) {
        bytes_.insert(end, newLength - oldLength, uint8_t{0});
    } else {
        // Growing and shrinking both happen at the end of the range, so its first bytes stay,
        // while offsets of later texts shift.
        bytes_.erase(end - static_cast<std::ptrdiff_t>(oldLength - newLength), end);
    }
    return offset;
}

}  // namespace player
