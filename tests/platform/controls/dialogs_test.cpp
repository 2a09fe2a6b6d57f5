/*
 * Drives dialogs and their controls with made-up keys, mouse clicks and messages on a test screen.
 * A modal dialog holds up the caller until it ends, so those tests queue their steps with
 * screen.Then before RunDialog; modeless ones are made by Show, and the test then sends input and
 * handles it with screen.Run or RunKeys. Dialog messages go through the one global `onMessage`,
 * which a test replaces to count, answer or throw. Tests of the edit text and of the artwork
 * reader need no window.
 */
#include "platform/controls/dialogs.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "platform/controls/control_edit_text.h"
#include "platform/drawing/art.h"
#include "platform/system/codepage.h"
#include "platform/windows/clipboard.h"
#include "platform/windows/cursors.h"
#include "platform/windows/screen.h"
#include "tests/platform/test_screen.h"

namespace platform {
namespace {

constexpr uint32_t kTab = kWsTabStop;

// A dialog with one of everything that keys and mouse can reach.
DialogTemplate Form(std::vector<DialogItem> items) {
    // The style leaves out kWsVisible, which Show adds for modeless dialogs.
    DialogTemplate form;
    form.caption = "Test";
    form.style = kWsPopup | kWsCaption | kWsSysMenu | kDsModalFrame;
    form.width = 200;
    form.height = 150;
    form.face = "Helv";
    form.pointSize = 8;
    form.items = std::move(items);
    return form;
}

DialogItem Button(std::string text, int id, uint32_t kind, int x) {
    // All buttons stand at the same height and are 40 wide, so two in one form need places such as
    // 0 and 50.
    return {"button", std::move(text), id, kind | kTab, x, 130, 40, 14};
}

// What the dialog procedure at hand does; set by each test.
std::function<LResult(WindowId, MessageNumber, WParam, LParam)> onMessage;
// A plain function, as a window class needs, which passes the call on to whatever the test has
// set. Those lambdas often refer to locals of the test, so the fixture puts EndByButton back
// before the next one.
LResult DialogProcedure(WindowId dialog, MessageNumber message, WParam wParam, LParam lParam) {
    return onMessage ? onMessage(dialog, message, wParam, lParam) : 0;
}
// The dialog's result is the number of the pressed button: wParam carries the control's number,
// the high word of lParam what happened to it.
LResult EndByButton(WindowId dialog, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmInitDialog) return 1;
    if (message == kWmCommand && HighWord(lParam) == kBnClicked)
        EndDialog(dialog, static_cast<intptr_t>(wParam));
    return 0;
}

int ownerMessages = 0;
LResult OwnerProcedure(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    // Counts the messages the owner gets, so a test can tell whether the owner ran while a dialog
    // or box was up.
    if (message == kWmUser) return ++ownerMessages;
    return DefWindowProc(window, message, wParam, lParam);
}

class DialogTest : public testing::Test {
 protected:
    // `screen` is a member and so exists before this body makes a window on it. The last call
    // handles what making the owner has posted, so tests start with an empty queue.
    DialogTest() {
        onMessage = EndByButton;
        ownerMessages = 0;
        RegisterClass({"owner", OwnerProcedure, 0, 0, 0, kColorWindow});
        owner = CreateWindow("owner", "Owner", kWsCaption | kWsVisible, {0, 0, 600, 400}, kNoWindow, 0, 0);
        screen.Run();
    }
    // Returns only when the dialog has ended; without a queued step or an EndDialog in the
    // procedure it would wait on.
    intptr_t RunDialog(const DialogTemplate& form) { return DialogBoxParam(form, owner, DialogProcedure, 0); }

    // A dialog that stays while the test asks and tells its controls.
    WindowId Show(std::vector<DialogItem> items) {
        // Returns at once with the dialog active and its first messages handled, so a test can
        // read focus and selection straight away.
        DialogTemplate form = Form(std::move(items));
        form.style |= kWsVisible;
        WindowId dialog = CreateDialogParam(form, owner, DialogProcedure, 0);
        SetActiveWindow(dialog);
        screen.Run();
        return dialog;
    }
    // Keys reach a modeless dialog through its program's loop.
    void RunKeys(WindowId dialog) {
        Message message;
        // Messages are removed as they are read, or the loop would not end. IsDialogMessage comes
        // first because it takes the keys that move the focus or press buttons; only what it
        // leaves goes to the controls.
        while (PeekMessage(message, kNoWindow, 0, 0, Peek::kRemove)) {
            if (IsDialogMessage(dialog, message)) continue;
            TranslateMessage(message);
            DispatchMessage(message);
        }
    }

