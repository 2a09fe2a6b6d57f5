/*
 * Checks the conversion of records between the file's big-endian order and the native one. Small
 * layouts first run straight through a ByteSwapper; the later tests go through SwapRecord, which
 * is told the record's type and the direction. The converters for parts of records are shared
 * state, and one test removes one of them, so each test that needs them calls StartStoreConverters
 * first.
 */
#include "player/store/records/record_swap.h"

#include <gtest/gtest.h>

#include <random>

#include "player/core/item_list.h"
#include "player/store/icons/node_page.h"
#include "tests/store/store_converters.h"

namespace player {
namespace {

// bytes is the function's own copy, which the swapper changes in place, so the caller's data stays
// as it was and can be compared later.
Bytes Swapped(Bytes bytes, const std::function<void(ByteSwapper&)>& convert,
              SwapDirection direction = SwapDirection::kToNative) {
    ByteSwapper swapper(bytes, direction);
    convert(swapper);
    EXPECT_TRUE(swapper.ok());
    return bytes;
}

TEST(ByteSwapperTest, FollowsALayout) {
    Bytes stored = {1, 2, 9, 3, 4, 5, 6, 1, 2, 3, 4, 5, 6, 7, 8};
    Bytes native = {2, 1, 9, 6, 5, 4, 3, 8, 7, 6, 5, 4, 3, 2, 1};
    // A 16-bit value, a byte left alone, a 32-bit value and an 8-byte one make 2 + 1 + 4 + 8 = 15
    // bytes. The 9 is the byte that keeps its place.
    auto layout = [](ByteSwapper& swapper) { EXPECT_EQ(swapper.Struct(0, "s . l d"), 15U); };
    EXPECT_EQ(Swapped(stored, layout), native);
    EXPECT_EQ(Swapped(native, layout, SwapDirection::kToFile), stored);
}

TEST(ByteSwapperTest, BitFieldsChangeEnds) {
    // The widths add up to 16. In the file the first field takes the highest bits, natively the
    // lowest. Stored 0x8000 therefore holds 256 in the 9-bit field, which is native 0x0100, bytes
    // 00 01. Stored 0x0001 sets the last field, which natively is the top bit, 0x8000, bytes 00
    // 80.
    auto fields = [](ByteSwapper& swapper) { swapper.Fields16(0, {9, 1, 1, 1, 1, 2, 1}); };
    EXPECT_EQ(Swapped({0x80, 0x00}, fields), (Bytes{0x00, 0x01}));
    EXPECT_EQ(Swapped({0x00, 0x01}, fields), (Bytes{0x00, 0x80}));
    EXPECT_EQ(Swapped({0x00, 0x80}, fields, SwapDirection::kToFile), (Bytes{0x00, 0x01}));
}

// Records of every type in both orders: to the file's order and back leaves them as they were.
TEST(RecordSwapTest, BothDirectionsAgree) {
    StartStoreConverters();
    std::mt19937 random(3);
    auto randomData = [&random](size_t size) {
        Bytes bytes(size);
        for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(random());
        return bytes;
    };
    for (int round = 0; round < 200; ++round) {
        TaggedItemList items;
        for (uint16_t id = 1; id < 90; ++id) {
            // These items hold lists of their own, which random bytes would not form, so they are
            // left out.
            bool isList = id == 77 || id == 78 || (id >= 86 && id <= 88);
            EXPECT_TRUE(isList || ItemSet(items, id, randomData(96)));
        }
        std::vector<NodeRecord> nodes(20);
        Bytes areas = randomData(400);
        for (size_t i = 1; i < nodes.size(); ++i) {
            nodes[i].type = static_cast<uint8_t>(1 + random() % 15);
            nodes[i].kind = static_cast<uint8_t>(random() % 16);
            nodes[i].titleAt = random() & 0x3FFFFF;
            nodes[i].neverErased = random() & 1;
            nodes[i].parent = static_cast<uint16_t>(random());
            // Both areas are views into one buffer, which must live until the page has been
            // encoded.
            nodes[i].kindArea = std::span(areas).subspan(i, kKindAreaSizes[nodes[i].kind]);
            nodes[i].typeArea = std::span(areas).subspan(i * 2, 16);
        }
        Bytes array(512 * 3);
        array[1] = 0x80;
        array[6] = 2;
        for (int16_t type = 1; type <= 62; ++type) {
            Bytes record;
            if (type == 36) {
                record = EncodeNodePage(nodes);
            } else if (type == 37) {
                record = EncodeDataPage({TaggedItemList(), items, TaggedItemList(), items});
            } else if ((type >= 10 && type <= 35 && type != 25 && (type < 28 || type > 30) && type != 32 &&
                        type != 34) ||
                       type == 40) {
                record = items.bytes();
            } else if (type == 57) {
                record = {1, 0, 12, 0, 2, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8, 0, 0};
            } else if (type == 5 || type == 7) {
                record = array;
            } else if (type == 38 || type == 39) {
                // Three 32-bit offsets, 12, 16 and 18; the last equals the record's length.
                record = {12, 0, 0, 0, 16, 0, 0, 0, 18, 0, 0, 0, 1, 2, 3, 4, 5, 6};
            } else if (type == 41 || type == 42) {
                record = {2, 0, 1, 2, 3, 4};
            } else {
                record = Bytes(1212);
                record[100] = static_cast<uint8_t>(type);
            }
            Bytes stored = record;
            // Only the copy is converted, so record remains the reference for the way there and
            // back.
            ErrorCode error = SwapRecord(type, stored, SwapDirection::kToFile);
            if (type == 50) {
                EXPECT_EQ(error, ErrorCode::kNotConvertible);
                continue;
            }
            EXPECT_EQ(error, ErrorCode::kOk) << type;
            EXPECT_EQ(SwapRecord(type, stored, SwapDirection::kToNative), ErrorCode::kOk) << type;
            EXPECT_EQ(stored, record) << type;
        }
    }
    Bytes untyped(4);
    EXPECT_EQ(SwapRecord(-1, untyped, SwapDirection::kToNative), ErrorCode::kNothingToResolve);
}

TEST(RecordSwapTest, TellsOfAMissingConverter) {
    StartStoreConverters();
    EXPECT_TRUE(AllSwapConvertersAreSet());
    SetSwapConverter(SwapPart::kFontMap, nullptr);
    EXPECT_FALSE(AllSwapConvertersAreSet());
}

// An icon's item as a big-endian file has it, and as it is read.
TEST(RecordSwapTest, ConvertsItemsOfIcons) {
    StartStoreConverters();
    const struct {
        uint8_t id;
        Bytes stored, native;
    } kCases[] = {
        {21, {0, 1, 0, 2, 0, 3, 0, 4}, {2, 0, 1, 0, 4, 0, 3, 0}},  // y and x change places
        {59, {0, 7}, {7, 0}},                                      // shorter than its layout
        {35, {0, 1, 0, 0, 0, 0, 0, 9}, {1, 0, 0, 0, 9, 0, 0, 0}},
        {35, {0, 0}, {0, 0}},
        {54, {1, 2, 3, 4}, {1, 2, 3, 4}},
        // A source of events whose own list is converted, and one where only the icon's number is.
        {78, {0, 1, 0, 8, 0, 1, 0, 2, 0, 9, 0, 0, 0, 0}, {1, 0, 8, 0, 1, 0, 2, 0, 9, 0, 0, 0, 0, 0}},
        {78, {0, 1, 0, 8, 1, 0, 2, 0, 0, 9, 0, 0, 0, 0}, {1, 0, 8, 0, 1, 0, 2, 0, 9, 0, 0, 0, 0, 0}},
    };
    for (const auto& [id, stored, native] : kCases) {
        const auto size = static_cast<uint8_t>(stored.size());
        // Builds a page with a single item: the offsets 8 and 14 + size, then the id and the size,
        // all big-endian, then the content from byte 12 and two zero bytes. For an item of 8 bytes
        // the second offset is 22, the length of the whole page.
        Bytes page = {0, 0, 0, 8, 0, 0, 0, static_cast<uint8_t>(14 + size), 0, id, 0, size};
        page.insert(page.end(), stored.begin(), stored.end());
        page.resize(page.size() + 2);
        ASSERT_EQ(SwapRecord(kDataPageRecord, page, SwapDirection::kToNative), ErrorCode::kOk) << int{id};
        EXPECT_EQ(Bytes(page.begin() + 12, page.end() - 2), native) << int{id};
    }
}

TEST(RecordSwapTest, StaysInsideDamagedRecords) {
    StartStoreConverters();
    std::mt19937 random(4);
    for (int round = 0; round < 20000; ++round) {
        Bytes record(random() % 120);
        // About two bytes in three are zero, which keeps many sizes and counts small, so that more
        // records get past the first checks.
        for (uint8_t& byte : record) byte = random() % 3 == 0 ? static_cast<uint8_t>(random()) : uint8_t{0};
        auto type = static_cast<int16_t>(1 + random() % 62);
        // The result is dropped because a random record may happen to be well formed. What counts
        // is that each call returns without touching memory outside the record, which a memory
        // checker can show.
        static_cast<void>(
            SwapRecord(type, record, random() % 2 ? SwapDirection::kToNative : SwapDirection::kToFile));
    }
    Bytes list = {0, 1, 0, 200, 1, 2};  // an item longer than the record
    EXPECT_EQ(SwapRecord(19, list, SwapDirection::kToNative), ErrorCode::kRecordDamaged);
}

}  // namespace
}  // namespace player
