// The Recent Pages dialog: one list that fills it, the newest page first.
#include <algorithm>

#include "player/engine/pages/page_dialogs.h"
#include "player/engine/pages/page_history.h"
#include "player/engine/pages/page_search.h"
#include "player/engine/walk/kernel.h"
#include "player/ui/dialog_items.h"

namespace player {

using namespace platform;

namespace {

// The list's number among the dialog's items.
constexpr int kList = 3;

// The frame and three lines of the dialog's font: a frame of 30 and a line of 16 give 78.
int RecentPagesMinHeight(WindowId dialog) {
    return FrameSize(dialog).height + 3 * WindowCanvas(dialog).state.font->metrics().height;
}

void FillRecentPages(WindowId dialog) {
    int most = Setting(kRootIcon, kPieceRecentPages);
    // A setting of 0 means no limit. With a setting of 10 and four pages in the history, four rows
    // are made.
    int count = most == 0 ? HistoryCount() : std::min(most, HistoryCount());
    ResetList(dialog, kList);
    // Redrawing is off until the last row is in, so that the list is not painted again for each of
    // them.
    SetListRedraw(dialog, kList, false);
    // Each row gets the page's id beside its title, since titles may be alike.
    for (int n = 1; n <= count; ++n)
        AddListString(dialog, kList, PageTitle(HistoryGetEntry(n)), HistoryGetEntry(n));
    SetListRedraw(dialog, kList, true);
}

// The list keeps to whole rows, and the dialog follows it. The list's border at the right and below lies outside.
void Resize(WindowId dialog, Size client) {
    Rect list = GetDialogItemRect(dialog, kList);
    MoveDialogItem(dialog, kList,
                   Rect(list.left, list.top, list.left + client.width + 1, list.top + client.height + 1));
    // The list is measured again because it may have settled on less than it was given: asked for
    // 201 from the top at 0, it may end at 193, and the client area becomes 192 high.
    SetClientSize(dialog, {client.width, GetDialogItemRect(dialog, kList).bottom - 1});
}

void SetUp(WindowId dialog) {
    Rect list = GetDialogItemRect(dialog, kList);
    // The list's size in the form is the client size used when no placement is known.
    Size client = {list.width(), list.height()};
    SetWindowText(dialog, GetFindDialogText(kRecentPagesCaptionItem));
    FillRecentPages(dialog);
    if (std::optional<DialogPlacement> known = GetEngineDialogRect(kRecentPagesForm)) {
        Size frame = FrameSize(dialog);
        // The known size includes the frame, which is taken off here. The height is first raised
        // to the minimum: with 60 known, a minimum of 78 and a frame of 30, the client gets 48.
        client = {known->size.x - frame.width,
                  std::max<int>(known->size.y, RecentPagesMinHeight(dialog)) - frame.height};
    }
    Resize(dialog, client);
}

intptr_t RecentPagesFormEvents(FormEvent event, FormRecord& record) {
    RestoreOrSaveDialogRect(event, record);
    switch (event) {
        case FormEvent::kStart:
            SetUp(record.dialog);
            // SetUp may have changed the dialog's size, so placing it comes after.
            PlaceAgain(record);
            return 1;
        case FormEvent::kCommand:
            if (record.control == kList && record.command == FormCommand::kDoubleClicked)
                GoToSelectedPage(record.dialog, kList, false, true);
            break;
        case FormEvent::kResized:
            // A size of zero in both directions is ignored, and the list keeps its last size.
            if (record.point != Point()) Resize(record.dialog, {record.point.x, record.point.y});
            return 1;
        case FormEvent::kSizeLimits:
            // The height gets a lower limit, while the width's limit is handed back unchanged.
            record.point = Point(record.point.x, RecentPagesMinHeight(record.dialog));
            return 0;
        case FormEvent::kIsModal: return kFormIsModeless;
        default: break;
    }
    return DialogFormDefaultEvent(event, record);
}

}  // namespace

void OpenRecentPages() { ShowPageDialog(kRecentPagesForm); }

void RefreshRecentPages() {
    // While the dialog is not open there is nothing to do: SetUp fills the list whenever it
    // starts.
    if (WindowId dialog = FindDialogForm(kRecentPagesForm); dialog != kNoWindow) FillRecentPages(dialog);
}

void StartRecentPages() { SetFormHandler(kRecentPagesForm, RecentPagesFormEvents); }

}  // namespace player
