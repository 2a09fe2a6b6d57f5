// Stored forms are read and written field by field through these two, little- or big-endian. The reader never
// leaves its bytes: reading past the end gives zeros and marks it failed, so a codec checks once, at its end.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace player {

using Bytes = std::vector<uint8_t>;

// Turns numbers, text and raw blocks into bytes and back in a chosen byte order. ByteReader moves
// a position through a span it borrows; reads go through Take or Span, which compare the request
// with what is left before touching a byte. ByteWriter owns a growing buffer, where numbers wider
// than a byte go through Put into Patch, the one place that applies the order. The host is taken
// to be little-endian, so only kBig needs a reversal.
enum class ByteOrder { kLittle, kBig };

template <class Integer>
constexpr Integer ReversedBytes(Integer value) {
    Integer reversed = 0;
    for (size_t i = 0; i < sizeof(Integer); ++i) {
        // Each round moves the lowest byte of value to the low end of reversed: 0x1234 gives 0x34,
        // then 0x3412.
        reversed = static_cast<Integer>(reversed << 8 | (value & 0xFF));
        value = static_cast<Integer>(value >> 8);
    }
    return reversed;
}

// Unaligned access at a place that the caller has checked.
inline uint16_t LoadU16(const uint8_t* at) { return static_cast<uint16_t>(at[0] | at[1] << 8); }
inline uint32_t LoadU32(const uint8_t* at) {
    // The upper half is widened before the shift; a uint16_t would become a signed int, and a half
    // from 0x8000 up would be shifted into its sign bit.
    return LoadU16(at) | static_cast<uint32_t>(LoadU16(at + 2)) << 16;
}
inline void StoreU16(uint8_t* at, uint16_t value) {
    at[0] = static_cast<uint8_t>(value);
    at[1] = static_cast<uint8_t>(value >> 8);
}
inline void StoreU32(uint8_t* at, uint32_t value) {
    StoreU16(at, static_cast<uint16_t>(value));
    StoreU16(at + 2, static_cast<uint16_t>(value >> 16));
}

// Holds a view, not a copy: the bytes must outlive the reader and the spans it hands out.
// position_ never exceeds their size, so left() cannot wrap below zero.
class ByteReader {
 public:
    explicit ByteReader(std::span<const uint8_t> bytes, ByteOrder order = ByteOrder::kLittle)
        : bytes_(bytes), order_(order) {}

    uint8_t U8() { return Take<uint8_t>(); }
    uint16_t U16() { return Take<uint16_t>(); }
    uint32_t U32() { return Take<uint32_t>(); }
    uint64_t U64() { return Take<uint64_t>(); }
    int16_t I16() { return static_cast<int16_t>(U16()); }
    int32_t I32() { return static_cast<int32_t>(U32()); }
    double F64() { return std::bit_cast<double>(U64()); }

    std::span<const uint8_t> Span(size_t count) {
        // Compared with left() instead of adding count to position_, since a huge count from
        // damaged data could wrap the sum and pass.
        if (count > left()) {
            Fail();
            return {};
        }
        std::span<const uint8_t> part = bytes_.subspan(position_, count);
        position_ += count;
        return part;
    }
    std::string Text(size_t count) {
        std::span<const uint8_t> part = Span(count);
        return {part.begin(), part.end()};
    }
    // Up to the next zero, which is taken as well; a missing zero fails.
    std::string ZeroEnded() {
        std::string text;
        while (!failed_) {
            // At the end of the bytes U8 fails and gives 0, which also ends the loop; the
            // characters read so far are still returned.
            uint8_t byte = U8();
            if (byte == 0) break;
            text.push_back(static_cast<char>(byte));
        }
        return text;
    }
    void Skip(size_t count) { Span(count); }
    void Seek(size_t position) {
        if (position > bytes_.size()) {
            Fail();
        } else {
            position_ = position;
        }
    }

    size_t position() const { return position_; }
    size_t left() const { return bytes_.size() - position_; }
    bool ok() const { return !failed_; }
    // With the position at the end, later reads of one byte or more fail too. A Seek can move back
    // from there, but ok() stays false.
    void Fail() {
        failed_ = true;
        position_ = bytes_.size();
    }

 private:
    template <class Integer>
    Integer Take() {
        if (left() < sizeof(Integer)) {
            Fail();
            return 0;
        }
        Integer value;
        // Copied because a field may lie at an unaligned address, where reading through an Integer
        // pointer would be undefined.
        std::memcpy(&value, bytes_.data() + position_, sizeof(Integer));
        position_ += sizeof(Integer);
        return order_ == ByteOrder::kLittle ? value : ReversedBytes(value);
    }

    std::span<const uint8_t> bytes_;
    size_t position_ = 0;
    ByteOrder order_;
    bool failed_ = false;
};

class ByteWriter {
 public:
    explicit ByteWriter(ByteOrder order = ByteOrder::kLittle) : order_(order) {}

    void U8(uint8_t value) { bytes_.push_back(value); }
    void U16(uint16_t value) { Put(value); }
    void U32(uint32_t value) { Put(value); }
    void U64(uint64_t value) { Put(value); }
    void I16(int16_t value) { U16(static_cast<uint16_t>(value)); }
    void I32(int32_t value) { U32(static_cast<uint32_t>(value)); }
    void F64(double value) { U64(std::bit_cast<uint64_t>(value)); }
    // The span must not point into this writer's own buffer, which may move while it grows.
    void Raw(std::span<const uint8_t> bytes) { bytes_.insert(bytes_.end(), bytes.begin(), bytes.end()); }
    void Text(std::string_view text) { bytes_.insert(bytes_.end(), text.begin(), text.end()); }
    void ZeroEnded(std::string_view text) {
        Text(text);
        U8(0);
    }
    void Zeros(size_t count) { bytes_.resize(bytes_.size() + count); }

    // Writes over what is already there (lengths and positions known only later).
    void PatchU16(size_t at, uint16_t value) { Patch(at, value); }
    void PatchU32(size_t at, uint32_t value) { Patch(at, value); }

    size_t size() const { return bytes_.size(); }
    const Bytes& bytes() const { return bytes_; }
    Bytes Take() { return std::move(bytes_); }

 private:
    template <class Integer>
    void Put(Integer value) {
        bytes_.resize(bytes_.size() + sizeof(Integer));
        Patch(bytes_.size() - sizeof(Integer), value);
    }
    template <class Integer>
    void Patch(size_t at, Integer value) {
        // There is no bounds check: at + sizeof(Integer) must not exceed size(). Put meets this by
        // growing the buffer first, callers of PatchU16 and PatchU32 by having written a
        // placeholder.
        if (order_ == ByteOrder::kBig) value = ReversedBytes(value);
        std::memcpy(bytes_.data() + at, &value, sizeof(Integer));
    }

    Bytes bytes_;
    ByteOrder order_;
};

}  // namespace player
