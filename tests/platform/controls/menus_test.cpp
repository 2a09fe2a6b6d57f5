/*
 * Puts mouse, key and desktop input to a window with a File and a View menu, and compares what the
 * window was told, as kept in sent. A menu runs a loop of its own while it is open, so the steps
 * meant for an open menu are queued with Then before TrackMenuByKey or Run is called. The window
 * procedure records menu commands and does not pass them on, so a chosen Close or Restore leaves
 * the window as it was. Both sent and onUserMessage are global and outlive a test; the fixture
 * empties sent alone.
 */
#include "platform/controls/menus.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "platform/controls/dialogs.h"
#include "platform/controls/menu_bar.h"
#include "platform/windows/menu_frame.h"
#include "tests/platform/test_screen.h"

namespace platform {
namespace {

struct Sent {
    MessageNumber message;
    WParam wParam;
    LParam lParam;
    friend bool operator==(const Sent&, const Sent&) = default;
};
std::vector<Sent> sent;  // what the window heard of its menus
// Called for kWmUser without a check, so a test must set it before it posts that message: an empty
// std::function throws when called.
std::function<void()> onUserMessage;

LResult WindowProcedure(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    // System commands with an lParam other than 0 are not counted as coming from a menu and go on
    // to DefWindowProc.
    bool isOfMenu = message == kWmCommand || (message == kWmSysCommand && lParam == 0);
    if (isOfMenu) {
        sent.push_back({message, wParam, lParam});
        return 0;
    }
    if (message == kWmInitMenuPopup) {
        // The number leads to the menu, which may still be changed.
        std::shared_ptr<Menu> menu = MenuOfNumber(static_cast<unsigned>(wParam));
        if (menu != nullptr) {
            // Greys "&Forbidden" in the File menu at the moment it opens. Menus without an item 14
            // pass unchanged.
            if (MenuItem* item = menu->Find(14)) item->grayed = true;
        }
        // The menu's number is replaced by 0, as the expected lists cannot know it. In lParam the
        // low word is the place of the pop-up and the high word is 1 for the system menu.
        sent.push_back({message, 0, lParam});
    }
    if (message == kWmUser) onUserMessage();
    return DefWindowProc(window, message, wParam, lParam);
}

MenuItem Item(unsigned id, std::string text, std::shared_ptr<Menu> popup = nullptr) {
    MenuItem item;
    item.id = id;
    // Must stay before the move below, after which text can no longer be relied on.
    item.separator = text.empty();
    item.text = std::move(text);
    item.popup = std::move(popup);
    return item;
}

std::shared_ptr<Menu> MakeMenu(std::vector<MenuItem> items) {
    auto menu = std::make_shared<Menu>();
    menu->items = std::move(items);
    return menu;
}

class MenuTest : public testing::Test {
 protected:
    MenuTest() {
        RegisterClass({"menu owner", WindowProcedure, 0, 0, 0, kColorWindow});
        window = CreateWindow("menu owner", "Menus", kWsCaption | kWsSysMenu | kWsVisible, {10, 10, 400, 300},
                              kNoWindow, 0, 0);
        auto recent = MakeMenu({Item(21, "&First"), Item(22, "&Second")});
        auto file = MakeMenu({Item(11, "&New\tCtrl+N"), Item(0, ""), Item(12, "&Open"),
                              Item(13, "&Recent", recent), Item(14, "&Forbidden")});
        auto view = MakeMenu({Item(31, "&Grid")});
        SetMenu(window, MakeMenu({Item(1, "&File", file), Item(2, "&View", view)}));
        SetActiveWindow(window);
        // Creating and activating the window causes messages too. They are run off and forgotten
        // here, so that a test begins with an empty list.
        screen.Run();
        sent.clear();
    }
    // The middle of a bar item on the screen.
    Point BarItem(size_t item) const {
        Rect bar = MenuBarRect(window);
        // The places count from the bar's own corner, so they are shifted to where the bar lies on
        // the screen.
        Rect place = MenuBarPlaces(*GetMenu(window), bar.width())[item].Offset(bar.left, bar.top);
        return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    }
    std::vector<WParam> Chosen() const {
        std::vector<WParam> ids;
        for (const Sent& each : sent) {
            if (each.message == kWmCommand) ids.push_back(each.wParam);
        }
        return ids;
    }

