/*
 * Lets libtiff decode an image from a stream and hands it out row by row with a byte for each
 * sample. The constructor opens the file through the stream callbacks; ReadHeader then reads the
 * tags, describes the colours and has PrepareBand settle the layout and the buffers. ReadRow
 * depends on all of that, so it comes after a ReadHeader that succeeded. It refills band_ through
 * ReadBand at the first row of each band and gathers the samples from there into row_.
 */
#include "modlets/image/tiff/tiff_decoder.h"

#include <algorithm>
#include <bit>

#include "modlets/framework/stream_bytes.h"

namespace {

constexpr uint32_t kWidestImage = 1 << 24;
constexpr uint64_t kLargeStrip = 1 << 20;
constexpr int32_t kUsualResolution = 72;
// Matches no case in DescribeColors, so a file without the tag is refused. A 0 would pass for
// PHOTOMETRIC_MINISWHITE.
constexpr uint16_t kNoPhotometric = 0xFFFF;

IZelStream& StreamOf(thandle_t handle) { return *static_cast<IZelStream*>(handle); }

tmsize_t TiffZelRead(thandle_t handle, void* buffer, tmsize_t size) {
    const auto count = static_cast<size_t>(std::clamp<tmsize_t>(size, 0, INT32_MAX));
    return static_cast<tmsize_t>(ReadSome(StreamOf(handle), {static_cast<uint8_t*>(buffer), count}));
}

toff_t TiffZelSize(thandle_t handle) {
    int32_t end = 0;
    (void)StreamOf(handle).GetEnd(&end);
    return static_cast<toff_t>(end);
}

// The offset is unsigned, so a step back arrives as a huge number and the sum wraps round to the
// right place: 2^64 - 8 from an end at 100 gives 92. Places beyond INT32_MAX do not fit the
// stream's positions and give -1.
toff_t TiffZelSeek(thandle_t handle, toff_t offset, int whence) {
    int32_t position = 0;
    if (whence == SEEK_CUR) (void)StreamOf(handle).GetPosition(&position);
    offset += whence == SEEK_END ? TiffZelSize(handle) : static_cast<toff_t>(position);
    const bool isThere =
        offset <= INT32_MAX && StreamOf(handle).SetPosition(static_cast<int32_t>(offset)) == ZelError::kOk;
    return isThere ? offset : static_cast<toff_t>(-1);
}

}  // namespace

// When the options cannot be allocated or libtiff refuses the file, file_ stays null and isOpen
// answers false. The closing procedure does nothing, so the stream remains the caller's.
TiffDecoder::TiffDecoder(IZelStream& stream) {
    // These handlers hold for the whole process, not for this file alone.
    TIFFSetErrorHandler(nullptr);
    TIFFSetWarningHandler(nullptr);
    TIFFOpenOptions* const options = TIFFOpenOptionsAlloc();
    if (options == nullptr) return;
    // Has to be set before opening, which already reads the first directory.
    TIFFOpenOptionsSetMaxSingleMemAlloc(options, kLargestPixelBlock);
    // libtiff insists on a procedure for writing, and uses the name only in the messages that nobody sees.
    file_.reset(TIFFClientOpenExt(
        "", "rm", &stream, TiffZelRead, [](thandle_t, void*, tmsize_t) -> tmsize_t { return 0; }, TiffZelSeek,
        [](thandle_t) { return 0; }, TiffZelSize, nullptr, nullptr, options));
    TIFFOpenOptionsFree(options);
}

// libtiff writes through the pointer in the tag's own type, so Value has to match it: uint32_t for
// the width, uint16_t for the bits, float for a resolution.
template <typename Value>
Value TiffDecoder::Tag(uint32_t tag, Value whenMissing) const {
    Value value{};
    return TIFFGetField(file_.get(), tag, &value) != 0 ? value : whenMissing;
}

