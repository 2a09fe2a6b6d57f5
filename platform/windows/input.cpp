#include "platform/windows/input.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <deque>

#include "platform/system/clock.h"
#include "platform/system/codepage.h"
#include "platform/windows/keyboard_layout.h"
#include "platform/windows/long_work.h"
#include "platform/windows/menu_frame.h"
#include "platform/windows/queue.h"
#include "platform/windows/screen.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

struct Waiting {
    uint64_t serial;
    uint32_t time;
    InputEvent event;
    uint8_t character;         // what the key types; 0 nothing
    bool byLostFocus = false;  // the key goes up because the keyboard went elsewhere, and so means nothing
};

// Down and toggled state of each virtual key, the pointer's buttons among them.
class Keys {
 public:
    void Set(int key, bool down) {
        if (key <= 0 || key >= 256) return;
        auto& state = states_[static_cast<size_t>(key)];
        if (down && !state.down) state.toggled = !state.toggled;
        state.down = down;
    }
    void SetToggled(int key, bool toggled) { states_[static_cast<size_t>(key)].toggled = toggled; }
    bool IsDown(int key) const { return key > 0 && key < 256 && states_[static_cast<size_t>(key)].down; }
    int16_t Value(int key) const {
        if (key <= 0 || key >= 256) return 0;
        const auto& state = states_[static_cast<size_t>(key)];
        return static_cast<int16_t>((state.down ? 0x8000 : 0) | (state.toggled ? 1 : 0));
    }

 private:
    struct State {
        bool down = false;
        bool toggled = false;
    };
    std::array<State, 256> states_{};
};

struct Click {
    WindowId window = kNoWindow;
    int button = 0;
    uint32_t time = 0;
    Point point;
};

struct Input {
    std::deque<Waiting> waiting;
    uint64_t lastSerial = 0;
    uint32_t lastTaken = 0;
    Point pointer;
    Keys now;                 // as the keyboard and mouse are
    Keys taken;               // as the messages taken so far tell
    bool typesThird = false;  // the key taken last, by the key for third characters
    int lastPress = 0;        // key or button that went down last among the messages taken
    Click lastClick;
    bool isClosing = false;  // the close box was pressed, and the main window has not heard of it yet
    WindowId askedToClose = kNoWindow;  // last, of the dialogs before it
};
Input input;

void (*backgroundWork)(uint32_t now) = nullptr;

int KeyOfButton(int button) { return button == 0 ? kVkLButton : button == 1 ? kVkRButton : kVkMButton; }

bool IsPointerEvent(const InputEvent& event) {
    return event.kind == InputEvent::kPointerMove || event.kind == InputEvent::kButtonDown ||
           event.kind == InputEvent::kButtonUp || event.kind == InputEvent::kWheel;
}

bool IsKeyEvent(const InputEvent& event) {
    return event.kind == InputEvent::kKeyDown || event.kind == InputEvent::kKeyUp;
}

void ApplyTo(Keys& keys, const InputEvent& event) {
    if (event.kind == InputEvent::kButtonDown || event.kind == InputEvent::kButtonUp) {
        keys.Set(KeyOfButton(event.button), event.kind == InputEvent::kButtonDown);
    } else if (IsKeyEvent(event)) {
        keys.Set(event.virtualKey, event.kind == InputEvent::kKeyDown);
    }
}

void Take(const InputEvent& event) {
    ApplyTo(input.taken, event);
    if (event.kind == InputEvent::kButtonDown) input.lastPress = KeyOfButton(event.button);
    if (event.kind == InputEvent::kKeyDown) input.lastPress = event.virtualKey;
    if (IsKeyEvent(event)) input.typesThird = event.thirdCharacter;
}

// Of moves, and of a held key's repeats, the last one says it all. They would otherwise go on for long after the hand
// has come to rest.
bool Replaces(const InputEvent& event, const InputEvent& before) {
    if (event.kind != before.kind) return false;
    const bool repeats = event.repeat && before.repeat && event.virtualKey == before.virtualKey;
    return event.kind == InputEvent::kPointerMove || (event.kind == InputEvent::kKeyDown && repeats);
}

