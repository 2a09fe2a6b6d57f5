/*
 * Reads a bitmap from a stream into a DibImage in three stages: headers, colours, pixels.
 * ReadBitmapFile decodes the start of the file and refuses what CanShow rules out before any pixel
 * memory is allocated. ReadColors and ReadBits then share the stream, whose position counts:
 * without a stored offset, the pixels begin where the colour read stopped. The first error ends
 * the work and is returned, and the image gets its bits only after a successful read.
 */
#include "modlets/viewer/dib/bitmap_file.h"

#include <array>
#include <span>

#include "modlets/framework/little_endian.h"

namespace {

constexpr int32_t kFileHeaderSize = 14, kCoreHeaderSize = 12, kInfoHeaderSize = 40;

// Neither a packed picture nor one that is cut short is backed by its file; this is what they may claim.
constexpr int64_t kMostUnbacked = int64_t{1} << 26;

// Sides are sign-extended, so a stored 16-bit 0xFFFF becomes -1, which CanShow refuses. The short
// header has neither compression nor colour count, and both keep their defaults.
ZelBitmapHeader DecodeHeader(const uint8_t* bytes, bool isCore) {
    if (isCore) {
        return {.width = static_cast<int16_t>(Little16(bytes + 4)),
                .height = static_cast<int16_t>(Little16(bytes + 6)),
                .planes = Little16(bytes + 8),
                .bitCount = Little16(bytes + 10)};
    }
    return {.width = static_cast<int32_t>(Little32(bytes + 4)),
            .height = static_cast<int32_t>(Little32(bytes + 8)),
            .planes = Little16(bytes + 12),
            .bitCount = Little16(bytes + 14),
            .compression = Little32(bytes + 16),
            .colorsUsed = Little32(bytes + 32)};
}

bool CanShow(const ZelBitmapHeader& header) {
    const int bits = header.bitCount;
    return header.planes == 1 && (bits == 1 || bits == 4 || bits == 8 || bits == 24) &&
           std::min(header.width, header.height) > 0 &&
           std::max(header.width, header.height) <= platform::Surface::kLargestSide &&
           (header.compression == kPlainRows || (header.compression == kRunLength8 && bits == 8) ||
            (header.compression == kRunLength4 && bits == 4));
}

ZelError ReadColors(IZelStream& stream, uint32_t entrySize, ZelBitmapInfo& info) {
    const uint32_t most = info.header.bitCount <= 8 ? 1U << info.header.bitCount : 0;
    // Zero means a full table, and a larger count is cut to what the pixels can index. For a 4-bit
    // picture most is 16: a count of 10 with 4-byte entries reads 40 bytes, and colours 10 to 15
    // stay zero. The header then claims all 16.
    const uint32_t count = info.header.colorsUsed == 0 ? most : std::min(info.header.colorsUsed, most);
    info.header.colorsUsed = most;
    if (count == 0) return ZelError::kOk;
    std::array<uint8_t, sizeof(info.colors)> table = {};
    const ZelError error = stream.Read(table.data(), static_cast<int32_t>(count * entrySize), nullptr);
    for (uint32_t i = 0; i < count; ++i) {
        const uint8_t* const entry = &table[i * entrySize];
        info.colors[i] = {entry[0], entry[1], entry[2], entrySize == 4 ? entry[3] : uint8_t{0}};
    }
    return error;
}

// `length` bytes are left in the stream.
ZelError ReadBits(IZelStream& stream, int64_t length, DibImage& image) {
    ZelBitmapHeader& header = image.info.header;
    const bool isPacked = header.compression != kPlainRows;
    const int64_t size = isPacked ? std::max<int64_t>(length, 1) : PlainSize(header);
    // Plain rows have a known size, so what counts is how much of it the file lacks: 100,000,000
    // bytes with 90,000,000 left is 10,000,000 short and passes. For packed rows the number of
    // pixels is limited instead; 8192 by 8192 is exactly 2^26 and still passes here.
    if ((isPacked ? int64_t{header.width} * header.height : size - length) > kMostUnbacked)
        return ZelError::kNoMemory;
    BitmapBits bits = NewBitmapBits(size);
    if (!bits) return ZelError::kNoMemory;
    header.imageSize = static_cast<uint32_t>(size);
    const ZelError error = stream.Read(bits.get(), static_cast<int32_t>(std::min(size, length)), nullptr);
    if (error == ZelError::kOk) image.bits = std::move(bits);
    return error;
}

}  // namespace

ZelError ReadBitmapFile(IZelStream& stream, int32_t size, DibImage& image) {
    image = {};
    std::array<uint8_t, kFileHeaderSize + kInfoHeaderSize> start;
    // Both headers are read in one go, before it is known which are there, so even a form that
    // needs less must have 54 bytes.
    if (size < std::ssize(start)) return ZelError::kNotReady;
    ZelError error = stream.Read(start.data(), static_cast<int32_t>(start.size()), nullptr);
    if (error != ZelError::kOk) return error;

    const int32_t headerAt = start[0] == 'B' && start[1] == 'M' ? kFileHeaderSize : 0;
    const int64_t bitsAt = headerAt == 0 ? 0 : Little32(&start[10]);  // 0: behind the colours
    const uint32_t headerSize = Little32(start.data() + headerAt);
    const bool isCore = headerSize == kCoreHeaderSize;
    image.info.header = DecodeHeader(start.data() + headerAt, isCore);
    // A stated size other than 12 counts as at least 40. Behind "BM", 12 puts the colours at 26,
    // 40 at 54 and 124 at 138.
    const int64_t colorsAt =
        headerAt + (isCore ? kCoreHeaderSize : std::max<int64_t>(headerSize, kInfoHeaderSize));
    // Both positions are 64 bits wide, so a huge stored value compares correctly, and passing this
    // test means that they fit the int32_t casts below.
    if (!CanShow(image.info.header) || std::max(colorsAt, bitsAt) > size) return ZelError::kUnsupportedFormat;

    int32_t position = 0;
    error = stream.SetPosition(static_cast<int32_t>(colorsAt));
    if (error == ZelError::kOk) error = ReadColors(stream, isCore ? 3 : 4, image.info);
    if (error == ZelError::kOk && bitsAt != 0) error = stream.SetPosition(static_cast<int32_t>(bitsAt));
    if (error == ZelError::kOk) error = stream.GetPosition(&position);
    return error == ZelError::kOk ? ReadBits(stream, size - position, image) : error;
}
