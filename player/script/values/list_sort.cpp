// Sorting lists. Scripts see where equal elements end up, since other lists are sorted along, so this is the
// player's one sort and no other; only its comparisons are made cheap.
#include <algorithm>
#include <cstring>

#include "player/core/bytes.h"
#include "player/core/quick_sort.h"
#include "player/script/values/list_object.h"

namespace player {

namespace {

// What decides most comparisons without looking at the element: a number, or the first characters of a text.
struct SortKey {
    uint64_t prefix = 0;
    uint32_t place = 0;
};

size_t CommonLength(std::string_view a, std::string_view b) {
    return static_cast<size_t>(std::ranges::mismatch(a, b).in1 - a.begin());
}

// The first characters behind what all texts begin with. False when they do not tell the order: characters from
// 0x80 on go by the order of words.
bool FillTextPrefixes(std::span<const ScriptValue> elements, std::vector<SortKey>& keys, bool& isWhole) {
    std::string_view first = elements[0].text();
    size_t common = first.size();
    for (const ScriptValue& element : elements)
        common = std::min(common, CommonLength(first, element.text()));
    bool isPlain = std::ranges::none_of(first.substr(0, common), [](char c) { return c & 0x80; });
    for (size_t i = 0; i < elements.size(); ++i) {
        std::string_view rest = elements[i].text().substr(common);
        uint8_t bytes[sizeof(uint64_t)] = {};
        std::memcpy(bytes, rest.data(), std::min(rest.size(), sizeof(bytes)));
        std::memcpy(&keys[i].prefix, bytes, sizeof(bytes));
        isPlain &= (keys[i].prefix & 0x8080808080808080u) == 0;
        isWhole &= rest.size() <= sizeof(bytes);
        keys[i].prefix = ReversedBytes(keys[i].prefix);
    }
    return isPlain;
}

// Fills in the prefixes when all elements are integers or all are texts. True when equal prefixes mean equal
// elements.
bool FillPrefixes(std::span<const ScriptValue> elements, std::vector<SortKey>& keys) {
    if (std::ranges::all_of(elements, &ScriptValue::IsInteger)) {
        for (size_t i = 0; i < elements.size(); ++i) {
            keys[i].prefix = static_cast<uint32_t>(elements[i].integer()) ^ 0x80000000u;
        }
        return true;
    }
    bool isWhole = true;
    if (std::ranges::all_of(elements, &ScriptValue::IsString) && FillTextPrefixes(elements, keys, isWhole)) {
        return isWhole;
    }
    for (SortKey& key : keys) key.prefix = 0;
    return false;
}

}  // namespace

int ListElementCompare(const ScriptValue& a, const ScriptValue& b) {
    if (ScriptValue::BothIntegers(a, b)) return a.integer() < b.integer() ? -1 : a.integer() > b.integer();
    if (a.IsObject() || b.IsObject()) {
        int32_t countA = a.IsObject() ? a.object()->ElementCount() : -1;
        int32_t countB = b.IsObject() ? b.object()->ElementCount() : -1;
        return countA - countB;
    }
    if (a.IsNumber() && b.IsNumber()) {
        double difference = ValueToReal(a) - ValueToReal(b);
        return difference < 0 ? -1 : difference > 0;
    }
    return ValueStringCompare(a, b);
}

std::vector<uint32_t> SortedOrder(std::span<const ScriptValue> elements, SortMode mode) {
    std::vector<SortKey> keys(elements.size());
    for (uint32_t i = 0; i < keys.size(); ++i) keys[i].place = i;
    bool prefixDecides = FillPrefixes(elements, keys);
    QuickSortHuge(std::span(keys), [&](const SortKey& a, const SortKey& b) {
        int order = a.prefix < b.prefix ? -1 : a.prefix > b.prefix;
        if (order == 0 && !prefixDecides) order = ListElementCompare(elements[a.place], elements[b.place]);
        return mode == SortMode::kDescending ? -order : order;
    });

    std::vector<uint32_t> order(keys.size());
    std::ranges::transform(keys, order.begin(), &SortKey::place);
    return order;
}

}  // namespace player
