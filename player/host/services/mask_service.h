// The host's mask maker (IZelHostMask in zel/graphics.h).
#pragma once

#include "zel/graphics.h"
#include "zel/implement.h"

namespace player {

// Makes masks from the picture of a graphics context or from a DIB's header and bits. It keeps no
// data between calls, and `flag` has an effect in the two Mask2 methods only.
class HostMask final : public ZelInterface<HostMask, IZelHostMask, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError MaskFromGC(IZelMMGC* source, IZelMMGC** out, int32_t flag) override;
    ZelError MaskFromDib(const ZelBitmapInfo* info, const void* bits, IZelMMGC** out, int32_t flag) override;
    ZelError Mask2FromGC(IZelMMGC* source, IZelMMGC** out, int32_t flag) override;
    ZelError Mask2FromDib(const ZelBitmapInfo* info, const void* bits, IZelMMGC** out, int32_t flag) override;
};

}  // namespace player