void Append(const InputEvent& event, uint8_t character) {
    if (!input.waiting.empty() && Replaces(event, input.waiting.back().event)) input.waiting.pop_back();
    input.waiting.push_back({++input.lastSerial, ClockMs(), event, character});
}

// --- Events that are no messages themselves ---

void AskToClose() {
    LeaveOpenMenu();
    if (GetCapture() != kNoWindow) SendMessage(GetCapture(), kWmCancelMode, 0, 0);  // a drag ends too
    input.isClosing = true;
    input.askedToClose = kNoWindow;
}

// The topmost dialog that keeps its owner from answering, or else the main window.
WindowId WindowToClose() {
    for (const Window* window : Windows().onScreen) {
        const Window* owner = FindWindowNumber(window->owner);
        if (owner != nullptr && (owner->style & kWsDisabled) != 0 && window->IsShown() &&
            (window->style & kWsDisabled) == 0)
            return window->id;
    }
    return GetMainWindow();
}

// The close box means the program, however many dialogs stand before its window: each is closed in its turn. One that
// stays open is not asked again. False when there is nobody to ask.
bool GoOnClosing() {
    if (!input.isClosing) return false;
    const WindowId window = WindowToClose();
    input.isClosing = window != GetMainWindow();
    if (std::exchange(input.askedToClose, window) == window) return false;
    PostMessage(window, kWmSysCommand, kScClose, 0);
    return true;
}

void EndSession() {
    bool agreed = true;
    for (WindowId window : NumbersOf(Windows().onScreen)) {
        if (IsWindow(window) && SendMessage(window, kWmQueryEndSession, 0, 0) == 0) agreed = false;
    }
    for (WindowId window : NumbersOf(Windows().onScreen)) SendMessage(window, kWmEndSession, agreed, 0);
}

void Perform(const InputEvent& event) {
    switch (event.kind) {
        case InputEvent::kCloseBox: AskToClose(); break;
        case InputEvent::kEndSession: EndSession(); break;
        case InputEvent::kActivate: SetProgramActive(true); break;
        case InputEvent::kDeactivate:
            LeaveOpenMenu();
            SetProgramActive(false);
            break;
        default: break;
    }
}

// --- Pointer messages ---

struct Hit {
    WindowId window = kNoWindow;
    int code = kHtTransparent;
};

// The window at a point, topmost and innermost first; transparent ones let the next below have it.
Hit FindHit(const std::vector<WindowId>& windows, Point point) {
    for (WindowId id : windows) {
        const Window* window = FindWindowNumber(id);
        if (window == nullptr || !window->IsShown() || !window->frame.Contains(point)) continue;
        if ((window->style & kWsDisabled) != 0) {
            if (window->parent != nullptr) continue;
            return {id, kHtError};
        }
        if (!window->IsMinimized() && window->client.Contains(point)) {
            Hit inside = FindHit(NumbersOf(window->children), point);
            if (inside.code != kHtTransparent) return inside;
        }
        int code = static_cast<int>(SendMessage(id, kWmNcHitTest, 0, MakeLParam(point.x, point.y)));
        if (code != kHtTransparent && IsWindow(id)) return {id, code};
    }
    return {};
}

// With the notches of the wheel in its high word.
WParam HeldButtons(const InputEvent& event) {
    Keys keys = input.taken;
    ApplyTo(keys, event);
    constexpr struct {
        int key;
        unsigned bit;
    } kBits[] = {{kVkLButton, kMkLButton},
                 {kVkRButton, kMkRButton},
                 {kVkMButton, kMkMButton},
                 {kVkShift, kMkShift},
                 {kVkControl, kMkControl}};
    WParam bits = static_cast<uint32_t>(MakeLParam(0, event.notches));
    for (auto [key, bit] : kBits) {
        if (keys.IsDown(key)) bits |= bit;
    }
    return bits;
}