    TestScreen screen;
    WindowId owner;
};

// --- Modal dialogs ---

TEST_F(DialogTest, ModalDialogDisablesItsOwnerWhichGoesOnWorking) {
    // The steps run in turn inside the dialog's loop. The message posted in the first has been
    // handled by the second, which shows that a disabled owner still gets its messages.
    screen.Then([&] {
        EXPECT_FALSE(IsWindowEnabled(owner));
        PostMessage(owner, kWmUser, 0, 0);
    });
    screen.Then([&] {
        EXPECT_EQ(ownerMessages, 1);
        TestScreen::Key(kVkReturn);
    });
    // Button 5 comes first and has the focus, so Enter means 5 although 7 is the default.
    EXPECT_EQ(RunDialog(Form({Button("Other", 5, 0, 0), Button("OK", 7, kBsDefPushButton, 50)})), 5)
        << "the focused button is pressed, not the default one";
    EXPECT_TRUE(IsWindowEnabled(owner));
    EXPECT_EQ(GetActiveWindow(), owner);
}

TEST_F(DialogTest, EndDialogWhileTheDialogIsMade) {
    // Ending during kWmInitDialog must keep the result 42 and skip showing the dialog altogether.
    onMessage = [](WindowId dialog, MessageNumber message, WParam, LParam) -> LResult {
        EXPECT_NE(message, kWmPaint) << "never shown";
        if (message == kWmInitDialog) EndDialog(dialog, 42);
        return 0;
    };
    EXPECT_EQ(RunDialog(Form({})), 42);
    EXPECT_TRUE(IsWindowEnabled(owner));
}

TEST_F(DialogTest, QuitEndsAllDialogsAndReachesTheProgramsLoop) {
    // The first step opens a second dialog inside the first, and the step queued there posts the
    // quit. Both dialogs give 0, and the quit with its code 3 must still be there for the loop
    // outside.
    screen.Then([&] {
        screen.Then([] { PostQuitMessage(3); });
        EXPECT_EQ(RunDialog(Form({})), 0);
    });
    EXPECT_EQ(RunDialog(Form({})), 0);
    Message message;
    EXPECT_FALSE(GetMessage(message));
    EXPECT_EQ(message.wParam, 3u);
    EXPECT_TRUE(IsWindowEnabled(owner));
}

TEST_F(DialogTest, ErrorThrownInADialogLeavesNothingBehind) {
    // Throws once while the dialog is being made and once from its running loop; both ways must
    // destroy the dialog and enable the owner again.
    for (MessageNumber when : {kWmInitDialog, kWmCommand}) {
        WindowId thrower = kNoWindow;
        onMessage = [&](WindowId dialog, MessageNumber message, WParam, LParam) -> LResult {
            // Noted at each message before any throw, so the test knows which window must be gone.
            thrower = dialog;
            if (message == when) throw std::runtime_error("broken");
            return 0;
        };
        // Escape brings about the command that throws. The other round queues nothing, since its
        // dialog ends before a step could run.
        if (when == kWmCommand) screen.Then([] { TestScreen::Key(kVkEscape); });
        EXPECT_THROW(RunDialog(Form({Button("OK", 1, kBsDefPushButton, 0)})), std::runtime_error);
        EXPECT_FALSE(IsWindow(thrower));
        EXPECT_TRUE(IsWindowEnabled(owner));
    }
    onMessage = EndByButton;
    screen.Then([] { TestScreen::Key(kVkReturn); });
    EXPECT_EQ(RunDialog(Form({Button("OK", 1, kBsDefPushButton, 0)})), 1) << "and the next one works";
}

TEST_F(DialogTest, UnknownClassInATemplateMakesNoDialog) {
    // -1 tells a dialog that could not be made from one that ended with a result.
    EXPECT_EQ(RunDialog(Form({{"no such class", "", 1, 0, 0, 0, 10, 10}})), -1);
    EXPECT_TRUE(IsWindowEnabled(owner));
}

TEST_F(DialogTest, CloseBoxIsTheCancelButton) {
    // The form has no buttons, so closing itself must produce the command with kIdCancel, which
    // EndByButton turns into the result.
    screen.Then([] { SendMessage(GetActiveWindow(), kWmClose, 0, 0); });
    EXPECT_EQ(RunDialog(Form({})), kIdCancel);
}

// A window procedure and not a dialog procedure, so it ends in DefDlgProc. By asking for all keys
// it gets Tab as an ordinary key instead of a move of the focus.
LResult PictureProcedure(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmGetDlgCode) return kDlgcWantAllKeys;
    if (message == kWmKeyDown) EndDialog(window, static_cast<intptr_t>(wParam));
    return DefDlgProc(window, message, wParam, lParam);
}

