#include "player/engine/playing/video_controller.h"

#include <utility>

#include "platform/windows/cursors.h"
#include "player/engine/buttons/button_windows.h"
#include "player/engine/playing/video_icon.h"
#include "player/engine/playing/video_player.h"
#include "player/engine/showing/positioning.h"
#include "player/media/drivers/video_drivers.h"
#include "player/store/icons/icon_items.h"
#include "player/ui/player_window.h"
#include "player/ui/windoid.h"

namespace player {

using namespace platform;

namespace {

constexpr std::string_view kClass = "vdo_wind_class";
constexpr int kWidth = 210, kPitch = 23;
constexpr Size kButtonSize = {24, 22};

// From the left; their ids count from 1.
struct Control {
    WParam picture;
    int speed;
    int step = 0;
};
constexpr Control kControls[] = {{15, -5},   {17, -3}, {16, -1}, {18, 0, -1}, {19, 0},
                                 {20, 0, 1}, {23, 1},  {21, 3},  {22, 5}};

WindowId controller = kNoWindow;

void Press(const Control& control) {
    if (control.step == 0) return VideoPlayAtSpeed(control.speed);
    const int32_t frame = VideoFrame();
    if (control.step < 0 && frame > GetVideoRange().start) VideoDriverCall(VDO_STEP_BACK);
    if (control.step > 0 && frame < GetVideoRange().end) VideoDriverCall(VDO_STEP_FORWARD);
}

LResult ControllerProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (IsCloseCommand(message, wParam)) {
        VideoClose();
        return 0;
    }
    const bool isClick = message == kWmCommand && NotificationOf(lParam) == kCustomClicked;
    if (isClick && IsChild(window, ControlOf(lParam))) Press(kControls[GetControlId(ControlOf(lParam)) - 1]);
    if (isClick || message == kWmLButtonUp) SetFocusTracked(GetMainWindow());
    return WindoidWndProc(window, message, wParam, lParam);
}

Rect PlaceFor(NodeId icon) {
    const WindowId main = GetMainWindow();
    const Rect frame(0, 0, kWidth, kPitch + WindoidCaptionHeight());
    const Point corner = ReadIconPoint(icon, kContinueButtonItem)
                             .value_or(Point(0, GetClientRect(main).bottom - frame.height()));
    return KeepRectInside(
        MoveRectTo(ClientToScreen(main, corner), frame),
        {0, 0, GetSystemMetrics(Metric::kScreenWidth), GetSystemMetrics(Metric::kScreenHeight)});
}

}  // namespace

void CreateVideoControlWindow(NodeId icon) {
    if (VideoControlWindowIsOpen()) return;
    if (FindClass(kClass) == nullptr) {
        RegisterClass({.name = std::string(kClass),
                       .procedure = ControllerProc,
                       .cursor = kCursorArrow,
                       .background = kColorBtnFace});
    }
    const Rect place = PlaceFor(icon);
    controller = CreateWindow(kClass, "Controller", kWsPopup | kWsBorder,
                              {place.left, place.top, place.width(), place.height()}, GetMainWindow(), 0, 0);
    int id = 0;
    for (const Control& control : kControls) {
        const WindowPlace at = {id * kPitch, 0, kButtonSize.width, kButtonSize.height};
        const WindowId button =
            CreateWindow(kCustomButtonClass, "", kWsChild | kWsVisible, at, controller, ++id, 0);
        SendMessage(button, kCustomSetNumber, control.picture, 0);
    }
    ShowWindow(controller, Show::kShowNoActivate);
}

void DestroyVideoControlWindow() {
    if (VideoControlWindowIsOpen()) DestroyWindow(std::exchange(controller, kNoWindow));
}

bool VideoControlWindowIsOpen() { return controller != kNoWindow && IsWindow(controller); }

}  // namespace player
