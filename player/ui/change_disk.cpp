/*
 * Runs a modal dialog that names a file and its drive, and turns the button pressed into a yes or
 * no.
 */
#include "player/ui/change_disk.h"

#include "platform/controls/dialogs.h"
#include "player/core/format.h"
#include "player/core/internal_error.h"
#include "player/ui/dialog_items.h"
#include "player/ui/input_polling.h"
#include "player/ui/player_window.h"

namespace player {

using namespace platform;

namespace {

constexpr int kChangeDisk = 1101;
constexpr int kText = 100;
constexpr size_t kTextSize = 80;

struct MissingDisk {
    std::string file;
    char drive;
};

LResult ChangeDiskProc(WindowId dialog, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmInitDialog) {
        // Points at the local variable in AskForDisk, which outlives the dialog because the modal
        // call returns only after it closes.
        const MissingDisk& disk = *reinterpret_cast<const MissingDisk*>(lParam);
        // The control's own text is the format string: it takes the file and then the drive, and
        // kTextSize bounds the result.
        SetDlgItemText(dialog, kText,
                       FormatString(kTextSize, GetDlgItemText(dialog, kText), disk.file, disk.drive));
        CentreOnScreen(dialog);
        return 1;
    }
    // Any command ends the dialog with its control id as the answer.
    if (message == kWmCommand) EndDialog(dialog, static_cast<intptr_t>(wParam));
    return 0;
}

}  // namespace

bool AskForDisk(const std::string& fileName, char drive) {
    MissingDisk disk{fileName, drive};
    intptr_t answer = RunModalDialog(kChangeDisk, ChangeDiskProc, reinterpret_cast<LParam>(&disk));
    if (answer < 0) ReportInternalError("fs_w", 3116);
    return answer != kIdCancel && !IsClosingAskedFor();  // else a lost disk would keep the player from ending
}

}  // namespace player
