// Window frames in the classic look: border, caption with its boxes, menu bar; what a point on them means,
// and what a press on them does.
//
//   +----------------------------------+  border: 1 pixel; 4 for dialogs and sizing
//   |[-]          Title          [v][^]|  caption: 18 rows and a line below
//   | File  Edit                       |  menu bar: 18 rows and a line below
//   |                                  |
#include "platform/windows/frames.h"

#include <algorithm>
#include <memory>

#include "platform/drawing/art.h"
#include "platform/windows/menu_frame.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

constexpr int kBoxSize = 18;
constexpr int kCornerReach = 22;  // how far a sizing frame's corners reach along its edges

// Rows the caption takes inside the border, with the line below it included.
int CaptionRows() { return GetSystemMetrics(Metric::kCaptionHeight) - 1; }

// Everything inside the border, in the coordinates of the given frame rectangle.
Rect Inside(const Window& window, const Rect& frame) {
    int border = FrameWidth(window.style);
    return frame.Inset(border, border);
}

// A rectangle that stays empty means that the window has no such box; painting skips it and no
// point hits it.
struct CaptionBoxes {
    Rect strip;  // the caption without its lower line
    Rect system;
    Rect minimize;
    Rect maximize;
};

// The one layout for both painting and hit testing, so that a press lands on the box that is seen.
// The result is in the coordinates of `frame`: from (0, 0) for painting, on the screen for hit
// tests.
CaptionBoxes LayOutCaption(const Window& window, const Rect& frame) {
    CaptionBoxes boxes;
    if (!HasCaption(window.style) || window.IsMinimized()) return boxes;
    Rect inside = Inside(window, frame);
    boxes.strip = Rect(inside.left, inside.top, inside.right, inside.top + CaptionRows() - 1);
    int left = boxes.strip.left;
    int right = boxes.strip.right;
    if ((window.style & kWsSysMenu) != 0) {
        boxes.system = Rect(left, boxes.strip.top, left + kBoxSize, boxes.strip.bottom);
    }
    if ((window.style & kWsMaximizeBox) != 0) {
        boxes.maximize = Rect(right - kBoxSize, boxes.strip.top, right, boxes.strip.bottom);
        // One more pixel is left for the line that DrawCaptionButton puts at the box's left. With
        // `right` at 200 the maximize box covers 182 to 199, its line is at 181, and the minimize
        // box covers 163 to 180.
        right -= kBoxSize + 1;
    }
    if ((window.style & kWsMinimizeBox) != 0) {
        boxes.minimize = Rect(right - kBoxSize, boxes.strip.top, right, boxes.strip.bottom);
    }
    return boxes;
}

Rect BarOf(const Window& window, const Rect& frame) {
    // Child windows have no menu bar, nor has a minimized window. Callers take the empty rectangle
    // as "no bar".
    if (window.parent != nullptr || window.IsMinimized()) return {};
    Rect inside = Inside(window, frame);
    int top = inside.top + (HasCaption(window.style) ? CaptionRows() : 0);
    int height = MenuBarHeight(window.id, inside.width());
    return height == 0 ? Rect() : Rect(inside.left, top, inside.right, top + height);
}

// Four rows, 1, 3, 5 and 7 pixels wide, counted from the tip. In a box from (0, 0) to (18, 18) the
// arrow up has its tip in row 7 and its base in row 10; the arrow down has them in rows 11 and 8.
void DrawArrow(Canvas& canvas, const Rect& box, bool up) {
    int x = (box.left + box.right - 1) / 2;
    int y = (box.top + box.bottom) / 2 + (up ? -2 : 2);
    for (int row = 0; row < 4; ++row) {
        int at = up ? y + row : y - row;
        canvas.FillRect(Rect(x - row, at, x + row + 1, at + 1), GetSysColor(kColorBtnText));
    }
}

void DrawCaptionButton(Canvas& canvas, const Rect& box, bool pressed) {
    DrawRaisedBox(canvas, box, pressed);
    // This line lies outside `box`, in the pixel that LayOutCaption leaves free.
    canvas.FillRect(Rect(box.left - 1, box.top, box.left, box.bottom), GetSysColor(kColorWindowFrame));
}

