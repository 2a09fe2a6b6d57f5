/*
 * Shows a modal dialog for the depth and packing of a Targa file and writes the answer into the
 * caller's options. AskTargaOptions passes their address as lParam; the start message keeps it as
 * a window property, because later messages come without it. Until OK the choice lives in the
 * buttons alone, from which Chosen reads it back. Cancel leaves the caller's options untouched.
 */
#include "modlets/image/targa/targa_dialog.h"

#include <algorithm>

#include "platform/controls/dialogs.h"

using namespace platform;

namespace {

// The four depths have to stay consecutive and in rising order: DepthOf and the loops from kBits8
// to kBits32 count on it.
enum Control : int { kLabel = -1, kBits8 = 1000, kBits16, kBits24, kBits32, kCompression };
constexpr char kOptionsProperty[] = "options";

// Button 1002 gives (1002 - 1000 + 1) * 8 = 24.
constexpr int32_t DepthOf(int button) { return (button - kBits8 + 1) * 8; }

DialogTemplate Form() {
    return {.id = 101,
            .className = "",
            .caption = "Targa Options",
            .style = kWsPopup | kWsCaption | kWsSysMenu | kDsModalFrame,
            .width = 151,
            .height = 96,
            .face = "MS Sans Serif",
            .pointSize = 8,
            .items = {{"button", "OK", kIdOk, kBsDefPushButton | kWsTabStop, 38, 75, 50, 14},
                      {"button", "Cancel", kIdCancel, kBsPushButton | kWsTabStop, 94, 75, 50, 14},
                      {"button", "8-Bit", kBits8, kBsRadioButton | kWsGroup, 52, 7, 92, 10},
                      {"button", "16-Bit", kBits16, kBsAutoRadioButton, 52, 17, 92, 10},
                      {"button", "24-Bit", kBits24, kBsRadioButton, 52, 27, 92, 10},
                      {"button", "32-Bit with Alpha", kBits32, kBsRadioButton, 52, 37, 92, 10},
                      {"button", "Compression", kCompression, kBsAutoCheckBox | kWsTabStop | kWsGroup, 52, 55,
                       92, 10},
                      {"static", "Color Depth:", kLabel, kSsLeft | kWsGroup, 7, 7, 43, 8}}};
}

bool IsChecked(WindowId dialog, int button) {
    return SendDlgItemMessage(dialog, button, kBmGetCheck, 0, 0) != 0;
}

// Clears the other buttons in the same pass, so at most one depth is checked for Chosen to find.
void CheckDepth(WindowId dialog, int32_t depth) {
    for (int button = kBits8; button <= kBits32; ++button)
        SendDlgItemMessage(dialog, button, kBmSetCheck, DepthOf(button) == depth, 0);
}

TargaOptions Chosen(WindowId dialog) {
    TargaOptions options = {.isPacked = IsChecked(dialog, kCompression)};
    for (int button = kBits8; button <= kBits32; ++button)
        if (IsChecked(dialog, button)) options.depth = DepthOf(button);
    return options;
}

void CentreOverOwner(WindowId dialog) {
    const Rect screen(0, 0, GetSystemMetrics(Metric::kScreenWidth), GetSystemMetrics(Metric::kScreenHeight));
    const Rect owner = GetParent(dialog) != kNoWindow ? GetWindowRect(GetParent(dialog)) : screen;
    const Rect own = GetWindowRect(dialog);
    // An owner from 100 to 500 and a dialog 200 wide give 100 + (400 - 200) / 2 = 200. The limit
    // at the far edge comes before the one at 0, so a dialog larger than the screen still shows
    // its top left corner.
    const int x = std::min(owner.left + (owner.width() - own.width()) / 2, screen.width() - own.width());
    const int y = std::min(owner.top + (owner.height() - own.height()) / 2, screen.height() - own.height());
    MoveWindow(dialog, {std::max(0, x), std::max(0, y), own.width(), own.height()}, false);
}

LResult OptionsProcedure(WindowId dialog, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmInitDialog) {
        const auto& options = *reinterpret_cast<const TargaOptions*>(lParam);
        SetProp(dialog, kOptionsProperty, lParam);
        CheckDepth(dialog, options.depth);
        SendDlgItemMessage(dialog, kCompression, kBmSetCheck, options.isPacked, 0);
        CentreOverOwner(dialog);
        return 1;
    }
    if (message != kWmCommand) return 0;
    const auto button = static_cast<int>(wParam);
    // Three of the four radio buttons are not automatic: a click on them moves no mark until this
    // does.
    if (button >= kBits8 && button <= kBits32) CheckDepth(dialog, DepthOf(button));
    // Has to come before EndDialog, while the buttons can still be asked.
    if (button == kIdOk) *reinterpret_cast<TargaOptions*>(GetProp(dialog, kOptionsProperty)) = Chosen(dialog);
    if (button == kIdOk || button == kIdCancel) EndDialog(dialog, button);
    return 1;
}

}  // namespace

bool AskTargaOptions(ZelWindow owner, TargaOptions& options) {
    return DialogBoxParam(Form(), owner, OptionsProcedure, reinterpret_cast<LParam>(&options)) == kIdOk;
}
