// How numbers, dates and times are written where the user lives, by the locale of the desktop and under the names that
// WIN.INI has for them. A rehearsal has none, so that it runs alike everywhere.
#pragma once

#include <string>
#include <string_view>

namespace platform {

// For programs, at their start, when the code page is chosen.
void TakeDesktopFormats();

std::string DesktopFormat(std::string_view key, std::string_view defaultValue);

}  // namespace platform
