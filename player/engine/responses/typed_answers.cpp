/*
 * Judges a typed answer against the title of a response. MatchesResponse cuts the title at its
 * bars and tries one alternative after the other until one answers yes. Alternative pairs the
 * typed words with its own and notes each pair as a key in a set of matched words. That set
 * belongs to the caller when words of earlier tries count, and is cleared for each alternative
 * otherwise. Two further comparisons treat the text as a single piece, for answers whose spaces
 * are ignored or that have none.
 */
#include "player/engine/responses/typed_answers.h"

#include <algorithm>
#include <vector>

#include "player/core/str.h"
#include "player/script/values/text_pattern.h"
#include "player/store/icons/icon_settings.h"

namespace player {

namespace {

constexpr uint32_t kWordsPerAlternative = 1024;

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// NextWord takes each word off the front of `text`. The results are views, so the string behind
// them must outlive them.
std::vector<std::string_view> WordsOf(std::string_view text) {
    std::vector<std::string_view> words;
    for (std::string_view word = NextWord(text); !word.empty(); word = NextWord(text)) words.push_back(word);
    return words;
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
            // FindWord gives the first free word, so in fixed order the numbers must rise. For the
            // title "red green", typing "green red" finds 2 and then 1, and fails unless
            // additional words are ignored.
            if (found == 0 || (!options_.anyWordOrder && found <= last)) {
                bool isNoise = options_.ignorePunctuation && std::ranges::all_of(word, TextIsPunct);
                if (options_.ignoreAdditionalWords || isNoise) continue;
                return false;
            }
            matched_.Add(Key(found));
            last = found;
            ++count;
        }
        // Counts this alternative's words from all tries. With the title "red blue", "red" at the
        // first try leaves key 1025 and fails with 1 of 2; "blue" at the second adds 1026 and
        // matches. Order is checked within one try only, as `last` starts at 0 each time.
        if (options_.incremental) {
            count = static_cast<uint32_t>(std::ranges::count_if(
                matched_.values(), [&](uint32_t key) { return key / kWordsPerAlternative == number_; }));
        }
        size_t required =
            options_.wordsRequired > 0 ? static_cast<size_t>(options_.wordsRequired) : words_.size();
        // An alternative without words requires 0 by default, so an empty entry matches it.
        return count >= required;
    }

 private:
    // Word 3 of alternative 2 has key 2051, and dividing by 1024 gives back 2. This holds for up
    // to 1023 words in an alternative.
    uint32_t Key(uint32_t word) const { return number_ * kWordsPerAlternative + word; }

    // The first word that the typed one matches and that is not taken yet; 0 for none.
    uint32_t FindWord(std::string_view typed) const {
        TextFindOptions options{options_.ignoreCase, options_.ignorePunctuation, true};
        for (uint32_t word = 1; word <= words_.size(); ++word) {
            // A title that repeats a word wants it typed as often. When earlier tries count, a
            // word typed again later finds its place taken and is treated as an additional one.
            if (matched_.Contains(Key(word))) continue;
            size_t length = TextFind(typed, words_[word - 1], options);
            if (length == kNoMatch) continue;
            // The pattern must account for the whole typed word. If it ends after "cat" in "cats",
            // the remaining "s" rules the word out; only ignored punctuation may remain.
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

std::string WithoutSpaces(std::string_view text) {
    std::string spaceless(text);
    std::erase(spaceless, ' ');
    return spaceless;
}

// What is typed without its spaces is one word, and so is the alternative then.
bool MatchesAsOneWord(std::string_view text, std::string_view typed, ResponseOptions options) {
    // The joined text is a single word, so a higher required number could not be reached. The
    // caller's set of matched words stays untouched.
    options.incremental = false;
    options.wordsRequired = 1;
    std::string word = WithoutSpaces(text);
    MatchedWords matched;
    return Alternative(1, word, options, matched).Matches(typed);
}

// Where no spaces part the words, what an asterisk stands for may hold several.
bool MatchesAsAWhole(std::string_view text, std::string_view typed, const ResponseOptions& options) {
    while (text.ends_with(' ')) text.remove_suffix(1);
    return GetStrSettings().doubleByte && typed.find(' ') == typed.npos &&
           TextFind(typed, text, {options.ignoreCase, options.ignorePunctuation, true}) == typed.size();
}

}  // namespace

ResponseOptions ReadResponseOptions(NodeId icon) {
    ResponseOptions options;
    options.ignoreCase = Setting(icon, kEntryIgnoresCase);
    options.ignorePunctuation = Setting(icon, kEntryIgnoresPunctuation);
    options.ignoreAdditionalWords = Setting(icon, kEntryIgnoresExtraWords);
    options.anyWordOrder = Setting(icon, kEntryAnyWordOrder);
    options.ignoreSpaces = Setting(icon, kEntryIgnoresSpaces);
    options.incremental = Setting(icon, kEntryKeepsWords);
    return options;
}

bool MatchesResponse(std::string_view title, std::string_view typed, int tries,
                     const ResponseOptions& options, MatchedWords& matched) {
    std::string spaceless;
    if (options.ignoreSpaces) {
        spaceless = WithoutSpaces(typed);
        typed = spaceless;
    }
    MatchedWords ownWords;
    std::string_view rest = WithoutComment(title);
    bool isLast = false;
    // Alternatives are numbered by their place in the title, and a skipped one uses up its number
    // too. Keys kept from earlier tries therefore still point to the same alternative.
    for (uint32_t number = 1; !isLast; ++number) {
        size_t end = std::min(FindUnescaped(rest, '|'), rest.size());
        isLast = end == rest.size();
        std::string_view text = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
        if (text.starts_with('#')) {
            text.remove_prefix(1);
            // For "#2yes" the first try gives 2 != 1 and skips the alternative; at the second try
            // the digits are removed and "yes" is judged. A "#" without a digit restricts nothing.
            if (!text.empty() && IsDigit(text[0]) && text[0] - '0' != tries) continue;
            while (!text.empty() && IsDigit(text[0])) text.remove_prefix(1);
        }
        bool isNegated = text.starts_with('~');
        if (isNegated) text.remove_prefix(1);
        ownWords.Clear();
        Alternative alternative(number, text, options, options.incremental ? matched : ownWords);
        bool matches = alternative.Matches(typed) ||
                       (options.ignoreSpaces && MatchesAsOneWord(text, typed, options)) ||
                       MatchesAsAWhole(text, typed, options);
        // With "~cat", typing "dog" matches nothing and so answers yes. A negated alternative
        // needs all three comparisons to fail.
        if (matches != isNegated) return true;
    }
    return false;
}

}  // namespace player
