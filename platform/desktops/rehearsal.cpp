/*
 * Plays a file of steps as if a user sat at the machine, on a clock of its own that moves when the
 * player waits. Perform turns a step into actions with delays; GoOn hands them over one at a time
 * as events, takes the next step when none are left, and at the end asks the player to close.
 * Steps with a time of their own become appointments, which are kept beside this sequence and may
 * overtake it. Dialogs ask the same object for answers, and any step that cannot be done ends the
 * process with an error.
 */
#include "platform/desktops/rehearsal.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <fstream>
#include <iterator>
#include <set>
#include <stdexcept>
#include <utility>

#include "platform/desktops/rehearsal_steps.h"
#include "platform/drawing/png_file.h"
#include "platform/system/clock.h"
#include "platform/system/codepage.h"
#include "platform/system/paths.h"
#include "platform/windows/keyboard_layout.h"
#include "platform/windows/queue.h"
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

// Without a parser KeyNamed knows the modifiers alone, and any other key name ends the rehearsal.
std::function<std::optional<RehearsalKey>(std::string_view)> keyParser;

// The keys that are to be down while this one is struck.
std::vector<int> ModifiersOf(const RehearsalKey& key) {
    std::vector<int> modifiers;
    if (key.control) modifiers.push_back(kVkControl);
    if (key.alt) modifiers.push_back(kVkMenu);
    if (key.shift) modifiers.push_back(kVkShift);
    return modifiers;
}

class Rehearsal : public Desktop, public Prompter {
 public:
    Rehearsal(std::vector<Step> steps, std::string folder);
    ~Rehearsal() override;

    std::optional<InputEvent> NextEvent() override;
    void WaitForEvent(uint32_t milliseconds) override;
    std::optional<InputEvent> SleepUntilEvent(uint32_t milliseconds) override;
    ModalAnswer Ask(WindowId dialog, bool isFileDialog) override;
    std::string NextHeardFile() override;
    // Counts from 1 and puts the pages beside the steps file: page-1.pdf, page-2.pdf.
    std::string NextPrintedFile() override { return folder_ + "page-" + std::to_string(++printed_) + ".pdf"; }
    [[noreturn]] void Fail(std::string_view why) override;

    void Present(const Surface&, const Region&) override {}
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

    // What comes at a set time: a step, and then the events that it amounts to.
    struct Appointment {
        uint32_t due;
        // Points into steps_, which therefore must not change once the rehearsal runs. Null means
        // that the event is ready to be delivered.
        const Step* step;
        InputEvent event;  // without a step
    };

    void GoOn();
    void KeepAppointments();
    void Expect(Appointment appointment);
    uint32_t TimeToNextAppointment(uint32_t now) const;
    std::optional<InputEvent> TakeEvent();
    void Perform(const Step& step);
    void Close();
    Point PlaceOf(const Step& step);
    void UsePointer(const Step& step);
    void Add(InputEvent::Kind kind);
    void SetFocus(bool on);
    void AddKey(InputEvent::Kind kind, int key, std::string text, uint32_t delay);
    void Hold(int key, std::string text);
    void Let(int key);
    void Strike(const RehearsalKey& key, std::string text);
    void Type(std::string_view text);
    RehearsalKey KeyNamed(std::string_view name);
    std::string TextOf(const RehearsalKey& key) const;
    void UseKey(const Step& step);
    void TakePicture(const Rect& area, const std::string& file);
    void ChangeDisk(char letter, const std::string& hostFolder);
    bool IsForDialog(WindowId dialog) const;

    std::vector<Step> steps_;
    std::string folder_;  // of their file, with its last slash
    // Index of the step to take next. A step that waits as an appointment already counts as taken.
    size_t next_ = 0;
    int line_ = 0;  // of the step that was done last
    uint32_t due_;  // when the next action or step may come
    std::deque<Action> actions_;
    std::deque<Appointment> appointments_;  // the next one first
    std::deque<InputEvent> events_;
    std::deque<std::string> answers_;
    std::deque<std::string> files_;
    WindowId dialogClicked_ = kNoWindow;  // keys that follow a click into a dialog are for it too
    std::optional<uint32_t> closingSince_;
    std::optional<std::string> clipboard_;
    // Keys put down by a hold step, or for the moment as modifiers of a strike; TextOf reads them
    // for shift, control and alt.
    std::set<int> held_;  // virtual keys
    bool hasFocus_ = true;
    std::string heardName_;  // empty while nobody listens
    int heard_ = 0;
    int printed_ = 0;
};

