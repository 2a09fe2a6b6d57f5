/*
 * Chooses prime table sizes and creates, restores and stores tables of 16-bit slots. PrimeAtMost
 * returns 0 where it has no prime to offer, and Create turns that into no index.
 */
#include "player/core/hash_index.h"

#include <algorithm>

namespace player {

namespace {

constexpr uint32_t kPrimeLimit = 131072;
constexpr uint32_t kFewestSlots = 11;
constexpr size_t kFewestStoredSlots = 3;  // the step between probes divides by the count less 2

bool IsOddPrime(uint32_t number) {
    // Even divisors are not tried, so the number must be odd.
    for (uint32_t divisor = 3; divisor * divisor <= number; divisor += 2) {
        if (number % divisor == 0) return false;
    }
    return true;
}

}  // namespace

uint32_t PrimeAtMost(uint32_t number) {
    if (number >= kPrimeLimit) return 0;
    // An even number is first raised by one, so the result can be one above it: 256 gives 257.
    for (uint32_t candidate = number | 1; candidate >= 3; candidate -= 2) {
        if (IsOddPrime(candidate)) return candidate;
    }
    return 0;
}

uint32_t HashIndex::SlotCount(uint32_t expectedNames) {
    if (expectedNames < 10) return kFewestSlots;
    // Leaves about a quarter of the slots free: 100 names give 133 and then the prime 131. From
    // 98304 names on, the limit is reached and the count is 0.
    uint64_t slots = uint64_t{4} * expectedNames / 3;
    return PrimeAtMost(static_cast<uint32_t>(std::min<uint64_t>(slots, kPrimeLimit)));
}

std::optional<HashIndex> HashIndex::Create(uint32_t expectedNames) {
    HashIndex index;
    index.slots_.resize(SlotCount(expectedNames));
    if (index.empty()) return std::nullopt;
    return index;
}

std::optional<HashIndex> HashIndex::Clone(std::span<const uint8_t> stored) {
    HashIndex index;
    ByteReader reader(stored);
    while (reader.left() >= sizeof(uint16_t)) index.slots_.push_back(reader.U16());
    // A table without a single 0 slot is refused. An odd last byte has already been ignored.
    bool hasFree = std::find(index.slots_.begin(), index.slots_.end(), 0) != index.slots_.end();
    if (index.slots_.size() < kFewestStoredSlots || !hasFree) return std::nullopt;
    return index;
}

Bytes HashIndex::Stored() const {
    ByteWriter writer;
    for (uint16_t slot : slots_) writer.U16(slot);
    return writer.Take();
}

}  // namespace player
