/*
 * Tests a click against the records of a picture, one after another in stream order. Shapes go
 * through outline tests with the current pen and fill. A bitmap must first be touched by the box;
 * then the ink mode decides whether that is enough or whether the pixels near the point are looked
 * at, in a mask or in the image itself. Those pixel tests work in source coordinates and
 * understand plain, run-length and grouped rows.
 */
#include "player/display/pictures/picture_hit.h"

#include <algorithm>

#include "platform/drawing/raster.h"
#include "player/display/drawing/dib_tools.h"
#include "player/display/drawing/hit_tests.h"
#include "player/display/pictures/picture_bitmap.h"

namespace player {

using namespace platform;

namespace {

// Masks for hit tests may be packed like bitmaps of 4 or 8 bits whose values are groups of so many pixels.
constexpr uint32_t kPackedByFours = 3;
constexpr uint32_t kPackedByEights = 4;
// The header and two colours of 4 bytes.
constexpr size_t kMaskHeadSize = kDibHeaderSize + 8;

// Ink modes above this one make a bitmap untouchable.
constexpr InkMode kLastOpaqueMode{6};

// Whether `shows(x, value)` holds for a value in the rows of the area. The others are passed over, and so are
// pixels that the packing skips.
template <class Shows>
bool AnyInPackedRows(RunLengthRows packed, bool topDown, const Rect& area, Shows shows) {
    // Rows are counted as stored, which is from the bottom unless topDown. For rows 20 to 22 of
    // 100, bottom is 23, so the stored rows 77 to 79 are wanted.
    const int firstRow = topDown ? area.top : packed.rows - area.bottom;
    // Ends the unpacking after the last wanted row. Earlier rows still have to be unpacked, as
    // runs can only be followed from the start.
    packed.rows = firstRow + area.height();
    bool found = false;
    UnpackRuns(packed, [&](int x, int row, std::span<uint32_t> values) {
        if (row < firstRow) return;
        for (uint32_t value : values) found = shows(x++, value) || found;
    });
    return found;
}

// Whether the area has a pixel of another colour than `blank`.
bool ShowsAnything(const DibView& dib, Rect area, Color blank) {
    // Keeps the row reads below inside the bitmap, for the mapped area may reach past it.
    area = Intersect(area, Rect(0, 0, dib.width, dib.height));
    auto shows = [&](uint32_t value) {
        // Values index the colour table when there is one and are colours themselves otherwise.
        return (dib.colors.empty() ? ColorOfTrueValue(value) : dib.colors[value]) != blank;
    };
    if (dib.packing != DibPacking::kPlain) {
        return AnyInPackedRows(
            {dib.bits, dib.packing == DibPacking::kRunLength4, dib.width, dib.height}, dib.topDown, area,
            [&](int x, uint32_t value) { return x >= area.left && x < area.right && shows(value); });
    }
    std::vector<uint32_t> values(static_cast<size_t>(area.width()));
    for (int y = area.top; y < area.bottom; ++y) {
        ReadSource(ViewOf(dib), y, area.left, values);
        if (std::ranges::any_of(values, shows)) return true;
    }
    return false;
}

bool PackedMaskCovers(const DibHeader& header, std::span<const uint8_t> bits, Rect area) {
    if (header.width < 1 || header.width > Surface::kLargestSide || header.height < 1 ||
        header.height > Surface::kLargestSide) {
        return true;
    }
    area = Intersect(area, Rect(0, 0, header.width, header.height));
    const int group = header.compression == kPackedByFours ? 4 : 8;
    // The row length is counted in groups, rounded up: 10 pixels in groups of 4 make 3 values.
    // Plain run-length unpacking then works on values instead of pixels.
    const RunLengthRows packed{bits, group == 4, (header.width + group - 1) / group, header.height, true};
    return AnyInPackedRows(packed, false, area, [&](int place, uint32_t value) {
        const int end = (place + 1) * group;
        // The highest bit of a group is its leftmost pixel. In groups of 4, place 2 holds pixels 8
        // to 11, and pixel 8 is bit 3. Stopping at area.right leaves out the filler bits past the
        // width.
        for (int x = std::max<int>(end - group, area.left); x < std::min<int>(end, area.right); ++x) {
            if ((value >> (end - 1 - x) & 1) != 0) return true;
        }
        return false;
    });
}

bool MaskCovers(std::span<const uint8_t> mask, const Rect& area) {
    const std::optional<DibHeader> header = ReadDibHeader(mask);
    if (!header || mask.size() < kMaskHeadSize) return true;
    if (header->compression == kPackedByFours || header->compression == kPackedByEights)
        return PackedMaskCovers(*header, mask.subspan(kMaskHeadSize), area);
    const std::optional<DibView> dib = ParseMask(mask);
    return !dib || ShowsAnything(*dib, area, kBlack);
}

// Whatever cannot be loaded or read counts as hit.
bool HitsBitmap(PictureBitmap bitmap, const PigState& state, const Rect& box, Point point) {
    const InkMode mode = state.style.mode;
    // The comparisons of modes here rely on the order of InkMode: above kLastOpaqueMode nothing is
    // hit, and from kOpaque up to it the whole destination is.
    if (!HitRectFrame(box, bitmap.destination, {}, true) || mode > kLastOpaqueMode) return false;
    if (mode >= InkMode::kOpaque) return true;
    // A square of 3 by 3 pixels, so a near miss still counts: the point (10, 10) gives 9 to 12 on
    // both axes, the end excluded. When the source is twice as large as the destination, about 6
    // by 6 source pixels are examined.
    const Rect around(point.x - 1, point.y - 1, point.x + 2, point.y + 2);
    const Rect area =
        Intersect(MapRectBetween(around, bitmap.destination, bitmap.source, kMirrorNone), bitmap.source);
    // Asked before Load, so a reference that brings its own hit mask is answered without fetching
    // its bitmap record.
    if (bitmap.hitMask) return MaskCovers(*bitmap.hitMask, area);
    if (!bitmap.Load()) return true;
    // Matted without a mask has nothing transparent, so the box test above was enough.
    if (mode == InkMode::kMatted) return !bitmap.mask || MaskCovers(*bitmap.mask, area);
    if (mode == InkMode::kTransparent && bitmap.mask && !bitmap.isTwoColor())
        return MaskCovers(*bitmap.mask, area);
    // Uses the colours of the table, not the fill colours that a two-colour image is drawn with,
    // so white here means white as stored.
    const std::optional<DibView> image = bitmap.Image(state);
    return !image || ShowsAnything(*image, area, kWhite);
}

bool HitsOutline(const PigRecord& record, const DrawStyle& style, const Rect& box) {
    // With the pen off the outline has no thickness, and only a fill can be hit.
    const Size pen = style.penOn ? Size{style.penWidth, style.penHeight} : Size();
    switch (record.opcode) {
        case kPigRect:
        case kPigRoundRect:
        case kPigText:
        case kPigOle: return HitRectFrame(box, record.rect(), pen, style.fillOn);
        case kPigEllipse: return HitEllipse(box, record.rect(), pen, style.fillOn);
        case kPigPolygon: return HitPolygon(box, record.points(), record.rect(), pen, style.fillOn);
        case kPigLine: {
            const Point shift((pen.width + 1) / 2, (pen.width + 1) / 2);
            return HitSegment(box, record.PointAt(2) + shift, record.PointAt(6) + shift, pen);
        }
        default: return false;
    }
}

}  // namespace

PigResult PigHitRun(const Picture& picture, const Rect& box, Point point, bool skipText) {
    if (picture.stream.size() < kPigHeaderSize) return PigResult::kNoStream;
    return PigRun(picture.stream, [&](const PigRecord& record, const PigState& state) {
        if (skipText && record.opcode == kPigText) return PigResult::kOk;
        const bool hit = record.isBitmap() ? HitsBitmap({record, picture.slot}, state, box, point)
                                           : HitsOutline(record, state.style, box);
        return hit ? PigResult::kHit : PigResult::kOk;
    });
}

}  // namespace player
