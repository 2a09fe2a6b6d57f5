// The whole small machine, started and stopped in one place. Everything else in this room is free functions
// that work on the one running machine. Tests start one with an idle desktop and drives of their own.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/system/paths.h"
#include "platform/windows/desktop.h"

namespace platform {

struct MachineOptions {
    Size screen = {640, 480};
    bool screenIsSet = false;                    // by the user: it never changes
    std::string screenDepth;                     // set by the user, as ChooseScreenDepth takes it
    std::string userFolder;                      // host folder that becomes drive C:
    std::vector<std::pair<char, Drive>> drives;  // more of them
    // Shows the screen; the idle desktop when null.
    std::unique_ptr<Desktop> desktop;
};

// What the environment asks for: Q6_SCREEN=WIDTHxHEIGHT or WIDTHxHEIGHTx8, Q6_HOME=FOLDER (drive C:),
// Q6_REHEARSAL=STEPS, Q6_DRIVES=D=/folder:A=/other,removable (more drives).
MachineOptions OptionsFromEnvironment();
std::string UserFolder();  // that one of the options alone

// A size that the user has set, "800x600". The environment's holds over it; other texts are ignored.
void SetScreenSize(std::string_view setting);
// Bits a pixel that the user has set: "8" for a screen of 256 colours. The environment's hold over them. True colour
// is the answer to everything else; false when that is not what was asked for.
bool ChooseScreenDepth(std::string_view setting);
// Makes the screen at least so large, unless a size is set.
void GrowScreen(Size size);

// The code page that is asked for, "932"; without one it stays 1252. The environment's Q6_CODE_PAGE holds over it. The
// wish when it is for one that is not known, else an empty text. Comes before all texts from outside.
std::string ChooseCodePage(std::string_view setting = {});

class Machine {
 public:
    explicit Machine(MachineOptions options);
    ~Machine();
    Machine(const Machine&) = delete;
    Machine& operator=(const Machine&) = delete;
};

}  // namespace platform
