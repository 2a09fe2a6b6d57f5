/*
 * Walks, compares, recases and converts texts in the current code page. `page` points at the
 * tables in use and SetCodePage swaps it; all but the pure UTF-8 helpers go by it, so a text has
 * to be handled under the code page it was made in. AnsiCharLength decides where a character ends,
 * AnsiCharAt and AnsiPrevious build on it, and searching, cutting and recasing rest on these.
 * Conversions go by way of Unicode numbers, in both directions.
 */
#include "platform/system/codepage.h"

#include "platform/system/codepage_tables.h"

namespace platform {
namespace {

// Never null: 1252 is built even without a converter, and SetCodePage keeps the old tables when it
// finds no others.
const CodePageTables* page = FindCodePage(kUsualCodePage);

// One character's key; `at` moves behind it.
SortKey NextKey(std::string_view text, size_t& at) {
    AnsiCharacter character = AnsiCharAt(text, at);
    // Lead bytes start at 0x81, so a pair is at least 0x8140 and its value alone tells its length.
    // The same value as a key lies above the highest key of a single byte, 0x40FF, which puts
    // pairs last.
    at += character > 0xFF ? 2 : 1;
    return character > 0xFF ? SortKey{character} : page->sort[character];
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
        // An accent or capital only counts once letters and length are equal. In 1252 "côte"
        // therefore comes behind "cote" but before "coted".
        if (accents == 0) accents = left.accent - right.accent;
        if (capitals == 0) capitals = left.capital - right.capital;
    }
    // Equal letter keys take equally many bytes, so the shorter text has run out here and goes
    // first.
    if (a.size() != b.size()) return a.size() < b.size() ? -1 : 1;
    if (accents != 0) return accents < 0 ? -1 : 1;
    return withCase ? capitals : 0;
}

// Three bytes are enough because the callers pass numbers up to 0xFFFF. 0x20AC becomes E2 82 AC.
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
    // `at` moves on before anything is checked, so a broken sequence costs just its lead byte and
    // the loop of the caller can't get stuck.
    auto lead = static_cast<uint8_t>(text[at++]);
    if (lead < 0x80) return lead;
    size_t more = lead >= 0xF8 ? 0 : lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : lead >= 0xC0 ? 1 : 0;
    if (more == 0) return kNone;
    // The lead holds 5, 4 or 3 bits of the number when 1, 2 or 3 bytes follow: for E2 the mask is
    // 0x3F >> 2 = 0x0F, which leaves 2.
    char32_t code = lead & (0x3FU >> more);
    size_t next = at;
    for (size_t i = 0; i < more; ++i, ++next) {
        if (next >= text.size() || (static_cast<uint8_t>(text[next]) & 0xC0) != 0x80) return kNone;
        code = code << 6 | (static_cast<uint8_t>(text[next]) & 0x3F);
    }
    at = next;
    // C0 80 gives 0, which is below 0x80 and so counts as none, with both bytes used up.
    return code < kSmallest[more] ? kNone : code;
}

// The table must belong to the current page. Pairs are stepped over whole; otherwise a trail byte
// 0x61 would be taken for an "a" and the pair would turn into another character.
std::string MapLetters(std::string_view text, const std::array<uint8_t, 256>& table) {
    std::string result(text);
    for (size_t at = 0; at < result.size(); ++at) {
        if (page->isWide && AnsiCharLength(result, at) == 2) {
            ++at;
        } else {
            result[at] = static_cast<char>(table[static_cast<uint8_t>(result[at])]);
        }
    }
    return result;
}

}  // namespace

// FindCodePage keeps its tables alive, so changing the code page just moves the pointer.
bool SetCodePage(int number) {
    const CodePageTables* found = FindCodePage(number);
    if (found == nullptr) return false;
    page = found;
    return true;
}

int CodePage() { return page->number; }
uint8_t SystemCharSet() { return page->charSet; }
bool HasWideCharacters() { return page->isWide; }

size_t AnsiCharLength(std::string_view text, size_t at) {
    if (at >= text.size()) return 0;
    // A lead as the last byte, or before a byte under 0x40, stands alone: 81 30 is two characters,
    // 81 40 is one.
    if (!page->isWide || at + 1 == text.size()) return 1;
    bool isPair =
        page->leads[static_cast<uint8_t>(text[at])] && static_cast<uint8_t>(text[at + 1]) >= kFirstTrailByte;
    return isPair ? 2 : 1;
}

