// The usual answers of windows: what a procedure hands on when it has nothing of its own to say.
#include <utility>

#include "platform/windows/cursors.h"
#include "platform/windows/frames.h"
#include "platform/windows/input.h"
#include "platform/windows/menu_frame.h"
#include "platform/windows/screen.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

enum : WParam { kSizeRestored = 0, kSizeMinimized = 1, kSizeMaximized = 2 };

// Alt, or F10, opens the menu when it goes up again and nothing else was pressed in between.
int menuKey = 0;  // the one that went down

// The same text again returns at once, so setting a title repeatedly costs no repainting.
void SetText(Window& window, std::string_view text) {
    if (window.text == text) return;
    window.text = text;
    // Only a caption, or the title below an icon, shows the text on the frame. Other windows keep
    // it without painting anything.
    if (HasCaption(window.style) || window.IsMinimized()) SendMessage(window.id, kWmNcPaint, 1, 0);
}

// Turns one kWmWindowPosChanged into the simpler kWmMove and kWmSize. SetWindowPos sets the "no"
// flags itself when a value stays the same, so a mere change of order sends neither.
void TellPlace(Window& window, const WindowPos& change) {
    WindowId id = window.id;
    if ((change.flags & kSwpNoMove) == 0) {
        Point origin = window.client.origin();
        // A child is told its place within the parent's client area: at 120, 90 on the screen, in
        // a parent whose client area begins at 100, 50, it hears 20, 40.
        if (window.parent != nullptr) origin = origin - window.parent->client.origin();
        SendMessage(id, kWmMove, 0, MakeLParam(origin.x, origin.y));
        // The handler of kWmMove may have destroyed the window, and then no size may follow.
        if (!window.alive) return;
    }
    // A changed frame counts as a new size, since the client area can differ while the outer
    // rectangle stays the same.
    if ((change.flags & kSwpNoSize) == 0 || (change.flags & kSwpFrameChanged) != 0) {
        WParam how = window.IsMinimized()                ? kSizeMinimized
                     : (window.style & kWsMaximize) != 0 ? kSizeMaximized
                                                         : kSizeRestored;
        window.sizeTold = true;
        SendMessage(id, kWmSize, how, MakeLParam(window.client.width(), window.client.height()));
    }
}

// The parent has the first word, so that it can give its children a pointer.
LResult ChoosePointer(const Window& window, WindowId under, int hit, int message) {
    // This relies on the border codes lying in one unbroken row from kHtLeft to kHtBottomRight. On
    // a border the parent is not asked, so the sizing arrows always win there.
    bool sizing = hit >= kHtLeft && hit <= kHtBottomRight;
    // A parent that leaves this to DefWindowProc asks its own parent in turn, so the question
    // climbs to the outermost window first. `under` is handed on unchanged, so each of them looks
    // up the class of the window below the pointer, not its own.
    if (window.parent != nullptr && !sizing &&
        SendMessage(window.parent->id, kWmSetCursor, under, MakeLParam(hit, message)) != 0) {
        return 1;
    }
    switch (hit) {
        case kHtError:
            if (message == kWmLButtonDown || message == kWmRButtonDown) TheDesktop().Beep();
            break;
        case kHtClient: {
            const Window* target = FindWindowNumber(under);
            int cursor = target != nullptr ? target->windowClass->cursor : 0;
            // With no cursor in the class the pointer stays as it is, and 0 tells the caller that
            // nobody has chosen one.
            if (cursor == 0) return 0;
            SetCursor(LoadCursor(cursor));
            return 1;
        }
        case kHtLeft:
        case kHtRight: SetCursor(LoadCursor(kCursorSizeWestEast)); return 1;
        case kHtTop:
        case kHtBottom: SetCursor(LoadCursor(kCursorSizeNorthSouth)); return 1;
        case kHtTopLeft:
        case kHtBottomRight: SetCursor(LoadCursor(kCursorSizeNorthWestSouthEast)); return 1;
        case kHtTopRight:
        case kHtBottomLeft: SetCursor(LoadCursor(kCursorSizeNorthEastSouthWest)); return 1;
        default: break;
    }
    SetCursor(LoadCursor(kCursorArrow));
    return 1;
}

// The switch looks at the bare command, but DragWindow gets the whole number, because the low four
// bits carry the border that was pressed.
void DoSystemCommand(Window& window, unsigned command, LParam lParam) {
    switch (SystemCommandOf(command)) {
        case kScMove:
        case kScSize: DragWindow(window, static_cast<int>(command), PointOf(lParam)); break;
        case kScMinimize: ShowWindow(window.id, Show::kMinimize); break;
        case kScMaximize: ShowWindow(window.id, Show::kMaximized); break;
        case kScRestore: ShowWindow(window.id, Show::kRestore); break;
        // Closing is only a request here: a procedure that answers kWmClose itself can keep its
        // window, and DefWindowProc destroys it otherwise.
        case kScClose: SendMessage(window.id, kWmClose, 0, 0); break;
        case kScMouseMenu: TrackSystemMenu(window.id); break;
        // lParam is the letter typed with Alt, or 0 when the menu key alone was pressed and let
        // go.
        case kScKeyMenu: TrackMenuByKey(TopLevelOf(&window)->id, static_cast<int>(lParam)); break;
        default: break;
    }
}

