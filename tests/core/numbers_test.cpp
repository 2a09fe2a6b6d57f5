/*
 * Pins exact results of the fixed-point, geometry and sorting helpers, down to their rounding,
 * ties and limits. Fixed numbers carry 16 fraction bits, so 65536 stands for one and angles are
 * radians on that scale. Points are given as x, y and rectangles as left, top, right, bottom. For
 * sorting, a small reference quicksort supplies the expected permutation of random input, and a
 * counting comparison then bounds the work on input that makes a plain quicksort slow.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

#include "player/core/fixed.h"
#include "player/core/geometry.h"
#include "player/core/quick_sort.h"

namespace player {
namespace {

TEST(Fixed, Sine) {
    // The sine is an approximation and its exact output is what counts: 34315 is about pi/6, yet
    // gives 32787 instead of 32768, and 102943, just under pi/2, gives 65559, slightly more than
    // one. A more accurate formula would fail here.
    for (auto [angle, sine] : {std::pair(0, 0),
                               {34315, 32787},
                               {65536, 55146},
                               {102943, 65559},
                               {102944, 65536},
                               {205888, 0},
                               {-102944, -65536},
                               {300000, -64908}}) {
        EXPECT_EQ(FixSin(angle), sine) << angle;
        // The extra turn is added away from zero, so negative angles are also checked for
        // periodicity while staying negative.
        EXPECT_EQ(FixSin(angle >= 0 ? angle + kFullTurn : angle - kFullTurn), sine) << angle;
    }
}

TEST(Fixed, Arithmetic) {
    // The exact product is -98305.5 and must become -98305; rounding down would give -98306.
    EXPECT_EQ(FixMul(-98304, 65537), -98305);
    // Overflow saturates instead of wrapping, and FixMul's lower limit is -0x7FFFFFFF, one above
    // the smallest int32_t.
    EXPECT_EQ(FixMul(0x7FFFFFFF, 131072), 0x7FFFFFFF);
    EXPECT_EQ(FixMul(-0x7FFFFFFF, 131072), -0x7FFFFFFF);
    // The exact quotient is 49152, so division is approximate here too and 49230 is the value to
    // keep.
    EXPECT_EQ(FixDiv(45000, 60000), 49230);
    EXPECT_EQ(FixDiv(100000, 3), 0x7FFFFFFF);
    EXPECT_EQ(FixDiv(32768, 65536), 32768);
    EXPECT_EQ(FixDiv(-32768, -1), std::numeric_limits<int32_t>::min());
    // Dividing by zero yields a limit chosen by the sign of the dividend, and the negative one is
    // the true int32_t minimum, unlike in FixMul.
    EXPECT_EQ(FixDiv(1, 0), 0x7FFFFFFF);
    EXPECT_EQ(FixDiv(-1, 0), std::numeric_limits<int32_t>::min());
    EXPECT_EQ(FixFromReal(-1.5), -98304);
    EXPECT_EQ(FixFromReal(32768.0), 0x7FFFFFFF);
    EXPECT_EQ(FixFromReal(-1e300), -0x7FFFFFFF);
    EXPECT_EQ(FixFromReal(std::nan("")), 0);
    // Angle zero points along positive y, and a quarter turn points along positive x.
    EXPECT_EQ(FixAngleBetween({0, 0}, {0, 10}), 0);
    EXPECT_EQ(FixAngleBetween({0, 0}, {10, 0}), 102943);
    EXPECT_EQ(FixNormalizeAngle(kFullTurn + 5, 0), 5);
    // The second argument is not a lower bound: starting from 10, the answer would then be
    // kFullTurn + 5.
    EXPECT_EQ(FixNormalizeAngle(-3 * kFullTurn + 5, 10), 5);
    EXPECT_EQ(IntSqrt(-4), 0);
    EXPECT_EQ(IntSqrt(24), 4);
}

TEST(Geometry, MappingBetweenFrames) {
    const Rect rect(10, 20, 40, 60), from(0, 0, 100, 100), to(200, 100, 500, 200);
    // The target is three times as wide and equally high, so x 10..40 becomes 200 + 30..120 and y
    // 20..60 becomes 100 + 20..60. Mirroring reflects that result within the target: 230..320
    // turns into 700 - 320..700 - 230, which is 380..470.
    EXPECT_EQ(MapRectBetween(rect, from, to, 0), Rect(230, 120, 320, 160));
    EXPECT_EQ(MapRectBetween(rect, from, to, kMirrorHorizontally), Rect(380, 120, 470, 160));
    EXPECT_EQ(MapRectBetween(rect, from, to, kMirrorHorizontally | kMirrorVertically),
              Rect(380, 140, 470, 180));
    EXPECT_EQ(MapPointBetween({10, 20}, from, to, kMirrorHorizontally), Point(470, 120));
    // A source frame without width or height offers no scale, so the rectangle is just moved by
    // the offset between the frames.
    EXPECT_EQ(MapRectBetween({5, 5, 9, 9}, {5, 5, 5, 5}, {7, 7, 7, 7}, 0), Rect(7, 7, 11, 11));  // unscaled
    EXPECT_EQ(MapPointBetween({30000, 0}, {0, 0, 30000, 1}, {0, 0, 30000, 1}, 0), Point(30000, 0));
}

TEST(Geometry, Handles) {
    const Point bottomRight(30, 40), topLeft(10, 20);
    // Handles run clockwise from the top left corner at 1 to the left edge at 8. An edge handle
    // governs one coordinate and leaves the other at 0; numbers outside 1..8 give the origin.
    const Point expected[] = {{0, 0},   {10, 20}, {0, 20},  {30, 20}, {30, 0},
                              {30, 40}, {0, 40},  {10, 40}, {10, 0},  {0, 0}};
    for (int handle = 0; handle <= 9; ++handle) {
        EXPECT_EQ(CombineHandlePoint(bottomRight, topLeft, handle), expected[handle]) << handle;
        bool isHandle = handle >= 1 && handle <= 8;
        EXPECT_EQ(OppositeHandle(handle), isHandle ? (handle <= 4 ? handle + 4 : handle - 4) : 0);
    }
    // Equal coordinates count as left and top, so two identical points name handle 1.
    EXPECT_EQ(CornerHandleOf({5, 5}, {5, 5}), 1);
    EXPECT_EQ(CornerHandleOf({6, 5}, {5, 5}), 3);
    // Dragged past the anchor: from the right of a left anchor to its left, and the other way round.
    EXPECT_EQ(ResizeMirrorFlags({10, 20}, 1, {5, 30}), kMirrorHorizontally);
    // A point exactly on the anchor is a tie that the axes settle differently: at a top left
    // anchor it counts as flipped vertically, at a bottom right one horizontally.
    EXPECT_EQ(ResizeMirrorFlags({10, 20}, 1, {10, 20}), kMirrorVertically);
    EXPECT_EQ(ResizeMirrorFlags({30, 40}, 5, {30, 40}), kMirrorHorizontally);
    // Handle 2 lies on an edge and has no say over x, so -50 causes no horizontal flip.
    EXPECT_EQ(ResizeMirrorFlags({0, 20}, 2, {-50, 30}), kMirrorNone);
}

TEST(Geometry, PlacesAndDistances) {
    EXPECT_EQ(KeepRectInside({90, 90, 110, 110}, {0, 0, 100, 100}), Rect(80, 80, 100, 100));
    // A rectangle wider than its bounds cannot fit, so its left side is aligned and its size kept.
    EXPECT_EQ(KeepRectInside({90, 10, 290, 20}, {0, 0, 100, 100}), Rect(0, 10, 200, 20));  // too wide
    EXPECT_EQ(ClipRectTo({0, 0, 100, 100}, {-5, 50, 120, 200}), Rect(0, 50, 100, 100));
    EXPECT_EQ(CenterRectOnPoint({50, 50}, {0, 0, 10, 20}), Rect(45, 40, 55, 60));
    EXPECT_TRUE(RectsTouch({0, 0, 10, 10}, {10, 10, 20, 20}));
    EXPECT_FALSE(RectsTouch({0, 0, 10, 10}, {11, 0, 20, 20}));
    EXPECT_EQ(PointDistance({0, 0}, {3, 4}), 5);
    // The sum is 8589672450, which needs more than 32 bits.
    EXPECT_EQ(SquaredDistance({-32768, -32768}, {32767, 32767}), int64_t{65535} * 65535 * 2);
    EXPECT_EQ(NearestPointOnLine({0, 7}, {100, 7}, {42, 90}), Point(42, 7));
    EXPECT_EQ(NearestPointOnLine({0, 0}, {100, 100}, {0, 50}), Point(25, 25));
}

// The plain quicksort whose order of equal elements scripts see.
struct Counted {
    int key;
    int place;
    // Comparing the place as well as the key makes the test notice when equal keys end up in
    // another order.
    bool operator==(const Counted&) const = default;
};

// Partitions around the first element and recurses into both sides. Keys 2a 2b 1c show the effect
// on equals: i runs to the end, j stops at once on 1c, and the pivot swap gives 1c 2b 2a,
// reversing the two.
void ReferenceSort(std::vector<Counted>& v, int lo, int hi) {
    if (lo >= hi) return;
    int i = lo, j = hi + 1;
    while (true) {
        // Both scans step over keys equal to the pivot, and the index test comes first so that
        // neither reads outside lo..hi. Changing <= to < would alter the order of equal elements.
        do ++i;
        while (i < hi && v[size_t(i)].key <= v[size_t(lo)].key);
        do --j;
        while (j > lo && v[size_t(j)].key >= v[size_t(lo)].key);
        if (i >= j) break;
        std::swap(v[size_t(i)], v[size_t(j)]);
    }
    // Here j is at lo or on a key smaller than the pivot, so the swap puts the pivot in its final
    // place and both recursions can leave it out.
    std::swap(v[size_t(lo)], v[size_t(j)]);
    ReferenceSort(v, lo, j - 1);
    ReferenceSort(v, j + 1, hi);
}

TEST(QuickSortHuge, OrderOfEqualElements) {
    std::mt19937 random(7);
    for (int size = 0; size < 60; ++size) {
        std::vector<Counted> elements;
        // Twelve possible keys make duplicates frequent, and the fixed seed repeats the same input
        // on each run.
        for (int i = 0; i < size; ++i) elements.push_back({static_cast<int>(random() % 12), i});
        std::vector<Counted> expected = elements;
        bool isSorted =
            std::is_sorted(elements.begin(), elements.end(), [](auto& a, auto& b) { return a.key < b.key; });
        // Sorted input, which includes sizes 0 and 1, is expected back untouched.
        if (!isSorted) ReferenceSort(expected, 0, size - 1);
        QuickSortHuge(std::span(elements), [](const Counted& a, const Counted& b) { return a.key - b.key; });
        ASSERT_EQ(elements, expected) << size;
    }
}

TEST(QuickSortHuge, NeverQuadratic) {
    constexpr int kCount = 20000;
    size_t comparisons = 0;
    auto compare = [&](int a, int b) {
        ++comparisons;
        return a < b ? -1 : a > b;
    };
    std::vector<int> ordered(kCount), reversed(kCount), twoValues(kCount);
    for (int i = 0; i < kCount; ++i) {
        ordered[size_t(i)] = i;
        reversed[size_t(i)] = kCount - i;
        twoValues[size_t(i)] = i % 2;
    }
    QuickSortHuge(std::span(ordered), compare);
    // One comparison per neighbouring pair is all that ordered input may cost, which leaves room
    // for a single check pass and no partitioning.
    EXPECT_EQ(comparisons, size_t{kCount - 1});
    for (std::vector<int>* elements : {&reversed, &twoValues}) {
        comparisons = 0;
        QuickSortHuge(std::span(*elements), compare);
        EXPECT_TRUE(std::is_sorted(elements->begin(), elements->end()));
        // The bound is 18 million, while comparing all pairs would take about 200 million; 15 is
        // the base-two logarithm of 20000, rounded up.
        EXPECT_LT(comparisons, size_t{kCount} * 15 * 60);
    }
    std::vector<int> wild(5000);  // a comparison that contradicts itself does no harm
    // The answers cycle through -1, 0 and 1 whatever the arguments are, so the sort cannot count
    // on a comparison to stop a scan at the ends. Returning at all is the whole test.
    QuickSortHuge(std::span(wild), [&](int, int) { return static_cast<int>(comparisons++ % 3) - 1; });
}

}  // namespace
}  // namespace player
