/*
 * Matches patterns at the start of a text and cuts texts into words. TextFind hands a shared
 * character comparer to one of two matchers: one goes back to the last asterisk and stops at the
 * first match, the other follows all ways at once to find the longest. Both work on the pattern
 * with its backslashes still in it; FindUnescaped and WithoutComment step over escaped characters
 * in the same way. Word functions follow the double-byte setting, and there a replaceable function
 * says where a word ends.
 */
#include "player/script/values/text_pattern.h"

#include <algorithm>
#include <vector>

#include "platform/system/codepage.h"
#include "player/core/str.h"

namespace player {

namespace {

// Until SetWideWordEnd brings another function, a whole run between blanks is one word.
size_t (*wideWordEnd)(std::string_view text) = [](std::string_view text) { return text.size(); };

// Compares characters of text and pattern, which take two bytes each on a double-byte system.
class Characters {
 public:
    Characters(std::string_view text, std::string_view pattern, TextFindOptions options)
        : text_(text), pattern_(pattern), options_(options), isDoubleByte_(GetStrSettings().doubleByte) {}

    // The positions behind the character there, which in the pattern a backslash may precede.
    size_t BehindInText(size_t at) const { return at + (isDoubleByte_ ? StrCharLength(text_, at) : 1); }
    size_t BehindInPattern(size_t at) const {
        // Steps over the backslash and the character it protects together. The backslash has a
        // character behind it here, because Match refuses a pattern that ends in one and callers
        // ask only after a match.
        if (pattern_[at] == '\\') ++at;
        return at + (isDoubleByte_ ? std::max<size_t>(StrCharLength(pattern_, at), 1) : 1);
    }
    bool Match(size_t textAt, size_t patternAt) const {
        // Tested before the backslash is taken off, so an escaped question mark matches only
        // itself.
        if (pattern_[patternAt] == '?') return true;
        if (pattern_[patternAt] == '\\' && ++patternAt == pattern_.size()) return false;
        // When either character has two bytes, they are compared whole; comparing single bytes
        // could take half of one for a letter.
        if (isDoubleByte_ &&
            (!IsSingleByteCharAt(text_, textAt) || !IsSingleByteCharAt(pattern_, patternAt))) {
            return StrCharEqual(text_.substr(textAt), pattern_.substr(patternAt));
        }
        uint8_t a = static_cast<uint8_t>(text_[textAt]), b = static_cast<uint8_t>(pattern_[patternAt]);
        return a == b || (options_.ignoreCase && platform::IsSameLetter(a, b));
    }
    bool MaySkip(size_t textAt) const { return options_.skipPunct && TextIsPunct(text_[textAt]); }

