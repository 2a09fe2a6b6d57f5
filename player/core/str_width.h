// Full-width and half-width forms of characters on Japanese systems (Shift-JIS). Elsewhere texts stay as they
// are.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace player {

enum WidthFlags : int { kWidthLetters = 1, kWidthDigits = 2, kWidthSymbols = 4, kWidthKatakana = 8 };

// The first character of the text in its other form: a single byte, or the lead byte in the low and the trail
// byte in the high half; as it is when it has none or its kind is not asked for. 0 for an empty text.
uint16_t FullWidthOfChar(std::string_view text, int flags);  // small letters become capitals
uint16_t HalfWidthOfChar(std::string_view text, int flags);

std::string StrCopyFullWidth(std::string_view text, int flags, size_t size = std::string::npos);
std::string StrCopyHalfWidth(std::string_view text, int flags, size_t size = std::string::npos);

}  // namespace player
