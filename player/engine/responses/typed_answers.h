// Judging what the learner typed.
//
// An answer is judged by the title of its response: alternatives split by "|", each a list of words that are
// patterns (text_pattern.h). "#2" before an alternative makes it count at the second try only, "~" turns it round, and "--" begins
// a comment.
#pragma once

#include <string_view>

#include "player/core/id_set.h"
#include "player/store/records/record_id.h"

namespace player {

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
