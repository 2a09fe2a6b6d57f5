/*
 * Cuts a line of text around a search hit, with whole words at its ends where they fit.
 * HitContextText walks a range of hits, loads the texts of each icon and gives CutContext an equal
 * share of the length for each hit. CutContext places the match and lets ContextStart and
 * ContextEnd fill the room before and after it.
 */
#include "player/engine/pages/hit_context.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "player/core/str.h"
#include "player/engine/pages/page_search.h"
#include "player/script/values/text_pattern.h"

namespace player {

namespace {

// Back from the match, no further than the limit: the start of a word within half of the spare room, if that can be.
size_t ContextStart(std::string_view text, size_t at, size_t limit, size_t spare) {
    std::optional<size_t> wordStart;
    for (size_t used = 1; at > limit; ++used) {
        // The step goes to the character before, and behind keeps the place after it, which is a
        // word's start if that character is blank.
        size_t behind = std::exchange(at, StrPrevChar(text, at));
        if (!TextIsBlank(text, at)) continue;
        // With 20 to spare, a blank 6 characters back is noted; the next one, 12 back, is past the
        // half of 10, so the noted start wins.
        if (used >= spare / 2) return wordStart.value_or(behind);
        wordStart = behind;
    }
    return at;
}

// The end of the last word that fits.
size_t ContextEnd(std::string_view text, size_t at, size_t room) {
    std::optional<size_t> wordEnd;
    for (; room > 0; --room, at += StrCharLength(text, at)) {
        if (TextIsBlank(text, at)) wordEnd = at;
        if (at == text.size()) break;
    }
    return wordEnd.value_or(at);
}

}  // namespace

HitContext CutContext(std::string_view text, TextRange match, int budget) {
    if (budget < 2) return {};
    auto room = static_cast<size_t>(budget);
    size_t start = std::min(static_cast<size_t>(match.start), text.size());
    size_t end = std::clamp(static_cast<size_t>(match.end), start, text.size());
    size_t matchLength = StrLenChars(text.substr(start, end - start));

    size_t from = start, to = end;
    if (matchLength >= room) {
        // A match that fills the budget is cut to one character less: a budget of 20 shows 19
        // characters of a match of 30.
        to = start + StrCharsToBytes(text.substr(start), room - 1);
    } else if (int before = (budget - 1 - static_cast<int>(end - start)) / 2 - 1; before > 0) {
        from = ContextStart(text, start, start - std::min(static_cast<size_t>(before), start),
                            room - matchLength);
        // What the words before did not use goes to those after. The subtraction cannot wrap,
        // since the start took less than half of the spare room.
        to = ContextEnd(text, end, room - StrLenChars(text.substr(from, end - from)));
    }
    HitContext context = {std::string(text.substr(from, to - from)), static_cast<int>(start - from)};
    // One space for each break keeps matchAt valid and leaves the carriage return as the separator
    // between lines.
    std::ranges::replace_if(
        context.text, [](char each) { return each == '\r' || each == '\n'; }, ' ');
    return context;
}

HitContext HitContextText(int32_t first, int32_t last, int32_t length) {
    HitContext all;
    if (first < 1 || last < first || last > HitCount()) return all;
    NodeId loaded = 0;
    std::vector<std::string> texts;
    bool isFirst = true;
    for (int32_t n = first; n <= last; ++n) {
        FindMatch match = HotTextGetHit(n).value_or(SearchHit()).match;
        if (match.item < 0 || match.kind == MatchKind::kKeyword) continue;
        // Neighbouring hits in the same icon share the texts loaded for the first of them.
        if (std::exchange(loaded, match.icon) != match.icon)
            texts = IconTexts(match.icon, EmbeddedValues::kPresent);
        if (match.item >= std::ssize(texts)) continue;
        HitContext part =
            CutContext(texts[static_cast<size_t>(match.item)], match.range, length / (last - first + 1));
        if (std::ssize(all.text) + std::ssize(part.text) >= kLongestText) continue;
        if (!std::exchange(isFirst, false)) all.text += '\r';
        all.text += part.text;
        all.matchAt = part.matchAt;
    }
    return all;
}

}  // namespace player
