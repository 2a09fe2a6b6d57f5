/*
 * Keeps the table of windows and classes, creates and destroys windows, and answers questions
 * about what a window carries and where it stands among its relatives. A number leads through
 * FindWindowNumber to a Window, which the table owns; family lists and parent links are plain
 * pointers into it. Creation and destruction send messages whose handlers may destroy the very
 * window at hand, so both hold a WindowWork and look at `alive` after each message. Destroyed
 * windows wait in a second list until the outermost WindowWork ends. StartWindows must run before
 * anything else here, and nothing may follow StopWindows.
 */
#include "platform/windows/windows.h"

#include <algorithm>
#include <utility>

#include "platform/system/codepage.h"
#include "platform/windows/cursors.h"
#include "platform/windows/menu_frame.h"
#include "platform/windows/queue.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

std::unique_ptr<WindowSystem> windowSystem;

constexpr WindowId kFirstNumber = 2;  // 1 means "at the bottom" where a window could stand
constexpr WindowId kLastNumber = 0xFFFF;

// Numbers go round before one is used again, so that an old number in some record rarely means a new window.
WindowId FreeNumber() {
    WindowSystem& system = Windows();
    // One try for each possible number, so the search ends when all are taken. After 0xFFFF it
    // goes on with 2; the first number ever given is 2, as lastNumber starts at 1.
    for (int tries = kFirstNumber; tries <= kLastNumber; ++tries) {
        system.lastNumber =
            system.lastNumber == kLastNumber ? kFirstNumber : static_cast<WindowId>(system.lastNumber + 1);
        if (FindWindowNumber(system.lastNumber) == nullptr) return system.lastNumber;
    }
    return kNoWindow;
}

// Needs a WindowWork further up, whose end frees the memory. Moving the pointer out leaves null in
// the table, so the number finds nothing from here on, while references to the Window stay good.
void RemoveFromFamily(Window& window) {
    std::erase(SiblingsOf(window), &window);
    WindowSystem& system = Windows();
    system.destroyed.push_back(std::move(system.table[window.id]));
    window.alive = false;
}

// Tells the window and everything below it that it goes; the window itself hears it first.
void SendDestroy(Window& window) {
    SendMessage(window.id, kWmDestroy, 0, 0);
    if (!window.alive) return;
    // The numbers are taken after the message, so children that the handler made or destroyed are
    // accounted for. Each is looked up again, because one child's handler may destroy the next.
    for (WindowId child : NumbersOf(window.children)) {
        if (Window* found = FindWindowNumber(child)) SendDestroy(*found);
    }
}

// The last word, from the leaves up; each window leaves the table right after it.
void SendNcDestroy(Window& window) {
    // Children go first because leaving the family uses the parent's list, which must still exist.
    for (WindowId child : NumbersOf(window.children)) {
        if (Window* found = FindWindowNumber(child)) SendNcDestroy(*found);
    }
    if (!window.alive) return;
    // Before the last message, so that focus and capture no longer name the window while its
    // procedure runs.
    ForgetWindow(window);
    SendMessage(window.id, kWmNcDestroy, 0, 0);
    if (!window.alive) return;
    // What is kept under the number must go before the number can be given out again, or a new
    // window would inherit it.
    ForgetMenus(window.id);
    ForgetPosted(window.id);
    ForgetTimers(window.id);
    DestroyCaret(window.id);
    RemoveFromFamily(window);
}

}  // namespace

// --- The system ---

WindowSystem& Windows() { return *windowSystem; }

void StartWindows() { windowSystem = std::make_unique<WindowSystem>(); }

void StopWindows() {
    // Objects of windows may use windows while they go.
    for (size_t number = 0; number < windowSystem->table.size(); ++number) {
        // The field is emptied before the object is released, so a destructor that asks for the
        // window's object gets null. The size is read anew in each round, since such a destructor
        // may change the table.
        if (Window* window = windowSystem->table[number].get())
            std::exchange(window->object, nullptr).reset();
    }
    windowSystem.reset();
}

