// Edit fields: one line or several, selected by mouse and keys, with clipboard, limit, password and
// write protection.
#include "platform/windows/clipboard.h"
#include "platform/controls/control_edit_text.h"
#include "platform/controls/control_paint.h"
#include "platform/controls/control_scroll_bar.h"
#include "platform/windows/cursors.h"
#include "platform/controls/dialog_state.h"

namespace platform {

namespace {

constexpr int kLongestText = 32767;   // what fits into the 16 bits of kEmGetSel
constexpr int kMargin = 2;            // pixels between the sunken edge and the text
constexpr int kSelectTimer = 0x5B02;  // scrolls on while the mouse selects outside the field
constexpr uint32_t kSelectRepeat = 60;

class EditField {
 public:
    explicit EditField(WindowId window) : window_(window), font_(GetFont(StockFont::kSystem)) {
        uint32_t style = GetWindowStyle(window);
        hasEdge_ = (style & kEsPlain) == 0;
        SetWindowStyle(window, style & ~kWsBorder);
        std::string title;
        DefWindowProc(window, kWmGetText, 0, TextOut(title));
        text_.SetText(title);
        Layout();
    }

    LResult Answer(MessageNumber message, WParam wParam, LParam lParam);

 private:
    bool Has(uint32_t style) const { return (GetWindowStyle(window_) & style) != 0; }
    bool IsMultiLine() const { return Has(kEsMultiLine); }

    // --- Lines and places ---
    void Layout();
    std::string Shown() const;  // stars for a password
    std::string ShownPart(int from, int to) const;
    Rect TextArea() const;
    int LineHeight() const { return font_->metrics().height; }
    int VisibleLines() const { return std::max(1, TextArea().height() / LineHeight()); }
    int LineOf(int place) const;
    int LineEnd(int line) const {
        const TextLine& at = lines_[static_cast<size_t>(line)];
        return at.start + at.length;
    }
    int LineLeft(int line) const;  // in the client area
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
    void SetFirstLine(int line);
    void PlaceCaret() const;
    void Refresh();

    void Paint();
    void PaintLine(Canvas& canvas, int line, int y, Color textColor) const;
    bool KeyDown(WParam key);
    void Character(uint8_t character);
    void MouseDown(Point at, bool doubleClick);
    void MouseSelect(Point at);
    int DialogCode(WParam key) const;

