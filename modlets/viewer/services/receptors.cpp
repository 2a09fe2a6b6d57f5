// The three receptors of native_image.h.
#include <cstring>
#include <span>

#include "modlets/viewer/geometry.h"
#include "modlets/viewer/services/native_image.h"
#include "zel/pixels.h"

namespace {

// The common part of the receptors: it holds the caller's record, into which the derived class
// puts what the reader delivers. SetRefCon gets an untyped pointer, so the caller must pass the
// very type the receptor is built with, a PixelDelivery for PixelReceptor for instance. The record
// is not owned and has to outlive the Read.
template <typename Self, typename Interface, typename Delivery>
class Receptor : public ZelInterface<Self, Interface, ZelNoData> {
 public:
    using ZelInterface<Self, Interface, ZelNoData>::ZelInterface;
    ZelError SetRefCon(void* refcon) final {
        delivery_ = static_cast<Delivery*>(refcon);
        return ZelError::kOk;
    }
    ZelError SetStatus(void*) final { return ZelError::kOk; }

 protected:
    ~Receptor() = default;
    Delivery* delivery_ = nullptr;
};

// --- A row of the reader's becomes one of the image, as far as both reach ---

template <size_t kPixelSize>
void StoreColors(std::span<const uint8_t> from, size_t width, uint8_t* to, uint8_t* alpha) {
    // Readers send red first, the bitmap wants blue first, so the three bytes are turned round. A
    // fourth byte goes to the separate alpha plane.
    const uint8_t* pixel = from.data();
    // Whole pixels only: with a width of 3 and 7 bytes at 3 a pixel, two are stored and the third
    // is left as it was.
    for (size_t left = std::min(width, from.size() / kPixelSize); left > 0; --left, pixel += kPixelSize) {
        *to++ = pixel[2];
        *to++ = pixel[1];
        *to++ = pixel[0];
        if constexpr (kPixelSize == 4) *alpha++ = pixel[3];
    }
}

void StoreSixteenBits(std::span<const uint8_t> from, size_t width, uint8_t* to) {
    for (size_t x = 0; x < std::min(width, from.size() / 2); ++x) {
        // The low byte comes first, whatever the machine's own order. Bytes 00 7C make 0x7C00: red
        // 31, green 0, blue 0.
        const int word = from[2 * x] | from[2 * x + 1] << 8;
        const int blue = word & 31, green = word >> 5 & 31, red = word >> 10 & 31;
        *to++ = static_cast<uint8_t>(blue << 3 | (blue & 7));  // unlike the others it repeats its low bits
        *to++ = static_cast<uint8_t>(green << 3 | green >> 2);
        *to++ = static_cast<uint8_t>(red << 3 | red >> 2);
    }
}

// Widens pixels of two bits to four, so each byte becomes two. 0xE4 holds the pixels 3, 2, 1, 0
// and gives 0x32 and 0x10. Taking at most half of rowBytes keeps the doubled output within the
// row.
void StoreTwoBits(std::span<const uint8_t> from, size_t rowBytes, uint8_t* to) {
    for (const uint8_t four : from.first(std::min(from.size(), rowBytes / 2))) {
        *to++ = static_cast<uint8_t>((four >> 2 & 0x30) | (four >> 4 & 3));
        *to++ = static_cast<uint8_t>((four << 2 & 0x30) | (four & 3));
    }
}

// Bits of a pixel as the reader has them; 0 for what no image holds.
int32_t DepthOf(const ZelPixelFormat& format) {
    const int bits = format.bits;
    switch (format.type) {
        case ZelPixelType::kRgb: return 24;
        case ZelPixelType::kRgba: return format.channels == 4 ? 32 : 0;
        case ZelPixelType::kIndexed: return bits == 1 || bits == 2 || bits == 4 || bits == 8 ? bits : 0;
        case ZelPixelType::kSixteenBits: return 16;
        default: return 0;
    }
}

// Describes the bitmap that will hold the pixels, which may differ from what the reader has: all
// types but the indexed ones are stored with 24 bits, and indexed ones of 2 bits with 4.
ZelBitmapInfo BitmapFor(const ZelPixelFormat& format) {
    ZelBitmapInfo info;
    info.header.width = format.width;
    info.header.height = format.height;
    info.header.bitCount = 24;
    if (format.type != ZelPixelType::kIndexed) return info;
    info.header.bitCount = static_cast<uint16_t>(format.bits == 2 ? 4 : format.bits);
    const int32_t colors = 1 << info.header.bitCount;
    info.header.colorsUsed = info.header.colorsImportant = static_cast<uint32_t>(colors);
    // Palette components have 16 bits, a bitmap's have 8: 0x80FF becomes 0x80.
    const auto high = [](uint16_t component) { return static_cast<uint8_t>(component >> 8); };
    // The reader's count is not taken as it is: a negative one copies nothing, and one above the
    // table's size stops at its end.
    for (size_t i = 0; i < static_cast<size_t>(std::clamp(format.paletteCount, 0, colors)); ++i) {
        const ZelPaletteEntry& entry = format.palette[i];
        info.colors[i] = {high(entry.blue), high(entry.green), high(entry.red), 0};
    }
    return info;
}

// Readers fill up what a damaged file lacks, so a few bytes may claim an image of any size.
constexpr int64_t kMostPixels = 100'000'000;

// Writes the reader's rows straight into the caller's image. The order is BeginPixels, SetPixels
// for the rows, EndPixels; the image stays locked throughout, and a bits_ that is not null marks
// this stretch.
class PixelReceptor final : public Receptor<PixelReceptor, IZelReceptorPixels, PixelDelivery> {
 public:
    using Receptor::Receptor;

