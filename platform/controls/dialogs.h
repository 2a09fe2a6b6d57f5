// Dialogs made from templates, and the classic controls: "static", "button", "edit", "listbox" and "combobox".
// Templates measure in dialog units: quarters of the average character width, eighths of
// the character height of the dialog's font.
//
// A dialog procedure answers nonzero for what it handled. A modal dialog runs a loop of its own, in which
// all windows go on getting their messages, its owner disabled. In a rehearsal each modal dialog is answered
// by the steps (rehearsal.h).
//
// A dialog may be of a class of the caller's own, whose procedure leaves the rest to DefDlgProc. What a
// dialog needs for itself is kept beside the window, so that the class is free to use SetWindowObject. All
// dialogs have the grey of the controls as their background.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/windows/windows.h"

namespace platform {

struct DialogItem {
    std::string className;
    std::string text;
    int id = 0;
    uint32_t style = 0;  // kWsChild and kWsVisible are added unless `hidden`
    int x = 0, y = 0, width = 0, height = 0;
    bool hidden = false;
};

struct DialogTemplate {
    int id = 0;
    std::string className;  // empty: the usual dialog class
    std::string caption;
    uint32_t style = 0;
    int x = 0, y = 0, width = 0, height = 0;
    std::string face;  // font; empty: the system font
    int pointSize = 0;
    std::vector<DialogItem> items;
};

using DialogProc = LResult (*)(WindowId, MessageNumber, WParam, LParam);

constexpr int kIdOk = 1;
constexpr int kIdCancel = 2;

// Runs until EndDialog; its result, or -1 when the dialog could not be made.
intptr_t DialogBoxParam(const DialogTemplate& form, WindowId owner, DialogProc procedure, LParam parameter);
void EndDialog(WindowId dialog, intptr_t result);
WindowId CreateDialogParam(const DialogTemplate& form, WindowId owner, DialogProc procedure,
                           LParam parameter);
// Tab, arrows, Enter, Esc and '&' letters of a dialog; whether it took (and dispatched) the message.
bool IsDialogMessage(WindowId dialog, const Message& message);
LResult DefDlgProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam);

WindowId GetDlgItem(WindowId dialog, int id);
std::string GetDlgItemText(WindowId dialog, int id);
void SetDlgItemText(WindowId dialog, int id, std::string_view text);
LResult SendDlgItemMessage(WindowId dialog, int id, MessageNumber message, WParam wParam, LParam lParam);
Size GetDialogBaseUnits();  // average width and height of the system font's characters

// Fonts of dialogs and controls (kWmSetFont and kWmGetFont, whose lParam is the address of such a pointer).
void SetWindowFont(WindowId window, std::shared_ptr<const Font> font);
std::shared_ptr<const Font> GetWindowFont(WindowId window);  // never null

// The classic controls and the usual dialog class; called once by the machine's start.
void RegisterControlClasses();

// --- Control styles, messages and notifications. A control tells its parent what happened by kWmCommand:
// wParam is the control's id, lParam its window in the low and the notification in the high 16 bits. ---

constexpr uint32_t kBsPushButton = 0, kBsDefPushButton = 1, kBsCheckBox = 2, kBsAutoCheckBox = 3,
                   kBsRadioButton = 4, kBs3State = 5, kBsAuto3State = 6, kBsGroupBox = 7,
                   kBsAutoRadioButton = 9, kBsOwnerDraw = 11;
constexpr uint32_t kSsLeft = 0, kSsCenter = 1, kSsRight = 2, kSsIcon = 3, kSsBlackFrame = 7,
                   kSsNoPrefix = 0x80;
constexpr uint32_t kEsLeft = 0, kEsCenter = 1, kEsRight = 2, kEsAutoHScroll = 0x80, kEsReadOnly = 0x800;
constexpr uint32_t kLbsNotify = 1, kLbsSort = 2, kLbsMultipleSel = 8, kLbsOwnerDrawFixed = 0x10,
                   kLbsHasStrings = 0x40, kLbsNoIntegralHeight = 0x100, kLbsExtendedSel = 0x800;
