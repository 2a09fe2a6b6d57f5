// Rectangles and bitmaps as the viewers and their services measure them. What comes from a sprite may hold any
// numbers, so sizes are worked out in 64 bits.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>

#include "platform/drawing/dib.h"
#include "zel/graphics.h"

constexpr int64_t Width(const ZelRect& rect) { return int64_t{rect.right} - rect.left; }
constexpr int64_t Height(const ZelRect& rect) { return int64_t{rect.bottom} - rect.top; }

// Only the low 16 bits of a coordinate reach the machine.
constexpr platform::Rect MachineRect(const ZelRect& rect) {
    return {rect.left, rect.top, rect.right, rect.bottom};
}

// All zero when they have nothing in common.
constexpr ZelRect CommonPart(const ZelRect& a, const ZelRect& b) {
    const ZelRect part = {std::max(a.top, b.top), std::max(a.left, b.left), std::min(a.bottom, b.bottom),
                          std::min(a.right, b.right)};
    return Width(part) > 0 && Height(part) > 0 ? part : ZelRect();
}
constexpr bool Overlap(const ZelRect& a, const ZelRect& b) { return Width(CommonPart(a, b)) > 0; }

// Where a rectangle comes to lie when `from` is stretched onto `to`; in order, also when that mirrors it.
constexpr ZelRect MappedRect(const ZelRect& rect, const ZelRect& from, const ZelRect& to) {
    const auto scaled = [](int64_t distance, int64_t fromSize, int64_t toSize) {
        if (fromSize == 0) return static_cast<int32_t>(distance) * (toSize == 0 ? 1 : toSize);
        return static_cast<int32_t>(distance) * toSize / fromSize;
    };
    const auto x = [&](int64_t at) {
        return static_cast<int32_t>(to.left + scaled(at - from.left, Width(from), Width(to)));
    };
    const auto y = [&](int64_t at) {
        return static_cast<int32_t>(to.top + scaled(at - from.top, Height(from), Height(to)));
    };
    return {std::min(y(rect.top), y(rect.bottom)), std::min(x(rect.left), x(rect.right)),
            std::max(y(rect.top), y(rect.bottom)), std::max(x(rect.left), x(rect.right))};
}

enum BitmapCompression : uint32_t { kPlainRows = 0, kRunLength8 = 1, kRunLength4 = 2, kBitFields = 3 };

constexpr int32_t RowCount(const ZelBitmapHeader& header) {
    return header.height < 0 ? -std::max(header.height, -INT32_MAX) : header.height;
}
constexpr ZelRect BitmapRect(const ZelBitmapHeader& header) { return {0, 0, RowCount(header), header.width}; }

// Of the rows when they are not packed; anything that cannot be is more than kLargestBitmap.
constexpr int64_t kLargestBitmap = INT32_MAX;
constexpr int64_t PlainSize(const ZelBitmapHeader& header) {
    const int64_t stride = platform::DibStride(header.width, header.bitCount);
    return header.width < 0 || stride > kLargestBitmap ? kLargestBitmap + 1 : stride * RowCount(header);
}

// The pixels of a picture. They start as zeros, which cost nothing until they are written.
struct FreeBitmapBits {
    void operator()(uint8_t* block) const { std::free(block); }
};
using BitmapBits = std::unique_ptr<uint8_t[], FreeBitmapBits>;

inline BitmapBits NewBitmapBits(int64_t size) {  // null without memory
    if (size > kLargestBitmap) return nullptr;
    return BitmapBits(static_cast<uint8_t*>(std::calloc(static_cast<size_t>(std::max<int64_t>(size, 1)), 1)));
}

// What a graphics context draws on; null when it holds only a picture in memory.
inline ZelDC* CanvasOf(IZelMMGC* context) {
    ZelGCDescriptor descriptor;
    return context != nullptr && context->GetDescriptor(&descriptor) == ZelError::kOk ? descriptor.dc
                                                                                      : nullptr;
}