    ZelError InquireFormat(int32_t typeCount, ZelPixelType* types, int32_t, ZelImageSize*, int32_t, int32_t,
                           ZelRowOrder*) override {
        using enum ZelPixelType;
        // The reader offers its pixel types, and the receptor answers by leaving types[0] alone or
        // overwriting it.
        if (typeCount < 1) return ZelError::kUnsupportedFormat;
        const ZelPixelType first = types[0];
        if (first == kRgb || first == kRgba || first == kIndexed || first == kSixteenBits)
            return ZelError::kOk;
        if (first != kIndexAndAlpha && first != kBilevel) return ZelError::kUnsupportedFormat;
        // These two cannot be stored themselves but pass if the reader also offers a type that
        // can. Indexed is looked for first, so it wins over RGB when both are offered.
        for (const ZelPixelType wanted : {kIndexed, kRgb}) {
            if (std::find(types, types + typeCount, wanted) == types + typeCount) continue;
            types[0] = wanted;
            return ZelError::kOk;
        }
        return ZelError::kUnsupportedFormat;
    }

    ZelError BeginPixels(const ZelPixelFormat& format) override {
        // Cleared first, so that after a failed BeginPixels both SetPixels and EndPixels refuse to
        // work.
        bits_ = nullptr;
        depth_ = DepthOf(format);
        if (depth_ == 0 || format.width < 0 || format.height < 0) return ZelError::kUnsupportedFormat;
        // Multiplied in 64 bits, since 100,000 by 100,000 would overflow an int32_t. An image of
        // 20,000 by 5,000 just passes.
        if (int64_t{format.width} * format.height > kMostPixels) return ZelError::kNoMemory;
        if (delivery_ == nullptr) return ZelError::kNotReady;
        delivery_->depth = depth_;
        // The caller must have put an image into the record before the Read, as
        // TepAcquireImageFromDataObject does.
        IZelNativeImage& image = *delivery_->image;
        const ZelBitmapInfo info = BitmapFor(format);
        ZelError error = image.Init(&info, format.type == ZelPixelType::kRgba);
        if (error == ZelError::kOk) error = image.Lock();
        if (error != ZelError::kOk) return error;
        header_ = info.header;
        bits_ = static_cast<uint8_t*>(image.GetBits());
        alpha_ = static_cast<uint8_t*>(image.GetAlphaBits());
        return bits_ == nullptr ? ZelError::kNotReady : ZelError::kOk;
    }

