/*
 * Checks how records are kept in a file, from ranges of bytes up to the store of open files. A
 * typical file test keeps a MemoryFile as its disk, writes through a RecordFile, then opens
 * another one on the same disk to see what really arrived. SharedFile reports a failure for one
 * chosen change, and PowerCutFile builds on it to play out lost writes. Free space, packing and
 * the global stores have tests of their own. Those stores share one cache, so their fixture closes
 * and resets everything after each test.
 */
#include "player/store/records/record_file.h"

#include <gmock/gmock.h>

#include <random>

#include "player/core/str.h"
#include "player/store/records/packing.h"
#include "player/store/records/record_store.h"
#include "tests/store/test_pieces.h"

namespace player {
namespace {

using testing::ElementsAre;

constexpr RecordFileOptions kLearner = {.type = kLearnerFile, .writable = true, .allowNew = true};

Bytes Text(std::string_view text) { return {text.begin(), text.end()}; }

// Each byte is one of seven values, 0, 30 and so on up to 180, so longer results repeat enough for
// packing to gain something.
Bytes RandomBytes(std::mt19937& random, size_t size) {
    Bytes bytes(size);
    for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(random() % 7 * 30);
    return bytes;
}

// A file that the test can look into while a RecordFile owns it. One change, counted from 1, may be reported as failed
// although it was made.
class SharedFile : public ByteFile {
 public:
    explicit SharedFile(std::shared_ptr<MemoryFile> file, int failing = 0)
        : file_(std::move(file)), failing_(failing) {}
    platform::Result<size_t, ErrorCode> ReadAt(uint64_t position, std::span<uint8_t> into) const override {
        return file_->ReadAt(position, into);
    }
    ErrorCode WriteAt(uint64_t position, std::span<const uint8_t> bytes) override {
        return Made(file_->WriteAt(position, bytes));
    }
    uint64_t size() const override { return file_->size(); }
    ErrorCode SetSize(uint64_t size) override { return Made(file_->SetSize(size)); }
    ErrorCode Commit() override { return Made(file_->Commit()); }

 private:
    // The real change is made before this runs, because it is the argument. With failing_ at 2 the
    // first change counts down to 1 and keeps its own result, the second reaches 0 and returns
    // kDiskFull, and later ones go negative. Starting at 0 gives -1 at once, so nothing is
    // reported. Writes, size changes and commits share the count; reads do not.
    ErrorCode Made(ErrorCode error) { return --failing_ == 0 ? ErrorCode::kDiskFull : error; }

