/*
 * Reads, draws and writes device-independent bitmaps. Both forms of `ParseDib` rely on
 * `ReadHeader` for checking the header and gathering the colours, and yield a view whose `bits`
 * still point into the caller's memory. Run-length data passes through `UnpackRuns`, which hands
 * out stretches in stored order; `Unpack` turns their rows into places from the top for
 * `UnpackDib` and `SetDibPixels`. `MakeDib` goes the other way: it copies a surface into one of
 * the wanted depth and writes that out.
 */
#include "platform/drawing/dib.h"

#include <algorithm>
#include <set>

#include "platform/drawing/pixels.h"
#include "platform/drawing/raster.h"

namespace platform {

namespace {

constexpr uint32_t kCoreHeaderSize = 12;  // two 16-bit measures, planes and bits; colours of 3 bytes
constexpr uint32_t kInfoHeaderSize = 40;
constexpr uint32_t kBitFields = 3;
constexpr size_t kMasksSize = 12;
// Packed pictures may skip nearly everything, so their data says nothing about their size.
constexpr int64_t kLargestPackedPicture = int64_t{1} << 26;

// Lowest byte first: 0x34, 0x12 gives 0x1234. Callers must have made sure that both bytes exist.
uint32_t Word16(std::span<const uint8_t> bytes, size_t at) {
    return static_cast<uint32_t>(bytes[at] | bytes[at + 1] << 8);
}
uint32_t Word32(std::span<const uint8_t> bytes, size_t at) {
    return Word16(bytes, at) | Word16(bytes, at + 2) << 16;
}

void Put16(std::vector<uint8_t>& out, uint32_t value) {
    out.push_back(static_cast<uint8_t>(value));
    out.push_back(static_cast<uint8_t>(value >> 8));
}
void Put32(std::vector<uint8_t>& out, uint32_t value) {
    Put16(out, value & 0xFFFF);
    Put16(out, value >> 16);
}

// A picture without its bits, and how many bytes lie before them when they follow.
struct Header {
    DibView dib;
    // Can pass the end of the memory when the colour table is cut short, so `ParseDib` limits it.
    size_t size = 0;
};

std::optional<Header> ReadHeader(std::span<const uint8_t> bytes) {
    if (bytes.size() < kCoreHeaderSize) return {};
    const uint32_t headerSize = Word32(bytes, 0);
    const bool isCore = headerSize == kCoreHeaderSize;
    // After this either 12 or at least 40 bytes are known to be there, which covers the fixed
    // fields read below.
    if ((!isCore && headerSize < kInfoHeaderSize) || headerSize > bytes.size()) return {};
    Header header;
    DibView& dib = header.dib;
    // The short header has unsigned 16-bit measures, the long one signed 32-bit ones. Both become
    // 64 bits wide, so that `std::abs` cannot overflow on the lowest 32-bit height.
    auto measure = [&](size_t core, size_t info) -> int64_t {
        if (isCore) return Word16(bytes, core);
        return static_cast<int32_t>(Word32(bytes, info));
    };
    const int64_t width = measure(4, 4);
    const int64_t height = measure(6, 8);
    const uint32_t bits = Word16(bytes, isCore ? 10 : 14);
    const uint32_t packing = isCore ? 0 : Word32(bytes, 16);
    const uint32_t used = isCore ? 0 : Word32(bytes, 32);
    if (width < 1 || width > Surface::kLargestSide || height == 0 || std::abs(height) > Surface::kLargestSide)
        return {};
    if (bits != 1 && bits != 4 && bits != 8 && bits != 16 && bits != 24 && bits != 32) return {};
    dib.width = static_cast<int>(width);
    dib.height = static_cast<int>(std::abs(height));
    dib.topDown = height < 0;
    dib.bitsPerPixel = static_cast<int>(bits);
    header.size = headerSize;
    if (packing == kBitFields) {
        // The only masks taken are the usual ones.
        if (bytes.size() < kInfoHeaderSize + kMasksSize) return {};
        auto masksAre = [&](uint32_t depth, uint32_t red, uint32_t green, uint32_t blue) {
            return bits == depth && Word32(bytes, kInfoHeaderSize) == red &&
                   Word32(bytes, kInfoHeaderSize + 4) == green && Word32(bytes, kInfoHeaderSize + 8) == blue;
        };
        dib.wideGreen = masksAre(16, 0xF800, 0x7E0, 0x1F);
        if (!dib.wideGreen && !masksAre(16, 0x7C00, 0x3E0, 0x1F) && !masksAre(32, 0xFF0000, 0xFF00, 0xFF))
            return {};
        // Behind a header of 40 bytes the masks take up 12 more, so the bits begin at 52. A longer
        // header counts them in its own size.
        if (headerSize == kInfoHeaderSize) header.size += kMasksSize;
    } else if ((packing == 1 && bits == 8) || (packing == 2 && bits == 4)) {
        dib.packing = packing == 1 ? DibPacking::kRunLength8 : DibPacking::kRunLength4;
    } else if (packing != 0) {
        return {};
    }
    if (bits > 8) return header;

    // Fewer colours than the pixels could name may be stored, except for two.
    const uint32_t most = 1U << bits;
    // With 8 bits and `used` 16, a long header of 40 bytes has its pixels at 40 + 16 * 4 = 104. A
    // `used` of 0 or one that is too large means a full table.
    const uint32_t count = bits > 1 && used >= 1 && used <= most ? used : most;
    const size_t entrySize = isCore ? 3 : 4;
    dib.colors.resize(most);
    // A table cut off by the end of the memory is accepted; the entries not reached keep the value
    // from `resize`.
    for (size_t i = 0; i < count && header.size + (i + 1) * entrySize <= bytes.size(); ++i) {
        const uint8_t* entry = bytes.data() + header.size + i * entrySize;
        dib.colors[i] = Rgb(entry[2], entry[1], entry[0]);
    }
    header.size += count * entrySize;
    return header;
}

}  // namespace

std::optional<DibView> ParseDib(std::span<const uint8_t> headerAndColors, std::span<const uint8_t> bits) {
    std::optional<Header> header = ReadHeader(headerAndColors);
    if (!header) return {};
    DibView& dib = header->dib;
    dib.bits = bits;
    // A plain picture of 10 by 3 pixels at 8 bits needs 12 * 3 = 36 bytes. Packed data may end
    // anywhere, since `UnpackRuns` watches the end itself.
    const int64_t needed =
        dib.packing == DibPacking::kPlain ? DibStride(dib.width, dib.bitsPerPixel) * dib.height : 0;
    if (needed > static_cast<int64_t>(bits.size())) return {};
    if (dib.packing != DibPacking::kPlain && int64_t{dib.width} * dib.height > kLargestPackedPicture)
        return {};
    // `dib` is a reference into `header`, so without the move its colours would be copied.
    return std::move(dib);
}

std::optional<DibView> ParseDib(std::span<const uint8_t> packed) {
    const std::optional<Header> header = ReadHeader(packed);
    if (!header) return {};
    // The first reading only tells where the bits begin. If that is past the end, the bits are
    // empty and a plain picture is turned down.
    return ParseDib(packed, packed.subspan(std::min(header->size, packed.size())));
}

// Reads pairs of bytes until the rows are full, an end code comes or the data runs out. `put` gets
// a view into `values`, which the next stretch overwrites: it may change the values but must not
// keep the view.
void UnpackRuns(const RunLengthRows& packed,
                const std::function<void(int x, int row, std::span<uint32_t> values)>& put) {
    const std::span<const uint8_t> data = packed.data;
    const bool halves = packed.halves;
    // The length of a stretch always comes from one byte, so 255 places are enough.
    uint32_t values[255];
    int x = 0;
    int row = 0;
    auto hand = [&](int count) {
        // At the right edge `fits` becomes 0: further values are dropped, but their codes are
        // still read to keep the place in the data.
        const int fits = std::min(count, packed.width - x);
        if (fits > 0) put(x, row, std::span<uint32_t>(values, static_cast<size_t>(fits)));
        x += fits;
    };
    for (size_t at = 0; at + 1 < data.size() && row < packed.rows;) {
        const int count = data[at];
        const int code = data[at + 1];
        at += 2;
        if (count > 0) {
            for (int i = 0; i < count; ++i) {
                // Half bytes alternate, the upper one first: count 5 with code 0x12 gives 1, 2, 1,
                // 2, 1.
                values[i] = static_cast<uint32_t>(!halves ? code : i % 2 == 0 ? code >> 4 : code & 15);
            }
            hand(count);
        } else if (code == 0) {  // next row
            x = 0;
            ++row;
        } else if (code == 1) {  // end of the picture
            return;
        } else if (code == 2) {  // skip to the right and on
            if (at + 1 >= data.size()) return;
            x = std::min(x + data[packed.skipsRowsFirst ? at + 1 : at], packed.width);
            // This may pass the last row; the loop condition then ends the reading.
            row += data[packed.skipsRowsFirst ? at : at + 1];
            at += 2;
        } else {  // as many single pixels, padded to whole words
            const size_t bytes = static_cast<size_t>(halves ? (code + 1) / 2 : code);
            // `at` is no larger than the size here, so the difference cannot wrap around.
            if (bytes > data.size() - at) return;
            for (int i = 0; i < code; ++i) {
                const size_t offset = at + static_cast<size_t>(halves ? i / 2 : i);
                values[i] = static_cast<uint32_t>(!halves      ? data[offset]
                                                  : i % 2 == 0 ? data[offset] >> 4
                                                               : data[offset] & 15);
            }
            hand(code);
            // Five half bytes take 3 bytes and one of padding, so `at` moves on by 4.
            at += bytes + bytes % 2;
        }
    }
}

namespace {

// The stretches of a packed picture, with their places from the left and from the top.
template <class Put>
void Unpack(const DibView& dib, Put put) {
    UnpackRuns({dib.bits, dib.packing == DibPacking::kRunLength4, dib.width, dib.height},
               [&](int x, int row, std::span<uint32_t> values) {
                   // Of 10 rows stored from the bottom, row 0 belongs at 9.
                   put(x, dib.topDown ? row : dib.height - 1 - row, values);
               });
}

// Up to `most` different colours of the surface; nothing when it shows more.
std::vector<Color> ColorsShown(const Surface& surface, size_t most) {
    std::set<Color> shown;
    for (int y = 0; y < surface.height(); ++y) {
        Color last = ~Color{0};  // none
        for (int x = 0; x < surface.width(); ++x) {
            const Color color = surface.ColorAt(x, y);
            // Only a change of colour along the row reaches the set, which spares a lookup for
            // each pixel of a plain area.
            if (color == last) continue;
            last = color;
            shown.insert(color);
            if (shown.size() > most) return {};
        }
    }
    return {shown.begin(), shown.end()};
}

}  // namespace

Surface UnpackDib(const DibView& dib) {
    Surface surface(dib.width, dib.height, 8);
    // A picture of 4 bits brings 16 colours, fewer than the surface can name, so the entries
    // behind them are made black first.
    std::fill(surface.colors().begin(), surface.colors().end(), kBlack);
    std::copy(dib.colors.begin(), dib.colors.end(), surface.colors().begin());
    Unpack(dib, [&](int x, int y, std::span<const uint32_t> values) {
        WritePixels(surface.Row(y), surface.bitsPerPixel(), x, values);
    });
    return surface;
}

void SetDibPixels(Surface& surface, const DibView& dib) {
    const Rect area = Intersect(surface.bounds(), Rect(0, 0, dib.width, dib.height));
    Translation translation = Translation::ByColor(dib.colors, surface);
    if (dib.packing == DibPacking::kPlain) {
        CopySource source{ViewOf(dib), std::move(translation), area, area};
        CopyArea(surface, Region(area), source, {}, kTableSource);
    } else {
        Unpack(dib, [&](int x, int y, std::span<uint32_t> values) {
            // `Unpack` cuts to the picture, not to the surface, which may be smaller; writing
            // needs both limits.
            if (y >= area.bottom || x >= area.right) return;
            values = values.first(std::min(values.size(), static_cast<size_t>(area.right - x)));
            translation.Apply(values);
            WritePixels(surface.Row(y), surface.bitsPerPixel(), x, values);
        });
    }
    surface.MarkChanged(area);
}

std::vector<uint8_t> MakeDib(const Surface& surface, int bitsPerPixel) {
    Surface picture(surface.width(), surface.height(), bitsPerPixel);
    // Its own colours when they fit, else the standard ones.
    const size_t most = picture.colors().size();
    const bool ownTable = !surface.colors().empty() && surface.colors().size() <= most;
    std::vector<Color> colors(surface.colors().begin(), surface.colors().end());
    // A surface with 256 table colours does not fit into 4 bits, so the colours it really shows
    // are gathered. If they are more than 16, the list is empty and `picture` keeps the table it
    // was made with. A picture of two colours keeps it too, unless the surface has a table that
    // fits.
    if (most > 2 && !ownTable) colors = ColorsShown(surface, most);
    if (most > 2 || ownTable) std::copy(colors.begin(), colors.end(), picture.colors().begin());
    // The translation is made for `picture`, so its table has to be filled before.
    CopySource source{ViewOf(surface), Translation::ByColor(surface.colors(), picture), surface.bounds(),
                      surface.bounds()};
    CopyArea(picture, Region(surface.bounds()), source, {}, kTableSource);

    std::vector<uint8_t> out;
    const size_t imageSize = static_cast<size_t>(picture.stride()) * static_cast<size_t>(picture.height());
    out.reserve(kInfoHeaderSize + most * 4 + imageSize);
    Put32(out, kInfoHeaderSize);
    Put32(out, static_cast<uint32_t>(picture.width()));
    // A positive height announces rows from bottom to top, which is the order the last loop writes
    // them in.
    Put32(out, static_cast<uint32_t>(picture.height()));
    Put16(out, 1);
    Put16(out, static_cast<uint32_t>(picture.bitsPerPixel()));
    Put32(out, 0);
    Put32(out, static_cast<uint32_t>(imageSize));
    Put32(out, 0);
    Put32(out, 0);
    Put32(out, static_cast<uint32_t>(most));
    Put32(out, static_cast<uint32_t>(most));
    for (Color color : picture.colors()) Put32(out, TrueValue(color));
    for (int y = picture.height() - 1; y >= 0; --y) {
        out.insert(out.end(), picture.Row(y), picture.Row(y) + picture.stride());
    }
    return out;
}

}  // namespace platform