    ZelError SetPixels(int32_t row, const void* pixels, int32_t count) override {
        if (bits_ == nullptr || row < 0 || row >= header_.height || count < 0) return ZelError::kBadArgument;
        const std::span from(static_cast<const uint8_t*>(pixels), static_cast<size_t>(count));
        const auto width = static_cast<size_t>(header_.width);
        const auto rowBytes = static_cast<size_t>(platform::DibStride(header_.width, header_.bitCount));
        // Rows are numbered from the top but stored from the bottom up: in an image 10 high, row 0
        // goes behind nine others and row 9 to the start.
        const int64_t rowsBelow = header_.height - 1 - row;
        uint8_t* const to = bits_ + rowBytes * static_cast<size_t>(rowsBelow);
        switch (depth_) {
            case 32:
                // The alpha plane has 8 bits a pixel and therefore a stride of its own, yet the
                // same order of rows.
                StoreColors<4>(from, width, to, alpha_ + platform::DibStride(header_.width, 8) * rowsBelow);
                break;
            case 24: StoreColors<3>(from, width, to, nullptr); break;
            case 16: StoreSixteenBits(from, width, to); break;
            case 2: StoreTwoBits(from, rowBytes, to); break;
            // Pixels of 1, 4 and 8 bits are packed alike on both sides, so the bytes are copied as
            // they are.
            default: std::copy_n(from.data(), std::min(from.size(), rowBytes), to);
        }
        return ZelError::kOk;
    }

    ZelError EndPixels() override {
        // Without this check a stray EndPixels would take away a lock that BeginPixels never set.
        if (bits_ == nullptr) return ZelError::kBadArgument;
        bits_ = nullptr;
        return delivery_->image->Unlock();
    }

 private:
    ZelBitmapHeader header_;
    int32_t depth_ = 0;
    uint8_t* bits_ = nullptr;  // between BeginPixels and EndPixels
    uint8_t* alpha_ = nullptr;
};

class SoundReceptor final : public Receptor<SoundReceptor, IZelReceptorSoundStream, SoundDelivery> {
 public:
    using Receptor::Receptor;

    // It asks for the first coding that has a name: the reader then expands the data, if it can.
    ZelError InquireFormat(int32_t, int32_t*, int32_t, int32_t, int32_t*, int32_t, ZelID*,
                           int32_t codingCount, ZelID* codings) override {
        int32_t named = 0;
        while (named < codingCount && codings[named] == kZelNullID) ++named;
        // Nothing changes when the first coding has a name already or none has one. From {null,
        // null, A}, named is 2 and A moves to the front; only then is codingId set.
        if (named == 0 || named >= codingCount) return ZelError::kOk;
        codings[0] = codings[named];
        if (delivery_ != nullptr) delivery_->codingId = codings[0];
        return ZelError::kOk;
    }
    ZelError SetFormat(const ZelSoundFormat& format) override {
        if (delivery_ == nullptr) return ZelError::kNotReady;
        delivery_->format = format;
        return ZelError::kOk;
    }
    ZelError SetStream(IZelSoundStream* stream) override {
        if (delivery_ == nullptr) return ZelError::kNotReady;
        delivery_->stream = ZelRef<IZelStream>::Share(stream);
        return ZelError::kOk;
    }
};

class ViewerReceptor final : public Receptor<ViewerReceptor, IZelReceptorViewer, ViewerDelivery> {
 public:
    using Receptor::Receptor;

    ZelError SetXAsset(const char* name, IZelMMXAsset* asset) override {
        // Taken over before anything can fail, so that the reference handed over is released on
        // the early return too.
        ZelRef<IZelMMXAsset> given(asset);
        if (delivery_ == nullptr) return ZelError::kNotReady;
        if (delivery_->name != nullptr && delivery_->nameSize > 0) {
            // strncpy writes no terminator when the name fills the space, hence the next line.
            // With a nameSize of 8, seven characters fit and the eighth byte is the zero.
            std::strncpy(delivery_->name, name, static_cast<size_t>(delivery_->nameSize) - 1);
            delivery_->name[delivery_->nameSize - 1] = '\0';
        }
        delivery_->asset = std::move(given);
        return ZelError::kOk;
    }
};

}  // namespace

// All three answer to one class ID; the interface asked for picks the receptor.
ZelClass ReceptorsClass() {
    return ZelMakeClass<ZelNoData, PixelReceptor, SoundReceptor, ViewerReceptor>(kViewerReceptors, 1);
}
