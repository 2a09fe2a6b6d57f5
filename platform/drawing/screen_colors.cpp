/*
 * Holds the state that all drawing for the screen shares: the current depth and one table of 256
 * colours. The table is built at the first call of ScreenColors, and since callers get a writable
 * span of it, what one of them changes is seen by all the others.
 */
#include "platform/drawing/screen_colors.h"

#include <algorithm>
#include <array>

namespace platform {

namespace {

constexpr std::array<Color, kSystemColors> kOfTheSystem = {
    kBlack,
    Rgb(128, 0, 0),
    Rgb(0, 128, 0),
    Rgb(128, 128, 0),
    Rgb(0, 0, 128),
    Rgb(128, 0, 128),
    Rgb(0, 128, 128),
    Rgb(192, 192, 192),
    Rgb(192, 220, 192),
    Rgb(166, 202, 240),
    // the last ten
    Rgb(255, 251, 240),
    Rgb(160, 160, 164),
    Rgb(128, 128, 128),
    Rgb(255, 0, 0),
    Rgb(0, 255, 0),
    Rgb(255, 255, 0),
    Rgb(0, 0, 255),
    Rgb(255, 0, 255),
    Rgb(0, 255, 255),
    kWhite,
};

int depth = kTrueColorDepth;

}  // namespace

int ScreenDepth() { return depth; }
void SetScreenDepth(int bitsPerPixel) { depth = bitsPerPixel; }

std::span<const Color, kSystemColors> SystemColors() { return kOfTheSystem; }

std::span<Color> ScreenColors() {
    static std::array<Color, kScreenColors> colors = [] {
        std::array<Color, kScreenColors> first = {};
        std::copy_n(kOfTheSystem.begin(), kSystemColors / 2, first.begin());
        // The second ten of the system's colours land at 246 to 255; the entries 10 to 245 start
        // as zero.
        std::copy_n(kOfTheSystem.end() - kSystemColors / 2, kSystemColors / 2,
                    first.end() - kSystemColors / 2);
        return first;
    }();
    return colors;
}

}  // namespace platform
