// Static texts, icons and frames.
#include "platform/controls/control_paint.h"
#include "platform/controls/dialog_state.h"
#include "platform/drawing/art.h"
#include "platform/windows/cursors.h"

namespace platform {

namespace {

// Kept as the window's object from kWmNcCreate on. The icon stays null until kStmSetIcon brings
// one.
struct StaticText {
    std::shared_ptr<const Font> font;
    std::shared_ptr<const Surface> icon;
};

// Draws the text line by line from the top. Needs canvas.state.font, which PaintStatic sets
// beforehand.
void PaintStaticText(WindowId window, Canvas& canvas, const Rect& client, uint32_t style) {
    std::string text = GetWindowText(window);
    Label label;
    if ((style & kSsNoPrefix) != 0) {
        label.text = text;
    } else {
        label = ParseLabel(text);
    }
    const Font& font = *canvas.state.font;
    LabelLook look = IsWindowEnabled(window) ? LabelLook::kNormal : LabelLook::kGreyed;
    int y = client.top;
    for (TextLine line : BreakLines(font, label.text, client.width())) {
        Label part;
        part.text = label.text.substr(static_cast<size_t>(line.start), static_cast<size_t>(line.length));
        // The mark counts from the start of the whole text, so it has to be moved into the line
        // that holds it: mark 7 in a line that starts at 5 with length 6 becomes 2. Other lines
        // keep an unmarked Label.
        if (label.marked >= line.start && label.marked < line.start + line.length) {
            part.marked = label.marked - line.start;
        }
        int room = client.width() - WidthOfText(font, part.text);
        uint32_t alignment = style & 15;
        int indent = alignment == kSsCenter ? room / 2 : alignment == kSsRight ? room : 0;
        PaintLabel(canvas, {client.left + indent, y}, part, look);
        y += font.metrics().height;
        // Tested after painting, so a last line that fits only in part is still drawn. With height
        // 13, top 0 and bottom 30, lines go to 0, 13 and 26, and 39 stops the loop.
        if (y >= client.bottom) break;
    }
}

void PaintStatic(WindowId window, const StaticText& control) {
    PaintCanvas paint(window);
    uint32_t style = GetWindowStyle(window);
    Rect client = GetClientRect(window);
    paint.canvas.state.font = control.font;
    // Has to cover the whole client area, since kWmEraseBkgnd reports success without painting.
    paint.canvas.FillRect(client, BackgroundBehind(window));
    switch (style & 15) {
        case kSsIcon:
            if (control.icon != nullptr) DrawArt(paint.canvas, {0, 0}, *control.icon);
            break;
        case kSsBlackFrame: paint.canvas.FrameRect(client, kBlack); break;
        default: PaintStaticText(window, paint.canvas, client, style); break;
    }
}

LResult StaticProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmNcCreate) {
        SetWindowObject(window,
                        std::make_shared<StaticText>(StaticText{GetFont(StockFont::kSystem), nullptr}));
        return 1;
    }
    StaticText* control = WindowObject<StaticText>(window);
    // Without its object the control can't paint or hold a font, so such messages get the default
    // treatment.
    if (control == nullptr) return DefWindowProc(window, message, wParam, lParam);
    switch (message) {
        case kWmPaint: PaintStatic(window, *control); return 0;
        case kWmEraseBkgnd: return 1;
        case kWmNcHitTest: return -1;  // the mouse goes through to what lies below
        case kWmGetDlgCode: return kDlgcStatic;
        case kWmEnable: InvalidateRect(window, nullptr, false); return 0;
        case kWmSetText: {
            // The default procedure handles the new text first; the repaint then reads it through
            // GetWindowText.
            LResult result = DefWindowProc(window, message, wParam, lParam);
            InvalidateRect(window, nullptr, false);
            return result;
        }
        case kWmSetFont:
            // lParam is the address of a shared pointer. Copying it gives the control its own
            // share, so the sender's pointer may end after the call.
            control->font = *reinterpret_cast<const std::shared_ptr<const Font>*>(lParam);
            InvalidateRect(window, nullptr, false);
            return 0;
        case kWmGetFont: *reinterpret_cast<std::shared_ptr<const Font>*>(lParam) = control->font; return 1;
        case kStmSetIcon: {
            // An icon has its own size, whatever the template says.
            control->icon = LoadSystemIcon(static_cast<BoxIcon>(wParam));
            if (control->icon != nullptr) {
                // Only the size changes: kSwpNoMove makes the position 0, 0 meaningless.
                SetWindowPos(window, kInsertAtTop, {0, 0, control->icon->width(), control->icon->height()},
                             kSwpNoMove | kSwpNoZOrder | kSwpNoActivate);
            }
            InvalidateRect(window, nullptr, false);
            return 0;
        }
        default: return DefWindowProc(window, message, wParam, lParam);
    }
}

}  // namespace

void RegisterStaticClass() { RegisterClass({"static", StaticProc, 0, 0, kCursorArrow, -1}); }

}  // namespace platform
