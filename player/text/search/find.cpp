/*
 * Looks for a pattern or a boolean query in one icon after another and hands out the matches one
 * at a time. SearchIconText resets the state, lists the icons and compiles the query; FindNext
 * then takes from the waiting matches, and when there are none it runs an IconSearch over the next
 * icon to refill them. IconSearch asks the word index first where it can, and otherwise reads the
 * texts and lets FindInText find the places. What must last from icon to icon, such as the index
 * queries, lives in FindState; loaded texts and keywords go away with their IconSearch.
 */
#include "player/text/search/find.h"

#include <algorithm>

#include "platform/system/clock.h"
#include "platform/windows/long_work.h"
#include "player/core/str.h"
#include "player/display/pictures/picture_stream.h"
#include "player/script/values/text_pattern.h"
#include "player/store/icons/icon_settings.h"
#include "player/store/pieces/index_slices.h"
#include "player/store/pieces/library_links.h"
#include "player/store/records/record_store.h"
#include "player/text/editing/embedded_text.h"
#include "player/text/editing/packed_text.h"
#include "player/ui/input_polling.h"
#include "player/ui/show_message.h"

namespace player {

namespace {

constexpr uint32_t kFirstSlice = 2000, kLaterSlice = 50;  // milliseconds

FindRequest lastRequest;

// --- In one text ---

bool HasWildcards(std::string_view pattern) {
    return FindUnescaped(pattern, '*') != pattern.npos || FindUnescaped(pattern, '?') != pattern.npos;
}

// Takes the asterisks off its end; whether there were any.
bool CutOpenEnd(std::string_view& pattern) {
    // The end of the last character that is not a bare asterisk: ab** is cut to ab, and a*b* to
    // a*b. An escaped asterisk counts as a character, so ab\* stays whole.
    size_t end = 0;
    for (size_t at = 0; at < pattern.size();) {
        bool isOpenEnd = pattern[at] == '*';
        if (pattern[at] == '\\') ++at;
        at += StrCharLength(pattern, at);
        if (!isOpenEnd) end = at;
    }
    bool isOpen = end < pattern.size();
    pattern = pattern.substr(0, end);
    return isOpen;
}

size_t EndOfWord(std::string_view text, size_t at) {
    while (at < text.size() && !TextIsSpace(text, at)) at += StrCharLength(text, at);
    return at;
}

// Between spaces; the next one when there is a space.
std::string_view WordAt(std::string_view text, size_t at) {
    while (at > 0 && !TextIsSpace(text, at) && !TextIsSpace(text, StrPrevChar(text, at)))
        at = StrPrevChar(text, at);
    text.remove_prefix(at);
    return NextWord(text);
}

// Signs of the first list count wherever they stand, those of the second only as the first or last
// character: don't holds none, but a word with a full stop at its end does.
bool HoldsPunctuation(std::string_view word) {
    constexpr std::string_view kAnywhere = "!()*/<>?[]`{}", kAtEnds = "\"',-.:;";
    return word.find_first_of(kAnywhere) != word.npos || word.find_first_of(kAtEnds) == 0 ||
           (!word.empty() && kAtEnds.find(word.back()) != kAtEnds.npos);
}

// --- In one icon ---

bool HasTexts(NodeId icon) {
    return NodeGetType(icon) == kDisplayIcon || NodeGetType(icon) == kInteractionIcon;
}

// Loads texts and keywords when they are first asked for.
class IconSearch {
 public:
    IconSearch(FindState& state, NodeId icon) : state_(state), request_(state.request), icon_(icon) {}

    void FindAll() {
        if (!request_.booleanMode) return Search(request_.text, state_.waiting, kAll);
        // This test comes first because it stops as soon as the answer is clear, while
        // MatchedPatterns tests all terms.
        if (!EvalBooleanQuery(state_.code, [this](const QueryTerm& term) { return Holds(term); })) return;
        if (!request_.findTerms) return state_.waiting.push_back({icon_});
        for (const std::string& pattern : MatchedPatterns()) Search(pattern, state_.waiting, kAll);
    }

