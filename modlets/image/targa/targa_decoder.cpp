/*
 * Recognises Targa streams by their header and delivers their pixels to a receptor. ProbeTarga
 * judges the header alone, while DeliverTarga reads header, colour map and rows in turn. For each
 * row StoredRows undoes the packing, DecodeColors puts the colours in RGB order, and RowConverter
 * makes the type agreed on. The stream is only read forwards, so each step must use up exactly its
 * own part before the next begins.
 */
#include "modlets/image/targa/targa_decoder.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "modlets/framework/pixel_rows.h"
#include "modlets/framework/stream_bytes.h"
#include "modlets/image/targa/targa_format.h"

namespace {

using enum ZelPixelType;

constexpr ZelError kDamaged = ZelError::kBadArgument;
// A limit for the probe alone.
constexpr int kLongestProbedSide = 8192;

bool HasColorDepth(const TargaHeader& header) {
    return header.depth == 16 || header.depth == 24 || header.depth == 32;
}

bool IsReadable(const TargaHeader& header) {
    // True-colour files must have a plain or the usual descriptor.
    if (header.kind() == TargaHeader::kTrueColor)
        return HasColorDepth(header) &&
               (header.descriptor == 0 || header.descriptor == header.usualDescriptor());
    const int bits = header.mapBits;
    // The depth of the map matters only to mapped images that have one. A grey image may carry a
    // map of any depth, because its bytes are skipped and not decoded.
    const bool isMapReadable = header.mapLength == 0 || bits == 15 || bits == 16 || bits == 24 || bits == 32;
    return header.hasKnownKind() && header.depth == 8 &&
           (header.kind() == TargaHeader::kGrey || isMapReadable);
}

// Stored colours of 2, 3 or 4 bytes as RGB, or the last as RGBA.
void DecodeColors(const uint8_t* from, size_t size, size_t count, uint8_t* to) {
    if (size == 3) return SwapRedAndBlue<3>(from, count, to);
    if (size == 4) return SwapRedAndBlue<4>(from, count, to);
    for (; count > 0; --count, from += 2) {
        for (const int shift : {10, 5, 0}) {
            // Widens 5 bits to 8 so that both ends are reached: 31 gives 248 + 7 = 255, 16 gives
            // 128 + 4 = 132, 0 stays 0. The top bit of the two bytes is ignored.
            const int level = Little16(from) >> shift & 31;
            *to++ = static_cast<uint8_t>(level * 8 + level / 4);
        }
    }
}

// Reads up to the first row.
ZelError ReadColorMap(IZelStream& stream, const TargaHeader& header, Palette& palette) {
    const size_t size = header.mapEntryBytes();
    // The identification and the map are read in one go, and for unmapped images too, because the
    // rows start right behind them.
    std::vector<uint8_t> bytes(header.idLength + header.mapLength * size);
    if (const ZelError error = ReadAll(stream, bytes, kDamaged); error != ZelError::kOk) return error;
    if (header.kind() != TargaHeader::kMapped) return ZelError::kOk;
    for (size_t i = 0; i < std::min<size_t>(header.mapLength, palette.size()); ++i) {
        // Four bytes, because an entry of that size is decoded with its alpha, which the palette
        // then leaves out.
        uint8_t color[4];
        DecodeColors(&bytes[header.idLength + i * size], size, 1, color);
        palette[i] = PaletteEntry(color[0], color[1], color[2]);
    }
    return ZelError::kOk;
}

// The rows as they are stored, one after another. Packets may reach from one row into the next.
class StoredRows {
 public:
    StoredRows(IZelStream& stream, const TargaHeader& header)
        : stream_(stream),
          header_(header),
          pixels_(header.rowBytes() + kLongestPacketBytes),
          input_(header.isPacked() ? kInputSize : 0) {}

    ZelError Next() {
        const size_t rowBytes = header_.rowBytes();
        if (!header_.isPacked()) return ReadAll(stream_, {pixels_.data(), rowBytes}, kDamaged);
        size_t made = surplus_;
        // The surplus can be longer than a row: a run of 100 pixels in a row of 10 leaves 90,
        // which fill the next nine rows without reading a packet. The two ranges may then overlap,
        // hence memmove.
        std::memmove(pixels_.data(), &pixels_[rowBytes], made);
        while (made < rowBytes) {
            // Refilling while less than the longest packet is left makes sure that a packet is cut
            // short only by the end of the input.
            if (end_ - next_ < kLongestPacketBytes && inputError_ == ZelError::kOk) Refill();
            const size_t unpacked = UnpackPacket(&pixels_[made]);
            // An input that ends within a row is damage; an error of the stream itself is passed
            // on as it is.
            if (unpacked == 0) return inputError_ == ZelError::kEndOfData ? kDamaged : inputError_;
            made += unpacked;
        }
        surplus_ = made - rowBytes;
        return ZelError::kOk;
    }
    const uint8_t* row() const { return pixels_.data(); }

 private:
    static constexpr size_t kLongestPacketBytes = 1 + 4 * kTargaLongestPacket, kInputSize = 32768;

    void Refill() {
        std::memmove(input_.data(), input_.data() + next_, end_ - next_);
        end_ -= next_;
        next_ = 0;
        int32_t done = 0;
        inputError_ = stream_.Read(&input_[end_], static_cast<int32_t>(kInputSize - end_), &done);
        end_ += static_cast<size_t>(done);
        // Too little for a longest packet after a successful read is taken as the end. That stops
        // further refills, while the packets already in the buffer are still unpacked.
        if (inputError_ == ZelError::kOk && end_ < kLongestPacketBytes) inputError_ = ZelError::kEndOfData;
    }

