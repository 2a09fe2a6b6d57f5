/*
 * Draws bitmaps, canvases and native images with an ink, has the host make the masks for it, and
 * tells whether a rectangle meets something visible. The table of ink rules steers drawing, masks
 * and opacity alike, so a change there reaches all three. ViewOfBitmap checks a header before any
 * pixel is touched, and DrawWithInk does the one or two copies. Native images are locked by
 * WithBits for the length of a call and then mostly go the way of a plain bitmap. The measures at
 * the end hold no state.
 */
#include "modlets/viewer/services/image_services.h"

#include <optional>
#include <tuple>
#include <utility>

#include "modlets/viewer/geometry.h"
#include "modlets/viewer/services/blending.h"

using namespace platform;

namespace {

// An ink is up to two copies: of the mask, then of the picture.
struct InkRule {
    // How the two copies work for kTransparent, whose mask is black where the picture shows:
    // kMergePaint turns the target white under the black and leaves the rest, then kSrcAnd puts
    // the picture into the white, while its own white leaves the target outside as it was.
    ZelInk ink;
    enum Mask { kNone, kBorderWhite, kAllWhite } mask;
    RasterOp maskPass;
    // Empty when the mask alone makes the effect, as with the two inverting inks that have a mask.
    std::optional<RasterOp> imagePass;
};
// The first row must stay kCopy, because RuleOf falls back on it.
constexpr InkRule kInkRules[] = {
    {ZelInk::kCopy, InkRule::kNone, 0, kSrcCopy},  // and every ink that is not listed
    {ZelInk::kTransparent, InkRule::kAllWhite, kMergePaint, kSrcAnd},
    {ZelInk::kReverse, InkRule::kNone, 0, kSrcErase},
    {ZelInk::kGhost, InkRule::kNone, 0, kMergePaint},
    {ZelInk::kMatte, InkRule::kBorderWhite, kMergePaint, kSrcAnd},
    {ZelInk::kBackgroundTransparent, InkRule::kAllWhite, kMergePaint, kSrcAnd},
    {ZelInk::kInverse, InkRule::kNone, 0, kSrcEqual},
    {ZelInk::kInvertMatte, InkRule::kBorderWhite, kSrcEqual, {}},
    {ZelInk::kInvertTransparent, InkRule::kAllWhite, kSrcEqual, {}},
};

const InkRule& RuleOf(ZelInk ink) {
    const InkRule* const found = std::ranges::find(kInkRules, ink, &InkRule::ink);
    return found == std::end(kInkRules) ? kInkRules[0] : *found;
}

// `drawImage` gets the canvas and the raster operation, and may change the canvas's state.
template <typename DrawImage>
ZelError DrawWithInk(IZelMMGC* destination, IZelMMGC* mask, const Rect& from, const Rect& to, ZelInk ink,
                     bool isMonochrome, DrawImage drawImage) {
    Canvas* const canvas = CanvasOf(destination);
    // An ink that needs a mask but was given none is drawn as a plain copy, in agreement with
    // IsFullyOpaque. A mask that is given but has no canvas is an error instead.
    const InkRule& rule = RuleOf(RuleOf(ink).mask != InkRule::kNone && mask == nullptr ? ZelInk::kCopy : ink);
    const Canvas* const maskCanvas = rule.mask == InkRule::kNone ? nullptr : CanvasOf(mask);
    if (canvas == nullptr || (rule.mask != InkRule::kNone && maskCanvas == nullptr))
        return ZelError::kNotReady;
    // All checks lie before this, so no return can skip the Restore that undoes the state set here
    // and by `drawImage`.
    canvas->Save();
    canvas->state.textColor = kBlack;  // what has one bit a pixel keeps its own black and white
    canvas->state.backColor = kWhite;
    // This mode keeps black pixels when the mask is reduced, so thin parts of the picture do not
    // vanish. A picture with one bit a pixel keeps the mode and shrinks like its mask; for colours
    // it would mix neighbouring values, so they simply drop rows and columns.
    canvas->state.stretchMode = StretchMode::kBlackOnWhite;
    if (maskCanvas != nullptr) canvas->StretchBlt(to, *maskCanvas, from, rule.maskPass);
    if (!isMonochrome) canvas->state.stretchMode = StretchMode::kColorOnColor;
    if (rule.imagePass) drawImage(*canvas, *rule.imagePass);
    canvas->Restore();
    return ZelError::kOk;
}

template <typename Spec>
Color ColorOf(const Spec& spec) {
    return Rgb(spec.red, spec.green, spec.blue);
}

// What the bits 0 and 1 are drawn in. Nothing for black and white, in either order: nobody has chosen colours then, and
// the picture keeps its own.
std::optional<std::pair<Color, Color>> ColorsOfBits(const ZelMMColorSpec* foreground,
                                                    const ZelMMColorSpec* background) {
    if (foreground == nullptr || background == nullptr) return {};
    // First what bit 0 gets, the background, then what bit 1 gets, the foreground.
    const std::pair colors(ColorOf(*background), ColorOf(*foreground));
    const bool isPlain = colors == std::pair(kBlack, kWhite) || colors == std::pair(kWhite, kBlack);
    return isPlain ? std::nullopt : std::optional(colors);
}

int32_t ColorCount(const ZelBitmapHeader& header) {
    if (header.bitCount > 8) return 0;
    if (header.bitCount <= 1) return 2;
    const uint32_t most = header.bitCount <= 4 ? 16 : 256;
    // A count in the header is believed only if it is smaller than the depth allows: with 8 bits,
    // 20 stays 20, while 0 and 300 both give 256. ViewOfBitmap needs this limit to stay within its
    // table.
    return static_cast<int32_t>(header.colorsUsed >= 1 && header.colorsUsed < most ? header.colorsUsed
                                                                                   : most);
}

int64_t ImageSize(const ZelBitmapHeader& header) {
    if (header.imageSize != 0) return header.imageSize;
    const int64_t plain = PlainSize(header);
    // A packed bitmap that does not tell its size is taken to be half as large again as the plain
    // one: 1000 bytes become 1500.
    return header.compression == kPlainRows || header.compression == kBitFields ? plain : plain + plain / 2;
}

// Nothing for a bitmap that the machine cannot draw.
std::optional<DibView> ViewOfBitmap(const ZelBitmapInfo* info, const void* bits) {
    if (info == nullptr || bits == nullptr) return {};
    const ZelBitmapHeader& header = info->header;
    const int depth = header.bitCount;
    // Each packing goes with just one depth; any other pairing is refused below.
    const bool isPacked = (header.compression == kRunLength8 && depth == 8) ||
                          (header.compression == kRunLength4 && depth == 4);
    const bool hasFields = header.compression == kBitFields && (depth == 16 || depth == 32);
    if (depth != 1 && depth != 4 && depth != 8 && depth != 16 && depth != 24 && depth != 32) return {};
    // PlainSize answers more than kLargestBitmap for a negative width or an oversized row, so this
    // one comparison covers these too.
    if ((header.compression != kPlainRows && !isPacked && !hasFields) || PlainSize(header) > kLargestBitmap)
        return {};
    if (isPacked && std::max(header.width, RowCount(header)) > Surface::kLargestSide) return {};
    DibView dib;
    dib.width = header.width;
    // The sign of the height only tells the order of the rows. From here on the count is positive
    // and the order stands in `topDown`.
    dib.height = RowCount(header);
    dib.topDown = header.height < 0;
    dib.bitsPerPixel = depth;
    constexpr uint8_t kHighByteOfWideGreen =
        0x07;  // the fields stand in the place of the first three colours
    // The second colour holds the green field. For 5-6-5 pixels that is 0x07E0, with 0x07 as its
    // second byte, which is where `green` lies in a colour; for 5-5-5 it is 0x03E0, and the test
    // fails.
    dib.wideGreen = hasFields && depth == 16 && info->colors[1].green == kHighByteOfWideGreen;
    if (isPacked) dib.packing = depth == 8 ? DibPacking::kRunLength8 : DibPacking::kRunLength4;
    // One place for every value that a pixel can have, even when the header lists fewer colours,
    // so that HitTestDIB can look up a pixel without a check.
    if (depth <= 8) dib.colors.resize(size_t{1} << depth);
    for (size_t i = 0; i < static_cast<size_t>(ColorCount(header)); ++i)
        dib.colors[i] = ColorOf(info->colors[i]);
    // Nothing is copied: the view is good only as long as the caller's bits, for a native image
    // until Unlock.
    dib.bits = {static_cast<const uint8_t*>(bits),
                static_cast<size_t>(isPacked ? ImageSize(header) : PlainSize(header))};
    return dib;
}

// Whether a pixel of the bitmap within the rectangle passes the test, which gets an index or a true colour.
template <typename Test>
bool AnyPixel(const DibView& dib, const ZelRect& rect, Test test) {
    // Coordinates count from the top left corner of the picture, whatever the order of the rows in
    // memory. A rectangle wholly outside hits nothing.
    const ZelRect area = CommonPart(rect, {0, 0, dib.height, dib.width});
    if (Width(area) == 0) return false;
    bool found = false;
    if (dib.packing == DibPacking::kPlain) {
        std::vector<uint32_t> values(static_cast<size_t>(Width(area)));
        for (int y = area.top; y < area.bottom && !found; ++y) {
            ReadSource(ViewOf(dib), y, area.left, values);
            found = std::ranges::any_of(values, test);
        }
        return found;
    }
    // Runs can only be followed from the start, so the whole bitmap is gone through even after a
    // hit; `found` then merely spares the test. Rows come in the order of storage: with 10 rows
    // from the bottom up, row 0 is y = 9.
    UnpackRuns({dib.bits, dib.packing == DibPacking::kRunLength4, dib.width, dib.height},
               [&](int x, int row, std::span<uint32_t> values) {
                   const int y = dib.topDown ? row : dib.height - 1 - row;
                   if (y < area.top || y >= area.bottom) return;
                   for (const uint32_t value : values) {
                       found = found || (x >= area.left && x < area.right && test(value));
                       ++x;
                   }
               });
    return found;
}

// Runs `work` with the image's header and bits while they are locked.
template <typename Work>
ZelError WithBits(IZelNativeImage* image, Work work) {
    // A null image and a failed lock both answer kNotReady, and from here on every way leads
    // through Unlock. `work` must not keep the header, the bits or a view of them.
    if (image == nullptr || image->Lock() != ZelError::kOk) return ZelError::kNotReady;
    const ZelBitmapInfo* const info = image->GetBitmapInfo();
    const void* const bits = image->GetBits();
    const ZelError error = info == nullptr || bits == nullptr ? ZelError::kNotReady : work(info, bits);
    (void)image->Unlock();
    return error;
}

// Of a locked image; nothing unless it has 8 plain bits a pixel.
std::optional<DibView> AlphaOf(IZelNativeImage& image) {
    // An image without alpha has no header to give, and ViewOfBitmap turns that into nothing.
    std::optional<DibView> alpha = ViewOfBitmap(image.GetAlphaBitmapInfo(), image.GetAlphaBits());
    return alpha && alpha->bitsPerPixel == 8 && alpha->packing == DibPacking::kPlain ? alpha : std::nullopt;
}

bool Blend(IZelNativeImage& image, Canvas* canvas, const ZelRect& from, const ZelRect& to) {
    const std::optional<DibView> colors = ViewOfBitmap(image.GetBitmapInfo(), image.GetBits());
    const std::optional<DibView> alpha = AlphaOf(image);
    // Blending reads both pictures with the same coordinates, so they must be equally large, and
    // the colours must be true colour. False means that nothing was drawn and the caller may still
    // draw in another way.
    if (canvas == nullptr || !colors || !alpha || colors->bitsPerPixel != 24 ||
        colors->width != alpha->width || colors->height != alpha->height)
        return false;
    return AlphaBlendToDC(*canvas, MachineRect(to), MachineRect(from),
                          {.alpha = ViewOf(*alpha), .image = ViewOf(*colors)});
}

// `make` gets the host's mask maker and whether only white at the border is left out.
template <typename Make>
ZelError MakeMask(IZelHostCallback& host, ZelInk ink, IZelMMGC** mask, Make make) {
    *mask = nullptr;
    // kOk with a null mask is a regular answer: the ink needs none. Callers must not take the null
    // for a failure.
    if (RuleOf(ink).mask == InkRule::kNone) return ZelError::kOk;
    const auto maker = ZelQuery<IZelHostMask>(host);
    return maker ? make(*maker, RuleOf(ink).mask == InkRule::kBorderWhite) : ZelError::kNoInterface;
}
constexpr int32_t kBlackMask = 1;

}  // namespace

