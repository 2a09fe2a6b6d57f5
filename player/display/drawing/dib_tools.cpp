#include "player/display/drawing/dib_tools.h"

#include <cstdlib>

#include "platform/drawing/canvas.h"
#include "player/core/bytes.h"

namespace player {

using namespace platform;

namespace {

constexpr uint32_t kBitFields = 3;  // a compression: three masks stand in place of the colour table

Surface MaskWithout(const Surface& picture, Color key) {
    Surface mask(picture.width(), picture.height(), 1);
    for (int y = 0; y < mask.height(); ++y) {
        for (int x = 0; x < mask.width(); ++x) mask.SetPixelAt(x, y, picture.ColorAt(x, y) != key);
    }
    return mask;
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

int DibColorCount(const DibHeader& header) {
    if (header.bitsPerPixel > 8) return 0;
    if (header.bitsPerPixel < 2) return 2;
    const uint32_t most = header.bitsPerPixel > 4 ? 256 : 16;
    return static_cast<int>(header.colorsUsed >= 1 && header.colorsUsed <= most ? header.colorsUsed : most);
}

int DibColorTableSize(const DibHeader& header) {
    return header.compression == kBitFields ? 12 : 4 * DibColorCount(header);
}

uint64_t DibImageSize(const DibHeader& header) {
    if (header.imageSize != 0) return header.imageSize;
    const uint64_t plain = static_cast<uint64_t>(DibStride(std::max(header.width, 0), header.bitsPerPixel)) *
                           static_cast<uint64_t>(std::abs(int64_t{header.height}));
    return header.compression == 0 || header.compression == kBitFields ? plain : plain + plain / 2;
}

Surface MakeTransparentMask2(const DibView& dib, Color key) {
    Surface picture(dib.width, dib.height, 32);
    Canvas(picture).DrawDib(picture.bounds(), dib, picture.bounds());
    return MaskWithout(picture, key);
}

std::optional<Surface> MakeTransparentMask(const DibView& dib, Color key) {
    // A frame of the key colour joins all areas that touch the border, so that one flood reaches them.
    constexpr Color kFlooded = Rgb(0, 255, 0);
    Surface framed(dib.width + 2, dib.height + 2, 32);
    Canvas canvas(framed);
    canvas.Blt(framed.bounds().Inset(1, 1), MakeTransparentMask2(dib, key), {});
    canvas.FloodFill({}, kFlooded);

    Surface flooded(dib.width, dib.height, 32);
    Canvas(flooded).Blt(flooded.bounds(), framed, {1, 1});
    auto isFlooded = [&](int x, int y) { return flooded.ColorAt(x, y) == kFlooded; };
    bool any = false;
    for (int x = 0; x < dib.width; ++x) any = any || isFlooded(x, 0) || isFlooded(x, dib.height - 1);
    for (int y = 0; y < dib.height; ++y) any = any || isFlooded(0, y) || isFlooded(dib.width - 1, y);
    if (!any) return {};
    return MaskWithout(flooded, kFlooded);
}

}  // namespace player
