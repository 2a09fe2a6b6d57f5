/*
 * Turns rows of RGB, RGBA or indexed pixels into a Targa file. The constructor settles the header,
 * the row type and the colour map, which WriteHeader puts at the start of the stream. WriteRow
 * then completes a row, converts it to the row type and has EncodePixels lay it out in stored_.
 * Unpacked rows go to a computed position, but packed ones follow whatever was written last, so
 * WriteHeader has to come before them.
 */
#include "modlets/image/targa/targa_encoder.h"

#include <algorithm>
#include <cstring>

using enum ZelPixelType;

namespace {

// Indices are kept only at 8 bits and alpha only at 32. An indexed image at 24 bits goes through
// RGB.
ZelPixelType RowTypeFor(ZelPixelType given, int32_t depth) {
    return (given == kIndexed && depth == 8) || (given == kRgba && depth == 32) ? given : kRgb;
}

}  // namespace

bool TargaEncoder::Takes(const ZelPixelFormat& format) {
    const int bits = format.bits;
    const bool hasIndices = format.type == kIndexed && (bits == 1 || bits == 2 || bits == 4 || bits == 8);
    return (format.type == kRgb || format.type == kRgba || hasIndices) && format.width >= 0 &&
           format.height >= 0 && std::max(format.width, format.height) <= UINT16_MAX;
}

// colorMap_ and converter_ are initialised from rowType_, which therefore has to stay declared
// before them. In the body the depth is set before usualDescriptor and rowBytes, which derive from
// it.
TargaEncoder::TargaEncoder(IZelStream& stream, const ZelPixelFormat& format, TargaOptions options)
    : stream_(stream),
      rowType_(RowTypeFor(format.type, options.depth)),
      givenBits_(static_cast<size_t>(format.type == kIndexed ? format.bits : 8 * ChannelsOf(format.type))),
      colorMap_(rowType_ == kIndexed ? format.palette : FixedPalette()),
      converter_(format.type, rowType_, static_cast<size_t>(format.width), format.palette) {
    header_.width = static_cast<uint16_t>(format.width);
    header_.height = static_cast<uint16_t>(format.height);
    header_.depth = static_cast<uint8_t>(options.depth);
    header_.descriptor = header_.usualDescriptor();
    header_.hasMap = options.depth == 8;
    header_.imageType = header_.hasMap ? TargaHeader::kMapped : TargaHeader::kTrueColor;
    if (options.isPacked) header_.imageType |= TargaHeader::kPacked;
    if (header_.hasMap) {
        header_.mapLength =
            static_cast<uint16_t>(rowType_ == kIndexed ? std::clamp(format.paletteCount, 0, 256) : 256);
        header_.mapBits = 32;
    }
    stored_.resize(header_.rowBytes());
}

bool TargaEncoder::Write(std::span<const uint8_t> bytes) {
    int32_t done = 0;
    return stream_.Write(bytes.data(), static_cast<int32_t>(bytes.size()), &done) == ZelError::kOk &&
           static_cast<size_t>(done) == bytes.size();
}

bool TargaEncoder::WriteHeader() {
    const TargaHeader::Bytes header = header_.ToBytes();
    std::vector<uint8_t> bytes(header.begin(), header.end());
    for (const ZelPaletteEntry& entry : std::span(colorMap_).first(header_.mapLength))
        bytes.insert(bytes.end(), {HighByte(entry.blue), HighByte(entry.green), HighByte(entry.red), 0});
    return stream_.SetPosition(0) == ZelError::kOk && Write(bytes);
}

bool TargaEncoder::WriteRow(int32_t y, std::span<const uint8_t> given) {
    // A width of 0 leaves nothing to write.
    if (stored_.empty()) return true;
    EncodePixels(y, converter_.Convert(WholeRow(given)).data());
    if (header_.isPacked()) {
        PackRow();
        return Write(packed_);
    }
    // The top row lands last. With 256 map entries and 100 rows of 10 bytes, y = 99 goes to 18 +
    // 256 * 4 = 1042 and y = 0 to 1042 + 99 * 10 = 2032. y has to lie below the height.
    const uint64_t position = sizeof(TargaHeader::Bytes) + header_.mapLength * header_.mapEntryBytes() +
                              static_cast<uint64_t>(header_.height - 1 - y) * header_.rowBytes();
    return position <= INT32_MAX && stream_.SetPosition(static_cast<int32_t>(position)) == ZelError::kOk &&
           Write(stored_);
}

// Of the full width, and with a byte for each sample.
const uint8_t* TargaEncoder::WholeRow(std::span<const uint8_t> given) {
    // Rounded up to whole bytes: 10 pixels of 1 bit take (10 + 7) / 8 = 2.
    const size_t size = (header_.width * givenBits_ + 7) / 8;
    if (given.size() < size) {
        given_.assign(given.begin(), given.end());
        given_.resize(size);
        given = given_;
    }
    // The result can point into the caller's row, so it lasts no longer than that row does.
    if (givenBits_ >= 8) return given.data();
    samples_.resize(header_.width);
    SpreadSamples({given.data(), givenBits_}, samples_.size(), samples_.data(), 1);
    return samples_.data();
}

void TargaEncoder::EncodePixels(int32_t y, const uint8_t* row) {
    const size_t width = header_.width;
    uint8_t* to = stored_.data();
    if (rowType_ == kIndexed) {
        std::copy_n(row, width, to);
    } else if (rowType_ == kRgba) {
        SwapRedAndBlue<4>(row, width, to);
    } else if (header_.depth == 8) {
        dither_.DitherRowTo332(y, row, stored_);
    } else if (header_.depth == 16) {
        for (size_t x = 0; x < width; ++x, row += 3) {
            // Red 200, green 100 and blue 50 become 25, 12 and 6, together 0x6586, stored as 0x86
            // and 0x65.
            const int word = row[0] >> 3 << 10 | row[1] >> 3 << 5 | row[2] >> 3;
            *to++ = static_cast<uint8_t>(word);
            *to++ = static_cast<uint8_t>(word >> 8);
        }
    } else {  // a fourth byte stays 0
        // The constructor filled stored_ with zeros, and at 32 bits this steps over the fourth
        // byte.
        for (size_t x = 0; x < width; ++x) SwapRedAndBlue<3>(row + 3 * x, 1, to + header_.pixelBytes() * x);
    }
}

// Two equal neighbours are already a run.
void TargaEncoder::PackRow() {
    const size_t size = header_.pixelBytes(), width = header_.width;
    const auto equalsNext = [&](size_t x) {
        return x + 1 < width && std::memcmp(&stored_[x * size], &stored_[(x + 1) * size], size) == 0;
    };
    packed_.clear();
    // The pixels A A A B C C become 0x82 A, 0x00 B, 0x81 C. A literal packet ends before a pixel
    // that equals its successor, so that this one can open a run. The limit of 128 keeps count - 1
    // out of the bit that marks a run.
    for (size_t x = 0, count = 0; x < width; x += count) {
        const bool isRun = equalsNext(x);
        const size_t most = std::min(kTargaLongestPacket, width - x);
        count = 1;
        while (count < most && (isRun ? equalsNext(x + count - 1) : !equalsNext(x + count))) ++count;
        packed_.push_back(static_cast<uint8_t>((isRun ? kTargaRun : 0) + count - 1));
        const uint8_t* const first = &stored_[x * size];
        packed_.insert(packed_.end(), first, first + (isRun ? 1 : count) * size);
    }
}
