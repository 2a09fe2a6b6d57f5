/*
 * Keeps numbered records in one file, with a table of their places, and loads, changes and
 * rewrites them. places_, indexed by record number, joins each table entry to its record in
 * memory. Changed records stay in memory until WriteRecord puts them into a hole or behind the
 * end; CommitTable then makes a new table valid by rewriting the header. Until that has succeeded,
 * whatever the old table names is left alone, so that a broken flush leaves the old content
 * readable.
 */
#include "player/store/records/record_file.h"

#include <algorithm>

#include "player/store/records/packing.h"
#include "player/store/records/record_swap.h"

namespace player {
namespace {

constexpr uint64_t kFileLimit = 0x80000000;  // positions in the table stay below

}  // namespace

bool WasNeverSaved(const ByteFile& file) {
    // The buffer starts as zeros, so bytes that a short file can't fill count as zero too.
    Bytes start(kHeaderOffset + kHeaderSize);
    auto count = file.ReadAt(0, start);
    return count && std::ranges::all_of(start, [](uint8_t byte) { return byte == 0; });
}

RecordFile::Opened RecordFile::Open(std::unique_ptr<ByteFile> file, const RecordFileOptions& options) {
    std::unique_ptr<RecordFile> opened(new RecordFile(std::move(file), options));
    // Without a file the store lives in memory only and starts empty.
    bool isNew = !opened->file_ || (options.allowNew && options.writable && WasNeverSaved(*opened->file_));
    if (isNew) {
        // Makes the first Flush of a writable file write a header and a table even when no record
        // was stored.
        opened->changed_ = true;
    } else if (ErrorCode error = opened->ReadExisting(); error != ErrorCode::kOk) {
        return error;
    }
    return opened;
}

ErrorCode RecordFile::ReadExisting() {
    uint32_t start = GetExeHeaderOffset(*file_);
    base_ = start + kHeaderOffset;
    ErrorCode error = CheckOuterHeader(*file_, start, options_.type);
    if (error == ErrorCode::kOk) error = ReadRecordFileHeader(*file_, base_, header_);
    std::vector<NumberedEntry> table;
    if (error == ErrorCode::kOk) error = ReadRecordTable(*file_, base_, header_, table);
    if (error != ErrorCode::kOk) return error;

    // The last entry must have the highest number, as it sets the size: numbers 1, 4 and 9 give
    // ten places. Table() keeps that order when writing.
    places_.resize(table.empty() ? 0 : table.back().number + size_t{1});
    for (NumberedEntry& numbered : table) {
        RecordEntry& entry = numbered.entry;
        if (uint64_t{entry.position} + entry.storedSize > header_.end) {
            // Nothing of a record that lies outside its file can be read, and it takes no room there.
            entry.position = entry.storedSize = 0;
            entry.packMethod = kStoredAsIs;
        }
        places_[numbered.number] = {entry, true, false, nullptr};
        used_.Add(numbered.number);
    }
    FindFreeSpace();
    return ErrorCode::kOk;
}

// Doesn't flush: changes since the last Flush are lost to the file. Records still held live on
// without a file, and their last RecordPtr deletes them.
RecordFile::~RecordFile() {
    for (Place& place : places_) Detach(place);
    if (wrote_ && file_->size() > header_.end) {
        // Only unfinished work lies behind the end; when it can't be cut off it does no harm.
        static_cast<void>(file_->SetSize(header_.end));
    }
}

// --- Records in memory ---

RecordFile::Place* RecordFile::FindPlace(uint16_t number) {
    return number < places_.size() && places_[number].exists ? &places_[number] : nullptr;
}

const RecordEntry* RecordFile::Find(uint16_t number) const {
    return number < places_.size() && places_[number].exists ? &places_[number].entry : nullptr;
}

bool RecordFile::IsAvailable(uint16_t number) const {
    // Without a file, a record that has left memory keeps its entry but can't be loaded any more.
    return Find(number) && (file_ || places_[number].loaded);
}

uint32_t RecordFile::StoredSize(uint16_t number) const {
    const RecordEntry* entry = Find(number);
    if (!entry) return 0;
    const Record* loaded = places_[number].loaded;
    // How far a changed record will pack isn't known before it is written, so its full size stands
    // in.
    return loaded && loaded->changed_ ? entry->memorySize : entry->storedSize;
}

// Ascending, which Table() and the loading of that table rely on. Number 0 is never a record.
std::vector<uint16_t> RecordFile::numbers() const {
    std::vector<uint16_t> result;
    for (size_t number = 1; number < places_.size(); ++number) {
        if (places_[number].exists) result.push_back(static_cast<uint16_t>(number));
    }
    return result;
}

uint16_t RecordFile::FreeNumber(uint16_t from) const {
    // 0 means that no number is to be had; a search from 0 therefore starts at 1.
    return header_.packagedTable ? uint16_t{0} : used_.LowestFree(std::max<uint16_t>(from, 1)).value_or(0);
}

// A number without a record gives a null pointer and kOk, so callers have to look at both.
RecordPtr RecordFile::Load(uint16_t number, ErrorCode& error) {
    error = ErrorCode::kOk;
    Place* place = FindPlace(number);
    if (!place) return {};
    RecordCache& cache = GetRecordCache();
    if (place->loaded) {
        // Once held, the record has to be off the list, or the cache could drop it under its
        // holder.
        cache.RemoveUnused(*place->loaded);
        return RecordPtr(place->loaded);
    }
    // Room is made before reading. An entry that claims more than kFileLimit doesn't get to empty
    // the cache.
    if (place->entry.memorySize <= kFileLimit) cache.MakeRoom(place->entry.memorySize);
    Bytes bytes;
    error = Read(place->entry, bytes);
    if (error != ErrorCode::kOk) return {};
    auto* record = new Record;
    record->file_ = this;
    record->number_ = number;
    record->type_ = place->entry.type;
    record->bytes = std::move(bytes);
    cache.Count(*record);
    place->loaded = record;
    return RecordPtr(record);
}

// Leaves the cache as it is: nothing is listed, counted or dropped. A loaded record is copied with
// the changes made to its bytes so far.
std::optional<Bytes> RecordFile::LoadCopy(uint16_t number, ErrorCode& error) {
    error = ErrorCode::kOk;
    const Place* place = FindPlace(number);
    if (!place) return std::nullopt;
    if (place->loaded) return place->loaded->bytes;
    Bytes bytes;
    error = Read(place->entry, bytes);
    if (error != ErrorCode::kOk) return std::nullopt;
    return bytes;
}

ErrorCode RecordFile::ReadStored(const RecordEntry& entry, Bytes& stored) const {
    // Checks against end_, not header_.end: records written since the last commit may lie behind
    // the latter.
    if (uint64_t{entry.position} + entry.storedSize > end_) return ErrorCode::kRecordDamaged;
    stored.resize(entry.storedSize);
    auto count = file_->ReadAt(entry.position, stored);
    if (!count) return count.error();
    return *count == stored.size() ? ErrorCode::kOk : ErrorCode::kRecordDamaged;
}

ErrorCode RecordFile::Read(const RecordEntry& entry, Bytes& bytes) const {
    if (!file_) return ErrorCode::kRecordMissing;  // dropped from a store that may forget
    ErrorCode error = ReadStored(entry, bytes);
    if (error != ErrorCode::kOk) return error;
    if (entry.packMethod == kZlibStream) {
        // The packed bytes move out first because InflateRecord clears and fills `bytes` while it
        // reads them.
        Bytes packed = std::move(bytes);
        error = InflateRecord(packed, entry.memorySize, bytes);
        if (error != ErrorCode::kOk) return error;
    } else if (bytes.size() < entry.memorySize) {
        return ErrorCode::kRecordDamaged;
    } else {
        // More stored bytes than the record's size are tolerated and cut off; fewer are damage.
        bytes.resize(entry.memorySize);
    }
    // Untyped records hold texts of variables, which are the same in both orders.
    if (entry.order == ByteOrder::kLittle || entry.type == -1) return ErrorCode::kOk;
    return SwapRecord(entry.type, bytes, SwapDirection::kToNative);
}

// Parts a record from its file. It leaves the list and the count first, as it may be deleted here;
// if somebody holds it, the last RecordPtr does that later.
void RecordFile::Detach(Place& place) {
    Record* record = std::exchange(place.loaded, nullptr);
    if (!record) return;
    GetRecordCache().RemoveUnused(*record);
    GetRecordCache().Uncount(*record);
    record->file_ = nullptr;
    if (record->owners_ == 0) delete record;
}

bool RecordFile::Discard(uint16_t number) {
    Place* place = FindPlace(number);
    // Only listed records go: one that is held or has unwritten changes stays, and the answer is
    // false.
    if (!place || !place->loaded || !place->loaded->listed_) return false;
    Detach(*place);
    return true;
}

void RecordFile::Drop(Record& record) { Detach(places_[record.number_]); }

// Takes over what a record now holds, in the table and for the next flush.
void RecordFile::SetBytes(Place& place, Record& record) {
    GetRecordCache().Count(record);
    place.entry.memorySize = static_cast<uint32_t>(record.bytes.size());
    // In a store without a file that may forget, the record counts as unchanged, so that the cache
    // may list and drop it. Otherwise the flag keeps it in memory until it is written.
    record.changed_ = file_ || !options_.mayForget;
    changed_ = true;
}

// Replaces the whole record. Holders of the former one keep their bytes, but StoreChanged then
// gives them kRecordMissing. Number 0 is accepted and nothing is stored.
ErrorCode RecordFile::Store(uint16_t number, int16_t type, Bytes bytes) {
    if (header_.packagedTable) return ErrorCode::kPackagedTable;
    if (number == 0) return ErrorCode::kOk;
    if (bytes.size() >= kFileLimit) return ErrorCode::kMemoryFull;
    // This may move all places, so pointers from FindPlace don't survive it.
    if (number >= places_.size()) places_.resize(number + size_t{1});
    Place& place = places_[number];
    if (!place.exists) {
        place = {};
        place.exists = true;
        used_.Add(number);
    }
    // A type once given stays: storing type 7 over type 3 leaves 3. Only -1 gives way.
    if (place.entry.type == -1) place.entry.type = type;

    Detach(place);
    auto* record = new Record;
    record->file_ = this;
    record->number_ = number;
    record->type_ = place.entry.type;
    record->bytes = std::move(bytes);
    place.loaded = record;
    // Holds the record while it is entered and perhaps written. When the owner goes on return,
    // LetGo lists the record, unless its changes still wait for a flush.
    RecordPtr owner(record);
    SetBytes(place, *record);
    return options_.writeThrough && writable() ? WriteRecord(place) : ErrorCode::kOk;
}

// For a record whose bytes were changed in place. The caller must hold it, since a listed record
// could become a changed one that the cache may drop.
ErrorCode RecordFile::StoreChanged(Record& record) {
    RecordFile* file = record.file_;
    if (!file) return ErrorCode::kRecordMissing;
    if (file->header_.packagedTable) return ErrorCode::kPackagedTable;
    Place& place = file->places_[record.number_];
    file->SetBytes(place, record);
    return file->options_.writeThrough && file->writable() ? file->WriteRecord(place) : ErrorCode::kOk;
}

ErrorCode RecordFile::Delete(uint16_t number) {
    Place* place = FindPlace(number);
    if (!place) return ErrorCode::kOk;
    if (header_.packagedTable) return ErrorCode::kPackagedTable;
    Detach(*place);
    // Space written since the last commit is free at once. Space that the table on disk names
    // stays taken until the next commit works out the holes anew.
    if (place->placed) free_.Release({place->entry.position, place->entry.storedSize});
    *place = {};
    used_.Remove(number);
    changed_ = true;
    return ErrorCode::kOk;
}

// --- Records in the file ---

// Everything that the table on disk names is in use, and that table itself.
void RecordFile::FindFreeSpace() {
    // The table's own extent counts as used, or the next flush could write over the table that is
    // still valid.
    std::vector<Extent> used{{header_.tablePosition, header_.tableSize}};
    for (Place& place : places_) {
        // From here on the disk's table names these extents, so replacing a record must not
        // release them early.
        place.placed = false;
        if (place.exists) used.push_back({place.entry.position, place.entry.storedSize});
    }
    free_ = FreeExtents::Between(base_ + kHeaderSize, std::move(used));
    end_ = header_.end;
}

ErrorCode RecordFile::WriteSomewhere(std::span<const uint8_t> bytes, uint32_t& position) {
    auto size = static_cast<uint32_t>(bytes.size());
    position = 0;
    // Empty records take no room and get position 0.
    if (size == 0) return ErrorCode::kOk;
    std::optional<uint32_t> hole = free_.Take(size);
    if (!hole && end_ + size >= kFileLimit) return ErrorCode::kDiskFull;
    position = hole ? *hole : static_cast<uint32_t>(end_);
    // Set before writing, as even a failed write may have lengthened the file, which the
    // destructor then cuts.
    wrote_ = true;
    ErrorCode error = file_->WriteAt(position, bytes);
    if (error != ErrorCode::kOk) {
        if (hole) free_.Release({position, size});
    } else if (!hole) {
        // The end moves only after a successful write, so a failed one leaves its room to the
        // next.
        end_ += size;
    }
    return error;
}

// Needs a loaded record. The entry changes only after the bytes are written, so on failure it
// still names the old copy.
ErrorCode RecordFile::WriteRecord(Place& place) {
    Record& record = *place.loaded;
    std::optional<Bytes> packed = PackRecord(place.entry.type, record.bytes);
    std::span<const uint8_t> stored = packed ? *packed : record.bytes;
    uint32_t position = 0;
    ErrorCode error = WriteSomewhere(stored, position);
    if (error != ErrorCode::kOk) return error;
    // Of a record written twice between two flushes, the first copy is released here, while the
    // one from before, which the disk's table names, remains.
    if (place.placed) free_.Release({place.entry.position, place.entry.storedSize});
    place.entry.position = position;
    place.entry.storedSize = static_cast<uint32_t>(stored.size());
    place.entry.packMethod = packed ? kZlibStream : kStoredAsIs;
    place.entry.order = ByteOrder::kLittle;
    place.placed = true;
    MarkWritten(record);
    return ErrorCode::kOk;
}

void RecordFile::MarkWritten(Record& record) {
    if (!record.changed_) return;
    record.changed_ = false;
    // LetGo passed over the record while it was changed, so it has to be listed here if nobody
    // holds it.
    if (record.owners_ == 0) GetRecordCache().AddUnused(record);
}

std::vector<NumberedEntry> RecordFile::Table() const {
    std::vector<NumberedEntry> table;
    for (uint16_t number : numbers()) table.push_back({number, places_[number].entry});
    return table;
}

// Records go first because the table needs their positions. After an error changed_ stays set, and
// the next Flush goes on with the records not yet written.
ErrorCode RecordFile::Flush() {
    if (!writable() || !changed_) return ErrorCode::kOk;
    for (Place& place : places_) {
        if (!place.loaded || !place.loaded->changed_) continue;
        ErrorCode error = WriteRecord(place);
        if (error != ErrorCode::kOk) return error;
    }
    Bytes table = EncodeRecordTable(Table());
    uint32_t position = 0;
    ErrorCode error = WriteSomewhere(table, position);
    if (error != ErrorCode::kOk) return error;
    return CommitTable({position, static_cast<uint32_t>(table.size())}, table);
}

// The records and the table are in their places: makes them the file's content.
ErrorCode RecordFile::CommitTable(const Extent& table, std::span<const uint8_t> bytes) {
    RecordFileHeader next = header_;
    next.version = 6;
    next.order = ByteOrder::kLittle;
    next.tablePosition = table.position;
    next.tableSize = table.size;
    next.count = static_cast<uint32_t>(bytes.size() / kTableEntrySize);
    // The end is that of whatever lies last, table or record; an empty file ends at least behind
    // its header.
    uint64_t end = std::max<uint64_t>(table.end(), base_ + kHeaderSize);
    uint64_t live = 0;
    for (const Place& place : places_) {
        if (!place.exists) continue;
        end = std::max(end, uint64_t{place.entry.position} + place.entry.storedSize);
        live += place.entry.storedSize;
    }
    next.end = static_cast<uint32_t>(end);
    // With data starting at 200, an end of 1000, a table of 50 and 600 live bytes, dataSize is 750
    // and freeBytes 150.
    next.dataSize = next.end - next.tableSize - base_ - kHeaderSize;
    next.liveBytes = static_cast<uint32_t>(live);
    next.freeBytes = next.dataSize - next.liveBytes;

    // Records and table must be on the disk before a header names them; the second Commit below is
    // for the header itself.
    ErrorCode error = file_->Commit();
    if (error != ErrorCode::kOk) return error;
    // The bytes before the record header are read and written back, so that for kAnyFileType they
    // stay as they were.
    Bytes start(kHeaderOffset);
    auto count = file_->ReadAt(base_ - kHeaderOffset, start);
    if (!count) return count.error();
    if (options_.type != kAnyFileType) std::ranges::copy(EncodeOuterHeader(options_.type), start.begin());
    Bytes header = EncodeRecordFileHeader(next);
    start.insert(start.end(), header.begin(), header.end());
    error = file_->WriteAt(base_ - kHeaderOffset, start);
    if (error == ErrorCode::kOk) error = file_->Commit();
    if (error != ErrorCode::kOk) {
        // Whether the old or the new header is on the disk is unknown: nothing that either names is given
        // back or cut off.
        for (Place& place : places_) place.placed = false;
        header_.end = std::max(header_.end, next.end);
        return error;
    }
    // Only now does the old table stop counting, and FindFreeSpace turns what it alone named into
    // holes.
    header_ = next;
    changed_ = false;
    FindFreeSpace();
    return ErrorCode::kOk;
}

// Copies all records to one place, where the file holds nothing of value, and makes them valid there.
ErrorCode RecordFile::MoveEverything(uint32_t position) {
    for (Place& place : places_) {
        if (!place.exists || place.entry.storedSize == 0) continue;
        Bytes stored;
        ErrorCode error = ReadStored(place.entry, stored);
        // Stored bytes are copied as they are, without unpacking, so pack method and byte order in
        // the entry remain true.
        if (error == ErrorCode::kOk) error = file_->WriteAt(position, stored);
        if (error != ErrorCode::kOk) return error;
        place.entry.position = position;
        position += place.entry.storedSize;
        // If the pass breaks off, moved entries name their new copies; end_ has to cover these or
        // ReadStored would refuse them.
        end_ = std::max<uint64_t>(end_, position);
    }
    Bytes table = EncodeRecordTable(Table());
    ErrorCode error = file_->WriteAt(position, table);
    if (error != ErrorCode::kOk) return error;
    return CommitTable({position, static_cast<uint32_t>(table.size())}, table);
}

// Moving records down over each other would lose them when the player dies meanwhile. So they go behind the
// end first, all of them, and then to the front.
ErrorCode RecordFile::Compact() {
    // Flushing first gives each changed record its place in the file and brings header_ up to
    // date.
    ErrorCode error = Flush();
    if (error != ErrorCode::kOk || !writable()) return error;
    uint64_t needed = header_.tableSize;
    for (const Place& place : places_) needed += place.entry.storedSize;
    // Records of a damaged table may lie over each other; apart they would not fit.
    if (needed > header_.end || needed + header_.end >= kFileLimit) return ErrorCode::kOk;
    // MoveEverything writes without WriteSomewhere, so the destructor has to be told here that
    // there may be something to cut off.
    wrote_ = true;
    // With data from 200, an end of 1000 and 600 bytes needed, the copies go to 1000 to 1600, then
    // to 200 to 800, and the file is cut at 800.
    error = MoveEverything(header_.end);
    if (error == ErrorCode::kOk) error = MoveEverything(base_ + kHeaderSize);
    if (error == ErrorCode::kOk) error = file_->SetSize(header_.end);
    return error;
}

// Appends a whole record file, without holes, behind whatever the target holds. Unless switchTo is
// set, this store stays as it was: its changed records still wait for a flush to their own file.
ErrorCode RecordFile::SaveAs(std::shared_ptr<ByteFile> target, bool switchTo) {
    if (header_.packagedTable) return ErrorCode::kPackagedTable;
    if (target->size() + end_ >= kFileLimit) return ErrorCode::kDiskFull;
    auto start = static_cast<uint32_t>(target->size());
    uint32_t data = start + kHeaderOffset + kHeaderSize;
    uint32_t position = data;
    std::vector<NumberedEntry> table = Table();
    for (auto& [number, entry] : table) {
        Bytes stored;
        // Records in memory are packed afresh, as they may be newer than the file; the others are
        // copied as stored.
        if (const Record* record = places_[number].loaded) {
            std::optional<Bytes> packed = PackRecord(entry.type, record->bytes);
            entry.packMethod = packed ? kZlibStream : kStoredAsIs;
            entry.order = ByteOrder::kLittle;
            stored = packed ? std::move(*packed) : record->bytes;
        } else if (file_) {
            ErrorCode error = ReadStored(entry, stored);
            if (error != ErrorCode::kOk) return error;
        } else {
            // The record keeps its number and type in the new table, but is empty.
            entry.memorySize = 0;  // forgotten
        }
        // Checked again for each record, since the estimate above doesn't count changes that are
        // only in memory.
        if (position + stored.size() >= kFileLimit) return ErrorCode::kDiskFull;
        entry.position = position;
        entry.storedSize = static_cast<uint32_t>(stored.size());
        ErrorCode error = target->WriteAt(position, stored);
        if (error != ErrorCode::kOk) return error;
        position += entry.storedSize;
    }
    Bytes tableBytes = EncodeRecordTable(table);
    ErrorCode error = target->WriteAt(position, tableBytes);
    // The headers go in last: if saving breaks off before, the target has no header that names
    // unfinished data.
    if (error == ErrorCode::kOk) error = target->Commit();
    if (error != ErrorCode::kOk) return error;

    RecordFileHeader header;
    header.count = static_cast<uint32_t>(table.size());
    header.tablePosition = position;
    header.tableSize = static_cast<uint32_t>(tableBytes.size());
    header.end = position + header.tableSize;
    // Records follow each other from `data` up to the table, so all of that room is live.
    header.dataSize = header.liveBytes = position - data;
    Bytes headers = EncodeOuterHeader(options_.type);
    // Fills up the outer header so that the record header lands kHeaderOffset behind the start.
    headers.resize(kHeaderOffset);
    Bytes recordHeader = EncodeRecordFileHeader(header);
    headers.insert(headers.end(), recordHeader.begin(), recordHeader.end());
    error = target->WriteAt(start, headers);
    if (error == ErrorCode::kOk) error = target->Commit();
    if (error != ErrorCode::kOk || !switchTo) return error;

    file_ = std::move(target);
    options_.writable = true;
    options_.mayForget = false;
    base_ = start + kHeaderOffset;
    header_ = header;
    changed_ = wrote_ = false;
    for (const auto& [number, entry] : table) {
        places_[number].entry = entry;
        // The target now holds these bytes, so they no longer count as changed, and records that
        // nobody holds may be dropped.
        if (Record* record = places_[number].loaded) MarkWritten(*record);
    }
    FindFreeSpace();
    return ErrorCode::kOk;
}

}  // namespace player
