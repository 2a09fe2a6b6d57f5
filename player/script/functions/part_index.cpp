/*
 * Splits a text into words, numbers or lines on demand and remembers what it found. Of looks for a
 * kept index with the same key; when there is none, the one unused for longest is taken over and
 * Begin resets it. Part then reads on only as far as the part that is asked for, while Count makes
 * one pass of its own and keeps the result. The indexes are static and shared by callers, so a
 * later request may reset the one a caller still holds.
 */
#include "player/script/functions/part_index.h"

#include <algorithm>
#include <array>

#include "player/core/intl.h"
#include "player/core/str.h"
#include "player/script/values/text_parts.h"
#include "player/script/values/text_pattern.h"

namespace player {

namespace {

constexpr size_t kShortestKept = 200;  // characters; a short text must not push a long one out
constexpr size_t kKeptTexts = 8;
static_assert(kShortestKept > ScriptValue::kInlineLimit, "only shared characters stay where they are");

}  // namespace

PartIndex& PartIndex::OfWords(const ScriptValue& text) { return Of(text, Kind::kWords, 0); }

PartIndex& PartIndex::OfNumbers(const ScriptValue& text) {
    return Of(text, Kind::kNumbers, GetIntlSeparators().decimal);
}

PartIndex& PartIndex::OfLines(const ScriptValue& text, char delimiter) {
    return Of(text, Kind::kLines, delimiter);
}

PartIndex& PartIndex::Of(const ScriptValue& text, Kind kind, char sign) {
    static PartIndex passing;
    static std::array<PartIndex, kKeptTexts> kept;  // the one that was used last comes first

    std::string_view characters = text.IsString() ? text.text() : std::string_view();
    // The address stands for the characters, so no text is compared. The sign and the double-byte
    // setting belong to the key, since a change of either would move the parts.
    Key key{characters.data(), characters.size(), kind, sign, GetStrSettings().doubleByte};
    if (characters.size() < kShortestKept) {
        passing.Begin(key);
        return passing;
    }
    auto found = std::ranges::find(kept, key, &PartIndex::key_);
    if (found == kept.end()) {
        --found;
        // Holding the text keeps its characters alive. Without this, a new text could get the same
        // address and length and be given the old parts.
        found->shared_ = text;
        found->Begin(key);
    }
    std::rotate(kept.begin(), found, found + 1);
    return kept.front();
}

void PartIndex::Begin(const Key& key) {
    key_ = key;
    parts_.clear();
    rest_ = {key.characters, key.length};
    count_.reset();
}

std::string_view PartIndex::TakeNext() {
    if (key_.kind == Kind::kWords) return NextWord(rest_);
    if (key_.kind == Kind::kNumbers) return NextNumber(rest_);
    // The place behind one line includes its delimiter, so a blank line is not mistaken for the
    // end of the text.
    std::string_view line = rest_.substr(0, FindLinePlace(rest_, key_.sign, 1).at);
    rest_.remove_prefix(line.size());
    return line;
}

std::string_view PartIndex::Part(int32_t n) {
    if (n < 1) return {};
    // Asking for part 5 after part 3 reads two more; asking for part 2 then reads nothing.
    while (parts_.size() < static_cast<size_t>(n)) {
        std::string_view part = TakeNext();
        if (part.empty()) return {};
        parts_.push_back(part);
    }
    return parts_[static_cast<size_t>(n) - 1];
}

int PartIndex::Count() {
    if (!count_) {
        std::string_view text(key_.characters, key_.length);
        count_ = key_.kind == Kind::kWords     ? TextWordCount(text)
                 : key_.kind == Kind::kNumbers ? TextNumberCount(text)
                                               : TextLineCount(text, key_.sign);
    }
    return *count_;
}

}  // namespace player
