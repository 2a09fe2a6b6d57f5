// Combo boxes: a field with a list that drops from it. The list is a window of its own on the screen, since
// it may reach beyond the dialog; it exists from the beginning and holds the rows. The keys stay with the
// field, which passes on those that are for the list.
#include <algorithm>

#include "platform/controls/control_paint.h"
#include "platform/controls/dialog_state.h"
#include "platform/windows/cursors.h"

namespace platform {

namespace {

// The list's message for each of the combo box's own.
MessageNumber ListMessage(MessageNumber message) {
    // These messages go on with their arguments unchanged, as the rows exist only in the list.
    // Setting the selection is left out on purpose of this table, because the field must then
    // change too; Answer sees to that. kWmNull means that the message is not one to pass on.
    switch (message) {
        case kCbAddString: return kLbAddString;
        case kCbInsertString: return kLbInsertString;
        case kCbDeleteString: return kLbDeleteString;
        case kCbResetContent: return kLbResetContent;
        case kCbGetCount: return kLbGetCount;
        case kCbGetCurSel: return kLbGetCurSel;
        case kCbGetLbText: return kLbGetText;
        case kCbGetLbTextLen: return kLbGetTextLen;
        case kCbFindString: return kLbFindString;
        case kCbGetItemData: return kLbGetItemData;
        case kCbSetItemData: return kLbSetItemData;
        default: return kWmNull;
    }
}

// Return and Escape are missing here because they belong to the combo box only while the list is
// open; KeyDown tests them separately.
bool IsListKey(WParam key) {
    return key == kVkUp || key == kVkDown || key == kVkPrior || key == kVkNext || key == kVkF4;
}

// Joins three windows: the box itself, the list and, in some styles, an edit field. Messages to
// the box come in through Answer, keys typed in the field through FieldProc, and reports of the
// list as kComboListSays. The chosen row is not stored here but asked of the list each time, so
// the two cannot disagree.
class ComboBox {
 public:
    explicit ComboBox(WindowId window) : window_(window), font_(GetFont(StockFont::kSystem)) {
        // Paint draws the frame itself, so a border or scroll bar of the window's own would only
        // take room from it.
        SetWindowStyle(window, GetWindowStyle(window) & ~(kWsBorder | kWsVScroll));
    }

    bool Create();
    LResult Answer(MessageNumber message, WParam wParam, LParam lParam);
    bool KeyDown(WParam key);
    // The visibility of the list is the only record of whether it is open.
    bool IsOpen() const { return IsWindowVisible(list_); }

 private:
    bool HasField() const { return (GetWindowStyle(window_) & 3) != kCbsDropDownList; }
    // Two pixels of frame above and below and four to spare: a font 16 high gives 24.
    int ClosedHeight() const { return font_->metrics().height + 8; }
    Rect ButtonRect() const;
    Rect FieldRect() const;
    void Layout();

    int Chosen() const { return static_cast<int>(SendMessage(list_, kLbGetCurSel, 0, 0)); }
    std::string ChosenText() const;
    void Choose(int row);
    void ShowChoice();  // in the field

    void Open();
    void Close(bool keepsChoice);
    void ListSays(int notification);
    void Paint();

