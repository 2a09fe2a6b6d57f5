/*
 * Builds a one-pixel movie in memory, stores it as a record, decodes it and draws it, to see which
 * of its two colour sources is used. The pixel is red by the colour table and white by the table
 * of palette indexes. The indexes may be used when the screen works with a palette and the
 * checksum in the movie equals that of the current palette; otherwise the colours decide.
 */
#include "player/display/movies/frame_movie.h"

#include "platform/drawing/screen_colors.h"
#include "player/display/drawing/piece_palette.h"
#include "player/store/records/record_types.h"
#include "tests/display/sheet.h"

namespace player {
namespace {

// One frame of one pixel. Its colour table is red, its table of palette indexes names the last entry.
Bytes OnePixel(uint32_t paletteChecksum) {
    // The places must follow from what is written below: a header of 34 bytes, a frame entry of
    // 32, a bitmap header of 40, one padded row of 4 and 256 colours of 4 bytes each. Adding a
    // field moves all that come after it.
    constexpr uint32_t kFrameAt = 34, kBitmapAt = kFrameAt + 32, kBitsAt = kBitmapAt + 40,
                       kColorsAt = kBitsAt + 4, kIndexesAt = kColorsAt + 1024;
    ByteWriter movie;
    movie.U32(0);
    for (uint16_t field : {1, 1024}) movie.U16(field);
    for (uint32_t place : {kFrameAt, 0U, kBitmapAt, kColorsAt}) movie.U32(place);
    movie.U16(0);
    movie.U32(paletteChecksum);
    movie.U32(kIndexesAt);
    for (uint16_t field : {64, 0, 0, 1, 1, 0, 1})
        movie.U16(field);  // a key frame, its place, table and record
    movie.U32(kBitsAt);
    movie.U32(4);
    movie.Zeros(10);
    // Ten fields form the bitmap header, for one pixel at 8 bits; the eleventh is the pixel row
    // itself, index 0 padded to four bytes.
    for (uint32_t field : {40, 1, 1, 8 << 16 | 1, 0, 0, 0, 0, 0, 0, 0}) movie.U32(field);
    // Written low byte first this is blue, green, red, so the value means red.
    for (int i = 0; i < 256; ++i) movie.U32(0xFF0000);
    for (int i = 0; i < 256; ++i) movie.U16(255);
    return movie.Take();
}

TEST(FrameMovie, TakesItsIndexesWhenTheyWereMadeForThePaletteThatIsShown) {
    constexpr uint16_t kNumber = 7;
    for (const int depth : {platform::kPaletteDepth, platform::kTrueColorDepth}) {
        platform::SetScreenDepth(depth);
        ResetPiecePalette();
        // Adding 1 to the checksum stands for a movie made for some other palette.
        for (const uint32_t other : {0U, 1U}) {
            // The store is opened anew in each round and closed at its end, because all four
            // rounds use the same slot and record number.
            RecordStoreOpenParams params;
            params.slot = kPieceSlot;
            params.writable = true;
            ASSERT_EQ(OpenRecordStore(std::move(params)), ErrorCode::kOk);
            ASSERT_EQ(StoreRecord(MakeId(kPieceSlot, kNumber), kFrameMovieRecord,
                                  OnePixel(GetPaletteChecksum() + other)),
                      ErrorCode::kOk);
            ByteWriter list;
            for (uint32_t value : {2u, uint32_t{MakeId(kPieceSlot, kNumber)}, uint32_t{kNumber}})
                list.U32(value);
            auto movie = FrameMovie::FrameMovieDecode(IconRecordList(list.bytes()),
                                                      {.frameCount = 1, .size = {1, 1}}, {MovieInk::kOpaque});
            ASSERT_TRUE(movie && movie->DecodeFrame(0));
            Sheet sheet(kGreen);
            movie->FrameMovieDraw(sheet.canvas, {2, 0});
            // Drawn at x = 2, the pixel changes the third letter. White appears in one of the four
            // combinations: palette depth with a matching checksum.
            EXPECT_EQ(sheet.Row(0, 4), depth == platform::kPaletteDepth && other == 0 ? "ggwg" : "ggrg");
            CloseRecordStore(kPieceSlot);
        }
    }
}

}  // namespace
}  // namespace player