    WindowId window_;
    std::shared_ptr<const Font> font_;
    EditText text_;
    std::vector<TextLine> lines_ = {{0, 0}};
    ScrollBar bar_{true};
    bool hasEdge_ = true;
    int limit_ = kLongestText;
    int firstLine_ = 0;
    int scrolled_ = 0;  // pixels to the left
    bool selecting_ = false;
};

// --- Lines and places ---

std::string EditField::Shown() const {
    return Has(kEsPassword) ? std::string(static_cast<size_t>(text_.size()), '*') : text_.text();
}

std::string EditField::ShownPart(int from, int to) const {
    return Shown().substr(static_cast<size_t>(from), static_cast<size_t>(to - from));
}

Rect EditField::TextArea() const {
    Rect area = GetClientRect(window_);
    if (hasEdge_) area = area.Inset(2, 2);
    if (Has(kWsVScroll))
        area.right = static_cast<int16_t>(area.right - GetSystemMetrics(Metric::kVScrollWidth));
    area = area.Inset(kMargin, hasEdge_ ? 1 : 0);
    // A single line stands in the middle.
    if (!IsMultiLine()) {
        int above = std::max(0, (area.height() - LineHeight()) / 2);
        area = Rect(area.left, area.top + above, area.right, area.bottom);
    }
    return area;
}

void EditField::Layout() {
    if (IsMultiLine()) {
        int width = Has(kEsAutoHScroll) ? 0 : std::max(1, TextArea().width());
        lines_ = BreakLines(*font_, Shown(), width);
    } else {
        lines_ = {{0, text_.size()}};
    }
    if (Has(kWsVScroll)) {
        Rect client = GetClientRect(window_);
        if (hasEdge_) client = client.Inset(2, 2);
        bar_.SetPlace({client.right - GetSystemMetrics(Metric::kVScrollWidth), client.top, client.right,
                       client.bottom});
        bar_.SetRange(0, std::max(0, static_cast<int>(lines_.size()) - VisibleLines()));
    }
    SetFirstLine(firstLine_);
}

int EditField::LineOf(int place) const {
    int line = static_cast<int>(lines_.size()) - 1;
    while (line > 0 && lines_[static_cast<size_t>(line)].start > place) --line;
    return line;
}

int EditField::LineLeft(int line) const {
    Rect area = TextArea();
    int room =
        area.width() - WidthOfText(*font_, ShownPart(lines_[static_cast<size_t>(line)].start, LineEnd(line)));
    uint32_t alignment = GetWindowStyle(window_) & 3;
    if (alignment == kEsLeft || room <= 0) return area.left - scrolled_;
    return area.left + (alignment == kEsCenter ? room / 2 : room);
}

Point EditField::PointOfPlace(int place) const {
    int line = LineOf(place);
    int start = lines_[static_cast<size_t>(line)].start;
    int x = LineLeft(line) + WidthOfText(*font_, ShownPart(start, std::min(place, LineEnd(line))));
    return {x, TextArea().top + (line - firstLine_) * LineHeight()};
}

int EditField::PlaceAt(Point client) const {
    int row = client.y - TextArea().top;
    int line = firstLine_ + (row < 0 ? -1 : row / LineHeight());
    line = std::clamp(line, 0, static_cast<int>(lines_.size()) - 1);
    int place = lines_[static_cast<size_t>(line)].start;
    int x = LineLeft(line);
    std::string shown = Shown();
    while (place < LineEnd(line)) {
        int advance = WidthOfText(*font_, std::string_view(shown).substr(static_cast<size_t>(place), 1));
        if (client.x < x + (advance + 1) / 2) break;
        x += advance;
        ++place;
    }
    return place;
}

bool EditField::FitsWithoutScrolling() const {
    if (!IsMultiLine()) return Has(kEsAutoHScroll) || WidthOfText(*font_, Shown()) <= TextArea().width();
    return Has(kEsAutoVScroll) || Has(kWsVScroll) || static_cast<int>(lines_.size()) <= VisibleLines();
}

// --- Changes ---

// Every change of the user's goes through here: the parent hears of it before and after it is drawn.
void EditField::Change(const std::function<void()>& change) {
    change();
    Layout();
    ScrollToCaret();
    NotifyParent(window_, kEnUpdate);
    if (!IsWindow(window_)) return;
    Refresh();
    NotifyParent(window_, kEnChange);
}

void EditField::Insert(std::string_view text, bool isTyping) {
    int room = std::max(0, limit_ - (text_.size() - (text_.end() - text_.start())));
    std::string_view fitting = text.substr(0, static_cast<size_t>(room));
    if (fitting.ends_with('\r')) fitting.remove_suffix(1);
    bool isCut = fitting.size() < text.size();
    if (isTyping && !isCut) {
        EditText before = text_;
        text_.Replace(fitting, true);
        Layout();
        isCut = !FitsWithoutScrolling() && text_.size() > before.size();
        text_ = before;
        Layout();
        if (isCut) fitting = {};
    }
    if (isCut) {
        MessageBeep(BoxIcon::kNone);
        NotifyParent(window_, kEnMaxText);
        if (!IsWindow(window_)) return;
    }
    if (!fitting.empty() || text.empty()) Change([&] { text_.Replace(fitting, isTyping); });
}

void EditField::Remove(int from, int to) {
    if (from == to || Has(kEsReadOnly)) return;
    text_.Select(from, to);
    Change([&] { text_.Replace({}, false); });
}

void EditField::SetText(std::string_view text) {
    text_.SetText(text);
    firstLine_ = 0;
    scrolled_ = 0;
    Layout();
    Refresh();
    if (IsMultiLine()) return;
    NotifyParent(window_, kEnUpdate);
    if (IsWindow(window_)) NotifyParent(window_, kEnChange);
}

void EditField::Copy() const {
    if (text_.HasSelection() && !Has(kEsPassword)) SetClipboardText(text_.Selected());
}

void EditField::Paste() {
    if (Has(kEsReadOnly)) return;
    std::string text = GetClipboardText().value_or(std::string());
    if (!IsMultiLine()) text.resize(std::min(text.find_first_of("\r\n"), text.size()));
    if (!text.empty()) Insert(text, false);
}

// --- What follows a change ---

void EditField::SetFirstLine(int line) {
    firstLine_ = std::clamp(line, 0, std::max(0, static_cast<int>(lines_.size()) - VisibleLines()));
    bar_.SetPosition(firstLine_);
}

void EditField::ScrollToCaret() {
    int line = LineOf(text_.caret());
    if (line < firstLine_) SetFirstLine(line);
    if (line >= firstLine_ + VisibleLines()) SetFirstLine(line - VisibleLines() + 1);

    Rect area = TextArea();
    int width = WidthOfText(*font_, ShownPart(lines_[static_cast<size_t>(line)].start, LineEnd(line)));
    if (!Has(kEsAutoHScroll) || width < area.width()) {
        scrolled_ = 0;
        return;
    }
    // A quarter of the field comes into view at once, so that the text does not jerk at each key.
    int x = PointOfPlace(text_.caret()).x;
    if (x < area.left) scrolled_ = std::max(0, scrolled_ - (area.left - x) - area.width() / 4);
    if (x >= area.right) scrolled_ += x - area.right + area.width() / 4;
    scrolled_ = std::min(scrolled_, width - area.width() + 1 + (area.width() / 4));
}

void EditField::PlaceCaret() const {
    if (GetFocus() != window_) return;
    Point at = PointOfPlace(text_.caret());
    Rect area = TextArea();
    bool isVisible = at.x >= area.left - 1 && at.x <= area.right && at.y >= area.top && at.y < area.bottom;
    SetCaretPos(isVisible ? at : Point(-100, -100));
}

void EditField::Refresh() {
    InvalidateRect(window_, nullptr, false);
    PlaceCaret();
}

// --- Looks ---

void EditField::PaintLine(Canvas& canvas, int line, int y, Color textColor) const {
    int start = lines_[static_cast<size_t>(line)].start;
    int end = LineEnd(line);
    int x = LineLeft(line);
    bool showsSelection = GetFocus() == window_;
    int selectedFrom = showsSelection ? std::clamp(text_.start(), start, end) : end;
    int selectedTo = showsSelection ? std::clamp(text_.end(), start, end) : end;

    auto paintPart = [&](int from, int to, bool selected) {
        std::string part = ShownPart(from, to);
        int width = WidthOfText(*font_, part);
        if (selected) canvas.FillRect({x, y, x + width, y + LineHeight()}, GetSysColor(kColorHighlight));
        canvas.state.textColor = selected ? GetSysColor(kColorHighlightText) : textColor;
        PaintText(canvas, {x, y}, part);
        x += width;
    };
    paintPart(start, selectedFrom, false);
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
    if (Has(kWsVScroll)) bar_.Paint(canvas, enabled);

    Rect area = TextArea();
    canvas.IntersectClip({area.left - 1, inner.top, area.right + 1, inner.bottom});
    Color color = GetSysColor(enabled ? kColorWindowText : kColorGrayText);
    int last = std::min(static_cast<int>(lines_.size()), firstLine_ + VisibleLines());
    for (int line = firstLine_; line < last; ++line) {
        PaintLine(canvas, line, area.top + (line - firstLine_) * LineHeight(), color);
    }
}

// --- Keys and mouse ---

int EditField::DialogCode(WParam key) const {
    int code = kDlgcHasSetSel | kDlgcWantChars | kDlgcWantArrows;
    bool breaksLine =
        key == kVkReturn && IsMultiLine() && (Has(kEsWantReturn) || GetKeyState(kVkControl) < 0);
    return breaksLine ? code | kDlgcWantAllKeys : code;
}

bool EditField::KeyDown(WParam key) {
    bool shift = GetKeyState(kVkShift) < 0;
    bool control = GetKeyState(kVkControl) < 0;
    int caret = text_.caret();
    int line = LineOf(caret);
    auto move = [&](int to) {
        text_.MoveCaret(to, shift);
        ScrollToCaret();
        Refresh();
        return true;
    };
    auto moveLines = [&](int lines) {
        if (!IsMultiLine()) return move(lines < 0 ? text_.Previous(caret) : text_.Next(caret));
        int to = std::clamp(line + lines, 0, static_cast<int>(lines_.size()) - 1);
        Point at = PointOfPlace(caret);
        return to == line ? true : move(PlaceAt({at.x, at.y + (to - line) * LineHeight()}));
    };
    switch (key) {
        case kVkLeft: return move(control ? text_.PreviousWord(caret) : text_.Previous(caret));
        case kVkRight: return move(control ? text_.NextWord(caret) : text_.Next(caret));
        case kVkUp: return moveLines(-1);
        case kVkDown: return moveLines(1);
        case kVkPrior: return IsMultiLine() ? moveLines(-VisibleLines()) : false;
        case kVkNext: return IsMultiLine() ? moveLines(VisibleLines()) : false;
        case kVkHome: return move(control ? 0 : lines_[static_cast<size_t>(line)].start);
        case kVkEnd: return move(control ? text_.size() : LineEnd(line));
        case kVkInsert:
            if (control) Copy();
            if (shift) Paste();
            return true;
        case kVkDelete:
            if (shift)
                SendMessage(window_, kWmCut, 0, 0);
            else if (text_.HasSelection())
                Remove(text_.start(), text_.end());
            else
                Remove(caret, control ? LineEnd(line) : text_.Next(caret));
            return true;
        default: return false;
    }
}

void EditField::Character(uint8_t character) {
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
    if (Has(kEsReadOnly)) return;
    if (character == '\r' || character == '\n') {
        if (IsMultiLine()) Insert("\r\n", true);
    } else if (character >= ' ') {
        char typed = static_cast<char>(character);
        Insert(std::string_view(&typed, 1), true);
    }
}

void EditField::MouseDown(Point at, bool doubleClick) {
    if (GetFocus() != window_) SetFocus(window_);
    int place = PlaceAt(at);
    if (doubleClick) {
        int from = text_.PreviousWord(std::min(place + 1, text_.size()));
        text_.Select(from, text_.NextWord(from));
    } else {
        text_.MoveCaret(place, GetKeyState(kVkShift) < 0);
        selecting_ = true;
        SetCapture(window_);
        SetTimer(window_, kSelectTimer, kSelectRepeat);
    }
    ScrollToCaret();
    Refresh();
}

void EditField::MouseSelect(Point at) {
    int place = PlaceAt(at);
    // Above and below the field the selection grows line by line.
    Rect area = TextArea();
    if (IsMultiLine() && at.y < area.top && firstLine_ > 0)
        place = lines_[static_cast<size_t>(firstLine_ - 1)].start;
    if (place == text_.caret()) return;
    text_.MoveCaret(place, true);
    ScrollToCaret();
    Refresh();
}

LResult EditField::Answer(MessageNumber message, WParam wParam, LParam lParam) {
    if (Has(kWsVScroll)) {
        auto scroll = [&](int request, int position) {
            int page = std::max(1, VisibleLines() - 1);
            switch (request) {
                case kSbLineUp: SetFirstLine(firstLine_ - 1); break;
                case kSbLineDown: SetFirstLine(firstLine_ + 1); break;
                case kSbPageUp: SetFirstLine(firstLine_ - page); break;
                case kSbPageDown: SetFirstLine(firstLine_ + page); break;
                case kSbThumbTrack: SetFirstLine(position); break;
                default: return;
            }
            Refresh();
        };
        if (bar_.TakeMessage(window_, message, wParam, lParam, scroll)) return 0;
    }
    switch (message) {
        case kWmPaint: Paint(); return 0;
        case kWmEraseBkgnd: return 1;
        case kWmGetDlgCode: return DialogCode(wParam);
        case kWmSize:
            Layout();
            Refresh();
            return 0;
        case kWmSetFocus:
            CreateCaret(window_, 1, LineHeight());
            Refresh();
            ShowCaret(window_);
            NotifyParent(window_, kEnSetFocus);
            return 0;
        case kWmKillFocus:
            DestroyCaret();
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
        case kWmSetText: SetText(*reinterpret_cast<const std::string_view*>(lParam)); return 1;
        case kWmGetText: *reinterpret_cast<std::string*>(lParam) = text_.text(); return text_.size();
        case kWmGetTextLength: return text_.size();
        case kWmSetFont:
            font_ = *reinterpret_cast<const std::shared_ptr<const Font>*>(lParam);
            Layout();
            Refresh();
            return 0;
        case kWmGetFont: *reinterpret_cast<std::shared_ptr<const Font>*>(lParam) = font_; return 1;
        case kWmCut:
            if (Has(kEsReadOnly | kEsPassword)) return 0;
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
            text_.Select(start < 0 ? text_.caret() : start, start < 0 ? text_.caret()
                                                            : end < 0 ? text_.size()
                                                                      : end);
            if (wParam == 0) ScrollToCaret();
            Refresh();
            return 1;
        }
        case kEmReplaceSel: {
            std::string text(*reinterpret_cast<const std::string_view*>(lParam));
            Change([&] { text_.Replace(text, false); });
            return 1;
        }
        case kEmLimitText:
            limit_ = wParam == 0 ? kLongestText : static_cast<int>(std::min<WParam>(wParam, kLongestText));
            return 1;
        default: return DefWindowProc(window_, message, wParam, lParam);
    }
}

LResult EditProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmNcCreate) {
        SetWindowObject(window, std::make_shared<EditField>(window));
        return 1;
    }
    EditField* field = WindowObject<EditField>(window);
    return field == nullptr ? DefWindowProc(window, message, wParam, lParam)
                            : field->Answer(message, wParam, lParam);
}

}  // namespace

void RegisterEditClass() { RegisterClass({"edit", EditProc, kCsDblClks, 0, kCursorIBeam, -1}); }

}  // namespace platform
