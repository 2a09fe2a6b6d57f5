/*
 * Turns a PXF stream into rows of pixels at the size and type that the receptor picks. DeliverPxf
 * checks the header, offers the types and the sizes of all levels, and finds the first tile of the
 * chosen level by counting the tiles of those before it. DeliverRows then has TileRow load one row
 * of tiles whenever the rows of pixels enter a new one, gathers the separate planes into whole
 * pixels and passes them through RowConverter. The stream is positioned anew for each table entry
 * and block, so nothing after the header relies on where it stands.
 */
#include "modlets/image/pxf/pxf_decoder.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "modlets/framework/little_endian.h"
#include "modlets/framework/pixel_rows.h"
#include "modlets/framework/stream_bytes.h"

namespace {

using enum ZelPixelType;

// The header's size is also the offset of the tile table, which Load relies on.
constexpr size_t kHeaderSize = 512, kHeaderTextSize = 18, kLevelCount = 7;
constexpr size_t kTileSide = 128, kBlockSize = kTileSide * kTileSide;
// Packed as runs of one, the 16384 bytes of a block take 32768; the limit is 65536. It bounds the
// memory that a length from the file can ask for.
constexpr size_t kMostPackedBytes = 4 * kBlockSize;  // that are looked at; the worst packing takes half of it
constexpr uint32_t kVersion = 100, kLongestSide = 65535;
constexpr ZelError kCutOff = ZelError::kNoMemory;  // what this reader answers for a file that ends early
constexpr uint8_t kRun = 0x80;                     // in a control byte of packed data

enum Unit : uint32_t { kPerInch, kPerCentimetre };
enum ColorModel : uint32_t { kRgbModel, kCmykModel, kGreyModel };
enum BlockKind : uint8_t { kPlain, kPacked, kOneValue };

struct Header {
    uint32_t version, width, height, unit, resolution, samples, model;
};

ZelError ReadHeader(IZelStream& stream, Header& header) {
    uint8_t bytes[kHeaderSize];
    if (ReadSome(stream, bytes) < kHeaderSize) return kCutOff;
    // The numbers follow the text directly, at 18, 22 and so on up to 42, so they are put together
    // from bytes and not read as aligned integers.
    const auto field = [&](size_t index) { return Little32(bytes + kHeaderTextSize + 4 * index); };
    header = {field(0), field(1), field(2), field(3), field(4), field(5), field(6)};
    // The upper limit keeps later arithmetic in int32_t: the widest row at four channels is 262140
    // bytes.
    const auto isSide = [](uint32_t pixels) { return pixels >= 1 && pixels <= kLongestSide; };
    const bool isSound = header.version == kVersion && header.model <= kGreyModel &&
                         header.unit <= kPerCentimetre && isSide(header.width) && isSide(header.height);
    return isSound ? ZelError::kOk : ZelError::kDamagedMedia;
}

// Each model's own type comes first, then what the rows can be converted to. Types with alpha are
// offered only if there is a sample beyond the colours, as with 4 samples for RGB or 5 for inks.
std::vector<ZelPixelType> TypesOffered(const Header& header) {
    using Types = std::vector<ZelPixelType>;
    switch (header.model) {
        case kRgbModel: return header.samples < 4 ? Types{kRgb} : Types{kRgba, kRgb};
        case kCmykModel: return header.samples < 5 ? Types{kCmyk, kRgb} : Types{kCmyk, kRgba, kRgb};
        default:
            return header.samples < 2 ? Types{kIndexed, kRgb} : Types{kIndexAndAlpha, kIndexed, kRgb, kRgba};
    }
}

// What the leading planes make of a pixel when that type is wanted.
ZelPixelType TypeGathered(uint32_t model, ZelPixelType wanted) {
    // Grey samples serve as palette indices: for kRgb one plane is gathered, and the converter
    // looks the colours up. Inks wanted as kRgb are gathered as all four. Inks wanted as kRgba
    // stay kRgba here, and DeliverRows treats them apart.
    if (model == kGreyModel) return wanted == kRgba || wanted == kIndexAndAlpha ? kIndexAndAlpha : kIndexed;
    return model == kCmykModel && wanted == kRgb ? kCmyk : wanted;
}

ZelPixelFormat FormatOf(const Header& header, ZelPixelType type, ZelImageSize size) {
    ZelPixelFormat format;
    format.height = size.height;
    format.width = size.width;
    // The resolution is stored in thousandths and the result is per inch: 28346 per centimetre
    // becomes 28, then 28 * 254 / 100 = 71. Dividing first also keeps the product within 32 bits
    // for the largest stored value.
    const auto dots = static_cast<int32_t>(header.resolution / 1000);
    format.verticalResolution = format.horizontalResolution =
        header.unit == kPerInch ? dots : dots * 254 / 100;
    format.type = type;
    format.channels = ChannelsOf(type);
    format.rowBytes = format.width * format.channels;
    format.transparentIndex = 0;
    // Set for each type of a grey image, since DeliverRows hands this palette to the converter
    // even when the receptor gets plain colours.
    if (header.model == kGreyModel) {
        format.paletteCount = 256;
        format.palette = GreyPalette(256);
    }
    return format;
}

// Rounds up: 128 pixels need one tile, 129 need two, and an empty side needs none.
size_t TilesFor(int32_t pixels) { return (static_cast<size_t>(pixels) + kTileSide - 1) / kTileSide; }

// A control byte counts the copies of one value (with its high bit) or the plain bytes that follow.
void Unpack(std::span<const uint8_t> packed, std::span<uint8_t> block) {
    // Two bytes must be left because a run reads the value behind its control byte. A count of
    // zero still moves past the control byte, so the loop ends.
    while (packed.size() >= 2 && !block.empty()) {
        const bool isRun = (packed[0] & kRun) != 0;
        size_t count = std::min<size_t>(packed[0] % kRun, block.size());
        if (isRun) {
            std::fill_n(block.data(), count, packed[1]);
        } else {
            // Plain bytes are limited by what is left of the input as well as by the block, which
            // keeps both the copy and the subspan below within the data.
            count = std::min(count, packed.size() - 1);
            std::copy_n(&packed[1], count, block.data());
        }
        packed = packed.subspan(isRun ? 2 : 1 + count);
        block = block.subspan(count);
    }
    std::ranges::fill(block, 0);
}

// The blocks of one row of tiles, unpacked.
class TileRow {
 public:
    // Holds all wanted planes of a whole row of tiles: a width of 1000 with 4 planes takes 8 * 4 *
    // 16384 = 524288 bytes. Whether that memory was had is checked in Load.
    TileRow(IZelStream& stream, int32_t width, size_t planes)
        : stream_(stream),
          width_(static_cast<size_t>(width)),
          across_(TilesFor(width)),
          planes_(planes),
          blocks_(NewPixelBlock(across_ * planes * kBlockSize)) {}

