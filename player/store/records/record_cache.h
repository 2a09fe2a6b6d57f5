// Loaded records. Whoever works with a record holds a RecordPtr; when the last one goes, the record stays in
// memory for a while, on the cache's list of unused records, from which the oldest are dropped when there are
// too many of them or memory is short. Records that are changed and not yet in their file never are on that
// list.
#pragma once

#include <cstdint>
#include <functional>
#include <utility>

#include "player/core/bytes.h"
#include "player/store/records/record_id.h"

namespace player {

class RecordFile;

class Record {
 public:
    uint16_t number() const { return number_; }
    int16_t type() const { return type_; }

    Bytes bytes;  // little-endian and unpacked; store the record again after changing them

 private:
    friend class RecordCache;
    friend class RecordFile;
    friend class RecordPtr;

    RecordFile* file_ = nullptr;  // null once another record took its place or its file closed
    uint16_t number_ = 0;
    int16_t type_ = -1;
    bool changed_ = false;  // not yet in its file
    uint32_t owners_ = 0;
    uint32_t countedSize_ = 0;  // its part of the cache's memoryInUse
    Record* newer_ = nullptr;   // on the list of unused records
    Record* older_ = nullptr;
    bool listed_ = false;
};

class RecordPtr {
 public:
    RecordPtr() = default;
    explicit RecordPtr(Record* record) : record_(record) {
        if (record_) ++record_->owners_;
    }
    RecordPtr(const RecordPtr& other) : RecordPtr(other.record_) {}
    RecordPtr(RecordPtr&& other) noexcept : record_(std::exchange(other.record_, nullptr)) {}
    RecordPtr& operator=(RecordPtr other) noexcept {
        std::swap(record_, other.record_);
        return *this;
    }
    ~RecordPtr() {
        if (record_ && --record_->owners_ == 0) LetGo();
    }

    explicit operator bool() const { return record_ != nullptr; }
    Record* operator->() const { return record_; }
    Record& operator*() const { return *record_; }
    Record* get() const { return record_; }

 private:
    void LetGo();
    Record* record_ = nullptr;
};

class RecordCache {
 public:
    static constexpr int kDefaultLimit = 500;
    static constexpr int kLargestLimit = 1000;

    // How many unused records stay; one more than that. Values outside 0 to 1000 are clamped.
    void SetLimit(int limit);
    int limit() const { return limit_; }

    void DropOldest();
    uint32_t unusedBytes() const;                          // of records that nobody holds
    uint32_t memoryInUse() const { return memoryInUse_; }  // by all loaded records

    // Drops unused records, and has the pictures and media of other rooms dropped, until a record of this
    // size stays below the memory ceiling or nothing is left to drop.
    void MakeRoom(uint32_t size);
    struct Neighbour {
        std::function<uint64_t()> bytes;  // what another room holds in memory under the same ceiling
        std::function<void(uint64_t bytes)> release;  // asks it to drop that much
    };
    enum NeighbourKind { kPictures, kAssets, kNeighbourKinds };  // in the order in which they are asked
    void SetNeighbour(NeighbourKind kind, Neighbour neighbour) { neighbours_[kind] = std::move(neighbour); }

 private:
    friend class RecordFile;
    friend class RecordPtr;

    void Count(Record& record);  // its bytes as they are now
    void Uncount(Record& record);
    void AddUnused(Record& record);
    void RemoveUnused(Record& record);

    Record* newest_ = nullptr;
    Record* oldest_ = nullptr;
    int length_ = 0;
    int limit_ = kDefaultLimit;
    uint32_t memoryInUse_ = 0;
    Neighbour neighbours_[kNeighbourKinds];
};

RecordCache& GetRecordCache();

}  // namespace player
