// The workers below Canvas: they fill, copy and blend areas of a surface that has been clipped already. All
// places are surface coordinates; telling the surface what has changed is left to the caller.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "platform/drawing/color_finder.h"
#include "platform/drawing/dib.h"
#include "platform/drawing/pixels.h"
#include "platform/drawing/region.h"
#include "platform/drawing/surface.h"

namespace platform {

// With left before right and top above bottom.
constexpr Rect Ordered(const Rect& rect) {
    return {std::min(rect.left, rect.right), std::min(rect.top, rect.bottom), std::max(rect.left, rect.right),
            std::max(rect.top, rect.bottom)};
}

// A pen or brush made ready for one surface: one pixel value, or a tile of 8 x 8 anchored to the surface.
struct Ink {
    bool solid = true;
    uint32_t value = 0;
    std::array<std::array<uint32_t, 8>, 8> tile = {};  // [y & 7][x & 7]
    // All bits of a pixel that is painted, 0 for one that is left alone (between the lines of a hatch).
    std::array<std::array<uint32_t, 8>, 8> painted = {};
    bool hasHoles = false;

    static Ink Solid(uint32_t value) {
        Ink ink;
        ink.value = value;
        return ink;
    }
};

// Where the table asks for a source, it is 0.
void FillArea(Surface& surface, std::span<const Rect> area, const Ink& ink, TruthTable table);
inline void FillArea(Surface& surface, const Rect& area, const Ink& ink, TruthTable table) {
    FillArea(surface, std::span(&area, area.empty() ? 0 : 1), ink, table);
}

// Rows of pixels in memory that a copy reads: a surface's or those of a plain bitmap (which may run upwards).
struct PixelView {
    const uint8_t* firstRow = nullptr;
    ptrdiff_t stride = 0;
    int width = 0;
    int height = 0;
    int bitsPerPixel = 0;
    bool highByteIsZero = true;  // of 32-bit words; foreign bitmaps may keep anything there
    bool wideGreen = false;      // as in DibView

    const uint8_t* Row(int y) const { return firstRow + y * stride; }
};

PixelView ViewOf(const Surface& surface);
PixelView ViewOf(const DibView& dib);  // of a plain one

// Indexes into the colour table, or words of true colour whatever the depth.
void ReadSource(const PixelView& view, int y, int x, std::span<uint32_t> values);

// How the pixel values of a source become those of a target.
class Translation {
 public:
    Translation() = default;  // they are the same

    // By colour, to the nearest one that the target has. Without source colours the source is true colour.
    static Translation ByColor(std::span<const Color> sourceColors, const Surface& target);
    // 0 and 1 become these two values.
    static Translation OfMask(uint32_t zero, uint32_t one);
    // 1 where the value equals the key, else 0.
    static Translation ToMask(uint32_t key);

    bool isSame() const { return kind_ == Kind::kSame; }
    void Apply(std::span<uint32_t> values);
    void Read(const PixelView& view, int y, int x, std::span<uint32_t> values);  // and apply

 private:
    enum class Kind { kSame, kTable, kKey, kNearest };
    Kind kind_ = Kind::kSame;
    std::vector<uint32_t> table_;
    uint32_t key_ = 0;
    std::shared_ptr<ColorFinder> targetColors_;
};

// What a copy reads and how it lies on the target. Each target pixel takes the source pixel under its centre;
// merging masks take all those that fall on it.
struct CopySource {
    PixelView view;
    Translation translation;
    Rect from;  // may overhang the picture; what lies outside changes nothing
    Rect to;
    bool mirrorX = false;
    bool mirrorY = false;
    enum class Merge { kDrop, kAnd, kOr } merge = Merge::kDrop;
};

void CopyArea(Surface& surface, const Region& clip, CopySource& source, const Ink& ink, TruthTable table);

// On a surface of 32 bits, from a picture of 32 bits and a mask of its size whose top-left corners lie at `at`:
// (surface or mask) and picture.
void CopyMasked(Surface& surface, const Region& clip, Point at, const Surface& picture, const Surface& mask);

// Blends a colour over the surface: `coverage` has one byte a pixel, 0 none to 255 full, rows without
// padding. Surfaces with a colour table take the pixels that are at least half covered. Glyphs are painted
// with it.
void PaintCoverage(Surface& surface, const Region& clip, Point at, Size size,
                   std::span<const uint8_t> coverage, Color color);

}  // namespace platform
