/*
 * Plays picture streams onto sheets of pixels and compares the result with expected colours,
 * counts and bounds. Streams come from a byte table, from a writer, or from a piece made out of
 * text lines, which is opened in the piece's slot and read back as a record. The same pictures are
 * then drawn through the bitmap cache, cut by clips, turned into masks, bitmaps and metafiles, hit
 * at points and swapped between byte orders. Mostly two routes are compared, so a difference
 * points at one of them.
 */
#include <gtest/gtest.h>

#include "platform/drawing/screen_colors.h"
#include "player/display/drawing/bitmap_cache.h"
#include "player/display/drawing/hit_tests.h"
#include "player/display/drawing/piece_palette.h"
#include "player/display/pictures/picture_hit.h"
#include "player/display/pictures/picture_play.h"
#include "player/display/pictures/picture_swap.h"
#include "tests/display/open_piece.h"
#include "tests/display/sheet.h"
#include "tools/piece/picture_writer.h"

namespace player {
namespace {

using piece::PictureWriter;
using platform::kBlack;
using platform::kWhite;

// A piece with one display icon that has these lines.
class OnePicture : OpenedPiece {
 public:
    // The base class opens the piece before the members are set, and the icon can be looked up
    // only after that. The extra lines go under the piece itself, ahead of the display icon.
    explicit OnePicture(const std::string& lines, const std::string& pieceLines = "")
        : OpenedPiece("piece \"P\"\n " + pieceLines + "\ndisplay \"D\"\n " + lines) {}