    std::shared_ptr<MemoryFile> file_;
    int failing_;
};

std::unique_ptr<RecordFile> OpenLearner(const std::shared_ptr<MemoryFile>& file, int failing = 0) {
    auto opened = RecordFile::Open(std::make_unique<SharedFile>(file, failing), kLearner);
    EXPECT_TRUE(opened) << Number(opened.error());
    return opened ? std::move(*opened) : nullptr;
}

// A missing record yields "<missing>" and not empty bytes, so it cannot pass for a record of
// length 0. Being missing is not an error either: error must still be kOk.
Bytes ContentOf(RecordFile& file, uint16_t number) {
    ErrorCode error = ErrorCode::kOk;
    Bytes content = file.LoadCopy(number, error).value_or(Text("<missing>"));
    EXPECT_EQ(error, ErrorCode::kOk);
    return content;
}

TEST(RecordFileTest, KeepsWhatWasFlushedAndNothingElse) {
    auto disk = std::make_shared<MemoryFile>();
    auto file = OpenLearner(disk);
    EXPECT_EQ(file->Flush(), ErrorCode::kOk);
    EXPECT_EQ(disk->size(), 32 + 74);  // an empty record file

    EXPECT_EQ(file->Store(1, 2, Text("one")), ErrorCode::kOk);
    EXPECT_EQ(file->Store(7, 25, Bytes(5000)), ErrorCode::kOk);
    EXPECT_EQ(file->Store(9, 45, {}), ErrorCode::kOk);
    EXPECT_EQ(file->Flush(), ErrorCode::kOk);
    EXPECT_EQ(file->Store(1, 2, Text("changed")), ErrorCode::kOk);
    EXPECT_EQ(file->Delete(7), ErrorCode::kOk);
    file = OpenLearner(disk);
    EXPECT_THAT(file->numbers(), ElementsAre(1, 7, 9));
    EXPECT_EQ(ContentOf(*file, 1), Text("one"));
    EXPECT_EQ(ContentOf(*file, 7), Bytes(5000));
    EXPECT_EQ(ContentOf(*file, 9), Bytes());
    EXPECT_EQ(file->Find(7)->packMethod, kZlibStream);
    EXPECT_EQ(file->Find(7)->type, 25);
    EXPECT_EQ(file->FreeNumber(), 2);

    // Files that are only read must be there.
    EXPECT_EQ(RecordFile::Open(std::make_unique<MemoryFile>(), {}).error(), ErrorCode::kRecordDamaged);
}

TEST(RecordFileTest, ASaveThatFailsAnywhereLeavesOneOfTheTwo) {
    ErrorCode saved = ErrorCode::kDiskFull;
    // Each pass lets a later change report failure, until the save makes fewer changes than
    // failing and returns kOk. That pass ends the loop, so the number of changes in a save need
    // not be known here.
    for (int failing = 1; saved != ErrorCode::kOk; ++failing) {
        auto disk = std::make_shared<MemoryFile>();
        auto file = OpenLearner(disk);
        // The first save runs on a file opened without a failure; the reopening at the end of the
        // pass arms the failure for the second.
        for (const char* save : {"old", "new and longer"}) {
            EXPECT_EQ(file->Store(1, 2, Text(save)), ErrorCode::kOk);
            EXPECT_EQ(file->Store(2, 2, Text(save)), ErrorCode::kOk);
            saved = file->Flush();
            file = nullptr;
            file = OpenLearner(disk, failing);
            ASSERT_TRUE(file) << failing;
        }
        const Bytes content = ContentOf(*file, 1);
        // A change is made even when it is reported as failed, so a failed save may leave either
        // text, but a successful one must leave the new text.
        EXPECT_TRUE(content == Text("new and longer") || (content == Text("old") && saved != ErrorCode::kOk));
        EXPECT_EQ(ContentOf(*file, 2), content) << failing;
    }
}

TEST(RecordFileTest, RandomWorkReadsBackAndNeverOverlaps) {
    std::mt19937 random(1);
    auto disk = std::make_shared<MemoryFile>();
    auto file = OpenLearner(disk);
    std::map<uint16_t, Bytes> expected;
    for (int round = 0; round < 60; ++round) {
        for (int i = 0; i < 20; ++i) {
            auto number = static_cast<uint16_t>(1 + random() % 30);
            if (random() % 3 == 0) {
                EXPECT_EQ(file->Delete(number), ErrorCode::kOk);
                expected.erase(number);
            } else {
                expected[number] = RandomBytes(random, random() % 2000);
                EXPECT_EQ(file->Store(number, static_cast<int16_t>(random() % 60), expected[number]),
                          ErrorCode::kOk);
            }
        }
        EXPECT_EQ(round % 10 == 9 ? file->Compact() : file->Flush(), ErrorCode::kOk);
        if (round % 10 == 9) {
            EXPECT_EQ(file->freeExtents().total(), 0U);
        }
        std::vector<Extent> used{{file->header().tablePosition, file->header().tableSize}};
        for (uint16_t number : file->numbers()) {
            used.push_back({file->Find(number)->position, file->Find(number)->storedSize});
        }
        std::ranges::sort(used, {}, &Extent::position);
        for (size_t i = 1; i < used.size(); ++i) {
            EXPECT_TRUE(used[i].size == 0 || used[i].position >= used[i - 1].end());
        }
        // Rounds 0, 4, 8 and so on continue from what the disk holds, the others from the state in
        // memory, so both are checked.
        if (round % 4 == 0) file = OpenLearner(disk);
        ASSERT_EQ(file->numbers().size(), expected.size());
        for (const auto& [number, bytes] : expected) EXPECT_EQ(ContentOf(*file, number), bytes);
    }
    // At most 30 records of at most 1999 bytes are alive, 59970 bytes before packing, while about
    // 800 stores pass through. A file that only grew would run past this bound.
    EXPECT_LT(disk->size(), 100000U);  // space is used again
}

// What a machine that loses its power leaves behind: of the writes since the last commit, any may be missing.
class PowerCutFile : public SharedFile {
 public:
    struct Write {
        uint64_t position;
        Bytes bytes;
    };
    // Must outlive the PowerCutFile, which holds it by reference. beforeWrite must be set before
    // the first write, since calling an empty std::function throws.
    struct State {
        std::shared_ptr<MemoryFile> disk = std::make_shared<MemoryFile>();  // what is surely there
        std::vector<Write> unsafe;
        std::shared_ptr<MemoryFile> seen = std::make_shared<MemoryFile>();  // what the player reads back
        std::function<void()> beforeWrite;
    };
    explicit PowerCutFile(State& state) : SharedFile(state.seen), state_(state) {}

