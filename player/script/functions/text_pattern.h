// Text patterns: how searches, text functions and typed answers are matched.
//
//     *  any run of characters      ?  any one character      \  the next character means itself
//
// An answer is judged by the title of its response: alternatives split by "|", each a list of words that are
// patterns. "#2" before an alternative makes it count at the second try only, "~" turns it round, and "--" begins
// a comment.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "player/core/id_set.h"
#include "player/store/records/record_id.h"

namespace player {

// --- Characters and words ---

bool TextIsPunct(char character);
// Takes the next word off the text, with the blanks before it; empty when none is left.
std::string_view NextWord(std::string_view& text);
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
std::string PreparePattern(std::string_view text);            // without backslashes and comment

// --- Typed answers ---

struct ResponseOptions {
    bool ignoreCase = false;
    bool ignorePunctuation = false;
    bool ignoreAdditionalWords = false;
    bool anyWordOrder = false;
    bool ignoreSpaces = false;
    bool incremental = false;  // words of earlier tries count
    int wordsRequired = 0;     // 0: every word of the alternative
};
// Of a response icon. How many words it requires is a property with an expression, which the engine evaluates.
ResponseOptions ReadResponseOptions(NodeId icon);

// The words that were matched so far: alternative * 1024 + word, both from 1.
using MatchedWords = LongArray;

// Whether what the learner typed matches a response's title at this try (from 1).
bool MatchesResponse(std::string_view title, std::string_view typed, int tries,
                     const ResponseOptions& options, MatchedWords& matched);

}  // namespace player
