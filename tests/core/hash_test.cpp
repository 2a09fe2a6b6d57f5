/*
 * Holds the name hashes, the index of names, the dictionary of keys and the checksum to exact
 * numbers and bytes, as a change in them would make stored data unreadable. Neither HashIndex nor
 * HashDict decides alone whether a key matches: the caller passes a function that says so for an
 * id or for the stored key bytes. Ids start at 1, since 0 means "not found". Both are also sent
 * through their stored forms and given damaged ones, which must be refused or at least not keep a
 * search running for ever.
 */
#include <gtest/gtest.h>

#include "player/core/checksum.h"
#include "player/core/hash_dict.h"
#include "player/core/hash_index.h"

namespace player {
namespace {

TEST(HashName, IsFixedToTheBit) {
    // S, C, O, R read from the low byte up give 0x524F4353, and E, 0x45, turns the low 0x53 into
    // 0x16 by exclusive or. Without case the same is done with the small letters.
    EXPECT_EQ(HashName("SCORE"), 0x524F4316u);
    EXPECT_EQ(HashNameNoCase("SCORE"), 0x726F6316u);
    EXPECT_EQ(HashNameNoCase("score"), 0x726F6316u);
    // A byte above 0x7F is widened with its sign, which fills the upper bytes with ones.
    EXPECT_EQ(HashName("\xC1"), 0xFFFFFFC1u);
}

TEST(HashIndex, SlotCounts) {
    struct Case {
        uint32_t names, slots;
    };
    // There are more slots than names, with 11 as the least; a result of 0 means the number of
    // names is too large for an index.
    for (Case c : {Case{0, 11}, {9, 11}, {10, 13}, {12, 17}, {100, 131}, {98304, 0}, {0xFFFFFFFF, 0}}) {
        EXPECT_EQ(HashIndex::SlotCount(c.names), c.slots) << c.names;
    }
    EXPECT_EQ(PrimeAtMost(131071), 131071u);
    // A prime comes back as it is, but 256 gives 257, one above the argument.
    EXPECT_EQ(PrimeAtMost(256), 257u);
}

TEST(HashIndex, FindsThroughItsStoredForm) {
    // The empty name at 0 keeps the ids in step with the vector, as id 0 is not used.
    std::vector<std::string> names(1);
    for (int i = 1; i <= 500; ++i) names.push_back("name" + std::to_string(i));
    auto is = [&](std::string_view name) {
        return [&names, name](uint16_t id) { return names[id] == name; };
    };
    HashIndex built = *HashIndex::Create(500);
    for (uint16_t id = 1; id <= 500; ++id) EXPECT_TRUE(built.Add(names[id], id));
    std::optional<HashIndex> index = HashIndex::Clone(built.Stored());
    ASSERT_TRUE(index);
    for (uint16_t id = 1; id <= 500; ++id) EXPECT_EQ(index->Find(names[id], is(names[id])), id);
    EXPECT_EQ(index->Find("absent", is("absent")), 0);
}

TEST(HashIndex, DamagedOrFullOnesEnd) {
    auto never = [](uint16_t) { return false; };
    EXPECT_FALSE(HashIndex::Clone(Bytes()));
    EXPECT_FALSE(HashIndex::Clone(Bytes(4)));
    EXPECT_FALSE(HashIndex::Clone(Bytes(200, 1)));  // no free slot
    // Two hundred bytes are 100 slots, of which only the last is free. As 100 is not a prime, a
    // search may step round without meeting that slot, and it must end all the same.
    Bytes notPrime(200, 1);
    notPrime[198] = notPrime[199] = 0;
    EXPECT_EQ(HashIndex::Clone(notPrime)->Find("x", never), 0);
    // An index for 5 names has 11 slots, and all of them can be filled. After that no free slot
    // stops a search, so Add and Find have to give up by themselves.
    HashIndex full = *HashIndex::Create(5);
    for (uint16_t id = 1; id <= 11; ++id) EXPECT_TRUE(full.Add("same", id));
    EXPECT_FALSE(full.Add("same", 12));
    EXPECT_EQ(full.Find("same", never), 0);
    EXPECT_EQ(HashIndex().Find("x", never), 0);
}

// Keys are numbers here, looked up by their value.
struct Numbers {
    // Keys of 4 bytes, with 512 entries to start with.
    HashDict dict{4, 512};
    static auto Is(uint32_t value) {
        return [value](std::span<const uint8_t> key) { return LoadU32(key.data()) == value; };
    }
    // The number is its own hash, so a test can choose the bucket: with 509 buckets, numbers that
    // are 509 apart share one.
    uint32_t Intern(uint32_t value) {
        uint8_t key[4];
        StoreU32(key, value);
        return dict.Intern(value, key, Is(value));
    }
    uint32_t Find(uint32_t value) const { return dict.Find(value, Is(value)); }
};

TEST(HashDict, StoredImage) {
    Numbers numbers;
    EXPECT_EQ(numbers.Find(7), 0u);
    EXPECT_EQ(numbers.Intern(7), 1u);
    Bytes image = numbers.dict.DetachImage();
    // A header of 24 bytes and 512 entries of 18 bytes each make 9240. Taking the image leaves the
    // dictionary empty.
    EXPECT_EQ(image.size(), 9240u);
    image.resize(24);
    // Behind the mark stand 509 buckets and 512 entries, then after a further 509 the one key and
    // its size of 4.
    EXPECT_EQ(image, (Bytes{0x31, 0x4D, 0x59, 0x53, 0xFD, 1, 0, 0, 0, 2, 0, 0,
                            0xFD, 1,    0,    0,    1,    0, 0, 0, 4, 0, 0, 0}));
    EXPECT_EQ(numbers.dict.Count(), 0u);

    HashDict small(4, 256);
    small.Intern(1, Bytes(4), [](auto) { return false; });
    EXPECT_EQ(small.DetachImage().size(), 9240u);  // 257 buckets need 512 entries
}

TEST(HashDict, IdsSurviveGrowthAndStoring) {
    Numbers numbers;
    // The 3000 keys pass the 512 entries of the start, so the dictionary has to grow while the ids
    // go on without a gap.
    for (uint32_t i = 0; i < 3000; ++i) ASSERT_EQ(numbers.Intern(i * 509), i + 1);  // all in one bucket
    // A key that is known keeps its id: 509 was the second one in.
    EXPECT_EQ(numbers.Intern(509), 2u);
    Numbers copy;
    ASSERT_TRUE(copy.dict.AttachImage(numbers.dict.DetachImage()));
    for (uint32_t i = 0; i < 3000; ++i) ASSERT_EQ(LoadU32(copy.dict.GetEntry(i + 1).data()), i * 509);
    EXPECT_EQ(copy.Find(2999 * 509), 3000u);
    EXPECT_EQ(copy.Find(1), 0u);
    EXPECT_TRUE(copy.dict.GetEntry(0).empty());
    EXPECT_TRUE(copy.dict.GetEntry(3001).empty());
}

TEST(HashDict, DamagedImagesAreRefused) {
    Numbers numbers;
    for (uint32_t i = 0; i < 3; ++i) numbers.Intern(i * 509);  // entry 0, then 509 and 510
    const Bytes image = numbers.dict.DetachImage();
    // Where entry 509 starts, the first one behind the 509 buckets.
    constexpr size_t kOverflow = 24 + 509 * 18;
    struct Damage {
        size_t at;
        uint32_t value;
    };
    // One 32-bit word is overwritten per case: offsets up to 20 lie in the header, those from 24
    // on in an entry.
    const Damage damages[] = {
        {0, 0},           {4, 600},     {4, 3},  {8, 0xFFFFFFF0}, {12, 0},   {16, 5000},          {20, 3},
        {20, 0xFFFFFFFF}, {26, 100000}, {26, 0}, {30, 99},        {34, 512}, {kOverflow + 2, 509}};
    for (Damage damage : damages) {
        Bytes damaged = image;
        StoreU32(&damaged[damage.at], damage.value);
        EXPECT_FALSE(numbers.dict.AttachImage(damaged)) << damage.at << " = " << damage.value;
    }
    EXPECT_FALSE(numbers.dict.AttachImage(std::span(image).first(image.size() - 1)));
    // The unchanged image is taken after all the refusals, so these came from the damage alone.
    EXPECT_TRUE(numbers.dict.AttachImage(image));
    EXPECT_EQ(numbers.Find(2 * 509), 3u);
}

TEST(HashDict, AnImageWithoutRoomGrows) {
    // One entry, counted as a key: in use, and empty all the same.
    for (uint16_t flags : std::initializer_list<uint16_t>{1, 0}) {
        ByteWriter image;
        // One bucket, one entry and one key leave no free place, so the first new key already
        // forces growth.
        for (uint32_t word : {0x53594D31u, 1u, 1u, 1u, 1u, 4u}) image.U32(word);
        image.U16(flags);
        image.Zeros(16);
        Numbers numbers;
        ASSERT_TRUE(numbers.dict.AttachImage(image.Take()));
        // The count of one key takes up id 1, so the new keys get 2 to 9.
        for (uint32_t value = 1; value < 9; ++value) EXPECT_EQ(numbers.Intern(value), value + 1);
        EXPECT_TRUE(numbers.dict.AttachImage(numbers.dict.DetachImage()));
        EXPECT_EQ(numbers.Find(8), 9u);
    }
}

TEST(Checksum, LeavesOutTheEnd) {
    // Only 0x04030201 and the length 8 go into the sum; bytes 5 to 8 leave no trace. With just
    // four bytes nothing but the length is left.
    EXPECT_EQ(SumLongs(Bytes{1, 2, 3, 4, 5, 6, 7, 8}), 0x04030209u);
    EXPECT_EQ(SumLongs(Bytes{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}), 0x0C0A081Au);
    EXPECT_EQ(SumLongs(Bytes{'a', 'b', 'c', 'd'}), 4u);
    EXPECT_EQ(SumLongs({}), 0u);
}

}  // namespace
}  // namespace player
