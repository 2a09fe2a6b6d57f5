// The stored forms:
//
//     icon flags   block { u16 record, u32 0, u32 size }
//                  the record { u16 1, u16 0, u32 flags of each icon by number }
//     branch data  block { u32 0, u16 record, u16 record of erase lists, u16 count, 42 bytes 0 }
//                  the record holds for each icon:
//          0  u32 icon, u32 value, u16 count, u16 children
//         12  u16 flags: 1 child is called, 2 force capitals, 4 goes on, 8 time expired, 2 bits status from 16 on,
//             erase mask in the high byte
//         14  time in the icon, time of the try (8 bytes each), u32 taken time, u32 0, u32 matched object
//
// A piece file may bring the flags along with which its icons begin, in the same form.
#include "player/engine/state/branch_data.h"

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "player/core/item_list.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/store/icons/node_record.h"
#include "player/store/records/record_store.h"
#include "player/store/records/record_types.h"

namespace player {

// --- Icon flags: 32 bits for each icon ---

namespace {

// One field's place in an icon's word: its lowest bit and its width. The width must stay below 32,
// as mask() shifts by it; nine bits give 0x1FF.
struct Bits {
    unsigned first, count;
    uint32_t mask() const { return (1u << count) - 1; }
};
// Indexed by the numeric value of IconField, so the order here must follow that enum. The places
// are also the stored layout: moving a field changes what records already saved mean. Bits 30 and
// 31 belong to no field.
constexpr Bits kFields[] = {{0, 9},  {9, 1},  {10, 1}, {11, 1}, {12, 1}, {13, 2}, {15, 1},
                            {16, 8}, {24, 1}, {25, 1}, {26, 1}, {27, 1}, {28, 1}, {29, 1}};

std::vector<uint32_t> flags;  // by icon number
uint16_t flagsRecord = 0;

// Null for an icon of another slot or a number past the table, also while the table is empty. The
// accessors below turn that into reading 0 and writing nothing.
uint32_t* FlagsOf(NodeId icon) {
    return SlotOf(icon) == kPieceSlot && NumberOf(icon) < flags.size() ? &flags[NumberOf(icon)] : nullptr;
}

Bytes FlagsBytes() {
    ByteWriter writer;
    writer.U32(1);
    for (uint32_t each : flags) writer.U32(each);
    return writer.Take();
}

// False when the table isn't one for the icons of this piece.
bool ReadFlags(std::span<const uint8_t> stored) {
    ByteReader reader(stored);
    size_t icons = WorldNodeCount(kPieceSlot);
    // The first word is read before left() is asked, so for three icons 12 bytes must remain of
    // 16. The check comes before the resize, so that a refused table leaves the flags as they
    // were.
    if (reader.U32() != 1 || reader.left() != icons * sizeof(uint32_t)) return false;
    flags.resize(icons);
    for (uint32_t& each : flags) each = reader.U32();
    return true;
}

bool TakeFlagsOfPiece() {
    RecordPtr record = LoadRecord(WorldRecordOfType(kPieceSlot, kIconRunStateRecord));
    return record && ReadFlags(record->bytes);
}

void MakeFlags() {
    // The table must have its full size before the walk, because IconRunStateSet drops what it
    // can't place.
    flags.assign(WorldNodeCount(kPieceSlot), 0);
    NodeForEachChild(MakeId(kPieceSlot, kPieceRootNumber), NodeWalk::kSelfAndBelow, [](NodeId icon) {
        uint8_t type = NodeGetType(icon);
        IconRunStateSet(icon, IconField::kClickable, 1);
        IconRunStateSet(icon, IconField::kAvailable, 1);
        if (NodeTypeHasDisplay(type))
            IconRunStateSet(icon, IconField::kMovable, Setting(icon, kDisplayMovable) != Movable::kNever);
        // The setting is copied into the run state, where ResponseBranchOf reads it and a later
        // change takes effect without touching the setting.
        if (NodeParentIsType4(icon))
            IconRunStateSet(icon, IconField::kBranchKind,
                            static_cast<unsigned>(Setting(icon, kResponseBranch)));
        if (type == kInteractionIcon)
            IconRunStateSet(icon, IconField::kTracked, Setting(icon, kInteractionIsTracked));
        return true;
    });
}

// The flags come from the piece's own table if it fits, else from the icons' settings. The record
// is only reserved here; SaveFlags fills it.
ErrorCode StartFlags(bool) {
    if (!TakeFlagsOfPiece()) MakeFlags();
    flagsRecord = NewRecord();
    return flagsRecord != 0 ? ErrorCode::kOk : ErrorCode::kTooManyRecords;
}

ErrorCode RestoreFlags(std::span<const uint8_t> block) {
    ByteReader reader(block);
    flagsRecord = reader.U16();
    // This word is unused; skipping it brings the reader to byte 6, where SaveFlags puts the size.
    reader.Skip(sizeof(uint32_t));
    uint32_t size = reader.U32();
    std::optional<Bytes> stored = LoadRecordsRecord(flagsRecord);
    // The size in the block must agree with the record, and the record with the number of icons,
    // before its flags are taken.
    return stored && stored->size() == size && ReadFlags(*stored) ? ErrorCode::kOk : ErrorCode::kWrongSize;
}

ErrorCode SaveFlags(std::span<uint8_t> block) {
    Bytes stored = FlagsBytes();
    StoreU16(&block[0], flagsRecord);
    StoreU32(&block[6], static_cast<uint32_t>(stored.size()));
    return WriteRecord(flagsRecord, std::move(stored));
}

// Forgets the flags in memory but leaves their record in the file, so that a saved run can be
// restored from it.
void ReleaseFlags() {
    flags.clear();
    flagsRecord = 0;
}

void ResetFlags() {
    // The record goes first, since releasing sets its number to 0.
    DropRecord(flagsRecord);
    ReleaseFlags();
}

}  // namespace

unsigned IconRunStateGet(NodeId icon, IconField field) {
    const Bits& bits = kFields[static_cast<size_t>(field)];
    const uint32_t* found = FlagsOf(icon);
    // The shift binds tighter than the mask. For kBranchKind, at bit 13 with two bits, 0x6000
    // gives 3.
    return found == nullptr ? 0 : *found >> bits.first & bits.mask();
}

// A value too wide for its field is cut to the field's bits, so 256 in the eight bits of
// kTimesTaken becomes 0. The neighbouring fields keep their bits.
void IconRunStateSet(NodeId icon, IconField field, unsigned value) {
    const Bits& bits = kFields[static_cast<size_t>(field)];
    if (uint32_t* found = FlagsOf(icon)) {
        *found = (*found & ~(bits.mask() << bits.first)) | (value & bits.mask()) << bits.first;
    }
}

unsigned IconRunStateAdd(NodeId icon, IconField field, int by) {
    // A negative step wraps as unsigned and is then cut to the width: 0 and -1 give 255 in an
    // eight-bit field. Reading the field again returns the value after that cut.
    IconRunStateSet(icon, field, IconRunStateGet(icon, field) + static_cast<unsigned>(by));
    return IconRunStateGet(icon, field);
}

ResponseBranch ResponseBranchOf(NodeId response) {
    return static_cast<ResponseBranch>(IconRunStateGet(response, IconField::kBranchKind));
}

// --- Branch data ---

namespace {

// The sum of what WriteBranchData writes: 4 + 4 + 2 + 2 + 2 + 8 + 8 + 4 + 4 + 4 bytes.
constexpr size_t kStoredRecord = 42;

// References to entries survive when the map grows, which the references handed out by
// ChangeBranchData rely on.
std::unordered_map<NodeId, BranchData> records;
uint16_t dataRecord = 0, eraseListsRecord = 0;

enum StoredFlag : uint16_t { kChildIsCalled = 1, kForceCaps = 2, kGoesOn = 4, kTimeExpired = 8 };

// The order and widths must match ReadBranchData field by field. The erase list isn't written here
// but goes into the second record.
void WriteBranchData(ByteWriter& writer, const BranchData& data) {
    writer.U32(data.icon);
    writer.U32(data.value);
    // Capped instead of cut off: a count of 70000 is saved as 65535, not as 4464.
    writer.U16(static_cast<uint16_t>(std::min<uint32_t>(data.count, UINT16_MAX)));
    writer.U16(data.children);
    // With goesOn, status 2 and erase mask 0x12 this is 4 + 0x20 + 0x1200 = 0x1224.
    writer.U16(static_cast<uint16_t>((data.childIsCalled ? kChildIsCalled : 0) |
                                     (data.forceCaps ? kForceCaps : 0) | (data.goesOn ? kGoesOn : 0) |
                                     (data.timeExpired ? kTimeExpired : 0) | (data.status & 3) << 4 |
                                     data.eraseMask << 8));
    WriteTimer(writer, data.timeInIcon);
    WriteTimer(writer, data.timeOfTry);
    writer.U32(data.timeOfLastTry);
    writer.U32(0);
    writer.U32(data.matchedObject);
}

BranchData ReadBranchData(ByteReader& reader) {
    BranchData data;
    data.icon = reader.U32();
    data.value = reader.U32();
    data.count = reader.U16();
    data.children = reader.U16();
    uint16_t marks = reader.U16();
    data.childIsCalled = (marks & kChildIsCalled) != 0;
    data.forceCaps = (marks & kForceCaps) != 0;
    data.goesOn = (marks & kGoesOn) != 0;
    data.timeExpired = (marks & kTimeExpired) != 0;
    data.status = marks >> 4 & 3;
    data.eraseMask = static_cast<uint8_t>(marks >> 8);
    data.timeInIcon = ReadTimer(reader);
    data.timeOfTry = ReadTimer(reader);
    data.timeOfLastTry = reader.U32();
    reader.Skip(sizeof(uint32_t));
    data.matchedObject = reader.U32();
    return data;
}

ErrorCode StartBranchData(bool) {
    records.clear();
    dataRecord = NewRecord();
    eraseListsRecord = NewRecord();
    return eraseListsRecord != 0 ? ErrorCode::kOk : ErrorCode::kTooManyRecords;
}

ErrorCode RestoreBranchData(std::span<const uint8_t> block) {
    records.clear();
    dataRecord = LoadU16(&block[4]);
    eraseListsRecord = LoadU16(&block[6]);
    size_t count = LoadU16(&block[8]);
    std::optional<Bytes> stored = LoadRecordsRecord(dataRecord);
    std::optional<Bytes> eraseLists = LoadRecordsRecord(eraseListsRecord);
    // Checked before reading, as the loop trusts the count. A longer record is accepted and its
    // rest ignored.
    if (!stored || !eraseLists || stored->size() < count * kStoredRecord) return ErrorCode::kWrongSize;

    TaggedItemList lists(std::move(*eraseLists));
    for (ByteReader reader(*stored); count > 0; --count) {
        BranchData data = ReadBranchData(reader);
        // The entry has been read in full by now, so skipping an icon that no longer exists leaves
        // the reader at the next one.
        if (!NodeIsValid(data.icon)) continue;
        // The lists are filed under the icon's number without its slot, the same key that
        // SaveBranchData uses.
        data.eraseList = IdSet(std::as_const(lists).Find(NumberOf(data.icon)));
        records[data.icon] = std::move(data);
    }
    return ErrorCode::kOk;
}

ErrorCode SaveBranchData(std::span<uint8_t> block) {
    ByteWriter writer;
    TaggedItemList lists;
    for (const auto& [icon, data] : records) {
        WriteBranchData(writer, data);
        // Only lists with something in them are stored; an icon without one gets an empty set when
        // restored.
        if (data.eraseList.Count() != 0) ItemSet(lists, NumberOf(icon), data.eraseList.Stored(), true);
    }
    StoreU16(&block[4], dataRecord);
    StoreU16(&block[6], eraseListsRecord);
    StoreU16(&block[8], static_cast<uint16_t>(records.size()));
    ErrorCode error = WriteRecord(dataRecord, writer.Take());
    // The erase lists are written only after the main record succeeded, and the first error is the
    // one returned.
    return error == ErrorCode::kOk ? WriteRecord(eraseListsRecord, lists.bytes()) : error;
}

void ReleaseBranchData() {
    records.clear();
    dataRecord = eraseListsRecord = 0;
}

void ResetBranchData() {
    DropRecord(dataRecord);
    DropRecord(eraseListsRecord);
    ReleaseBranchData();
}

// Time stands still for all icons at once, whatever else holds a timer.
void HoldTimers(RunStateEvent event) {
    if (event != RunStateEvent::kPause && event != RunStateEvent::kResume) return;
    TimerOperation operation =
        event == RunStateEvent::kPause ? TimerOperation::kPauseSecond : TimerOperation::kResumeSecond;
    for (auto& [icon, data] : records) {
        TimerControl(data.timeInIcon, operation);
        TimerControl(data.timeOfTry, operation);
    }
}

}  // namespace

const BranchData& BranchDataOf(NodeId icon) {
    // Shared by all icons without a record. A reference to it doesn't follow when ChangeBranchData
    // later makes a record for the icon, so look the icon up again after that.
    static const BranchData kNone;
    auto found = records.find(icon);
    return found == records.end() ? kNone : found->second;
}

BranchData& ChangeBranchData(NodeId icon) {
    auto [place, isNew] = records.try_emplace(icon);
    // The children are counted just once, when the record is made. Later calls return the record
    // as it is, and a restored record keeps its saved number.
    if (isNew) {
        place->second.icon = icon;
        place->second.children = static_cast<uint16_t>(NodeCountBranch2(icon));
    }
    return place->second;
}

// Must run before a run is started or restored through these handlers. The flags hold no time and
// so have no event handler.
void StartIconRunState() {
    SetRunStateHandler(RunStateModule::kIconFlags, {.startNew = StartFlags,
                                                    .restore = RestoreFlags,
                                                    .save = SaveFlags,
                                                    .release = ReleaseFlags,
                                                    .reset = ResetFlags});
    SetRunStateHandler(RunStateModule::kBranchData, {.startNew = StartBranchData,
                                                     .restore = RestoreBranchData,
                                                     .save = SaveBranchData,
                                                     .release = ReleaseBranchData,
                                                     .reset = ResetBranchData,
                                                     .event = HoldTimers});
}

}  // namespace player
