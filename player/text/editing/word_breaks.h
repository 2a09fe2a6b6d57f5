// Where words end and lines may break. On a single-byte system that is at blanks. On a double-byte system it is also
// between two characters unless both are western, or the rules of the string table (texts 7792 to 7797) forbid it.
#pragma once

#include <string_view>

namespace player {

enum WordOptions : int {
    kBreakRules = 0x01,        // the rules of the string table count
    kWithSpacesBehind = 0x02,  // a word takes the spaces behind it
    kByWordClass = 0x08,       // letters, kana and ideographs make words of their own, as for selecting
    kStopAfterSpaces = 0x10,   // a stretch of spaces is a word
    kJoinPunctuation = 0x20,   // with kByWordClass: it counts as letters
};

// Of the character at a position; between 1 and what is left.
int TextCharLength(std::string_view text, int position);
bool TextIsWordSpace(std::string_view text, int position);  // the space and its double-byte form

// Between the first characters of the two.
bool TextBreakAllowed(std::string_view first, std::string_view second, int options);
// Over spaces, then over a word, up to the end of the text.
int TextWordEnd(std::string_view text, int position, int options);

// The word that a double click selects.
enum class WordSide { kStart, kEnd };
int TextEditWordBoundary(std::string_view text, int position, WordSide side);

}  // namespace player
