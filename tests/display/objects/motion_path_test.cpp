/*
 * Builds paths from a few vertices and compares points, lengths and fractions with values worked
 * out by geometry. A fraction is turned into a point and the point back into a place, which pairs
 * a point with its segment number; that number is handed to the next search. The last test sends
 * random bytes through the same calls.
 */
#include "player/display/objects/motion_path.h"

#include <gtest/gtest.h>

#include <random>

namespace player {
namespace {

MotionPath PathThrough(std::initializer_list<PathVertex> vertices) { return MotionPath(std::span(vertices)); }

TEST(MotionPath, BendsThroughSmoothPointsOnly) {
    MotionPath bent = PathThrough({{{0, 0}}, {{100, 100}, true}, {{200, 0}}});
    EXPECT_EQ(bent.points()[0].radius, 99);
    // The circle through the three points has its centre at (100, 0). With a radius of 99 a
    // quarter turn is 155.5 long, so each half of the path counts 156.
    EXPECT_EQ(bent.length(), 156 + 156);
    EXPECT_LE(SquaredDistance(bent.PathPointAtFraction(kFixedOne / 4), {29, 70}), 2);
    EXPECT_LE(SquaredDistance(bent.PathPointAtFraction(kFixedOne / 2), {100, 100}), 2);
    EXPECT_EQ(bent.PathPointAtFraction(0), Point(0, 0));
    EXPECT_EQ(bent.PathPointAtFraction(2 * kFixedOne), Point(200, 0));
    EXPECT_EQ(MotionPath(bent.Stored()).Stored(), bent.Stored());

    MotionPath cornered = PathThrough({{{0, 0}}, {{100, 100}}, {{200, 0}}});
    EXPECT_EQ(cornered.PathPointAtFraction(kFixedOne / 4), Point(50, 50));
    // Half of this path is one whole segment, so -1/2 prolongs the first segment backwards by its
    // own length. The bent path above stops at its last point instead.
    EXPECT_EQ(cornered.PathPointAtFraction(-kFixedOne / 2), Point(-100, -100));
    EXPECT_TRUE(PathThrough({{{0, 0}}, {{50, 1}, true}, {{100, 0}}}).points()[0].straight);
}

// The first arc goes more than half way round.
TEST(MotionPath, FindsTheFractionOfEachOfItsPoints) {
    MotionPath path =
        PathThrough({{{100, 100}}, {{200, 100}, true}, {{110, 60}, true}, {{20, 70}}, {{20, 300}}});
    PathPlace place = {path.points()[0].point, 1};
    for (Fixed fraction = 0; fraction <= kFixedOne; fraction += kFixedOne / 64) {
        place = path.PathPositionToPoint(path.PathPointAtFraction(fraction), place.segment);
        EXPECT_NEAR(path.PathFractionAt(place), fraction, kFixedOne / 100) << fraction;
    }
}

TEST(MotionPath, DraggingStaysOnItsOwnBend) {
    MotionPath u = PathThrough({{{0, 0}}, {{0, 100}}, {{40, 100}}, {{40, 0}}});
    EXPECT_EQ(u.NearestPathPoint({35, 20}).point, Point(40, 20));
    // The right leg is 5 pixels away and the left one 35, yet a search given segment 1 keeps to
    // the left leg.
    EXPECT_EQ(u.PathPositionToPoint({35, 20}, 1).point, Point(0, 20));
    EXPECT_EQ(u.PathPositionToPoint({-30, 130}, 1).point, Point(0, 100));
    EXPECT_EQ(u.PathPositionToPoint({45, -50}, 3).point, Point(40, 0));
}

TEST(MotionPath, AnyBytesAreAPath) {
    std::mt19937 random(1);
    for (size_t size = 0; size < 400; ++size) {
        Bytes bytes(size);
        for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(random() % 3 == 0 ? 0 : random());
        MotionPath path(bytes);
        Point point = path.PathPointAtFraction(static_cast<Fixed>(random()));
        PathPlace place = path.PathPositionToPoint(point, path.NearestPathPoint(point).segment);
        // A vertex takes 32 bytes, so 100 bytes hold 3 vertices and 2 segments. With fewer than
        // two vertices the segment may still be 1.
        EXPECT_LE(place.segment, std::max<int>(1, static_cast<int>(size / 32) - 1));
        path.PathFractionAt(place);
    }
}

}  // namespace
}  // namespace player
