// The Find dialog. Its items are fitted to the texts that the piece gives them; its list takes what the dialog grows by.
#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "player/core/str.h"
#include "player/engine/pages/page_dialogs.h"
#include "player/engine/pages/page_search.h"
#include "player/engine/pages/result_rows.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/property_value.h"
#include "player/ui/builtin_font.h"
#include "player/ui/dialog_items.h"

namespace player {

using namespace platform;

namespace {

enum Item : int {
    kFind = 1,
    kCancel,
    kWords,
    kResults,
    kGo,
    kPause,
    kPercent,
    kWordsLabel,
    kPageLabel,
    kContextLabel
};

// OpenFindDialog sets it before the form opens, and the commands read it for as long as the dialog
// stands. The two forms can share it because opening one closes the other first. If the same form
// is open already, the new link's options hold from the next search on, but the words in the field
// stay.
HotTextLink parameters;  // of the link that opened it last

// Held by the form's user area and also by the callbacks of a search in the background, so the
// object can outlive the form until the search lets go of them.
class FindDialog : public std::enable_shared_from_this<FindDialog> {
 public:
    explicit FindDialog(WindowId dialog)
        : dialog_(dialog), fixedHeight_(GetClientRect(dialog).height() - ItemRect(kResults).height()) {}

    // The order matters: the texts are fitted first, the minimum is measured from the fitted
    // buttons, the size follows from both, and only then may a search fill the list.
    void SetUpFindDialog(int form) {
        SetWindowText(dialog_, GetFindDialogText(kFindCaptionItem));
        Size change = {FitTexts(), 0};
        // The margin to the left of Find is repeated to the right of Cancel: with Find at 8,
        // Cancel ending at 300 and a frame of 16, the width is 324. The height leaves the list
        // room for three rows.
        minimum_ = {ItemRect(kFind).left + ItemRect(kCancel).right + FrameSize(dialog_).width,
                    3 * ResultLineHeight() + FrameSize(dialog_).height + 2 + fixedHeight_};
        // The stored size is that of the whole window. Its difference from the present window
        // serves for the client area too, as the frame stays the same. It replaces the growth of
        // the buttons, which the minimum already contains: with a window 300 wide, 280 stored and
        // a minimum of 324, the change is 24.
        if (std::optional<DialogPlacement> known = GetEngineDialogRect(form)) {
            Rect window = GetWindowRect(dialog_);
            change = {std::max<int>(known->size.x, FindDialogMinSize().width) - window.width(),
                      std::max<int>(known->size.y, minimum_.height) - window.height()};
        }
        // Until client_ is set, ResizeFindDialog ignores every call, including those for resize
        // events that arrive while the items are still being fitted.
        Rect client = GetClientRect(dialog_);
        client_ = {client.width(), client.height()};
        ResizeFindDialog({client_.width + change.width, client_.height + change.height});
        SetWindowFont(GetDlgItem(dialog_, kPercent), GetBuiltinFont(1));

        ScriptError error{};
        std::optional<ScriptValue> words =
            IconPropValue(parameters.calcIcon, parameters.calcProperty, &error);
        // When the link's expression gives no value or fails, the field keeps what it has and no
        // search starts.
        if (!words || error != ScriptError{}) return;
        std::string text = ValueToString(*words);
        SetDlgItemText(dialog_, kWords, text);
        if (parameters.findsAtOnce && !text.empty()) RunFindSearch();
    }

    // The field for the words does not grow with the dialog, so the first width must hold it with
    // its left margin repeated on the right.
    Size FindDialogMinSize() const {
        int aroundWords = FrameSize(dialog_).width + ItemRect(kWords).left + ItemRect(kWords).right;
        return {std::max(aroundWords, minimum_.width), minimum_.height};
    }
    Size minimum() const { return minimum_; }

    // The list keeps to whole rows, and the dialog follows it.
    void ResizeFindDialog(Size client) {
        if (client == client_ || client_ == Size()) return;
        Rect before = ItemRect(kResults);
        // The list may take less than it is offered, so it is measured again and the rest follows
        // what it really took. If the client area is to grow by 50 and the list takes 48, the
        // buttons move by 48 and the client area grows by 48.
        GrowDialogItem(kResults, client.width - client_.width, client.height - client_.height);
        Rect after = ItemRect(kResults);
        int down = after.height() - before.height();
        for (Item button : {kFind, kCancel, kPause, kGo}) OffsetDialogItem(button, 0, down);
        // Stored before the window changes, so that a resize event raised by SetClientSize finds
        // its size known and ends at the first check.
        client_ = {client_.width + after.width() - before.width(), client_.height + down};
        SetClientSize(dialog_, client_);
    }

