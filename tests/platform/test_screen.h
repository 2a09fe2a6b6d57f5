// A machine without a display for tests of what happens on the screen. Whenever the program under test has
// nothing left to do and waits, the next step runs: it presses keys and buttons or looks at what there is. So
// a test can act inside the loops of dialogs and menus, and no time passes.
#pragma once

#include <cstdlib>
#include <deque>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

#include "platform/desktops/machine.h"
#include "platform/windows/desktop.h"
#include "platform/windows/messages.h"
#include "platform/windows/windows.h"

// Input helpers feed events straight to the platform, while steps added with Then wait in the
// desktop's queue. A step runs when the program under test waits for an event, or when Run finds
// no message left.
class TestScreen {
 public:
    TestScreen() {
        auto desktop = std::make_unique<StepDesktop>();
        // The machine takes ownership of the desktop below; this pointer keeps its queues and
        // counters within reach and is valid only while the machine lives.
        desktop_ = desktop.get();
        std::string folder = (std::filesystem::temp_directory_path() / "q6testXXXXXX").string();
        // mkdtemp puts the real name in place of the X's, in the string itself.
        userFolder_ = mkdtemp(folder.data()) != nullptr ? folder : "";
        platform::MachineOptions options;
        options.userFolder = userFolder_;
        options.desktop = std::move(desktop);
        machine_ = std::make_unique<platform::Machine>(std::move(options));
    }

    ~TestScreen() {
        // The machine ends before its folder is taken away, and the desktop ends with it. The
        // removal reports into an error code, as a destructor must not throw.
        machine_.reset();
        std::error_code ignored;
        std::filesystem::remove_all(userFolder_, ignored);
    }
    TestScreen(const TestScreen&) = delete;
    TestScreen& operator=(const TestScreen&) = delete;

    void Then(std::function<void()> step) { desktop_->steps.push_back(std::move(step)); }
    // Worth asking at the end of a test: a step that is left over means that the program never
    // waited for it, and that its checks never ran.
    bool AllStepsDone() const { return desktop_->steps.empty(); }
    int beeps() const { return desktop_->beeps; }

    // For loops that look at the keyboard without waiting: brings one event at each look, or none.
    void AtNextLook(std::optional<platform::InputEvent> event) {
        // An empty event is an answer too, so a test can let some looks pass before a key comes.
        desktop_->looks.push_back(std::move(event));
    }

    // Dispatches until nothing is left; waiting steps run too.
    void Run() {
        // All messages are dispatched before each step, so a step sees the full effect of the one
        // before it. The loop ends when both messages and steps are used up.
        platform::Message message;
        do {
            while (platform::PeekMessage(message, platform::kNoWindow, 0, 0, platform::Peek::kRemove)) {
                platform::TranslateMessage(message);
                platform::DispatchMessage(message);
            }
        } while (desktop_->RunStep());
    }

    static void Point(int x, int y) { Put(platform::InputEvent::kPointerMove, {x, y}); }
    static void Press(platform::Point at) {
        // The pointer is moved first, as with a real mouse, so the button goes down where the
        // pointer already is.
        Put(platform::InputEvent::kPointerMove, at);
        Put(platform::InputEvent::kButtonDown, at);
    }
    static void Release(platform::Point at) {
        Put(platform::InputEvent::kPointerMove, at);
        Put(platform::InputEvent::kButtonUp, at);
    }
    static void Click(platform::Point at) {
        Press(at);
        Release(at);
    }
    static platform::Point MiddleOf(platform::WindowId window) {
        platform::Rect rect = platform::GetWindowRect(window);
        return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
    }

    // One key with what it types, while others are held.
    static void Key(int virtualKey, std::string text = {}, std::initializer_list<int> held = {}) {
        for (int key : held) PutKey(platform::InputEvent::kKeyDown, key, {});
        PutKey(platform::InputEvent::kKeyDown, virtualKey, std::move(text));
        PutKey(platform::InputEvent::kKeyUp, virtualKey, {});
        for (int key : held) PutKey(platform::InputEvent::kKeyUp, key, {});
    }
    static void Type(std::string_view letters) {
        // A small letter shares the key of its capital, so a, 97, is sent as key 65 with the text
        // "a". Other characters use their own code as the key, and no Shift is put around
        // capitals.
        for (char c : letters) Key(c >= 'a' && c <= 'z' ? c - 32 : c, std::string(1, c));
    }

 private:
    struct StepDesktop : platform::Desktop {
        std::deque<std::function<void()>> steps;
        std::deque<std::optional<platform::InputEvent>> looks;
        std::optional<std::string> clipboard;
        int beeps = 0;

        bool RunStep() {
            if (steps.empty()) return false;
            // The step leaves the queue before it runs. It may open a dialog whose loop waits
            // again, and that wait must get the next step, not this one; it may also add steps.
            std::function<void()> step = std::move(steps.front());
            steps.pop_front();
            step();
            return true;
        }
        void Present(const platform::Surface&, const platform::Region&) override {}
        // Gives only what AtNextLook has queued; the events of the input helpers don't pass
        // through here.
        std::optional<platform::InputEvent> NextEvent() override {
            if (looks.empty()) return {};
            std::optional<platform::InputEvent> event = std::move(looks.front());
            looks.pop_front();
            return event;
        }
        // The time limit is ignored. Without a step nothing could ever wake the program, so the
        // test fails with an exception instead of hanging.
        void WaitForEvent(uint32_t) override {
            if (!RunStep()) throw std::logic_error("the program waits, but the test has no step left");
        }
        bool IsKeyLocked(int) override { return false; }
        void SetTitle(std::string_view) override {}
        std::optional<std::string> ClipboardText() override { return clipboard; }
        // The clipboard is kept in memory, so tests neither read nor change that of the person
        // running them.
        void SetClipboardText(std::string_view utf8) override { clipboard = utf8; }
        void Beep() override { ++beeps; }
    };

    static void Put(platform::InputEvent::Kind kind, platform::Point at) {
        platform::InputEvent event;
        event.kind = kind;
        event.point = at;
        platform::PutInput(event);
    }
    static void PutKey(platform::InputEvent::Kind kind, int virtualKey, std::string text) {
        platform::InputEvent event;
        event.kind = kind;
        event.virtualKey = virtualKey;
        event.text = std::move(text);
        platform::PutInput(event);
    }

    std::string userFolder_;
    StepDesktop* desktop_ = nullptr;
    std::unique_ptr<platform::Machine> machine_;
};
