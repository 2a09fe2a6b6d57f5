/*
 * Carries out the script function PrintScreen. The setup dialog comes first, then what it covered
 * is repainted, and only then is the screen copied into a picture, scaled and sent to the printer.
 * The printer's name and settings live in one shared record, which the setup fills and the
 * printing reads, so the setup has to run before the page. While the page is on its way, a small
 * modeless dialog handles messages and tells the printing whether to go on. Known failures end in
 * a message whose sub-text names the trouble.
 */
#include "player/engine/playing/print_screen.h"

#include <algorithm>

#include "platform/controls/dialogs.h"
#include "platform/printing/printer.h"
#include "player/core/internal_error.h"
#include "player/core/resources.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/responses/menus.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/function_table.h"
#include "player/ui/show_message.h"

namespace player {

using namespace platform;

namespace {

constexpr int kProductName = 0, kNowPrinting = 3362;  // texts
constexpr int kAbortDialog = 223, kAbortText = 100;

constexpr int kCannotPrint = 36;  // message; its sub-texts:
enum Trouble : int {
    kNoPrinter = 1,
    kNoAnswer = 2,
    kNoSpoolSpace = 3,
    kNoSpoolMemory = 4,
    kNoCapture = 5,
    kNoCommand = 7
};
// A result that is not listed here brings no message.
constexpr std::pair<Printed, Trouble> kTroubles[] = {{Printed::kNoPrinter, kNoPrinter},
                                                     {Printed::kRefused, kNoAnswer},
                                                     {Printed::kNoSpoolSpace, kNoSpoolSpace},
                                                     {Printed::kNoSpoolMemory, kNoSpoolMemory}};

// Starts with an empty name, so the first printer found begins with default settings.
struct {
    std::string printer;
    PrinterSettings settings;
} kept;

bool PrinterSetupDialog() {
    const std::optional<std::string> printer = FindPrinter();
    if (!printer) {
        // The check for the print command shows its own message, so the general one comes only
        // when that command is there.
        if (!TellOfMissingPrintCommand()) ShowMessage(kCannotPrint, int{kNoPrinter});
        return false;
    }
    if (*printer != kept.printer) kept = {*printer, {}};
    const std::optional<PrinterSettings> chosen = AskPrinterSettings(GetMainWindow(), kept.settings);
    // A cancelled dialog yields no value: the earlier settings stay, and the false result ends
    // PrintScreen before it captures the screen.
    kept.settings = chosen.value_or(kept.settings);
    return chosen.has_value();
}

// Shows while the page is on its way; the main window takes no input meanwhile.
class AbortDialog {
 public:
    AbortDialog()
        : window_(CreateDialogParam(*FindDialogTemplate(kAbortDialog), GetMainWindow(), Procedure, 0)) {
        SetDlgItemText(window_, kAbortText, LoadResString(kNowPrinting));
        ShowWindow(window_, Show::kShow);
        UpdateWindow(window_);
        EnableWindow(GetMainWindow(), false);
    }
    ~AbortDialog() {
        // Enabled before the dialog goes, so that the main window can take the activation when the
        // dialog is destroyed.
        EnableWindow(GetMainWindow(), true);
        DestroyWindow(window_);
    }
    AbortDialog(const AbortDialog&) = delete;

    // Passed to PrintPage as the question whether to continue. It waits briefly, then empties the
    // message queue, as the dialog could otherwise neither repaint nor notice a click.
    bool GoesOn() const {
        constexpr uint32_t kMoment = 20;
        WaitForMessage(kMoment);
        for (Message message; !IsCancelled() && PeekMessage(message, kNoWindow, 0, 0, Peek::kRemove);) {
            if (message.message == kWmQuit) {
                // The quit message has been taken from the queue here, so it is posted again for
                // the outer message loop, and the page is given up.
                PostQuitMessage(static_cast<int>(message.wParam));
                return false;
            }
            if (IsDialogMessage(window_, message)) continue;
            TranslateMessage(message);
            DispatchMessage(message);
        }
        return !IsCancelled();
    }

