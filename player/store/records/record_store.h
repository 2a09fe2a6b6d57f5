// The record store: numbered records out of up to 25 open record files (record_file.h), each in a slot.
// Everything that a piece or a learner's records file holds is such a record.
//
// A loaded record is shared: each RecordPtr is one of its owners, and it stays in memory while it has any.
// After that it is kept for a while, as memory allows. A stored record is in memory only until its file is
// flushed; a crash or a close before that loses it and leaves the file as it was.
//
//     if (RecordPtr record = LoadRecord(MakeId(kPieceSlot, 7))) Show(record->bytes);
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "player/core/bytes.h"
#include "player/core/error_code.h"
#include "player/store/files/byte_file.h"
#include "player/store/files/file_spec.h"
#include "player/store/records/record_cache.h"
#include "player/store/records/record_format.h"
#include "player/store/records/record_id.h"

namespace player {

class RecordFile;

constexpr int16_t kAnyRecordType = -1;         // loading: whatever it is; storing: as it was
constexpr uint16_t kNewRecordNumber = 0xFFFE;  // in a reference to be stored: take a free number

// A typed reference to a record, as other records keep them.
struct RecordRef {
    bool valid = false;
    int16_t type = kAnyRecordType;
    RecordId id = 0;
};

struct RecordStoreOpenParams {
    uint16_t slot = 0;
    FileType type = kAnyFileType;
    FileSpec file;                    // naming nothing: the records live in memory only
    std::unique_ptr<ByteFile> bytes;  // instead of a named file
    bool writable = false;
    bool allowNew = false;      // a missing or empty file becomes a new record file
    bool writeThrough = false;  // records go to the file when stored, not at the next flush
    bool mayForget = false;     // of a store without a file: records may be dropped when memory is short
};

// --- Record files ---
ErrorCode OpenRecordStore(RecordStoreOpenParams params);  // kMemoryFull for a slot that isn't there or in use
void CloseRecordStore(uint16_t slot);                     // without a flush
void CloseAllRecordStores();
void MoveRecordStore(uint16_t from, uint16_t to);  // into a slot whose own file closes
ErrorCode FlushRecordStore(uint16_t slot);  // everything that was stored is on the disk when this succeeds
// Writes the slot's records as a new record file behind what the target holds; with switchTo, the slot goes
// on with that file.
ErrorCode SaveRecordStoreAsFile(uint16_t slot, std::shared_ptr<ByteFile> target, bool switchTo);

RecordFile* GetRecordFile(uint16_t slot);   // null while closed
uint32_t GetRecordStoreEnd(uint16_t slot);  // used length of the file, 0xFFFFFFFF while closed
// Nothing in the player uses this.
int32_t GetRecordStoreFreeSpace(uint16_t slot);  // on the file's drive, -1 without one
// How this player holds a file: 2 not in this slot, 1 for writing, 0 for reading.
int RecordStoreMatches(const FileSpec& file, uint16_t slot);

// --- Records ---
// Null when the record is missing or cannot be read; RecordStoreLastError says why (kOk: there is none).
RecordPtr LoadRecord(RecordId id);
RecordPtr LoadRecordByRef(RecordRef& ref);  // the reference takes the record's type
std::optional<Bytes> LoadRecordCopy(RecordId id);
ErrorCode StoreRecord(RecordId id, int16_t type, Bytes bytes);
ErrorCode StoreRecord(const RecordPtr& record);  // after its bytes were changed in place
ErrorCode StoreRecordByRef(RecordRef& ref, Bytes bytes);
ErrorCode DeleteRecord(RecordId id);
// An empty one under the lowest free number; 0 when none is free.
RecordId NewRecord(uint16_t slot, int16_t type);

bool DiscardRecord(RecordId id);      // drops an unused record from memory; true when it was there
bool IsRecordAvailable(RecordId id);  // in memory, or in the file's table
uint32_t GetRecordSize(RecordId id);  // in memory, 0 when absent
int16_t GetRecordType(RecordId id);   // 0 when absent

// The code of the last operation, or of the last load that gave nothing.
ErrorCode RecordStoreLastError();
void ClearRecordStoreError();

}  // namespace player
