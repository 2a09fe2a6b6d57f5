/*
 * Measures, compares, cuts, searches and rewrites texts whose characters may take one or two
 * bytes. StrInit fills the one shared settings record; until it has run, texts count as
 * single-byte with language E. The walks by character step with StrCharLength, which asks the
 * platform on a double-byte system, so a trail byte is not taken for a character of its own.
 * FindCharacter is the common walk under the searches and StrToken, and StrFitLength the common
 * cut under the bounded copy and append.
 */
#include "player/core/str.h"

#include <algorithm>

#include "platform/system/codepage.h"
#include "player/core/intl.h"
#include "player/core/resources.h"
#include "player/core/str_width.h"

namespace player {

namespace {

constexpr int kLanguageText = 7;

StrSettings settings;

// Past the end it gives 0, so a shorter text compares as if padded with zeros and a look one byte
// ahead needs no check of its own.
uint8_t ByteAt(std::string_view text, size_t at) {
    return at < text.size() ? static_cast<uint8_t>(text[at]) : 0;
}

bool IsAsciiLetter(uint8_t byte) { return (byte >= 'A' && byte <= 'Z') || (byte >= 'a' && byte <= 'z'); }

uint8_t AsciiUpper(uint8_t byte) {
    return static_cast<uint8_t>(byte >= 'a' && byte <= 'z' ? byte - 32 : byte);
}

// The first place, a character at a time, where match(at) holds.
template <class Match>
size_t FindCharacter(std::string_view text, Match match) {
    for (size_t at = 0; at < text.size(); at += StrCharLength(text, at)) {
        if (match(at)) return at;
    }
    return std::string::npos;
}

// Where a character stands in a set, counted in characters.
size_t IndexInSet(std::string_view character, std::string_view set) {
    size_t at = FindCharacter(set, [&](size_t i) { return StrCharEqual(character, set.substr(i)); });
    return at == std::string::npos ? at : StrLenChars(set.substr(0, at));
}

CharClass ClassOfSingle(uint8_t byte) {
    if (IsAsciiLetter(byte)) return kCharLetter;
    if (byte >= '0' && byte <= '9') return kCharDigit;
    if (byte <= ' ') return kCharBlank;
    if (byte < 0x80) return kCharPunctuation;
    if (!settings.JapaneseRules()) return kCharHigh;
    // Order matters: the narrow katakana are picked out first, so the wider range below is left
    // with 0xA0 to 0xA5, 0xDE and 0xDF as punctuation.
    if (byte >= 0xA6 && byte <= 0xDD) return kCharKatakana;
    return byte >= 0xA0 && byte <= 0xDF ? kCharPunctuation : kCharHigh;
}

CharClass ClassOfDouble(uint8_t lead, uint8_t trail) {
    if (!settings.JapaneseRules()) return kCharOtherWide;
    switch (lead) {
        case 0x81: return trail == 0x40 ? kCharWideBlank : kCharWideSymbol;
        // Digits and letters share this row with the hiragana, so their ranges are tested first:
        // trail 0x4F is a digit, 0x60 a letter, and 0xA0 falls through to hiragana.
        case 0x82:
            if (trail >= 0x4F && trail <= 0x58) return kCharWideDigit;
            if ((trail >= 0x60 && trail <= 0x79) || (trail >= 0x81 && trail <= 0x9A)) return kCharWideLetter;
            return kCharHiragana;
        case 0x83: return trail >= 0x97 ? kCharWideSymbol : kCharWideKatakana;
        case 0x84:
        case 0x87: return kCharWideSymbol;
        default: return lead >= 0x88 ? kCharKanji : kCharOtherWide;
    }
}

// Byte by byte through `fold`, handing over to the word order at the first byte that is not ASCII.
template <class Fold, class WordOrder>
int CompareTexts(std::string_view a, std::string_view b, Fold fold, WordOrder wordOrder) {
    for (size_t i = 0; i < a.size() || i < b.size(); ++i) {
        uint8_t x = ByteAt(a, i);
        uint8_t y = ByteAt(b, i);
        if (x >= 0x80 || y >= 0x80) return wordOrder(a.substr(i), b.substr(i));
        if (fold(x) != fold(y)) return fold(x) - fold(y);
        // The stop also keeps i within the shorter text: running on after two zeros, substr above
        // could start past its end and throw.
        if (x == 0) break;  // a zero from a damaged file ends both
    }
    return 0;
}

}  // namespace

const StrSettings& GetStrSettings() { return settings; }

void StrInit() {
    const std::string& text = LoadResString(kLanguageText);
    settings.language = text.empty() ? 'E' : text[0];
    settings.doubleByte = ByteAt(text, 1) == '2' || platform::HasWideCharacters();
    settings.japanese = platform::SystemCharSet() == platform::kJapaneseCharSet;
}

size_t StrCharLength(std::string_view text, size_t at) {
    if (settings.doubleByte) return platform::AnsiCharLength(text, at);
    return at < text.size() ? 1 : 0;
}

bool IsSingleByteCharAt(std::string_view text, size_t at) { return StrCharLength(text, at) != 2; }

bool IsLeadByte(uint8_t byte) {
    constexpr char kAnyTrailByte = '`';
    return StrCharLength(std::string{static_cast<char>(byte), kAnyTrailByte}, 0) == 2;
}

size_t StrPrevChar(std::string_view text, size_t at) {
    return settings.doubleByte ? platform::AnsiPrevious(text, at) : at - std::min<size_t>(at, 1);
}

// The lengths are compared first, so a single byte never equals the lead byte of a wide character,
// and an empty text equals nothing, not even another empty one.
bool StrCharEqual(std::string_view a, std::string_view b) {
    size_t length = StrCharLength(a, 0);
    return length != 0 && length == StrCharLength(b, 0) && a.substr(0, length) == b.substr(0, length);
}

bool StrCharInSet(std::string_view character, std::string_view set) {
    return IndexInSet(character, set) != std::string::npos;
}

bool TextIsSpace(std::string_view text, size_t at) {
    if (at >= text.size()) return false;
    // Under Japanese rules the wide blank 0x81 0x40 folds to a plain blank here, so it counts as
    // space too.
    uint16_t character = HalfWidthOfChar(text.substr(at), kWidthLetters | kWidthDigits | kWidthSymbols);
    return character == ' ' || character == '\t' || character == '\n' || character == '\r';
}

CharClass GetCharClass(std::string_view text, size_t at) {
    size_t length = StrCharLength(text, at);
    if (length == 0) return kCharNone;
    return length == 1 ? ClassOfSingle(ByteAt(text, at))
                       : ClassOfDouble(ByteAt(text, at), ByteAt(text, at + 1));
}

size_t StrLenChars(std::string_view text) { return StrBytesToChars(text, text.size()); }

size_t StrCharsToBytes(std::string_view text, size_t characters) {
    // A text has no more characters than bytes, so a count above the size lies past the end. A
    // smaller count can still run out of characters, and the walk then stays at the end: for "A"
    // and one wide character, 2 and 3 both give 3.
    if (!settings.doubleByte || characters > text.size()) return characters;
    size_t at = 0;
    while (characters-- > 0) at += StrCharLength(text, at);
    return at;
}

size_t StrBytesToChars(std::string_view text, size_t bytes) {
    if (!settings.doubleByte || bytes > text.size()) return bytes;
    size_t characters = 0;
    for (size_t at = 0; at < bytes; ++characters) {
        at += StrCharLength(text, at);
        // A character that reaches past the limit is not counted: for "A" and one wide character,
        // 2 bytes give 1 and 3 bytes give 2.
        if (at > bytes) break;
    }
    return characters;
}

size_t StrFitLength(std::string_view text, size_t limit) {
    // Past this line the text is at least as long as the limit, which is what ends the walk below.
    // For two letters and a wide character, limit 4 gives 2: the wide one would leave no byte for
    // the zero.
    if (text.size() < limit) return text.size();
    if (!settings.doubleByte) return limit == 0 ? 0 : limit - 1;
    size_t at = 0;
    while (at + StrCharLength(text, at) < limit) at += StrCharLength(text, at);
    return at;
}

size_t StrCountLines(std::string_view text) {
    return static_cast<size_t>(std::count(text.begin(), text.end(), '\r'));
}

std::string StrCopyBounded(std::string_view text, size_t size) {
    return std::string(text.substr(0, StrFitLength(text, size)));
}

void StrAppendBounded(std::string& text, std::string_view more, size_t size) {
    // The test keeps the unsigned difference from wrapping when the text already fills the size.
    // With 5 bytes in a size of 8, at most 2 more are added.
    if (size > text.size()) text.append(more.substr(0, StrFitLength(more, size - text.size())));
}

std::string StrQuote(std::string_view text, size_t size) {
    constexpr size_t kQuoteAndZero = 2;
    std::string quoted = "\"";
    for (size_t at = 0; size_t length = StrCharLength(text, at); at += length) {
        // A trail byte can have the value of a backslash, so only characters of one byte are
        // escaped.
        bool isSpecial = length == 1 && (text[at] == '"' || text[at] == '\\');
        // An escaped character is counted with its backslash, so the two are written together or
        // not at all. At size 5, abc becomes ab in quotes: four bytes and the zero.
        if (quoted.size() + length + isSpecial + kQuoteAndZero > size) break;
        if (isSpecial) quoted.push_back('\\');
        quoted.append(text.substr(at, length));
    }
    return quoted + '"';
}

// The two sets are read in parallel, so letters needs at least as many entries as specials. By
// default a return, the first special, becomes a backslash and r.
std::string StrEscape(std::string_view text, std::string_view specials, std::string_view letters) {
    std::string escaped;
    for (size_t at = 0; size_t length = StrCharLength(text, at); at += length) {
        size_t special = length == 1 ? specials.find(text[at]) : std::string::npos;
        if (special == std::string::npos) {
            escaped.append(text.substr(at, length));
        } else {
            escaped.append({'\\', letters[special]});
        }
    }
    return escaped;
}

std::string StrReplaceChar(std::string_view text, char from, char to) {
    if (to == 0) return std::string(text.substr(0, StrFindChar(text, from)));
    std::string replaced(text);
    for (size_t at = 0; size_t length = StrCharLength(text, at); at += length) {
        if (length == 1 && text[at] == from) replaced[at] = to;
    }
    return replaced;
}

std::string StrCrLfToCr(std::string_view text, bool alsoLoneLf) {
    std::string converted;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\n') {
            converted.push_back(text[i]);
        } else if (i == 0 || text[i - 1] != '\r') {
            converted.push_back(alsoLoneLf ? '\r' : '\n');
        }
    }
    return converted;
}

