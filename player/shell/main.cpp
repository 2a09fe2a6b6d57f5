// q6play [PIECE]: starts the machine and the player on it.
#include <cstdio>
#include <filesystem>
#include <string>
#include <string_view>

#include "platform/desktops/machine.h"
#include "platform/system/desktop_formats.h"
#include "platform/system/paths.h"
#include "player/shell/life_cycle.h"

namespace {

// All arguments are one file name, which may be a path of this system or one of the player's own ("C:\A.Q6R").
std::string CommandLine(int count, char** arguments) {
    std::string line;
    for (int i = 1; i < count; ++i) {
        if (i > 1) line += ' ';
        line += arguments[i];
    }
    std::error_code error;
    if (!line.empty() && std::filesystem::exists(line, error)) {
        std::string path = platform::PlayerPath(std::filesystem::absolute(line, error).string());
        if (!path.empty()) return path;
    }
    return platform::PathFromUtf8(line);
}

constexpr const char* kUsage =
    "Usage: q6play [PIECE]\n\n"
    "Plays a packaged piece (*.q6r) or an old program that has one inside (*.exe); without one it asks\n"
    "for a file. Ctrl+Q ends the piece.\n"
    "README.md names the settings and the variables.\n";

}  // namespace

int main(int count, char** arguments) {
    const std::string_view first = count > 1 ? arguments[1] : "";
    if (first == "--help" || first == "-h") {
        std::fputs(kUsage, stdout);
        return 0;
    }
    platform::Machine machine(platform::OptionsFromEnvironment());
    player::ReadCodePage();
    platform::TakeDesktopFormats();
    return player::RunPlayer(CommandLine(count, arguments));
}
