#include "platform/desktops/rehearsal.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <fstream>
#include <iterator>
#include <stdexcept>

#include "platform/system/clock.h"
#include "platform/system/codepage.h"
#include "platform/windows/keyboard_layout.h"
#include "platform/drawing/png_file.h"
#include "platform/windows/queue.h"
#include "platform/desktops/rehearsal_steps.h"
#include "platform/windows/screen.h"
#include "platform/windows/windows.h"

namespace platform {

namespace {

constexpr int kFailed = 3;  // exit status
constexpr uint32_t kClockStart = 100'000'000;

// The next step comes as soon as the player sleeps. One that never sleeps, but looks for input in a loop of
// its own, gets it after this time.
constexpr uint32_t kPatience = 100;

// A finger rests this long on a button or key.
constexpr uint32_t kHoldTime = 50;

// A player that has been asked to close for this long will never end by itself.
constexpr uint32_t kClosingTime = 60'000;
constexpr uint32_t kCloseAgain = 1'000;

std::function<std::optional<RehearsalKey>(std::string_view)> keyParser;

class Rehearsal : public Desktop {
 public:
    explicit Rehearsal(std::vector<Step> steps);
    ~Rehearsal() override;

    std::optional<InputEvent> NextEvent() override;
    void WaitForEvent(uint32_t milliseconds) override;
    ModalAnswer Ask(WindowId dialog, bool isFileDialog);
    [[noreturn]] void Fail(std::string_view why);

    void Present(const Surface&, const Region&) override {}
    void MovePointer(Point) override {}
    bool IsKeyLocked(int) override { return false; }
    void SetTitle(std::string_view) override {}
    std::optional<std::string> ClipboardText() override { return clipboard_; }
    void SetClipboardText(std::string_view utf8) override { clipboard_ = utf8; }
    void Beep() override { ReportToRehearsal("beep"); }

 private:
    // What the steps amount to: events, each some time after the one before.
    struct Action {
        uint32_t delay;
        InputEvent event;
    };

    void GoOn();
    void Perform(const Step& step);
    void Close();
    Point PlaceOf(const Step& step);
    void AddPointer(InputEvent::Kind kind, Point at, uint32_t delay);
    void AddKey(InputEvent::Kind kind, int key, std::string text, uint32_t delay);
    void AddKeyPress(int key, std::string text);
    void Type(std::string_view text);
    void PressNamedKey(std::string_view name);
    void TakePicture(const Rect& area, const std::string& file);
    bool IsForDialog(WindowId dialog) const;

