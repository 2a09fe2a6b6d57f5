// Drawing across the border between player and plug-ins. A graphics context wraps something that can be drawn
// on or copied from: a window, a picture in memory, a bitmap of the player's. Plug-ins draw by copying one
// context into another.
#pragma once

#include <array>
#include <cstdint>

#include "zel/object.h"
#include "zel/values.h"

// Player and plug-ins draw on one machine. Who only hands these on needs nothing of it; who draws includes
// platform/drawing/canvas.h. A window's canvas fixes its visible part when it is made: make one for each drawing.
namespace platform {
class Canvas;
class Region;
}  // namespace platform
using ZelDC = platform::Canvas;
using ZelRegion = platform::Region;

struct ZelMMColorSpec {
    enum Type : uint8_t { kPaletteIndex = 0, kRgb = 1 };
    uint8_t red = 0;  // or the index into the presentation palette
    uint8_t green = 0;
    uint8_t blue = 0;
    uint8_t type = kRgb;
};

// A picture in memory: this header, the colour table (4 bytes each: blue, green, red, 0) and, there or
// elsewhere, rows of pixels from bottom to top (from top to bottom when the height is negative), each filled
// up to a multiple of 4 bytes.
struct ZelBitmapHeader {
    int32_t size = 40;
    int32_t width = 0;
    int32_t height = 0;
    uint16_t planes = 1;
    uint16_t bitCount = 0;
    uint32_t compression = 0;  // 0 plain, 1 and 2 run lengths of 8 and 4 bits, 3 bit fields
    uint32_t imageSize = 0;
    int32_t horizontalResolution = 0;
    int32_t verticalResolution = 0;
    uint32_t colorsUsed = 0;
    uint32_t colorsImportant = 0;
};
static_assert(sizeof(ZelBitmapHeader) == 40);

struct ZelBitmapColor {
    uint8_t blue = 0, green = 0, red = 0, reserved = 0;
};

struct ZelBitmapInfo {
    ZelBitmapHeader header;
    std::array<ZelBitmapColor, 256> colors = {};  // as many as the header says
};

// What a context holds.
struct ZelGCDescriptor {
    enum Kind : int32_t { kWindow = 1, kDib = 2, kBitmap = 3 };
    int32_t kind = 0;
    ZelDC* dc = nullptr;  // CopyFrom draws here, whatever the kind
    // Of kDib the ZelBitmapInfo; of kBitmap the canvas's platform::Surface, or null.
    const void* object = nullptr;
    const void* bits = nullptr;  // of a picture in memory
    ZelWindow window = 0;        // of kWindow
};

// How a copy combines with what is there. White is what shows through.
enum class ZelInk : int32_t {
    kCopy = 0,
    kTransparent = 1,  // white pixels leave what was there
    kReverse = 2,
    kGhost = 3,
    kNotCopy = 4,
    kNotReverse = 6,
    kMatte = 8,  // white areas that touch the border leave what was there
    kAlpha = 9,  // images with an alpha channel; image services only
    kBackgroundTransparent = 36,
    // Image services only, like kAlpha.
    kInverse = 1000,           // what is black in the picture inverts what was there
    kInvertMatte = 1001,       // no picture: what kMatte would cover is inverted
    kInvertTransparent = 1002  // likewise for kTransparent
};

struct IZelMMGC : IUnknown {
    static constexpr ZelID kId = "AC96CF3E-0045-4748-0000-0040105023FB";
    virtual ZelError GetViewportRect(std::array<int32_t, 4>* out) = 0;  // left, top, right, bottom
    virtual ZelError GetDepth(int32_t* bits) = 0;
    virtual ZelError GetDescriptor(ZelGCDescriptor* out) = 0;
    // Contexts that the player made refuse it.
    virtual ZelError SetDescriptor(const ZelGCDescriptor& descriptor) = 0;
    // Stretches when the rectangles differ in size. `colors` (for sources of one bit a pixel) is null or
    // foreground and background; `clip` may be null, and counts from the corner of the window or bitmap.
    virtual ZelError CopyFrom(const ZelRect& destination, IZelMMGC* source, const ZelRect& sourceRect,
                              ZelInk ink, const ZelMMColorSpec* colors, ZelRegion* clip) = 0;

 protected:
    ~IZelMMGC() = default;
};

constexpr ZelID kZelGraphicsContext = "E812AC60-50F4-11CF-96C6-080007EF5449";

struct IZelMMGCInit : IUnknown {
    static constexpr ZelID kId = "77FEF70C-50F5-11CF-96C6-080007EF5449";
    // With `release` the context deletes the canvas when it is done with it; a locked one refuses SetDescriptor.
    virtual ZelError Init(const ZelGCDescriptor& descriptor, uint8_t release, uint8_t locked) = 0;
    virtual ZelError SetOwnedBitmap(void* bitmap) = 0;  // a platform::Surface, deleted with the context

 protected:
    ~IZelMMGCInit() = default;
};

// Masks: contexts of one bit a pixel that say where a picture shows. The first kind leaves out white areas
// that touch the border, the second kind all white. What is left out is white in the mask (of the second kind
// with a flag of 0: black). Where the first kind finds nothing to leave out, there is no mask and no error.
struct IZelHostMask : IUnknown {
    static constexpr ZelID kId = "AE5C6B3A-00A8-ED2F-0000-080007CC18DF";
    virtual ZelError MaskFromGC(IZelMMGC* source, IZelMMGC** out, int32_t flag) = 0;
    virtual ZelError MaskFromDib(const ZelBitmapInfo* info, const void* bits, IZelMMGC** out,
                                 int32_t flag) = 0;
    virtual ZelError Mask2FromGC(IZelMMGC* source, IZelMMGC** out, int32_t flag) = 0;
    virtual ZelError Mask2FromDib(const ZelBitmapInfo* info, const void* bits, IZelMMGC** out,
                                  int32_t flag) = 0;

 protected:
    ~IZelHostMask() = default;
};
