// Texts inside the player are bytes of code page 1252; UTF-8 exists only where the machine's own names and
// texts are met. Case and order come from fixed tables, never from the locale of the process.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

std::string Utf8FromAnsi(std::string_view ansi);
// A character that the code page lacks becomes '?'.
std::string AnsiFromUtf8(std::string_view utf8);

// The character's number outside the code page.
char32_t UnicodeFromAnsi(uint8_t character);

uint8_t AnsiUpper(uint8_t character);
uint8_t AnsiLower(uint8_t character);
bool IsAnsiAlpha(uint8_t character);
std::string AnsiUpper(std::string_view text);
std::string AnsiLower(std::string_view text);

// Word order: letters beside their accented forms, small before capital when all else is equal. Negative, 0
// or positive.
int CompareAnsi(std::string_view a, std::string_view b);
int CompareAnsiNoCase(std::string_view a, std::string_view b);

}  // namespace platform
