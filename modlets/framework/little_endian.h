// Numbers as files store them, lowest byte first. The caller knows that the bytes are there.
#pragma once

#include <cstdint>

constexpr uint16_t Little16(const uint8_t* bytes) { return static_cast<uint16_t>(bytes[0] | bytes[1] << 8); }
constexpr uint32_t Little32(const uint8_t* bytes) {
    return Little16(bytes) | uint32_t{Little16(bytes + 2)} << 16;
}