// --- Drawing ---

ZelError ImageServices::DrawDIB(const ZelBitmapInfo* info, const void* bits, IZelMMGC* destination,
                                IZelMMGC* mask, const ZelRect& from, const ZelRect& to, ZelInk ink,
                                const ZelMMColorSpec* foreground, const ZelMMColorSpec* background) {
    std::optional<DibView> dib = ViewOfBitmap(info, bits);
    if (!dib) return ZelError::kBadArgument;
    const bool isMonochrome = dib->bitsPerPixel == 1;
    // Only the table of the view is replaced; the caller's bitmap keeps its colours. With more
    // than one bit a pixel the chosen colours have no effect.
    if (const auto colors = ColorsOfBits(foreground, background); colors && isMonochrome)
        dib->colors = {colors->first, colors->second};
    const Rect part = MachineRect(from), place = MachineRect(to);
    return DrawWithInk(destination, mask, part, place, ink, isMonochrome,
                       [&](Canvas& canvas, RasterOp op) { canvas.DrawDib(place, *dib, part, op); });
}

ZelError ImageServices::DrawGC(IZelMMGC* source, IZelMMGC* destination, IZelMMGC* mask, const ZelRect& from,
                               const ZelRect& to, ZelInk ink, const ZelMMColorSpec* foreground,
                               const ZelMMColorSpec* background) {
    const Canvas* const picture = CanvasOf(source);
    if (picture == nullptr) return ZelError::kNotReady;
    const bool isMonochrome = picture->surface().bitsPerPixel() == 1;
    const Rect part = MachineRect(from), place = MachineRect(to);
    return DrawWithInk(destination, mask, part, place, ink, isMonochrome, [&](Canvas& canvas, RasterOp op) {
        // A canvas has no colour table to replace, so the colours go into the state: bits 0 are
        // drawn in the text colour, bits 1 in the back colour. This happens only now, after the
        // mask has been drawn, because the mask needs black and white.
        if (const auto colors = ColorsOfBits(foreground, background); colors && isMonochrome)
            std::tie(canvas.state.textColor, canvas.state.backColor) = *colors;
        canvas.StretchBlt(place, *picture, part, op);
    });
}