 private:
    std::string_view text_;
    std::string_view pattern_;
    TextFindOptions options_;
    bool isDoubleByte_;
};

// Only the last asterisk need be tried anew: what an earlier one could still find, the last one finds as well.
size_t FirstMatch(std::string_view text, std::string_view pattern, const Characters& characters) {
    size_t textAt = 0, patternAt = 0;
    size_t retryText = kNoMatch, retryPattern = 0;
    while (patternAt < pattern.size()) {
        if (pattern[patternAt] == '*') {
            patternAt = std::min(pattern.find_first_not_of('*', patternAt), pattern.size());
            // An asterisk at the end takes all the rest, so nothing more need be compared.
            if (patternAt == pattern.size()) return text.size();
            retryText = textAt;
            retryPattern = patternAt;
        } else if (textAt < text.size() && characters.Match(textAt, patternAt)) {
            textAt = characters.BehindInText(textAt);
            patternAt = characters.BehindInPattern(patternAt);
        } else if (textAt < text.size() && characters.MaySkip(textAt)) {
            ++textAt;
        } else if (textAt < text.size() && retryText != kNoMatch) {
            // The asterisk swallows one more character and the pattern behind it starts afresh.
            // For "aab" and "*ab", the try at 0 fails on the second "a", the try at 1 succeeds,
            // and the result is 3.
            retryText = characters.BehindInText(retryText);
            textAt = retryText;
            patternAt = retryPattern;
        } else {
            // The text has run out with pattern left over, or a character differs and no asterisk
            // came before it.
            return kNoMatch;
        }
    }
    return textAt;
}

// Follows all ways through the pattern at once, character by character of the text.
size_t LongestMatch(std::string_view text, std::string_view pattern, const Characters& characters) {
    // here[i] says that the first i bytes of the pattern can match the text up to textAt; next
    // says the same for one character further on. The extra last place stands for the whole
    // pattern matched.
    std::vector<bool> here(pattern.size() + 1), next(pattern.size() + 1);
    here[0] = true;
    size_t longest = kNoMatch;
    for (size_t textAt = 0;; textAt = characters.BehindInText(textAt)) {
        bool goesOn = false;
        std::fill(next.begin(), next.end(), false);
        for (size_t at = 0; at < pattern.size(); ++at) {
            if (!here[at]) continue;
            if (pattern[at] == '*') {
                // The asterisk may match nothing, so the place behind it is reached at once; the
                // loop runs upwards and still visits it in this pass. It may also take this
                // character and stay.
                here[at + 1] = next[at] = goesOn = true;
            } else if (textAt < text.size() && characters.Match(textAt, at)) {
                next[characters.BehindInPattern(at)] = goesOn = true;
            } else if (textAt < text.size() && characters.MaySkip(textAt)) {
                next[at] = goesOn = true;
            }
        }
        // Looked at after the pass, since an asterisk at the end may just have reached this place.
        // Later finds replace earlier ones: "abab" with "*b" gives 2, then 4, where FirstMatch
        // stops at 2.
        if (here[pattern.size()]) longest = textAt;
        if (textAt >= text.size() || !goesOn) return longest;
        std::swap(here, next);
    }
}

}  // namespace

bool TextIsPunct(char character) {
    // The bounds leave out bytes of 0x80 and above whether char is signed or not, so the lead byte
    // of a double-byte character is not punctuation.
    return character > ' ' && character < 127 && (character < '0' || character > '9') &&
           !platform::IsAnsiAlpha(static_cast<uint8_t>(character));
}

bool TextIsBlank(std::string_view text, size_t at) {
    // The end is tested first, because the other tests read the character.
    return at >= text.size() || TextIsSpace(text, at) || TextIsPunct(text[at]);
}

void SetWideWordEnd(size_t (*wordEnd)(std::string_view text)) { wideWordEnd = wordEnd; }

std::string_view NextWord(std::string_view& text) {
    size_t start = 0, end = 0;
    if (GetStrSettings().doubleByte) {
        while (start < text.size() && TextIsSpace(text, start)) start += StrCharLength(text, start);
        for (end = start; end < text.size() && !TextIsSpace(text, end);) end += StrCharLength(text, end);
        if (end > start)
            end = start + std::max(wideWordEnd(text.substr(start, end - start)), StrCharLength(text, start));
    } else {
        auto isSpace = [](char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; };
        while (start < text.size() && isSpace(text[start])) ++start;
        for (end = start; end < text.size() && !isSpace(text[end]);) ++end;
    }
    std::string_view word = text.substr(start, end - start);
    text.remove_prefix(std::min(end, text.size()));
    return word;
}

int TextWordCount(std::string_view text) {
    int count = 0;
    while (!NextWord(text).empty()) ++count;
    return count;
}

bool TextIsWordEnd(std::string_view text, size_t matchStart, size_t matchEnd) {
    if (matchStart == matchEnd) return false;
    if (!GetStrSettings().doubleByte) return TextIsBlank(text, matchEnd);
    auto classChanges = [text](size_t at) {
        return at == 0 || GetCharClass(text, StrPrevChar(text, at)) != GetCharClass(text, at);
    };
    // Without blanks between words, a change of character class marks a border, and the match must
    // have one on both sides. The end of the text counts as blank, so no class is asked for there.
    return classChanges(matchStart) && (TextIsBlank(text, matchEnd) || classChanges(matchEnd));
}

size_t TextFind(std::string_view text, std::string_view pattern, TextFindOptions options) {
    Characters characters(text, pattern, options);
    return options.longest ? LongestMatch(text, pattern, characters) : FirstMatch(text, pattern, characters);
}

size_t FindUnescaped(std::string_view text, char character) {
    for (size_t at = 0; at < text.size(); at += StrCharLength(text, at)) {
        // Compared before the backslash is skipped, so a search for a backslash finds one, too. In
        // "a\*b*" the asterisk found is the one at 4.
        if (text[at] == character) return at;
        if (text[at] == '\\') ++at;
    }
    return std::string_view::npos;
}

std::string_view WithoutComment(std::string_view text) {
    for (size_t at = 0; at < text.size(); at += StrCharLength(text, at)) {
        if (text.substr(at).starts_with("--")) return text.substr(0, at);
        // Skipping the escaped character means one backslash is enough to keep two hyphens:
        // "a\--b" stays whole.
        if (text[at] == '\\') ++at;
    }
    return text;
}

std::string PreparePattern(std::string_view text) {
    std::string prepared;
    // The comment must go while the backslashes are still there, or escaped hyphens would start
    // one. So "a\*b--c" becomes "a*b", in which the asterisk no longer differs from a wildcard.
    text = WithoutComment(text);
    for (size_t at = 0; at < text.size(); at += StrCharLength(text, at)) {
        if (text[at] == '\\') ++at;
        prepared += text.substr(at, StrCharLength(text, at));
    }
    return prepared;
}

}  // namespace player
