// Where the words, numbers or lines of a text lie. Scripts take a text apart by asking for part 1, 2, 3 and so on,
// and for their number at every turn. So that this does not read the text from its start each time, what was found in
// the last few long texts is kept. An index shares its text, which therefore neither changes nor moves.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "player/script/values/value.h"

namespace player {

class PartIndex {
 public:
    // Each holds until the next one is asked for, and no longer than its text.
    static PartIndex& OfWords(const ScriptValue& text);
    static PartIndex& OfNumbers(const ScriptValue& text);
    static PartIndex& OfLines(const ScriptValue& text, char delimiter);  // a line takes its delimiter along

    std::string_view Part(int32_t n);  // from 1; empty when there is none
    int Count();                       // as scripts count them

 private:
    enum class Kind : uint8_t { kWords, kNumbers, kLines };
    // All that decides what the parts are.
    struct Key {
        const char* characters = nullptr;
        size_t length = 0;
        Kind kind = Kind::kWords;
        char sign = 0;  // the delimiter or the decimal sign
        bool isDoubleByte = false;
        bool operator==(const Key&) const = default;
    };

    static PartIndex& Of(const ScriptValue& text, Kind kind, char sign);
    void Begin(const Key& key);
    std::string_view TakeNext();

    Key key_;
    ScriptValue shared_;
    std::vector<std::string_view> parts_;  // as far as they were asked for
    std::string_view rest_;
    std::optional<int> count_;
};

}  // namespace player
