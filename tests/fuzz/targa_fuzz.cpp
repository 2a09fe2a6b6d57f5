// Reads any bytes as a Targa file: nothing may crash or hang, and every row is whole.
#include "modlets/image/targa/targa_decoder.h"
#include "tests/fuzz/row_checker.h"
#include "tests/modlets/text_stream.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    TextStream stream({data, data + size});
    RowChecker receptor(size);
    (void)ProbeTarga(stream);
    (void)stream.SetPosition(0);
    (void)DeliverTarga(stream, receptor);
    return 0;
}
