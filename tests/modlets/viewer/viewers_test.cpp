/*
 * Builds bitmap files and metafiles in memory, takes a JPEG from the test data, and checks what
 * the viewers make of them: size, properties, pixels and hit tests. Files go in through Load or
 * Reload of the sprite fixture and are drawn on a green canvas, so one row of colours tells
 * painted pixels from those left alone. Bitmap and Placeable write the headers, which lets a test
 * break a single field and expect a certain error.
 */
#include "platform/drawing/metafile_recorder.h"
#include "player/host/data/reader_finder.h"
#include "tests/modlets/viewer/sprite_fixture.h"

namespace {

using enum ZelInk;

// The defaults describe a 1 by 1 picture of 24 bits without a palette; a test names only the
// fields it changes. Pixels are taken as given, so row padding is up to the caller.
struct Bitmap {
    int width = 1, height = 1, bits = 24, planes = 1, compression = 0, colorsUsed = 0, headerSize = 40;
    std::string colors = {}, pixels = {};

    std::string Bare() const {
        std::string header = Stored(4, {headerSize, width, height}) + Stored(2, {planes, bits}) +
                             Stored(4, {compression, 0, 0, 0, colorsUsed, 0});
        // The 12-byte header stores width and height in two bytes each and has no fields for
        // compression or colours.
        if (headerSize == 12) header = Stored(4, {12}) + Stored(2, {width, height, planes, bits});
        // Fills a longer header with junk: at 124 bytes, the 84 after the known 40 are 'x' and
        // must be skipped. The sizes 40 and 12 are already exact.
        header.resize(static_cast<size_t>(headerSize), 'x');
        return header + colors + pixels;
    }
    std::string File() const {
        // The last number is where the pixels start: with the usual header and two colours, 14 +
        // 40 + 8 = 62. The file's own length is left at 0.
        return "BM" + Stored(4, {0, 0, 14 + headerSize + std::ssize(colors)}) + Bare();
    }
};

// Stored as 0xRRGGBB.
const std::string kRedWhiteBlue =
    Bitmap{.width = 3, .pixels = Stored(3, {0xFF0000, 0xFFFFFF, 0x0000FF, 0})}.File();
// Palette entries take four bytes here; the old header's entries take three.
const std::string kRedBlue = Stored(4, {0xFF0000, 0x0000FF});

class Viewers : public SpriteTest {
 protected:
    void SetUp() override { StartViewers({"Sembrix", "Brascol", "Fornick", "Nastrel", "Vintrel"}); }
};

TEST_F(Viewers, EachFormatHasOneViewerAtEveryStart) {
    const auto formats = [&] {
        std::vector<std::string> found;
        for (const auto& reader :
             player::FindReaders(session_->registry(), nullptr, IZelReceptorViewer::kId)) {
            found.push_back(reader.description->GetText(kZelKeyFileExts) + ' ' +
                            reader.description->GetText(kZelKeyFormatCategory));
        }
        return found;
    };
    // The matcher wants exactly these three, so a viewer registered twice after the restart would
    // fail just as a lost one would.
    const auto all =
        testing::UnorderedElementsAre("*.bmp;*.dib;*.rle Image", "*.wmf Image", "*.jpg;*.jpe;*.jpeg Image");
    EXPECT_THAT(formats(), all);
    // The references into the services are dropped before the services stop and the session is
    // made anew.
    images_ = {};
    context_ = {};
    player::ViewerServicesStop();
    Restart();
    EXPECT_THAT(formats(), all);
}

TEST_F(Viewers, InksCombineWithWhatIsThere) {
    ASSERT_EQ(Load("A.BMP", kRedWhiteBlue), ZelError::kOk);
    EXPECT_STREQ(viewerName_, "BMPViewer");
    // All results are over green, 0x00FF00. Under kInverse, red is turned to 0xFFFF00 and combined
    // by exclusive or to 0xFF0000, which is kBlue; under kGhost the same 0xFFFF00 is joined by or
    // and stays as it is.
    const struct {
        ZelInk ink;
        std::vector<Color> row;
    } cases[] = {{kCopy, {kRed, kWhite, kBlue}},
                 {kNotCopy, {kRed, kWhite, kBlue}},
                 {kAlpha, {kRed, kWhite, kBlue}},
                 {kBackgroundTransparent, {kRed, kGreen, kBlue}},
                 {kMatte, {kRed, kGreen, kBlue}},
                 {kReverse, {kRed, kMagenta, kBlue}},
                 {kGhost, {kGreen | kBlue, kGreen, kGreen | kRed}},
                 {kInverse, {kBlue, kGreen, kRed}},
                 {kInvertTransparent, {kMagenta, kGreen, kMagenta}}};
    for (const auto& [ink, row] : cases) EXPECT_EQ(Drawn(ink, 3), row) << static_cast<int>(ink);

    // At zoom 10 the picture is 30 by 10: x = 5 falls on red, x = 19 on white, which is
    // see-through. kCopy goes by the rectangle alone, whose lower edge at y = 10 still counts.
    EXPECT_TRUE(Contains(kTransparent, 10, 5, 9));
    EXPECT_FALSE(Contains(kTransparent, 10, 19, 9));
    EXPECT_TRUE(Contains(kCopy, 10, 19, 10));
    EXPECT_FALSE(Contains(kCopy, 10, 19, 11));

    // A second picture has a mask of its own; white that is enclosed stays under a matte.
    EXPECT_THAT(Drawn(kTransparent, 3), ElementsAre(kRed, kGreen, kBlue));
    // Three black pixels take 9 bytes, and the fourth number pads the row to 12, since rows end on
    // multiples of four bytes.
    const std::string edge = Stored(3, {0, 0, 0, 0});
    ASSERT_EQ(
        Reload(
            "B.BMP",
            Bitmap{.width = 3, .height = 3, .pixels = edge + Stored(3, {0, 0xFFFFFF, 0, 0}) + edge}.File()),
        ZelError::kOk);
    // Without this the new 3 by 3 picture would be drawn with the size of the old one.
    ASSERT_EQ(asset_->GetDefaultRect(&natural_), ZelError::kOk);
    EXPECT_THAT(Drawn(kTransparent, 3, 0), ElementsAre(kBlack, kBlack, kBlack));
    EXPECT_THAT(Drawn(kTransparent, 3, 1), ElementsAre(kBlack, kGreen, kBlack));
    EXPECT_THAT(Drawn(kMatte, 3, 1), ElementsAre(kBlack, kWhite, kBlack));

    // Drawing without media succeeds but paints nothing.
    ASSERT_EQ(asset_->FreeMedia(), ZelError::kOk);
    EXPECT_THAT(Drawn(kCopy, 1), ElementsAre(kGreen));
}

TEST_F(Viewers, BitmapFilesOfAllForms) {
    // One row of three pixels and a padding byte. Index 2 lies beyond the two colours of the
    // palette and must come out black.
    const std::string indexes = Stored(1, {0, 1, 2, 0});
    const Bitmap plain = {.width = 3, .bits = 8, .colorsUsed = 2, .colors = kRedBlue, .pixels = indexes};
    // Changes a copy of the plain file, so each case differs from it only in what it names.
    const auto changed = [&](auto change) {
        Bitmap bitmap = plain;
        change(bitmap);
        return bitmap.File();
    };
    const std::pair<const char*, std::string> shown[] = {
        {"plain", plain.File()},
        {"no file header", plain.Bare() + "padding"},
        {"long header", changed([](Bitmap& b) { b.headerSize = 124; })},
        {"too many colours", changed([](Bitmap& b) { b.colorsUsed = 300, b.colors.resize(1200); })},
        {"packed", changed([](Bitmap& b) {
             // Runs of one 0, one 1 and two hundred 2s, the last cut at the picture's width; then
             // a literal run that promises nine bytes and has one. Neither may spoil the row.
             b.compression = 1, b.pixels = Stored(1, {1, 0, 1, 1, 200, 2, 0, 9, 1});
         })},
        {"old header", Bitmap{.width = 3,
                              .bits = 4,
                              .headerSize = 12,
                              .colors = Stored(3, {0xFF0000, 0x0000FF}) + std::string(42, 0),
                              .pixels = "\x01\x20.."}
                           .File()},
        {"cut short", Bitmap{.width = 3, .pixels = Stored(3, {0xFF0000, 0x0000FF})}.File()}};
    // All forms show the same row: red, blue, black, then the canvas. The old header has a full
    // palette of 16 * 3 = 48 bytes and pixels of half a byte; the short file lacks its third
    // pixel, which turns black.
    for (const auto& [what, file] : shown) {
        ASSERT_EQ(Load("A.DIB", file), ZelError::kOk) << what;
        EXPECT_THAT(Drawn(kCopy, 4), ElementsAre(kRed, kBlue, kBlack, kGreen)) << what;
        EXPECT_EQ(Property("size"), std::to_string(file.size()));
    }
    // The last file shown has 24 bits. Properties that belong to sound are errors for a picture,
    // which Property gives as "?".
    EXPECT_EQ(Property("colorDepth") + Property("format") + Property("sampleRate") + Property("playRate"),
              "24BMP??");

    // The two headers need 14 + 40 = 54 bytes, so 53 are one too few. Byte 10 is where the file
    // names the start of its pixels, and 9999 is past the end. Zero colours at 8 bits mean 256, a
    // palette of 1024 bytes that is not there.
    const std::pair<ZelError, std::string> refused[] = {
        {ZelError::kNotReady, plain.File().substr(0, 53)},
        {ZelError::kUnsupportedFormat, changed([](Bitmap& b) { b.bits = 16; })},
        {ZelError::kUnsupportedFormat, changed([](Bitmap& b) { b.planes = 0; })},
        {ZelError::kUnsupportedFormat, changed([](Bitmap& b) { b.height = -1; })},
        {ZelError::kUnsupportedFormat, plain.File().replace(10, 4, Stored(4, {9999}))},
        {ZelError::kEndOfData, changed([](Bitmap& b) { b.colorsUsed = 0; })},
        {ZelError::kNoMemory, changed([](Bitmap& b) { b.width = b.height = 30000; })}};
    for (const auto& [error, file] : refused) EXPECT_EQ(Reload("B.BMP", file), error);
    // After a refused file nothing is painted and the size falls back to 200 by 200.
    EXPECT_THAT(Drawn(kCopy, 1), ElementsAre(kGreen));
    ASSERT_EQ(asset_->GetDefaultRect(&natural_), ZelError::kOk);
    EXPECT_EQ(natural_, (ZelRect{0, 0, 200, 200}));
}

TEST_F(Viewers, ADrawingOfOneBitKeepsItsBlackAndWhite) {
    // The same picture twice, with the palette turned round and the bits turned with it: the
    // highest bit is the left pixel, so both give black, then white.
    for (const auto& [colors, pixels] : {std::pair(Stored(4, {0, 0xFFFFFF}), 0b01'000000),
                                         std::pair(Stored(4, {0xFFFFFF, 0}), 0b10'000000)}) {
        ASSERT_EQ(
            Load("A.BMP",
                 Bitmap{
                     .width = 2, .bits = 1, .colorsUsed = 2, .colors = colors, .pixels = Stored(4, {pixels})}
                     .File()),
            ZelError::kOk);
        EXPECT_THAT(Drawn(kCopy, 2), ElementsAre(kBlack, kWhite));
        EXPECT_THAT(Drawn(kTransparent, 2), ElementsAre(kBlack, kGreen));
    }
}

// 40 x 20, with one half in a colour.
std::string HalfFilled(int left, Color color) {
    // Only the half from `left` on is painted; the other half has no drawing command and shows how
    // an ink treats unpainted ground.
    platform::MetafileRecorder recorder({40, 20});
    recorder.canvas().FillRect({left, 0, left + 20, 20}, color);
    const platform::Metafile metafile = recorder.Finish();
    return {metafile.bytes().begin(), metafile.bytes().end()};
}
std::string Placeable(int left, int top, int right, int bottom, int unitsInAnInch) {
    // A header of 22 bytes in front of the metafile: the signature, then nine numbers of two
    // bytes, with the frame in the order left, top, right, bottom.
    return Stored(4, {0x9AC6CDD7}) + Stored(2, {0, left, top, right, bottom, unitsInAnInch, 0, 0, 0});
}

TEST_F(Viewers, AMetafileFillsItsFrame) {
    // Frames are turned into pixels at 96 to the inch: -300 at 1440 units is -300 * 96 / 1440 =
    // -20, and 150 is 10. No header, or no units in it, gives 640 by 480. A frame upside down is
    // put the right way up.
    const std::pair<std::string, ZelRect> frames[] = {
        {"", {0, 0, 480, 640}},
        {Placeable(0, 0, 100, 50, 0), {0, 0, 480, 640}},
        {Placeable(0, 0, 100, 50, 96), {0, 0, 50, 100}},
        {Placeable(-300, 150, -240, 180, 1440), {10, -20, 12, -16}},
        {Placeable(-300, 180, -240, 150, 1440), {10, -20, 12, -16}}};  // upside down
    for (const auto& [header, frame] : frames) {
        ASSERT_EQ(Load("A.WMF", header + HalfFilled(0, kRed)), ZelError::kOk);
        EXPECT_EQ(natural_, frame);
    }
    // The last frame is 4 by 2, so two columns are red and two unpainted. kCopy and kMatte leave
    // the unpainted ones green, but kReverse treats them as white and makes them magenta.
    EXPECT_THAT(Drawn(kCopy, 5), ElementsAre(kRed, kRed, kGreen, kGreen, kGreen));
    EXPECT_THAT(Drawn(kReverse, 5), ElementsAre(kRed, kRed, kMagenta, kMagenta, kGreen));
    EXPECT_THAT(Drawn(kMatte, 5), ElementsAre(kRed, kRed, kGreen, kGreen, kGreen));
    // At zoom 4 the picture is 16 wide: x = 3 is in the painted half, x = 13 is not, which matters
    // to kMatte but not to kCopy.
    EXPECT_TRUE(Contains(kMatte, 4, 3, 4));
    EXPECT_FALSE(Contains(kMatte, 4, 13, 4));
    EXPECT_TRUE(Contains(kCopy, 4, 13, 4));

    // On a canvas with an origin of its own, as when a picture is played.
    ASSERT_EQ(Reload("B.WMF", frames[3].first + HalfFilled(20, kBlue)), ZelError::kOk);
    for (const ZelInk ink : {kCopy, kMatte}) {
        // An origin of -1 moves all drawing one pixel to the right, so the picture takes columns 1
        // to 4. Column 0 is outside it and not looked at.
        canvas().state.windowOrigin = {-1, 0};
        EXPECT_THAT(Drawn(ink, 6), ElementsAre(testing::_, kGreen, kGreen, kBlue, kBlue, kGreen));
    }
    EXPECT_EQ(Reload("C.WMF", std::string(60, 'x')), ZelError::kNotReady);
}

TEST_F(Viewers, TheGenericOneShowsWhatAReaderReads) {
    std::filesystem::copy_file(TestDataFolder() + "/jpeg/white_black.jpg", drives_.Host("d/GIVEN"));
    const std::string jpeg = TextOf("GIVEN");
    ASSERT_EQ(Load("A.JPG", jpeg), ZelError::kOk);
    EXPECT_STREQ(viewerName_, "TEPViewer");
    EXPECT_EQ(natural_, (ZelRect{0, 0, 8, 16}));
    EXPECT_EQ(Property("format") + Property("colorDepth") + Property("sampleRate"), "JPEG24?");
    // The picture is 16 by 8, white on the left and black from column 8 on.
    EXPECT_EQ(Drawn(kCopy, 9)[7], kWhite);
    EXPECT_EQ(Drawn(kTransparent, 9)[7], kGreen);
    // Reads the row left by the transparent drawing above: black is still painted there.
    EXPECT_EQ(Row(9)[8], kBlack);
    // The hit test changes between x = 6 and x = 7, one column before the first black one.
    EXPECT_FALSE(Contains(kTransparent, 1, 6, 4));
    EXPECT_TRUE(Contains(kTransparent, 1, 7, 4));
    EXPECT_TRUE(Contains(kAlpha, 1, 0, 0));

    EXPECT_TRUE(IsFailure(Reload("B.JPG", jpeg.substr(0, 30))));
    // The failed load still leaves the new name, with a size of 0 and nothing of the old picture.
    EXPECT_EQ(Property("filename") + Property("size"), "B.JPG0");
    // Called directly because Drawn would count this error as a failed test.
    EXPECT_EQ(actor_->Image(Sprite(kCopy, 1), {}, context_.get()), ZelError::kNotReady);
}

}  // namespace
