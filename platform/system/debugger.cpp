/*
 * Raises SIGTRAP if the TracerPid line in /proc/self/status has a digit other than 0; without that
 * line nothing happens.
 */
#include "platform/system/debugger.h"

#include <csignal>
#include <fstream>
#include <string>

namespace platform {

void BreakIntoDebugger() {
    std::ifstream status("/proc/self/status");
    std::string line;
    while (std::getline(status, line)) {
        if (!line.starts_with("TracerPid:")) continue;
        if (line.find_first_of("123456789") != std::string::npos) std::raise(SIGTRAP);
        return;
    }
}

}  // namespace platform