    // By the number of its first tile among those of all levels.
    ZelError Load(size_t firstTile) {
        if (!blocks_) return ZelError::kNoMemory;
        for (size_t column = 0; column < across_; ++column) {
            uint8_t entry[4];
            // Tile 12 has its entry at 512 + 4 * 12 = 560.
            if (!ReadAt(kHeaderSize + sizeof(entry) * (firstTile + column), entry)) return kCutOff;
            uint64_t position = Little32(entry);
            // The table tells only where a tile's first block is. The others follow it without a
            // gap, so the planes are read in order, each moving the position on to the next;
            // planes beyond planes_ are never read.
            for (size_t plane = 0; plane < planes_; ++plane)
                if (const ZelError error = ReadBlock(position, Block(column, plane)); error != ZelError::kOk)
                    return error;
        }
        return ZelError::kOk;
    }

    // Puts one plane of a row of pixels into every `step`th byte.
    void Spread(size_t y, size_t plane, uint8_t* to, size_t step) const {
        // The last tile is cut to the image: a width of 300 takes 128, 128 and 44 samples. The row
        // y must lie in the row of tiles loaded last, since only its place within the tile is
        // used.
        for (size_t column = 0, left = 0; column < across_; ++column, left += kTileSide)
            SpreadSamples({&Block(column, plane)[y % kTileSide * kTileSide]},
                          std::min(kTileSide, width_ - left), to + left * step, step);
    }

 private:
    std::span<uint8_t> Block(size_t column, size_t plane) const {
        // The planes of one tile lie side by side: with 3 planes, plane 2 of column 1 is block 1 *
        // 3 + 2 = 5.
        return {blocks_.get() + (column * planes_ + plane) * kBlockSize, kBlockSize};
    }
    bool ReadAt(uint64_t position, std::span<uint8_t> into) {
        // SetPosition takes a signed 32-bit number. Positions are kept in 64 bits so that adding a
        // length from the file cannot wrap round and pass this test.
        return position <= INT32_MAX &&
               stream_.SetPosition(static_cast<int32_t>(position)) == ZelError::kOk &&
               ReadSome(stream_, into) == into.size();
    }

    // Leaves `position` behind the block.
    ZelError ReadBlock(uint64_t& position, std::span<uint8_t> block) {
        const auto take = [&](std::span<uint8_t> into) {
            // Reads at the old position and leaves the new one behind the bytes.
            return ReadAt(std::exchange(position, position + into.size()), into);
        };
        uint8_t kind = 0, value = 0, length[4];
        if (!take({&kind, 1})) return kCutOff;
        switch (kind) {
            case kPlain: return take(block) ? ZelError::kOk : kCutOff;
            case kPacked:
                if (!take(length)) return kCutOff;
                // Only the buffer is limited, not the step to the next block: the full stored
                // length is added below, or the next plane would be looked for in the middle of
                // this one.
                packed_.resize(std::min<size_t>(Little32(length), kMostPackedBytes));
                if (!ReadAt(position, packed_)) return kCutOff;
                position += Little32(length);
                Unpack(packed_, block);
                return ZelError::kOk;
            case kOneValue:
                if (!take({&value, 1})) return kCutOff;
                std::ranges::fill(block, value);
                return ZelError::kOk;
            default: return ZelError::kDamagedMedia;
        }
    }