    // False for what is not the dialog's own affair.
    bool TakeCommand(const FormRecord& record) {
        switch (record.control) {
            case kFind: RunFindSearch(); return true;
            case kResults:
                if (record.command == FormCommand::kDrawRow) DrawRow(*record.row, record.kind);
                // Selecting a row and other notices of the list end here as handled; a double
                // click goes on to do what the Go button does.
                if (record.command != FormCommand::kDoubleClicked) return true;
                [[fallthrough]];
            case kGo: GoToSelectedPage(dialog_, kResults, parameters.calls, false); return true;
            case kPause:
                // With no search to pause or resume, the label stays as it is.
                if (SearchRun run = PauseResumeSearch(); run != SearchRun::kNone) LabelPauseButton(run);
                return true;
            default: return false;
        }
    }

 private:
    // --- Layout ---

    Rect ItemRect(Item item) const { return GetDialogItemRect(dialog_, item); }

    void GrowDialogItem(Item item, int dx, int dy) {
        Rect rect = ItemRect(item);
        MoveDialogItem(dialog_, item, Rect(rect.left, rect.top, rect.right + dx, rect.bottom + dy));
    }

    void OffsetDialogItem(Item item, int dx, int dy) {
        Rect rect = ItemRect(item);
        MoveDialogItem(dialog_, item, MoveRectTo(rect.origin() + Point(dx, dy), rect));
    }

    // By how much it has grown.
    int SetItemTextFitted(Item item, uint16_t textItem, bool mayShrink = true) {
        constexpr int kRoom = 16;
        std::string text = GetFindDialogText(textItem);
        SetDlgItemText(dialog_, item, text);
        // The change may be negative: a text 60 wide in an item of 50 gives 26, in an item of 100
        // it gives -24.
        int change =
            GetWindowFont(GetDlgItem(dialog_, item))->TextWidth(text) + kRoom - ItemRect(item).width();
        if (!mayShrink) change = std::max(change, 0);
        GrowDialogItem(item, change, 0);
        return change;
    }

    // By how much the row of buttons has grown.
    int FitTexts() {
        // Listed in the order of the row, because each button is shifted by what those before it
        // have grown. If Find grows by 10 and Go shrinks by 4, Pause moves by 6.
        constexpr std::pair<Item, uint16_t> kButtons[] = {{kFind, kFindButtonItem},
                                                          {kGo, kFindGoButtonItem},
                                                          {kPause, kFindResumeButtonItem},
                                                          {kCancel, kFindCancelButtonItem}};
        SetItemTextFitted(kWordsLabel, kFindWordLabelItem);
        SetItemTextFitted(kPageLabel, kFindPageLabelItem);
        int grown = 0;
        for (auto [button, text] : kButtons) {
            OffsetDialogItem(button, grown, 0);
            grown += SetItemTextFitted(button, text);
            // This button changes its label later, so it must hold both. It was fitted to the
            // Resume text just now; the Pause text may only widen it further.
            if (button == kPause) grown += SetItemTextFitted(kPause, kFindPauseButtonItem, false);
        }
        EnablePauseButton(false);
        return grown;
    }

    void EnablePauseButton(bool enable) { EnableWindow(GetDlgItem(dialog_, kPause), enable); }
    // The label names what a press will do, not the present state: a paused search shows Resume.
    void LabelPauseButton(SearchRun run) {
        SetDlgItemText(
            dialog_, kPause,
            GetFindDialogText(run == SearchRun::kPaused ? kFindResumeButtonItem : kFindPauseButtonItem));
    }

    // --- Searching ---

    void RunFindSearch() {
        constexpr size_t kTextSize = 128;
        // Indexed by the link's findMatch, which must be from 0 to 3; the last two both search the
        // text alone.
        constexpr SearchMatchType kMatchTypes[] = {kMatchBoth, kMatchKeywords, kMatchText, kMatchText};
        constexpr LParam kAllOfTheText = 0x7FFF;
        std::string text = StrCopyBounded(GetDlgItemText(dialog_, kWords), kTextSize);
        if (text.empty()) return;
        // Stopped before the rows are cleared, so that hits of the search before do not land in
        // the new list.
        StopSearch();
        ResetList(dialog_, kResults);
        rows_.clear();
        SetDlgItemText(dialog_, kPercent, "");
        // While this is false, TakeHit only collects hits in rows_; the list is filled from there
        // in one go after HotTextSearch returns.
        searchReturned_ = false;
        // Each callback keeps a share of the dialog object, since the search goes on in the
        // background after this method has returned.
        auto self = shared_from_this();
        HotTextSearch(text,
                      {.range = parameters.findsInFramework ? FindEnclosingFramework(parameters.source) : 0,
                       .matchType = kMatchTypes[parameters.findMatch],
                       .partsOfWords = GetStrSettings().doubleByte,
                       .everyOccurrence = parameters.findsInContext,
                       .pagesOnly = true,
                       .background = true},
                      {.found = [self](const SearchHit& hit) { self->TakeHit(hit); },
                       .sliceEnded = [self] { self->ShowPercent(); },
                       .taskEnded = [self] { self->EnablePauseButton(false); }});
        searchReturned_ = true;
        LabelPauseButton(SearchRun::kRuns);
        // The search may have ended within the call, and taskEnded with it, so the button depends
        // on whether anything is still running.
        EnablePauseButton(SearchGoesOn());
        if (rows_.empty()) return;

        SetListRedraw(dialog_, kResults, false);
        // The row's text is empty because DrawRow paints it from rows_. Its data is the page,
        // which GoToSelectedPage reads back.
        for (const SearchHit& hit : rows_) AddListString(dialog_, kResults, "", hit.reported);
        SetListRedraw(dialog_, kResults, true);
        SetListSelection(dialog_, kResults, 1);
        // The words are selected so that typing replaces them; the end lies far beyond the longest
        // text taken from the field.
        SendDlgItemMessage(dialog_, kWords, kEmSetSel, 0, kAllOfTheText);
    }

