/*
 * Builds small images in memory, reads them through the reader and compares the pixels. A tile is
 * a coding byte with its data, and a 512-byte head and a table of places come before the tiles.
 * The checks on image_ see the latest read, so those behind a loop speak of its last case.
 */
#include "tests/modlets/image/image_fixture.h"

namespace {

enum Model : uint32_t { kColors, kInks, kGreys };

std::string Flat(int value) { return Bytes({2, value}); }
std::string Packed(const std::string& bytes) {
    return '\1' + Little(static_cast<uint32_t>(bytes.size()), 4) + bytes;
}

// With 118.11 dots a centimetre. The tiles are those of the first levels.
std::string Pxf(Model model, uint32_t samples, uint32_t width, uint32_t height,
                const std::vector<std::string>& tiles) {
    std::string file(18, ' '), data;
    for (const uint32_t field : {100u, width, height, 1u, 118110u, samples, uint32_t{model}})
        file += Little(field, 4);
    file.resize(512);
    for (const std::string& tile : tiles) {
        // Places count from the start of the file, so this must come before the tile joins data.
        // With five tiles the first is at 512 + 20 = 532, and after a flat tile of two bytes the
        // next is at 534.
        file += Little(static_cast<uint32_t>(512 + 4 * tiles.size() + data.size()), 4);
        data += tile;
    }
    return file + data;
}

using PxfTest = ImageTest;

TEST_F(PxfTest, EachColorModelComesInEachTypeThatItOffers) {
    // The samples lie one behind the other, not mixed, and each has its own coding byte. For the
    // inks, red is 255 - 10 - 230 = 15, while blue would be -5 and stops at 0.
    const std::string tile = Flat(10) + Flat(20) + Flat(30) + Flat(230) + Flat(50);
    const struct {
        Model model;
        uint32_t samples;
        std::vector<std::pair<ZelPixelType, std::string>> offers;
    } cases[] = {
        {kColors, 3, {{kRgb, Bytes({10, 20, 30})}}},
        {kColors, 4, {{kRgba, Bytes({10, 20, 30, 230})}, {kRgb, Bytes({10, 20, 30})}}},
        {kInks,
         5,
         {{kCmyk, Bytes({10, 20, 30, 230})}, {kRgba, Bytes({245, 235, 225, 50})}, {kRgb, Bytes({15, 5, 0})}}},
        {kGreys,
         2,
         {{kIndexAndAlpha, Bytes({10, 20})},
          {kIndexed, Bytes({10})},
          {kRgb, Bytes({10, 10, 10})},
          {kRgba, Bytes({10, 10, 10, 20})}}},
    };
    for (const auto& [model, samples, offers] : cases) {
        Types types;
        for (const auto& [type, pixel] : offers) {
            EXPECT_EQ(PixelsOf(kPxf, Pxf(model, samples, 2, 1, {tile}), type), pixel + pixel) << model;
            types.push_back(type);
        }
        EXPECT_EQ(image_->offered, types);
    }
    // 118.11 * 2.54 is 299.9994, and the fraction is dropped.
    EXPECT_EQ(image_->format.horizontalResolution, 299);
    EXPECT_EQ(image_->format.palette[200].green, 200 * 257);
}

TEST_F(PxfTest, TilesMakeUpTheLevelThatIsChosen) {
    const std::string plain = '\0' + Repeated(std::string(128, 'p') + std::string(128, 'q'), 64);
    // Two by two tiles of 128 by 128 cover 130 by 129, and the fifth is the next level. The count
    // \x82 repeats a byte twice and \3 copies three bytes. The copy of 127 finds only three, so
    // zeros follow; the runs of d make 25400 bytes, of which 16384 fit.
    const std::string file = Pxf(kGreys, 1, 130, 129,
                                 {Flat('a'), plain,
                                  Packed("\x82"
                                         "A\3xyz\x7F"
                                         "cut"),
                                  Packed(Repeated("\xFF"
                                                  "d",
                                                  200)),
                                  Flat('h')});
    const std::string left(128, 'a');
    EXPECT_TRUE(PixelsOf(kPxf, file) ==
                Repeated(left + "pp" + left + "qq", 64) + "AAxyzcut" + std::string(120, '\0') + "dd");

    const ZelRef<ImageKeeper> half(new ImageKeeper);
    // The second size offered is half the first, rounded down: 65 by 64.
    half->wantedSize = 1;
    ASSERT_EQ(ReaderOf(kPxf, file)->Read(half.get(), IZelReceptorPixels::kId), ZelError::kOk);
    EXPECT_EQ(half->format.width, 65);
    EXPECT_TRUE(half->pixels == std::string(65 * 64, 'h'));
}

TEST_F(PxfTest, FailuresAreNotLostInTheEnding) {
    const std::string good = Pxf(kGreys, 1, 1, 2, {Flat(1)});
    const std::pair<std::string, ZelError> cases[] = {
        {good.substr(0, 511), ZelError::kNoMemory},
        {good.substr(0, good.size() - 1), ZelError::kNoMemory},
        {Pxf(kGreys, 1, 1, 1, {"\1\xFF\xFF\xFF\xFF"}), ZelError::kNoMemory},
        {Pxf(kGreys, 1, 1, 1, {"\3"}), ZelError::kDamagedMedia},
        {Pxf(kGreys, 1, 65536, 1, {}), ZelError::kDamagedMedia},
        {std::string(good).replace(18, 1, "e"), ZelError::kDamagedMedia}};
    for (const auto& [file, error] : cases) EXPECT_EQ(Read(kPxf, file), error);
    EXPECT_EQ(ReadUntil(kPxf, good, ZelError::kTooLarge), ZelError::kTooLarge);
    // Only EndPixels sets isWhole, so the image is ended although the read fails.
    EXPECT_TRUE(image_->isWhole);
    EXPECT_EQ(ReadUntil(kPxf, good, ZelError::kEndOfData), ZelError::kOk);
}

}  // namespace
