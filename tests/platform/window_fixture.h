// A machine without a desktop, and windows that write down what happens to them.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "platform/desktops/machine.h"
#include "platform/system/clock.h"
#include "platform/windows/windows.h"

namespace platform {

// Windows of both classes made here share one procedure, which notes each message and then asks
// the window's handler. Handlers and notes are static because that procedure has no fixture at
// hand.
class WindowTest : public ::testing::Test {
 protected:
    // Answers a message of one window, or lets the usual answer stand.
    using Handler = std::function<std::optional<LResult>(MessageNumber, WParam, LParam)>;

    WindowTest() {
        StartRehearsalClock(5000);
        // The process number keeps test programs that run side by side out of each other's
        // folders.
        folder_ = std::filesystem::temp_directory_path() / ("q6_windows_" + std::to_string(getpid()));
        MachineOptions options;
        options.userFolder = folder_;
        machine_ = std::make_unique<Machine>(std::move(options));
        // These outlive the fixture, so handlers and messages of the test before would still be
        // there.
        handlers_.clear();
        told_.clear();
        // The two classes differ only in whether they ask for double clicks.
        for (uint32_t style : {0u, kCsDblClks}) {
            WindowClass windowClass;
            windowClass.name = style == 0 ? "plain" : "double";
            windowClass.procedure = Procedure;
            windowClass.style = style;
            windowClass.background = kColorWindow;
            RegisterClass(windowClass);
        }
    }
    ~WindowTest() override {
        machine_.reset();
        std::filesystem::remove_all(folder_);
    }

    static WindowId Make(WindowPlace place, uint32_t style = kWsPopup | kWsVisible,
                         WindowId parent = kNoWindow, std::string_view className = "plain",
                         Handler handler = {}) {
        // Messages arrive while the window is being created, before its number is known here. So
        // the handler is laid aside, and Procedure files it under the window of the first message.
        created_ = std::move(handler);
        return CreateWindow(className, "Title", style, place, parent, 0, 0);
    }
    static void Handle(WindowId window, Handler handler) { handlers_[window] = std::move(handler); }

    // Takes and dispatches until nothing is left; the numbers of the messages in their order.
    static std::vector<MessageNumber> Run() {
        std::vector<MessageNumber> numbers;
        Message message;
        while (PeekMessage(message, kNoWindow, 0, 0, Peek::kRemove)) {
            numbers.push_back(message.message);
            TranslateMessage(message);
            DispatchMessage(message);
        }
        return numbers;
    }

    // What a window has been told since the last question, of the numbers asked for.
    static std::vector<MessageNumber> Told(WindowId window, const std::vector<MessageNumber>& of) {
        std::vector<MessageNumber> numbers;
        for (const Message& message : told_) {
            if (message.window == window && std::find(of.begin(), of.end(), message.message) != of.end()) {
                numbers.push_back(message.message);
            }
        }
        told_.clear();
        return numbers;
    }

    static void Pointer(InputEvent::Kind kind, Point at, int button = 0) {
        InputEvent event;
        event.kind = kind;
        event.point = at;
        event.button = button;
        PutInput(event);
    }
    // Sends no pointer move before the button, unlike the click of TestScreen.
    static void Click(Point at) {
        Pointer(InputEvent::kButtonDown, at);
        Pointer(InputEvent::kButtonUp, at);
    }
    static void Key(InputEvent::Kind kind, int key, std::string text = {}, bool dead = false) {
        InputEvent event;
        event.kind = kind;
        event.virtualKey = key;
        event.text = std::move(text);
        event.deadKey = dead;
        PutInput(event);
    }

    static std::vector<Message> told_;

 private:
    static LResult Procedure(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
        // Noted before the handler is asked, so messages it answers itself are here too, and one
        // that it causes stands after its cause.
        told_.push_back({window, message, wParam, lParam, 0, {}});
        if (created_) handlers_[window] = std::exchange(created_, {});
        auto handler = handlers_.find(window);
        if (handler != handlers_.end() && handler->second) {
            // The handler may replace itself through Handle while it runs; the copy keeps the
            // running function alive.
            Handler copy = handler->second;
            // An answer of 0 is an answer as well; only an empty one leads on to DefWindowProc.
            if (std::optional<LResult> answer = copy(message, wParam, lParam)) return *answer;
        }
        return DefWindowProc(window, message, wParam, lParam);
    }

    static std::map<WindowId, Handler> handlers_;
    static Handler created_;
    std::filesystem::path folder_;
    std::unique_ptr<Machine> machine_;
};

// Defined inline so that several test files can include this header and still share one object
// each.
inline std::vector<Message> WindowTest::told_;
inline std::map<WindowId, WindowTest::Handler> WindowTest::handlers_;
inline WindowTest::Handler WindowTest::created_;

}  // namespace platform