Rehearsal::Rehearsal(std::vector<Step> steps, std::string folder)
    : steps_(std::move(steps)), folder_(std::move(folder)) {
    SetPrompter(this);
    StartRehearsalClock(kClockStart);
    // Read after the clock has been set, so that the first step is due at once.
    due_ = ClockMs();
    // A piece may begin with a sound, before the player first sleeps.
    if (!steps_.empty() && steps_.front().kind == Step::kListen && !steps_.front().after)
        Perform(steps_[next_++]);
}

Rehearsal::~Rehearsal() { SetPrompter(nullptr); }

std::optional<InputEvent> Rehearsal::TakeEvent() {
    if (events_.empty()) return {};
    InputEvent event = std::move(events_.front());
    events_.pop_front();
    return event;
}

std::optional<InputEvent> Rehearsal::NextEvent() {
    KeepAppointments();
    // A player that sleeps gets its steps through WaitForEvent. Here the step must be overdue by
    // kPatience, so that mere polling does not hurry the sequence along.
    if (events_.empty() && IsDue(ClockMs(), due_ + kPatience)) GoOn();
    return TakeEvent();
}

void Rehearsal::WaitForEvent(uint32_t milliseconds) {
    KeepAppointments();
    if (!events_.empty()) return;
    uint32_t now = ClockMs();
    // When something is due the clock stands still and GoOn does one piece of work, which may
    // bring no event yet; the caller is expected to ask again.
    if (IsDue(now, due_)) {
        GoOn();
    } else {
        // Goes as far as the nearest of the three: with 500 asked for, the next step in 200 and an
        // appointment in 50, the clock moves by 50.
        AdvanceRehearsalClock(std::min({milliseconds, due_ - now, TimeToNextAppointment(now)}));
    }
}

std::optional<InputEvent> Rehearsal::SleepUntilEvent(uint32_t milliseconds) {
    KeepAppointments();
    // This sleep can be cut short by an appointment but does not call GoOn, so ordinary steps stay
    // where they are. An appointment that comes due during the advance is kept on the next call.
    if (events_.empty() && !appointments_.empty())
        milliseconds = std::min(milliseconds, TimeToNextAppointment(ClockMs()));
    if (events_.empty()) AdvanceRehearsalClock(milliseconds);
    return TakeEvent();
}

uint32_t Rehearsal::TimeToNextAppointment(uint32_t now) const {
    if (appointments_.empty()) return kForever;
    // A time already past gives 0, as the unsigned difference would wrap to a huge wait.
    return IsDue(now, appointments_.front().due) ? 0 : appointments_.front().due - now;
}

void Rehearsal::Expect(Appointment appointment) {
    // Finds the first appointment that is strictly later, so those of the same time keep the order
    // in which they were made.
    auto later = std::ranges::find_if(
        appointments_, [&](const Appointment& other) { return !IsDue(appointment.due, other.due); });
    appointments_.insert(later, std::move(appointment));
}

void Rehearsal::KeepAppointments() {
    while (!appointments_.empty() && IsDue(ClockMs(), appointments_.front().due)) {
        Appointment now = std::move(appointments_.front());
        appointments_.pop_front();
        if (now.step == nullptr) {
            events_.push_back(std::move(now.event));
            continue;
        }
        // The actions of the ordinary sequence are set aside, so that those of this step can be
        // told apart, and are put back unchanged afterwards.
        std::deque<Action> others = std::exchange(actions_, {});
        Perform(*now.step);
        // The delays add up from the appointment's own time: a click due at 1000 moves and presses
        // at 1000 and lets go at 1050. Events already due are picked up by this same loop, in
        // their order.
        for (Action& action : std::exchange(actions_, std::move(others)))
            Expect({now.due += action.delay, nullptr, std::move(action.event)});
    }
}

// Brings the next event, or does the next step.
void Rehearsal::GoOn() {
    // The order of the branches matters: a step's actions are finished before the next step
    // begins, and closing waits until steps and appointments are used up.
    if (!actions_.empty()) {
        events_.push_back(std::move(actions_.front().event));
        actions_.pop_front();
    } else if (next_ < steps_.size()) {
        // Starts the step's time now, so that a wait step, which adds to due_, counts from here
        // and not from an older due time.
        due_ = ClockMs();
        const Step& step = steps_[next_++];
        step.after ? Expect({due_ + *step.after, &step, {}}) : Perform(step);
    } else if (!appointments_.empty()) {
        // The list is sorted, so the back is the latest; nothing is closed before that one has
        // been kept.
        due_ = appointments_.back().due;
    } else {
        Close();
    }
    // The first delay of what remains runs from now; for a step that made no actions, due_ stays
    // as the step left it.
    if (!actions_.empty()) due_ = ClockMs() + actions_.front().delay;
}

