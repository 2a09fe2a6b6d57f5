// MemBlockPtr: an owning block of bytes with an exact size, or no block at all. Records, lists and texts that
// are handed from one module to another travel in it. Limits that callers can see stay: the operations that
// once worked within one 64 KB segment still refuse to pass it, since 16-bit fields hold the lengths.
// Nothing in the player uses this but what stands at the end, about the machine's memory.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "player/core/bytes.h"

namespace player {

class MemBlockPtr {
 public:
    MemBlockPtr() = default;  // no block
    explicit MemBlockPtr(Bytes bytes) : bytes_(std::make_unique<Bytes>(std::move(bytes))) {}

    explicit operator bool() const { return bytes_ != nullptr; }
    uint8_t* data() { return bytes_ ? bytes_->data() : nullptr; }
    const uint8_t* data() const { return bytes_ ? bytes_->data() : nullptr; }
    size_t size() const { return bytes_ ? bytes_->size() : 0; }
    std::span<uint8_t> span() { return {data(), size()}; }
    std::span<const uint8_t> span() const { return {data(), size()}; }
    Bytes& bytes() { return *bytes_; }  // only of a block
    const Bytes& bytes() const { return *bytes_; }
    void Free() { bytes_.reset(); }

 private:
    std::unique_ptr<Bytes> bytes_;
};

constexpr size_t kMemResizeLimit = 65504;  // largest size that MemResize gives
constexpr size_t kMemAppendLimit = 65536;  // MemAppendBytes stays below this

MemBlockPtr MemAlloc(size_t size);  // zeroed
MemBlockPtr MemDuplicate(std::span<const uint8_t> source);
MemBlockPtr MemClone(const MemBlockPtr& block);
bool MemResize(MemBlockPtr& block, size_t size);  // new bytes are zero
bool MemAppendBytes(MemBlockPtr& block, std::span<const uint8_t> source, size_t bytesInUse);
bool MemAppendBytesHuge(MemBlockPtr& block, std::span<const uint8_t> source, size_t bytesInUse);

// 0, or the difference of the first bytes that differ.
int MemCompare(std::span<const uint8_t> a, std::span<const uint8_t> b, size_t count);
// No block orders first; then by bytes; then the shorter one first.
int MemCompareBlocks(const MemBlockPtr& a, const MemBlockPtr& b);

int32_t MemFreeSpace();  // what the machine has left, cut to 31 bits

// Loaded records, pictures and assets stay below this many bytes; a script may move it.
extern int32_t MemCeiling;
void MemCeilingInit();

}  // namespace player
