// The host allocator, from which all objects of plug-ins and of the player come. Objects are small, live
// briefly and are made by the thousand (a graphics context for each sprite that draws itself), so small
// blocks are kept on lists by size and used again; larger ones come from the system.
//
// A freed small block keeps its contents until it is used again. A destroyed object leaves a table of
// operations there that answer kDeadObject, so a plug-in that calls once too often gets an error and does no
// harm.
#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <vector>

#include "player/host/runtime/plain_object.h"
#include "zel/allocator.h"

namespace player {

class HostAllocator final : public PlainObject<IZelHostAllocator> {
 public:
    void* Alloc(int32_t size) override;
    void Free(void* block) override;

    static int32_t SizeOf(const void* block);  // at least what was asked for
    // Nothing in the player uses this.
    int32_t blocksInUse() const { return blocksInUse_; }  // 0 when nobody forgot a reference

 private:
    struct alignas(16) Header {
        Header* next = nullptr;  // on the list of free blocks
        int32_t size = 0;        // without the header
    };
    static constexpr int32_t kStep = 16;
    static constexpr int32_t kLargestSmall = 2048;
    static constexpr size_t kChunk = 65536;

    static Header Load(const Header* header);
    static Header* Store(void* place, Header header);
    Header* NewSmall(int32_t size);

    std::array<Header*, kLargestSmall / kStep + 1> free_ = {};
    std::vector<std::unique_ptr<std::byte[]>> chunks_;
    size_t chunkLeft_ = 0;
    int32_t blocksInUse_ = 0;
};

}  // namespace player
