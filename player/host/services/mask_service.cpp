/*
 * Makes a mask in a new bitmap context from the white parts of a picture. The four methods turn
 * their source, a context or a DIB, into a descriptor and choose a MaskKind; MakeMask then reads
 * the pixels, builds the mask and hands it over.
 */
#include "player/host/services/mask_service.h"

#include <new>

#include "player/display/drawing/dib_tools.h"
#include "player/host/services/graphics_context.h"

namespace player {

using namespace platform;

namespace {

enum class MaskKind { kBorderWhite, kAllWhite, kAllWhiteAsBlack };

// The flag decides whether white pixels come out white (not 0) or black (0) in the mask.
MaskKind SecondKind(int32_t flag) { return flag != 0 ? MaskKind::kAllWhite : MaskKind::kAllWhiteAsBlack; }

// A null source gives an empty descriptor, which MakeMask answers with kNotReady.
ZelGCDescriptor ImageOf(IZelMMGC* source) {
    ZelGCDescriptor image;
    if (source != nullptr) (void)source->GetDescriptor(&image);
    return image;
}

ZelGCDescriptor ImageOf(const ZelBitmapInfo* info, const void* bits) {
    return {.kind = ZelGCDescriptor::kDib, .object = info, .bits = bits};
}

ZelError MakeMask(IZelHostCallback& host, const ZelGCDescriptor& image, MaskKind kind, IZelMMGC** out) try {
    *out = nullptr;
    if (image.kind == ZelGCDescriptor::kDib ? image.object == nullptr || image.bits == nullptr
                                            : image.dc == nullptr)
        return ZelError::kNotReady;
    const std::optional<DibView> pixels = PixelsOf(image);
    if (!pixels) return ZelError::kNoMemory;
    std::optional<Surface> mask = kind == MaskKind::kBorderWhite ? MakeTransparentMask(*pixels, kWhite)
                                                                 : MakeTransparentMask2(*pixels, kWhite);
    // No mask is not an error here: the caller gets kOk and a null context, and must test for it.
    if (!mask) return ZelError::kOk;
    // The mask functions mark visible pixels with 1 and hidden ones with 0. Inverting makes the
    // hidden white pixels white; kAllWhiteAsBlack keeps them black.
    if (kind != MaskKind::kAllWhiteAsBlack) Canvas(*mask).InvertRect(mask->bounds());
    return CreateBitmapContext(host, std::move(*mask), out);
} catch (const std::bad_alloc&) {
    return ZelError::kNoMemory;
}

}  // namespace

ZelError HostMask::MaskFromGC(IZelMMGC* source, IZelMMGC** out, int32_t) {
    return MakeMask(host(), ImageOf(source), MaskKind::kBorderWhite, out);
}

ZelError HostMask::MaskFromDib(const ZelBitmapInfo* info, const void* bits, IZelMMGC** out, int32_t) {
    return MakeMask(host(), ImageOf(info, bits), MaskKind::kBorderWhite, out);
}

ZelError HostMask::Mask2FromGC(IZelMMGC* source, IZelMMGC** out, int32_t flag) {
    return MakeMask(host(), ImageOf(source), SecondKind(flag), out);
}

ZelError HostMask::Mask2FromDib(const ZelBitmapInfo* info, const void* bits, IZelMMGC** out, int32_t flag) {
    return MakeMask(host(), ImageOf(info, bits), SecondKind(flag), out);
}

}  // namespace player
