// What the readers and writers of images do to rows of pixels. A decoder makes its rows in the type that its file
// has, with one byte for each sample; a RowConverter turns them into the type that the receptor has chosen.
// A decoder knows only a stream. Rows go out as they are decoded, and memory whose size a file names comes from
// NewPixelBlock.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>
#include <vector>

#include "zel/pixels.h"

using Palette = decltype(ZelPixelFormat::palette);

constexpr ZelPaletteEntry PaletteEntry(uint8_t red, uint8_t green, uint8_t blue) {
    constexpr auto wide = [](uint8_t value) { return static_cast<uint16_t>(value * 257); };
    return {0, wide(red), wide(green), wide(blue)};
}
constexpr uint8_t HighByte(uint16_t component) { return static_cast<uint8_t>(component >> 8); }
// `count` levels from black to white or back; the entries behind them repeat the last.
Palette GreyPalette(size_t count, bool beginsWhite = false);

int16_t ChannelsOf(ZelPixelType type);

// Offers one size and one row order. The receptor's choice is then the format's type, with its channels.
ZelError AgreeOnType(IZelReceptorPixels& receptor, std::vector<ZelPixelType> offer, ZelRowOrder order,
                     ZelPixelFormat& format);

class RowConverter {
 public:
    // The palette serves indexed rows. Pixels of the transparent index get alpha 0.
    RowConverter(ZelPixelType from, ZelPixelType to, size_t width, const Palette& palette,
                 int transparentIndex = -1);

    // A type stays itself, loses its alpha or becomes RGB; indices also become RGBA.
    static bool IsPossible(ZelPixelType from, ZelPixelType to);
    std::span<const uint8_t> Convert(const uint8_t* row);  // valid until the next call, and as long as `row`

 private:
    template <size_t kChannels>
    void LookUp(const uint8_t* row);

    const ZelPixelType from_, to_;
    const size_t width_;
    std::array<std::array<uint8_t, 4>, 256> colors_;
    std::vector<uint8_t> made_;
};

// Picks one sample of every pixel out of a stored row: sample `first`, then every `step`th. Samples of 1, 2 and 4
// bits keep their value, those of 16 (in the machine's byte order) their high byte.
struct StoredSamples {
    const uint8_t* row = nullptr;
    size_t bits = 8;
    size_t first = 0;
    size_t step = 1;
};
void SpreadSamples(const StoredSamples& from, size_t count, uint8_t* to, size_t toStep);

// Memory whose size a file names: zeros, or null when that is more than any picture needs or can be had.
constexpr uint64_t kLargestPixelBlock = 1 << 30;
struct FreePixelBlock {
    void operator()(uint8_t* block) const { std::free(block); }
};
using PixelBlock = std::unique_ptr<uint8_t[], FreePixelBlock>;
PixelBlock NewPixelBlock(uint64_t size);