void Rehearsal::Close() {
    uint32_t now = ClockMs();
    if (!closingSince_) closingSince_ = now;
    // The close box is pressed again every kCloseAgain, as the player may ignore it or ask a
    // question first. The count runs from the first press and is not started anew.
    if (now - *closingSince_ >= kClosingTime) Fail("the player does not end");
    InputEvent close;
    close.kind = InputEvent::kCloseBox;
    events_.push_back(close);
    due_ = now + kCloseAgain;
}

void Rehearsal::Perform(const Step& step) {
    // Set before anything else, so that Fail names this step.
    line_ = step.line;
    if (step.HasPlace()) return UsePointer(step);
    switch (step.kind) {
        case Step::kWait: due_ += step.milliseconds; break;
        case Step::kKey:
        case Step::kHold:
        case Step::kLet: UseKey(step); break;
        case Step::kFocus: SetFocus(step.text == "on"); break;
        case Step::kListen:
            // Naming the same sound file again goes on with its numbers; another name starts over
            // at 1.
            if (std::exchange(heardName_, step.text) != step.text) heard_ = 0;
            break;
        case Step::kType: Type(AnsiFromUtf8(step.text)); break;
        case Step::kAnswer: answers_.push_back(AnsiFromUtf8(step.text)); break;
        case Step::kFile: files_.push_back(AnsiFromUtf8(step.text)); break;
        case Step::kScreen: TakePicture(ScreenSurface().bounds(), step.text); break;
        case Step::kShot: {
            WindowId window = GetMainWindow();
            // The client area counts from its own corner, so it is moved to where the window
            // stands on the screen.
            Point corner = ClientToScreen(window, {});
            TakePicture(GetClientRect(window).Offset(corner.x, corner.y), step.text);
            break;
        }
        case Step::kCopy: clipboard_ = step.text; break;
        case Step::kClipboard:
            ReportToRehearsal("clipboard \"" + AnsiFromUtf8(clipboard_.value_or("")) + '"');
            break;
        // The text holds the drive letter, one character between, and the host folder from the
        // third character on.
        case Step::kDisk: ChangeDisk(step.text[0], step.text.substr(2)); break;
        case Step::kClose: Add(InputEvent::kCloseBox); break;
        case Step::kLogout: Add(InputEvent::kEndSession); break;
        default: break;
    }
}

Point Rehearsal::PlaceOf(const Step& step) {
    // Checked first, as a place that is not on the screen is measured from the main window's
    // client area.
    if (!step.onScreen && GetMainWindow() == kNoWindow) Fail("there is no main window");
    Point at = step.onScreen ? step.place : ClientToScreen(GetMainWindow(), step.place);
    if (!ScreenSurface().bounds().Contains(at)) Fail("the place lies outside the screen");
    return at;
}

void Rehearsal::UsePointer(const Step& step) {
    InputEvent event;
    event.point = PlaceOf(step);
    // Left is 0, right 1 and middle 2; a plain click, a double one and a mere move all carry 0.
    event.button = step.kind == Step::kRight ? 1 : step.kind == Step::kMiddle ? 2 : 0;
    // Each action gets a copy of the one event with its kind changed, so place and button are the
    // same throughout.
    auto add = [&](InputEvent::Kind kind, uint32_t delay) {
        event.kind = kind;
        actions_.push_back({delay, event});
    };
    // Compared with the window that is active when the step is performed. A click elsewhere clears
    // it, and keys after that no longer count as meant for the dialog.
    dialogClicked_ = GetWindowRect(GetActiveWindow()).Contains(event.point) ? GetActiveWindow() : kNoWindow;
    add(InputEvent::kPointerMove, 0);
    if (step.kind == Step::kMove) return;
    if (step.kind == Step::kRelease) return add(InputEvent::kButtonUp, 0);
    // Comes between the move and the press, so a window that lost the focus is activated before it
    // sees the button.
    SetFocus(true);  // as on a desktop, a press brings the keyboard back
    add(InputEvent::kButtonDown, 0);
    if (step.kind == Step::kPress) return;
    add(InputEvent::kButtonUp, kHoldTime);
    if (step.kind != Step::kDouble) return;
    // A double click runs on from a single one: down at 0, up at 50, down at 100, up at 150.
    add(InputEvent::kButtonDown, kHoldTime);
    add(InputEvent::kButtonUp, kHoldTime);
}

