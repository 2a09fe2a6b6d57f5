// One window on the real desktop that shows the virtual screen, in the largest whole step that fits, with black
// around it. Maximised, the window loses its border and the picture is as large as the display allows; a double
// click on the black brings the border back, so that no key is taken from pieces for it. Where the picture would leave
// no black, the window keeps its border.
#include <SDL.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <map>
#include <utility>

#include "platform/desktops/magnifier.h"
#include "platform/desktops/sdl_keys.h"
#include "platform/desktops/sdl_lost_display.h"
#include "platform/drawing/art.h"
#include "platform/sound/sound.h"
#include "platform/sound/sound_line.h"
#include "platform/system/codepage.h"
#include "platform/windows/desktop.h"
#include "platform/windows/messages.h"

namespace platform {

namespace {

// A signal may come just before we start to wait; it is then seen after this time.
constexpr uint32_t kLongestWait = 1000;

constexpr uint32_t kLongPause = 100;            // long enough to close the sound card in
constexpr std::chrono::seconds kCardIsKept{5};  // after the last sound

volatile std::sig_atomic_t endRequested = 0;

// The second signal of a kind ends the process, should the first not be heard.
void ListenToSignals() {
    struct sigaction action {};
    action.sa_handler = [](int) { endRequested = 1; };
    action.sa_flags = static_cast<int>(SA_RESETHAND);
    for (int signal : {SIGTERM, SIGHUP, SIGINT}) sigaction(signal, &action, nullptr);
}

[[noreturn]] void EndWithoutDisplay(const char* why) {
    std::fprintf(stderr, "q6play: no display to show the player on (%s)\n", why);
    std::exit(1);
}

// Only desktops: the library would also take drivers that show nothing. SDL_VIDEODRIVER still has its way.
void ChooseVideoDriver() {
    std::string drivers;
    if (std::getenv("DISPLAY") != nullptr) drivers = "x11";
    if (std::getenv("WAYLAND_DISPLAY") != nullptr) drivers += drivers.empty() ? "wayland" : ",wayland";
    if (drivers.empty() && std::getenv("SDL_VIDEODRIVER") == nullptr) EndWithoutDisplay("DISPLAY is not set");
    SDL_SetHint(SDL_HINT_VIDEODRIVER, drivers.c_str());
}

// The player's own icon for the desktop's lists of windows.
void SetIcon(SDL_Window* window) {
    std::optional<Art> art = LoadArt("icons/2.txt");
    if (!art) return;
    const Surface& picture = art->picture;
    SDL_Surface* icon =
        SDL_CreateRGBSurfaceWithFormat(0, picture.width(), picture.height(), 32, SDL_PIXELFORMAT_ARGB8888);
    if (icon == nullptr) return;
    for (int y = 0; y < picture.height(); ++y) {
        uint32_t* row = reinterpret_cast<uint32_t*>(static_cast<uint8_t*>(icon->pixels) + y * icon->pitch);
        for (int x = 0; x < picture.width(); ++x) {
            Color color = picture.ColorAt(x, y);
            bool isSeen = picture.PixelAt(x, y) != 0;
            row[x] = isSeen
                         ? SDL_MapRGB(icon->format, static_cast<uint8_t>(Red(color)),
                                      static_cast<uint8_t>(Green(color)), static_cast<uint8_t>(Blue(color)))
                         : 0;
        }
    }
    SDL_SetWindowIcon(window, icon);
    SDL_FreeSurface(icon);
}

// The largest whole step that the display has room for, or as much of the screen's own size as fits.
Size WindowSizeFor(Size screen, int display) {
    constexpr int kRoomForTitle = 40;
    SDL_Rect free{0, 0, screen.width, screen.height};
    if (SDL_GetDisplayUsableBounds(display, &free) == 0) free.h -= kRoomForTitle;
    double fit =
        std::min(static_cast<double>(free.w) / screen.width, static_cast<double>(free.h) / screen.height);
    double scale = fit >= 1 ? std::floor(fit) : fit;
    return {static_cast<int>(screen.width * scale), static_cast<int>(screen.height * scale)};
}

class SdlDesktop : public Desktop {
 public:
    explicit SdlDesktop(Size screen);
    ~SdlDesktop() override;

