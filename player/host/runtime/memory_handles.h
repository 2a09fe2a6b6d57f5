// The memory handles that plug-ins get: small numbers from 1 on. A freed number comes back after all other
// free ones. Entries never move, since plug-ins keep pointers to them.
#pragma once

#include <cstdint>
#include <deque>

#include "zel/allocator.h"

namespace player {

class MemoryHandles {
 public:
    static constexpr size_t kMost = 8160;

    MemoryHandles() = default;
    MemoryHandles(const MemoryHandles&) = delete;
    MemoryHandles& operator=(const MemoryHandles&) = delete;
    ~MemoryHandles();

    int32_t New(int32_t size);             // zeroed; 0 when there is no memory or no number
    ZelHandleEntry* Find(int32_t handle);  // null for a free number
    void* Detach(int32_t handle);          // frees the number; the caller frees the block
    bool Resize(int32_t handle, int32_t size);

 private:
    std::deque<ZelHandleEntry> entries_;
    std::deque<int32_t> freeNumbers_;
};

}  // namespace player