ZelError ImageServices::DrawNativeImage(IZelNativeImage* image, IZelMMGC* destination, IZelMMGC* mask,
                                        const ZelRect& from, const ZelRect& to, ZelInk ink,
                                        const ZelMMColorSpec* foreground, const ZelMMColorSpec* background) {
    return WithBits(image, [&](const ZelBitmapInfo* info, const void* bits) {
        // If blending is not possible, for want of alpha or because a rectangle is mirrored, the
        // image is drawn below. kAlpha has no row in the table, so that is a plain copy.
        if (ink == ZelInk::kAlpha && Blend(*image, CanvasOf(destination), from, to)) return ZelError::kOk;
        return DrawDIB(info, bits, destination, mask, from, to, ink, foreground, background);
    });
}

ZelError ImageServices::DrawAntiAliasedText(IZelMMGC* context, int32_t x, int32_t y, const char* text,
                                            int32_t length, ZelFontCallback font, void* argument,
                                            int32_t* width, uint32_t style, uint32_t color) {
    Canvas* const canvas = CanvasOf(context);
    int32_t advance = 0;
    if (canvas != nullptr && text != nullptr) {
        // A negative length means that the text ends at its zero.
        const std::string_view characters =
            length < 0 ? text : std::string_view(text, static_cast<size_t>(length));
        advance = RenderAntiAliasedText(*canvas, {x, y}, characters, font, argument, style, color);
    }
    if (width != nullptr) *width = advance;
    // An advance of 0 is taken as "nothing drawn", which covers a missing canvas, a null text and
    // unknown styles. `width` is written in these cases too.
    return advance == 0 ? ZelError::kNotReady : ZelError::kOk;
}

