// Dialogs as windows: made from templates, with DefDlgProc for what their own procedure leaves.
#include <algorithm>
#include <string>
#include <vector>

#include "platform/controls/control_paint.h"
#include "platform/controls/dialog_state.h"
#include "platform/controls/menu_bar.h"
#include "platform/controls/menu_popup.h"
#include "platform/system/codepage.h"
#include "platform/windows/cursors.h"

namespace platform {

namespace {

constexpr std::string_view kDialogClass = "#dialog";
constexpr std::string_view kStateProperty = "#dialog state";

// A dialog's state belongs to this list. The window carries its address as a property, which ends with the
// window: so a state whose window is gone is never found, whoever swallowed kWmNcDestroy.
std::vector<std::shared_ptr<DialogState>>& States() {
    static std::vector<std::shared_ptr<DialogState>> states;
    return states;
}

// Sweeps out states whose window no longer leads back to them, then adds a new one. A state
// without a window is still being created, perhaps by an outer call, and must stay. The returned
// reference survives growth of the list, because the list holds only pointers.
DialogState& NewState() {
    std::erase_if(States(), [](const std::shared_ptr<DialogState>& state) {
        return state->window != kNoWindow && FindDialogState(state->window) != state.get();
    });
    return *States().emplace_back(std::make_shared<DialogState>());
}

void DropState(const DialogState* dropped) {
    std::erase_if(States(),
                  [&](const std::shared_ptr<DialogState>& state) { return state.get() == dropped; });
}

// One unit is a quarter of the base width and an eighth of the base height. With a base of 8 by
// 16, 50 units across are 100 pixels and 14 down are 28. Edges are converted, not sizes, so
// controls that touch in units also touch in pixels despite the rounding.
Rect PixelsFromUnits(Size base, const Rect& units) {
    auto across = [&](int value) { return value * base.width / 4; };
    auto down = [&](int value) { return value * base.height / 8; };
    return {across(units.left), down(units.top), across(units.right), down(units.bottom)};
}

// The state of a dialog that is being created, for DefDlgProc's first messages.
DialogState* creating = nullptr;

WindowId MakeDialogWindow(const DialogTemplate& form, WindowId owner, DialogState& state, LParam parameter) {
    // Created hidden; CreateDialogParam shows it once the controls exist and kWmInitDialog has
    // been answered.
    uint32_t style = form.style & ~kWsVisible;
    bool isChild = (style & kWsChild) != 0;
    if (!isChild) style |= kWsPopup;
    Size base = state.baseUnits;
    Rect client = PixelsFromUnits(base, {0, 0, form.width, form.height});
    // The template gives the size of the client area, so the frame is added around it.
    Rect frame = AdjustWindowRect(client, style, false);
    Rect offset = PixelsFromUnits(base, {form.x, form.y, form.x, form.y});
    Point at = offset.origin();
    // A popup's template position counts from the owner's client area, but the window needs screen
    // coordinates. A child keeps the position within its parent.
    if (!isChild && owner != kNoWindow) at = ClientToScreen(owner, at);

    // A procedure called during CreateWindow may create another dialog. Reset puts the outer one
    // back afterwards, also when an error is thrown.
    DialogState* outer = creating;
    creating = &state;
    struct Reset {
        DialogState* outer;
        ~Reset() { creating = outer; }
    } reset{outer};
    return CreateWindow(form.className.empty() ? kDialogClass : std::string_view(form.className),
                        form.caption, style, {at.x, at.y, frame.width(), frame.height()}, owner, 0,
                        parameter);
}

// Stops at the first control that can't be made. Those made before it go with the dialog, which
// CreateDialogParam then destroys.
bool MakeControls(const DialogTemplate& form, DialogState& state) {
    for (const DialogItem& item : form.items) {
        uint32_t style = item.style | kWsChild | (item.hidden ? 0 : kWsVisible);
        Rect place =
            PixelsFromUnits(state.baseUnits, {item.x, item.y, item.x + item.width, item.y + item.height});
        WindowId control =
            CreateWindow(item.className, item.text, style,
                         {place.left, place.top, place.width(), place.height()}, state.window, item.id, 0);
        if (control == kNoWindow) return false;
        SetWindowFont(control, state.font);
        // The first default push button counts; later ones don't replace it.
        if (state.defaultButton == kNoWindow && ButtonKind(control) == kBsDefPushButton) {
            state.defaultButton = control;
        }
    }
    return true;
}

// Of a box that has nothing else to press.
WindowId OnlyButton(WindowId dialog) {
    std::vector<WindowId> buttons;
    for (WindowId child = GetTopWindow(dialog); child != kNoWindow;
         child = GetSibling(child, Sibling::kNext)) {
        if (IsPushButtonKind(ButtonKind(child)) && IsWindowVisible(child)) buttons.push_back(child);
    }
    // Disabled buttons count too, hidden ones don't. None or several give kNoWindow, and
    // CloseDialog turns to Cancel.
    return buttons.size() == 1 ? buttons[0] : kNoWindow;
}

// Close box and Alt+F4 are the only button or else the Cancel button, as long as it can be pressed.
void CloseDialog(WindowId window) {
    WindowId only = OnlyButton(window);
    int id = only != kNoWindow ? GetControlId(only) : kIdCancel;
    WindowId cancel = GetDlgItem(window, id);
    if (cancel != kNoWindow && !IsWindowEnabled(cancel)) {
        MessageBeep(BoxIcon::kNone);
    } else {
        // Posted, not sent, so the handling of kWmClose is over before the procedure reacts.
        // Without a Cancel control the command still goes out, with kNoWindow as its control.
        PostMessage(window, kWmCommand, static_cast<WParam>(id), MakeLParam(cancel, kBnClicked));
    }
}

void GiveFocusBack(DialogState& state) {
    WindowId control = state.lastFocus;
    // The remembered control may have been destroyed, hidden or disabled meanwhile; then the first
    // tab stop takes its place.
    if (!IsWindow(control) || !IsWindowVisible(control) || !IsWindowEnabled(control)) {
        control = NextTabStop(state.window, kNoWindow, false);
    }
    // A dialog without controls takes the keys itself.
    SetFocus(control != kNoWindow ? control : state.window);
}

}  // namespace

Size BaseUnitsOf(const Font& font) {
    constexpr std::string_view kLetters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    int count = static_cast<int>(kLetters.size());
    // The average width of the 52 letters, rounded to the nearest pixel: a width of 340 gives (340
    // + 26) / 52 = 7. At least 1 each way, so that a font without extent can't shrink all measures
    // to 0.
    return {std::max(1, (font.TextWidth(kLetters) + count / 2) / count), std::max(1, font.metrics().height)};
}

std::shared_ptr<const Font> FontOfDialog(const DialogTemplate& form) {
    if (form.face.empty()) return GetFont(StockFont::kSystem);
    FontRequest request;
    request.face = form.face;
    // Adding 36, half of 72, rounds to the nearest pixel: 8 points give (768 + 36) / 72 = 11,
    // passed on as -11.
    request.height = -((form.pointSize * 96 + 36) / 72);  // 96 pixels an inch, 72 points an inch
    return GetFont(request);
}

DialogState* FindDialogState(WindowId window) {
    return window == kNoWindow ? nullptr : reinterpret_cast<DialogState*>(GetProp(window, kStateProperty));
}

// Turns the borrowed pointer of FindDialogState into a share of ownership. DialogBoxParam needs it
// to read the result after the window, and its property, are gone. A window without a state gives
// null.
std::shared_ptr<DialogState> HoldDialogState(WindowId window) {
    const DialogState* found = FindDialogState(window);
    for (const std::shared_ptr<DialogState>& state : States()) {
        if (state.get() == found) return state;
    }
    return nullptr;
}

// Makes state, window and controls in this order, then lets the procedure set them up by
// kWmInitDialog before anything is shown. Returns kNoWindow when a window can't be made or the
// dialog was destroyed during kWmInitDialog.
WindowId CreateDialogParam(const DialogTemplate& form, WindowId owner, DialogProc procedure,
                           LParam parameter) {
    DialogState& state = NewState();
    state.procedure = procedure;
    state.font = FontOfDialog(form);
    // Must be known before the window is made, since its size and place are computed from it.
    state.baseUnits = BaseUnitsOf(*state.font);

    // An error thrown by somebody's procedure leaves neither window nor state behind.
    struct Undo {
        DialogState* state;
        ~Undo() {
            if (state == nullptr) return;
            WindowId window = state->window;
            try {
                // The window goes before the state, because DefDlgProc still uses the state while
                // the window is being destroyed. Early returns come through here as well.
                if (IsWindow(window)) DestroyWindow(window);
            } catch (...) {
                // The first error is already on its way.
            }
            DropState(state);
        }
    } undo{&state};

    WindowId dialog = MakeDialogWindow(form, owner, state, parameter);
    if (dialog == kNoWindow) return kNoWindow;
    // DefDlgProc has done the same at its first message. Repeated here for a template class whose
    // own procedure doesn't pass messages on to it.
    state.window = dialog;
    SetProp(dialog, kStateProperty, reinterpret_cast<intptr_t>(&state));
    if (!MakeControls(form, state)) {
        DestroyWindow(dialog);
        return kNoWindow;
    }

    WindowId first = NextTabStop(dialog, kNoWindow, false);
    bool wantsFocus = SendMessage(dialog, kWmInitDialog, first, parameter) != 0;
    // From here on the state isn't dropped on leaving. If the window is already gone, NewState
    // sweeps it out later.
    undo.state = nullptr;
    if (!IsWindow(dialog)) return kNoWindow;
    if (wantsFocus) {
        // Labels and styles may have changed, and with them the first control that takes the focus.
        state.lastFocus = NextTabStop(dialog, kNoWindow, false);
        // The control is only remembered and its text selected; GiveFocusBack sets the focus when
        // the dialog is activated.
        SelectWhole(state.lastFocus);
    } else if (IsChild(dialog, GetFocus())) {
        state.lastFocus = GetFocus();
    }
    // Asks the template's style, as the window was created without kWsVisible. A dialog that ended
    // itself during kWmInitDialog isn't shown.
    if ((form.style & kWsVisible) != 0 && !state.ended) {
        ShowWindow(dialog, Show::kNormal);
        UpdateWindow(dialog);
    }
    return dialog;
}

// Offers each message to the dialog's procedure first. Any answer but 0 is final; 0 asks for the
// default handling below.
LResult DefDlgProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    DialogState* state = FindDialogState(window);
    // The first message arrives inside CreateWindow, before CreateDialogParam can set the
    // property, so the window claims the state through `creating`. Once that state has a window,
    // no other window can claim it.
    if (state == nullptr && creating != nullptr && creating->window == kNoWindow) {
        creating->window = window;
        SetProp(window, kStateProperty, reinterpret_cast<intptr_t>(creating));
        state = creating;
    }
    if (state == nullptr) return DefWindowProc(window, message, wParam, lParam);

