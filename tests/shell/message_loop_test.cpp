#include "player/shell/message_loop.h"

#include <gtest/gtest.h>

#include "player/shell/main_window.h"
#include "player/ui/dialog_form.h"
#include "tests/platform/test_screen.h"

namespace player {
namespace {

using namespace platform;

TEST(MessageLoopTest, AFormTypesEachLetterOnceAndMovesByTab) {
    TestScreen screen;
    RegisterMainWindowClass();
    RegisterDialogClasses();
    constexpr int kFindForm = 100, kText = 3, kList = 4;
    SetFormHandler(kFindForm, [](FormEvent event, FormRecord& record) {
        return event == FormEvent::kIsModal ? 2 : DialogFormDefaultEvent(event, record);
    });
    WindowId form = OpenDialogForm(kFindForm, 0);
    ASSERT_EQ(GetFocus(), GetDlgItem(form, kText));
    screen.Type("sea");
    PumpAllMessages();
    EXPECT_EQ(GetDlgItemText(form, kText), "sea");
    screen.Key(kVkTab, "\t");
    PumpAllMessages();
    EXPECT_EQ(GetFocus(), GetDlgItem(form, kList));
    EXPECT_EQ(GetDlgItemText(form, kText), "sea");
}

TEST(MessageLoopTest, OnlyTheMainWindowsCloseBoxEndsAWait) {
    TestScreen screen;
    RegisterMainWindowClass();
    PumpAllMessages();
    WindowId other = CreateWindow("static", "", kWsPopup | kWsVisible, {0, 0, 9, 9}, GetMainWindow(), 0, 0);
    PostMessage(GetMainWindow(), kWmSysCommand, kScMaximize, 0);
    PostMessage(other, kWmSysCommand, kScClose, 0);
    EXPECT_TRUE(PumpAllMessages());
    EXPECT_FALSE(IsWindow(other));
    PostMessage(GetMainWindow(), kWmSysCommand, kScClose, 0);
    EXPECT_FALSE(PumpAllMessages());
    EXPECT_EQ(PumpMessages(), Pumped::kClosing) << "the message stays for the main loop";
}

std::vector<MessageNumber> seen;
LResult Listen(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (message >= kWmKeyDown && message <= kWmKeyLast) seen.push_back(message);
    return DefWindowProc(window, message, wParam, lParam);
}

TEST(MessageLoopTest, AnAccentOfTwoKeysIsOneCharacter) {
    TestScreen screen;
    seen.clear();
    RegisterClass({"listener", Listen, 0, 0, 0, kColorWindow});
    SetFocus(CreateWindow("listener", "", kWsPopup | kWsVisible, {0, 0, 90, 90}, kNoWindow, 0, 0));
    InputEvent accent;
    accent.kind = InputEvent::kKeyDown;
    accent.virtualKey = 0xDD;
    accent.text = "\u00B4";
    accent.deadKey = true;
    PutInput(accent);
    accent.kind = InputEvent::kKeyUp;
    PutInput(accent);
    PumpAllMessages();
    EXPECT_TRUE(IsComposingDeadKey());
    screen.Key('E', "\u00E9");
    PumpAllMessages();
    EXPECT_FALSE(IsComposingDeadKey());
    EXPECT_EQ(seen, (std::vector<MessageNumber>{kWmKeyDown, kWmDeadChar, kWmKeyDown, kWmChar, kWmKeyUp}));
}

}  // namespace
}  // namespace player
