// What the player asks of packed bitmaps beyond drawing them: their measures, and masks that leave out one colour.
// Reading, drawing and making them is the machine's work: ParseDib, Canvas::DrawDib and MakeDib.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "platform/drawing/dib.h"

namespace player {

constexpr size_t kDibHeaderSize = 40;

struct DibHeader {
    int32_t width = 0;
    int32_t height = 0;  // below 0: the rows lie from top to bottom
    uint16_t bitsPerPixel = 0;
    uint32_t compression = 0;
    uint32_t imageSize = 0;
    uint32_t colorsUsed = 0;
};
std::optional<DibHeader> ReadDibHeader(std::span<const uint8_t> dib);  // nothing when it is cut short

int DibColorCount(const DibHeader& header);
int DibColorTableSize(const DibHeader& header);
uint64_t DibImageSize(const DibHeader& header);  // for packed rows of untold size an upper estimate

// Masks of the bitmap's size with 1 for the pixels that stay. This one leaves out every pixel of the key colour,
platform::Surface MakeTransparentMask2(const platform::DibView& dib, platform::Color key);
// this one only the areas of that colour that touch the border; nothing when there are none.
std::optional<platform::Surface> MakeTransparentMask(const platform::DibView& dib, platform::Color key);

}  // namespace player
