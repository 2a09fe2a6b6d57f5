/*
 * Has malloc keep freed blocks, up to 64 MiB at the heap's top, and asks sysconf for free memory.
 */
#include "platform/system/heap.h"

#include <malloc.h>
#include <unistd.h>

namespace platform {

void KeepFreedMemory() {
    constexpr int kKeptBytes = 64 << 20;
    mallopt(M_TRIM_THRESHOLD, kKeptBytes);
    mallopt(M_MMAP_THRESHOLD, kKeptBytes / 2);
}

int64_t FreeMemory() { return int64_t{sysconf(_SC_AVPHYS_PAGES)} * sysconf(_SC_PAGESIZE); }

}  // namespace platform
