// Presses on a window's frame: the caption drags it, a sizing border sizes it, the boxes act when the button
// goes up on them. These loops hand every other message on, so timers and painting go on meanwhile.
#include <algorithm>

#include "platform/windows/frames.h"
#include "platform/windows/menu_frame.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

constexpr int kKeyStep = 8;

// Runs until `handle` answers false for a message of the captured window, or until the window is gone.
template <class Handler>
void RunCaptured(Window& window, Handler handle) {
    WindowWork work;
    SetCapture(window.id);
    Message message;
    // Checked before each message, because a dispatched one can destroy the window or take the
    // pointer away. Either ends the loop without a word to `handle`.
    while (window.alive && GetCapture() == window.id) {
        if (!GetMessage(message)) {
            // The quit message has been taken out of the queue here, so it is posted again with
            // its code for the loop outside.
            PostQuitMessage(static_cast<int>(message.wParam));
            break;
        }
        bool isKey = message.message >= kWmKeyDown && message.message <= kWmKeyLast;
        bool isPointer = message.message >= kWmMouseMove && message.message <= kWmMButtonDblClk;
        if (!isKey && !isPointer) {
            DispatchMessage(message);
        } else if (!handle(message)) {
            break;
        }
    }
    // Somebody else may have taken the capture meanwhile, and keeps it.
    if (GetCapture() == window.id) ReleaseCapture();
}

// The box looks pressed only while the pointer is on it, and the command follows only if the
// button goes up there. When the capture is lost first, `released` stays false and nothing is
// done.
void PressBox(Window& window, int hit) {
    bool inside = true;
    bool released = false;
    ShowBoxPressed(window, hit, true);
    RunCaptured(window, [&](const Message& message) {
        bool nowInside = HitTestFrame(window, message.point) == hit;
        if (nowInside != inside) ShowBoxPressed(window, hit, nowInside);
        inside = nowInside;
        released = message.message == kWmLButtonUp;
        return !released;
    });
    if (!window.alive) return;
    // The box is drawn raised before the command goes out, since the command may change the whole
    // frame.
    if (inside) ShowBoxPressed(window, hit, false);
    if (!inside || !released) return;
    // PressFrame calls this for two boxes only, so whatever is not the minimise box is the
    // maximise box, which restores a window that is maximised already.
    unsigned command = hit == kHtMinimize                  ? kScMinimize
                       : (window.style & kWsMaximize) != 0 ? kScRestore
                                                           : kScMaximize;
    SendMessage(window.id, kWmSysCommand, command, 0);
}

// Which edges a border's number moves: 1 left, 2 right, 3 top, 4 and 5 the top's corners, 6 bottom, 7 and 8
// the bottom's corners.
struct Edges {
    bool left, right, top, bottom;
};

// Corners set two edges: 7 gives left and bottom, 8 right and bottom. A number outside 1 to 8
// gives none.
Edges EdgesOf(int border) {
    return {border == 1 || border == 4 || border == 7, border == 2 || border == 5 || border == 8,
            border >= 3 && border <= 5, border >= 6 && border <= 8};
}

// The edge opposite the dragged one stays put, also at the limits. With left 100, right 300 and a
// minimum of 120, dragging the left edge by 150 asks for a width of 50, gets 120, and left becomes
// 180.
Rect Resized(Rect frame, const Edges& edges, Point by, const MinMaxInfo& limits) {
    auto clampWidth = [&](int width) {
        // The window fills in the limits itself and may give a maximum below the minimum.
        // std::clamp must not get such a pair, so the minimum wins.
        return std::clamp<int>(width, limits.minimumTrackSize.x,
                               std::max(limits.minimumTrackSize.x, limits.maximumTrackSize.x));
    };
    auto clampHeight = [&](int height) {
        return std::clamp<int>(height, limits.minimumTrackSize.y,
                               std::max(limits.minimumTrackSize.y, limits.maximumTrackSize.y));
    };
    int left = frame.left, top = frame.top, right = frame.right, bottom = frame.bottom;
    if (edges.left) left = right - clampWidth(right - left - by.x);
    if (edges.right) right = left + clampWidth(right - left + by.x);
    if (edges.top) top = bottom - clampHeight(bottom - top - by.y);
    if (edges.bottom) bottom = top + clampHeight(bottom - top + by.y);
    return Rect(left, top, right, bottom);
}

