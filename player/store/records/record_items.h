// Records that hold a list of tagged items (player/core/item_list.h), read and changed an item at a time. And
// the lists by which icons name the records that hold their media.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>

#include "player/core/error_code.h"
#include "player/core/id_set.h"
#include "player/store/records/record_store.h"

namespace player {

// --- Reading; what is missing reads empty ---
// Nothing in the player uses these two.
size_t fg_get_block(RecordId record, uint16_t item, std::span<uint8_t> buffer);  // the rest is zero-filled
std::string fg_get_str(RecordId record, uint16_t item, size_t size = 65536);     // up to size - 1 characters
std::optional<Bytes> fg_get_hand_g(RecordId record, uint16_t item);
size_t GetRecordItemLength(RecordId record, uint16_t item);

// An item inside its record, which stays loaded as long as this lives. Store the record after changing the
// data.
struct RecordItem {
    RecordPtr record;
    std::span<uint8_t> data;
};
RecordItem GetRecordItemPtr(RecordId record, uint16_t item);

// --- Changing; a record that can't be read is left alone ---
// Makes the record, of that type, when it doesn't exist. Without data the item is deleted.
// Nothing in the player uses these two.
ErrorCode SetRecordItem(RecordId record, int16_t type, uint16_t item, std::span<const uint8_t> data);
ErrorCode DeleteRecordItem(RecordId record, uint16_t item);  // the last one takes the record with it

// Calls back until an answer of false; that item's id, else 0. A callback that changed data sets `changed`,
// and the record is stored again.
uint16_t ForEachRecordItem(
    RecordId record,
    const std::function<bool(uint16_t item, std::span<uint8_t> data, bool& changed)>& callback);

// --- An icon's media records: the icon, then record numbers in the icon's file ---
using IconRecordList = LongArray;

// Nothing in the player uses this.
inline NodeId IconRecordListHead(const IconRecordList& list) { return list.Get(1); }
inline bool IconRecordListSetHead(IconRecordList& list, NodeId icon) { return list.Set(1, icon); }
inline uint16_t IconRecordListSlot(const IconRecordList& list) { return SlotOf(list.Get(1)); }
inline size_t IconRecordListLength(const IconRecordList& list) {
    return list.Count() == 0 ? 0 : list.Count() - 1;
}
RecordId IconRecordListRecord(const IconRecordList& list, size_t n);  // the n-th record from 1, 0 when none
// Nothing in the player uses this.
uint32_t IconRecordListDataSize(const IconRecordList& list);  // of all records in memory
RecordPtr IconRecordListLoadRecord(const IconRecordList& list, size_t n);
void IconRecordListDiscard(const IconRecordList& list);  // drops what nobody uses from memory

}  // namespace player
