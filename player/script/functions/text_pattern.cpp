#include "player/script/functions/text_pattern.h"

#include <algorithm>
#include <vector>

#include "platform/system/codepage.h"
#include "player/core/str.h"
#include "player/store/icons/node_record.h"

namespace player {

namespace {

constexpr uint32_t kWordsPerAlternative = 1024;

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// Compares characters of text and pattern, which take two bytes each on a double-byte system.
class Characters {
 public:
    Characters(std::string_view text, std::string_view pattern, TextFindOptions options)
        : text_(text), pattern_(pattern), options_(options), isDoubleByte_(GetStrSettings().doubleByte) {}

    size_t TextStep(size_t at) const { return isDoubleByte_ ? StrCharLength(text_, at) : 1; }
    // The pattern's position behind the character there, which a backslash may precede.
    size_t PatternStep(size_t at) const {
        if (pattern_[at] == '\\') ++at;
        return at + (isDoubleByte_ ? std::max<size_t>(StrCharLength(pattern_, at), 1) : 1);
    }
    bool Match(size_t textAt, size_t patternAt) const {
        if (pattern_[patternAt] == '?') return true;
        if (pattern_[patternAt] == '\\' && ++patternAt == pattern_.size()) return false;
        if (isDoubleByte_ &&
            (!IsSingleByteCharAt(text_, textAt) || !IsSingleByteCharAt(pattern_, patternAt))) {
            return StrCharEqual(text_.substr(textAt), pattern_.substr(patternAt));
        }
        uint8_t a = static_cast<uint8_t>(text_[textAt]), b = static_cast<uint8_t>(pattern_[patternAt]);
        return a == b || (options_.ignoreCase && platform::AnsiLower(a) == platform::AnsiLower(b));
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
            if (patternAt == pattern.size()) return text.size();
            retryText = textAt;
            retryPattern = patternAt;
        } else if (textAt < text.size() && characters.Match(textAt, patternAt)) {
            textAt += characters.TextStep(textAt);
            patternAt = characters.PatternStep(patternAt);
        } else if (textAt < text.size() && characters.MaySkip(textAt)) {
            ++textAt;
        } else if (textAt < text.size() && retryText != kNoMatch) {
            retryText += characters.TextStep(retryText);
            textAt = retryText;
            patternAt = retryPattern;
        } else {
            return kNoMatch;
        }
    }
    return textAt;
}

// Follows all ways through the pattern at once, character by character of the text.
size_t LongestMatch(std::string_view text, std::string_view pattern, const Characters& characters) {
    std::vector<bool> here(pattern.size() + 1), next(pattern.size() + 1);
    here[0] = true;
    size_t longest = kNoMatch;
    for (size_t textAt = 0;; textAt += characters.TextStep(textAt)) {
        bool goesOn = false;
        std::fill(next.begin(), next.end(), false);
        for (size_t at = 0; at < pattern.size(); ++at) {
            if (!here[at]) continue;
            if (pattern[at] == '*') {
                here[at + 1] = next[at] = goesOn = true;
            } else if (textAt < text.size() && characters.Match(textAt, at)) {
                next[characters.PatternStep(at)] = goesOn = true;
            } else if (textAt < text.size() && characters.MaySkip(textAt)) {
                next[at] = goesOn = true;
            }
        }
        if (here[pattern.size()]) longest = textAt;
        if (textAt >= text.size() || !goesOn) return longest;
        std::swap(here, next);
    }
}

std::vector<std::string_view> WordsOf(std::string_view text) {
    std::vector<std::string_view> words;
    for (std::string_view word = NextWord(text); !word.empty(); word = NextWord(text)) words.push_back(word);
    return words;
}

// Up to an unescaped "--".
std::string_view WithoutComment(std::string_view text) {
    for (size_t at = 0; at < text.size(); ++at) {
        if (text.substr(at).starts_with("--")) return text.substr(0, at);
        if (text[at] == '\\') ++at;
    }
    return text;
}

// One alternative of a response's title.
class Alternative {
 public:
    Alternative(uint32_t number, std::string_view text, const ResponseOptions& options, MatchedWords& matched)
        : number_(number), words_(WordsOf(text)), options_(options), matched_(matched) {}

