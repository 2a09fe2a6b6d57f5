/*
 * Stores pixels of 1 to 32 bits and translates between stored values and colours. Up to 8 bits a
 * value is an index into the table that colors() picks, the surface's own or the screen's; above
 * that the value holds the colour itself. Drawing code reports what it touched through
 * MarkChanged, which passes it on to a listening region.
 */
#include "platform/drawing/surface.h"

#include <algorithm>

#include "platform/drawing/dib.h"
#include "platform/drawing/pixels.h"
#include "platform/drawing/screen_colors.h"

namespace platform {

namespace {

constexpr Color kClassicColors[16] = {
    Rgb(0, 0, 0),       Rgb(128, 0, 0),   Rgb(0, 128, 0),   Rgb(128, 128, 0),
    Rgb(0, 0, 128),     Rgb(128, 0, 128), Rgb(0, 128, 128), Rgb(128, 128, 128),
    Rgb(192, 192, 192), Rgb(255, 0, 0),   Rgb(0, 255, 0),   Rgb(255, 255, 0),
    Rgb(0, 0, 255),     Rgb(255, 0, 255), Rgb(0, 255, 255), Rgb(255, 255, 255)};

// The classic sixteen, a cube of 6 x 6 x 6 colours, and greys.
std::vector<Color> StandardColors(int bitsPerPixel) {
    if (bitsPerPixel == 1) return {kBlack, kWhite};
    if (bitsPerPixel > 8) return {};
    std::vector<Color> colors(std::begin(kClassicColors), std::end(kClassicColors));
    if (bitsPerPixel == 4) return colors;
    // With the 16 before and the 24 greys behind, this makes 256 entries. Number 100 gives the
    // steps 2, 4 and 4, so the colour (102, 204, 204).
    for (int i = 0; i < 216; ++i) colors.push_back(Rgb(i / 36 * 51, i / 6 % 6 * 51, i % 6 * 51));
    for (int i = 1; i <= 24; ++i) colors.push_back(Rgb(i * 10, i * 10, i * 10));
    return colors;
}

constexpr bool IsDepth(int bitsPerPixel) {
    return bitsPerPixel == 1 || bitsPerPixel == 4 || bitsPerPixel == 8 || bitsPerPixel == 24 ||
           bitsPerPixel == 32;
}

}  // namespace

// Each value is computed from those before it, so the members must stay declared in this order. An
// unknown depth becomes 32.
Surface::Surface(int width, int height, int bitsPerPixel)
    : width_(std::clamp<int>(width, 0, kLargestSide)),
      height_(std::clamp<int>(height, 0, kLargestSide)),
      bitsPerPixel_(IsDepth(bitsPerPixel) ? bitsPerPixel : 32),
      stride_(static_cast<int>(DibStride(width_, bitsPerPixel_))),
      pixels_(static_cast<size_t>(stride_) * static_cast<size_t>(height_)),
      colors_(StandardColors(bitsPerPixel_)) {}

Surface Surface::ForScreen(int width, int height) {
    Surface surface(width, height, ScreenDepth());
    // From here on colors() leads to the screen's table, so later changes there also change how
    // this surface looks.
    surface.sharesScreenColors_ = ScreenDepth() == kPaletteDepth;
    return surface;
}

std::span<Color> Surface::colors() { return sharesScreenColors_ ? ScreenColors() : std::span(colors_); }
std::span<const Color> Surface::colors() const {
    return sharesScreenColors_ ? ScreenColors() : std::span(colors_);
}

uint32_t Surface::PixelAt(int x, int y) const {
    uint32_t value = 0;
    ReadPixels(Row(y), bitsPerPixel_, x, std::span(&value, 1));
    return value;
}

void Surface::SetPixelAt(int x, int y, uint32_t value) {
    WritePixels(Row(y), bitsPerPixel_, x, std::span(&value, 1));
}

Color Surface::ColorAt(int x, int y) const {
    const uint32_t value = PixelAt(x, y);
    return bitsPerPixel_ <= 8 ? colors()[value] : ColorOfTrueValue(value);
}

uint32_t Surface::ValueOf(Color color) const {
    return bitsPerPixel_ <= 8 ? NearestColor(colors(), color) : TrueValue(color);
}

void Surface::MarkChanged(const Rect& rect) {
    Region* changes = changes_.region;
    if (changes == nullptr) return;
    changes->Add(Intersect(rect, bounds()));
    // A drawing made of many small calls must not pay for a long list with each of them.
    constexpr size_t kMostRects = 64;
    // Beyond 64 rectangles the list shrinks to its bounding rectangle. That may report more than
    // was changed, but never less.
    if (changes->rects().size() > kMostRects) *changes = Region(changes->Bounds());
}

}  // namespace platform
