// What a dialog knows of itself, beside its window. Only the files of dialogs and controls use this.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "platform/controls/dialogs.h"
#include "platform/drawing/font.h"

namespace platform {

struct DialogState {
    WindowId window = kNoWindow;
    DialogProc procedure = nullptr;
    std::shared_ptr<const Font> font;
    Size baseUnits;                      // average character width and height of the font
    WindowId lastFocus = kNoWindow;      // the control that gets the focus back when the dialog is activated
    WindowId defaultButton = kNoWindow;  // the one for Enter while no push button has the focus
    bool ended = false;
    intptr_t result = 0;

    // The rehearsal's side. A file dialog takes a path instead of a button; an empty one cancels it.
    std::function<void(const std::string& path)> takeFile;
    int defaultAnswers = 0;  // how often the default button was tried
};

DialogState* FindDialogState(WindowId window);                  // null when the window is no dialog
std::shared_ptr<DialogState> HoldDialogState(WindowId window);  // for who goes on when the window is gone

std::shared_ptr<const Font> FontOfDialog(const DialogTemplate& form);
Size BaseUnitsOf(const Font& font);
void CentreWindow(WindowId window);  // on the screen

// --- Moving among the controls of a dialog (dialog_keys.cpp) ---

// The next control that Tab reaches, from `control` (or from the beginning) on; `control` when there is none.
WindowId NextTabStop(WindowId dialog, WindowId control, bool backwards);
// Gives a control the focus as Tab does: the text of an edit field is selected.
void FocusControl(WindowId control);
void SelectWhole(WindowId control);  // if it is an edit field
// What Enter or the rehearsal presses: the focused push button, else the default one; 0 when there is none.
WindowId ButtonForEnter(WindowId dialog);
// Presses a button as the mouse would; false when it is disabled or hidden.
bool PressButton(WindowId button);

// --- What controls share ---

// Parts of a combo box: a field without an edge of its own, a list that has dropped from it.
constexpr uint32_t kEsPlain = 0x8000;
constexpr uint32_t kLbsComboList = 0x8000;
constexpr MessageNumber kComboListSays = kWmUser + 100;  // wParam: a notification of the list

// Tells the control's parent by kWmCommand.
void NotifyParent(WindowId control, int notification);
bool IsClass(WindowId window, std::string_view className);  // without regard to case
uint32_t ButtonKind(WindowId window);                       // kBs...; ~0 when the window is no button
inline bool IsPushButtonKind(uint32_t kind) { return kind == kBsPushButton || kind == kBsDefPushButton; }

// Each kind of window registers its own class.
void RegisterStaticClass();
void RegisterButtonClass();
void RegisterEditClass();
void RegisterListClass();
void RegisterComboClass();

}  // namespace platform
