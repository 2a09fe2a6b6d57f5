/*
 * Tests how images get from files or delivered rows to a canvas. The receptor is told of
 * delivery_, takes a format and rows from Deliver as it would from a reader, and fills the image
 * there; Draw and Hits then use that image, and Row reads the canvas back. Other tests cover
 * acquiring by path, the counting of startups, the arithmetic of rectangles and bitmaps, smoothed
 * text, and a player without the viewer services. Rectangles are written as top, left, bottom,
 * right.
 */
#include "tests/modlets/viewer/viewer_fixture.h"

namespace {

using enum ZelPixelType;

class ImageServices : public ViewerTest {
 protected:
    void SetUp() override {
        StartViewers({"Sembrix", "Vintrel"});
        delivery_.image = Create<IZelNativeImage>(kZelNativeImage);
        receptor_ = Create<IZelReceptorPixels>("68D7E420-9621-11CF-B738-00AA00427621");
        // The receptor gets this as an untyped pointer and writes the image and depth through it,
        // so the order and types of the members must stay as they are.
        ASSERT_EQ(receptor_->SetRefCon(&delivery_), ZelError::kOk);
    }

    static ZelPixelFormat Format(ZelPixelType type, int width, int height, int16_t bits = 8) {
        return {.height = height,
                .width = width,
                .type = type,
                .channels = int16_t(type == kRgba ? 4 : 3),
                .bits = bits};
    }
    // As a reader would.
    void Deliver(const ZelPixelFormat& format, std::initializer_list<std::vector<uint8_t>> rows) {
        // Rows are numbered from 0 between the beginning and the end; the receptor accepts no
        // format or row out of this order in the tests below.
        ASSERT_EQ(receptor_->BeginPixels(format), ZelError::kOk);
        for (int32_t y = 0; const auto& row : rows)
            ASSERT_EQ(receptor_->SetPixels(y++, row.data(), static_cast<int32_t>(row.size())), ZelError::kOk);
        ASSERT_EQ(receptor_->EndPixels(), ZelError::kOk);
    }
    void Draw(const ZelRect& from, const ZelRect& to, ZelInk ink = ZelInk::kCopy) {
        // The sprite's two colours, which matter for images of one bit a pixel.
        const ZelMMColorSpec red = {255, 0, 0}, blue = {0, 0, 255};
        ASSERT_EQ(images_->DrawNativeImage(image(), context_.get(), nullptr, from, to, ink, &red, &blue),
                  ZelError::kOk);
    }
    bool Hits(const ZelRect& rect, ZelInk ink) {
        // A value that counts as a hit, so that an answer left unwritten fails where a miss is
        // expected.
        int32_t hit = -1;
        EXPECT_EQ(images_->HitTestNativeImage(image(), rect, ink, &hit), ZelError::kOk);
        return hit != 0;
    }
    IZelNativeImage* image() const { return delivery_.image.get(); }