WindowWork::~WindowWork() {
    WindowSystem& system = Windows();
    // Only the outermost work frees anything: if a handler called by CreateWindow destroys a
    // window, the depth falls from 2 to 1 and the memory stays until CreateWindow returns.
    if (--system.workDepth != 0 || system.destroyed.empty()) return;
    // Objects of windows may use windows while they go.
    std::vector<std::unique_ptr<Window>> gone = std::move(system.destroyed);
    // Windows destroyed by the objects that now go start a fresh list; `gone` is freed only when
    // this function is left.
    system.destroyed.clear();
}

// Entries 0 and 1 stay null, as numbers start at 2; a number beyond the table gives null too.
Window* FindWindowNumber(WindowId window) {
    const auto& table = Windows().table;
    return window < table.size() ? table[window].get() : nullptr;
}

// The live list, with the window itself in it. A handler may change it, so walks that send
// messages go over NumbersOf instead.
std::vector<Window*>& SiblingsOf(const Window& window) {
    return window.parent != nullptr ? window.parent->children : Windows().onScreen;
}

// Follows parents, not owners. Null gives null, which CreateWindow relies on for windows without
// an owner.
Window* TopLevelOf(Window* window) {
    while (window != nullptr && window->parent != nullptr) window = window->parent;
    return window;
}

std::vector<WindowId> NumbersOf(const std::vector<Window*>& windows) {
    std::vector<WindowId> numbers;
    numbers.reserve(windows.size());
    for (const Window* window : windows) numbers.push_back(window->id);
    return numbers;
}

// --- Classes ---

bool RegisterClass(const WindowClass& windowClass) {
    auto& classes = Windows().classes;
    // Stores a copy, to which windows keep a pointer. A name that is taken, in whatever case,
    // leaves the first class as it was.
    return classes.emplace(AnsiLower(windowClass.name), std::make_unique<WindowClass>(windowClass)).second;
}

const WindowClass* FindClass(std::string_view name) {
    auto& classes = Windows().classes;
    auto found = classes.find(AnsiLower(name));
    return found == classes.end() ? nullptr : found->second.get();
}

// --- Life ---

WindowId CreateWindow(std::string_view className, std::string_view title, uint32_t style, WindowPlace place,
                      WindowId parent, int id, LParam parameter) {
    const WindowClass* windowClass = FindClass(className);
    Window* family = FindWindowNumber(parent);
    bool isChild = (style & kWsChild) != 0;
    // Only a child must have a living parent; for other windows an unknown number just means no
    // owner.
    if (windowClass == nullptr || (isChild && family == nullptr)) return kNoWindow;
    WindowId number = FreeNumber();
    if (number == kNoWindow) return kNoWindow;

    // Keeps `window` usable below even when a handler destroys it.
    WindowWork work;
    WindowSystem& system = Windows();
    // Growing the table moves the pointers, not the windows, so `family` stays good.
    if (number >= system.table.size()) system.table.resize(number + size_t{1});
    system.table[number] = std::make_unique<Window>();
    Window& window = *system.table[number];
    window.id = number;
    window.windowClass = windowClass;
    window.procedure = windowClass->procedure;
    window.controlId = id;
    window.text = title;
    if (isChild) {
        window.parent = family;
    } else {
        // The owner is always a window on the screen: given a button in a dialog, the dialog
        // becomes the owner.
        if (Window* owner = TopLevelOf(family)) window.owner = owner->id;
        if ((style & kWsPopup) == 0) style |= kWsCaption;
        style |= kWsClipSiblings;
    }
    // The window begins hidden and in its normal state. The local `style` remembers what was asked
    // for until ShowWindow at the end.
    window.style = style & ~(kWsVisible | kWsMinimize | kWsMaximize);

    // New children lie below their elder siblings, so that Tab goes through them as they were made.
    std::vector<Window*>& siblings = SiblingsOf(window);
    siblings.insert(isChild ? siblings.end() : siblings.begin(), &window);

    // A child at 10, 20 in a parent whose client area begins at 100, 50 gets a frame that begins
    // at 110, 70.
    Point origin = isChild ? family->client.origin() : Point();
    int width = std::max(place.width, 0);
    int height = std::max(place.height, 0);
    window.frame =
        Rect(origin.x + place.x, origin.y + place.y, origin.x + place.x + width, origin.y + place.y + height);
    window.client = window.frame;

    if (SendMessage(number, kWmNcCreate, 0, parameter) == 0) {
        // A refusal this early takes the window out without kWmDestroy or kWmNcDestroy; after a
        // refused kWmCreate it gets both.
        if (window.alive) RemoveFromFamily(window);
        return kNoWindow;
    }
    if (!window.alive) return kNoWindow;
    SetFrameRect(window, window.frame);
    if (!window.alive) return kNoWindow;
    if (SendMessage(number, kWmCreate, 0, parameter) == -1) {
        if (window.alive) DestroyWindow(number);
        return kNoWindow;
    }
    if (!window.alive) return kNoWindow;
    // Skipped when the size has been told already. The mark is set before sending, so that work
    // done by the handler sees it.
    if (!window.sizeTold) {
        window.sizeTold = true;
        SendMessage(number, kWmSize, 0, MakeLParam(window.client.width(), window.client.height()));
        if (window.alive) SendMessage(number, kWmMove, 0, MakeLParam(window.client.left, window.client.top));
    }
    if (!window.alive) return kNoWindow;
    // Minimising wins when both states are asked for.
    if ((style & kWsMinimize) != 0) {
        ShowWindow(number, (style & kWsVisible) != 0 ? Show::kMinimized : Show::kMinimize);
    } else if ((style & kWsMaximize) != 0) {
        ShowWindow(number, Show::kMaximized);
    } else if ((style & kWsVisible) != 0) {
        ShowWindow(number, Show::kShow);
    }
    return window.alive ? number : kNoWindow;
}

