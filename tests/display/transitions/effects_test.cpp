/*
 * Runs each transition effect from a red picture onto a blue window and checks that the target
 * rectangle ends up fully red with nothing changed around it. A second test gives the effects two
 * seconds and measures how long they take.
 */
#include "player/display/transitions/effects.h"

#include "tests/display/sheet.h"
#include "tests/platform/window_fixture.h"

namespace player {
namespace {

using platform::Rect;
using Effects = platform::WindowTest;

constexpr int kKinds[] = {6, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20};

TEST_F(Effects, RevealTheRectangleAndNothingElse) {
    Sheet picture(kRed, 220);
    for (Rect rect : {Rect(5, 7, 133, 93), Rect(3, 2, 40, 202), Rect(9, 9, 10, 10), Rect(1, 1, 96, 96)}) {
        for (int kind : kKinds) {
            // The chunks run from one pixel to 300, more than the sheet's 220, so some do not
            // divide the rectangle and some exceed it.
            for (int chunk : {1, 2, 3, 4, 7, 32, 63, 128, 300}) {
                Sheet window(kBlue, 220);
                ASSERT_TRUE(RunEffect(kind, {window.canvas, picture.canvas, rect, chunk, 0}));
                ASSERT_EQ(window.Count(kRed), rect.width() * rect.height()) << kind << " " << chunk;
                // The count alone would miss pixels drawn in the wrong place; the bounds rule that
                // out.
                ASSERT_EQ(window.BoundsOf(kRed), rect) << kind << " " << chunk;
            }
        }
    }
}

TEST_F(Effects, TakeTheirTime) {
    Sheet picture(kRed), window;
    for (int kind : kKinds) {
        uint32_t start = platform::ClockMs();
        RunEffect(kind, {window.canvas, picture.canvas, {0, 0, 100, 90}, 32, 2000});
        EXPECT_NEAR(platform::ClockMs() - start, 2000, 20) << kind;
    }
    EXPECT_FALSE(RunEffect(7, {window.canvas, picture.canvas, {0, 0, 100, 90}, 32, 2000}));
}

}  // namespace
}  // namespace player