    void Present(const Surface& screen, const Region& changed) override;
    std::optional<InputEvent> NextEvent() override;
    void WaitForEvent(uint32_t milliseconds) override;
    std::optional<InputEvent> SleepUntilEvent(uint32_t milliseconds) override;
    bool IsKeyLocked(int virtualKey) override;
    void SetTitle(std::string_view utf8) override {
        if (!IsDisplayLost()) SDL_SetWindowTitle(window_, std::string(utf8).c_str());
    }
    std::optional<std::string> ClipboardText() override;
    void SetClipboardText(std::string_view utf8) override {
        if (!IsDisplayLost()) SDL_SetClipboardText(std::string(utf8).c_str());
    }
    void Beep() override;
    void SetTextInput(const std::optional<Rect>& caret) override;

 private:
    bool FillsDisplay() const;
    bool WouldLeaveBlack() const;
    void FitWindowToPicture();
    bool LayOut();
    SDL_Rect Draw(const Rect& area);
    void DrawAll();
    void SetMaximized(bool maximized);
    void Translate(const SDL_Event& event);
    void EndKey();
    bool IsComposed(const char* text) const;
    void TranslateText(const char* text);
    bool IsThirdCharacter(const InputEvent& key) const;
    void TranslateWindowEvent(const SDL_WindowEvent& event);
    void TranslateKey(const SDL_KeyboardEvent& key);
    std::string TextOfKey(int virtualKey) const;
    void TranslateMotion(const SDL_MouseMotionEvent& motion);
    bool IsOnPicture(int x, int y) const;
    void TranslateButton(const SDL_MouseButtonEvent& button);
    void Add(InputEvent::Kind kind);
    void LetSoundRest();
    Point ToScreen(int x, int y) const;

    SDL_Window* window_ = nullptr;
    Surface picture_;  // what is shown, to draw it again when the window changes

    // The picture's place in the window.
    SDL_Surface* target_ = nullptr;
    Size targetSize_;
    bool fills_ = false;  // the display, as the picture was placed
    SDL_Rect place_{};
    Magnifier magnifier_;
    SDL_Surface* converted_ = nullptr;  // between picture and window when the display has other pixels

    bool fitsPicture_ = true;  // the window, once it isn't maximised

    std::deque<InputEvent> events_;
    std::optional<Point> pointer_;  // nothing over the black
    unsigned heldButtons_ = 0;      // a bit for each that went down on the picture
    bool lossIsTold_ = false;
    bool keyWaitsForText_ = false;    // the last event is a key whose text may still follow
    bool keyMayEndSyllable_ = false;  // the last key, whose own text may have come already
    int keyModifiers_ = 0;            // held with it
    SDL_Keycode keyName_ = 0;  // its plain character, unless that is an accent that waits for its letter
    bool typedThird_ = false;  // whether the last key with a text typed a third character
    // By place on the keyboard. A key goes up as what it went down, whatever Ctrl and Num Lock say by then.
    std::map<SDL_Scancode, int> heldKeys_;
    std::unique_ptr<WaveOut> beep_;
    std::shared_ptr<WaveBuffer> tone_;  // of the beep
};

SdlDesktop::SdlDesktop(Size screen) : picture_(screen.width, screen.height, 32) {
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH,
                "1");  // the press that brings the focus is meant for the piece
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");  // the desktop keeps its effects
    SDL_SetHint(SDL_HINT_APP_NAME, "q6play");
    SDL_SetHint("SDL_VIDEO_X11_WMCLASS", "q6play");
    ChooseVideoDriver();
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) EndWithoutDisplay(SDL_GetError());
    // Plain pixels reach an X display faster than through a graphics card, and start at once.
    if (std::strcmp(SDL_GetCurrentVideoDriver(), "x11") == 0)
        SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");

