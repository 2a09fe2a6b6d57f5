// The checksum that marks which run state a records file belongs to.
#pragma once

#include <cstdint>
#include <span>

#include "player/core/bytes.h"

namespace player {

// Adds up 32-bit words; the last 1 to 4 bytes are never part of it. The length counts with 16 bits and is
// mixed into each sum.
inline uint32_t SumLongs(std::span<const uint8_t> data) {
    uint16_t left = static_cast<uint16_t>(data.size());
    uint32_t sum = left;
    for (const uint8_t* at = data.data(); left > 4; at += 4, left = static_cast<uint16_t>(left - 4)) {
        sum = (sum + LoadU32(at)) | left;
    }
    return sum;
}

}  // namespace player
