// The whole small machine, started and stopped in one place. Everything else in this room is free functions
// that work on the one running machine. Tests start one with an idle desktop and drives of their own.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/windows/desktop.h"

namespace platform {

struct MachineOptions {
    Size screen = {640, 480};
    bool screenIsSet = false;                          // by the user: it never changes
    std::string userFolder;                            // host folder that becomes drive C:
    std::vector<std::pair<char, std::string>> drives;  // more of them: letter and host folder
    // Shows the screen; the idle desktop when null.
    std::unique_ptr<Desktop> desktop;
};

// What the environment asks for: Q6_SCREEN=WIDTHxHEIGHT, Q6_HOME=FOLDER (drive C:), Q6_REHEARSAL=STEPS,
// Q6_DRIVES=D=/folder:E=/other (more drives).
MachineOptions OptionsFromEnvironment();
std::string UserFolder();  // that one of the options alone

// A size that the user has set, "800x600". The environment's holds over it; other texts are ignored.
void SetScreenSize(std::string_view setting);
// Makes the screen at least so large, unless a size is set.
void GrowScreen(Size size);

class Machine {
 public:
    explicit Machine(MachineOptions options);
    ~Machine();
    Machine(const Machine&) = delete;
    Machine& operator=(const Machine&) = delete;
};

}  // namespace platform
