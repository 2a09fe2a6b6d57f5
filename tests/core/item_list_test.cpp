/*
 * Checks the tagged item list against its bytes, and then the memory blocks by their limits and
 * order. An item is an id word, a length word and the data, filled up to an even size; a zero word
 * in place of an id ends the list. Changes that do not fit are reported as false, and a damaged
 * list is cut back to its whole items when it is taken in, so that later calls find a sound one.
 */
#include "player/core/item_list.h"

#include <gtest/gtest.h>

namespace player {
namespace {

Bytes Text(std::string_view text) { return {text.begin(), text.end()}; }

TEST(ItemList, StoredBytesAreTheList) {
    TaggedItemList list;
    EXPECT_EQ(list.bytes(), (Bytes{0, 0}));
    EXPECT_TRUE(ItemSet(list, 5, Text("abc")));
    EXPECT_TRUE(ItemSet(list, 7, Bytes{0x78, 0x79, 0, 0}));
    // "abc" has length 3 but takes four bytes, so the id 7 starts at an even offset.
    EXPECT_EQ(list.bytes(), (Bytes{5, 0, 3, 0, 'a', 'b', 'c', 0, 7, 0, 4, 0, 'x', 'y', 0, 0, 0, 0}));
    EXPECT_TRUE(ItemSet(list, 5, Text("hello")));  // longer, in its old place
    EXPECT_EQ(list.bytes(),
              (Bytes{5, 0, 5, 0, 'h', 'e', 'l', 'l', 'o', 0, 7, 0, 4, 0, 'x', 'y', 0, 0, 0, 0}));
    EXPECT_TRUE(ItemSetString(list, 5, ""));  // an empty text deletes
    EXPECT_EQ(list.bytes(), (Bytes{7, 0, 4, 0, 'x', 'y', 0, 0, 0, 0}));
    ItemDelete(list, 7);
    // Deleting an id that is not there changes nothing.
    ItemDelete(list, 7);
    EXPECT_TRUE(list.empty());
    EXPECT_EQ(list.size(), 2u);
}

TEST(ItemList, LimitsAreResults) {
    Bytes data(65499);
    // The words ahead of the data and the one at the end take 6 bytes: 65498 makes 65504, the most
    // MemResize grants below, and 65499 is rounded up past it. Without allowLarge the limit is
    // 65496.
    for (auto [length, allowLarge, expected] : {std::tuple(65496, false, true),
                                                {65497, false, false},
                                                {65498, false, false},
                                                {65498, true, true},
                                                {65499, true, false}}) {
        TaggedItemList list;
        EXPECT_EQ(ItemSet(list, 1, data.data(), static_cast<size_t>(length), allowLarge), expected) << length;
        EXPECT_EQ(ItemGetLength(list, 1), expected ? static_cast<size_t>(length) : 0u);
    }
    TaggedItemList list;
    // Id 0 marks the end of the list, so no item may have it.
    EXPECT_FALSE(ItemSet(list, 0, Text("x")));
}

TEST(ItemList, Reading) {
    TaggedItemList list;
    ASSERT_TRUE(ItemSetString(list, 9, "hello"));
    ASSERT_TRUE(ItemSet(list, 10, Bytes{1, 2, 3, 4}));
    EXPECT_EQ(ItemGetString(list, 9, 100), "hello");
    // The size counts the ending zero, so 4 leaves room for three letters.
    EXPECT_EQ(ItemGetString(list, 9, 4), "hel");
    EXPECT_EQ(ItemGetString(list, 11, 4), "");
    Bytes buffer(6, 0xEE);
    // The rest of a longer buffer is filled with zeros.
    EXPECT_EQ(ItemGet(list, 10, buffer), 4u);
    EXPECT_EQ(buffer, (Bytes{1, 2, 3, 4, 0, 0}));
    buffer.assign(3, 0xEE);
    EXPECT_EQ(ItemGet(list, 10, buffer), 0u);  // too long: nothing but zeros
    EXPECT_EQ(buffer, Bytes(3));
    EXPECT_EQ(ItemDuplicate(list, 10), (Bytes{1, 2, 3, 4}));
    EXPECT_EQ(ItemDuplicate(list, 11), std::nullopt);
}

TEST(ItemList, WalkStopsAtTheFirstNo) {
    TaggedItemList list;
    for (uint16_t id : {3, 1, 2}) ASSERT_TRUE(ItemSet(list, id, Text("ab")));
    std::vector<uint16_t> seen;
    auto until = [&](uint16_t last) {
        return [&seen, last](uint16_t id, std::span<uint8_t> data) {
            seen.push_back(id);
            data[0] = 'X';
            return id != last;
        };
    };
    // The walk returns the id at which the function said no, or 0 when it came to the end; as no
    // item has id 0, until(0) sees them all.
    EXPECT_EQ(ItemListForEach(list, until(1)), 1);
    EXPECT_EQ(ItemListForEach(list, until(0)), 0);
    EXPECT_EQ(seen, (std::vector<uint16_t>{3, 1, 3, 1, 2}));
    // The function writes into the list itself. The item has two bytes and no ending zero, and
    // reading it as a text gives up the last byte, so "Xb" comes out as "X".
    EXPECT_EQ(ItemGetString(list, 2, 3), "X");
}

TEST(ItemList, AnItemMayBeCopiedFromItsOwnList) {
    TaggedItemList list;
    ASSERT_TRUE(ItemSet(list, 1, Bytes(5000, 7)));
    // The source points into the list that has to grow for the copy, so the bytes must come out
    // right even if the block moves.
    ASSERT_TRUE(ItemSet(list, 2, list.Find(1)));
    EXPECT_EQ(ItemDuplicate(list, 2), Bytes(5000, 7));
}

TEST(ItemList, DamagedListsAreCut) {
    const Bytes sound = {5, 0, 2, 0, 'a', 'b', 7, 0, 1, 0, 'c', 0, 0, 0};
    EXPECT_TRUE(TaggedItemList::IsSound(sound));
    // Cut anywhere, the list keeps the items that are whole.
    for (size_t size = 0; size < sound.size(); ++size) {
        Bytes part(sound.begin(), sound.begin() + static_cast<std::ptrdiff_t>(size));
        EXPECT_FALSE(TaggedItemList::IsSound(part)) << size;
        TaggedItemList list(part);
        EXPECT_TRUE(TaggedItemList::IsSound(list.bytes()));
        // Item 5 ends at byte 6. Item 7 needs 12 bytes, its filler included, although its data
        // ends at 11.
        EXPECT_EQ(ItemGetLength(list, 5), size >= 6 ? 2u : 0u);
        EXPECT_EQ(ItemGetLength(list, 7), size >= 12 ? 1u : 0u);
    }
    Bytes tooLong = sound;
    // The length of item 7 now passes the end, so the list is cut behind item 5: 6 bytes and the
    // end word make 8. The id can then be set anew.
    tooLong[8] = 0xFF;
    TaggedItemList list(tooLong);
    EXPECT_EQ(list.size(), 8u);
    EXPECT_TRUE(ItemSet(list, 7, Text("d")));

    Bytes withEmptyItem = sound;
    // An item without data, put between the two, is dropped when the list is taken in.
    withEmptyItem.insert(withEmptyItem.begin() + 6, {6, 0, 0, 0});
    EXPECT_EQ(TaggedItemList(withEmptyItem).bytes(), sound);
}

TEST(MemBlock, SizesAndLimits) {
    MemBlockPtr block = MemAlloc(0);
    // A block of no bytes is given one.
    EXPECT_EQ(block.size(), 1u);
    EXPECT_TRUE(MemResize(block, 65504));
    EXPECT_FALSE(MemResize(block, 65505));
    EXPECT_EQ(block.size(), 65504u);
    // Writing 36 bytes at 65500 ends at 65536, above the limit of 65504; only the Huge form goes
    // that far.
    EXPECT_FALSE(MemAppendBytes(block, Bytes(36, 1), 65500));
    EXPECT_TRUE(MemAppendBytesHuge(block, Bytes(36, 1), 65500));
    EXPECT_EQ(block.size(), 65536u);
    EXPECT_EQ(block.bytes().back(), 1);
    MemBlockPtr none;
    EXPECT_FALSE(MemResize(none, 1));
    EXPECT_FALSE(MemClone(none));
}

TEST(MemBlock, Order) {
    MemBlockPtr none, shorter(Bytes{1, 2}), longer(Bytes{1, 2, 0}), other(Bytes{1, 0xFF});
    EXPECT_EQ(MemCompareBlocks(none, none), 0);
    EXPECT_EQ(MemCompareBlocks(none, shorter), -1);
    EXPECT_EQ(MemCompareBlocks(shorter, none), 1);
    EXPECT_EQ(MemCompareBlocks(shorter, longer), -1);
    // No block comes first and a beginning before its longer form. Otherwise the first unequal
    // bytes decide, by their unsigned difference: 0xFF - 2 is 0xFD.
    EXPECT_EQ(MemCompareBlocks(other, longer), 0xFD);
}

}  // namespace
}  // namespace player