    if (state->procedure != nullptr) {
        LResult answer = state->procedure(window, message, wParam, lParam);
        // Looked up again because the procedure may have destroyed the window, and the old pointer
        // must not be used then.
        state = FindDialogState(window);
        if (answer != 0 || state == nullptr) return answer;
    }

    switch (message) {
        case kWmEraseBkgnd:
            reinterpret_cast<Canvas*>(wParam)->FillRect(GetClientRect(window), GetSysColor(kColorBtnFace));
            return 1;
        case kWmClose: CloseDialog(window); return 0;
        case kWmInitDialog: return state->procedure == nullptr;  // else it has set the focus itself
        case kWmActivate:
            // Losing activation saves the focused child, gaining it gives the focus back. A focus
            // outside the dialog leaves the saved one as it was.
            if (!IsActivated(wParam)) {
                WindowId focus = GetFocus();
                if (IsChild(window, focus)) state->lastFocus = focus;
            } else if (!IsMinimized(window)) {
                GiveFocusBack(*state);
            }
            return 0;
        case kWmSetFocus: GiveFocusBack(*state); return 0;
        case kWmNextDlgCtl: {
            // lParam 1: wParam is the control; 0: wParam is 0 for the next one, else the one before.
            WindowId focus = GetFocus();
            FocusControl(lParam != 0 ? static_cast<WindowId>(wParam)
                                     : NextTabStop(window, focus, wParam != 0));
            return 0;
        }
        case kWmSetFont:
            state->font = *reinterpret_cast<const std::shared_ptr<const Font>*>(lParam);
            return 0;
        case kWmGetFont: *reinterpret_cast<std::shared_ptr<const Font>*>(lParam) = state->font; return 1;
        case kWmNcDestroy:
            RemoveProp(window, kStateProperty);
            // A modal loop may still look at its state; the list drops it when the next dialog is made.
            return DefWindowProc(window, message, wParam, lParam);
        default: return DefWindowProc(window, message, wParam, lParam);
    }
}

