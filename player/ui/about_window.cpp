/*
 * Shows a modal window with a centred picture and the version text, and closes it on a timer, key,
 * command or mouse button. The window class has its own procedure, so the dialog runs without a
 * separate dialog procedure.
 */
#include "player/ui/about_window.h"

#include "platform/controls/dialogs.h"
#include "platform/drawing/art.h"
#include "player/core/version.h"
#include "player/ui/builtin_font.h"
#include "player/ui/dialog_items.h"
#include "player/ui/player_window.h"

namespace player {

using namespace platform;

namespace {

constexpr int kAboutDialog = 1100;
constexpr std::string_view kAboutClass = "TSAbout";
constexpr std::string_view kPicture = "pictures/about.txt";
constexpr Size kClientSize = {177, 234};
constexpr Point kVersionPlace = {8, 190};
constexpr int kVersionFont = 1;
constexpr int kTimer = 1;
constexpr uint32_t kShowTime = 3000;  // milliseconds

void Place(WindowId window) {
    // The size is that of the client area, so the frame is added first. Centring comes last
    // because it depends on the final size.
    Rect frame =
        AdjustWindowRect({0, 0, kClientSize.width, kClientSize.height}, GetWindowStyle(window), false);
    SetWindowPos(window, kInsertAtTop, {0, 0, frame.width(), frame.height()},
                 kSwpNoMove | kSwpNoZOrder | kSwpNoActivate);
    CentreOnScreen(window);
}

void Paint(WindowId window) {
    PaintCanvas paint(window);
    Canvas& canvas = paint.canvas;
    if (std::optional<Art> art = LoadArt(kPicture)) {
        const Surface& picture = art->picture;
        // A picture 161 wide starts at (177 - 161) / 2 = 8. Without a picture the version text is
        // still drawn.
        DrawArt(canvas,
                {(kClientSize.width - picture.width()) / 2, (kClientSize.height - picture.height()) / 2},
                picture);
    }
    canvas.state.font = GetBuiltinFont(kVersionFont);
    canvas.state.backMode = BackMode::kTransparent;
    canvas.TextOut(kVersionPlace, GetVersionText());
}

LResult AboutWindowProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    switch (message) {
        case kWmInitDialog:
            Place(window);
            SetTimer(window, kTimer, kShowTime);
            SetFocusTracked(window);
            // Zero tells the dialog manager that the focus has been set here and must not be
            // moved.
            return 0;
        case kWmPaint: Paint(window); return 0;
        case kWmTimer:
        case kWmKeyDown:
        case kWmCommand:
        case kWmLButtonDown:
        case kWmRButtonDown:
        case kWmMButtonDown: EndDialog(window, 0); return 0;
        // Claims the keys that the dialog manager would otherwise use for navigation, so that Tab
        // and the arrows also arrive as kWmKeyDown and close the window.
        case kWmGetDlgCode: return kDlgcWantArrows | kDlgcWantTab | kDlgcWantAllKeys | kDlgcWantChars;
        default: return DefDlgProc(window, message, wParam, lParam);
    }
}

}  // namespace

void ShowAboutWindow() {
    if (!RegisterPlayerClass(kAboutClass, AboutWindowProc) || RunModalDialog(kAboutDialog, nullptr, 0) < 0)
        MessageBeep(BoxIcon::kNone);
}

}  // namespace player