constexpr uint32_t kCbsDropDown = 2, kCbsDropDownList = 3, kCbsOwnerDrawFixed = 0x10, kCbsSort = 0x100,
                   kCbsHasStrings = 0x200;

// A text goes into a message as the address of a std::string_view and comes out through the address of a
// std::string; so do the texts of kWmSetText and kWmGetText.
inline LParam TextIn(const std::string_view& text) { return reinterpret_cast<LParam>(&text); }
inline LParam TextOut(std::string& text) { return reinterpret_cast<LParam>(&text); }

// Buttons. State of a check: 0 off, 1 on, 2 grey.
enum : MessageNumber {
    kBmGetCheck = kWmUser + 0,
    kBmSetCheck = kWmUser + 1,  // wParam: the state
    kBmGetState = kWmUser + 2,  // check state, 4 while pressed, 8 with the focus
    kBmSetState = kWmUser + 3,  // wParam: looks pressed
    kBmSetStyle = kWmUser + 4,  // wParam: the kBs... style
};

// Static texts and icons.
enum : MessageNumber {
    kStmSetIcon = kWmUser + 0,  // wParam: a BoxIcon
};

// Edit fields. Places count characters from 0; a line end is CR LF, two characters.
enum : MessageNumber {
    kEmGetSel = kWmUser + 0,  // start in the low, end in the high 16 bits
    // wParam 0: scrolls the caret into view; lParam: start and end; 0 and -1 select all, -1 as start nothing
    kEmSetSel = kWmUser + 1,
    kEmReplaceSel = kWmUser + 18,  // lParam: the text
    kEmLimitText = kWmUser + 21,   // wParam: the most characters that can be typed, 0 for 32767
};

// List boxes. Rows count from 0; the answer -1 is an error.
enum : MessageNumber {
    // Adds a text (lParam) at its sorted place or the end, or at row wParam (-1: the end); the answer is its
    // row. Owner-drawn lists without kLbsHasStrings take the row's datum as lParam instead.
    kLbAddString = kWmUser + 1,
    kLbInsertString = kWmUser + 2,
    kLbDeleteString = kWmUser + 3,  // wParam: the row; answers how many are left
    kLbResetContent = kWmUser + 5,
    kLbSetSel = kWmUser + 6,     // several choices: wParam selects or not; lParam: the row, -1 for all
    kLbSetCurSel = kWmUser + 7,  // wParam: the row, -1 for none
    kLbGetSel = kWmUser + 8,
    kLbGetCurSel = kWmUser + 9,
    kLbGetText = kWmUser + 10,  // wParam: the row; answers the length
    kLbGetTextLen = kWmUser + 11,
    kLbGetCount = kWmUser + 12,
    kLbSelectString = kWmUser + 13,  // as kLbFindString, and selects the row
    kLbGetTopIndex = kWmUser + 15,
    kLbFindString = kWmUser + 16,  // the next row after wParam that begins with the text, case-blind
    kLbGetSelCount = kWmUser + 17,
    kLbGetSelItems = kWmUser + 18,  // wParam: at most so many; lParam: address of a std::vector<int>
    kLbSetTopIndex = kWmUser + 24,
    kLbGetItemData = kWmUser + 26,
    kLbSetItemData = kWmUser + 27,
    kLbSetItemHeight = kWmUser + 33,  // lParam: pixels
    kLbGetItemHeight = kWmUser + 34,
};

// Combo boxes: the same for the list that drops from them.
enum : MessageNumber {
    kCbAddString = kWmUser + 3,
    kCbDeleteString = kWmUser + 4,
    kCbGetCount = kWmUser + 6,
    kCbGetCurSel = kWmUser + 7,
    kCbGetLbText = kWmUser + 8,
    kCbGetLbTextLen = kWmUser + 9,
    kCbInsertString = kWmUser + 10,
    kCbResetContent = kWmUser + 11,
    kCbFindString = kWmUser + 12,
    kCbSelectString = kWmUser + 13,
    kCbSetCurSel = kWmUser + 14,
    kCbShowDropDown = kWmUser + 15,  // wParam: opens or closes the list
    kCbGetItemData = kWmUser + 16,
    kCbSetItemData = kWmUser + 17,
    kCbGetDroppedState = kWmUser + 23,
};

