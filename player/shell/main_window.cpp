/*
 * Makes the main window and sorts the messages that reach it. Each one is offered in turn to the
 * partner code, the client requests, the presentation and OLE; the first that takes it ends the
 * search, and MainWndProc handles the rest or leaves it to DefWindowProc. Menu and system commands
 * share one path, Command, which separates them by number. A request to close destroys nothing
 * here: it marks the player as quitting, and RunMessageLoop closes the presentation after the
 * message.
 */
#include "player/shell/main_window.h"

#include <utility>

#include "platform/controls/menus.h"
#include "player/core/player_state.h"
#include "player/core/resources.h"
#include "player/display/drawing/bitmap_cache.h"
#include "player/display/drawing/piece_palette.h"
#include "player/display/objects/screen_pass.h"
#include "player/display/presentation_window.h"
#include "player/engine/responses/keys.h"
#include "player/engine/responses/menus.h"
#include "player/engine/state/run_state.h"
#include "player/media/ole/ole_embedded.h"
#include "player/shell/client_requests.h"
#include "player/shell/partner.h"
#include "player/shell/piece_input.h"
#include "player/store/pieces/library_links.h"
#include "player/store/records/record_store.h"
#include "player/ui/player_window.h"
#include "player/ui/system_menu.h"
#include "player/ui/windoid.h"

