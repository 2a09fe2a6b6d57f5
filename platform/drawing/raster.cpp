/*
 * Fills areas with an ink, copies pictures plainly or stretched, joins a picture with a mask and
 * blends coverage, straight into the rows of a surface. Fills and most copies go in runs of at
 * most kPixelRun pixels: source and pattern become one 32-bit word a pixel, CombineRun joins them
 * with the target by the truth table and packs the result into the row. A copy enters through
 * CopyArea, which settles overlap first; its Translation turns source values into target values on
 * the way. Nothing here checks an area against the surface, so the clip must lie inside it.
 */
#include "platform/drawing/raster.h"

#include <algorithm>
#include <cstring>

namespace platform {

namespace {

// Combines a run of the row with source and pattern words, `kPixelRun` pixels at most.
void CombineRun(uint8_t* row, int bitsPerPixel, int x, int count, const uint32_t* source,
                const uint32_t* pattern, TruthTable table) {
    // The usual ones need no look at the target.
    if (table == kTableSource || table == kTablePattern) {
        const uint32_t* ready = table == kTableSource ? source : pattern;
        WritePixels(row, bitsPerPixel, x, std::span(ready, static_cast<size_t>(count)));
        return;
    }
    uint32_t words[kPixelRun];
    const std::span<uint32_t> target(words, static_cast<size_t>(count));
    if (UsesTarget(table)) {
        ReadPixels(row, bitsPerPixel, x, target);
    } else {
        // CombinePixels gets these words in either case, so they are zeroed rather than left
        // uninitialised; a table that ignores the target gives the same result for any value here.
        std::fill(target.begin(), target.end(), 0);
    }
    CombinePixels(words, source, pattern, count, table, LargestValue(bitsPerPixel));
    WritePixels(row, bitsPerPixel, x, target);
}

// One run of a tile's row, beginning at x.
void SpreadTile(const std::array<uint32_t, 8>& tileRow, int x, int count, uint32_t* words) {
    // The tile's row is turned once so that it starts at x, then laid down in blocks of eight. For
    // x = 5 the order is 5, 6, 7, 0, 1, 2, 3, 4. The next run turns it anew from its own x, so the
    // pattern joins without a seam.
    std::array<uint32_t, 8> turned;
    for (int i = 0; i < 8; ++i) turned[static_cast<size_t>(i)] = tileRow[static_cast<size_t>((x + i) & 7)];
    for (int i = 0; i < count; i += 8) std::copy_n(turned.begin(), std::min(count - i, 8), words + i);
}

// From one row to the same place of another; `begin` and `end` count bits.
void CopyBits(const uint8_t* from, uint8_t* to, int begin, int end) {
    if (begin >= end) return;
    const int first = begin / 8;
    const int last = (end - 1) / 8;
    // Masks of the bits to keep at both ends, the leftmost pixel being in the highest bit. For
    // bits 3 to 12, `before` keeps the top 3 bits of byte 0 and `after`, 0x7F >> 4 = 7, the low 3
    // bits of byte 1. On byte limits both keep nothing.
    const int before = ~(0xFF >> begin % 8);
    const int after = 0x7F >> (end - 1) % 8;
    // Both edge bytes are saved before the copy overwrites them. When first and last are the same
    // byte, the two repairs below act on it one after the other and still keep both sides.
    const uint8_t firstByte = to[first];
    const uint8_t lastByte = to[last];
    std::memcpy(to + first, from + first, static_cast<size_t>(last - first + 1));
    to[first] = static_cast<uint8_t>((firstByte & before) | (to[first] & ~before));
    to[last] = static_cast<uint8_t>((lastByte & after) | (to[last] & ~after));
}

}  // namespace

void FillArea(Surface& surface, std::span<const Rect> area, const Ink& ink, TruthTable table) {
    // Holes travel in the place of the source, which a fill has not: the table holds where they are set.
    const int withoutSource = table & 0x33;
    // An entry's number in the table is pattern * 4 + source * 2 + target, so 0x33 picks the four
    // with source 0. Times 5 repeats them two places higher, and the source no longer matters:
    // 0xF0 gives 0x30, then 0xF0 again. With holes they move to source 1, the painted pixels, and
    // source 0 gets the entries that keep the target: 0xF0 becomes 0xC0 | 0x22 = 0xE2.
    table = static_cast<TruthTable>(ink.hasHoles ? withoutSource << 2 | (kTableTarget & 0x33)
                                                 : withoutSource * 5);
    // When the result owes nothing to what was there, rows repeat: the first are made, the others copied.
    const int bits = surface.bitsPerPixel();
    const int period = ink.solid ? 1 : 8;
    // An ink with holes keeps the target where nothing is painted, so its table uses the target
    // and every row is made.
    const bool repeats = !UsesTarget(table);

    uint32_t pattern[kPixelRun];
    uint32_t painted[kPixelRun];
    int widest = 0;
    for (const Rect& part : area) widest = std::max(widest, part.width());
    // A solid pattern is the same for every run, so it is filled once, and no further than the
    // widest rectangle needs.
    if (ink.solid) std::fill_n(pattern, std::min(widest, kPixelRun), ink.value);
    for (const Rect& part : area) {
        for (int y = part.top; y < part.bottom; ++y) {
            uint8_t* row = surface.Row(y);
            // Counted from the top of this rectangle, so that the row copied from was already made
            // in it. With a tile and rows 3 to 19, rows 3 to 10 are made, row 11 is copied from
            // row 3 and row 19 from row 11.
            if (repeats && y - part.top >= period) {
                CopyBits(surface.Row(y - period), row, part.left * bits, part.right * bits);
                continue;
            }
            for (int x = part.left; x < part.right; x += kPixelRun) {
                const int count = std::min(part.right - x, kPixelRun);
                // The tile is picked by surface coordinates, not by the corner of the rectangle,
                // so neighbouring fills fit together.
                if (!ink.solid) SpreadTile(ink.tile[static_cast<size_t>(y & 7)], x, count, pattern);
                if (ink.hasHoles) SpreadTile(ink.painted[static_cast<size_t>(y & 7)], x, count, painted);
                CombineRun(row, bits, x, count, painted, pattern, table);
            }
        }
    }
}

PixelView ViewOf(const Surface& surface) {
    return {surface.Row(0),   surface.stride(),       surface.width(),
            surface.height(), surface.bitsPerPixel(), true};
}

PixelView ViewOf(const DibView& dib) {
    const ptrdiff_t stride = static_cast<ptrdiff_t>(DibStride(dib.width, dib.bitsPerPixel));
    // Rows that run upwards begin with the last one in memory and step back by a negative stride.
    // With 3 rows of 8 bytes, row 0 lies at 16 and row 2 at 0.
    const uint8_t* first = dib.bits.data() + (dib.topDown ? 0 : stride * (dib.height - 1));
    return {first,        dib.topDown ? stride : -stride, dib.width, dib.height, dib.bitsPerPixel, false,
            dib.wideGreen};
}

void ReadSource(const PixelView& view, int y, int x, std::span<uint32_t> values) {
    ReadPixels(view.Row(y), view.bitsPerPixel, x, values);
    if (view.bitsPerPixel == 16) {
        // The highest bits are repeated below, so that the largest value gives 255.
        auto widened = [](uint32_t value, int bits) {
            // The shifts at the calls leave the higher fields in place; this mask drops them, and
            // with them the unused top bit when green has 5 bits.
            value &= (1U << bits) - 1;
            // For 5 bits, 31 gives 248 | 7 = 255 and 16 gives 128 | 4 = 132. For 6 bits, 63 gives
            // 252 | 3 = 255.
            return value << (8 - bits) | value >> (2 * bits - 8);
        };
        const int greenBits = view.wideGreen ? 6 : 5;
        for (uint32_t& value : values) {
            value = widened(value >> (5 + greenBits), 5) << 16 | widened(value >> 5, greenBits) << 8 |
                    widened(value, 5);
        }
    } else if (view.bitsPerPixel == 32 && !view.highByteIsZero) {
        // Stray high bytes would spoil the comparison with a key and end up in the words of a
        // 32-bit surface.
        for (uint32_t& value : values) value &= 0xFFFFFF;
    }
}

Translation Translation::ByColor(std::span<const Color> sourceColors, const Surface& target) {
    Translation translation;
    if (sourceColors.empty()) {
        // True colour to true colour needs no change, and the fresh object already stands for
        // that.
        if (target.bitsPerPixel() >= 24) return translation;
        translation.kind_ = Kind::kNearest;
        translation.targetColors_ = ColorFinder::For(target.colors());
        return translation;
    }
    // The lengths are compared as well, so indexes pass unchanged only when both colour tables
    // agree entry by entry.
    if (std::equal(sourceColors.begin(), sourceColors.end(), target.colors().begin(),
                   target.colors().end())) {
        return translation;
    }
    translation.kind_ = Kind::kTable;
    // Each source index gets its target value once here, so that a pixel costs one lookup later.
    for (Color color : sourceColors) translation.table_.push_back(target.ValueOf(color));
    return translation;
}

Translation Translation::OfMask(uint32_t zero, uint32_t one) {
    Translation translation;
    translation.kind_ = Kind::kTable;
    translation.table_ = {zero, one};
    return translation;
}

Translation Translation::ToMask(uint32_t key) {
    Translation translation;
    translation.kind_ = Kind::kKey;
    translation.key_ = key;
    return translation;
}

// Bytes that go through a table are looked up straight from the row, without a pass that widens
// them first. Everything else is read by ReadSource and changed in place by Apply.
void Translation::Read(const PixelView& view, int y, int x, std::span<uint32_t> values) {
    if (kind_ != Kind::kTable || view.bitsPerPixel != 8) {
        ReadSource(view, y, x, values);
        return Apply(values);
    }
    // Indexes are used as they stand, so the table must reach as far as the largest index in the
    // row.
    const uint8_t* index = view.Row(y) + x;
    const uint32_t* table = table_.data();
    size_t i = 0;
    for (; i + 4 <= values.size(); i += 4) {
        const FourWords four = {table[index[i]], table[index[i + 1]], table[index[i + 2]],
                                table[index[i + 3]]};
        // The words are copied as bytes because `values` may begin at an address that is not
        // aligned for a vector.
        std::memcpy(&values[i], &four, sizeof four);
    }
    for (; i < values.size(); ++i) values[i] = table[index[i]];
}

void Translation::Apply(std::span<uint32_t> values) {
    switch (kind_) {
        case Kind::kSame: break;
        case Kind::kTable:
#pragma GCC unroll 8
            // As in Read, each value must be a valid index. A table from OfMask has two entries
            // and therefore suits sources of one bit.
            for (uint32_t& value : values) value = table_[value];
            break;
        case Kind::kKey:
            for (uint32_t& value : values) value = value == key_ ? 1 : 0;
            break;
        case Kind::kNearest: targetColors_->ToIndexes(values); break;
    }
}

namespace {

// Which source pixels make each target pixel along one axis, for the targets from `first` on.
struct Axis {
    // Source pixels from `begin` up to but not including `end`. MakeAxis stores no empty share, so
    // there is at least one pixel to read.
    struct Share {
        int begin;
        int end;
    };
    int first = 0;
    std::vector<Share> shares;

