/*
 * Implements the "custbutt" window class, a built-in button living in a window of its own. The
 * window procedure keeps a CustomButton with each window, and mouse, keyboard and the owner's
 * messages change it. ShowState repaints at once when a press or release alters the look, while
 * the owner's changes only mark the window for painting. Clicks go to the parent as kWmCommand.
 * The check mark never changes by a click; the owner has to set it.
 */
#include <utility>

#include "platform/controls/dialogs.h"
#include "platform/windows/cursors.h"
#include "platform/windows/windows.h"
#include "player/core/str.h"
#include "player/engine/buttons/button_drawing.h"
#include "player/engine/buttons/button_windows.h"

namespace player {

using namespace platform;

namespace {

struct CustomButton {
    uint16_t number = 0;
    // The check is also kept apart in `checked` and merged in by WithCheck, so it outlasts a
    // change of state.
    ButtonState state = ButtonState::kUp;
    bool checked = false;
    int font = 0;
};

void Paint(WindowId window, const CustomButton& button) {
    constexpr size_t kLabelSize = 257;
    PaintCanvas paint(window);
    const Rect client = GetClientRect(window);
    // Being disabled replaces the state only for this painting, so the stored one shows again once
    // the window is enabled.
    const ButtonState state =
        WithCheck(IsWindowEnabled(window) ? button.state : ButtonState::kDisabled, button.checked);
    DrawButtonInControl(paint.canvas, button.number, StrCopyBounded(GetWindowText(window), kLabelSize),
                        client, state, button.font);
    if (GetFocus() == window) paint.canvas.DrawFocusRect(client.Inset(2, 2));
}

bool ShowState(WindowId window, CustomButton& button, ButtonState state) {
    state = WithCheck(state, button.checked);
    if (std::exchange(button.state, state) == state) return false;
    InvalidateRect(window, nullptr, true);
    // Painting at once makes the pressed look visible even when the release follows directly, as
    // in PressBySpace.
    UpdateWindow(window);
    return true;
}

void TakeMouse(WindowId window, CustomButton& button, CustomButtonNotice event, Point point) {
    auto post = [window](CustomButtonNotice notice) {
        // Posted, so the parent acts only after this mouse message has been dealt with. It gets
        // the window and the notice in lParam, as wParam carries no id.
        PostMessage(GetParent(window), kWmCommand, 0, MakeLParam(window, notice));
    };
    const bool clicksAtPress = (GetWindowStyle(window) & kCustomClicksAtPress) != 0;
    const bool inside = GetClientRect(window).Contains(point);
    // The plain mouse notice goes out before the click that the same event may cause.
    if ((GetWindowStyle(window) & kCustomReportsMouse) != 0) post(event);
    if (event == kCustomMouseDown) {
        // A press on a button that is already down changes nothing and so causes no second click.
        if (!ShowState(window, button, inside ? ButtonState::kDown : ButtonState::kUp) || !inside) return;
        // Such a button captures no mouse and ignores the release. It stays down until its owner
        // sends kCustomResetState or another state.
        if (clicksAtPress) return post(kCustomClicked);
        // With the capture, the release arrives here even when the pointer has left the window.
        // The button then comes up without a click.
        SetCapture(window);
    } else if (event == kCustomMouseUp && !clicksAtPress) {
        ShowState(window, button, ButtonState::kUp);
        if (GetCapture() != window) return;  // the press was somebody else's
        if (inside) post(kCustomClicked);
        ReleaseCapture();
    }
}

void PressBySpace(WindowId window, CustomButton& button) {
    ShowState(window, button, ButtonState::kDown);
    ShowState(window, button, ButtonState::kUp);
    // Sent and not posted, so the parent has handled the click before this returns. Nothing may
    // use the button afterwards, as the parent could have destroyed the window.
    SendMessage(GetParent(window), kWmCommand, 0, MakeLParam(window, kCustomClicked));
}

LResult CustomButtonProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    // Messages that arrive before kWmCreate find no object yet and get the default treatment.
    if (message == kWmCreate) SetWindowObject(window, std::make_shared<CustomButton>());
    CustomButton* button = WindowObject<CustomButton>(window);
    if (button == nullptr) return DefWindowProc(window, message, wParam, lParam);
    switch (message) {
        case kWmPaint: Paint(window, *button); return 0;
        case kWmGetDlgCode: return kDlgcButton;
        case kWmKeyDown:
            if (wParam == kVkSpace && GetFocus() == window) PressBySpace(window, *button);
            return 0;
        case kWmLButtonDown: TakeMouse(window, *button, kCustomMouseDown, PointOf(lParam)); return 0;
        case kWmMouseMove: TakeMouse(window, *button, kCustomMouseMoved, PointOf(lParam)); return 0;
        case kWmLButtonUp: TakeMouse(window, *button, kCustomMouseUp, PointOf(lParam)); return 0;
        case kCustomGetNumber: return button->number;
        case kCustomGetChecked: return button->checked;
        case kCustomGetFont: return button->font;

        // These change its look.
        case kCustomSetNumber: button->number = static_cast<uint16_t>(wParam); break;
        case kCustomSetChecked: button->checked = wParam != 0; break;
        case kCustomResetState: button->state = ButtonState::kUp; break;
        case kCustomSetState: button->state = ButtonStateOf(wParam); break;
        case kCustomSetFont: button->font = static_cast<int16_t>(wParam); break;
        // Nothing is stored for these. The focus rectangle and the disabled look are asked from
        // the system when painting.
        case kWmSetFocus:
        case kWmKillFocus:
        case kWmEnable: break;
        default: return DefWindowProc(window, message, wParam, lParam);
    }
    InvalidateRect(window, nullptr, true);
    return 0;
}

}  // namespace

bool RegisterCustomButtonClass() {
    // A class can be registered only once, so one that already exists counts as success and this
    // may be called again.
    return FindClass(kCustomButtonClass) != nullptr || RegisterClass({.name = std::string(kCustomButtonClass),
                                                                      .procedure = CustomButtonProc,
                                                                      .cursor = kCursorArrow,
                                                                      .background = kColorWindow});
}

}  // namespace player