TEST_F(DialogTest, DialogOfAnotherClassWithoutControlsTakesAllKeys) {
    RegisterClass({"picture", PictureProcedure, 0, 0, 0, kColorWindow});
    DialogTemplate form = Form({});
    form.className = "picture";
    screen.Then([] { TestScreen::Key(kVkTab); });
    // There is no dialog procedure; the result is the key that the class's own procedure passes to
    // EndDialog.
    EXPECT_EQ(DialogBoxParam(form, owner, nullptr, 0), kVkTab);
}

// --- Keys of dialogs ---

TEST_F(DialogTest, TabArrowsAndLettersMoveTheFocus) {
    // The radio buttons 13 to 15 form one group, from one kWsGroup to the next at 16, and only 13
    // is a stop for Tab. The label 10 cannot take the focus, so its letter goes on to 11.
    WindowId dialog = Show({{"static", "&Name:", 10, 0, 0, 0, 30, 8},
                            {"edit", "Anna", 11, kTab | kEsAutoHScroll, 40, 0, 60, 12},
                            {"edit", "", 12, kTab | kWsDisabled, 40, 20, 60, 12},
                            {"button", "&One", 13, kBsAutoRadioButton | kTab | kWsGroup, 0, 40, 50, 10},
                            {"button", "&Two", 14, kBsAutoRadioButton, 0, 50, 50, 10},
                            {"button", "T&hree", 15, kBsAutoRadioButton, 0, 60, 50, 10},
                            {"button", "&Check", 16, kBsAutoCheckBox | kTab | kWsGroup, 0, 80, 50, 10}});
    // Handles the key through RunKeys, so that the dialog gets to see it before the control does.
    auto focusAfter = [&](int key, std::initializer_list<int> held = {}, const char* text = "") {
        TestScreen::Key(key, text, held);
        RunKeys(dialog);
        return GetControlId(GetFocus());
    };
    auto checked = [&](int id) { return SendDlgItemMessage(dialog, id, kBmGetCheck, 0, 0) == 1; };

    EXPECT_EQ(GetControlId(GetFocus()), 11);
    // The low word is the start of the selection and the high word its end: 0 to 4 covers "Anna".
    EXPECT_EQ(SendDlgItemMessage(dialog, 11, kEmGetSel, 0, 0), MakeLParam(0, 4)) << "all of it is selected";
    EXPECT_EQ(focusAfter(kVkTab), 13) << "disabled fields are left out";
    EXPECT_EQ(focusAfter(kVkUp), 15) << "arrows go round in the group";
    EXPECT_TRUE(checked(15));
    EXPECT_EQ(focusAfter(kVkDown), 13);
    EXPECT_TRUE(checked(13));
    EXPECT_FALSE(checked(15));
    EXPECT_EQ(focusAfter(kVkTab), 16);
    // Plain letters work as shortcuts here because a check box, unlike a field, does not take
    // text.
    EXPECT_EQ(focusAfter('C', {}, "c"), 16);
    EXPECT_TRUE(checked(16)) << "a letter also presses";
    EXPECT_EQ(focusAfter('N', {}, "n"), 11) << "a label's letter means the field behind it";
    // 11 is the first stop, so going back from it leads round to the last one, 16.
    EXPECT_EQ(focusAfter(kVkTab, {kVkShift}), 16);
    // With Alt the letter chooses 14 and checks it; "T&hree" answers to H, so T means only one
    // button.
    EXPECT_EQ(focusAfter('T', {kVkMenu}, "t"), 14);
    EXPECT_TRUE(checked(14));
}

