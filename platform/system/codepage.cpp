#include "platform/system/codepage.h"

#include <algorithm>
#include <array>

namespace platform {
namespace {

// Characters 0x80 to 0x9F; the five places that the code page leaves free stand for themselves, so that any
// bytes survive the way to UTF-8 and back.
constexpr std::array<char16_t, 32> kUpperControls = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

// How a character sorts: first by letter, then by accent, then small before capital. Everything that is no
// letter keeps its place in the code page, before all letters; digits stand right before them.
struct SortKey {
    uint16_t letter = 0;
    uint8_t accent = 0;
    uint8_t capital = 0;
};

using ByteTable = std::array<uint8_t, 256>;

constexpr ByteTable MakeLowerTable() {
    ByteTable table{};
    for (size_t c = 0; c < 256; ++c) table[c] = static_cast<uint8_t>(c);
    for (size_t c = 'A'; c <= 'Z'; ++c) table[c] = static_cast<uint8_t>(c + 0x20);
    for (size_t c = 0xC0; c <= 0xDE; ++c) {
        if (c != 0xD7) table[c] = static_cast<uint8_t>(c + 0x20);
    }
    table[0x8A] = 0x9A;
    table[0x8C] = 0x9C;
    table[0x8E] = 0x9E;
    table[0x9F] = 0xFF;
    return table;
}
constexpr ByteTable kLower = MakeLowerTable();

constexpr ByteTable MakeUpperTable() {
    ByteTable table{};
    for (size_t c = 0; c < 256; ++c) table[c] = static_cast<uint8_t>(c);
    for (size_t c = 0; c < 256; ++c) {
        if (kLower[c] != c) table[kLower[c]] = static_cast<uint8_t>(c);
    }
    return table;
}
constexpr ByteTable kUpper = MakeUpperTable();

// The small letters beyond a to z: the plain letter that each sorts beside, in the order of the accents.
struct AccentedLetter {
    uint8_t character;
    char letter;
};
constexpr AccentedLetter kAccentedLetters[] = {
    {0xAA, 'a'}, {0xE0, 'a'}, {0xE1, 'a'}, {0xE2, 'a'}, {0xE3, 'a'}, {0xE4, 'a'}, {0xE5, 'a'}, {0xE6, 'a'},
    {0xE7, 'c'}, {0xF0, 'd'}, {0xE8, 'e'}, {0xE9, 'e'}, {0xEA, 'e'}, {0xEB, 'e'}, {0x83, 'f'}, {0xEC, 'i'},
    {0xED, 'i'}, {0xEE, 'i'}, {0xEF, 'i'}, {0xF1, 'n'}, {0xBA, 'o'}, {0xF2, 'o'}, {0xF3, 'o'}, {0xF4, 'o'},
    {0xF5, 'o'}, {0xF6, 'o'}, {0xF8, 'o'}, {0x9C, 'o'}, {0x9A, 's'}, {0xDF, 's'}, {0xFE, 't'}, {0xB5, 'u'},
    {0xF9, 'u'}, {0xFA, 'u'}, {0xFB, 'u'}, {0xFC, 'u'}, {0xFD, 'y'}, {0xFF, 'y'}, {0x9E, 'z'}};

constexpr std::array<SortKey, 256> MakeSortTable() {
    constexpr uint16_t kDigits = 0x100;
    constexpr uint16_t kLetters = 0x200;
    std::array<SortKey, 256> table{};
    for (size_t c = 0; c < 256; ++c) table[c].letter = static_cast<uint16_t>(c);
    for (size_t c = '0'; c <= '9'; ++c) table[c].letter = static_cast<uint16_t>(kDigits + c);
    for (size_t c = 'a'; c <= 'z'; ++c) table[c].letter = static_cast<uint16_t>(kLetters + c);
    uint8_t accent = 0;
    for (const AccentedLetter& accented : kAccentedLetters) {
        table[accented.character] = {static_cast<uint16_t>(kLetters + static_cast<uint8_t>(accented.letter)),
                                     ++accent, 0};
    }
    for (size_t c = 0; c < 256; ++c) {
        if (kLower[c] == c) continue;
        table[c] = table[kLower[c]];
        table[c].capital = 1;
    }
    return table;
}
constexpr std::array<SortKey, 256> kSort = MakeSortTable();

const SortKey& KeyOf(char c) { return kSort[static_cast<uint8_t>(c)]; }

// The first difference in the whole text counts, looked for by letters, then accents, then capitals.
int Compare(std::string_view a, std::string_view b, bool withCase) {
    size_t common = std::min(a.size(), b.size());
    int accents = 0;
    int capitals = 0;
    for (size_t i = 0; i < common; ++i) {
        const SortKey& left = KeyOf(a[i]);
        const SortKey& right = KeyOf(b[i]);
        if (left.letter != right.letter) return left.letter < right.letter ? -1 : 1;
        if (accents == 0) accents = left.accent - right.accent;
        if (capitals == 0) capitals = left.capital - right.capital;
    }
    if (a.size() != b.size()) return a.size() < b.size() ? -1 : 1;
    if (accents != 0) return accents < 0 ? -1 : 1;
    return withCase ? capitals : 0;
}

void AppendUtf8(std::string& text, char32_t code) {
    auto add = [&text](char32_t byte) { text.push_back(static_cast<char>(static_cast<uint8_t>(byte))); };
    if (code < 0x80) {
        add(code);
    } else if (code < 0x800) {
        add(0xC0 | code >> 6);
        add(0x80 | (code & 0x3F));
    } else {
        add(0xE0 | code >> 12);
        add(0x80 | (code >> 6 & 0x3F));
        add(0x80 | (code & 0x3F));
    }
}

// The character that starts at `at`, which moves behind it. A byte that starts none counts as one character
// that no code page has, and so does one written longer than it need be.
char32_t NextUtf8(std::string_view text, size_t& at) {
    constexpr char32_t kNone = 0xFFFD;
    constexpr char32_t kSmallest[] = {0, 0x80, 0x800, 0x10000};
    auto lead = static_cast<uint8_t>(text[at++]);
    if (lead < 0x80) return lead;
    size_t more = lead >= 0xF8 ? 0 : lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : lead >= 0xC0 ? 1 : 0;
    if (more == 0) return kNone;
    char32_t code = lead & (0x3FU >> more);
    size_t next = at;
    for (size_t i = 0; i < more; ++i, ++next) {
        if (next >= text.size() || (static_cast<uint8_t>(text[next]) & 0xC0) != 0x80) return kNone;
        code = code << 6 | (static_cast<uint8_t>(text[next]) & 0x3F);
    }
    at = next;
    return code < kSmallest[more] ? kNone : code;
}

char AnsiFromUnicode(char32_t code) {
    if (code < 0x80 || (code >= 0xA0 && code < 0x100)) return static_cast<char>(static_cast<uint8_t>(code));
    const auto* found = std::find(kUpperControls.begin(), kUpperControls.end(), code);
    if (found == kUpperControls.end()) return '?';
    return static_cast<char>(static_cast<uint8_t>(0x80 + (found - kUpperControls.begin())));
}

std::string MapBytes(std::string_view text, const ByteTable& table) {
    std::string result(text);
    for (char& c : result) c = static_cast<char>(table[static_cast<uint8_t>(c)]);
    return result;
}

}  // namespace

char32_t UnicodeFromAnsi(uint8_t character) {
    return character >= 0x80 && character < 0xA0 ? kUpperControls[character - 0x80U] : character;
}

std::string Utf8FromAnsi(std::string_view ansi) {
    std::string text;
    text.reserve(ansi.size());
    for (char c : ansi) AppendUtf8(text, UnicodeFromAnsi(static_cast<uint8_t>(c)));
    return text;
}

std::string AnsiFromUtf8(std::string_view utf8) {
    std::string text;
    text.reserve(utf8.size());
    for (size_t at = 0; at < utf8.size();) text.push_back(AnsiFromUnicode(NextUtf8(utf8, at)));
    return text;
}

uint8_t AnsiUpper(uint8_t character) { return kUpper[character]; }
uint8_t AnsiLower(uint8_t character) { return kLower[character]; }
bool IsAnsiAlpha(uint8_t character) { return kSort[character].letter >= 0x200; }
std::string AnsiUpper(std::string_view text) { return MapBytes(text, kUpper); }
std::string AnsiLower(std::string_view text) { return MapBytes(text, kLower); }

int CompareAnsi(std::string_view a, std::string_view b) { return Compare(a, b, true); }
int CompareAnsiNoCase(std::string_view a, std::string_view b) { return Compare(a, b, false); }

}  // namespace platform
