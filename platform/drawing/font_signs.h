// Faces of signs give their bytes other pictures than letters. These say which character of a free font comes nearest to
// each; 0 where the face has nothing.
#pragma once

#include <cstdint>

namespace platform {

using SignOfByte = char32_t (*)(uint8_t character);

char32_t SymbolSign(uint8_t character);  // Greek letters and mathematics
char32_t WingdingsSign(uint8_t character);
char32_t DingbatsSign(uint8_t character);

}  // namespace platform
