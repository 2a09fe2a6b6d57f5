/*
 * Gives out memory blocks under numbers, where handle n is entry n - 1 and 0 means failure. New
 * takes a number from the front of the free list and Detach puts it back at the end, so a released
 * number rests as long as possible before it is used again. A null block marks an entry as free.
 */
#include "player/host/runtime/memory_handles.h"

#include <algorithm>
#include <cstdlib>

namespace player {
namespace {

constexpr size_t kGrowth = 32;

// At least one byte, so that an empty block still has an address and does not look like a free
// entry.
size_t BlockSize(int32_t size) { return static_cast<size_t>(std::max(size, 1)); }

}  // namespace

MemoryHandles::~MemoryHandles() {
    for (const ZelHandleEntry& entry : entries_) std::free(entry.block);
}

int32_t MemoryHandles::New(int32_t size) {
    if (size < 0) return 0;
    if (freeNumbers_.empty()) {
        if (entries_.size() >= kMost) return 0;
        for (size_t i = 0; i < kGrowth; ++i) {
            entries_.push_back({nullptr, 0});
            freeNumbers_.push_back(static_cast<int32_t>(entries_.size()));
        }
    }
    // Done before the number is taken, so a failure leaves the free list unchanged.
    void* const block = std::calloc(1, BlockSize(size));
    if (block == nullptr) return 0;
    const int32_t handle = freeNumbers_.front();
    freeNumbers_.pop_front();
    entries_[static_cast<size_t>(handle) - 1] = {block, size};
    return handle;
}

ZelHandleEntry* MemoryHandles::Find(int32_t handle) {
    if (handle < 1 || static_cast<size_t>(handle) > entries_.size()) return nullptr;
    ZelHandleEntry& entry = entries_[static_cast<size_t>(handle) - 1];
    return entry.block == nullptr ? nullptr : &entry;
}

// The block passes to the caller, who must release it with std::free.
void* MemoryHandles::Detach(int32_t handle) {
    ZelHandleEntry* const entry = Find(handle);
    if (entry == nullptr) return nullptr;
    void* const block = entry->block;
    *entry = {nullptr, 0};
    freeNumbers_.push_back(handle);
    return block;
}

bool MemoryHandles::Resize(int32_t handle, int32_t size) {
    ZelHandleEntry* const entry = Find(handle);
    if (entry == nullptr || size < 0) return false;
    void* const block = std::realloc(entry->block, BlockSize(size));
    // After a failed realloc the old block is still valid, and the entry keeps it with its old
    // size. Bytes gained by growing are not cleared, unlike those from New.
    if (block == nullptr) return false;
    *entry = {block, size};
    return true;
}

}  // namespace player
