#include "player/host/services/utility_services.h"

#include "player/display/drawing/piece_palette.h"

namespace player {

ZelError HostNewGraphicsContext(IZelHostCallback& host, const ZelGCDescriptor& descriptor, IZelMMGC** out) {
    *out = nullptr;
    if (descriptor.kind < ZelGCDescriptor::kWindow || descriptor.kind > ZelGCDescriptor::kBitmap)
        return ZelError::kBadArgument;
    ZelRef<IZelMMGC> context;
    ZelError error = host.CreateInstance(kZelGraphicsContext, IZelMMGC::kId, context.OutAny());
    if (error == ZelError::kOk) error = context->SetDescriptor(descriptor);
    if (error == ZelError::kOk) *out = context.Detach();
    return error;
}

ZelError HostNearestPaletteIndex(const uint8_t* rgb, uint8_t& index) {
    const Palette* const palette = GetPiecePalette();
    if (palette == nullptr) return ZelError::kWrongState;
    index = static_cast<uint8_t>(
        palette->NearestIndex(static_cast<platform::Color>(rgb[0] | rgb[1] << 8 | rgb[2] << 16)));
    return ZelError::kOk;
}

ZelError HostGetPaletteColor(int16_t index, uint8_t* rgb) {
    const Palette* const palette = GetPiecePalette();
    if (palette == nullptr) return ZelError::kWrongState;
    const platform::Color color = palette->ColorAt(static_cast<uint8_t>(index));
    for (int i = 0; i < 3; ++i) rgb[i] = static_cast<uint8_t>(color >> 8 * i);
    return ZelError::kOk;
}

}  // namespace player
