// The two video devices, a player and an overlay, each behind a driver (outside/video_driver.h). The settings name
// them; they are loaded and opened at the first need. A device that is "None", or that could not be had, has a built-in
// driver that does nothing and says that all went well.
#pragma once

#include <optional>
#include <string>

#include "outside/video_driver.h"
#include "player/media/drivers/driver_calls.h"
#include "player/media/drivers/native_library.h"

namespace player {

// --- Commands. Until the drivers have been loaded the answer is the device's VideoFault. ---
int16_t VideoDriverCall(VdoCommand command, DriverArgument argument = {});
int16_t VideoOverlayCall(VdoCommand command, DriverArgument argument = {});
bool VideoHasDriver();    // built-in ones count
bool VideoCheckDevice();  // a real player responds

// --- Loading ---
enum class VideoFault : int16_t { kNone = 0, kPlayer = 4, kOverlay = 5 };
VideoFault VideoLoadDriver();  // unless that has been tried

enum class VideoReadiness { kReady, kNotReady, kDeclined };
// With `ask` the learner is offered the set-up dialog for devices that are not chosen or do not answer.
VideoReadiness VideoPrepareDriver(bool ask);

void ReadVideoSettings();  // start-up
void FreeVideoDrivers();   // closes the devices; the next need loads them anew

// --- For the set-up dialog ---
struct VideoDevice {
    std::string name;
    FileSpec driver;
    bool IsNone() const;
};
struct VideoSettings {
    VideoDevice player, overlay;
    std::string port;
};
const VideoSettings& GetVideoSettings();
VideoDevice NoVideoDevice();

struct VideoDriver {
    NativeLibraryPtr library;  // null for the built-in ones
    decltype(vdo_entry)* entry = nullptr;
    VdoInstance instance = {};

    static std::optional<VideoDriver> Load(const FileSpec& file);
    int16_t Call(VdoCommand command, DriverArgument argument = {}) {
        return entry(&instance, command, argument.value);
    }
    int16_t DeviceCount(int16_t kind);  // VDO_PLAYER or VDO_OVERLAY
    std::string DeviceName(int16_t kind, int16_t device);
};

struct VideoTrouble {
    VideoFault fault = VideoFault::kNone;
    bool wasLoaded = false;  // the device is at fault, not its driver's file
};
VideoTrouble ChangeVideoSettings(const VideoSettings& wanted);  // they are kept only when their devices open
void SwitchVideoOff();                                          // as if both devices were "None"

}  // namespace player
