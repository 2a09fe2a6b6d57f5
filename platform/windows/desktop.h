// The outside of the virtual screen: something that shows its pixels and brings input. There are three: one
// window on the real desktop, a rehearsal that reads steps from a file, and an idle one for tests.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/drawing/region.h"
#include "platform/drawing/surface.h"
#include "platform/system/clock.h"

namespace platform {

struct InputEvent {
    enum Kind {
        kNone,
        kPointerMove,
        kButtonDown,
        kButtonUp,
        kWheel,
        kKeyDown,
        kKeyUp,
        kCloseBox,
        kEndSession,
        kActivate,
        kDeactivate,
        kPointerLeft
    };
    Kind kind = kNone;
    Point point;      // on the virtual screen
    int button = 0;   // 0 left, 1 right, 2 middle
    int notches = 0;  // of the wheel, positive away from the user
    int virtualKey = 0;
    bool repeat = false;
    std::string text;             // what the key types, UTF-8; empty when nothing
    bool thirdCharacter = false;  // typed with the key for third characters, which counts as Alt otherwise
    bool deadKey = false;         // the key waits for the next one; text is then the accent alone
};

class Desktop {
 public:
    virtual ~Desktop() = default;
    // Shows the changed parts of the screen with pointer and caret already drawn into it.
    virtual void Present(const Surface& screen, const Region& changed) = 0;
    virtual std::optional<InputEvent> NextEvent() = 0;     // without waiting
    virtual void WaitForEvent(uint32_t milliseconds) = 0;  // returns early when an event is there
    // For a program that is busy and only sleeps: returns early with an event that comes even now.
    virtual std::optional<InputEvent> SleepUntilEvent(uint32_t milliseconds) {
        PassTime(milliseconds);
        return {};
    }
    virtual bool IsKeyLocked(int virtualKey) = 0;  // kVkCapital, kVkNumLock
    virtual void SetTitle(std::string_view utf8) = 0;
    virtual std::optional<std::string> ClipboardText() = 0;  // UTF-8
    virtual void SetClipboardText(std::string_view utf8) = 0;
    virtual void Beep() = 0;
    // Only with a code page whose characters may take two bytes: these are typed through an input method, which is on
    // while a text is open. `caret` is its place on the screen, empty when the caret cannot be seen; null ends it.
    virtual void SetTextInput(const std::optional<Rect>& caret) { static_cast<void>(caret); }
};

// Adds an event as if the desktop had brought it; how tests press keys and buttons.
void PutInput(const InputEvent& event);

// Ends the program with status 1 and one line on standard error when there is no display.
std::unique_ptr<Desktop> MakeSdlDesktop(Size screen);
// Shows nothing and brings nothing. Waiting moves a rehearsal clock if one runs; waiting for ever, which
// could only hang a test, throws.
std::unique_ptr<Desktop> MakeIdleDesktop();

}  // namespace platform