bool IsSecondClick(const Waiting& waiting, WindowId window) {
    const Click& last = input.lastClick;
    const InputEvent& event = waiting.event;
    return last.window == window && last.button == event.button &&
           waiting.time - last.time <= kDoubleClickTime &&
           std::abs(event.point.x - last.point.x) <= GetSystemMetrics(Metric::kDoubleClickWidth) / 2 &&
           std::abs(event.point.y - last.point.y) <= GetSystemMetrics(Metric::kDoubleClickHeight) / 2;
}

MessageNumber PointerMessageNumber(const Waiting& waiting, const Hit& hit) {
    const InputEvent& event = waiting.event;
    MessageNumber number = kWmMouseMove;
    if (event.kind == InputEvent::kWheel) return kWmMouseWheel;
    if (event.kind != InputEvent::kPointerMove) {
        number = kWmLButtonDown + 3 * static_cast<MessageNumber>(event.button);
        if (event.kind == InputEvent::kButtonUp) {
            number += 1;
        } else if (IsSecondClick(waiting, hit.window)) {
            const Window* window = FindWindowNumber(hit.window);
            bool wanted = hit.code != kHtClient ||
                          (window != nullptr && (window->windowClass->style & kCsDblClks) != 0);
            if (wanted) number += 2;
        }
    }
    return hit.code == kHtClient ? number : number - kWmMouseMove + kWmNcMouseMove;
}

// A press activates the window under it, if that agrees; false when the press ends there.
bool ActivateByPress(const Hit& hit, MessageNumber number) {
    WindowId top = TopLevelOf(FindWindowNumber(hit.window))->id;
    LResult answer =
        SendMessage(hit.window, kWmMouseActivate, top, MakeLParam(hit.code, static_cast<int>(number)));
    bool activate = answer == kMouseActivate || answer == kMouseActivateAndEat;
    if (activate && top != GetActiveWindow()) SetActiveWindow(top);
    return answer != kMouseActivateAndEat && answer != kMouseNoActivateAndEat;
}

void TakeAway(uint64_t serial) {
    std::erase_if(input.waiting, [&](const Waiting& waiting) { return waiting.serial == serial; });
}

bool MakePointerMessage(Message& message, const Waiting& waiting, WindowId window, MessageNumber first,
                        MessageNumber last, Peek peek) {
    const InputEvent& event = waiting.event;
    WindowId capture = GetCapture();
    Hit hit{capture, kHtClient};
    if (capture == kNoWindow) hit = FindHit(NumbersOf(Windows().onScreen), event.point);
    if (hit.window == kNoWindow || (event.kind == InputEvent::kWheel && hit.code != kHtClient)) {
        // Nobody is there: the event is over, but keys and buttons have moved all the same.
        Take(event);
        TakeAway(waiting.serial);
        return false;
    }
    MessageNumber number = PointerMessageNumber(waiting, hit);
    if (!PassesFilter(hit.window, number, window, first, last)) return false;

    bool isClient = hit.code == kHtClient;
    Point point = isClient ? ScreenToClient(hit.window, event.point) : event.point;
    message = {hit.window,
               number,
               isClient ? HeldButtons(event) : static_cast<WParam>(hit.code),
               MakeLParam(point.x, point.y),
               waiting.time,
               event.point};
    // What a disabled window gets is no message for anybody, so it is over at the first look.
    if (peek == Peek::kKeep && hit.code != kHtError) return true;

    TakeAway(waiting.serial);
    Take(event);
    if (event.kind == InputEvent::kButtonDown) {
        bool isSecond = IsSecondClick(waiting, hit.window);
        input.lastClick = {isSecond ? kNoWindow : hit.window, event.button, waiting.time, event.point};
    }
    if (capture != kNoWindow) return true;
    if (event.kind == InputEvent::kButtonDown && hit.code != kHtError && !ActivateByPress(hit, number))
        return false;
    // The frame's messages are told to the pointer's choice by their client names.
    MessageNumber plain = isClient ? number : number - kWmNcMouseMove + kWmMouseMove;
    SendMessage(hit.window, kWmSetCursor, hit.window, MakeLParam(hit.code, static_cast<int>(plain)));
    return hit.code != kHtError && IsWindow(hit.window);
}

