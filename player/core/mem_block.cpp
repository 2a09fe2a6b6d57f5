/*
 * Creates, grows, copies and compares byte blocks. Whatever is allocated, duplicated or resized
 * here keeps at least one byte, so an empty block stays distinct from no block. MemAppendBytes
 * only checks a limit and leaves the work to MemAppendBytesHuge.
 */
#include "player/core/mem_block.h"

#include <algorithm>

#include "platform/system/heap.h"

namespace player {

namespace {

constexpr int32_t kNoCeiling = 0x3FFFFFFF;

Bytes CopyOf(std::span<const uint8_t> source) { return {source.begin(), source.end()}; }

int Order(size_t a, size_t b) { return a < b ? -1 : a > b; }

}  // namespace

int32_t MemCeiling = kNoCeiling;

void MemCeilingInit() { MemCeiling = kNoCeiling; }

// A block holds at least one byte, whatever was asked for.
MemBlockPtr MemAlloc(size_t size) { return MemBlockPtr(Bytes(std::max<size_t>(size, 1))); }

MemBlockPtr MemDuplicate(std::span<const uint8_t> source) {
    return source.empty() ? MemAlloc(0) : MemBlockPtr(CopyOf(source));
}

MemBlockPtr MemClone(const MemBlockPtr& block) { return block ? MemDuplicate(block.span()) : MemBlockPtr(); }

// A refused size leaves the block as it was.
bool MemResize(MemBlockPtr& block, size_t size) {
    if (!block || size > kMemResizeLimit) return false;
    block.bytes().resize(std::max<size_t>(size, 1));
    return true;
}

// The sum must stay below the limit: 65000 bytes in use take 535 more, but not 536.
bool MemAppendBytes(MemBlockPtr& block, std::span<const uint8_t> source, size_t bytesInUse) {
    if (bytesInUse + source.size() >= kMemAppendLimit) return false;
    return MemAppendBytesHuge(block, source, bytesInUse);
}

bool MemAppendBytesHuge(MemBlockPtr& block, std::span<const uint8_t> source, size_t bytesInUse) {
    if (!block) return false;
    Bytes added = CopyOf(source);  // the source may lie in the block, which moves when it grows
    Bytes& bytes = block.bytes();
    // Cuts off whatever lies behind the bytes in use, so 10 bytes with 4 in use and 3 added end as
    // 7.
    bytes.resize(bytesInUse);
    bytes.insert(bytes.end(), added.begin(), added.end());
    if (bytes.empty()) bytes.resize(1);
    return true;
}

// The count is cut to the shorter span, so a mere prefix compares as equal. Bytes are subtracted
// as ints: 1 against 255 gives -254.
int MemCompare(std::span<const uint8_t> a, std::span<const uint8_t> b, size_t count) {
    count = std::min({count, a.size(), b.size()});
    auto [inA, inB] = std::mismatch(a.begin(), a.begin() + static_cast<std::ptrdiff_t>(count), b.begin());
    return inA == a.begin() + static_cast<std::ptrdiff_t>(count) ? 0 : *inA - *inB;
}

int MemCompareBlocks(const MemBlockPtr& a, const MemBlockPtr& b) {
    if (!a || !b) return Order(a ? 1 : 0, b ? 1 : 0);
    int order = MemCompare(a.span(), b.span(), std::min(a.size(), b.size()));
    return order != 0 ? order : Order(a.size(), b.size());
}

int32_t MemFreeSpace() {
    return static_cast<int32_t>(std::clamp<int64_t>(platform::FreeMemory(), 0, INT32_MAX));
}

}  // namespace player
