/*
 * Checks reading and writing through one class, which is both reader and writer. Sources are built
 * as bytes or by command-line tools, and a written file is compared byte by byte or read back. To
 * write, options are set first, then a reader is given as the source, then the medium is named.
 * Options stay with the writer from one write to the next, which several tests depend on.
 */
#include <filesystem>

#include "platform/controls/dialogs.h"
#include "tests/modlets/image/image_fixture.h"
#include "tests/platform/test_screen.h"

namespace {

constexpr char kDepth[] = "PixelFormat_BitsPerPixel", kCompression[] = "PixelFormat_Compression";
constexpr char kWritten[] = "D:\\NEW.TGA";

std::string Header(int type, int width, int height, int depth, int descriptor, int mapLength = 0,
                   int mapBits = 0) {
    // Numbers of two bytes have the low one first: a width of 300 is 44, 1. Bit 0x20 of the
    // descriptor puts the top row first, and its low four bits count the alpha bits.
    return Bytes({0, mapLength > 0, type, 0, 0, mapLength, mapLength >> 8, mapBits, 0, 0, 0, 0, width,
                  width >> 8, height, height >> 8, depth, descriptor});
}

class TargaTest : public ImageTest {
 protected:
    ZelRef<IZelWriter> Writer(int32_t depth, int32_t compression) {
        auto writer = Create<IZelWriter>(kTarga.reader);
        ZelRef<IZelDict> options;
        // Starting from the defaults leaves the dictionary complete, with just these two entries
        // changed.
        EXPECT_EQ(writer->GetDefaultWriterOptions(options.Out()), ZelError::kOk);
        EXPECT_EQ(options->Put(ZelDictType::kLong, &depth, 4, kDepth), ZelError::kOk);
        EXPECT_EQ(options->Put(ZelDictType::kLong, &compression, 4, kCompression), ZelError::kOk);
        EXPECT_EQ(writer->SetWriterOptions(options.get()), ZelError::kOk);
        return writer;
    }
    ZelError Write(IZelWriter& writer, const Format& format, const std::string& bytes,
                   const char* path = kWritten) {
        // The reader is held here until the write is over, since the rows are fetched from it only
        // then.
        const auto reader = ReaderOf(format, bytes);
        EXPECT_EQ(writer.SetWriterDataSource(reader.get()), ZelError::kOk);
        return writer.WriteToZelStorageMedium({kZelMediumFile, const_cast<char*>(path)});
    }
    std::string Written(int32_t depth, int32_t compression, const Format& format, const std::string& bytes) {
        EXPECT_EQ(Write(*Writer(depth, compression), format, bytes), ZelError::kOk);
        return TextOf(kWritten);
    }

