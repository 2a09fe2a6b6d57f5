// Text patterns: how searches, text functions and typed answers are matched.
//
//     *  any run of characters      ?  any one character      \  the next character means itself
#pragma once

#include <string>
#include <string_view>

namespace player {

// --- Characters and words ---

bool TextIsPunct(char character);
bool TextIsBlank(std::string_view text, size_t at);  // a space, punctuation or the end
// Takes the next word off the text, with the blanks before it; empty when none is left.
std::string_view NextWord(std::string_view& text);
// On a double-byte system words end without blanks, too; the room that breaks lines says where a text's first one does.
void SetWideWordEnd(size_t (*wordEnd)(std::string_view text));
int TextWordCount(std::string_view text);
// Whether a match that ends there ends a word; an empty match does not.
bool TextIsWordEnd(std::string_view text, size_t matchStart, size_t matchEnd);

// --- Patterns ---

struct TextFindOptions {
    bool ignoreCase = false;
    bool skipPunct = false;  // punctuation in the text that the pattern lacks does not count
    bool longest = false;    // of all possible matches; else the first
};
constexpr size_t kNoMatch = std::string_view::npos;
// Matches the pattern at the start of the text: the length of the match, which need not reach the end of the text.
size_t TextFind(std::string_view text, std::string_view pattern, TextFindOptions options = {});

size_t FindUnescaped(std::string_view text, char character);  // std::string_view::npos: none
std::string_view WithoutComment(std::string_view text);       // up to an unescaped "--"
std::string PreparePattern(std::string_view text);            // without backslashes and comment

}  // namespace player
