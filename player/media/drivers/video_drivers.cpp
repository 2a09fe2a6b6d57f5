/*
 * Keeps one player driver and one overlay driver in file-wide state and passes commands to them. A
 * load closes and drops the present pair, loads both libraries, finds both devices by name and
 * then opens them; a fault at any step puts the built-in driver in both places. The first need
 * loads what the settings name, while the set-up dialog tries new settings the same way and stores
 * them only after success. Closing must come before a driver is replaced, since the close command
 * goes through its entry.
 */
#include "player/media/drivers/video_drivers.h"

#include "player/core/resources.h"
#include "player/core/settings.h"
#include "player/core/str.h"
#include "player/media/drivers/video_setup.h"
#include "player/ui/show_message.h"

namespace player {

namespace {

constexpr std::string_view kSection = "Video";
constexpr int kNoneString = 1533, kDefaultPortString = 1535;
constexpr size_t kLongestName = sizeof(VdoName::name) - 1, kLongestPort = 4;

VideoSettings settings;
VideoDriver player, overlay;
bool isUnavailable = false;  // the built-in drivers stand in for devices that failed or were declined

int16_t NoneDriver(VdoInstance*, int16_t command, intptr_t argument) {
    constexpr int32_t kLastFrame = 65535;
    // For these two commands the argument must be the address of an int32_t. A frame is answered
    // with 0 and a position with 65535; other commands leave the argument alone.
    if (command == VDO_FRAME || command == VDO_POSITION)
        *reinterpret_cast<int32_t*>(argument) = command == VDO_FRAME ? 0 : kLastFrame;
    return 0;
}

int16_t Call(VideoDriver& driver, VideoFault fault, VdoCommand command, DriverArgument argument) {
    // This copy holds the library until the call returns, even if the driver is replaced
    // meanwhile.
    const NativeLibraryPtr held = driver.library;
    // With no entry the answer is the fault's number, 4 for the player and 5 for the overlay.
    return driver.entry != nullptr ? driver.Call(command, argument) : static_cast<int16_t>(fault);
}

void CloseDevices() {
    // Before a load these calls only yield the fault numbers, which are ignored, so closing needs
    // no check.
    VideoDriverCall(VDO_CLOSE);
    VideoOverlayCall(VDO_OVERLAY_CLOSE);
}

void UseBuiltInDrivers(bool unavailable) {
    CloseDevices();
    // Both are replaced even if only one failed.
    player = overlay = {nullptr, NoneDriver};
    isUnavailable = unavailable;
}

bool LoadFor(const VideoDevice& device, VideoDriver& driver) {
    // A library that does not load leaves an empty driver, and its null entry makes the result
    // false.
    driver = device.IsNone() ? VideoDriver{nullptr, NoneDriver}
                             : VideoDriver::Load(device.driver).value_or(VideoDriver());
    return driver.entry != nullptr;
}

bool FindDevice(const VideoDevice& device, int16_t kind, VideoDriver& driver) {
    if (device.IsNone()) return true;
    // Devices are numbered from 1, so 0 means not found. With three devices and a match on the
    // second, the index goes 3, 2 and stops; of two equal names the higher number wins.
    int16_t index = driver.DeviceCount(kind);
    while (index > 0 && StrCompareNoCase(driver.DeviceName(kind, index), device.name) != 0) --index;
    // Later commands, the opening among them, carry this number to the driver in the instance.
    driver.instance.device = index;
    return index > 0;
}

VideoTrouble OpenDevices(const VideoSettings& wanted) {
    using enum VideoFault;
    // A real player without a port is reported like one whose library did not load. Both libraries
    // are loaded before a device is looked for or opened.
    if (!LoadFor(wanted.player, player) || (wanted.port.empty() && !wanted.player.IsNone())) return {kPlayer};
    if (!LoadFor(wanted.overlay, overlay)) return {kOverlay};
    if (!FindDevice(wanted.player, VDO_PLAYER, player)) return {kPlayer, true};
    if (!FindDevice(wanted.overlay, VDO_OVERLAY, overlay)) return {kOverlay, true};
    if (player.Call(VDO_OPEN, wanted.port.c_str()) != 0) return {kPlayer, true};
    if (overlay.Call(VDO_OVERLAY_OPEN) != 0) return {kOverlay, true};
    VdoOverlayAbilities abilities = {};
    overlay.Call(VDO_OVERLAY_ABILITIES, &abilities);
    return {};
}

VideoTrouble Load(const VideoSettings& wanted) {
    // The old devices must be closed before the new ones open, as both may use the same port.
    FreeVideoDrivers();
    const VideoTrouble trouble = OpenDevices(wanted);
    // If the player opened and the overlay then failed, this closes the player too.
    if (trouble.fault != VideoFault::kNone) UseBuiltInDrivers(true);
    return trouble;
}

VideoDevice ReadDevice(const std::string& key) {
    // Only the file name counts: a folder in the setting is dropped and the player's folder put in
    // its place.
    const std::string file = FileSpec(ReadSetting(kSection, key + "Driver")).GetName();
    // A missing setting reads as "None". The cut leaves room for the closing zero in a driver's
    // name record.
    return {ReadSetting(kSection, key, LoadResString(kNoneString)).substr(0, kLongestName),
            file.empty() ? FileSpec() : InPlayerFolder(file)};
}

void WriteDevice(const std::string& key, const VideoDevice& device) {
    WriteSetting(kSection, key, device.name);
    WriteSetting(kSection, key + "Driver", device.driver.GetName());
}

// After a message whose first button leads to the set-up dialog.
VideoReadiness TakeAnswer(int answer) {
    constexpr int kWithoutVideo = 2;
    if (answer == kWithoutVideo) {
        UseBuiltInDrivers(true);
        return VideoReadiness::kDeclined;
    }
    // The set-up probes the serial ports, and an open player may hold one.
    CloseDevices();
    return RunVideoSetup() ? VideoReadiness::kReady : VideoReadiness::kDeclined;
}

}  // namespace

// --- One driver ---

std::optional<VideoDriver> VideoDriver::Load(const FileSpec& file) {
    const LoadedLibrary loaded = LoadLibraryOnPath(file);
    // A library without this entry is no driver; its reference goes when the function returns.
    const auto found = loaded ? (*loaded)->Entry<decltype(vdo_entry)>("vdo_entry") : nullptr;
    return found != nullptr ? std::optional(VideoDriver{*loaded, found}) : std::nullopt;
}

int16_t VideoDriver::DeviceCount(int16_t kind) {
    VdoInfo info = {};
    Call(VDO_INFO, &info);
    // A reply that lacks the VDO_KIND mark counts as no devices.
    return info.kind != VDO_KIND ? 0 : kind == VDO_PLAYER ? info.playerCount : info.overlayCount;
}

std::string VideoDriver::DeviceName(int16_t kind, int16_t device) {
    VdoName record = {device, kind, {}};
    Call(VDO_NAME, &record);
    return DriverText(record.name);
}

// --- The two devices ---

int16_t VideoDriverCall(VdoCommand command, DriverArgument argument) {
    return Call(player, VideoFault::kPlayer, command, argument);
}

int16_t VideoOverlayCall(VdoCommand command, DriverArgument argument) {
    return Call(overlay, VideoFault::kOverlay, command, argument);
}

bool VideoHasDriver() { return player.entry != nullptr; }

// The library is tested first because the built-in driver answers 0 to this command too.
bool VideoCheckDevice() { return player.library && VideoDriverCall(VDO_RESPONDING) == 0; }

// After a failed load the built-in drivers count as present, so the fault is reported once and
// later calls give kNone.
VideoFault VideoLoadDriver() { return VideoHasDriver() ? VideoFault::kNone : Load(settings).fault; }

VideoReadiness VideoPrepareDriver(bool ask) {
    constexpr int kNoDevicesChosen = 208, kNoAnswer = 18, kOfPlayer = 1, kOfOverlay = 2;
    // After a failed load or a refusal the learner is not asked again until the drivers are freed
    // or switched.
    if (isUnavailable) return VideoReadiness::kNotReady;
    if (settings.player.IsNone() && settings.overlay.IsNone())
        return ask ? TakeAnswer(ShowMessage(kNoDevicesChosen)) : VideoReadiness::kNotReady;
    const VideoFault fault = VideoLoadDriver();
    if (fault == VideoFault::kNone && VideoDriverCall(VDO_RESPONDING) == 0) return VideoReadiness::kReady;
    if (!ask) return VideoReadiness::kNotReady;
    // A player that loaded but does not respond comes here with kNone, and so is named as the
    // player's fault.
    return TakeAnswer(ShowMessage(kNoAnswer, fault == VideoFault::kOverlay ? kOfOverlay : kOfPlayer));
}

void FreeVideoDrivers() {
    CloseDevices();
    player = overlay = {};
    isUnavailable = false;
}

// The flag stays false, so chosen devices then count as ready, answered by the built-in drivers.
void SwitchVideoOff() { UseBuiltInDrivers(false); }

// --- Settings ---

bool VideoDevice::IsNone() const { return StrCompareNoCase(name, LoadResString(kNoneString)) == 0; }

VideoDevice NoVideoDevice() { return {LoadResString(kNoneString), {}}; }

const VideoSettings& GetVideoSettings() { return settings; }

void ReadVideoSettings() {
    settings = {ReadDevice("Player"), ReadDevice("Overlay"),
                ReadSetting(kSection, "Port", LoadResString(kDefaultPortString)).substr(0, kLongestPort)};
}

// On failure the old settings stay, but the old drivers are already gone and the built-in ones
// serve.
VideoTrouble ChangeVideoSettings(const VideoSettings& wanted) {
    const VideoTrouble trouble = Load(wanted);
    if (trouble.fault != VideoFault::kNone) return trouble;
    settings = wanted;
    WriteSetting(kSection, "Port", settings.port);
    WriteDevice("Player", settings.player);
    WriteDevice("Overlay", settings.overlay);
    return trouble;
}

}  // namespace player
