// The stored forms of media, and where an image comes to lie.
#include "player/store/records/media_record.h"

#include <gtest/gtest.h>

#include "player/media/import/media_object.h"

namespace player {
namespace {

// The saved form is 330 bytes long, and its known layout lets a test damage chosen places.
Bytes Embedded() {
    return SaveMediaRecord({.source = {.kind = MediaKind::kEmbedded,
                                       .format = kWaveFormat,
                                       .data = std::make_shared<Bytes>(Bytes{0x41, 0x42, 0x43, 0x44})}});
}

TEST(MediaRecord, ALinkedFileIsStoredAsItWasLoaded) {
    Bytes stored(36);
    stored[0] = 2;
    // Numbers lie lowest byte first. The 6 at offset 38 is the size of the part that starts at 56,
    // the 62 at offset 50 is the length of the whole, and 0xA4, 6 at the end make 6 * 256 + 164 =
    // 1700, the property checked below.
    stored.insert(stored.end(),
                  {1, 0, 6, 0, 0, 0, 56, 0, 0, 0, 0, 0, 0, 0, 62, 0, 0, 0, 2, 0x84, 2, 0, 0, 0, 0xA4, 6});
    MediaRecord record;
    ASSERT_EQ(LoadMediaRecord(stored, record), ErrorCode::kOk);
    EXPECT_EQ(record.source.property, 1700);
    EXPECT_EQ(record.placement, MediaPlacement::kOwnSize);
    EXPECT_EQ(SaveMediaRecord(record), stored);
}

TEST(MediaRecord, ARecordWithoutASourceKeepsTheRest) {
    const Bytes stored = SaveMediaRecord({.name = "n", .alignment = 4, .trailer = {7}});
    MediaRecord record;
    EXPECT_EQ(stored.size(), 58u);
    ASSERT_EQ(LoadMediaRecord(stored, record), ErrorCode::kOk);
    // Compares bytes, so what was written of the name, the alignment and the trailer has to come
    // through loading.
    EXPECT_EQ(SaveMediaRecord(record), stored);
}

TEST(MediaRecord, OnlyChunksInCapitalsGetTheLongNameOfVox) {
    for (const auto& [stored, loaded] : {std::pair("VOX", "kZelCfFormat_VOX"), std::pair("vox", "vox")}) {
        MediaRecord record;
        ASSERT_EQ(LoadMediaRecord(SaveMediaRecord({.source = {MediaKind::kChunks, 0, stored}}), record),
                  ErrorCode::kOk);
        EXPECT_EQ(record.source.format, loaded);
    }
}

TEST(MediaRecord, SizesAndOffsetsAreHeldAgainstTheBytes) {
    MediaRecord record;
    ASSERT_EQ(Embedded().size(), 330u);
    ASSERT_EQ(LoadMediaRecord(Embedded(), record), ErrorCode::kOk);
    // 274 bytes follow offset 56, so 275 and 273 at 38 are wrong by one either way. The length of
    // the four data bytes stands before them at 322. The last damage puts 5 at 36 and leaves the
    // 274 at 38 as it was.
    const std::pair<size_t, uint32_t> kDamages[] = {{38, 275}, {38, 273},         {42, 0x7FFFFFFF},
                                                    {42, 0},   {46, 0xFFFFFFFF},  {56, 3},
                                                    {322, 3},  {322, 0xFFFFFFFF}, {36, 5 | 274 << 16}};
    for (const auto& [at, value] : kDamages) {
        Bytes damaged = Embedded();
        StoreU32(&damaged[at], value);
        EXPECT_EQ(LoadMediaRecord(damaged, record), ErrorCode::kRecordDamaged) << at << ' ' << value;
    }
    const Bytes whole = Embedded();
    for (size_t size = 0; size < whole.size(); ++size)
        EXPECT_EQ(LoadMediaRecord(std::span(whole).first(size), record), ErrorCode::kRecordDamaged) << size;
}

TEST(MediaPlacement, CropsAndAligns) {
    using enum MediaPlacement;
    const Rect natural(0, 0, 200, 60), narrow(10, 20, 110, 100);
    // The target is 100 by 80. Alignment 4 centres: (200 - 100) / 2 = 50 is cut from either side,
    // and (80 - 60) / 2 = 10 stays free above and below. 0x84 keeps to the left and top, 8 to the
    // right and bottom.
    EXPECT_EQ(PlaceMedia(natural, narrow, kCropped, 4), (MediaPlace{{50, 0, 150, 60}, {10, 30, 110, 90}}));
    EXPECT_EQ(PlaceMedia(natural, narrow, kCropped, 0x84), (MediaPlace{{0, 0, 100, 60}, {10, 20, 110, 80}}));
    EXPECT_EQ(PlaceMedia(natural, {10, 20, 310, 220}, kOwnSize, 8),
              (MediaPlace{natural, {110, 160, 310, 220}}));
    EXPECT_EQ(PlaceMedia(natural, narrow, MediaPlacement{3}, 0), std::nullopt);
}

TEST(MediaPatterns, AnExtensionCountsOnlyAsAWhole) {
    EXPECT_FALSE(ExtensionNotInPatternList(FileSpec("A.AVI"), "Films|*.mov;*.avi|"));
    EXPECT_FALSE(ExtensionNotInPatternList(FileSpec("a.mov"), "Films|*.mov;*.avi|"));
    // True means outside the list: `mo` must not pass as the start of `mov`.
    EXPECT_TRUE(ExtensionNotInPatternList(FileSpec("a.mo"), "Films|*.mov;*.avi|"));
}

}  // namespace
}  // namespace player
