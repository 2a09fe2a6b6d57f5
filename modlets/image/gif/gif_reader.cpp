// The reader of GIF images. Each Read delivers the next image of the file, which therefore stays open until the
// reader gets another source or goes. Only the image that comes next can be selected.
#include <cstring>
#include <optional>
#include <string_view>

#include "modlets/framework/media_stream.h"
#include "modlets/framework/reader.h"
#include "modlets/framework/stream_bytes.h"
#include "modlets/image/gif/gif_decoder.h"

namespace {

constexpr ZelID kGifCodec = "4AE48C03-703F-11CF-A1BA-00AA0060CAA5";
constexpr char kFormatName[] = "kZelCfFormat_GIF";
constexpr char kKeyLeft[] = "PixelFormat_XOffset", kKeyTop[] = "PixelFormat_YOffset";
constexpr char kKeyFrame[] = "PixelFormat_FrameNumber";

// Opens its source at the first search for an image and keeps its place from call to call.
// FindImage moves to the next image and sets isFound_; Read takes that image, or searches itself,
// counts frame_ on and delivers. GetNthUserSelector can do the search early, so that a client
// learns the image's position before it reads.
class GifReader final : public ModletReader<GifReader, ZelNoData, IZelReceptorPixels> {
 public:
    using ModletReader::ModletReader;

    ZelError SetReaderDataSource(IZelDataObject* object) override {
        // Without this an open decoder would go on in the old file. Setting the same source again
        // starts over at its first image.
        Close();
        frame_ = 0;
        isFound_ = false;
        return ModletReader::SetReaderDataSource(object);
    }

    ZelError CanRead(const ZelStorageMedium& medium, int32_t) override {
        MediaStream stream;
        uint8_t start[6];
        ZelError error = stream.Open(host(), medium);
        // Fewer than six bytes give kBadArgument, six bytes with another signature kNotThisFormat.
        // The local stream leaves stream_ and decoder_ as they are.
        if (error == ZelError::kOk) error = ReadAll(*stream, start, ZelError::kBadArgument);
        if (error != ZelError::kOk) return error;
        const std::string_view signature(reinterpret_cast<const char*>(start), sizeof(start));
        return signature == "GIF87a" || signature == "GIF89a" ? ZelError::kOk : ZelError::kNotThisFormat;
    }

    ZelError CountUserSelectors(int32_t*) override { return ZelError::kCountUnknown; }

    // Fills the caller's dictionary, or makes one.
    ZelError GetNthUserSelector(int32_t index, char* name, IZelDict** selector) override {
        // Works once for each image, as the search moves the decoder on: after index 0, only a
        // Read makes index 1 valid.
        if (name == nullptr || selector == nullptr || isFound_ || index != frame_)
            return ZelError::kBadArgument;
        ZelError error = FindImage();
        if (error != ZelError::kOk) return error;
        std::strcpy(name, "Frame 0");  // whichever it is
        if (*selector == nullptr) error = ModletNewDict(host(), selector);
        const std::pair<const char*, int32_t> values[] = {
            {kKeyLeft, decoder_->left()}, {kKeyTop, decoder_->top()}, {kKeyFrame, frame_}};
        for (const auto& [key, value] : values)
            if (error == ZelError::kOk)
                error = (*selector)->Put(ZelDictType::kLong, &value, sizeof(value), key);
        return error;
    }

    ZelError SetCurrentSelector(IZelDict* selector) override {
        if (selector == nullptr) return ZelError::kBadArgument;
        int32_t frame = 0;
        // The selector of a found image fits until Read has counted on: one with frame 0 is
        // refused once frame_ is 1.
        const ZelError error = selector->Get(ZelDictType::kLong, &frame, sizeof(frame), kKeyFrame);
        return error == ZelError::kOk && frame != frame_ ? ZelError::kBadArgument : error;
    }

    ZelError Read(IZelReceptor* receptor, const ZelID& receptorId) override {
        if (receptor == nullptr || receptorId != IZelReceptorPixels::kId) return ZelError::kBadArgument;
        if (const ZelError error = isFound_ ? ZelError::kOk : FindImage(); error != ZelError::kOk)
            return error;
        // Done before the delivery, because the image's codes can be decoded only once: if the
        // receptor fails, the next Read goes on to the following image.
        ++frame_;
        isFound_ = false;
        return decoder_->Deliver(static_cast<IZelReceptorPixels&>(*receptor));
    }

 private:
    ZelError Open() {
        MediaStream& stream = stream_.emplace();
        ZelError error = stream.Open(host(), source().get(), kFormatName);
        if (error == ZelError::kOk) error = decoder_.emplace(*stream).ReadScreen();
        // FindImage takes a decoder for an opened file, so none may be left behind after a
        // failure.
        if (error != ZelError::kOk) Close();
        return error;
    }
    void Close() {
        decoder_.reset();
        stream_.reset();
    }
    ZelError FindImage() {
        ZelError error = decoder_ ? ZelError::kOk : Open();
        if (error != ZelError::kOk) return error;
        error = decoder_->FindImage();
        isFound_ = error == ZelError::kOk;
        // The decoder itself stays: it answers kNoMoreImages without reading, while an empty
        // decoder_ would make the next search open the file again at its first image.
        if (!isFound_) stream_.reset();  // the decoder reads no more
        return error;
    }

    // Must stand before decoder_, which refers to this stream and is therefore destroyed first.
    std::optional<MediaStream> stream_;
    std::optional<GifDecoder> decoder_;
    int32_t frame_ = 0;
    bool isFound_ = false;  // the decoder has that frame's header
};

// No creator is given, so DescribeAgent leaves that key out.
void Describe(RegistryWriter& registry) {
    DescribeAgent(registry, kGifCodec,
                  {.name = "GIF",
                   .formatName = kFormatName,
                   .patterns = "*.gif",
                   .fileTypes = "GIFfGIF ",
                   .mimeType = "image/gif"});
    registry.Entry(kGifCodec, IZelReader::kId)
        .Ids(kZelKeyUnderstoodReceptors, {IZelReceptorPixels::kId})
        .Flag(kZelKeyAgentAnimation, true);
}

}  // namespace

MODLET_FILE(ZelMakeClass<ZelNoData, ModletAgent, GifReader, ModletRegister<Describe>>(kGifCodec, 1))
