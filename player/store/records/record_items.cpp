/*
 * Reads and changes the tagged items inside a record, and walks lists of icon records. Lookups go
 * through GetRecordItemPtr, which finds an item in the bytes of the loaded record. Changes build a
 * TaggedItemList from the whole record, edit it and store all of it again.
 */
#include "player/store/records/record_items.h"

#include <algorithm>

#include "player/core/item_list.h"

namespace player {
namespace {

// Finds the item without making a list of the record, which may be large.
std::span<uint8_t> FindItem(std::span<uint8_t> list, uint16_t item) {
    // An item is a 2-byte number, a 2-byte length and the data, filled up to an even length.
    // Number 0 ends the list.
    while (list.size() >= 4 && LoadU16(list.data()) != 0) {
        size_t length = LoadU16(&list[2]);
        // A length that runs past the record ends the search as if the item were missing.
        if (length > list.size() - 4) break;
        if (LoadU16(list.data()) == item) return list.subspan(4, length);
        // Data of 5 bytes takes 4 + 5 + 1 = 10. The minimum allows for a last item without its
        // filler byte.
        list = list.subspan(std::min(list.size(), 4 + length + length % 2));
    }
    return {};
}

ErrorCode StoreList(const RecordPtr& record, const TaggedItemList& list) {
    // The loaded record changes before it is stored, so its other holders see the new bytes even
    // if storing fails. Spans into the old bytes must not be used afterwards.
    record->bytes = list.bytes();
    return StoreRecord(record);
}

}  // namespace

RecordItem GetRecordItemPtr(RecordId record, uint16_t item) {
    RecordItem found{LoadRecord(record), {}};
    if (found.record && item != 0) found.data = FindItem(found.record->bytes, item);
    // An item of length 0 counts as missing. Otherwise the record stays in the result, because the
    // data points into its bytes.
    if (found.data.empty()) found.record = {};
    return found;
}

size_t fg_get_block(RecordId record, uint16_t item, std::span<uint8_t> buffer) {
    std::ranges::fill(buffer, uint8_t{0});
    RecordItem found = GetRecordItemPtr(record, item);
    // An item too large for the buffer isn't cut: the buffer stays zero and the result is 0, as
    // for a missing item.
    if (found.data.size() > buffer.size()) return 0;
    std::ranges::copy(found.data, buffer.begin());
    return found.data.size();
}

std::string fg_get_str(RecordId record, uint16_t item, size_t size) {
    RecordItem found = GetRecordItemPtr(record, item);
    if (size == 0) return {};
    // The size counts a closing zero, as for a C buffer: 5 gives at most 4 characters.
    auto text = found.data.first(std::min(found.data.size(), size - 1));
    return {text.begin(), std::ranges::find(text, uint8_t{0})};
}

std::optional<Bytes> fg_get_hand_g(RecordId record, uint16_t item) {
    RecordItem found = GetRecordItemPtr(record, item);
    if (!found.record) return std::nullopt;
    return Bytes(found.data.begin(), found.data.end());
}

size_t GetRecordItemLength(RecordId record, uint16_t item) {
    return GetRecordItemPtr(record, item).data.size();
}

ErrorCode SetRecordItem(RecordId record, int16_t type, uint16_t item, std::span<const uint8_t> data) {
    if (data.empty()) return DeleteRecordItem(record, item);
    if (NumberOf(record) == 0 || item == 0) return ErrorCode::kOk;
    RecordPtr loaded = LoadRecord(record);
    // Only a record that doesn't exist may start as an empty list. After a failed read, storing
    // would replace all its other items.
    if (!loaded && RecordStoreLastError() != ErrorCode::kOk) return RecordStoreLastError();
    TaggedItemList list(loaded ? loaded->bytes : Bytes());
    if (!ItemSet(list, item, data)) return ErrorCode::kMemoryFull;
    // The given type is used just for a new record or one that has no type yet.
    return loaded && loaded->type() != kAnyRecordType ? StoreList(loaded, list)
                                                      : StoreRecord(record, type, list.bytes());
}

ErrorCode DeleteRecordItem(RecordId record, uint16_t item) {
    RecordPtr loaded = LoadRecord(record);
    if (!loaded) return RecordStoreLastError();
    TaggedItemList list(loaded->bytes);
    if (item == 0 || list.Find(item).empty()) return ErrorCode::kOk;
    ItemDelete(list, item);
    // When the last item goes, the record goes too.
    return list.empty() ? DeleteRecord(record) : StoreList(loaded, list);
}

uint16_t ForEachRecordItem(RecordId record,
                           const std::function<bool(uint16_t, std::span<uint8_t>, bool&)>& callback) {
    RecordPtr loaded = LoadRecord(record);
    if (!loaded) return 0;
    TaggedItemList list(loaded->bytes);
    bool changed = false;
    // All calls share one flag: the callback sets it to have the list stored after the walk.
    uint16_t stopped = ItemListForEach(
        list, [&](uint16_t item, std::span<uint8_t> data) { return callback(item, data, changed); });
    // A packaged file refuses the change; it then lasts as long as the record stays loaded.
    if (changed) static_cast<void>(StoreList(loaded, list));
    return stopped;
}

RecordId IconRecordListRecord(const IconRecordList& list, size_t n) {
    // Record numbers begin at the second value: n = 1 reads Get(2).
    uint32_t number = n == 0 ? 0 : list.Get(n + 1);
    return number == 0 ? 0 : MakeId(IconRecordListSlot(list), number);
}

uint32_t IconRecordListDataSize(const IconRecordList& list) {
    uint32_t size = 0;
    // A record that is listed twice counts twice.
    for (size_t n = 1; n <= IconRecordListLength(list); ++n)
        size += GetRecordSize(IconRecordListRecord(list, n));
    return size;
}

RecordPtr IconRecordListLoadRecord(const IconRecordList& list, size_t n) {
    return LoadRecord(IconRecordListRecord(list, n));
}

void IconRecordListDiscard(const IconRecordList& list) {
    for (size_t n = 1; n <= IconRecordListLength(list); ++n) DiscardRecord(IconRecordListRecord(list, n));
}

}  // namespace player
