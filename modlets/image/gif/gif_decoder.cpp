/*
 * Walks through a GIF stream from front to back and hands its images to a receptor. ReadScreen
 * comes first; then each FindImage skips what is left of the image before, collects colours and
 * transparency for the next one and sets up codes_, from which Deliver makes the rows. All steps
 * share one stream position, so they must read in the order of the file.
 */
#include "modlets/image/gif/gif_decoder.h"

#include <algorithm>
#include <cstring>

#include "modlets/framework/little_endian.h"
#include "modlets/framework/stream_bytes.h"

namespace {

constexpr uint8_t kExtension = 0x21, kImage = 0x2C, kTrailer = 0x3B;
constexpr uint8_t kGraphicControl = 0xF9, kHasTransparency = 0x01;
constexpr uint8_t kHasColorTable = 0x80, kInterlaced = 0x40, kTableSize = 0x07;

// An interlaced image has its even rows first, in three passes, and then the odd ones.
struct Pass {
    size_t first, step;
};
// With 10 rows the passes bring 0 and 8, then 4, then 2 and 6; rows 1, 3, 5, 7 and 9 follow in
// order.
constexpr Pass kEvenPasses[] = {{0, 8}, {4, 8}, {2, 4}};

}  // namespace

uint8_t GifDecoder::Byte() {
    uint8_t byte = 0;
    ReadSome(stream_, {&byte, 1});
    return byte;
}

Palette GifDecoder::ReadColorTable(uint8_t flags) {
    uint8_t table[256 * 3] = {};
    // The low three bits give the size: 1 means 6 << 1 = 12 bytes, which is 4 colours, and 7 fills
    // all 768 bytes. Entries that the file doesn't give become black.
    ReadSome(stream_, {table, size_t{6} << (flags & kTableSize)});
    Palette colors;
    for (size_t i = 0; i < colors.size(); ++i)
        colors[i] = PaletteEntry(table[3 * i], table[3 * i + 1], table[3 * i + 2]);
    return colors;
}

ZelError GifDecoder::ReadScreen() {
    uint8_t header[13];
    // The version isn't looked at, and of the other fields only the flags are used.
    if (ReadSome(stream_, header) < sizeof(header) || std::memcmp(header, "GIF", 3) != 0)
        return ZelError::kDamagedMedia;
    const uint8_t flags = header[10];
    if (flags & kHasColorTable) screenColors_ = ReadColorTable(flags);
    return ZelError::kOk;
}

void GifDecoder::ReadExtension() {
    if (Byte() != kGraphicControl) return GifBlocks(stream_).SkipRest();
    uint8_t control[6] = {};  // length, flags, delay 2, transparent index, end
    ReadSome(stream_, control);
    transparentIndex_ = control[1] & kHasTransparency ? control[4] : -1;
}

bool GifDecoder::ReadUpToImage() {
    // Bytes that are no known mark are passed over one at a time.
    for (uint8_t mark = 0; ReadSome(stream_, {&mark, 1}) == 1 && mark != kTrailer;) {
        if (mark == kImage) return true;
        if (mark == kExtension) ReadExtension();
    }
    return false;
}

bool GifDecoder::ReadImageHeader() {
    uint8_t header[9];
    if (ReadSome(stream_, header) < sizeof(header)) return false;
    left_ = Little16(header);
    top_ = Little16(header + 2);
    width_ = Little16(header + 4);
    height_ = Little16(header + 6);
    const uint8_t flags = header[8];
    isInterlaced_ = (flags & kInterlaced) != 0;
    colors_ = flags & kHasColorTable ? ReadColorTable(flags) : screenColors_;
    const int pixelBits = Byte();
    // At the end of the data Byte gives 0, which is refused here too. The upper limit keeps the
    // first codes, one bit wider than the pixels, within the 12 bits that the code table covers.
    if (pixelBits < GifCodes::kLeastPixelBits || pixelBits > GifCodes::kMostPixelBits) return false;
    codes_ = std::make_unique<GifCodes>(stream_, pixelBits, width_);
    return true;
}

ZelError GifDecoder::FindImage() {
    if (codes_) codes_->SkipRest();  // else left-over codes could pass for marks
    codes_.reset();
    // The first failure sticks: from then on neither function runs and the stream isn't touched,
    // even if its owner has closed it.
    isOver_ = isOver_ || !ReadUpToImage() || !ReadImageHeader();
    return isOver_ ? ZelError::kNoMoreImages : ZelError::kOk;
}

ZelError GifDecoder::Deliver(IZelReceptorPixels& receptor) {
    using enum ZelPixelType;
    ZelPixelFormat format;
    format.width = width_;
    format.height = height_;
    format.transparentIndex = static_cast<int16_t>(transparentIndex_);
    format.hasTransparentIndex = transparentIndex_ >= 0;
    ZelError error = AgreeOnType(
        receptor,
        format.hasTransparentIndex ? std::vector{kIndexed, kRgba, kRgb} : std::vector{kIndexed, kRgb},
        ZelRowOrder::kTopFirst, format);
    if (error != ZelError::kOk) return error;
    if (format.type == kIndexed) {
        format.paletteCount = static_cast<int32_t>(colors_.size());
        format.palette = colors_;
    }
    const ZelPixelType rowType = format.type == kRgb || format.type == kRgba ? format.type : kIndexed;
    RowConverter converter(kIndexed, rowType, width_, colors_, transparentIndex_);
    error = receptor.BeginPixels(format);
    if (error == ZelError::kOk) error = DeliverRows(receptor, converter);
    return error == ZelError::kOk ? receptor.EndPixels() : error;
}

ZelError GifDecoder::DeliverRows(IZelReceptorPixels& receptor, RowConverter& converter) {
    const size_t width = width_, height = height_;
    PixelBlock evenRows;
    if (isInterlaced_) {
        // Only the even rows are held, row y at place y / 2, so 5 rows need (5 + 1) / 2 = 3
        // places. The odd ones arrive in order and go straight out.
        evenRows = NewPixelBlock((height + 1) / 2 * width);
        if (!evenRows) return ZelError::kDamagedMedia;
        for (const Pass& pass : kEvenPasses)
            for (size_t y = pass.first; y < height; y += pass.step)
                std::copy_n(codes_->NextRow(), width, evenRows.get() + y / 2 * width);
    }
    for (size_t y = 0; y < height; ++y) {
        // The converted row and the one it is made from last only until the next calls, so
        // SetPixels must be done before the loop goes on.
        const auto row =
            converter.Convert(evenRows && y % 2 == 0 ? evenRows.get() + y / 2 * width : codes_->NextRow());
        const ZelError error =
            receptor.SetPixels(static_cast<int32_t>(y), row.data(), static_cast<int32_t>(row.size()));
        if (error != ZelError::kOk) return error;
    }
    return ZelError::kOk;
}