    WindowId window_;
    std::shared_ptr<const Font> font_;
    WindowId list_ = kNoWindow;
    WindowId field_ = kNoWindow;
    int openHeight_ = 0;    // of field and list together, as the template says
    bool showing_ = false;  // the field changes by a choice, not by typing
    int before_ = -1;       // the choice when the list opened
};

// The edit class's own procedure, kept when FieldProc takes its place. One variable serves the
// fields of all combo boxes, since they are all of the same class.
WindowProc plainEditProc = nullptr;

// The field leaves the keys of the list to the combo box.
LResult FieldProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    WindowId combo = GetParent(window);
    ComboBox* owner = WindowObject<ComboBox>(combo);
    if (owner != nullptr) {
        // A key that the combo box has used must not reach the edit field as well.
        if (message == kWmKeyDown && owner->KeyDown(wParam)) return 0;
        // While the list is open, Return and Escape are claimed from the dialog, which would
        // otherwise take them for its own buttons.
        if (message == kWmGetDlgCode && owner->IsOpen() && (wParam == kVkReturn || wParam == kVkEscape)) {
            return kDlgcWantAllKeys;
        }
        // When the focus leaves the field for another window, the whole combo box has lost it. A
        // move to the combo box itself does not count.
        if (message == kWmKillFocus && wParam != combo) SendMessage(combo, kWmKillFocus, wParam, 0);
    }
    return plainEditProc(window, message, wParam, lParam);
}

bool ComboBox::Create() {
    // Must be read before Layout shrinks the window to its closed height.
    openHeight_ = GetWindowRect(window_).height();
    uint32_t style = GetWindowStyle(window_);
    uint32_t listStyle = kWsPopup | kLbsComboList | kLbsNotify |
                         (style & kCbsOwnerDrawFixed ? kLbsOwnerDrawFixed : 0) |
                         (style & kCbsHasStrings ? kLbsHasStrings : 0) | (style & kCbsSort ? kLbsSort : 0);
    // A popup rather than a child, so it is not cut off at the edges of the dialog. Its size here
    // is a placeholder; Open sets the real one.
    list_ = CreateWindow("listbox", "", listStyle, {0, 0, 10, 10}, GetParent(window_), 0, window_);
    if (list_ == kNoWindow) return false;
    if (HasField()) {
        field_ = CreateWindow("edit", "", kWsChild | kWsVisible | kEsAutoHScroll | kEsPlain, {0, 0, 10, 10},
                              window_, 1001, 0);
        if (field_ == kNoWindow) return false;
        // From here on the field's messages pass through FieldProc first.
        plainEditProc = SetWindowProc(field_, FieldProc);
    }
    Layout();
    return true;
}

Rect ComboBox::ButtonRect() const {
    Rect inner = GetClientRect(window_).Inset(2, 2);
    return {inner.right - GetSystemMetrics(Metric::kVScrollWidth), inner.top, inner.right, inner.bottom};
}

Rect ComboBox::FieldRect() const {
    Rect inner = GetClientRect(window_).Inset(2, 2);
    // In a box 100 by 24 with a scroll bar width of 16, the button reaches from 82 to 98 and the
    // field from 2 to 82.
    return {inner.left, inner.top, ButtonRect().left, inner.bottom};
}

void ComboBox::Layout() {
    Rect now = GetWindowRect(window_);
    // The resize sends kWmSize, which calls Layout again. That second call finds the right height
    // and so ends the recursion.
    if (now.height() != ClosedHeight()) {
        SetWindowPos(window_, kInsertAtTop, {0, 0, now.width(), ClosedHeight()},
                     kSwpNoMove | kSwpNoZOrder | kSwpNoActivate);
    }
    if (field_ != kNoWindow) {
        Rect field = FieldRect();
        MoveWindow(field_, {field.left, field.top, field.width(), field.height()}, true);
    }
    InvalidateRect(window_, nullptr, false);
}

// --- The choice ---

std::string ComboBox::ChosenText() const {
    std::string text;
    // With no row chosen the text stays empty.
    if (int row = Chosen(); row >= 0) SendMessage(list_, kLbGetText, static_cast<WParam>(row), TextOut(text));
    return text;
}

void ComboBox::ShowChoice() {
    if (field_ != kNoWindow) {
        // Setting the text makes the field report a change; the flag keeps the parent from hearing
        // of it as typing.
        showing_ = true;
        SetWindowText(field_, ChosenText());
        showing_ = false;
        // Selects the whole text, so that typing replaces it.
        SendMessage(field_, kEmSetSel, 0, MakeLParam(0, -1));
    }
    InvalidateRect(window_, nullptr, false);
}

void ComboBox::Choose(int row) {
    // The parent is not told; only ListSays reports a choice.
    SendMessage(list_, kLbSetCurSel, static_cast<WParam>(row), 0);
    ShowChoice();
}

// --- The open list ---

void ComboBox::Open() {
    if (IsOpen()) return;
    // Comes before the rows are counted, so that the parent can still fill the list in answer to
    // it.
    NotifyParent(window_, kCbnDropDown);
    int rows = static_cast<int>(SendMessage(list_, kLbGetCount, 0, 0));
    int rowHeight = static_cast<int>(SendMessage(list_, kLbGetItemHeight, 0, 0));
    // With 120 for both, 24 closed and rows of 16, there is room for (120 - 24 - 2) / 16 = 5 rows.
    // Three rows then give a list 50 high, twenty rows one of 82. Even a template without room for
    // the list gets one row.
    int room = std::max(1, (openHeight_ - ClosedHeight() - 2) / rowHeight);
    int height = std::clamp(rows, 1, room) * rowHeight + 2;
    Rect closed = GetWindowRect(window_);
    int y = closed.bottom;
    // Goes above the box only if it fits there entirely; otherwise it stays below, even past the
    // edge of the screen.
    if (y + height > GetSystemMetrics(Metric::kScreenHeight) && closed.top - height >= 0)
        y = closed.top - height;
    // Read after the notice to the parent, which may have changed the choice.
    before_ = Chosen();
    SetWindowPos(list_, kInsertAtTop, {closed.left, y, closed.width(), height},
                 kSwpShowWindow | kSwpNoActivate);
    SendMessage(list_, kLbSetCurSel, static_cast<WParam>(before_), 0);  // scrolled into view
    // Lets the list see mouse presses outside it as well.
    SetCapture(list_);
}

void ComboBox::Close(bool keepsChoice) {
    if (!IsOpen()) return;
    // The capture may have passed to another window by now, and that one keeps it.
    if (GetCapture() == list_) ReleaseCapture();
    ShowWindow(list_, Show::kHide);
    // Moving through the open list changes the choice at once, so giving up means going back to
    // the row from before. The parent gets no notice of this.
    if (!keepsChoice && Chosen() != before_) Choose(before_);
}

void ComboBox::ListSays(int notification) {
    switch (notification) {
        // Returns without a notice, as the old choice stands again.
        case kLbnSelCancel: Close(false); return;
        case kLbnDblClk: Close(true); break;
        case kLbnSelChange: break;
        default: return;
    }
    // The field is brought up to date first, so a parent that reads the text on the notice gets
    // the new one.
    ShowChoice();
    NotifyParent(window_, kCbnSelChange);
}

bool ComboBox::KeyDown(WParam key) {
    if (IsOpen() && (key == kVkReturn || key == kVkEscape)) {
        // Return keeps the new row and Escape brings back the old one. With the list closed
        // neither is used here, and the dialog can have them.
        Close(key == kVkReturn);
        return true;
    }
    if (!IsListKey(key)) return false;
    if (key == kVkF4) {
        if (IsOpen())
            Close(true);
        else
            Open();
    } else {
        // Sent on even while the list is closed, so the arrows change the choice without dropping
        // it.
        SendMessage(list_, kWmKeyDown, key, 0);
    }
    return true;
}

void ComboBox::Paint() {
    PaintCanvas paint(window_);
    Canvas& canvas = paint.canvas;
    canvas.state.font = font_;
    bool enabled = IsWindowEnabled(window_);
    PaintSunken(canvas, GetClientRect(window_));
    Rect button = PaintButton(canvas, ButtonRect(), IsOpen(), false);
    PaintMark(canvas, button, Mark::kArrowDown, GetSysColor(enabled ? kColorBtnText : kColorBtnShadow));
    // The field is a window of its own and paints itself; what follows is for the style without
    // one.
    if (HasField()) return;

    Rect field = FieldRect();
    canvas.FillRect(field, GetSysColor(enabled ? kColorWindow : kColorBtnFace));
    bool hasFocus = GetFocus() == window_;
    Rect row = field.Inset(1, 1);
    if (hasFocus) canvas.FillRect(row, GetSysColor(kColorHighlight));
    int row0 = Chosen();
    // Without a chosen row there is nothing for the owner to draw, and the code goes on to paint
    // an empty text.
    if ((GetWindowStyle(window_) & kCbsOwnerDrawFixed) != 0 && row0 >= 0) {
        DrawItem item{};
        item.kind = DrawItem::kComboBox;
        item.controlId = GetControlId(window_);
        item.index = row0;
        item.selected = item.focused = hasFocus;
        item.disabled = !enabled;
        item.control = window_;
        item.canvas = &canvas;
        item.rect = row;
        item.data = SendMessage(list_, kLbGetItemData, static_cast<WParam>(row0), 0);
        SendMessage(GetParent(window_), kWmDrawItem, static_cast<WParam>(item.controlId),
                    reinterpret_cast<LParam>(&item));
        // The owner has drawn the row, so neither text nor focus frame is added.
        return;
    }
    canvas.state.textColor = GetSysColor(!enabled   ? kColorGrayText
                                         : hasFocus ? kColorHighlightText
                                                    : kColorWindowText);
    // Keeps a long text from running into the button.
    canvas.IntersectClip(row);
    PaintText(canvas, {row.left + 1, row.top + (row.height() - font_->metrics().height) / 2}, ChosenText());
    if (hasFocus) canvas.DrawFocusRect(row);
}

LResult ComboBox::Answer(MessageNumber message, WParam wParam, LParam lParam) {
    if (MessageNumber forList = ListMessage(message); forList != kWmNull) {
        LResult answer = SendMessage(list_, forList, wParam, lParam);
        // Both can take away the chosen row, so the field is set anew from what the list now has.
        if (message == kCbResetContent || message == kCbDeleteString) ShowChoice();
        return answer;
    }
    switch (message) {
        // -1 makes the creation of the window fail.
        case kWmCreate: return Create() ? 0 : -1;
        case kWmDestroy:
            // As a popup the list does not go down with the box the way a child does. It may
            // already be gone, hence the test.
            if (IsWindow(list_)) DestroyWindow(list_);
            return 0;
        case kWmSize:
            // A height other than the closed one comes from outside and is taken as the new height
            // of box and list together. Resized to 150, the box remembers 150 and Layout shrinks
            // it back.
            if (int height = GetWindowRect(window_).height(); height != ClosedHeight()) openHeight_ = height;
            // The first size can arrive before Create has made the list.
            if (list_ != kNoWindow) Layout();
            return 0;
        case kWmPaint: Paint(); return 0;
        case kWmEraseBkgnd: return 1;
        case kWmGetDlgCode: {
            bool keepsAll = IsOpen() && (wParam == kVkReturn || wParam == kVkEscape);
            return kDlgcWantArrows | kDlgcWantChars | (keepsAll ? kDlgcWantAllKeys : 0);
        }
        case kWmSetFocus:
            if (field_ != kNoWindow) {
                // This takes the focus from the box again, and the kWmKillFocus that follows names
                // the field and is passed over below.
                SetFocus(field_);
                SendMessage(field_, kEmSetSel, 0, MakeLParam(0, -1));
            }
            InvalidateRect(window_, nullptr, false);
            NotifyParent(window_, kCbnSetFocus);
            return 0;
        case kWmKillFocus:
            // The focus has only moved inward, so the list stays as it is and the parent hears
            // nothing.
            if (field_ != kNoWindow && wParam == field_) return 0;
            Close(false);
            InvalidateRect(window_, nullptr, false);
            NotifyParent(window_, kCbnKillFocus);
            return 0;
        case kWmEnable:
            if (field_ != kNoWindow) EnableWindow(field_, wParam != 0);
            InvalidateRect(window_, nullptr, false);
            return 0;
        case kWmLButtonDown:
        case kWmLButtonDblClk:
            // Before Open, since a change of focus can close an open list.
            SetFocus(window_);
            Open();
            InvalidateRect(window_, nullptr, false);
            return 0;
        case kWmKeyDown: return KeyDown(wParam) ? 0 : DefWindowProc(window_, message, wParam, lParam);
        case kWmSysKeyDown:
            if (wParam != kVkDown) return DefWindowProc(window_, message, wParam, lParam);
            Open();
            return 0;
        // Typed characters reach the box itself only when it has no field; the list can then look
        // for a row.
        case kWmChar: return SendMessage(list_, kWmChar, wParam, lParam);
        case kWmCommand:
            // Changes that ShowChoice makes itself are left out.
            if (HighWord(lParam) == kEnChange && !showing_) NotifyParent(window_, kCbnEditChange);
            return 0;
        case kComboListSays: ListSays(static_cast<int>(wParam)); return 0;
        case kWmSetText: return field_ != kNoWindow ? SendMessage(field_, message, wParam, lParam) : 0;
        case kWmGetText: {
            if (field_ != kNoWindow) return SendMessage(field_, message, wParam, lParam);
            std::string text = ChosenText();
            // Taken before the text is moved away.
            LResult length = static_cast<LResult>(text.size());
            *reinterpret_cast<std::string*>(lParam) = std::move(text);
            return length;
        }
        case kWmGetTextLength: return static_cast<LResult>(GetWindowText(window_).size());
        case kWmSetFont:
            font_ = *reinterpret_cast<const std::shared_ptr<const Font>*>(lParam);
            SendMessage(list_, message, wParam, lParam);
            if (field_ != kNoWindow) SendMessage(field_, message, wParam, lParam);
            // The closed height depends on the font, so the box is measured again.
            Layout();
            return 0;
        case kWmGetFont: *reinterpret_cast<std::shared_ptr<const Font>*>(lParam) = font_; return 1;
        // The answer is the row that the list really has now, not the one that was asked for.
        case kCbSetCurSel: Choose(static_cast<int>(wParam)); return Chosen();
        case kCbSelectString: {
            LResult found = SendMessage(list_, kLbFindString, wParam, lParam);
            // When nothing matches, the old choice stays.
            if (found >= 0) Choose(static_cast<int>(found));
            return found;
        }
        case kCbShowDropDown:
            if (wParam != 0)
                Open();
            else
                Close(true);
            return 1;
        case kCbGetDroppedState: return IsOpen();
        default: return DefWindowProc(window_, message, wParam, lParam);
    }
}

LResult ComboProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmNcCreate) {
        // Only the object is made here; the list and field follow with kWmCreate, when the object
        // can already be found from the window.
        SetWindowObject(window, std::make_shared<ComboBox>(window));
        return 1;
    }
    ComboBox* combo = WindowObject<ComboBox>(window);
    return combo == nullptr ? DefWindowProc(window, message, wParam, lParam)
                            : combo->Answer(message, wParam, lParam);
}

}  // namespace

// With kCsDblClks a quick second press comes as kWmLButtonDblClk, which Answer treats like the
// first.
void RegisterComboClass() { RegisterClass({"combobox", ComboProc, kCsDblClks, 0, kCursorArrow, -1}); }

}  // namespace platform
