// The stream class over the data records of an icon: how stored sounds and media are played without being in
// memory as a whole. Records are loaded as the reading reaches them; the record store keeps them for a while.
#include <algorithm>
#include <cstring>
#include <vector>

#include "player/host/data/read_only_stream.h"
#include "player/host/registry/player_classes.h"
#include "player/store/records/record_items.h"
#include "zel/implement.h"

namespace player {
namespace {

struct RecordsData : ZelStreamState {
    // The record that holds a position below the length, counted from 0.
    size_t RecordAt(int32_t at) const {
        return static_cast<size_t>(std::ranges::upper_bound(ends, at) - ends.begin());
    }
    int32_t StartOf(size_t n) const { return n == 0 ? 0 : ends[n - 1]; }
    int32_t length() const { return ends.empty() ? 0 : ends.back(); }

    IconRecordList list;
    std::vector<int32_t> ends;  // of each record, as positions in the stream
    size_t current = 0;         // which record is loaded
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

class RecordStream final : public ReadOnlyStream<RecordStream, RecordsData> {
 public:
    using ReadOnlyStream::ReadOnlyStream;

 private:
    ZelError Begin(ZelStreamMode) override {
        RecordsData& stream = data();
        if (IconRecordListLength(stream.list) == 0) return ZelError::kInputOutput;
        stream.ends.clear();
        int64_t end = 0;
        for (size_t n = 1; n <= IconRecordListLength(stream.list); ++n) {
            end += GetRecordSize(IconRecordListRecord(stream.list, n));
            if (end > INT32_MAX) return ZelError::kTooLarge;
            stream.ends.push_back(static_cast<int32_t>(end));
        }
        stream.lastAheadPosition = -1;
        return Load(stream, 0) ? ZelError::kOk : ZelError::kNoMemory;
    }
    void End() override { data().record = {}; }

    ZelError ReadAt(int32_t position, std::span<uint8_t> into, int32_t& done) override {
        RecordsData& stream = data();
        if (position >= stream.length()) return ZelError::kEndOfData;
        while (!into.empty() && position < stream.length()) {
            const size_t record = stream.RecordAt(position);
            if (!Load(stream, record)) break;
            const Bytes& bytes = stream.record->bytes;
            const int32_t start = stream.StartOf(record);
            const int32_t length = std::min(stream.ends[record] - start, static_cast<int32_t>(bytes.size()));
            const int32_t there = ZelReadFromMemory(bytes.data(), length, position - start, into);
            if (there == 0) break;  // the record has become shorter
            into = into.subspan(static_cast<size_t>(there));
            position += there;
            done += there;
        }
        return ZelError::kOk;
    }
    int64_t Length() override { return data().length(); }
    bool MayGoTo(int32_t position) override { return position <= data().length(); }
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
