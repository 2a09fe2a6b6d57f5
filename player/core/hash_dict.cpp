/*
 * Stores keys in chains of entries and numbers them in the order they arrive. A hash picks one of
 * the first entries by its remainder, and further keys of that bucket are linked behind it. Two
 * directions are kept: an entry knows its key's number, and the id map leads from the number back
 * to the entry. An image holds the whole table, used or not, so entry numbers stay valid when it
 * is attached again.
 */
#include "player/core/hash_dict.h"

#include <algorithm>

#include "player/core/hash_index.h"

namespace player {

namespace {

constexpr uint32_t kSignature = 0x53594D31;
constexpr size_t kHeaderSize = 24;
// Two bytes of flags and three numbers of four bytes.
constexpr size_t kEntrySize = 14;  // without the key
constexpr uint16_t kUsed = 1;
constexpr uint16_t kHasNext = 2;
constexpr uint32_t kFewestEntries = 256;
constexpr uint32_t kMostFirstEntries = 16384;

}  // namespace

std::span<const uint8_t> HashDict::GetEntry(uint32_t id) const {
    if (!CheckId(id)) return {};
    // The entry at id - 1 is read only for its id map; the key it holds itself may belong to
    // another id.
    return KeyOf(entries_[id - 1].idMap);
}

// Drops the table as well, so the next Add chooses the bucket count afresh from the same hint.
void HashDict::Clear() { *this = HashDict(keySize_, sizeHint_); }

uint32_t HashDict::Add(uint32_t hash, std::span<const uint8_t> key) {
    if (entries_.empty()) {
        uint32_t capacity = std::clamp(sizeHint_, kFewestEntries, kMostFirstEntries);
        // PrimeAtMost can return one more than an even number: 256 gives 257, and the capacity is
        // then doubled to 512 so that every bucket has its head.
        buckets_ = PrimeAtMost(capacity);
        while (capacity < buckets_) capacity *= 2;
        nextFree_ = buckets_;
        entries_.resize(capacity);
        keys_.resize(capacity * keySize_);
    }
    // The walk ends at the chain's last entry, which may be a head that is still unused and can
    // take the key directly.
    uint32_t at = hash % buckets_;
    while (entries_[at].hasNext) at = entries_[at].next;
    // A stored image may be tiny, or count more keys than it holds: the id map needs its entry all the same.
    if ((entries_[at].used && nextFree_ == entries_.size()) || keyCount_ == entries_.size()) {
        // Only overflow entries are added. The bucket count must stay, or stored keys would no
        // longer be found under their hash.
        entries_.resize(entries_.size() + std::max<size_t>(entries_.size() / 2, 1));
        keys_.resize(entries_.size() * keySize_);
    }
    if (entries_[at].used) {
        entries_[at].hasNext = true;
        entries_[at].next = nextFree_;
        at = nextFree_++;
    }
    // A longer key is cut to the key size.
    std::copy_n(key.begin(), std::min(key.size(), keySize_),
                keys_.begin() + static_cast<std::ptrdiff_t>(at * keySize_));
    entries_[at].used = true;
    // Numbers count from 0 and ids from 1. If the first key has hash 600 with 257 buckets, it goes
    // to entry 86, entry 0 gets id map 86, and the id is 1.
    entries_[at].keyNumber = keyCount_;
    entries_[keyCount_].idMap = at;
    return ++keyCount_;
}

bool HashDict::AttachImage(std::span<const uint8_t> image) {
    ByteReader reader(image);
    // Everything is read into a separate dictionary that replaces this one only at the end, so a
    // refused image changes nothing.
    HashDict read(keySize_, sizeHint_);
    if (reader.U32() != kSignature) return false;
    read.nextFree_ = reader.U32();
    uint32_t capacity = reader.U32();
    read.buckets_ = reader.U32();
    read.keyCount_ = reader.U32();
    if (reader.U32() != keySize_ || !reader.ok()) return false;
    // Dividing avoids an overflowing product, and the check comes before memory is reserved for
    // the entries. It also ensures that the loop below finds all its bytes.
    if (capacity > reader.left() / (kEntrySize + keySize_)) return false;
    if (read.buckets_ == 0 || read.buckets_ > read.nextFree_ || read.nextFree_ > capacity) return false;
    if (read.keyCount_ > capacity) return false;

    read.entries_.resize(capacity);
    read.keys_.reserve(capacity * keySize_);
    // An entry that follows another one is an overflow entry, and follows only that one: so no chain is a
    // ring.
    std::vector<bool> isLinked(capacity);
    for (uint32_t i = 0; i < capacity; ++i) {
        Entry& entry = read.entries_[i];
        uint16_t flags = reader.U16();
        entry.used = (flags & kUsed) != 0;
        entry.hasNext = (flags & kHasNext) != 0;
        entry.next = reader.U32();
        entry.keyNumber = reader.U32();
        entry.idMap = reader.U32();
        std::span<const uint8_t> key = reader.Span(keySize_);
        read.keys_.insert(read.keys_.end(), key.begin(), key.end());

        if (entry.used && entry.keyNumber >= read.keyCount_) return false;
        // Only the first entries, one for each key, have an id map that is read, so the others are
        // not checked.
        if (i < read.keyCount_ && entry.idMap >= read.nextFree_) return false;
        if (!entry.hasNext) continue;
        if (entry.next < read.buckets_ || entry.next >= read.nextFree_ || isLinked[entry.next]) return false;
        isLinked[entry.next] = true;
    }
    *this = std::move(read);
    return true;
}

Bytes HashDict::DetachImage() {
    if (entries_.empty()) return {};
    ByteWriter writer;
    writer.U32(kSignature);
    writer.U32(nextFree_);
    writer.U32(static_cast<uint32_t>(entries_.size()));
    writer.U32(buckets_);
    writer.U32(keyCount_);
    writer.U32(static_cast<uint32_t>(keySize_));
    for (uint32_t i = 0; i < entries_.size(); ++i) {
        const Entry& entry = entries_[i];
        writer.U16(static_cast<uint16_t>((entry.used ? kUsed : 0) | (entry.hasNext ? kHasNext : 0)));
        writer.U32(entry.next);
        writer.U32(entry.keyNumber);
        writer.U32(entry.idMap);
        writer.Raw(KeyOf(i));
    }
    // Clearing has to wait until the loop has read the keys.
    Clear();
    return writer.Take();
}

}  // namespace player
