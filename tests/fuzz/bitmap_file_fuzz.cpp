// Reads any bytes as a bitmap file. What is accepted must be whole: the machine takes it and draws it.
#include <cstdlib>

#include "modlets/viewer/dib/bitmap_file.h"
#include "platform/drawing/canvas.h"
#include "tests/modlets/text_stream.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace platform;
    const ZelRef<TextStream> stream(new TextStream({data, data + size}));
    DibImage image;
    if (ReadBitmapFile(*stream, static_cast<int32_t>(size), image) != ZelError::kOk) return 0;
    const std::optional<DibView> dib =
        ParseDib({reinterpret_cast<const uint8_t*>(&image.info), sizeof image.info},
                 {image.bits.get(), image.info.header.imageSize});
    if (!dib) std::abort();
    Surface surface(16, 16, 32);
    Canvas(surface).DrawDib(surface.bounds(), *dib, {0, 0, dib->width, dib->height});
    return 0;
}
