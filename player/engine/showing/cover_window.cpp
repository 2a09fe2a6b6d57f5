/*
 * Creates a popup window over another window's rectangle, whose procedure paints nothing and
 * refuses activation.
 */
#include "player/engine/showing/cover_window.h"

#include "platform/windows/cursors.h"
#include "platform/windows/windows.h"

namespace player {

using namespace platform;

namespace {

constexpr const char* kCoverClass = "TQK_COVER";

LResult CoverWindowProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    switch (message) {
        // Without validating, the area would stay marked as dirty and Windows would keep sending
        // paint messages.
        case kWmPaint: ValidateRect(window, nullptr); return 0;
        case kWmEraseBkgnd:
        // A hit test result of 0 means that the pointer is over nothing.
        case kWmNcHitTest:
        case kWmNcPaint: return 0;
        case kWmMouseActivate: return kMouseNoActivate;
        default: return DefWindowProc(window, message, wParam, lParam);
    }
}

}  // namespace

WindowId CreateCoverWindow(WindowId window) {
    // A class can be registered once per process, so later covers reuse the first registration.
    if (FindClass(kCoverClass) == nullptr) {
        RegisterClass({.name = kCoverClass, .procedure = CoverWindowProc, .cursor = kCursorArrow});
    }
    Rect rect = GetWindowRect(window);
    WindowPlace place = {rect.left, rect.top, rect.width() + 1, rect.height() + 1};
    WindowId cover = CreateWindow(kCoverClass, "", kWsPopup, place, kNoWindow, 0, 0);
    ShowWindow(cover, Show::kShowNoActivate);
    return cover;
}

}  // namespace player
