// The keys that a dialog takes before its controls see them: Tab, arrows, Enter, Esc and '&' letters.
#include "platform/controls/control_paint.h"
#include "platform/controls/dialog_state.h"
#include "platform/system/codepage.h"

namespace platform {

namespace {

// The controls of a dialog lie in the order in which Tab visits them, first on top. `next` of the last is
// the first again, so every walk counts its steps by coming back to where it began.
WindowId Neighbour(WindowId control, bool backwards) {
    WindowId next = GetSibling(control, backwards ? Sibling::kPrevious : Sibling::kNext);
    return next != kNoWindow ? next : GetSibling(control, backwards ? Sibling::kLast : Sibling::kFirst);
}

bool CanTakeFocus(WindowId control) {
    return (GetWindowStyle(control) & (kWsVisible | kWsDisabled)) == kWsVisible;
}

int DialogCodeOf(WindowId control) { return static_cast<int>(SendMessage(control, kWmGetDlgCode, 0, 0)); }

// The dialog's own child that holds a window (the field within a combo box belongs to the combo box).
WindowId ControlAround(WindowId dialog, WindowId window) {
    while (window != kNoWindow && window != dialog && GetParent(window) != dialog) window = GetParent(window);
    return window == dialog ? kNoWindow : window;
}

// A group begins with a control of style kWsGroup and goes on to the next one.
WindowId NextInGroup(WindowId control, bool backwards) {
    WindowId at = control;
    do {
        if (!backwards) {
            WindowId next = GetSibling(at, Sibling::kNext);
            if (next == kNoWindow || (GetWindowStyle(next) & kWsGroup) != 0) {
                // Past the group's end: back to its beginning.
                next = at;
                while ((GetWindowStyle(next) & kWsGroup) == 0 &&
                       GetSibling(next, Sibling::kPrevious) != kNoWindow) {
                    next = GetSibling(next, Sibling::kPrevious);
                }
            }
            at = next;
        } else if ((GetWindowStyle(at) & kWsGroup) != 0 || GetSibling(at, Sibling::kPrevious) == kNoWindow) {
            WindowId next = GetSibling(at, Sibling::kNext);
            while (next != kNoWindow && (GetWindowStyle(next) & kWsGroup) == 0) {
                at = next;
                next = GetSibling(next, Sibling::kNext);
            }
        } else {
            at = GetSibling(at, Sibling::kPrevious);
        }
        if (at != control && CanTakeFocus(at) && (DialogCodeOf(at) & kDlgcStatic) == 0) return at;
    } while (at != control);
    return control;
}

void MoveInGroup(WindowId control, bool backwards) {
    WindowId next = NextInGroup(control, backwards);
    if (next == control) return;
    FocusControl(next);
    // The dot goes along with the focus.
    if (ButtonKind(next) == kBsAutoRadioButton || ButtonKind(next) == kBsRadioButton) PressButton(next);
}

void PressId(WindowId dialog, int id) {
    WindowId button = GetDlgItem(dialog, id);
    if (button != kNoWindow && !IsWindowEnabled(button)) {
        MessageBeep(BoxIcon::kNone);
        return;
    }
    SendMessage(dialog, kWmCommand, static_cast<WParam>(id), MakeLParam(button, kBnClicked));
}

void PressEnter(WindowId dialog) {
    WindowId button = ButtonForEnter(dialog);
    if (button == kNoWindow) {
        PressId(dialog, kIdOk);
    } else if (!IsWindowEnabled(button)) {
        MessageBeep(BoxIcon::kNone);
    } else {
        NotifyParent(button, kBnClicked);
    }
}

// Which control an '&' letter means: the first behind the focus that shows it. The letter of a label that
// takes no focus itself means the next control that does.
bool ChooseByLetter(WindowId dialog, uint8_t character) {
    uint8_t letter = AnsiUpper(character);
    WindowId from = ControlAround(dialog, GetFocus());
    if (from == kNoWindow) from = GetSibling(GetTopWindow(dialog), Sibling::kLast);
    if (from == kNoWindow) return false;
    WindowId control = from;
    do {
        control = Neighbour(control, false);
        if (!CanTakeFocus(control)) continue;
        int code = DialogCodeOf(control);
        bool isLabel = (code & kDlgcStatic) != 0;
        if (!isLabel && (code & kDlgcButton) == 0) continue;
        if (IsClass(control, "static") && (GetWindowStyle(control) & kSsNoPrefix) != 0) continue;
        if (MarkedLetter(GetWindowText(control)) != letter) continue;
        if (isLabel) {
            FocusControl(NextTabStop(dialog, control, false));
        } else {
            FocusControl(control);
            PressButton(control);
        }
        return true;
    } while (control != from);
    return false;
}

bool TakeKey(WindowId dialog, const Message& message) {
    int code = static_cast<int>(SendMessage(message.window, kWmGetDlgCode, message.wParam, 0));
    WindowId control = ControlAround(dialog, message.window);
    bool shift = GetKeyState(kVkShift) < 0;
    switch (message.wParam) {
        case kVkTab:
            if ((code & (kDlgcWantTab | kDlgcWantAllKeys)) != 0 || GetKeyState(kVkControl) < 0) return false;
            FocusControl(NextTabStop(dialog, control, shift));
            return true;
        case kVkLeft:
        case kVkUp:
        case kVkRight:
        case kVkDown:
            if ((code & (kDlgcWantArrows | kDlgcWantAllKeys)) != 0) return false;
            if (control != kNoWindow) {
                MoveInGroup(control, message.wParam == kVkLeft || message.wParam == kVkUp);
            }
            return true;
        case kVkReturn:
        case kVkExecute:
            if ((code & kDlgcWantAllKeys) != 0) return false;
            PressEnter(dialog);
            return true;
        case kVkEscape:
        case kVkCancel:
            if ((code & kDlgcWantAllKeys) != 0) return false;
            PressId(dialog, kIdCancel);
            return true;
        default: return false;
    }
}

}  // namespace

WindowId NextTabStop(WindowId dialog, WindowId control, bool backwards) {
    WindowId first = GetTopWindow(dialog);
    if (first == kNoWindow) return control;
    // Without a control to start from, the walk begins before the first or behind the last one.
    WindowId last = GetSibling(first, Sibling::kLast);
    WindowId from = control != kNoWindow ? control : backwards ? first : last;
    WindowId at = from;
    do {
        at = Neighbour(at, backwards);
        if ((GetWindowStyle(at) & kWsTabStop) != 0 && CanTakeFocus(at)) return at;
    } while (at != from);
    return control;
}

void SelectWhole(WindowId control) {
    if (IsWindow(control) && (DialogCodeOf(control) & kDlgcHasSetSel) != 0) {
        SendMessage(control, kEmSetSel, 0, MakeLParam(0, -1));
    }
}

void FocusControl(WindowId control) {
    if (control == kNoWindow) return;
    SetFocus(control);
    SelectWhole(control);
}

WindowId ButtonForEnter(WindowId dialog) {
    WindowId focus = GetFocus();
    if (GetParent(focus) == dialog && IsPushButtonKind(ButtonKind(focus))) return focus;
    const DialogState* state = FindDialogState(dialog);
    return state != nullptr && IsWindow(state->defaultButton) && IsWindowVisible(state->defaultButton)
               ? state->defaultButton
               : kNoWindow;
}

bool IsDialogMessage(WindowId dialog, const Message& message) {
    if (!IsWindow(dialog) || (message.window != dialog && !IsChild(dialog, message.window))) return false;
    bool taken = false;
    if (message.message == kWmKeyDown) {
        taken = TakeKey(dialog, message);
    } else if (message.message == kWmChar) {
        int code = static_cast<int>(SendMessage(message.window, kWmGetDlgCode, 0, 0));
        if ((code & (kDlgcWantChars | kDlgcWantAllKeys)) == 0 && message.wParam > ' ') {
            if (!ChooseByLetter(dialog, static_cast<uint8_t>(message.wParam))) MessageBeep(BoxIcon::kNone);
            taken = true;
        }
    } else if (message.message == kWmSysChar) {
        taken = message.wParam > ' ' && ChooseByLetter(dialog, static_cast<uint8_t>(message.wParam));
    }
    if (!taken) {
        TranslateMessage(message);
        DispatchMessage(message);
    }
    return true;
}

}  // namespace platform