    std::vector<std::string> MatchedPatterns() {
        std::vector<QueryTerm> terms;
        MatchBooleanQuery(
            state_.code, [this](const QueryTerm& term) { return Holds(term); }, terms);
        std::vector<std::string> patterns;
        for (const QueryTerm& term : terms) patterns.emplace_back(PatternOf(term));
        return patterns;
    }

 private:
    enum HowMany { kFirst, kAll };

    // The places in the compiled code refer to request_.text, so state_.code must have been
    // compiled from that very text.
    std::string_view PatternOf(const QueryTerm& term) const {
        return std::string_view(request_.text)
            .substr(static_cast<size_t>(term.start), static_cast<size_t>(term.length));
    }

    bool Holds(const QueryTerm& term) {
        std::deque<FindMatch> found;
        Search(PatternOf(term), found, kFirst);
        return !found.empty() && (!term.quoted || HasLiterally(PatternOf(term)));
    }

    // The index knows nothing of the order of words.
    bool HasLiterally(std::string_view phrase) {
        // Builds a pattern in which * and ? stand for themselves. Pairs that are escaped already
        // are copied as they are: who? \* becomes who\? \*.
        std::string pattern;
        for (size_t at = 0; at < phrase.size(); at += StrCharLength(phrase, at)) {
            if (phrase[at] == '*' || phrase[at] == '?') pattern += '\\';
            if (phrase[at] == '\\' && at + 1 < phrase.size()) pattern += phrase[at++];
            pattern += phrase.substr(at, StrCharLength(phrase, at));
        }
        return std::ranges::any_of(Texts(), [&](const std::string& text) {
            return FindInText(text, pattern, 0, false, request_.caseSensitive).has_value();
        });
    }

    void Search(std::string_view pattern, std::deque<FindMatch>& found, HowMany howMany) {
        if (request_.searchText) SearchTexts(pattern, found, howMany);
        if (request_.searchKeywords && (howMany == kAll || found.empty())) SearchKeywords(pattern, found);
    }

    IndexAnswer AskIndex(std::string_view pattern) {
        // The index is asked for whole words only. Its queries are kept in the state by pattern,
        // so each is built once for the search and not again for each icon.
        if (!request_.wholeWords) return IndexAnswer::kUnknown;
        auto query = state_.index.find(pattern);
        if (query == state_.index.end()) query = state_.index.emplace(pattern, WordIndexQuery(pattern)).first;
        return query->second.IndexPretest(icon_);
    }

    void SearchTexts(std::string_view pattern, std::deque<FindMatch>& found, HowMany howMany) {
        if (!HasTexts(icon_) || Setting(icon_, kDisplayNotSearched)) return;
        IndexAnswer known = AskIndex(pattern);
        if (known == IndexAnswer::kAbsent) return;
        if (known == IndexAnswer::kPresent && !request_.verifyText)
            return found.push_back({icon_, MatchKind::kText});
        int item = 0;
        for (const std::string& text : Texts()) {
            int from = item == 0 ? request_.startOffset : 0;
            while (std::optional<FindMatch> match = Find(text, pattern, from, MatchKind::kText, item)) {
                // Going on from the end keeps matches apart: aa in aaaa gives 0 to 2 and 2 to 4.
                // The loop comes to an end because FindInText gives no empty range.
                from = match->range.end;
                found.push_back(std::move(*match));
                if (howMany == kFirst) return;
            }
            ++item;
        }
    }

    void SearchKeywords(std::string_view pattern, std::deque<FindMatch>& found) {
        if (!keywords_) keywords_ = LoadMappedStringList(icon_);
        std::string_view list = *keywords_;
        // Keywords lie one behind the other, each ended by a zero byte, and an empty one ends the
        // list. A keyword gives one match at most, however often the pattern occurs in it.
        for (int item = 0; !list.empty() && list.front() != '\0'; ++item) {
            std::string_view keyword = list.substr(0, list.find('\0'));
            if (auto match = Find(keyword, pattern, 0, MatchKind::kKeyword, item))
                found.push_back(std::move(*match));
            list.remove_prefix(std::min(keyword.size() + 1, list.size()));
        }
    }

