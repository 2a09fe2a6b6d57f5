// The bitmaps of a picture, and how the ink modes draw them. For this folder and the tools.
//
// An image is a bitmap header directly followed by its rows; its colours are those of the last colour table. A mask
// is a whole two-colour bitmap of the image's size whose ones are the opaque pixels; elsewhere the image is white.
// Both lie in the record itself (kPigDibInline) or in a bitmap record of the same file (kPigDibRef).
#pragma once

#include <optional>
#include <span>

#include "player/display/drawing/bitmap_cache.h"
#include "player/display/pictures/picture_stream.h"
#include "player/store/records/record_cache.h"

namespace player {

// The fields of the two records. A distance counts from the end of its own field, an offset from the start of the
// bitmap record.
constexpr size_t kInlineSourceAt = 10;
constexpr size_t kInlineDestinationAt = 18;
constexpr size_t kInlineMaskDistanceAt = 30;  // 0: none
constexpr size_t kInlineImageDistanceAt = 34;
constexpr size_t kRefRecordNumberAt = 10;
constexpr size_t kRefSourceAt = 14;
constexpr size_t kRefDestinationAt = 22;
constexpr size_t kRefMaskOffsetAt = 42;  // -1: none
constexpr size_t kRefImageOffsetAt = 46;
constexpr size_t kRefHitMaskDistanceAt = 50;  // of a mask that serves hit tests only; 0: none

// Each part reaches from its header to the end of its record, and is empty when it would begin outside.
struct PictureBitmap {
    Rect source;  // in the image's pixels, from its top-left corner
    Rect destination;
    RecordId recordId = 0;  // of a reference
    std::span<const uint8_t> image;
    std::optional<std::span<const uint8_t>> mask;
    std::optional<std::span<const uint8_t>> hitMask;

    PictureBitmap(const PigRecord& record, uint16_t slot);
    bool Load();  // finds image and mask of a reference; false when its record is missing

    bool isTwoColor() const;
    std::optional<platform::DibView> Image(const PigState& state) const;  // nothing when it cannot be read
    // Whether the image's rows fall evenly on the destination's.
    bool scalesEvenly() const;

 private:
    PigRecord record_;
    RecordPtr loaded_;
};

std::optional<platform::DibView> ParseMask(std::span<const uint8_t> mask);  // 0 black, 1 white

// What drawing a bitmap comes to. The same passes go on a canvas or into the cache, so both give the same pixels.
struct BitmapPasses {
    Rect source;
    Rect destination;
    std::optional<platform::DibView> mask;  // its white is painted first
    std::optional<platform::DibView> image;
    platform::RasterOp operation = platform::kSrcCopy;  // of the image
};
// Nothing for a bitmap that cannot be read. A silhouette inverts the pixels that the bitmap covers.
std::optional<BitmapPasses> PlanBitmap(const PictureBitmap& bitmap, const PigState& state);
std::optional<BitmapPasses> PlanSilhouette(const PictureBitmap& bitmap, const PigState& state);

void DrawBitmapPasses(Canvas& canvas, const BitmapPasses& passes);
CachedBitmap RenderBitmapPasses(const BitmapPasses& passes);
void DrawCachedBitmap(Canvas& canvas, const CachedBitmap& bitmap);

}  // namespace player
