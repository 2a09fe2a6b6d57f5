// The code pages whose characters take one or two bytes. Their tables come from the system's converter when a code page
// is first chosen.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace platform {

constexpr uint8_t kFirstTrailByte = 0x40;

struct WideCodePage {
    uint8_t charSet = 0;
    std::array<bool, 256> leads = {};  // by byte
    std::vector<char16_t> unicode;     // by character; 0 where the code page has none
    std::vector<uint16_t> characters;  // the other way round
};

const WideCodePage* FindWideCodePage(int number);  // null when there is none, or no converter for it

}  // namespace platform
