/*
 * Finds image and mask of a bitmap record, decides from the ink mode how they combine, and draws
 * the result. A PictureBitmap made from a reference has no image until Load has fetched the other
 * record, so Load comes before planning. A plan holds a mask that whitens, an image that is
 * combined after it, or both. It is either drawn at once or rendered to surfaces of the
 * destination's size, which DrawCachedBitmap puts on a canvas later.
 */
#include "player/display/pictures/picture_bitmap.h"

#include <algorithm>

#include "player/display/drawing/dib_tools.h"
#include "player/store/records/record_store.h"

namespace player {

using namespace platform;

namespace {

std::span<const uint8_t> From(std::span<const uint8_t> bytes, int64_t at) {
    return at < 0 || at > std::ssize(bytes) ? std::span<const uint8_t>()
                                            : bytes.subspan(static_cast<size_t>(at));
}

// Index 0 becomes black, all others white.
void MakeSilhouette(DibView& dib) {
    std::ranges::fill(dib.colors, kWhite);
    if (!dib.colors.empty()) dib.colors[0] = kBlack;
}

void DrawPass(Canvas& canvas, const Rect& destination, const DibView& dib, const Rect& source,
              RasterOp operation, StretchMode mode) {
    // Only the source is cut to the bitmap; the destination keeps its size, so what is left of the
    // source is stretched over all of it.
    const Rect part = Intersect(source, Rect(0, 0, dib.width, dib.height));
    if (part.empty() || destination.empty()) return;
    const StretchMode before = std::exchange(canvas.state.stretchMode, mode);
    canvas.DrawDib(destination, dib, part, operation);
    canvas.state.stretchMode = before;
}

// When bitmaps of 1 bit shrink, a mask keeps its white and an image its dark lines.
constexpr StretchMode kMaskStretch = StretchMode::kWhiteOnBlack;
constexpr StretchMode kImageStretch = StretchMode::kBlackOnWhite;

}  // namespace

PictureBitmap::PictureBitmap(const PigRecord& record, uint16_t slot) : record_(record) {
    auto partAt = [&](size_t field) {
        // The 4 steps over the distance field itself. A mask distance of 4 in the field at 30
        // gives 38, the first byte after the image distance.
        return From(record.bytes, static_cast<int64_t>(field) + 4 + record.LongAt(field));
    };
    if (record.opcode == kPigDibInline) {
        source = record.RectAt(kInlineSourceAt);
        destination = record.RectAt(kInlineDestinationAt);
        if (record.LongAt(kInlineMaskDistanceAt) != 0) mask = partAt(kInlineMaskDistanceAt);
        image = partAt(kInlineImageDistanceAt);
    } else {
        recordId = MakeId(slot, static_cast<unsigned>(record.LongAt(kRefRecordNumberAt)));
        source = record.RectAt(kRefSourceAt);
        destination = record.RectAt(kRefDestinationAt);
        if (record.LongAt(kRefHitMaskDistanceAt) != 0) hitMask = partAt(kRefHitMaskDistanceAt);
    }
}

bool PictureBitmap::Load() {
    if (record_.opcode == kPigDibInline) return true;
    // Kept in the object because image and mask are views into this record's bytes.
    loaded_ = LoadRecord(recordId);
    if (!loaded_) return false;
    // Only -1 means no mask. Another offset that lies outside gives a mask that is present but
    // empty.
    if (const int32_t at = record_.LongAt(kRefMaskOffsetAt); at != -1) mask = From(loaded_->bytes, at);
    image = From(loaded_->bytes, record_.LongAt(kRefImageOffsetAt));
    return true;
}

bool PictureBitmap::isTwoColor() const {
    const std::optional<DibHeader> header = ReadDibHeader(image);
    return header && DibColorCount(*header) == 2;
}

std::optional<DibView> PictureBitmap::Image(const PigState& state) const {
    if (image.size() < kDibHeaderSize) return {};
    // No colour table is stored between header and rows, so the two are handed over separately and
    // the colours are filled in from the state. An image with indexed colours therefore fails
    // until the stream has brought a table; one without indexes needs none.
    std::optional<DibView> dib = ParseDib(image.first(kDibHeaderSize), image.subspan(kDibHeaderSize));
    if (!dib || (!dib->colors.empty() && !state.hasColorTable)) return {};
    std::copy_n(state.colors.begin(), dib->colors.size(), dib->colors.begin());
    return dib;
}

std::optional<DibView> ParseMask(std::span<const uint8_t> mask) {
    std::optional<DibView> dib = ParseDib(mask);
    // The mask's own colours are ignored, only its indexes count. A bitmap without a colour table
    // has no indexes and cannot serve.
    if (!dib || dib->colors.empty()) return {};
    MakeSilhouette(*dib);
    return dib;
}

bool PictureBitmap::scalesEvenly() const {
    const int smaller = std::min(source.height(), destination.height());
    // Heights of 40 and 120 fit in either direction, 40 and 100 do not. The test for a smaller
    // height above 0 also guards the division.
    return smaller > 0 && std::max(source.height(), destination.height()) % smaller == 0;
}

std::optional<BitmapPasses> PlanBitmap(const PictureBitmap& bitmap, const PigState& state) {
    BitmapPasses passes{bitmap.source, bitmap.destination, {}, bitmap.Image(state)};
    if (!passes.image) return {};
    std::vector<Color>& colors = passes.image->colors;
    const bool twoColor = bitmap.isTwoColor();
    const InkMode mode = state.style.mode;
    if (mode == InkMode::kInverse) {
        passes.operation = kSrcEqual;
    } else if (mode == InkMode::kErase && !twoColor) {
        passes.operation = kMergePaint;
    } else if (twoColor && (mode == InkMode::kErase || (mode == InkMode::kTransparent &&
                                                        (colors[0] == kWhite || colors[1] == kWhite)))) {
        // Copied while the colours are still those of the table, since the fill colours replace
        // them further down. The test for white depends on the same order.
        passes.mask = passes.image;  // what isn't white in it is opaque
        // Swapped so that the first pass whitens the pixels that were not white and leaves the
        // others alone.
        for (Color& color : passes.mask->colors) color = color == kWhite ? kBlack : kWhite;
    } else if (bitmap.mask && (mode == InkMode::kMatted || (mode == InkMode::kTransparent && !twoColor))) {
        // A transparent image of more colours without a mask does not come here and is copied
        // whole.
        passes.mask = ParseMask(*bitmap.mask);
        if (!passes.mask) return {};
    }
    if (passes.mask) passes.operation = kSrcAnd;
    if (twoColor) {
        colors[0] = state.style.fillBackground;
        colors[1] = state.style.fillForeground;
        // Erasing two colours needs the whitening alone. The mask was set above, so a plan has at
        // least one pass, which DrawCachedBitmap relies on.
        if (mode == InkMode::kErase) passes.image.reset();
    }
    return passes;
}

std::optional<BitmapPasses> PlanSilhouette(const PictureBitmap& bitmap, const PigState& state) {
    std::optional<DibView> dib = bitmap.mask ? ParseMask(*bitmap.mask) : bitmap.Image(state);
    if (!dib) return {};
    // Inverting with white flips a pixel and with black keeps it. Without a mask, index 0 of the
    // image counts as uncovered.
    MakeSilhouette(*dib);
    return BitmapPasses{bitmap.source, bitmap.destination, {}, std::move(dib), kSrcInvert};
}

void DrawBitmapPasses(Canvas& canvas, const BitmapPasses& passes) {
    // The order matters. Where the mask is white, 3366CC becomes FFFFFF and the AND then leaves
    // the image's 102030; where it is black, 3366CC stays and a white image pixel does not change
    // it.
    if (passes.mask)
        DrawPass(canvas, passes.destination, *passes.mask, passes.source, kSrcPaint, kMaskStretch);
    if (passes.image)
        DrawPass(canvas, passes.destination, *passes.image, passes.source, passes.operation, kImageStretch);
}

CachedBitmap RenderBitmapPasses(const BitmapPasses& passes) {
    const Size size = {passes.destination.width(), passes.destination.height()};
    auto render = [&](const DibView& dib, Surface surface, StretchMode mode) {
        Canvas canvas(surface);
        // Copied plainly here, because the real operation needs the pixels of the final canvas; it
        // is stored and applied by DrawCachedBitmap. The stretch modes match those of direct
        // drawing.
        DrawPass(canvas, surface.bounds(), dib, passes.source, kSrcCopy, mode);
        return surface;
    };
    CachedBitmap cached;
    if (passes.mask) cached.mask = render(*passes.mask, Surface(size.width, size.height, 1), kMaskStretch);
    if (passes.image)
        cached.image = render(*passes.image, Surface::ForScreen(size.width, size.height), kImageStretch);
    cached.operation = passes.operation;
    cached.destination = passes.destination;
    return cached;
}

void DrawCachedBitmap(Canvas& canvas, const CachedBitmap& bitmap) {
    if (bitmap.mask && bitmap.image) {
        canvas.MaskedBlt(bitmap.destination.origin(), *bitmap.image, *bitmap.mask);
    } else if (bitmap.image) {
        canvas.Blt(bitmap.destination, *bitmap.image, {}, bitmap.operation);
    } else {
        // A surface of 1 bit takes its colours from the canvas: zeros from the text colour, ones
        // from the background colour. With black and white the OR whitens just the ones.
        const Color zeros = std::exchange(canvas.state.textColor, kBlack);
        const Color ones = std::exchange(canvas.state.backColor, kWhite);
        canvas.Blt(bitmap.destination, *bitmap.mask, {}, kSrcPaint);
        canvas.state.textColor = zeros;
        canvas.state.backColor = ones;
    }
}

}  // namespace player
