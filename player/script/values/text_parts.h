// Numbers and lines in a text. (Words are in text_pattern.h.) Lines end with a character of the caller's choice,
// usually a carriage return.
#pragma once

#include <cstdint>
#include <string_view>

namespace player {

// Takes the next number off the text, with all that stands before it; empty when none is left. A number may have
// a sign and a decimal sign: "-2.5", ".5".
std::string_view NextNumber(std::string_view& text);
int TextNumberCount(std::string_view text);

// What stands behind so many line ends.
struct LinePlace {
    size_t at = 0;        // the end of the text when it has fewer
    int32_t missing = 0;  // how many fewer
};
LinePlace FindLinePlace(std::string_view text, char delimiter, int32_t lineEnds);
bool EndsWithDelimiter(std::string_view text, char delimiter);
// Line ends behind the last line with something in it don't count.
int TextLineCount(std::string_view text, char delimiter = '\r');

}  // namespace player