bool DestroyWindow(WindowId id) {
    Window* window = FindWindowNumber(id);
    if (window == nullptr) return false;
    WindowWork work;
    // Owned windows go first, each through this same function, so that what they own goes before
    // them.
    for (WindowId other : NumbersOf(Windows().onScreen)) {
        Window* owned = FindWindowNumber(other);
        if (owned != nullptr && owned->owner == id) DestroyWindow(other);
    }
    if (window->alive && window->IsShown()) {
        SetWindowPos(id, 0, {}, kSwpHideWindow | kSwpNoMove | kSwpNoSize | kSwpNoZOrder | kSwpNoActivate);
    }
    // Asked only after hiding, which may already have made another window active.
    if (window->alive && Windows().active == id) ActivateAnother(*window);
    if (window->alive) SendDestroy(*window);
    if (window->alive) SendNcDestroy(*window);
    // True as well when a handler finished the destruction in the meantime.
    return true;
}

bool IsWindow(WindowId window) { return FindWindowNumber(window) != nullptr; }

// --- What a window carries ---

const std::string& GetClassName(WindowId window) {
    // Gives the returned reference something lasting to point to when there is no such window.
    static const std::string none;
    const Window* found = FindWindowNumber(window);
    return found != nullptr ? found->windowClass->name : none;
}

std::string GetWindowText(WindowId window) {
    std::string text;
    // The procedure answers, so a window may make up its text. lParam points to a std::string
    // here, but to a std::string_view for kWmSetText; both are good only during the call.
    SendMessage(window, kWmGetText, 0, reinterpret_cast<LParam>(&text));
    return text;
}

void SetWindowText(WindowId window, std::string_view text) {
    SendMessage(window, kWmSetText, 0, reinterpret_cast<LParam>(&text));
}

uint32_t GetWindowStyle(WindowId window) {
    const Window* found = FindWindowNumber(window);
    return found != nullptr ? found->style : 0;
}

void SetWindowStyle(WindowId window, uint32_t style) {
    // Only stores the bits: no message goes out and nothing is painted.
    if (Window* found = FindWindowNumber(window)) found->style = style;
}

int GetControlId(WindowId window) {
    const Window* found = FindWindowNumber(window);
    return found != nullptr ? found->controlId : 0;
}

WindowProc GetWindowProc(WindowId window) {
    const Window* found = FindWindowNumber(window);
    return found != nullptr ? found->procedure : nullptr;
}

WindowProc SetWindowProc(WindowId window, WindowProc procedure) {
    Window* found = FindWindowNumber(window);
    // The caller can pass messages on to the old procedure. Other windows of the class keep
    // theirs.
    return found != nullptr ? std::exchange(found->procedure, procedure) : nullptr;
}

