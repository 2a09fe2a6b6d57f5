// The reader of TIFF images. It delivers the first image of a file in the file's own pixel type or a simpler one.
#include <algorithm>
#include <utility>

#include "modlets/framework/media_stream.h"
#include "modlets/framework/reader.h"
#include "modlets/image/tiff/tiff_decoder.h"

namespace {

using enum ZelPixelType;

constexpr ZelID kTiffAgent = "9CA092D8-BDFA-11CF-860D-000502D0A999";
constexpr char kFormatName[] = "kZelCfFormat_TIFF";
// Calls of EndPixels for a receptor that keeps saying that it has had enough.
constexpr int kMostEndings = 16;

std::vector<ZelPixelType> TypesOffered(ZelPixelType own) {
    switch (own) {
        case kBilevel: return {kBilevel, kIndexed, kRgb};
        case kIndexAndAlpha: return {kIndexAndAlpha, kRgba, kIndexed, kRgb};
        case kRgb: return {kRgb};
        default: return {own, kRgb};
    }
}

// What follows from the receptor's choice.
void FitToType(ZelPixelFormat& format, bool isBilevel) {
    if (format.type == kRgb) format.bits = 8;
    // Other rows of fewer than 8 bits are packed too, but as long as if they were not.
    format.rowBytes =
        isBilevel && format.type != kRgb ? (format.width + 7) / 8 : format.width * format.channels;
    if (isBilevel && format.type != kIndexed) {
        format.paletteCount = 0;
        format.palette = {};
    }
}

void Pack(std::span<const uint8_t> indices, size_t bits, uint8_t flip, std::span<uint8_t> packed) {
    std::ranges::fill(packed, 0);
    size_t bit = 0;
    for (const uint8_t index : indices) {
        packed[bit / 8] |= static_cast<uint8_t>((index ^ flip) << (8 - bits - bit % 8));
        bit += bits;
    }
}

ZelError DeliverRows(TiffDecoder& decoder, IZelReceptorPixels& receptor) {
    ZelPixelFormat format;
    ZelError error = decoder.ReadHeader(format);
    if (error != ZelError::kOk) return error;
    const ZelPixelType own = format.type;
    error = AgreeOnType(receptor, TypesOffered(decoder.isBilevel() ? kBilevel : own), ZelRowOrder::kTopFirst,
                        format);
    if (error != ZelError::kOk) return error;

    const bool wantsBilevel = format.type == kBilevel && decoder.isBilevel();
    const ZelPixelType wanted = wantsBilevel ? kIndexed : format.type;
    if (!RowConverter::IsPossible(own, wanted)) return ZelError::kDamagedMedia;
    RowConverter converter(own, wanted, static_cast<size_t>(format.width), format.palette);
    FitToType(format, decoder.isBilevel());
    std::vector<uint8_t> packed(wanted == kIndexed && format.bits < 8 ? static_cast<size_t>(format.rowBytes)
                                                                      : 0);
    const uint8_t flip = wantsBilevel && decoder.isBlackZero() ? 1 : 0;

    error = receptor.BeginPixels(format);
    for (int32_t y = 0; y < format.height && error == ZelError::kOk; ++y) {
        const uint8_t* const samples = decoder.ReadRow(static_cast<uint32_t>(y));
        if (samples == nullptr) return ZelError::kDamagedMedia;
        std::span<const uint8_t> row = converter.Convert(samples);
        if (!packed.empty()) {
            Pack(row, static_cast<size_t>(format.bits), flip, packed);
            row = packed;
        }
        error = receptor.SetPixels(y, row.data(), static_cast<int32_t>(row.size()));
    }
    return error;
}

class TiffReader final : public ModletStrictReader<TiffReader, ZelNoData, IZelReceptorPixels> {
 public:
    using ModletStrictReader::ModletStrictReader;

    ZelError CanRead(const ZelStorageMedium& medium, int32_t) override {
        MediaStream stream;
        const ZelError error = stream.Open(host(), medium);
        if (error != ZelError::kOk) return error;
        return TiffDecoder(*stream).isOpen() ? ZelError::kOk : ZelError::kDamagedMedia;
    }

    // Uses the source up: another read needs a new one.
    ZelError Read(IZelReceptor* receptor, const ZelID& receptorId) override {
        if (receptor == nullptr || receptorId != IZelReceptorPixels::kId) return ZelError::kBadArgument;
        const ZelRef<IZelDataObject> object = std::exchange(source(), {});
        if (!object) return ZelError::kNoMemory;
        MediaStream stream;
        ZelError error = stream.Open(host(), object.get(), kFormatName);
        if (error != ZelError::kOk) return error;

        auto& pixels = static_cast<IZelReceptorPixels&>(*receptor);
        TiffDecoder decoder(*stream);
        error = DeliverRows(decoder, pixels);
        if (error == ZelError::kOk) error = pixels.EndPixels();
        for (int i = 0; i < kMostEndings && error == ZelError::kEndOfData; ++i) error = pixels.EndPixels();
        return error;
    }
};

void Describe(RegistryWriter& registry) {
    DescribeAgent(registry, kTiffAgent,
                  {.name = "TIFF",
                   .formatName = kFormatName,
                   .patterns = "*.tif;*.tiff",
                   .fileTypes = "TIFF",
                   .creator = "????"});
    registry.Entry(kTiffAgent, IZelReader::kId).Ids(kZelKeyUnderstoodReceptors, {IZelReceptorPixels::kId});
}

}  // namespace

MODLET_FILE(ZelMakeClass<ZelNoData, ModletRegister<Describe>, ModletAgent, TiffReader>(kTiffAgent, 1))
