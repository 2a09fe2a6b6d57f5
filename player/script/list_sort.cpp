// Sorting lists. The order of elements is no strict one, so this is a merge sort, which ends in time and stays
// within the list whatever the comparison answers.
#include <algorithm>
#include <numeric>

#include "player/script/list_object.h"

namespace player {

namespace {

// What decides most comparisons without looking at the element: a number, or the first characters of a text.
struct SortKey {
    uint64_t prefix = 0;
    uint32_t place = 0;
};

uint64_t TextPrefix(std::string_view text, bool& usable) {
    uint64_t prefix = 0;
    for (size_t i = 0; i < 8; ++i) {
        uint8_t byte = i < text.size() ? static_cast<uint8_t>(text[i]) : 0;
        usable &= byte < 0x80;  // others go by the order of words
        prefix = prefix << 8 | byte;
    }
    return prefix;
}

// Fills in the prefixes when all elements are integers or all are texts. True when equal prefixes mean equal
// elements.
bool FillPrefixes(std::span<const ScriptValue> elements, std::vector<SortKey>& keys) {
    bool allIntegers = std::ranges::all_of(elements, &ScriptValue::IsInteger);
    bool allTexts = !allIntegers && std::ranges::all_of(elements, &ScriptValue::IsString);
    for (size_t i = 0; allIntegers && i < elements.size(); ++i) {
        keys[i].prefix = static_cast<uint32_t>(elements[i].integer()) ^ 0x80000000u;
    }
    for (size_t i = 0; allTexts && i < elements.size(); ++i) {
        keys[i].prefix = TextPrefix(elements[i].text(), allTexts);
    }
    if (!allIntegers && !allTexts) {
        for (SortKey& key : keys) key.prefix = 0;
    }
    return allIntegers;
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
    std::vector<SortKey> keys(elements.size()), merged(elements.size());
    for (uint32_t i = 0; i < keys.size(); ++i) keys[i].place = i;
    bool prefixDecides = FillPrefixes(elements, keys);
    auto comesBefore = [&](const SortKey& a, const SortKey& b) {
        int order = a.prefix < b.prefix ? -1 : a.prefix > b.prefix;
        if (order == 0 && !prefixDecides) order = ListElementCompare(elements[a.place], elements[b.place]);
        return mode == SortMode::kDescending ? order > 0 : order < 0;
    };

    for (size_t run = 1; run < keys.size(); run *= 2) {
        for (size_t start = 0; start < keys.size(); start += 2 * run) {
            auto left = keys.begin() + static_cast<ptrdiff_t>(start);
            auto middle = keys.begin() + static_cast<ptrdiff_t>(std::min(start + run, keys.size()));
            auto end = keys.begin() + static_cast<ptrdiff_t>(std::min(start + 2 * run, keys.size()));
            auto out = merged.begin() + static_cast<ptrdiff_t>(start);
            auto right = middle;
            bool inOrder = middle == end || !comesBefore(*middle, *(middle - 1));
            while (!inOrder && left != middle && right != end) *out++ = comesBefore(*right, *left) ? *right++ : *left++;
            out = std::copy(left, middle, out);
            std::copy(right, end, out);
        }
        std::swap(keys, merged);
    }

    std::vector<uint32_t> order(keys.size());
    std::ranges::transform(keys, order.begin(), &SortKey::place);
    return order;
}

}  // namespace player
