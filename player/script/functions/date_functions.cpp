// Dates as numbers of days since 31 December 1899. They reach from 1 January 1970 to 5 February 2036; other dates
// become the nearest of these.
#include <algorithm>

#include "player/core/time_stamp.h"
#include "player/script/language/function_table.h"
#include "player/script/functions/functions.h"

namespace player {

namespace {

constexpr uint32_t kSecondsPerDay = 86400;
constexpr int32_t kFirstDay = 25568;
constexpr int32_t kLastDay = 49709;

TimeStamp StampOf(const CallArguments& arguments) {
    int32_t day = arguments.Integer(0);
    if (day < 0) day = kLastDay;
    return static_cast<uint32_t>(std::clamp(day, kFirstDay, kLastDay)) * kSecondsPerDay;
}

ScriptValue DateToNum(const CallArguments& arguments) {
    int32_t day = std::clamp(arguments.Integer(0), 1, 31);
    int32_t month = std::clamp(arguments.Integer(1), 1, 12);
    int32_t year = arguments.Integer(2);
    if (year >= 70 && year <= 99) year += 1900;
    if (year < 1970) return kFirstDay;
    bool isTooLate = year > 2036 || (year == 2036 && (month > 2 || (month == 2 && day > 5)));
    return isTooLate ? kLastDay : static_cast<int32_t>(DateToTimeStamp(day, month, year) / kSecondsPerDay);
}

// Each row: a function and its answer for the stamp of a day.
#define DATE_FUNCTION(name, expression)                                       \
    {                                                                         \
        FunctionId(name), [](const CallArguments& arguments) -> ScriptValue { \
            TimeStamp stamp = StampOf(arguments);                             \
            return expression;                                                \
        }                                                                     \
    }

constexpr FunctionHandler kHandlers[] = {
    DATE_FUNCTION("Date", FormatShortDate(stamp)),
    DATE_FUNCTION("FullDate", FormatLongDate(stamp)),
    DATE_FUNCTION("Day", DatePart(stamp, 0)),
    DATE_FUNCTION("Month", DatePart(stamp, 1)),
    DATE_FUNCTION("Year", DatePart(stamp, 2)),
    DATE_FUNCTION("DayName", GetDateNameText(stamp, 0)),
    DATE_FUNCTION("MonthName", GetDateNameText(stamp, 1)),
    {FunctionId("DateToNum"), DateToNum},
};

#undef DATE_FUNCTION

}  // namespace

void StartDateFunctions() { SetFunctionHandlers(kHandlers); }

}  // namespace player
