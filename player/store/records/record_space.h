// What is free in a record file: runs of bytes that belong to no record, and numbers that name none.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <utility>
#include <vector>

namespace player {

struct Extent {
    uint32_t position = 0;
    uint32_t size = 0;
    uint64_t end() const { return uint64_t{position} + size; }
};

// Extents are kept apart: what touches is one.
class FreeExtents {
 public:
    // Everything from `start` to the last end that lies in no used extent. Used extents of a damaged table
    // may overlap; what any of them claims stays used.
    static FreeExtents Between(uint32_t start, std::vector<Extent> used);

    void Release(Extent extent);
    std::optional<uint32_t> Take(uint32_t size);  // from the smallest extent that holds it; its position
    uint32_t total() const { return total_; }
    // Nothing in the player uses this.
    std::vector<Extent> extents() const;  // by position

 private:
    void Insert(Extent extent);
    void Remove(std::map<uint32_t, uint32_t>::iterator extent);

    std::map<uint32_t, uint32_t> sizes_;                 // by position
    std::set<std::pair<uint32_t, uint32_t>> positions_;  // {size, position}
    uint32_t total_ = 0;
};

// Record numbers in use, with the lowest free one at hand: one bit for each number, one for each full word.
class NumberSet {
 public:
    void Add(uint16_t number);
    void Remove(uint16_t number);
    std::optional<uint16_t> LowestFree(uint16_t from) const;

 private:
    std::array<uint64_t, 1024> used_{};
    std::array<uint64_t, 16> full_{};
};

}  // namespace player
