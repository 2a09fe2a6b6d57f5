/*
 * Loads a stored record, saves it again and swaps its byte order, expecting the same bytes back
 * each time. Then single fields are damaged to see what is refused: a record without its data does
 * not load, while one without its picture does.
 */
#include "player/display/pictures/ole_record.h"

#include <gtest/gtest.h>

namespace player {
namespace {

// Eight bytes of data and a picture of one pixel.
Bytes Stored() {
    Bytes bytes = {0x5E, 0, 0, 0,    0,    0, 0, 0, 0, 0,    0x0A, 0, 0x14, 0,    0x6E, 0, 0x46,
                   0,    2, 0, 0xFF, 0xFF, 1, 0, 0, 0, 0x32, 0,    0, 0,    0x2C, 0,    0, 0,
                   0x2A, 0, 0, 0,    8,    0, 0, 0, 1, 2,    3,    4, 5,    6,    7,    8, 40,
                   0,    0, 0, 1,    0,    0, 0, 1, 0, 0,    0,    1, 0,    24,   0};
    // Bytes past the listed ones are zero.
    bytes.resize(94);
    return bytes;
}

bool Swap(Bytes& bytes, SwapDirection direction) {
    ByteSwapper swapper(bytes, direction);
    SwapOleObjectRecord(swapper);
    return swapper.ok();
}

TEST(OleRecord, ComesBackAsItWas) {
    const std::optional<OleObjectRecord> record = LoadOleObjectRecord(Stored());
    ASSERT_TRUE(record);
    EXPECT_EQ(record->rect, platform::Rect(10, 20, 110, 70));
    EXPECT_EQ(record->triggerVerb, -1);
    EXPECT_EQ(SaveOleObjectRecord(*record), Stored());

    Bytes bytes = Stored();
    ASSERT_TRUE(Swap(bytes, SwapDirection::kToFile));
    // After the swap the low byte of a number comes last, so it is found at the end of its field.
    // The data itself stays as it is: its first byte is still the 1 at index 42.
    EXPECT_EQ(Bytes({bytes[3], bytes[11], bytes[29], bytes[42], bytes[53], bytes[65]}),
              Bytes({0x5E, 10, 0x32, 1, 40, 24}));
    ASSERT_TRUE(Swap(bytes, SwapDirection::kToNative));
    EXPECT_EQ(bytes, Stored());
}

TEST(OleRecord, LeavesOutWhatLiesOutside) {
    Bytes noData = Stored(), noPicture = Stored();
    StoreU32(&noData[38], 0xFFFFFFFF);
    EXPECT_FALSE(LoadOleObjectRecord(noData));
    // The data starts at byte 42, so 41 bytes are one too few for what comes before it.
    EXPECT_FALSE(LoadOleObjectRecord(Bytes(41)));

    StoreU32(&noPicture[26], 0xFFFFFFF0);
    const std::optional<OleObjectRecord> record = LoadOleObjectRecord(noPicture);
    ASSERT_TRUE(record);
    EXPECT_TRUE(record->picture.empty());
    EXPECT_EQ(record->data.size(), 8u);
    // Swapping goes through as well, although the picture lies outside the record.
    EXPECT_TRUE(Swap(noPicture, SwapDirection::kToFile));
}

}  // namespace
}  // namespace player