TEST_F(DialogTest, EnterPressesTheDefaultButtonFromAField) {
    // The focus is in the field, which does not take Enter for itself, so the default button 6 is
    // pressed and not 5, the first.
    screen.Then([] { TestScreen::Key(kVkReturn); });
    EXPECT_EQ(RunDialog(Form({{"edit", "", 11, kTab, 0, 0, 60, 12},
                              Button("A", 5, 0, 0),
                              Button("B", 6, kBsDefPushButton, 50)})),
              6);
    // Escape gives kIdCancel even though no button has that number.
    screen.Then([] { TestScreen::Key(kVkEscape); });
    EXPECT_EQ(RunDialog(Form({Button("A", 5, 0, 0)})), kIdCancel);
}

// --- Controls ---

TEST_F(DialogTest, ButtonIsPressedOnlyWhenReleasedOnIt) {
    int clicks = 0;
    onMessage = [&](WindowId, MessageNumber message, WParam wParam, LParam lParam) -> LResult {
        if (message == kWmCommand && wParam == 5 && HighWord(lParam) == kBnClicked) ++clicks;
        return 0;
    };
    WindowId dialog = Show({Button("Press", 5, 0, 0)});
    Point middle = TestScreen::MiddleOf(GetDlgItem(dialog, 5));
    TestScreen::Press(middle);
    // The button is 14 units high, so 60 pixels lower is outside it and the press is dropped.
    TestScreen::Release(middle + Point(0, 60));
    screen.Run();
    EXPECT_EQ(clicks, 0);
    TestScreen::Click(middle);
    screen.Run();
    EXPECT_EQ(clicks, 1);
    // A disabled button lets the click pass without a command, so the count stays at 1.
    EnableWindow(GetDlgItem(dialog, 5), false);
    TestScreen::Click(middle);
    screen.Run();
    EXPECT_EQ(clicks, 1);
}

TEST_F(DialogTest, EditFieldTypesSelectsAndLimits) {
    WindowId dialog = Show({{"edit", "", 11, kTab | kEsAutoHScroll, 0, 0, 60, 12}});
    WindowId field = GetDlgItem(dialog, 11);
    TestScreen::Type("abc def");
    // Control and Shift with Left select back to the start of the word: characters 4 to 7, "def".
    TestScreen::Key(kVkLeft, {}, {kVkShift, kVkControl});
    screen.Run();
    EXPECT_EQ(SendMessage(field, kEmGetSel, 0, 0), MakeLParam(4, 7));
    SendMessage(field, kWmCut, 0, 0);
    EXPECT_EQ(GetWindowText(field), "abc ");
    EXPECT_EQ(GetClipboardText(), "def");

    // The caret goes to the start, so the paste lands before "abc "; undo takes the whole paste
    // back at once.
    TestScreen::Key(kVkHome);
    screen.Run();
    SendMessage(field, kWmPaste, 0, 0);
    EXPECT_EQ(GetWindowText(field), "defabc ");
    SendMessage(field, kWmUndo, 0, 0);
    EXPECT_EQ(GetWindowText(field), "abc ");

    // Four characters are there and six allowed, so "wx" fits and "y" and "z" give one beep each.
    SendMessage(field, kEmLimitText, 6, 0);
    TestScreen::Key(kVkEnd);
    TestScreen::Type("wxyz");
    screen.Run();
    EXPECT_EQ(GetWindowText(field), "abc wx");
    EXPECT_EQ(screen.beeps(), 2);

    SetClipboardText("one\r\ntwo");
    // An end of -1 means the end of the text, so the paste replaces everything.
    SendMessage(field, kEmSetSel, 0, MakeLParam(0, -1));
    SendMessage(field, kWmPaste, 0, 0);
    EXPECT_EQ(GetWindowText(field), "one") << "a single line takes a single line";
}

TEST_F(DialogTest, EditFieldKeepsCharactersOfTwoBytesWhole) {
    // The code page is global, so it is set back to 1252 at the end. In 932 both characters of the
    // input take two bytes, and the second byte of each is a backslash, which must not be taken
    // for a character.
    SetCodePage(932);
    WindowId dialog = Show({{"edit", "", 11, kTab | kEsAutoHScroll, 0, 0, 60, 12}});
    WindowId field = GetDlgItem(dialog, 11);
    InputEvent fromInputMethod;
    fromInputMethod.kind = InputEvent::kKeyDown;
    fromInputMethod.text = "a\u8868\u30BD";
    PutInput(fromInputMethod);
    // Left steps over the last character as a whole, and Backspace then removes both bytes of the
    // one before it: five bytes become three.
    TestScreen::Key(kVkLeft);
    TestScreen::Key(kVkBack);
    screen.Run();
    EXPECT_EQ(GetWindowText(field), "a\x83\\");
    // One byte is free, but the character needs two, so the paste must add nothing.
    SendMessage(field, kEmLimitText, 4, 0);
    SetClipboardText("\x95\\");
    SendMessage(field, kWmPaste, 0, 0);
    EXPECT_EQ(GetWindowText(field), "a\x83\\") << "half of it would have fitted";
    SetCodePage(1252);
}

