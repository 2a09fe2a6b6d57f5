// What the player and the machine call themselves, as scripts and logs show it.
#pragma once

#include <string>

namespace player {

std::string GetVersionText();     // "6.0 (16-bit)"
std::string SystemDescription();  // the line of the error log that names the machine

// One fixed machine: pieces ask for it to choose between looks and files.
struct OsRecord {
    bool isWindows3 = true;
    bool isWindows95 = false;
    bool isWindows98 = false;
    bool isWindowsNT = false;
    int major = 3;
    int minor = 10;
    std::string text;
};
const OsRecord& GetOsRecord();
constexpr bool IsNewShell() { return false; }  // windows look the old way

}  // namespace player
