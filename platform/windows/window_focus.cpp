// Which window is active, which one gets the keys, which one holds the pointer.
#include <utility>

#include "platform/drawing/screen_colors.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

constexpr WParam kInactive = 0;
constexpr WParam kActive = 1;

// The frame changes its look before the window hears of the activation. `window` may be kNoWindow
// or already gone, and then nobody is told.
void TellActive(WindowId window, bool active, WindowId other) {
    if (!IsWindow(window)) return;
    SendMessage(window, kWmNcActivate, active, 0);
    SendMessage(window, kWmActivate, active ? kActive : kInactive, other);
}

bool CanBeActive(const Window& window) { return window.IsShown() && (window.style & kWsDisabled) == 0; }

WindowId TopmostThatCanBeActive(const Window* except) {
    // The list runs from the topmost window down, so the first that fits is the one wanted.
    for (const Window* window : Windows().onScreen) {
        if (window != except && CanBeActive(*window) && !window->IsMinimized()) return window->id;
    }
    return kNoWindow;
}

void CancelCapture() {
    WindowId window = Windows().capture;
    if (window == kNoWindow) return;
    SendMessage(window, kWmCancelMode, 0, 0);
    // The usual answer to kWmCancelMode has released the pointer already. This is for procedures
    // that did not, and it spares a capture that another window took meanwhile.
    if (Windows().capture == window) ReleaseCapture();
}

}  // namespace

WindowId SetActiveWindow(WindowId id) {
    WindowSystem& system = Windows();
    WindowId before = system.active;
    Window* window = TopLevelOf(FindWindowNumber(id));
    // A child cannot be active itself: its number is replaced by that of its top-level window.
    if (window != nullptr) id = window->id;
    if (window != nullptr && (window->style & kWsDisabled) != 0) return before;
    if (!system.programActive) {
        // While another program is in front the wish is only noted, and SetProgramActive carries
        // it out on return.
        system.activeBefore = id;
        return before;
    }
    if (id == before) return before;

    WindowWork work;
    // Changed before anyone is told, so handlers that ask already see the new window. Each of them
    // may activate yet another one, hence the comparisons with `id` after every step.
    system.active = id;
    TellActive(before, false, id);
    if (system.active != id) return before;  // somebody else has become active meanwhile
    if (window != nullptr && window->alive) {
        // kSwpNoActivate keeps SetWindowPos from asking for the activation again.
        SetWindowPos(id, kInsertAtTop, {}, kSwpNoMove | kSwpNoSize | kSwpNoActivate);
        if (system.active == id) TellActive(id, true, before);
        if (system.active == id && ScreenDepth() == kPaletteDepth) SendMessage(id, kWmQueryNewPalette, 0, 0);
    }
    // A window that does not take the focus itself has it taken from the one that lost the activation.
    Window* focus = FindWindowNumber(system.focus);
    if (system.active == id && focus != nullptr && TopLevelOf(focus)->id != id) SetFocus(kNoWindow);
    return before;
}

WindowId GetActiveWindow() { return Windows().active; }

WindowId SetFocus(WindowId id) {
    WindowSystem& system = Windows();
    WindowId before = system.focus;
    if (!system.programActive) {
        system.focusBefore = id;
        return before;
    }
    if (id == before) return before;
    WindowWork work;
    if (Window* window = FindWindowNumber(id)) {
        // One disabled or minimised window anywhere up the chain of parents is enough to refuse
        // the focus.
        for (const Window* inner = window; inner != nullptr; inner = inner->parent) {
            if ((inner->style & (kWsDisabled | kWsMinimize)) != 0) return before;
        }
        WindowId top = TopLevelOf(window)->id;
        if (top != system.active) {
            // Focus lies only within the active window, so that comes first. The usual answer to
            // kWmActivate sets the focus itself, and if it has landed on `id` already, the
            // messages must not go out twice.
            SetActiveWindow(top);
            if (system.active != top || !window->alive) return before;
            if (system.focus == id) return before;
        }
    } else if (id != kNoWindow) {
        // A number that belongs to no window changes nothing, while kNoWindow is allowed and takes
        // the focus from everybody.
        return before;
    }
    WindowId leaving = std::exchange(system.focus, id);
    if (IsWindow(leaving)) SendMessage(leaving, kWmKillFocus, id, 0);
    // The window losing the focus may have given it to another, and then `id` must not be told
    // that it has it.
    if (system.focus == id && IsWindow(id)) SendMessage(id, kWmSetFocus, leaving, 0);
    return before;
}

WindowId GetFocus() { return Windows().focus; }