// --- Items ---

WindowId GetDlgItem(WindowId dialog, int id) {
    // Looks only at direct children, from the top down, so the first one wins if a number occurs
    // twice.
    for (WindowId child = GetTopWindow(dialog); child != kNoWindow;
         child = GetSibling(child, Sibling::kNext)) {
        if (GetControlId(child) == id) return child;
    }
    return kNoWindow;
}

std::string GetDlgItemText(WindowId dialog, int id) {
    WindowId item = GetDlgItem(dialog, id);
    return item == kNoWindow ? std::string() : GetWindowText(item);
}

void SetDlgItemText(WindowId dialog, int id, std::string_view text) {
    WindowId item = GetDlgItem(dialog, id);
    if (item != kNoWindow) SetWindowText(item, text);
}

LResult SendDlgItemMessage(WindowId dialog, int id, MessageNumber message, WParam wParam, LParam lParam) {
    WindowId item = GetDlgItem(dialog, id);
    return item == kNoWindow ? 0 : SendMessage(item, message, wParam, lParam);
}

// Takes the font's own average width, not the mean of the 52 letters as BaseUnitsOf does, so the
// two can differ for the same font.
Size GetDialogBaseUnits() {
    std::shared_ptr<const Font> font = GetFont(StockFont::kSystem);
    return {font->metrics().averageWidth, font->metrics().height};
}

