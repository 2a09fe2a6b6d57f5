// Messages: what happens to windows, and the one queue through which it reaches the player.
//
// A message is {window, number, wParam, lParam}. Sent messages are direct calls of the window's procedure.
// Posted ones wait in the queue; input, painting and timers are made on demand: they are handed out in the
// order posted, input, painting, timer, and never pile up (waiting pointer moves are merged into the newest).
// Looking at the queue also takes new input from the desktop, so every waiting loop that peeks stays alive.
//
// Parameters are as wide as a pointer. A point in lParam has x in the low and y in the high 16 bits.
#pragma once

#include <cstdint>

#include "platform/system/types.h"

namespace platform {

using MessageNumber = uint32_t;
using WParam = uintptr_t;
using LParam = intptr_t;
using LResult = intptr_t;

struct Message {
    WindowId window = kNoWindow;
    MessageNumber message = 0;
    WParam wParam = 0;
    LParam lParam = 0;
    uint32_t time = 0;
    Point point;  // the pointer on the screen
    // What a key-down types, 0 nothing, and whether it waits for the next key: for TranslateMessage.
    uint8_t character = 0;
    bool deadKey = false;
};

constexpr int LowWord(LParam value) { return static_cast<int16_t>(value & 0xFFFF); }
constexpr int HighWord(LParam value) { return static_cast<int16_t>(value >> 16 & 0xFFFF); }
constexpr LParam MakeLParam(int low, int high) {
    return static_cast<int32_t>(static_cast<uint32_t>(low & 0xFFFF) | static_cast<uint32_t>(high & 0xFFFF)
                                                                          << 16);
}
constexpr Point PointOf(LParam value) { return {LowWord(value), HighWord(value)}; }

// Pointers that travel in lParam: kWmSetText a const std::string_view, kWmGetText the std::string to fill,
// kWmGetMinMaxInfo, kWmNcCalcSize and kWmWindowPosChanging/Changed the records of windows.h. kWmEraseBkgnd
// has a Canvas in wParam. kWmActivate has 0 or 1 in wParam and the other window in lParam, the focus messages
// have it in wParam.
enum : MessageNumber {
    kWmNull = 0x0000,
    kWmCreate = 0x0001,
    kWmDestroy = 0x0002,
    kWmMove = 0x0003,
    kWmSize = 0x0005,
    kWmActivate = 0x0006,
    kWmSetFocus = 0x0007,
    kWmKillFocus = 0x0008,
    kWmEnable = 0x000A,
    kWmSetRedraw = 0x000B,
    kWmSetText = 0x000C,
    kWmGetText = 0x000D,
    kWmGetTextLength = 0x000E,
    kWmPaint = 0x000F,
    kWmClose = 0x0010,
    kWmQueryEndSession = 0x0011,
    kWmQuit = 0x0012,
    kWmQueryOpen = 0x0013,
    kWmEraseBkgnd = 0x0014,
    kWmEndSession = 0x0016,
    kWmShowWindow = 0x0018,
    kWmWinIniChange = 0x001A,
    kWmActivateApp = 0x001C,
    kWmCancelMode = 0x001F,
    kWmSetCursor = 0x0020,
    kWmMouseActivate = 0x0021,
    kWmGetMinMaxInfo = 0x0024,
    kWmNextDlgCtl = 0x0028,
    kWmDrawItem = 0x002B,
    kWmMeasureItem = 0x002C,
    kWmSetFont = 0x0030,
    kWmGetFont = 0x0031,
    kWmCompacting = 0x0041,
    kWmWindowPosChanging = 0x0046,
    kWmWindowPosChanged = 0x0047,
    kWmCopyData = 0x004A,
    kWmNcCreate = 0x0081,
    kWmNcDestroy = 0x0082,
    kWmNcCalcSize = 0x0083,
    kWmNcHitTest = 0x0084,
    kWmNcPaint = 0x0085,
    kWmNcActivate = 0x0086,
    kWmGetDlgCode = 0x0087,
    kWmNcMouseMove = 0x00A0,
    kWmNcLButtonDown = 0x00A1,
    kWmNcLButtonUp = 0x00A2,
    kWmNcLButtonDblClk = 0x00A3,
    kWmNcRButtonDown = 0x00A4,
    kWmNcRButtonUp = 0x00A5,
    kWmNcRButtonDblClk = 0x00A6,
    kWmNcMButtonDown = 0x00A7,
    kWmNcMButtonUp = 0x00A8,
    kWmNcMButtonDblClk = 0x00A9,
    kWmKeyDown = 0x0100,
    kWmKeyUp = 0x0101,
    kWmChar = 0x0102,
    kWmDeadChar = 0x0103,
    kWmSysKeyDown = 0x0104,
    kWmSysKeyUp = 0x0105,
    kWmSysChar = 0x0106,
    kWmSysDeadChar = 0x0107,
    kWmKeyLast = 0x0108,
    kWmInitDialog = 0x0110,
    kWmCommand = 0x0111,
    kWmSysCommand = 0x0112,
    kWmTimer = 0x0113,
    kWmHScroll = 0x0114,
    kWmVScroll = 0x0115,
    kWmInitMenuPopup = 0x0117,
    kWmMouseMove = 0x0200,
    kWmLButtonDown = 0x0201,
    kWmLButtonUp = 0x0202,
    kWmLButtonDblClk = 0x0203,
    kWmRButtonDown = 0x0204,
    kWmRButtonUp = 0x0205,
    kWmRButtonDblClk = 0x0206,
    kWmMButtonDown = 0x0207,
    kWmMButtonUp = 0x0208,
    kWmMButtonDblClk = 0x0209,
    kWmMouseWheel = 0x020A,
    kWmCut = 0x0300,
    kWmCopy = 0x0301,
    kWmPaste = 0x0302,
    kWmClear = 0x0303,
    kWmUndo = 0x0304,
    kWmQueryNewPalette = 0x030F,
    kWmPaletteChanged = 0x0311,
    kWmUser = 0x0400,
};

// System commands (wParam of kWmSysCommand; the low four bits are free for other use).
constexpr unsigned kScSize = 0xF000, kScMove = 0xF010, kScMinimize = 0xF020, kScMaximize = 0xF030,
                   kScClose = 0xF060, kScKeyMenu = 0xF100, kScMouseMenu = 0xF090, kScRestore = 0xF120;

// Answers to kWmMouseActivate: whether the press activates the window, and whether it is over with that.
enum : LResult {
    kMouseActivate = 1,
    kMouseActivateAndEat = 2,
    kMouseNoActivate = 3,
    kMouseNoActivateAndEat = 4,
};

// Button and key bits in wParam of mouse messages.
constexpr unsigned kMkLButton = 1, kMkRButton = 2, kMkShift = 4, kMkControl = 8, kMkMButton = 16;

// Virtual keys: letters and digits by their ASCII capitals, the rest as listed. Pieces store these numbers.
enum : int {
    kVkLButton = 1,
    kVkRButton = 2,
    kVkCancel = 3,
    kVkMButton = 4,
    kVkBack = 8,
    kVkTab = 9,
    kVkClear = 12,
    kVkReturn = 13,
    kVkShift = 16,
    kVkControl = 17,
    kVkMenu = 18,
    kVkPause = 19,
    kVkCapital = 20,
    kVkEscape = 27,
    kVkSpace = 32,
    kVkPrior = 33,
    kVkNext = 34,
    kVkEnd = 35,
    kVkHome = 36,
    kVkLeft = 37,
    kVkUp = 38,
    kVkRight = 39,
    kVkDown = 40,
    kVkSelect = 41,
    kVkPrint = 42,
    kVkExecute = 43,
    kVkSnapshot = 44,
    kVkInsert = 45,
    kVkDelete = 46,
    kVkHelp = 47,
    kVkNumpad0 = 96,
    kVkMultiply = 106,
    kVkAdd = 107,
    kVkSeparator = 108,
    kVkSubtract = 109,
    kVkDecimal = 110,
    kVkDivide = 111,
    kVkF1 = 112,
    kVkF4 = 115,
    kVkF10 = 121,
    kVkF16 = 127,
    kVkNumLock = 144,
    kVkScroll = 145,
};

// --- What the words of a message say ---

// kWmSysCommand.
constexpr unsigned SystemCommandOf(WParam wParam) { return static_cast<unsigned>(wParam & 0xFFF0); }
constexpr bool IsCloseCommand(MessageNumber message, WParam wParam) {
    return message == kWmSysCommand && SystemCommandOf(wParam) == kScClose;
}

// kWmCommand: the menu item or control, the control's window (none from a menu), and what it reports.
constexpr unsigned CommandOf(WParam wParam) { return static_cast<unsigned>(wParam & 0xFFFF); }
constexpr WindowId ControlOf(LParam lParam) { return static_cast<WindowId>(lParam & 0xFFFF); }
constexpr int NotificationOf(LParam lParam) { return HighWord(lParam); }

// Key and character messages. A key that goes down and was down already is an automatic repeat.
constexpr LParam kKeyAltHeld = 1 << 29, kKeyWasDown = 1 << 30, kKeyGoesUp = LParam{1} << 31;
constexpr uint16_t CharacterOf(WParam wParam) { return static_cast<uint16_t>(wParam & 0xFFFF); }
constexpr bool IsAltHeld(LParam lParam) { return (lParam & kKeyAltHeld) != 0; }
constexpr bool WasKeyDown(LParam lParam) { return (lParam & kKeyWasDown) != 0; }

// kWmActivate.
constexpr bool IsActivated(WParam wParam) { return (wParam & 0xFFFF) != 0; }

// kWmMouseWheel: positive when it is turned away from the user.
constexpr int WheelNotchesOf(WParam wParam) { return HighWord(static_cast<LParam>(wParam)); }

// --- The queue ---

enum class Peek { kKeep, kRemove };

// Waits for the next message; false when it is kWmQuit. Sleeps until input or the next timer is there.
bool GetMessage(Message& message);

// The next message of a window (kNoWindow: any) with a number from first to last (0, 0: any); false when
// there is none. Messages that do not match stay in their place.
bool PeekMessage(Message& message, WindowId window, MessageNumber first, MessageNumber last, Peek peek);

bool PostMessage(WindowId window, MessageNumber message, WParam wParam, LParam lParam);
LResult SendMessage(WindowId window, MessageNumber message, WParam wParam, LParam lParam);
// kWmQuit comes once, after all posted messages. A loop inside another one that meets it posts it again and
// ends.
void PostQuitMessage(int exitCode);

// Turns a key message into a character message, which is in the queue when this returns.
bool TranslateMessage(const Message& message);
LResult DispatchMessage(const Message& message);

// Waits until a message is there or the time has passed, without taking it.
void WaitForMessage(uint32_t milliseconds);

// --- Keyboard and pointer ---

// Negative while the key is down; bit 0 toggles with each press. The first follows the messages taken from
// the queue, the second the keyboard and mouse themselves (it takes new input first, at most once a
// millisecond, so that loops which only poll end).
int16_t GetKeyState(int virtualKey);
int16_t GetAsyncKeyState(int virtualKey);

// The character that a key gives by the keyboard's layout, with or without Shift; 0 when none.
uint8_t CharacterOfKey(int virtualKey, bool shift);

Point GetCursorPos();

}  // namespace platform
