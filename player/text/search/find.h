// Find: searches the texts of display and interaction icons, and the keywords of all icons, for a pattern
// (text_pattern.h) or a boolean query of patterns.
//
//     FindState state;
//     if (SearchIconText(state, request))
//         while (std::optional<FindMatch> match = FindNext(state)) ...
//
// An icon is searched as a whole, so each of its texts is unpacked once; its matches wait in the state. A background
// search stops between two icons when its slice of time is used up, and goes on after BeginFindSlice.
#pragma once

#include <deque>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "player/text/editing/text_edit.h"
#include "player/text/search/boolean_query.h"
#include "player/text/search/word_index.h"

namespace player {

struct FindRequest {
    std::string text;
    NodeId scopeIcon = 0;               // with all that lies below it; 0: the whole piece
    std::vector<NodeId> iconList = {};  // these, in place of the scope
    // With either, the icon alone is searched: its first text from this byte on, and so many of each text (0: all).
    int startOffset = 0;
    int maxLength = 0;
    bool backwards = false;  // the same matches, the last one first
    bool searchText = true;
    bool searchKeywords = false;
    bool wholeWords = false;
    bool caseSensitive = false;
    bool verifyText = false;  // else the word index alone may decide, and then the match has no place
    bool background = false;
    bool booleanMode = false;
    bool showErrors = false;  // of a boolean query
    bool findTerms = false;   // every place of its terms is a match; else the icon is one
};

enum class MatchKind : uint16_t { kNone = 0, kText = 2, kKeyword = 4 };

struct FindMatch {
    NodeId icon = 0;
    MatchKind kind = MatchKind::kNone;
    int item = -1;  // which of the icon's texts or keywords, from 0; -1 for a match without a place
    TextRange range = {};
    std::string matchedWord = {};  // what a pattern with wildcards stood for, when whole words are wanted
    bool punctuationHit = false;   // there is more in it than a word
};

enum class FindStop { kCancelled = -1, kNone = 0, kSliceUsed = 1 };

struct FindState {
    FindRequest request;
    BooleanQuery code;
    std::map<std::string, WordIndexQuery, std::less<>> index;  // by pattern
    std::vector<NodeId> icons;                                 // of the scope, in the order of the flowline
    size_t iconsVisited = 0;
    std::deque<FindMatch> waiting;
    FindStop stopReason = FindStop::kNone;  // why FindNext gave nothing before the end
    uint32_t sliceEnd = 0;

    int percent() const { return icons.empty() ? 100 : static_cast<int>(iconsVisited * 100 / icons.size()); }
};

bool SearchIconText(FindState& state, const FindRequest& request);  // false: the scope is no icon
std::optional<FindMatch> FindNext(FindState& state);
void BeginFindSlice(FindState& state);

const FindRequest& GetLastFindRequest();
// The patterns of the request's query that the icon holds.
std::vector<std::string> SearchWordList(const FindRequest& request, NodeId icon);

// The first match from a place on; never an empty one.
std::optional<TextRange> FindInText(std::string_view text, std::string_view pattern, int from,
                                    bool wholeWords, bool caseSensitive = false);

// The characters of each text in the icon's picture.
enum class EmbeddedValues { kAsStored, kPresent };
std::vector<std::string> IconTexts(NodeId icon, EmbeddedValues values);

}  // namespace player
