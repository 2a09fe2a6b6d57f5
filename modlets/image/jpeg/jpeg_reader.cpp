// The reader of JPEG images. It delivers RGB; images of four inks also as they are, to receptors that take
// them.
#include <cstring>
#include <memory>
#include <new>

#include "modlets/framework/media_stream.h"
#include "modlets/framework/modlet.h"
#include "modlets/framework/reader.h"
#include "modlets/image/jpeg/jpeg_decoder.h"
#include "zel/pixels.h"

namespace {

constexpr ZelID kJpegReader = "4AE48C00-703F-11CF-A1BA-00AA0060CAA5";
constexpr char kFormatName[] = "kZelCfFormat_JPEG";

ZelError Deliver(JpegDecoder& decoder, IZelReceptorPixels& receptor) {
    ZelError error = decoder.ReadHeader();
    if (error != ZelError::kOk) return error;

    const bool hasInks = decoder.hasInks();
    ZelPixelType types[] = {hasInks ? ZelPixelType::kCmyk : ZelPixelType::kRgb, ZelPixelType::kRgb};
    ZelImageSize size = {decoder.height(), decoder.width()};
    ZelRowOrder order = ZelRowOrder::kTopFirst;
    error = receptor.InquireFormat(hasInks ? 2 : 1, types, 1, &size, 0, 1, &order);
    if (error != ZelError::kOk) return error;

    const bool wantsInks = types[0] == ZelPixelType::kCmyk;
    error = decoder.Start(wantsInks ? JpegDecoder::Output::kCmyk : JpegDecoder::Output::kRgb);
    if (error != ZelError::kOk) return error;
    ZelPixelFormat format;
    format.height = decoder.height();
    format.width = decoder.width();
    format.type = types[0];
    format.channels = wantsInks ? 4 : 3;
    error = receptor.BeginPixels(format);
    if (error != ZelError::kOk) return error;

    const std::unique_ptr<uint8_t[]> row(new (std::nothrow) uint8_t[static_cast<size_t>(format.width) * 4]);
    if (!row) return ZelError::kNoMemory;
    for (int32_t y = 0; y < format.height; ++y) {
        error = decoder.ReadRow(row.get());
        if (error == ZelError::kOk) error = receptor.SetPixels(y, row.get(), format.width * format.channels);
        if (error != ZelError::kOk) return error;
    }
    error = receptor.EndPixels();
    return error == ZelError::kOk ? decoder.Finish() : error;
}

class JpegReader final : public ModletReader<JpegReader, ReaderData, IZelReceptorPixels> {
 public:
    using ModletReader::ModletReader;

    ZelError CanRead(const ZelStorageMedium& medium, int32_t) override {
        MediaStream stream;
        uint8_t start[2] = {};
        int32_t done = 0;
        ZelError error = stream.Open(host(), medium);
        if (error != ZelError::kOk) return error;
        error = stream->Read(start, sizeof(start), &done);
        if (error != ZelError::kOk && error != ZelError::kEndOfData) return error;
        if (done < 2) return ZelError::kBadArgument;
        return start[0] == 0xFF && start[1] == 0xD8 ? ZelError::kOk : ZelError::kNotThisFormat;
    }

    ZelError Read(IZelReceptor* receptor, const ZelID& receptorId) override {
        if (receptor == nullptr || receptorId != IZelReceptorPixels::kId) return ZelError::kBadArgument;
        MediaStream stream;
        const ZelError error = stream.Open(host(), data().source.get(), kFormatName);
        if (error != ZelError::kOk) return error;
        JpegDecoder decoder(*stream);
        return Deliver(decoder, static_cast<IZelReceptorPixels&>(*receptor));
    }
};

class JpegErrors final : public ZelInterface<JpegErrors, IZelErrorSystem, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError GetErrorString(void*, char* buffer) override {
        if (buffer == nullptr) return ZelError::kBadArgument;
        std::strcpy(buffer, "Please write GetErrorString method...");
        return ZelError::kOk;
    }
};

void Describe(RegistryWriter& registry) {
    registry.Entry(kJpegReader, IZelAgent::kId)
        .Text(kZelKeyName, "JPEG")
        .Text(kZelKeyFileExts, "*.jpg;*.jpe;*.jpeg")
        .Text(kZelKeyFileTypes, "JPEG")
        .Text(kZelKeyMimeType, "image/jpeg")
        .Text(kZelKeyMacScrapTypes, "JPEG")
        .Text(kZelKeyFormat, kFormatName);
    registry.Entry(kJpegReader, IZelReader::kId).Ids(kZelKeyUnderstoodReceptors, {IZelReceptorPixels::kId});
}

}  // namespace

MODLET_FILE(
    ZelMakeClass<ReaderData, ModletAgent, JpegReader, ModletRegister<Describe>, JpegErrors>(kJpegReader, 1))