    struct {
        ZelRef<IZelNativeImage> image;
        int32_t depth = 0;
    } delivery_;
    // Declared after delivery_ and so destroyed before it, while the pointer it was given is still
    // good.
    ZelRef<IZelReceptorPixels> receptor_;
};

TEST_F(ImageServices, AcquiresThroughTheReaderOfTheFile) {
    for (const std::string name : {"white_black.jpg", "cmyk.jpg"})
        std::filesystem::copy_file(TestDataFolder() + "/jpeg/" + name, drives_.Host("d/" + name));
    VSImageInfo info;
    ASSERT_EQ(services().TepAcquireImage("D:\\WHITE_BLACK.JPG", delivery_.image.Out(), &info), ZelError::kOk);
    EXPECT_STREQ(info.readerName.data(), "JPEG");
    EXPECT_EQ(info.depth, 24);
    EXPECT_EQ(info.size, std::ssize(TextOf("white_black.jpg")));
    // Takes columns 7 and 8, on both sides of the edge between white and black. The third pixel
    // shows the canvas untouched.
    Draw({0, 7, 1, 9}, {0, 0, 1, 2});
    EXPECT_THAT(Row(3), ElementsAre(kWhite, kBlack, kGreen));

    WriteText("A.XYZ", "?");
    for (const auto& [path, error] : {std::pair("A.XYZ", ZelError::kNoReader),
                                      {"GONE.JPG", ZelError::kNotFound},
                                      {"CMYK.JPG", ZelError::kUnsupportedFormat}}) {
        EXPECT_EQ(services().TepAcquireImage(path, delivery_.image.Out(), &info), error) << path;
        // A failure must also clear the image that the call before had left.
        EXPECT_EQ(image(), nullptr);
    }

    uint16_t format = 0;
    // The format is judged apart from whether the image can be shown: this file was refused above,
    // yet it is a JPEG.
    EXPECT_TRUE(services().TepFileIsCorrectFormat("CMYK.JPG", "kZelCfFormat_JPEG"));
    EXPECT_FALSE(services().TepFileIsCorrectFormat("CMYK.JPG", "kZelCfFormat_GIF"));
    EXPECT_FALSE(
        services().TepDataObjectIsCorrectFormat(DataOf("CMYK.JPG").get(), "kZelCfFormat_GIF", &format));
    // The format id is filled in even when the answer is no.
    EXPECT_NE(format, 0);
    EXPECT_TRUE(
        services().TepDataObjectIsCorrectFormat(DataOf("CMYK.JPG").get(), "kZelCfFormat_JPEG", &format));
}

TEST_F(ImageServices, OnlyTheLastShutdownLetsGo) {
    ZelRef<IZelStream> stream;
    // A second start on top of the one made by the fixture, so the first shutdown only undoes this
    // one.
    ASSERT_EQ(services().Startup(), ZelError::kOk);
    ASSERT_EQ(services().Shutdown(), ZelError::kOk);
    EXPECT_EQ(services().TepStreamFromFile("A.JPG", stream.Out()), ZelError::kOk);
    ASSERT_EQ(services().Shutdown(), ZelError::kOk);
    EXPECT_EQ(services().TepStreamFromFile("A.JPG", stream.Out()), ZelError::kWrongState);
}

TEST_F(ImageServices, TheReceptorChoosesWhatAnImageCanHold) {
    const struct {
        std::vector<ZelPixelType> offered;
        std::optional<ZelPixelType> chosen;
    } cases[] = {{{kIndexAndAlpha, kRgb}, kRgb},
                 {{kBilevel, kRgb, kIndexed}, kIndexed},
                 {{kRgba, kIndexed}, kRgba},
                 {{kIndexAndAlpha}, {}},
                 {{kCmyk, kRgb}, {}}};
    // Copied, because the receptor writes its choice into the first place of the list. Indexed
    // wins over RGB even when it comes later, and an offer with CMYK is refused although RGB is in
    // it.
    for (auto [offered, chosen] : cases) {
        EXPECT_EQ(receptor_->InquireFormat(static_cast<int32_t>(offered.size()), offered.data(), 0, nullptr,
                                           0, 0, nullptr),
                  chosen ? ZelError::kOk : ZelError::kUnsupportedFormat);
        EXPECT_EQ(offered[0], chosen.value_or(offered[0]));
    }
    // No bits and no channels are given here.
    EXPECT_EQ(receptor_->BeginPixels({.height = 1, .width = 1, .type = kRgba}), ZelError::kUnsupportedFormat);
    // 65500 * 65500 * 3 is about 12.9 billion bytes, far past 32 bits. The next needs 256 million
    // and is refused too.
    EXPECT_EQ(receptor_->BeginPixels(Format(kRgb, 65500, 65500)), ZelError::kNoMemory);
    EXPECT_EQ(receptor_->BeginPixels(Format(kIndexed, 16000, 16000)), ZelError::kNoMemory);

    const uint8_t pixel[3] = {};
    // A full row would be 2700 bytes. Rows 0 and 1 exist, so 2 and -1 are refused.
    ASSERT_EQ(receptor_->BeginPixels(Format(kRgb, 900, 2)), ZelError::kOk);
    EXPECT_EQ(receptor_->SetPixels(1, pixel, 3), ZelError::kOk);  // and reads no more than these
    EXPECT_EQ(receptor_->SetPixels(2, pixel, 3), ZelError::kBadArgument);
    EXPECT_EQ(receptor_->SetPixels(-1, pixel, 3), ZelError::kBadArgument);
    EXPECT_NE(image()->GetBits(), nullptr);
    EXPECT_EQ(receptor_->EndPixels(), ZelError::kOk);
    // The bits can be reached only between the beginning and the end of a delivery.
    EXPECT_EQ(image()->GetBits(), nullptr);
}

TEST_F(ImageServices, EveryKindOfPixelReachesTheCanvas) {
    Deliver(Format(kRgb, 1, 2), {{255, 0, 0}, {0, 0, 255}});
    Draw({0, 0, 2, 1}, {0, 0, 2, 1});
    EXPECT_THAT(Row(1, 0), ElementsAre(kRed));
    EXPECT_THAT(Row(1, 1), ElementsAre(kBlue));

    // Little-endian words of five bits a colour: 0x7FFF is white, 0x0001 the lowest blue, and
    // 0xFC00 full red with a top bit that is ignored.
    Deliver(Format(kSixteenBits, 3, 1), {{0xFF, 0x7F, 0x01, 0x00, 0x00, 0xFC}});
    Draw({0, 0, 1, 3}, {0, 0, 1, 3});
    EXPECT_THAT(Row(3), ElementsAre(kWhite, platform::Rgb(0, 0, 9), kRed));
    EXPECT_EQ(delivery_.depth, 16);

    ZelPixelFormat indexed = Format(kIndexed, 4, 1, 2);
    // The fourth entry has a colour but lies behind the count, so index 3 must come out black.
    // Indexes are taken from the highest bits first: 0, 1, 2, 3.
    indexed.paletteCount = 3;
    indexed.palette = {
        {{0, 0xFFFF, 0, 0}, {0, 0, 0, 0xFFFF}, {0, 0xFFFF, 0xFFFF, 0xFFFF}, {0, 9999, 9999, 9999}}};
    Deliver(indexed, {{0b00'01'10'11}});
    Draw({0, 0, 1, 4}, {0, 0, 1, 4});
    EXPECT_THAT(Row(4), ElementsAre(kRed, kBlue, kWhite, kBlack));
    EXPECT_EQ(delivery_.depth, 2);
    EXPECT_TRUE(Hits({0, 1, 1, 3}, ZelInk::kGhost));
    // Column 2 alone is white, which is no hit with this ink, whereas the blue column 1 is. The
    // rectangle may pass the image.
    EXPECT_FALSE(Hits({-5, 2, 5, 3}, ZelInk::kGhost));

    // One bit a pixel takes the sprite's colours, for this drawing only.
    indexed.bits = 1;
    // Set bits take the first colour given to Draw and clear bits the second. The palette would
    // have given blue and red instead, and its first entry must still be red afterwards.
    Deliver(indexed, {{0b1010'0000}});
    Draw({0, 0, 1, 2}, {0, 0, 1, 2});
    EXPECT_THAT(Row(2), ElementsAre(kRed, kBlue));
    EXPECT_EQ(image()->GetBitmapInfo()->colors[0].red, 255);
}

TEST_F(ImageServices, BlendsThroughAlpha) {
    const auto grey = [](int level) { return platform::Rgb(level, level, level); };
    // Alpha is the fourth byte. Over grey 100, the first pixel gives 200 * 128 / 255 + 100 * 127 /
    // 255 = 100 + 49 = 149 with both fractions dropped; the last, with alpha 1, gives 99, 99, 100.
    // The second row is fully clear and must change nothing.
    Deliver(Format(kRgba, 5, 2),
            {{200, 200, 200, 128, 200, 200, 200, 255, 200, 200, 200, 0, 255, 0, 0, 255, 0, 0, 255, 1},
             std::vector<uint8_t>(20, 0)});
    const auto blended = [&](const ZelRect& from, const ZelRect& to, int count) {
        Clear(grey(100));
        Draw(from, to, ZelInk::kAlpha);
        return Row(count);
    };
    EXPECT_THAT(blended({0, 0, 2, 5}, {0, 0, 2, 5}, 6),
                ElementsAre(grey(149), grey(200), grey(100), kRed, platform::Rgb(99, 99, 100), grey(100)));
    EXPECT_THAT(Row(2, 1), testing::Each(grey(100)));
    // Two columns are stretched to four, starting one column left of the canvas, so the first is
    // seen once and the second twice.
    EXPECT_THAT(blended({0, 0, 1, 2}, {0, -1, 40, 3}, 4),
                ElementsAre(grey(149), grey(200), grey(200), grey(100)));
    EXPECT_THAT(Row(2, 39), ElementsAre(grey(149), grey(200)));
    // A source rectangle that passes the image.
    EXPECT_THAT(blended({0, 3, 900, 900}, {0, 0, 900, 897}, 3), ElementsAre(kRed, testing::_, grey(100)));
    // The source begins one column before the image; that column leaves the background as it was,
    // and the rest does not move.
    EXPECT_THAT(blended({0, -1, 1, 1}, {0, 0, 1, 2}, 2), ElementsAre(grey(100), grey(149)));

    // Even an alpha of 1 counts as a hit, and 0 does not.
    EXPECT_TRUE(Hits({0, 4, 1, 9}, ZelInk::kAlpha));
    EXPECT_FALSE(Hits({0, 2, 2, 3}, ZelInk::kAlpha));
}

TEST_F(ImageServices, Measures) {
    ZelRect rect = {10, 20, 30, 60};
    images_->MapRect(&rect, {0, 0, 100, 100}, {0, 0, 50, 200});
    // Rows are halved and columns doubled: 10 and 30 become 5 and 15, 20 and 60 become 40 and 120.
    EXPECT_EQ(rect, (ZelRect{5, 40, 15, 120}));
    // A source without height leaves the rows alone, with no division by 0. The columns are
    // mirrored, 100 - 40 = 60 and 100 - 120 = -20, and then put in order again.
    images_->MapRect(&rect, {0, 0, 0, 100}, {0, 100, 0, 0});
    EXPECT_EQ(rect, (ZelRect{5, -20, 15, 60}));
    // Rectangles that only touch do not meet, and the result may be null.
    EXPECT_FALSE(images_->IntersectRect(nullptr, {0, 0, 5, 5}, {0, 5, 5, 9}));
    // The depth limits the count: 4 bits give at most 16 colours. Palette entries take 4 bytes, so
    // 7 make 28.
    EXPECT_EQ(images_->DIBNumColors({.bitCount = 4, .colorsUsed = 20}), 16);
    EXPECT_EQ(images_->DIBPaletteSize({.bitCount = 4, .colorsUsed = 7}), 28);
    // Three pixels are 9 bytes, filled up to 12 a row; a negative height counts as 2 rows. The
    // compressed image below is given 12 bytes, more than its 2 plain rows of 4.
    EXPECT_EQ(images_->DIBImageSize({.width = 3, .height = -2, .bitCount = 24}), 24);
    EXPECT_EQ(images_->DIBImageSize({.width = 3, .height = 2, .bitCount = 8, .compression = 1}), 12);
}

TEST_F(ImageServices, TextHasTheEdgesOfItsStyle) {
    canvas().state.font = platform::GetFont({.height = -30, .italic = true, .face = "Arial"});
    // Draws the same two letters in one style on white and gathers the colours found. The length
    // -1 takes the text up to its end, and the width must be the measured one in every style, even
    // where nothing is drawn.
    const auto colorsOf = [&](uint32_t style) {
        int32_t width = 0;
        Clear(kWhite);
        EXPECT_EQ(images_->DrawAntiAliasedText(context_.get(), 4, 32, "Of", -1, nullptr, nullptr, &width,
                                               style, kRed),
                  ZelError::kOk);
        EXPECT_EQ(width, canvas().TextExtent("Of").width);
        std::set<Color> colors;
        for (int y = 0; y < 48; ++y)
            for (const Color color : Row(64, y)) colors.insert(color);
        EXPECT_THAT(Row(64, 36), testing::Each(kWhite)) << "below the baseline";
        return colors;
    };
    // Style 0 has grey edges, and black although red is passed; style 1 takes the red and has no
    // colours between. The last style leaves the canvas white.
    EXPECT_THAT(colorsOf(0), testing::IsSupersetOf({kBlack, platform::Rgb(126, 126, 126), kWhite}));
    EXPECT_THAT(colorsOf(1), testing::SizeIs(testing::Le(2)));
    EXPECT_THAT(colorsOf(1), testing::Contains(kRed));
    EXPECT_THAT(colorsOf(2), testing::Contains(kBlack));
    EXPECT_THAT(colorsOf(0x10000), ElementsAre(kWhite));
    EXPECT_EQ(images_->DrawAntiAliasedText(context_.get(), 0, 0, "A", 0, nullptr, nullptr, nullptr, 0, 0),
              ZelError::kNotReady);
}

using NoViewerServices = ViewerTest;

TEST_F(NoViewerServices, ThePlayerStartsAndViewersRefuse) {
    StartWith({"Fornick"});
    // Without their modlets the services report success, so that the player can start, but there
    // are none to get; the failure comes only when a viewer is asked for an actor.
    EXPECT_EQ(player::ViewerServicesStart(*session_), ZelError::kOk);
    EXPECT_EQ(player::ViewerServices(), nullptr);
    void* actor = nullptr;
    EXPECT_EQ(Create<IZelMMXAsset>("0F2477EA-CF5B-11CF-901B-0800076F51A0")->NewXActor(&actor),
              ZelError::kNoClass);
}

}  // namespace
