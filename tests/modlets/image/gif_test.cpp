/*
 * Builds small GIF files byte by byte and checks what the reader makes of them. kScreen is the
 * shared start of a file, with a screen and four colours, and Image adds an image of one row whose
 * LZW codes the test chooses, so that damage can be placed exactly. The helpers of ImageTest write
 * the bytes to a file, read it and leave the result in `image_` for the checks. One test takes its
 * files from another encoder instead.
 */
#include "tests/modlets/image/image_fixture.h"

namespace {

// The screen is 9 by 9. 0x81 announces 2^(1 + 1) = 4 colours, so index 0 is `aaa` and index 3 is
// `ddd`.
const std::string kScreen = "GIF89a" + Bytes({9, 0, 9, 0, 0x81, 0, 0}) + "aaabbbcccddd";
const std::string kSecondIsTransparent = Bytes({0x21, 0xF9, 4, 1, 0, 0, 1, 0});
constexpr int kClear = 4, kEnd = 5;  // for pixels of two bits

// One row at 3, 2, of so few codes that all have the first size. Each byte is a block of its own.
std::string Image(int width, std::initializer_list<int> codes, const std::string& colors = "",
                  int pixelBits = 2) {
    uint64_t bits = 0;
    int count = 0;
    // Codes are packed from the lowest bit up. At 3 bits each, {kClear, 3, 1} gives 4 + (3 << 3) +
    // (1 << 6) = 0x5C in nine bits, hence two blocks. All codes together must fit into 64 bits.
    for (const int code : codes)
        bits |= static_cast<uint64_t>(code) << std::exchange(count, count + pixelBits + 1);
    std::string bytes =
        ',' + Bytes({3, 0, 2, 0, width, 0, 1, 0, colors.empty() ? 0 : 0x80}) + colors + Bytes({pixelBits});
    for (; count > 0; count -= 8, bits >>= 8) bytes += Bytes({1, static_cast<int>(bits & 255)});
    return bytes + '\0';
}

using GifTest = ImageTest;

TEST_F(GifTest, ImagesOfAnotherEncoderComeBackAsTheyWere) {
    // At heights of 1 and 2, some passes of an interlaced image have no rows.
    for (const auto& [width, height] : {std::pair{300, 200}, {1, 5000}, {9, 1}, {9, 2}, {9, 5}})
        for (const std::string options : {"", "-interlace", "-noclear"})
            EXPECT_TRUE(PixelsOf(kGif, Converted(Ppm(width, height), "pamtogif " + options + " IN >OUT"),
                                 kRgb) == Pattern(width, height))
                << width << " x " << height << ' ' << options;
}

TEST_F(GifTest, TheTransparentIndexIsNamedOrBecomesAlpha) {
    EXPECT_EQ(PixelsOf(kGif, kScreen + Image(2, {kClear, 3, 1})), Bytes({3, 1}));
    EXPECT_EQ(image_->offered, (Types{kIndexed, kRgb}));
    EXPECT_EQ(image_->format.hasTransparentIndex, 0);
    EXPECT_EQ(image_->format.paletteCount, 256);
    // Eight bits widen to sixteen by * 257, so 0x64 becomes 0x6464.
    EXPECT_EQ(image_->format.palette[3].blue, 'd' * 257);
    EXPECT_EQ(image_->format.palette[4].blue, 0);

    // Outside a block, its `,` would start an image and its `;` would end the file.
    const std::string comment = Bytes({0x21, 0xFE, 2, ',', ';', 0});
    EXPECT_EQ(
        PixelsOf(kGif, kScreen + kSecondIsTransparent + comment + "junk" + Image(2, {kClear, 3, 1}), kRgba),
        std::string("ddd\xFF") + "bbb" + '\0');
    EXPECT_EQ(image_->offered, (Types{kIndexed, kRgba, kRgb}));
    EXPECT_EQ(image_->format.hasTransparentIndex, 1);
    EXPECT_EQ(image_->format.transparentIndex, 1);
}

TEST_F(GifTest, DamagedCodesStillGiveAWholeImage) {
    const std::pair<std::string, std::string> cases[] = {
        {Image(4, {2, 6}), Bytes({2, 2, 2, 0})},           // no clear code, no end code
        {Image(4, {3, kEnd, 1, 1}), Bytes({3, 0, 0, 0})},  // an early end
        {Image(3, {kClear, 7, 1}), Bytes({0, 1, 0})},      // no pixel behind the clear code
        {Image(4, {1, 7, 2}), Bytes({1, 1, 1, 2})},        // a code that is not known yet
        {Image(2, {0x702, 1}, "", 11), Bytes({2, 1})},     // more bits than an index has
        {Image(3, {kClear, 1, 2}).substr(0, 11), Bytes({0, 0, 0})}};
    // In the last case the cut after 11 bytes leaves the image header and the bit count, but no
    // codes.
    for (const auto& [image, pixels] : cases) EXPECT_EQ(PixelsOf(kGif, kScreen + image), pixels);

    // A missing or unusable image means no more images, while a bad file header, below, means
    // damage.
    for (const std::string& image :
         {Image(1, {1}, "", 12), Image(1, {1}, "", 1), std::string(",\1"), std::string()})
        EXPECT_EQ(Read(kGif, kScreen + image), ZelError::kNoMoreImages);
    EXPECT_EQ(Read(kGif, "GIF89a\1"), ZelError::kDamagedMedia);
    EXPECT_EQ(Read(kGif, "JIF" + kScreen.substr(3)), ZelError::kDamagedMedia);
}

TEST_F(GifTest, EachReadGivesTheNextImage) {
    // The first has colours of its own, and codes to spare that look like the end of the file.
    const auto reader = ReaderOf(kGif, kScreen + Image(1, {1, ';'}, "xxxyyy", 7) + Image(1, {1}) + ';');
    // Keeps a source and a place of its own: setting its source does not move `reader`, and it
    // refuses the selector that `reader` gave out.
    const auto other = ZelQuery<IZelReader>(*reader);
    char name[16];
    ZelRef<IZelDict> selector;
    EXPECT_EQ(reader->GetNthUserSelector(1, name, selector.Out()), ZelError::kBadArgument);
    ASSERT_EQ(Read(*reader, kRgb), ZelError::kOk);
    EXPECT_EQ(image_->pixels, "yyy");
    ASSERT_EQ(other->SetReaderDataSource(DataOf(kGif.path).get()), ZelError::kOk);

    ASSERT_EQ(reader->GetNthUserSelector(1, name, selector.Out()), ZelError::kOk);
    EXPECT_STREQ(name, "Frame 0");
    EXPECT_EQ(Number(*selector, "PixelFormat_FrameNumber"), 1);
    EXPECT_EQ(Number(*selector, "PixelFormat_XOffset"), 3);
    EXPECT_EQ(reader->SetCurrentSelector(selector.get()), ZelError::kOk);
    EXPECT_EQ(other->SetCurrentSelector(selector.get()), ZelError::kBadArgument);
    ASSERT_EQ(Read(*reader, kRgb), ZelError::kOk);
    EXPECT_EQ(image_->pixels, "bbb");
    EXPECT_EQ(Read(*reader), ZelError::kNoMoreImages);
    EXPECT_EQ(Read(*reader), ZelError::kNoMoreImages);

    // Setting the source again starts over at the first image.
    ASSERT_EQ(reader->SetReaderDataSource(DataOf(kGif.path).get()), ZelError::kOk);
    ASSERT_EQ(Read(*reader, kRgb), ZelError::kOk);
    EXPECT_EQ(image_->pixels, "yyy");
}

TEST_F(GifTest, OnlyKnownVersionsAreRecognisedButOthersAreRead) {
    const std::string odd = "GIF88a" + kScreen.substr(6) + Image(1, {1});
    EXPECT_EQ(CanRead(kGif, "GIF87a"), ZelError::kOk);
    EXPECT_EQ(CanRead(kGif, "GIF87"), ZelError::kBadArgument);
    EXPECT_EQ(CanRead(kGif, odd), ZelError::kNotThisFormat);
    EXPECT_EQ(Read(kGif, odd), ZelError::kOk);
}

}  // namespace
