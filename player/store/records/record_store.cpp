/*
 * Routes each record operation to the record file in the slot that the record's id names, and
 * keeps the result for RecordStoreLastError. OpenRecordStore fills a slot, from a named file, from
 * given bytes or with neither; closing empties it again. The other functions go through
 * GetRecordFile and treat a null answer as a closed slot. The slots and the last error are shared
 * by the whole program and have no lock here.
 */
#include "player/store/records/record_store.h"

#include <array>
#include <utility>

#include "player/core/str.h"
#include "player/store/files/file_layer.h"
#include "player/store/records/record_file.h"

namespace player {
namespace {

struct Slot {
    // Null marks the slot as closed; the slot owns the file, so emptying the slot destroys it.
    std::unique_ptr<RecordFile> records;
    FileSpec file;
};

std::array<Slot, kLastSlot + 1> slots;
ErrorCode lastError = ErrorCode::kOk;

ErrorCode Done(ErrorCode error) {
    lastError = error;
    return error;
}

// The named file. One that doesn't exist is made when the caller wants that, and only then.
OpenedFile OpenNamedFile(const RecordStoreOpenParams& params, bool& made) {
    FileMode mode = params.writable ? FileMode::kReadWrite : FileMode::kRead;
    // A player program that carries a piece may be running.
    if (StrCompareNoCase(params.file.GetExtension(), "exe") == 0) mode = FileMode::kReadShared;
    OpenedFile file = OpenFileSpec(params.file, mode);
    if (file || file.error() != ErrorCode::kNoSuchFile || !params.writable || !params.allowNew) return file;
    ErrorCode error = CreateEmptyFile(params.file, Existing::kKeep);
    if (error != ErrorCode::kOk) return error;
    // Set before the second open, so that the caller deletes the new file if that open fails.
    made = true;
    return OpenFileSpec(params.file, mode);
}

}  // namespace

ErrorCode OpenRecordStore(RecordStoreOpenParams params) {
    if (!IsSlot(params.slot) || slots[params.slot].records) return Done(ErrorCode::kMemoryFull);
    bool made = false;
    if (!params.file.empty()) {
        OpenedFile file = OpenNamedFile(params, made);
        if (!file) {
            // A failed open leaves no empty file behind. The result of the deletion is dropped,
            // because the caller needs the error of the open.
            if (made) static_cast<void>(DeleteFileSpec(params.file));
            return Done(file.error());
        }
        params.bytes = std::move(*file);
        params.file = FileSpec(GetFileSpecFullPath(params.file));  // the current folder may change
    }
    auto records = RecordFile::Open(std::move(params.bytes), {.type = params.type,
                                                              .writable = params.writable,
                                                              .allowNew = params.allowNew,
                                                              .writeThrough = params.writeThrough,
                                                              .mayForget = params.mayForget});
    if (!records) {
        if (made) static_cast<void>(DeleteFileSpec(params.file));
        return Done(records.error());
    }
    slots[params.slot] = {std::move(*records), params.file};
    return Done(ErrorCode::kOk);
}

// A number out of range and a closed slot both give null, so callers need one test for the two.
RecordFile* GetRecordFile(uint16_t slot) { return IsSlot(slot) ? slots[slot].records.get() : nullptr; }

void CloseRecordStore(uint16_t slot) {
    if (IsSlot(slot)) slots[slot] = {};
}

void CloseAllRecordStores() {
    for (Slot& slot : slots) slot = {};
}

// Both numbers must be valid, as nothing checks them here. The source slot is left closed; moving
// a slot onto itself changes nothing.
void MoveRecordStore(uint16_t from, uint16_t to) { slots[to] = std::exchange(slots[from], {}); }

ErrorCode FlushRecordStore(uint16_t slot) {
    RecordFile* records = GetRecordFile(slot);
    return Done(records ? records->Flush() : ErrorCode::kOk);
}

uint32_t GetRecordStoreEnd(uint16_t slot) {
    const RecordFile* records = GetRecordFile(slot);
    return records ? records->header().end : 0xFFFFFFFF;
}

int32_t GetRecordStoreFreeSpace(uint16_t slot) {
    return GetRecordFile(slot) && !slots[slot].file.empty() ? GetFreeDiskSpace(slots[slot].file) : -1;
}

int RecordStoreMatches(const FileSpec& file, uint16_t slot) {
    const RecordFile* records = GetRecordFile(slot);
    if (!records || slots[slot].file.empty()) return 2;
    // The slot holds a full path since it was opened, so the other name is made full too before
    // the two are compared without regard to case.
    if (StrCompareNoCase(GetFileSpecFullPath(file), slots[slot].file.Path()) != 0) return 2;
    return records->writable() ? 1 : 0;
}

RecordPtr LoadRecord(RecordId id) {
    // Cleared first, because Load is handed lastError to report a failure in. A closed slot
    // therefore gives null with kOk, just like a record that isn't there.
    lastError = ErrorCode::kOk;
    RecordFile* records = GetRecordFile(SlotOf(id));
    return records ? records->Load(NumberOf(id), lastError) : RecordPtr();
}

RecordPtr LoadRecordByRef(RecordRef& ref) {
    RecordPtr record = LoadRecord(ref.id);
    // After a failed load the reference keeps its old type.
    if (record) ref.type = record->type();
    return record;
}

std::optional<Bytes> LoadRecordCopy(RecordId id) {
    lastError = ErrorCode::kOk;
    RecordFile* records = GetRecordFile(SlotOf(id));
    return records ? records->LoadCopy(NumberOf(id), lastError) : std::nullopt;
}

ErrorCode StoreRecord(RecordId id, int16_t type, Bytes bytes) {
    RecordFile* records = GetRecordFile(SlotOf(id));
    // Storing into a closed slot drops the bytes and still answers kOk; deleting and flushing
    // treat a closed slot the same way.
    return Done(records ? records->Store(NumberOf(id), type, std::move(bytes)) : ErrorCode::kOk);
}

ErrorCode StoreRecord(const RecordPtr& record) {
    // The record leads to its own file, so no slot is looked up.
    return Done(record ? RecordFile::StoreChanged(*record) : ErrorCode::kRecordMissing);
}

ErrorCode StoreRecordByRef(RecordRef& ref, Bytes bytes) {
    if (NumberOf(ref.id) == kNewRecordNumber) {
        // NewRecord stores an empty record to claim the number, and the real bytes follow in a
        // second store. The reference keeps the new id even if that second store fails.
        RecordId taken = NewRecord(SlotOf(ref.id), ref.type);
        if (taken == 0) return lastError;
        ref.id = taken;
    }
    return StoreRecord(ref.id, ref.type, std::move(bytes));
}

ErrorCode DeleteRecord(RecordId id) {
    RecordFile* records = GetRecordFile(SlotOf(id));
    return Done(records ? records->Delete(NumberOf(id)) : ErrorCode::kOk);
}

RecordId NewRecord(uint16_t slot, int16_t type) {
    RecordFile* records = GetRecordFile(slot);
    // Number 0 stands for none, so a closed slot ends in kTooManyRecords like a full one.
    uint16_t number = records ? records->FreeNumber() : uint16_t{0};
    if (number == 0) {
        lastError = ErrorCode::kTooManyRecords;
        return 0;
    }
    return StoreRecord(MakeId(slot, number), type, {}) == ErrorCode::kOk ? MakeId(slot, number) : 0;
}

bool DiscardRecord(RecordId id) {
    RecordFile* records = GetRecordFile(SlotOf(id));
    return records && records->Discard(NumberOf(id));
}

bool IsRecordAvailable(RecordId id) {
    const RecordFile* records = GetRecordFile(SlotOf(id));
    return records && records->IsAvailable(NumberOf(id));
}

uint32_t GetRecordSize(RecordId id) {
    const RecordFile* records = GetRecordFile(SlotOf(id));
    // Answered from the record's entry without a load, and lastError stays as it was.
    const RecordEntry* entry = records ? records->Find(NumberOf(id)) : nullptr;
    return entry ? entry->memorySize : 0;
}

int16_t GetRecordType(RecordId id) {
    const RecordFile* records = GetRecordFile(SlotOf(id));
    const RecordEntry* entry = records ? records->Find(NumberOf(id)) : nullptr;
    return entry ? entry->type : int16_t{0};
}

ErrorCode SaveRecordStoreAsFile(uint16_t slot, std::shared_ptr<ByteFile> target, bool switchTo) {
    RecordFile* records = GetRecordFile(slot);
    return Done(records ? records->SaveAs(std::move(target), switchTo) : ErrorCode::kOk);
}

ErrorCode RecordStoreLastError() { return lastError; }
void ClearRecordStoreError() { lastError = ErrorCode::kOk; }

}  // namespace player
