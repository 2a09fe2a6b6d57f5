#include "player/engine/playing/video_icon.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/windows/windows.h"
#include "player/display/drawing/piece_palette.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/playing/media_icon.h"
#include "player/engine/playing/video_controller.h"
#include "player/engine/playing/video_player.h"
#include "player/engine/showing/positioning.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/timing.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/kernel.h"
#include "player/media/drivers/outside_services.h"
#include "player/media/drivers/video_drivers.h"
#include "player/script/language/property_value.h"

namespace player {

namespace {

constexpr uint32_t kPollInterval = 300;

struct Video {
    NodeId icon = 0;
    bool segmentIsOver = false;  // by its condition: the picture goes off
    bool isPaused = false;       // with the run, while it played
    bool hadController = false;
} video;

// --- The overlay ---

void HideOverlay() {
    const VdoWindow nowhere = {};
    VideoOverlayCall(VDO_WINDOW, &nowhere);
}

// Over the object that the icon names, else in its own rectangle, else over all of the presentation.
void PlaceOverlay() {
    const platform::WindowId window = ScreenWindow();
    if (video.icon == 0 || window == platform::kNoWindow) return;
    const std::optional<PlacedObject> placed = PlacedObjectOf(video.icon);
    const std::optional<Rect> followed =
        placed ? GetIconObjectRect(placed->object.kind, placed->object.icon) : std::nullopt;
    const Rect rect = followed.value_or(RangeRectOf(video.icon).value_or(ClientRect()));
    const Point corner = platform::ClientToScreen(window, DisplayToScreenPoint(rect.origin()));
    const VdoWindow place = {OutsideRect(MoveRectTo(corner, rect)), window};
    VideoOverlayCall(VDO_WINDOW, &place);
}

// --- Playing ---

int32_t VideoGetPosition() {
    int32_t position = -1;
    return video.icon != 0 && VideoDriverCall(VDO_POSITION, &position) == 0 ? position : -1;
}

VideoRange RangeOf(NodeId icon) {
    const int32_t start = IconPropLong(icon, kVideoFirstFrameExpression, 1);
    const std::optional<ScriptValue> end = IconPropValue(icon, kVideoLastFrameExpression);
    return {std::max(start, 1), std::max(end ? ValueToInteger(*end) : VideoGetPosition(), 1)};
}

void VideoOpenForIcon(NodeId icon, bool resumes) {
    HideOverlay();
    VideoSetColorKey(PieceTransparentColor());
    video = {icon};
    const uint16_t speed = Setting(icon, kVideoSpeed);
    if (speed != 0) VideoSetSpeed(speed);
    const VideoRange range = RangeOf(icon);
    SetVideoRange(range);
    if (!resumes) VideoSeek(range.start);
    VideoSetChannels(Setting(icon, kVideoPlaysFirstChannel), Setting(icon, kVideoPlaysSecondChannel));
    VideoDriverCall(VDO_SECOND_DISPLAY, Setting(icon, kVideoSecondDisplay));
    VideoDriverCall(VDO_DISPLAY, Setting(icon, kVideoShowsPicture));
    PlaceOverlay();
    if (speed != 0) VideoPlayTo(range.end, range.start > range.end);
    if (resumes) return;
    for (const uint16_t property : {kVideoUntilExpression, kVideoDoneExpression})
        AttachIconTrigger(TriggerKind::kVideo, icon, property, kTruthOnly);
    RaiseEvent(EngineEvent::kMediaPlaying, icon);
}

void VideoStop() {
    VideoDriverCall(VDO_STOP);
    DestroyVideoControlWindow();
}

void VideoTriggerEvent(NodeId icon, uint16_t property, const ScriptValue& value, uint32_t) {
    if (icon != video.icon || !ValueIsTrue(value)) return;
    video.segmentIsOver |= property == kVideoUntilExpression;
    VideoStop();
}

void NoteEnd(NodeId icon) {
    RescanTriggers(TriggerKind::kVideo, icon);
    StopPerfTiming(kMeasureFromEnd, kVideoIcon, icon);
    RaiseEvent(EngineEvent::kMediaPlaying, icon);
}

bool VideoPollTask(uint32_t icon, uint32_t) {
    if (icon == video.icon && VideoHasDriver()) {
        RaiseEvent(EngineEvent::kMediaPosition, icon);
        if (!VideoIsDone()) return true;
        const int32_t end = GetVideoRange().end;
        if (Setting(icon, kVideoEnding) == VideoEnding::kAtLastFrame && VideoFrame() != end) VideoSeek(end);
        if (video.segmentIsOver) VideoDriverCall(VDO_DISPLAY, false);
    }
    if (!Setting(icon, kVideoIsConcurrent)) KernelEndWait(icon);
    NoteEnd(icon);
    return false;
}

void Start(NodeId icon) {
    if (VideoPrepareDriver(true) == VideoReadiness::kReady) {
        QueueTask(TaskKind::kVideo, icon, 0, kPollInterval);
        VideoOpenForIcon(icon, false);
        if (!Setting(icon, kVideoIsConcurrent)) {
            KernelSetState(kStateWait);
            if (Setting(icon, kVideoShowsController)) CreateVideoControlWindow(icon);
        }
        if (Setting(icon, kVideoAsksDoneAtOnce))
            VideoTriggerEvent(icon, kVideoDoneExpression,
                              int32_t{IconPropBool(icon, kVideoDoneExpression, false)}, 0);
    }
    StopPerfTiming(kMeasureFromStart, kVideoIcon, icon);
}

uint16_t ExecVideoIcon(const IconExecMessage& message) {
    if (message.code == kMsgStart) Start(message.icon);
    const bool stops = message.code == kMsgKey && Setting(message.icon, kVideoStopsByKey);
    if (stops) VideoStop();
    return stops;
}

void Play(NodeId icon) {
    VideoLoadDriver();
    QueueTask(TaskKind::kVideo, icon, 0, kPollInterval);
    VideoOpenForIcon(icon, false);
    if (Setting(icon, kVideoShowsController)) CreateVideoControlWindow(icon);
}

// --- The run state ---

void StopRespondingDevice() {
    if (VideoCheckDevice()) VideoDriverCall(VDO_STOP);
    DestroyVideoControlWindow();
}

void Reset() {
    StopRespondingDevice();
    VideoDriverCall(VDO_RESET);
    video = {};
}

void TakeEvent(RunStateEvent event) {
    switch (event) {
        case RunStateEvent::kPause:
            video.isPaused |= video.icon != 0 && !VideoIsDone();
            video.hadController |= VideoControlWindowIsOpen();
            return StopRespondingDevice();
        case RunStateEvent::kResume:
            if (const Video before = video; before.isPaused) {
                VideoOpenForIcon(before.icon, true);
                if (before.hadController) CreateVideoControlWindow(before.icon);
            }
            return;
        case RunStateEvent::kShown:
        case RunStateEvent::kWindowMoved: return PlaceOverlay();
        case RunStateEvent::kWindowClosing: VideoStop(); return HideOverlay();
        default: return;
    }
}

}  // namespace

NodeId GetVideoIcon() { return video.icon; }

void VideoClose() {
    DestroyVideoControlWindow();
    if (!VideoIsDone()) VideoDriverCall(VDO_STOP);
    VideoDriverCall(VDO_DISPLAY, false);
    if (const NodeId icon = std::exchange(video, {}).icon; icon != 0) NoteEnd(icon);
}

void VideoObjectMoved(NodeId icon) {
    if (video.icon == 0) return;
    if (const std::optional<PlacedObject> placed = PlacedObjectOf(video.icon);
        placed && placed->object.icon == icon)
        PlaceOverlay();
}

void VideoShutdown() {
    DestroyVideoControlWindow();
    if (VideoCheckDevice()) {
        VideoDriverCall(VDO_STOP);
        VideoDriverCall(VDO_DISPLAY, false);
    }
    FreeVideoDrivers();
    video = {};
}

void StartVideoIcons() {
    SetIconExecutor(kVideoIcon, ExecVideoIcon);
    SetIconMedia(kVideoIcon, {.play = Play,
                              .pause = [](NodeId, bool pauses) { pauses ? VideoPlayAtSpeed(0) : void(); },
                              .seek = [](NodeId, int32_t frame) { VideoSeek(frame); },
                              .isPlaying = [](NodeId icon) { return icon == video.icon && !VideoIsDone(); },
                              .position = [](NodeId) { return VideoGetPosition(); },
                              .length =
                                  [](NodeId icon) {
                                      const VideoRange range = RangeOf(icon);
                                      return std::abs(range.end - range.start) + 1;
                                  },
                              .rate = [](NodeId icon) { return icon == video.icon ? VideoGetSpeed() : 0; }});
    SetTaskFunction(TaskKind::kVideo, VideoPollTask);
    SetTriggerHandler(TriggerKind::kVideo, VideoTriggerEvent);
    SetRunStateHandler(
        RunStateModule::kVideo,
        {.start = ReadVideoSettings, .release = VideoShutdown, .reset = Reset, .event = TakeEvent});
    StartVideoFunctions();
}

}  // namespace player
