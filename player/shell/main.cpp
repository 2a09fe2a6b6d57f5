// q6play [PIECE]: starts the machine and the player on it.
#include <filesystem>
#include <string>

#include "platform/desktops/machine.h"
#include "platform/system/codepage.h"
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
    return platform::AnsiFromUtf8(line);
}

}  // namespace

int main(int count, char** arguments) {
    platform::Machine machine(platform::OptionsFromEnvironment());
    return player::RunPlayer(CommandLine(count, arguments));
}
