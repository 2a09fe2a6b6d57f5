/*
 * Draws shapes on a sheet and checks which pixels changed, then probes the hit tests and symbols
 * with points near their edges. Row strings hold one colour letter per pixel. The hit tests do not
 * compare a bare point but a small box around it, so a near miss still counts. Sizes and positions
 * are chosen so that expected bounds can be worked out by hand.
 */
#include <gtest/gtest.h>

#include "player/display/drawing/draw_style.h"
#include "player/display/drawing/hit_tests.h"
#include "player/display/drawing/symbols.h"
#include "tests/display/sheet.h"

namespace player {
namespace {

using platform::kBlack;
using platform::kWhite;

TEST(Primitives, OutlinesOfAnyWidthStayInsideTheirRectangle) {
    for (int16_t pen : {0, 1, 2, 3, 4, 7}) {
        Sheet sheet;
        DrawRectangleObject(sheet.canvas, {.fillForeground = kRed, .penWidth = pen, .penHeight = pen},
                            {10, 20, 40, 50}, kWhite);
        // The outline grows inwards, so the fill is what remains after an inset by the pen. The
        // sum of 900, the area of 30 by 30, shows that nothing was painted outside or left bare.
        EXPECT_EQ(sheet.BoundsOf(kRed), Rect(10, 20, 40, 50).Inset(pen, pen)) << pen;
        EXPECT_EQ(sheet.Count(kBlack) + sheet.Count(kRed), 900) << pen;
    }
}

TEST(Primitives, InkModesCombineAPatternWithTheGround) {
    const struct {
        InkMode mode;
        Color back;
        const char* row;
    } cases[] = {
        {InkMode::kOpaque, kWhite, "kwrrwwrk"},      {InkMode::kMatted, kBlack, "kkrrkkrk"},
        {InkMode::kTransparent, kWhite, "kbrrbbrk"}, {InkMode::kTransparent, kGreen, "kgrrggrk"},
        {InkMode::kInverse, kWhite, "ybyybbyy"},     {InkMode::kErase, kWhite, "gbggbbgg"},
    };
    for (const auto& [mode, back, row] : cases) {
        Sheet sheet(kBlue);
        DrawStyle style = {.mode = mode, .fillForeground = kRed, .fillBackground = back};
        style.fillPattern.fill(0xCC);
        DrawRectangleObject(sheet.canvas, style, {0, 0, 8, 8}, kGreen);
        EXPECT_EQ(sheet.Row(3, 8), row) << static_cast<int>(mode);
        // Drawing must put the canvas state back, or the ink mode would leak into whatever is
        // drawn next.
        EXPECT_EQ(sheet.canvas.state.drawMode, platform::DrawMode::kCopy);
        EXPECT_EQ(sheet.canvas.state.textColor, kBlack);
    }
}

TEST(Primitives, LinesCoverTheirPenAtBothEnds) {
    for (int16_t pen : {1, 2, 5}) {
        // The ends cover level, upright and slanted lines, to the right as well as to the left of
        // the start.
        for (Point end : {Point(80, 50), Point(50, 10), Point(80, 70), Point(20, 60), Point(70, 5)}) {
            Sheet sheet;
            DrawLineObject(sheet.canvas, {.penWidth = pen, .penHeight = pen}, {50, 50}, end, kWhite);
            // The computed bounds must match the painted pixels exactly: too small would leave
            // traces when redrawing, too large would repaint more than needed.
            EXPECT_EQ(sheet.BoundsOf(kBlack), LineObjectBounds({50, 50}, end, pen, false))
                << pen << ' ' << end.x;
        }
    }
    Sheet sheet;
    DrawLineObject(sheet.canvas, {.penWidth = 0}, {5, 5}, {50, 50}, kWhite);
    EXPECT_EQ(sheet.Count(kBlack), 0);
}

TEST(Primitives, ArrowheadsNeedRoom) {
    // The line is 15 pixels long, enough for one head but not for two, and then neither is drawn.
    for (auto [ends, drawn] : {std::pair(kArrowsAtBoth, false), {kArrowAtStart, true}, {kArrowAtEnd, true}}) {
        Sheet sheet;
        DrawLineObject(sheet.canvas, {.lineEnds = ends}, {20, 50}, {35, 50}, kWhite);
        const Rect bounds = sheet.BoundsOf(kBlack);
        EXPECT_EQ(bounds.height() > 1, drawn);
        // An intersection equal to the painted bounds means that they lie wholly inside the
        // computed ones.
        EXPECT_EQ(Intersect(bounds, LineObjectBounds({20, 50}, {35, 50}, 1, true)), bounds);
    }
}

TEST(Primitives, APolygonIsClosedOnlyByItsOwnPoints) {
    const Point points[] = {{10, 10}, {60, 10}, {60, 60}, {10, 60}, {10, 10}};
    // Four points leave the left side without an outline, though the area is still filled up to
    // it; the fifth point repeats the first and so draws that side.
    for (size_t count : {4, 5}) {
        Sheet sheet;
        DrawPolygonObject(sheet.canvas, {.fillForeground = kRed}, std::span(points, count), kWhite);
        EXPECT_EQ(sheet.surface.ColorAt(30, 30), kRed);
        EXPECT_EQ(sheet.surface.ColorAt(10, 30), count == 5 ? kBlack : kRed);
    }
}

TEST(HitTests, RectanglesAreHitNearTheirFrame) {
    for (int x = 0; x < 120; ++x) {
        const Rect box = HitBoxAround({x, 60});
        // Hits reach from two pixels outside an edge to two inside. Filled, everything in between
        // counts too; unfilled, the range 13..107 is a miss.
        const bool near = x >= 8 && x <= 112;
        EXPECT_EQ(HitRectFrame(box, {10, 10, 110, 110}, {1, 1}, true), near) << x;
        EXPECT_EQ(HitRectFrame(box, {10, 10, 110, 110}, {1, 1}, false), near && (x < 13 || x > 107)) << x;
    }
}

// At this size, fourth powers of the radius pass the signed 32-bit range: 252 to the fourth is
// 4032758016. The corner points lie within or near the bounding rectangle but outside the curve,
// and must not be hit.
TEST(HitTests, LargeEllipses) {
    auto hit = [](Point at, int side, bool filled) {
        return HitEllipse(HitBoxAround(at), {0, 0, side, side}, {1, 1}, filled);
    };
    EXPECT_TRUE(hit({300, 252}, 504, true));
    EXPECT_FALSE(hit({300, 252}, 504, false));
    EXPECT_TRUE(hit({503, 252}, 504, false));
    EXPECT_FALSE(hit({0, 0}, 504, true));
    EXPECT_FALSE(hit({0, 0}, 440, true));
    EXPECT_FALSE(hit({452, 452}, 392, true));
}

TEST(HitTests, SegmentsFlatAndSteepFromTheirFirstPointOn) {
    const struct {
        Point at;
        bool hit;
    } cases[] = {{{10, 10}, true},  {{60, 33}, true},  {{110, 50}, true},
                 {{60, 36}, false}, {{10, 16}, false}, {{120, 54}, false}};
    for (const auto& [at, hit] : cases) {
        EXPECT_EQ(HitSegment(HitBoxAround(at), {10, 10}, {110, 50}, {1, 1}), hit) << at.x;
        EXPECT_EQ(HitSegment(HitBoxAround(at), {110, 50}, {10, 10}, {1, 1}), hit) << at.x;
        // Swapping x and y turns the flat segment into a steep one with the same expected answers.
        EXPECT_EQ(HitSegment(HitBoxAround({at.y, at.x}), {10, 10}, {50, 110}, {1, 1}), hit) << at.x;
    }
}

TEST(HitTests, Polygons) {
    const Point diamond[] = {{100, 10}, {190, 100}, {100, 190}, {10, 100}};
    auto hit = [&](Point at, bool closed) {
        return HitPolygon(HitBoxAround(at), diamond, {10, 10, 190, 190}, {1, 1}, closed);
    };
    // A horizontal ray from here passes through a corner, where two edges meet; counting both
    // would make the inside look like the outside.
    EXPECT_TRUE(hit({100, 100}, true));  // level with two corners
    // An open polygon has no inside, so just its edges can be hit.
    EXPECT_FALSE(hit({100, 100}, false));
    // A ray at this height touches the tip without entering the shape, so it must not count as one
    // crossing.
    EXPECT_FALSE(hit({30, 10}, true));  // level with a tip
    EXPECT_FALSE(hit({30, 190}, true));
    EXPECT_TRUE(hit({145, 55}, false));
    EXPECT_FALSE(hit({55, 55}, false));  // the edge that would close it
}

TEST(Symbols, MarksAreDrawnAroundTheirAnchorInTheGivenColor) {
    Sheet sheet(kBlue);
    DrawSymbolColored(sheet.canvas, MarkSymbol::kUnmatchedMark, kRed, {50, 50});
    EXPECT_EQ(sheet.BoundsOf(kRed), Rect(44, 44, 56, 56));
    EXPECT_EQ(sheet.surface.ColorAt(50, 50), kWhite);

    Sheet clock(kBlue);
    DrawSymbolColored(clock.canvas, MarkSymbol::kClock, kRed, {50, 50});
    EXPECT_EQ(clock.BoundsOf(kRed), Rect(34, 34, 66, 66));
    // The corner of the clock's square keeps the ground colour, so the symbol is drawn through a
    // mask and not as a full block.
    EXPECT_EQ(clock.surface.ColorAt(34, 65), kBlue);
}

TEST(Symbols, AllThatThePlayerNamesAreThere) {
    for (int id = 215; id <= 223; ++id) EXPECT_EQ(GetSymbolSize(id), platform::Size(24, 88)) << id;
    for (int id = 551; id <= 554; ++id) EXPECT_GT(GetSymbolSize(id).width, 0) << id;
    Sheet sheet;
    // An unknown number must leave the sheet untouched and report an empty size.
    BlitSymbolMasked(sheet.canvas, 999, {}, SymbolMode::kCopy);
    EXPECT_EQ(GetSymbolSize(999), platform::Size());
    EXPECT_TRUE(sheet == Sheet());
}

}  // namespace
}  // namespace player
