/*
 * Reverses numbers in place and stops at the first range that leaves the span. Numbers, layouts
 * and bit fields all go through Reverse, which Has guards with the lasting failed_ flag. Lengths
 * and offsets are converted during the walk and used in native order to find the data behind them.
 * Nested parts get a swapper of their own, whose failure is handed up.
 */
#include "player/store/records/byte_swap.h"

#include <algorithm>
#include <vector>

#include "player/core/bytes.h"

namespace player {

bool ByteSwapper::Has(size_t at, size_t size) {
    // Comparing with what is left behind `at`, instead of adding, keeps a huge size from wrapping
    // around.
    if (failed_ || at > bytes_.size() || size > bytes_.size() - at) failed_ = true;
    return !failed_;
}

void ByteSwapper::Reverse(size_t at, size_t size) {
    if (Has(at, size)) std::ranges::reverse(bytes_.subspan(at, size));
}

uint16_t ByteSwapper::Short(size_t at) {
    if (!Has(at, 2)) return 0;
    uint16_t before = LoadU16(&bytes_[at]);
    Reverse(at, 2);
    // The native number is in the bytes after the reversal on the way in, but before it on the way
    // out.
    return direction_ == SwapDirection::kToNative ? LoadU16(&bytes_[at]) : before;
}

uint32_t ByteSwapper::Long(size_t at) {
    if (!Has(at, 4)) return 0;
    uint32_t before = LoadU32(&bytes_[at]);
    Reverse(at, 4);
    return direction_ == SwapDirection::kToNative ? LoadU32(&bytes_[at]) : before;
}

void ByteSwapper::Shorts(size_t at, size_t count) {
    for (size_t i = 0; i < count && ok(); ++i) Reverse(at + 2 * i, 2);
}

void ByteSwapper::Longs(size_t at, size_t count) {
    for (size_t i = 0; i < count && ok(); ++i) Reverse(at + 4 * i, 4);
}

void ByteSwapper::Double(size_t at) { Reverse(at, 8); }

size_t ByteSwapper::Struct(size_t at, std::string_view layout) {
    size_t count = 0;
    for (char letter : layout) {
        if (letter >= '0' && letter <= '9') {
            count = 10 * count + static_cast<size_t>(letter - '0');
            continue;
        }
        if (letter == ' ') continue;
        size_t width = letter == 's' ? 2 : letter == 'l' ? 4 : letter == 'd' ? 8 : 1;
        // No count, or 0, means once. From place 0, "2s l 4." swaps at 0, 2 and 4, checks bytes 8
        // to 11 and returns 12.
        for (size_t i = std::max<size_t>(count, 1); i > 0; --i, at += width) Reverse(at, width);
        count = 0;
    }
    return at;
}

size_t ByteSwapper::StructArray(size_t at, std::string_view layout, size_t count) {
    for (size_t i = 0; i < count && ok(); ++i) at = Struct(at, layout);
    return at;
}

uint32_t ByteSwapper::Fields(size_t at, int bits, std::initializer_list<int> widths) {
    size_t size = static_cast<size_t>(bits) / 8;
    if (!Has(at, size)) return 0;
    bool toNative = direction_ == SwapDirection::kToNative;
    if (toNative) Reverse(at, size);
    uint32_t word = size == 2 ? LoadU16(&bytes_[at]) : LoadU32(&bytes_[at]);
    uint32_t result = 0;
    int low = 0;
    for (int width : widths) {
        uint32_t mask = (1U << width) - 1;
        int high = bits - low - width;
        // With widths 4 and 12, 0xABCD becomes 0xBCDA on the way in and 0xABCD again on the way
        // out. Bits that no width covers become 0.
        result |= toNative ? (word >> high & mask) << low : (word >> low & mask) << high;
        low += width;
    }
    if (size == 2) {
        StoreU16(&bytes_[at], static_cast<uint16_t>(result));
    } else {
        StoreU32(&bytes_[at], result);
    }
    if (!toNative) Reverse(at, size);
    return toNative ? result : word;
}

void ByteSwapper::InPart(size_t at, size_t size, const std::function<void(ByteSwapper&)>& convert) {
    if (!Has(at, size)) return;
    ByteSwapper part(bytes_.subspan(at, size), direction_);
    convert(part);
    if (!part.ok()) failed_ = true;
}

void ByteSwapper::ItemList(size_t at, const std::function<void(uint16_t, ByteSwapper&)>& item) {
    while (ok()) {
        uint16_t id = Short(at);
        // An id of 0 ends the list; without one, the walk runs past the bytes and fails.
        if (id == 0) return;
        uint16_t length = Short(at + 2);
        InPart(at + 4, length, [&](ByteSwapper& data) { item(id, data); });
        // Data of odd length is padded: 5 bytes take 4 + 5 + 1.
        at += 4 + length + (length & 1);
    }
}

void ByteSwapper::Offsets(size_t width, const std::function<void(ByteSwapper&)>& part) {
    auto number = [&](size_t at) { return width == 2 ? Short(at) : Long(at); };
    size_t tableSize = number(0);
    if (!Has(0, tableSize)) return;
    size_t start = tableSize;
    for (size_t at = width; at + width <= tableSize && ok(); at += width) {
        // An entry is the end of one part and the start of the next. Shorts 6, 10, 10 give bytes 6
        // to 9 and an empty part.
        size_t end = number(at);
        if (end < start) return Fail();
        if (end > start) InPart(start, end - start, part);
        start = end;
    }
}

}  // namespace player