    const RecordId id = NodeFindByName(kPieceSlot, "D").icon;
    // Read through the id declared above it, so the two must keep this order. Tests may change
    // these bytes; a later call of picture() then sees the change.
    Bytes stream = LoadRecordCopy(id).value_or(Bytes());
    Picture picture() const { return {stream, kPieceSlot}; }
};

// Six pixels: nothing, red, white, red, black, nothing.
const std::string kMaskedArt = "\n  . = none\n  r = FF0000\n  w = FFFFFF\n  k = 000000\n  .rwrk.\n ";
const std::string kPlainArt = "\n  r = FF0000\n  w = FFFFFF\n  k = 000000\n  wrwrkw\n ";
const std::string kWhiteAndBlackArt = "\n  w = FFFFFF\n  k = 000000\n  wkwkkw\n ";

const Bytes kRedRectangle = {0,   0, 'P', 'I', 'G', 0, 'W', 'I', 'N', 0, '0', '0', '1', 0, 4,   0,
                             0,   0, 62,  0,   0,   0, 0,   0,   0,   0, 0,   0,   0,   0, 100, 0,
                             100, 0, 0,   0,   0,   0, 100, 0,   100, 0, 6,   0,   255, 0, 0,   0,
                             0,   0, 34,  0,   113, 0, 10,  0,   20,  0, 40,  0,   30,  0};

// Looks within a small box around the point. Results other than a hit, errors included, come out
// as false.
bool Hits(const Picture& picture, Point at, bool skipText = true) {
    return PigHitRun(picture, HitBoxAround(at), at, skipText) == PigResult::kHit;
}

bool Swap(Bytes& stream, SwapDirection direction) {
    ByteSwapper swapper(stream, direction);
    SwapPigStream(swapper);
    return swapper.ok();
}

// Makes an item whose fields are its rectangle, then spare bytes, then the word the drawer expects
// as its body. A media item needs 32 spare bytes for its body to begin at the right place.
void AddItem(Bytes& stream, PigOpcode opcode, const Rect& rect, size_t spareBytes = 0) {
    ByteWriter fields;
    piece::WriteRect(fields, rect);
    fields.Zeros(spareBytes);
    fields.Text("body");
    PictureWriter(stream).Add(opcode, fields.bytes(), rect);
}

TEST(PictureStream, DrawsAtItsPlaceOrWhereItLands) {
    Sheet sheet;
    EXPECT_EQ(PigDrawPicture(sheet.canvas, {kRedRectangle}, {}), PigResult::kOk);
    // The rectangle is 30 wide and 10 high.
    EXPECT_EQ(sheet.Count(kRed), 300);
    EXPECT_EQ(sheet.BoundsOf(kRed), Rect(10, 20, 40, 30));

    Sheet moved;
    moved.canvas.state.windowOrigin = {0, 3};
    PlayPictStandard(moved.canvas, {kRedRectangle}, Point(5, 10), {});
    // The landing point is added and the window origin taken away: 10 + 5 - 0 = 15 across and 20 +
    // 10 - 3 = 27 down. The origin is in force again afterwards.
    EXPECT_EQ(moved.BoundsOf(kRed), Rect(15, 27, 45, 37));
    EXPECT_EQ(moved.canvas.state.windowOrigin, Point(0, 3));
}

TEST(PictureStream, SkipsUnknownRecordsAndEndsAtDamagedOnes) {
    for (auto [length, result] : {std::pair(8U, PigResult::kOk),
                                  {0U, PigResult::kEndsEarly},
                                  {5U, PigResult::kEndsEarly},
                                  {19U, PigResult::kEndsEarly},
                                  {0xFFFFFFF8U, PigResult::kEndsEarly}}) {
        Bytes stream = kRedRectangle;
        // An unknown record of 8 bytes goes in before the rectangle: two for the opcode, four for
        // the length and two of data. The length counts the whole record, so 0 and 5 are too
        // short. 19 is one more than the 18 bytes left, and 0xFFFFFFF8 would wrap round if it were
        // added carelessly.
        stream.insert(stream.begin() + 52, {200, 0, 0, 0, 0, 0, 0xAA, 0xBB});
        StoreU32(&stream[54], length);
        // The count and length in the header are made wrong too. The undamaged case still draws,
        // so neither decides where the stream ends.
        stream[kPigCountAt] = 5;
        stream[kPigLengthAt + 1] = 1;  // more than there is
        Sheet sheet;
        EXPECT_EQ(PigDrawPicture(sheet.canvas, {stream}, {}), result) << length;
        // The damaged record comes before the rectangle, so nothing has been drawn when the run
        // stops.
        EXPECT_EQ(sheet.Count(kRed), result == PigResult::kOk ? 300 : 0);
        EXPECT_EQ(Swap(stream, SwapDirection::kToFile), result == PigResult::kOk);
    }
    Sheet sheet;
    EXPECT_EQ(PigDrawPicture(sheet.canvas, {}, {}), PigResult::kCannotOpen);
    EXPECT_EQ(PigHitRun({}, {}, {}, true), PigResult::kNoStream);
}

TEST(PictureStream, ItemsReachTheirDrawerInOrderWithTheStyleInForce) {
    Bytes stream;
    AddItem(stream, kPigText, {1, 2, 30, 40});
    PictureWriter(stream).SetStyle({.mode = InkMode::kErase});
    AddItem(stream, kPigMedia, {50, 50, 60, 60}, 32);
    AddItem(stream, kPigOle, {70, 70, 90, 90});
    std::vector<std::pair<int, InkMode>> seen;
    PictPlayRequest request;
    request.drawItem = [&](Canvas&, const PictureItem& item) {
        EXPECT_EQ(std::string(item.body.begin(), item.body.end()), "body");
        seen.emplace_back(item.rect.left, item.style.mode);
        // An error from the drawer ends the run and becomes its result, which is why the third
        // item is never seen.
        return item.opcode == kPigMedia ? PigResult::kMediaFileMissing : PigResult::kOk;
    };
    Sheet sheet;
    EXPECT_EQ(PigDrawPicture(sheet.canvas, {stream}, request), PigResult::kMediaFileMissing);
    EXPECT_EQ(seen, (decltype(seen){{1, InkMode::kMatted}, {50, InkMode::kErase}}));

    // Text is passed over unless asked for, a media item is not hit at all, and the last item is
    // hit inside its rectangle.
    EXPECT_FALSE(Hits({stream}, {10, 10}));
    EXPECT_TRUE(Hits({stream}, {10, 10}, false));
    EXPECT_FALSE(Hits({stream}, {55, 55}));
    EXPECT_TRUE(Hits({stream}, {80, 80}));
}

TEST(PictureBitmaps, InkModesPlainAndCachedAlike) {
    // Of one bit, black is 0 and takes the ground.
    const std::pair<std::string, const char*> cases[] = {
        {kMaskedArt, "grwrkg"},
        {"apart bits 4" + kMaskedArt, "grwrkg"},
        {"ink transparent bits 24" + kMaskedArt, "grwrkg"},
        {"ink opaque" + kMaskedArt, "wrwrkw"},
        {"ink transparent" + kPlainArt, "wrwrkw"},
        {"ink inverse" + kPlainArt, "gbgbmg"},
        {"ink erase" + kPlainArt, "gcgcwg"},
        {"bits 1 fill red ground blue" + kWhiteAndBlackArt, "rbrbbr"},
        {"bits 1 fill white ground blue ink transparent" + kWhiteAndBlackArt, "gbgbbg"},
        {"bits 1 ink erase" + kWhiteAndBlackArt, "gwgwwg"},
        {"size 0,5" + kPlainArt, "gggggg"},
    };
    // Each expected row follows from the green ground. Inverse ink combines the ground with the
    // inverted pixel by exclusive or: white leaves green, red gives blue and black gives magenta.
    // Erase ink uses or instead, so red gives cyan and black gives white.
    for (const auto& [words, row] : cases) {
        OnePicture one("bitmap " + words);
        // The second round makes bitmaps, and the third finds what that left in the cache.
        for (bool makeBitmaps : {false, true, false}) {
            Sheet sheet(kGreen);
            EXPECT_EQ(RunPictContext(sheet.canvas, one.id, {}, makeBitmaps), PigResult::kOk);
            EXPECT_EQ(sheet.Row(0, 6), row) << words;
        }
    }
}

TEST(PictureBitmaps, APartialRedrawHasThePixelsOfAWholeOne) {
    OnePicture one("bitmap at 3,5 size 83,70" + kMaskedArt);
    Sheet whole(kGreen);
    PigDrawPicture(whole.canvas, one.picture(), {});
    for (bool makeBitmaps : {false, true}) {
        Sheet pieced(kGreen);
        // Six strips of 19 pixels cover the sheet. Six pixels stretched to a width of 83 do not
        // divide evenly, so a strip that scaled its own part afresh would put the colour edges
        // elsewhere.
        for (int x = 0; x < 100; x += 19) {
            pieced.canvas.state.clip = platform::Region({x, 0, x + 19, 100});
            RunPictContext(pieced.canvas, one.id, {}, makeBitmaps);
        }
        EXPECT_TRUE(pieced == whole);
    }
}

TEST(PictureBitmaps, AStripShowsOneFrame) {
    OnePicture one("bitmap size 12,2" + kPlainArt + "rectangle 20,0 30,2 fill black");
    Sheet plain(kGreen);
    // The first rectangle is the target and the second the part of the picture to show. Each pixel
    // of the art is two wide, so columns 3 to 6 are red, white, white, red, and they land at 1 to
    // 4. The black rectangle at 20 lies outside and must not appear.
    PlayPictInRect(plain.canvas, one.picture(), {1, 0, 5, 2}, {3, 0, 7, 2}, {});
    EXPECT_EQ(plain.Row(1, 6), "grwwrg");
    EXPECT_EQ(plain.Count(kBlack), 0);
    Sheet cached(kGreen);
    PlayPictClipped(cached.canvas, one.id, {1, 0, 5, 2}, {3, 0, 7, 2}, {}, true);
    EXPECT_TRUE(cached == plain);
}

TEST(PictureBitmaps, WhatCannotBeReadGivesItsErrorAndCountsAsHit) {
    OnePicture one("bitmap apart size 60,10 ink inverse" + kPlainArt);
    Sheet sheet;
    EXPECT_FALSE(Hits(one.picture(), {5, 5}));
    // The bitmap is kept apart from the picture, and this picture looks for it in slot 9, where it
    // is missing. The point is on a white pixel, which inverse ink does not count as hit while the
    // bitmap can be read.
    const Picture elsewhere = {one.stream, 9};
    EXPECT_EQ(PigDrawPicture(sheet.canvas, elsewhere, {}), PigResult::kBitmapMissing);
    EXPECT_TRUE(Hits(elsewhere, {5, 5}));

    PigRun(one.stream, [&](const PigRecord& record, const PigState&) {
        // The record's bytes lie inside the stream, so the difference of the two pointers is the
        // place to change. Overwriting the first byte of the colour table makes the bitmap
        // impossible to draw.
        if (record.opcode == kPigColorTable) one.stream[record.bytes.data() - one.stream.data()] = 200;
        return PigResult::kOk;
    });
    EXPECT_EQ(PigDrawPicture(sheet.canvas, one.picture(), {}), PigResult::kCannotDraw);
    EXPECT_TRUE(Hits(one.picture(), {5, 5}));
}

TEST(PictureCache, ASingleBitmapNeedsNoRecordAnyMore) {
    OnePicture one("bitmap at 10,0 apart" + kMaskedArt);
    int32_t budget = 10;
    EXPECT_EQ(PreloadPicture(one.id, one.id, budget, true), PigResult::kOverBudget);
    // A load that does not fit leaves the budget as it was.
    EXPECT_EQ(budget, 10);

    const auto pictureSize = static_cast<int32_t>(one.stream.size());
    budget = 9000;
    EXPECT_EQ(PreloadPicture(one.id, one.id, budget, false), PigResult::kOk);
    EXPECT_EQ(budget, 9000 - pictureSize - (40 + 8) - (48 + 4));  // image and mask
    EXPECT_EQ(BitmapCacheBytes(), 0U);

    budget = 9000;
    EXPECT_EQ(PreloadPicture(one.id, one.id, budget, true), PigResult::kOk);
    // With a ready bitmap the charge is six pixels of four bytes each, in place of the stored
    // image and mask.
    EXPECT_EQ(budget, 9000 - pictureSize - 6 * 4);
    // The piece is closed before drawing, so the pixels must come from what was preloaded.
    WorldClose(kPieceSlot);
    Sheet sheet(kGreen);
    PictPlayRequest request;
    request.landing = Point(1, 0);
    EXPECT_EQ(RunPictContext(sheet.canvas, one.id, request, false), PigResult::kOk);
    // The landing point replaces the bitmap's own place at 10, 0. Its first pixel, at x = 1, is
    // empty and shows the ground.
    EXPECT_EQ(sheet.Row(0, 7), "ggrwrkg");
}

TEST(PictureMasks, TheSilhouetteIsBlackOnWhite) {
    OnePicture one("bitmap" + kMaskedArt + "rectangle 10,10 20,20 pen red ink transparent");
    AddItem(one.stream, kPigText, {30, 30, 40, 35});
    Sheet sheet;
    EXPECT_EQ(PlayPictAtOffset(sheet.canvas, one.picture(), {1, 0}, one.id), PigResult::kOk);
    // Moved right by one, the art's four drawn pixels are black, the white one included, and its
    // empty ends stay white.
    EXPECT_EQ(sheet.Row(0, 7), "wwkkkkw");
    // The rectangle counts with its inside, 10 by 10, though it has just a pen, and the text item
    // counts as its whole box of 10 by 5.
    EXPECT_EQ(sheet.Count(kBlack), 4 + 100 + 50);
}

TEST(PictureMasks, ABitmapOfThePictureHasItsFrame) {
    OnePicture one("rectangle 20,30 25,35 fill red\n frame 18,30 28,40");
    const platform::Surface bitmap = PictToBitmap(one.picture(), {}).value();
    EXPECT_EQ(bitmap.bounds(), Rect(0, 0, 10, 10));
    // The frame starts at x = 18 and the rectangle at x = 20, so red begins in column 2 of the
    // bitmap.
    EXPECT_EQ(bitmap.ColorAt(1, 0), kWhite);
    EXPECT_EQ(bitmap.ColorAt(2, 0), kRed);
    Sheet sheet(kGreen);
    // Two columns of the picture, 19 and 20, are stretched to four pixels: the white one gives two
    // and the red one two.
    EXPECT_EQ(PictToMemoryDC(sheet.canvas, one.picture(), {0, 0, 4, 2}, {19, 30, 21, 31}), PigResult::kOk);
    EXPECT_EQ(sheet.Row(0, 5), "wwrrg");
}

TEST(PictureMasks, AMetafileOfThePictureShowsTheSame) {
    OnePicture one(
        "ellipse 30,30 90,70 fill red pattern bricks ink transparent width 3\n bitmap at 20,80 size 60,9" +
        kMaskedArt + "frame 10,20 110,120");
    Sheet direct(kGreen);
    PlayPictStandard(direct.canvas, one.picture(), Point(), {});
    Sheet played(kGreen);
    // Equal window and viewport sizes play the metafile without scaling, at the 100 by 100 pixels
    // of the picture's frame.
    played.canvas.state.windowSize = played.canvas.state.viewportSize = {100, 100};
    PictToMetafile(one.picture(), {}).value().Play(played.canvas);
    // Two empty sheets would be equal as well, so there must be enough red first.
    EXPECT_GT(played.Count(kRed), 400);
    EXPECT_TRUE(played == direct);
}

TEST(PictureHits, ShapesAndBitmaps) {
    // What is hit at x = 5, 15 ... 55.
    const std::pair<std::string, const char*> cases[] = {
        {"rectangle 15,-40 45,50", ".x..x."},
        {"rectangle 15,-40 45,50 fill red", ".xxxx."},
        {"ellipse 15,-20 45,30", ".x..x."},
        {"line 25,-20 25,30", "..x..."},
        {"polygon 15,-20 45,-20 45,30 15,30 fill red", ".xxxx."},
        {"pie 0,-40 60,50 fill red", "......"},
        {"bitmap size 60,10" + kPlainArt, "xxxxxx"},
        {"bitmap size 60,10" + kMaskedArt, ".xxxx."},
        {"bitmap size 60,10 apart ink transparent" + kMaskedArt, ".xxxx."},
        {"bitmap size 60,10 ink transparent" + kPlainArt, ".x.xx."},
        {"bitmap size 60,10 ink erase bits 24" + kMaskedArt, ".x.xx."},
        {"bitmap size 60,10 ink opaque" + kMaskedArt, "xxxxxx"},
        {"bitmap size 60,10 ink 7" + kMaskedArt, "......"},
        {"bitmap data \"packed\" size 60,10 ink inverse", ".xx.x."},
    };
    // Packed rows: one white pixel, two black ones, one skipped, a black and a white one.
    const std::string packed =
        "\ndata \"packed\" = u32 40 6 1 u16 1 8 u32 1 0 0 0 3 0 0 0xFFFFFF 0 hex 0101 0200 00020100 0100 "
        "0101";
    for (const auto& [line, expected] : cases) {
        OnePicture one(line, packed);
        std::string hits;
        // The points sit in the middle of ten-pixel columns, and a bitmap 60 wide gives each pixel
        // of the art one column. The shapes reach far above and below y = 5, so without a fill
        // just their left and right sides are near.
        for (int x = 5; x < 60; x += 10) hits += Hits(one.picture(), {x, 5}) ? 'x' : '.';
        EXPECT_EQ(hits, expected) << line;
    }
}

TEST(PictureHits, PackedMasksOfTheirOwn) {
    // Two rows of 16 pixels. The lower one is skipped, and of the upper one pixels 8 to 11 are set.
    const std::pair<uint32_t, Bytes> cases[] = {{4, {0, 2, 1, 0, 1, 0x00, 1, 0xF0}},
                                                {3, {0, 2, 1, 2, 2, 0xF0}}};
    for (const auto& [compression, rows] : cases) {
        ByteWriter fields;
        fields.Zeros(8);
        piece::WriteRect(fields, {0, 0, 16, 2});
        // The mask of 16 by 2 pixels is shown ten times as large, so pixels 8 to 11 of the upper
        // row cover x = 80 to 119 and y = 0 to 9. Hits lie just inside that span and misses just
        // outside, the last one in the lower row.
        piece::WriteRect(fields, {0, 0, 160, 20});
        fields.Zeros(20);
        fields.U32(20);
        fields.Zeros(20);
        for (uint32_t field : {40U, 16U, 2U, 1U << 16 | 1, compression}) fields.U32(field);
        fields.Zeros(28);
        fields.Raw(rows);
        Bytes stream;
        PictureWriter(stream).Add(kPigDibRef, fields.bytes());
        EXPECT_TRUE(Hits({stream}, {85, 5}));
        EXPECT_TRUE(Hits({stream}, {115, 5}));
        for (Point miss : {Point(75, 5), Point(125, 5), Point(85, 15)}) EXPECT_FALSE(Hits({stream}, miss));
    }
}

TEST(PictureSwap, ABigEndianPieceShowsTheSame) {
    const std::string lines =
        "rectangle 2,1 40,30 corners 8,14 width 3 2\n polygon 5,50 40,60 20,90 fill red\n "
        "pie 50,5 90,35 from 90,20 to 70,0 fill blue\n line 50,50 90,60 arrow end\n "
        "bitmap at 50,70 size 30,5" +
        kMaskedArt + "bitmap at 50,80 size 30,5 apart" + kMaskedArt;
    Sheet little(kGreen);
    Bytes stream;
    {
        // This piece must be closed before the next one is opened, since both use the same slot.
        // The block keeps a copy of the stream for the comparison.
        OnePicture one(lines);
        ASSERT_EQ(PigDrawPicture(little.canvas, one.picture(), {}), PigResult::kOk);
        stream = one.stream;
    }
    OnePicture one(lines, "order big");
    // Loading has already brought the big-endian record into native order, so the bytes agree
    // before anything is drawn.
    EXPECT_EQ(one.stream, stream);
    Sheet big(kGreen);
    EXPECT_EQ(PigDrawPicture(big.canvas, one.picture(), {}), PigResult::kOk);
    EXPECT_TRUE(big == little);

    stream = kRedRectangle;
    ASSERT_TRUE(Swap(stream, SwapDirection::kToFile));
    // In the file the vertical coordinate comes first: left 10, top 20, right 40, bottom 30 are
    // written as 20, 10, 30, 40. Swapping single numbers would not be enough.
    EXPECT_EQ(Bytes(stream.end() - 10, stream.end()), (Bytes{0, 113, 0, 20, 0, 10, 0, 30, 0, 40}));
}

TEST(PictureStream, IndexesNameColoursOfTheirPaletteOnAScreenThatHasOne) {
    for (const int depth : {platform::kPaletteDepth, platform::kTrueColorDepth}) {
        // True colour comes second in the loop, so that depth is what stays set for later tests.
        platform::SetScreenDepth(depth);
        ResetPiecePalette();
        for (const uint32_t other : {0U, 1U}) {
            ByteWriter map;
            map.U32(2);
            // The map belongs to the current palette when the checksum matches; adding 1 makes it
            // another's. Just on a palette screen with a match do indexes 255 and 7 replace red
            // and green with the palette's white and light grey.
            map.U32(GetPaletteChecksum() + other);
            map.Raw(Bytes{255, 7});
            Bytes stream;
            PictureWriter writer(stream);
            writer.SetColorTable(std::vector{kRed, kGreen});
            writer.Add(kPigPaletteIndexMap, map.bytes());
            // A record after the map lets the callback see the state with the map applied.
            AddItem(stream, kPigText, {1, 2, 30, 40});
            PigState last;
            PigRun(stream, [&](const PigRecord&, const PigState& state) {
                last = state;
                return PigResult::kOk;
            });
            const bool counts = depth == platform::kPaletteDepth && other == 0;
            EXPECT_EQ(last.colors[0], counts ? kWhite : kRed);
            EXPECT_EQ(last.colors[1], counts ? platform::Rgb(192, 192, 192) : kGreen);
        }
    }
}

TEST(PictureSwap, IndexMapsAreMadeForOurPalette) {
    Bytes stream;
    PictureWriter writer(stream);
    writer.SetColorTable(std::vector<Color>(300, kWhite));
    // The count, low byte first, is 44 + 256 = 300, as many as the colours, though just two
    // indexes follow.
    writer.Add(kPigPaletteIndexMap, Bytes{44, 1, 0, 0, 1, 2, 3, 4, 7, 7});
    ASSERT_TRUE(Swap(stream, SwapDirection::kToFile));
    ASSERT_TRUE(Swap(stream, SwapDirection::kToNative));
    // The checksum sits before the two indexes, six bytes from the end. On the way back it is
    // replaced by the stock palette's, and the indexes are found anew: the colours are white, so 7
    // becomes 255.
    EXPECT_EQ(LoadU32(&stream[stream.size() - 6]), PaletteChecksum(StockPalette(256)));
    EXPECT_EQ(stream.back(), 255);
}

}  // namespace
}  // namespace player
