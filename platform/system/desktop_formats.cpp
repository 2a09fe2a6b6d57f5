#include "platform/system/desktop_formats.h"

#include <langinfo.h>
#include <locale.h>

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <map>
#include <utility>

#include "platform/system/clock.h"
#include "platform/system/codepage.h"

namespace platform {
namespace {

// By language, and by country where that matters. All others have the usual code page.
constexpr std::pair<std::string_view, const char*> kCodePages[] = {
    {"pl", "1250"}, {"cs", "1250"}, {"sk", "1250"}, {"hu", "1250"},   {"sl", "1250"},
    {"hr", "1250"}, {"bs", "1250"}, {"ro", "1250"}, {"sq", "1250"},   {"ru", "1251"},
    {"uk", "1251"}, {"be", "1251"}, {"bg", "1251"}, {"mk", "1251"},   {"sr", "1251"},
    {"el", "1253"}, {"tr", "1254"}, {"az", "1254"}, {"lv", "1257"},   {"lt", "1257"},
    {"et", "1257"}, {"ja", "932"},  {"ko", "949"},  {"zh_TW", "950"}, {"zh_HK", "950"}};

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

// "ru_RU.UTF-8"; which locales are installed does not matter.
std::string DesktopLanguage() {
    for (const char* name : {"LC_ALL", "LC_CTYPE", "LANG"}) {
        const char* value = std::getenv(name);
        if (value != nullptr && *value != '\0') return value;
    }
    return {};
}

}  // namespace

std::string DesktopCodePage() {
    if (IsRehearsalClock()) return {};
    const std::string language = DesktopLanguage();
    const auto row = std::ranges::find_if(kCodePages, [&language](const auto& each) {
        return language.starts_with(each.first) && std::isalpha(language.c_str()[each.first.size()]) == 0;
    });
    return row != std::end(kCodePages) ? row->second : "";
}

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