    bool Matches(std::string_view typed) {
        uint32_t count = 0, last = 0;
        for (std::string_view word : WordsOf(typed)) {
            uint32_t found = FindWord(word);
            if (found == 0 || (!options_.anyWordOrder && found <= last)) {
                bool isNoise = options_.ignorePunctuation && std::ranges::all_of(word, TextIsPunct);
                if (options_.ignoreAdditionalWords || isNoise) continue;
                return false;
            }
            matched_.Add(Key(found));
            last = found;
            ++count;
        }
        if (options_.incremental) {
            count = static_cast<uint32_t>(std::ranges::count_if(
                matched_.values(), [&](uint32_t key) { return key / kWordsPerAlternative == number_; }));
        }
        size_t required =
            options_.wordsRequired > 0 ? static_cast<size_t>(options_.wordsRequired) : words_.size();
        return count >= required;
    }

 private:
    uint32_t Key(uint32_t word) const { return number_ * kWordsPerAlternative + word; }

    // The first word that the typed one matches and that is not taken yet; 0 for none.
    uint32_t FindWord(std::string_view typed) const {
        TextFindOptions options{options_.ignoreCase, options_.ignorePunctuation, true};
        for (uint32_t word = 1; word <= words_.size(); ++word) {
            if (matched_.Contains(Key(word))) continue;
            size_t length = TextFind(typed, words_[word - 1], options);
            if (length == kNoMatch) continue;
            std::string_view rest = typed.substr(length);
            if (rest.empty() || (options_.ignorePunctuation && std::ranges::all_of(rest, TextIsPunct)))
                return word;
        }
        return 0;
    }

    uint32_t number_;
    std::vector<std::string_view> words_;
    const ResponseOptions& options_;
    MatchedWords& matched_;
};

}  // namespace

bool TextIsPunct(char character) {
    return character > ' ' && character < 127 && !IsDigit(character) &&
           !platform::IsAnsiAlpha(static_cast<uint8_t>(character));
}

std::string_view NextWord(std::string_view& text) {
    size_t start = 0;
    while (start < text.size() && TextIsSpace(text, start)) start += StrCharLength(text, start);
    size_t end = start;
    while (end < text.size() && !TextIsSpace(text, end)) end += StrCharLength(text, end);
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
    return matchEnd >= text.size() || TextIsSpace(text, matchEnd) || TextIsPunct(text[matchEnd]);
}

size_t TextFind(std::string_view text, std::string_view pattern, TextFindOptions options) {
    Characters characters(text, pattern, options);
    return options.longest ? LongestMatch(text, pattern, characters) : FirstMatch(text, pattern, characters);
}

size_t FindUnescaped(std::string_view text, char character) {
    for (size_t at = 0; at < text.size(); ++at) {
        if (text[at] == character) return at;
        if (text[at] == '\\') ++at;
    }
    return std::string_view::npos;
}

std::string PreparePattern(std::string_view text) {
    std::string prepared;
    text = WithoutComment(text);
    for (size_t at = 0; at < text.size(); ++at) {
        if (text[at] == '\\' && ++at == text.size()) break;
        prepared.push_back(text[at]);
    }
    return prepared;
}

ResponseOptions ReadResponseOptions(NodeId icon) {
    constexpr uint16_t kMarks = 257;
    auto isSet = [icon](uint16_t spec) { return NodeGetProperty(icon, kMarks, spec) != 0; };
    ResponseOptions options;
    options.ignoreCase = isSet(1920);
    options.ignorePunctuation = isSet(1600);
    options.ignoreAdditionalWords = isSet(1040);
    options.anyWordOrder = isSet(776);
    options.ignoreSpaces = isSet(1312);
    options.incremental = isSet(516);
    return options;
}

bool MatchesResponse(std::string_view title, std::string_view typed, int tries,
                     const ResponseOptions& options, MatchedWords& matched) {
    std::string spaceless;
    if (options.ignoreSpaces) {
        std::ranges::remove_copy(typed, std::back_inserter(spaceless), ' ');
        typed = spaceless;
    }
    MatchedWords ownWords;
    std::string_view rest = WithoutComment(title);
    for (uint32_t number = 1; !rest.empty(); ++number) {
        size_t end = std::min(FindUnescaped(rest, '|'), rest.size());
        std::string_view text = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
        if (text.starts_with('#')) {
            text.remove_prefix(1);
            if (!text.empty() && IsDigit(text[0]) && text[0] - '0' != tries) continue;
            while (!text.empty() && IsDigit(text[0])) text.remove_prefix(1);
        }
        bool isNegated = text.starts_with('~');
        if (isNegated) text.remove_prefix(1);
        ownWords.Clear();
        Alternative alternative(number, text, options, options.incremental ? matched : ownWords);
        if (alternative.Matches(typed) != isNegated) return true;
    }
    return false;
}

}  // namespace player
