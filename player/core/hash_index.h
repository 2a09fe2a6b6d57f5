// HashIndex: finds 16-bit ids (not 0) by name; the names themselves stay with the owner, who confirms each
// candidate. Open addressing with double hashing over a prime number of slots, made once for a known number
// of names. A packaged piece may carry a ready index, which is just its slots (16 bits each).
// Nothing in the player uses this but PrimeAtMost.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "player/core/bytes.h"
#include "player/core/hash_name.h"

namespace player {

// The largest prime not above the number rounded up to odd; 0 from 131072 on.
uint32_t PrimeAtMost(uint32_t number);

class HashIndex {
 public:
    HashIndex() = default;  // finds nothing
    // Nothing for 98304 names and more.
    static std::optional<HashIndex> Create(uint32_t expectedNames);
    // Takes over a stored index. Nothing unless it has 3 or more slots, a free one among them; build the
    // index from the names then.
    static std::optional<HashIndex> Clone(std::span<const uint8_t> stored);
    Bytes Stored() const;
    static uint32_t SlotCount(uint32_t expectedNames);

    bool empty() const { return slots_.empty(); }

    // Does not look for duplicates. False when every slot is taken.
    bool Add(std::string_view name, uint16_t id) {
        size_t slot = Probe(name, [](uint16_t) { return false; });
        if (slot == slots_.size()) return false;
        slots_[slot] = id;
        return true;
    }

    // The first id on the name's way that matches(id) confirms, else 0.
    template <class Matches>
    uint16_t Find(std::string_view name, Matches matches) const {
        size_t slot = Probe(name, matches);
        return slot == slots_.size() ? 0 : slots_[slot];
    }

 private:
    // The first slot on the name's way that is free or whose id is confirmed; the slot count after a full
    // round.
    template <class Matches>
    size_t Probe(std::string_view name, Matches matches) const {
        size_t count = slots_.size();
        if (count == 0) return count;
        uint32_t hash = HashName(name);
        size_t at = hash % count;
        size_t step = count - 2 - hash % (count - 2);
        for (size_t probes = 0; probes < count; ++probes) {
            if (slots_[at] == 0 || matches(slots_[at])) return at;
            at = (at + step) % count;
        }
        return count;
    }

    std::vector<uint16_t> slots_;  // empty or at least 3
};

}  // namespace player
