// Dates as numbers of days since 31 December 1899. They reach from 1 January 1970 to 5 February 2036; other dates
// become the nearest of these.
#include <algorithm>

#include "player/core/time_stamp.h"
#include "player/script/functions/functions.h"
#include "player/script/language/function_table.h"

namespace player {

namespace {

constexpr uint32_t kSecondsPerDay = 86400;
// 1 January 1970, counted with 1 January 1900 as day 1.
constexpr int32_t kFirstDay = 25568;
// The last day that fits whole into 32 bits of seconds: 2^32 / 86400 is about 49710.27, so day
// 49710 would overflow before its end.
constexpr int32_t kLastDay = 49709;

TimeStamp StampOf(const CallArguments& arguments) {
    int32_t day = arguments.Integer(0);
    // A negative number counts as too late, not too early: -1 gives day 49709, while 0 is raised
    // to 25568.
    if (day < 0) day = kLastDay;
    return static_cast<uint32_t>(std::clamp(day, kFirstDay, kLastDay)) * kSecondsPerDay;
}

ScriptValue DateToNum(const CallArguments& arguments) {
    int32_t day = std::clamp(arguments.Integer(0), 1, 31);
    int32_t month = std::clamp(arguments.Integer(1), 1, 12);
    int32_t year = arguments.Integer(2);
    // Only 70 to 99 are short years: 99 becomes 1999, but 36 stays 36 and so gives the first day.
    if (year >= 70 && year <= 99) year += 1900;
    if (year < 1970) return kFirstDay;
    // Tested before the conversion, since the seconds of a later date would not fit into the time
    // stamp.
    bool isTooLate = year > 2036 || (year == 2036 && (month > 2 || (month == 2 && day > 5)));
    return isTooLate ? kLastDay : static_cast<int32_t>(DateToTimeStamp(day, month, year) / kSecondsPerDay);
}

constexpr FunctionHandler kHandlers[] = {
    FUNCTION_ROW("Date", FormatShortDate(StampOf(arguments))),
    FUNCTION_ROW("FullDate", FormatLongDate(StampOf(arguments))),
    FUNCTION_ROW("Day", DatePart(StampOf(arguments), 0)),
    FUNCTION_ROW("Month", DatePart(StampOf(arguments), 1)),
    FUNCTION_ROW("Year", DatePart(StampOf(arguments), 2)),
    FUNCTION_ROW("DayName", GetDateNameText(StampOf(arguments), 0)),
    FUNCTION_ROW("MonthName", GetDateNameText(StampOf(arguments), 1)),
    {FunctionId("DateToNum"), DateToNum},
};

}  // namespace

void StartDateFunctions() { SetFunctionHandlers(kHandlers); }

}  // namespace player
