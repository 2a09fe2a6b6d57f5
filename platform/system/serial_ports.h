// The serial ports COM1 to COM4, which the player only looks for: drivers open them by themselves. They are the devices
// that the environment's Q6_PORTS names, divided by ":", else /dev/ttyS0 to /dev/ttyS3.
#pragma once

namespace platform {

constexpr int kSerialPorts = 4;

enum class PortState { kMissing, kFree, kInUse };
PortState ProbeSerialPort(int number);  // from 1; it is opened and closed again

}  // namespace platform
