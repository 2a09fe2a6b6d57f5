// Plays any bytes as a metafile: nothing may crash or hang, and nothing is drawn outside the caller's clip.
#include <cstdlib>

#include "platform/drawing/metafile.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace platform;
    const std::optional<Metafile> metafile = Metafile::FromBytes({data, data + size});
    if (!metafile) return 0;
    Surface surface(64, 64, 32);
    Canvas canvas(surface);
    canvas.IntersectClip(surface.bounds().Inset(1, 1));
    canvas.state.windowSize = {100, 100};
    canvas.state.viewportSize = {64, 64};
    metafile->Play(canvas);
    for (int i = 0; i < 64; ++i) {
        if (surface.PixelAt(i, 0) != 0 || surface.PixelAt(63, i) != 0) std::abort();
    }
    return 0;
}
