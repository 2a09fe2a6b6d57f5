#include "player/shell/message_loop.h"

#include <algorithm>

#include "platform/controls/dialogs.h"
#include "platform/system/clock.h"
#include "player/core/player_state.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/responses/clicks.h"
#include "player/engine/responses/hot_keys.h"
#include "player/engine/responses/keys.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/timing.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/idle.h"
#include "player/engine/walk/kernel.h"
#include "player/shell/partner.h"
#include "player/shell/piece_host.h"
#include "player/shell/piece_input.h"
#include "player/ui/dialog_form.h"

namespace player {

using namespace platform;

namespace {

// An accent composed from two keys: the dead key alone, then the letter that takes it.
struct DeadKey {
    bool composing = false;   // the dead key has come
    bool letterDown = false;  // a key other than Shift or Ctrl has gone down since
    WParam character = 0;
} deadKey;

bool IsShiftOrCtrl(const Message& message) {
    return message.wParam == kVkShift || message.wParam == kVkControl;
}

bool IsQueued(WindowId window, MessageNumber number, Peek peek) {
    Message found;
    return PeekMessage(found, window, number, number, peek);
}

// Hot keys and Ctrl+Q on the presentation are the piece's, even while a form is open.
bool IsKeyOfPiece(const Message& message) {
    KeyCode key = NormalKey(TranslateVirtualKey(static_cast<int>(message.wParam), GetModifierState()));
    return message.window == GetMainWindow() && (IsHotKey(key) || IsQuitKey(key));
}

// Whether the form that is open took the key.
bool OfferToForm(const Message& message) {
    WindowId form = CurrentModelessDialog();
    if (form == kNoWindow) return false;
    if (message.message == kWmKeyDown && message.wParam == kVkTab && FormKeepsTab(form)) return false;
    if (IsKeyOfPiece(message) || !IsDialogMessage(form, message)) return false;
    // The form has made its own character of the key; the one made before it would be a second.
    if (!IsQueued(message.window, kWmChar, Peek::kRemove))
        IsQueued(message.window, kWmSysChar, Peek::kRemove);
    return true;
}

struct Verdict {
    bool dispatch = true;
    bool translate = true;  // into a character, before it is dispatched
};

Verdict FilterKeyDown(const Message& message) {
    if (deadKey.composing) {
        deadKey.letterDown = !IsShiftOrCtrl(message);
        return {};
    }
    TranslateMessage(message);
    if (IsQueued(message.window, kWmDeadChar, Peek::kKeep) ||
        IsQueued(message.window, kWmSysDeadChar, Peek::kKeep)) {
        deadKey.composing = deadKey.letterDown = true;
        return {true, false};
    }
    return {!OfferToForm(message), false};
}

Verdict FilterCharacter(const Message& message) {
    if (!deadKey.composing) return {};
    TellPieceOfComposedKey(message);
    deadKey.letterDown = false;
    deadKey.composing = message.wParam == deadKey.character;
    return {};
}

Verdict MessageFilter(const Message& message) {
    switch (message.message) {
        case kWmKeyDown:
            if (IsShiftOrCtrl(message) && WasKeyDown(message.lParam)) return {false, false};
            return FilterKeyDown(message);
        case kWmSysKeyDown: return FilterKeyDown(message);
        case kWmKeyUp:
        case kWmSysKeyUp: return {!deadKey.composing || IsShiftOrCtrl(message), true};
        case kWmChar:
        case kWmSysChar: return FilterCharacter(message);
        case kWmDeadChar:
        case kWmSysDeadChar: deadKey = {true, true, message.wParam}; return {};
        default: return {};
    }
}

// Of keyboard or mouse: the learner is still there.
bool IsInput(MessageNumber number) {
    return (number >= kWmKeyDown && number < kWmKeyLast) ||
           (number >= kWmMouseMove && number <= kWmMButtonDblClk) ||
           (number >= kWmNcMouseMove && number <= kWmNcMButtonDblClk);
}

// What the learner does in the lesson. To close it is one, too: Ctrl or Alt alone is none.
bool IsAct(const Message& message) {
    if (message.message == kWmKeyDown || message.message == kWmSysKeyDown)
        return !IsShiftOrCtrl(message) && message.wParam != kVkMenu;
    return message.message == kWmLButtonDown || message.message == kWmNcLButtonDown;
}

// Of any button, on the presentation or its frame.
bool IsPressOrRelease(const Message& message) {
    return message.window == GetMainWindow() &&
           ((message.message > kWmMouseMove && message.message <= kWmMButtonDblClk) ||
            (message.message > kWmNcMouseMove && message.message <= kWmNcMButtonDblClk));
}

// A perpetual response, such as Next or Skip, need not wait until a page with many transitions has come; only for the
// answer to what came before.
bool AnswersWithoutRest(const Message& message) {
    const auto isAnswer = [](const CallListEntry& call) { return call.interaction != 0; };
    return message.message >= kWmMouseMove && KernelCanInterrupt() &&
           std::ranges::none_of(KernelCallList(), isAnswer) &&
           PerpetualResponseIsAt(ScreenToDisplayPoint(PointOf(message.lParam)));
}

// A press or release that has waited is judged by what the walk stops at, once all that came before is answered. A walk
// that seems never to rest is not asked for that again.
void LetWalkRestBeforePress() {
    constexpr uint32_t kLongestWait = 500;     // of this press, for a page that still comes
    constexpr uint32_t kMostWorkInVain = 500;  // of all presses since the walk has rested
    constexpr uint32_t kLongestStep = 4;       // a longer one is a picture or a transition, and no loop
    static uint32_t workedInVain = 0;
    const uint32_t start = ClockMs();
    auto isAtWork = [] { return !PlayerIsQuitting() && (KernelIsBusy() || KeyIsWaiting()); };
    Message message;
    auto messageWaits = [&message] { return PeekMessage(message, kNoWindow, 0, 0, Peek::kKeep); };
    bool rests = true;
    while (isAtWork() && workedInVain < kMostWorkInVain && messageWaits() && IsPressOrRelease(message)) {
        const uint32_t now = ClockMs();
        // A release goes with its press, which has waited already.
        const bool hasWaited = LeftButtonIsTracked() || now - start >= kLongestWait;
        if (hasWaited && AnswersWithoutRest(message)) break;
        rests = ExecIdleStep(kAllTasks);
        workedInVain += std::min(ClockMs() - now, kLongestStep);
        if (rests) break;
    }
    if (!KernelIsBusy()) workedInVain = 0;
    if (!rests && !messageWaits()) KickIdleTimer();  // a script that waits has taken the press
}

void DispatchPlayerMessage(const Message& message) {
    if (IsInput(message.message)) NoteLearnerInput();
    if (IsAct(message)) NoteLearnerAct();
    Verdict verdict = MessageFilter(message);
    if (verdict.dispatch) {
        if (verdict.translate) TranslateMessage(message);
        DispatchMessage(message);
    }
    StartTimeoutClock();
}

}  // namespace

bool IsComposingDeadKey() { return deadKey.composing && deadKey.letterDown; }

Pumped PumpMessages() {
    Message message;
    if (!PeekMessage(message, kNoWindow, 0, 0, Peek::kKeep)) return Pumped::kNothing;
    bool closesPlayer = message.window == GetMainWindow() && IsCloseCommand(message.message, message.wParam);
    if (message.message == kWmQuit || closesPlayer) return Pumped::kClosing;
    if (PeekMessage(message, kNoWindow, 0, 0, Peek::kRemove)) DispatchPlayerMessage(message);
    return Pumped::kOne;
}

bool PumpAllMessages() {
    Pumped pumped = Pumped::kOne;
    while (pumped == Pumped::kOne && !KernelIsBusy()) pumped = PumpMessages();
    return pumped != Pumped::kClosing && !PlayerIsQuitting();
}

int RunMessageLoop() {
    Message message;
    while (GetMessage(message)) {
        DispatchPlayerMessage(message);
        ExecIdleLoop(kAllTasks);
        LetWalkRestBeforePress();
        if (PlayerIsQuitting() && IsWindow(GetMainWindow())) {
            NotifyPartnerWindow(false);
            ClosePresentation();
        }
    }
    // The end of the session comes without the window being closed.
    if (IsWindow(GetMainWindow())) ClosePresentation();
    return static_cast<int>(message.wParam);
}

}  // namespace player