std::string StrCrToCrLf(std::string_view text, size_t size) {
    std::string converted;
    // The spare bytes beyond the text and its zero, or 0 when there are none. For 5 bytes and size
    // 7 it is 1, so only the first return without a line feed gets one.
    size_t room = size - std::min(size, text.size() + 1);
    for (size_t i = 0; i < text.size(); ++i) {
        converted.push_back(text[i]);
        if (text[i] != '\r' || ByteAt(text, i + 1) == '\n' || room == 0) continue;
        converted.push_back('\n');
        --room;
    }
    return converted;
}

// Bytes count as they are, so capitals come before small letters: "Zebra" against "apple" gives
// 0x5A - 0x61 = -7, while StrCompareNoCase gives 0x5A - 0x41 = 25.
int StrCompareLocale(std::string_view a, std::string_view b) {
    return CompareTexts(
        a, b, [](uint8_t byte) { return byte; }, platform::CompareAnsi);
}

int StrCompareNoCase(std::string_view a, std::string_view b) {
    return CompareTexts(a, b, AsciiUpper, platform::CompareAnsiNoCase);
}

int StrCompareNoCaseAscii(std::string_view a, std::string_view b) {
    for (size_t i = 0; i < a.size() || i < b.size(); ++i) {
        int difference = AsciiUpper(ByteAt(a, i)) - AsciiUpper(ByteAt(b, i));
        if (difference != 0) return difference;
    }
    return 0;
}

