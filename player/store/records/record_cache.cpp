/*
 * Counts the memory of loaded records and keeps those that nobody holds on a doubly linked list,
 * newest to oldest. Records join it when their last RecordPtr goes or when they are written, and
 * dropping one goes through its file, which forgets it too.
 */
#include "player/store/records/record_cache.h"

#include <algorithm>

#include "player/core/mem_block.h"
#include "player/store/records/record_file.h"

namespace player {

RecordCache& GetRecordCache() {
    static RecordCache& cache = *new RecordCache;  // outlives every record file
    return cache;
}

// A changed record is neither listed nor deleted: its file keeps it until MarkWritten lists it.
void RecordPtr::LetGo() {
    if (record_->file_) {
        if (!record_->changed_) GetRecordCache().AddUnused(*record_);
    } else {
        delete record_;
    }
}

// Takes off the size counted before, not the present one, since the bytes may have changed
// meanwhile.
void RecordCache::Count(Record& record) {
    Uncount(record);
    record.countedSize_ = static_cast<uint32_t>(record.bytes.size());
    memoryInUse_ += record.countedSize_;
}

void RecordCache::Uncount(Record& record) {
    memoryInUse_ -= record.countedSize_;
    record.countedSize_ = 0;
}

// Checks before adding, so with a limit of 500 the list settles at 501.
void RecordCache::AddUnused(Record& record) {
    if (length_ > limit_) DropOldest();
    record.older_ = newest_;
    record.newer_ = nullptr;
    (newest_ ? newest_->newer_ : oldest_) = &record;
    newest_ = &record;
    record.listed_ = true;
    ++length_;
}

void RecordCache::RemoveUnused(Record& record) {
    // The flag is needed because a sole listed record has null links too.
    if (!record.listed_) return;
    (record.newer_ ? record.newer_->older_ : newest_) = record.older_;
    (record.older_ ? record.older_->newer_ : oldest_) = record.newer_;
    record.listed_ = false;
    --length_;
}

void RecordCache::SetLimit(int limit) {
    limit_ = std::clamp(limit, 0, kLargestLimit);
    while (length_ > limit_ + 1) DropOldest();
}

void RecordCache::DropOldest() {
    if (oldest_) oldest_->file_->Drop(*oldest_);
}

uint32_t RecordCache::unusedBytes() const {
    uint32_t bytes = 0;
    for (const Record* record = newest_; record; record = record->older_) bytes += record->countedSize_;
    return bytes;
}

void RecordCache::MakeRoom(uint32_t size) {
    int64_t over = int64_t{memoryInUse_} + size - MemCeiling;
    auto heldBy = [](const Neighbour& each) { return each.bytes ? static_cast<int64_t>(each.bytes()) : 0; };
    for (const Neighbour& each : neighbours_) over += heldBy(each);
    if (over <= 0) return;
    // Half the excess comes from here, the rest from the neighbours.
    int64_t before = memoryInUse_;
    while (oldest_ && before - memoryInUse_ < over / 2) DropOldest();
    over -= before - memoryInUse_;
    for (const Neighbour& each : neighbours_) {
        if (over <= 0 || !each.release) continue;
        // Measures what the neighbour really freed. Of an excess of 100, if records free 60 and
        // the first neighbour 30, the second is asked for 10.
        int64_t held = heldBy(each);
        each.release(static_cast<uint64_t>(over));
        over -= held - heldBy(each);
    }
}

}  // namespace player
