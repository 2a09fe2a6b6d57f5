/*
 * Reads the measures of a packed bitmap from its header and makes 1-bit masks that leave out a key
 * colour. For a mask the bitmap is first drawn into a 32-bit surface, so that pixels compare as
 * whole words whatever their depth was. MakeTransparentMask2 compares with the key directly;
 * MakeTransparentMask floods the key areas from the border with a marker and leaves out the
 * marker.
 */
#include "player/display/drawing/dib_tools.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "platform/drawing/canvas.h"
#include "platform/drawing/pixels.h"
#include "player/core/bytes.h"

namespace player {

using namespace platform;

namespace {

constexpr uint32_t kBitFields = 3;  // a compression: three masks stand in place of the colour table

uint32_t* WordsOf(Surface& picture, int y) { return reinterpret_cast<uint32_t*>(picture.Row(y)); }

// Packs eight pixels to a byte, the leftmost in the highest bit. A short last byte is shifted up:
// at a width of 10 it holds 2 pixels, moved left by 6.
Surface MaskWithout(Surface& picture, uint32_t key) {
    const int width = picture.width();
    Surface mask(width, picture.height(), 1);
    for (int y = 0; y < mask.height(); ++y) {
        const uint32_t* words = WordsOf(picture, y);
        uint8_t* row = mask.Row(y);
        for (int left = 0; left < width; left += 8) {
            const int count = std::min(width - left, 8);
            unsigned bits = 0;
            for (int x = left; x < left + count; ++x) bits = bits << 1 | (words[x] != key ? 1U : 0U);
            *row++ = static_cast<uint8_t>(bits << (8 - count));
        }
    }
    return mask;
}

Surface TrueColorsOf(const DibView& dib) {
    Surface picture(dib.width, dib.height, 32);
    Canvas(picture).DrawDib(picture.bounds(), dib, picture.bounds());
    return picture;
}

// Gives `mark` to all pixels of the value `key` that are joined to the border. Whether there were any.
bool FloodFromBorder(Surface& picture, uint32_t key, uint32_t mark) {
    // `mark` must differ from `key`, or filled runs would be found again without end. Areas join
    // sideways and up or down, not across corners.
    const int width = picture.width(), height = picture.height();
    if (width == 0 || height == 0) return false;
    std::vector<std::pair<int, int>> beginnings;
    // Stores one beginning for each run of key pixels in the range; the fill widens it from there.
    const auto lookAlong = [&](int y, int left, int right) {
        const uint32_t* row = WordsOf(picture, y);
        for (int x = left; x < right; ++x) {
            if (row[x] == key && (x == left || row[x - 1] != key)) beginnings.emplace_back(x, y);
        }
    };
    for (int y : {0, height - 1}) lookAlong(y, 0, width);
    for (int y = 0; y < height; ++y) {
        for (int x : {0, width - 1}) lookAlong(y, x, x + 1);
    }
    const bool any = !beginnings.empty();
    while (!beginnings.empty()) {
        const auto [x, y] = beginnings.back();
        beginnings.pop_back();
        uint32_t* row = WordsOf(picture, y);
        // Another beginning may have filled this run already.
        if (row[x] != key) continue;
        // The run is [left, right). `right` begins at x so that the second loop marks that pixel
        // too; the beginning may lie in mid-run, hence the walk to the left.
        int left = x, right = x;
        while (left > 0 && row[left - 1] == key) row[--left] = mark;
        while (right < width && row[right] == key) row[right++] = mark;
        if (y > 0) lookAlong(y - 1, left, right);
        if (y + 1 < height) lookAlong(y + 1, left, right);
    }
    return any;
}

}  // namespace

std::optional<DibHeader> ReadDibHeader(std::span<const uint8_t> dib) {
    if (dib.size() < kDibHeaderSize) return {};
    ByteReader reader(dib);
    DibHeader header;
    reader.Skip(4);  // its own size
    header.width = reader.I32();
    header.height = reader.I32();
    reader.Skip(2);  // planes
    header.bitsPerPixel = reader.U16();
    header.compression = reader.U32();
    header.imageSize = reader.U32();
    reader.Skip(8);  // resolution
    header.colorsUsed = reader.U32();
    return header;
}

// A stored count of 0 or beyond the depth's limit means a full table: at 4 bits, 10 gives 10, but
// 0 or 17 gives 16. At 1 bit the stored count is ignored.
int DibColorCount(const DibHeader& header) {
    if (header.bitsPerPixel > 8) return 0;
    if (header.bitsPerPixel < 2) return 2;
    const uint32_t most = header.bitsPerPixel > 4 ? 256 : 16;
    return static_cast<int>(header.colorsUsed >= 1 && header.colorsUsed <= most ? header.colorsUsed : most);
}

int DibColorTableSize(const DibHeader& header) {
    return header.compression == kBitFields ? 12 : 4 * DibColorCount(header);
}

// A stored size wins. Otherwise compression 0 and kBitFields give stride times rows, the others
// half as much again: 1000 becomes 1500. The height is widened before abs because the lowest
// 32-bit value has no positive counterpart.
uint64_t DibImageSize(const DibHeader& header) {
    if (header.imageSize != 0) return header.imageSize;
    const uint64_t plain = static_cast<uint64_t>(DibStride(std::max(header.width, 0), header.bitsPerPixel)) *
                           static_cast<uint64_t>(std::abs(int64_t{header.height}));
    return header.compression == 0 || header.compression == kBitFields ? plain : plain + plain / 2;
}

Surface MakeTransparentMask2(const DibView& dib, Color key) {
    Surface picture = TrueColorsOf(dib);
    return MaskWithout(picture, TrueValue(key));
}

std::optional<Surface> MakeTransparentMask(const DibView& dib, Color key) {
    constexpr uint32_t kFlooded = 0xFFFFFFFF;  // no colour has this value
    Surface picture = TrueColorsOf(dib);
    if (!FloodFromBorder(picture, TrueValue(key), kFlooded)) return {};
    return MaskWithout(picture, kFlooded);
}

}  // namespace player