// --- Masks ---

ZelError ImageServices::GetMaskGCFromDIB(const ZelBitmapInfo* info, const void* bits, IZelMMGC** mask,
                                         ZelInk ink) {
    // The host has two makers: the first leaves out only the white that reaches in from the
    // border, so white inside the picture stays visible; the second leaves out all white.
    return MakeMask(host(), ink, mask, [&](IZelHostMask& maker, bool fromBorder) {
        return fromBorder ? maker.MaskFromDib(info, bits, mask, kBlackMask)
                          : maker.Mask2FromDib(info, bits, mask, kBlackMask);
    });
}

ZelError ImageServices::GetMaskGCFromGC(IZelMMGC* context, IZelMMGC** mask, ZelInk ink) {
    return MakeMask(host(), ink, mask, [&](IZelHostMask& maker, bool fromBorder) {
        return fromBorder ? maker.MaskFromGC(context, mask, kBlackMask)
                          : maker.Mask2FromGC(context, mask, kBlackMask);
    });
}

ZelError ImageServices::GetMaskGCFromNativeImage(IZelNativeImage* image, IZelMMGC** mask, ZelInk ink) {
    *mask = nullptr;
    // WithBits can fail before MakeMask gets to clear the mask, which is why it has been cleared
    // already. The image is locked only while the mask is made.
    return WithBits(image, [&](const ZelBitmapInfo* info, const void* bits) {
        return GetMaskGCFromDIB(info, bits, mask, ink);
    });
}