void DrawCaption(Canvas& canvas, const Window& window, const Rect& frame, bool active) {
    CaptionBoxes boxes = LayOutCaption(window, frame);
    const Rect& strip = boxes.strip;
    canvas.FillRect(strip, GetSysColor(active ? kColorActiveCaption : kColorInactiveCaption));
    // `bottom` is exclusive, so this is the row just below the strip, the last of CaptionRows().
    canvas.FillRect(Rect(strip.left, strip.bottom, strip.right, strip.bottom + 1),
                    GetSysColor(kColorWindowFrame));
    int left = strip.left;
    int right = strip.right;
    if (!boxes.system.empty()) {
        DrawSystemBox(canvas, boxes.system);
        // DrawSystemBox draws its line at `right` itself, so the title's space starts one pixel
        // further.
        left = boxes.system.right + 1;
    }
    if (!boxes.maximize.empty()) {
        DrawCaptionButton(canvas, boxes.maximize, false);
        DrawArrow(canvas, boxes.maximize, true);
        // A maximized window shows arrows both ways. Two rows lower, the second one's base falls
        // on the first one's base, and together they make a diamond.
        if ((window.style & kWsMaximize) != 0) DrawArrow(canvas, boxes.maximize.Offset(0, 2), false);
        right = boxes.maximize.left - 1;
    }
    if (!boxes.minimize.empty()) {
        DrawCaptionButton(canvas, boxes.minimize, false);
        DrawArrow(canvas, boxes.minimize, false);
        right = boxes.minimize.left - 1;
    }
    // The title is centred between the boxes that are there, not in the whole caption.
    DrawTitle(canvas, Rect(left, strip.top, right, strip.bottom), window.text,
              GetSysColor(active ? kColorCaptionText : kColorInactiveCaptionText));
}

void DrawBorder(Canvas& canvas, const Window& window, const Rect& frame, bool active) {
    int border = FrameWidth(window.style);
    if (border == 0) return;
    canvas.FrameRect(frame, GetSysColor(kColorWindowFrame));
    if (border == 1) return;
    bool sizing = (window.style & kWsThickFrame) != 0;
    Color color = GetSysColor(active ? kColorActiveBorder : kColorInactiveBorder);
    // A dialog's border takes the caption's colour, so that the two look like one piece.
    if (!sizing && HasCaption(window.style)) {
        color = GetSysColor(active ? kColorActiveCaption : kColorInactiveCaption);
    }
    // The outermost and innermost rings are lines, and colour fills those between: with a border
    // of 4, rings 1 and 2.
    for (int i = 1; i < border - 1; ++i) canvas.FrameRect(frame.Inset(i, i), color);
    canvas.FrameRect(frame.Inset(border - 1, border - 1), GetSysColor(kColorWindowFrame));
    if (!sizing) return;
    // The marks that set the corners of a sizing frame apart.
    for (int x : {frame.left + kCornerReach, frame.right - kCornerReach - 1}) {
        // The marks run across the border just outside the corners that HitTestFrame knows: it
        // counts x below left + 22 as near the left, and the mark is at left + 22.
        canvas.FillRect(Rect(x, frame.top, x + 1, frame.top + border), GetSysColor(kColorWindowFrame));
        canvas.FillRect(Rect(x, frame.bottom - border, x + 1, frame.bottom), GetSysColor(kColorWindowFrame));
    }
    for (int y : {frame.top + kCornerReach, frame.bottom - kCornerReach - 1}) {
        canvas.FillRect(Rect(frame.left, y, frame.left + border, y + 1), GetSysColor(kColorWindowFrame));
        canvas.FillRect(Rect(frame.right - border, y, frame.right, y + 1), GetSysColor(kColorWindowFrame));
    }
}

void DrawMinimized(Canvas& canvas, const Window& window, const Rect& frame, bool active) {
    canvas.FillRect(frame, GetSysColor(kColorBackground));
    int iconSize = GetSystemMetrics(Metric::kIconWidth);
    // The icon is centred at the top of the frame; the title gets everything from 2 rows below it.
    Point corner(frame.left + (frame.width() - iconSize) / 2, frame.top);
    std::optional<Art> icon = LoadArt("icons/" + std::to_string(window.windowClass->icon) + ".txt");
    if (icon) {
        DrawArt(canvas, corner, icon->picture);
    } else {
        // Without art for the class's icon, a little window is drawn instead: white with a black
        // edge and a coloured strip at its top.
        Rect picture(corner.x + 2, corner.y + 4, corner.x + iconSize - 2, corner.y + iconSize - 4);
        canvas.FillRect(picture, kWhite);
        canvas.FrameRect(picture, kBlack);
        canvas.FillRect(Rect(picture.left, picture.top, picture.right, picture.top + 6),
                        GetSysColor(kColorActiveCaption));
    }
    Rect title(frame.left, frame.top + iconSize + 2, frame.right, frame.bottom);
    // An inactive title keeps the background filled in above, hence the other text colour.
    if (active) canvas.FillRect(title, GetSysColor(kColorActiveCaption));
    DrawTitle(canvas, title, window.text, GetSysColor(active ? kColorCaptionText : kColorWindowText));
}

}  // namespace