    int end() const { return first + static_cast<int>(shares.size()); }
    // The target must lie in first..end() - 1; there is no check.
    const Share& At(int target) const { return shares[static_cast<size_t>(target - first)]; }
};

// Works out, for each target pixel inside the clip, which source pixels it takes. Steps count from
// the edge of the whole target, not of the clip, so a partly clipped picture gets the same pixels
// as an unclipped one. The products need 64 bits: with sides of 65535 they pass the range of an
// int.
Axis MakeAxis(int to, int toEnd, int from, int fromEnd, bool mirrored, bool merges, int clipBegin,
              int clipEnd, int sourceSize) {
    Axis axis;
    const int64_t targets = toEnd - to;
    const int64_t sources = fromEnd - from;
    for (int at = std::max(to, clipBegin); at < std::min(toEnd, clipEnd); ++at) {
        // Mirrored, the first target pixel takes the last step.
        const int64_t step = mirrored ? toEnd - 1 - at : at - to;
        // The source pixel under the centre of the target pixel, at (step + 1/2) * sources /
        // targets. From 10 pixels to 4 this picks 1, 3, 6 and 8; from 3 to 6 it picks 0, 0, 1, 1,
        // 2, 2.
        int begin = from + static_cast<int>((2 * step + 1) * sources / (2 * targets));
        int end = begin + 1;
        if (merges && sources > targets) {
            // Neighbouring shares meet without gap or overlap, so each source pixel counts once.
            // From 10 pixels to 4 they are 0..2, 2..5, 5..7 and 7..10, the ends not included.
            begin = from + static_cast<int>(step * sources / targets);
            end = from + static_cast<int>((step + 1) * sources / targets);
        }
        begin = std::max(begin, 0);
        end = std::min(end, sourceSize);
        // The share lies outside the picture. Shares move in one direction along the axis, so such
        // targets are skipped before the first hit and end the walk after it. This keeps `shares`
        // without gaps, as At needs.
        if (begin >= end) {
            if (axis.shares.empty()) continue;
            break;
        }
        if (axis.shares.empty()) axis.first = at;
        axis.shares.push_back({begin, end});
    }
    return axis;
}

// Makes the rows of a stretched picture, already in values of the target.
class StretchedRows {
 public:
    StretchedRows(CopySource& source, const Axis& columns, const Axis& rows)
        : source_(source), columns_(columns), rows_(rows), out_(columns.shares.size()) {
        // Finds the stretch of source columns that is needed at all. Mirrored shares run
        // backwards, so the first one need not be the leftmost.
        for (const Axis::Share& share : columns.shares) {
            left_ = std::min(left_, share.begin);
            right_ = std::max(right_, share.end);
        }
        line_.resize(static_cast<size_t>(std::max(right_ - left_, 0)));
    }

