// Any bytes as a record file: reading, changing, flushing and reopening it.
#include <cstdlib>

#include "player/store/records/record_file.h"
#include "tests/store/store_converters.h"

using namespace player;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    StartStoreConverters();
    Bytes bytes(data, data + size);
    auto file = RecordFile::Open(std::make_unique<MemoryFile>(bytes), {});
    if (!file) return 0;
    ErrorCode error = ErrorCode::kOk;
    for (uint16_t number : (*file)->numbers()) (*file)->Load(number, error);

    file = RecordFile::Open(std::make_unique<MemoryFile>(bytes), {.writable = true});
    if (!file || (*file)->header().packagedTable) return 0;
    const Bytes kStored(300, 'x');
    if ((*file)->Store(3, 2, kStored) != ErrorCode::kOk || (*file)->Flush() != ErrorCode::kOk) return 0;
    // Whatever else was wrong: what was stored is there, and compacting doesn't lose it.
    if ((*file)->LoadCopy(3, error) != kStored) std::abort();
    if ((*file)->Compact() == ErrorCode::kOk && (*file)->LoadCopy(3, error) != kStored) std::abort();
    return 0;
}
