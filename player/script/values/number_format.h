// Numbers as text, after a 32-bit format that text styles carry:
//
//     0x0000001F  decimals, when 0x0800 is set (else none)      0x00000800  decimals are given
//     0x00000080  keep zeros at their end
//     0x00000300  decimal sign: 0 that of the settings, 0x0200 a comma, else a point
//     0x00003000  thousands separator: 0 that of the settings, 0x1000 a point, else a comma
//     0x00008000  write the thousands separator
//     0x00600000  either bit: zeros in front, up to (0x001F0000 part) + 1 digits
//
// At most 15 digits are shown. Infinite numbers and those of more than about 90 digits are "#".
#pragma once

#include <cstdint>
#include <string>

namespace player {

constexpr uint32_t kIntegerFormat = 0;
constexpr uint32_t kRealFormat = 0x080B;

std::string FormatNumber(double number, uint32_t format);
std::string FormatNumberInt(int32_t number, uint32_t format);

}  // namespace player
