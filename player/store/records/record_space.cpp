/*
 * Keeps track of the unused byte ranges of a record file and of the record numbers in use. Free
 * ranges are indexed twice, by position to join neighbours and by size to find the best fit;
 * Insert and Remove change both indexes and the total together. Numbers are bits in 64-bit words,
 * and a second level marks the full words, so that a search can pass 4096 numbers in one step.
 */
#include "player/store/records/record_space.h"

#include <algorithm>
#include <bit>

namespace player {

FreeExtents FreeExtents::Between(uint32_t start, std::vector<Extent> used) {
    FreeExtents free;
    std::ranges::sort(used, {}, &Extent::position);
    uint64_t end = start;
    for (const Extent& extent : used) {
        if (extent.size == 0) continue;
        // Here end lies below a 32-bit position, so the cast loses nothing. From 16, used {20, 4}
        // and {32, 16} leave {16, 4} and {24, 8}.
        if (extent.position > end) {
            auto position = static_cast<uint32_t>(end);
            free.Insert({position, extent.position - position});
        }
        end = std::max(end, extent.end());
    }
    return free;
}

void FreeExtents::Insert(Extent extent) {
    sizes_[extent.position] = extent.size;
    positions_.insert({extent.size, extent.position});
    total_ += extent.size;
}

void FreeExtents::Remove(std::map<uint32_t, uint32_t>::iterator extent) {
    positions_.erase({extent->second, extent->first});
    total_ -= extent->second;
    sizes_.erase(extent);
}

void FreeExtents::Release(Extent extent) {
    if (extent.size == 0) return;
    auto next = sizes_.lower_bound(extent.position);
    if (next != sizes_.end() && next->first == extent.end()) {
        extent.size += next->second;
        Remove(next);
    }
    // Searched anew, since Remove(next) invalidates that iterator. Releasing {10, 10} between {0,
    // 10} and {20, 5} gives {10, 15} first, then {0, 25}.
    auto previous = sizes_.lower_bound(extent.position);
    if (previous != sizes_.begin() && (--previous)->first + previous->second == extent.position) {
        extent = {previous->first, previous->second + extent.size};
        Remove(previous);
    }
    Insert(extent);
}

std::optional<uint32_t> FreeExtents::Take(uint32_t size) {
    // Pairs sort by size, then position, so among equal sizes the lowest position wins.
    auto smallest = positions_.lower_bound({size, 0});
    if (smallest == positions_.end()) return std::nullopt;
    Extent extent{smallest->second, smallest->first};
    Remove(sizes_.find(extent.position));
    if (extent.size > size) Insert({extent.position + size, extent.size - size});
    return extent.position;
}

std::vector<Extent> FreeExtents::extents() const {
    std::vector<Extent> result;
    for (auto [position, size] : sizes_) result.push_back({position, size});
    return result;
}

void NumberSet::Add(uint16_t number) {
    uint64_t& word = used_[number / 64];
    word |= uint64_t{1} << number % 64;
    if (word == ~uint64_t{0}) full_[number / 4096] |= uint64_t{1} << number / 64 % 64;
}

void NumberSet::Remove(uint16_t number) {
    used_[number / 64] &= ~(uint64_t{1} << number % 64);
    // A word that has just lost a bit can't be full, so this needs no test.
    full_[number / 4096] &= ~(uint64_t{1} << number / 64 % 64);
}

std::optional<uint16_t> NumberSet::LowestFree(uint16_t from) const {
    unsigned word = from / 64;
    uint64_t free = ~used_[word] & ~uint64_t{0} << from % 64;
    if (free != 0) return static_cast<uint16_t>(word * 64 + static_cast<unsigned>(std::countr_zero(free)));
    // With 0 to 127 used and from = 5, word 0 has nothing, full_ leads to word 2, and the answer
    // is 128.
    for (++word; word < used_.size(); word = (word / 64 + 1) * 64) {
        uint64_t notFull = ~full_[word / 64] & ~uint64_t{0} << word % 64;
        if (notFull == 0) continue;
        word = word / 64 * 64 + static_cast<unsigned>(std::countr_zero(notFull));
        return static_cast<uint16_t>(word * 64 + static_cast<unsigned>(std::countr_one(used_[word])));
    }
    return std::nullopt;
}

}  // namespace player
