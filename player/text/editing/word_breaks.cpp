/*
 * Finds the ends of words and tells whether a break may fall between two characters. On a
 * single-byte system only blanks separate words, and `TextBreakAllowed` always refuses. On a
 * double-byte system the walks backwards and forwards ask it at each character, and the options
 * choose between line-breaking rules, word classes and the plain test for Western characters. The
 * rules come from string resources, read once at first need.
 */
#include "player/text/editing/word_breaks.h"

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "platform/system/codepage.h"
#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/core/str_width.h"

namespace player {

namespace {

constexpr int kAllWidths = kWidthLetters | kWidthDigits | kWidthSymbols | kWidthKatakana;

// One character can carry several of these. The first two forbid a break on their own; the digit
// bits count only together with a fitting neighbour.
enum BreakClass : int {
    kNoBreakBefore = 0x01,
    kNoBreakAfter = 0x02,
    kDigit = 0x10,
    kFollowsDigit = 0x20,
    kPrecedesDigit = 0x40,
};

struct BreakRules {
    // The transparent comparison lets a `string_view` be looked up without building a string.
    std::map<std::string, int, std::less<>> classes;
    std::set<std::pair<uint16_t, uint16_t>> pairs;  // that stay together, in their half-width forms

    int ClassOf(std::string_view text) const {
        // Only the first character counts, so callers may pass the whole rest of a text.
        auto found = classes.find(text.substr(0, TextCharLength(text, 0)));
        return found == classes.end() ? 0 : found->second;
    }
};

std::vector<std::string> CharactersOf(std::string_view text) {
    std::vector<std::string> characters;
    // Every character is at least one byte long, so the text shrinks each time and the loop ends.
    for (; !text.empty(); text.remove_prefix(characters.back().size())) {
        characters.emplace_back(text.substr(0, TextCharLength(text, 0)));
    }
    return characters;
}

BreakRules InitLineBreakClasses() {
    constexpr int kNotFirstTexts = 7792, kNotLastTexts = 7794, kPairTexts = 7796;  // two of each
    BreakRules rules;
    auto mark = [&rules](const std::string& characters, int bits) {
        for (const std::string& character : CharactersOf(characters)) rules.classes[character] |= bits;
    };
    auto textsOf = [](int base) {
        std::string wide = platform::AnsiFromUtf8(LoadResString(0, base));
        // Done before the second text is added, so a question mark in that one stays.
        std::erase(wide, '?');  // characters that this code page lacks
        return wide + LoadResString(1, base);
    };
    const std::string digits = "0123456789" + StrCopyFullWidth("0123456789", kWidthDigits);
    mark(digits, kDigit);
    mark(textsOf(kNotFirstTexts), kNoBreakBefore);
    mark(textsOf(kNotLastTexts), kNoBreakAfter);
    std::vector<std::string> firsts = CharactersOf(LoadResString(0, kPairTexts));
    std::vector<std::string> seconds = CharactersOf(LoadResString(1, kPairTexts));
    // The two texts are matched by index; what one has beyond the other's length is left out.
    for (size_t i = 0; i < std::min(firsts.size(), seconds.size()); ++i) {
        if (firsts[i] == "0" && seconds[i] == "0") {  // "0" stands for every digit
            mark(digits, kFollowsDigit | kPrecedesDigit);
        } else if (firsts[i] == "0") {
            // If "0" is paired with "%", then "%" gets this bit, and no break falls between "5"
            // and "%".
            mark(seconds[i], kFollowsDigit);
        } else if (seconds[i] == "0") {
            mark(firsts[i], kPrecedesDigit);
        } else {
            // Folding to half width lets one entry serve both widths; `RulesForbidBreak` folds in
            // the same way before it looks.
            rules.pairs.emplace(HalfWidthOfChar(firsts[i], kAllWidths),
                                HalfWidthOfChar(seconds[i], kAllWidths));
        }
    }
    return rules;
}

bool RulesForbidBreak(std::string_view first, std::string_view second) {
    // Built at the first call and kept, so resources and code page must be ready by then.
    static const BreakRules rules = InitLineBreakClasses();
    int before = rules.ClassOf(first);
    int behind = rules.ClassOf(second);
    return (before & kNoBreakAfter) || (behind & kNoBreakBefore) ||
           ((before & kDigit) && (behind & kFollowsDigit)) ||
           ((before & kPrecedesDigit) && (behind & kDigit)) ||
           rules.pairs.contains({HalfWidthOfChar(first, kAllWidths), HalfWidthOfChar(second, kAllWidths)});
}

bool IsWestern(std::string_view character) {
    if (static_cast<uint8_t>(character.front()) < 0x80) return true;
    CharClass kind = GetCharClass(character);
    // Full-width letters, symbols, blanks and digits count as Western only under Japanese rules;
    // no plain break then falls between two of them.
    return GetStrSettings().JapaneseRules() && (kind == kCharWideLetter || kind == kCharWideSymbol ||
                                                kind == kCharWideBlank || kind == kCharWideDigit);
}

CharClass WordClassOf(std::string_view character, int options) {
    CharClass kind = GetCharClass(character);
    bool joins = (options & kJoinPunctuation) != 0;
    // Digits pass as letters, so "a1" is one word. Half-width and full-width letters remain
    // different classes, with a break between them.
    if (kind == kCharDigit || (joins && kind == kCharPunctuation)) return kCharLetter;
    return kind == kCharWideDigit || (joins && kind == kCharWideSymbol) ? kCharWideLetter : kind;
}

int Previous(std::string_view text, int position) { return static_cast<int>(StrPrevChar(text, position)); }

// Backwards over spaces, then over a word.
int TextWordStart(std::string_view text, int position, int options) {
    int at = position;
    while (at > 0 && TextIsWordSpace(text, Previous(text, at))) at = Previous(text, at);
    // From 4 in "ab  cd" this gives 2, the start of the spaces, instead of going on to 0.
    if (at < position && (options & kStopAfterSpaces) != 0) return at;
    while (at > 0 && !TextIsWordSpace(text, Previous(text, at))) {
        at = Previous(text, at);
        // Asked only after a step back, so a walk that reaches a word takes in at least one
        // character.
        if (at > 0 && TextBreakAllowed(text.substr(Previous(text, at)), text.substr(at), options)) break;
    }
    return at;
}

}  // namespace

int TextCharLength(std::string_view text, int position) {
    return std::max(static_cast<int>(StrCharLength(text, position)), 1);
}

bool TextIsWordSpace(std::string_view text, int position) {
    return text[position] == ' ' ||
           (GetStrSettings().doubleByte && GetCharClass(text, position) == kCharWideBlank);
}

bool TextBreakAllowed(std::string_view first, std::string_view second, int options) {
    if (!GetStrSettings().doubleByte || first.empty() || second.empty()) return false;
    // The rules can only forbid. When they don't, word classes or the Western test still have to
    // allow the break.
    if ((options & kBreakRules) != 0 && RulesForbidBreak(first, second)) return false;
    if ((options & kByWordClass) != 0) return WordClassOf(first, options) != WordClassOf(second, options);
    return !IsWestern(first) || !IsWestern(second);
}

int TextWordEnd(std::string_view text, int position, int options) {
    int at = position;
    auto skipSpaces = [&] {
        while (at < std::ssize(text) && TextIsWordSpace(text, at)) at += TextCharLength(text, at);
    };
    skipSpaces();
    if (at > position && (options & kStopAfterSpaces) != 0) return at;
    while (at < std::ssize(text) && !TextIsWordSpace(text, at)) {
        // Keeps the start of the character just passed, to test the border between it and the
        // next. At the text's end the next one is empty, and no break is reported.
        int character = std::exchange(at, at + TextCharLength(text, at));
        if (TextBreakAllowed(text.substr(character), text.substr(at), options)) break;
    }
    // From 0 in "ab cd" the end is 2, or 3 with the spaces behind.
    if ((options & kWithSpacesBehind) != 0) skipSpaces();
    return at;
}

int TextEditWordBoundary(std::string_view text, int position, WordSide side) {
    int length = static_cast<int>(text.size());
    if (GetStrSettings().doubleByte) {
        constexpr int kOptions = kByWordClass | kStopAfterSpaces;
        if (side == WordSide::kEnd) return TextWordEnd(text, position, kOptions);
        // Steps past the character at the position first, so that it belongs to the word.
        // Otherwise the start of "cd" in "ab cd" would lead back over the space to 2.
        return TextWordStart(text, position < length ? position + TextCharLength(text, position) : length,
                             kOptions);
    }
    // Control characters such as tabs and line ends count as blanks here too.
    auto isBlank = [text](int at) { return static_cast<uint8_t>(text[at]) <= ' '; };
    if (position < length && isBlank(position)) {
        if (side == WordSide::kEnd) return position + 1;
        return position > 0 && isBlank(position - 1) ? position - 1 : position;
    }
    while (side == WordSide::kStart && position > 0 && !isBlank(position - 1)) --position;
    while (side == WordSide::kEnd && position < length && !isBlank(position)) ++position;
    // In "one two", position 5 gives 4 as the start and 7 as the end.
    return position;
}

}  // namespace player
