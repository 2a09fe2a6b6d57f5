/*
 * Picks numbers and lines out of a text without copying it; results are views or positions in the
 * caller's text. Which characters make up a number comes from the system's separator settings,
 * asked anew for each place tried. On a double-byte system the walks go by whole characters, since
 * the second byte of one may look like a delimiter.
 */
#include "player/script/values/text_parts.h"

#include <algorithm>

#include "player/core/intl.h"
#include "player/core/str.h"

namespace player {

namespace {

// Reads on through a text for as long as its characters belong to a set.
class NumberReader {
 public:
    NumberReader(std::string_view text, size_t at) : text_(text), at_(at) {}

    size_t at() const { return at_; }
    bool Take(const std::string& set) {
        size_t length = StrCharLength(text_, at_);
        bool isMember = length == 1 ? set.find(text_[at_]) != std::string::npos
                                    : length != 0 && StrCharInSet(text_.substr(at_), set);
        if (isMember) at_ += length;
        return isMember;
    }

 private:
    std::string_view text_;
    size_t at_;
};

// Where the number that begins there ends; `at` itself when none does.
size_t NumberEnd(std::string_view text, size_t at) {
    const IntlSeparators& separators = GetIntlSeparators();
    NumberReader reader(text, at);
    reader.Take(separators.signSet);
    size_t digitsAt = reader.at();
    while (reader.Take(separators.digitSet)) continue;
    size_t end = reader.at();
    // A decimal sign belongs to the number only with a digit behind it: "5." ends at 1, "2.5" at
    // 3.
    if (reader.Take(separators.decimalSet) && reader.Take(separators.digitSet)) {
        while (reader.Take(separators.digitSet)) continue;
        end = reader.at();
    }
    // A lone sign moves digitsAt but brings no digits, so it is no number.
    return end == digitsAt ? at : end;
}

size_t FindDelimiter(std::string_view text, char delimiter, size_t from) {
    if (!GetStrSettings().doubleByte) return text.find(delimiter, from);
    // The search starts in the middle of the text, so `from` must be the start of a character.
    size_t found = StrFindChar(text.substr(from), delimiter);
    return found == std::string_view::npos ? found : from + found;
}

}  // namespace

std::string_view NextNumber(std::string_view& text) {
    // Each place is tried in turn, so "1-2" gives "1" and then "-2", and "1.2.3" gives "1.2" and
    // then ".3".
    for (size_t at = 0; at < text.size(); at += StrCharLength(text, at)) {
        size_t end = NumberEnd(text, at);
        if (end == at) continue;
        std::string_view number = text.substr(at, end - at);
        text.remove_prefix(end);
        return number;
    }
    text = {};
    return {};
}

int TextNumberCount(std::string_view text) {
    int count = 0;
    while (!NextNumber(text).empty()) ++count;
    return count;
}

LinePlace FindLinePlace(std::string_view text, char delimiter, int32_t lineEnds) {
    size_t from = 0;
    for (; lineEnds > 0; --lineEnds) {
        size_t end = FindDelimiter(text, delimiter, from);
        // For "a\rb" and three line ends, one is found, and the answer is at 3 with 2 missing.
        if (end == std::string_view::npos) return {text.size(), lineEnds};
        from = end + 1;
    }
    return {from, 0};
}

bool EndsWithDelimiter(std::string_view text, char delimiter) {
    return text.ends_with(delimiter) && IsSingleByteCharAt(text, StrPrevChar(text, text.size()));
}

int TextLineCount(std::string_view text, char delimiter) {
    if (text.empty()) return 0;
    int count = 1;
    for (size_t at = 0; (at = FindDelimiter(text, delimiter, at)) != std::string_view::npos; ++at) ++count;
    // So "a\r\r" counts 1 line, "\r" also 1, and "\r\r" 2.
    size_t kept = text.size() == 1 ? 0 : 1;  // the first character stays a line, whatever it is
    while (text.size() > kept && EndsWithDelimiter(text, delimiter)) {
        text.remove_suffix(1);
        --count;
    }
    return count;
}

}  // namespace player
