// Dates. A TimeStamp counts the seconds since 31 December 1899 00:00 by the local wall clock, without zones
// and summer time, in 32 bits (files and records hold 4 bytes; it wraps on 6 February 2036). The form of
// dates and times shown to the user comes from the section [intl] of WIN.INI.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace player {

using TimeStamp = uint32_t;

struct TimeParts {
    int year = 0;   // four digits
    int month = 1;  // from 1
    int day = 1;
    int hour = 0;
    int minute = 0;
    int second = 0;
    int weekday = 0;  // Sunday is 0
};

TimeStamp CurrentTimeStamp();
TimeParts SplitTimeStamp(TimeStamp stamp);
// At 00:00. Days and months outside the calendar run on into the next ones (31 February is 3 March).
TimeStamp DateToTimeStamp(int day, int month, int year);
int DatePart(TimeStamp stamp, int part);  // 0 day, 1 month, 2 year; other parts give 0

std::string FormatShortDate(TimeStamp stamp);  // M/d/yy unless set otherwise
std::string FormatLongDate(TimeStamp stamp);   // dddd, MMMM d, yyyy
std::string FormatDate(TimeStamp stamp, std::string_view picture);
std::string FormatTime(TimeStamp stamp, bool withSeconds);
std::string GetDateNameText(TimeStamp stamp, int which);  // 0 name of the weekday, 1 of the month

}  // namespace player
