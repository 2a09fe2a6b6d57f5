// Drawing and hit-testing pictures with inks. A mask is a graphics context of the host's that is white where a
// picture lets through what lies below. Whatever is white in a picture is no hit.
#pragma once

#include "zel/implement.h"
#include "zel/viewers.h"

// Draws pictures, makes masks for them and tests them for hits, for three kinds of source: a
// native image, a graphics context, and a DIB given as info and bits. It adds no data of its own
// (ZelNoData), so what a call works on comes in through its arguments, and a mask got from a
// GetMask method goes back in by hand with the next Draw call. In sembrix.cpp it is joined with
// ViewerServices and SoundServices into one class, where ViewerServices::GetImageInterface leads
// to it.
class ImageServices final : public ZelInterface<ImageServices, IZelImageServices, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError DrawNativeImage(IZelNativeImage* image, IZelMMGC* destination, IZelMMGC* mask,
                             const ZelRect& from, const ZelRect& to, ZelInk ink,
                             const ZelMMColorSpec* foreground, const ZelMMColorSpec* background) override;
    ZelError DrawGC(IZelMMGC* source, IZelMMGC* destination, IZelMMGC* mask, const ZelRect& from,
                    const ZelRect& to, ZelInk ink, const ZelMMColorSpec* foreground,
                    const ZelMMColorSpec* background) override;
    ZelError GetMaskGCFromNativeImage(IZelNativeImage* image, IZelMMGC** mask, ZelInk ink) override;
    ZelError GetMaskGCFromGC(IZelMMGC* context, IZelMMGC** mask, ZelInk ink) override;
    // The only hit test that takes an ink; the ones for a context and a DIB have just the picture
    // and the rectangle to go by. The answer comes out through hit, because the return value is
    // taken by the error.
    ZelError HitTestNativeImage(IZelNativeImage* image, const ZelRect& rect, ZelInk ink,
                                int32_t* hit) override;
    ZelError HitTestGC(IZelMMGC* context, const ZelRect& rect, int32_t* hit) override;
    int32_t IsFullyOpaque(IZelMMGC* mask, ZelInk ink) override;
    ZelError DrawDIB(const ZelBitmapInfo* info, const void* bits, IZelMMGC* destination, IZelMMGC* mask,
                     const ZelRect& from, const ZelRect& to, ZelInk ink, const ZelMMColorSpec* foreground,
                     const ZelMMColorSpec* background) override;
    ZelError GetMaskGCFromDIB(const ZelBitmapInfo* info, const void* bits, IZelMMGC** mask,
                              ZelInk ink) override;
    ZelError HitTestDIB(const ZelBitmapInfo* info, const void* bits, const ZelRect& rect,
                        int32_t* hit) override;
    void MapRect(ZelRect* rect, const ZelRect& from, const ZelRect& to) override;
    int32_t IntersectRect(ZelRect* out, const ZelRect& a, const ZelRect& b) override;
    int32_t DIBNumColors(const ZelBitmapHeader& header) override;
    int32_t DIBPaletteSize(const ZelBitmapHeader& header) override;
    int32_t DIBImageSize(const ZelBitmapHeader& header) override;
    ZelError DrawAntiAliasedText(IZelMMGC* context, int32_t x, int32_t y, const char* text, int32_t length,
                                 ZelFontCallback font, void* argument, int32_t* width, uint32_t style,
                                 uint32_t color) override;
};
