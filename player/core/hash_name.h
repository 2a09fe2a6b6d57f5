// The hash of names: stored indexes and dictionaries depend on it, so it is fixed to the bit. Bytes count as
// signed, whatever the processor's char is.
#pragma once

#include <bit>
#include <cstdint>
#include <string_view>

namespace player {

constexpr uint32_t HashName(std::string_view name) {
    uint32_t hash = 0;
    for (char character : name) {
        hash = std::rotr(hash, 8) ^ static_cast<uint32_t>(static_cast<int8_t>(character));
    }
    return hash;
}

// The same for all spellings in ASCII letters.
constexpr uint32_t HashNameNoCase(std::string_view name) {
    uint32_t hash = 0;
    for (char character : name) {
        if (character >= 'A' && character <= 'Z') character = static_cast<char>(character + 32);
        hash = std::rotr(hash, 8) ^ static_cast<uint32_t>(static_cast<int8_t>(character));
    }
    return hash;
}

}  // namespace player
