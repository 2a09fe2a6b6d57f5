// Reads any bytes as a GIF file: nothing may crash or hang, and every row is whole.
#include "modlets/image/gif/gif_decoder.h"
#include "tests/fuzz/row_checker.h"
#include "tests/modlets/text_stream.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    TextStream stream({data, data + size});
    RowChecker receptor(size);
    GifDecoder decoder(stream);
    if (decoder.ReadScreen() != ZelError::kOk) return 0;
    for (int i = 0; i < 8 && decoder.FindImage() == ZelError::kOk; ++i) (void)decoder.Deliver(receptor);
    return 0;
}
