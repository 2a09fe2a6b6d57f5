/*
 * Checks what the reader makes of images with few or many bits, several layouts and damaged
 * fields. Small files are put together from a strip and a set of tags; larger ones come from
 * command-line tools and must give back the pattern they were made from. Results are read from
 * image_, which the latest read fills.
 */
#include <map>

#include "tests/modlets/image/image_fixture.h"

namespace {

// The numbers are those of the file format. A directory must be sorted by them, which the map in
// Tags does without further care.
enum Tag {
    kWidth = 256,
    kHeight = 257,
    kBits = 258,
    kPhotometric = 262,
    kStripOffsets = 273,
    kSamples = 277,
    kStripBytes = 279,
    kXResolution = 282,
    kUnit = 296,
    kColorMap = 320,
};
enum Photometric : uint32_t { kWhiteIsZero, kBlackIsZero, kColors, kPalette, kInks = 5, kYCbCr };
using Tags = std::map<int, std::vector<uint32_t>>;

// Of one strip and, unless the tags say otherwise, one row.
std::string Tiff(Photometric photometric, uint32_t samples, uint32_t bits, uint32_t width,
                 const std::string& strip, Tags tags = {}) {
    // insert leaves existing keys alone, so the caller's tags win over these. The strip starts at
    // 8, right behind the header.
    tags.insert({{kWidth, {width}},
                 {kHeight, {1}},
                 {kBits, {bits}},
                 {kPhotometric, {photometric}},
                 {kStripOffsets, {8}},
                 {kSamples, {samples}},
                 {kStripBytes, {static_cast<uint32_t>(strip.size())}}});
    // The map holds all reds, then all greens, then all blues. With 4 bits, i = 20 is in the
    // second part and gives 10; the factor 257 widens 255 to 65535. This must be done before the
    // tags are counted.
    if (photometric == kPalette)  // colour i is (i, 10, 20)
        for (uint32_t i = 0; i < 3u << bits; ++i)
            tags[kColorMap].push_back((i >> bits == 0 ? i : (i >> bits) * 10) * 257);
    std::string data = strip, directory = Little(static_cast<uint32_t>(tags.size()), 2);
    for (const auto& [tag, values] : tags) {
        constexpr uint32_t kLong = 4, kRational = 5;
        const bool isRational = tag == kXResolution;
        // One value stands in the entry itself, several stand in data and the entry has their
        // place, taken before they are added. A resolution is a single value made of two numbers,
        // so its count is 1 although it is stored apart.
        directory += Little(static_cast<uint32_t>(tag), 2) + Little(isRational ? kRational : kLong, 2) +
                     Little(isRational ? 1 : static_cast<uint32_t>(values.size()), 4) +
                     Little(values.size() == 1 ? values[0] : static_cast<uint32_t>(8 + data.size()), 4);
        for (const uint32_t value : values) data += Little(value, 4);
    }
    return "II" + Little(42, 2) + Little(static_cast<uint32_t>(8 + data.size()), 4) + data + directory +
           Little(0, 4);
}

using TiffTest = ImageTest;

TEST_F(TiffTest, EachKindOfImageComesInEachTypeThatItOffers) {
    const std::string white = Bytes({255, 255, 255}), black = Bytes({0, 0, 0});
    // In kBilevel a 1 is black, so files where black is 0 are inverted, while kIndexed keeps the
    // bits and leaves it to the palette. Of two bits with white as 0, 1 gives 255 - 85 = 0xAA.
    // Samples of 16 bits have the low byte first and keep the high one. Inks subtract: 255 - 10 -
    // 100 = 145, and below 0 stops at 0.
    const struct {
        const char* what;
        std::string file;
        std::vector<std::pair<ZelPixelType, std::string>> offers;
    } cases[] = {
        {"white is 0",
         Tiff(kWhiteIsZero, 1, 1, 3, "\xA0"),
         {{kBilevel, "\xA0"}, {kIndexed, "\xA0"}, {kRgb, black + white + black}}},
        {"black is 0",
         Tiff(kBlackIsZero, 1, 1, 8, "\xF0"),
         {{kBilevel, "\x0F"}, {kIndexed, "\xF0"}, {kRgb, Repeated(white, 4) + Repeated(black, 4)}}},
        {"bilevel with alpha",
         Tiff(kWhiteIsZero, 2, 1, 2, "\x90"),
         {{kBilevel, "\x80"}, {kIndexed, "\x80"}, {kRgb, black + white}}},
        {"four greys",
         Tiff(kWhiteIsZero, 1, 2, 2, "\x70"),
         {{kIndexed, Bytes({0x70, 0})}, {kRgb, "\xAA\xAA\xAA" + black}}},
        {"grey with alpha", Tiff(kBlackIsZero, 2, 8, 2, "aXbY"), {{kIndexed, "ab"}, {kRgb, "aaabbb"}}},
        {"16 bits", Tiff(kColors, 3, 16, 1, "xaybzc"), {{kRgb, "abc"}}},
        {"five samples", Tiff(kColors, 5, 8, 2, "abcdXefghY"), {{kRgba, "abcdefgh"}, {kRgb, "abcefg"}}},
        {"16 colours",
         Tiff(kPalette, 1, 4, 2, "\x3F"),
         {{kIndexed, Bytes({0x3F, 0})}, {kRgb, Bytes({3, 10, 20, 15, 10, 20})}}},
        {"palette with alpha",
         Tiff(kPalette, 2, 8, 1, Bytes({7, 9})),
         {{kIndexAndAlpha, Bytes({7, 9})},
          {kRgba, Bytes({7, 10, 20, 9})},
          {kIndexed, Bytes({7})},
          {kRgb, Bytes({7, 10, 20})}}},
        {"inks",
         Tiff(kInks, 4, 8, 1, Bytes({10, 100, 200, 100})),
         {{kCmyk, Bytes({10, 100, 200, 100})}, {kRgb, Bytes({145, 55, 0})}}},
    };
    for (const auto& [what, file, offers] : cases) {
        Types types;
        for (const auto& [type, pixels] : offers) {
            EXPECT_EQ(PixelsOf(kTiff, file, type), pixels) << what << ", type " << static_cast<int>(type);
            // There is one row, so its length is that of all the pixels.
            EXPECT_EQ(image_->format.rowBytes, std::ssize(pixels)) << what;
            types.push_back(type);
        }
        EXPECT_EQ(image_->offered, types) << what;
        // The last offer read is kRgb in all cases, hence 8 even where the file has fewer bits.
        EXPECT_EQ(image_->format.bits, 8) << what;
    }
    ASSERT_EQ(Read(kTiff, cases[0].file, kIndexed), ZelError::kOk);
    EXPECT_EQ(image_->format.bits, 1);
    EXPECT_EQ(image_->format.paletteCount, 2);
    // With white as 0, the palette runs from white to black.
    EXPECT_EQ(image_->format.palette[0].red, 65535);
    EXPECT_EQ(image_->format.palette[1].red, 0);
}

TEST_F(TiffTest, StripsTilesAndPlanesGiveTheSameRows) {
    // 75 by 53 is no multiple of the strips or tiles, so the last ones are partly filled: with 32
    // by 16, 11 columns and 5 rows remain. Separate planes must be mixed again, and -B writes the
    // high bytes first.
    for (const std::string options : {"-r 7 -c lzw", "-r 7 -p separate", "-t -w 32 -l 16 -c zip",
                                      "-t -w 16 -l 32 -p separate", "-t -w 128 -l 64 -B"}) {
        const std::string file =
            Converted(Ppm(75, 53), "ppm2tiff IN PLAIN && tiffcp " + options + " PLAIN OUT");
        EXPECT_TRUE(PixelsOf(kTiff, file) == Pattern(75, 53)) << options;
    }
    // 700 * 600 dots are 1260000 bytes in a single strip, and lzw:2 stores differences between
    // neighbours that have to be added up again.
    for (const std::string compression : {"lzw:2", "zip", "packbits"}) {  // one large strip
        const std::string file = Converted(Ppm(700, 600), "ppm2tiff -r 600 -c " + compression + " IN OUT");
        EXPECT_TRUE(PixelsOf(kTiff, file) == Pattern(700, 600)) << compression;
    }
    // 33 dots need five bytes, the last with one bit in use. The third column of tiles thus gives
    // a single bit to each row, which has to land in the right place.
    const std::string bits = Repeated("\x12\x34\x56\x78\x80", 20);
    const std::string tiled = Converted(Tiff(kWhiteIsZero, 1, 1, 33, bits, {{kHeight, {20}}}),
                                        "tiffcp -t -w 16 -l 16 -c g4 IN OUT");
    EXPECT_EQ(PixelsOf(kTiff, tiled), bits);
}

TEST_F(TiffTest, ResolutionsAreWholeDotsPerInch) {
    // Fractions are dropped: 300.9 gives 300, and 28.3 a centimetre is 71.88 an inch, so 71.
    // Without a resolution, with one of 0 or with unit 1, which means none, 72 is used.
    const std::pair<Tags, int> cases[] = {{{}, 72},
                                          {{{kXResolution, {0, 1}}}, 72},
                                          {{{kXResolution, {3009, 10}}}, 300},
                                          {{{kXResolution, {300, 1}}, {kUnit, {1}}}, 72},
                                          {{{kXResolution, {283, 10}}, {kUnit, {3}}}, 71}};
    for (const auto& [tags, dots] : cases) {
        ASSERT_EQ(Read(kTiff, Tiff(kBlackIsZero, 1, 8, 1, "a", tags)), ZelError::kOk);
        EXPECT_EQ(image_->format.horizontalResolution, dots);
    }
}

TEST_F(TiffTest, WhatCannotBeShownIsRefused) {
    // The last width needs 3 * 2^30 bytes a row, more than a signed 32-bit count can hold.
    const std::pair<std::string, ZelError> cases[] = {
        {"no image", ZelError::kDamagedMedia},
        {Tiff(kYCbCr, 3, 8, 2, "abcdef"), ZelError::kDamagedMedia},
        {Tiff(kBlackIsZero, 1, 12, 2, "abc"), ZelError::kDamagedMedia},
        {Tiff(kBlackIsZero, 1, 8, 2, "ab", {{kStripOffsets, {0xFFFFFF00}}}), ZelError::kDamagedMedia},
        {Tiff(kColors, 3, 8, 1 << 30, "abc"), ZelError::kNoMemory}};
    for (const auto& [file, error] : cases) {
        EXPECT_EQ(Read(kTiff, file), error);
        // The refusal comes before the first row, so the receptor is not left with part of an
        // image.
        EXPECT_EQ(image_->rows, 0);
        EXPECT_FALSE(image_->isWhole);
    }
    EXPECT_EQ(CanRead(kTiff, cases[0].first), ZelError::kDamagedMedia);
    // The probe accepts a well-formed file even if its kind of color is refused by a read.
    EXPECT_EQ(CanRead(kTiff, cases[1].first), ZelError::kOk);
}

TEST_F(TiffTest, EachReadNeedsASourceOfItsOwnAndMayBeEndedEarly) {
    const auto reader = ReaderOf(kTiff, Tiff(kColors, 3, 8, 1, "abc"));
    EXPECT_EQ(Read(*reader), ZelError::kOk);
    // The first read has used up the source, so a second one fails until a new source is set.
    EXPECT_EQ(Read(*reader), ZelError::kNoMemory);
    const std::string twoRows = Tiff(kBlackIsZero, 1, 8, 2, "wxyz", {{kHeight, {2}}});
    ASSERT_TRUE(WriteText(kTiff.path, twoRows));
    // The reference to the data object ends with this statement, so the reader must keep its own
    // for the read that follows.
    ASSERT_EQ(reader->SetReaderDataSource(DataOf(kTiff.path).get()), ZelError::kOk);
    EXPECT_EQ(Read(*reader), ZelError::kOk);
    EXPECT_EQ(image_->pixels, "wxyz");

    // A receptor that stops with kEndOfData has had enough: the read succeeds and the image is
    // ended. Other errors are passed on, and EndPixels is then not called.
    EXPECT_EQ(ReadUntil(kTiff, twoRows, ZelError::kEndOfData), ZelError::kOk);
    EXPECT_TRUE(image_->isWhole);
    EXPECT_EQ(ReadUntil(kTiff, twoRows, ZelError::kTooLarge), ZelError::kTooLarge);
    EXPECT_FALSE(image_->isWhole);
}

}  // namespace
