/*
 * The tests put input, posted messages, timers and invalid areas before the queue and check what
 * comes out and in which order. Input enters through Pointer, Click, Key or PutInput; it leaves
 * through Run, whose result lists the message numbers it took, or through PeekMessage and
 * GetMessage where a test must look between two messages. Time passes by AdvanceRehearsalClock, or
 * by a GetMessage that sleeps until a timer. A Run right after Make clears away what the new
 * window caused, so that later comparisons hold just the messages under test.
 */
#include "tests/platform/window_fixture.h"

namespace platform {
namespace {

using Numbers = std::vector<MessageNumber>;

class QueueTest : public WindowTest {};

// The four sources are filled in the reverse of the expected order, timer first and posted message
// last. An order by time of arrival would therefore fail; what counts is the rank of the source.
TEST_F(QueueTest, HandsOutPostedThenInputThenPaintingThenTimers) {
    WindowId window = Make({0, 0, 100, 100});
    Run();
    SetTimer(window, 1, 10);
    // With a period of 10 the timer falls due at 10, 20 and 30. These collapse into a single
    // kWmTimer, and the second Run finds no remainder.
    AdvanceRehearsalClock(35);  // three times due, told once
    InvalidateRect(window, nullptr, true);
    Pointer(InputEvent::kButtonDown, {5, 5});
    PostMessage(window, kWmUser, 0, 0);
    EXPECT_EQ(Run(), (Numbers{kWmUser, kWmLButtonDown, kWmPaint, kWmTimer}));
    EXPECT_EQ(Run(), Numbers{});
}

// Six kinds of message wait together, and the filters take two of them from the middle. The final
// Run must still give the others in their old order.
TEST_F(QueueTest, AFilteredPeekLeavesEverythingElseInItsPlace) {
    WindowId window = Make({0, 0, 100, 100});
    Run();
    SetFocus(window);
    PostMessage(window, kWmUser, 1, 0);
    PostMessage(window, kWmUser + 1, 0, 0);
    Click({5, 5});
    Key(InputEvent::kKeyDown, kVkEscape);
    // Two moves with no other input between them merge into one kWmMouseMove, which carries the
    // later place. The last check therefore reads (9, 7) and not (6, 6).
    Pointer(InputEvent::kPointerMove, {6, 6});
    Pointer(InputEvent::kPointerMove, {9, 7});

    Message message;
    EXPECT_TRUE(PeekMessage(message, window, kWmKeyDown, kWmKeyDown, Peek::kRemove));
    EXPECT_EQ(message.wParam, static_cast<WParam>(kVkEscape));
    EXPECT_TRUE(PeekMessage(message, kNoWindow, kWmUser + 1, kWmUser + 1, Peek::kRemove));
    EXPECT_FALSE(PeekMessage(message, kNoWindow, kWmUser + 1, kWmUser + 1, Peek::kKeep));
    // The range 0 to 0 means no filter. As kKeep leaves the message where it is, kWmUser is still
    // the first that Run returns below.
    EXPECT_TRUE(PeekMessage(message, kNoWindow, 0, 0, Peek::kKeep));
    EXPECT_EQ(message.message, kWmUser);
    EXPECT_EQ(Run(), (Numbers{kWmUser, kWmLButtonDown, kWmLButtonUp, kWmMouseMove}));
    EXPECT_EQ(told_.back().lParam, MakeLParam(9, 7));
}

// Thirty presses go in: one fresh press and 29 repeats. The repeats that wait are merged, so the
// result is the first press, one repeat and the release.
TEST_F(QueueTest, RepeatsOfAHeldKeyWaitAsOne) {
    WindowId window = Make({0, 0, 10, 10});
    SetFocus(window);
    Run();
    InputEvent press;
    press.kind = InputEvent::kKeyDown;
    press.virtualKey = kVkRight;
    for (int i = 0; i < 30; ++i) {
        PutInput(press);
        // Set after the first PutInput, so that the first press counts as fresh and stays apart
        // from the repeats.
        press.repeat = true;
    }
    Key(InputEvent::kKeyUp, kVkRight);
    EXPECT_EQ(Run(), (Numbers{kWmKeyDown, kWmKeyDown, kWmKeyUp}));
}

// GetMessage returns false for the quit message and leaves the exit code in wParam. The quit is
// asked for before kWmUser is posted, yet must not overtake it. Once met it is gone, so the peek
// that follows finds an empty queue.
TEST_F(QueueTest, QuitComesOnceAndAfterWhatWasPosted) {
    WindowId window = Make({0, 0, 10, 10});
    Run();
    PostQuitMessage(4);
    PostMessage(window, kWmUser, 0, 0);
    Message message;
    EXPECT_TRUE(GetMessage(message));
    EXPECT_FALSE(GetMessage(message));
    EXPECT_EQ(message.wParam, 4u);
    EXPECT_FALSE(PeekMessage(message, kNoWindow, 0, 0, Peek::kKeep));
    PostQuitMessage(5);  // as a pump does that has met it
    EXPECT_FALSE(GetMessage(message));
    EXPECT_EQ(message.wParam, 5u);
}

// Each case presses a key, perhaps with another held, and names the character message that
// TranslateMessage must add. A number of kWmNull means that no character may come, as for the left
// arrow. Control with C gives 3, the place of the letter in the alphabet, although the event
// brings no text. A character without a one-byte form, U+4E2D, arrives as a question mark.
TEST_F(QueueTest, TranslatedKeysAreInTheQueueAtOnce) {
    struct Case {
        int held;
        int key;
        std::string text;
        bool dead;
        MessageNumber number;
        WParam character;
    };
    const Case cases[] = {
        {0, 'E', "\u00E9", false, kWmChar, 0xE9},   {0, 222, "\u00B4", true, kWmDeadChar, 0xB4},
        {0, kVkReturn, "", false, kWmChar, 13},     {kVkControl, 'C', "", false, kWmChar, 3},
        {kVkMenu, 'F', "", false, kWmSysChar, 'f'}, {0, kVkLeft, "", false, kWmNull, 0},
        {0, 'Z', "\u4E2D", false, kWmChar, '?'},    {kVkControl, '1', "1", false, kWmNull, 0},
    };
    WindowId window = Make({0, 0, 10, 10});
    SetFocus(window);
    Run();
    for (const Case& test : cases) {
        if (test.held != 0) Key(InputEvent::kKeyDown, test.held);
        Key(InputEvent::kKeyDown, test.key, test.text, test.dead);
        Message message;
        // The press of the held key lies in front and would be translated in place of the tested
        // one. The loop drops messages until the one for test.key is in hand.
        while (PeekMessage(message, window, kWmKeyDown, kWmKeyLast, Peek::kRemove) &&
               message.wParam != static_cast<WParam>(test.key)) {
        }
        EXPECT_EQ(TranslateMessage(message), test.number != kWmNull);
        if (test.number != kWmNull) {
            // No Run stands between the translation and this peek: the character has to be in the
            // queue already when TranslateMessage returns.
            ASSERT_TRUE(PeekMessage(message, window, test.number, test.number, Peek::kRemove)) << test.key;
            EXPECT_EQ(message.wParam, test.character);
        }
        Key(InputEvent::kKeyUp, test.key);
        if (test.held != 0) Key(InputEvent::kKeyUp, test.held);
        // Two peeks take the releases of the key and of the held one, so that the next case does
        // not start with them. Without a held key the second finds nothing, which does no harm.
        PeekMessage(message, window, kWmKeyDown, kWmKeyLast, Peek::kRemove);
        PeekMessage(message, window, kWmKeyDown, kWmKeyLast, Peek::kRemove);
    }
}

// A negative state means that the key is down. GetAsyncKeyState changes as soon as the input is
// put in, GetKeyState when the message is taken out. Between the two, the answers differ for the
// press as well as for the release.
TEST_F(QueueTest, KeyStateFollowsTheMessagesAndAsyncStateTheKeyboard) {
    WindowId window = Make({0, 0, 10, 10});
    SetFocus(window);
    Run();
    Key(InputEvent::kKeyDown, kVkShift);
    EXPECT_LT(GetAsyncKeyState(kVkShift), 0);
    EXPECT_GE(GetKeyState(kVkShift), 0);
    Run();
    EXPECT_LT(GetKeyState(kVkShift), 0);
    Key(InputEvent::kKeyUp, kVkShift);
    EXPECT_GE(GetAsyncKeyState(kVkShift), 0);
    EXPECT_LT(GetKeyState(kVkShift), 0);

    // A press marked thirdCharacter makes Control and Menu count as held, though neither was
    // pressed here. The release of the same key must let both go again, or they would stay down
    // for later keys.
    InputEvent at;  // by the key for third characters
    at.kind = InputEvent::kKeyDown;
    at.virtualKey = 'Q';
    at.text = "@";
    at.thirdCharacter = true;
    PutInput(at);
    Run();
    EXPECT_TRUE(GetKeyState(kVkControl) < 0 && GetKeyState(kVkMenu) < 0);
    Key(InputEvent::kKeyUp, 'Q');
    Run();
    EXPECT_TRUE(GetKeyState(kVkControl) >= 0 && GetKeyState(kVkMenu) >= 0);

    // Caps Lock may have changed while another program had the keys.
    Key(InputEvent::kKeyDown, kVkCapital);
    Run();
    // The lowest bit is the toggle, apart from the sign that tells whether the key is down.
    // Activation sets it anew at once: no Run is needed before the check.
    EXPECT_EQ(GetKeyState(kVkCapital) & 1, 1);
    InputEvent back;
    back.kind = InputEvent::kActivate;
    PutInput(back);
    EXPECT_EQ(GetKeyState(kVkCapital) & 1, 0);
}

// Under Caps Lock, key 222 brings the capital 0xC4, but is remembered as the small letter 0xE4. A
// sign without case, such as the one on key 226, is kept as it came. No window is needed, since
// learning happens when the input is put in.
TEST_F(QueueTest, KeysAreLearntUnderCapsLockAsWithoutIt) {
    Key(InputEvent::kKeyDown, kVkCapital);
    Key(InputEvent::kKeyDown, 226, "<");
    Key(InputEvent::kKeyDown, 222, "\u00C4");
    EXPECT_EQ(CharacterOfKey(226, false), '<');
    EXPECT_EQ(CharacterOfKey(222, false), 0xE4);
}

// Only the window of class "double" hears kWmLButtonDblClk. A third quick click does not pair with
// the second but begins a new count, so three clicks read down, double, down.
TEST_F(QueueTest, SecondClicksAreDoubleWhereTheClassWantsThem) {
    WindowId plain = Make({0, 0, 50, 50});
    WindowId twice = Make({60, 0, 50, 50}, kWsPopup | kWsVisible, kNoWindow, "double");
    const Numbers presses = {kWmLButtonDown, kWmLButtonDblClk};
    Run();
    for (int i = 0; i < 3; ++i) Click({5, 5});
    Run();
    EXPECT_EQ(Told(plain, presses), (Numbers{kWmLButtonDown, kWmLButtonDown, kWmLButtonDown}));
    for (int i = 0; i < 3; ++i) Click({65, 5});
    Run();
    EXPECT_EQ(Told(twice, presses), (Numbers{kWmLButtonDown, kWmLButtonDblClk, kWmLButtonDown}));
    // The pause makes the next click a first one again. The click after it is quick enough but
    // lies 10 pixels to the right, too far to count as a second.
    AdvanceRehearsalClock(600);
    Click({65, 5});
    Click({75, 5});
    Run();
    EXPECT_EQ(Told(twice, presses), (Numbers{kWmLButtonDown, kWmLButtonDown}));
}

// The second SetTimer moves the due time from 100 to 180. At 160 the timer must still be silent,
// which it would not be if the first setting had stayed.
TEST_F(QueueTest, ATimerThatIsSetAgainStartsAnew) {
    WindowId window = Make({0, 0, 10, 10});
    Run();
    SetTimer(window, 2, 100);
    AdvanceRehearsalClock(80);
    SetTimer(window, 2, 100);
    AdvanceRehearsalClock(80);
    EXPECT_EQ(Run(), Numbers{});
    Message message;
    GetMessage(message);  // sleeps until it is due
    EXPECT_EQ(message.message, kWmTimer);
    EXPECT_TRUE(KillTimer(window, 2));
    // With the timer killed there is nothing left to wake the sleeper. The rehearsal then throws
    // instead of waiting for ever.
    EXPECT_THROW(GetMessage(message), std::logic_error);
}

}  // namespace
}  // namespace platform