    std::vector<Step> steps_;
    size_t next_ = 0;
    uint32_t due_;  // when the next action or step may come
    std::deque<Action> actions_;
    std::deque<InputEvent> events_;
    std::deque<std::string> answers_;
    std::deque<std::string> files_;
    WindowId dialogClicked_ = kNoWindow;  // keys that follow a click into a dialog are for it too
    std::optional<uint32_t> closingSince_;
    std::optional<std::string> clipboard_;
};

Rehearsal* running = nullptr;

Rehearsal::Rehearsal(std::vector<Step> steps) : steps_(std::move(steps)) {
    running = this;
    StartRehearsalClock(kClockStart);
    due_ = ClockMs();
}

Rehearsal::~Rehearsal() { running = nullptr; }

std::optional<InputEvent> Rehearsal::NextEvent() {
    if (events_.empty() && IsDue(ClockMs(), due_ + kPatience)) GoOn();
    if (events_.empty()) return {};
    InputEvent event = std::move(events_.front());
    events_.pop_front();
    return event;
}

void Rehearsal::WaitForEvent(uint32_t milliseconds) {
    if (!events_.empty()) return;
    uint32_t now = ClockMs();
    if (IsDue(now, due_)) {
        GoOn();
    } else {
        AdvanceRehearsalClock(std::min(milliseconds, due_ - now));
    }
}

// Brings the next event, or does the next step.
void Rehearsal::GoOn() {
    if (actions_.empty()) {
        if (next_ == steps_.size()) {
            Close();
        } else {
            due_ = ClockMs();
            Perform(steps_[next_++]);
        }
    } else {
        events_.push_back(std::move(actions_.front().event));
        actions_.pop_front();
    }
    if (!actions_.empty()) due_ = ClockMs() + actions_.front().delay;
}

void Rehearsal::Close() {
    uint32_t now = ClockMs();
    if (!closingSince_) closingSince_ = now;
    if (now - *closingSince_ >= kClosingTime) Fail("the player does not end");
    InputEvent close;
    close.kind = InputEvent::kCloseBox;
    events_.push_back(close);
    due_ = now + kCloseAgain;
}

void Rehearsal::Perform(const Step& step) {
    if (step.HasPlace()) {
        Point at = PlaceOf(step);
        const Rect dialog = GetWindowRect(GetActiveWindow());
        dialogClicked_ = dialog.Contains(at) ? GetActiveWindow() : kNoWindow;
        AddPointer(InputEvent::kPointerMove, at, 0);
        int presses = step.kind == Step::kDouble ? 2 : step.kind == Step::kClick || step.kind == Step::kPress;
        for (int i = 0; i < presses; ++i) {
            AddPointer(InputEvent::kButtonDown, at, i == 0 ? 0 : kHoldTime);
            if (step.kind != Step::kPress) AddPointer(InputEvent::kButtonUp, at, kHoldTime);
        }
        if (step.kind == Step::kRelease) AddPointer(InputEvent::kButtonUp, at, 0);
        return;
    }
    switch (step.kind) {
        case Step::kWait: due_ += step.milliseconds; break;
        case Step::kKey: PressNamedKey(step.text); break;
        case Step::kType: Type(AnsiFromUtf8(step.text)); break;
        case Step::kAnswer: answers_.push_back(AnsiFromUtf8(step.text)); break;
        case Step::kFile: files_.push_back(AnsiFromUtf8(step.text)); break;
        case Step::kScreen: TakePicture(ScreenSurface().bounds(), step.text); break;
        case Step::kShot: {
            WindowId window = GetMainWindow();
            Point corner = ClientToScreen(window, {});
            TakePicture(GetClientRect(window).Offset(corner.x, corner.y), step.text);
            break;
        }
        case Step::kClose: {
            InputEvent close;
            close.kind = InputEvent::kCloseBox;
            actions_.push_back({0, close});
            break;
        }
        default: break;
    }
}

Point Rehearsal::PlaceOf(const Step& step) {
    if (!step.onScreen && GetMainWindow() == kNoWindow) Fail("there is no main window");
    Point at = step.onScreen ? step.place : ClientToScreen(GetMainWindow(), step.place);
    if (!ScreenSurface().bounds().Contains(at)) Fail("the place lies outside the screen");
    return at;
}

void Rehearsal::AddPointer(InputEvent::Kind kind, Point at, uint32_t delay) {
    InputEvent event;
    event.kind = kind;
    event.point = at;
    actions_.push_back({delay, event});
}

void Rehearsal::AddKey(InputEvent::Kind kind, int key, std::string text, uint32_t delay) {
    InputEvent event;
    event.kind = kind;
    event.virtualKey = key;
    event.text = std::move(text);
    actions_.push_back({delay, event});
}

void Rehearsal::AddKeyPress(int key, std::string text) {
    AddKey(InputEvent::kKeyDown, key, std::move(text), 0);
    if (key != 0) AddKey(InputEvent::kKeyUp, key, {}, kHoldTime);
}

void Rehearsal::Type(std::string_view text) {
    for (char character : text) {
        std::string typed = Utf8FromAnsi(std::string_view(&character, 1));
        std::optional<KeyPress> key = KeyOfCharacter(static_cast<uint8_t>(character));
        bool shift = key && key->shift;
        if (shift) AddKey(InputEvent::kKeyDown, kVkShift, {}, 0);
        AddKeyPress(key ? key->virtualKey : 0, typed);
        if (shift) AddKey(InputEvent::kKeyUp, kVkShift, {}, 0);
    }
}

void Rehearsal::PressNamedKey(std::string_view name) {
    std::optional<RehearsalKey> key;
    if (keyParser) key = keyParser(AnsiFromUtf8(name));
    if (!key) Fail("there is no such key");
    const std::pair<bool, int> modifiers[] = {
        {key->control, kVkControl}, {key->alt, kVkMenu}, {key->shift, kVkShift}};
    for (auto [held, modifier] : modifiers) {
        if (held) AddKey(InputEvent::kKeyDown, modifier, {}, 0);
    }
    uint8_t character = key->control || key->alt ? uint8_t{0} : CharacterOfKey(key->virtualKey, key->shift);
    std::string typed;
    if (character >= ' ') typed = Utf8FromAnsi(std::string(1, static_cast<char>(character)));
    AddKeyPress(key->virtualKey, typed);
    for (auto [held, modifier] : modifiers) {
        if (held) AddKey(InputEvent::kKeyUp, modifier, {}, 0);
    }
}

void Rehearsal::TakePicture(const Rect& area, const std::string& file) {
    Rect inside = Intersect(area, ScreenSurface().bounds());
    if (inside.empty()) Fail("there is nothing to see");
    if (!WritePng(ScreenPicture(inside), file)) Fail("the picture cannot be written");
}

// Whether the steps to come are for the dialog that is open.
bool Rehearsal::IsForDialog(WindowId dialog) const {
    if (!actions_.empty() || !events_.empty()) return true;
    auto step = std::find_if(steps_.begin() + static_cast<ptrdiff_t>(next_), steps_.end(),
                             [](const Step& coming) { return coming.kind != Step::kWait; });
    if (step == steps_.end()) return false;
    switch (step->kind) {
        case Step::kAnswer:
        case Step::kFile:
        case Step::kScreen: return true;
        case Step::kKey:
        case Step::kType: return dialogClicked_ == dialog;
        default: return step->HasPlace() && step->onScreen && GetWindowRect(dialog).Contains(step->place);
    }
}

ModalAnswer Rehearsal::Ask(WindowId dialog, bool isFileDialog) {
    auto take = [](std::deque<std::string>& from, ModalAnswer::Kind kind) {
        ModalAnswer answer{kind, std::move(from.front())};
        from.pop_front();
        return answer;
    };
    if (isFileDialog && !files_.empty()) return take(files_, ModalAnswer::kFile);
    if (!answers_.empty()) return take(answers_, ModalAnswer::kButton);
    return {IsForDialog(dialog) ? ModalAnswer::kNotYet : ModalAnswer::kDefault, {}};
}

void Rehearsal::Fail(std::string_view why) {
    std::fflush(stdout);
    std::string place = "at the end";
    if (next_ > 0 && !closingSince_) place = "line " + std::to_string(steps_[next_ - 1].line);
    std::fprintf(stderr, "rehearsal, %s: %.*s\n", place.c_str(), static_cast<int>(why.size()), why.data());
    std::_Exit(kFailed);
}

}  // namespace

std::unique_ptr<Desktop> MakeRehearsal(const std::string& stepsFile) {
    std::ifstream file(stepsFile, std::ios::binary);
    std::string text((std::istreambuf_iterator<char>(file)), {});
    try {
        if (!file.is_open()) throw std::invalid_argument("cannot read " + stepsFile);
        return std::make_unique<Rehearsal>(ReadSteps(text));
    } catch (const std::invalid_argument& error) {
        std::fprintf(stderr, "rehearsal: %s\n", error.what());
        std::exit(kFailed);
    }
}

bool IsRehearsal() { return running != nullptr; }

void SetRehearsalKeyParser(std::function<std::optional<RehearsalKey>(std::string_view name)> parser) {
    keyParser = std::move(parser);
}

ModalAnswer AskRehearsal(WindowId dialog, bool isFileDialog) {
    return running != nullptr ? running->Ask(dialog, isFileDialog) : ModalAnswer{};
}

void FailRehearsal(std::string_view why) {
    if (running != nullptr) running->Fail(why);
    throw std::logic_error(std::string(why));
}

void ReportToRehearsal(std::string_view line) {
    if (running == nullptr) return;
    std::string text = Utf8FromAnsi(line);
    for (char& character : text) {
        if (character == '\r' || character == '\n') character = ' ';
    }
    std::puts(text.c_str());
    std::fflush(stdout);
}

}  // namespace platform
