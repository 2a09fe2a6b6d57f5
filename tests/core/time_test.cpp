/*
 * Checks date stamps, timers and the stopwatch. A stamp counts seconds in 32 unsigned bits from 31
 * December 1899, so whole days are multiples of 86400. The timer tests run on a rehearsal clock
 * that they advance themselves; it is started once for the suite and keeps its position from one
 * test to the next, so a test may rely on differences but not on absolute readings.
 */
#include <gtest/gtest.h>

#include "platform/system/clock.h"
#include "player/core/time_stamp.h"
#include "player/core/timers.h"

namespace player {
namespace {

constexpr uint32_t kDay = 86400;

TEST(TimeStamp, Days) {
    EXPECT_EQ(DateToTimeStamp(1, 7, 2024), 45473 * kDay);
    // February 1995 has 28 days, so day 31 lands on 3 March.
    EXPECT_EQ(DateToTimeStamp(31, 2, 1995), 34760 * kDay);  // runs on into March
    EXPECT_EQ(DateToTimeStamp(29, 2, 2000), 36584 * kDay);
    EXPECT_EQ(DateToTimeStamp(1, 13, 1999), DateToTimeStamp(1, 1, 2000));
    EXPECT_EQ(DateToTimeStamp(31, 12, 1899), 0u);
    DateToTimeStamp(INT32_MAX, INT32_MIN, INT32_MAX);  // gives something and no trap
    // The largest stamp is 49710 whole days and a remainder, which makes 6 February 2036 the last
    // date that can be held.
    TimeParts last = SplitTimeStamp(0xFFFFFFFF);
    EXPECT_EQ(last.year, 2036);
    EXPECT_EQ(last.month, 2);
    EXPECT_EQ(last.day, 6);
    EXPECT_EQ(DatePart(36584 * kDay, 0), 29);
    EXPECT_EQ(DatePart(36584 * kDay, 1), 2);
    EXPECT_EQ(DatePart(36584 * kDay, 2), 2000);
    // Selectors 0, 1 and 2 give day, month and year; another one gives 0.
    EXPECT_EQ(DatePart(36584 * kDay, 3), 0);
}

TEST(TimeStamp, Pictures) {
    const TimeStamp leapDay = 36584 * kDay;
    // Quotes of either kind enclose literal text, and an unclosed one runs to the end. A single y
    // prints the full year, and letters without a meaning are copied.
    for (auto [picture, text] : {std::pair("M/d/yy", "2/29/00"),
                                 {"dddd, MMMM d, yyyy", "Tuesday, February 29, 2000"},
                                 {"dd' of 'MMM yyyy", "29 of Feb 2000"},
                                 {"MM\"M\"ddd y", "02MTue 2000"},
                                 {"d'open", "29open"},
                                 {"GWn", "GWn"}}) {
        EXPECT_EQ(FormatDate(leapDay, picture), text) << picture;
    }
    EXPECT_EQ(GetDateNameText(25568 * kDay, 0), "Thursday");
    EXPECT_EQ(GetDateNameText(25568 * kDay, 1), "January");
    EXPECT_EQ(GetDateNameText(0, 2), "");
}

// Every reading moves the made-up clock a little, so times are compared with some room.
class Timers : public testing::Test {
 protected:
    // The start is 4096 steps before the 32-bit wrap, so readings on both sides of it get
    // subtracted.
    static void SetUpTestSuite() { platform::StartRehearsalClock(0xFFFFF000); }  // wraps on the way
    static void ExpectNear(uint32_t actual, uint32_t expected) {
        // The subtraction is unsigned, so a reading below the expected one becomes huge and fails
        // too.
        EXPECT_LE(actual - expected, 50u) << actual;
    }
    TimerRecord timer;
};

// The hold and the two pauses are separate reasons to stand still, and time counts when none is
// set. After the first 3000, at least one is in force at each advance until kResumeFirst, so the
// three advances of 2000 add nothing.
TEST_F(Timers, StandStillWhileHeldOrPaused) {
    TimerControl(timer, TimerOperation::kStart);
    platform::AdvanceRehearsalClock(3000);
    TimerControl(timer, TimerOperation::kHold);
    platform::AdvanceRehearsalClock(2000);
    ExpectNear(TimerElapsed(timer), 3000);
    TimerControl(timer, TimerOperation::kPauseSecond);
    TimerControl(timer, TimerOperation::kRelease);
    platform::AdvanceRehearsalClock(2000);
    TimerControl(timer, TimerOperation::kPauseFirst);
    TimerControl(timer, TimerOperation::kResumeSecond);
    platform::AdvanceRehearsalClock(2000);
    ExpectNear(TimerElapsed(timer), 3000);

    uint8_t stored[kTimerRecordSize];
    // Stored while paused, so the record must carry both the elapsed time and the pause for the
    // final 3500 to come out.
    WriteTimerRecord(timer, stored);
    timer = ReadTimerRecord(stored);
    TimerControl(timer, TimerOperation::kResumeFirst);
    TimerControl(timer, TimerOperation::kSetMark);
    platform::AdvanceRehearsalClock(500);
    ExpectNear(TimerElapsed(timer), 3500);
}

TEST_F(Timers, Progress) {
    // A held timer does not move between calls, which allows exact comparisons here.
    timer = {.held = true};
    TimerSetElapsed(timer, 2500);
    int32_t value = 0;
    // With no limit on rounds, 2500 is halfway through the third round of 1000, hence 50 of 100
    // and not finished. With two rounds the end was passed at 2000.
    EXPECT_FALSE(TimerProgress(timer, 1000, 100, 0, value));
    EXPECT_EQ(value, 50);
    EXPECT_TRUE(TimerProgress(timer, 1000, 100, 2, value));
    // A zero duration gives the full value without reporting an end, and avoids a division by
    // zero.
    EXPECT_FALSE(TimerProgress(timer, 0, 100, 2, value));
    EXPECT_EQ(value, 100);
    EXPECT_EQ(TimerElapsedScaled(timer, 5000), kFixedOne / 2);
    EXPECT_EQ(TimerElapsedScaled(timer, 0), kFixedOne);
}

TEST_F(Timers, StopwatchPassesTheWrap) {
    Stopwatch watch;
    watch.Start();
    platform::AdvanceRehearsalClock(3000000000);
    // This reading is needed: each advance alone is shorter than the 32-bit range of 4294967296,
    // but both together are not, and without it one whole wrap would be missing from the total.
    watch.Read();
    platform::AdvanceRehearsalClock(3000000000);
    EXPECT_LE(watch.Read() - 6000000000, 50u);
}

}  // namespace
}  // namespace player
