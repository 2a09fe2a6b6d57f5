// The stream class over the data records of an icon: how stored sounds and media are played without being in
// memory as a whole. Records are loaded as the reading reaches them; the record store keeps them for a while.
#include <algorithm>
#include <cstring>
#include <vector>

#include "player/host/services/player_classes.h"
#include "player/store/records/record_items.h"
#include "zel/implement.h"
#include "zel/stream.h"

namespace player {
namespace {

struct RecordsData {
    // The record that holds a position below the length, counted from 0.
    size_t RecordAt(int32_t at) const {
        return static_cast<size_t>(std::ranges::upper_bound(ends, at) - ends.begin());
    }
    int32_t StartOf(size_t n) const { return n == 0 ? 0 : ends[n - 1]; }
    int32_t length() const { return ends.empty() ? 0 : ends.back(); }

    IconRecordList list;
    std::vector<int32_t> ends;  // of each record, as positions in the stream
    bool isOpen = false;
    ZelStreamMode mode = ZelStreamMode::kRead;
    ZelStreamAccess access = ZelStreamAccess::kSequential;
    int32_t position = 0;
    size_t current = 0;  // which record is loaded
    RecordPtr record;
    int32_t readAhead = 0;
    int32_t lastAheadPosition = -1;
};

bool Load(RecordsData& stream, size_t record) {
    if (stream.record && stream.current == record) return true;
    stream.record = IconRecordListLoadRecord(stream.list, record + 1);
    stream.current = record;
    return static_cast<bool>(stream.record);
}

// Reads records into memory that hold the next bytes, for somebody who must not wait later.
void Preload(const RecordsData& stream, int32_t bytes) {
    if (!stream.isOpen || bytes <= 0 || stream.position >= stream.length()) return;
    const int32_t last =
        static_cast<int32_t>(std::min<int64_t>(int64_t{stream.position} + bytes, stream.length()) - 1);
    for (size_t record = stream.RecordAt(stream.position); record <= stream.RecordAt(last); ++record)
        (void)IconRecordListLoadRecord(stream.list, record + 1);
}

class RecordStream final : public ZelInterface<RecordStream, IZelStream, RecordsData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError Open(ZelStreamMode mode, ZelStreamAccess access) override {
        RecordsData& stream = data();
        if (stream.isOpen) return ZelError::kAlreadyOpen;
        stream.mode = mode;
        stream.access = access;
        if (mode != ZelStreamMode::kRead) return ZelError::kNotAllowed;
        if (IconRecordListLength(stream.list) == 0) return ZelError::kInputOutput;
        stream.ends.clear();
        int64_t end = 0;
        for (size_t n = 1; n <= IconRecordListLength(stream.list); ++n) {
            end += GetRecordSize(IconRecordListRecord(stream.list, n));
            if (end > INT32_MAX) return ZelError::kTooLarge;
            stream.ends.push_back(static_cast<int32_t>(end));
        }
        if (!Load(stream, 0)) return ZelError::kNoMemory;
        stream.position = 0;
        stream.lastAheadPosition = -1;
        stream.isOpen = true;
        return ZelError::kOk;
    }

    ZelError Close() override {
        if (!data().isOpen) return ZelError::kNotOpen;
        data().record = {};
        data().isOpen = false;
        return ZelError::kOk;
    }

    ZelError Read(void* buffer, int32_t count, int32_t* done) override {
        RecordsData& stream = data();
        if (done != nullptr) *done = 0;
        if (!stream.isOpen) return ZelError::kNotOpen;
        if (count < 0) return ZelError::kBadMode;
        int32_t copied = 0;
        while (copied < count && stream.position < stream.length()) {
            const size_t record = stream.RecordAt(stream.position);
            if (!Load(stream, record)) break;
            const Bytes& bytes = stream.record->bytes;
            const auto offset = static_cast<size_t>(stream.position - stream.StartOf(record));
            const size_t expected = static_cast<size_t>(stream.ends[record] - stream.position);
            const size_t there = std::min({static_cast<size_t>(count - copied), expected,
                                           bytes.size() - std::min(offset, bytes.size())});
            if (there == 0) break;  // the record has become shorter
            std::memcpy(static_cast<uint8_t*>(buffer) + copied, bytes.data() + offset, there);
            copied += static_cast<int32_t>(there);
            stream.position += static_cast<int32_t>(there);
        }
        if (done != nullptr) *done = copied;
        const bool isAtEnd = copied < count || (count == 0 && stream.position >= stream.length());
        return isAtEnd ? ZelError::kEndOfData : ZelError::kOk;
    }

    ZelError ReadAhead(void* buffer, int32_t count, int32_t* done) override {
        const int32_t position = data().position;
        const ZelError error = Read(buffer, count, done);
        data().position = position;
        return error;
    }

    ZelError Write(const void*, int32_t, int32_t* done) override {
        if (done != nullptr) *done = 0;
        return ZelError::kNotAllowed;
    }

    ZelError GetPosition(int32_t* position) override {
        if (!data().isOpen) return ZelError::kNotOpen;
        *position = data().position;
        return ZelError::kOk;
    }

    ZelError SetPosition(int32_t position) override {
        RecordsData& stream = data();
        if (!stream.isOpen) return ZelError::kNotOpen;
        if (position < 0 || position > stream.length()) return ZelError::kBadPosition;
        stream.position = position;
        return ZelError::kOk;
    }

    ZelError GetEnd(int32_t* length) override {
        if (!data().isOpen) return ZelError::kNotOpen;
        *length = data().length();
        return ZelError::kOk;
    }

    ZelError Flush() override { return ZelError::kOk; }

    ZelError GetModes(ZelStreamMode* mode, ZelStreamAccess* access) override {
        *mode = data().mode;
        *access = data().access;
        return ZelError::kOk;
    }
};

class RecordSource final : public ZelInterface<RecordSource, IZelRecordSource, RecordsData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError SetRecordList(void* list) override {
        if (data().isOpen) return ZelError::kAlreadyOpen;
        data().list = list == nullptr ? IconRecordList() : *static_cast<const IconRecordList*>(list);
        return ZelError::kOk;
    }
    ZelError SetReadAhead(int32_t bytes) override {
        data().readAhead = bytes;
        return ZelError::kOk;
    }
};

// The records are on this machine: data is always ready.
class RecordControl final : public ZelInterface<RecordControl, IZelStreamControl, RecordsData> {
 public:
    using ZelInterface::ZelInterface;
    int32_t IsDataReady(int32_t) override { return 1; }
    int32_t GetReadAhead() override { return 0; }
    ZelError ServiceReadAhead() override {
        RecordsData& stream = data();
        if (stream.position != stream.lastAheadPosition) Preload(stream, stream.readAhead);
        stream.lastAheadPosition = stream.position;
        return ZelError::kOk;
    }
};

}  // namespace

ZelClass CallbackStreamClass() {
    return ZelMakeClass<RecordsData, RecordStream, RecordSource, RecordControl>(kZelCallbackStream, 1);
}

}  // namespace player