    ErrorCode WriteAt(uint64_t position, std::span<const uint8_t> bytes) override {
        // The write is listed before the hook runs, so the one in progress may be lost or kept
        // like the others.
        state_.unsafe.push_back({position, {bytes.begin(), bytes.end()}});
        state_.beforeWrite();
        return SharedFile::WriteAt(position, bytes);
    }
    // Applies the pending writes in the order they were made, so that where two overlap the later
    // one wins. Until then disk holds none of them, although seen already does.
    ErrorCode Commit() override {
        for (const Write& write : state_.unsafe)
            EXPECT_EQ(state_.disk->WriteAt(write.position, write.bytes), ErrorCode::kOk);
        state_.unsafe.clear();
        return ErrorCode::kOk;
    }

 private:
    State& state_;
};

TEST(RecordFileTest, APowerCutLeavesTheLastSaveOrTheNext) {
    std::mt19937 random(2);
    PowerCutFile::State state;
    int saved = 0;
    int checked = 0;
    // The contents follow from the generation alone, through a generator seeded with it, so the
    // same call can later rebuild what a save held. The first byte is the generation itself, which
    // fits because it stops at 40.
    auto save = [](RecordFile& file, int generation) {
        std::mt19937 content(static_cast<unsigned>(generation));
        for (uint16_t number = 1; number < 8; ++number) {
            Bytes bytes = RandomBytes(content, content() % 400);
            bytes.insert(bytes.begin(), static_cast<uint8_t>(generation));
            EXPECT_EQ(file.Store(number, 25, std::move(bytes)), ErrorCode::kOk);
        }
    };
    // Plays a power cut at each write: it starts from the committed bytes, leaves out about half
    // of the pending writes, and opens the result as a player would after a restart.
    state.beforeWrite = [&] {
        auto left = std::make_shared<MemoryFile>(*state.disk);
        for (const auto& write : state.unsafe) {
            if (random() % 2 == 0) continue;
            EXPECT_EQ(left->WriteAt(write.position, write.bytes), ErrorCode::kOk);
        }
        auto file = OpenLearner(left);
        ASSERT_TRUE(file);
        ++checked;
        if (file->numbers().empty()) {
            EXPECT_EQ(saved, 0);
            return;
        }
        int generation = ContentOf(*file, 1)[0];
        // saved counts the completed saves, so during the fifth save it is 4, and the file may
        // hold generation 4 or 5.
        EXPECT_TRUE(generation == saved || generation == saved + 1) << generation << " after " << saved;
        // Filling a file in memory with the same lambda gives the contents to compare with, so a
        // mix of two generations is found out.
        auto expected = RecordFile::Open(nullptr, kLearner);
        save(**expected, generation);
        for (uint16_t number = 1; number < 8; ++number) {
            EXPECT_EQ(ContentOf(*file, number), ContentOf(**expected, number));
        }
    };
    auto file = RecordFile::Open(std::make_unique<PowerCutFile>(state), kLearner);
    ASSERT_TRUE(file);
    for (; saved < 40; ++saved) {
        save(**file, saved + 1);
        ASSERT_EQ(saved % 8 == 7 ? (*file)->Compact() : (*file)->Flush(), ErrorCode::kOk);
    }
    // Makes sure that the hook really ran: 40 saves must give more than 300 writes, over seven
    // each on average.
    EXPECT_GT(checked, 300);
}

TEST(RecordFileTest, DamagedHeadersGetTheirCodes) {
    struct Case {
        const char* what;
        std::function<void(Bytes&)> damage;
        uint16_t code;
    };
    auto put = [](size_t at, std::string_view bytes) {
        return
            [at, bytes](Bytes& file) { std::ranges::copy(bytes, file.begin() + static_cast<ptrdiff_t>(at)); };
    };
    // The outer header takes 32 bytes, so the record file's version lies at 32, its record count
    // at 48 and its table position at 52, all little-endian. The four bytes put at 48 thus claim
    // 0x10000000 records. Literals that begin with a zero byte need an explicit length, as a
    // string_view made from a plain pointer stops at the first zero.
    const Case kCases[] = {
        {"older", put(12, "\xF9"), 5001},
        {"newer", put(12, "\xF6"), 5009},
        {"newer record file", put(32, "\x07"), 5009},
        {"another type", put(0, "\x51\x43\x52\x53\xAE\xBC\xAD\xAC"), 5004},
        {"check word", put(4, std::string_view("\0", 1)), 5000},
        {"cut by a byte", [](Bytes& file) { file.pop_back(); }, 5000},
        {"the old cross-platform form", put(0, "Copyrigh"), 5013},
        {"cut in the header", [](Bytes& file) { file.resize(60); }, 5000},
        {"cut in the outer header", [](Bytes& file) { file.resize(10); }, 5000},
        {"more records than the table holds", put(48, std::string_view("\0\0\0\x10", 4)), 5000},
        {"table behind the end", put(52, "\xFF\xFF\xFF\xFF"), 5000},
    };
    for (const Case& damaged : kCases) {
        Bytes file = ReadCase("p0.q6r");
        damaged.damage(file);
        auto opened = RecordFile::Open(std::make_unique<MemoryFile>(std::move(file)), {.type = kPieceFile});
        EXPECT_EQ(Number(opened.error()), damaged.code) << damaged.what;
    }
    // A records file of the pieces' version is one of a newer player, and the other way round.
    Bytes learner = EncodeOuterHeader(kLearnerFile);
    learner[12] = 0xF7;
    EXPECT_EQ(CheckOuterHeader(MemoryFile(learner), 0, kLearnerFile), ErrorCode::kFileTooNew);
    Bytes piece = EncodeOuterHeader(kPieceFile);
    piece[12] = 0xF9;
    EXPECT_EQ(CheckOuterHeader(MemoryFile(piece), 0, kPieceFile), ErrorCode::kFileTooOld);
}

TEST(RecordFileTest, OneDamagedRecordFailsAlone) {
    for (uint32_t end : {0U, 0xFFFFFFFFU, 1581U}) {
        Bytes bytes = ReadCase("p0.q6r");
        StoreU32(&bytes[1654], end);  // where the last record ends
        auto file = RecordFile::Open(std::make_unique<MemoryFile>(std::move(bytes)), {.type = kPieceFile});
        ASSERT_TRUE(file);
        ErrorCode error = ErrorCode::kOk;
        EXPECT_FALSE((*file)->Load(5, error));
        EXPECT_EQ(error, ErrorCode::kRecordDamaged);
        // error still holds kRecordDamaged here, so the kOk expected below shows that Load sets it
        // anew. Record 6 is not in the file, which gives null without an error.
        EXPECT_TRUE((*file)->Load(4, error));
        EXPECT_FALSE((*file)->Load(6, error));
        EXPECT_EQ(error, ErrorCode::kOk);
        EXPECT_EQ((*file)->Store(4, 2, {}), ErrorCode::kPackagedTable);
    }
}

TEST(RecordFileTest, ReadsOlderTables) {
    // Versions 2 and 3 have their table right behind the data; version 2 counts positions from the outer header.
    for (uint32_t version : {2U, 3U, 4U}) {
        ByteWriter file;
        file.Raw(EncodeOuterHeader(kLearnerFile));
        file.Zeros(16);
        // An entry of version 2 is a 16-bit number, a position and a size, 2 + 4 + 4 = 10 bytes;
        // later ones have six more bytes after the number, 16 in all.
        uint32_t tableSize = version == 2 ? 10 : 16;
        // With "hello" at 106 the data ends at 111, and the file at 121 for version 2 or at 127
        // for the others. Only version 4 states the table's place, 111.
        for (uint32_t field :
             {version, 106 + 5 + tableSize, 5U, tableSize, 1U, version == 4 ? 111U : 0U, 0U, 0U}) {
            file.U32(field);
        }
        file.Zeros(kHeaderSize - 32);
        file.Text("hello");
        file.U16(3);
        if (version > 2) file.Zeros(6);
        file.U32(106);
        file.U32(5);
        auto disk = std::make_shared<MemoryFile>(file.Take());
        auto opened = OpenLearner(disk);
        EXPECT_EQ(ContentOf(*opened, 3), Text("hello"));
        EXPECT_EQ(opened->Store(4, 2, Text("new")), ErrorCode::kOk);
        EXPECT_EQ(opened->Flush(), ErrorCode::kOk);
        opened = OpenLearner(disk);
        EXPECT_EQ(opened->header().version, 6U);
        EXPECT_EQ(ContentOf(*opened, 3), Text("hello"));
    }
}

// A program that carries records behind its code names their place in its header, or behind its end.
TEST(RecordFileTest, SavesACopyBehindAProgram) {
    for (bool inHeader : {true, false}) {
        auto file = RecordFile::Open(nullptr, kLearner);  // records in memory only
        ASSERT_TRUE(file);
        EXPECT_EQ((*file)->Store(2, 2, Text("two")), ErrorCode::kOk);
        ErrorCode error = ErrorCode::kOk;
        // Held across SaveAs to show that the record still belongs to the file afterwards: its
        // change is stored and then flushed into the new copy.
        RecordPtr held = (*file)->Load(2, error);
        Bytes program(1000, 0x7F);
        // 0x5A4D is the "MZ" mark of a DOS or Windows program, and the field at 0x20 names byte
        // 1000, where the program ends and the records begin.
        if (inHeader) {
            StoreU16(program.data(), 0x5A4D);
            StoreU32(&program[0x20], 1000);
        }
        auto disk = std::make_shared<MemoryFile>(program);
        EXPECT_EQ((*file)->SaveAs(std::make_unique<SharedFile>(disk), true), ErrorCode::kOk);
        held->bytes = Text("changed");
        EXPECT_EQ(RecordFile::StoreChanged(*held), ErrorCode::kOk);
        EXPECT_EQ((*file)->Flush(), ErrorCode::kOk);
        // The trailer holds the position and then the mark. It is added after the last flush, so
        // that it stands at the very end of the file.
        if (!inHeader) {
            ByteWriter end;
            end.U64(1000);
            end.Text(kBoundPieceMark);
            EXPECT_EQ(disk->WriteAt(disk->size(), end.bytes()), ErrorCode::kOk);
        }
        auto again = OpenLearner(disk);
        // The program's 1000 bytes and the outer header's 32 come first.
        EXPECT_EQ(again->base(), 1032U);
        EXPECT_EQ(ContentOf(*again, 2), Text("changed"));
    }
}

TEST(RecordSpaceTest, FreeExtentsMergeAndServeTheSmallest) {
    FreeExtents free;
    free.Release({200, 50});
    free.Release({300, 50});
    // Fills the gap between the other two, so 200 to 350 becomes one extent of 150. Taking 100
    // from its front leaves 50 at 300.
    free.Release({250, 50});
    EXPECT_EQ(free.total(), 150U);
    EXPECT_EQ(free.Take(100), 200U);
    EXPECT_THAT(free.extents(), ElementsAre(testing::Field(&Extent::position, 300U)));
    free.Release({1000, 49});
    // Both the 50 bytes at 300 and the 49 at 1000 would do; the smaller is taken, which leaves 50
    // and so no room for 51.
    EXPECT_EQ(free.Take(49), 1000U);
    EXPECT_EQ(free.Take(51), std::nullopt);
    // Overlapping records of a damaged table leave no room that any of them claims.
    free = FreeExtents::Between(100, {{150, 100}, {160, 10}, {400, 10}});
    EXPECT_EQ(free.total(), 50U + 150U);

    NumberSet numbers;
    for (unsigned number = 0; number < 0x10000; ++number) numbers.Add(static_cast<uint16_t>(number));
    EXPECT_EQ(numbers.LowestFree(2), std::nullopt);
    numbers.Remove(5000);
    numbers.Remove(65535);
    EXPECT_EQ(numbers.LowestFree(2), 5000);
    EXPECT_EQ(numbers.LowestFree(5001), 65535);
}

TEST(PackingTest, PacksOnlyWhatGains) {
    EXPECT_FALSE(PackRecord(2, Bytes(11)));
    EXPECT_EQ(PackRecord(2, Bytes(12)).value_or(Bytes()).size(), 11U);
    EXPECT_EQ(PackRecord(2, Bytes(1000)), (Bytes{0x78, 0x9C, 0x63, 0x60, 0x18, 0x05, 0xA3, 0x60, 0x14, 0x0C,
                                                 0x77, 0x00, 0x00, 0x03, 0xE8, 0x00, 0x01}));
    // 1000 zeros would pack well, so here the type alone forbids it.
    for (int16_t type : {-1, 37, 43, 45, 49, 63}) EXPECT_FALSE(PackRecord(type, Bytes(1000))) << type;

    Bytes packed = *PackRecord(2, Bytes(1000));
    Bytes record;
    EXPECT_EQ(InflateRecord(packed, 1000, record), ErrorCode::kOk);
    EXPECT_EQ(record, Bytes(1000));
    Bytes large(3 << 20);
    for (size_t i = 0; i < large.size(); ++i) large[i] = static_cast<uint8_t>(i >> 12);
    EXPECT_EQ(InflateRecord(*PackRecord(2, large), static_cast<uint32_t>(large.size()), record),
              ErrorCode::kOk);
    EXPECT_TRUE(record == large);
    // The stated size must match exactly: one byte off either way or a huge claim fails, as do a
    // stream cut to 9 of its 17 bytes and one with an inverted byte.
    EXPECT_EQ(InflateRecord(packed, 999, record), ErrorCode::kRecordDamaged);
    EXPECT_EQ(InflateRecord(packed, 1001, record), ErrorCode::kRecordDamaged);
    EXPECT_EQ(InflateRecord(packed, 0x7FFFFFFF, record), ErrorCode::kRecordDamaged);
    EXPECT_EQ(InflateRecord(std::span(packed).first(9), 1000, record), ErrorCode::kRecordDamaged);
    packed[5] ^= 0xFF;
    EXPECT_EQ(InflateRecord(packed, 1000, record), ErrorCode::kRecordDamaged);
}

// --- The store of open files ---

class RecordStoreTest : public testing::Test {
 protected:
    static ErrorCode Open(uint16_t slot) {
        RecordStoreOpenParams params;
        params.slot = slot;
        params.type = kLearnerFile;
        params.writable = params.allowNew = true;
        params.bytes = std::make_unique<MemoryFile>();
        return OpenRecordStore(std::move(params));
    }
    // The stores and the cache are global, so without this the next test would find slot 3 in use
    // and the limit still at 0.
    ~RecordStoreTest() override {
        CloseAllRecordStores();
        GetRecordCache().SetLimit(RecordCache::kDefaultLimit);
    }
};

TEST_F(RecordStoreTest, SharesLoadedRecords) {
    EXPECT_EQ(Open(0), ErrorCode::kMemoryFull);
    EXPECT_EQ(Open(26), ErrorCode::kMemoryFull);
    EXPECT_EQ(Open(3), ErrorCode::kOk);
    EXPECT_EQ(Open(3), ErrorCode::kMemoryFull);  // in use
    for (uint16_t number : {1, 2, 3, 5})
        EXPECT_EQ(StoreRecord(MakeId(3, number), 2, Bytes(number)), ErrorCode::kOk);
    EXPECT_EQ(NewRecord(3, 2), MakeId(3, 4));

    RecordPtr first = LoadRecord(MakeId(3, 5));
    RecordPtr second = LoadRecord(MakeId(3, 5));
    EXPECT_EQ(first.get(), second.get());
    // Whoever still holds a record that was replaced keeps its old content.
    EXPECT_EQ(StoreRecord(MakeId(3, 5), kAnyRecordType, Bytes(50)), ErrorCode::kOk);
    EXPECT_EQ(first->bytes.size(), 5U);
    EXPECT_EQ(GetRecordSize(MakeId(3, 5)), 50U);
    EXPECT_EQ(GetRecordType(MakeId(3, 5)), 2);
    // first was replaced in the store, so writing it back must fail and not undo the newer 50
    // bytes.
    EXPECT_EQ(StoreRecord(first), ErrorCode::kRecordMissing);
    CloseRecordStore(3);
    EXPECT_EQ(second->bytes.size(), 5U);
    EXPECT_FALSE(LoadRecord(MakeId(3, 5)));
    EXPECT_EQ(RecordStoreLastError(), ErrorCode::kOk);

    // kNewRecordNumber asks for a number to be chosen, which is written back into wanted.id. In
    // the new, empty file that is 2; number 1 is passed over.
    RecordRef wanted{true, 52, MakeId(3, kNewRecordNumber)};
    EXPECT_EQ(Open(3), ErrorCode::kOk);
    EXPECT_EQ(StoreRecordByRef(wanted, Bytes(3)), ErrorCode::kOk);
    EXPECT_EQ(wanted.id, MakeId(3, 2));
}

TEST_F(RecordStoreTest, KeepsAFewUnusedRecords) {
    EXPECT_EQ(Open(3), ErrorCode::kOk);
    for (uint16_t number : {1, 2, 3})
        EXPECT_EQ(StoreRecord(MakeId(3, number), 2, Bytes(100)), ErrorCode::kOk);
    EXPECT_EQ(GetRecordCache().unusedBytes(), 0U);  // not yet in the file
    GetRecordCache().SetLimit(0);
    EXPECT_EQ(FlushRecordStore(3), ErrorCode::kOk);
    // Each pointer is dropped at once, and with the limit at 0 just the record used last stays,
    // 100 bytes of record 3. That is why record 1 can no longer be discarded below.
    for (uint16_t number : {1, 2, 3}) EXPECT_TRUE(LoadRecord(MakeId(3, number)));
    EXPECT_EQ(GetRecordCache().memoryInUse(), 100U);
    EXPECT_FALSE(DiscardRecord(MakeId(3, 1)));
    EXPECT_TRUE(DiscardRecord(MakeId(3, 3)));
    EXPECT_EQ(GetRecordCache().memoryInUse(), 0U);
    EXPECT_EQ(LoadRecordCopy(MakeId(3, 2)), Bytes(100));
    EXPECT_EQ(GetRecordCache().memoryInUse(), 0U);
}

}  // namespace
}  // namespace player