// --- Key messages ---

bool MakeKeyMessage(Message& message, const Waiting& waiting, WindowId window, MessageNumber first,
                    MessageNumber last, Peek peek) {
    const InputEvent& event = waiting.event;
    bool isDown = event.kind == InputEvent::kKeyDown;
    Keys keys = input.taken;
    ApplyTo(keys, event);
    bool altHeld = (keys.IsDown(kVkMenu) || event.virtualKey == kVkMenu) && !keys.IsDown(kVkControl) &&
                   !event.thirdCharacter;

    WindowId target = GetFocus();
    bool isSystem = altHeld || event.virtualKey == kVkF10;
    if (target == kNoWindow) {
        target = GetActiveWindow();
        isSystem = true;
    }
    MessageNumber number = isDown ? kWmKeyDown : kWmKeyUp;
    if (event.virtualKey == 0) {
        number = kWmChar;  // text that no key typed
    } else if (isSystem) {
        number = isDown ? kWmSysKeyDown : kWmSysKeyUp;
    }
    if (target == kNoWindow) {
        Take(event);
        TakeAway(waiting.serial);
        return false;
    }
    if (!PassesFilter(target, number, window, first, last)) return false;

    bool wasDown = isDown ? event.repeat : true;
    LParam details =
        1 | (altHeld ? kKeyAltHeld : 0) | (wasDown ? kKeyWasDown : 0) | (isDown ? 0 : kKeyGoesUp);
    WParam key = event.virtualKey != 0 ? static_cast<WParam>(event.virtualKey) : waiting.character;
    message = {target, number, key, details, waiting.time, input.pointer, waiting.character, event.deadKey};
    if (peek == Peek::kRemove) {
        TakeAway(waiting.serial);
        Take(event);
        if (waiting.byLostFocus) input.lastPress = 0;
    }
    return true;
}

bool Overlap(MessageNumber first, MessageNumber last, MessageNumber from, MessageNumber to) {
    return (first == 0 && last == 0) || (first <= to && last >= from);
}

// A copy, since whoever handles it may change the list.
std::optional<Waiting> NextAfter(uint64_t serial) {
    auto next = std::find_if(input.waiting.begin(), input.waiting.end(),
                             [&](const Waiting& waiting) { return waiting.serial > serial; });
    if (next == input.waiting.end()) return {};
    return *next;
}

// The desktop's own state: another program may have had the keys since we last heard of them.
void ReadLocks() {
    for (int key : {kVkCapital, kVkNumLock}) {
        bool locked = TheDesktop().IsKeyLocked(key);
        input.now.SetToggled(key, locked);
        input.taken.SetToggled(key, locked);
    }
}

uint8_t ControlCharacter(int virtualKey) {
    if (virtualKey >= 'A' && virtualKey <= 'Z') return static_cast<uint8_t>(virtualKey - 'A' + 1);
    if (virtualKey == kVkReturn) return '\n';
    if (virtualKey == kVkBack) return 127;
    if (virtualKey == kVkSpace) return ' ';
    return 0;
}

uint8_t InOtherCase(uint8_t letter) {
    return AnsiUpper(letter) == letter ? AnsiLower(letter) : AnsiUpper(letter);
}

