#include "platform/system/clock.h"

#include <gtest/gtest.h>

using namespace platform;

static void MoveByReadingAndSleeping() {
    StartRehearsalClock(0xFFFFFFF0);  // about to wrap
    uint32_t start = ClockMs();
    int64_t day = LocalWallClock();

    int readings = 0;
    while (!IsDue(ClockMs(), start + 50)) ASSERT_LT(++readings, 1000);

    uint32_t before = ClockMs();
    Sleep(3000);
    EXPECT_NEAR(ClockMs() - before, 3000, 1);
    EXPECT_EQ(LocalWallClock(), day + 3);
}

// In a process of its own, since nothing stops that clock.
TEST(RehearsalClock, MovesByReadingAndSleepingOnly) {
    EXPECT_EXIT((MoveByReadingAndSleeping(), std::exit(testing::Test::HasFailure())),
                testing::ExitedWithCode(0), "");
}
