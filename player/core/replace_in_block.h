// Replacing a run of bytes in a block by one of another length.
// Nothing in the player uses this.
#pragma once

#include <algorithm>
#include <optional>

#include "player/core/mem_block.h"

namespace player {

// The block's size changes by the difference of the lengths, but of what follows the run only the bytes before
// `endLimit` move. Gives the end of the new run; nothing when the block cannot have that size or the offset lies
// beyond the bytes in use.
inline std::optional<size_t> ReplaceInBlock(MemBlockPtr& block, size_t offset, size_t oldLength,
                                            const Bytes& run, size_t endLimit = kMemResizeLimit) {
    const size_t end = std::min(block.size(), endLimit);
    if (offset > end) return std::nullopt;
    oldLength = std::min(oldLength, end - offset);
    Bytes following(block.data() + offset + oldLength, block.data() + end);
    if (!MemResize(block, block.size() - oldLength + run.size())) return std::nullopt;
    std::ranges::copy(following, std::ranges::copy(run, block.data() + offset).out);
    return offset + run.size();
}

}  // namespace player
