// Edit fields: one line, selected by mouse and keys, with clipboard, limit and write protection.
#include "platform/controls/control_edit_text.h"
#include "platform/controls/control_paint.h"
#include "platform/controls/dialog_state.h"
#include "platform/windows/clipboard.h"
#include "platform/windows/cursors.h"

namespace platform {

namespace {

// Also the default limit and the highest one kEmLimitText can set, so both ends of a selection fit
// into one LResult.
constexpr int kLongestText = 32767;   // what fits into the 16 bits of kEmGetSel
constexpr int kMargin = 2;            // pixels between the sunken edge and the text
constexpr int kSelectTimer = 0x5B02;  // scrolls on while the mouse selects outside the field
constexpr uint32_t kSelectRepeat = 60;

// One object belongs to each edit window. What the user types, deletes or pastes ends in Insert or
// Remove, and both make their change through Change, so scrolling, notifying and repainting stay
// in one place.
class EditField {
 public:
    // The border style is taken off because Paint draws the edge itself, inside the client area.
    // The title the window was created with is fetched once; from then on text_ answers for it.
    explicit EditField(WindowId window) : window_(window), font_(GetFont(StockFont::kSystem)) {
        uint32_t style = GetWindowStyle(window);
        hasEdge_ = (style & kEsPlain) == 0;
        SetWindowStyle(window, style & ~kWsBorder);
        std::string title;
        DefWindowProc(window, kWmGetText, 0, TextOut(title));
        text_.SetText(title);
    }

    LResult Answer(MessageNumber message, WParam wParam, LParam lParam);

 private:
    bool Has(uint32_t style) const { return (GetWindowStyle(window_) & style) != 0; }

    // --- Places ---
    std::string_view Part(int from, int to) const {
        // Both places must lie in the text and from must not exceed to: a negative length would
        // turn into a huge one and the part would run to the end of the text.
        return std::string_view(text_.text())
            .substr(static_cast<size_t>(from), static_cast<size_t>(to - from));
    }
    int Width(int from, int to) const { return WidthOfText(*font_, Part(from, to)); }
    Rect TextArea() const;
    int LineHeight() const { return font_->metrics().height; }
    int TextLeft() const;  // in the client area
    Point PointOfPlace(int place) const;
    int PlaceAt(Point client) const;
    bool FitsWithoutScrolling() const;

    // --- Changes ---
    void Insert(std::string_view text, bool isTyping);
    void Remove(int from, int to);
    void Change(const std::function<void()>& change);
    void SetText(std::string_view text);
    void Copy() const;
    void Paste();

    // --- What follows a change ---
    void ScrollToCaret();
    void PlaceCaret() const;
    void Refresh();

    void Paint();
    void PaintLine(Canvas& canvas, int y, Color textColor) const;
    bool KeyDown(WParam key);
    void Character(uint8_t character);
    void MouseDown(Point at, bool doubleClick);
    void MouseSelect(Point at);