// True only for an ink that wants a mask and has none, which DrawWithInk draws as a copy. kMatte
// without a mask gives 1, kGhost gives 0, and so does kCopy, which callers must therefore test for
// themselves, as InkMask does.
int32_t ImageServices::IsFullyOpaque(IZelMMGC* mask, ZelInk ink) {
    return RuleOf(ink).mask != InkRule::kNone && mask == nullptr;
}

// --- Hits ---

ZelError ImageServices::HitTestDIB(const ZelBitmapInfo* info, const void* bits, const ZelRect& rect,
                                   int32_t* hit) {
    *hit = 0;
    const std::optional<DibView> dib = ViewOfBitmap(info, bits);
    if (!dib || info->header.compression == kBitFields) return ZelError::kBadArgument;
    *hit = AnyPixel(*dib, rect, [&](uint32_t value) {
        // Without a colour table the value is a colour itself; otherwise it is an index into the
        // table.
        if (dib->colors.empty()) return value != kWhite;
        // A white entry whose reserved byte is set counts as visible too, so two entries of the
        // same white can answer differently.
        return dib->colors[value] != kWhite || info->colors[value].reserved != 0;
    });
    return ZelError::kOk;
}

ZelError ImageServices::HitTestGC(IZelMMGC* context, const ZelRect& rect, int32_t* hit) {
    *hit = 0;
    const Canvas* const canvas = CanvasOf(context);
    if (canvas == nullptr) return ZelError::kNotReady;
    // Nothing outside the clip box is looked at. Everything but white is a hit, which suits a
    // mask, where black marks the picture. The loops end at the first hit.
    const Rect box = canvas->ClipBox();
    const ZelRect area = CommonPart(rect, {box.top, box.left, box.bottom, box.right});
    for (int y = area.top; y < area.bottom && *hit == 0; ++y) {
        for (int x = area.left; x < area.right && *hit == 0; ++x) {
            const Color color = canvas->PixelAt(x, y);
            *hit = color != kWhite && color != kNoColor;
        }
    }
    return ZelError::kOk;
}

ZelError ImageServices::HitTestNativeImage(IZelNativeImage* image, const ZelRect& rect, ZelInk ink,
                                           int32_t* hit) {
    *hit = 0;
    return WithBits(image, [&](const ZelBitmapInfo* info, const void* bits) {
        if (ink != ZelInk::kAlpha) return HitTestDIB(info, bits, rect, hit);
        const std::optional<DibView> alpha = AlphaOf(*image);
        // Alpha bits in a form that cannot be read are an error. An image with none has nothing
        // transparent and counts as hit. Otherwise any alpha above 0 is enough, so even a pixel
        // with alpha 1 can be hit.
        if (image->HasAlphaBits() != 0 && !alpha) return ZelError::kBadArgument;
        *hit = !alpha || AnyPixel(*alpha, rect, [](uint32_t value) { return value != 0; });
        return ZelError::kOk;
    });
}

// --- Measures ---

void ImageServices::MapRect(ZelRect* rect, const ZelRect& from, const ZelRect& to) {
    *rect = MappedRect(*rect, from, to);
}

int32_t ImageServices::IntersectRect(ZelRect* out, const ZelRect& a, const ZelRect& b) {
    // Worked out before `out` is written, so `out` may be one of the two rectangles. CommonPart
    // gives all zeros when they do not meet, so the width alone tells.
    const ZelRect part = CommonPart(a, b);
    if (out != nullptr) *out = part;
    return Width(part) > 0;
}

int32_t ImageServices::DIBNumColors(const ZelBitmapHeader& header) { return ColorCount(header); }

int32_t ImageServices::DIBPaletteSize(const ZelBitmapHeader& header) {
    // With kBitFields the three fields stand where the colours would be and take the same room.
    // Other bitmaps with more than 8 bits a pixel have no table and give 0.
    return int32_t{sizeof(ZelBitmapColor)} * (header.compression == kBitFields ? 3 : ColorCount(header));
}

int32_t ImageServices::DIBImageSize(const ZelBitmapHeader& header) {
    return static_cast<int32_t>(ImageSize(header));
}
