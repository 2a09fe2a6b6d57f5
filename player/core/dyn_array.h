// DynArray: an array of records. Elements are numbered from 1; 0 means none. It stands on a std::vector; what it adds
// are operations whose results callers rely on, above all the sorted ones. Nothing in the player uses this.
//
// Sorted operations take a comparison compare(key, element) that answers below 0, 0 or above 0; it is a
// parameter of the template, so that look-ups are inlined. CompareKey... below are the usual ones for
// numbers.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "player/core/quick_sort.h"

namespace player {

// 16-bit keys are ordered by their wrapping difference: 1 lies after 0x8002.
constexpr int CompareKey16(uint16_t a, uint16_t b) { return static_cast<int16_t>(a - b); }
constexpr int CompareKey32(uint32_t a, uint32_t b) { return a < b ? -1 : a > b; }
// Three words in turn, as owner and id of a variable are ordered.
constexpr int CompareKey48(const std::array<uint16_t, 3>& a, const std::array<uint16_t, 3>& b) {
    for (size_t i = 0; i < a.size(); ++i) {
        if (a[i] != b[i]) return CompareKey16(a[i], b[i]);
    }
    return 0;
}

template <class Element>
class DynArray {
 public:
    DynArray() = default;
    explicit DynArray(std::vector<Element> elements) : elements_(std::move(elements)) {}

    size_t Count() const { return elements_.size(); }
    void Clear() { elements_.clear(); }
    std::span<Element> elements() { return elements_; }
    std::span<const Element> elements() const { return elements_; }

    // Valid until the count changes; null when the index is out of range.
    Element* At(size_t index) { return InRange(index) ? &elements_[index - 1] : nullptr; }
    const Element* At(size_t index) const { return InRange(index) ? &elements_[index - 1] : nullptr; }
    bool SetAt(size_t index, Element element) {
        if (!InRange(index)) return false;
        elements_[index - 1] = std::move(element);
        return true;
    }

    // The new count.
    size_t Append(Element element) {
        elements_.push_back(std::move(element));
        return elements_.size();
    }
    void AppendN(size_t count, const Element& element = {}) {
        elements_.insert(elements_.end(), count, element);
    }
    // Before the element at the index; above the count it appends. Index 0 is refused.
    bool InsertAt(size_t index, Element element) {
        if (index == 0) return false;
        elements_.insert(Place(index), std::move(element));
        return true;
    }
    bool InsertN(size_t index, size_t count, const Element& element = {}) {
        if (index == 0) return false;
        elements_.insert(Place(index), count, element);
        return true;
    }
    bool RemoveAt(size_t index) {
        if (!InRange(index)) return false;
        elements_.erase(Place(index));
        return true;
    }

    // Calls back in order until an answer of false; that element's index, else 0.
    template <class Callback>
    size_t ForEach(Callback callback) {
        for (size_t i = 0; i < elements_.size(); ++i) {
            if (!callback(elements_[i])) return i + 1;
        }
        return 0;
    }

    // The first element that matches, in an array of any order; 0 when there is none.
    template <class Match>
    size_t Find(Match match) const {
        auto found = std::find_if(elements_.begin(), elements_.end(), match);
        return found == elements_.end() ? 0 : static_cast<size_t>(found - elements_.begin()) + 1;
    }

    template <class Compare>
    void Sort(Compare compare) {
        QuickSortHuge(std::span<Element>(elements_), compare);
    }

    // --- Sorted arrays. Of several equal elements any may be the one found. ---

    template <class Key, class Compare>
    size_t FindSorted(const Key& key, Compare compare) const {
        Position position = Search(key, compare);
        return position.found ? position.index : 0;
    }
    // Where an element with the key belongs, whether or not there is one already.
    template <class Key, class Compare>
    size_t FindSortedPos(const Key& key, Compare compare) const {
        return Search(key, compare).index;
    }
    // The removed element; nothing when there is none.
    template <class Key, class Compare>
    std::optional<Element> RemoveSorted(const Key& key, Compare compare) {
        Position position = Search(key, compare);
        if (!position.found) return std::nullopt;
        std::optional<Element> removed(std::move(elements_[position.index - 1]));
        elements_.erase(Place(position.index));
        return removed;
    }
    // The element's index. When an equal one is there, the two change places: the array holds the new one and
    // the caller the old one.
    template <class Compare>
    size_t InsertSorted(Element& element, Compare compare) {
        return InsertSorted(element, compare,
                            [](Element& given, Element& present) { std::swap(given, present); });
    }
    // The same, but an equal element is settled by onDuplicate(given, present).
    template <class Compare, class OnDuplicate>
    size_t InsertSorted(Element& element, Compare compare, OnDuplicate onDuplicate) {
        Position position = Search(element, compare);
        if (position.found) {
            onDuplicate(element, elements_[position.index - 1]);
        } else {
            elements_.insert(Place(position.index), element);
        }
        return position.index;
    }

 private:
    struct Position {
        size_t index;
        bool found;
    };

    bool InRange(size_t index) const { return index - 1 < elements_.size(); }
    auto Place(size_t index) {
        return elements_.begin() + static_cast<std::ptrdiff_t>(std::min(index - 1, elements_.size()));
    }

    template <class Key, class Compare>
    Position Search(const Key& key, Compare& compare) const {
        size_t low = 0;
        size_t high = elements_.size();
        while (low < high) {
            size_t middle = (low + high - 1) / 2;
            int order = compare(key, elements_[middle]);
            if (order == 0) return {middle + 1, true};
            if (order < 0) {
                high = middle;
            } else {
                low = middle + 1;
            }
        }
        return {low + 1, false};
    }

    std::vector<Element> elements_;
};

// --- Stored arrays: elements lie a power of two apart; the bytes between them carry no meaning ---

constexpr size_t DynArrayStride(size_t elementSize) { return std::bit_ceil(elementSize); }

// Reads `count` elements through decode(bytes of one element), fewer when the block holds fewer.
template <class Element, class Decode>
DynArray<Element> DynArrayAttach(std::span<const uint8_t> stored, size_t count, size_t elementSize,
                                 Decode decode) {
    size_t stride = DynArrayStride(elementSize);
    count = std::min(count, stored.size() / stride);
    std::vector<Element> elements;
    elements.reserve(count);
    for (size_t i = 0; i < count; ++i) elements.push_back(decode(stored.subspan(i * stride, elementSize)));
    return DynArray<Element>(std::move(elements));
}

// The stored form, each element written by encode(element, its bytes, which are zero).
template <class Element, class Encode>
std::vector<uint8_t> DynArrayDetach(const DynArray<Element>& array, size_t elementSize, Encode encode) {
    size_t stride = DynArrayStride(elementSize);
    std::vector<uint8_t> stored(array.Count() * stride);
    for (size_t i = 0; i < array.Count(); ++i) {
        encode(array.elements()[i], std::span<uint8_t>(stored).subspan(i * stride, elementSize));
    }
    return stored;
}

}  // namespace player
