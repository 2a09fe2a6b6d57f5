/*
 * Hands out zeroed blocks, each behind a header that records its rounded size. Alloc takes a small
 * block from the free list of its size or has NewSmall cut one from the current chunk; larger ones
 * come from calloc. Free reads the size back from the header to choose the same way, so it may
 * only be given what Alloc returned. Lists, chunk and count change without a lock, so calls must
 * not overlap.
 */
#include "player/host/runtime/allocator.h"

#include <sanitizer/asan_interface.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <new>
#include <type_traits>

namespace player {
namespace {

// What a freed block answers to any operation, as many as the longest interface has.
template <int count>
struct DeadObject : DeadObject<count - 1> {
    using DeadObject<count - 1>::Operation;
    // Each level adds one slot to the table of virtual functions, behind those of the level below;
    // levels 0 to 44 make 45 slots after those of IUnknown.
    virtual ZelError Operation(std::integral_constant<int, count>) { return ZelError::kDeadObject; }

 protected:
    ~DeadObject() = default;
};
template <>
struct DeadObject<0> : IUnknown {
    ZelError QueryInterface(const ZelID&, void**) override { return ZelError::kDeadObject; }
    uint32_t AddRef() override { return static_cast<uint32_t>(ZelError::kDeadObject); }
    uint32_t Release() override { return static_cast<uint32_t>(ZelError::kDeadObject); }
    virtual ZelError Operation(std::integral_constant<int, 0>) { return ZelError::kDeadObject; }

 protected:
    ~DeadObject() = default;
};
struct DeadBlock final : DeadObject<44> {};

}  // namespace

// Under the address sanitizer only blocks in use may be touched, and the first word of freed ones. Headers are
// opened for a moment; they also guard the end of the block before them.
HostAllocator::Header HostAllocator::Load(const Header* header) {
    ASAN_UNPOISON_MEMORY_REGION(header, sizeof(Header));
    const Header copy = *header;
    ASAN_POISON_MEMORY_REGION(header, sizeof(Header));
    return copy;
}

HostAllocator::Header* HostAllocator::Store(void* place, Header header) {
    ASAN_UNPOISON_MEMORY_REGION(place, sizeof(Header));
    Header* const stored = new (place) Header(header);
    ASAN_POISON_MEMORY_REGION(place, sizeof(Header));
    return stored;
}

void* HostAllocator::Alloc(int32_t size) {
    if (size < 0 || size > std::numeric_limits<int32_t>::max() - kStep) return nullptr;
    // The limit above keeps this sum from overflowing. A size of 0 gives 16, 20 gives 32, and 2048
    // stays as it is.
    const int32_t rounded = std::max(size + kStep - 1, kStep) / kStep * kStep;
    Header* header = nullptr;
    if (rounded > kLargestSmall) {
        void* const memory = std::calloc(1, sizeof(Header) + static_cast<size_t>(rounded));
        if (memory == nullptr) return nullptr;
        header = Store(memory, {nullptr, rounded});
    } else {
        header = free_[static_cast<size_t>(rounded / kStep)];
        if (header != nullptr) {
            free_[static_cast<size_t>(rounded / kStep)] = Load(header).next;
        } else {
            header = NewSmall(rounded);
        }
        ASAN_UNPOISON_MEMORY_REGION(header + 1, rounded);
        // A reused block holds old bytes and a fresh piece of a chunk undefined ones; calloc has
        // already cleared the larger blocks.
        std::memset(static_cast<void*>(header + 1), 0, static_cast<size_t>(rounded));
    }
    ++blocksInUse_;
    return header + 1;
}

HostAllocator::Header* HostAllocator::NewSmall(int32_t size) {
    const size_t needed = sizeof(Header) + static_cast<size_t>(size);
    // What is left of the old chunk is given up. The largest small block takes 2064 bytes with its
    // header, so a new chunk has room for it.
    if (chunkLeft_ < needed) {
        chunks_.push_back(std::make_unique_for_overwrite<std::byte[]>(kChunk));
        ASAN_POISON_MEMORY_REGION(chunks_.back().get(), kChunk);
        chunkLeft_ = kChunk;
    }
    std::byte* const place = chunks_.back().get() + (kChunk - chunkLeft_);
    chunkLeft_ -= needed;
    return Store(place, {nullptr, size});
}

void HostAllocator::Free(void* block) {
    if (block == nullptr) return;
    Header* const header = static_cast<Header*>(block) - 1;
    const int32_t size = Load(header).size;
    --blocksInUse_;
    if (size > kLargestSmall) {
        std::free(header);
        return;
    }
    Header*& first = free_[static_cast<size_t>(size / kStep)];
    first = Store(header, {first, size});
    static_assert(sizeof(DeadBlock) <= kStep);
    // Goes over the first word of the block, where an object has its table pointer; the header in
    // front, with the list link, stays intact.
    new (block) DeadBlock;
    ASAN_POISON_MEMORY_REGION(static_cast<std::byte*>(block) + sizeof(DeadBlock), size - sizeof(DeadBlock));
}

int32_t HostAllocator::SizeOf(const void* block) { return Load(static_cast<const Header*>(block) - 1).size; }

}  // namespace player
