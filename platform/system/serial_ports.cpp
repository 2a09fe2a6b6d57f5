/*
 * Finds out whether a serial port exists and is free, by opening its device, testing for a
 * terminal and trying for a lock.
 */
#include "platform/system/serial_ports.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <sstream>
#include <string>

namespace platform {
namespace {

std::string DeviceOfPort(int number) {
    const char* named = std::getenv("Q6_PORTS");
    if (named == nullptr) return "/dev/ttyS" + std::to_string(number - 1);
    std::istringstream devices(named);
    std::string device;
    // Port 2 of "a:b" takes two reads and gives "b"; port 3 runs out and gives an empty name,
    // which open refuses.
    while (number-- > 0) {
        if (!std::getline(devices, device, ':')) return {};
    }
    return device;
}

}  // namespace

PortState ProbeSerialPort(int number) {
    // O_NONBLOCK keeps open from waiting for a carrier, and O_NOCTTY keeps the port from becoming
    // the controlling terminal.
    const int port = open(DeviceOfPort(number).c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (port < 0) return errno == EBUSY ? PortState::kInUse : PortState::kMissing;
    // The system has device files for ports that are not there; those are no terminals.
    const PortState state = isatty(port) == 0                     ? PortState::kMissing
                            : flock(port, LOCK_EX | LOCK_NB) != 0 ? PortState::kInUse
                                                                  : PortState::kFree;
    // Closing also gives up the lock.
    close(port);
    return state;
}

}  // namespace platform