// Whatever is held when the keyboard goes to another program goes up there, where we don't hear it. Some
// desktops have just said so themselves.
void ReleaseKeys() {
    InputEvent up;
    up.point = input.pointer;
    up.kind = InputEvent::kKeyUp;
    for (up.virtualKey = kVkBack; up.virtualKey < 256; ++up.virtualKey) {
        if (input.now.IsDown(up.virtualKey)) PutInput(up);
    }
    for (auto last = input.waiting.rbegin();
         last != input.waiting.rend() && last->event.kind == InputEvent::kKeyUp; ++last) {
        last->byLostFocus = true;
    }
}

// These go up after the windows have heard of the loss, so that a press is cancelled and makes no click.
void ReleaseButtons() {
    InputEvent up;
    up.point = input.pointer;
    up.kind = InputEvent::kButtonUp;
    for (up.button = 0; up.button < 3; ++up.button) {
        if (input.now.IsDown(KeyOfButton(up.button))) PutInput(up);
    }
}

}  // namespace

void StartInput() {
    input = {};
    StartKeyboardLayout();
    ReadLocks();
}

void PutInput(const InputEvent& event) {
    if (event.kind == InputEvent::kPointerLeft) {
        ShowPointer(false);
        input.lastPress = 0;  // an Alt held meanwhile was meant for the desktop, and opens no menu
        return;
    }
    if (IsPointerEvent(event)) {
        ShowPointer(true);
        Rect screen = ScreenSurface().bounds();
        InputEvent inside = event;
        inside.point = Point(std::clamp<int>(event.point.x, 0, screen.right - 1),
                             std::clamp<int>(event.point.y, 0, screen.bottom - 1));
        input.pointer = inside.point;
        ApplyTo(input.now, inside);
        Append(inside, 0);
        return;
    }
    if (event.kind == InputEvent::kActivate) ReadLocks();
    if (event.kind == InputEvent::kDeactivate) ReleaseKeys();
    ApplyTo(input.now, event);
    std::string typed = AnsiFromUtf8(event.text);
    Append(event, typed.empty() ? uint8_t{0} : static_cast<uint8_t>(typed[0]));
    if (event.kind == InputEvent::kDeactivate) ReleaseButtons();
    if (typed.size() == 1 && !event.deadKey && !event.thirdCharacter && !input.now.IsDown(kVkControl) &&
        !input.now.IsDown(kVkMenu)) {
        const auto character = static_cast<uint8_t>(typed[0]);
        const bool capsLock = (input.now.Value(kVkCapital) & 1) != 0;
        LearnKey(event.virtualKey, input.now.IsDown(kVkShift), capsLock ? InOtherCase(character) : character);
    }
    for (size_t i = 1; i < typed.size(); ++i) {
        InputEvent more;
        more.kind = InputEvent::kKeyDown;
        Append(more, static_cast<uint8_t>(typed[i]));
    }
}

void TakeInput(bool now) {
    uint32_t time = ClockMs();
    if (!now && time == input.lastTaken) return;
    input.lastTaken = time;
    while (std::optional<InputEvent> event = TheDesktop().NextEvent()) PutInput(*event);
    ShowScreenWhenLate();
    DoBackgroundWork(time);
}

void DoBackgroundWork(uint32_t now) {
    if (backgroundWork != nullptr) backgroundWork(now);
}

void SetBackgroundWork(void (*work)(uint32_t now)) { backgroundWork = work; }

void DropInput() {
    std::erase_if(input.waiting, [](const Waiting& waiting) {
        return IsPointerEvent(waiting.event) || IsKeyEvent(waiting.event);
    });
    input.taken = input.now;
}

std::optional<InputEvent> TakeRawEvent() {
    if (input.waiting.empty()) return {};
    InputEvent event = std::move(input.waiting.front().event);
    input.waiting.pop_front();
    Take(event);
    return event;
}

bool PerformNextEvent() {
    if (GoOnClosing()) return true;
    if (input.waiting.empty()) return false;
    const Waiting next = input.waiting.front();
    if (IsPointerEvent(next.event) || IsKeyEvent(next.event)) return false;
    input.waiting.pop_front();
    Perform(next.event);
    return true;
}

