#include "platform/system/codepage.h"

#include <algorithm>
#include <array>

#include "platform/system/codepage_wide.h"

namespace platform {
namespace {

// Characters 0x80 to 0x9F; the five places that the code page leaves free stand for themselves, so that any
// bytes survive the way to UTF-8 and back.
constexpr std::array<char16_t, 32> kUpperControls = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

// How a character sorts: first by letter, then by accent, then small before capital. Everything that is no
// letter keeps its place in the code page, before all letters; digits stand right before them. What other code pages
// have beyond ASCII comes last, in the order of its numbers.
struct SortKey {
    uint16_t letter = 0;
    uint8_t accent = 0;
    uint8_t capital = 0;
};

using ByteTable = std::array<uint8_t, 256>;

constexpr ByteTable MakeLowerTable(bool onlyAscii) {
    ByteTable table{};
    for (size_t c = 0; c < 256; ++c) table[c] = static_cast<uint8_t>(c);
    for (size_t c = 'A'; c <= 'Z'; ++c) table[c] = static_cast<uint8_t>(c + 0x20);
    if (onlyAscii) return table;
    for (size_t c = 0xC0; c <= 0xDE; ++c) {
        if (c != 0xD7) table[c] = static_cast<uint8_t>(c + 0x20);
    }
    table[0x8A] = 0x9A;
    table[0x8C] = 0x9C;
    table[0x8E] = 0x9E;
    table[0x9F] = 0xFF;
    return table;
}

constexpr ByteTable MakeUpperTable(const ByteTable& lower) {
    ByteTable table{};
    for (size_t c = 0; c < 256; ++c) table[c] = static_cast<uint8_t>(c);
    for (size_t c = 0; c < 256; ++c) {
        if (lower[c] != c) table[lower[c]] = static_cast<uint8_t>(c);
    }
    return table;
}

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

constexpr uint16_t kLetters = 0x200;
constexpr uint16_t kBehindLetters = 0x300;

using SortTable = std::array<SortKey, 256>;

constexpr SortTable MakeSortTable(const ByteTable& lower, bool onlyAscii) {
    constexpr uint16_t kDigits = 0x100;
    SortTable table{};
    for (size_t c = 0; c < 256; ++c) table[c].letter = static_cast<uint16_t>(c);
    for (size_t c = '0'; c <= '9'; ++c) table[c].letter = static_cast<uint16_t>(kDigits + c);
    for (size_t c = 'a'; c <= 'z'; ++c) table[c].letter = static_cast<uint16_t>(kLetters + c);
    uint8_t accent = 0;
    for (const AccentedLetter& accented : kAccentedLetters) {
        if (onlyAscii) break;
        table[accented.character] = {static_cast<uint16_t>(kLetters + static_cast<uint8_t>(accented.letter)),
                                     ++accent, 0};
    }
    for (size_t c = 0x80; c < 256 && onlyAscii; ++c)
        table[c].letter = static_cast<uint16_t>(kBehindLetters + c);
    for (size_t c = 0; c < 256; ++c) {
        if (lower[c] == c) continue;
        table[c] = table[lower[c]];
        table[c].capital = 1;
    }
    return table;
}

struct Alphabet {
    ByteTable lower;
    ByteTable upper;
    SortTable sort;
};

constexpr Alphabet MakeAlphabet(bool onlyAscii) {
    ByteTable lower = MakeLowerTable(onlyAscii);
    return {lower, MakeUpperTable(lower), MakeSortTable(lower, onlyAscii)};
}
constexpr Alphabet kLatin = MakeAlphabet(false);  // code page 1252
constexpr Alphabet kAscii = MakeAlphabet(true);   // all others

struct State {
    int number = 1252;
    const Alphabet* alphabet = &kLatin;
    const WideCodePage* wide = nullptr;  // null for 1252
} state;

// One character's key; `at` moves behind it.
SortKey NextKey(std::string_view text, size_t& at) {
    AnsiCharacter character = AnsiCharAt(text, at);
    at += character > 0xFF ? 2 : 1;
    return character > 0xFF ? SortKey{character} : state.alphabet->sort[character];
}

// The first difference in the whole text counts, looked for by letters, then accents, then capitals.
int Compare(std::string_view a, std::string_view b, bool withCase) {
    int accents = 0;
    int capitals = 0;
    size_t i = 0;
    size_t j = 0;
    while (i < a.size() && j < b.size()) {
        SortKey left = NextKey(a, i);
        SortKey right = NextKey(b, j);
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

char LatinFromUnicode(char32_t code) {
    if (code < 0x80 || (code >= 0xA0 && code < 0x100)) return static_cast<char>(static_cast<uint8_t>(code));
    const auto* found = std::find(kUpperControls.begin(), kUpperControls.end(), code);
    if (found == kUpperControls.end()) return '?';
    return static_cast<char>(static_cast<uint8_t>(0x80 + (found - kUpperControls.begin())));
}

// Bytes that are no character of their code page have private numbers, which lead back to them.
constexpr char32_t kFreePlaces = 0xF800;

void AppendWide(std::string& text, char32_t code) {
    AnsiCharacter character = code < 0x10000 ? state.wide->characters[code] : 0;
    if (code >= kFreePlaces + 0x80 && code < kFreePlaces + 0x100) character = code & 0xFF;
    if (character == 0 && code != 0) character = '?';
    if (character > 0xFF) text.push_back(static_cast<char>(character >> 8));
    text.push_back(static_cast<char>(character));
}

std::string MapLetters(std::string_view text, const ByteTable& table) {
    std::string result(text);
    for (size_t at = 0; at < result.size(); ++at) {
        if (state.wide != nullptr && AnsiCharLength(result, at) == 2) {
            ++at;
        } else {
            result[at] = static_cast<char>(table[static_cast<uint8_t>(result[at])]);
        }
    }
    return result;
}

}  // namespace

bool SetCodePage(int number) {
    const WideCodePage* wide = FindWideCodePage(number);
    if (wide == nullptr && number != 1252) return false;
    state = {number, wide != nullptr ? &kAscii : &kLatin, wide};
    return true;
}

int CodePage() { return state.number; }
uint8_t SystemCharSet() { return state.wide != nullptr ? state.wide->charSet : 0; }
bool HasWideCharacters() { return state.wide != nullptr; }

size_t AnsiCharLength(std::string_view text, size_t at) {
    if (at >= text.size()) return 0;
    if (state.wide == nullptr || at + 1 == text.size()) return 1;
    bool isPair = state.wide->leads[static_cast<uint8_t>(text[at])] &&
                  static_cast<uint8_t>(text[at + 1]) >= kFirstTrailByte;
    return isPair ? 2 : 1;
}

AnsiCharacter AnsiCharAt(std::string_view text, size_t at) {
    auto byte = static_cast<uint8_t>(text[at]);
    if (state.wide == nullptr || AnsiCharLength(text, at) == 1) return byte;
    return static_cast<AnsiCharacter>(byte << 8 | static_cast<uint8_t>(text[at + 1]));
}

size_t AnsiPrevious(std::string_view text, size_t at) {
    if (at <= 1) return 0;
    size_t start = at - 1;
    if (state.wide == nullptr) return start;
    // Behind a byte that can't lead, a character begins; from there on the bytes go in pairs.
    size_t first = start;
    while (first > 0 && state.wide->leads[static_cast<uint8_t>(text[first - 1])]) --first;
    bool isTrail = (start - first) % 2 == 1 && AnsiCharLength(text, start - 1) == 2;
    return isTrail ? start - 1 : start;
}

size_t AnsiFit(std::string_view text, size_t size) {
    if (size >= text.size()) return text.size();
    size_t before = AnsiPrevious(text, size + 1);
    return before + AnsiCharLength(text, before) > size ? before : size;
}

size_t AnsiFind(std::string_view text, std::string_view set, size_t from) {
    if (state.wide == nullptr)
        return set.size() == 1 ? text.find(set[0], from) : text.find_first_of(set, from);
    for (; from < text.size(); from += AnsiCharLength(text, from)) {
        if (set.find(text[from]) != std::string_view::npos) return from;
    }
    return std::string_view::npos;
}

size_t AnsiFindLast(std::string_view text, std::string_view set) {
    size_t found = text.find_last_of(set);
    while (state.wide != nullptr && found != std::string_view::npos &&
           AnsiPrevious(text, found + 1) != found) {
        found = found == 0 ? std::string_view::npos : text.find_last_of(set, found - 1);
    }
    return found;
}

bool AnsiEndsWith(std::string_view text, std::string_view set) {
    return !text.empty() && AnsiFindLast(text.substr(AnsiPrevious(text, text.size())), set) == 0;
}

char32_t UnicodeFromAnsi(AnsiCharacter character) {
    if (state.wide != nullptr) {
        char16_t code = state.wide->unicode[character];
        return code != 0 || character == 0 ? code : kFreePlaces + character % 256;
    }
    return character >= 0x80 && character < 0xA0 ? kUpperControls[character - 0x80U] : character;
}

bool IsUtf8(std::string_view text) {
    for (size_t i = 0; i < text.size();) {
        uint8_t lead = static_cast<uint8_t>(text[i++]);
        int following = lead < 0x80                   ? 0
                        : lead >= 0xC2 && lead < 0xE0 ? 1
                        : lead >= 0xE0 && lead < 0xF0 ? 2
                        : lead >= 0xF0 && lead < 0xF5 ? 3
                                                      : -1;
        if (following < 0) return false;
        for (; following > 0; --following, ++i) {
            if (i == text.size() || (static_cast<uint8_t>(text[i]) & 0xC0) != 0x80) return false;
        }
    }
    return true;
}

std::string Utf8FromAnsi(std::string_view ansi) {
    std::string text;
    text.reserve(ansi.size());
    for (size_t at = 0; at < ansi.size();) {
        AnsiCharacter character = AnsiCharAt(ansi, at);
        at += character > 0xFF ? 2 : 1;
        if (character > 0xFF && state.wide->unicode[character] == 0) {  // then each byte stands for itself
            AppendUtf8(text, UnicodeFromAnsi(character / 256));
            character %= 256;
        }
        AppendUtf8(text, UnicodeFromAnsi(character));
    }
    return text;
}

std::string AnsiFromUtf8(std::string_view utf8) {
    std::string text;
    text.reserve(utf8.size());
    for (size_t at = 0; at < utf8.size();) {
        char32_t code = NextUtf8(utf8, at);
        if (state.wide == nullptr) {
            text.push_back(LatinFromUnicode(code));
        } else {
            AppendWide(text, code);
        }
    }
    return text;
}

uint8_t AnsiUpper(uint8_t character) { return state.alphabet->upper[character]; }
uint8_t AnsiLower(uint8_t character) { return state.alphabet->lower[character]; }
bool IsAnsiAlpha(uint8_t character) {
    uint16_t letter = state.alphabet->sort[character].letter;
    return letter >= kLetters && letter < kBehindLetters;
}
std::string AnsiUpper(std::string_view text) { return MapLetters(text, state.alphabet->upper); }
std::string AnsiLower(std::string_view text) { return MapLetters(text, state.alphabet->lower); }

int CompareAnsi(std::string_view a, std::string_view b) { return Compare(a, b, true); }
int CompareAnsiNoCase(std::string_view a, std::string_view b) { return Compare(a, b, false); }

}  // namespace platform