WindowId SetCapture(WindowId window) {
    // No message is sent here. An unknown window leaves the pointer with nobody, and the answer is
    // the previous holder.
    return std::exchange(Windows().capture, IsWindow(window) ? window : kNoWindow);
}

void ReleaseCapture() { Windows().capture = kNoWindow; }

WindowId GetCapture() { return Windows().capture; }

// The answer tells whether the window was disabled before, not whether the call succeeded.
bool EnableWindow(WindowId id, bool enable) {
    Window* window = FindWindowNumber(id);
    if (window == nullptr) return false;
    bool wasDisabled = (window->style & kWsDisabled) != 0;
    // Unequal means that the window is already as wanted: enabling (true) one that was not
    // disabled (false) ends here.
    if (wasDisabled != enable) return wasDisabled;
    WindowWork work;
    if (!enable) {
        // A disabled window may keep neither pointer nor keys, nor may the windows inside it.
        if (IsInFamily(FindWindowNumber(GetCapture()), window)) CancelCapture();
        window->style |= kWsDisabled;
        if (window->alive && IsInFamily(FindWindowNumber(GetFocus()), window)) SetFocus(kNoWindow);
    } else {
        window->style &= ~kWsDisabled;
    }
    if (window->alive) SendMessage(id, kWmEnable, enable, 0);
    return wasDisabled;
}

bool IsWindowEnabled(WindowId window) {
    const Window* found = FindWindowNumber(window);
    return found != nullptr && (found->style & kWsDisabled) == 0;
}

// The owner comes first, then whatever lies topmost.
void ActivateAnother(Window& leaving) {
    WindowWork work;
    const Window* owner = FindWindowNumber(leaving.owner);
    if (owner != nullptr && CanBeActive(*owner)) {
        SetActiveWindow(owner->id);
        return;
    }
    WindowId next = TopmostThatCanBeActive(&leaving);
    // When nothing else can take over, a window that has just become an icon stays active. A
    // hidden one does not, and then no window is active.
    if (next == kNoWindow && leaving.IsShown() && leaving.IsMinimized()) return;
    SetActiveWindow(next);
}

void SetProgramActive(bool active) {
    WindowSystem& system = Windows();
    if (system.programActive == active) return;
    WindowWork work;
    if (!active) {
        CancelCapture();
        WindowId lastActive = system.active;
        WindowId lastFocus = system.focus;
        // This has to run while programActive is still true, or SetActiveWindow would only note
        // the wish. The two numbers to come back to are stored afterwards, so that nothing done
        // meanwhile replaces them.
        SetActiveWindow(kNoWindow);
        system.activeBefore = lastActive;
        system.focusBefore = lastFocus;
    }
    system.programActive = active;
    // Goes by number, since a handler may destroy windows or change their order.
    for (WindowId window : NumbersOf(system.onScreen)) SendMessage(window, kWmActivateApp, active, 0);
    // Asked again, because a handler may have switched the program off in the meantime.
    if (active && system.programActive) {
        WindowId back = std::exchange(system.activeBefore, kNoWindow);
        if (!IsWindow(back)) back = TopmostThatCanBeActive(nullptr);
        WindowId focus = std::exchange(system.focusBefore, kNoWindow);
        // A handler may have activated a window already, and that choice stands.
        if (system.active == kNoWindow) SetActiveWindow(back);
        const Window* top = TopLevelOf(FindWindowNumber(focus));
        // The old focus returns only if it lies in the window that did become active. Otherwise
        // SetFocus would bring its own window to the front.
        if (top != nullptr && top->id == system.active) SetFocus(focus);
    }
}

// Clears every role that stores this number, so that none goes on naming a window that is gone.
void ForgetWindow(const Window& window) {
    WindowSystem& system = Windows();
    for (WindowId* role : {&system.active, &system.focus, &system.capture, &system.mainWindow,
                           &system.activeBefore, &system.focusBefore}) {
        if (*role == window.id) *role = kNoWindow;
    }
}

void SetMainWindow(WindowId window) { Windows().mainWindow = window; }

WindowId GetMainWindow() {
    const WindowSystem& system = Windows();
    if (system.mainWindow != kNoWindow) return system.mainWindow;
    const Window* first = nullptr;
    for (const Window* window : system.onScreen) {
        bool fits = window->owner == kNoWindow && (window->style & kWsSysMenu) != 0;
        // The lowest number wins, so the answer does not change with the order on the screen.
        if (fits && (first == nullptr || window->id < first->id)) first = window;
    }
    return first != nullptr ? first->id : kNoWindow;
}

}  // namespace platform