void Rehearsal::Add(InputEvent::Kind kind) {
    InputEvent event;
    event.kind = kind;
    actions_.push_back({0, event});
}

void Rehearsal::SetFocus(bool on) {
    if (std::exchange(hasFocus_, on) == on) return;
    // The keys are forgotten without key-up events, so letting one go later sends nothing.
    held_.clear();
    Add(on ? InputEvent::kActivate : InputEvent::kDeactivate);
}

void Rehearsal::AddKey(InputEvent::Kind kind, int key, std::string text, uint32_t delay) {
    // Keys struck without the focus are dropped silently, as they would go to another program.
    if (!hasFocus_) return;
    InputEvent event;
    event.kind = kind;
    event.virtualKey = key;
    event.text = std::move(text);
    actions_.push_back({delay, event});
}

void Rehearsal::Hold(int key, std::string text) {
    // A key that is down already sends no second event.
    if (held_.insert(key).second) AddKey(InputEvent::kKeyDown, key, std::move(text), 0);
}

void Rehearsal::Let(int key) {
    if (held_.erase(key) != 0) AddKey(InputEvent::kKeyUp, key, {}, 0);
}

// Modifiers that are held already stay down.
void Rehearsal::Strike(const RehearsalKey& key, std::string text) {
    std::vector<int> modifiers = ModifiersOf(key);
    // Keys that the steps hold are taken out here, so that the strike neither presses them again
    // nor lets them go at its end.
    std::erase_if(modifiers, [&](int modifier) { return held_.contains(modifier); });
    for (int modifier : modifiers) Hold(modifier, {});
    AddKey(InputEvent::kKeyDown, key.virtualKey, std::move(text), 0);
    // The key-up below ends an earlier hold of the same key, so a later let step for it sends
    // nothing.
    held_.erase(key.virtualKey);
    // Key 0 stands for a character that no key types: its text arrives with the key-down, and
    // there is nothing to release.
    if (key.virtualKey != 0) AddKey(InputEvent::kKeyUp, key.virtualKey, {}, kHoldTime);
    for (int modifier : modifiers) Let(modifier);
}

void Rehearsal::Type(std::string_view text) {
    // No key types a character of two bytes: it comes from the input method.
    ForEachCharacter(text, [&](AnsiCharacter character, size_t at) {
        std::optional<KeyPress> key;
        if (character <= 0xFF) key = KeyOfCharacter(static_cast<uint8_t>(character));
        // The whole character is passed on, both bytes of a double one, since the events carry
        // UTF-8.
        Strike({key ? key->virtualKey : 0, key && key->shift},
               Utf8FromAnsi(text.substr(at, AnsiCharLength(text, at))));
    });
}

RehearsalKey Rehearsal::KeyNamed(std::string_view name) {
    constexpr std::pair<std::string_view, int> kModifiers[] = {
        {"Shift", kVkShift}, {"Ctrl", kVkControl}, {"Control", kVkControl}, {"Alt", kVkMenu}};
    for (auto [own, key] : kModifiers) {
        // The modifiers are matched here without regard to case, before the parser is asked, so
        // that they can be held and let go by themselves.
        if (CompareAnsiNoCase(name, own) == 0) return {key};
    }
    std::optional<RehearsalKey> key;
    if (keyParser) key = keyParser(AnsiFromUtf8(name));
    // Fail does not return, so the key has a value below.
    if (!key) Fail("there is no such key");
    return *key;
}

std::string Rehearsal::TextOf(const RehearsalKey& key) const {
    // With control or alt down, in this key or held from an earlier step, a key is a command and
    // types no text.
    if (key.control || key.alt || held_.contains(kVkControl) || held_.contains(kVkMenu)) return {};
    uint8_t character = CharacterOfKey(key.virtualKey, key.shift || held_.contains(kVkShift));
    // Control characters, those below the space, are not passed on as text; the key event alone
    // stands for them.
    return character >= ' ' ? Utf8FromAnsi(std::string(1, static_cast<char>(character))) : "";
}

void Rehearsal::UseKey(const Step& step) {
    RehearsalKey key = KeyNamed(step.text);
    if (step.kind == Step::kKey) {
        Strike(key, TextOf(key));
    } else if (step.kind == Step::kHold) {
        // Modifiers go down before the key and come up after it, so the player sees them down
        // throughout.
        for (int modifier : ModifiersOf(key)) Hold(modifier, {});
        Hold(key.virtualKey, TextOf(key));
    } else {
        Let(key.virtualKey);
        for (int modifier : ModifiersOf(key)) Let(modifier);
    }
}

