// TaggedItemList, the player's property bag: items of a 16-bit id and up to 65498 bytes, in the order in
// which they were first added. Icon data, records and run-state blocks are such lists, and their bytes in
// memory are the bytes in the file:
//
//   { u16 id (not 0), u16 length (not 0), data, a pad byte when the length is odd } ...  u16 0
//
// A list that comes from a file is checked once, when it is taken over; whatever passes its end is cut off.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "player/core/mem_block.h"

namespace player {

constexpr size_t kItemLengthLimit = 65498;  // longest item
constexpr size_t kItemListLimit = 65504;    // a list stays below this without the large-list allowance

class TaggedItemList {
 public:
    TaggedItemList();                       // empty: only the terminator
    explicit TaggedItemList(Bytes stored);  // cut at the first damage
    // Whether the bytes are a whole list: every item inside, a terminator at its end.
    static bool IsSound(std::span<const uint8_t> stored);

    bool empty() const { return bytes_.size() <= 2; }
    const Bytes& bytes() const { return bytes_; }  // the stored form
    size_t size() const { return bytes_.size(); }

    // The item's data inside the list, valid until the list changes; no data pointer when absent.
    std::span<const uint8_t> Find(uint16_t id) const;
    std::span<uint8_t> Find(uint16_t id);

 private:
    friend bool ItemSet(TaggedItemList&, uint16_t, const uint8_t*, size_t, bool);
    friend uint16_t ItemListForEach(TaggedItemList&,
                                    const std::function<bool(uint16_t, std::span<uint8_t>)>&);
    size_t PlaceOf(uint16_t id) const;  // of the item's head, or of the terminator
    Bytes bytes_;
};

// --- Reading ---
size_t ItemGetLength(const TaggedItemList& list, uint16_t id);  // 0 when absent
// Fills the buffer with the data and zeros; the length, or 0 (and only zeros) when absent or too long.
// Nothing in the player uses this.
size_t ItemGet(const TaggedItemList& list, uint16_t id, std::span<uint8_t> buffer);
// At most `size` bytes of the item, the last of which is given up for the ending zero.
std::string ItemGetString(const TaggedItemList& list, uint16_t id, size_t size);
std::optional<Bytes> ItemDuplicate(const TaggedItemList& list, uint16_t id);

// --- Writing: false when the list would pass its limit, for id 0 and for lengths above the limit. Length 0
// deletes the item. Without data, the item's bytes keep what they hold (new ones are zero). ---
bool ItemSet(TaggedItemList& list, uint16_t id, const uint8_t* data, size_t length, bool allowLarge = false);
bool ItemSet(TaggedItemList& list, uint16_t id, std::span<const uint8_t> data, bool allowLarge = false);
bool ItemSetString(TaggedItemList& list, uint16_t id, std::string_view text, bool allowLarge = false);
void ItemDelete(TaggedItemList& list, uint16_t id);

// Calls back for each item in order until an answer of false; that item's id, else 0. Data may be changed in
// place, its length not.
uint16_t ItemListForEach(TaggedItemList& list,
                         const std::function<bool(uint16_t id, std::span<uint8_t> data)>& callback);
uint16_t ItemListForEach(const TaggedItemList& list,
                         const std::function<bool(uint16_t id, std::span<const uint8_t> data)>& callback);

}  // namespace player
