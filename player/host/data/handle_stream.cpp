// The stream class over a block of memory or a record of the piece: how the player hands stored data to
// plug-ins, takes what they want to store, and collects downloads.
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <limits>

#include "player/host/registry/player_classes.h"
#include "player/store/records/record_store.h"
#include "zel/implement.h"
#include "zel/stream_base.h"

namespace player {
namespace {

// The state behind both stream interfaces and HandleControl. The data lies either in a block or in
// a record, and length never exceeds capacity.
struct StreamData : ZelStreamState {
    StreamData() = default;
    StreamData(const StreamData&) = delete;
    StreamData& operator=(const StreamData&) = delete;
    // A stream over a record has a null block, which free ignores. The stream gives up its own
    // hold on the record before it asks for the deletion.
    ~StreamData() {
        std::free(block);
        if (!deletesRecord) return;
        record = {};
        (void)DeleteRecord(reference.id);
    }

    uint8_t* bytes() { return record ? record->bytes.data() : block; }
    // Needed whenever the block belongs to the caller again, since the destructor would otherwise
    // free it too.
    void Forget() {  // what is attached, without freeing it
        block = nullptr;
        isAttached = isOpen = isGrowable = false;
        position = length = capacity = increment = 0;
    }

    bool isAttached = false;
    bool isGrowable = false;
    ZelStreamMode kind = ZelStreamMode::kRead;  // what Open may ask for
    int32_t length = 0;
    int32_t capacity = 0;
    int32_t increment = 0;
    uint8_t* block = nullptr;  // of malloc; zero behind the length
    RecordPtr record;          // in place of a block
    RecordRef reference;
    bool deletesRecord = false;
};

// On failure the old block, its content and the capacity stay as they were, so callers can go on
// with them. Growing from 100 to 150 clears bytes 100 to 149.
bool Resize(StreamData& stream, int32_t capacity) {
    // At least one byte is asked for, because realloc with size 0 may free the block and return
    // null, which would look like a failure.
    void* const moved = std::realloc(stream.block, static_cast<size_t>(std::max(capacity, 1)));
    if (moved == nullptr) return false;
    stream.block = static_cast<uint8_t*>(moved);
    if (capacity > stream.capacity)
        std::memset(stream.block + stream.capacity, 0, static_cast<size_t>(capacity - stream.capacity));
    stream.capacity = capacity;
    return true;
}

// Grows by half at least, so that many small writes take no longer than one large one.
bool MakeRoom(StreamData& stream, int64_t end) {
    constexpr int64_t kMost = std::numeric_limits<int32_t>::max();
    // A full block of 1000 with no increment grows to 1500 for an end of 1001; with an increment
    // of 4096 it grows to 5097. The sums are in 64 bits and are cut to the int32_t range below.
    const int64_t wanted = std::max(end + stream.increment, int64_t{stream.capacity} * 3 / 2);
    return end <= kMost && Resize(stream, static_cast<int32_t>(std::min(wanted, kMost)));
}

// IZelStream, which the class offers twice: the second one is what downloads write to.
template <typename Self, typename Interface>
class StreamOperations : public ZelStreamBase<ZelInterface<Self, Interface, StreamData>> {
 public:
    using Base = ZelStreamBase<ZelInterface<Self, Interface, StreamData>>;
    using Base::Base;

 protected:
    ~StreamOperations() = default;