int StrNCompare(std::string_view a, std::string_view b, size_t count) {
    count = std::min(count, std::max(a.size(), b.size()));
    for (size_t i = 0; i < count; ++i) {
        int difference = static_cast<int8_t>(ByteAt(a, i)) - static_cast<int8_t>(ByteAt(b, i));
        if (difference != 0) return difference;
    }
    return 0;
}

// The walk skips trail bytes; the second test rules out a lead byte that has the value of the
// character.
size_t StrFindChar(std::string_view text, char character) {
    return FindCharacter(text,
                         [&](size_t at) { return text[at] == character && IsSingleByteCharAt(text, at); });
}

size_t StrFindLastChar(std::string_view text, char character) {
    size_t last = std::string::npos;
    FindCharacter(text, [&](size_t at) {
        if (text[at] == character && IsSingleByteCharAt(text, at)) last = at;
        return false;
    });
    return last;
}

size_t StrFindAnyChar(std::string_view text, std::string_view set) {
    return FindCharacter(text, [&](size_t at) { return StrCharInSet(text.substr(at), set); });
}

size_t StrFindSubstring(std::string_view text, std::string_view pattern) {
    if (!settings.doubleByte || pattern.empty()) return text.find(pattern);
    return FindCharacter(text, [&](size_t at) { return text.substr(at).starts_with(pattern); });
}

