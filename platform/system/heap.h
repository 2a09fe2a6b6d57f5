// How the process's memory allocator behaves.
#pragma once

#include <cstdint>

namespace platform {

// Scripts and pictures make and drop large blocks in loops. Memory that goes back to the system each time would have
// to be fetched again page by page, which takes longer than filling it. Once, at start-up.
void KeepFreedMemory();

int64_t FreeMemory();  // bytes that the machine has left

}  // namespace platform
