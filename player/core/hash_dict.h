// HashDict: gives keys of one fixed size consecutive ids from 1 on. A key is found through a hash that the
// caller works out and a match(stored key) that confirms it, so a dictionary can hold offsets of names and be
// asked by name. Dictionaries are kept in records files as their image:
//
//     u32 0x53594D31 ("1MYS"), u32 next free entry, u32 entries, u32 buckets (a prime), u32 keys, u32 key size
//     for each entry: u16 flags (1 used, 2 has a next one), u32 next entry, u32 key number, u32 id map, key
//
// The first entries are the heads of the buckets' chains; further ones are taken in order. The id map of
// entry n - 1 tells which entry holds the key with id n.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "player/core/bytes.h"

namespace player {

class HashDict {
 public:
    HashDict(size_t keySize, uint32_t sizeHint) : keySize_(keySize), sizeHint_(sizeHint) {}

    uint32_t Count() const { return keyCount_; }
    size_t keySize() const { return keySize_; }

    // The key's id, 0 when it is absent.
    template <class Match>
    uint32_t Find(uint32_t hash, Match match) const {
        if (entries_.empty()) return 0;
        for (uint32_t at = hash % buckets_;; at = entries_[at].next) {
            const Entry& entry = entries_[at];
            if (entry.used && match(KeyOf(at))) return entry.keyNumber + 1;
            if (!entry.hasNext) return 0;
        }
    }
    // The id of the key, which is added when it is absent.
    template <class Match>
    uint32_t Intern(uint32_t hash, std::span<const uint8_t> key, Match match) {
        uint32_t id = Find(hash, match);
        return id != 0 ? id : Add(hash, key);
    }
    // The stored key; no bytes for an id that was not given out.
    std::span<const uint8_t> GetEntry(uint32_t id) const;
    bool CheckId(uint32_t id) const { return id - 1 < keyCount_; }
    void Clear();

    // Takes over a stored image. False, and nothing changes, when it is damaged.
    bool AttachImage(std::span<const uint8_t> image);
    Bytes DetachImage();  // no bytes before the first key; the dictionary is empty then

 private:
    struct Entry {
        bool used = false;
        bool hasNext = false;
        uint32_t next = 0;
        uint32_t keyNumber = 0;
        uint32_t idMap = 0;
    };

    uint32_t Add(uint32_t hash, std::span<const uint8_t> key);
    std::span<const uint8_t> KeyOf(uint32_t entry) const {
        return std::span(keys_).subspan(entry * keySize_, keySize_);
    }

    size_t keySize_;
    uint32_t sizeHint_;
    uint32_t buckets_ = 0;
    uint32_t nextFree_ = 0;
    uint32_t keyCount_ = 0;
    std::vector<Entry> entries_;
    Bytes keys_;  // key size bytes for each entry
};

}  // namespace player
