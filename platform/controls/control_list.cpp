// List boxes: one or several choices, sorted or not, drawn by themselves or by their parent. The list that
// drops from a combo box is one of them: it holds the mouse while it is open and reports to the combo box.
#include <algorithm>

#include "platform/controls/control_paint.h"
#include "platform/controls/control_scroll_bar.h"
#include "platform/controls/dialog_state.h"
#include "platform/system/clock.h"
#include "platform/system/codepage.h"
#include "platform/windows/cursors.h"

namespace platform {

namespace {

// Also the -1 that callers get for no choice or no match, and that they pass for all rows in
// kLbSetSel or for the end in kLbInsertString.
constexpr int kNone = -1;
constexpr int kScrollTimer = 0x5B03;  // scrolls on while the mouse is held above or below the rows
constexpr uint32_t kScrollRepeat = 80;
constexpr int kRowsPerNotch = 3;         // of the wheel
constexpr uint32_t kSearchPause = 1500;  // letters typed closer together make one word

// In lists without texts the text stays empty, and data holds what the caller passed when adding
// the row.
struct Row {
    std::string text;
    intptr_t data = 0;
    bool selected = false;  // of lists with several choices
};

// A list on its own takes the focus, draws out choices with the button held and notifies its
// parent. One that drops from a combo box leaves the focus alone, lets the choice follow the mouse
// without a button and reports to combo_. Whatever changes rows_ or rowHeight_ must call Layout,
// which brings the scroll bar and top_ back into range.
class ListBox {
 public:
    ListBox(WindowId window, WindowId combo)
        : window_(window), combo_(combo), font_(GetFont(StockFont::kSystem)) {
        // Border and scroll bar are drawn inside the client area by Paint and bar_, so the window
        // must not have its own.
        SetWindowStyle(window, GetWindowStyle(window) & ~(kWsBorder | kWsVScroll | kWsHScroll));
        rowHeight_ = font_->metrics().height;
    }

    LResult Answer(MessageNumber message, WParam wParam, LParam lParam);

 private:
    bool Has(uint32_t style) const { return (GetWindowStyle(window_) & style) != 0; }
    bool HasManyChoices() const { return Has(kLbsMultipleSel | kLbsExtendedSel); }
    bool HasTexts() const { return !Has(kLbsOwnerDrawFixed) || Has(kLbsHasStrings); }
    int Count() const { return static_cast<int>(rows_.size()); }
    bool IsRow(intptr_t row) const { return row >= 0 && row < Count(); }
    // Does not check the row; callers test it with IsRow or Count first.
    Row& At(intptr_t row) { return rows_[static_cast<size_t>(row)]; }
    // The width of what Paint draws around the rows: a one-pixel frame for a dropped list, a
    // sunken edge otherwise. Both must change together.
    int Edge() const { return combo_ != kNoWindow ? 1 : 2; }

    // --- Places ---
    Rect RowsArea() const;
    Rect RowRect(int row) const;
    // Counts whole rows, but at least one, so that scrolling still works in a list lower than a
    // row. rowHeight_ is a divisor here and must not be 0.
    int VisibleRows() const { return std::max(1, RowsArea().height() / rowHeight_); }
    int RowAt(Point client) const;
    void Layout();
    void KeepWholeRows();
    void SetTop(int row);
    void Show(int row);

    // --- Rows ---
    LResult Add(LParam text, int at);
    int SortedPlace(std::string_view text) const;
    LResult Delete(intptr_t row);
    void Reset();
    int Find(int after, std::string_view beginning) const;

    // --- Choice ---
    void Select(int row);                            // the one choice
    void MoveTo(int row, bool shift, bool control);  // by the user
    LResult SetSelected(bool selected, intptr_t row);
    int SelectedCount() const;
    void Notify(int notification);

    void Changed() {
        // While kWmSetRedraw has switched drawing off, changes only gather; switching it on again
        // repaints them all at once.
        if (draws_) InvalidateRect(window_, nullptr, false);
    }
    void Paint();
    void PaintRow(Canvas& canvas, int row);
    void AskOwnerToDraw(Canvas& canvas, int row, const Rect& rect);
    void AskOwnerToMeasure();

    bool KeyDown(WParam key);
    void Character(uint8_t character);
    void MouseDown(Point at);
    void MouseMove(Point at);
    void MouseUp(Point at);