    // One dot, with a map of white and black. Its rows come from the top, which matters for
    // packing.
    const std::string whiteGif_ =
        "GIF89a" + Bytes({1, 0, 1, 0, 0x80, 0, 0, 255, 255, 255, 0,    0, 0, 0x2C, 0,
                          0, 0, 0, 1, 0,    1, 0, 0,   2,   2,   0x44, 1, 0, 0x3B});
};

TEST_F(TargaTest, EachKindOfFileBecomesRgb) {
    // Without bit 0x20 the bottom row comes first, so "abcdef" in two rows gives "fed" above
    // "cba", with blue and red exchanged. Five bits widen by repeating their upper ones: 16
    // becomes 16 * 8 + 4 = 132. The id and an unneeded map are skipped, an index behind the map
    // gives black, and a run longer than the image is cut off.
    const std::pair<std::string, std::string> cases[] = {
        {Header(2, 1, 2, 24, 0) + "abcdef", "fedcba"},
        {Header(2, 2, 1, 16, 1) + Little(0x7FFF, 2) + Little(0x8000 | 16 << 10 | 1, 2),
         Bytes({255, 255, 255, 132, 0, 8})},
        {Header(2, 1, 1, 24, 0, 2, 8).replace(0, 1, "\3") + "id!" + "mm" + "abc", "cba"},
        {Header(3, 1, 2, 8, 0) + "ab", "bbbaaa"},
        {Header(3, 1, 2, 8, 0x20) + "ab", "aaabbb"},
        {Header(1, 2, 1, 8, 0, 1, 15) + Little(31, 2) + Bytes({0, 1}), Bytes({0, 0, 255, 0, 0, 0})},
        {Header(1, 1, 1, 8, 0, 300, 24) + Repeated("abc", 300) + "\xFF", "cba"},
        {Header(11, 2, 3, 8, 0) + "\x82"
                                  "a\2bcd",
         "cccdddaaabbbaaaaaa"},  // both packets reach into the next row
        {Header(10, 1, 1, 32, 8) + "\xFF"
                                   "abcd",
         "cba"}};
    for (const auto& [file, pixels] : cases) EXPECT_EQ(PixelsOf(kTarga, file), pixels);
    // These two speak of the last case, whose 32 bits are the reason that kRgba is offered too.
    EXPECT_EQ(image_->order, ZelRowOrder::kBottomFirst);
    EXPECT_EQ(image_->offered, (Types{kRgb, kRgba}));
    EXPECT_EQ(PixelsOf(kTarga, Header(2, 1, 1, 32, 0) + "abcd", kRgba), "cbad");
    // Files from another encoder, which packs the rows unless told -norle.
    for (const std::string options : {"-rgb", "-cmap", "-rgb -norle"})
        EXPECT_TRUE(PixelsOf(kTarga, Converted(Ppm(300, 200), "ppmtotga " + options + " IN >OUT")) ==
                    Pattern(300, 200))
            << options;
}

TEST_F(TargaTest, ProbingAsksMoreThanReading) {
    constexpr ZelError kYes = ZelError::kOk, kNo = ZelError::kNotThisFormat, kBad = ZelError::kBadArgument;
    // First the answer to the probe, then that of a full read. The probe turns down some files
    // that can be read, such as those with a 24-bit map, but accepts files whose pixels are cut
    // short, so it goes by the header. Two dots in the packed case need six bytes and have five.
    const std::tuple<std::string, ZelError, ZelError> cases[] = {
        {Header(1, 1, 1, 8, 0, 1, 32) + "abcd" + '\0', kYes, kYes},
        {Header(1, 1, 1, 8, 0, 1, 24) + "abc" + '\0', kNo, kYes},
        {Header(2, 1, 1, 16, 0) + "ab", kNo, kYes},
        {Header(1, 1, 1, 8, 0, 1, 8) + "a" + '\0', kNo, kBad},
        {Header(2, 1, 1, 24, 0x20) + "abc", kNo, kBad},
        {Header(4, 1, 1, 8, 0) + "a", kNo, kBad},
        {Header(2, 1, 1, 24, 0) + "ab", kYes, kBad},
        {Header(10, 2, 1, 24, 0) + "\1abcde", kYes, kBad},
        {"short", kNo, kBad}};
    for (const auto& [file, probed, read] : cases) {
        // The files hold zeros and unprintable bytes, so they are escaped in the message.
        EXPECT_EQ(CanRead(kTarga, file), probed) << testing::PrintToString(file);
        EXPECT_EQ(Read(kTarga, file), read) << testing::PrintToString(file);
    }
}

TEST_F(TargaTest, TheDepthFollowsTheFirstSourceUnlessItIsSet) {
    // A depth of 12 counts as not set, as 0 does. The first source then decides, and its choice
    // holds for the later writes of this writer.
    const auto writer = Writer(12, 0);
    ASSERT_EQ(Write(*writer, kGif, whiteGif_), ZelError::kOk);
    // White is entry 0 and takes three bytes of 255. The 1022 zeros are the rest of the 256 * 4
    // map bytes and the one dot, index 0.
    EXPECT_EQ(TextOf(kWritten), Header(1, 1, 1, 8, 0, 256, 32) + "\xFF\xFF\xFF" + std::string(1022, '\0'));
    const std::string colors = Header(2, 1, 1, 24, 0) + Bytes({8, 16, 255});
    ASSERT_EQ(Write(*writer, kTarga, colors), ZelError::kOk);
    EXPECT_EQ(TextOf(kWritten).substr(0, 18), Header(1, 1, 1, 8, 0, 256, 32));

    EXPECT_EQ(Written(0, 0, kTarga, colors), colors);
    // Eight bits lose their lower three: 255, 16 and 8 become 31, 2 and 1, with red on top.
    EXPECT_EQ(Written(16, 0, kTarga, colors), Header(2, 1, 1, 16, 1) + Little(31 << 10 | 2 << 5 | 1, 2));
    // A source without alpha gives 0 there, while the next one keeps its own.
    EXPECT_EQ(Written(32, 0, kTarga, colors), Header(2, 1, 1, 32, 8) + Bytes({8, 16, 255, 0}));
    EXPECT_EQ(Written(32, 0, kTarga, Header(2, 1, 1, 32, 8) + "abcd"), Header(2, 1, 1, 32, 8) + "abcd");

    // Rows of single bits, from the top.
    const std::string bilevel = Converted("P4 3 2\n\xA0\x40", "ppm2tiff IN OUT");
    // The rows 101 and 010 become a byte for each dot, and the lower row is written first. The map
    // has white as 0 and black as 1, as in the source.
    EXPECT_EQ(Written(0, 0, kTiff, bilevel),
              Header(1, 3, 2, 8, 0, 2, 32) + Bytes({255, 255, 255, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 1}));
}

TEST_F(TargaTest, RowsArePackedEachOnItsOwn) {
    // Five r's follow each other in the source, but the row ends after the first. It is written as
    // a single dot, and the next row begins a run of four, \x83.
    EXPECT_EQ(Written(24, 1, kTarga, Header(3, 4, 2, 8, 0) + "pqqrrrrr"),
              Header(10, 4, 2, 24, 0) + '\0' + "ppp\x81qqq" + '\0' + "rrr\x83rrr");
    const std::string two = "xxxyyy";
    // A packet holds at most 128 dots and its count is one less. 300 dots make 128 + 128 + 44, so
    // the last counts are \x2B for a copy and 0x80 + 0x2B = \xAB for a run.
    EXPECT_EQ(Written(24, 1, kTarga, Header(3, 300, 2, 8, 0) + Repeated("xy", 150) + std::string(300, 'z'))
                  .substr(18),
              Repeated('\x7F' + Repeated(two, 64), 2) + '\x2B' + Repeated(two, 22) + "\xFFzzz\xFFzzz\xABzzz");
}

TEST_F(TargaTest, DitheringKeepsTheMeanColor) {
    const int color[] = {100, 150, 200};
    const std::string file =
        Written(8, 1, kTarga, Header(2, 200, 50, 24, 0) + Repeated(Bytes({200, 150, 100}), 10000));
    // Map entries have four bytes, blue first, so entry 0x24 starts at 18 + 144 = 162.
    EXPECT_EQ(file.substr(18 + 4 * 0x24, 4), Bytes({0, 36, 36, 0}));
    const std::string pixels = PixelsOf(kTarga, file);
    double sums[3] = {};
    for (size_t i = 0; i < pixels.size(); ++i) sums[i % 3] += static_cast<uint8_t>(pixels[i]);
    // The image has 200 * 50 = 10000 dots, and the mean of each color may be off by 3.
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(sums[i] / 10000, color[i], 3);
    // A row is 600 bytes. Two rows of one flat color must still differ, or the dither would show
    // as stripes.
    EXPECT_NE(pixels.substr(0, 600), pixels.substr(600, 600));
}

TEST_F(TargaTest, AFailedWriteDestroysNothing) {
    ASSERT_TRUE(WriteText(kWritten, "old"));
    EXPECT_EQ(Write(*Writer(8, 1), kGif, whiteGif_),
              ZelError::kBadArgument);  // packing needs the bottom row first
    EXPECT_EQ(TextOf(kWritten), "old");
    EXPECT_EQ(Write(*Writer(8, 0), kGif, whiteGif_, "D:\\MODLETS"), ZelError::kNotFound);
    EXPECT_EQ(Write(*Writer(8, 0), kGif, whiteGif_, "D:\\NONE\\A.TGA"), ZelError::kNotFound);
    EXPECT_EQ(Writer(8, 0)->WriteToZelStorageMedium({kZelMediumStream, nullptr}), ZelError::kBadArgument);

    const auto entries = [&] {
        return std::distance(std::filesystem::directory_iterator(drives_.Host("d")), {});
    };
    EXPECT_EQ(Write(*Writer(8, 0), kGif, whiteGif_), ZelError::kOk);
    // Takes a file that is no part of this check out of the count; remove does not mind if it is
    // absent. The count then shows that neither this write nor the failed ones left anything
    // behind.
    std::filesystem::remove(drives_.Host("d/Run16Q60.mch"));
    EXPECT_EQ(entries(), 3);  // MODLETS, the source and the image
}

TEST_F(TargaTest, TheDialogChangesTheOptionsOnlyWithOk) {
    const auto writer = Writer(16, 0);
    TestScreen screen;
    const auto ask = [&](std::vector<int> buttons, ZelRef<IZelDict>& options) {
        // The clicks are queued before the dialog opens, because the call returns only when it is
        // closed. The list must therefore end with a button that closes it. The window is looked
        // up inside the step, as it does not exist earlier.
        for (const int button : buttons)
            screen.Then([button] {
                TestScreen::Click(
                    TestScreen::MiddleOf(platform::GetDlgItem(platform::GetActiveWindow(), button)));
            });
        return writer->GetWriterOptionsFromUser(0, options.Out());
    };
    constexpr int kBits8 = 1000, kBits32 = 1003, kCompress = 1004;
    ZelRef<IZelDict> options;
    EXPECT_EQ(ask({kBits8, kCompress, platform::kIdCancel}, options), ZelError::kCancelled);
    // Ok alone hands back what the writer holds, which shows that the cancelled clicks changed
    // nothing.
    ASSERT_EQ(ask({platform::kIdOk}, options), ZelError::kOk);
    EXPECT_EQ(Number(*options, kDepth), 16);
    EXPECT_EQ(Number(*options, kCompression), 0);
    ASSERT_EQ(ask({kBits32, kBits8, kCompress, platform::kIdOk}, options), ZelError::kOk);
    // Asks the writer itself, so Ok must have stored the options and not just returned them. Of
    // the two depths clicked, the last one counts.
    ASSERT_EQ(writer->GetWriterOptions(options.Out()), ZelError::kOk);
    EXPECT_EQ(Number(*options, kDepth), 8);
    EXPECT_EQ(Number(*options, kCompression), 1);

    // An arrow takes the dot along, also to a button that does not set it itself.
    screen.Then([] { platform::SetFocus(platform::GetDlgItem(platform::GetActiveWindow(), kBits8)); });
    // Up from the first button goes round to the last of the group, so 8 turns into 32. Both steps
    // run before the click on Ok that ask adds.
    screen.Then([] { TestScreen::Key(platform::kVkUp); });
    ASSERT_EQ(ask({platform::kIdOk}, options), ZelError::kOk);
    EXPECT_EQ(Number(*options, kDepth), 32);
}

}  // namespace