TEST_F(DialogTest, ProtectedFieldsKeepTheirText) {
    WindowId dialog = Show({{"edit", "fixed", 11, kTab | kEsReadOnly, 0, 0, 60, 12}});
    // Typing and Delete are tried separately, since they change a field in different ways.
    TestScreen::Type("x");
    TestScreen::Key(kVkDelete);
    screen.Run();
    EXPECT_EQ(GetDlgItemText(dialog, 11), "fixed");
}

TEST(EditTextTest, TypingIsUndoneTogetherAndUndoIsUndone) {
    EditText text;
    text.SetText("ab");
    text.MoveCaret(2, false);
    // True marks a replacement as typing, which joins it to the typing before it: one undo takes
    // back both "c" and "d". A second undo brings them back, since undo is itself a change that
    // can be undone.
    text.Replace("c", true);
    text.Replace("d", true);
    text.Undo();
    EXPECT_EQ(text.text(), "ab");
    text.Undo();
    EXPECT_EQ(text.text(), "abcd");
    // An end past the text is cut to its length of 4.
    text.Select(1, 99);
    EXPECT_EQ(text.Selected(), "bcd");
}

std::string TextOfRow(WindowId list, int row) {
    // The list writes into the string through the pointer inside lParam, so the string has to live
    // until SendMessage returns.
    std::string text;
    SendMessage(list, kLbGetText, static_cast<WParam>(row), TextOut(text));
    return text;
}

TEST_F(DialogTest, ListSortsSearchesAndTellsItsChoice) {
    std::vector<int> told;
    onMessage = [&](WindowId, MessageNumber message, WParam, LParam lParam) -> LResult {
        if (message == kWmCommand) told.push_back(HighWord(lParam));
        return 0;
    };
    WindowId dialog = Show({{"listbox", "", 11, kTab | kLbsNotify | kLbsSort, 0, 0, 60, 50}});
    WindowId list = GetDlgItem(dialog, 11);
    // Sorting ignores case: Apple, fig, peach, pear. Row 4 is the first that does not exist and
    // gives -1.
    for (const char* text : {"pear", "Apple", "peach", "fig"})
        SendMessage(list, kLbAddString, 0, TextIn(text));
    EXPECT_EQ(TextOfRow(list, 0), "Apple");
    EXPECT_EQ(TextOfRow(list, 2), "peach");
    EXPECT_EQ(SendMessage(list, kLbGetText, 4, 0), -1);

    told.clear();
    // The letters are gathered into one search: "pea" fits peach in row 2 as well, and only the
    // "r" leads to row 3.
    TestScreen::Type("pear");
    screen.Run();
    EXPECT_EQ(SendMessage(list, kLbGetCurSel, 0, 0), 3);
    TestScreen::Key(kVkHome);
    screen.Run();
    EXPECT_EQ(SendMessage(list, kLbGetCurSel, 0, 0), 0);
    int rowHeight = static_cast<int>(SendMessage(list, kLbGetItemHeight, 0, 0));
    // The 4 are two border pixels above and two below; the list has cut its height so that no row
    // shows in part.
    EXPECT_EQ((GetWindowRect(list).height() - 4) % rowHeight, 0) << "whole rows only";
    // Past the border and the first row, then half a row down, which is the middle of row 1.
    Point second = GetWindowRect(list).origin() + Point(10, 2 + rowHeight + rowHeight / 2);
    told.clear();
    TestScreen::Click(second);
    TestScreen::Click(second);
    screen.Run();
    EXPECT_EQ(SendMessage(list, kLbGetCurSel, 0, 0), 1);
    // The first click changes the choice and the second, at the same place, counts as a double
    // click without telling of a change again.
    EXPECT_EQ(told, (std::vector<int>{kLbnSelChange, kLbnDblClk}));
    // Deleting the chosen row leaves no choice instead of passing it to a neighbour.
    SendMessage(list, kLbDeleteString, 1, 0);
    EXPECT_EQ(SendMessage(list, kLbGetCurSel, 0, 0), -1);
}

