// The queue: posted messages wait in a list, all others are made when somebody asks for them.
#include "platform/windows/queue.h"

#include <algorithm>
#include <deque>
#include <optional>

#include "platform/system/clock.h"
#include "platform/windows/input.h"
#include "platform/windows/screen.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

// The last posted messages are refused beyond this; a program that never looks would eat all memory.
constexpr size_t kMostPosted = 10000;

// The exit code stands apart from the list, so kWmQuit is found only when no posted message passes
// the same filter, and a second PostQuitMessage replaces the code of the first.
struct Queue {
    std::deque<Message> posted;
    std::optional<int> exitCode;  // of the kWmQuit that waits
};
Queue queue;

// Time and pointer are those of this call: for a posted message the moment of posting, for the
// others the moment of asking.
Message Stamp(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    return {window, message, wParam, lParam, ClockMs(), PointerPosition()};
}

bool FindPosted(Message& message, WindowId window, MessageNumber first, MessageNumber last, Peek peek) {
    auto found = std::find_if(queue.posted.begin(), queue.posted.end(), [&](const Message& waiting) {
        return PassesFilter(waiting.window, waiting.message, window, first, last);
    });
    if (found == queue.posted.end()) return false;
    message = *found;
    if (peek == Peek::kRemove) queue.posted.erase(found);
    return true;
}

bool FindQuit(Message& message, WindowId window, MessageNumber first, MessageNumber last, Peek peek) {
    if (!queue.exitCode || !PassesFilter(kNoWindow, kWmQuit, window, first, last)) return false;
    message = Stamp(kNoWindow, kWmQuit, static_cast<WParam>(*queue.exitCode), 0);
    if (peek == Peek::kRemove) queue.exitCode.reset();
    return true;
}

// There is no `peek` here: the message comes again until the stale part is cleared, as PaintCanvas
// does. The filter can only fail on the number, since the window is compared with itself.
bool FindPaint(Message& message, WindowId window, MessageNumber first, MessageNumber last) {
    if (!PassesFilter(window, kWmPaint, window, first, last)) return false;
    const Window* stale = FindWindowToPaint(window);
    if (stale == nullptr) return false;
    message = Stamp(stale->id, kWmPaint, 0, 0);
    return true;
}

// The order is the priority: posted messages, quit, input, painting, timers. Events are performed
// only for a caller who takes any message, and after each one the list is searched again, because
// it may have posted something.
bool FindMessage(Message& message, WindowId window, MessageNumber first, MessageNumber last, Peek peek) {
    bool anything = window == kNoWindow && first == 0 && last == 0;
    do {
        if (FindPosted(message, window, first, last, peek) || FindQuit(message, window, first, last, peek))
            return true;
    } while (anything && PerformNextEvent());
    return FindInputMessage(message, window, first, last, peek) || FindPaint(message, window, first, last) ||
           FindDueTimer(message, window, first, last, peek);
}

}  // namespace

void StartQueue() { queue = {}; }

void ForgetPosted(WindowId window) {
    std::erase_if(queue.posted, [&](const Message& waiting) { return waiting.window == window; });
}

bool PassesFilter(WindowId target, MessageNumber number, WindowId window, MessageNumber first,
                  MessageNumber last) {
    if ((first != 0 || last != 0) && (number < first || number > last)) return false;
    return window == kNoWindow || target == window || IsChild(window, target);
}

bool PeekMessage(Message& message, WindowId window, MessageNumber first, MessageNumber last, Peek peek) {
    TakeInput(false);
    return FindMessage(message, window, first, last, peek);
}

// WaitForMessage only peeks, so what it has found is still there to be removed here. False means
// kWmQuit, with the exit code in wParam.
bool GetMessage(Message& message) {
    TakeInput(false);
    while (!FindMessage(message, kNoWindow, 0, 0, Peek::kRemove)) WaitForMessage(kForever);
    return message.message != kWmQuit;
}

void WaitForMessage(uint32_t milliseconds) {
    Message message;
    uint32_t start = ClockMs();
    TakeInput(true);
    while (!FindMessage(message, kNoWindow, 0, 0, Peek::kKeep)) {
        ShowScreen();
        uint32_t now = ClockMs();
        uint32_t left = milliseconds;
        if (milliseconds != kForever) {
            // Unsigned subtraction stays right when the clock wraps: from 0xFFFFFFF0 to 0x10 it
            // gives 32.
            uint32_t passed = now - start;
            if (passed >= milliseconds) return;
            left -= passed;
        }
        // Whatever comes first ends the wait. With 380 ms left, a timer in 55 and no caret, which
        // counts as kForever, that is 55.
        TheDesktop().WaitForEvent(std::min({left, TimeToNextTimer(now), TimeToCaretChange(now)}));
        TakeInput(true);
    }
}

// Short naps keep the screen and the background work going: 120 ms become 50, 50 and 20 when no
// event cuts one short. Zero still shows the screen once.
void SleepWithScreen(uint32_t milliseconds) {
    constexpr uint32_t kLongestNap = 50;
    const uint32_t start = ClockMs();
    uint32_t passed = 0;
    do {
        ShowScreen();
        const uint32_t nap = std::min(milliseconds - passed, kLongestNap);
        if (std::optional<InputEvent> event = TheDesktop().SleepUntilEvent(nap)) PutInput(*event);
        const uint32_t now = ClockMs();
        DoBackgroundWork(now);
        passed = now - start;
    } while (passed < milliseconds);
}

// When the list is full the new message is refused and those that wait are kept.
bool PostMessage(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (!IsWindow(window) || queue.posted.size() >= kMostPosted) return false;
    queue.posted.push_back(Stamp(window, message, wParam, lParam));
    return true;
}

// Calls the procedure at once, ahead of all that waits in the queue, and returns its answer. An
// unknown window gives 0.
LResult SendMessage(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    const Window* found = FindWindowNumber(window);
    if (found == nullptr) return 0;
    WindowWork work;
    return found->procedure(window, message, wParam, lParam);
}

void PostQuitMessage(int exitCode) { queue.exitCode = exitCode; }

LResult DispatchMessage(const Message& message) {
    return SendMessage(message.window, message.message, message.wParam, message.lParam);
}

}  // namespace platform
