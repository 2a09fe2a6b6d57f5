/*
 * Gathers the devices of the driver files and the usable serial ports, shows them in three lists
 * and tries what the learner picks. The gathered choices live in RunVideoSetup while the modal
 * dialog runs, and the dialog procedure reaches them through a window property. A list row is
 * turned back into an index, so lists and vectors must keep the same order. A choice that fails
 * leaves the dialog open for another try.
 */
#include "player/media/drivers/video_setup.h"

#include <algorithm>
#include <vector>

#include "platform/drawing/art.h"
#include "platform/system/serial_ports.h"
#include "player/core/geometry.h"
#include "player/core/str.h"
#include "player/media/drivers/video_drivers.h"
#include "player/ui/dialog_items.h"
#include "player/ui/player_window.h"
#include "player/ui/progress.h"
#include "player/ui/show_message.h"

namespace player {

using namespace platform;

namespace {

constexpr int kSetupDialog = 221;
constexpr int kIconControl = 5, kOverlayList = 9, kPlayerList = 11, kPortList = 13;
constexpr unsigned kSwitchOff = 103;
constexpr int kNoVideo = 17, kNoPort = 1, kNoDriver = 3;
constexpr int kBadChoice = 19, kIncomplete = 1, kDoesNotOpen = 2, kDoesNotLoad = 3;

// In the order of the three lists.
struct Choices {
    // "None" comes first in both, so it is row 1, and a size above 1 means that a driver offered
    // something.
    std::vector<VideoDevice> players = {NoVideoDevice()}, overlays = {NoVideoDevice()};
    std::vector<int> ports;
};

std::string PortName(int number) { return "COM" + std::to_string(number); }
// Case is ignored because the list shows "Com2" where the setting holds "COM2".
bool IsChosenPort(int number) { return StrCompareNoCase(PortName(number), GetVideoSettings().port) == 0; }

void AddDevicesOf(const FileSpec& file, Choices& choices) {
    // The driver is loaded only for this listing and released on return; what stays is its file,
    // from which it is loaded again when chosen.
    std::optional<VideoDriver> driver = VideoDriver::Load(file);
    if (!driver) return;
    for (int16_t device = driver->DeviceCount(VDO_PLAYER); device > 0; --device) {
        const std::string name = driver->DeviceName(VDO_PLAYER, device);
        // Zeroed first, so a driver that leaves the record untouched has its device listed.
        VdoAbilities abilities = {};
        driver->Call(VDO_ABILITIES, &abilities);
        if (abilities.isUnlisted == 0) choices.players.push_back({name, file});
    }
    for (int16_t device = driver->DeviceCount(VDO_OVERLAY); device > 0; --device) {
        choices.overlays.push_back({driver->DeviceName(VDO_OVERLAY, device), file});
        VdoOverlayAbilities abilities = {};
        driver->Call(VDO_OVERLAY_ABILITIES, &abilities);
    }
}

void ListDevices(WindowId dialog, int list, const std::vector<VideoDevice>& devices,
                 const VideoDevice& chosen) {
    for (const VideoDevice& device : devices) {
        const int row = AddListString(dialog, list, device.name, 0);
        // If the saved device is no longer offered, no row is selected here, and Apply asks for a
        // choice.
        if (StrCompareNoCase(device.name, chosen.name) == 0) SetListSelection(dialog, list, row);
    }
}

void Fill(WindowId dialog, const Choices& choices) {
    ListDevices(dialog, kPlayerList, choices.players, GetVideoSettings().player);
    ListDevices(dialog, kOverlayList, choices.overlays, GetVideoSettings().overlay);
    for (const int port : choices.ports) {
        const int row = AddListString(dialog, kPortList, "Com" + std::to_string(port), 0);
        if (IsChosenPort(port)) SetListSelection(dialog, kPortList, row);
    }
    CentreOnScreen(dialog);
}

// True only when the wanted devices have opened and been stored, which lets the dialog close.
bool Apply(WindowId dialog, const Choices& choices) {
    const auto rowOf = [dialog](int list) { return static_cast<size_t>(GetListSelection(dialog, list)); };
    const size_t player = rowOf(kPlayerList), overlay = rowOf(kOverlayList), port = rowOf(kPortList);
    // Rows count from 1 and 0 means no selection, so the least of the three is 0 as soon as one is
    // missing: rows 2, 1 and 0 give 0. A port is needed even when both devices are "None".
    if (std::min({player, overlay, port}) == 0) {
        ShowMessage(kBadChoice, kIncomplete);
        return false;
    }
    // Row 2 is index 1, the first device after "None".
    const VideoSettings wanted = {choices.players[player - 1], choices.overlays[overlay - 1],
                                  PortName(choices.ports[port - 1])};
    BeginWaitCursor();
    const VideoTrouble trouble = ChangeVideoSettings(wanted);
    EndWaitCursor();
    if (trouble.fault == VideoFault::kNone) return true;
    const VideoDevice& device = trouble.fault == VideoFault::kPlayer ? wanted.player : wanted.overlay;
    // The device's name is shown if its driver loaded, else the path of the driver's file.
    ShowMessage(kBadChoice, trouble.wasLoaded ? kDoesNotOpen : kDoesNotLoad,
                trouble.wasLoaded ? device.name : device.driver.Path());
    return false;
}

// The player's icon, or a line.
void DrawOrnament(const DrawItem& item) {
    const Rect& rect = item.rect;
    item.canvas->FillRect(rect, GetSysColor(kColorBtnFace));
    if (item.controlId != kIconControl) {
        // A line one pixel high along the top edge of the item.
        item.canvas->FillRect({rect.left, rect.top, rect.right, rect.top + 1}, GetSysColor(kColorBtnShadow));
    } else if (const std::optional<Art> icon = LoadArt("icons/2.txt")) {
        // The icon keeps its own size, centred in the item; if it cannot be loaded the item stays
        // blank.
        DrawArt(*item.canvas, CenterRectOnPoint(GetRectCenter(rect), icon->picture.bounds()).origin(),
                icon->picture);
    }
}

LResult SetupProc(WindowId dialog, MessageNumber message, WParam wParam, LParam lParam) {
    constexpr std::string_view kChoices = "Choices";
    if (message == kWmInitDialog) {
        // Only this first message brings the address of the choices, so it is kept for the
        // commands.
        SetProp(dialog, kChoices, lParam);
        Fill(dialog, *reinterpret_cast<const Choices*>(lParam));
        return 1;
    }
    if (message == kWmDrawItem) DrawOrnament(*reinterpret_cast<const DrawItem*>(lParam));
    // Drawing is reported as handled; 0 leaves other messages to the dialog's default handling.
    if (message != kWmCommand) return message == kWmDrawItem;

    const unsigned command = CommandOf(wParam);
    // A double click on a player does the same as OK.
    if (command == kIdOk || (command == kPlayerList && NotificationOf(lParam) == kCbnDblClk)) {
        if (Apply(dialog, *reinterpret_cast<const Choices*>(GetProp(dialog, kChoices))))
            EndDialog(dialog, kIdOk);
    } else if (command == kSwitchOff) {
        // Ends like OK, so the caller sees no cancelling, but the stored settings stay as they
        // were.
        SwitchVideoOff();
        EndDialog(dialog, kIdOk);
    } else if (command == kIdCancel) {
        EndDialog(dialog, kIdCancel);
    }
    return 1;
}

}  // namespace

bool RunVideoSetup() {
    Choices choices;
    for (const FileSpec& file : FindDriverFiles("*.vdr")) AddDevicesOf(file, choices);
    const bool hasDevices = choices.players.size() > 1 || choices.overlays.size() > 1;
    // Without a device no port is probed, and the list stays empty.
    for (int port = 1; hasDevices && port <= kSerialPorts; ++port) {
        const PortState state = ProbeSerialPort(port);
        // A port in use is offered only if it is the one in the settings: with "COM2" set, a busy
        // port 2 is listed and a busy port 3 is not.
        if (state == PortState::kFree || (state == PortState::kInUse && IsChosenPort(port)))
            choices.ports.push_back(port);
    }
    if (!choices.ports.empty())
        return RunModalDialog(kSetupDialog, SetupProc, reinterpret_cast<LParam>(&choices)) == kIdOk;
    ShowMessage(kNoVideo, hasDevices ? kNoPort : kNoDriver);
    // Nothing was cancelled, so the result is true and the built-in drivers take over.
    SwitchVideoOff();
    return true;
}

}  // namespace player