    // Words for the targets columns.first and on.
    const uint32_t* Row(int y) {
        const Axis::Share& share = rows_.At(y);
        // When a picture is enlarged, several target rows share one source row; the finished words
        // are handed out again. They are already translated and must not go through Apply twice.
        if (share.begin == begin_ && share.end == end_) return out_.data();
        begin_ = share.begin;
        end_ = share.end;
        for (int row = begin_; row < end_; ++row) {
            ReadSource(source_.view, row, left_, line_);
            for (size_t i = 0; i < out_.size(); ++i) {
                const uint32_t value = Merged(columns_.shares[i]);
                // The first source row replaces what the previous target row left behind; the
                // others are merged into it.
                out_[i] = row == begin_ ? value : Join(out_[i], value);
            }
        }
        // Translation comes after merging, because kAnd and kOr are meant for the bits of the
        // source values. It is also done once a target row, however many source rows went in.
        source_.translation.Apply(out_);
        return out_.data();
    }

 private:
    // Without merging each share is a single pixel on both axes, so kDrop does not get here.
    uint32_t Join(uint32_t a, uint32_t b) const {
        return source_.merge == CopySource::Merge::kOr ? a | b : a & b;
    }
    uint32_t Merged(const Axis::Share& share) const {
        uint32_t value = line_[static_cast<size_t>(share.begin - left_)];
        for (int x = share.begin + 1; x < share.end; ++x)
            value = Join(value, line_[static_cast<size_t>(x - left_)]);
        return value;
    }