TEST_F(DialogTest, ListWithSeveralChoices) {
    WindowId dialog = Show({{"listbox", "", 11, kTab | kLbsExtendedSel, 0, 0, 60, 80}});
    WindowId list = GetDlgItem(dialog, 11);
    for (const char* text : {"a", "b", "c", "d"}) SendMessage(list, kLbAddString, 0, TextIn(text));
    // Home chooses row 0, Down moves the choice to 1, and Shift with Down stretches it to 2.
    TestScreen::Key(kVkHome);
    TestScreen::Key(kVkDown);
    TestScreen::Key(kVkDown, {}, {kVkShift});
    screen.Run();
    std::vector<int> rows;
    // At most 10 rows are asked for; the answer is how many were written into the vector.
    EXPECT_EQ(SendMessage(list, kLbGetSelItems, 10, reinterpret_cast<LParam>(&rows)), 2);
    EXPECT_EQ(rows, (std::vector<int>{1, 2}));
    // Row -1 stands for all rows, so the count becomes 4.
    SendMessage(list, kLbSetSel, 1, -1);
    EXPECT_EQ(SendMessage(list, kLbGetSelCount, 0, 0), 4);
}

TEST_F(DialogTest, OwnerDrawsAndMeasuresRows) {
    std::vector<intptr_t> drawn;
    // Has to be set before Show, because the list asks for its row height while it is made.
    onMessage = [&](WindowId, MessageNumber message, WParam, LParam lParam) -> LResult {
        if (message == kWmMeasureItem) reinterpret_cast<MeasureItem*>(lParam)->height = 20;
        if (message == kWmDrawItem) drawn.push_back(reinterpret_cast<DrawItem*>(lParam)->data);
        return message == kWmDrawItem || message == kWmMeasureItem;
    };
    WindowId dialog = Show({{"listbox", "", 11, kTab | kLbsOwnerDrawFixed, 0, 0, 60, 80}});
    EXPECT_EQ(SendDlgItemMessage(dialog, 11, kLbGetItemHeight, 0, 0), 20);
    // Such a list keeps the number it is given instead of a text, and hands it back as `data` when
    // a row is to be drawn.
    SendDlgItemMessage(dialog, 11, kLbAddString, 0, 70);
    SendDlgItemMessage(dialog, 11, kLbAddString, 0, 71);
    // Forgets drawing asked for so far, so that only the painting in Run is counted: one call a
    // row, in order.
    drawn.clear();
    screen.Run();
    EXPECT_EQ(drawn, (std::vector<intptr_t>{70, 71}));
}

TEST_F(DialogTest, ComboBoxDropsChoosesAndTakesBack) {
    int changes = 0;
    onMessage = [&](WindowId, MessageNumber message, WParam, LParam lParam) -> LResult {
        if (message == kWmCommand && HighWord(lParam) == kCbnSelChange) ++changes;
        return 0;
    };
    WindowId dialog = Show({{"combobox", "", 11, kTab | kCbsDropDownList, 0, 0, 60, 80}});
    WindowId combo = GetDlgItem(dialog, 11);
    for (const char* text : {"one", "two", "three"}) SendMessage(combo, kCbAddString, 0, TextIn(text));
    // A choice made by message is not reported; the count of changes further down includes only
    // the one made by mouse.
    SendMessage(combo, kCbSetCurSel, 0, 0);
    EXPECT_EQ(GetWindowText(combo), "one");

    Rect field = GetWindowRect(combo);
    TestScreen::Click(TestScreen::MiddleOf(combo));
    screen.Run();
    EXPECT_TRUE(SendMessage(combo, kCbGetDroppedState, 0, 0));
    // List rows are 13 pixels high and begin below the field: two rows and 6 pixels down is inside
    // the third, "three".
    TestScreen::Click({field.left + 10, field.bottom + 13 * 2 + 6});
    screen.Run();
    EXPECT_FALSE(SendMessage(combo, kCbGetDroppedState, 0, 0));
    EXPECT_EQ(GetWindowText(combo), "three");
    EXPECT_EQ(changes, 1);

    // This is F4, which opens the list; Up moves to "two", and Escape must go back to "three".
    // RunKeys is used because the dialog, which would take Escape as cancel, must leave it to the
    // open list.
    TestScreen::Key(kVkF1 + 3);
    TestScreen::Key(kVkUp);
    TestScreen::Key(kVkEscape);
    RunKeys(dialog);
    EXPECT_EQ(GetWindowText(combo), "three") << "Esc takes the choice back and leaves the dialog open";
    EXPECT_TRUE(IsWindow(dialog));
}