    WindowId window_;
    // Shared, so the font stays alive while the field uses it, even if the one who set it lets go.
    std::shared_ptr<const Font> font_;
    EditText text_;
    bool hasEdge_ = true;
    // In bytes. It bounds what goes through Insert, that is typing and pasting; kWmSetText and
    // kEmReplaceSel do not look at it.
    int limit_ = kLongestText;
    int scrolled_ = 0;  // pixels to the left
    // True from the press of the button until its release or kWmCancelMode. During that time the
    // mouse is captured and kSelectTimer runs.
    bool selecting_ = false;
    std::string typed_;  // the lead byte of a character that is being typed
};

// --- Places ---

// The line stands in the middle of the field's height.
Rect EditField::TextArea() const {
    Rect area = GetClientRect(window_);
    if (hasEdge_) area = area.Inset(2, 2);
    area = area.Inset(kMargin, hasEdge_ ? 1 : 0);
    // A field lower than its line keeps the text at the top. With an edge, a client height of 24
    // and a line height of 16, 24 - 4 - 2 = 18 pixels remain, so above is 1 and the text starts at
    // y = 4.
    int above = std::max(0, (area.height() - LineHeight()) / 2);
    return {area.left, area.top + above, area.right, area.bottom};
}

// Alignment counts only while there is room to spare; a longer text is placed from the left and
// moved by scrolled_. In an area 100 pixels wide, a text of 60 starts 20 pixels in when centred
// and 40 when right-aligned.
int EditField::TextLeft() const {
    Rect area = TextArea();
    int room = area.width() - Width(0, text_.size());
    uint32_t alignment = GetWindowStyle(window_) & (kEsCenter | kEsRight);
    if (alignment == kEsLeft || room <= 0) return area.left - scrolled_;
    return area.left + (alignment == kEsCenter ? room / 2 : room);
}

Point EditField::PointOfPlace(int place) const { return {TextLeft() + Width(0, place), TextArea().top}; }

// Goes on by whole characters, so the place never falls between the two bytes of one. A point left
// of the text gives 0, one behind it gives the text's size.
int EditField::PlaceAt(Point client) const {
    int place = 0;
    for (int x = TextLeft(); place < text_.size(); place = text_.Next(place)) {
        int advance = Width(place, text_.Next(place));
        // The nearer side of the character wins. For one 7 pixels wide the border is (7 + 1) / 2 =
        // 4: pixels 0 to 3 give the place before it, 4 to 6 the place behind it.
        if (client.x < x + (advance + 1) / 2) break;
        x += advance;
    }
    return place;
}

bool EditField::FitsWithoutScrolling() const {
    return Has(kEsAutoHScroll) || Width(0, text_.size()) <= TextArea().width();
}

// --- Changes ---

// Every change of the user's goes through here: the parent hears of it before and after it is drawn.
void EditField::Change(const std::function<void()>& change) {
    change();
    ScrollToCaret();
    NotifyParent(window_, kEnUpdate);
    // The parent may destroy the window while it handles kEnUpdate; then there is nothing left to
    // draw or report.
    if (!IsWindow(window_)) return;
    Refresh();
    NotifyParent(window_, kEnChange);
}

void EditField::Insert(std::string_view text, bool isTyping) {
    // The selection is about to go, so its bytes count as free: with a limit of 10 and 8 bytes of
    // which 3 are selected, room is 10 - 5 = 5. A limit set below the present length would make it
    // negative without the max.
    int room = std::max(0, limit_ - (text_.size() - (text_.end() - text_.start())));
    std::string_view fitting = text.substr(0, AnsiFit(text, static_cast<size_t>(room)));
    bool isCut = fitting.size() < text.size();
    if (isTyping && !isCut) {
        // The typed character is tried out on text_ to measure the result, then the copy brings
        // back text, selection and undo state, so that Change starts from the old state. Too wide
        // a result is refused only if the text grew, which still lets a selection be replaced by
        // something no longer than itself.
        EditText before = text_;
        text_.Replace(fitting, true);
        isCut = !FitsWithoutScrolling() && text_.size() > before.size();
        text_ = before;
        if (isCut) fitting = {};
    }
    // A paste that is too long still puts in the part that fits, after the parent has been told; a
    // refused character leaves nothing to put in.
    if (isCut) {
        MessageBeep(BoxIcon::kNone);
        NotifyParent(window_, kEnMaxText);
        if (!IsWindow(window_)) return;
    }
    // If nothing fits, Change is not called: the selection and the undo state stay as they were.
    if (!fitting.empty() || text.empty()) Change([&] { text_.Replace(fitting, isTyping); });
}

void EditField::Remove(int from, int to) {
    if (from == to || Has(kEsReadOnly)) return;
    // Selecting the range first makes Replace save it as the selection, so Undo brings the removed
    // text back selected.
    text_.Select(from, to);
    Change([&] { text_.Replace({}, false); });
}

void EditField::SetText(std::string_view text) {
    // The program's own change: caret and view go back to the start and nothing can be undone, but
    // the parent is notified as for the user's changes.
    text_.SetText(text);
    scrolled_ = 0;
    Refresh();
    NotifyParent(window_, kEnUpdate);
    if (IsWindow(window_)) NotifyParent(window_, kEnChange);
}

void EditField::Copy() const {
    if (text_.HasSelection()) SetClipboardText(text_.Selected());
}

void EditField::Paste() {
    if (Has(kEsReadOnly)) return;
    std::string text = GetClipboardText().value_or(std::string());
    // Only the first line is pasted: "ab\r\ncd" becomes "ab". Without a line break the search
    // gives npos, which min turns into the full size.
    text.resize(std::min(text.find_first_of("\r\n"), text.size()));
    if (!text.empty()) Insert(text, false);
}

// --- What follows a change ---

void EditField::ScrollToCaret() {
    Rect area = TextArea();
    int width = Width(0, text_.size());
    // A text exactly as wide as the area does not count as fitting, because the caret behind its
    // last character needs a pixel too.
    if (!Has(kEsAutoHScroll) || width < area.width()) {
        scrolled_ = 0;
        return;
    }
    // A quarter of the field comes into view at once, so that the text does not jerk at each key.
    int x = PointOfPlace(text_.caret()).x;
    // x was worked out with the old scrolled_. With an area from 0 to 100, a text of 300 and the
    // caret at 150, scrolled_ goes from 0 to 50 + 25 = 75, and the caret then stands at 75.
    if (x < area.left) scrolled_ = std::max(0, scrolled_ - (area.left - x) - area.width() / 4);
    if (x >= area.right) scrolled_ += x - area.right + area.width() / 4;
    // Pulls the view back after text was removed, leaving at most a quarter of the field and one
    // pixel empty behind the text. In the example above the bound is 300 - 100 + 1 + 25 = 226.
    scrolled_ = std::min(scrolled_, width - area.width() + 1 + (area.width() / 4));
}

void EditField::PlaceCaret() const {
    // The caret exists for this field only between kWmSetFocus and kWmKillFocus.
    if (GetFocus() != window_) return;
    Point at = PointOfPlace(text_.caret());
    Rect area = TextArea();
    bool isVisible = at.x >= area.left - 1 && at.x <= area.right && at.y >= area.top && at.y < area.bottom;
    // A caret scrolled out of view is parked outside the client area, where it cannot blink over
    // the edge.
    SetCaretPos(isVisible ? at : Point(-100, -100));
}

void EditField::Refresh() {
    // No erasing is asked for, since Paint fills the whole inside itself.
    InvalidateRect(window_, nullptr, false);
    PlaceCaret();
}

// --- Looks ---

void EditField::PaintLine(Canvas& canvas, int y, Color textColor) const {
    int end = text_.size();
    int x = TextLeft();
    bool showsSelection = GetFocus() == window_;
    // Without the focus both bounds are the end, so the first part paints the whole text and the
    // other two are empty. With places 1 to 3 of "hello" selected, the parts are "h", "el" and
    // "lo".
    int selectedFrom = showsSelection ? text_.start() : end;
    int selectedTo = showsSelection ? text_.end() : end;

    auto paintPart = [&](int from, int to, bool selected) {
        int width = Width(from, to);
        if (selected) canvas.FillRect({x, y, x + width, y + LineHeight()}, GetSysColor(kColorHighlight));
        canvas.state.textColor = selected ? GetSysColor(kColorHighlightText) : textColor;
        PaintText(canvas, {x, y}, Part(from, to));
        x += width;
    };
    paintPart(0, selectedFrom, false);
    paintPart(selectedFrom, selectedTo, true);
    paintPart(selectedTo, end, false);
}

void EditField::Paint() {
    PaintCanvas paint(window_);
    Canvas& canvas = paint.canvas;
    canvas.state.font = font_;
    bool enabled = IsWindowEnabled(window_);
    Rect inner = GetClientRect(window_);
    if (hasEdge_) inner = PaintSunken(canvas, inner);
    canvas.FillRect(inner, GetSysColor(enabled && !Has(kEsReadOnly) ? kColorWindow : kColorBtnFace));

    Rect area = TextArea();
    // Cuts off scrolled text at the margins, with one pixel to spare on either side, the same
    // tolerance PlaceCaret allows.
    canvas.IntersectClip({area.left - 1, inner.top, area.right + 1, inner.bottom});
    PaintLine(canvas, area.top, GetSysColor(enabled ? kColorWindowText : kColorGrayText));
}

// --- Keys and mouse ---

bool EditField::KeyDown(WParam key) {
    bool shift = GetKeyState(kVkShift) < 0;
    bool control = GetKeyState(kVkControl) < 0;
    int caret = text_.caret();
    // With Shift the anchor stays and the selection grows or shrinks; without it the anchor
    // follows the caret and the selection ends.
    auto move = [&](int to) {
        text_.MoveCaret(to, shift);
        ScrollToCaret();
        Refresh();
        return true;
    };
    switch (key) {
        case kVkLeft: return move(control ? text_.PreviousWord(caret) : text_.Previous(caret));
        case kVkRight: return move(control ? text_.NextWord(caret) : text_.Next(caret));
        case kVkUp: return move(text_.Previous(caret));
        case kVkDown: return move(text_.Next(caret));
        case kVkHome: return move(0);
        case kVkEnd: return move(text_.size());
        // Ctrl+Insert copies and Shift+Insert pastes. The key alone does nothing but still counts
        // as handled.
        case kVkInsert:
            if (control) Copy();
            if (shift) Paste();
            return true;
        // Shift cuts. Otherwise a selection goes first; without one, Ctrl removes everything from
        // the caret to the end, and the plain key removes one character.
        case kVkDelete:
            if (shift)
                SendMessage(window_, kWmCut, 0, 0);
            else if (text_.HasSelection())
                Remove(text_.start(), text_.end());
            else
                Remove(caret, control ? text_.size() : text_.Next(caret));
            return true;
        default: return false;
    }
}

void EditField::Character(uint8_t character) {
    // Ctrl with a letter arrives as that letter's number in the alphabet. These are handled before
    // the test for write protection, so copying works in a protected field too.
    constexpr uint8_t kCtrlC = 3, kCtrlV = 22, kCtrlX = 24, kCtrlZ = 26;
    switch (character) {
        case kCtrlC: Copy(); return;
        case kCtrlV: Paste(); return;
        case kCtrlX: SendMessage(window_, kWmCut, 0, 0); return;
        case kCtrlZ: SendMessage(window_, kWmUndo, 0, 0); return;
        case kVkBack:
            if (text_.HasSelection())
                Remove(text_.start(), text_.end());
            else
                Remove(text_.Previous(text_.caret()), text_.caret());
            return;
        default: break;
    }
    if (Has(kEsReadOnly) || character < ' ') return;
    typed_ += static_cast<char>(character);
    // The '@' takes the place of a possible second byte. After a lead byte the first character
    // measures 2 while typed_ holds 1, so the field waits; after the next byte 2 is no longer more
    // than 2 and both go in as one character.
    if (AnsiCharLength(typed_ + '@', 0) > typed_.size()) return;  // a lead byte; the rest comes next
    Insert(std::exchange(typed_, {}), true);
}

void EditField::MouseDown(Point at, bool doubleClick) {
    if (GetFocus() != window_) SetFocus(window_);
    int place = PlaceAt(at);
    if (doubleClick) {
        // One place further on, so that a click before the first letter still finds that word. In
        // "ab cd" place 0 gives PreviousWord(1) = 0 and NextWord(0) = 3, so the blank behind the
        // word is selected as well.
        int from = text_.PreviousWord(std::min(place + 1, text_.size()));
        text_.Select(from, text_.NextWord(from));
    } else {
        text_.MoveCaret(place, GetKeyState(kVkShift) < 0);
        selecting_ = true;
        // The capture brings mouse moves from outside the field, and the timer repeats the
        // selecting while the mouse rests there.
        SetCapture(window_);
        SetTimer(window_, kSelectTimer, kSelectRepeat);
    }
    ScrollToCaret();
    Refresh();
}

void EditField::MouseSelect(Point at) {
    int place = PlaceAt(at);
    // The timer calls this again and again; an unmoved caret needs no repaint. Once it does move,
    // scrolling brings new text under the mouse, so the next call gets further.
    if (place == text_.caret()) return;
    text_.MoveCaret(place, true);
    ScrollToCaret();
    Refresh();
}

LResult EditField::Answer(MessageNumber message, WParam wParam, LParam lParam) {
    switch (message) {
        case kWmPaint: Paint(); return 0;
        case kWmEraseBkgnd: return 1;
        case kWmGetDlgCode: return kDlgcHasSetSel | kDlgcWantChars | kDlgcWantArrows;
        case kWmSize: Refresh(); return 0;
        case kWmSetFocus:
            // The caret must exist before Refresh can place it, and it is shown only once it
            // stands in the right spot.
            CreateCaret(window_, 1, LineHeight());
            Refresh();
            ShowCaret(window_);
            NotifyParent(window_, kEnSetFocus);
            return 0;
        case kWmKillFocus:
            DestroyCaret(window_);
            Refresh();
            NotifyParent(window_, kEnKillFocus);
            return 0;
        case kWmEnable: Refresh(); return 0;
        case kWmKeyDown: return KeyDown(wParam) ? 0 : DefWindowProc(window_, message, wParam, lParam);
        case kWmChar: Character(static_cast<uint8_t>(wParam)); return 0;
        case kWmLButtonDown:
        case kWmLButtonDblClk: MouseDown(PointOf(lParam), message == kWmLButtonDblClk); return 0;
        case kWmMouseMove:
            if (selecting_) MouseSelect(PointOf(lParam));
            return 0;
        case kWmTimer:
            if (selecting_) MouseSelect(ScreenToClient(window_, GetCursorPos()));
            return 0;
        case kWmLButtonUp:
        case kWmCancelMode:
            if (!selecting_) return 0;
            selecting_ = false;
            KillTimer(window_, kSelectTimer);
            ReleaseCapture();
            return 0;
        // Texts come in as a pointer to a std::string_view and go out through a pointer to a
        // std::string, not as character arrays.
        case kWmSetText: SetText(*reinterpret_cast<const std::string_view*>(lParam)); return 1;
        case kWmGetText: *reinterpret_cast<std::string*>(lParam) = text_.text(); return text_.size();
        case kWmGetTextLength: return text_.size();
        case kWmSetFont:
            font_ = *reinterpret_cast<const std::shared_ptr<const Font>*>(lParam);
            Refresh();
            return 0;
        case kWmGetFont: *reinterpret_cast<std::shared_ptr<const Font>*>(lParam) = font_; return 1;
        case kWmCut:
            // Tested before Copy, so that a refused cut leaves the clipboard alone.
            if (Has(kEsReadOnly)) return 0;
            Copy();
            Remove(text_.start(), text_.end());
            return 0;
        case kWmCopy: Copy(); return 0;
        case kWmPaste: Paste(); return 0;
        case kWmClear: Remove(text_.start(), text_.end()); return 0;
        case kWmUndo:
            if (!Has(kEsReadOnly)) Change([&] { text_.Undo(); });
            return 1;
        case kEmGetSel: return MakeLParam(text_.start(), text_.end());
        case kEmSetSel: {
            int start = LowWord(lParam);
            int end = HighWord(lParam);
            // A negative start drops the selection at the caret, a negative end means the end of
            // the text: 0 and -1 select everything.
            text_.Select(start < 0 ? text_.caret() : start, start < 0 ? text_.caret()
                                                            : end < 0 ? text_.size()
                                                                      : end);
            if (wParam == 0) ScrollToCaret();
            Refresh();
            return 1;
        }
        case kEmReplaceSel: {
            // The copy keeps the new text valid while text_ changes, even if the view pointed into
            // it. Write protection is not asked for here, as it binds the user and not the
            // program.
            std::string text(*reinterpret_cast<const std::string_view*>(lParam));
            Change([&] { text_.Replace(text, false); });
            return 1;
        }
        case kEmLimitText:
            // Zero stands for the longest text. A text that is already longer is not shortened.
            limit_ = wParam == 0 ? kLongestText : static_cast<int>(std::min<WParam>(wParam, kLongestText));
            return 1;
        default: return DefWindowProc(window_, message, wParam, lParam);
    }
}

LResult EditProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmNcCreate) {
        // The object is attached with this message; while a window has none, its messages go to
        // DefWindowProc.
        SetWindowObject(window, std::make_shared<EditField>(window));
        return 1;
    }
    EditField* field = WindowObject<EditField>(window);
    return field == nullptr ? DefWindowProc(window, message, wParam, lParam)
                            : field->Answer(message, wParam, lParam);
}

}  // namespace

// kCsDblClks is needed to get kWmLButtonDblClk, on which selecting a word depends.
void RegisterEditClass() { RegisterClass({"edit", EditProc, kCsDblClks, 0, kCursorIBeam, -1}); }

}  // namespace platform
