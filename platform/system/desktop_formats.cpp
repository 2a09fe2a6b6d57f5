#include "platform/system/desktop_formats.h"

#include <langinfo.h>
#include <locale.h>

#include <algorithm>
#include <functional>
#include <map>

#include "platform/system/clock.h"
#include "platform/system/codepage.h"

namespace platform {
namespace {

std::map<std::string, std::string, std::less<>> formats;

// What the desktop leaves open, or the code page lacks, stays as it is usual.
void Take(const char* key, const std::string& utf8) {
    std::string text = AnsiFromUtf8(utf8);
    if (!text.empty() && Utf8FromAnsi(text) == utf8) formats[key] = std::move(text);
}

// The picture of a date as WIN.INI has it, from the C library's "%d.%m.%Y"; empty when it can't be said.
std::string DatePicture(std::string_view format) {
    std::string picture;
    for (size_t at = 0; at < format.size(); ++at) {
        if (format[at] != '%') {
            picture += format[at];
            continue;
        }
        const bool isPlain = format.substr(at).starts_with("%-");
        at = std::min(format.find_first_not_of("%-EO", at), format.size() - 1);
        switch (format[at]) {
            case 'd': picture += isPlain ? "d" : "dd"; break;
            case 'e': picture += "d"; break;
            case 'm': picture += isPlain ? "M" : "MM"; break;
            case 'b':
            case 'B': picture += "MMM"; break;
            case 'y': picture += "yy"; break;
            case 'Y': picture += "yyyy"; break;
            case 'a':
            case 'A': picture += "ddd"; break;
            default: return {};
        }
    }
    return picture;
}

void TakeTimes(locale_t locale) {
    const std::string date = DatePicture(nl_langinfo_l(D_FMT, locale));
    // Where the month comes first, people write as the player does anyway.
    if (date.empty() || date.starts_with('M')) return;
    Take("sShortDate", date);
    // The names of days and months are English. A date with signs for year, month and day is as long as any.
    const bool hasSigns = std::ranges::any_of(date, [](char c) { return static_cast<uint8_t>(c) >= 0x80; });
    Take("sLongDate", hasSigns ? date : "dddd, d MMMM yyyy");

    const std::string_view time = nl_langinfo_l(T_FMT, locale);
    const bool hasAllHours = time.find_first_of("HkRT") != std::string_view::npos;
    Take("iTime", hasAllHours ? "1" : "0");
    Take("iTLzero", hasAllHours ? "1" : "0");
    Take("sTime", time.find(".%M") != std::string_view::npos ? "." : ":");
    Take("s1159", nl_langinfo_l(AM_STR, locale));
    Take("s2359", nl_langinfo_l(PM_STR, locale));
}

}  // namespace

void TakeDesktopFormats() {
    formats.clear();
    const locale_t locale =
        IsRehearsalClock() ? nullptr : newlocale(LC_NUMERIC_MASK | LC_TIME_MASK, "", nullptr);
    if (locale == nullptr) return;
    Take("sDecimal", nl_langinfo_l(RADIXCHAR, locale));
    const std::string thousands = nl_langinfo_l(THOUSEP, locale);
    Take("sThousand",
         thousands == "\u202F" ? "\u00A0" : thousands);  // code pages have one kind of fixed blank
    TakeTimes(locale);
    freelocale(locale);
}

std::string DesktopFormat(std::string_view key, std::string_view defaultValue) {
    const auto found = formats.find(key);
    return found != formats.end() ? found->second : std::string(defaultValue);
}

}  // namespace platform
