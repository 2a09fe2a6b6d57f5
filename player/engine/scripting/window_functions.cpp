// Functions and variables about the presentation's window, the screen, the pointer and the keys. The getters take
// new input, so that a loop which only asks them ends, but dispatch nothing: the interpreter does not look its
// variables up again behind them.
#include <algorithm>

#include "platform/controls/dialogs.h"
#include "platform/controls/menus.h"
#include "platform/sound/sound.h"
#include "platform/system/clock.h"
#include "platform/windows/screen.h"
#include "platform/windows/windows.h"
#include "player/display/objects/screen_pass.h"
#include "player/display/presentation_window.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/scripting/engine_functions.h"
#include "player/script/language/function_table.h"
#include "player/script/language/variable_table.h"
#include "player/store/icons/icon_settings.h"
#include "player/ui/player_window.h"

namespace player {

namespace {

using platform::GetMainWindow;
using platform::kNoWindow;

// The key state is a signed 16-bit value whose top bit is set while the key is held, so a held key
// reads as negative.
bool IsDown(int virtualKey) { return platform::GetAsyncKeyState(virtualKey) < 0; }

// The top left corner of the client area on the screen, or (0, 0) while there is no main window.
Point ClientOrigin() {
    return GetMainWindow() == kNoWindow ? Point() : platform::ClientToScreen(GetMainWindow(), {});
}

// These two in the presentation's coordinates.
Point ClientEnd() {
    if (GetMainWindow() == kNoWindow) return {};
    // A client rectangle starts at (0, 0), so its right and bottom are the width and height. With
    // the scroll origin added, a 640 wide client area scrolled by 100 ends at 740.
    Rect client = platform::GetClientRect(GetMainWindow());
    return Point{client.right, client.bottom} + ScreenGetScrollOrigin();
}
// A pointer at x 500 on the screen, over a client area that starts at 200 and is scrolled by 30,
// gives 500 - 200 + 30 = 330.
Point Cursor() { return platform::GetCursorPos() - ClientOrigin() + ScreenGetScrollOrigin(); }

// Held to 16 bits, so 40000 becomes 32767 and the sums made with it later cannot overflow an int.
int CoordinateAt(const CallArguments& arguments, int i) {
    return std::clamp<int>(arguments.Integer(i), INT16_MIN, INT16_MAX);
}

// The script gives the top first and the left second. The frame's insets are taken off so that the
// client area, not the frame, lands there: with insets of 8 and 30, the arguments 100, 50 put the
// window's corner at (42, 70).
ScriptValue MovePresentation(const CallArguments& arguments) {
    if (GetMainWindow() == kNoWindow) return 0;
    int top = CoordinateAt(arguments, 0), left = CoordinateAt(arguments, 1);
    MoveWindowTo(GetMainWindow(), Point{left, top} - GetFrameInsets(GetMainWindow()).origin());
    return 0;
}

ScriptValue ResizePresentation(const CallArguments& arguments) {
    platform::WindowId window = GetMainWindow();
    if (window == kNoWindow) return 0;
    Rect insets = GetFrameInsets(window);
    // The script gives the size of the client area, and the frame comes on top of it: 640 with
    // insets of 8 on both sides makes a window 656 wide. Negative sizes count as 0.
    int width = std::clamp<int>(arguments.Integer(0), 0, kLargestWindow) + insets.left + insets.right;
    int height = std::clamp<int>(arguments.Integer(1), 0, kLargestWindow) + insets.top + insets.bottom;
    // A bar that lies over the presentation is a part of its height.
    if (platform::GetMenu(window) != nullptr &&
        Setting(MakeId(kPieceSlot, kPieceRootNumber), kPieceMenuOverlays))
        height -= GetMenuBarHeight();
    // With kSwpNoMove the two zeros for the position are ignored, and the window keeps its place
    // in the stacking order and its activation.
    platform::SetWindowPos(window, platform::kInsertAtTop, {0, 0, width, height},
                           platform::kSwpNoMove | platform::kSwpNoZOrder | platform::kSwpNoActivate);
    HoldPresentationOnScreen();
    return 0;
}

// Blocks the script until the left button is up or the host is to stop. Without the second
// condition a held button would keep the player from ending.
ScriptValue WaitMouseUp(const CallArguments&) {
    constexpr uint32_t kBetweenLooks = 10;  // ms
    // What the script has changed so far must be on the screen before the wait, since the loop
    // below draws nothing.
    FlushDisplay();
    while (IsDown(platform::kVkLButton) && !GetScriptHost().ShouldStop()) platform::Sleep(kBetweenLooks);
    return 0;
}

ScriptValue Beep(const CallArguments&) {
    platform::MessageBeep(platform::BoxIcon::kInformation);
    return 0;
}

constexpr FunctionHandler kFunctions[] = {
    {FunctionId("MoveWindow"), MovePresentation},
    {FunctionId("ResizeWindow"), ResizePresentation},
    {FunctionId("WaitMouseUp"), WaitMouseUp},
    {FunctionId("Beep"), Beep},
};

// The expressions are worked out anew at each reading, so nothing here is kept between two
// readings. ControlDown and CommandDown ask about the same key.
constexpr VariableHandler kVariables[] = {
    VARIABLE_ROW("WindowLeft", ClientOrigin().x),
    VARIABLE_ROW("WindowTop", ClientOrigin().y),
    VARIABLE_ROW("WindowWidth", ClientEnd().x),
    VARIABLE_ROW("WindowHeight", ClientEnd().y),
    VARIABLE_ROW("WindowHandle", static_cast<int32_t>(GetMainWindow())),
    VARIABLE_ROW("ScreenWidth", platform::ScreenSurface().width()),
    VARIABLE_ROW("ScreenHeight", platform::ScreenSurface().height()),
    VARIABLE_ROW("ScreenDepth", platform::ScreenSurface().bitsPerPixel()),
    VARIABLE_ROW("SoundAvailable", platform::WaveOutDeviceCount() > 0),

    VARIABLE_ROW("CursorX", Cursor().x),
    VARIABLE_ROW("CursorY", Cursor().y),
    VARIABLE_ROW("MouseDown", IsDown(platform::kVkLButton)),
    VARIABLE_ROW("RightMouseDown", IsDown(platform::kVkRButton)),
    VARIABLE_ROW("MiddleMouseDown", IsDown(platform::kVkMButton)),
    VARIABLE_ROW("ShiftDown", IsDown(platform::kVkShift)),
    VARIABLE_ROW("ControlDown", IsDown(platform::kVkControl)),
    VARIABLE_ROW("CommandDown", IsDown(platform::kVkControl)),
    VARIABLE_ROW("AltDown", IsDown(platform::kVkMenu)),
    VARIABLE_ROW("CapsLock", platform::GetAsyncKeyState(platform::kVkCapital) & 1),
};

}  // namespace

void StartWindowFunctions() {
    SetFunctionHandlers(kFunctions);
    SetVariableHandlers(kVariables);
}

}  // namespace player