void Rehearsal::TakePicture(const Rect& area, const std::string& file) {
    // A window may reach past the screen's edge; just the part on the screen is written, and it is
    // an error if there is none.
    Rect inside = Intersect(area, ScreenSurface().bounds());
    if (inside.empty()) Fail("there is nothing to see");
    if (!WritePng(ScreenPicture(inside), file)) Fail("the picture cannot be written");
}

void Rehearsal::ChangeDisk(char letter, const std::string& hostFolder) {
    const Drive* drive = FindDrive(letter);
    if (drive == nullptr) Fail("there is no such drive");
    // Works on a copy, so the drive keeps its kind and whatever else it holds, and only the folder
    // behind it changes.
    Drive changed = *drive;
    changed.hostFolder = hostFolder;
    SetDrive(letter, changed);
}

// Whether the steps to come are for the dialog that is open.
bool Rehearsal::IsForDialog(WindowId dialog) const {
    // Anything still under way may concern the dialog, so it stays open until that has been
    // delivered.
    if (!actions_.empty() || !events_.empty() || !appointments_.empty()) return true;
    // Waits say nothing about their purpose, so the first step behind them decides.
    auto step = std::find_if(steps_.begin() + static_cast<ptrdiff_t>(next_), steps_.end(),
                             [](const Step& coming) { return coming.kind != Step::kWait; });
    if (step == steps_.end()) return false;
    switch (step->kind) {
        case Step::kAnswer:
        case Step::kFile:
        case Step::kDisk:
        case Step::kScreen:
        case Step::kLogout: return true;
        case Step::kKey:
        case Step::kHold:
        case Step::kLet:
        case Step::kCopy:
        case Step::kClipboard:
        // Keys and clipboard steps name no window; they count for the dialog just when the last
        // pointer step went into it.
        case Step::kType: return dialogClicked_ == dialog;
        // Only places given on the screen can mean the dialog, as the others are measured from the
        // main window.
        default: return step->HasPlace() && step->onScreen && GetWindowRect(dialog).Contains(step->place);
    }
}

ModalAnswer Rehearsal::Ask(WindowId dialog, bool isFileDialog) {
    auto take = [](std::deque<std::string>& from, ModalAnswer::Kind kind) {
        ModalAnswer answer{kind, std::move(from.front())};
        from.pop_front();
        return answer;
    };
    // A file dialog takes a file name first and a button answer if there is none. Other dialogs
    // leave the file names waiting.
    if (isFileDialog && !files_.empty()) return take(files_, ModalAnswer::kFile);
    if (!answers_.empty()) return take(answers_, ModalAnswer::kButton);
    // Not yet means that coming steps will deal with the dialog; otherwise the default answer
    // keeps the player from standing still in it.
    return {IsForDialog(dialog) ? ModalAnswer::kNotYet : ModalAnswer::kDefault, {}};
}

std::string Rehearsal::NextHeardFile() {
    // Nothing is counted while the name is empty, so the first file after a listen step ends in
    // -1.wav.
    return heardName_.empty() ? "" : heardName_ + "-" + std::to_string(++heard_) + ".wav";
}

void Rehearsal::Fail(std::string_view why) {
    // Leaving by _Exit flushes no streams and runs no destructors, so what has been printed must
    // be written out here.
    std::fflush(stdout);
    std::string place = "at the end";
    // Once closing has begun the last line is no longer to blame, and the message says "at the
    // end".
    if (line_ > 0 && !closingSince_) place = "line " + std::to_string(line_);
    std::fprintf(stderr, "rehearsal, %s: %.*s\n", place.c_str(), static_cast<int>(why.size()), why.data());
    std::_Exit(kFailed);
}

}  // namespace

std::unique_ptr<Desktop> MakeRehearsal(const std::string& stepsFile) {
    std::ifstream file(stepsFile, std::ios::binary);
    std::string text((std::istreambuf_iterator<char>(file)), {});
    try {
        if (!file.is_open()) throw std::invalid_argument("cannot read " + stepsFile);
        // Keeps the path up to the last slash. Without one, rfind gives npos, adding 1 makes 0,
        // and the folder is empty.
        return std::make_unique<Rehearsal>(ReadSteps(text), stepsFile.substr(0, stepsFile.rfind('/') + 1));
    } catch (const std::invalid_argument& error) {
        std::fprintf(stderr, "rehearsal: %s\n", error.what());
        std::exit(kFailed);
    }
}

void SetRehearsalKeyParser(std::function<std::optional<RehearsalKey>(std::string_view name)> parser) {
    keyParser = std::move(parser);
}

}  // namespace platform
