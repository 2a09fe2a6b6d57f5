/*
 * Turns characters into their full-width or half-width Shift-JIS form, one at a time or over a
 * whole text. Letters and digits shift by a fixed offset, while symbols and katakana go through
 * tables that both directions share. Without Japanese rules both conversions hand a character back
 * as it is, and on a single-byte system the copies only cut to the size.
 */
#include "player/core/str_width.h"

#include <algorithm>
#include <iterator>

#include "player/core/str.h"

namespace player {

namespace {

constexpr uint8_t kSymbolLead = 0x81;
constexpr uint8_t kLetterLead = 0x82;
constexpr uint8_t kKatakanaLead = 0x83;
constexpr uint8_t kFirstKatakana = 0xA6;
constexpr int kTrailOffset = 0x1F;  // from an ASCII capital or digit to its trail byte

struct Symbol {
    char ascii;
    uint8_t trail;
};
// The first match wins in both directions. The double quote stands twice, so it widens to 0x67,
// while 0x67 and 0x68 both narrow to it.
constexpr Symbol kSymbols[] = {
    {' ', 0x40}, {'!', 0x49}, {'#', 0xF2}, {'$', 0x90}, {'%', 0x93}, {'&', 0x95}, {'(', 0x69},  {')', 0x6A},
    {'*', 0x96}, {'+', 0x7B}, {',', 0x43}, {'-', 0x7C}, {'.', 0x44}, {'/', 0x5E}, {':', 0x46},  {';', 0x47},
    {'<', 0x83}, {'=', 0x81}, {'>', 0x84}, {'?', 0x48}, {'@', 0x97}, {'[', 0x6D}, {'\\', 0x5F}, {']', 0x6E},
    {'^', 0x4F}, {'_', 0x51}, {'{', 0x6F}, {'|', 0x62}, {'}', 0x70}, {'~', 0x60}, {'"', 0x67},  {'"', 0x68},
};

// Trail bytes of the half-width katakana from 0xA6 on. The long-vowel mark has no other form.
constexpr uint8_t kKatakana[] = {
    0x92, 0x40, 0x42, 0x44, 0x46, 0x48, 0x83, 0x85, 0x87, 0x62, 0x00, 0x41, 0x43, 0x45,
    0x47, 0x49, 0x4A, 0x4C, 0x4E, 0x50, 0x52, 0x54, 0x56, 0x58, 0x5A, 0x5C, 0x5E, 0x60,
    0x63, 0x65, 0x67, 0x69, 0x6A, 0x6B, 0x6C, 0x6D, 0x6E, 0x71, 0x74, 0x77, 0x7A, 0x7D,
    0x7E, 0x80, 0x81, 0x82, 0x84, 0x86, 0x88, 0x89, 0x8A, 0x8B, 0x8C, 0x8D, 0x8F, 0x93,
};

bool IsBetween(int value, int low, int high) { return value >= low && value <= high; }

// The lead byte sits low, so pushing the low byte and then the high one restores the order in the
// text: 0x82 and 0x60 make 0x6082.
uint16_t Pair(int lead, int trail) { return static_cast<uint16_t>(lead | trail << 8); }

template <class Convert>
std::string CopyConverted(std::string_view text, size_t size, Convert convert) {
    if (!GetStrSettings().doubleByte) return StrCopyBounded(text, size);
    std::string copy;
    for (size_t at = 0; size_t length = StrCharLength(text, at); at += length) {
        uint16_t character = convert(text.substr(at));
        size_t needed = character > 0xFF ? 2 : 1;
        // Room is measured by the converted form, which may differ in width from the source, plus
        // one byte for the zero. At size 4 a second wide character no longer fits: 2 + 2 + 1 is
        // above 4.
        if (copy.size() + needed + 1 > size) break;
        copy.push_back(static_cast<char>(character));
        if (needed == 2) copy.push_back(static_cast<char>(character >> 8));
    }
    return copy;
}

}  // namespace

uint16_t FullWidthOfChar(std::string_view text, int flags) {
    if (text.empty()) return 0;
    uint8_t byte = static_cast<uint8_t>(text[0]);
    if (!IsSingleByteCharAt(text, 0)) return Pair(byte, static_cast<uint8_t>(text[1]));
    if (!GetStrSettings().JapaneseRules()) return byte;
    if ((flags & kWidthLetters) != 0) {
        // 'A' gives trail byte 0x60 and, by the next line, so does 'a'; narrowing the result
        // brings back 'A' for both.
        if (IsBetween(byte, 'A', 'Z')) return Pair(kLetterLead, byte + kTrailOffset);
        if (IsBetween(byte, 'a', 'z')) return Pair(kLetterLead, byte - 'a' + 'A' + kTrailOffset);
    }
    if ((flags & kWidthDigits) != 0 && IsBetween(byte, '0', '9'))
        return Pair(kLetterLead, byte + kTrailOffset);
    if ((flags & kWidthSymbols) != 0) {
        for (const Symbol& symbol : kSymbols) {
            if (static_cast<uint8_t>(symbol.ascii) == byte) return Pair(kSymbolLead, symbol.trail);
        }
    }
    if ((flags & kWidthKatakana) != 0 && IsBetween(byte, kFirstKatakana, 0xDD)) {
        // 0xA6 reads entry 0 and 0xDD entry 55, the last one. An entry of 0 falls through, and the
        // byte stays narrow.
        uint8_t trail = kKatakana[byte - kFirstKatakana];
        if (trail != 0) return Pair(kKatakanaLead, trail);
    }
    return byte;
}

uint16_t HalfWidthOfChar(std::string_view text, int flags) {
    if (text.empty()) return 0;
    uint8_t lead = static_cast<uint8_t>(text[0]);
    if (IsSingleByteCharAt(text, 0)) return lead;
    uint8_t trail = static_cast<uint8_t>(text[1]);
    uint16_t whole = Pair(lead, trail);
    if (!GetStrSettings().JapaneseRules()) return whole;
    if (lead == kLetterLead) {
        // Capitals and small letters are two runs with different offsets: 0x60 - 0x1F is 'A', 0x81
        // - 0x20 is 'a'.
        if ((flags & kWidthLetters) != 0 && IsBetween(trail, 0x60, 0x79))
            return static_cast<uint16_t>(trail - 0x1F);
        if ((flags & kWidthLetters) != 0 && IsBetween(trail, 0x81, 0x9A))
            return static_cast<uint16_t>(trail - 0x20);
        if ((flags & kWidthDigits) != 0 && IsBetween(trail, 0x4F, 0x58))
            return static_cast<uint16_t>(trail - 0x1F);
    }
    if (lead == kSymbolLead && (flags & kWidthSymbols) != 0) {
        for (const Symbol& symbol : kSymbols) {
            if (symbol.trail == trail) return static_cast<uint8_t>(symbol.ascii);
        }
    }
    if (lead == kKatakanaLead && (flags & kWidthKatakana) != 0) {
        // The place in the table leads back to the byte: 0x40 stands second and gives 0xA7. A
        // trail byte absent from the table, such as 0x4B, leaves the character wide.
        auto found = std::find(std::begin(kKatakana), std::end(kKatakana), trail);
        if (found != std::end(kKatakana)) {
            return static_cast<uint16_t>(kFirstKatakana + (found - std::begin(kKatakana)));
        }
    }
    return whole;
}

std::string StrCopyFullWidth(std::string_view text, int flags, size_t size) {
    return CopyConverted(text, size, [=](std::string_view rest) { return FullWidthOfChar(rest, flags); });
}

std::string StrCopyHalfWidth(std::string_view text, int flags, size_t size) {
    return CopyConverted(text, size, [=](std::string_view rest) { return HalfWidthOfChar(rest, flags); });
}

}  // namespace player