    IZelStream& stream_;
    // across_ must stay declared before blocks_, whose size is computed from it.
    const size_t width_, across_, planes_;
    const PixelBlock blocks_;
    // Kept between blocks so that its memory is used again.
    std::vector<uint8_t> packed_;
};

ZelError DeliverRows(IZelStream& stream, uint32_t model, size_t firstTile, const ZelPixelFormat& format,
                     IZelReceptorPixels& receptor) {
    // The type put together from the planes may differ from the one delivered: `channels` counts
    // the former, format.channels the latter.
    const ZelPixelType gathered = TypeGathered(model, format.type);
    const auto width = static_cast<size_t>(format.width),
               channels = static_cast<size_t>(ChannelsOf(gathered));
    // With their alpha, which lies behind the black, inks become colours as if there were no black.
    const bool skipsBlack = model == kCmykModel && format.type == kRgba;
    // For inks with alpha five planes are loaded though a pixel has four bytes, because the alpha
    // is the fifth.
    TileRow tiles(stream, format.width, skipsBlack ? channels + 1 : channels);
    RowConverter converter(gathered, format.type, width, format.palette);
    std::vector<uint8_t> row(std::max<size_t>(width, 1) * channels);  // small levels may be empty

    for (size_t y = 0; y < static_cast<size_t>(format.height); ++y) {
        ZelError error = ZelError::kOk;
        // At a width of 300, three tiles across, row 256 loads from firstTile + 2 * 3.
        if (y % kTileSide == 0) error = tiles.Load(firstTile + y / kTileSide * TilesFor(format.width));
        if (error != ZelError::kOk) return error;
        for (size_t channel = 0; channel < channels; ++channel)
            tiles.Spread(y, channel, row.data() + channel, channels);
        if (skipsBlack) {
            // Turns ink into light: 200 becomes 55. The black is turned too, but the alpha then
            // takes its byte. The alpha has to come after this loop or it would be inverted as
            // well.
            for (uint8_t& ink : row) ink = static_cast<uint8_t>(255 - ink);
            tiles.Spread(y, channels, row.data() + channels - 1, channels);
        }
        error = receptor.SetPixels(static_cast<int32_t>(y), converter.Convert(row.data()).data(),
                                   format.rowBytes);
        if (error != ZelError::kOk) return error;
    }
    return ZelError::kOk;
}

}  // namespace

ZelError DeliverPxf(IZelStream& stream, IZelReceptorPixels& receptor) {
    Header header;
    ZelError error = ReadHeader(stream, header);
    if (error != ZelError::kOk) return error;

    std::array<ZelImageSize, kLevelCount> levels;
    // Halving rounds down: 1000 x 600 ends as 15 x 9 at level 6, and a side below 64 pixels ends
    // as 0.
    for (size_t level = 0; level < kLevelCount; ++level)
        levels[level] = {static_cast<int32_t>(header.height >> level),
                         static_cast<int32_t>(header.width >> level)};
    // The receptor answers by writing its choice into the first places of the lists, so the offers
    // are kept apart to check the answer against.
    const std::vector<ZelPixelType> offer = TypesOffered(header);
    std::vector<ZelPixelType> types = offer;
    std::array<ZelImageSize, kLevelCount> sizes = levels;
    ZelRowOrder order = ZelRowOrder::kTopFirst;
    error = receptor.InquireFormat(static_cast<int32_t>(types.size()), types.data(), kLevelCount,
                                   sizes.data(), 1, 1, &order);
    if (error != ZelError::kOk) return error;

    size_t level = 0, firstTile = 0;
    // With 1000 x 600, level 0 has 8 * 5 = 40 tiles, so level 1 starts at tile 40, and level 2 at
    // 40 + 4 * 3 = 52. If tiny levels have equal sizes, the first is taken.
    for (; level < kLevelCount &&
           (levels[level].height != sizes[0].height || levels[level].width != sizes[0].width);
         ++level)
        firstTile += TilesFor(levels[level].width) * TilesFor(levels[level].height);
    // A size or type that was not offered is refused before BeginPixels.
    if (level == kLevelCount || std::ranges::count(offer, types[0]) == 0) return ZelError::kDamagedMedia;

    const ZelPixelFormat format = FormatOf(header, types[0], sizes[0]);
    error = receptor.BeginPixels(format);
    if (error == ZelError::kOk) error = DeliverRows(stream, header.model, firstTile, format, receptor);
    const ZelError ending = receptor.EndPixels();
    // kEndOfData means that the receptor wants no more rows. It counts as success here, so the
    // answer of EndPixels becomes the result.
    return error == ZelError::kOk || error == ZelError::kEndOfData ? ending : error;
}
