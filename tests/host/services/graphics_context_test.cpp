/*
 * Checks how graphics contexts copy pictures onto one another with different inks, colour depths,
 * masks and clips. Nearly every test draws onto a blue sheet and reads back rows of letters, one
 * for each pixel: b for blue, k black, w white, r red and g green. A letter b inside the copied
 * area therefore means that the ground shows through. The common source is a picture of 5 by 5
 * pixels with two white ones, and its bits are changed within some tests.
 */
#include "player/host/services/graphics_context.h"

#include "player/display/drawing/piece_palette.h"
#include "tests/display/sheet.h"
#include "tests/host/host_fixture.h"
#include "zel/services.h"

using namespace platform;
using namespace player;

namespace {

constexpr ZelRect kFive = {0, 0, 5, 5};

class GraphicsContextTest : public HostTest {
 protected:
    GraphicsContextTest() {
        EXPECT_EQ(Start(), ZelError::kOk);
        target_ = ContextOf(sheet_.canvas);
        // Black, with white in the top-left corner and in the middle.
        info_.header = {.width = 5, .height = 5, .bitCount = 8, .colorsUsed = 2};
        info_.colors[1] = {255, 255, 255};
        // Rows are stored from the bottom up, so bits_[4] is the top row. Colour index 1 is the
        // white set above.
        bits_[4][0] = bits_[2][2] = 1;
    }
    ZelRef<IZelMMGC> ContextOf(const ZelGCDescriptor& descriptor) {
        ZelRef<IZelMMGC> context;
        EXPECT_EQ(
            ZelQuery<IZelHostDrawing>(session_->callback())->NewGraphicsContext(descriptor, context.Out()),
            ZelError::kOk);
        return context;
    }
    ZelRef<IZelMMGC> ContextOf(Canvas& canvas) {
        return ContextOf({.kind = ZelGCDescriptor::kBitmap, .dc = &canvas});
    }
    ZelRef<IZelMMGC> Dib() {
        return ContextOf({.kind = ZelGCDescriptor::kDib, .object = &info_, .bits = bits_});
    }

    // The first and the third row of what the copy makes of a blue ground.
    std::string Copied(IZelMMGC* source, ZelInk ink, ZelRect to = kFive, ZelRect from = kFive,
                       const ZelMMColorSpec* colors = nullptr, Region* clip = nullptr) {
        // The ground is painted afresh each time, so results don't depend on earlier copies.
        sheet_.canvas.FillRect(sheet_.surface.bounds(), kBlue);
        EXPECT_EQ(target_->CopyFrom(to, source, from, ink, colors, clip), ZelError::kOk);
        // Six pixels are read although the usual copy is five wide; the sixth shows that nothing
        // is drawn past the edge.
        return sheet_.Row(0, 6) + " " + sheet_.Row(2, 6);
    }

