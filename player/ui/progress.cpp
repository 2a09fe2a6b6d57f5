/*
 * Shows a single modeless progress dialog while an operation runs, with its owner disabled. The
 * operation opens it, then moves the bar and calls PumpProgressMessages again and again, and
 * closes it at the end. The stop button only sets a wish in the shared `progress` record; the pump
 * hands it to the operation, which has to end by itself.
 */
#include "player/ui/progress.h"

#include <utility>

#include "platform/controls/dialogs.h"
#include "platform/system/clock.h"
#include "platform/windows/cursors.h"
#include "player/core/geometry.h"
#include "player/core/resources.h"
#include "player/ui/player_window.h"
#include "player/ui/progress_bar.h"

namespace player {

using namespace platform;

namespace {

constexpr int kFirstText = 101;
constexpr int kSecondText = 102;
constexpr int kBar = 103;
constexpr int kStopButton = kIdCancel;
constexpr uint32_t kShortestShow = 300;  // milliseconds
constexpr int kRoomBelow = 4;            // without the button: pixels from its top to the dialog's end

// One record for the one dialog. It is filled when the dialog opens and emptied when it closes, so
// `dialog` also tells whether one is open.
struct Progress {
    WindowId dialog = kNoWindow;
    WindowId owner = kNoWindow;
    uint32_t openedAt = 0;
    bool wantsToStop = false;
    int fullHeight = 0;
} progress;
bool isPumping = false;  // the operation is under way, and hears of the wish

LResult ProgressProc(WindowId, MessageNumber message, WParam wParam, LParam) {
    bool stops = (message == kWmCommand && wParam == kStopButton) || IsCloseCommand(message, wParam);
    // During the pump the dialog stays, as the operation still uses it and closes it after hearing
    // of the wish.
    if (stops && !isPumping) CloseProgressDialog();  // an operation that has ended left it open
    if (stops) progress.wantsToStop = true;
    return stops;
}

void CentreOver(WindowId window, WindowId owner) {
    Rect frame = GetWindowRect(window);
    Rect screen(0, 0, GetSystemMetrics(Metric::kScreenWidth), GetSystemMetrics(Metric::kScreenHeight));
    // Only the visible part of the owner counts, so the dialog is not centred on something beyond
    // the edge. An owner that is gone or wholly off the screen leaves the whole screen.
    Rect around = IsWindow(owner) ? Intersect(GetWindowRect(owner), screen) : Rect();
    if (around.empty()) around = screen;
    Rect place = KeepRectInside(CenterRectOnPoint(GetRectCenter(around), frame), screen);
    MoveWindowTo(window, place.origin());
}

void SetProgressRange(int minimum, int maximum) {
    ProgressRange range{minimum, maximum};
    SendDlgItemMessage(progress.dialog, kBar, kBarSetRange, 0, reinterpret_cast<LParam>(&range));
}

// Without it the dialog is shorter.
void ShowProgressStopButton(bool show) {
    WindowId button = GetDlgItem(progress.dialog, kStopButton);
    if (button == kNoWindow) return;
    int height = progress.fullHeight;
    if (!show) {
        // With the button's top at 200, the dialog's at 100 and a frame of 3, the height is 200 +
        // 4 - 100 + 3 = 107.
        height = GetWindowRect(button).top + kRoomBelow - GetWindowRect(progress.dialog).top +
                 GetSystemMetrics(Metric::kDlgFrameHeight);
    }
    ShowWindow(button, show ? Show::kShow : Show::kHide);
    SetWindowPos(progress.dialog, kInsertAtTop, {0, 0, GetWindowRect(progress.dialog).width(), height},
                 kSwpNoMove | kSwpNoZOrder | kSwpNoActivate);
}

}  // namespace

bool ShowProgressDialog(std::string_view text, int minimum, int maximum, bool withStopButton,
                        ProgressForm form) {
    const DialogTemplate* shape = FindDialogTemplate(static_cast<int>(form));
    // A second dialog is refused while one is open, and the first keeps its owner and state.
    if (IsWindow(progress.dialog) || shape == nullptr) return false;
    WindowId owner = GetActiveWindow() != kNoWindow ? GetActiveWindow() : GetMainWindow();
    WindowId dialog = CreateDialogParam(*shape, owner, ProgressProc, 0);
    if (dialog == kNoWindow) return false;
    // The full height is measured here, before ShowProgressStopButton can shorten the dialog. A
    // wish left from an earlier operation is cleared as well.
    progress = {dialog, owner, 0, false, GetWindowRect(dialog).height()};
    EnableWindow(owner, false);

    SetDlgItemText(dialog, kFirstText, text);
    SetProgressRange(minimum, maximum);
    SetProgressPos(minimum);
    ShowProgressStopButton(withStopButton);
    // Comes after the button, which settles the height that is centred.
    CentreOver(dialog, owner);
    ShowWindow(dialog, Show::kNormal);
    // Painted at once, since the operation may be busy for long before it handles messages.
    UpdateWindow(dialog);
    // Taken last, so that the shortest show counts from when the dialog can be seen.
    progress.openedAt = ClockMs();
    return true;
}

void CloseProgressDialog() {
    if (!IsWindow(progress.dialog)) return;
    uint32_t shown = ClockMs() - progress.openedAt;
    // After 120 milliseconds it waits another 180, so that a short operation does not make the
    // dialog flash. The unsigned difference stays right when the clock wraps round.
    if (shown < kShortestShow) Sleep(kShortestShow - shown);
    // The owner is enabled before the dialog goes; otherwise Windows would find it disabled and
    // activate some other window.
    EnableWindow(progress.owner, true);
    DestroyWindow(progress.dialog);
    progress = {};
    SetCursor(LoadCursor(kCursorArrow));
}

bool PumpProgressMessages() {
    struct Pumping {
        // A dispatched message can lead to another pump. The inner one puts back what it found, so
        // the flag stays set until the outermost ends, whichever way it returns.
        const bool before = std::exchange(isPumping, true);
        ~Pumping() { isPumping = before; }
    } pumping;
    Message message;
    while (!progress.wantsToStop && PeekMessage(message, kNoWindow, 0, 0, Peek::kRemove)) {
        if (message.message == kWmQuit) {
            // The request to quit is put back for the loop that ends the program, and the
            // operation is told to stop.
            PostQuitMessage(static_cast<int>(message.wParam));
            return true;
        }
        if (IsWindow(progress.dialog) && IsDialogMessage(progress.dialog, message)) continue;
        TranslateMessage(message);
        DispatchMessage(message);
    }
    // The wish is handed over once: the next call answers false unless the learner asks again.
    return std::exchange(progress.wantsToStop, false);
}

void SetProgressPos(int position) { SendDlgItemMessage(progress.dialog, kBar, kBarSetPosition, 0, position); }

void SetProgressText(std::string_view text) { SetDlgItemText(progress.dialog, kSecondText, text); }

void SetProgressTitle(std::string_view text) {
    if (IsWindow(progress.dialog)) SetWindowText(progress.dialog, text);
}

}  // namespace player