 private:
    ZelStreamState& state() final { return this->data(); }
    // Nothing can be opened until HandleControl has attached a block or a record.
    ZelError CheckModes(ZelStreamMode mode, ZelStreamAccess access) final {
        return this->data().isAttached ? Base::CheckModes(mode, access) : ZelError::kWrongState;
    }
    ZelError Begin(ZelStreamMode mode) final {
        // A block attached as kReadWrite may be opened in each mode, others only in exactly the
        // mode they were attached with.
        const ZelStreamMode kind = this->data().kind;
        return mode == kind || kind == ZelStreamMode::kReadWrite ? ZelError::kOk : ZelError::kNotAllowed;
    }
    ZelError ReadAt(int32_t position, std::span<uint8_t> into, int32_t& done) final {
        // Bounded by length, not capacity, so the cleared reserve behind the data is not handed
        // out.
        done = ZelReadFromMemory(this->data().bytes(), this->data().length, position, into);
        return ZelError::kOk;
    }
    ZelError WriteAt(int32_t position, std::span<const uint8_t> bytes, int32_t& done) final {
        StreamData& stream = this->data();
        const int32_t end = position + static_cast<int32_t>(bytes.size());
        // When growing fails, the part that still fits is written all the same. With capacity 100,
        // 20 bytes at 90 give done 10: with kNoMemory if the block is growable, with kOk if it is
        // fixed. If growing works, all 20 are stored.
        const bool hasFailed = end > stream.capacity && stream.isGrowable && !MakeRoom(stream, end);
        // A position behind the capacity would make this negative, hence the lower bound of 0.
        done = std::max(std::min(end, stream.capacity) - position, 0);
        if (done > 0) {
            std::memcpy(stream.block + position, bytes.data(), static_cast<size_t>(done));
            // Overwriting earlier bytes must not shorten the data, so length only rises here.
            stream.length = std::max(stream.length, position + done);
        }
        return hasFailed ? ZelError::kNoMemory : ZelError::kOk;
    }
    int64_t Length() final { return this->data().length; }
};

class HandleStream final : public StreamOperations<HandleStream, IZelStream> {
 public:
    using StreamOperations::StreamOperations;
};

// Works on the same StreamData as HandleStream, so what a download writes here can be read or
// detached through the other interfaces.
class DownloadTarget final : public StreamOperations<DownloadTarget, IZelStreamAlt> {
 public:
    using StreamOperations::StreamOperations;
    ZelError Reserved13() override { return ZelError::kNotOffered; }
    ZelError Reserved14() override { return ZelError::kNotOffered; }
    ZelError Reserved15() override { return ZelError::kNotOffered; }
    ZelError CloseData() override { return Close(); }
    ZelError Reserved17() override { return ZelError::kNotOffered; }
    ZelError Reserved18() override { return ZelError::kNotOffered; }
    ZelError Reserved19() override { return ZelError::kNotOffered; }
    ZelError Reserved20() override { return ZelError::kNotOffered; }
};

class HandleControl final : public ZelInterface<HandleControl, IZelHandleControl, StreamData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError AttachMemory(int32_t capacity, ZelStreamMode kind, void* block, int32_t length,
                          int32_t increment) override {
        StreamData& stream = data();
        if (stream.isAttached) return ZelError::kAlreadyOpen;
        if (capacity < 0 || length < 0 || increment < 0 || kind < ZelStreamMode::kRead ||
            kind > ZelStreamMode::kWrite)
            return ZelError::kBadMode;
        // A capacity of 0 asks for a growable block. It starts with the given length or, if there
        // is no data yet, with the increment: 0, 0 and 4096 give 4096 cleared bytes and a length
        // of 0.
        const bool isGrowable = capacity == 0;
        if (isGrowable) capacity = length > 0 ? length : increment;
        stream.block = static_cast<uint8_t*>(block);
        // Resize clears everything from this capacity on, so it has to be the number of bytes the
        // caller brought. A block of 100 enlarged to 300 keeps its 100 and gets zeros behind them.
        stream.capacity = block == nullptr ? 0 : length;  // of what is there
        // A given block that is large enough is taken over as it is. Otherwise realloc may move
        // it, and the caller's old pointer is no longer valid after success. Either way it must
        // come from malloc.
        if ((block == nullptr || capacity > length) && !Resize(stream, std::max(capacity, length))) {
            stream.Forget();  // the block stays the caller's
            return ZelError::kNoMemory;
        }
        stream.isAttached = true;
        stream.isGrowable = isGrowable;
        stream.kind = kind;
        stream.length = length;
        stream.increment = increment;
        return ZelError::kOk;
    }

    ZelError DetachMemory(void** block, int32_t* length) override {
        StreamData& stream = data();
        *block = nullptr;
        *length = 0;
        // A record's bytes belong to the record and cannot be handed out as a block to free.
        if (!stream.isAttached || stream.record) return ZelError::kNotOpen;
        // Trims the spare room. The result can be ignored, as a failed realloc leaves the larger
        // block usable.
        if (stream.isGrowable) (void)Resize(stream, stream.length);
        *block = stream.block;
        *length = stream.length;
        // From here on the caller owns the block and has to free it; the stream can be attached
        // again.
        stream.Forget();
        return ZelError::kOk;
    }

    ZelError AttachRecord(void* recordRef) override {
        StreamData& stream = data();
        if (stream.isAttached) return ZelError::kAlreadyOpen;
        if (recordRef == nullptr) return ZelError::kBadMode;
        stream.record = LoadRecordByRef(*static_cast<RecordRef*>(recordRef));
        if (!stream.record) {
            // A missing record without an error from the store is reported as unreadable, apart
            // from real store failures and lack of memory. Nothing is attached in these cases, so
            // another attempt is possible.
            const ErrorCode reason = RecordStoreLastError();
            if (reason == ErrorCode::kOk) return ZelError::kRecordUnreadable;
            return reason == ErrorCode::kMemoryFull ? ZelError::kNoMemory : ZelError::kRecordFailure;
        }
        // Copied, because the destructor needs the id long after the caller's reference may be
        // gone.
        stream.reference = *static_cast<RecordRef*>(recordRef);
        stream.isAttached = true;
        // Together with Begin this admits reading only, which matters because WriteAt copies to
        // block, and that is null here.
        stream.kind = ZelStreamMode::kRead;
        stream.length = stream.capacity = static_cast<int32_t>(stream.record->bytes.size());
        return ZelError::kOk;
    }

    // The stream keeps ownership. The pointer holds only until the block grows or is detached, and
    // is null while nothing is attached.
    ZelError GetBlock(void** block) override {
        *block = data().bytes();
        return ZelError::kOk;
    }
    ZelError Reserved7() override { return ZelError::kOk; }
    ZelError DeleteRecordOnRelease() override {
        // Has an effect only after AttachRecord; called earlier, it leaves the flag false. The
        // deletion itself waits for the destructor.
        data().deletesRecord = static_cast<bool>(data().record);
        return ZelError::kOk;
    }
};

}  // namespace

ZelClass HandleStreamClass() {
    return ZelMakeClass<StreamData, HandleStream, DownloadTarget, HandleControl>(kZelHandleStream, 1);
}

}  // namespace player
