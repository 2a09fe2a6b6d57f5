/*
 * Keeps track of the one active player window and works out places for windows. Activation, the
 * focus and the destruction of a window pass through here, so that the record, the look of the
 * frame and the focus listener agree. The functions for places keep no state; they convert between
 * screen and client coordinates and between a client area and the frame around it.
 */
#include "player/ui/player_window.h"

#include <utility>

#include "platform/windows/cursors.h"
#include "player/core/geometry.h"

namespace player {

using namespace platform;

namespace {

constexpr int kReach = 6;  // pixels of a window that stay within the main window

WindowId activePlayerWindow = kNoWindow;
std::function<void()> focusMoved;

}  // namespace

// --- The active player window ---

WindowId ActivePlayerWindow() { return IsWindow(activePlayerWindow) ? activePlayerWindow : kNoWindow; }

// Only the given window is told, so moving the activity from one window to another takes two
// calls, the first with `activate` false.
void ActivatePlayerWindow(WindowId window, bool activate) {
    if (!IsWindow(window)) return;
    if (activate) CreateCaret(window, 1, 1);
    bool keepsFocusAway = SendMessage(window, kActivatePlayerWindow, activate, 0) != 0;
    SendMessage(window, kWmNcActivate, activate, 0);
    if (activate) {
        // Recorded before the focus moves, so that the focus listener already finds the new active
        // window.
        activePlayerWindow = window;
        if (!keepsFocusAway) SetFocusTracked(window);
    } else if (window == activePlayerWindow) {
        activePlayerWindow = kNoWindow;
    }
}

void DestroyTrackedWindow(WindowId window) {
    // The second test is needed because ActivePlayerWindow also answers kNoWindow when there is
    // none.
    bool wasActive = window == ActivePlayerWindow() && window != kNoWindow;
    // The window has to hear of this while it still exists.
    if (wasActive) ActivatePlayerWindow(window, false);
    DestroyWindow(window);
    if (wasActive && GetMainWindow() != kNoWindow) ActivatePlayerWindow(GetTopWindow(GetMainWindow()), true);
}

void SetFocusTracked(WindowId window) {
    SetFocus(window);
    if (focusMoved) focusMoved();
}

void SetFocusListener(std::function<void()> listener) { focusMoved = std::move(listener); }

// --- Places ---

Rect GetWindowRectInParent(WindowId window) {
    Rect rect = GetWindowRect(window);
    // The parent of a window that is no child can be its owner, so its place is left in screen
    // coordinates.
    if ((GetWindowStyle(window) & kWsChild) == 0) return rect;
    return MoveRectTo(ScreenToClient(GetParent(window), rect.origin()), rect);
}

// The answer is four thicknesses, not a rectangle: a frame that starts at 100 with its client area
// at 104 gives 4 for the left.
Rect GetFrameInsets(WindowId window) {
    Rect frame = GetWindowRect(window);
    Rect client = MoveRectTo(ClientToScreen(window, {0, 0}), GetClientRect(window));
    return {client.left - frame.left, client.top - frame.top, frame.right - client.right,
            frame.bottom - client.bottom};
}

Rect WindowRectForClient(uint32_t style, bool hasMenu, Point place, Size client, PlaceCorner corner) {
    // For a client area of 200 by 100 with borders of 4 and a caption of 20 this is (-4, -24, 204,
    // 104). At the place (50, 60) the window's corner gives (50, 60, 258, 188), the client area's
    // (46, 36, 254, 164).
    Rect around = AdjustWindowRect({0, 0, client.width, client.height}, style, hasMenu);
    if (corner == PlaceCorner::kWindow) return MoveRectTo(place, around);
    return around.Offset(place.x, place.y);
}

Rect KeepRectNearMainClient(Rect rect, bool alsoOnScreen) {
    Rect client = GetClientRect(GetMainWindow());
    if (alsoOnScreen && !RectsTouch(rect, client)) {
        Point origin = ClientToScreen(GetMainWindow(), {0, 0});
        Rect screen(0, 0, GetSystemMetrics(Metric::kScreenWidth), GetSystemMetrics(Metric::kScreenHeight));
        // The screen is shifted into the main window's client coordinates, in which `rect` is
        // given.
        rect = KeepRectInside(rect, screen.Offset(-origin.x, -origin.y));
    }
    // With the client's bottom at 300, a top of 350 moves to 294. The test for the upper edge
    // comes after this one and so wins in a very low client area: the top never ends above it.
    if (rect.top >= client.bottom - kReach) rect = rect.Offset(0, client.bottom - kReach - rect.top);
    if (rect.top < client.top) rect = rect.Offset(0, client.top - rect.top);
    if (rect.left >= client.right - kReach) rect = rect.Offset(client.right - kReach - rect.left, 0);
    if (rect.right < client.left + kReach) rect = rect.Offset(client.left + kReach - rect.right, 0);
    return rect;
}

void MoveWindowTo(WindowId window, Point place) {
    SetWindowPos(window, kInsertAtTop, {place.x, place.y, 0, 0}, kSwpNoSize | kSwpNoZOrder | kSwpNoActivate);
}

void CentreOnScreen(WindowId window) {
    Rect frame = GetWindowRect(window);
    // A window larger than the screen gets a negative corner and sticks out equally on both sides.
    MoveWindowTo(window, {(GetSystemMetrics(Metric::kScreenWidth) - frame.width()) / 2,
                          (GetSystemMetrics(Metric::kScreenHeight) - frame.height()) / 2});
}

}  // namespace player
