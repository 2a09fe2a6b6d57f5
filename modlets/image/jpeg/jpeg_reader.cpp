// The reader of JPEG images. It delivers RGB; images of four inks also as they are, to receptors that take
// them.
#include <array>
#include <cstring>
#include <vector>

#include "modlets/framework/media_stream.h"
#include "modlets/framework/pixel_rows.h"
#include "modlets/framework/reader.h"
#include "modlets/framework/stream_bytes.h"
#include "modlets/image/jpeg/jpeg_decoder.h"

namespace {

constexpr ZelID kJpegReader = "4AE48C00-703F-11CF-A1BA-00AA0060CAA5";
constexpr char kFormatName[] = "kZelCfFormat_JPEG";
constexpr std::array<uint8_t, 2> kSignature = {0xFF, 0xD8};

// Pulls the image through the decoder one row at a time. The order is fixed: ReadHeader makes the
// size and hasInks known, AgreeOnType settles format.type, and only then can Start be told which
// output to make.
ZelError Deliver(JpegDecoder& decoder, IZelReceptorPixels& receptor) {
    using enum ZelPixelType;
    ZelError error = decoder.ReadHeader();
    if (error != ZelError::kOk) return error;
    ZelPixelFormat format;
    format.height = decoder.height();
    format.width = decoder.width();
    // hasInks holds its answer only until Start, so the offer is made before it. An image without
    // inks is offered as kRgb alone.
    error = AgreeOnType(receptor, decoder.hasInks() ? std::vector{kCmyk, kRgb} : std::vector{kRgb},
                        ZelRowOrder::kTopFirst, format);
    if (error != ZelError::kOk) return error;

    const bool wantsInks = format.type == kCmyk;
    if (!wantsInks) format.channels = ChannelsOf(kRgb);  // whatever else was chosen
    error = decoder.Start(wantsInks ? JpegDecoder::Output::kCmyk : JpegDecoder::Output::kRgb);
    if (error == ZelError::kOk) error = receptor.BeginPixels(format);
    // ReadRow asks for room for four bytes a pixel even when it makes RGB. A row of 100 pixels
    // gets 400 bytes here, of which an RGB image hands on 300.
    std::vector<uint8_t> row(static_cast<size_t>(format.width * ChannelsOf(kCmyk)));
    for (int32_t y = 0; y < format.height && error == ZelError::kOk; ++y) {
        error = decoder.ReadRow(row.data());
        if (error == ZelError::kOk) error = receptor.SetPixels(y, row.data(), format.width * format.channels);
    }
    // Any failure above skips both EndPixels and Finish. Finish comes after EndPixels, so an error
    // it reports reaches the caller when the receptor has already been told of the end.
    if (error == ZelError::kOk) error = receptor.EndPixels();
    return error == ZelError::kOk ? decoder.Finish() : error;
}

class JpegReader final : public ModletReader<JpegReader, ReaderData, IZelReceptorPixels> {
 public:
    using ModletReader::ModletReader;

    // Looks at the first two bytes only: whatever starts with FF D8 is accepted, and damage
    // further on shows in Read.
    ZelError CanRead(const ZelStorageMedium& medium, int32_t) override {
        MediaStream stream;
        std::array<uint8_t, kSignature.size()> start;
        ZelError error = stream.Open(host(), medium);
        if (error == ZelError::kOk) error = ReadAll(*stream, start, ZelError::kBadArgument);
        if (error != ZelError::kOk) return error;
        return start == kSignature ? ZelError::kOk : ZelError::kNotThisFormat;
    }

    ZelError Read(IZelReceptor* receptor, const ZelID& receptorId) override {
        // The cast below is unchecked, so the id must have been compared first.
        if (receptor == nullptr || receptorId != IZelReceptorPixels::kId) return ZelError::kBadArgument;
        MediaStream stream;
        const ZelError error = stream.Open(host(), source().get(), kFormatName);
        if (error != ZelError::kOk) return error;
        // Declared after the stream and so destroyed before it, as the decoder requires.
        JpegDecoder decoder(*stream);
        return Deliver(decoder, static_cast<IZelReceptorPixels&>(*receptor));
    }
};

class JpegErrors final : public ZelInterface<JpegErrors, IZelErrorSystem, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    // Nobody asks for this text.
    ZelError GetErrorString(void*, char* buffer) override {
        if (buffer == nullptr) return ZelError::kBadArgument;
        std::strcpy(buffer, "Please write GetErrorString method...");
        return ZelError::kOk;
    }
};

void Describe(RegistryWriter& registry) {
    DescribeAgent(registry, kJpegReader,
                  {.name = "JPEG",
                   .formatName = kFormatName,
                   .patterns = "*.jpg;*.jpe;*.jpeg",
                   .fileTypes = "JPEG",
                   .mimeType = "image/jpeg"});
    // Names the one receptor id that Read accepts; the two must change together.
    registry.Entry(kJpegReader, IZelReader::kId).Ids(kZelKeyUnderstoodReceptors, {IZelReceptorPixels::kId});
}

}  // namespace

MODLET_FILE(
    ZelMakeClass<ReaderData, ModletAgent, JpegReader, ModletRegister<Describe>, JpegErrors>(kJpegReader, 1))
