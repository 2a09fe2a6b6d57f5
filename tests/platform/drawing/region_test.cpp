/*
 * Checks Region against a plain model, a set of bits with one for each pixel of a small square.
 * The random test applies the same operation to both, then compares the pixels covered and the
 * list of rectangles, so an error shows in the round that causes it. A second test asks about
 * single places and rectangles at the edges, where the right and bottom sides do not belong to a
 * rectangle.
 */
#include "platform/drawing/region.h"

#include <gtest/gtest.h>

#include <bitset>
#include <random>

namespace platform {
namespace {

constexpr int kSide = 20;
using Pixels = std::bitset<kSide * kSide>;

// Expects rectangles within the square, since the bit's index is y * kSide + x. A pixel covered
// twice fails the test here, although the resulting set would look right.
Pixels PixelsOf(const Region& region) {
    Pixels pixels;
    for (const Rect& rect : region.rects()) {
        for (int y = rect.top; y < rect.bottom; ++y) {
            for (int x = rect.left; x < rect.right; ++x) {
                const size_t at = static_cast<size_t>(y * kSide + x);
                EXPECT_FALSE(pixels[at]) << "rectangles overlap at " << x << ", " << y;
                pixels.set(at);
            }
        }
    }
    return pixels;
}

// Whatever the calls, the rectangles cover the right pixels once, and equal pixels give equal lists.
TEST(RegionTest, AgreesWithSetsOfPixels) {
    std::mt19937 random(7);
    auto below = [&](int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); };
    Region region;
    Pixels expected;
    for (int round = 0; round < 4000; ++round) {
        const int left = below(kSide);
        const int top = below(kSide);
        // Never empty and never outside: with left at 19, below(1) gives 0 and the right side is
        // 20.
        const Rect rect(left, top, left + 1 + below(kSide - left), top + 1 + below(kSide - top));
        const Pixels pixels = PixelsOf(Region(rect));
        Region other(rect);
        Pixels otherPixels = pixels;
        // Every third round the operand gets a second rectangle, so that it can be more than a
        // plain box.
        if (round % 3 == 0) {
            const Rect second(below(kSide), below(kSide), kSide, kSide);
            other.Add(second);
            otherPixels |= PixelsOf(Region(second));
        }
        switch (below(5)) {
            case 0: region.Subtract(other), expected &= ~otherPixels; break;
            case 1:
                // Intersecting is rarer than the other operations, as it could otherwise keep the
                // region close to empty.
                if (below(4) == 0) region.IntersectWith(other), expected &= otherPixels;
                break;
            case 2: region.Subtract(rect), expected &= ~pixels; break;
            case 3: region.Add(rect), expected |= pixels; break;
            default: region.Add(other), expected |= otherPixels;
        }
        ASSERT_EQ(PixelsOf(region), expected) << "round " << round;

        std::vector<Rect> runs;
        // Hands over single pixels with the bottom row first, so OfRuns has to order and join them
        // to reach the same list.
        for (int y = kSide - 1; y >= 0; --y) {
            for (int x = 0; x < kSide; ++x) {
                if (expected[static_cast<size_t>(y * kSide + x)]) runs.emplace_back(x, y, x + 1, y + 1);
            }
        }
        ASSERT_EQ(Region::OfRuns(runs), region) << "round " << round;
    }
}

TEST(RegionTest, AnswersAboutPlaces) {
    Region frame({10, 10, 30, 30});
    frame.Subtract({15, 15, 25, 25});
    EXPECT_EQ(frame.Bounds(), Rect(10, 10, 30, 30));
    EXPECT_TRUE(frame.Contains({10, 29}));
    EXPECT_FALSE(frame.Contains({20, 20}));
    EXPECT_FALSE(frame.Contains({30, 30}));
    // Reaches one pixel into the frame at column 25 and row 25; the next rectangle fills the hole
    // exactly and touches nothing.
    EXPECT_TRUE(frame.Touches({20, 20, 26, 26}));
    EXPECT_FALSE(frame.Touches({15, 15, 25, 25}));
    frame.Offset(-10, 5);
    EXPECT_EQ(frame.Bounds(), Rect(0, 15, 20, 35));
    EXPECT_TRUE(Region({5, 5, 5, 9}).empty());
}

}  // namespace
}  // namespace platform