intptr_t GetProp(WindowId window, std::string_view name) {
    const Window* found = FindWindowNumber(window);
    if (found == nullptr) return 0;
    auto property = found->properties.find(name);
    return property == found->properties.end() ? 0 : property->second;
}

void SetProp(WindowId window, std::string_view name, intptr_t value) {
    if (Window* found = FindWindowNumber(window)) found->properties[std::string(name)] = value;
}

void RemoveProp(WindowId window, std::string_view name) {
    Window* found = FindWindowNumber(window);
    if (found == nullptr) return;
    auto property = found->properties.find(name);
    if (property != found->properties.end()) found->properties.erase(property);
}

void SetWindowObject(WindowId window, std::shared_ptr<void> object) {
    // Lets go of the object held before. If the window is gone, the new one is released with the
    // parameter.
    if (Window* found = FindWindowNumber(window)) found->object = std::move(object);
}

// The caller shares ownership, so the object lives on while the result is held, even past the
// window's end.
std::shared_ptr<void> GetWindowObject(WindowId window) {
    const Window* found = FindWindowNumber(window);
    return found != nullptr ? found->object : nullptr;
}

// --- Family and order ---

WindowId GetParent(WindowId window) {
    const Window* found = FindWindowNumber(window);
    if (found == nullptr) return kNoWindow;
    return found->parent != nullptr ? found->parent->id : found->owner;
}

WindowId GetTopWindow(WindowId parent) {
    const Window* found = FindWindowNumber(parent);
    // Without this a number that is gone would be answered with the topmost window of the screen.
    if (parent != kNoWindow && found == nullptr) return kNoWindow;
    const std::vector<Window*>& children = found != nullptr ? found->children : Windows().onScreen;
    return children.empty() ? kNoWindow : children.front()->id;
}

WindowId GetSibling(WindowId window, Sibling which) {
    const Window* found = FindWindowNumber(window);
    if (found == nullptr) return kNoWindow;
    const std::vector<Window*>& siblings = SiblingsOf(*found);
    // Always found, because a window enters and leaves the table and its sibling list together.
    auto place = std::find(siblings.begin(), siblings.end(), found);
    switch (which) {
        case Sibling::kNext: return place + 1 == siblings.end() ? kNoWindow : (*(place + 1))->id;
        case Sibling::kPrevious: return place == siblings.begin() ? kNoWindow : (*(place - 1))->id;
        case Sibling::kFirst: return siblings.front()->id;
        case Sibling::kLast: return siblings.back()->id;
    }
    return kNoWindow;
}

WindowId GetLastActivePopup(WindowId window) {
    // The one active last lies above the others that the window owns.
    for (const Window* other : Windows().onScreen) {
        // Owned windows lie above their owner, so nothing below it needs a look. Without a shown
        // one, the window itself is the answer.
        if (other->id == window) break;
        if (other->owner == window && other->IsShown()) return other->id;
    }
    return window;
}

// A window counts as its own family here; IsChild rules that case out. Null on either side gives
// false.
bool IsInFamily(const Window* window, const Window* ancestor) {
    while (window != nullptr && window != ancestor) window = window->parent;
    return window != nullptr;
}

bool IsChild(WindowId parent, WindowId window) {
    const Window* found = FindWindowNumber(window);
    const Window* ancestor = FindWindowNumber(parent);
    return found != nullptr && ancestor != nullptr && found != ancestor && IsInFamily(found, ancestor);
}

// Goes down one level per round, taking the topmost shown window that contains the point, and
// keeps the last hit.
WindowId WindowFromPoint(Point screen) {
    const std::vector<Window*>* level = &Windows().onScreen;
    WindowId hit = kNoWindow;
    while (true) {
        auto found = std::find_if(level->begin(), level->end(), [&](const Window* window) {
            return window->IsShown() && window->frame.Contains(screen);
        });
        if (found == level->end()) return hit;
        hit = (*found)->id;
        // Children are looked at only inside the client area, so a point on the frame belongs to
        // the window itself even where a child's rectangle reaches under it.
        if ((*found)->IsMinimized() || !(*found)->client.Contains(screen)) return hit;
        level = &(*found)->children;
    }
}

void BringWindowToTop(WindowId window) { SetWindowPos(window, kInsertAtTop, {}, kSwpNoMove | kSwpNoSize); }

}  // namespace platform