    Size size = WindowSizeFor(screen, 0);
    window_ = SDL_CreateWindow("", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.width, size.height,
                               SDL_WINDOW_RESIZABLE);
    if (window_ == nullptr) EndWithoutDisplay(SDL_GetError());
    OutliveDisplayOf(window_);
    SetIcon(window_);
    SDL_ShowCursor(SDL_DISABLE);
    SDL_StartTextInput();
    ListenToSignals();
}

SdlDesktop::~SdlDesktop() {
    if (converted_ != nullptr) SDL_FreeSurface(converted_);
    if (IsDisplayLost()) return;  // the library would wait for its answers for ever
    SDL_DestroyWindow(window_);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

// --- The picture ---

bool SdlDesktop::FillsDisplay() const {
    if ((SDL_GetWindowFlags(window_) & (SDL_WINDOW_FULLSCREEN | SDL_WINDOW_MAXIMIZED)) != 0) return true;
    SDL_Rect display;
    return SDL_GetDisplayBounds(SDL_GetWindowDisplayIndex(window_), &display) == 0 &&
           targetSize_.height >= display.h;
}

// Enough to click on, beside a picture as large as the display allows.
bool SdlDesktop::WouldLeaveBlack() const {
    constexpr double kEnough = 16;  // on both sides together
    SDL_Rect display;
    if (SDL_GetDisplayBounds(SDL_GetWindowDisplayIndex(window_), &display) != 0) return false;
    double fit = std::min(static_cast<double>(display.w) / picture_.width(),
                          static_cast<double>(display.h) / picture_.height());
    return display.w - picture_.width() * fit >= kEnough || display.h - picture_.height() * fit >= kEnough;
}

void SdlDesktop::FitWindowToPicture() {
    const int display = std::max(0, SDL_GetWindowDisplayIndex(window_));
    const Size size = WindowSizeFor({picture_.width(), picture_.height()}, display);
    const int centre = static_cast<int>(SDL_WINDOWPOS_CENTERED_DISPLAY(static_cast<unsigned>(display)));
    SDL_SetWindowSize(window_, size.width, size.height);
    SDL_SetWindowPosition(window_, centre, centre);
    fitsPicture_ = true;
}

// Whether the picture has a new place or surface, where nothing is drawn yet.
bool SdlDesktop::LayOut() {
    SDL_Surface* surface = SDL_GetWindowSurface(window_);
    if (surface == nullptr) return false;
    Size size{surface->w, surface->h};
    // A window may hear that it is maximised only after it has the size.
    if (surface == target_ && size == targetSize_ && FillsDisplay() == fills_) return false;
    target_ = surface;
    targetSize_ = size;
    fills_ = FillsDisplay();

    double fit = std::min(static_cast<double>(surface->w) / picture_.width(),
                          static_cast<double>(surface->h) / picture_.height());
    double scale = fit >= 1 && !fills_ ? std::floor(fit) : fit;
    place_.w = std::max(1, static_cast<int>(std::lround(picture_.width() * scale)));
    place_.h = std::max(1, static_cast<int>(std::lround(picture_.height() * scale)));
    place_.x = (surface->w - place_.w) / 2;
    place_.y = (surface->h - place_.h) / 2;
    magnifier_ = Magnifier({picture_.width(), picture_.height()}, {place_.w, place_.h});

    if (converted_ != nullptr) SDL_FreeSurface(converted_);
    converted_ = nullptr;
    const SDL_PixelFormat& format = *surface->format;
    if (format.BytesPerPixel != 4 || format.Rmask != 0xFF0000 || format.Gmask != 0xFF00 ||
        format.Bmask != 0xFF) {
        converted_ = SDL_CreateRGBSurfaceWithFormat(0, surface->w, surface->h, 32, SDL_PIXELFORMAT_RGB888);
    }
    return true;
}

// Draws one rectangle of the picture; its place in the window.
SDL_Rect SdlDesktop::Draw(const Rect& area) {
    SDL_Surface& surface = converted_ != nullptr ? *converted_ : *target_;
    uint8_t* corner = static_cast<uint8_t*>(surface.pixels) + place_.y * surface.pitch + place_.x * 4;
    Rect drawn = magnifier_.Draw(picture_, area, corner, surface.pitch);
    SDL_Rect shown{place_.x + drawn.left, place_.y + drawn.top, drawn.width(), drawn.height()};
    if (converted_ != nullptr) SDL_BlitSurface(converted_, &shown, target_, &shown);
    return shown;
}

void SdlDesktop::DrawAll() {
    if (target_ == nullptr) return;
    SDL_FillRect(target_, nullptr, SDL_MapRGB(target_->format, 0, 0, 0));
    Draw(picture_.bounds());
    SDL_UpdateWindowSurface(window_);
}

void SdlDesktop::Present(const Surface& screen, const Region& changed) {
    if (IsDisplayLost()) return;
    if (screen.bounds() != picture_.bounds()) {
        picture_ = screen;
        fitsPicture_ = false;
        if (!FillsDisplay()) FitWindowToPicture();
        if ((SDL_GetWindowFlags(window_) & SDL_WINDOW_FULLSCREEN) != 0 && !WouldLeaveBlack()) {
            SDL_SetWindowFullscreen(window_, 0);
            SDL_MaximizeWindow(window_);
        }
        target_ = nullptr;
    }
    for (const Rect& rect : changed.rects()) {
        size_t offset = static_cast<size_t>(rect.left) * 4;
        for (int y = rect.top; y < rect.bottom; ++y) {
            std::memcpy(picture_.Row(y) + offset, screen.Row(y) + offset,
                        static_cast<size_t>(rect.width()) * 4);
        }
    }
    if (LayOut()) {
        DrawAll();
        return;
    }
    if (target_ == nullptr) return;
    std::vector<SDL_Rect> shown;
    for (const Rect& rect : changed.rects()) shown.push_back(Draw(rect));
    SDL_UpdateWindowSurfaceRects(window_, shown.data(), static_cast<int>(shown.size()));
}

void SdlDesktop::SetMaximized(bool maximized) {
    // First, so that the window does not come back maximised: some Wayland desktops then drop the player.
    SDL_RestoreWindow(window_);
    SDL_SetWindowFullscreen(window_, maximized ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
    if (!maximized && !fitsPicture_) FitWindowToPicture();
}

// --- Input ---

std::optional<InputEvent> SdlDesktop::NextEvent() {
    if (events_.empty()) {
        if (endRequested != 0) {
            endRequested = 0;
            Add(InputEvent::kEndSession);
        }
        // A key's text comes in the same breath as the key, so after this loop its event is whole.
        SDL_Event event;
        while (!IsDisplayLost() && SDL_PollEvent(&event) != 0) Translate(event);
        EndKey();
        if (IsDisplayLost() && !std::exchange(lossIsTold_, true)) Add(InputEvent::kEndSession);
    }
    if (events_.empty()) return {};
    InputEvent event = std::move(events_.front());
    events_.pop_front();
    return event;
}

void SdlDesktop::WaitForEvent(uint32_t milliseconds) {
    if (!events_.empty() || endRequested != 0) return;
    if (IsDisplayLost()) {
        // Whoever still waits for the user hears of the end again.
        SDL_Delay(std::min(milliseconds, kLongestWait));
        lossIsTold_ = false;
        return;
    }
    if (milliseconds >= kLongPause) LetSoundRest();
    SDL_WaitEventTimeout(nullptr, static_cast<int>(std::min(milliseconds, kLongestWait)));
}

std::optional<InputEvent> SdlDesktop::SleepUntilEvent(uint32_t milliseconds) {
    IsDisplayLost() ? SDL_Delay(milliseconds) : WaitForEvent(milliseconds);
    return NextEvent();
}

void SdlDesktop::Add(InputEvent::Kind kind) {
    InputEvent event;
    event.kind = kind;
    events_.push_back(std::move(event));
}

Point SdlDesktop::ToScreen(int x, int y) const {
    if (place_.w == 0) return {};
    auto scaled = [](int at, int shown, int whole) { return std::clamp(at * whole / shown, 0, whole - 1); };
    return {scaled(x - place_.x, place_.w, picture_.width()),
            scaled(y - place_.y, place_.h, picture_.height())};
}

// A key that should type something and has not is an accent that waits for its letter. The desktop keeps to
// itself which accent; any will do, since the letter comes with it.
void SdlDesktop::EndKey() {
    if (!keyWaitsForText_) return;
    keyWaitsForText_ = false;
    InputEvent& key = events_.back();
    if (CharacterOfKey(key.virtualKey, false) <= ' ' || key.virtualKey < '0') return;
    if (key.virtualKey >= kVkNumpad0 && key.virtualKey <= kVkDivide) return;
    if ((keyModifiers_ & (KMOD_CTRL | KMOD_ALT | KMOD_GUI)) != 0) return;
    key.deadKey = true;
    key.text = "\u00B4";
}

// The right Alt key is Alt on some keyboards; on others it gives keys a third character.
bool SdlDesktop::IsThirdCharacter(const InputEvent& key) const {
    if ((keyModifiers_ & (KMOD_RALT | KMOD_MODE)) == 0) return false;
    // It is often let go late: the blank behind a third character is meant as a plain one.
    if (key.virtualKey == kVkSpace && typedThird_) return true;
    std::string typed = AnsiFromUtf8(key.text);
    uint8_t character = typed.size() == 1 ? static_cast<uint8_t>(typed[0]) : uint8_t{0};
    const bool shift = (keyModifiers_ & KMOD_SHIFT) != 0;
    character = AnsiLower(character);
    if (character != AnsiLower(CharacterOfKey(key.virtualKey, shift))) return true;
    // Until the key has typed, that is only its character on an American keyboard. The number pad has no other.
    const bool isOnPad = (keyName_ & SDLK_SCANCODE_MASK) != 0;
    return !shift && !isOnPad && keyName_ != static_cast<SDL_Keycode>(UnicodeFromAnsi(character));
}

void SdlDesktop::Translate(const SDL_Event& event) {
    if (event.type != SDL_TEXTINPUT) EndKey();
    switch (event.type) {
        case SDL_WINDOWEVENT: TranslateWindowEvent(event.window); break;
        case SDL_QUIT: Add(InputEvent::kEndSession); break;  // how other desktops than X tell of their end
        case SDL_MOUSEMOTION: TranslateMotion(event.motion); break;
        case SDL_MOUSEWHEEL:
            if (!pointer_ || event.wheel.y == 0) break;
            Add(InputEvent::kWheel);
            events_.back().point = *pointer_;
            events_.back().notches = event.wheel.y;
            break;
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP: TranslateButton(event.button); break;
        case SDL_KEYDOWN:
        case SDL_KEYUP: TranslateKey(event.key); break;
        case SDL_TEXTINPUT: TranslateText(event.text.text); break;
        default: break;
    }
}

// Whether an input method has made the text, and not the key before it, which types nothing or something plain.
bool SdlDesktop::IsComposed(const char* text) const {
    if (!HasWideCharacters() || static_cast<uint8_t>(text[0]) < 0x80) return false;
    return CharacterOfKey(events_.back().virtualKey, false) < ' ' ||
           (keyModifiers_ & (KMOD_CTRL | KMOD_LALT | KMOD_GUI)) != 0;
}

void SdlDesktop::TranslateText(const char* text) {
    if (keyWaitsForText_ && !IsComposed(text)) {
        InputEvent& key = events_.back();
        key.text = text;
        typedThird_ = key.thirdCharacter = IsThirdCharacter(key);
        if (key.text == "\u00A0" || key.text == "\u202F") key.text = " ";
        keyWaitsForText_ = false;
        return;
    }
    InputEvent typed;  // by no key
    typed.kind = InputEvent::kKeyDown;
    typed.text = text;
    // An input method finishes a syllable because of the next key, say Enter, and hands it over behind that key. What it
    // finishes by a key that it keeps to itself comes without one.
    const auto isKey = [](const InputEvent& event) {
        return event.kind == InputEvent::kKeyDown && event.virtualKey != 0;
    };
    const auto behindKey = std::find_if(events_.rbegin(), events_.rend(), isKey).base();
    const bool belongsBeforeKey = (keyWaitsForText_ || keyMayEndSyllable_) && behindKey != events_.begin();
    keyMayEndSyllable_ = false;
    events_.insert(belongsBeforeKey ? behindKey - 1 : events_.end(), std::move(typed));
}

void SdlDesktop::TranslateWindowEvent(const SDL_WindowEvent& event) {
    switch (event.event) {
        case SDL_WINDOWEVENT_CLOSE: Add(InputEvent::kCloseBox); break;
        case SDL_WINDOWEVENT_FOCUS_GAINED: Add(InputEvent::kActivate); break;
        case SDL_WINDOWEVENT_FOCUS_LOST: Add(InputEvent::kDeactivate); break;
        case SDL_WINDOWEVENT_MOVED:  // by the pointer, which the desktop has taken for that
        case SDL_WINDOWEVENT_LEAVE: Add(InputEvent::kPointerLeft); break;
        case SDL_WINDOWEVENT_SIZE_CHANGED: target_ = nullptr; [[fallthrough]];
        case SDL_WINDOWEVENT_EXPOSED:
            LayOut();
            DrawAll();
            break;
        case SDL_WINDOWEVENT_RESTORED:
            if (!fitsPicture_) FitWindowToPicture();
            break;
        case SDL_WINDOWEVENT_MAXIMIZED:
            if ((SDL_GetWindowFlags(window_) & SDL_WINDOW_FULLSCREEN) == 0 && WouldLeaveBlack())
                SetMaximized(true);
            break;
        default: break;
    }
}

bool SdlDesktop::IsOnPicture(int x, int y) const {
    SDL_Point at{x, y};
    return SDL_PointInRect(&at, &place_) == SDL_TRUE;
}

// Over the black the pointer is the desktop's, unless it drags something of ours.
void SdlDesktop::TranslateMotion(const SDL_MouseMotionEvent& motion) {
    bool isOurs = heldButtons_ != 0 || IsOnPicture(motion.x, motion.y);
    SDL_ShowCursor(isOurs ? SDL_DISABLE : SDL_ENABLE);
    pointer_ = isOurs ? std::optional(ToScreen(motion.x, motion.y)) : std::nullopt;
    Add(isOurs ? InputEvent::kPointerMove : InputEvent::kPointerLeft);
    events_.back().point = pointer_.value_or(Point());
}

void SdlDesktop::TranslateButton(const SDL_MouseButtonEvent& button) {
    bool down = button.type == SDL_MOUSEBUTTONDOWN;
    if (down && !IsOnPicture(button.x, button.y)) {
        if (button.clicks == 2 && FillsDisplay()) SetMaximized(false);
        return;
    }
    int number = button.button == SDL_BUTTON_LEFT     ? 0
                 : button.button == SDL_BUTTON_RIGHT  ? 1
                 : button.button == SDL_BUTTON_MIDDLE ? 2
                                                      : -1;
    if (number < 0) return;
    unsigned bit = 1u << number;
    if (!down && (heldButtons_ & bit) == 0) return;
    heldButtons_ = down ? heldButtons_ | bit : heldButtons_ & ~bit;
    Add(down ? InputEvent::kButtonDown : InputEvent::kButtonUp);
    events_.back().button = number;
    events_.back().point = ToScreen(button.x, button.y);
}

std::string SdlDesktop::TextOfKey(int virtualKey) const {
    bool isLetter = virtualKey >= 'A' && virtualKey <= 'Z';
    bool shift = (keyModifiers_ & KMOD_SHIFT) != 0;
    bool turnsCase = isLetter && (keyModifiers_ & KMOD_CAPS) != 0;
    char character = static_cast<char>(CharacterOfKey(virtualKey, shift != turnsCase));
    return static_cast<uint8_t>(character) >= ' ' ? Utf8FromAnsi({&character, 1}) : std::string();
}

void SdlDesktop::TranslateKey(const SDL_KeyboardEvent& key) {
    bool down = key.type == SDL_KEYDOWN;
    int& held = heldKeys_[key.keysym.scancode];
    const bool hasLatinLetters = SDL_GetScancodeFromKey(SDLK_a) != SDL_SCANCODE_UNKNOWN;
    int virtualKey = held != 0 ? held : VirtualKeyOf(key.keysym, hasLatinLetters);
    held = down ? virtualKey : 0;
    if (virtualKey == 0) return;
    Add(down ? InputEvent::kKeyDown : InputEvent::kKeyUp);
    events_.back().virtualKey = virtualKey;
    events_.back().repeat = key.repeat != 0;
    keyModifiers_ = key.keysym.mod;
    keyName_ = key.keysym.sym;
    // While the input method is off, the desktop leaves the text of keys to us.
    bool typesText = down && (keyModifiers_ & (KMOD_CTRL | KMOD_ALT | KMOD_GUI)) == 0;
    if (typesText && SDL_IsTextInputActive() == SDL_FALSE) events_.back().text = TextOfKey(virtualKey);
    keyWaitsForText_ = down && SDL_IsTextInputActive() == SDL_TRUE;
    keyMayEndSyllable_ |= keyWaitsForText_ && SystemCharSet() == kKoreanCharSet;
}

bool SdlDesktop::IsKeyLocked(int virtualKey) {
    return (SDL_GetModState() & (virtualKey == kVkCapital ? KMOD_CAPS : KMOD_NUM)) != 0;
}

// --- The rest ---

std::optional<std::string> SdlDesktop::ClipboardText() {
    if (IsDisplayLost() || SDL_HasClipboardText() == SDL_FALSE) return {};
    char* text = SDL_GetClipboardText();
    std::string copy = text;
    SDL_free(text);
    return copy;
}

void SdlDesktop::SetTextInput(const std::optional<Rect>& caret) {
    if (IsDisplayLost()) return;
    if (!caret) return SDL_StopTextInput();
    SDL_SetHint(SDL_HINT_IME_INTERNAL_EDITING, "1");  // what is not chosen yet, the input method shows itself
    if (!caret->empty()) {
        auto scaled = [](int at, int whole, int shown) { return at * shown / whole; };
        const SDL_Rect place{place_.x + scaled(caret->left, picture_.width(), place_.w),
                             place_.y + scaled(caret->top, picture_.height(), place_.h),
                             std::max(1, scaled(caret->width(), picture_.width(), place_.w)),
                             scaled(caret->height(), picture_.height(), place_.h)};
        SDL_SetTextInputRect(&place);
    }
    if (SDL_IsTextInputActive() == SDL_FALSE) SDL_StartTextInput();
}

void SdlDesktop::Beep() {
    constexpr int kRate = 11025;
    constexpr int kHalfWave = 6;
    beep_ = WaveOut::Open({});
    if (beep_ == nullptr) return;
    tone_ = std::make_shared<WaveBuffer>();
    for (int i = 0; i < kRate / 10; ++i) tone_->data.push_back(i / kHalfWave % 2 == 0 ? 148 : 108);
    beep_->Write(tone_);
}

void SdlDesktop::LetSoundRest() {
    if (beep_ != nullptr) beep_->Poll();
    if (beep_ != nullptr && tone_->done) beep_.reset();
    CloseUnusedCard(kCardIsKept);
}

}  // namespace

std::unique_ptr<Desktop> MakeSdlDesktop(Size screen) { return std::make_unique<SdlDesktop>(screen); }

}  // namespace platform
