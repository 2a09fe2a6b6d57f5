// Images on their way from a reader to a receptor. First both agree on a pixel type (InquireFormat), then the
// reader describes the image (BeginPixels) and delivers it row by row.
#pragma once

#include <array>
#include <cstdint>

#include "zel/reader.h"

enum class ZelPixelType : int32_t {
    kRgb = 0,            // 3 bytes: red, green, blue
    kRgba = 1,           // 4 bytes: red, green, blue, alpha
    kIndexed = 2,        // 1, 2, 4 or 8 bits into the palette, the leftmost pixel in the highest bits
    kIndexAndAlpha = 3,  // 2 bytes
    kCmyk = 4,           // 4 bytes: cyan, magenta, yellow, black; 0 is no ink
    kSixteenBits = 5,    // 2 bytes, little-endian: 5 bits each of red, green, blue
    kBilevel = 7,        // 1 bit, 1 is black
};

struct ZelPaletteEntry {
    uint16_t reserved = 0;
    uint16_t red = 0, green = 0, blue = 0;  // a byte value v is v * 257; receptors use the high byte
};

struct ZelPixelFormat {
    int32_t height = 0;
    int32_t width = 0;
    int32_t verticalResolution = 72;  // dots per inch
    int32_t horizontalResolution = 72;
    int32_t rowBytes = 0;  // 0: follows from width, channels and bits
    ZelPixelType type = ZelPixelType::kRgb;
    int16_t channels = 3;
    int16_t bits = 8;  // of a channel; of a pixel when indexed
    int16_t transparentIndex = -1;
    int16_t hasTransparentIndex = 0;
    int32_t paletteCount = 0;
    int32_t paletteCapacity = 256;
    std::array<ZelPaletteEntry, 256> palette = {};
};
static_assert(sizeof(ZelPixelFormat) == 2088);

struct ZelImageSize {
    int32_t height = 0;
    int32_t width = 0;
};

enum class ZelRowOrder : int32_t { kTopFirst = 0, kBottomFirst = 1 };

struct IZelReceptorPixels : IZelReceptor {
    static constexpr ZelID kId = "BCC00E6A-B303-11CF-9432-080007160DC3";
    // The reader offers, best first; the receptor puts its choice into the first place of a list. An error
    // when nothing suits it.
    virtual ZelError InquireFormat(int32_t typeCount, ZelPixelType* types, int32_t sizeCount,
                                   ZelImageSize* sizes, int32_t reserved, int32_t orderCount,
                                   ZelRowOrder* orders) = 0;
    virtual ZelError BeginPixels(const ZelPixelFormat& format) = 0;
    virtual ZelError SetPixels(int32_t row, const void* pixels, int32_t count) = 0;  // row 0 is the top one
    virtual ZelError EndPixels() = 0;  // only after a whole image

 protected:
    ~IZelReceptorPixels() = default;
};