ZelError TiffDecoder::ReadHeader(ZelPixelFormat& format) {
    if (!isOpen()) return ZelError::kDamagedMedia;
    width_ = Tag<uint32_t>(TIFFTAG_IMAGEWIDTH, 0);
    height_ = Tag<uint32_t>(TIFFTAG_IMAGELENGTH, 0);
    photometric_ = Tag<uint16_t>(TIFFTAG_PHOTOMETRIC, kNoPhotometric);
    samples_ = Tag<uint16_t>(TIFFTAG_SAMPLESPERPIXEL, 1);
    bits_ = Tag<uint16_t>(TIFFTAG_BITSPERSAMPLE, 1);
    // Leaves 1, 2, 4, 8 and 16 bits; 0 has no single bit and fails too.
    if (width_ == 0 || height_ == 0 || samples_ == 0 || !std::has_single_bit(bits_) || bits_ > 16 ||
        !DescribeColors(format))
        return ZelError::kDamagedMedia;
    if (bits_ < 8 && format.type != ZelPixelType::kIndexed) return ZelError::kDamagedMedia;
    if (width_ > kWidestImage || height_ > INT32_MAX) return ZelError::kNoMemory;

    format.width = static_cast<int32_t>(width_);
    format.height = static_cast<int32_t>(height_);
    format.horizontalResolution = Resolution(TIFFTAG_XRESOLUTION);
    format.verticalResolution = Resolution(TIFFTAG_YRESOLUTION);
    format.channels = ChannelsOf(format.type);
    format.bits = static_cast<int16_t>(std::min<uint16_t>(bits_, 8));
    channels_ = static_cast<size_t>(format.channels);
    return PrepareBand();
}

