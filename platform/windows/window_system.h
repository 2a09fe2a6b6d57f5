// What the files of the window system share: the windows themselves and the steps that several of them need.
// Only this room includes it.
//
// Window procedures may do anything while we are in the middle of something: move, hide and destroy windows,
// the one at hand included. So a destroyed window leaves the table and its family at once, but its memory
// stays until the outermost WindowWork is over. Whoever sends messages holds a WindowWork, and looks at
// `alive` before it goes on with a window.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/drawing/region.h"
#include "platform/windows/windows.h"

namespace platform {

struct Window {
    WindowId id = kNoWindow;
    const WindowClass* windowClass = nullptr;
    WindowProc procedure = nullptr;
    uint32_t style = 0;
    int controlId = 0;
    std::string text;
    bool alive = true;

    Window* parent = nullptr;       // of a child window; null for those on the screen itself
    WindowId owner = kNoWindow;     // of a window on the screen
    std::vector<Window*> children;  // topmost first

    Rect frame;   // the whole window, on the screen
    Rect client;  // its client area, on the screen
    // Where it goes when it is neither minimised nor maximised; in the parent's coordinates.
    Rect normal;
    bool maximizedBefore = false;  // a minimised window goes back to its maximised state
    bool hiddenWithOwner = false;  // shown again when its owner is restored
    bool showsActive = false;      // its caption has the active look
    bool sizeTold = false;         // kWmSize has been sent since creation

    Region invalid;          // in client coordinates
    bool mustErase = false;  // the invalid part has its old pixels yet
    bool frameInvalid = false;

    std::map<std::string, intptr_t, std::less<>> properties;
    std::shared_ptr<void> object;

    bool IsShown() const { return (style & kWsVisible) != 0; }
    bool IsMinimized() const { return (style & kWsMinimize) != 0; }
};

struct WindowSystem {
    std::map<std::string, std::unique_ptr<WindowClass>, std::less<>> classes;  // by name in lower case
    std::vector<std::unique_ptr<Window>> table;      // by number, up to the highest that was given out
    std::vector<std::unique_ptr<Window>> destroyed;  // until the outermost work is over
    std::vector<Window*> onScreen;                   // windows without a parent, topmost first
    WindowId lastNumber = 1;
    int workDepth = 0;

    WindowId active = kNoWindow;
    WindowId focus = kNoWindow;
    WindowId capture = kNoWindow;
    WindowId mainWindow = kNoWindow;
    bool programActive = true;
    // While another program has the desktop's attention: what becomes active and has the keys afterwards.
    WindowId activeBefore = kNoWindow;
    WindowId focusBefore = kNoWindow;
};

WindowSystem& Windows();
void StartWindows();
void StopWindows();  // destroys them without a message

class WindowWork {
 public:
    WindowWork() { ++Windows().workDepth; }
    ~WindowWork();
    WindowWork(const WindowWork&) = delete;
    WindowWork& operator=(const WindowWork&) = delete;
};

Window* FindWindowNumber(WindowId window);  // null when it is gone
std::vector<Window*>& SiblingsOf(const Window& window);
Window* TopLevelOf(Window* window);
bool IsReallyVisible(const Window& window);  // with all its parents, none of them minimised
std::vector<WindowId> NumbersOf(const std::vector<Window*>& windows);  // for walks that send messages

// --- Painting (painting.cpp) ---

enum class WindowPart { kClient, kWhole };
Region VisibleRegion(const Window& window, WindowPart part);  // on the screen
void InvalidateOnScreen(Window& window, const Region& area);  // with frame and children
void PaintFramesNow();                                        // those that a change of place has uncovered
Window* FindWindowToPaint(WindowId within);                   // or in any window
void MoveScreenPixels(const Region& target, int dx, int dy);

// --- Places (window_place.cpp) ---

void SetFrameRect(Window& window, const Rect& frame);  // moves client area and children along
MinMaxInfo AskMinMaxInfo(Window& window);
bool IsInFamily(const Window* window, const Window* ancestor);

// --- Activation (window_focus.cpp) ---

void ActivateAnother(Window& leaving);  // when the active window hides or goes
void SetProgramActive(bool active);
void ForgetWindow(const Window& window);  // focus, capture and the like

// --- Frames (frames.cpp) ---

int FrameWidth(uint32_t style);
bool HasCaption(uint32_t style);

// --- Timers (timers.cpp) ---

void ForgetTimers(WindowId window);

}  // namespace platform
