// Windows on the virtual screen: classes, windows with parent and order, frames, focus, capture, timers.
//
// A window is a number. Its class names the procedure that answers its messages; DefWindowProc gives the
// usual answers, frame included. Top-level windows lie on the screen in one order, child windows in their
// parent's client area. Positions of children are relative to the parent's client area, all others to the
// screen. Drawing goes straight to the screen, cut to the part of the window that can be seen.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "platform/drawing/canvas.h"
#include "platform/system/types.h"
#include "platform/windows/messages.h"

namespace platform {

using WindowProc = LResult (*)(WindowId, MessageNumber, WParam, LParam);

constexpr uint32_t kWsPopup = 0x80000000, kWsChild = 0x40000000, kWsMinimize = 0x20000000,
                   kWsVisible = 0x10000000, kWsDisabled = 0x08000000, kWsClipSiblings = 0x04000000,
                   kWsClipChildren = 0x02000000, kWsMaximize = 0x01000000, kWsCaption = 0x00C00000,
                   kWsBorder = 0x00800000, kWsDlgFrame = 0x00400000, kWsVScroll = 0x00200000,
                   kWsHScroll = 0x00100000, kWsSysMenu = 0x00080000, kWsThickFrame = 0x00040000,
                   kWsGroup = 0x00020000, kWsTabStop = 0x00010000, kWsMinimizeBox = 0x00020000,
                   kWsMaximizeBox = 0x00010000;
constexpr uint32_t kDsModalFrame = 0x80;  // of a window that is no child: the frame of a modal dialog

constexpr uint32_t kCsVRedraw = 1, kCsHRedraw = 2, kCsDblClks = 8;

struct WindowClass {
    std::string name;  // compared without regard to case
    WindowProc procedure = nullptr;
    uint32_t style = 0;
    int icon = 0;         // resource number, 0 none
    int cursor = 0;       // see cursors.h; 0 none
    int background = -1;  // a kColor... number, -1 none
};

bool RegisterClass(const WindowClass& windowClass);  // false when the name is taken
const WindowClass* FindClass(std::string_view name);

// --- Life ---

struct WindowPlace {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
};

// The parent of a child window, else the owner, above which the window always lies. `id` is the child's
// control number. kWmNcCreate and kWmCreate get `parameter` as lParam; an answer of 0 to the first or -1 to
// the second refuses the window.
WindowId CreateWindow(std::string_view className, std::string_view title, uint32_t style, WindowPlace place,
                      WindowId parent, int id, LParam parameter);
bool DestroyWindow(WindowId window);  // children and owned windows first
bool IsWindow(WindowId window);

LResult DefWindowProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam);

// --- What a window carries ---

const std::string& GetClassName(WindowId window);
std::string GetWindowText(WindowId window);
void SetWindowText(WindowId window, std::string_view text);
uint32_t GetWindowStyle(WindowId window);
void SetWindowStyle(WindowId window, uint32_t style);
int GetControlId(WindowId window);
WindowProc GetWindowProc(WindowId window);
WindowProc SetWindowProc(WindowId window, WindowProc procedure);  // returns the old one

// Named values, for marks and small numbers; 0 when absent.
intptr_t GetProp(WindowId window, std::string_view name);
void SetProp(WindowId window, std::string_view name, intptr_t value);
void RemoveProp(WindowId window, std::string_view name);

// The object that a window's class keeps for each window. The window owns it; it stays until the outermost
// message in which the window was destroyed has been handled. T must be the type that was stored.
void SetWindowObject(WindowId window, std::shared_ptr<void> object);
std::shared_ptr<void> GetWindowObject(WindowId window);
template <class T>
T* WindowObject(WindowId window) {
    return static_cast<T*>(GetWindowObject(window).get());
}

// --- Family and order ---

WindowId GetParent(WindowId window);     // parent of a child, owner of others
WindowId GetTopWindow(WindowId parent);  // topmost child; kNoWindow: topmost window of the screen
enum class Sibling { kNext, kPrevious, kFirst, kLast };  // next lies below
WindowId GetSibling(WindowId window, Sibling which);
WindowId GetLastActivePopup(WindowId window);
bool IsChild(WindowId parent, WindowId window);
WindowId WindowFromPoint(Point screen);
void BringWindowToTop(WindowId window);

// --- Place and state ---

constexpr unsigned kSwpNoSize = 0x01, kSwpNoMove = 0x02, kSwpNoZOrder = 0x04, kSwpNoRedraw = 0x08,
                   kSwpNoActivate = 0x10, kSwpFrameChanged = 0x20, kSwpShowWindow = 0x40,
                   kSwpHideWindow = 0x80, kSwpNoOwnerZOrder = 0x200;
constexpr WindowId kInsertAtTop = 0;     // `after` in SetWindowPos
constexpr WindowId kInsertAtBottom = 1;  // no window ever has number 1
bool SetWindowPos(WindowId window, WindowId after, WindowPlace place, unsigned flags);
bool MoveWindow(WindowId window, WindowPlace place, bool repaint);

enum class Show {
    kHide = 0,
    kNormal = 1,
    kMinimized = 2,
    kMaximized = 3,
    kNoActivate = 4,
    kShow = 5,
    kMinimize = 6,
    kMinimizedNoActivate = 7,
    kShowNoActivate = 8,
    kRestore = 9
};
bool ShowWindow(WindowId window, Show how);  // whether it was visible before
bool IsWindowVisible(WindowId window);       // itself and all its parents
bool IsMinimized(WindowId window);
bool IsMaximized(WindowId window);