    Sheet sheet_{kBlue, 10};
    ZelRef<IZelMMGC> target_;
    ZelBitmapInfo info_;
    // Each row of five bytes is padded to eight, because bitmap rows fill whole groups of four
    // bytes.
    uint8_t bits_[5][8] = {};
};

TEST_F(GraphicsContextTest, InksCombineTheBits) {
    Sheet source(0xF0, 1);
    // The source is 0xF0 and the ground 0x3C. Ink 2 keeps source bits that the ground lacks, 0xF0
    // & 0xC3 = 0xC0; ink 3 gives 0x0F | 0x3C = 0x3F; ink 4 inverts the source; ink 6 gives 0x0F &
    // 0xC3 = 0x03. Inks 5 and 9 are refused and leave the ground alone.
    for (const auto& [ink, red] :
         {std::pair{0, 0xF0}, {2, 0xC0}, {3, 0x3F}, {4, 0x0F}, {6, 0x03}, {5, 0x3C}, {9, 0x3C}}) {
        sheet_.canvas.SetPixel(0, 0, 0x3C);
        EXPECT_EQ(
            target_->CopyFrom(kFive, ContextOf(source.canvas).get(), kFive, ZelInk{ink}, nullptr, nullptr),
            red == 0x3C ? ZelError::kNotSupported : ZelError::kOk);
        EXPECT_EQ(Red(sheet_.canvas.PixelAt(0, 0)), red) << ink;
    }
}

TEST_F(GraphicsContextTest, WhiteShowsThroughFromBothKindsOfSource) {
    Sheet copy(kBlack, 5);
    // The same picture is put on a canvas, so both kinds of source must give equal rows below.
    ASSERT_EQ(ContextOf(copy.canvas)->CopyFrom(kFive, Dib().get(), kFive, ZelInk::kCopy, nullptr, nullptr),
              ZelError::kOk);
    for (const auto& source : {Dib(), ContextOf(copy.canvas)}) {
        EXPECT_EQ(Copied(source.get(), ZelInk::kCopy), "wkkkkb kkwkkb");
        EXPECT_EQ(Copied(source.get(), ZelInk::kBackgroundTransparent), "bkkkkb kkbkkb");
        // Matte drops only white that is connected to the edge: the corner shows blue, while the
        // enclosed middle stays white.
        EXPECT_EQ(Copied(source.get(), ZelInk::kMatte), "bkkkkb kkwkkb");
        // Rectangles are given as top, left, bottom, right. Four by two source pixels are doubled
        // here, so the white one at column 2, row 2 covers columns 2 and 3.
        EXPECT_EQ(Copied(source.get(), ZelInk::kTransparent, {0, 0, 4, 8}, {1, 1, 3, 5}), "kkkkkk kkbbkk");
        // The source rectangle reaches past the picture. Only its columns 2 to 4 exist, so the
        // rest of the target stays blue.
        EXPECT_EQ(Copied(source.get(), ZelInk::kTransparent, kFive, {0, 2, 5, 7}), "kkkbbb bkkbbb");
    }
    bits_[4][0] = 0;
    EXPECT_EQ(Copied(Dib().get(), ZelInk::kMatte), "kkkkkb kkwkkb");
}

TEST_F(GraphicsContextTest, WhiteShowsThroughAtEveryDepth) {
    // One row: white, black, white, black.
    const std::pair<uint16_t, std::vector<uint8_t>> kRows[] = {
        {1, {0xA0, 0, 0, 0}},
        {4, {0x10, 0x10, 0, 0}},
        {16, {0xFF, 0x7F, 0, 0, 0xFF, 0x7F, 0, 0}},
        {24, {255, 255, 255, 0, 0, 0, 255, 255, 255, 0, 0, 0}},
        {32, {255, 255, 255, 0, 0, 0, 0, 0, 255, 255, 255, 9, 0, 0, 0, 0}},
    };
    // At 1 bit, 0xA0 begins with 1010; at 4 bits, 0x10 holds the indexes 1 and 0. The 32 bit row
    // has different fourth bytes in its two white pixels, which must not matter.
    for (const auto& [depth, row] : kRows) {
        info_.header = {.width = 4, .height = 1, .bitCount = depth, .colorsUsed = depth < 8 ? 2u : 0u};
        const auto source = ContextOf({.kind = ZelGCDescriptor::kDib, .object = &info_, .bits = row.data()});
        for (const ZelInk ink : {ZelInk::kTransparent, ZelInk::kMatte})
            EXPECT_EQ(Copied(source.get(), ink, {0, 0, 3, 4}, {0, 0, 1, 4}), "bkbkbb bkbkbb") << depth;
    }
}

TEST_F(GraphicsContextTest, MasksTakeColorsAndAClipForOneCopy) {
    const auto maker = ZelQuery<IZelHostMask>(session_->callback());
    ZelRef<IZelMMGC> mask;
    ASSERT_EQ(maker->MaskFromGC(Dib().get(), mask.Out(), 1), ZelError::kOk);
    // This mask marks only the white joined to the edge, so the middle stays black. Mask2FromDib
    // also takes the middle into account, and its last argument of 0 gives the reverse image.
    EXPECT_EQ(Copied(mask.get(), ZelInk::kCopy), "wkkkkb kkkkkb");
    ASSERT_EQ(maker->Mask2FromDib(&info_, bits_, mask.Out(), 0), ZelError::kOk);
    EXPECT_EQ(Copied(mask.get(), ZelInk::kCopy), "kwwwwb wwkwwb");
    ASSERT_EQ(maker->Mask2FromDib(&info_, bits_, mask.Out(), 1), ZelError::kOk);

    ChangePiecePalette({{kBlack, kGreen}, {}}, 0, false);
    ZelMMColorSpec colors[] = {{255, 0, 0}, {1, 0, 0, ZelMMColorSpec::kPaletteIndex}};
    Region clip(Rect(0, 0, 3, 3));
    // The first colour replaces black and the second white; palette index 1 is green here. The
    // clip ends the drawing after three columns.
    EXPECT_EQ(Copied(mask.get(), ZelInk::kCopy, kFive, kFive, colors, &clip), "grrbbb rrgbbb");
    // Without colours and clip the mask draws as before, so neither was kept from the last copy.
    EXPECT_EQ(Copied(mask.get(), ZelInk::kCopy), "wkkkkb kkwkkb");
    DeletePiecePalette();
    colors[1].type = 2;
    EXPECT_EQ(target_->CopyFrom(kFive, mask.get(), kFive, ZelInk::kCopy, colors, nullptr),
              ZelError::kBadArgument);
    EXPECT_EQ(mask->SetDescriptor({.kind = ZelGCDescriptor::kBitmap}), ZelError{0xFFFFFFFF});

    bits_[4][0] = 0;
    // No white touches the edge any more, so there is nothing to mask: the call succeeds but hands
    // out no context.
    EXPECT_EQ(maker->MaskFromDib(&info_, bits_, mask.Out(), 1), ZelError::kOk);
    EXPECT_FALSE(mask);
    EXPECT_EQ(maker->MaskFromDib(&info_, nullptr, mask.Out(), 1), ZelError::kNotReady);
}

TEST_F(GraphicsContextTest, WhatHoldsNothingDrawsNothing) {
    const auto empty = Create<IZelMMGC>(kZelGraphicsContext);
    int32_t depth = 1;
    EXPECT_EQ(empty->GetDepth(&depth), ZelError::kNoSurface);
    EXPECT_EQ(empty->SetDescriptor({.kind = 7}), ZelError::kBadArgument);
    // Copying onto a context without a surface counts as success and does nothing, just as copying
    // from one does.
    EXPECT_EQ(empty->CopyFrom(kFive, Dib().get(), kFive, ZelInk::kMatte, nullptr, nullptr), ZelError::kOk);
    EXPECT_EQ(target_->GetDepth(&depth), ZelError::kBadArgument);
    EXPECT_EQ(Dib()->GetDepth(&depth), ZelError::kOk);
    EXPECT_EQ(depth, 8);
    EXPECT_EQ(Copied(empty.get(), ZelInk::kCopy), "bbbbbb bbbbbb");
    info_.header.width = -5;
    EXPECT_EQ(Copied(Dib().get(), ZelInk::kCopy), "bbbbbb bbbbbb");
}

}  // namespace