AnsiCharacter AnsiCharAt(std::string_view text, size_t at) {
    // `at` has to lie inside the text, as the byte is read before any length is looked at.
    auto byte = static_cast<uint8_t>(text[at]);
    if (!page->isWide || AnsiCharLength(text, at) == 1) return byte;
    return static_cast<AnsiCharacter>(byte << 8 | static_cast<uint8_t>(text[at + 1]));
}

// A byte doesn't show by itself whether it is a trail, so the run of possible leads before it is
// counted. In 41 81 82 41 with `at` 4 the run begins at 1 and the last byte is 2 further on; the
// distance is even, so that byte is a character of its own.
size_t AnsiPrevious(std::string_view text, size_t at) {
    if (at <= 1) return 0;
    size_t start = at - 1;
    if (!page->isWide) return start;
    // Behind a byte that can't lead, a character begins; from there on the bytes go in pairs.
    size_t first = start;
    while (first > 0 && page->leads[static_cast<uint8_t>(text[first - 1])]) --first;
    // An odd distance alone is not enough: a last byte below 0x40 can't be a trail.
    bool isTrail = (start - first) % 2 == 1 && AnsiCharLength(text, start - 1) == 2;
    return isTrail ? start - 1 : start;
}

size_t AnsiFit(std::string_view text, size_t size) {
    if (size >= text.size()) return text.size();
    // Finds the character that holds the first byte cut off. If it begins earlier, the cut moves
    // before it: 81 40 81 40 with size 3 gives 2.
    size_t before = AnsiPrevious(text, size + 1);
    return before + AnsiCharLength(text, before) > size ? before : size;
}

size_t AnsiFind(std::string_view text, std::string_view set, size_t from) {
    if (!page->isWide) return set.size() == 1 ? text.find(set[0], from) : text.find_first_of(set, from);
    // Going by characters passes over the 5C in 83 5C, which a plain search would report as a
    // backslash.
    for (; from < text.size(); from += AnsiCharLength(text, from)) {
        if (set.find(text[from]) != std::string_view::npos) return from;
    }
    return std::string_view::npos;
}

size_t AnsiFindLast(std::string_view text, std::string_view set) {
    size_t found = text.find_last_of(set);
    // A hit counts only where a character begins; one on a trail byte sends the search further
    // left.
    while (page->isWide && found != std::string_view::npos && AnsiPrevious(text, found + 1) != found) {
        found = found == 0 ? std::string_view::npos : text.find_last_of(set, found - 1);
    }
    return found;
}

bool AnsiEndsWith(std::string_view text, std::string_view set) {
    // The last character is searched as a text of its own, so a match can only be at 0.
    return !text.empty() && AnsiFindLast(text.substr(AnsiPrevious(text, text.size())), set) == 0;
}

char32_t UnicodeFromAnsi(AnsiCharacter character) {
    const char16_t code = page->unicode[character];
    // 0 in the table means no character, except for character 0 itself. A lone 0x81 in 932 gives
    // 0xF881.
    return code != 0 || character == 0 ? code : kFreePlaces + character % 256;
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
            // A text that ends inside a character is refused; an empty one passes.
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
        // The lead goes out under its private number, so AnsiFromUtf8 can put the byte back in
        // front of the trail.
        if (character > 0xFF && page->unicode[character] == 0) {  // then each byte stands for itself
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
        const char32_t code = NextUtf8(utf8, at);
        AnsiCharacter character = code < 0x10000 ? page->characters[code] : 0;
        // 0 from the table means lacking, but U+0000 really is character 0 and stays.
        if (character == 0 && code != 0) character = '?';
        if (character > 0xFF) text.push_back(static_cast<char>(character >> 8));
        text.push_back(static_cast<char>(character));
    }
    return text;
}

uint8_t AnsiUpper(uint8_t character) { return page->upper[character]; }
uint8_t AnsiLower(uint8_t character) { return page->lower[character]; }
bool IsAnsiAlpha(uint8_t character) {
    // Letter keys fill the range between the digits and the upper bytes of wide code pages, so
    // those bytes are never letters here.
    uint16_t letter = page->sort[character].letter;
    return letter >= kLetterKeys && letter < kKeysBehindLetters;
}
bool IsSameLetter(uint8_t a, uint8_t b) {
    return AnsiLower(a) == AnsiLower(b) || AnsiUpper(a) == b || AnsiUpper(b) == a;
}
std::string AnsiUpper(std::string_view text) { return MapLetters(text, page->upper); }
std::string AnsiLower(std::string_view text) { return MapLetters(text, page->lower); }

int CompareAnsi(std::string_view a, std::string_view b) { return Compare(a, b, true); }
int CompareAnsiNoCase(std::string_view a, std::string_view b) { return Compare(a, b, false); }

}  // namespace platform