// The order decides when styles are combined: a sizing frame wins over a dialog frame, and that
// over a plain border.
int FrameWidth(uint32_t style) {
    if ((style & kWsThickFrame) != 0) return GetSystemMetrics(Metric::kFrameWidth);
    // In Windows the low style bits belong to the window's class, so on a child the same bit can
    // mean something else.
    bool modal = (style & kWsChild) == 0 && (style & kDsModalFrame) != 0;
    // kWsCaption is made of kWsBorder and kWsDlgFrame. This matches the dialog frame without the
    // border bit; a full caption goes on to the line below.
    if (modal || (style & kWsCaption) == kWsDlgFrame) return GetSystemMetrics(Metric::kDlgFrameWidth);
    return (style & kWsBorder) != 0 ? GetSystemMetrics(Metric::kBorderWidth) : 0;
}

// Both bits must be set; a test for non-zero would take a mere border for a caption.
bool HasCaption(uint32_t style) { return (style & kWsCaption) == kWsCaption; }

void DrawRaisedBox(Canvas& canvas, const Rect& box, bool pressed) {
    canvas.FillRect(box, GetSysColor(kColorBtnFace));
    Color light = GetSysColor(pressed ? kColorBtnShadow : kColorBtnHighlight);
    Color dark = GetSysColor(pressed ? kColorBtnHighlight : kColorBtnShadow);
    canvas.FillRect(Rect(box.left, box.bottom - 1, box.right, box.bottom), dark);
    canvas.FillRect(Rect(box.right - 1, box.top, box.right, box.bottom), dark);
    // The light edges stop one pixel short, which leaves the top right and bottom left corners to
    // the dark ones.
    canvas.FillRect(Rect(box.left, box.top, box.right - 1, box.top + 1), light);
    canvas.FillRect(Rect(box.left, box.top, box.left + 1, box.bottom - 1), light);
}

void DrawSystemBox(Canvas& canvas, const Rect& box) {
    canvas.FillRect(box, GetSysColor(kColorBtnFace));
    Rect bar(box.left + 3, box.top + 7, box.right - 4, box.top + 10);
    // The shadow comes first, so that the bar covers all of it but a rim at the right and below.
    canvas.FillRect(bar.Offset(1, 1), GetSysColor(kColorBtnShadow));
    canvas.FillRect(bar, kWhite);
    canvas.FrameRect(bar, kBlack);
    canvas.FillRect(Rect(box.right, box.top, box.right + 1, box.bottom), GetSysColor(kColorWindowFrame));
}

void DrawTitle(Canvas& canvas, const Rect& strip, std::string_view text, Color color) {
    // Font, colour and background mode stay set on the canvas afterwards.
    canvas.state.font = GetFont(StockFont::kSystem);
    canvas.state.textColor = color;
    canvas.state.backMode = BackMode::kTransparent;
    Size size = canvas.TextExtent(text);
    // A title that is too long starts 2 pixels from the left, so it loses its end and not its
    // beginning. In a strip from 20 to 120, a text 140 wide would be centred at 0; it starts at
    // 22.
    int x = std::max(strip.left + 2, strip.left + (strip.width() - size.width) / 2);
    canvas.TextOut(Point(x, strip.top + (strip.height() - size.height) / 2), text, strip, false);
}

