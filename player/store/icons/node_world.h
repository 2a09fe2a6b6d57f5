// The node world: the icons of every open piece and library file. Each open file slot has one world slot,
// which keeps the file's node table (record 1) and, loaded when first asked for, the pages that hold 256
// nodes each: the node records (node_record.h) and, for each node, its data, a TaggedItemList.
//
// Pages are decoded once and stay until the file closes, so reading an icon costs two array reads. Asking for
// something that isn't there never fails: an icon of a missing or damaged page has type 0, no links and an
// empty list. Packaged files cannot be changed; a change made here lives until the file closes.
//
// The picture of icon n is record n of the same file; WorldRecordOfType finds the file's other records.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/system/types.h"
#include "player/core/error_code.h"
#include "player/core/item_list.h"
#include "player/store/records/record_id.h"

namespace player {

// --- Opening and closing, after and before the slot's record file ---
ErrorCode WorldOpen(uint16_t slot);  // kRecordMissing without record 1
void WorldClose(uint16_t slot);      // the record file too
bool WorldSlotIsOpen(uint16_t slot);

// What other rooms keep for each open file. Their rows are asked in this order when a file opens (an error of
// the text styles fails the open) and when it closes.
enum class WorldModule { kTextStyles, kCursors, kButtons, kVariableNames, kCount };
struct WorldModuleHooks {
    ErrorCode (*opened)(uint16_t slot) = nullptr;
    void (*closed)(uint16_t slot) = nullptr;
};
void SetWorldModule(WorldModule module, WorldModuleHooks hooks);

// --- The node table ---
unsigned WorldNodeCount(uint16_t slot);  // node numbers 1 to count - 1 exist
// The record of a type that a file has once: titles 2, text styles 25, buttons 31 and so on. 0 when the node
// table names none.
RecordId WorldRecordOfType(uint16_t slot, int16_t type);
// Such records that exist once for each page of 256 nodes: 36 node records, 37 data, 38 word index, 39
// keywords.
RecordId WorldPageRecord(NodeId icon, int16_t type);
std::vector<RecordId> WorldPagesToLoad(NodeId icon);  // those of its node and data that are not in memory

// --- An icon's data ---
TaggedItemList& WorldNodeDataPtr(NodeId icon);  // valid until the file closes
// Nothing in the player uses this.
void WorldWriteNodeData(NodeId icon, TaggedItemList list);
// The item's bytes inside the data, valid until the icon's data changes; none when absent.
std::span<uint8_t> WorldGetNodeItemPtr(NodeId icon, uint16_t item);
ErrorCode WorldSetNodeItemData(NodeId icon, uint16_t item, std::span<const uint8_t> data);  // empty: deletes
std::optional<uint32_t> WorldReadNodeItem4(NodeId icon, uint16_t item);
std::optional<platform::Rect> WorldReadNodeObject(NodeId icon, uint16_t item);
// Puts the icon's page of data into its record file.
// Nothing in the player uses this.
ErrorCode WorldStoreNodeData(NodeId icon);

// --- A slot's marks ---
bool WorldSlotIsLibrary(uint16_t slot);
void WorldSetLibraryFlag(uint16_t slot, bool on);

// The name by which other files' links find an icon of this library; empty without one.
std::string WorldGetLinkName(NodeId icon);

}  // namespace player
