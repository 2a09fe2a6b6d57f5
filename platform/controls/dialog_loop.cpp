// Modal dialogs: the loop that runs until EndDialog, and what it leaves behind.
#include <utility>

#include "platform/controls/control_paint.h"
#include "platform/controls/dialog_state.h"
#include "platform/system/codepage.h"
#include "platform/system/prompter.h"
#include "platform/windows/cursors.h"
#include "platform/windows/menu_frame.h"

namespace platform {

namespace {

constexpr uint32_t kLongWait = 60'000;  // milliseconds; whatever happens ends the wait sooner

WindowId TopLevelOf(WindowId window) {
    while (window != kNoWindow && (GetWindowStyle(window) & kWsChild) != 0) window = GetParent(window);
    return window;
}

// A modal dialog's hold on the rest of the screen. However the loop ends, also by an error thrown in one of
// the procedures, the owner can be used again and the dialog is gone.
class ModalHold {
 public:
    explicit ModalHold(WindowId owner)
        : owner_(TopLevelOf(owner)), wasEnabled_(owner_ != kNoWindow && IsWindowEnabled(owner_)) {
        LeaveOpenMenu();
        ReleaseCapture();
        SetCursor(LoadCursor(kCursorArrow));  // whoever was busy now waits for the user
        if (wasEnabled_) EnableWindow(owner_, false);
    }
    ~ModalHold() {
        try {
            Release();
        } catch (...) {
            // Only reached while another error is on its way: that one is told.
        }
    }
    ModalHold(const ModalHold&) = delete;
    ModalHold& operator=(const ModalHold&) = delete;

    void SetDialog(WindowId dialog) { dialog_ = dialog; }

    void Release() {
        WindowId dialog = std::exchange(dialog_, kNoWindow);
        bool wasActive = dialog != kNoWindow && GetActiveWindow() == dialog;
        if (std::exchange(wasEnabled_, false) && IsWindow(owner_)) EnableWindow(owner_, true);
        if (wasActive && IsWindow(owner_)) SetActiveWindow(owner_);
        if (IsWindow(dialog)) DestroyWindow(dialog);
        SetCursor(cursor_);
    }

 private:
    WindowId owner_;
    bool wasEnabled_;
    WindowId dialog_ = kNoWindow;
    std::shared_ptr<const Cursor> cursor_ = GetCursor();
};

WindowId FindButtonByText(WindowId dialog, std::string_view text) {
    for (WindowId child = GetTopWindow(dialog); child != kNoWindow;
         child = GetSibling(child, Sibling::kNext)) {
        uint32_t kind = ButtonKind(child);
        if (kind == ~0u || kind == kBsGroupBox || !IsWindowVisible(child)) continue;
        if (CompareAnsiNoCase(WithoutMarks(GetWindowText(child)), text) == 0) return child;
    }
    return kNoWindow;
}

// The default button first. A dialog that stays open at that is cancelled, and if it refuses even this,
// ended.
void GiveDefaultAnswer(WindowId dialog, int attempt) {
    WindowId button = ButtonForEnter(dialog);
    if (attempt == 0 && button != kNoWindow) {
        PressButton(button);
    } else if (attempt <= 1) {
        SendMessage(dialog, kWmCommand, attempt == 0 ? kIdOk : kIdCancel, 0);
    } else {
        EndDialog(dialog, 0);
    }
}

void PressNamedButton(WindowId dialog, const std::string& text) {
    WindowId button = FindButtonByText(dialog, text);
    if (button == kNoWindow || !PressButton(button)) {
        FailRehearsal("no button \"" + text + "\" in the dialog \"" + GetWindowText(dialog) + "\"");
    }
}

void TakeAnswer(WindowId dialog, DialogState& state, const ModalAnswer& answer) {
    if (answer.kind == ModalAnswer::kButton) {
        PressNamedButton(dialog, answer.text);
    } else if (state.takeFile) {
        state.takeFile(answer.text);
    } else {
        GiveDefaultAnswer(dialog, state.defaultAnswers++);
    }
}

void RunModalLoop(WindowId dialog, DialogState& state) {
    while (!state.ended && IsWindow(dialog)) {
        Message message;
        if (PeekMessage(message, kNoWindow, 0, 0, Peek::kRemove)) {
            if (message.message == kWmQuit) {
                // Meant for the program's own loop, which gets it again; this dialog ends with result 0.
                PostQuitMessage(static_cast<int>(message.wParam));
                return;
            }
            if (!IsDialogMessage(dialog, message)) {
                TranslateMessage(message);
                DispatchMessage(message);
            }
            continue;
        }
        if (IsRehearsal()) {
            ModalAnswer answer = AskRehearsal(dialog, state.takeFile != nullptr);
            if (answer.kind != ModalAnswer::kNotYet) {
                TakeAnswer(dialog, state, answer);
                continue;
            }
        }
        // The rehearsal's next step may be an answer, which is no message.
        WaitForMessage(IsRehearsal() ? 1 : kLongWait);
    }
}

}  // namespace

void EndDialog(WindowId dialog, intptr_t result) {
    DialogState* state = FindDialogState(dialog);
    if (state == nullptr || state->ended) return;
    state->ended = true;
    state->result = result;
}

intptr_t DialogBoxParam(const DialogTemplate& form, WindowId owner, DialogProc procedure, LParam parameter) {
    ModalHold hold(owner);
    WindowId dialog = CreateDialogParam(form, owner, procedure, parameter);
    if (dialog == kNoWindow) {
        hold.Release();
        return -1;
    }
    hold.SetDialog(dialog);
    std::shared_ptr<DialogState> state = HoldDialogState(dialog);
    if (!state->ended && !IsWindowVisible(dialog)) ShowWindow(dialog, Show::kNormal);
    RunModalLoop(dialog, *state);
    hold.Release();
    return state->result;
}

}  // namespace platform
