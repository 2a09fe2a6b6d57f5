/*
 * Runs the core containers through small cases with exact results, among them calls that must be
 * refused and stored forms that are cut short or damaged. DynArray, IdSet and LongArray count
 * positions from one, so their 0 can mean "not found" or "refused"; ReplaceInBlock, GrowBuf and
 * PtrArray work with offsets or slots that count from zero. A test builds its containers afresh,
 * but the ids of DmList records come from one counter shared by all lists. Within a test the steps
 * build on each other, so a changed line shifts the numbers expected further down.
 */
#include <gtest/gtest.h>

#include "player/core/dm_list.h"
#include "player/core/dyn_array.h"
#include "player/core/grow_buf.h"
#include "player/core/id_set.h"
#include "player/core/ptr_array.h"
#include "player/core/replace_in_block.h"

namespace player {
namespace {

struct Pair {
    uint16_t key;
    char value;
};
int ByKey(const Pair& a, const Pair& b) { return CompareKey16(a.key, b.key); }

std::string Values(const DynArray<Pair>& array) {
    std::string values;
    for (const Pair& pair : array.elements()) values.push_back(pair.value);
    return values;
}

TEST(MemBlockTest, ARunIsReplacedAndWhatFollowsMoves) {
    MemBlockPtr block(Bytes{1, 2, 3, 4});
    // The result is the offset just behind the new bytes: they start at 1 and are two, so 3.
    EXPECT_EQ(ReplaceInBlock(block, 1, 1, {7, 8}), 3u);
    EXPECT_EQ(block.bytes(), (Bytes{1, 7, 8, 3, 4}));
    // The last argument says how much of the block is content. With 3, only 1, 7, 8 count: 7 and 8
    // move up over the old 3, the 4 stays where it is, and the byte gained at the end is zero.
    EXPECT_EQ(ReplaceInBlock(block, 0, 1, {5, 6}, 3), 2u);
    EXPECT_EQ(block.bytes(), (Bytes{5, 6, 7, 8, 4, 0}));
    // A count that passes the end is cut to what is there, so everything from offset 2 gives way
    // to the 9.
    EXPECT_EQ(ReplaceInBlock(block, 2, 100, {9}), 3u);
    // An offset behind the end and a result above the size limit are both refused, and the block
    // stays as it was.
    EXPECT_FALSE(ReplaceInBlock(block, 4, 0, {1}));
    EXPECT_FALSE(ReplaceInBlock(block, 0, 0, Bytes(kMemResizeLimit)));
    EXPECT_EQ(block.bytes(), (Bytes{5, 6, 9}));
}

TEST(DynArray, SortedInsertionExchangesAnEqualElement) {
    DynArray<Pair> array;
    // These are the places at the moment of insertion: 10 goes in ahead of 20 and 30, and 15 then
    // between 10 and 20.
    size_t expectedIndex[] = {1, 2, 1, 2};
    Pair pairs[] = {{20, 'c'}, {30, 'd'}, {10, 'a'}, {15, 'b'}};
    for (size_t i = 0; i < 4; ++i) EXPECT_EQ(array.InsertSorted(pairs[i], ByKey), expectedIndex[i]);
    EXPECT_EQ(Values(array), "abcd");

    Pair again{15, 'B'};
    // An equal key adds no element. The stored one and the argument change places, so the caller
    // gets the old 'b' back.
    EXPECT_EQ(array.InsertSorted(again, ByKey), 2u);
    EXPECT_EQ(again.value, 'b');
    // A function given for the equal case replaces the exchange. This one does nothing, so the 'B'
    // stays in the array.
    auto keep = [](Pair&, Pair&) {};
    EXPECT_EQ(array.InsertSorted(again, ByKey, keep), 2u);
    EXPECT_EQ(Values(array), "aBcd");

    EXPECT_EQ(array.FindSorted(Pair{30, 0}, ByKey), 4u);
    EXPECT_EQ(array.FindSorted(Pair{25, 0}, ByKey), 0u);
    // For a missing key FindSorted gives 0, but FindSortedPos gives the place it would take: 25
    // belongs where 30 stands, at 4, and 99 one past the four elements.
    EXPECT_EQ(array.FindSortedPos(Pair{25, 0}, ByKey), 4u);
    EXPECT_EQ(array.FindSortedPos(Pair{99, 0}, ByKey), 5u);
    EXPECT_EQ(array.RemoveSorted(Pair{10, 0}, ByKey)->value, 'a');
    EXPECT_FALSE(array.RemoveSorted(Pair{10, 0}, ByKey));
    EXPECT_EQ(Values(array), "Bcd");
}

TEST(DynArray, PositionsCountFromOne) {
    DynArray<int> array;
    EXPECT_EQ(array.Append(10), 1u);
    EXPECT_TRUE(array.InsertAt(6, 30));  // above the count: at the end
    EXPECT_TRUE(array.InsertAt(2, 20));
    EXPECT_FALSE(array.InsertAt(0, 1));
    EXPECT_EQ(array.At(0), nullptr);
    EXPECT_EQ(*array.At(2), 20);
    EXPECT_EQ(array.At(4), nullptr);
    // The walk ends at the first false and returns that position: 10 lets it go on, 20 stops it at
    // 2.
    EXPECT_EQ(array.ForEach([](int value) { return value < 20; }), 2u);
    EXPECT_EQ(array.Find([](int value) { return value == 30; }), 3u);
    EXPECT_FALSE(array.RemoveAt(4));
    EXPECT_TRUE(array.RemoveAt(1));
    EXPECT_EQ(array.Count(), 2u);

    array.AppendN(2, 7);
    // InsertN takes the position first, then the number, and fills with zeros; AppendN takes the
    // number, then the value.
    EXPECT_TRUE(array.InsertN(2, 3));
    EXPECT_FALSE(array.InsertN(0, 1));
    EXPECT_TRUE(std::ranges::equal(array.elements(), std::array{20, 0, 0, 0, 30, 7, 7}));
}

TEST(DynArray, WordKeysWrap) {
    // The 16-bit difference decides, not the size of the keys: 1 - 0x8002 wraps to 0x7FFF, which
    // is positive, so 1 sorts behind 0x8002. The 32-bit comparison below is a plain unsigned one.
    EXPECT_GT(CompareKey16(1, 0x8002), 0);
    EXPECT_LT(CompareKey48({1, 2, 3}, {1, 3, 0}), 0);
    EXPECT_EQ(CompareKey32(0x80000000, 1), 1);
}

TEST(DynArray, StoredElementsLieAStrideApart) {
    auto decode = [](std::span<const uint8_t> bytes) {
        return Pair{LoadU16(&bytes[0]), static_cast<char>(bytes[2])};
    };
    auto encode = [](const Pair& pair, std::span<uint8_t> bytes) {
        StoreU16(&bytes[0], pair.key);
        bytes[2] = static_cast<uint8_t>(pair.value);
    };
    // An element of 3 bytes is stored in 4, so the second key starts at offset 4, behind a filler
    // byte that is written as zero.
    const Bytes stored = {1, 0, 'a', 0, 2, 0, 'b', 0};
    // Eight bytes hold two elements of 4, so the count is cut from 5000 to 2.
    DynArray<Pair> array = DynArrayAttach<Pair>(stored, 5000, 3, decode);  // a count from a damaged record
    EXPECT_EQ(Values(array), "ab");
    EXPECT_EQ(DynArrayDetach(array, 3, encode), stored);
}

// A record that can hold further records in members, for searches in depth. The counter goes up
// when an item is made and down when it is destroyed, which shows when a removed record is really
// freed.
struct Item {
    explicit Item(std::string given, int* alive = nullptr) : name(std::move(given)), alive_(alive) {
        if (alive_) ++*alive_;
    }
    ~Item() {
        if (alive_) --*alive_;
    }
    uint32_t id = 0;
    std::string name;
    DmList<Item> members;

