/*
 * Turns the arguments of metafile records into pens, brushes, fonts, palettes, regions and
 * bitmaps. ReadMetaObject picks a reader by the record's kind, and the reader takes its fields in
 * stored order from one MetaWords, which each read moves forward. Reads beyond the end give zeros
 * or fewer bytes instead of failing, so the readers check sizes only where a count or a bitmap
 * depends on them. Colours given as palette places are looked up at once, so a finished pen or
 * brush keeps no link to the palette.
 */
#include "platform/drawing/metafile_objects.h"

#include <algorithm>

namespace platform {

namespace {

constexpr Color kGrey = Rgb(128, 128, 128);  // for patterns that cannot be read

// A style beyond kInsideFrame leaves the pen its default style. The width is stored as a point,
// whose y is read only to reach the colour behind it.
Pen ReadPen(MetaWords& words, const MetaPalette& palette) {
    const int style = words.Unsigned() & 15;  // the other bits shape ends and corners
    Pen pen;
    if (style <= static_cast<int>(PenStyle::kInsideFrame)) pen.style = static_cast<PenStyle>(style);
    pen.width = words.XY().x;
    pen.color = ReadMetaColor(words, palette);
    return pen;
}

// Unknown styles, and hatches out of range, end as a solid brush of the stored colour.
Brush ReadBrush(MetaWords& words, const MetaPalette& palette) {
    const int style = words.Unsigned();
    Brush brush = Brush::Solid(ReadMetaColor(words, palette));
    const int hatch = words.Unsigned();
    if (style == kMetaNullBrush) return Brush::Null();
    if (style == kMetaHatchBrush && hatch <= static_cast<int>(Hatch::kDiagonalCross)) {
        brush.style = BrushStyle::kHatch;
        brush.hatch = static_cast<Hatch>(hatch);
    }
    return brush;
}

// A mask brush ignores the stored table kind and reads its table as colours. If its bitmap has
// more than one bit per pixel, it becomes a coloured tile like the others. At most 8 by 8 pixels
// are kept.
Brush ReadDibBrush(MetaWords& words, const MetaPalette& palette) {
    const int style = words.Unsigned();
    const int table = words.Unsigned();
    const std::optional<DibView> dib =
        ReadMetaDib(words, style == kMetaMaskBrush ? kMetaDibColors : table, palette);
    if (!dib) return Brush::Solid(kGrey);
    const bool isMask = style == kMetaMaskBrush && dib->bitsPerPixel == 1;
    auto tile = std::make_shared<Surface>(std::min(dib->width, 8), std::min(dib->height, 8), isMask ? 1 : 32);
    Canvas(*tile).DrawDib(tile->bounds(), *dib, tile->bounds());
    Brush brush;
    brush.style = isMask ? BrushStyle::kPattern : BrushStyle::kTile;
    if (isMask) {
        // A lower tile repeats: with 5 rows, pattern rows 5 to 7 are rows 0 to 2 again.
        for (int y = 0; y < 8; ++y) brush.pattern[static_cast<size_t>(y)] = *tile->Row(y % tile->height());
    } else {
        brush.tile = std::move(tile);
    }
    return brush;
}

// Holds a bitmap in the form of the display that it was made for. Only those of one bit mean the same everywhere.
Brush ReadPatternBrush(MetaWords& words) {
    constexpr unsigned kOnePlaneOfOneBit = 0x0101;
    constexpr size_t kUnused = 22;
    words.Long();  // type and width
    const size_t height = words.Unsigned();
    const size_t stride = words.Unsigned();
    const bool isMask = words.Unsigned() == kOnePlaneOfOneBit;
    words.Bytes(kUnused);
    // The test for zero also keeps the remainder by height below from dividing by zero.
    if (!isMask || height * stride == 0 || words.rest().size() < height * stride) return Brush::Solid(kGrey);
    std::array<uint8_t, 8> rows;
    // Takes the first byte of each row. With height 3 and stride 2, y = 4 gives row 1, so byte 2.
    for (size_t y = 0; y < rows.size(); ++y) rows[y] = words.rest()[y % height * stride];
    return Brush::Pattern(rows);
}

MetaFont ReadFont(MetaWords& words) {
    constexpr size_t kLongestFace = 32;
    MetaFont font;
    FontRequest& request = font.request;
    request.height = words.Signed();
    request.width = words.Signed();
    font.angle = words.Signed();
    words.Signed();  // the angle of single letters, which no display has ever honoured
    // Zero or less keeps the default weight of the request.
    if (const int weight = words.Signed(); weight > 0) request.weight = weight;
    const uint32_t marks = words.Long();
    request.italic = (marks & 0xFF) != 0;
    request.underline = (marks >> 8 & 0xFF) != 0;
    request.strikeOut = (marks >> 16 & 0xFF) != 0;
    request.charSet = static_cast<uint8_t>(marks >> 24);
    request.pitchAndFamily = static_cast<uint8_t>(words.Long() >> 24);  // behind precisions and quality
    const std::span<const uint8_t> face = words.Bytes(kLongestFace);
    // The name ends at the first zero, or with the bytes there are if none is found.
    request.face.assign(face.begin(), std::ranges::find(face, 0));
    return font;
}

MetaPalette ReadPalette(MetaWords& words) {
    words.Unsigned();  // version
    const size_t count = words.Unsigned();
    // A colour takes two words, so a count larger than the record can hold makes no larger
    // palette.
    MetaPalette palette(std::min({count, words.left() / 2, kMostPaletteEntries}));
    for (Color& color : palette) color = words.Long() & kWhite;
    return palette;
}

// Bands of: the number of edges, top, bottom, the edges in pairs, and their number again.
MetaRegion ReadRegion(MetaWords& words) {
    constexpr size_t kBeforeCount = 10, kBehindCount = 10;
    words.Bytes(kBeforeCount);
    size_t bands = words.Unsigned();
    words.Bytes(kBehindCount);
    MetaRegion region;
    // Past the end every count reads as zero, so without the test of what is left a false number
    // of bands would only spin.
    for (; bands > 0 && words.left() > 0; --bands) {
        // Each pair of edges is one rectangle over the band's rows: 4 edges give 2 rectangles.
        size_t pairs = words.Unsigned() / 2u;
        const Point rows = words.XY();
        for (; pairs > 0 && words.left() >= 2; --pairs) {
            const Point columns = words.XY();
            region.emplace_back(columns.x, rows.x, columns.y, rows.y);
        }
        words.Unsigned();
    }
    return region;
}

Color ColorOfIndex(const MetaPalette& palette, size_t index) {
    return index < palette.size() ? palette[index] : kBlack;
}

// Its table has a word for each colour, so the rows begin earlier than in other bitmaps.
std::optional<DibView> ParseIndexedDib(MetaWords words, const MetaPalette& palette) {
    constexpr size_t kHeaderSize = 40, kBitsAt = 14, kColorsUsedAt = 32;
    if (words.rest().size() < kHeaderSize) return {};
    const size_t bits = MetaWords(words.rest().subspan(kBitsAt)).Unsigned();
    const size_t used = MetaWords(words.rest().subspan(kColorsUsedAt)).Long();
    // Above 8 bits there is no table of indexes to replace, and the bitmap is read as an ordinary
    // one.
    if (bits > 8) return ParseDib(words.rest());
    const std::span<const uint8_t> header = words.Bytes(kHeaderSize);
    // A used count of 0 means a full table: at 8 bits, 256 words or 512 bytes. They must be taken
    // before rest() is the rows.
    MetaWords indexes(words.Bytes(2 * (used != 0 ? used : size_t{1} << bits)));
    std::optional<DibView> dib = ParseDib(header, words.rest());
    if (!dib) return {};
    for (Color& color : dib->colors) color = ColorOfIndex(palette, indexes.Unsigned());
    return dib;
}

}  // namespace

// Gives fewer bytes when fewer are left. An odd count also skips the byte that fills its last
// word: 5 bytes taken move the position by 6.
std::span<const uint8_t> MetaWords::Bytes(size_t count) {
    const std::span<const uint8_t> taken = bytes_.first(std::min(count, bytes_.size()));
    bytes_ = bytes_.subspan(std::min(taken.size() + taken.size() % 2, bytes_.size()));
    return taken;
}

uint16_t MetaWords::Unsigned() {
    const std::span<const uint8_t> word = Bytes(2);
    return word.size() == 2 ? static_cast<uint16_t>(word[0] | word[1] << 8) : uint16_t{0};
}

uint32_t MetaWords::Long() {
    // Read in a statement of its own, because the operands of | have no fixed order and the low
    // word comes first.
    const uint32_t low = Unsigned();
    return low | uint32_t{Unsigned()} << 16;
}

Point MetaWords::XY() {
    const int x = Signed();
    return {x, Signed()};
}

Point MetaWords::YX() {
    const Point turned = XY();
    return {turned.y, turned.x};
}

// The words 40, 30, 20, 10 give left 10, top 20, right 30, bottom 40.
Rect MetaWords::BackwardRect() {
    const Point end = YX();
    const Point begin = YX();
    return {begin.x, begin.y, end.x, end.y};
}

Rect MetaWords::ForwardRect() {
    const Point begin = XY();
    const Point end = XY();
    return {begin.x, begin.y, end.x, end.y};
}

// A top byte of 1 marks the low 16 bits as a place in the palette: 0x01000005 is entry 5. Any
// other top byte is dropped.
Color ReadMetaColor(MetaWords& words, const MetaPalette& palette) {
    constexpr uint32_t kPaletteIndex = 1;
    const uint32_t stored = words.Long();
    return stored >> 24 == kPaletteIndex ? ColorOfIndex(palette, stored & 0xFFFF) : stored & kWhite;
}

std::optional<DibView> ReadMetaDib(const MetaWords& words, int table, const MetaPalette& palette) {
    // A few packed bytes may claim any size, and are unpacked whole.
    constexpr int64_t kMostPackedPixels = 1 << 24;
    std::optional<DibView> dib =
        table == kMetaDibIndexes ? ParseIndexedDib(words, palette) : ParseDib(words.rest());
    if (!dib || dib->width <= 0 || dib->height <= 0) return {};
    // The product is made in 64 bits, as two int sides could overflow. The limit equals 4096 by
    // 4096 pixels.
    if (dib->packing != DibPacking::kPlain && int64_t{dib->width} * dib->height > kMostPackedPixels)
        return {};
    return dib;
}

std::optional<Surface> ReadMetaDeviceBitmap(MetaWords& words) {
    words.Unsigned();  // type
    const int width = words.Unsigned(), height = words.Unsigned();
    const size_t stride = words.Unsigned();
    const unsigned planes = words.Unsigned();
    const int bits = static_cast<int>(planes >> 8);
    // Whole bytes that hold the pixels: 10 pixels of one bit need 2. The stride may be longer, and
    // the rest of it is not copied.
    const size_t rowSize = (static_cast<size_t>(width) * static_cast<size_t>(bits) + 7) / 8;
    const bool isKnown = (planes & 0xFF) == 1 && (bits == 1 || bits == 24 || bits == 32);
    // The order matters: sides of at least 1 make rowSize at least 1, so a stride that passes is
    // not zero when it divides.
    if (!isKnown || std::min(width, height) < 1 || std::max(width, height) > Surface::kLargestSide ||
        stride < rowSize || words.rest().size() / stride < static_cast<size_t>(height))
        return {};
    Surface bitmap(width, height, bits);
    for (int y = 0; y < height; ++y) {
        std::ranges::copy(words.rest().subspan(static_cast<size_t>(y) * stride, rowSize), bitmap.Row(y));
        for (size_t i = 3; bits == 32 && i < rowSize; i += 4) bitmap.Row(y)[i] = 0;  // belongs to no colour
    }
    return bitmap;
}

// Kinds that create no object give nothing. The readers themselves always return one, if only a
// grey brush or an empty region.
std::optional<MetaObject> ReadMetaObject(MetaKind kind, MetaWords& words, const MetaPalette& palette) {
    switch (kind) {
        case MetaKind::kCreatePen: return ReadPen(words, palette);
        case MetaKind::kCreateBrush: return ReadBrush(words, palette);
        case MetaKind::kCreateDibBrush: return ReadDibBrush(words, palette);
        case MetaKind::kCreatePatternBrush: return ReadPatternBrush(words);
        case MetaKind::kCreateFont: return ReadFont(words);
        case MetaKind::kCreatePalette: return ReadPalette(words);
        case MetaKind::kCreateRegion: return ReadRegion(words);
        default: return {};
    }
}

}  // namespace platform