void PaintFrame(Window& window) {
    Canvas canvas = WholeWindowCanvas(window.id);
    // The canvas covers the whole window with its own origin, so the frame is moved from its place
    // on the screen to (0, 0).
    Rect frame(0, 0, window.frame.width(), window.frame.height());
    bool active = window.showsActive;
    if (window.IsMinimized()) {
        DrawMinimized(canvas, window, frame, active);
        return;
    }
    DrawBorder(canvas, window, frame, active);
    if (HasCaption(window.style)) DrawCaption(canvas, window, frame, active);
    Rect bar = BarOf(window, frame);
    if (!bar.empty()) PaintMenuBar(window.id, canvas, bar);
}

void CalculateFrame(const Window& window, Rect& rect) {
    Rect inside = Inside(window, rect);
    // Must agree with LayOutCaption and BarOf about the rows taken, or the client area would
    // overlap the caption or menu bar, or leave a gap below them.
    int top = inside.top + (HasCaption(window.style) ? CaptionRows() : 0);
    if (window.parent == nullptr) top += MenuBarHeight(window.id, inside.width());
    rect = Rect(inside.left, top, inside.right, inside.bottom);
}

// On the screen, since it is laid out from the window's frame. Empty when the window is gone or
// has no such box.
Rect SystemBoxRect(WindowId id) {
    const Window* window = FindWindowNumber(id);
    return window != nullptr ? LayOutCaption(*window, window->frame).system : Rect();
}

Rect MenuBarRect(WindowId id) {
    const Window* window = FindWindowNumber(id);
    return window != nullptr ? BarOf(*window, window->frame) : Rect();
}

// The order matters: the strip contains the boxes, so they are asked first, and the sizing borders
// come last, when everything inside them is ruled out.
int HitTestFrame(const Window& window, Point screen) {
    const Rect& frame = window.frame;
    if (!frame.Contains(screen)) return kHtNowhere;
    if (window.IsMinimized()) return kHtCaption;
    if (window.client.Contains(screen)) return kHtClient;
    CaptionBoxes boxes = LayOutCaption(window, frame);
    if (boxes.system.Contains(screen)) return kHtSysMenu;
    if (boxes.minimize.Contains(screen)) return kHtMinimize;
    if (boxes.maximize.Contains(screen)) return kHtMaximize;
    if (boxes.strip.Contains(screen)) return kHtCaption;
    if (BarOf(window, frame).Contains(screen)) return kHtMenu;
    // A maximized window keeps its thick frame but offers no sizing there.
    if ((window.style & kWsThickFrame) == 0 || (window.style & kWsMaximize) != 0) return kHtBorder;

    int border = FrameWidth(window.style);
    bool nearLeft = screen.x < frame.left + kCornerReach;
    bool nearRight = screen.x >= frame.right - kCornerReach;
    bool nearTop = screen.y < frame.top + kCornerReach;
    bool nearBottom = screen.y >= frame.bottom - kCornerReach;
    // Corners go before edges, since they reach far beyond the border's width: on the top edge, 15
    // pixels from the left, the answer is kHtTopLeft and not kHtTop.
    if (nearTop && nearLeft) return kHtTopLeft;
    if (nearTop && nearRight) return kHtTopRight;
    if (nearBottom && nearLeft) return kHtBottomLeft;
    if (nearBottom && nearRight) return kHtBottomRight;
    if (screen.y < frame.top + border) return kHtTop;
    if (screen.y >= frame.bottom - border) return kHtBottom;
    if (screen.x < frame.left + border) return kHtLeft;
    if (screen.x >= frame.right - border) return kHtRight;
    // Inside the border and yet on no part, such as the middle of the line below the caption.
    return kHtBorder;
}

// Repaints one box straight on the window, without the rest of the frame. Any `hit` but
// kHtMinimize picks the maximize box.
void ShowBoxPressed(const Window& window, int hit, bool pressed) {
    Canvas canvas = WholeWindowCanvas(window.id);
    CaptionBoxes boxes = LayOutCaption(window, Rect(0, 0, window.frame.width(), window.frame.height()));
    const Rect& box = hit == kHtMinimize ? boxes.minimize : boxes.maximize;
    DrawCaptionButton(canvas, box, pressed);
    // The arrow moves right and down by a pixel with the press, while the box itself stays and
    // just swaps its light and dark edges.
    Rect arrow = pressed ? box.Offset(1, 1) : box;
    DrawArrow(canvas, arrow, hit == kHtMaximize);
    if (hit == kHtMaximize && (window.style & kWsMaximize) != 0) DrawArrow(canvas, arrow.Offset(0, 2), false);
}

}  // namespace platform
