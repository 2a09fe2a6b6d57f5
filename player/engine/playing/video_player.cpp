#include "player/engine/playing/video_player.h"

#include <algorithm>
#include <cstdlib>

#include "player/display/drawing/piece_palette.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/playing/video_controller.h"
#include "player/engine/playing/video_icon.h"
#include "player/media/drivers/video_drivers.h"
#include "player/script/language/function_table.h"
#include "player/script/language/variable_table.h"
#include "player/store/icons/icon_settings.h"
#include "player/ui/show_message.h"

namespace player {

namespace {

constexpr int32_t kFastest = 5, kLastFrame = 65535;

VideoRange range;
int32_t lastSpeed = VDO_NORMAL_SPEED;
int32_t channels = 0;

// --- Scripts ---

void VideoDisplay(bool on) {
    VideoLoadDriver();
    VideoDriverCall(VDO_DISPLAY, on);
}

void VideoSound(int32_t which, bool on) {
    VideoLoadDriver();
    if (which < VDO_CHANNEL_1 || which > (VDO_CHANNEL_1 | VDO_CHANNEL_2)) return;
    channels = on ? channels | which : channels & ~which;
    VideoDriverCall(VDO_AUDIO, channels);
}

void VideoSpeed(int32_t speed) {
    VideoLoadDriver();
    if (speed >= -kFastest && speed <= kFastest) VideoPlayAtSpeed(speed);
}

void VideoText(const std::string& text, int32_t value) {
    const NodeId icon = GetVideoIcon();
    const VdoText record = {text.c_str(), static_cast<int16_t>(value),
                            icon != 0 && Setting(icon, kVideoTextFlag)};
    VideoDriverCall(VDO_TEXT, &record);
}

void VideoChromaKey(const CallArguments& arguments) {
    constexpr int kVideoTrouble = 19, kKeyRefused = 5;
    if (ScreenWindow() == platform::kNoWindow) return;
    const auto part = [&](int i) { return arguments.Integer(i) >> 8; };
    const platform::Color color = arguments.count() == 3
                                      ? platform::Rgb(part(0), part(1), part(2))
                                      : static_cast<uint32_t>(arguments.Integer(0)) & platform::kWhite;
    if (!VideoSetColorKey(color)) ShowMessage(kVideoTrouble, kKeyRefused, GetVideoSettings().overlay.name);
}

std::string VideoSend(const std::string& command, int32_t value) {
    char reply[256] = {};
    VdoSend record = {command.c_str(), value, reply};
    if (VideoDriverCall(VDO_SEND, &record) != 0 || record.reply == nullptr) return {};
    return {record.reply, strnlen(record.reply, sizeof(reply) - 1)};
}

constexpr FunctionHandler kFunctions[] = {
    FUNCTION_ROW("VideoDisplay", (VideoDisplay(arguments.Integer(0) != 0), 0)),
    FUNCTION_ROW("VideoSound", (VideoSound(arguments.Integer(0), arguments.Integer(1) != 0), 0)),
    FUNCTION_ROW("VideoSpeed", (VideoSpeed(arguments.Integer(0)), 0)),
    FUNCTION_ROW("VideoText", (VideoText(std::string(arguments.Text(0)), arguments.Integer(1)), 0)),
    FUNCTION_ROW("VideoPause", (VideoDriverCall(VDO_STOP), 0)),
    FUNCTION_ROW("VideoPlay", (VideoPlayTo(arguments.Integer(0), arguments.Integer(0) < VideoFrame()), 0)),
    FUNCTION_ROW("VideoStep",
                 (VideoDriverCall(arguments.Integer(0) != 0 ? VDO_STEP_BACK : VDO_STEP_FORWARD), 0)),
    FUNCTION_ROW("VideoSeek", (VideoSeek(arguments.Integer(0)), 0)),
    FUNCTION_ROW("VideoChromaKey", (VideoChromaKey(arguments), 0)),
    FUNCTION_ROW("VideoSend", VideoSend(std::string(arguments.Text(0)), arguments.Integer(1))),
};

constexpr VariableHandler kVariables[] = {
    VARIABLE_ROW("VideoFrame", VideoFrame()),
    VARIABLE_ROW("VideoDone", VideoIsDone()),
    VARIABLE_ROW("VideoResponding", VideoCheckDevice()),
};

}  // namespace

const VideoRange& GetVideoRange() { return range; }

void SetVideoRange(VideoRange newRange) { range = newRange; }

void VideoPlayAtSpeed(int32_t speed) {
    if (speed == 0) {
        VideoDriverCall(VDO_STOP);
    } else {
        VideoSetSpeed(std::abs(speed));
        VideoPlayTo(speed > 0 ? range.end : range.start, speed < 0);
    }
}

void VideoPlayTo(int32_t frame, bool reverse) {
    const VdoPlay play = {std::clamp(frame, 1, kLastFrame), lastSpeed == VDO_NORMAL_SPEED, reverse};
    VideoDriverCall(VDO_PLAY, &play);
}

void VideoSeek(int32_t frame) { VideoDriverCall(VDO_SEEK, std::max(frame, 1)); }

void VideoSetSpeed(int32_t speed) {
    lastSpeed = std::min(speed, kFastest);
    VideoDriverCall(VDO_SPEED, lastSpeed);
}

int32_t VideoGetSpeed() { return lastSpeed; }

void VideoSetChannels(bool first, bool second) {
    channels = (first ? VDO_CHANNEL_1 : 0) | (second ? VDO_CHANNEL_2 : 0);
    VideoDriverCall(VDO_AUDIO, channels);
}

bool VideoSetColorKey(platform::Color color) {
    const Palette* palette = GetPiecePalette();
    const VdoColorKey key = {static_cast<int16_t>(palette != nullptr ? palette->NearestIndex(color) : 0),
                             color};
    return VideoOverlayCall(VDO_COLOR_KEY, &key) == 0;
}

int32_t VideoFrame() {
    int32_t frame = 0;
    return VideoDriverCall(VDO_FRAME, &frame) == 0 ? frame : 0;
}

bool VideoIsDone() { return !VideoControlWindowIsOpen() && VideoDriverCall(VDO_BUSY) == 0; }

void StartVideoFunctions() {
    SetFunctionHandlers(kFunctions);
    SetVariableHandlers(kVariables);
}

}  // namespace player