std::optional<Point> StepOfKey(WParam key) {
    switch (key) {
        case kVkLeft: return Point(-kKeyStep, 0);
        case kVkRight: return Point(kKeyStep, 0);
        case kVkUp: return Point(0, -kKeyStep);
        case kVkDown: return Point(0, kKeyStep);
        default: return {};
    }
}

}  // namespace

void DragWindow(Window& window, int command, Point screen) {
    bool sizing = SystemCommandOf(static_cast<WParam>(command)) == kScSize;
    // PressFrame adds a number other than 0 to the command for a press. The bare command from the
    // menu leaves 0 here.
    int border = command & 0xF;
    if ((window.style & kWsMaximize) != 0 || (sizing && window.IsMinimized())) return;
    // From the menu there is no button to hold: keys move the window, and the bottom right corner sizes it.
    bool byKeys = border == 0;
    Edges edges = EdgesOf(byKeys ? 8 : border);
    MinMaxInfo limits = AskMinMaxInfo(window);
    // AskMinMaxInfo sends a message, and the window may be gone after it.
    if (!window.alive) return;

    Rect first = window.frame;
    Point moved;
    bool hasMoved = false;
    // Every step is reckoned from the frame at the start and the whole distance since then, so an
    // edge held at its limit does not drift when the pointer turns back.
    auto place = [&](Point by) {
        Rect frame = sizing ? Resized(first, edges, by, limits) : first.Offset(by.x, by.y);
        // Frames are kept in screen coordinates, whereas MoveWindow takes a child's place relative
        // to its parent's client area.
        Point origin = window.parent != nullptr ? window.parent->client.origin() : Point();
        MoveWindow(window.id, {frame.left - origin.x, frame.top - origin.y, frame.width(), frame.height()},
                   true);
        hasMoved = true;
    };
    RunCaptured(window, [&](const Message& message) {
        switch (message.message) {
            case kWmMouseMove:
                // A move message without any movement must not set hasMoved, or a plain click on
                // an icon would count as a drag and open no menu.
                if (byKeys || message.point == screen) return true;
                moved = message.point - screen;
                place(moved);
                return true;
            case kWmLButtonUp:
            case kWmLButtonDown: return false;
            case kWmKeyDown: {
                if (message.wParam == kVkReturn) return false;
                if (message.wParam == kVkEscape) {
                    // No distance at all leads back to the frame at the start.
                    place(Point());
                    return false;
                }
                std::optional<Point> step = StepOfKey(message.wParam);
                // Steps add up: right, right and down make 16, 8.
                if (step) place(moved = moved + *step);
                return true;
            }
            default: return true;
        }
    });
    // A press on an icon that did not move it opens its menu.
    if (window.alive && window.IsMinimized() && !hasMoved && !byKeys) TrackSystemMenu(window.id);
}

// Moving, sizing and the system menu go through kWmSysCommand, so the window's own procedure sees
// the command and can stop it. The menu bar and the boxes are tracked directly.
void PressFrame(Window& window, int hit, Point screen) {
    LParam at = MakeLParam(screen.x, screen.y);
    if (hit == kHtCaption) {
        SendMessage(window.id, kWmSysCommand, kScMove + kHtCaption, at);
    } else if (hit == kHtSysMenu) {
        SendMessage(window.id, kWmSysCommand, kScMouseMenu + kHtSysMenu, at);
    } else if (hit == kHtMenu) {
        TrackMenuBar(window.id, screen);
    } else if (hit == kHtMinimize || hit == kHtMaximize) {
        PressBox(window, hit);
    } else if (hit >= kHtLeft && hit <= kHtBottomRight) {
        // The border numbers count from 1 at kHtLeft, as EdgesOf expects, and fit into the low
        // four bits of the command.
        SendMessage(window.id, kWmSysCommand, kScSize + static_cast<unsigned>(hit - kHtLeft + 1), at);
    }
}

}  // namespace platform
