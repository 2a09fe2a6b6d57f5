// A rectangle of pixels in memory: the virtual screen, off-screen buffers, pictures and masks.
//
// Rows lie from top to bottom, each padded to 4 bytes. A pixel takes 1, 4 or 8 bits (an index into the
// colour table, the leftmost pixel in the highest bits), 24 (blue, green, red bytes) or 32 (the word
// 0x00RRGGBB). A surface of 1 bit is also a mask: Canvas says how masks and colours mix.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/drawing/region.h"
#include "platform/system/types.h"

namespace platform {

class Surface {
 public:
    // A little below the largest coordinate, so that the pixels beside an edge have coordinates too.
    static constexpr int kLargestSide = 32000;

    Surface(int width, int height, int bitsPerPixel);  // all pixels 0; longer sides are cut
    // Of the screen's depth, so that copies between the two are copies of bytes (screen_colors.h).
    static Surface ForScreen(int width, int height);

    int width() const { return width_; }
    int height() const { return height_; }
    int bitsPerPixel() const { return bitsPerPixel_; }
    int stride() const { return stride_; }  // bytes from one row to the next
    Rect bounds() const { return {0, 0, width_, height_}; }

    uint8_t* Row(int y) { return pixels_.data() + static_cast<size_t>(y) * static_cast<size_t>(stride_); }
    const uint8_t* Row(int y) const {
        return pixels_.data() + static_cast<size_t>(y) * static_cast<size_t>(stride_);
    }

    // The stored pixel value, and the colour that it stands for. The place must lie inside.
    uint32_t PixelAt(int x, int y) const;
    void SetPixelAt(int x, int y, uint32_t value);
    Color ColorAt(int x, int y) const;

    // The colour table of surfaces up to 8 bits (2, 16 or 256 entries). 1 bit: 0 black, 1 white; the others
    // start with a standard set.
    std::span<Color> colors();
    std::span<const Color> colors() const;
    uint32_t ValueOf(Color color) const;  // the pixel value nearest to the colour

    // Whoever must know what has been drawn (the screen, for its next showing) gives a region here; every
    // drawing call then adds the rectangle that it may have changed.
    void ReportChangesTo(Region* changes) { changes_.region = changes; }
    void MarkChanged(const Rect& rect);

 private:
    int width_;
    int height_;
    int bitsPerPixel_;
    int stride_;
    std::vector<uint8_t> pixels_;
    std::vector<Color> colors_;
    bool sharesScreenColors_ = false;
    // Belongs to the place, not to the pixels: copies have nobody to tell, and who is told stays so when new
    // pixels are assigned.
    struct Listener {
        Region* region = nullptr;
        Listener() = default;
        Listener(const Listener&) {}
        Listener& operator=(const Listener&) { return *this; }
    };
    Listener changes_;
};

}  // namespace platform
