/*
 * Looks at the keyboard, the mouse and the message queue without dispatching anything, so that a
 * long operation can ask between two steps whether to go on. Some of the questions take input out
 * of the queue, others only look.
 */
#include "player/ui/input_polling.h"

#include "platform/windows/long_work.h"
#include "platform/windows/messages.h"
#include "platform/windows/windows.h"
#include "player/core/player_state.h"

namespace player {

using namespace platform;

bool IsBreakKeyPressed() {
    // A negative state means that the key is down at this moment, whatever messages have been
    // read.
    if (GetAsyncKeyState(kVkCancel) >= 0 || GetAsyncKeyState(kVkControl) >= 0) return false;
    constexpr MessageNumber kInput[][2] = {
        {kWmKeyDown, kWmKeyLast}, {kWmMouseMove, kWmMButtonDblClk}, {kWmNcMouseMove, kWmNcMButtonDblClk}};
    for (auto [first, last] : kInput) {
        Message message;
        while (PeekMessage(message, kNoWindow, first, last, Peek::kRemove)) {
        }
    }
    return true;
}

bool IsClosingAskedFor() {
    Message message;
    auto waits = [&message](WindowId window, MessageNumber number) {
        return PeekMessage(message, window, number, number, Peek::kKeep);
    };
    return PlayerIsQuitting() || waits(kNoWindow, kWmQuit) || waits(GetMainWindow(), kWmClose) ||
           (waits(GetMainWindow(), kWmSysCommand) && SystemCommandOf(message.wParam) == kScClose) ||
           ClosingEventWaits();
}

bool CheckEscapeKey(WindowId window) { return TakeKeyPress(window, kVkEscape); }

// The order counts: the first test that succeeds ends the search, so after an Esc the other input
// is not thrown away by IsBreakKeyPressed.
bool LearnerGivesUp() {
    return CheckEscapeKey(kNoWindow) || IsBreakKeyPressed() || ControlKeyWaits('Q') || IsClosingAskedFor();
}

bool IsMouseStillDown() {
    Message message;
    // GetKeyState goes by the messages already read, hence the look for waiting ones: a quick
    // release and new press also counts as no longer held.
    return GetKeyState(kVkLButton) < 0 &&
           !PeekMessage(message, kNoWindow, kWmLButtonDown, kWmLButtonDblClk, Peek::kKeep) &&
           !PeekMessage(message, kNoWindow, kWmNcLButtonDown, kWmNcLButtonDblClk, Peek::kKeep) &&
           GetAsyncKeyState(kVkLButton) < 0;  // a release outside every window is no message
}

}  // namespace player
