// One open record file. It works over any ByteFile, and without one: then its records live in memory only.
//
// A writable file changes on disk only when it is flushed, and then so that a kill at any moment leaves it as
// it was before or as it is after, never between: new and changed records and the new table go into space
// that the table on disk doesn't use, and when all that is safe, one write of the header makes it valid.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "platform/system/result.h"
#include "player/core/bytes.h"
#include "player/core/error_code.h"
#include "player/store/files/byte_file.h"
#include "player/store/records/record_cache.h"
#include "player/store/records/record_format.h"
#include "player/store/records/record_space.h"

namespace player {

struct RecordFileOptions {
    FileType type = kAnyFileType;
    bool writable = false;
    bool allowNew = false;      // an empty file becomes a new record file
    bool writeThrough = false;  // records go to the file when stored
    bool mayForget = false;     // without a file: unused records may be dropped when memory is short
};

// The headers are written last: a file whose first save did not end has only zeros there.
bool WasNeverSaved(const ByteFile& file);

class RecordFile {
 public:
    using Opened = platform::Result<std::unique_ptr<RecordFile>, ErrorCode>;
    static Opened Open(std::unique_ptr<ByteFile> file, const RecordFileOptions& options);
    ~RecordFile();  // what was not flushed is lost

    // Null when there is no such record (and no error) or it can't be read.
    RecordPtr Load(uint16_t number, ErrorCode& error);
    std::optional<Bytes> LoadCopy(uint16_t number, ErrorCode& error);  // leaves nothing in the cache
    // A record keeps the type that it was first stored with, unless that was none (-1).
    ErrorCode Store(uint16_t number, int16_t type, Bytes bytes);
    static ErrorCode StoreChanged(Record& record);  // a loaded record whose bytes were changed
    ErrorCode Delete(uint16_t number);
    bool Discard(uint16_t number);                 // drops an unused record from memory
    uint16_t FreeNumber(uint16_t from = 2) const;  // 0 when none is left

    ErrorCode Flush();
    // Nothing in the player uses this.
    ErrorCode Compact();  // flushes, and leaves no free space
    // Writes all records as a new record file behind what the target holds; with switchTo it becomes this
    // file.
    ErrorCode SaveAs(std::shared_ptr<ByteFile> target, bool switchTo);

    // --- What the table says; null for a missing record ---
    const RecordEntry* Find(uint16_t number) const;
    bool IsAvailable(uint16_t number) const;  // loaded, or in the file
    // Nothing in the player uses this.
    uint32_t StoredSize(uint16_t number) const;
    std::vector<uint16_t> numbers() const;

    const RecordFileHeader& header() const { return header_; }
    uint32_t base() const { return base_; }
    bool writable() const { return options_.writable && file_; }
    const ByteFile* file() const { return file_.get(); }
    // Nothing in the player uses this.
    const FreeExtents& freeExtents() const { return free_; }

 private:
    friend class RecordCache;

    struct Place {
        RecordEntry entry;
        bool exists = false;
        bool placed = false;  // where the table on disk doesn't know of: may be given back at once
        Record* loaded = nullptr;
    };

    RecordFile(std::unique_ptr<ByteFile> file, const RecordFileOptions& options)
        : file_(std::move(file)), options_(options) {}
    ErrorCode ReadExisting();
    Place* FindPlace(uint16_t number);
    ErrorCode Read(const RecordEntry& entry, Bytes& bytes) const;
    ErrorCode ReadStored(const RecordEntry& entry, Bytes& stored) const;
    void SetBytes(Place& place, Record& record);
    void Detach(Place& place);  // the loaded record stays with its owners, if any
    void Drop(Record& record);  // an unused one

    ErrorCode WriteRecord(Place& place);
    void MarkWritten(Record& record);
    ErrorCode WriteSomewhere(std::span<const uint8_t> bytes, uint32_t& position);
    ErrorCode CommitTable(const Extent& table, std::span<const uint8_t> bytes);
    ErrorCode MoveEverything(uint32_t position);
    std::vector<NumberedEntry> Table() const;
    void FindFreeSpace();

    std::shared_ptr<ByteFile> file_;
    RecordFileOptions options_;
    uint32_t base_ = kHeaderOffset;
    RecordFileHeader header_;    // as it is on disk
    std::vector<Place> places_;  // by number
    NumberSet used_;
    FreeExtents free_;
    uint64_t end_ = kHeaderOffset + kHeaderSize;  // of the space handed out
    bool changed_ = false;
    bool wrote_ = false;
};

}  // namespace player
