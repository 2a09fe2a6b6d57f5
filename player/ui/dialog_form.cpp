/*
 * Runs forms made from dialog templates and turns their window messages into events for the
 * handler registered for each kind. A Form object attached to the window holds its state; Ask
 * finds it, fills a FormRecord and returns the handler's answer. Opening creates the window,
 * disables others if the form is modal, then places, initializes, starts and shows it. Closing
 * sends its events while the window still exists and destroys it last.
 */
#include "player/ui/dialog_form.h"

#include <map>
#include <utility>

#include "player/core/geometry.h"
#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/ui/dialog_items.h"
#include "player/ui/player_window.h"
#include "player/ui/show_message.h"
#include "player/ui/windoid.h"

namespace player {

using namespace platform;

namespace {

constexpr std::string_view kFormClass = "TSWoidDialog";
constexpr int kNotOpened = 9;  // message with the reasons:
constexpr int kNotCreated = 1;
constexpr int kNotInitialized = 2;

struct Form {
    int kind = 0;
    intptr_t data = 0;
    std::shared_ptr<void> userArea;
    bool ready = false;     // all items exist
    bool resizing = false;  // its handler may resize it again
};

// Created on first use, so handlers can be registered even while other static objects are being
// initialized.
std::map<int, FormHandler>& Handlers() {
    static std::map<int, FormHandler> handlers;
    return handlers;
}

// The form that is active now. Activation messages set it; deactivation and destruction clear it.
WindowId currentDialog = kNoWindow;

LResult FormProc(WindowId dialog, MessageNumber message, WParam wParam, LParam lParam);

Form* FormOf(WindowId dialog) {
    // The window procedure is compared first, because the object attached to another kind of
    // window need not be a Form.
    return GetWindowProc(dialog) == FormProc ? WindowObject<Form>(dialog) : nullptr;
}

intptr_t SendEvent(FormEvent event, FormRecord& record) {
    auto handler = Handlers().find(record.kind);
    // A kind without a handler answers 0 to everything, which makes it modal, refuses its presses
    // and lets its initialization fail.
    return handler == Handlers().end() ? 0 : handler->second(event, record);
}

FormRecord RecordOf(WindowId dialog, const Form& form) {
    // The handler gets a copy: changes to kind or data don't reach the form. Only fields that the
    // sender reads back, such as point, carry an answer.
    FormRecord record;
    record.kind = form.kind;
    record.dialog = dialog;
    record.data = form.data;
    return record;
}

// An event about the whole form or one of its items.
intptr_t Ask(WindowId dialog, FormEvent event, int control = 0, FormCommand command = FormCommand::kNone) {
    Form* form = FormOf(dialog);
    // A handler may have closed the dialog during an earlier event, so a window that is no longer
    // a form simply answers 0.
    if (form == nullptr) return 0;
    FormRecord record = RecordOf(dialog, *form);
    record.control = control;
    record.command = command;
    return SendEvent(event, record);
}

// The answer is inverted: 0 means modal, so a handler must return something else for a form that
// leaves other windows usable.
bool IsModalForm(WindowId dialog) { return Ask(dialog, FormEvent::kIsModal) == 0; }

// The windows below it; forms that are not modal themselves stay usable beside a modal one.
void EnableOthers(WindowId dialog, bool enable) {
    // Walks down the stacking order from the dialog, so windows above it are left alone.
    for (WindowId other = GetSibling(dialog, Sibling::kNext); other != kNoWindow;
         other = GetSibling(other, Sibling::kNext)) {
        if (enable || FormOf(other) == nullptr || IsModalForm(other)) EnableWindow(other, enable);
    }
}

// --- Window messages become events ---

struct Notification {
    std::string_view controlClass;
    int code;
    FormCommand command;
};
// The first entry that matches both class and code decides; notifications without an entry are
// dropped.
constexpr Notification kNotifications[] = {
    {"button", kBnClicked, FormCommand::kPressed},
    {"BmpButt", kBnClicked, FormCommand::kPressed},
    {"custbutt", 1, FormCommand::kPressed},
    {"custbutt", 2, FormCommand::kMouseDown},
    {"custbutt", 3, FormCommand::kMouseMoved},
    {"custbutt", 4, FormCommand::kMouseUp},
    {"edit", kEnChange, FormCommand::kChanged},
    {"edit", kEnSetFocus, FormCommand::kFocusGained},
    {"edit", kEnKillFocus, FormCommand::kFocusLost},
    {"combobox", kCbnSelChange, FormCommand::kChanged},
    {"combobox", kCbnDblClk, FormCommand::kDoubleClicked},
    {"listbox", kLbnSelChange, FormCommand::kChanged},
    {"listbox", kLbnDblClk, FormCommand::kDoubleClicked},
    {"listbox", kLbnSetFocus, FormCommand::kFocusGained},
    {"listbox", kLbnKillFocus, FormCommand::kFocusLost},
};

void TakeCommand(WindowId dialog, int id, WindowId control, int notification) {
    if (control == kNoWindow) {  // Enter or Esc in a form without such a button
        Ask(dialog, FormEvent::kCommand, id, FormCommand::kPressed);
        return;
    }
    if (id == 0) id = GetControlId(control);  // a "custbutt" sends none
    for (const Notification& known : kNotifications) {
        if (known.code != notification || StrCompareNoCase(GetClassName(control), known.controlClass) != 0)
            continue;
        // Only presses have to be permitted. Changes, focus and mouse events go straight to the
        // handler.
        if (known.command == FormCommand::kPressed && Ask(dialog, FormEvent::kMayPress, id) == 0) return;
        Ask(dialog, FormEvent::kCommand, id, known.command);
        return;
    }
}

void Resized(WindowId dialog, Form& form) {
    // Size messages arrive while the window is still being created, before its items exist. The
    // second test stops the recursion when the handler itself resizes the form.
    if (!form.ready || form.resizing) return;
    form.resizing = true;
    FormRecord record = RecordOf(dialog, form);
    Rect client = GetClientRect(dialog);
    // A client area starts at 0, 0, so its lower right corner is also its size.
    record.point = Point(client.right, client.bottom);
    SendEvent(FormEvent::kResized, record);
    form.resizing = false;
}

void LimitSize(WindowId dialog, const Form& form, MinMaxInfo& limits) {
    if (!form.ready) return;
    FormRecord record = RecordOf(dialog, form);
    // The handler receives the system's minimum and may change it; if it leaves the point alone,
    // that minimum stays.
    record.point = limits.minimumTrackSize;
    SendEvent(FormEvent::kSizeLimits, record);
    limits.minimumTrackSize = record.point;
}

void DrawRow(WindowId dialog, const Form& form, const DrawItem& item) {
    if (item.index < 0) return;  // the focus frame of an empty list
    // List boxes count from 0 and form rows from 1, so index 0 is passed on as row 1.
    FormRow row{item.index + 1, item.selected, {}, item.data, item.canvas, item.rect};
    SendMessage(item.control, kLbGetText, static_cast<WParam>(item.index), TextOut(row.text));
    FormRecord record = RecordOf(dialog, form);
    record.control = item.controlId;
    record.command = FormCommand::kDrawRow;
    record.row = &row;
    SendEvent(FormEvent::kCommand, record);
    // Drawn after the handler, whose background would otherwise cover it.
    if (item.focused) item.canvas->DrawFocusRect(item.rect);
}

void TakeActivation(WindowId dialog, bool active) {
    if (active) {
        currentDialog = dialog;
    } else if (currentDialog == dialog) {
        currentDialog = kNoWindow;
    }
}

LResult FormProc(WindowId dialog, MessageNumber message, WParam wParam, LParam lParam) {
    // The parameter is the address of the pointer in OpenDialogForm. Copying it makes the window a
    // co-owner, and this has to happen before any other message needs the form.
    if (message == kWmNcCreate) SetWindowObject(dialog, *reinterpret_cast<std::shared_ptr<Form>*>(lParam));
    if (std::optional<LResult> answer = WindoidFrameMessage(dialog, message, wParam, lParam)) return *answer;
    // This copy keeps the Form alive until the message is done, even if the handler destroys the
    // window, so Resized can still reset its flag.
    std::shared_ptr<Form> form = std::static_pointer_cast<Form>(GetWindowObject(dialog));
    if (form == nullptr) return DefDlgProc(dialog, message, wParam, lParam);
    switch (message) {
        case kWmCommand:
            TakeCommand(dialog, static_cast<int>(wParam), ControlOf(lParam), HighWord(lParam));
            return 0;
        case kWmSize: Resized(dialog, *form); return 0;
        case kWmGetMinMaxInfo: LimitSize(dialog, *form, *reinterpret_cast<MinMaxInfo*>(lParam)); return 0;
        case kWmDrawItem: DrawRow(dialog, *form, *reinterpret_cast<const DrawItem*>(lParam)); return 1;
        case kWmMeasureItem: {
            MeasureItem& item = *reinterpret_cast<MeasureItem*>(lParam);
            intptr_t height = Ask(dialog, FormEvent::kCommand, item.controlId, FormCommand::kMeasureRow);
            if (height > 0) item.height = static_cast<int>(height);
            return 1;
        }
        // Not passed to DefDlgProc: whether the form closes is up to the handler.
        case kWmClose: Ask(dialog, FormEvent::kCloseBox); return 0;
        case kWmActivate: TakeActivation(dialog, wParam != 0); break;
        // Forms disappear while another application is in front, and come back without taking the
        // activation.
        case kWmActivateApp: ShowWindow(dialog, wParam != 0 ? Show::kShowNoActivate : Show::kHide); break;
        case kWmDestroy: TakeActivation(dialog, false); break;
        default: break;
    }
    return DefDlgProc(dialog, message, wParam, lParam);
}

// --- The usual answers ---

intptr_t PlaceAt(const FormRecord& record) {
    Rect dialog = GetWindowRect(record.dialog);
    // The point is in client coordinates of the main window. The form is kept inside that area,
    // then its origin is converted to screen coordinates.
    Rect place = KeepRectInside(MoveRectTo(record.point, dialog), GetClientRect(GetMainWindow()));
    MoveWindowTo(record.dialog, ClientToScreen(GetMainWindow(), place.origin()));
    return 0;
}

// At the upper right of the main window.
intptr_t Place(FormRecord& record) {
    constexpr int kMargin = 4;
    int right = GetClientRect(GetMainWindow()).right - kMargin;
    // With a client width of 640 and a form 200 wide, the left edge is 636 - 200 = 436 and the top
    // is 4. The result goes out as kPlaceAt, so a handler that answers that event governs this
    // placement too.
    record.point = Point(right - GetWindowRect(record.dialog).width(), kMargin);
    return SendEvent(FormEvent::kPlaceAt, record);
}

intptr_t PressCloseBox(FormRecord& record) {
    // The close box acts as OK if there is an enabled OK button, and otherwise as Cancel. A
    // refused OK leaves the form open and does not turn into Cancel.
    WindowId ok = GetDlgItem(record.dialog, kIdOk);
    if (ok != kNoWindow && IsWindowEnabled(ok)) {
        if (Ask(record.dialog, FormEvent::kMayPress, kIdOk) == 0) return 0;
        return Ask(record.dialog, FormEvent::kCommand, kIdOk, FormCommand::kPressed);
    }
    return Ask(record.dialog, FormEvent::kCommand, kIdCancel, FormCommand::kPressed);
}

bool InitializeForm(WindowId dialog, std::optional<Point> place) {
    FormRecord record = RecordOf(dialog, *FormOf(dialog));
    record.point = place.value_or(Point());
    SendEvent(place ? FormEvent::kPlaceAt : FormEvent::kPlace, record);
    // kStart is sent only after kInitialize has succeeded; a 0 from either makes the opening fail.
    return Ask(dialog, FormEvent::kInitialize) != 0 && Ask(dialog, FormEvent::kStart) != 0;
}

void DestroyForm(WindowId dialog) {
    if (!IsWindow(dialog)) return;
    // Must come before hiding and destroying: if the other windows were still disabled then, the
    // system would activate a window of another application.
    if (IsModalForm(dialog)) EnableOthers(dialog, true);
    ShowWindow(dialog, Show::kHide);
    DestroyTrackedWindow(dialog);
}

}  // namespace

// Each kind has one handler; registering again replaces it.
void SetFormHandler(int kind, FormHandler handler) { Handlers()[kind] = handler; }

// SendEvent never falls back on these answers, so a handler has to call this itself for events it
// doesn't treat. Events not listed get 0, which makes a form modal by default.
intptr_t DialogFormDefaultEvent(FormEvent event, FormRecord& record) {
    switch (event) {
        case FormEvent::kPlaceAt: return PlaceAt(record);
        case FormEvent::kPlace: return Place(record);
        case FormEvent::kInitialize:
        case FormEvent::kCancelled:
        case FormEvent::kStart:
        case FormEvent::kMayPress: return 1;
        case FormEvent::kCommand:
            if (record.command == FormCommand::kPressed &&
                (record.control == kIdOk || record.control == kIdCancel)) {
                CloseDialogForm(record.dialog, record.control, true);
            }
            return 0;
        case FormEvent::kCloseBox: return PressCloseBox(record);
        default: return 0;
    }
}

bool RegisterDialogClasses() { return RegisterPlayerClass(kFormClass, FormProc, kCsDblClks); }

WindowId OpenDialogForm(int kind, intptr_t data, std::optional<Point> place) {
    auto form = std::make_shared<Form>();
    form->kind = kind;
    form->data = data;
    const DialogTemplate* shape = FindDialogTemplate(kind);
    WindowId dialog = kNoWindow;
    if (shape != nullptr) {
        // The address of the local pointer is enough, because FormProc copies it while the window
        // is being created.
        dialog = CreateDialogParam(*shape, GetMainWindow(), nullptr, reinterpret_cast<LParam>(&form));
    }
    if (dialog == kNoWindow) {
        ShowMessage(kNotOpened, kNotCreated);
        return kNoWindow;
    }
    form->ready = true;
    if (IsModalForm(dialog)) EnableOthers(dialog, false);
    if (!InitializeForm(dialog, place)) {
        // kRelease is sent after a failed start as well, without kClosing, so a handler must cope
        // with releasing a form that is only partly set up.
        Ask(dialog, FormEvent::kRelease);
        DestroyForm(dialog);
        ShowMessage(kNotOpened, kNotInitialized);
        return kNoWindow;
    }
    ShowWindow(dialog, Show::kNormal);
    return dialog;
}

void CloseDialogForm(WindowId dialog, int control, bool cancelled) {
    // Moving the focus to the button makes an edit field report kFocusLost while the form can
    // still take in its text.
    if (WindowId pressed = GetDlgItem(dialog, control); pressed != kNoWindow) SetFocus(pressed);
    if (control == kIdCancel && cancelled) Ask(dialog, FormEvent::kCancelled);
    // Both events precede DestroyForm, since afterwards Ask would find no form. During kClosing
    // nothing has been released yet.
    Ask(dialog, FormEvent::kClosing);
    Ask(dialog, FormEvent::kRelease);
    DestroyForm(dialog);
}

WindowId FindDialogForm(int kind) {
    // Goes through the top-level windows from the front, so of several forms of one kind the
    // foremost is found.
    for (WindowId window = GetTopWindow(kNoWindow); window != kNoWindow;
         window = GetSibling(window, Sibling::kNext)) {
        const Form* form = FormOf(window);
        if (form != nullptr && form->kind == kind) return window;
    }
    return kNoWindow;
}

void SetDialogFormUserArea(WindowId dialog, std::shared_ptr<void> area) {
    // The form shares ownership of the area and lets go of the previous one. For a window that is
    // no form, the area is just dropped.
    if (Form* form = FormOf(dialog)) form->userArea = std::move(area);
}

std::shared_ptr<void> GetDialogFormUserArea(WindowId dialog) {
    const Form* form = FormOf(dialog);
    return form == nullptr ? nullptr : form->userArea;
}

WindowId CurrentModelessDialog() { return currentDialog; }

bool FormKeepsTab(WindowId dialog) { return Ask(dialog, FormEvent::kKeepsTab) != 0; }

}  // namespace player