    // These three are borrowed and must outlive the object; CopyStretched holds them for the whole
    // copy.
    CopySource& source_;
    const Axis& columns_;
    const Axis& rows_;
    // Source values of the row just read, for the columns left_ to right_ - 1.
    std::vector<uint32_t> line_;
    // Row returns a pointer into this, so its words last until a row with another share is asked
    // for.
    std::vector<uint32_t> out_;
    int left_ = INT32_MAX;
    int right_ = 0;
    // The share that out_ holds. No real share begins at -1, so the first call always reads.
    int begin_ = -1;
    int end_ = -1;
};

void CopyStretched(Surface& surface, const Region& clip, CopySource& source, const Ink& ink,
                   TruthTable table) {
    const Rect bounds = clip.Bounds();
    const bool merges = source.merge != CopySource::Merge::kDrop;
    const Axis columns = MakeAxis(source.to.left, source.to.right, source.from.left, source.from.right,
                                  source.mirrorX, merges, bounds.left, bounds.right, source.view.width);
    const Axis rows = MakeAxis(source.to.top, source.to.bottom, source.from.top, source.from.bottom,
                               source.mirrorY, merges, bounds.top, bounds.bottom, source.view.height);
    // Nothing of the picture falls into the clip.
    if (columns.shares.empty() || rows.shares.empty()) return;
    StretchedRows stretched(source, columns, rows);
    uint32_t pattern[kPixelRun];
    std::fill_n(pattern, kPixelRun, ink.value);
    for (const Rect& part : clip.rects()) {
        // Targets beyond the axes have no source pixels and stay as they are.
        const int left = std::max<int>(part.left, columns.first);
        const int right = std::min<int>(part.right, columns.end());
        for (int y = std::max<int>(part.top, rows.first); y < std::min<int>(part.bottom, rows.end()); ++y) {
            const uint32_t* words = stretched.Row(y);
            for (int x = left; x < right; x += kPixelRun) {
                const int count = std::min(right - x, kPixelRun);
                if (!ink.solid) SpreadTile(ink.tile[static_cast<size_t>(y & 7)], x, count, pattern);
                // The words begin at columns.first, not at the left edge of this rectangle.
                CombineRun(surface.Row(y), surface.bitsPerPixel(), x, count, words + (x - columns.first),
                           pattern, table);
            }
        }
    }
}

// Whether copied pixels are the same bytes.
bool IsByteCopy(const Surface& surface, const CopySource& source, TruthTable table) {
    // Below 8 bits pixels do not begin on bytes, and a foreign high byte must not be carried into
    // a 32-bit surface.
    return table == kTableSource && source.translation.isSame() && surface.bitsPerPixel() >= 8 &&
           surface.bitsPerPixel() == source.view.bitsPerPixel &&
           (surface.bitsPerPixel() != 32 || source.view.highByteIsZero);
}

uint32_t Blend(uint32_t under, uint32_t over, int share) {
    uint32_t result = 0;
    for (int shift = 0; shift < 24; shift += 8) {
        const int a = static_cast<int>(under >> shift & 255);
        const int b = static_cast<int>(over >> shift & 255);
        // Adding 127 rounds to the nearest value. For 10 under 20 at share 128 it is (1270 + 2560
        // + 127) / 255 = 15. Share 0 gives exactly `under`, 255 exactly `over`.
        result |= static_cast<uint32_t>((a * (255 - share) + b * share + 127) / 255) << shift;
    }
    return result;
}

// Source pixel sourceX belongs to target pixel `left`, and both advance together. An overlapping
// source has been replaced by a copy in CopyArea before this is called, so writing the row cannot
// change what is still to be read.
void CopyRow(Surface& surface, int y, int left, int right, CopySource& source, int sourceX, int sourceY,
             const Ink& ink, TruthTable table) {
    if (table == kTableSource && surface.bitsPerPixel() == 32) {  // the words are made in their place
        const std::span run(reinterpret_cast<uint32_t*>(surface.Row(y)) + left,
                            static_cast<size_t>(right - left));
        return source.translation.Read(source.view, sourceY, sourceX, run);
    }
    uint32_t words[kPixelRun];
    uint32_t pattern[kPixelRun];
    // The pattern words stay unfilled when the table does not depend on them.
    const bool patterned = UsesPattern(table);
    if (patterned && ink.solid) std::fill_n(pattern, std::min(right - left, kPixelRun), ink.value);
    for (int x = left; x < right; x += kPixelRun) {
        const int count = std::min(right - x, kPixelRun);
        const std::span<uint32_t> run(words, static_cast<size_t>(count));
        source.translation.Read(source.view, sourceY, sourceX + x - left, run);
        if (patterned && !ink.solid) SpreadTile(ink.tile[static_cast<size_t>(y & 7)], x, count, pattern);
        CombineRun(surface.Row(y), surface.bitsPerPixel(), x, count, words, pattern, table);
    }
}

// Pixel for pixel. A copy within one surface runs away from its source, so that it never reads what it has
// written; `CopyArea` lets only those through for which that is enough.
void CopyPlain(Surface& surface, const Region& clip, CopySource& source, const Ink& ink, TruthTable table) {
    // Added to a target coordinate, these give the source coordinate.
    const int dx = source.from.left - source.to.left;
    const int dy = source.from.top - source.to.top;
    // Far apart, the two rectangles have differences that are no coordinates.
    const Rect reach(std::clamp<int>(-dx, source.to.left, INT16_MAX),
                     std::clamp<int>(-dy, source.to.top, INT16_MAX),
                     std::clamp<int>(source.view.width - dx, INT16_MIN, source.to.right),
                     std::clamp<int>(source.view.height - dy, INT16_MIN, source.to.bottom));
    const int bytes = surface.bitsPerPixel() / 8;
    const bool asBytes = IsByteCopy(surface, source, table);
    for (const Rect& part : clip.rects()) {
        const Rect area = Intersect(part, reach);
        for (int i = 0; i < area.height(); ++i) {
            // When the picture moves down, the lower rows go first. Moved down by one, row 5 takes
            // row 4 before row 4 is overwritten; from the top, the first row would be repeated all
            // the way.
            const int y = dy < 0 ? area.bottom - 1 - i : area.top + i;
            if (asBytes) {
                // Source and target may overlap within one row when the move is sideways, which
                // memcpy would not allow.
                std::memmove(surface.Row(y) + ptrdiff_t{area.left} * bytes,
                             source.view.Row(y + dy) + ptrdiff_t{area.left + dx} * bytes,
                             static_cast<size_t>(area.width()) * static_cast<size_t>(bytes));
            } else {
                CopyRow(surface, y, area.left, area.right, source, area.left + dx, y + dy, ink, table);
            }
        }
    }
}

}  // namespace

void CopyArea(Surface& surface, const Region& clip, CopySource& source, const Ink& ink, TruthTable table) {
    if (source.from.empty() || source.to.empty() || clip.empty()) return;
    const bool stretched = source.from.width() != source.to.width() ||
                           source.from.height() != source.to.height() || source.mirrorX || source.mirrorY;
    // A copy that overlaps itself reads from a copy of its source, except for the usual scrolling.
    std::vector<uint8_t> kept;
    // Equal first rows mean the same surface. With several clip rectangles, one may write where a
    // later one still has to read; a stretched or translated copy has no order of rows and pixels
    // that avoids this. What is left, one rectangle of plain bytes, CopyPlain handles by its
    // order.
    if (source.view.firstRow == surface.Row(0) && !Intersect(source.from, source.to).empty() &&
        (stretched || clip.rects().size() > 1 || !IsByteCopy(surface, source, table))) {
        const uint8_t* first = surface.Row(0);
        // The stride stays the same, so exchanging firstRow is enough. `kept` is declared outside
        // the block because the copy below reads from it.
        kept.assign(first, first + ptrdiff_t{surface.stride()} * surface.height());
        source.view.firstRow = kept.data();
    }
    if (stretched) {
        CopyStretched(surface, clip, source, ink, table);
    } else {
        CopyPlain(surface, clip, source, ink, table);
    }
}

void CopyMasked(Surface& surface, const Region& clip, Point at, const Surface& picture, const Surface& mask) {
    // The mask bits of four neighbouring pixels, the leftmost in the highest bit; shifted by 4
    // they serve the left half of a byte.
    constexpr FourWords kBitOfPixel = {8, 4, 2, 1};
    for (const Rect& area : clip.rects()) {
        const int left = std::max(area.left - at.x, 0);
        const int right = std::min(area.right - at.x, picture.width());
        const int bottom = std::min(area.bottom - at.y, picture.height());
        for (int y = std::max(area.top - at.y, 0); y < bottom; ++y) {
            const uint8_t* from = picture.Row(y);
            const uint8_t* bits = mask.Row(y);
            uint8_t* row = surface.Row(y + at.y);
            auto combine = [&]<class Word>(int x, Word opaque) {
                uint8_t* to = row + ptrdiff_t{x + at.x} * 4;
                Word below;
                Word above;
                std::memcpy(&below, to, sizeof below);
                std::memcpy(&above, from + ptrdiff_t{x} * 4, sizeof above);
                // With all ones in `opaque` the picture replaces the surface; with zeros the two
                // are joined by AND, so a white picture pixel keeps the surface and a black one
                // gives black.
                below = (below | opaque) & above;
                std::memcpy(to, &below, sizeof below);
            };
            // Pixel 10 has its bit in byte 1 at place ~10 & 7 = 5. Subtracting the bit from 0
            // turns 1 into 32 ones and leaves 0 as it is.
            auto combineOne = [&](int x) { combine(x, 0U - (bits[x >> 3] >> (~x & 7) & 1U)); };
            int x = left;
            // Single pixels up to a byte limit of the mask. It is counted in the picture's
            // columns, since mask and picture begin together wherever they land on the surface.
            for (; x < right && x % 8 != 0; ++x) combineOne(x);
            for (; x + 8 <= right; x += 8) {
                const uint32_t eight = bits[x >> 3];
                if (eight == 0xFF) {  // most of a mask is all ones or all zeros
                    std::memcpy(row + ptrdiff_t{x + at.x} * 4, from + ptrdiff_t{x} * 4,
                                2 * sizeof(FourWords));
                    continue;
                }
                if (eight == 0) {
                    combine(x, FourWords{});
                    combine(x + 4, FourWords{});
                    continue;
                }
                const FourWords byte = FourWords{} | eight;
                // Comparing vectors gives all ones in each lane that holds and 0 in the others.
                // For 0x90 the left half becomes ones, 0, 0, ones, and the right half stays 0.
                combine(x, FourWords((byte & kBitOfPixel << 4) != 0));
                combine(x + 4, FourWords((byte & kBitOfPixel) != 0));
            }
            for (; x < right; ++x) combineOne(x);
        }
    }
}

void PaintCoverage(Surface& surface, const Region& clip, Point at, Size size,
                   std::span<const uint8_t> coverage, Color color) {
    const uint32_t value = surface.ValueOf(color);
    const int bits = surface.bitsPerPixel();
    // From this share on a pixel takes the colour whole. With a colour table smaller shares leave
    // the pixel alone, as a mean of two indexes would be an unrelated colour.
    const int wholeFrom = bits > 8 ? 255 : 128;  // colours of a table do not mix
    uint32_t words[kPixelRun];
    const Rect picture(at.x, at.y, at.x + size.width, at.y + size.height);
    for (const Rect& part : clip.rects()) {
        const Rect area = Intersect(part, picture);
        for (int y = area.top; y < area.bottom; ++y) {
            // Coverage rows are counted from `at`, so a clipped area begins inside them.
            const uint8_t* shares = coverage.data() + ptrdiff_t{y - at.y} * size.width;
            for (int x = area.left; x < area.right; x += kPixelRun) {
                const std::span run(words, static_cast<size_t>(std::min(area.right - x, kPixelRun)));
                ReadPixels(surface.Row(y), bits, x, run);
                const uint8_t* share = shares + (x - at.x);
                for (uint32_t& word : run) {
                    if (*share >= wholeFrom) {
                        word = value;
                    } else if (*share != 0 && bits > 8) {
                        // Read and blended in words of 8 bits a channel; share 0 is passed over,
                        // and the word goes back as it was read.
                        word = Blend(word, value, *share);
                    }
                    ++share;
                }
                WritePixels(surface.Row(y), bits, x, run);
            }
        }
    }
}

}  // namespace platform