void SetWindowFont(WindowId window, std::shared_ptr<const Font> font) {
    // The address is that of the parameter, which ends with this call. So the message must be
    // sent, not posted, and the receiver must copy the pointer.
    SendMessage(window, kWmSetFont, 1, reinterpret_cast<LParam>(&font));
}

std::shared_ptr<const Font> GetWindowFont(WindowId window) {
    std::shared_ptr<const Font> font;
    SendMessage(window, kWmGetFont, 0, reinterpret_cast<LParam>(&font));
    // A window that doesn't answer leaves the pointer null and counts as using the system font.
    return font != nullptr ? font : GetFont(StockFont::kSystem);
}

void CentreWindow(WindowId window) {
    Rect rect = GetWindowRect(window);
    int x = (GetSystemMetrics(Metric::kScreenWidth) - rect.width()) / 2;
    int y = (GetSystemMetrics(Metric::kScreenHeight) - rect.height()) / 2;
    // A window larger than the screen keeps its upper left corner in view: 700 wide on 640 gives
    // -30, raised to 0.
    SetWindowPos(window, kInsertAtTop, {std::max(0, x), std::max(0, y), 0, 0},
                 kSwpNoSize | kSwpNoZOrder | kSwpNoActivate);
}

// --- What controls share ---

void NotifyParent(WindowId control, int notification) {
    // Sent, so the parent's reaction is complete on return; it may have destroyed the control by
    // then.
    SendMessage(GetParent(control), kWmCommand, static_cast<WParam>(GetControlId(control)),
                MakeLParam(control, notification));
}

bool IsClass(WindowId window, std::string_view className) {
    return IsWindow(window) && CompareAnsiNoCase(GetClassName(window), className) == 0;
}

// The kind is in the low four bits, at most 15, so ~0u for other windows can't equal one.
uint32_t ButtonKind(WindowId window) { return IsClass(window, "button") ? GetWindowStyle(window) & 15 : ~0u; }

void RegisterControlClasses() {
    RegisterClass({std::string(kDialogClass), DefDlgProc, kCsDblClks, 0, kCursorArrow, kColorBtnFace});
    RegisterStaticClass();
    RegisterButtonClass();
    RegisterEditClass();
    RegisterListClass();
    RegisterComboClass();
    RegisterMenuClass();
    ForgetAllMenus();
}

}  // namespace platform
