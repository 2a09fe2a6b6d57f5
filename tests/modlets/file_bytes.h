// The makings of small files.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>

inline std::string Bytes(std::initializer_list<int> values) { return {values.begin(), values.end()}; }

// Lowest byte first: Little(0x0102, 2) gives 02 01. Higher bytes that do not fit `size` are
// dropped, and a size above 4 adds zeros.
inline std::string Little(uint32_t value, int size) {
    std::string bytes;
    for (; size > 0; --size, value >>= 8) bytes += static_cast<char>(value);
    return bytes;
}

inline std::string Repeated(const std::string& bytes, int count) {
    std::string all;
    for (; count > 0; --count) all += bytes;
    return all;
}
