// Settings files: sections in brackets, then `key=value` lines. Section and key are found in any letter case;
// blanks around a value and one pair of quotes are taken off. Writing keeps every other line as it is and
// replaces the file in one step. A file that is UTF-8 throughout is read and written so, any other in the machine's
// code page.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/system/files.h"

namespace platform {

std::string ReadProfile(std::string_view file, std::string_view section, std::string_view key,
                        std::string_view defaultValue);
// A value that names folders or files, with ';' between them. They may be paths of this system, and their names may
// have letters that the code page lacks. Empty without it.
std::string ReadProfilePaths(std::string_view file, std::string_view section, std::string_view key);
int ReadProfileInt(std::string_view file, std::string_view section, std::string_view key, int defaultValue);
FileError WriteProfile(std::string_view file, std::string_view section, std::string_view key,
                       std::string_view value);

// WIN.INI in the Windows folder. What it leaves open of [intl] is the desktop's, everything else its default.
std::string ReadWinIni(std::string_view section, std::string_view key, std::string_view defaultValue);

}  // namespace platform