 private:
    // Not owned and may be null. The integer has to outlive the item, so a test declares it ahead
    // of the list.
    int* alive_;
};

std::string Names(DmList<Item>& list) {
    std::string names;
    for (Item& item : list.Forwards()) names += item.name;
    return names;
}

TEST(DmList, OrderAndIds) {
    DmListSetNextId(500);
    DmList<Item> list;
    EXPECT_EQ(list.First(), nullptr);
    EXPECT_EQ(list.Append(std::make_unique<Item>("a")), 500u);
    // Insert puts the new record ahead of the one with the given id, hence "bac".
    EXPECT_EQ(list.Insert(500, std::make_unique<Item>("b")), 501u);
    EXPECT_EQ(list.Insert(77, std::make_unique<Item>("c")), 502u);  // no such record: at the end
    EXPECT_EQ(DmListNextId(), 503u);
    EXPECT_EQ(Names(list), "bac");
    std::string backwards;
    for (Item& item : list.Backwards()) backwards += item.name;
    EXPECT_EQ(backwards, "cab");
    EXPECT_EQ(list.Last()->name, "c");

    // The inner list draws on the same counter. Find looks only at the list's own records, while
    // FindDeep also goes into the lists its function returns.
    uint32_t inner = list.Find(500)->members.Append(std::make_unique<Item>("d"));
    EXPECT_EQ(list.Find(inner), nullptr);
    auto members = [](Item& item) { return &item.members; };
    EXPECT_EQ(list.FindDeep(inner, members)->name, "d");
}

TEST(DmList, WalksSurviveChanges) {
    int alive = 0;
    DmList<Item> list;
    uint32_t ids[4];
    for (int i = 0; i < 4; ++i)
        ids[i] = list.Append(std::make_unique<Item>(std::string(1, char('a' + i)), &alive));
    std::string seen;
    for (Item& item : list.Forwards()) {
        seen += item.name;
        if (item.name != "b") continue;
        EXPECT_TRUE(list.Remove(ids[1]));  // itself, and the next one
        EXPECT_TRUE(list.Remove(ids[2]));
        EXPECT_FALSE(list.Remove(ids[2]));
        list.Insert(ids[3], std::make_unique<Item>("n", &alive));
        EXPECT_EQ(Names(list), "and");  // a walk within the walk passes over what is gone
        // Four records and the new one make 5: b and c have left the list but are kept while the
        // outer walk stands on them, so item can still be read.
        EXPECT_EQ(alive, 5);
        EXPECT_EQ(item.name, "b");
    }
    // From the removed b the walk goes past c, which is gone too, and reaches n, inserted ahead of
    // d. With the walk over, b and c are freed and three remain.
    EXPECT_EQ(seen, "abnd");
    EXPECT_EQ(alive, 3);
    EXPECT_EQ(list.Count(), 3u);
    for (Item& item : list.Backwards()) {
        // Clearing the list in mid-walk ends the walk at n, and nothing is left alive after it.
        if (item.name == "n") list.Clear();
    }
    EXPECT_EQ(alive, 0);
    EXPECT_TRUE(list.empty());
}

TEST(DmList, StoredRecordsStayInTheirSegments) {
    std::vector<Bytes> records;
    // Sizes run from 13 to 102 bytes, enough in total to pass the first 65536, so the segment rule
    // below is put to work.
    for (size_t i = 0; i < 3000; ++i) records.push_back(Bytes(13 + i % 90, static_cast<uint8_t>(i)));
    std::optional<Bytes> stored = WriteDmList(records);
    ASSERT_TRUE(stored);
    auto read = ReadDmList(*stored);
    ASSERT_EQ(read.size(), records.size());
    for (size_t i = 0; i < read.size(); ++i) {
        // Odd sizes are rounded up, 13 to 14, and the first word of a stored record holds the
        // rounded size.
        ASSERT_EQ(read[i].size(), (records[i].size() + 1) / 2 * 2);
        ASSERT_EQ(LoadU16(read[i].data()), read[i].size());
        ASSERT_EQ(read[i][12], records[i][12]);
        size_t start = static_cast<size_t>(read[i].data() - stored->data());
        // The size is repeated in the two bytes behind the record. From its first byte to the last
        // of these, a record may not cross a multiple of 65536.
        ASSERT_EQ(start / 65536, (start + read[i].size() + 1) / 65536);
    }
    EXPECT_FALSE(WriteDmList(std::vector<Bytes>{Bytes(0x8000)}));

    Bytes small = *WriteDmList(std::vector<Bytes>{Bytes(13, 1), Bytes(6, 2)});
    EXPECT_EQ(LoadU16(&small[16]), 14);  // the size again, behind the first record
    // The first record fills bytes 2 to 15 and its repeated size 16 and 17, so it is whole from 18
    // bytes on. The second starts at 18 with 6 bytes and is whole at 26. A shorter list must not
    // yield more than that.
    for (size_t size = 0; size < small.size(); ++size) {
        EXPECT_LE(ReadDmList(std::span(small).first(size)).size(), size >= 26 ? 2u : size >= 18 ? 1u : 0u);
    }
}

TEST(IdSet, SetsAndPositions) {
    IdSet set;
    for (uint16_t id : {5, 3, 9}) EXPECT_TRUE(set.Add(id));
    // Adding an id that is already there succeeds and changes nothing.
    EXPECT_TRUE(set.Add(5));
    EXPECT_EQ(set.Count(), 3u);
    // Here the id comes first and the position second: position 0 is refused, and 8, past the
    // three ids, puts the 1 at the end.
    EXPECT_FALSE(set.InsertAt(1, 0));
    EXPECT_TRUE(set.InsertAt(1, 8));
    EXPECT_EQ(set.Get(4), 1);
    EXPECT_EQ(set.Get(0), 0);
    // Positions count from the front in both directions, so a backwards walk that stops at once
    // gives 4.
    EXPECT_EQ(set.ForEach(WalkDirection::kBackwards, [](uint16_t) { return false; }), 4u);
    EXPECT_EQ(set.ForEach(WalkDirection::kForwards, [](uint16_t id) { return id != 3; }), 2u);
    set.Sort(IdSetCompare);
    EXPECT_TRUE(set.AddSorted(4, IdSetCompare));
    EXPECT_EQ(set.FindSorted(4, IdSetCompare), 3u);
    EXPECT_EQ(set.FindSorted(6, IdSetCompare), 0u);
    IdSet others;
    for (uint16_t id : {1, 4, 7}) EXPECT_TRUE(others.Add(id));
    set.RemoveAll(others);
    EXPECT_EQ(std::vector<uint16_t>(set.values().begin(), set.values().end()),
              (std::vector<uint16_t>{3, 5, 9}));
}

TEST(IdSet, StoredForms) {
    IdSet ids;
    // A count word and 63 ids of two bytes fill 128 bytes exactly; the 64th id needs 130, and the
    // stored form goes up to 256.
    for (uint16_t id = 1; id <= 63; ++id) EXPECT_TRUE(ids.Add(id));
    EXPECT_EQ(ids.Stored().size(), 128u);
    EXPECT_TRUE(ids.Add(64));
    Bytes stored = ids.Stored();
    EXPECT_EQ(stored.size(), 256u);
    EXPECT_EQ(IdSet(stored).Count(), 64u);
    // Of 11 bytes, 2 are the count and 9 are left, which hold four whole ids.
    EXPECT_EQ(IdSet(std::span(stored).first(11)).Count(), 4u);  // the count passes the block

    LongArray array;
    // Setting position 5 of an empty array makes it five long, with zeros in the gap. Its value is
    // stored at byte 20.
    EXPECT_TRUE(array.Set(5, 0x12345678));
    EXPECT_EQ(array.Count(), 5u);
    EXPECT_EQ(array.Get(4), 0u);
    EXPECT_EQ(LoadU32(&array.Stored()[20]), 0x12345678u);
    EXPECT_EQ(LongArray(array.Stored()).Get(5), 0x12345678u);
    EXPECT_FALSE(array.Set(16352, 1));
    EXPECT_FALSE(array.Set(0, 1));
}

TEST(GrowBuf, TextsByOffset) {
    GrowBuf buffer;
    // Offsets include a header of 8 bytes, and so does the length: 8 and "abc" with its ending
    // zero make 12. An offset inside the header or at the end reads as an empty text.
    EXPECT_EQ(buffer.AppendString("abc"), 8u);
    EXPECT_EQ(buffer.Length(), 12u);
    uint32_t second = buffer.AppendString("de");
    EXPECT_EQ(buffer.ReadString(second), "de");
    EXPECT_EQ(buffer.ReadString(9), "bc");
    EXPECT_EQ(buffer.ReadString(7), "");
    EXPECT_EQ(buffer.ReadString(buffer.Length()), "");

    // Three bytes shrink to one, so "de" moves down from 12 to 10.
    EXPECT_EQ(buffer.Replace(8, 3, 1), 8u);
    EXPECT_EQ(buffer.ReadString(10), "de");
    EXPECT_EQ(buffer.Replace(0, 0, 40000), 13u);  // appends, however much
    EXPECT_EQ(buffer.Length(), 40013u);
    EXPECT_EQ(buffer.Replace(40010, 10, 0), 0u);  // passes the end

    Bytes stored = buffer.Detach();
    EXPECT_EQ(buffer.Length(), 8u);
    stored.resize(50000);  // spare room of a stored block
    std::optional<GrowBuf> attached = GrowBuf::Attach(stored);
    ASSERT_TRUE(attached);
    EXPECT_EQ(attached->Length(), 40013u);
    // The word at offset 4 is the used length with the header counted in: 7 is less than the
    // header alone, and 50001 is more than the block has.
    for (uint32_t used : {7u, 50001u}) {
        StoreU32(&stored[4], used);
        EXPECT_FALSE(GrowBuf::Attach(stored));
    }
}

TEST(PtrArray, LastSlotGoes) {
    PtrArray<int> array;
    // Setting slot 2 makes the array three long with two empty slots ahead. Deleting it takes off
    // just that one slot, so the empty ones still count.
    array.Set(2, std::make_unique<int>(7));
    EXPECT_EQ(array.Count(), 3u);
    EXPECT_EQ(array.DeleteAt(0), ErrorCode::kInvalidArgument);
    EXPECT_EQ(array.DeleteAt(9), ErrorCode::kInvalidArgument);
    EXPECT_EQ(array.DeleteAt(2), ErrorCode::kOk);
    EXPECT_EQ(array.Count(), 2u);
    EXPECT_EQ(array.Get(2), nullptr);
}

}  // namespace
}  // namespace player