int32_t TiffDecoder::Resolution(uint32_t tag) const {
    const auto unit = Tag<uint16_t>(TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    const auto stored = Tag<float>(tag, 0);
    // The negated range also catches NaN. Its upper bound keeps the result within int32_t, even
    // after the conversion from centimetres.
    if (unit == RESUNIT_NONE || !(stored >= 1 && stored < 1e8F)) return kUsualResolution;
    const auto whole = static_cast<int64_t>(stored);
    // 118 per centimetre gives 118 * 254 / 100 = 299 per inch.
    return static_cast<int32_t>(unit == RESUNIT_CENTIMETER ? whole * 254 / 100 : whole);
}

bool TiffDecoder::DescribeColors(ZelPixelFormat& format) const {
    using enum ZelPixelType;
    const int32_t colors = std::min(1 << bits_, 256);
    switch (photometric_) {
        case PHOTOMETRIC_MINISWHITE:
        case PHOTOMETRIC_MINISBLACK:
            format.type = kIndexed;
            format.paletteCount = colors;
            format.palette = GreyPalette(static_cast<size_t>(colors), !isBlackZero());
            return true;
        case PHOTOMETRIC_PALETTE:
            format.type = samples_ > 1 ? kIndexAndAlpha : kIndexed;
            format.paletteCount = colors;
            return ReadColorMap(format);
        case PHOTOMETRIC_RGB: format.type = samples_ > 3 ? kRgba : kRgb; return true;
        case PHOTOMETRIC_SEPARATED: format.type = kCmyk; return true;
        default: return false;
    }
}

bool TiffDecoder::ReadColorMap(ZelPixelFormat& format) const {
    const uint16_t *red = nullptr, *green = nullptr, *blue = nullptr;
    if (TIFFGetField(file_.get(), TIFFTAG_COLORMAP, &red, &green, &blue) == 0 || red == nullptr) return false;
    const auto count = static_cast<size_t>(format.paletteCount);
    // i * 257 has i in both of its bytes, so index 255 reaches 65535, the last entry of a map for
    // 16 bits.
    const size_t step = bits_ == 16 ? 257 : 1;  // such indices keep their high byte
    const uint16_t filler = red[(count - 1) * step];
    format.palette.fill({0, filler, filler, filler});
    for (size_t i = 0; i < count; ++i)
        format.palette[i] = {0, red[i * step], green[i * step], blue[i * step]};
    return true;
}

ZelError TiffDecoder::PrepareBand() {
    const bool isTiled = TIFFIsTiled(file_.get()) != 0;
    pieceWidth_ = isTiled ? Tag<uint32_t>(TIFFTAG_TILEWIDTH, 0) : width_;
    // A file in one strip may state far more rows per strip than it has, hence the limit to the
    // height.
    pieceHeight_ =
        std::min(Tag<uint32_t>(isTiled ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP, height_), height_);
    if (pieceWidth_ == 0 || pieceHeight_ == 0) return ZelError::kDamagedMedia;
    const bool hasPlanes = Tag<uint16_t>(TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG) != PLANARCONFIG_CONTIG;
    // Planes beyond the wanted channels are not read at all.
    planes_ = hasPlanes ? std::min<size_t>(samples_, channels_) : 1;
    samplesInPlane_ = hasPlanes ? 1 : samples_;
    // 1000 pixels in tiles of 256 need (1000 + 255) / 256 = 4 of them.
    piecesAcross_ = (width_ + pieceWidth_ - 1) / pieceWidth_;
    pieceRowBytes_ = (pieceWidth_ * samplesInPlane_ * bits_ + 7) / 8;

    const uint64_t bandRowBytes = uint64_t{pieceRowBytes_} * piecesAcross_ * planes_;
    if (bandRowBytes > kLargestPixelBlock) return ZelError::kNoMemory;
    // A strip of 100 rows with 30000 bytes each exceeds 2^20 bytes, so where the compression
    // allows it the band shrinks to 30000 bytes. The height has to become 1 before band_ is
    // allocated.
    readsSingleRows_ =
        !isTiled && !hasPlanes && bandRowBytes * pieceHeight_ > kLargeStrip && IsDecodedRowByRow();
    if (readsSingleRows_) pieceHeight_ = 1;
    band_ = NewPixelBlock(bandRowBytes * pieceHeight_);
    if (!band_) return ZelError::kNoMemory;
    // Filled with zeros, which remain in the channels that the file lacks, as ReadRow does not
    // write those.
    row_.resize(width_ * channels_);
    return ZelError::kOk;
}

// Others need whole strips, or (PackBits) lose runs that reach into the next row.
bool TiffDecoder::IsDecodedRowByRow() const {
    constexpr uint16_t kCompressions[] = {COMPRESSION_NONE, COMPRESSION_LZW, COMPRESSION_DEFLATE,
                                          COMPRESSION_ADOBE_DEFLATE};
    return std::ranges::count(kCompressions, Tag<uint16_t>(TIFFTAG_COMPRESSION, COMPRESSION_NONE)) > 0;
}

// Pieces lie plane after plane: with 4 across, column 2 of plane 1 is piece 1 * 4 + 2 = 6.
uint8_t* TiffDecoder::Piece(size_t plane, size_t column) const {
    return band_.get() + (plane * piecesAcross_ + column) * pieceRowBytes_ * pieceHeight_;
}

bool TiffDecoder::ReadBand(uint32_t top) {
    TIFF* const file = file_.get();
    if (readsSingleRows_) return TIFFReadScanline(file, band_.get(), top, 0) >= 0;
    const auto tileSize = static_cast<tmsize_t>(pieceRowBytes_ * pieceHeight_);
    // The last strip may be shorter: of 100 rows in strips of 32, the one from row 96 has 4.
    const auto stripSize =
        static_cast<tmsize_t>(pieceRowBytes_ * std::min<size_t>(pieceHeight_, height_ - top));
    for (uint16_t plane = 0; plane < planes_; ++plane) {
        for (size_t column = 0; column < piecesAcross_; ++column) {
            uint8_t* const piece = Piece(plane, column);
            const auto left = static_cast<uint32_t>(column * pieceWidth_);
            const tmsize_t read =
                TIFFIsTiled(file) != 0
                    ? TIFFReadEncodedTile(file, TIFFComputeTile(file, left, top, 0, plane), piece, tileSize)
                    : TIFFReadEncodedStrip(file, TIFFComputeStrip(file, top, plane), piece, stripSize);
            if (read < 0) return false;
        }
    }
    return true;
}

// Reads a band when y is its first row and otherwise takes band_ to hold it already. A caller that
// skipped such a first row would get rows of an older band.
const uint8_t* TiffDecoder::ReadRow(uint32_t y) {
    if (y % pieceHeight_ == 0 && !ReadBand(y)) return nullptr;
    const size_t offset = y % pieceHeight_ * pieceRowBytes_;
    // Such rows already have their final layout and are returned out of band_ without a copy.
    if (piecesAcross_ == 1 && bits_ == 8 && samplesInPlane_ == channels_) return band_.get() + offset;

    for (size_t channel = 0; channel < std::min<size_t>(channels_, samples_); ++channel) {
        for (size_t column = 0; column < piecesAcross_; ++column) {
            const size_t left = column * pieceWidth_;
            // With samples side by side, each channel is in plane 0 at its own place. With planes,
            // samplesInPlane_ is 1, so channel 2 is sample 0 of plane 2.
            const StoredSamples stored = {Piece(channel / samplesInPlane_, column) + offset, bits_,
                                          channel % samplesInPlane_, samplesInPlane_};
            // Cuts off what the last tile has beyond the image: at a width of 1000, the tile from
            // 768 gives 232 of its 256 pixels.
            SpreadSamples(stored, std::min(pieceWidth_, width_ - left), &row_[left * channels_ + channel],
                          channels_);
        }
    }
    return row_.data();
}
