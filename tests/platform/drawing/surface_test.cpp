/*
 * Checks how a Surface stores pixels at each depth, how it reports changed areas to a Region, and
 * how PaintCoverage blends a colour into it. Pixels are written and read as raw values or as
 * colours, and for some the bytes of the row are checked as well. Changes go to the Region named
 * by ReportChangesTo, which must be alive while the surface reports to it.
 */
#include "platform/drawing/surface.h"

#include <gtest/gtest.h>

#include "platform/drawing/canvas.h"
#include "platform/drawing/raster.h"

namespace platform {
namespace {

TEST(SurfaceTest, HoldsPixelsOfEveryDepth) {
    for (int bits : {1, 4, 8, 24, 32}) {
        Surface surface(13, 3, bits);
        EXPECT_EQ(surface.stride() % 4, 0);
        // The largest value that the depth holds, such as 15 for 4 bits; from 24 bits on, one
        // whose bytes all differ.
        const uint32_t most = bits >= 24 ? 0xABCDEF : (1U << bits) - 1;
        surface.SetPixelAt(6, 1, most);
        // At low depths neighbours share a byte, so writing one pixel must leave the others' bits
        // alone.
        EXPECT_EQ(surface.PixelAt(5, 1), 0U);
        EXPECT_EQ(surface.PixelAt(6, 1), most);
        EXPECT_EQ(surface.PixelAt(7, 1), 0U);
        surface.SetPixelAt(6, 1, 0);
        for (int x = 0; x < 13; ++x) EXPECT_EQ(surface.PixelAt(x, 1), 0U);
        for (Color color : {kBlack, kWhite})
            EXPECT_EQ(Surface(surface).ValueOf(color), color == kBlack ? 0 : surface.ValueOf(kWhite));
        surface.SetPixelAt(12, 2, surface.ValueOf(kWhite));
        EXPECT_EQ(surface.ColorAt(12, 2), kWhite);
    }
    // Rows as bitmaps and the screen have them.
    Surface deep(2, 1, 24);
    deep.SetPixelAt(1, 0, deep.ValueOf(Rgb(1, 2, 3)));
    // The second pixel starts at byte 3 and is stored as blue, green, red.
    EXPECT_EQ(deep.Row(0)[3], 3);
    EXPECT_EQ(deep.Row(0)[5], 1);
    Surface mask(9, 1, 1);
    mask.SetPixelAt(0, 0, 1);
    // The leftmost pixel is the highest bit of its byte.
    EXPECT_EQ(mask.Row(0)[0], 0x80);
}

TEST(SurfaceTest, ManySmallChangesStayAShortList) {
    Surface surface(400, 400, 32);
    Region changes;
    surface.ReportChangesTo(&changes);
    for (int i = 0; i < 200; ++i) surface.MarkChanged({2 * i, 2 * i, 2 * i + 1, 2 * i + 1});
    // The 200 pixels lie apart on a diagonal, so a short list has to cover more than was changed,
    // yet without widening the overall bounds.
    EXPECT_LE(changes.rects().size(), 64U);
    EXPECT_EQ(changes.Bounds(), Rect(0, 0, 399, 399));
    // Reaches past the surface on three sides and must be cut to it.
    surface.MarkChanged({-50, 390, 500, 500});
    EXPECT_EQ(changes.Bounds(), Rect(0, 0, 400, 400));

    changes.Clear();
    Surface copy = surface;  // is nobody's screen
    copy.MarkChanged(copy.bounds());
    EXPECT_TRUE(changes.empty());
}

TEST(SurfaceTest, CoverageBlendsWithinTheClip) {
    Surface surface(4, 1, 32);
    Canvas(surface).FillRect(surface.bounds(), kWhite);
    const uint8_t coverage[] = {255, 128, 0, 255};
    // Half coverage of red on white leaves red at 255 and takes green and blue to 255 * 127 / 255
    // = 127. The last pixel has full coverage but lies outside the clip, which ends at column 3.
    PaintCoverage(surface, Region({0, 0, 3, 1}), {0, 0}, {4, 1}, coverage, Rgb(255, 0, 0));
    EXPECT_EQ(surface.ColorAt(0, 0), Rgb(255, 0, 0));
    EXPECT_EQ(surface.ColorAt(1, 0), Rgb(255, 127, 127));
    EXPECT_EQ(surface.ColorAt(2, 0), kWhite);
    EXPECT_EQ(surface.ColorAt(3, 0), kWhite);
}

}  // namespace
}  // namespace platform
