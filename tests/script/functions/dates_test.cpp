// Functions on dates.
#include <cstdlib>
#include <ctime>

#include "tests/script/expression_cases.h"

namespace player {
namespace {

// Day numbers must not depend on the local clock, so the same table runs in three zones. The
// arguments are day, month, year, and days past the end of a month run on: 31 February 1995
// becomes 3 March, 34760. A zero for day or month counts as 1. Results stay between 25568 and
// 49709, the limits for years too early or too late.
TEST(DateFunctions, DaysAreTheSameInEveryTimeZone) {
    const char* before = std::getenv("TZ");
    // Copied because setenv may replace the text to which getenv pointed. The null pointer itself
    // is still needed to tell an unset zone from an empty one.
    const std::string zoneBefore = before == nullptr ? "" : before;
    for (const char* zone : {"UTC", "America/New_York", "Asia/Tokyo"}) {
        setenv("TZ", zone, 1);
        tzset();
        ExpectValues({{"DateToNum(1, 1, 1970) ^ \" \" ^ DateToNum(31, 2, 95)", "25568 34760"},
                      {"DateToNum(1, 7, 1995) ^ \" \" ^ DateToNum(25, 12, 2024)", "34880 45650"},
                      {"DateToNum(0, 0, 2000)", "36525"},
                      {"DateToNum(1, 1, 69) ^ \" \" ^ DateToNum(1, 1, 1900)", "25568 25568"},
                      {"DateToNum(5, 2, 2036) ^ \" \" ^ DateToNum(6, 2, 2036)", "49709 49709"},
                      {"DateToNum(1, 12, 2036) ^ \" \" ^ DateToNum(1, 1, 999999)", "49709 49709"},
                      {"Year(0) ^ \" \" ^ Year(100000) ^ \" \" ^ Year(-1)", "1970 2036 2036"},
                      {"Day(34880) ^ \"/\" ^ Month(34880) ^ \"/\" ^ Year(34880)", "1/7/1995"},
                      {"DayName(25568) ^ \" \" ^ MonthName(34880)", "Thursday July"},
                      {"Date(0) ^ \" \" ^ FullDate(45650)", "1/1/70 Wednesday, December 25, 2024"}});
    }
    if (before == nullptr) {
        unsetenv("TZ");
    } else {
        setenv("TZ", zoneBefore.c_str(), 1);
    }
    tzset();
}

}  // namespace
}  // namespace player