    WindowId window_;
    WindowId combo_;  // from which the list drops, or none
    std::shared_ptr<const Font> font_;
    std::vector<Row> rows_;
    ScrollBar bar_;
    int rowHeight_ = 16;
    // Kept apart from the fitted height, so that a later change of row height starts from what was
    // asked for and not from an already shortened list.
    int askedHeight_ = 0;    // the window's, before it was fitted to whole rows
    int fittedHeight_ = -1;  // and after
    int top_ = 0;
    int current_ = kNone;  // the choice; with several choices the row that has the focus
    int anchor_ = 0;       // where a choice that is drawn out began
    bool draws_ = true;
    // True while a button pressed in a list on its own is held; a dropped list never sets it.
    bool tracking_ = false;
    std::string typed_;
    uint32_t typedAt_ = 0;
};

// --- Places ---

Rect ListBox::RowsArea() const {
    Rect area = GetClientRect(window_).Inset(Edge(), Edge());
    // The same test as in Layout. If the two differed, rows would run under the scroll bar or
    // leave a gap beside it.
    if (Count() * rowHeight_ > area.height()) {
        area.right = static_cast<int16_t>(area.right - GetSystemMetrics(Metric::kVScrollWidth));
    }
    return area;
}

Rect ListBox::RowRect(int row) const {
    Rect area = RowsArea();
    int y = area.top + (row - top_) * rowHeight_;
    return {area.left, y, area.right, y + rowHeight_};
}

int ListBox::RowAt(Point client) const {
    Rect area = RowsArea();
    int below = client.y - area.top;
    // The case above the rows is needed because -5 / 16 is 0 and would give the top row. One row
    // above it lets a held mouse scroll upwards row by row.
    int row = top_ + (below < 0 ? -1 : below / rowHeight_);
    // An empty list gives 0, which is no row, so callers have to look at Count.
    return std::clamp(row, 0, std::max(0, Count() - 1));
}

void ListBox::Layout() {
    Rect client = GetClientRect(window_).Inset(Edge(), Edge());
    bool needsBar = Count() * rowHeight_ > client.height();
    int width = needsBar ? GetSystemMetrics(Metric::kVScrollWidth) : 0;
    bar_.SetPlace({client.right - width, client.top, client.right, client.bottom});
    // With 20 rows of which 6 are visible, positions run from 0 to 14. The range is set before
    // SetTop, which puts the position into it.
    bar_.SetRange(0, std::max(0, Count() - VisibleRows()));
    SetTop(top_);
}

// A list ends below a whole row, unless it asks for its exact height.
void ListBox::KeepWholeRows() {
    // A dropped list keeps the height it was given.
    if (Has(kLbsNoIntegralHeight) || combo_ != kNoWindow) return;
    Rect window = GetWindowRect(window_);
    // A height other than the one set last came from outside and is a new wish. Asked for 103 with
    // rows of 16 and edges of 2, inner is 99 and the list becomes 103 - 3 = 100. The kWmSize that
    // follows finds 100 already fitted, keeps 103 as the wish and stops at the comparison below.
    if (window.height() != fittedHeight_) askedHeight_ = window.height();
    int inner = askedHeight_ - 2 * Edge();
    fittedHeight_ = inner > rowHeight_ ? askedHeight_ - inner % rowHeight_ : askedHeight_;
    if (fittedHeight_ == window.height()) return;
    SetWindowPos(window_, kInsertAtTop, {0, 0, window.width(), fittedHeight_},
                 kSwpNoMove | kSwpNoZOrder | kSwpNoActivate);
}

void ListBox::SetTop(int row) {
    // Takes any number, so callers can subtract or add without checking, and never leaves empty
    // space below the last row while there are rows above to show. Repainting is left to the
    // caller.
    top_ = std::clamp(row, 0, std::max(0, Count() - VisibleRows()));
    bar_.SetPosition(top_);
}

void ListBox::Show(int row) {
    // Scrolls no further than needed: with 6 visible rows from 0 on, row 8 makes 3 the top row,
    // and a row already in view moves nothing.
    if (row < top_) SetTop(row);
    if (row >= top_ + VisibleRows()) SetTop(row - VisibleRows() + 1);
}

// --- Rows ---

int ListBox::SortedPlace(std::string_view text) const {
    // A binary search, so the rows must already be in this order. Case does not count, and a text
    // equal to others goes behind them.
    auto place = std::upper_bound(
        rows_.begin(), rows_.end(), text,
        [](std::string_view value, const Row& row) { return CompareAnsiNoCase(value, row.text) < 0; });
    return static_cast<int>(place - rows_.begin());
}

LResult ListBox::Add(LParam text, int at) {
    Row row;
    if (HasTexts()) {
        row.text = *reinterpret_cast<const std::string_view*>(text);
    } else {
        row.data = text;
    }
    rows_.insert(rows_.begin() + at, std::move(row));
    // Keeps the choice on the same row when one is put in before it. kNone is below every place
    // and stays.
    if (current_ >= at) ++current_;
    Layout();
    Changed();
    return at;
}

LResult ListBox::Delete(intptr_t row) {
    if (!IsRow(row)) return -1;
    rows_.erase(rows_.begin() + row);
    // The choice vanishes with its row; one further down moves up by one. A row number is at least
    // 0, so kNone set here is not counted down by the next line.
    if (current_ == row) current_ = kNone;
    if (current_ > row) --current_;
    Layout();
    Changed();
    return Count();
}

void ListBox::Reset() {
    rows_.clear();
    top_ = 0;
    current_ = kNone;
    Layout();
    Changed();
}

int ListBox::Find(int after, std::string_view beginning) const {
    for (int step = 1; step <= Count(); ++step) {
        // Begins behind the given row and comes to that row last: with 5 rows and after = 3 the
        // order is 4, 0, 1, 2, 3. Anything below -1 counts as -1 and begins at row 0. An empty
        // list never gets to the division.
        int row = (std::max(after, kNone) + step) % Count();
        std::string_view text = rows_[static_cast<size_t>(row)].text;
        // A text shorter than the beginning cannot match. An empty beginning matches the first row
        // looked at.
        if (text.size() >= beginning.size() &&
            CompareAnsiNoCase(text.substr(0, beginning.size()), beginning) == 0) {
            return row;
        }
    }
    return kNone;
}

// --- Choice ---

void ListBox::Notify(int notification) {
    // The combo box gets its own message here; a list on its own reports only if kLbsNotify asks
    // for it.
    if (combo_ != kNoWindow) {
        SendMessage(combo_, kComboListSays, static_cast<WParam>(notification), 0);
    } else if (Has(kLbsNotify)) {
        NotifyParent(window_, notification);
    }
}

void ListBox::Select(int row) {
    // Neither notifies nor touches the rows' selected flags. Callers acting for the user notify
    // afterwards, so a choice made by the program through kLbSetCurSel stays silent.
    current_ = row;
    if (row != kNone) Show(row);
    Changed();
}

void ListBox::MoveTo(int row, bool shift, bool control) {
    if (Count() == 0) return;
    // Keys may aim past either end: without a choice, Up asks for -2 and Down for 0, and both
    // arrive at row 0.
    row = std::clamp(row, 0, Count() - 1);
    if (Has(kLbsExtendedSel)) {
        // Without Shift the range begins anew at this row. With the anchor at 2, Shift and row 5
        // select rows 2 to 5 and clear the others.
        if (!shift) anchor_ = row;
        // Ctrl leaves all flags alone and only moves the focus; MouseDown or the space bar turns a
        // single row on or off.
        if (!control) {
            for (int i = 0; i < Count(); ++i) {
                At(i).selected = i >= std::min(anchor_, row) && i <= std::max(anchor_, row);
            }
        }
    }
    Select(row);
}

LResult ListBox::SetSelected(bool selected, intptr_t row) {
    // All rows change without moving the focus, while a single row also becomes the current one.
    if (row == kNone) {
        for (Row& each : rows_) each.selected = selected;
    } else if (IsRow(row)) {
        At(row).selected = selected;
        current_ = static_cast<int>(row);
    } else {
        return -1;
    }
    Changed();
    return 0;
}

int ListBox::SelectedCount() const {
    if (!HasManyChoices()) return current_ == kNone ? 0 : 1;
    return static_cast<int>(
        std::count_if(rows_.begin(), rows_.end(), [](const Row& row) { return row.selected; }));
}

// --- Looks ---

void ListBox::AskOwnerToMeasure() {
    if (!Has(kLbsOwnerDrawFixed)) return;
    // For a dropped list the parent knows only the combo box, so kind, number and parent are taken
    // from that.
    WindowId control = combo_ != kNoWindow ? combo_ : window_;
    MeasureItem item{};
    item.kind = combo_ != kNoWindow ? DrawItem::kComboBox : DrawItem::kListBox;
    item.controlId = GetControlId(control);
    item.width = GetClientRect(window_).width();
    // The font's height goes along as a proposal that holds if the parent leaves it unchanged.
    item.height = rowHeight_;
    SendMessage(GetParent(control), kWmMeasureItem, static_cast<WParam>(item.controlId),
                reinterpret_cast<LParam>(&item));
    // Keeps the divisor in VisibleRows and RowAt above 0, whatever the parent answers.
    rowHeight_ = std::max(1, item.height);
}

void ListBox::AskOwnerToDraw(Canvas& canvas, int row, const Rect& rect) {
    WindowId control = combo_ != kNoWindow ? combo_ : window_;
    DrawItem item{};
    item.kind = combo_ != kNoWindow ? DrawItem::kComboBox : DrawItem::kListBox;
    item.controlId = GetControlId(control);
    item.index = row;
    item.selected = HasManyChoices() ? At(row).selected : row == current_;
    item.focused = row == current_ && GetFocus() == window_;
    item.disabled = !IsWindowEnabled(window_);
    item.control = control;
    item.canvas = &canvas;
    item.rect = rect;
    item.data = At(row).data;
    // The parent draws straight onto this canvas. Clipping confines it to its row, and Restore
    // undoes whatever it changes in the state before the next row comes.
    int level = canvas.Save();
    canvas.IntersectClip(rect);
    canvas.state.textColor = GetSysColor(item.selected ? kColorHighlightText : kColorWindowText);
    canvas.state.backColor = GetSysColor(item.selected ? kColorHighlight : kColorWindow);
    SendMessage(GetParent(control), kWmDrawItem, static_cast<WParam>(item.controlId),
                reinterpret_cast<LParam>(&item));
    canvas.Restore(level);
}

void ListBox::PaintRow(Canvas& canvas, int row) {
    Rect rect = RowRect(row);
    // The parent draws everything in such a row, so highlight and focus frame are left to it too;
    // it learns of them from the item's fields.
    if (Has(kLbsOwnerDrawFixed)) {
        AskOwnerToDraw(canvas, row, rect);
        return;
    }
    bool selected = HasManyChoices() ? At(row).selected : row == current_;
    if (selected) canvas.FillRect(rect, GetSysColor(kColorHighlight));
    Color color = GetSysColor(selected ? kColorHighlightText : kColorWindowText);
    canvas.state.textColor = IsWindowEnabled(window_) ? color : GetSysColor(kColorGrayText);
    // A row higher than the font gets its text in the middle: 20 and 16 leave 2 pixels above.
    int above = (rowHeight_ - font_->metrics().height) / 2;
    PaintText(canvas, {rect.left + 2, rect.top + above}, At(row).text);
    if (row == current_ && GetFocus() == window_) canvas.DrawFocusRect(rect);
}

void ListBox::Paint() {
    PaintCanvas paint(window_);
    Canvas& canvas = paint.canvas;
    canvas.state.font = font_;
    Rect inner = GetClientRect(window_);
    if (combo_ != kNoWindow) {
        canvas.FrameRect(inner, GetSysColor(kColorWindowFrame));
        inner = inner.Inset(1, 1);
    } else {
        inner = PaintSunken(canvas, inner);
    }
    canvas.FillRect(inner, GetSysColor(kColorWindow));
    // Painted before clipping to RowsArea, which leaves the bar's strip out.
    bar_.Paint(canvas, IsWindowEnabled(window_));
    canvas.IntersectClip(RowsArea());
    // One row more than fits whole, for the part of a row that may show at the bottom; the
    // clipping cuts off the rest.
    int last = std::min(Count(), top_ + VisibleRows() + 1);
    for (int row = top_; row < last; ++row) PaintRow(canvas, row);
}

// --- Keys and mouse ---

bool ListBox::KeyDown(WParam key) {
    // One row less than is visible, so that a row of the old page stays in view: with 6 visible
    // rows a page is 5.
    int page = std::max(1, VisibleRows() - 1);
    int to = current_;
    switch (key) {
        case kVkUp:
        case kVkLeft: to = current_ - 1; break;
        case kVkDown:
        case kVkRight: to = current_ + 1; break;
        case kVkPrior: to = current_ - page; break;
        case kVkNext: to = current_ + page; break;
        case kVkHome: to = 0; break;
        case kVkEnd: to = Count() - 1; break;
        case kVkSpace:
            // In lists with one choice the space bar is swallowed without effect.
            if (!HasManyChoices() || current_ == kNone) return true;
            At(current_).selected = !At(current_).selected;
            Changed();
            Notify(kLbnSelChange);
            return true;
        default: return false;
    }
    // Keys that move count as handled even in an empty list.
    if (Count() == 0) return true;
    MoveTo(to, GetKeyState(kVkShift) < 0, GetKeyState(kVkControl) < 0);
    Notify(kLbnSelChange);
    return true;
}

// Letters typed quickly make a beginning to look for; the same single letter again goes on to the next row.
void ListBox::Character(uint8_t character) {
    if (character <= ' ' || !HasTexts()) return;
    uint32_t now = ClockMs();
    if (IsDue(now, typedAt_ + kSearchPause)) typed_.clear();
    typedAt_ = now;
    typed_ += static_cast<char>(character);
    // A first letter searches behind the current row and so moves on. A longer beginning includes
    // the current row: on "Paris" after "p", the "a" makes "pa", which still fits, and the choice
    // stays.
    int row = Find(typed_.size() == 1 ? current_ : current_ - 1, typed_);
    if (row == kNone && typed_.size() > 1) {
        // If the letters together match nothing, the last one begins a new word. This is how a
        // second "p" typed quickly goes from "pp" back to "p" and on to the next row with it.
        typed_ = typed_.back();
        row = Find(current_, typed_);
    }
    if (row == kNone || row == current_) return;
    MoveTo(row, false, false);
    Notify(kLbnSelChange);
}

void ListBox::MouseDown(Point at) {
    if (combo_ != kNoWindow) {
        // A click beside the open list closes it.
        if (!GetClientRect(window_).Contains(at)) Notify(kLbnSelCancel);
        return;
    }
    if (GetFocus() != window_) SetFocus(window_);
    if (Count() == 0) return;
    int row = RowAt(at);
    bool control = GetKeyState(kVkControl) < 0;
    // Flags are turned before MoveTo, which leaves them alone in both cases: it sets them only in
    // extended lists without Ctrl.
    if (Has(kLbsMultipleSel) || (Has(kLbsExtendedSel) && control)) At(row).selected = !At(row).selected;
    MoveTo(row, GetKeyState(kVkShift) < 0, control);
    tracking_ = true;
    // The capture keeps moves coming from outside the list, and the timer repeats them while the
    // mouse rests there.
    SetCapture(window_);
    SetTimer(window_, kScrollTimer, kScrollRepeat);
}

void ListBox::MouseMove(Point at) {
    if (combo_ != kNoWindow) {
        // The choice follows the mouse over the rows and stays on the last one when the mouse
        // leaves them.
        if (Count() > 0 && RowsArea().Contains(at) && RowAt(at) != current_) Select(RowAt(at));
        return;
    }
    // In lists of this style a click turns single rows on and off, so dragging must not change
    // more of them.
    if (!tracking_ || Has(kLbsMultipleSel)) return;
    int row = RowAt(at);
    // Dragging in an extended list acts as if Shift were held: the range runs from the row pressed
    // to the one under the mouse.
    if (row != current_) MoveTo(row, Has(kLbsExtendedSel), false);
}

void ListBox::MouseUp(Point at) {
    if (combo_ != kNoWindow) {
        // Releasing the button over a row takes the choice, which the combo box hears as a double
        // click. Released anywhere else, the list stays as it is.
        if (RowsArea().Contains(at) && current_ != kNone) Notify(kLbnDblClk);
        return;
    }
    if (!tracking_) return;
    tracking_ = false;
    KillTimer(window_, kScrollTimer);
    ReleaseCapture();
    // The parent hears of a click or a drag once, at its end, and not for each row passed.
    Notify(kLbnSelChange);
}

// --- Messages ---

LResult ListBox::Answer(MessageNumber message, WParam wParam, LParam lParam) {
    auto scroll = [&](int request, int position) {
        int page = std::max(1, VisibleRows() - 1);
        switch (request) {
            case kSbLineUp: SetTop(top_ - 1); break;
            case kSbLineDown: SetTop(top_ + 1); break;
            case kSbPageUp: SetTop(top_ - page); break;
            case kSbPageDown: SetTop(top_ + page); break;
            case kSbThumbTrack: SetTop(position); break;
            // Nothing has moved, so this returns without a repaint. The dropped list takes the
            // capture again after the scroll bar was used, or it would miss the click beside it
            // that closes it.
            case kSbEndScroll:
                if (combo_ != kNoWindow) SetCapture(window_);  // the open list keeps the mouse
                return;
            default: return;
        }
        Changed();
    };
    // The bar comes first, so that a message it takes, such as a click on it, does not also choose
    // a row.
    if (bar_.TakeMessage(window_, message, wParam, lParam, scroll)) return 0;

    // Signed, so that a caller's -1 arrives as kNone.
    intptr_t row = static_cast<intptr_t>(wParam);
    switch (message) {
        case kWmCreate:
            // The row height has to be known before the window is fitted to it and the scroll
            // range worked out.
            AskOwnerToMeasure();
            KeepWholeRows();
            Layout();
            return 0;
        case kWmSize:
            KeepWholeRows();
            Layout();
            Changed();
            return 0;
        case kWmPaint: Paint(); return 0;
        case kWmEraseBkgnd: return 1;
        case kWmGetDlgCode: return kDlgcWantArrows | kDlgcWantChars;
        case kWmMouseActivate:
            // A click into the open list must not activate it, so the focus stays where it was.
            return combo_ != kNoWindow ? kMouseNoActivate : DefWindowProc(window_, message, wParam, lParam);
        case kWmSetFocus:
        case kWmKillFocus:
            // With several choices the space bar needs a current row to act on; no row is selected
            // by this.
            if (message == kWmSetFocus && current_ == kNone && HasManyChoices() && Count() > 0) current_ = 0;
            Changed();
            Notify(message == kWmSetFocus ? kLbnSetFocus : kLbnKillFocus);
            return 0;
        case kWmEnable: Changed(); return 0;
        case kWmSetRedraw:
            draws_ = wParam != 0;
            Changed();
            return 0;
        case kWmSetFont:
            font_ = *reinterpret_cast<const std::shared_ptr<const Font>*>(lParam);
            // Rows drawn by the parent keep the height it gave them, whatever the font.
            if (!Has(kLbsOwnerDrawFixed)) rowHeight_ = font_->metrics().height;
            KeepWholeRows();
            Layout();
            Changed();
            return 0;
        case kWmGetFont: *reinterpret_cast<std::shared_ptr<const Font>*>(lParam) = font_; return 1;
        case kWmKeyDown: return KeyDown(wParam) ? 0 : DefWindowProc(window_, message, wParam, lParam);
        case kWmChar: Character(static_cast<uint8_t>(wParam)); return 0;
        case kWmLButtonDown: MouseDown(PointOf(lParam)); return 0;
        case kWmLButtonDblClk:
            // A dropped list is left out because MouseUp already reports its choice. Double clicks
            // below or beside the rows do not count.
            if (combo_ == kNoWindow && Count() > 0 && RowsArea().Contains(PointOf(lParam)))
                Notify(kLbnDblClk);
            return 0;
        case kWmMouseMove: MouseMove(PointOf(lParam)); return 0;
        case kWmMouseWheel:
            SetTop(top_ - kRowsPerNotch * WheelNotchesOf(wParam));
            Changed();
            return 0;
        // Repeats the last move with the present mouse position. Held above the rows, RowAt gives
        // top_ - 1, MoveTo shows that row, and the list scrolls on by one each time.
        case kWmTimer: MouseMove(ScreenToClient(window_, GetCursorPos())); return 0;
        case kWmLButtonUp: MouseUp(PointOf(lParam)); return 0;
        case kWmCancelMode:
            // Ends the drag as a release would, including the notification. The point does not
            // matter, since a list that tracks is not a dropped one.
            if (tracking_) MouseUp({-1, -1});
            return 0;

        case kLbAddString:
            // Only texts can be sorted; rows that are mere data go to the end even with kLbsSort.
            return Add(lParam, Has(kLbsSort) && HasTexts()
                                   ? SortedPlace(*reinterpret_cast<const std::string_view*>(lParam))
                                   : Count());
        case kLbInsertString:
            // A row number equal to Count is allowed and adds at the end, as -1 does. The place is
            // taken as given, even in a sorted list.
            if (row != kNone && !IsRow(row) && row != Count()) return -1;
            return Add(lParam, row == kNone ? Count() : static_cast<int>(row));
        case kLbDeleteString: return Delete(row);
        case kLbResetContent: Reset(); return 0;
        // Here lParam holds the row and wParam whether it is to be selected.
        case kLbSetSel: return HasManyChoices() ? SetSelected(wParam != 0, lParam) : -1;
        case kLbSetCurSel:
            // A number that is no row clears the choice and gives -1.
            Select(IsRow(row) ? static_cast<int>(row) : kNone);
            return current_ == row ? row : -1;
        case kLbGetSel:
            if (!IsRow(row)) return -1;
            return HasManyChoices() ? At(row).selected : row == current_;
        case kLbGetCurSel: return current_;
        case kLbGetText:
            if (!IsRow(row)) return -1;
            *reinterpret_cast<std::string*>(lParam) = At(row).text;
            return static_cast<LResult>(At(row).text.size());
        case kLbGetTextLen: return IsRow(row) ? static_cast<LResult>(At(row).text.size()) : -1;
        case kLbGetCount: return Count();
        case kLbFindString:
            return Find(static_cast<int>(row), *reinterpret_cast<const std::string_view*>(lParam));
        case kLbSelectString: {
            int found = Find(static_cast<int>(row), *reinterpret_cast<const std::string_view*>(lParam));
            if (found != kNone) Select(found);
            return found;
        }
        case kLbGetSelCount: return HasManyChoices() ? SelectedCount() : -1;
        case kLbGetSelItems: {
            if (!HasManyChoices()) return -1;
            auto& items = *reinterpret_cast<std::vector<int>*>(lParam);
            items.clear();
            // Stops at wParam rows, so the answer may be smaller than what kLbGetSelCount gives.
            for (int i = 0; i < Count() && items.size() < wParam; ++i) {
                if (At(i).selected) items.push_back(i);
            }
            return static_cast<LResult>(items.size());
        }
        case kLbGetTopIndex: return top_;
        case kLbSetTopIndex:
            SetTop(static_cast<int>(row));
            Changed();
            return 0;
        case kLbGetItemData: return IsRow(row) ? At(row).data : -1;
        case kLbSetItemData:
            if (!IsRow(row)) return -1;
            At(row).data = lParam;
            return 0;
        case kLbGetItemHeight: return rowHeight_;
        case kLbSetItemHeight:
            // At least 1, since row counts are found by dividing by it.
            rowHeight_ = std::max(1, static_cast<int>(lParam));
            KeepWholeRows();
            Layout();
            Changed();
            return 0;
        default: return DefWindowProc(window_, message, wParam, lParam);
    }
}

LResult ListProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmNcCreate) {
        bool dropsFromCombo = (GetWindowStyle(window) & kLbsComboList) != 0;
        // Only a list with kLbsComboList carries its combo box's window in lParam at this point;
        // for others the value is ignored.
        WindowId combo = dropsFromCombo ? static_cast<WindowId>(lParam) : kNoWindow;
        SetWindowObject(window, std::make_shared<ListBox>(window, combo));
        return 1;
    }
    ListBox* list = WindowObject<ListBox>(window);
    return list == nullptr ? DefWindowProc(window, message, wParam, lParam)
                           : list->Answer(message, wParam, lParam);
}

}  // namespace

// kCsDblClks makes the second press of a double click arrive as kWmLButtonDblClk, from which
// kLbnDblClk is made.
void RegisterListClass() { RegisterClass({"listbox", ListProc, kCsDblClks, 0, kCursorArrow, -1}); }

}  // namespace platform
