#include "platform/desktops/machine.h"

#include <charconv>
#include <cstdlib>
#include <filesystem>
#include <string_view>

#include "platform/system/clock.h"
#include "platform/windows/cursors.h"
#include "platform/controls/dialogs.h"
#include "platform/windows/input.h"
#include "platform/system/paths.h"
#include "platform/windows/queue.h"
#include "platform/desktops/rehearsal.h"
#include "platform/windows/screen.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

constexpr Size kSmallestScreen = {320, 200};
constexpr Size kLargestScreen = {4096, 4096};

std::string Environment(const char* name) {
    const char* value = std::getenv(name);
    return value != nullptr ? value : "";
}

// "640x480"; the usual size when the text says nothing sensible.
Size ParseScreenSize(std::string_view text, Size usual) {
    size_t cross = text.find('x');
    if (cross == std::string_view::npos) return usual;
    Size size;
    std::from_chars(text.data(), text.data() + cross, size.width);
    std::from_chars(text.data() + cross + 1, text.data() + text.size(), size.height);
    bool fits = size.width >= kSmallestScreen.width && size.height >= kSmallestScreen.height &&
                size.width <= kLargestScreen.width && size.height <= kLargestScreen.height;
    return fits ? size : usual;
}

// "D=/folder:E=/other"
std::vector<std::pair<char, std::string>> ParseDrives(std::string_view text) {
    std::vector<std::pair<char, std::string>> drives;
    while (!text.empty()) {
        std::string_view entry = text.substr(0, text.find(':'));
        text.remove_prefix(std::min(entry.size() + 1, text.size()));
        if (entry.size() > 2 && entry[1] == '=') drives.emplace_back(entry[0], entry.substr(2));
    }
    return drives;
}

std::string UserFolder() {
    std::string folder = Environment("Q6_HOME");
    if (!folder.empty()) return std::filesystem::absolute(folder).string();
    std::string data = Environment("XDG_DATA_HOME");
    if (data.empty() || data[0] != '/') data = Environment("HOME") + "/.local/share";
    return data + "/q6play";
}

}  // namespace

MachineOptions OptionsFromEnvironment() {
    MachineOptions options;
    options.screen = ParseScreenSize(Environment("Q6_SCREEN"), options.screen);
    options.userFolder = UserFolder();
    options.drives = ParseDrives(Environment("Q6_DRIVES"));
    std::string steps = Environment("Q6_REHEARSAL");
    options.desktop = steps.empty() ? MakeSdlDesktop(options.screen) : MakeRehearsal(steps);
    return options;
}

Machine::Machine(MachineOptions options) {
    StartDrives(options.userFolder);
    for (const auto& [letter, folder] : options.drives) {
        Drive drive;
        drive.hostFolder = folder;
        SetDrive(letter, drive);
    }
    StartWindows();
    StartQueue();
    StartTimers();
    StartScreen(options.screen, options.desktop != nullptr ? std::move(options.desktop) : MakeIdleDesktop());
    StartInput();
    Canvas(ScreenSurface()).FillRect(ScreenSurface().bounds(), GetSysColor(kColorBackground));
    SetCursor(LoadCursor(kCursorArrow));
    RegisterControlClasses();
    SetPresentHook(ShowScreen);
}

Machine::~Machine() {
    SetPresentHook(nullptr);
    DestroyCaret();
    StopWindows();
    StopScreen();
}

}  // namespace platform