namespace player {

using namespace platform;

namespace {

constexpr std::string_view kClassName = "TQKMainClass";
constexpr int kTitle = 10;
constexpr int kIcon = 2;

// Without the response bit, numbers up to 0x7FF0 are the menus', 0x7FF1 to 0x7FFF go to the
// default procedure, and from 0x8000 on they are system commands.
constexpr unsigned kFirstUnusedCommand = 0x7FF1, kFirstSystemCommand = 0x8000;

// --- Commands ---

// The piece decides the window's size, so that a maximise does nothing. Only the way back from an icon counts.
LResult MaximizeOrRestore(WindowId window, WParam command, LParam lParam, bool minimizeWasPending) {
    // To maximise a window in its normal state leaves both flags false and ends with 1. After a
    // minimise that SystemCommand saw, the default procedure runs but the style is left alone; for
    // any other icon the style is applied too, after the restore.
    bool wasIcon = IsMinimized(window) && !minimizeWasPending;
    if (wasIcon || minimizeWasPending) DefWindowProc(window, kWmSysCommand, command, lParam);
    if (wasIcon) ApplyPresentationWindowStyle(window, false);
    return 1;
}

LResult SystemCommand(WindowId window, WParam command, LParam lParam) {
    static bool minimizePending = false;  // the next maximise or restore belongs to it
    switch (SystemCommandOf(command)) {
        case kScMaximize:
        case kScRestore:
            return MaximizeOrRestore(window, command, lParam, std::exchange(minimizePending, false));
        case kScMinimize: minimizePending = true; break;
        // The menu will take the release of Alt, whose press the piece has seen.
        case kScKeyMenu: QueueKeyRecord({KeyEvent::Kind::kUp, kKeyVirtual | kVkMenu}); break;
        default: break;
    }
    return DefWindowProc(window, kWmSysCommand, command, lParam);
}

// Serves kWmCommand and kWmSysCommand alike. Only in the first does lParam name a control; in a
// system command it holds the mouse position, which must not be taken for one. What MenuCommand
// declines goes to the default procedure.
LResult Command(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    auto command = static_cast<unsigned>(wParam);
    bool isResponse = (command & kResponseCommand) != 0;
    if (!isResponse && command >= kFirstSystemCommand) return SystemCommand(window, wParam, lParam);
    bool fromControl = message == kWmCommand && ControlOf(lParam) != kNoWindow;
    bool isOfMenu = !fromControl && (isResponse || command < kFirstUnusedCommand);
    return isOfMenu && MenuCommand(command) ? 0 : DefWindowProc(window, message, wParam, lParam);
}

// --- The frame ---

LResult PressFrame(WindowId window, MessageNumber message, WParam hit, LParam lParam) {
    // The caption of a presentation that covers the screen is out of sight: nothing may drag the window by it.
    if (hit == kHtCaption && IsFullScreenSize() && !IsMinimized(window)) return 1;
    return DefWindowProc(window, message, hit, lParam);
}

// Only at the very edge, or as far as the menu bar has a box too, does a double click on the system box close the player.
LResult DoubleClickFrame(WindowId window, WParam hit, LParam lParam) {
    if (hit != kHtSysMenu) return PressFrame(window, kWmNcLButtonDblClk, hit, lParam);
    // With the window at 100, a box 20 wide and a border of 1, the edge is 121: a double click at
    // 121 closes, one at 122 counts as a single press.
    int edge = GetWindowRect(window).left + SystemMenuItemWidth() + GetSystemMetrics(Metric::kBorderWidth);
    if (PointOf(lParam).x > edge) return PressFrame(window, kWmNcLButtonDown, hit, lParam);
    // Posted, not sent, so that it passes through the queue, where PumpMessages looks for a close
    // command before it handles anything.
    PostMessage(window, kWmSysCommand, kScClose, 0);
    return 1;
}

// --- Activation and focus ---

LResult Activate(WindowId window, WParam active, LParam lParam) {
    // Keeps a repeated value from being sent on again. It starts at 0, so a first deactivation is
    // not sent either. Without an active player window it stays as it is, because the exchange is
    // not reached.
    static WParam lastForwarded = 0;
    if (WindoidNcActivateRule(active)) return 1;
    WindowId child = ActivePlayerWindow();
    if (child != kNoWindow && std::exchange(lastForwarded, active) != active) {
        SendMessage(child, kActivatePlayerWindow, active, 0);
        SendMessage(child, kWmNcActivate, active, lParam);
    }
    return DefWindowProc(window, kWmNcActivate, active, lParam);
}

// `from` is the window that has just lost the focus. If it lies in the active player window, it
// gets the focus back; otherwise that window takes it itself.
void HandOnFocus(WindowId from) {
    WindowId child = ActivePlayerWindow();
    if (child == kNoWindow) return;
    SetFocusTracked(from == child || IsChild(child, from) ? from : child);
}

void ReturnToProgram(WindowId window) {
    WindowId popup = GetLastActivePopup(window);
    if (popup != window && !IsWindowVisible(popup)) SetActiveWindow(window);
    OnQueryNewPalette();  // nobody asks for it when a dialog becomes active
}

// What was drawn for the screen's old colours is drawn anew for the new ones.
void TakePaletteChange(WindowId by) {
    FlushBitmapCache();
    ScreenInvalidateRect(ClientRect(), kBottomPass);
    OnPaletteChanged(by);
}

int AnswerOpenFileQuestion(std::string_view path) {
    constexpr int kNotOpen = 2;
    FileSpec file(path);
    if (!FileSpecIsValid(file)) return kNotOpen;
    // The first answer other than 2 wins, the piece before the learner's records; the library is
    // asked only when both say 2.
    for (uint16_t slot : {kPieceSlot, kLearnerSlot}) {
        if (int answer = RecordStoreMatches(file, slot); answer != kNotOpen) return answer;
    }
    return QueryLibraryFileOpen(file);
}

LResult MainWndProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (std::optional<LResult> answer = WizardWindowMessage(window, message, wParam, lParam)) return *answer;
    if (std::optional<LResult> answer = HandleClientRequest(message, wParam, lParam)) return *answer;
    if (std::optional<LResult> answer = HandlePresentationMessage(window, message, wParam, lParam))
        return *answer;
    if (OleTakesMessage(message, wParam, lParam)) return 0;
    switch (message) {
        case kWmCreate: PlacePresentationWindow(window); return 0;
        case kWmClose: PlayerSetQuitting(); return 0;
        case kWmDestroy:
            SetMainWindow(kNoWindow);
            PostQuitMessage(0);
            return 0;
        case kWmEndSession:
            // Whatever loop runs now ends, and the player with it, as if the window had been closed.
            if (wParam != 0) {
                PlayerSetQuitting();
                PostQuitMessage(0);
            }
            return 0;
        case kWmSetFocus: HandOnFocus(static_cast<WindowId>(wParam)); return 0;
        case kWmActivateApp: wParam != 0 ? ReturnToProgram(window) : OnDeactivatePalette(); return 0;
        case kWmQueryNewPalette: OnQueryNewPalette(); return 1;
        case kWmPaletteChanged: TakePaletteChange(static_cast<WindowId>(wParam)); return 0;
        case kWmNcActivate: return Activate(window, wParam, lParam);
        case kWmGetMinMaxInfo: PresentationMinMaxInfo(*reinterpret_cast<MinMaxInfo*>(lParam)); return 0;
        case kWmNcLButtonDown: return PressFrame(window, message, wParam, lParam);
        case kWmNcLButtonDblClk: return DoubleClickFrame(window, wParam, lParam);
        case kWmSysKeyDown:
            if (wParam == kVkF10) return 0;  // F10 is a key for pieces, not for the menu
            break;
        case kWmCommand:
        case kWmSysCommand: return Command(window, message, wParam, lParam);
        case kWmInitMenuPopup:
            // A high word other than 0 marks the window's own system menu. lParam is 0 for the
            // first popup of the menu bar, which is treated as the system menu as long as its box
            // has a width.
            if (HighWord(lParam) != 0) EnableSystemMenuItems(*GetSystemMenu(window));
            if (lParam == 0 && SystemMenuItemWidth() != 0)
                EnableSystemMenuItems(*MenuOfNumber(CommandOf(wParam)));
            return 0;
        case kOpenFileQuestion:
            // The address is used as it is, so the question must be sent, not posted, from within
            // this process.
            return AnswerOpenFileQuestion(*reinterpret_cast<const std::string_view*>(lParam));
        default: break;
    }
    return DefWindowProc(window, message, wParam, lParam);
}

// The size is 0 at first: kWmCreate arrives while CreateWindow still runs, and
// PlacePresentationWindow then places the window, which GetMainWindow does not know yet. A failed
// creation is recorded too, so that no old number remains.
bool CreateMainWindow(bool withMaximizeBox) {
    if (IsWindow(GetMainWindow())) DestroyWindow(GetMainWindow());
    uint32_t style = kWsClipChildren | kWsCaption | kWsSysMenu | kWsMinimizeBox;
    if (withMaximizeBox) style |= kWsMaximizeBox;
    WindowId window = CreateWindow(kClassName, LoadResString(kTitle), style, {0, 0, 0, 0}, kNoWindow, 0, 0);
    SetMainWindow(window);
    if (window == kNoWindow) return false;
    ShowWindow(window, Show::kNormal);
    UpdateWindow(window);
    return true;
}

}  // namespace

// A second call registers nothing, but still makes a new window in place of the old one. False
// when the class or the window fails.
bool RegisterMainWindowClass() {
    const WindowClass mainClass = {.name = std::string(kClassName),
                                   .procedure = MainWndProc,
                                   .style = kCsDblClks,
                                   .icon = kIcon,
                                   .background = kColorAppWorkspace};
    return (FindClass(kClassName) != nullptr || RegisterClass(mainClass)) && CreateMainWindow(false);
}

}  // namespace player
