/*
 * Tests the measuring, masking and decoding of DIBs, the bitmap cache, and the handling of
 * palettes. Pictures are painted on small sheets or written byte by byte, then passed through the
 * functions and compared by pixel counts or by a row of colour letters. The cache and the piece's
 * palette are shared state that outlives a call, so these tests set them up explicitly and the
 * order of their steps matters.
 */
#include <gtest/gtest.h>

#include <set>

#include "player/display/drawing/bitmap_cache.h"
#include "player/display/drawing/dib_tools.h"
#include "player/display/drawing/palette_fit.h"
#include "player/display/drawing/piece_palette.h"
#include "tests/display/open_piece.h"
#include "tests/display/sheet.h"

namespace player {
namespace {

using namespace platform;

// Zero in a mask marks a transparent pixel, so this counts what the mask leaves out.
int Transparent(const Surface& mask) {
    int count = 0;
    for (int y = 0; y < mask.height(); ++y) {
        for (int x = 0; x < mask.width(); ++x) count += mask.PixelAt(x, y) == 0;
    }
    return count;
}

TEST(Dibs, Measures) {
    // One bit per pixel means two colours whatever the header says is used.
    EXPECT_EQ(DibColorCount({.bitsPerPixel = 1, .colorsUsed = 1}), 2);
    EXPECT_EQ(DibColorCount({.bitsPerPixel = 4}), 16);
    EXPECT_EQ(DibColorTableSize({.bitsPerPixel = 8, .colorsUsed = 7}), 28);
    // Compression 3 puts three colour masks of four bytes each where a colour table would be.
    EXPECT_EQ(DibColorTableSize({.bitsPerPixel = 16, .compression = 3}), 12);
    // Ten pixels take 30 bytes, padded to 32 per row. The negative height marks a top-down picture
    // and counts as three rows.
    EXPECT_EQ(DibImageSize({.width = 10, .height = -3, .bitsPerPixel = 24}), 96U);
}

TEST(Dibs, MasksLeaveOutTheKeyEverywhereOrFromTheBorder) {
    Sheet ring(kWhite, 5);
    // This gives 8 red pixels around one white centre, with 16 white pixels outside.
    ring.canvas.FrameRect({1, 1, 4, 4}, kRed);
    for (int bits : {4, 24}) {
        const Bytes packed = MakeDib(ring.surface, bits);
        const DibView dib = *ParseDib(packed);
        // The first kind of mask leaves out the key wherever it occurs: 16 outside plus the
        // centre. The second starts from the border, so the enclosed centre stays opaque, and with
        // no red on the border there is no mask at all.
        EXPECT_EQ(Transparent(MakeTransparentMask2(dib, kWhite)), 17);
        EXPECT_EQ(Transparent(MakeTransparentMask2(dib, kRed)), 8);
        EXPECT_EQ(Transparent(MakeTransparentMask(dib, kWhite).value()), 16);
        EXPECT_FALSE(MakeTransparentMask(dib, kRed));
    }
}

TEST(Dibs, SixteenBitsInBothForms) {
    for (bool wideGreen : {false, true}) {
        ByteWriter packed;
        // The ten fields are the 40-byte header. Planes and depth share one field, with the depth
        // in the upper half.
        for (uint32_t field : {40, 4, 1, 16 << 16 | 1, wideGreen ? 3 : 0, 0, 0, 0, 0, 0}) packed.U32(field);
        const uint16_t red = wideGreen ? 0xF800 : 0x7C00;
        const uint16_t green = wideGreen ? 0x7E0 : 0x3E0;
        // The masks go between header and pixels; without them the 5-5-5 layout applies, in which
        // the top bit of 0xFFFF has no effect.
        if (wideGreen) {
            for (uint32_t mask : {red, green, uint16_t{0x1F}}) packed.U32(mask);
        }
        for (uint16_t pixel : {red, green, uint16_t{0x1F}, uint16_t{0xFFFF}}) packed.U16(pixel);
        Sheet sheet(kBlack);
        SetDibPixels(sheet.surface, ParseDib(packed.bytes()).value());
        // The picture is four pixels wide, so the fifth letter is the sheet's own black.
        EXPECT_EQ(sheet.Row(0, 5), "rgbwk");
    }
}

TEST(BitmapCache, DropsWhatWasUsedLongestAgo) {
    auto add = [](RecordId id, int variant) {
        CachedBitmap bitmap;
        // Five rows of 20 bytes, so each entry weighs 100.
        bitmap.image.emplace(5, 5, 32);
        return AddToBitmapCache(id, variant, bitmap);
    };
    InitBitmapCache(3);
    // Adding 3 a second time replaces its entry, which keeps the total at 300.
    for (RecordId id : {1, 2, 3, 3}) add(id, 1);
    EXPECT_EQ(BitmapCacheBytes(), 300U);
    // The lookup itself counts as a use: it makes 2 the oldest entry, so adding 4 pushes out 2 and
    // not 1.
    EXPECT_TRUE(LookupBitmapCache(1, 1));
    add(4, 1);
    EXPECT_FALSE(LookupBitmapCache(2, 1));
    EXPECT_EQ(TrimBitmapCache(0), 0U);
    // Whole bitmaps are dropped, so asking for 1 frees 100, and the oldest entry at this point is
    // 3.
    EXPECT_EQ(TrimBitmapCache(1), 100U);
    EXPECT_FALSE(LookupBitmapCache(3, 1));

    add(3, kWholePicture);
    ForgetCachedPicture(3);  // the next picture keeps its numbers
    EXPECT_FALSE(LookupBitmapCache(3, kWholePicture));
    EXPECT_TRUE(LookupBitmapCache(4, 1));

    InitBitmapCache(0);
    // A cache without places refuses the bitmap.
    EXPECT_FALSE(add(1, 1));
}

TEST(Palettes, ChecksumsAndStock) {
    EXPECT_EQ(PaletteChecksum({{Rgb(0x12, 0x34, 0x56)}, {}}), 0x57371200U);
    EXPECT_EQ(PaletteChecksum({{kBlack, kWhite}, {}}), 0xFDFCFF00U);
    for (int size : {16, 256}) {
        const Palette palette = StockPalette(size);
        EXPECT_EQ(std::ssize(palette.colors), size);
        EXPECT_EQ(std::ssize(std::set(palette.colors.begin(), palette.colors.end())), size);
        EXPECT_EQ(palette.colors.back(), kWhite);
    }
}

TEST(Palettes, ThePiecesOwnColorsAndASavedChange) {
    EXPECT_EQ(PieceWindowColor(), kWhite);
    EXPECT_EQ(PieceTransparentColor(), Rgb(255, 0, 255));
    // The background has red in its lowest byte. Each palette entry is red, green, blue and a flag
    // byte, and the flags end up in a list of their own, here 0 and 4.
    OpenedPiece piece(R"(
piece "P"
    background = u32 0x020000FF
    palette = u16 0x300 2 hex 00FF0000 0000FF04
)");
    EXPECT_EQ(PieceWindowColor(), kRed);
    const Palette own = {{kGreen, kBlue}, {0, 4}};
    ResetPiecePalette();
    EXPECT_EQ(*GetPiecePalette(), own);
    // The piece's own palette is saved without its entries, as eight bytes whose last two hold a
    // count of 0. A changed palette adds four bytes per entry.
    EXPECT_EQ(SavePaletteState(), (Bytes{0, 0, 1, 0, 0, 3, 0, 0}));

    ASSERT_TRUE(ChangePiecePalette({{kRed}, {}}, kPaletteTakesAllEntries | kPaletteKeepsSystemColors, false));
    Bytes saved = SavePaletteState();
    EXPECT_EQ(saved, (Bytes{0, 0, 0, 0, 0, 3, 1, 0, 255, 0, 0, 0}));
    ResetPiecePalette();
    RestorePaletteState(saved);
    EXPECT_EQ(SavePaletteState(), saved);
    // The count now promises 200 entries while the data holds one, so restoring must fall back to
    // the piece's own palette instead of reading past the end.
    saved[6] = 200;  // more entries than there are
    RestorePaletteState(saved);
    EXPECT_EQ(*GetPiecePalette(), own);
}

TEST(Palettes, FitAroundTheSystemsColours) {
    constexpr Color kOwn = Rgb(1, 2, 3), kOther = Rgb(9, 8, 7);
    const Palette few = {{kWhite, kBlack, kOwn, kRed, kWhite, kOther, kOwn, kBlack}, {}};
    Palette fitted = FitPaletteToSystem(few, PaletteUse::kKeepsSystemColors);
    EXPECT_EQ(fitted.colors.size(), 256U);
    // The system's colours fill the first ten and last ten entries. Own colours start at 10 in
    // order of first appearance, duplicates and colours the system already has take no entry, and
    // unused ones are black.
    EXPECT_EQ(std::vector(&fitted.colors[9], &fitted.colors[13]),
              (std::vector{Rgb(166, 202, 240), kOwn, kOther, kBlack}));
    EXPECT_EQ(fitted.colors[249], kRed);
    // Fitting a palette that already fits must change nothing.
    EXPECT_EQ(fitted, FitPaletteToSystem(fitted, PaletteUse::kKeepsSystemColors));
    fitted = FitPaletteToSystem(few, PaletteUse::kTakesAllEntries);
    // Now black and white alone have fixed places, at the two ends, so red needs an entry of its
    // own.
    EXPECT_EQ(std::vector(&fitted.colors[0], &fitted.colors[4]), (std::vector{kBlack, kOwn, kRed, kOther}));
    EXPECT_EQ(fitted.colors[255], kWhite);

    Palette many;  // greens, which lie the nearer to black the darker they are
    // These 256 colours compete for the 236 entries between the system's. Those closest to a
    // system colour, such as (0, 1, 0) beside black, are given up first, while those far from one
    // are kept.
    for (int i = 1; i <= 256; ++i) many.colors.push_back(Rgb(0, i <= 128 ? i : 255, i <= 128 ? 0 : i - 128));
    fitted = FitPaletteToSystem(many, PaletteUse::kKeepsSystemColors);
    const auto has = [&](Color color) { return std::ranges::count(fitted.colors, color); };
    EXPECT_EQ(has(Rgb(0, 1, 0)) + has(Rgb(0, 127, 0)) + has(Rgb(0, 255, 1)), 0);
    EXPECT_EQ(has(Rgb(0, 64, 0)) + has(Rgb(0, 255, 60)), 2);
    EXPECT_EQ(has(kBlack), 1) << "no entry is wasted";
}

}  // namespace
}  // namespace player
