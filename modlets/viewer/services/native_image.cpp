/*
 * Keeps a decoded picture in memory as one plane of colors and, if asked for, a second plane of
 * 8-bit alpha. Init copies the header and palette and makes room for the rows but leaves filling
 * them to the caller, who must then Lock before GetBits or GetAlphaBits yields a pointer. Whether
 * a plane exists is told by its bits alone.
 */
#include "modlets/viewer/services/native_image.h"

#include "modlets/viewer/geometry.h"

namespace {

struct Plane {
    ZelBitmapInfo info;
    BitmapBits bits;
};

struct ImageData {
    Plane colors;  // without bits until Init
    Plane alpha;
    // Shared by both planes: one Lock opens colors and alpha together.
    int32_t locks = 0;
};

ZelError MakeAlpha(const ZelBitmapHeader& image, Plane& alpha) {
    ZelBitmapHeader& header = alpha.info.header;
    header = image;
    header.compression = kPlainRows;
    header.bitCount = 8;
    header.planes = 1;
    header.colorsUsed = 256;
    header.imageSize = static_cast<uint32_t>(PlainSize(header));
    // The table ends the loop, not level, which as a uint8_t goes from 255 back to 0. Entry 128
    // becomes the gray {128, 128, 128}.
    for (uint8_t level = 0; ZelBitmapColor & color : alpha.info.colors) {
        color = {level, level, level, 0};
        ++level;
    }
    alpha.bits = NewBitmapBits(PlainSize(header));
    return alpha.bits ? ZelError::kOk : ZelError::kNoMemory;
}

class NativeImage final : public ZelInterface<NativeImage, IZelNativeImage, ImageData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError Init(const ZelBitmapInfo* info, int32_t wantAlpha) override {
        if (info == nullptr) return ZelError::kBadArgument;
        Plane plane;
        ZelBitmapHeader& header = plane.info.header = info->header;
        // Plain rows are drawn by their number, whatever size the header tells.
        const bool isPacked = header.compression == kRunLength8 || header.compression == kRunLength4;
        // The size of run-length rows does not follow from width and height, so there the header's
        // number stands; otherwise a header that says 0 still gets room for all rows.
        const int64_t size = std::max<int64_t>(header.imageSize, isPacked ? 0 : PlainSize(header));
        plane.bits = NewBitmapBits(size);
        if (!plane.bits) return ZelError::kNoMemory;
        header.imageSize = static_cast<uint32_t>(size);
        if (header.bitCount <= 8) {
            // Zero means the full table in a DIB: 4 bits give 16 colors.
            if (header.colorsUsed == 0) header.colorsUsed = 1U << header.bitCount;
            std::copy_n(info->colors.begin(), std::min(header.colorsUsed, 256U), plane.info.colors.begin());
        }
        // Replaced only once the new memory is there, so a failure up to here leaves the earlier
        // image as it was.
        data().colors = std::move(plane);
        data().alpha.bits.reset();
        return wantAlpha != 0 ? MakeAlpha(data().colors.info.header, data().alpha) : ZelError::kOk;
    }

    ZelError Lock() override { return CountLocks(1); }
    ZelError Unlock() override { return CountLocks(-1); }

    ZelBitmapInfo* GetBitmapInfo() override { return InfoOf(data().colors); }
    void* GetBits() override { return BitsOf(data().colors); }
    uint8_t HasAlphaBits() override { return data().alpha.bits != nullptr; }
    ZelBitmapInfo* GetAlphaBitmapInfo() override { return InfoOf(data().alpha); }
    void* GetAlphaBits() override { return BitsOf(data().alpha); }

 private:
    ZelError CountLocks(int32_t change) {
        if (!data().colors.bits) return ZelError::kBadArgument;
        data().locks += change;
        return ZelError::kOk;
    }
    static ZelBitmapInfo* InfoOf(Plane& plane) { return plane.bits ? &plane.info : nullptr; }
    // Two Locks need two Unlocks before the pointer is withheld again.
    void* BitsOf(Plane& plane) const { return data().locks > 0 ? plane.bits.get() : nullptr; }
};

}  // namespace

ZelClass NativeImageClass() { return ZelMakeClass<ImageData, NativeImage>(kZelNativeImage, 1); }