    TestScreen screen;
    WindowId window;
};

TEST_F(MenuTest, BarTakesItsRoomFromTheClientArea) {
    Point with = ClientToScreen(window, {0, 0});
    SetMenu(window, nullptr);
    Point without = ClientToScreen(window, {0, 0});
    // Without a menu the client area begins higher by the height of the bar and one more pixel.
    EXPECT_EQ(with.y - without.y, GetSystemMetrics(Metric::kMenuHeight) + 1);
    EXPECT_EQ(GetMenu(window), nullptr);
}

TEST_F(MenuTest, MouseOpensAndChooses) {
    TestScreen::Press(BarItem(0));
    screen.Then([&] {
        // Down to the first item of the pop-up, with the button held.
        TestScreen::Release(BarItem(0) + Point(10, 20));
    });
    screen.Run();
    // The press opens pop-up 0 of the bar, and the release over "&New" sends its command, 11.
    EXPECT_EQ(sent, (std::vector<Sent>{{kWmInitMenuPopup, 0, MakeLParam(0, 0)}, {kWmCommand, 11, 0}}));
    EXPECT_EQ(GetCapture(), kNoWindow);
}

TEST_F(MenuTest, ClickLeavesTheMenuOpenUntilTheNext) {
    TestScreen::Click(BarItem(0));
    screen.Then([&] { TestScreen::Point(BarItem(1).x, BarItem(1).y); });  // the open menu follows the pointer
    screen.Then([&] { TestScreen::Click(BarItem(1) + Point(0, 20)); });
    screen.Run();
    EXPECT_EQ(Chosen(), std::vector<WParam>{31});

    TestScreen::Click(BarItem(0));
    // This point is inside the window but away from the pop-up. As sent is not cleared between the
    // two halves, the single 31 from before shows that nothing was added.
    screen.Then([&] { TestScreen::Click({300, 200}); });
    screen.Run();
    EXPECT_EQ(Chosen(), std::vector<WParam>{31}) << "a click beside the menu only closes it";
    EXPECT_TRUE(screen.AllStepsDone());
}

TEST_F(MenuTest, KeysWalkThroughPopUps) {
    // In the second case Down opens File at New, Up wraps round to Forbidden, which can be marked
    // though it is grey, and Up again reaches Recent. Right then opens the nested menu at First,
    // Down goes to Second, and Enter sends 22.
    struct {
        std::vector<int> keys;
        std::vector<WParam> chosen;
    } cases[] = {
        {{kVkDown, kVkDown, kVkReturn}, {12}},                          // over the separator
        {{kVkDown, kVkUp, kVkUp, kVkRight, kVkDown, kVkReturn}, {22}},  // into the nested menu
        {{kVkRight, kVkReturn, kVkReturn}, {31}},
        {{'F', 'R', 'S'}, {22}},                 // by letters
        {{'F', 'F', kVkEscape, kVkEscape}, {}},  // greyed while it opened
        {{kVkDown, kVkEscape, kVkEscape}, {}},
    };
    for (const auto& each : cases) {
        sent.clear();
        screen.Then([&] {
            for (int key : each.keys) TestScreen::Key(key);
        });
        // Returns once the menu is closed, so the keys had to be queued above.
        TrackMenuByKey(window, 0);
        screen.Run();
        // The message shows two keys, so a case needs at least two.
        EXPECT_EQ(Chosen(), each.chosen) << each.keys[0] << " " << each.keys[1];
    }
}

TEST_F(MenuTest, SystemMenuSendsSystemCommands) {
    ASSERT_NE(GetSystemMenu(window), nullptr);
    EXPECT_EQ(GetSystemMenu(window)->Find(kScClose)->text, "&Close\tAlt+F4");
    // The pointer leads to the window's own menu and not to a copy, which is why the new item can
    // be chosen by its letter below.
    GetSystemMenu(window)->items.push_back(Item(30002, "&About..."));
    screen.Then([] { TestScreen::Key('A'); });
    TrackMenuByKey(window, ' ');
    screen.Run();
    EXPECT_EQ(sent, (std::vector<Sent>{{kWmInitMenuPopup, 0, MakeLParam(0, 1)}, {kWmSysCommand, 30002, 0}}));
}

TEST_F(MenuTest, SecondClickOnTheBoxClosesAndOnAnIconRestores) {
    for (WParam command : {kScClose, kScRestore}) {
        if (command == kScRestore) ShowWindow(window, Show::kMinimize);
        screen.Run();
        sent.clear();
        Point at =
            command == kScClose ? SystemBoxRect(window).origin() + Point(5, 5) : TestScreen::MiddleOf(window);
        TestScreen::Click(at);
        TestScreen::Click(at);
        screen.Run();
        ASSERT_FALSE(sent.empty());
        // Just the last entry is compared, since the first click may have left others before it.
        EXPECT_EQ(sent.back(), (Sent{kWmSysCommand, command, 0}));
    }
}

TEST_F(MenuTest, MenuGivesWayToADialogAndToTheEnd) {
    auto leave = [](WindowId dialog, MessageNumber message, WParam, LParam) -> LResult {
        // Ends the dialog while it is still being set up, so DialogBoxParam returns 5 without any
        // input.
        if (message == kWmInitDialog) EndDialog(dialog, 5);
        return 0;
    };
    onUserMessage = [&] { EXPECT_EQ(DialogBoxParam({}, window, leave, 0), 5); };
    screen.Then([&] { PostMessage(window, kWmUser, 0, 0); });
    TrackMenuByKey(window, 'F');
    EXPECT_EQ(GetCapture(), kNoWindow);

    // A quit message met by the menu's loop must end the menu and still be there for the loop
    // outside.
    screen.Then([&] { PostQuitMessage(1); });
    TrackMenuByKey(window, 'F');
    Message message;
    EXPECT_FALSE(GetMessage(message)) << "the end reaches the program's own loop";

    // Here the window goes away under its own open menu, and TrackMenuByKey has to return all the
    // same.
    onUserMessage = [&] { DestroyWindow(window); };
    screen.Then([&] { PostMessage(window, kWmUser, 0, 0); });
    TrackMenuByKey(window, 'F');
    EXPECT_FALSE(IsWindow(window));
}

void Put(InputEvent::Kind kind, int virtualKey = 0) {
    InputEvent event;
    event.kind = kind;
    event.virtualKey = virtualKey;
    PutInput(event);
}

TEST_F(MenuTest, MenuClosesWhenAnotherProgramGetsTheKeyboard) {
    screen.Then([] { Put(InputEvent::kDeactivate); });
    TrackMenuByKey(window, 'F');
    EXPECT_EQ(MarkedBarItem(window), -1);
}

TEST_F(MenuTest, AltOpensItUnlessTheDesktopTookThePointerMeanwhile) {
    for (bool isTaken : {false, true}) {
        sent.clear();
        Put(InputEvent::kKeyDown, kVkMenu);
        screen.Run();
        // Something that comes between the press and the release of Alt makes the release count
        // for nothing, and sent stays empty.
        if (isTaken) Put(InputEvent::kPointerLeft);
        Put(InputEvent::kKeyUp, kVkMenu);
        screen.Run();
        EXPECT_EQ(sent.empty(), isTaken);
    }
}

TEST_F(MenuTest, AnErrorMetWhileAMenuClosesIsNotSwallowed) {
    auto failsAtItsFrame = [](WindowId id, MessageNumber message, WParam wParam, LParam lParam) {
        if (message == kWmNcPaint) throw std::runtime_error("frame");
        return WindowProcedure(id, message, wParam, lParam);
    };
    screen.Then([&] {
        // The procedure is exchanged when the menu is already open, so the error arises while
        // Escape closes it and not while it opens.
        SetWindowProc(window, failsAtItsFrame);
        TestScreen::Key(kVkEscape);
    });
    EXPECT_THROW(TrackMenuByKey(window, ' '), std::runtime_error);
    // Put back so that later painting of the frame does not throw again.
    SetWindowProc(window, WindowProcedure);
    EXPECT_EQ(GetCapture(), kNoWindow);
}

}  // namespace
}  // namespace platform
