/*
 * Lets the user choose orientation and paper in a modal dialog whose template is built in code.
 * AskPrinterSettings passes the address of a copy to SetupProc, which keeps it as a window
 * property, sets the radio buttons from it and writes the choice back when a button closes the
 * dialog.
 */
#include "platform/controls/dialogs.h"
#include "platform/printing/printer.h"

namespace platform {

namespace {

// These must differ from kIdOk and kIdCancel, because SetupProc tells the controls apart by wParam
// alone.
enum Item : int { kPortrait = 10, kLandscape, kA4, kLetter };
constexpr std::string_view kSettingsProperty = "PrinterSettings";

DialogTemplate SetupForm() {
    constexpr uint32_t kFirst = kWsGroup | kWsTabStop;
    DialogTemplate form;
    form.caption = "Print";
    form.style = kWsPopup | kWsCaption | kWsSysMenu | kDsModalFrame;
    form.x = form.y = 20;
    form.width = 200;
    form.height = 56;
    form.face = "Helv";
    form.pointSize = 8;
    // An automatic radio button clears the others of its group, and a group reaches up to the next
    // item with kWsGroup. So the order of the items matters: it makes orientation and paper two
    // independent pairs.
    form.items = {
        {"button", "Orientation", -1, kBsGroupBox | kWsGroup, 6, 6, 68, 42},
        {"button", "Po&rtrait", kPortrait, kBsAutoRadioButton | kFirst, 12, 18, 56, 12},
        {"button", "&Landscape", kLandscape, kBsAutoRadioButton, 12, 32, 56, 12},
        {"button", "Paper", -1, kBsGroupBox | kWsGroup, 80, 6, 60, 42},
        {"button", "&A4", kA4, kBsAutoRadioButton | kFirst, 86, 18, 48, 12},
        {"button", "Le&tter", kLetter, kBsAutoRadioButton, 86, 32, 48, 12},
        {"button", "OK", kIdOk, kBsDefPushButton | kFirst, 148, 10, 46, 14},
        {"button", "Cancel", kIdCancel, kBsPushButton | kWsTabStop, 148, 30, 46, 14},
    };
    return form;
}

LResult SetupProc(WindowId dialog, MessageNumber message, WParam wParam, LParam lParam) {
    // Stored before the lookup below, so that the first message finds its settings too.
    if (message == kWmInitDialog) SetProp(dialog, kSettingsProperty, lParam);
    auto* settings = reinterpret_cast<PrinterSettings*>(GetProp(dialog, kSettingsProperty));
    if (message == kWmInitDialog) {
        SendDlgItemMessage(dialog, settings->landscape ? kLandscape : kPortrait, kBmSetCheck, 1, 0);
        SendDlgItemMessage(dialog, settings->letterPaper ? kLetter : kA4, kBmSetCheck, 1, 0);
        SetFocus(GetDlgItem(dialog, kIdOk));
        // By the Windows convention, 0 keeps the focus just set instead of moving it to the first
        // control.
        return 0;
    }
    if (message != kWmCommand || (wParam != kIdOk && wParam != kIdCancel)) return 0;
    // Cancel writes into the copy as well, which AskPrinterSettings then drops. One button of each
    // pair is enough to read, as the other is its opposite.
    settings->landscape = SendDlgItemMessage(dialog, kLandscape, kBmGetCheck, 0, 0) != 0;
    settings->letterPaper = SendDlgItemMessage(dialog, kLetter, kBmGetCheck, 0, 0) != 0;
    EndDialog(dialog, static_cast<intptr_t>(wParam));
    return 1;
}

}  // namespace

std::optional<PrinterSettings> AskPrinterSettings(WindowId owner, const PrinterSettings& settings) {
    PrinterSettings chosen = settings;
    const intptr_t button = DialogBoxParam(SetupForm(), owner, SetupProc, reinterpret_cast<LParam>(&chosen));
    return button == kIdOk ? std::optional(chosen) : std::nullopt;
}

}  // namespace platform