    // Those of the first slice are shown all at once, and each of them counts as a hit.
    void TakeHit(const SearchHit& hit) {
        // In the plain form a page gets one row, however many hits it has. If the first slice
        // finds pages 5, 5 and 7, three hits are added but two rows; a later hit on 5 is dropped.
        // In the context form each hit has its own row.
        bool isListed = !parameters.findsInContext &&
                        std::ranges::find(rows_, hit.reported, &SearchHit::reported) != rows_.end();
        if (isListed && searchReturned_) return;
        AddHit(hit);
        if (isListed) return;
        // The row must be in rows_ before the list learns of it, as adding it may cause it to be
        // drawn.
        rows_.push_back(hit);
        if (searchReturned_) AddListString(dialog_, kResults, "", hit.reported);
    }

    void ShowPercent() { SetDlgItemText(dialog_, kPercent, std::to_string(GetSearchPercent()) + '%'); }

    void DrawRow(const FormRow& row, int form) {
        constexpr int kMargin = 2;
        // An expression in the hit's text may let windows paint.
        if (row.number > std::ssize(rows_) || std::exchange(isDrawing_, true)) return;
        // Under the labels in the context form, measured from the list's left edge; the plain form
        // has no columns and starts at 0.
        auto column = [&](Item label) {
            return form == kFindForm ? 0 : ItemRect(label).left - ItemRect(kResults).left;
        };
        // The hit is passed as a copy, so that it stays whole if rows_ changes during the drawing.
        DrawResultItem(row, SearchHit(rows_[static_cast<size_t>(row.number - 1)]),
                       column(kPageLabel) + kMargin, column(kContextLabel));
        // Only the call that set the flag gets here: a row beyond rows_ returns before the flag is
        // touched, and a nested call leaves it set for the outer one.
        isDrawing_ = false;
    }

    WindowId dialog_;
    int fixedHeight_;   // of all but the list
    Size client_ = {};  // for which the items are placed; none before they are
    Size minimum_ = {};
    // In step with the list, whose rows count from 1: list row n is rows_[n - 1].
    std::vector<SearchHit> rows_;
    bool searchReturned_ = false;
    bool isDrawing_ = false;
};

// Serves both forms; record.kind tells which. The user area is empty until kStart has run, hence
// the checks for a dialog in events that may come earlier.
intptr_t FindFormEvents(FormEvent event, FormRecord& record) {
    RestoreOrSaveDialogRect(event, record);
    auto dialog = std::static_pointer_cast<FindDialog>(GetDialogFormUserArea(record.dialog));
    switch (event) {
        case FormEvent::kStart:
            dialog = std::make_shared<FindDialog>(record.dialog);
            // Stored before the set-up, so that events raised by it already find the object.
            SetDialogFormUserArea(record.dialog, dialog);
            dialog->SetUpFindDialog(record.kind);
            PlaceAgain(record);
            break;
        case FormEvent::kClosing:
            StopSearch();
            // A dialog that closes on the way to a page leaves the words to be seen there.
            if (!Setting(kRootIcon, kPieceClosesPageDialogs)) RemoveSearchHighlight();
            break;
        case FormEvent::kCommand:
            // Answered without the dialog object, so a list can ask for its row height before
            // kStart.
            if (record.command == FormCommand::kMeasureRow) return ResultLineHeight();
            if (dialog && dialog->TakeCommand(record)) return 0;
            break;
        case FormEvent::kResized:
            if (dialog) dialog->ResizeFindDialog({record.point.x, record.point.y});
            return 0;
        case FormEvent::kSizeLimits:
            if (dialog) record.point = Point(dialog->minimum().width, dialog->minimum().height);
            return 0;
        case FormEvent::kIsModal: return kFormIsModeless;
        case FormEvent::kCloseBox: CloseDialogForm(record.dialog, kIdCancel, false); return 0;
        default: break;
    }
    return DialogFormDefaultEvent(event, record);
}

}  // namespace

void OpenFindDialog(const HotTextLink& link) {
    // The other form goes first, while parameters are still its own: its closing stops the search
    // that runs with them.
    ClosePageDialog(link.findsInContext ? kFindForm : kFindInContextForm);
    parameters = link;
    ShowPageDialog(link.findsInContext ? kFindInContextForm : kFindForm);
}

void StartFindDialog() {
    for (int form : {kFindForm, kFindInContextForm}) SetFormHandler(form, FindFormEvents);
}

}  // namespace player