enum : int {
    kBnClicked = 0,
    kBnDoubleClicked = 5,  // radio and owner-drawn buttons
    kEnSetFocus = 0x100,
    kEnKillFocus = 0x200,
    kEnChange = 0x300,
    kEnUpdate = 0x400,   // before the change is drawn
    kEnMaxText = 0x501,  // the limit kept something out
    kLbnSelChange = 1,
    kLbnDblClk = 2,
    kLbnSelCancel = 3,
    kLbnSetFocus = 4,
    kLbnKillFocus = 5,
    kCbnSelChange = 1,
    kCbnDblClk = 2,
    kCbnSetFocus = 3,
    kCbnKillFocus = 4,
    kCbnEditChange = 5,
    kCbnDropDown = 7,
};

// What a control answers to kWmGetDlgCode: the keys that it keeps from the dialog, and what it is.
enum : int {
    kDlgcWantArrows = 1,
    kDlgcWantTab = 2,
    kDlgcWantAllKeys = 4,
    kDlgcHasSetSel = 8,
    kDlgcDefPushButton = 0x10,
    kDlgcUndefPushButton = 0x20,
    kDlgcRadioButton = 0x40,
    kDlgcWantChars = 0x80,
    kDlgcStatic = 0x100,
    kDlgcButton = 0x2000,
};

// What kWmDrawItem and kWmMeasureItem point to.
struct DrawItem {
    enum Kind { kMenu = 1, kListBox = 2, kComboBox = 3, kButton = 4 };
    Kind kind;
    int controlId;
    int index;  // from 0
    bool selected;
    bool focused;
    bool disabled;
    bool focusOnly;  // only the focus has changed
    WindowId control;
    Canvas* canvas;
    Rect rect;
    intptr_t data;
};
struct MeasureItem {
    DrawItem::Kind kind;
    int controlId;
    int index;
    int width;
    int height;
    intptr_t data;
};

// --- Boxes ---

enum class BoxIcon { kNone = -1, kInformation = 0, kExclamation = 1, kStop = 2, kQuestion = 3 };
std::shared_ptr<const Surface> LoadSystemIcon(BoxIcon icon);

// A box with one OK button for when the program itself is broken: its loop dispatches nothing to any other
// window.
void ShowFatalBox(std::string_view caption, std::string_view text);

void MessageBeep(BoxIcon kind);

// --- File dialogs ---

struct FileDialog {
    bool save = false;
    WindowId owner = kNoWindow;
    std::string title;
    // Description and patterns in turn ("Packaged files", "*.q6r", "All files", "*.*"); patterns are
    // separated by semicolons.
    std::vector<std::string> filters;
    int filter = 0;                // from 0, the one shown first; afterwards the one chosen
    std::string folder;            // where it opens
    std::string name;              // what it proposes; afterwards the full path
    std::string defaultExtension;  // added to a typed name without one
    bool mustExist = false;
    bool askBeforeOverwriting = false;
    bool askBeforeCreating = false;
    std::string prompt;  // a line of text above the lists, or none
    // Sees each message first; nonzero: handled. Filter box and name field have the numbers below.
    DialogProc hook = nullptr;
    LParam hookParameter = 0;
};
constexpr int kFileDialogFilter = 1136;
constexpr int kFileDialogName = 1152;
constexpr int kFileDialogPrompt = 200;

// The player's current drive and folder follow the dialog and stay where it was left.
enum class FileDialogResult { kChosen, kCancelled, kFailed };
FileDialogResult RunFileDialog(FileDialog& dialog);

}  // namespace platform
