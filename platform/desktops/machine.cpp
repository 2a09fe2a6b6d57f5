/*
 * Reads the settings of the environment into options and brings the whole platform up and down in
 * a fixed order. OptionsFromEnvironment also makes the desktop, real or rehearsed, which the
 * Machine then hands to the screen. Two variables outlive the options, the flag for a fixed screen
 * size and the depth from the environment; the Machine fills them in, and SetScreenSize,
 * GrowScreen and ChooseScreenDepth consult them. Those three work on the running screen, so they
 * need a Machine first.
 */
#include "platform/desktops/machine.h"

#include <charconv>
#include <cstdlib>
#include <filesystem>
#include <string_view>

#include "platform/controls/dialogs.h"
#include "platform/desktops/rehearsal.h"
#include "platform/drawing/screen_colors.h"
#include "platform/system/clock.h"
#include "platform/system/codepage.h"
#include "platform/system/heap.h"
#include "platform/system/paths.h"
#include "platform/windows/cursors.h"
#include "platform/windows/input.h"
#include "platform/windows/queue.h"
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

// Once true, SetScreenSize and GrowScreen leave the size alone. It is set from the options or by
// the first valid SetScreenSize.
bool screenIsSet = false;
std::string depthOfEnvironment;

// "640x480"
std::optional<Size> ParseScreenSize(std::string_view text) {
    size_t cross = text.find('x');
    if (cross == std::string_view::npos) return {};
    Size size;
    std::from_chars(text.data(), text.data() + cross, size.width);
    // The number ends at the first character that is no digit, so "640x480x8" gives a height of
    // 480 and DepthIn reads the 8.
    std::from_chars(text.data() + cross + 1, text.data() + text.size(), size.height);
    bool fits = size.width >= kSmallestScreen.width && size.height >= kSmallestScreen.height &&
                size.width <= kLargestScreen.width && size.height <= kLargestScreen.height;
    return fits ? std::optional(size) : std::nullopt;
}

// What "640x480x8" says behind the size.
std::string DepthIn(const std::string& screen) {
    // Without any 'x' the inner find gives npos, and adding 1 wraps to 0; the outer search then
    // finds nothing either and the result is empty.
    const size_t cross = screen.find('x', screen.find('x') + 1);
    return cross != std::string::npos ? screen.substr(cross + 1) : "";
}

// "D=/folder:A=/other,removable"
std::vector<std::pair<char, Drive>> ParseDrives(std::string_view text) {
    constexpr std::string_view kRemovable = ",removable";
    std::vector<std::pair<char, Drive>> drives;
    while (!text.empty()) {
        std::string_view entry = text.substr(0, text.find(':'));
        // Takes the colon away too. The last entry has none, so min keeps the count within the
        // text and the loop ends.
        text.remove_prefix(std::min(entry.size() + 1, text.size()));
        Drive drive;
        if (entry.ends_with(kRemovable)) {
            drive.kind = DriveKind::kRemovable;
            entry.remove_suffix(kRemovable.size());
        }
        // Skips entries that are not a letter, '=' and at least one character of folder; "D="
        // alone is passed over and the rest still count.
        if (entry.size() <= 2 || entry[1] != '=') continue;
        drive.hostFolder = entry.substr(2);
        drives.emplace_back(entry[0], drive);
    }
    return drives;
}

}  // namespace

std::string UserFolder() {
    std::string folder = Environment("Q6_HOME");
    if (!folder.empty()) return std::filesystem::absolute(folder).string();
    std::string data = Environment("XDG_DATA_HOME");
    // A relative XDG_DATA_HOME is ignored like an empty one, whereas a relative Q6_HOME is
    // resolved against the current folder.
    if (data.empty() || data[0] != '/') data = Environment("HOME") + "/.local/share";
    return data + "/q6play";
}

MachineOptions OptionsFromEnvironment() {
    MachineOptions options;
    std::optional<Size> size = ParseScreenSize(Environment("Q6_SCREEN"));
    options.screen = size.value_or(options.screen);
    options.screenIsSet = size.has_value();
    options.screenDepth = DepthIn(Environment("Q6_SCREEN"));
    options.userFolder = UserFolder();
    options.drives = ParseDrives(Environment("Q6_DRIVES"));
    std::string steps = Environment("Q6_REHEARSAL");
    options.desktop = steps.empty() ? MakeSdlDesktop(options.screen) : MakeRehearsal(steps);
    return options;
}

void SetScreenSize(std::string_view setting) {
    std::optional<Size> size = ParseScreenSize(setting);
    // A text that does not parse stops at the first test and leaves the flag alone, so a later
    // valid size still counts. After one valid size, further ones do nothing.
    if (size && !std::exchange(screenIsSet, true)) ResizeScreen(*size);
}

bool ChooseScreenDepth(std::string_view setting) {
    const std::string_view depth = depthOfEnvironment.empty() ? setting : depthOfEnvironment;
    if (depth == std::to_string(kPaletteDepth)) {
        SetScreenDepth(kPaletteDepth);
        // Keeps the size as it is; the call has to follow SetScreenDepth so that it works with the
        // new depth.
        ResizeScreen({ScreenSurface().width(), ScreenSurface().height()});
        return true;
    }
    return depth.empty() || depth == "24" || depth == std::to_string(kTrueColorDepth);
}

void GrowScreen(Size size) {
    const Size now = {ScreenSurface().width(), ScreenSurface().height()};
    // Each side grows by itself: 640x480 asked for 800x400 becomes 800x480. The limit applies to
    // the wish, so the screen does not shrink.
    const Size grown = {std::max(now.width, std::min(size.width, kLargestScreen.width)),
                        std::max(now.height, std::min(size.height, kLargestScreen.height))};
    if (!screenIsSet && grown != now) ResizeScreen(grown);
}

std::string ChooseCodePage(std::string_view setting) {
    std::string wanted = Environment("Q6_CODE_PAGE");
    if (wanted.empty()) wanted = setting;
    if (wanted.empty()) return {};
    int number = 0;
    // A text that does not begin with a number leaves 0, which goes to SetCodePage like any other;
    // if that refuses, the caller gets the text back.
    std::from_chars(wanted.data(), wanted.data() + wanted.size(), number);
    if (number == CodePage()) return {};
    if (!SetCodePage(number)) return wanted;
    StartInHostFolder();
    return {};
}

Machine::Machine(MachineOptions options) {
    // These two come first, ahead of any call that could consult them. The depth is set before
    // StartScreen, the drives are started before further ones are added, and painting the
    // background needs the screen.
    screenIsSet = options.screenIsSet;
    depthOfEnvironment = options.screenDepth;
    SetScreenDepth(kTrueColorDepth);
    KeepFreedMemory();
    StartDrives(options.userFolder);
    for (const auto& [letter, drive] : options.drives) SetDrive(letter, drive);
    StartWindows();
    StartQueue();
    StartTimers();
    StartScreen(options.screen, options.desktop != nullptr ? std::move(options.desktop) : MakeIdleDesktop());
    StartInput();
    Canvas(ScreenSurface()).FillRect(ScreenSurface().bounds(), GetSysColor(kColorBackground));
    SetCursor(LoadCursor(kCursorArrow));
    RegisterControlClasses();
    SetSleeper(SleepWithScreen);
}

Machine::~Machine() {
    // Undone first, so that no sleep reaches for a screen that is being taken down; the
    // constructor sets it last for the same reason.
    SetSleeper(nullptr);
    DestroyCaret();
    StopWindows();
    StopScreen();
}

}  // namespace platform
