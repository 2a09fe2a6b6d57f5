// Graphics contexts (IZelMMGC in zel/graphics.h): how a canvas or a bitmap in memory reaches a plug-in, and the masks
// that plug-ins have made of them.
#pragma once

#include <optional>

#include "platform/drawing/canvas.h"
#include "zel/graphics.h"
#include "zel/modlet.h"

namespace player {

// A locked context that draws on the caller's canvas, for as long as this lives. A plug-in that keeps the context
// longer finds it empty. `window` is the one that the canvas draws in, kNoWindow for a canvas in memory.
class LentContext {
 public:
    explicit LentContext(platform::Canvas& canvas, platform::WindowId window = platform::kNoWindow);
    LentContext(const LentContext&) = delete;
    LentContext& operator=(const LentContext&) = delete;
    ~LentContext();

    IZelMMGC* get() const { return context_.get(); }  // null when it could not be made

 private:
    ZelRef<IZelMMGC> context_;
};

// The same with a reference for the caller, who keeps the canvas until the last one has gone.
ZelError CreateGraphicsContext(platform::Canvas& canvas, platform::WindowId window, IZelMMGC** out);

// Locked contexts that own what they draw on.
ZelError CreateWindowContext(IZelHostCallback& host, platform::Canvas canvas, platform::WindowId window,
                             IZelMMGC** out);
ZelError CreateBitmapContext(IZelHostCallback& host, platform::Surface bitmap, IZelMMGC** out);

// The pixels of a context's bitmap, of either kind; nothing for a window or a bitmap that cannot be read.
std::optional<platform::DibView> PixelsOf(const ZelGCDescriptor& descriptor);

}  // namespace player
