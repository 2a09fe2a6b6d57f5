/*
 * Checks streams over memory and streams over stored records, both used through IZelStream. A
 * stream is first attached to its source through a second interface of the same object, then
 * opened in a mode, and only then read, written or moved. The tests compare the bytes, the counts
 * and the error at each limit: a full block, the end of the data, a wrong mode, a position out of
 * range. Record streams get their data from a store in memory that the second fixture opens and
 * closes.
 */
#include <cstring>

#include "player/store/records/record_items.h"
#include "player/store/records/record_store.h"
#include "tests/host/host_fixture.h"
#include "zel/stream.h"

using namespace player;

namespace {

class StreamTest : public HostTest {
 protected:
    StreamTest() { EXPECT_EQ(Start(), ZelError::kOk); }

    // An increment of 0 makes a block of fixed capacity, any other lets it grow. The returned
    // stream is the same object as control and keeps it alive after this function ends.
    ZelRef<IZelStream> MemoryStream(int32_t capacity, int32_t increment) {
        auto control = Create<IZelHandleControl>(kZelHandleStream);
        EXPECT_EQ(control->AttachMemory(capacity, ZelStreamMode::kReadWrite, nullptr, 0, increment),
                  ZelError::kOk);
        return ZelQuery<IZelStream>(*control);
    }
    // DetachMemory hands the block over to the caller, so it is copied and then freed here.
    std::string Detach(IZelStream& stream) {
        void* block = nullptr;
        int32_t length = 0;
        EXPECT_EQ(ZelQuery<IZelHandleControl>(stream)->DetachMemory(&block, &length), ZelError::kOk);
        std::string bytes(static_cast<const char*>(block), static_cast<size_t>(length));
        std::free(block);
        return bytes;
    }
};

TEST_F(StreamTest, AGrowingStreamTakesAllAndGivesExactlyThat) {
    const auto stream = MemoryStream(0, 1024);
    ASSERT_EQ(stream->Open(ZelStreamMode::kReadWrite, ZelStreamAccess::kSeekable), ZelError::kOk);
    std::string expected;
    // Single bytes, so that the growth by 1024 happens in the middle of a long row of writes. The
    // values start over at 256, and expected is built alongside.
    for (int i = 0; i < 3000; ++i) {
        const char byte = static_cast<char>(i);
        ASSERT_EQ(stream->Write(&byte, 1, nullptr), ZelError::kOk);
        expected.push_back(byte);
    }
    ASSERT_EQ(stream->SetPosition(4000), ZelError::kOk);  // the gap reads as zeros
    ASSERT_EQ(stream->Write("end", 3, nullptr), ZelError::kOk);
    // From 3000 to 4000 there are 1000 zeros, so 4003 bytes in all. Detach has to give that length
    // and not the larger size of the block.
    expected += std::string(1000, '\0') + "end";
    EXPECT_EQ(Detach(*stream), expected);
}

TEST_F(StreamTest, AFixedStreamTakesWhatFits) {
    const auto stream = MemoryStream(10, 0);
    int32_t done = 0;
    EXPECT_EQ(stream->Read(&done, 1, nullptr), ZelError::kNotOpen);
    ASSERT_EQ(stream->Open(ZelStreamMode::kReadWrite, ZelStreamAccess::kSeekable), ZelError::kOk);
    EXPECT_EQ(stream->Open(ZelStreamMode::kRead, ZelStreamAccess::kSeekable), ZelError::kAlreadyOpen);
    // A write that doesn't fit is not refused as a whole: 10 of the 12 bytes are taken and
    // counted, and the error comes with them.
    EXPECT_EQ(stream->Write("0123456789AB", 12, &done), ZelError::kStreamFull);
    EXPECT_EQ(done, 10);
    // A position behind the capacity is accepted. Writing there takes nothing and reading finds
    // the end; only a negative position is an error in itself.
    ASSERT_EQ(stream->SetPosition(50), ZelError::kOk);
    EXPECT_EQ(stream->Write("x", 1, &done), ZelError::kStreamFull);
    EXPECT_EQ(done, 0);
    char buffer[12] = {};
    EXPECT_EQ(stream->Read(buffer, 1, &done), ZelError::kEndOfData);
    EXPECT_EQ(stream->SetPosition(-1), ZelError::kBadPosition);
    EXPECT_EQ(stream->Read(buffer, -1, &done), ZelError::kBadMode);
    EXPECT_EQ(stream->Write(buffer, -1, &done), ZelError::kBadMode);
    // ReadAhead takes "789" and leaves the position at 7, so the Read after it gets the same three
    // bytes before the end.
    ASSERT_EQ(stream->SetPosition(7), ZelError::kOk);
    EXPECT_EQ(stream->ReadAhead(buffer, 3, &done), ZelError::kOk);
    EXPECT_EQ(stream->Read(buffer, 12, &done), ZelError::kEndOfData);
    EXPECT_STREQ(buffer, "789");
    ASSERT_EQ(stream->Close(), ZelError::kOk);
    ASSERT_EQ(stream->Open(ZelStreamMode::kRead, ZelStreamAccess::kSequential), ZelError::kOk);
    // A stream opened as sequential can't be moved, not even to the start where it already stands.
    EXPECT_EQ(stream->SetPosition(0), ZelError::kBadPosition);
    EXPECT_EQ(stream->Write("x", 1, nullptr), ZelError::kNotAllowed);
}

// The icon's records hold 100 and 50 bytes; byte n is n.
class RecordStreamTest : public StreamTest {
 protected:
    static constexpr uint16_t kSlot = 5;
    RecordStreamTest() {
        RecordStoreOpenParams inMemory;
        inMemory.slot = kSlot;
        inMemory.writable = inMemory.allowNew = true;
        EXPECT_EQ(OpenRecordStore(std::move(inMemory)), ErrorCode::kOk);
        // Entry 1 is filled before the loop, so the two data records become entries 2 and 3. The
        // stream over the list must give just their 150 bytes.
        list_.Set(1, MakeId(kSlot, 1));
        // Runs on from one record to the next: the second starts with 100 and ends with 149, which
        // still fits in a byte.
        uint8_t next = 0;
        for (const size_t size : {100, 50}) {
            Bytes bytes(size);
            for (uint8_t& byte : bytes) byte = next++;
            const RecordId id = NewRecord(kSlot, 9);
            EXPECT_EQ(StoreRecord(id, 9, std::move(bytes)), ErrorCode::kOk);
            list_.Set(list_.Count() + 1, NumberOf(id));
        }
    }
    // Frees the slot, which the next test's fixture opens again.
    ~RecordStreamTest() override { CloseRecordStore(kSlot); }
    IconRecordList list_;
};

TEST_F(RecordStreamTest, ReadsAcrossTheRecordsOfAnIcon) {
    const auto source = Create<IZelRecordSource>(kZelCallbackStream);
    const auto stream = ZelQuery<IZelStream>(*source);
    // There is no record list yet, so there is nothing to open.
    EXPECT_EQ(stream->Open(ZelStreamMode::kRead, ZelStreamAccess::kSeekable), ZelError::kInputOutput);
    ASSERT_EQ(source->SetRecordList(&list_), ZelError::kOk);
    EXPECT_EQ(stream->Open(ZelStreamMode::kWrite, ZelStreamAccess::kSeekable), ZelError::kNotAllowed);
    ASSERT_EQ(stream->Open(ZelStreamMode::kRead, ZelStreamAccess::kSeekable), ZelError::kOk);
    uint8_t buffer[150];
    const struct {
        int32_t count;
        int32_t done;
        ZelError expected;
    } kReads[] = {{120, 120, ZelError::kOk}, {40, 30, ZelError::kEndOfData}, {1, 0, ZelError::kEndOfData}};
    // Equal to the position in the stream, since byte n is n. The first read of 120 crosses from
    // one record into the other at 100; the second asks for 40 and gets the 30 that are left.
    uint8_t next = 0;
    for (const auto& read : kReads) {
        int32_t done = 0;
        EXPECT_EQ(stream->Read(buffer, read.count, &done), read.expected);
        ASSERT_EQ(done, read.done);
        for (int32_t i = 0; i < done; ++i) ASSERT_EQ(buffer[i], next++);
    }
    // Unlike a stream over memory, this one refuses a position behind its end of 150.
    EXPECT_EQ(stream->SetPosition(151), ZelError::kBadPosition);
    EXPECT_EQ(stream->SetPosition(-1), ZelError::kBadPosition);
    // The last byte of the first record. Reading two ahead has to fetch 99 and 100 from different
    // records, 199 together, and leave the position where it was.
    ASSERT_EQ(stream->SetPosition(99), ZelError::kOk);
    ASSERT_EQ(stream->ReadAhead(buffer, 2, nullptr), ZelError::kOk);
    EXPECT_EQ(buffer[0] + buffer[1], 199);
    int32_t position = 0;
    ASSERT_EQ(stream->GetPosition(&position), ZelError::kOk);
    EXPECT_EQ(position, 99);

    const auto control = ZelQuery<IZelStreamControl>(*stream);
    EXPECT_NE(control->IsDataReady(20480), 0);
    EXPECT_EQ(control->GetReadAhead(), 0);
    EXPECT_EQ(stream->Close(), ZelError::kOk);
    EXPECT_EQ(stream->Close(), ZelError::kNotOpen);
}

TEST_F(RecordStreamTest, ARecordMayBeReadAndDeletedAtTheEnd) {
    // Entry 3 is the record of 50 bytes, whose first byte is 100. The reference stands outside the
    // block below because its id is needed after the stream is gone.
    RecordRef reference{.valid = true, .type = kAnyRecordType, .id = MakeId(kSlot, list_.Get(3))};
    {
        // Control and stream are two references to one object, and both end with this block. Only
        // that release deletes the record, so its absence is checked after the closing brace.
        const auto control = Create<IZelHandleControl>(kZelHandleStream);
        ASSERT_EQ(control->AttachRecord(&reference), ZelError::kOk);
        ASSERT_EQ(control->DeleteRecordOnRelease(), ZelError::kOk);
        const auto stream = ZelQuery<IZelStream>(*control);
        EXPECT_EQ(stream->Open(ZelStreamMode::kReadWrite, ZelStreamAccess::kSeekable), ZelError::kNotAllowed);
        ASSERT_EQ(stream->Open(ZelStreamMode::kRead, ZelStreamAccess::kSeekable), ZelError::kOk);
        uint8_t first = 0;
        ASSERT_EQ(stream->Read(&first, 1, nullptr), ZelError::kOk);
        EXPECT_EQ(first, 100);
    }
    EXPECT_FALSE(IsRecordAvailable(reference.id));
}

}  // namespace