Rect GetWindowRect(WindowId window);  // on the screen
Rect GetClientRect(WindowId window);  // origin 0, 0
Point ClientToScreen(WindowId window, Point point);
Point ScreenToClient(WindowId window, Point point);
// The window rectangle around a client rectangle.
Rect AdjustWindowRect(const Rect& client, uint32_t style, bool hasMenu);

// What kWmGetMinMaxInfo points to.
struct MinMaxInfo {
    Point reserved;
    Point maximizedSize;
    Point maximizedPosition;
    Point minimumTrackSize;
    Point maximumTrackSize;
};

// What kWmNcCalcSize points to: on the way in the window rectangle, on the way out the client rectangle.
struct NcCalcSize {
    Rect rect;
};

// What kWmWindowPosChanging (which may alter it) and kWmWindowPosChanged point to.
struct WindowPos {
    WindowId window;
    WindowId after;
    WindowPlace place;
    unsigned flags;
};

// --- Activation, focus, capture, enabling ---

// The window that stands for the whole program on the desktop: its title is the desktop window's, the
// desktop's close box is its close box, and a rehearsal's places lie in its client area. Until it is named,
// the eldest window on the screen with a system menu has that part.
void SetMainWindow(WindowId window);
WindowId GetMainWindow();

WindowId SetActiveWindow(WindowId window);
WindowId GetActiveWindow();
WindowId SetFocus(WindowId window);  // returns the one that had it
WindowId GetFocus();
WindowId SetCapture(WindowId window);
void ReleaseCapture();
WindowId GetCapture();
bool EnableWindow(WindowId window, bool enable);  // whether it was disabled
bool IsWindowEnabled(WindowId window);

// --- Timers: kWmTimer with the id in wParam, again and again until killed. A timer that is set again starts
// anew. The time is 1 to 65535 ms. ---

bool SetTimer(WindowId window, int id, uint32_t milliseconds);
bool KillTimer(WindowId window, int id);

// --- Painting ---

void InvalidateRect(WindowId window, const Rect* client, bool erase);  // nullptr: all of it
void ValidateRect(WindowId window, const Rect* client);
void UpdateWindow(WindowId window);  // paints now what is invalid

// A canvas on the window's client area (or, for frames, on the whole window) that draws what can be seen.
Canvas WindowCanvas(WindowId window);
Canvas WholeWindowCanvas(WindowId window);
Canvas ScreenCanvas();  // over everything

// Answers kWmPaint: erases what must be erased, cuts the canvas to the invalid part and makes it valid.
class PaintCanvas {
 public:
    explicit PaintCanvas(WindowId window);
    PaintCanvas(const PaintCanvas&) = delete;
    PaintCanvas& operator=(const PaintCanvas&) = delete;
    Canvas canvas;
    Rect area;  // the invalid part, in client coordinates
};

// What hit tests of frames answer.
enum : int {
    kHtError = -2,        // a disabled window: nothing but a beep
    kHtTransparent = -1,  // the window below has it
    kHtNowhere = 0,
    kHtClient = 1,
    kHtCaption = 2,
    kHtSysMenu = 3,
    kHtMenu = 5,
    kHtMinimize = 8,
    kHtMaximize = 9,
    kHtLeft = 10,
    kHtRight = 11,
    kHtTop = 12,
    kHtTopLeft = 13,
    kHtTopRight = 14,
    kHtBottom = 15,
    kHtBottomLeft = 16,
    kHtBottomRight = 17,
    kHtBorder = 18,
};

// --- The look: fixed numbers and colours, whatever the desktop says ---

enum class Metric {
    kScreenWidth = 0,
    kScreenHeight = 1,
    kVScrollWidth = 2,
    kHScrollHeight = 3,
    kCaptionHeight = 4,
    kBorderWidth = 5,
    kBorderHeight = 6,
    kDlgFrameWidth = 7,
    kDlgFrameHeight = 8,
    kIconWidth = 11,
    kIconHeight = 12,
    kCursorWidth = 13,
    kCursorHeight = 14,
    kMenuHeight = 15,
    kMousePresent = 19,
    kDebug = 22,
    kMinimumWidth = 28,
    kMinimumHeight = 29,
    kSizeWidth = 30,
    kSizeHeight = 31,
    kFrameWidth = 32,
    kFrameHeight = 33,
    kDoubleClickWidth = 36,
    kDoubleClickHeight = 37,
};
int GetSystemMetrics(Metric metric);

enum : int {
    kColorScrollBar = 0,
    kColorBackground = 1,
    kColorActiveCaption = 2,
    kColorInactiveCaption = 3,
    kColorMenu = 4,
    kColorWindow = 5,
    kColorWindowFrame = 6,
    kColorMenuText = 7,
    kColorWindowText = 8,
    kColorCaptionText = 9,
    kColorActiveBorder = 10,
    kColorInactiveBorder = 11,
    kColorAppWorkspace = 12,
    kColorHighlight = 13,
    kColorHighlightText = 14,
    kColorBtnFace = 15,
    kColorBtnShadow = 16,
    kColorGrayText = 17,
    kColorBtnText = 18,
    kColorInactiveCaptionText = 19,
    kColorBtnHighlight = 20,
};
Color GetSysColor(int number);

}  // namespace platform
