/*
 * Keeps the node table and the pages of each open file, and answers from them where an icon's data
 * or one of the file's records lies. An icon's number is split in two: the high byte picks the
 * page, the low byte the node on it. WorldOpen must come first, as lookups in a closed slot give 0
 * or something empty. Pages of data are decoded by DataPageOf at the first request and then stay
 * in the slot, so changes to an icon's list are made in that copy until WorldClose drops it.
 */
#include "player/store/icons/node_world.h"

#include <algorithm>
#include <array>

#include "player/store/icons/icon_settings.h"
#include "player/store/icons/node_slot.h"
#include "player/store/records/record_store.h"

namespace player {

std::array<WorldSlot, kLastSlot + 1> worlds;

namespace {

// Indexed by WorldModule. A hook left null is skipped.
std::array<WorldModuleHooks, static_cast<size_t>(WorldModule::kCount)> modules;

// Variable names belong to the running piece alone.
bool ConcernsSlot(size_t module, uint16_t slot) {
    return module != static_cast<size_t>(WorldModule::kVariableNames) || slot == kPieceSlot;
}

// Where these stand in the node table is known only from their types, so a record of another type is not taken for
// one of them. Of the others the word alone tells, whatever type their writer gave them.
bool IsKnownByType(int16_t type) {
    constexpr int16_t kTypes[] = {kLinksRecord,          kLinkedNamesRecord,   kLibrariesRecord,
                                  kLibraryHeadRecord,    kLibraryFilesRecord,  kVariableNamesRecord,
                                  kVariableValuesRecord, kIconRunStateRecord,  kValueCellsRecord,
                                  kButtonSoundsRecord,   kButtonPicturesRecord};
    return std::ranges::find(kTypes, type) != std::end(kTypes);
}

// Icon 0x0312 is on page 3. A closed slot or a page out of range gets one shared page, which is
// emptied at each such request, so that nothing written for one icon turns up under another.
std::vector<TaggedItemList>& DataPageOf(NodeId icon) {
    static std::vector<TaggedItemList> missing(kNodesOnPage);
    size_t page = NumberOf(icon) >> 8;
    WorldSlot& world = WorldSlotOf(icon);
    if (!world.open || page >= kPageCount) {
        missing.assign(kNodesOnPage, {});  // whatever was written there is gone
        return missing;
    }
    // A page whose record is missing is decoded from no bytes and kept like the others, so the
    // record is not asked for again. WorldNodeDataPtr indexes the result without a check and
    // relies on an entry for each node of the page.
    auto& lists = world.dataPages[page];
    if (!lists) {
        RecordPtr record = LoadRecord(WorldPageRecord(icon, kDataPageRecord));
        lists =
            std::make_unique<std::vector<TaggedItemList>>(DecodeDataPage(record ? record->bytes : Bytes()));
    }
    return *lists;
}

}  // namespace

// Only stores the hooks: files that are already open do not get a call to opened.
void SetWorldModule(WorldModule module, WorldModuleHooks hooks) {
    modules[static_cast<size_t>(module)] = hooks;
}

ErrorCode WorldOpen(uint16_t slot) {
    if (!IsSlot(slot)) return ErrorCode::kRecordMissing;
    WorldSlot& world = worlds[slot];
    // Drops whatever the slot still held, the library flag included.
    world = {};
    RecordPtr table = LoadRecord(MakeId(slot, kNodeTableNumber));
    if (!table) return ErrorCode::kRecordMissing;
    world.nodeTable = table->bytes;
    // A short table is filled up, so that the words at fixed places can be read without a check of
    // the size.
    world.nodeTable.resize(std::max(world.nodeTable.size(), kNodeTableSize));
    // Must be set before the root is looked up and the modules are called, since lookups refuse a
    // closed slot.
    world.open = true;
    if (NodeGetType(MakeId(slot, kPieceRootNumber)) == kNoIcon) {
        world = {};
        return ErrorCode::kMemoryFull;
    }
    for (size_t module = 0; module < modules.size(); ++module) {
        if (!modules[module].opened || !ConcernsSlot(module, slot)) continue;
        ErrorCode error = modules[module].opened(slot);
        if (error != ErrorCode::kOk && module == static_cast<size_t>(WorldModule::kTextStyles)) return error;
    }
    // Comes after the modules, so their opened hooks cannot ask for titles yet.
    LoadTitles(slot);
    return ErrorCode::kOk;
}

void WorldClose(uint16_t slot) {
    if (WorldSlotIsOpen(slot)) {
        // The modules are told while the slot is still open, so they can still look things up in
        // it.
        for (size_t module = 0; module < modules.size(); ++module) {
            if (modules[module].closed && ConcernsSlot(module, slot)) modules[module].closed(slot);
        }
        worlds[slot] = {};
    }
    // Runs even if the world never opened, so that a record file whose WorldOpen failed is closed
    // too.
    CloseRecordStore(slot);
}

bool WorldSlotIsOpen(uint16_t slot) { return IsSlot(slot) && worlds[slot].open; }

// A closed slot answers 0, which also ends the walks of node_tree.cpp at once.
unsigned WorldNodeCount(uint16_t slot) {
    return WorldSlotIsOpen(slot) ? LoadU16(&worlds[slot].nodeTable[kNodeCountWord]) : 0U;
}

RecordId WorldRecordOfType(uint16_t slot, int16_t type) {
    size_t word = NodeTableWord(type);
    // A word of 0 means that the node table has no place for this type.
    if (!WorldSlotIsOpen(slot) || word == 0) return 0;
    RecordId id = MakeId(slot, LoadU16(&worlds[slot].nodeTable[word]));
    if (!IsRecordAvailable(id)) return 0;
    const int16_t found = GetRecordType(id);
    // For a type that IsKnownByType lists, the record must have that very type or kAnyRecordType;
    // for the others the table's word is enough.
    return found == type || found == kAnyRecordType || !IsKnownByType(type) ? id : 0;
}

// Unlike WorldRecordOfType, this doesn't check that the record is there: the id is just what the
// table says.
RecordId WorldPageRecord(NodeId icon, int16_t type) {
    size_t page = NumberOf(icon) >> 8;
    const WorldSlot& world = WorldSlotOf(icon);
    if (!world.open || page >= kPageCount || type < kNodePageRecord || type > kKeywordPageRecord) return 0;
    return MakeId(SlotOf(icon), LoadU16(&world.nodeTable[PageTableWord(page, type)]));
}

// Loads nothing itself. The list is empty once both pages are in memory, and also for a closed
// slot.
std::vector<RecordId> WorldPagesToLoad(NodeId icon) {
    const size_t page = NumberOf(icon) >> 8;
    const WorldSlot& world = WorldSlotOf(icon);
    std::vector<RecordId> records;
    if (!world.open || page >= kPageCount) return records;
    if (!world.nodePages[page]) records.push_back(WorldPageRecord(icon, kNodePageRecord));
    if (!world.dataPages[page]) records.push_back(WorldPageRecord(icon, kDataPageRecord));
    return records;
}

TaggedItemList& WorldNodeDataPtr(NodeId icon) { return DataPageOf(icon)[NumberOf(icon) & 0xFF]; }

// Replaces the whole list, so spans from WorldGetNodeItemPtr for this icon are no longer valid.
void WorldWriteNodeData(NodeId icon, TaggedItemList list) { WorldNodeDataPtr(icon) = std::move(list); }

std::span<uint8_t> WorldGetNodeItemPtr(NodeId icon, uint16_t item) {
    return WorldNodeDataPtr(icon).Find(item);
}

ErrorCode WorldSetNodeItemData(NodeId icon, uint16_t item, std::span<const uint8_t> data) {
    return ItemSet(WorldNodeDataPtr(icon), item, data) ? ErrorCode::kOk : ErrorCode::kMemoryFull;
}

// The size must match exactly: an item of 2 or 8 bytes gives the same empty answer as an absent
// one.
std::optional<uint32_t> WorldReadNodeItem4(NodeId icon, uint16_t item) {
    std::span<const uint8_t> data = WorldGetNodeItemPtr(icon, item);
    if (data.size() != 4) return std::nullopt;
    return LoadU32(data.data());
}

std::optional<platform::Rect> WorldReadNodeObject(NodeId icon, uint16_t item) {
    std::span<const uint8_t> data = WorldGetNodeItemPtr(icon, item);
    if (data.size() != 8) return std::nullopt;
    ByteReader reader(data);
    platform::Rect rect;
    // Four signed 16-bit values, in this order: left, top, right, bottom.
    for (int16_t* edge : {&rect.left, &rect.top, &rect.right, &rect.bottom}) *edge = reader.I16();
    return rect;
}

// Writes the whole page, so changes to other icons on it go along. A page not yet in memory is
// loaded first.
ErrorCode WorldStoreNodeData(NodeId icon) {
    RecordId id = WorldPageRecord(icon, kDataPageRecord);
    return id == 0 ? ErrorCode::kRecordMissing
                   : StoreRecord(id, kDataPageRecord, EncodeDataPage(DataPageOf(icon)));
}

bool WorldSlotIsLibrary(uint16_t slot) { return IsSlot(slot) && worlds[slot].library; }
// WorldOpen clears the flag, so it has to be set after the file is opened.
void WorldSetLibraryFlag(uint16_t slot, bool on) { WorldSlotOf(MakeId(slot, 0)).library = on; }

// An index without a record is kept as empty bytes, not as nullopt, so the load is tried only
// once. The slot is used as an index without a check; WorldGetLinkName makes sure beforehand that
// it is open.
void LoadLinkNames(uint16_t slot) {
    WorldSlot& world = worlds[slot];
    if (world.linkNameIndex) return;
    RecordPtr index = LoadRecord(WorldRecordOfType(slot, kLinkNameIndexRecord));
    world.linkNameIndex = index ? index->bytes : Bytes();
    if (RecordPtr names = LoadRecord(WorldRecordOfType(slot, kLinkNamesRecord)))
        world.linkNames = GrowBuf::Attach(names->bytes);
}

std::string WorldGetLinkName(NodeId icon) {
    constexpr unsigned kFirstNamed = 7;
    unsigned number = NumberOf(icon);
    if (number < kFirstNamed || !WorldSlotIsOpen(SlotOf(icon))) return {};
    LoadLinkNames(SlotOf(icon));
    const WorldSlot& world = WorldSlotOf(icon);
    // The icon's whole entry must lie in the index: number 7 reads bytes 28 to 31 and needs at
    // least 32.
    if ((number + 1) * 4 > world.linkNameIndex->size() || !world.linkNames) return {};
    uint32_t entry = LoadU32(&(*world.linkNameIndex)[number * 4]);
    // The place of the name is in the upper 24 bits of the entry: 0x00012C05 gives 0x12C, or 300.
    return std::string(world.linkNames->ReadString(entry >> 8));
}

}  // namespace player
