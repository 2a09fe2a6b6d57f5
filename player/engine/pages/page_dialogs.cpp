/*
 * What the Find and Recent Pages dialogs have in common: opening and closing, texts, place and
 * size, and the move to the page of a chosen row. A dialog's rectangle is stored when it closes
 * and read back when it is placed again. Corners are kept relative to the main window, so a dialog
 * keeps its place beside it when that window has moved.
 */
#include "player/engine/pages/page_dialogs.h"

#include <algorithm>

#include "player/core/resources.h"
#include "player/engine/pages/navigation.h"
#include "player/engine/pages/page_search.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/script/values/text_pattern.h"
#include "player/ui/dialog_items.h"
#include "player/ui/player_window.h"

namespace player {

using namespace platform;

void ShowPageDialog(int form) {
    WindowId dialog = FindDialogForm(form);
    if (dialog == kNoWindow) {
        OpenDialogForm(form, 0);
    } else {
        BringWindowToTop(dialog);
        EnableWindow(dialog, true);
    }
}

void ClosePageDialog(int form) {
    if (WindowId dialog = FindDialogForm(form); dialog != kNoWindow)
        CloseDialogForm(dialog, kIdCancel, false);
}

void ClosePageDialogs() {
    for (int form : {kFindForm, kFindInContextForm, kRecentPagesForm}) ClosePageDialog(form);
}

std::string GetFindDialogText(uint16_t item) {
    constexpr size_t kTextSize = 128;
    constexpr int kFirstString = 7164;
    // The order is that of the resource strings, from kFirstString on: kFindButtonItem is at index
    // 4 and so gets string 7168. A new item must be put where its string is.
    constexpr uint16_t kItems[] = {kRecentPagesCaptionItem, kFindCaptionItem,   kFindWordLabelItem,
                                   kFindPageLabelItem,      kFindButtonItem,    kFindGoButtonItem,
                                   kFindCancelButtonItem,   kFindNotLoadedItem, kFindPauseButtonItem,
                                   kFindResumeButtonItem};
    std::span<const uint8_t> own = WorldGetNodeItemPtr(kRootIcon, item);
    if (own.empty())
        return LoadResString(kFirstString + static_cast<int>(std::ranges::find(kItems, item) - kItems));
    // The piece's text ends at its first zero byte, or at the end of the item if there is none. An
    // item of 128 bytes or more gives an empty text, not the player's own.
    return own.size() < kTextSize ? std::string(own.begin(), std::ranges::find(own, 0)) : std::string();
}

std::string PageTitle(NodeId page) { return PreparePattern(NodeGetName(page)); }

void RestoreOrSaveDialogRect(FormEvent event, FormRecord& record) {
    // Without a stored rectangle the record's point stays as it came.
    if (event == FormEvent::kPlaceAt) {
        if (std::optional<DialogPlacement> known = GetEngineDialogRect(record.kind))
            record.point = known->corner;
    } else if (event == FormEvent::kClosing) {
        Rect window = GetWindowRect(record.dialog);
        SaveEngineDialogRect(record.kind, {ScreenToClient(GetMainWindow(), window.origin()),
                                           Point(window.width(), window.height())});
    }
}

// Takes the record by value, so the changed point does not reach the event that the caller is
// still handling.
void PlaceAgain(FormRecord record) {
    // The present corner is the fallback; a stored one replaces it in the next step, and the
    // form's default handling then gets the result.
    record.point = ScreenToClient(GetMainWindow(), GetWindowRect(record.dialog).origin());
    RestoreOrSaveDialogRect(FormEvent::kPlaceAt, record);
    DialogFormDefaultEvent(FormEvent::kPlaceAt, record);
}

void GoToSelectedPage(WindowId dialog, int list, bool calls, bool back) {
    // The row's data is the page itself. If no valid page comes back, nothing happens and the
    // dialog stays.
    auto page = static_cast<NodeId>(GetListItemData(dialog, list, GetListSelection(dialog, list)));
    if (!NodeIsValid(page)) return;
    SetFocusTracked(GetMainWindow());
    // Read once, before the page changes, so that a dialog hidden here is also closed below.
    const bool closes = Setting(kRootIcon, kPieceClosesPageDialogs);
    if (closes) {  // uncovers the old page before a transition leads from it to the new one
        ShowWindow(dialog, Show::kHide);
        UpdateWindow(GetMainWindow());
    }
    // The list is read before this and the dialog closed after it, as closing ends the window that
    // holds the selection. A choice that counts as a step back is not entered in the history
    // again.
    NavigateToPage(page, calls, kFromOutside | (back ? kNoPageHistory : 0));
    if (closes) CloseDialogForm(dialog, kIdOk, false);
}

Size FrameSize(WindowId dialog) {
    Rect insets = GetFrameInsets(dialog);
    return {insets.left + insets.right, insets.top + insets.bottom};
}

// The window is set by its outer size, so the frame is added: a client width of 300 with a frame
// of 16 makes 316. The zero corner is ignored because of kSwpNoMove.
void SetClientSize(WindowId dialog, Size client) {
    Size frame = FrameSize(dialog);
    SetWindowPos(dialog, kInsertAtTop, {0, 0, client.width + frame.width, client.height + frame.height},
                 kSwpNoMove | kSwpNoZOrder | kSwpNoActivate);
}

}  // namespace player
