// Device-independent bitmaps as pieces, clipboards and plug-ins hold them: a header, a colour table and rows
// of pixels, normally from bottom to top, plain or run-length packed.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "platform/drawing/surface.h"

namespace platform {

enum class DibPacking { kPlain = 0, kRunLength8 = 1, kRunLength4 = 2 };

// Looks into memory that someone else owns.
struct DibView {
    int width = 0;
    int height = 0;  // positive, whatever the order of the rows
    bool topDown = false;
    int bitsPerPixel = 0;    // 1, 4, 8, 16, 24 or 32
    bool wideGreen = false;  // 16 bits are 5 red, 6 green and 5 blue, not 5 of each
    DibPacking packing = DibPacking::kPlain;
    std::vector<Color> colors;  // up to 8 bits a pixel: all 2, 16 or 256 entries, missing ones black
    std::span<const uint8_t> bits;
};

// Bytes from one row to the next.
constexpr int64_t DibStride(int width, int bitsPerPixel) {
    return (int64_t{width} * bitsPerPixel + 31) / 32 * 4;
}

// Reads header (12 or 40 bytes and more), colour table and bits that follow one another in memory. Nothing
// when the header is damaged or plain rows do not fit into the memory.
std::optional<DibView> ParseDib(std::span<const uint8_t> packed);

// The same when the bits lie elsewhere than behind the colour table.
std::optional<DibView> ParseDib(std::span<const uint8_t> headerAndColors, std::span<const uint8_t> bits);

// Header of 40 bytes, colour table and plain rows from bottom to top, converted to the given depth.
std::vector<uint8_t> MakeDib(const Surface& surface, int bitsPerPixel);

// Run-length packed rows of bytes, or of half bytes.
struct RunLengthRows {
    std::span<const uint8_t> data;
    bool halves = false;
    int width = 0;
    int rows = 0;                 // those behind them are not read
    bool skipsRowsFirst = false;  // a skip names the rows before the columns
};
// Hands over each stretch of values, cut to the width; rows count in stored order.
void UnpackRuns(const RunLengthRows& packed,
                const std::function<void(int x, int row, std::span<uint32_t> values)>& put);

// Unpacks a run-length packed picture into a surface of 8 bits with the same colours. Skipped pixels are 0, and
// so is the rest when the data is damaged or ends early.
Surface UnpackDib(const DibView& dib);

// Draws the picture into the surface at its top-left corner, converting colours to the surface's own.
// Pixels that a run-length packed picture skips keep their old value, which frame movies rely on.
void SetDibPixels(Surface& surface, const DibView& dib);

}  // namespace platform
