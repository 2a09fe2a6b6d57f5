/*
 * Compares ColorFinder's bulk conversion with NearestColor, pixel by pixel, on random tables of
 * 256 colours.
 */
#include "platform/drawing/color_finder.h"

#include <gtest/gtest.h>

#include <random>

#include "platform/drawing/pixels.h"

namespace platform {
namespace {

TEST(ColorFinder, AnswersAsTheSlowSearch) {
    std::minstd_rand chance(7);
    // The mask 0x010101 leaves 8 possible colours for 256 entries, so of equal entries both
    // searches must choose the same index.
    for (const uint32_t spread :
         {0xFFFFFFU, 0x3F3F3FU, 0x010101U}) {  // the last gives the same colours many times
        std::vector<Color> colors(256);
        for (Color& color : colors) color = chance() & spread;
        ColorFinder finder(colors);
        std::vector<uint32_t> pixels(20000);
        for (uint32_t& pixel : pixels) pixel = chance() & 0xFFFFFF;
        // ToIndexes overwrites its input, so the true values stay behind in pixels.
        std::vector<uint32_t> indexes = pixels;
        finder.ToIndexes(indexes);
        for (size_t i = 0; i < pixels.size(); ++i)
            ASSERT_EQ(indexes[i], NearestColor(colors, ColorOfTrueValue(pixels[i])));
    }
}

}  // namespace
}  // namespace platform