    std::optional<FindMatch> Find(std::string_view text, std::string_view pattern, int from, MatchKind kind,
                                  int item) const {
        // The limit counts from the start of the text, not from `from`: with a maxLength of 50 and
        // a `from` of 10, bytes 10 to 49 are searched.
        if (request_.maxLength > 0) text = text.substr(0, static_cast<size_t>(request_.maxLength));
        std::optional<TextRange> range =
            FindInText(text, pattern, from, request_.wholeWords, request_.caseSensitive);
        if (!range) return std::nullopt;
        FindMatch match = {icon_, kind, item, *range};
        if (request_.wholeWords && HasWildcards(pattern)) {
            match.matchedWord = WordAt(text, static_cast<size_t>(range->start));
            match.punctuationHit = HoldsPunctuation(match.matchedWord);
        }
        return match;
    }

    const std::vector<std::string>& Texts() {
        if (!texts_) texts_ = IconTexts(icon_, EmbeddedValues::kPresent);
        return *texts_;
    }

    FindState& state_;
    const FindRequest& request_;
    NodeId icon_;
    // Without a value until first asked for. An empty list is a value too, so an icon without
    // texts is not loaded again for the next term.
    std::optional<std::vector<std::string>> texts_;
    std::optional<std::string> keywords_;
};

// --- From icon to icon ---

// A root is never a match.
std::vector<NodeId> IconsToSearch(const FindRequest& request, NodeId scope) {
    if (!request.iconList.empty()) return request.iconList;
    std::vector<NodeId> icons;
    if (NodeGetParent(scope) != 0) icons.push_back(scope);
    if (request.startOffset != 0 || request.maxLength != 0) return icons;
    NodeForEachChild(scope, NodeWalk::kBelow, [&icons](NodeId icon) {
        icons.push_back(icon);
        return true;
    });
    return icons;
}

// A background search looks at the clock before each icon. Any other looks for the break key or a
// closing event before the first icon and then once in 64.
FindStop ReasonToStop(const FindState& state) {
    constexpr size_t kIconsBetweenLooks = 64;
    if (state.request.background)
        return platform::IsDue(platform::ClockMs(), state.sliceEnd) ? FindStop::kSliceUsed : FindStop::kNone;
    bool cancelled = state.iconsVisited % kIconsBetweenLooks == 0 &&
                     (IsBreakKeyPressed() || platform::ClosingEventWaits());
    return cancelled ? FindStop::kCancelled : FindStop::kNone;
}

}  // namespace

std::optional<TextRange> FindInText(std::string_view text, std::string_view pattern, int from,
                                    bool wholeWords, bool caseSensitive) {
    // Must be asked before CutOpenEnd shortens the pattern: cat* becomes cat, and only isWild
    // still makes the match in "cats here" reach from 0 to 4 and not just to 3.
    const bool isWild = HasWildcards(pattern);
    const bool isOpen = wholeWords && CutOpenEnd(pattern);  // such an end reaches only to the end of the word
    const bool skipsWords = wholeWords && !isWild && !GetStrSettings().doubleByte;
    for (auto at = static_cast<size_t>(from); at < text.size();) {
        size_t length = TextFind(text.substr(at), pattern, {.ignoreCase = !caseSensitive});
        if (length == kNoMatch && pattern.starts_with('*')) break;  // it has tried all places
        if (length != kNoMatch && (!wholeWords || isOpen || TextIsWordEnd(text, at, at + length))) {
            size_t end = wholeWords && isWild ? EndOfWord(text, at + length) : at + length;
            if (end > at) return TextRange{static_cast<int>(at), static_cast<int>(end)};
        }
        // A whole word cannot begin inside another, so the rest of the word is passed over. In
        // "concat cat", the pattern cat fails at 0, the search goes on at the blank at 6, and it
        // matches at 7.
        if (skipsWords && !TextIsBlank(text, at)) {
            while (!TextIsBlank(text, at)) ++at;
        } else {
            at += StrCharLength(text, at);
        }
    }
    return std::nullopt;
}

std::vector<std::string> IconTexts(NodeId icon, EmbeddedValues values) {
    std::vector<std::string> texts;
    RecordId id = HasTexts(icon) ? ResolveIconRef(icon) : 0;
    RecordPtr record = id != 0 ? LoadRecord(id) : RecordPtr();
    if (!record) return texts;
    ForEachPictureItem({record->bytes, SlotOf(id)}, [&](const PictureItem& item) {
        if (item.opcode != kPigText) return PigResult::kOk;
        std::optional<TextEditState> text = UnpackTextContent(item.body, item.slot);
        if (text && values == EmbeddedValues::kPresent) EmbedRefreshAll(*text, icon);
        // A text that cannot be unpacked leaves an empty string, so that the item numbers of the
        // texts behind it stay right.
        texts.push_back(text ? std::move(text->text) : std::string());
        return PigResult::kOk;
    });
    return texts;
}

bool SearchIconText(FindState& state, const FindRequest& request) {
    constexpr int kSearchFailed = 232;
    lastRequest = request;
    // Empties the state before the request is copied into it, so `request` must not be
    // state.request itself.
    state = {};
    state.request = request;
    NodeId scope = request.scopeIcon != 0 ? request.scopeIcon : MakeId(kPieceSlot, kPieceRootNumber);
    if (!NodeIsValid(scope)) return false;
    state.icons = IconsToSearch(request, scope);
    // One half of going backwards: the icons are turned round here, the matches within each icon
    // in FindNext. Together they give the forward sequence reversed.
    if (request.backwards) std::ranges::reverse(state.icons);
    QueryError error =
        request.booleanMode ? CompileBooleanQuery(request.text, state.code) : QueryError::kNone;
    // The search begins even after an error. The code then holds for no icon, so FindNext runs to
    // the end without a match.
    if (error != QueryError::kNone && request.showErrors) ShowMessage(kSearchFailed, static_cast<int>(error));
    state.sliceEnd = platform::ClockMs() + kFirstSlice;
    return true;
}

std::optional<FindMatch> FindNext(FindState& state) {
    state.stopReason = FindStop::kNone;
    while (state.waiting.empty()) {
        // Stands before the look at the clock, so that a finished search leaves kNone as its stop
        // reason; that is how a caller tells the end from a pause.
        if (state.iconsVisited == state.icons.size()) return std::nullopt;
        state.stopReason = ReasonToStop(state);
        if (state.stopReason != FindStop::kNone) return std::nullopt;
        IconSearch(state, state.icons[state.iconsVisited++]).FindAll();
        if (state.request.backwards) std::ranges::reverse(state.waiting);
    }
    FindMatch match = std::move(state.waiting.front());
    state.waiting.pop_front();
    return match;
}

// Call this before going on after kSliceUsed: FindNext does not move sliceEnd itself, so it would
// stop again before the next icon.
void BeginFindSlice(FindState& state) { state.sliceEnd = platform::ClockMs() + kLaterSlice; }

const FindRequest& GetLastFindRequest() { return lastRequest; }

// Needs no list of icons and no slice, so only the request and the code are filled in, and the
// last request is left alone. The query as a whole need not hold: for a & b, an icon that holds
// only a gives a.
std::vector<std::string> SearchWordList(const FindRequest& request, NodeId icon) {
    FindState state;
    state.request = request;
    CompileBooleanQuery(request.text, state.code);
    return IconSearch(state, icon).MatchedPatterns();
}

}  // namespace player