TEST_F(DialogTest, ListScrollsByItsBar) {
    // A point 4 pixels in from a corner of the list lies on an arrow of its scroll bar.
    constexpr int kRows = 100, kOnArrow = 4;
    WindowId dialog = Show({{"listbox", "", 11, kTab, 0, 0, 60, 80}});
    WindowId list = GetDlgItem(dialog, 11);
    for (int row = 0; row < kRows; ++row) SendMessage(list, kLbAddString, 0, TextIn("row"));
    Rect place = GetWindowRect(list);
    auto top = [&] { return SendMessage(list, kLbGetTopIndex, 0, 0); };
    TestScreen::Click({place.right - kOnArrow, place.bottom - kOnArrow});
    screen.Run();
    EXPECT_EQ(top(), 1);
    // The upper arrow is as high as the bar is wide, so a little below it lies the thumb, which is
    // still near the top. Letting go below the list drags it to the end.
    TestScreen::Press(
        {place.right - kOnArrow, place.top + GetSystemMetrics(Metric::kVScrollWidth) + kOnArrow});
    TestScreen::Release({place.right - kOnArrow, place.bottom + 50});
    screen.Run();
    const LResult dragged = top();
    // A top row of 100 is too far and is cut to the last possible one. The dragged position is
    // kept beforehand to compare with it.
    SendMessage(list, kLbSetTopIndex, kRows, 0);
    EXPECT_GT(dragged, kRows / 2);
    EXPECT_EQ(dragged, top()) << "the thumb is at the end";
}

// --- The box for a broken program ---

TEST_F(DialogTest, FatalBoxLetsNobodyElseRun) {
    InputEvent enter;
    enter.kind = InputEvent::kKeyDown;
    enter.virtualKey = kVkReturn;
    // The box looks for input by itself: eight looks find nothing, and the ninth finds Enter,
    // which closes it.
    for (int i = 0; i < 8; ++i) screen.AtNextLook({});
    screen.AtNextLook(enter);
    Surface before = ScreenPicture({0, 0, 640, 480});
    // Posted before the box opens, so it waits in the queue all the while; a box with an ordinary
    // message loop would deliver it.
    PostMessage(owner, kWmUser, 0, 0);
    ShowFatalBox("Internal Error", "broken, 1");
    EXPECT_EQ(ownerMessages, 0);
    Surface after = ScreenPicture({0, 0, 640, 480});
    bool isSame = true;
    for (int y = 0; y < 480; ++y)
        isSame &= std::equal(before.Row(y), before.Row(y) + before.stride(), after.Row(y));
    EXPECT_TRUE(isSame) << "the screen is put back";
    screen.Run();
    EXPECT_EQ(ownerMessages, 1) << "what waited comes afterwards";
}

// --- Artwork ---

TEST(ArtTest, BrokenPicturesAreRefused) {
    // The accepted form has a comment, a colour of six digits for a letter, a hot spot of two
    // numbers, an empty line and then the rows, which may differ in length.
    EXPECT_TRUE(ReadArt("# a\nX = 000000\nhot 1,2\n\nXX\nX\n"));
    // In turn: nothing at all, a colour of two digits, a letter without a colour, a hot spot with
    // one number, and a colour without its equals sign.
    for (const char* text : {"", "X = 00\n\nX\n", "X = 000000\n\nXY\n", "hot 1\n\n", "X 000000\n\nX\n"}) {
        EXPECT_FALSE(ReadArt(text)) << text;
    }
}

TEST(ArtTest, EveryPromisedCursorAndIconIsThere) {
    for (int number : {kCursorArrow, kCursorIBeam, kCursorWait, kCursorCross, kCursorSizeNorthWestSouthEast,
                       kCursorSizeNorthEastSouthWest, kCursorSizeWestEast, kCursorSizeNorthSouth, 101, 102,
                       103, 104, 120, 121, 122, 123}) {
        EXPECT_NE(LoadCursor(number), nullptr) << number;
    }
    EXPECT_EQ(LoadCursor(1), nullptr);
    for (int kind = 0; kind < 4; ++kind) EXPECT_NE(LoadSystemIcon(static_cast<BoxIcon>(kind)), nullptr);
}

}  // namespace
}  // namespace platform
