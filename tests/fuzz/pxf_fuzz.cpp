// Reads any bytes as a PXF file: nothing may crash or hang, and every row is whole.
#include "modlets/image/pxf/pxf_decoder.h"
#include "tests/fuzz/row_checker.h"
#include "tests/modlets/text_stream.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    TextStream stream({data, data + size});
    RowChecker receptor(size);
    (void)DeliverPxf(stream, receptor);
    return 0;
}
