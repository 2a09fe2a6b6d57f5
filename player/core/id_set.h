// IdSet and LongArray: short lists of 16-bit ids and of 32-bit values (icon and record references), used as
// sets and as arrays. Positions count from 1; position 0 is none. Look-ups are plain scans.
//
// Stored, a list is a 16-bit count and the values, in a block that is a multiple of 128 bytes; the values of
// a LongArray begin at byte 4, those of an IdSet at byte 2.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "player/core/bytes.h"
#include "player/core/quick_sort.h"

namespace player {

enum class WalkDirection { kBackwards = 0, kForwards = 1 };

template <class Value, size_t kLimit>
class CountedArray {
 public:
    CountedArray() = default;
    // From the stored form; a count that passes the block is cut.
    explicit CountedArray(std::span<const uint8_t> stored) {
        ByteReader reader(stored);
        size_t count = std::min<size_t>(reader.U16(), kLimit);
        reader.Skip(sizeof(Value) - sizeof(uint16_t));
        count = std::min(count, reader.left() / sizeof(Value));
        for (size_t i = 0; i < count; ++i)
            values_.push_back(sizeof(Value) == 2 ? reader.U16() : reader.U32());
    }
    Bytes Stored() const {
        ByteWriter writer;
        writer.U16(static_cast<uint16_t>(values_.size()));
        writer.Zeros(sizeof(Value) - sizeof(uint16_t));
        for (Value value : values_) {
            if constexpr (sizeof(Value) == 2) {
                writer.U16(value);
            } else {
                writer.U32(value);
            }
        }
        writer.Zeros((kBlockStep - writer.size() % kBlockStep) % kBlockStep);
        return writer.Take();
    }

    size_t Count() const { return values_.size(); }
    std::span<const Value> values() const { return values_; }
    void Clear() { values_.clear(); }

    // 0 when the position is out of range.
    Value Get(size_t position) const { return position - 1 < values_.size() ? values_[position - 1] : 0; }
    // Above the count the array grows to the position; the values between are 0.
    bool Set(size_t position, Value value) {
        if (position == 0 || position > kLimit) return false;
        if (position > values_.size()) values_.resize(position);
        values_[position - 1] = value;
        return true;
    }

    bool Contains(Value value) const { return Find(value) != values_.end(); }
    // True also when the value is there already; false when the array is full.
    bool Add(Value value) { return Contains(value) || InsertAt(value, values_.size() + 1); }
    // Before the position; above the count it appends.
    bool InsertAt(Value value, size_t position) {
        if (position == 0 || values_.size() >= kLimit) return false;
        size_t index = std::min(position - 1, values_.size());
        values_.insert(values_.begin() + static_cast<std::ptrdiff_t>(index), value);
        return true;
    }
    // The first occurrence.
    void Remove(Value value) {
        auto found = Find(value);
        if (found != values_.end()) values_.erase(found);
    }
    // The values of the other list, from its last to its first.
    // Nothing in the player uses this.
    void RemoveAll(const CountedArray& other) {
        for (size_t position = other.Count(); position > 0; --position) Remove(other.Get(position));
    }

    // Calls back until an answer of false; that value's position, else 0. The callback may change the array.
    template <class Callback>
    size_t ForEach(WalkDirection direction, Callback callback) const {
        if (direction == WalkDirection::kForwards) {
            for (size_t position = 1; position <= values_.size(); ++position) {
                if (!callback(Get(position))) return position;
            }
        } else {
            for (size_t position = values_.size(); position > 0; --position) {
                if (!callback(Get(position))) return position;
            }
        }
        return 0;
    }

    // --- Sorted lists; compare(a, b) answers below 0, 0 or above 0. Nothing in the player uses these. ---

    template <class Compare>
    void Sort(Compare compare) {
        QuickSortHuge(std::span<Value>(values_), compare);
    }
    // 0 when it is absent.
    template <class Compare>
    size_t FindSorted(Value value, Compare compare) const {
        size_t position = PlaceOf(value, compare);
        return position <= values_.size() && compare(value, Get(position)) == 0 ? position : 0;
    }
    template <class Compare>
    bool AddSorted(Value value, Compare compare) {
        return FindSorted(value, compare) != 0 || InsertAt(value, PlaceOf(value, compare));
    }

 private:
    static constexpr size_t kBlockStep = 128;

    auto Find(Value value) const { return std::find(values_.begin(), values_.end(), value); }

    // The position of an equal value, else where the value belongs.
    template <class Compare>
    size_t PlaceOf(Value value, Compare& compare) const {
        size_t low = 1;
        size_t high = values_.size();
        while (low <= high) {
            size_t middle = (low + high) / 2;
            int order = compare(value, Get(middle));
            if (order == 0) return middle;
            if (order < 0) {
                high = middle - 1;
            } else {
                low = middle + 1;
            }
        }
        return low;
    }

    std::vector<Value> values_;
};

using IdSet = CountedArray<uint16_t, 32703>;
using LongArray = CountedArray<uint32_t, 16351>;

// How ids are ordered when nothing else is said: by their wrapping difference. Nothing in the player uses this.
constexpr int IdSetCompare(uint16_t a, uint16_t b) { return static_cast<int16_t>(a - b); }

}  // namespace player