 private:
    static constexpr std::string_view kCancelled = "Cancelled";
    static LResult Procedure(WindowId dialog, MessageNumber message, WParam, LParam) {
        // Whichever control sends a command, it counts as cancelling. The mark is a window
        // property because this static procedure has no object to write to.
        if (message == kWmCommand) SetProp(dialog, kCancelled, 1);
        return message == kWmInitDialog || message == kWmCommand;
    }
    bool IsCancelled() const { return GetProp(window_, kCancelled) != 0; }

    WindowId window_;
};

Rect CapturedArea(const Rect& screen) {
    if (WindowFillsScreen(true, false)) return screen;
    const Rect window = GetWindowRect(GetMainWindow());
    // One pixel is added at the right and bottom, then cut off at the screen's edge: a window from
    // 0 to 640 gives 641, which a screen 640 wide brings back to 640.
    return Intersect({window.left, window.top, window.right + 1, window.bottom + 1}, screen);
}

// As large as on a screen of 96 pixels to the inch, unless the whole screen would not fit the page so.
double PrintScale(const Rect& screen, Size page) {
    constexpr double kNatural = kPrinterDotsPerInch / 96.0;
    const double fit =
        std::min(page.width / (screen.width() * kNatural), page.height / (screen.height() * kNatural));
    // A fit of 0.5 gives 0.495 of the natural scale. The small margin also covers a fit just above
    // 1: 1.005 gives about 0.995.
    return fit > 1.01 ? kNatural : kNatural * fit * 0.99;
}

Printed Print(const Surface& picture, double scale) {
    const AbortDialog dialog;
    const Size size = {static_cast<int>(picture.width() * scale), static_cast<int>(picture.height() * scale)};
    return PrintPage(
        {kept.printer, kept.settings, LoadResString(kProductName), size, [&] { return dialog.GoesOn(); }},
        picture);
}

void PrintScreenImage() {
    const Canvas screen = ScreenCanvas();
    const Rect area = CapturedArea(screen.surface().bounds());
    if (area.empty()) {
        ShowMessage(kCannotPrint, int{kNoCapture});
        return;
    }
    Surface picture = Surface::ForScreen(area.width(), area.height());
    Canvas(picture).Blt(picture.bounds(), screen, area.origin());
    const Printed result =
        Print(picture, PrintScale(screen.surface().bounds(), PrintableSize(kept.settings)));
    // Print has returned by now, so its dialog is gone and the main window takes input again
    // before a message shows.
    for (const auto& [failure, trouble] : kTroubles) {
        if (result == failure) ShowMessage(kCannotPrint, int{trouble});
    }
}

// The setup dialog has left a hole in whatever it covered. A window of outside code may never count as painted.
void PaintUncoveredWindows() {
    constexpr int kMostWindows = 100;
    Message paint;
    for (int i = 0; i < kMostWindows && PeekMessage(paint, kNoWindow, kWmPaint, kWmPaint, Peek::kRemove); ++i)
        DispatchMessage(paint);
}

ScriptValue PrintScreen(const CallArguments&) {
    if (RunIsPaused() || !PrinterSetupDialog()) return 0;
    PaintUncoveredWindows();
    // The capture copies what stands on the screen, so pending changes of the display must reach
    // it first.
    ScreenUpdateNow();
    PrintScreenImage();
    return 0;
}

constexpr FunctionHandler kFunctions[] = {{FunctionId("PrintScreen"), PrintScreen}};

}  // namespace

bool TellOfMissingPrintCommand() {
    if (HasPrintCommand()) return false;
    WriteErrorLog("Print", "there is no program lp (package cups-client)");
    ShowMessage(kCannotPrint, int{kNoCommand});
    return true;
}

void StartPrinting() { SetFunctionHandlers(kFunctions); }

}  // namespace player
