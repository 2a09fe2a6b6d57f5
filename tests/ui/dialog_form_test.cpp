/*
 * Checks dialog forms through a handler that stands in for a form's own code. The fixture opens
 * one form over a main window, and the handler writes down the events and drawn rows in globals
 * before passing most events to the default. Tests then press buttons or send messages and compare
 * the events in their order. The globals are cleared when a fixture is made, and the events again
 * after each opening.
 */
#include "player/ui/dialog_form.h"

#include <gtest/gtest.h>

#include "player/ui/dialog_items.h"
#include "player/ui/progress.h"
#include "tests/platform/test_screen.h"

namespace player {
namespace {

using namespace platform;

constexpr int kFindForm = 100;

std::vector<FormEvent> events;
// What the handler answers when asked whether the form is modal. 0 disables the owner, while 2
// leaves it enabled; it must be set before the form is opened.
int modality = 2;
std::vector<std::string> drawnRows;

// The question about modality and the row commands are answered here and not recorded as events.
// Focus changes are passed on but not recorded either, as they would mix with the events that the
// tests compare.
intptr_t Handler(FormEvent event, FormRecord& record) {
    if (event == FormEvent::kIsModal) return modality;
    if (record.command == FormCommand::kMeasureRow) return 16;
    if (record.command == FormCommand::kDrawRow) {
        drawnRows.push_back(record.row->text);
        return 0;
    }
    bool isFocus = record.command == FormCommand::kFocusGained || record.command == FormCommand::kFocusLost;
    if (!isFocus) events.push_back(event);
    return DialogFormDefaultEvent(event, record);
}

class FormTest : public testing::Test {
 protected:
    FormTest() {
        events.clear();
        drawnRows.clear();
        modality = 2;
        RegisterClass({"main", DefWindowProc, 0, 0, 0, kColorWindow});
        owner = CreateWindow("main", "Main", kWsCaption | kWsVisible, {20, 20, 600, 400}, kNoWindow, 0, 0);
        SetMainWindow(owner);
        RegisterDialogClasses();
        SetFormHandler(kFindForm, Handler);
        dialog = Open();
    }
    WindowId Open() {
        WindowId window = OpenDialogForm(kFindForm, 0);
        screen.Run();
        // Opening sends events of its own. They are dropped after the queue has run, so that a
        // test sees only what it causes itself.
        events.clear();
        return window;
    }
    void Click(int id) {
        screen.Click(screen.MiddleOf(GetDlgItem(dialog, id)));
        screen.Run();
    }

    TestScreen screen;
    WindowId owner;
    WindowId dialog;
};

using Events = std::vector<FormEvent>;

TEST_F(FormTest, CancelIsToldBeforeTheEndAndOkIsNot) {
    ASSERT_TRUE(IsWindowVisible(dialog));
    EXPECT_EQ(FindDialogForm(kFindForm), dialog);
    Click(kIdCancel);
    EXPECT_EQ(events, (Events{FormEvent::kMayPress, FormEvent::kCommand, FormEvent::kCancelled,
                              FormEvent::kClosing, FormEvent::kRelease}));
    EXPECT_FALSE(IsWindow(dialog));

    dialog = Open();
    Click(kIdOk);
    EXPECT_EQ(events,
              (Events{FormEvent::kMayPress, FormEvent::kCommand, FormEvent::kClosing, FormEvent::kRelease}));
}

// Closing from the system menu counts as OK while that button is enabled. With OK disabled it
// becomes a cancel, which the handler is told once.
TEST_F(FormTest, TheCloseBoxIsOkUnlessThatIsDisabled) {
    SendMessage(dialog, kWmSysCommand, kScClose, 0);
    EXPECT_EQ(std::count(events.begin(), events.end(), FormEvent::kCancelled), 0);
    EXPECT_FALSE(IsWindow(dialog));

    dialog = Open();
    EnableWindow(GetDlgItem(dialog, kIdOk), false);
    SendMessage(dialog, kWmSysCommand, kScClose, 0);
    EXPECT_EQ(std::count(events.begin(), events.end(), FormEvent::kCancelled), 1);
    EXPECT_FALSE(IsWindow(dialog));
}

TEST_F(FormTest, AModalFormDisablesTheOtherWindowsWhileItIsOpen) {
    EXPECT_TRUE(IsWindowEnabled(owner));
    modality = 0;
    // The form of the fixture is already open with 2, so the owner is disabled by this second form
    // alone.
    WindowId modal = Open();
    EXPECT_FALSE(IsWindowEnabled(owner));
    CloseDialogForm(modal, kIdOk, false);
    EXPECT_TRUE(IsWindowEnabled(owner));
}

TEST_F(FormTest, ListsCountFromOneAndTheirRowsAreDrawnByTheHandler) {
    constexpr int kList = 4;
    // 0 stands for no selection, since rows count from one. Asking for the data of row 3 of 2
    // gives 0 as well.
    EXPECT_EQ(GetListSelection(dialog, kList), 0);
    EXPECT_EQ(AddListString(dialog, kList, "Harbour", 71), 1);
    EXPECT_EQ(AddListString(dialog, kList, "Lighthouse", 72), 2);
    SetListSelection(dialog, kList, 2);
    EXPECT_EQ(GetListSelection(dialog, kList), 2);
    EXPECT_EQ(GetListItemData(dialog, kList, 2), 72);
    EXPECT_EQ(GetListItemData(dialog, kList, 3), 0);
    // Rows may have been drawn while the list was filled. Clearing here leaves just the one pass
    // that turning redraw on brings about.
    drawnRows.clear();
    SetListRedraw(dialog, kList, true);
    EXPECT_EQ(drawnRows, (std::vector<std::string>{"Harbour", "Lighthouse"}));
}

}  // namespace
}  // namespace player
