/*
 * Converts between a 32-bit count of seconds and calendar dates, and writes dates and times in the
 * form the user has set. SplitTimeStamp feeds DatePart and the formatting routines, and
 * DateToTimeStamp goes the other way. FormatDate takes a picture apart into runs of one letter and
 * asks DateField for the text of each run. Names come from the string table; the user's pictures,
 * separators and day halves come through IntlValue.
 */
#include "player/core/time_stamp.h"

#include <algorithm>
#include <chrono>
#include <optional>

#include "platform/system/clock.h"
#include "platform/system/profile.h"
#include "player/core/format.h"
#include "player/core/resources.h"
#include "player/core/str.h"

namespace player {

namespace {

using std::chrono::days;
using std::chrono::sys_days;
using std::chrono::year_month_day;

constexpr sys_days kFirstDay = std::chrono::December / 31 / 1899;
constexpr int64_t kSecondsPerDay = 86400;
// The day count of kFirstDay is negative, hence the minus: 25568 days, or 2209075200 seconds, lead
// from there to 1970.
constexpr int64_t kStampOf1970 = -kFirstDay.time_since_epoch().count() * kSecondsPerDay;
constexpr int kJapaneseEraStart = 1988;

// Bases in the string table.
constexpr int kShortWeekdays = 16;
constexpr int kJapaneseShortWeekdays = 23;
constexpr int kShortMonths = 32;
constexpr int kEraName = 44;
constexpr int kMonths = 1184;
constexpr int kWeekdays = 1200;
constexpr int kJapaneseWeekdays = 1207;

std::string IntlValue(std::string_view key, std::string_view defaultValue) {
    return platform::ReadWinIni("intl", key, defaultValue);
}

// What `run` times the letter stands for; nothing for letters that mean themselves.
std::optional<std::string> DateField(const TimeParts& parts, char letter, size_t run) {
    const char* number = run == 1 ? "%d" : "%02d";
    switch (letter) {
        case 'M':
            // Months count from 1 and their names from 0, hence the 1 taken off; weekdays already
            // start at 0. Three letters give the short name, more give the full one.
            if (run > 2) return LoadResString(parts.month - 1, run == 3 ? kShortMonths : kMonths);
            return FormatString(number, parts.month);
        case 'd':
            if (run > 2) return LoadResString(parts.weekday, run == 3 ? kShortWeekdays : kWeekdays);
            return FormatString(number, parts.day);
        case 'y': return run == 2 ? FormatString("%02d", parts.year % 100) : FormatString("%d", parts.year);
        default: break;
    }
    // The letters below hang on the language alone, not on JapaneseRules, so a Japanese code page
    // with another language prints them as they stand.
    if (GetStrSettings().language != 'J') return std::nullopt;
    switch (letter) {
        case 'G': return LoadResString(kEraName);
        case 'W': return LoadResString(parts.weekday, run == 2 ? kJapaneseWeekdays : kJapaneseShortWeekdays);
        case 'n': return FormatString(number, parts.year - kJapaneseEraStart);
        default: return std::nullopt;
    }
}

}  // namespace

TimeStamp CurrentTimeStamp() { return static_cast<TimeStamp>(platform::LocalWallClock() + kStampOf1970); }

TimeParts SplitTimeStamp(TimeStamp stamp) {
    // Whole days and the rest of a day are split first: 90061 is one day and 3661 seconds, so 1
    // January 1900, 01:01:01, a Monday.
    sys_days day = kFirstDay + days(stamp / kSecondsPerDay);
    year_month_day date(day);
    int second = static_cast<int>(stamp % kSecondsPerDay);
    return {.year = static_cast<int>(date.year()),
            .month = static_cast<int>(static_cast<unsigned>(date.month())),
            .day = static_cast<int>(static_cast<unsigned>(date.day())),
            .hour = second / 3600,
            .minute = second / 60 % 60,
            .second = second % 60,
            .weekday = static_cast<int>(std::chrono::weekday(day).c_encoding())};
}

TimeStamp DateToTimeStamp(int day, int month, int year) {
    // Wild years give some stamp, but within what the calendar can count.
    int64_t months = int64_t{year} * 12 + month - 1;
    // Counting in months carries a month outside 1 to 12 into the year: month 13 of 1999 is 24000,
    // January 2000. The bounds keep the year within what std::chrono::year can hold.
    months = std::clamp<int64_t>(months, 0, 30000 * 12);
    std::chrono::year wholeYear(static_cast<int>(months / 12));
    std::chrono::month wholeMonth(static_cast<unsigned>(months % 12 + 1));
    // The day is added as a plain number, not checked against the month, so day 0 is the last day
    // of the month before.
    int64_t days = (sys_days(wholeYear / wholeMonth / 1) - kFirstDay).count() + int64_t{day} - 1;
    return static_cast<TimeStamp>(days * kSecondsPerDay);
}

int DatePart(TimeStamp stamp, int part) {
    TimeParts parts = SplitTimeStamp(stamp);
    switch (part) {
        case 0: return parts.day;
        case 1: return parts.month;
        case 2: return parts.year;
        default: return 0;
    }
}

std::string FormatShortDate(TimeStamp stamp) { return FormatDate(stamp, IntlValue("sShortDate", "M/d/yy")); }

std::string FormatLongDate(TimeStamp stamp) {
    return FormatDate(stamp, IntlValue("sLongDate", "dddd, MMMM d, yyyy"));
}

std::string FormatDate(TimeStamp stamp, std::string_view picture) {
    TimeParts parts = SplitTimeStamp(stamp);
    std::string text;
    while (!picture.empty()) {
        char letter = picture[0];
        if (letter == '\'' || letter == '"') {
            picture.remove_prefix(1);
            // A quoted part is copied without its quotes; if the closing one is missing, it runs
            // to the end of the picture.
            size_t end = std::min(picture.find(letter), picture.size());
            text.append(picture.substr(0, end));
            picture.remove_prefix(std::min(end + 1, picture.size()));
            continue;
        }
        // The run is at least 1 long, so the loop moves on each time. A run without a field, such
        // as a comma, is copied as it is.
        size_t run = std::min(picture.find_first_not_of(letter), picture.size());
        std::optional<std::string> field = DateField(parts, letter, run);
        text.append(field ? *field : picture.substr(0, run));
        picture.remove_prefix(run);
    }
    return text;
}

std::string FormatTime(TimeStamp stamp, bool withSeconds) {
    TimeParts parts = SplitTimeStamp(stamp);
    std::string separator = IntlValue("sTime", ":");
    std::string seconds = withSeconds ? FormatString("%s%02d", separator, parts.second) : "";
    std::string suffix;
    int hour = parts.hour;
    if (StrScanNumber(IntlValue("iTime", "0")) == 0) {
        suffix = " " + (hour < 12 ? IntlValue("s1159", "AM") : IntlValue("s2359", "PM"));
        // Turns 0 and 12 into 12, and 13 into 1. The suffix is chosen before this, as it needs the
        // hour out of 24.
        hour = (hour + 11) % 12 + 1;
    }
    bool hasLeadingZero = StrScanNumber(IntlValue("iTLzero", "0")) != 0;
    return FormatString(hasLeadingZero ? "%02d%s%02d%s%s" : "%d%s%02d%s%s", hour, separator, parts.minute,
                        seconds, suffix);
}

std::string GetDateNameText(TimeStamp stamp, int which) {
    TimeParts parts = SplitTimeStamp(stamp);
    if (which == 0) return LoadResString(parts.weekday, kWeekdays);
    if (which == 1) return LoadResString(parts.month - 1, kMonths);
    return {};
}

}  // namespace player