    // The number of bytes made; 0 when the input ends within the packet.
    size_t UnpackPacket(uint8_t* to) {
        if (next_ == end_) return 0;
        const uint8_t* const packet = &input_[next_];
        const size_t size = header_.pixelBytes(), length = (packet[0] % kTargaRun + 1u) * size;
        const size_t stored = packet[0] >= kTargaRun ? size : length;
        // Equal is not enough, since the control byte takes one of the bytes left: 3 stored bytes
        // need 4.
        if (stored >= end_ - next_) return 0;
        next_ += 1 + stored;
        std::memcpy(to, packet + 1, stored);
        // Doubles what is there with each copy. Five pixels of 3 bytes start with 3 of 15 bytes;
        // then 3, 6 and finally 3 more are copied.
        for (size_t done = stored; done < length; done *= 2)
            std::memcpy(to + done, to, std::min(done, length - done));
        return length;
    }

    IZelStream& stream_;
    const TargaHeader header_;
    std::vector<uint8_t> pixels_;  // a row, and the surplus of its last packet
    size_t surplus_ = 0;
    std::vector<uint8_t> input_;
    // The bytes between the two are read but not yet unpacked.
    size_t next_ = 0, end_ = 0;
    ZelError inputError_ = ZelError::kOk;
};

}  // namespace

ZelError ProbeTarga(IZelStream& stream) {
    TargaHeader::Bytes bytes;
    if (const ZelError error = ReadAll(stream, bytes, ZelError::kNotThisFormat); error != ZelError::kOk)
        return error;
    const TargaHeader header = TargaHeader::From(bytes);
    const auto isSide = [](int pixels) { return pixels >= 1 && pixels <= kLongestProbedSide; };
    // There is no signature to look for, so the fields must fit together. This asks for more than
    // IsReadable does: colour maps must have entries of 32 bits, and a plain descriptor does not
    // do for true colour.
    bool fits =
        header.hasKnownKind() && isSide(header.width) && isSide(header.height) &&
        (header.depth == 8 || (HasColorDepth(header) && header.descriptor == header.usualDescriptor()));
    if (header.kind() == TargaHeader::kTrueColor)
        fits = fits && header.mapFirst == 0 && header.mapLength == 0 && header.mapBits == 0;
    if (header.kind() == TargaHeader::kMapped) fits = fits && header.mapLength <= 256 && header.mapBits == 32;
    return fits ? ZelError::kOk : ZelError::kNotThisFormat;
}

ZelError DeliverTarga(IZelStream& stream, IZelReceptorPixels& receptor) {
    TargaHeader::Bytes bytes;
    ZelError error = ReadAll(stream, bytes, kDamaged);
    if (error != ZelError::kOk) return error;
    const TargaHeader header = TargaHeader::From(bytes);
    if (!IsReadable(header)) return kDamaged;
    ZelPixelFormat format;
    format.width = header.width;
    format.height = header.height;
    error = ReadColorMap(stream, header, format.palette);
    if (error != ZelError::kOk) return error;
    if (header.kind() == TargaHeader::kMapped) format.paletteCount = std::min<int32_t>(header.mapLength, 256);

    const bool isTopFirst = (header.descriptor & TargaHeader::kTopFirst) != 0;  // only files of 8 bits may be
    // The type after DecodeColors, not the stored one: 16 bits become three bytes and count as
    // kRgb.
    const ZelPixelType own = header.depth == 8 ? kIndexed : header.depth == 32 ? kRgba : kRgb;
    error = AgreeOnType(receptor, own == kRgba ? std::vector{kRgb, kRgba} : std::vector{kRgb},
                        isTopFirst ? ZelRowOrder::kTopFirst : ZelRowOrder::kBottomFirst, format);
    if (error != ZelError::kOk) return error;
    // The receptor may have settled on a type that the converter cannot make; this must be known
    // before BeginPixels.
    if (!RowConverter::IsPossible(own, format.type)) return ZelError::kBadArgument;

    // Grey images get their palette only here; format.palette is left as ReadColorMap had it.
    RowConverter converter(own, format.type, header.width,
                           header.kind() == TargaHeader::kGrey ? GreyPalette(256) : format.palette);
    StoredRows stored(stream, header);
    // Four bytes a pixel is the most DecodeColors writes.
    std::vector<uint8_t> colors(std::max<size_t>(header.width, 1) * 4);
    error = receptor.BeginPixels(format);
    for (int32_t i = 0; i < format.height && error == ZelError::kOk; ++i) {
        error = stored.Next();
        if (error != ZelError::kOk) break;
        if (own != kIndexed) DecodeColors(stored.row(), header.pixelBytes(), header.width, colors.data());
        const auto row = converter.Convert(own == kIndexed ? stored.row() : colors.data());
        // Rows stored from the bottom keep their order and get falling numbers: of three, the
        // first is row 2.
        error = receptor.SetPixels(isTopFirst ? i : format.height - 1 - i, row.data(),
                                   static_cast<int32_t>(row.size()));
    }
    return error == ZelError::kOk ? receptor.EndPixels() : error;
}