bool ClosingEventWaits() {
    return input.isClosing || std::ranges::any_of(input.waiting, [](const Waiting& waiting) {
               return waiting.event.kind == InputEvent::kCloseBox ||
                      waiting.event.kind == InputEvent::kEndSession;
           });
}

bool TakeKeyPress(WindowId window, int virtualKey) {
    TakeInput(false);
    Message message;
    uint64_t serial = 0;
    while (std::optional<Waiting> waiting = NextAfter(serial)) {
        serial = waiting->serial;
        if (waiting->event.kind == InputEvent::kKeyDown && waiting->event.virtualKey == virtualKey &&
            MakeKeyMessage(message, *waiting, window, kWmKeyDown, kWmKeyDown, Peek::kRemove))
            return true;
    }
    return false;
}

bool ControlKeyWaits(int virtualKey) {
    TakeInput(false);
    Keys keys = input.taken;
    return std::ranges::any_of(input.waiting, [&](const Waiting& waiting) {
        ApplyTo(keys, waiting.event);
        return waiting.event.kind == InputEvent::kKeyDown && waiting.event.virtualKey == virtualKey &&
               keys.IsDown(kVkControl) && !keys.IsDown(kVkMenu);
    });
}

bool FindInputMessage(Message& message, WindowId window, MessageNumber first, MessageNumber last, Peek peek) {
    uint64_t serial = 0;
    while (std::optional<Waiting> waiting = NextAfter(serial)) {
        serial = waiting->serial;
        if (IsPointerEvent(waiting->event)) {
            if ((Overlap(first, last, kWmMouseMove, kWmMouseWheel) ||
                 Overlap(first, last, kWmNcMouseMove, kWmNcMButtonDblClk)) &&
                MakePointerMessage(message, *waiting, window, first, last, peek)) {
                return true;
            }
        } else if (IsKeyEvent(waiting->event)) {
            if (Overlap(first, last, kWmKeyDown, kWmKeyLast) &&
                MakeKeyMessage(message, *waiting, window, first, last, peek)) {
                return true;
            }
        }
    }
    return false;
}

bool TranslateMessage(const Message& message) {
    bool isSystem = message.message == kWmSysKeyDown;
    if (message.message != kWmKeyDown && !isSystem) return false;
    int key = static_cast<int>(message.wParam);
    bool control = input.taken.IsDown(kVkControl);
    bool shift = input.taken.IsDown(kVkShift);
    // With Ctrl alone a key types no text, though the desktop names its letter or digit.
    uint8_t character = control && !input.taken.IsDown(kVkMenu) ? uint8_t{0} : message.character;
    if (character == 0 && control && !isSystem) character = ControlCharacter(key);
    // Only these type without the desktop calling it text; letters with Alt do so as well.
    bool isPlainControl = key == kVkReturn || key == kVkTab || key == kVkBack || key == kVkEscape;
    if (character == 0 && !control && (isPlainControl || isSystem)) character = CharacterOfKey(key, shift);
    if (character == 0) return false;
    MessageNumber number = message.deadKey ? kWmDeadChar : kWmChar;
    if (isSystem) number += kWmSysKeyDown - kWmKeyDown;
    return PostMessage(message.window, number, character, message.lParam);
}

int LastPressTaken() { return input.lastPress; }

int16_t GetKeyState(int virtualKey) {
    // The key for third characters counts as Ctrl and Alt.
    const bool isHeld = input.typesThird && (virtualKey == kVkControl || virtualKey == kVkMenu);
    return isHeld ? INT16_MIN : input.taken.Value(virtualKey);
}

int16_t GetAsyncKeyState(int virtualKey) {
    TakeInput(false);
    return input.now.Value(virtualKey);
}

Point PointerPosition() { return input.pointer; }

Point GetCursorPos() {
    TakeInput(false);
    return input.pointer;
}

}  // namespace platform
