// Turns stored structures from one byte order into the other, in place. The player writes little-endian
// records; files of big-endian machines are converted as their records are loaded (record_swap.h tells which
// structure stands where). The same description serves both directions.
//
// A layout names the fields of one structure: s a 16-bit number, l a 32-bit number, d a real, . a byte that
// stays; a count before a letter repeats it. "2s l 4." is two shorts, a long and four bytes left alone.
// Rectangles of 16-bit numbers are laid out as two longs: that also turns their order from top, left, bottom,
// right into left, top, right, bottom.
//
// Every step checks that it stays inside the bytes. The first one that doesn't fails the conversion.
#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <span>
#include <string_view>

namespace player {

enum class SwapDirection { kToNative, kToFile };

class ByteSwapper {
 public:
    ByteSwapper(std::span<uint8_t> bytes, SwapDirection direction) : bytes_(bytes), direction_(direction) {}

    // These give the number in native order, whichever way the conversion goes.
    uint16_t Short(size_t at);
    uint32_t Long(size_t at);

    void Shorts(size_t at, size_t count);
    void Longs(size_t at, size_t count);
    void Double(size_t at);
    size_t Struct(size_t at, std::string_view layout);  // gives the place behind it
    size_t StructArray(size_t at, std::string_view layout, size_t count);
    // As many structures as the bytes hold.
    void Structs(std::string_view layout, size_t size) { StructArray(0, layout, bytes_.size() / size); }
    // A word of bit fields, which lie in it from the top in big-endian files and from the bottom in ours.
    // Gives the word in native order.
    uint32_t Fields16(size_t at, std::initializer_list<int> widths) { return Fields(at, 16, widths); }
    uint32_t Fields32(size_t at, std::initializer_list<int> widths) { return Fields(at, 32, widths); }

    // A list of tagged items from the given place to the end of the bytes: converts the items' heads and
    // hands each item's data to the callback.
    void ItemList(size_t at, const std::function<void(uint16_t id, ByteSwapper& data)>& item);
    // A table of offsets whose first entry is its own length. Calls back for each part that isn't empty.
    void ShortOffsets(const std::function<void(ByteSwapper& part)>& part) { Offsets(2, part); }
    void LongOffsets(const std::function<void(ByteSwapper& part)>& part) { Offsets(4, part); }

    std::span<uint8_t> bytes() { return bytes_; }
    size_t size() const { return bytes_.size(); }
    SwapDirection direction() const { return direction_; }
    bool ok() const { return !failed_; }
    void Fail() { failed_ = true; }

 private:
    bool Has(size_t at, size_t size);
    void Reverse(size_t at, size_t size);
    uint32_t Fields(size_t at, int bits, std::initializer_list<int> widths);
    void Offsets(size_t width, const std::function<void(ByteSwapper&)>& part);
    void InPart(size_t at, size_t size, const std::function<void(ByteSwapper&)>& convert);

    std::span<uint8_t> bytes_;
    SwapDirection direction_;
    bool failed_ = false;
};

}  // namespace player
