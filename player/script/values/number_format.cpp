#include "player/script/values/number_format.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string_view>

#include "player/core/intl.h"

namespace player {

namespace {

constexpr int kShownDigits = 15;

// The bits of a format.
constexpr uint32_t kDecimalCount = 0x001F;
constexpr uint32_t kKeepsZeros = 0x0080;
constexpr uint32_t kDecimalSign = 0x0300, kDecimalComma = 0x0200;
constexpr uint32_t kHasDecimals = 0x0800;
constexpr uint32_t kThousandsSign = 0x3000, kThousandsPoint = 0x1000;
constexpr uint32_t kHasThousands = 0x8000;
constexpr uint32_t kFilledWidth = 0x001F0000;  // less one
constexpr uint32_t kFillsWithZeros = 0x00600000;

// The digits of a number rounded to some decimals; the first `point` of them stand before the decimal sign.
struct Digits {
    std::string digits;
    int point = 0;
};

// Halves are rounded away from zero, as people do it.
Digits RoundedTo(double number, int decimals) {
    Digits result;
    if (number == 0) {
        result.digits.assign(static_cast<size_t>(decimals), '0');
        return result;
    }
    char buffer[400];
    if (number >= 1e17) {  // has no decimals
        char* end = std::to_chars(buffer, std::end(buffer), number, std::chars_format::fixed, 0).ptr;
        result.digits.assign(buffer, end);
        result.point = static_cast<int>(result.digits.size());
        result.digits.append(static_cast<size_t>(decimals), '0');
        return result;
    }
    // 25 digits tell a true half from a number just below it.
    char* end = std::to_chars(buffer, std::end(buffer), number, std::chars_format::scientific, 24).ptr;
    std::string_view text(buffer, static_cast<size_t>(end - buffer));
    size_t exponentAt = text.find('e');
    int exponent = 0;
    std::string_view exponentText = text.substr(exponentAt + (text[exponentAt + 1] == '+' ? 2 : 1));
    std::from_chars(exponentText.data(), exponentText.data() + exponentText.size(), exponent);
    std::string all(1, text[0]);
    all += text.substr(2, exponentAt - 2);

    result.point = std::max(exponent + 1, 0);
    // Zeros between the decimal sign and the first digit; more than all decimals leave nothing to show.
    int zeros = std::min(result.point - (exponent + 1), decimals + 1);
    all.insert(0, static_cast<size_t>(zeros), '0');
    size_t wanted = static_cast<size_t>(result.point + decimals);
    all.resize(std::max(all.size(), wanted + 1), '0');
    bool up = all[wanted] >= '5';
    all.resize(wanted);
    for (size_t i = wanted; up && i-- > 0;) {
        up = all[i] == '9';
        all[i] = up ? '0' : static_cast<char>(all[i] + 1);
    }
    if (up) {
        all.insert(0, 1, '1');
        ++result.point;
    }
    result.digits = std::move(all);
    return result;
}

char DecimalSign(uint32_t format) {
    switch (format & kDecimalSign) {
        case 0: return GetIntlSeparators().decimal;
        case kDecimalComma: return ',';
        default: return '.';
    }
}

char ThousandsSign(uint32_t format) {
    if (!(format & kHasThousands)) return 0;
    switch (format & kThousandsSign) {
        case 0: return GetIntlSeparators().thousands;
        case kThousandsPoint: return '.';
        default: return ',';
    }
}

}  // namespace

std::string FormatNumber(double number, uint32_t format) {
    constexpr size_t kLongest = 88;  // digits, with room for a sign and a decimal sign
    if (!std::isfinite(number) || std::fabs(number) >= 1e90) return "#";
    int decimals = format & kHasDecimals ? static_cast<int>(format & kDecimalCount) : 0;
    Digits shown = RoundedTo(std::fabs(number), decimals);
    // The zeros that a small number begins with do not count as digits.
    size_t zeros = number == 0 ? 0 : std::min(shown.digits.find_first_not_of('0'), shown.digits.size());
    int mostDecimals = kShownDigits - shown.point + static_cast<int>(zeros);
    if (decimals > mostDecimals) {
        decimals = std::max(0, mostDecimals);
        shown = RoundedTo(std::fabs(number), decimals);
    }
    if (shown.digits.size() > kLongest) return "#";

    size_t point = static_cast<size_t>(shown.point);
    if (format & kFillsWithZeros) {
        size_t width = ((format & kFilledWidth) >> 16) + 1;
        if (width > point) {
            shown.digits.insert(0, width - point, '0');
            point = width;
        }
    }

    std::string text;
    char thousands = ThousandsSign(format);
    for (size_t i = 0; i < point; ++i) {
        if (thousands != 0 && i != 0 && (point - i) % 3 == 0) text.push_back(thousands);
        text.push_back(shown.digits[i]);
    }
    std::string_view fraction = std::string_view(shown.digits).substr(point);
    if (!(format & kKeepsZeros)) fraction = fraction.substr(0, fraction.find_last_not_of('0') + 1);
    if (!fraction.empty()) {
        text.push_back(DecimalSign(format));
        text += fraction;
    }
    if (text.empty()) text = "0";
    bool isZero = shown.digits.find_first_not_of('0') == std::string::npos;
    if (number < 0 && !isZero) text.insert(0, 1, '-');
    return text;
}

std::string FormatNumberInt(int32_t number, uint32_t format) {
    return format == kIntegerFormat ? std::to_string(number) : FormatNumber(number, format);
}

}  // namespace player