// Separators in front are skipped as a run, then one after the token goes with it: ",,a,b" gives
// "a" and leaves "b". The token is a view into the caller's text and lives no longer than that.
std::string_view StrToken(std::string_view& text, std::string_view separators) {
    size_t begin = FindCharacter(text, [&](size_t at) { return !StrCharInSet(text.substr(at), separators); });
    text.remove_prefix(std::min(begin, text.size()));
    size_t end = std::min(StrFindAnyChar(text, separators), text.size());
    std::string_view token = text.substr(0, end);
    text.remove_prefix(end + StrCharLength(text, end));
    return token;
}

int16_t StrScanNumber(std::string_view text) {
    size_t at = 0;
    while (TextIsSpace(text, at)) at += StrCharLength(text, at);
    bool isNegative = ByteAt(text, at) == '-';
    if (isNegative || ByteAt(text, at) == '+') ++at;
    uint16_t number = 0;
    for (; at < text.size(); at += StrCharLength(text, at)) {
        uint16_t digit = HalfWidthOfChar(text.substr(at), kWidthDigits | kWidthSymbols);
        if (digit < '0' || digit > '9') break;
        // Kept to 16 bits after each digit, so "40000" comes out as -25536.
        number = static_cast<uint16_t>(number * 10 + digit - '0');
    }
    return static_cast<int16_t>(isNegative ? -number : number);
}

std::string StrNormalizeNumber(std::string_view text, size_t size) {
    const IntlSeparators& intl = GetIntlSeparators();
    std::string number;
    for (size_t at = 0; size_t length = StrCharLength(text, at); at += length) {
        if (at + 1 >= size) break;
        std::string_view character = text.substr(at, length);
        // Full-width digits and signs follow the plain ones in the same order.
        if (size_t digit = IndexInSet(character, intl.digitSet); digit != std::string::npos) {
            // The place in the set gives the digit: 3 and 13 both become '3'. It has to be counted
            // in characters, since wide digits take two bytes each.
            number.push_back(static_cast<char>('0' + digit % 10));
        } else if (size_t sign = IndexInSet(character, intl.signSet); sign != std::string::npos) {
            number.push_back(sign % 2 == 0 ? '+' : '-');
        } else if (StrCharInSet(character, intl.decimalSet)) {
            number.push_back('.');
        }
    }
    return number;
}

}  // namespace player
