#include "player/core/item_list.h"

#include <algorithm>
#include <cstring>

namespace player {

namespace {

constexpr size_t kHeadSize = 4;
constexpr size_t kTerminatorSize = 2;

constexpr size_t PaddedLength(size_t length) { return (length + 1) & ~size_t{1}; }

// Where the terminator stands, or where the first damaged item begins.
size_t EndOfItems(std::span<const uint8_t> stored) {
    size_t at = 0;
    while (stored.size() - at >= kHeadSize && LoadU16(&stored[at]) != 0) {
        size_t length = LoadU16(&stored[at + 2]);
        if (PaddedLength(length) > stored.size() - at - kHeadSize) break;
        at += kHeadSize + PaddedLength(length);
    }
    return at;
}

}  // namespace

TaggedItemList::TaggedItemList() : bytes_(kTerminatorSize) {}

TaggedItemList::TaggedItemList(Bytes stored) : bytes_(std::move(stored)) {
    // An item without bytes is no item, but no damage either: those behind it move up.
    const size_t end = EndOfItems(bytes_);
    size_t kept = 0;
    for (size_t at = 0; at < end;) {
        const size_t space = kHeadSize + PaddedLength(LoadU16(&bytes_[at + 2]));
        if (space > kHeadSize) {
            if (kept != at) std::memmove(&bytes_[kept], &bytes_[at], space);
            kept += space;
        }
        at += space;
    }
    bytes_.resize(kept);
    bytes_.resize(kept + kTerminatorSize);
}

bool TaggedItemList::IsSound(std::span<const uint8_t> stored) {
    size_t end = EndOfItems(stored);
    return stored.size() - end >= kTerminatorSize && LoadU16(&stored[end]) == 0;
}

// The list is sound, so the walk needs no look at its size.
size_t TaggedItemList::PlaceOf(uint16_t id) const {
    const uint8_t* begin = bytes_.data();
    const uint8_t* at = begin;
    for (uint16_t present = LoadU16(at); present != 0 && present != id; present = LoadU16(at)) {
        at += kHeadSize + PaddedLength(LoadU16(at + 2));
    }
    return static_cast<size_t>(at - begin);
}

std::span<const uint8_t> TaggedItemList::Find(uint16_t id) const {
    const uint8_t* at = bytes_.data() + PlaceOf(id);
    if (LoadU16(at) == 0) return {};
    return {at + kHeadSize, LoadU16(at + 2)};
}

std::span<uint8_t> TaggedItemList::Find(uint16_t id) {
    uint8_t* at = bytes_.data() + PlaceOf(id);
    if (LoadU16(at) == 0) return {};
    return {at + kHeadSize, LoadU16(at + 2)};
}

size_t ItemGetLength(const TaggedItemList& list, uint16_t id) { return list.Find(id).size(); }

size_t ItemGet(const TaggedItemList& list, uint16_t id, std::span<uint8_t> buffer) {
    std::span<const uint8_t> data = list.Find(id);
    if (data.size() > buffer.size()) data = {};
    std::fill(std::copy(data.begin(), data.end(), buffer.begin()), buffer.end(), uint8_t{0});
    return data.size();
}

std::string ItemGetString(const TaggedItemList& list, uint16_t id, size_t size) {
    std::span<const uint8_t> data = list.Find(id);
    data = data.first(std::min(data.size(), size));
    if (data.empty()) return {};
    auto end = std::find(data.begin(), data.end() - 1, uint8_t{0});
    return {data.begin(), end};
}

std::optional<Bytes> ItemDuplicate(const TaggedItemList& list, uint16_t id) {
    std::span<const uint8_t> data = list.Find(id);
    if (data.empty()) return std::nullopt;
    return Bytes(data.begin(), data.end());
}

bool ItemSet(TaggedItemList& list, uint16_t id, const uint8_t* data, size_t length, bool allowLarge) {
    if (id == 0 || length > kItemLengthLimit) return false;
    Bytes& bytes = list.bytes_;
    size_t place = list.PlaceOf(id);
    bool isPresent = LoadU16(&bytes[place]) != 0;
    size_t oldSpace = isPresent ? kHeadSize + PaddedLength(LoadU16(&bytes[place + 2])) : 0;
    size_t newSpace = length != 0 ? kHeadSize + PaddedLength(length) : 0;
    bool isTooLarge = bytes.size() - oldSpace + newSpace >= kItemListLimit;
    if (newSpace > oldSpace && isTooLarge && !allowLarge) return false;

    Bytes copy;  // data of this very list would move under our hands
    if (data != nullptr && data >= bytes.data() && data < bytes.data() + bytes.size()) {
        copy.assign(data, data + length);
        data = copy.data();
    }
    auto end = bytes.begin() + static_cast<std::ptrdiff_t>(place + oldSpace);
    if (newSpace > oldSpace) {
        bytes.insert(end, newSpace - oldSpace, uint8_t{0});
    } else {
        bytes.erase(end - static_cast<std::ptrdiff_t>(oldSpace - newSpace), end);
    }
    if (length == 0) return true;
    StoreU16(&bytes[place], id);
    StoreU16(&bytes[place + 2], static_cast<uint16_t>(length));
    if (data != nullptr) std::memcpy(&bytes[place + kHeadSize], data, length);
    if (length % 2 != 0) bytes[place + kHeadSize + length] = 0;  // the pad byte
    return true;
}

bool ItemSet(TaggedItemList& list, uint16_t id, std::span<const uint8_t> data, bool allowLarge) {
    return ItemSet(list, id, data.data(), data.size(), allowLarge);
}

bool ItemSetString(TaggedItemList& list, uint16_t id, std::string_view text, bool allowLarge) {
    Bytes stored(text.begin(), text.end());
    if (!stored.empty()) stored.push_back(0);
    return ItemSet(list, id, stored, allowLarge);
}

void ItemDelete(TaggedItemList& list, uint16_t id) {
    if (id != 0) (void)ItemSet(list, id, nullptr, 0, true);
}

uint16_t ItemListForEach(TaggedItemList& list,
                         const std::function<bool(uint16_t id, std::span<uint8_t> data)>& callback) {
    for (size_t at = 0; uint16_t id = LoadU16(&list.bytes_[at]);) {
        size_t length = LoadU16(&list.bytes_[at + 2]);
        if (!callback(id, {&list.bytes_[at + kHeadSize], length})) return id;
        at += kHeadSize + PaddedLength(length);
    }
    return 0;
}

uint16_t ItemListForEach(const TaggedItemList& list,
                         const std::function<bool(uint16_t id, std::span<const uint8_t> data)>& callback) {
    const Bytes& bytes = list.bytes();
    for (size_t at = 0; uint16_t id = LoadU16(&bytes[at]);) {
        size_t length = LoadU16(&bytes[at + 2]);
        if (!callback(id, {&bytes[at + kHeadSize], length})) return id;
        at += kHeadSize + PaddedLength(length);
    }
    return 0;
}

}  // namespace player
