// Push buttons, check boxes, radio buttons, group boxes and owner-drawn buttons.
#include <algorithm>

#include "platform/controls/control_paint.h"
#include "platform/controls/dialog_state.h"
#include "platform/windows/cursors.h"

namespace platform {

namespace {

// Keeps what a button window remembers and answers its messages. ButtonProc attaches this state
// when the window is created and finds it again for each later message; the kind of button is not
// in it but is read from the window style. Mouse and space bar take the same path: BeginTracking
// holds the button down, EndTracking lets it go, and Click changes the mark and tells the parent.
// Changes of state only mark the window for painting, except that a press is painted at once.
// Focus changes also decide which push button of the dialog is drawn as the default one.
struct Button {
    std::shared_ptr<const Font> font;
    // Changed only through SetCheck, which also keeps the tab stop of radio buttons in step.
    CheckState check = CheckState::kOff;
    bool pressed = false;   // drawn as held down
    bool tracking = false;  // the mouse or the space bar holds it
};

// The low four bits of the style hold the kind. It is read anew each time because SetKind can
// change it while the window lives.
uint32_t KindOf(WindowId window) { return GetWindowStyle(window) & 15; }

bool IsRadio(uint32_t kind) { return kind == kBsRadioButton || kind == kBsAutoRadioButton; }
// This relies on the numeric order of the kinds: the marked ones lie in one range, from which the
// group box is taken out.
bool HasMark(uint32_t kind) {
    return kind >= kBsCheckBox && kind != kBsGroupBox && kind <= kBsAutoRadioButton;
}

// --- Looks ---

void PaintPushButton(WindowId window, const Button& button, Canvas& canvas, const Rect& client) {
    bool isDefault = KindOf(window) == kBsDefPushButton;
    canvas.FillRect(client, BackgroundBehind(window));  // the corners
    Rect inner = PaintButton(canvas, client, button.pressed, isDefault);
    Label label = ParseLabel(GetWindowText(window));
    const Font& font = *canvas.state.font;
    // Measured on the parsed label, since that is what gets painted, not on the raw window text.
    int width = WidthOfText(font, label.text);
    Point at(client.left + (client.width() - width) / 2,
             client.top + (client.height() - font.metrics().height) / 2);
    // The label moves down and right with the pressed face, and the focus frame below follows it
    // because it is built from the same point.
    if (button.pressed) at = at + Point(1, 1);
    // A label wider than the button starts left of it: 70 pixels in a button of 50 begin at -10.
    // The clip cuts both ends evenly.
    canvas.IntersectClip(inner);
    PaintLabel(canvas, at, label, IsWindowEnabled(window) ? LabelLook::kNormal : LabelLook::kGreyed);
    if (GetFocus() == window) {
        Rect around(at.x - 2, at.y - 1, at.x + width + 2, at.y + font.metrics().height + 1);
        canvas.DrawFocusRect(Intersect(around, inner));
    }
}

void PaintMarkedButton(WindowId window, const Button& button, Canvas& canvas, const Rect& client) {
    canvas.FillRect(client, BackgroundBehind(window));
    const Font& font = *canvas.state.font;
    bool enabled = IsWindowEnabled(window);
    // The mark is centred on the height of the window, as is the label, so the two line up
    // whatever the font.
    Point mark(client.left, client.top + (client.height() - kCheckSize) / 2);
    if (IsRadio(KindOf(window))) {
        PaintRadio(canvas, mark, button.check, button.pressed, enabled);
    } else {
        PaintCheckBox(canvas, mark, button.check, button.pressed, enabled);
    }
    Label label = ParseLabel(GetWindowText(window));
    Point at(client.left + kCheckSize + 5, client.top + (client.height() - font.metrics().height) / 2);
    PaintLabel(canvas, at, label, enabled ? LabelLook::kNormal : LabelLook::kGreyed);
    // The focus frame goes round the label alone, so a button without text shows none.
    if (GetFocus() == window && !label.text.empty()) {
        Rect around(at.x - 2, at.y - 1, at.x + WidthOfText(font, label.text) + 2,
                    at.y + font.metrics().height + 1);
        canvas.DrawFocusRect(Intersect(around, client));
    }
}

void PaintGroupBox(WindowId window, Canvas& canvas, const Rect& client) {
    const Font& font = *canvas.state.font;
    int height = font.metrics().height;
    // The upper line runs through the middle of the title: with a font 16 high it lies 8 pixels
    // below the top.
    PaintEtched(canvas, {client.left, client.top + height / 2, client.right, client.bottom});
    Label label = ParseLabel(GetWindowText(window));
    if (label.text.empty()) return;
    Point at(client.left + 8, client.top);
    // Only the strip behind the title is filled, which breaks the line there. The inside is left
    // alone, as other controls may lie in it.
    canvas.FillRect({at.x - 2, at.y, at.x + WidthOfText(font, label.text) + 2, at.y + height},
                    BackgroundBehind(window));
    PaintLabel(canvas, at, label, IsWindowEnabled(window) ? LabelLook::kNormal : LabelLook::kGreyed);
}

void AskOwnerToDraw(WindowId window, const Button& button, Canvas& canvas, const Rect& client) {
    // The item lives on the stack and points to the canvas of this paint, so the parent may use it
    // only until SendMessage returns.
    DrawItem item{};
    item.kind = DrawItem::kButton;
    item.controlId = GetControlId(window);
    item.selected = button.pressed;
    item.focused = GetFocus() == window;
    item.disabled = !IsWindowEnabled(window);
    item.control = window;
    item.canvas = &canvas;
    item.rect = client;
    // Nothing is painted here before or after, so the look is wholly up to the parent.
    SendMessage(GetParent(window), kWmDrawItem, static_cast<WParam>(item.controlId),
                reinterpret_cast<LParam>(&item));
}

void Paint(WindowId window, const Button& button) {
    PaintCanvas paint(window);
    Rect client = GetClientRect(window);
    // The painters take their font from the canvas, so it must be set before the kind is chosen.
    paint.canvas.state.font = button.font;
    switch (KindOf(window)) {
        case kBsPushButton:
        case kBsDefPushButton: PaintPushButton(window, button, paint.canvas, client); break;
        case kBsGroupBox: PaintGroupBox(window, paint.canvas, client); break;
        case kBsOwnerDraw: AskOwnerToDraw(window, button, paint.canvas, client); break;
        // The remaining kinds are drawn with a mark and a label.
        default: PaintMarkedButton(window, button, paint.canvas, client); break;
    }
}

// --- Behaviour ---

void SetPressed(WindowId window, Button& button, bool pressed) {
    // Mouse moves call this again and again while the button is held; only a real change repaints.
    if (button.pressed == pressed) return;
    button.pressed = pressed;
    InvalidateRect(window, nullptr, false);
    // Paints at once, so the button is seen to go down or up before the parent starts its work on
    // the click.
    UpdateWindow(window);
}

void SetCheck(WindowId window, Button& button, CheckState state) {
    if (IsRadio(KindOf(window))) {
        // Tab goes to the chosen radio button of a group.
        uint32_t style = GetWindowStyle(window) & ~kWsTabStop;
        // This comes before the test for a change, so that the tab stop is put right even when the
        // mark stays as it was.
        SetWindowStyle(window, state != CheckState::kOff ? style | kWsTabStop : style);
    }
    if (button.check == state) return;
    button.check = state;
    InvalidateRect(window, nullptr, false);
}

// The other radio buttons from the last control of style kWsGroup up to the next one go off.
void ClearRestOfGroup(WindowId window) {
    WindowId first = window;
    // Goes back to the control that begins the group, which may be the window itself. If none has
    // the style, the first sibling serves as the beginning.
    while ((GetWindowStyle(first) & kWsGroup) == 0) {
        WindowId before = GetSibling(first, Sibling::kPrevious);
        if (before == kNoWindow) break;
        first = before;
    }
    for (WindowId at = first; at != kNoWindow; at = GetSibling(at, Sibling::kNext)) {
        // The first control has the style itself and must not end the walk. With A and D starting
        // groups in A, B, C, D, a click on C goes back to A, turns off A and B, passes over C and
        // stops at D.
        if (at != first && (GetWindowStyle(at) & kWsGroup) != 0) break;
        if (at != window && ButtonKind(at) == kBsAutoRadioButton) SendMessage(at, kBmSetCheck, 0, 0);
    }
}

void Click(WindowId window, Button& button) {
    // Steps through the states in a ring: with three of them 0 becomes 1, 1 becomes 2, and 2
    // becomes 0.
    auto next = [&](int states) {
        return static_cast<CheckState>((static_cast<int>(button.check) + 1) % states);
    };
    switch (KindOf(window)) {
        case kBsAutoCheckBox: SetCheck(window, button, next(2)); break;
        case kBsAuto3State: SetCheck(window, button, next(3)); break;
        case kBsAutoRadioButton:
            SetCheck(window, button, CheckState::kOn);
            ClearRestOfGroup(window);
            break;
        // Kinds that are not automatic keep their mark; the parent has to set it when it hears of
        // the click.
        default: break;
    }
    // Sent after the change, so a parent that asks for the mark gets the new one.
    NotifyParent(window, kBnClicked);
}

void EndTracking(WindowId window, Button& button, bool click) {
    if (!button.tracking) return;
    // Cleared before the steps below, since they can send messages that lead back here; the second
    // call then returns at once.
    button.tracking = false;
    // Must be read before SetPressed clears it. A mouse let go outside the button has already
    // lifted it, and so makes no click.
    bool wasPressed = button.pressed;
    SetPressed(window, button, false);
    if (GetCapture() == window) ReleaseCapture();
    if (click && wasPressed) Click(window, button);
}

void BeginTracking(WindowId window, Button& button) {
    button.tracking = true;
    // With the capture, the moves and the release arrive here even when the mouse has left the
    // button.
    SetCapture(window);
    SetPressed(window, button, true);
}

// Tells the dialog how to treat the control. Only the two push button kinds say whether they are
// the default; check boxes and owner-drawn buttons answer as plain buttons.
int DialogCode(uint32_t kind) {
    if (kind == kBsGroupBox) return kDlgcStatic;
    if (IsRadio(kind)) return kDlgcButton | kDlgcRadioButton;
    if (kind == kBsDefPushButton) return kDlgcButton | kDlgcDefPushButton;
    return kind == kBsPushButton ? kDlgcButton | kDlgcUndefPushButton : kDlgcButton;
}

void SetKind(WindowId window, uint32_t kind) {
    // Replaces the low four bits and leaves the other style bits, such as visibility and tab stop,
    // as they are.
    SetWindowStyle(window, (GetWindowStyle(window) & ~15u) | (kind & 15));
    InvalidateRect(window, nullptr, false);
}

// Shows which button Enter presses now that `focused` has the focus.
void ShowDefaultButton(DialogState& dialog, WindowId focused) {
    // A focused push button takes over the default look for as long as it has the focus.
    // dialog.defaultButton is not changed, so the look returns to it when the focus goes to, say,
    // a text field.
    WindowId shown = IsPushButtonKind(ButtonKind(focused)) ? focused : dialog.defaultButton;
    WindowId child = GetTopWindow(dialog.window);
    for (; child != kNoWindow; child = GetSibling(child, Sibling::kNext)) {
        uint32_t kind = ButtonKind(child);
        uint32_t wanted = child == shown ? kBsDefPushButton : kBsPushButton;
        // Buttons that already look right are skipped, which saves a repaint at each change of
        // focus.
        if (IsPushButtonKind(kind) && kind != wanted) SetKind(child, wanted);
    }
}

void FocusChanged(WindowId window, Button& button, bool hasFocus, WindowId other) {
    // A button that loses the focus while held is let go without a click.
    if (!hasFocus) EndTracking(window, button, false);
    InvalidateRect(window, nullptr, false);
    if (!IsPushButtonKind(KindOf(window))) return;
    if (DialogState* dialog = FindDialogState(GetParent(window))) {
        // On losing the focus, the window that gets it decides. If that is a push button too, its
        // own kWmSetFocus finds everything already in place.
        ShowDefaultButton(*dialog, hasFocus ? window : other);
    }
}

LResult ButtonProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmNcCreate) {
        auto created = std::make_shared<Button>();
        created->font = GetFont(StockFont::kSystem);
        SetWindowObject(window, std::move(created));
        return 1;
    }
    Button* button = WindowObject<Button>(window);
    // Messages can come before the state is attached; they get the default treatment.
    if (button == nullptr) return DefWindowProc(window, message, wParam, lParam);
    uint32_t kind = KindOf(window);
    switch (message) {
        case kWmPaint: Paint(window, *button); return 0;
        // Claims the background as erased; the painters fill what they need, which avoids flicker.
        case kWmEraseBkgnd: return 1;
        case kWmNcHitTest:
            // -1 makes the group box transparent to the mouse, so that clicks reach the controls
            // it surrounds.
            if (kind == kBsGroupBox) return -1;
            return DefWindowProc(window, message, wParam, lParam);
        case kWmGetDlgCode: return DialogCode(kind);
        case kWmLButtonDown:
        case kWmLButtonDblClk:
            // For radio and owner-drawn buttons the second press is reported as a double click and
            // starts no tracking. For the others it is an ordinary press, so quick clicks on a
            // check box each count.
            if (message == kWmLButtonDblClk && (IsRadio(kind) || kind == kBsOwnerDraw)) {
                NotifyParent(window, kBnDoubleClicked);
                return 0;
            }
            SetFocus(window);
            BeginTracking(window, *button);
            return 0;
        case kWmMouseMove:
            if (button->tracking && GetCapture() == window) {
                // Dragging off the button lifts it and dragging back presses it again; the
                // tracking goes on either way.
                SetPressed(window, *button, GetClientRect(window).Contains(PointOf(lParam)));
            }
            return 0;
        case kWmLButtonUp: EndTracking(window, *button, true); return 0;
        case kWmCancelMode: EndTracking(window, *button, false); return 0;
        case kWmKeyDown:
            // A held space bar repeats its key message, and the test for tracking lets only the
            // first one through.
            if (wParam == kVkSpace && !button->tracking) BeginTracking(window, *button);
            return 0;
        case kWmKeyUp:
            if (wParam == kVkSpace) EndTracking(window, *button, true);
            return 0;
        case kWmSetFocus:
        case kWmKillFocus:
            FocusChanged(window, *button, message == kWmSetFocus, static_cast<WindowId>(wParam));
            return 0;
        case kWmEnable:
            // A button that is disabled while held must not click when it is let go.
            if (wParam == 0) EndTracking(window, *button, false);
            InvalidateRect(window, nullptr, false);
            return 0;
        case kWmSetText: {
            // The new text has to be stored first, as painting reads it from the window.
            LResult result = DefWindowProc(window, message, wParam, lParam);
            InvalidateRect(window, nullptr, false);
            return result;
        }
        case kWmSetFont:
            // lParam is the address of a shared pointer. The copy keeps the font alive whatever
            // the sender does with its own.
            button->font = *reinterpret_cast<const std::shared_ptr<const Font>*>(lParam);
            InvalidateRect(window, nullptr, false);
            return 0;
        case kWmGetFont: *reinterpret_cast<std::shared_ptr<const Font>*>(lParam) = button->font; return 1;
        case kBmGetCheck: return static_cast<LResult>(button->check);
        case kBmSetCheck:
            // Ignores values above 2 and kinds that have no mark.
            if (HasMark(kind) && wParam <= 2) SetCheck(window, *button, static_cast<CheckState>(wParam));
            return 0;
        case kBmGetState:
            // The mark takes the low two bits, 4 means pressed and 8 focused: a button in state 1
            // that is held down with the focus gives 1 + 4 + 8 = 13.
            return static_cast<LResult>(button->check) | (button->pressed ? 4 : 0) |
                   (GetFocus() == window ? 8 : 0);
        // Changes the look only; without tracking, a later release makes no click.
        case kBmSetState: SetPressed(window, *button, wParam != 0); return 0;
        case kBmSetStyle:
            SetKind(window, static_cast<uint32_t>(wParam));
            if (DialogState* dialog = FindDialogState(GetParent(window))) {
                // Only this message moves the dialog's default button. ShowDefaultButton calls
                // SetKind directly, so its changes of look leave the record alone.
                if (wParam == kBsDefPushButton) dialog->defaultButton = window;
            }
            return 0;
        default: return DefWindowProc(window, message, wParam, lParam);
    }
}

}  // namespace

// Clicks without the mouse: no pressed look, no change of focus. The class is tested first because
// only a window of this class has the Button that is used below. The answer is false when nothing
// was clicked.
bool PressButton(WindowId window) {
    if (!IsClass(window, "button") || !IsWindowVisible(window) || !IsWindowEnabled(window)) return false;
    Click(window, *WindowObject<Button>(window));
    return true;
}

// Without kCsDblClks the window would get no double-click messages.
void RegisterButtonClass() { RegisterClass({"button", ButtonProc, kCsDblClks, 0, kCursorArrow, -1}); }

}  // namespace platform