void DoubleClickFrame(const Window& window, int hit) {
    if (hit == kHtSysMenu) {
        // Posted, not sent, so that the double click is finished with before the window goes away.
        PostMessage(window.id, kWmSysCommand, kScClose, 0);
    } else if (hit == kHtCaption && (window.style & (kWsMinimize | kWsMaximize)) != 0) {
        SendMessage(window.id, kWmSysCommand, kScRestore, 0);
    } else if (hit == kHtCaption && (window.style & kWsMaximizeBox) != 0) {
        SendMessage(window.id, kWmSysCommand, kScMaximize, 0);
    }
}

void PressKey(int key, LParam lParam) {
    // Any other key sets this back to 0, so Alt, then X, then letting go of Alt opens no menu.
    menuKey = key == kVkMenu || key == kVkF10 ? key : 0;
    if (key != kVkF4 || !IsAltHeld(lParam)) return;
    // Alt+F4 is meant for the active window, whichever window got the key, and only if that one
    // has a system menu.
    WindowId top = GetActiveWindow();
    if ((GetWindowStyle(top) & kWsSysMenu) != 0) PostMessage(top, kWmSysCommand, kScClose, 0);
}

void ReleaseKey(Window& window, int key) {
    // Every release of a key empties menuKey, a foreign one too. With Shift held, pressing Alt and
    // letting go of Shift first leaves 0, and the later release of Alt does nothing.
    bool opensMenu = key != 0 && key == std::exchange(menuKey, 0) && key == LastPressTaken();
    if (opensMenu) SendMessage(TopLevelOf(&window)->id, kWmSysCommand, kScKeyMenu, 0);
}

}  // namespace

// Several messages carry pointers in their parameters, and the casts below must match what the
// senders put in: SetWindowPos sends a WindowPos, CalculateClient an NcCalcSize. A message without
// a case answers 0.
LResult DefWindowProc(WindowId id, MessageNumber message, WParam wParam, LParam lParam) {
    Window* found = FindWindowNumber(id);
    if (found == nullptr) return 0;
    Window& window = *found;
    WindowWork work;
    switch (message) {
        // For these, 1 means consent. ChangeState takes a 0 from kWmQueryOpen as a refusal to open
        // an icon.
        case kWmNcCreate:
        case kWmQueryOpen:
        case kWmQueryEndSession: return 1;

        case kWmSetText: SetText(window, *reinterpret_cast<const std::string_view*>(lParam)); return 1;
        case kWmGetText: *reinterpret_cast<std::string*>(lParam) = window.text; [[fallthrough]];
        case kWmGetTextLength: return static_cast<LResult>(window.text.size());

        case kWmNcCalcSize: CalculateFrame(window, reinterpret_cast<NcCalcSize*>(lParam)->rect); return 0;
        case kWmNcHitTest: return HitTestFrame(window, PointOf(lParam));
        case kWmNcPaint: PaintFrame(window); return 0;
        case kWmNcActivate:
            // Stored before the frame is painted, so that the painting finds the new state.
            window.showsActive = wParam != 0;
            SendMessage(id, kWmNcPaint, 1, 0);
            return 1;

        case kWmEraseBkgnd:
            // A negative background means that the class has none. The answer 0 says that nothing
            // was erased.
            if (window.windowClass->background < 0) return 0;
            reinterpret_cast<Canvas*>(wParam)->FillRect(GetClientRect(id),
                                                        GetSysColor(window.windowClass->background));
            return 1;
        case kWmPaint: {
            PaintCanvas eraseOnly(id);
            return 0;
        }

        case kWmClose: DestroyWindow(id); return 0;
        case kWmWindowPosChanged: TellPlace(window, *reinterpret_cast<const WindowPos*>(lParam)); return 0;
        case kWmActivate:
            // This is how an activated window usually gets the keys. A procedure that answers
            // kWmActivate itself may put the focus on a child instead.
            if (wParam != 0 && !window.IsMinimized()) SetFocus(id);
            return 0;
        case kWmCancelMode:
            // Another window may hold the pointer by now, and its capture must not be lost.
            if (GetCapture() == id) ReleaseCapture();
            return 0;

        case kWmMouseActivate:
            if (window.parent != nullptr) {
                // The outer windows are asked first, and the first answer other than 0 stands for
                // the whole chain.
                LResult answer = SendMessage(window.parent->id, message, wParam, lParam);
                if (answer != 0) return answer;
            }
            return kMouseActivate;
        case kWmSetCursor:
            return ChoosePointer(window, static_cast<WindowId>(wParam), LowWord(lParam), HighWord(lParam));

        case kWmNcLButtonDown: PressFrame(window, static_cast<int>(wParam), PointOf(lParam)); return 0;
        case kWmNcLButtonDblClk: DoubleClickFrame(window, static_cast<int>(wParam)); return 0;
        case kWmSysCommand: DoSystemCommand(window, static_cast<unsigned>(wParam), lParam); return 0;

        case kWmKeyDown:
        case kWmSysKeyDown: PressKey(static_cast<int>(wParam), lParam); return 0;
        case kWmKeyUp:
        case kWmSysKeyUp: ReleaseKey(window, static_cast<int>(wParam)); return 0;
        case kWmSysChar:
            SendMessage(TopLevelOf(&window)->id, kWmSysCommand, kScKeyMenu, static_cast<LParam>(wParam));
            return 0;
        default: return 0;
    }
}

}  // namespace platform
