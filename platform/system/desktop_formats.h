// What the desktop says of the user: the language, and how numbers, dates and times are written, under the names that
// WIN.INI has for them. A rehearsal has none of it, so that it runs alike everywhere.
#pragma once

#include <string>
#include <string_view>

namespace platform {

// The code page of the desktop's language, as the settings name it; empty for the usual one, and in a rehearsal.
std::string DesktopCodePage();

// For programs, at their start, when the code page is chosen.
void TakeDesktopFormats();

std::string DesktopFormat(std::string_view key, std::string_view defaultValue);

}  // namespace platform
