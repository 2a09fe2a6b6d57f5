/*
 * Runs a child window that acts as a button and shows numbered symbols, alone or together with its
 * text. The window procedure attaches a BmpButton to the window at creation and finds it again for
 * later messages. Style bits choose the look (framed, bare or inert) and the way the mouse is
 * answered. A press may let the rest of the group up, and the parent hears of the click either at
 * the press or at the release. The pressed state changes in SetDown alone, which also repaints,
 * while Paint merely reads it.
 */
#include <utility>

#include "platform/controls/dialogs.h"
#include "platform/windows/cursors.h"
#include "platform/windows/windows.h"
#include "player/core/str.h"
#include "player/display/drawing/symbols.h"
#include "player/engine/buttons/button_looks.h"
#include "player/engine/buttons/button_windows.h"

namespace player {

using namespace platform;

namespace {

constexpr int kFirstSymbol = 800;

struct BmpButton {
    WindowId window = kNoWindow;
    int upPicture = 0;
    int downPicture = 0;
    bool isDown = false;
    Point pictureAt;  // in a frame

    // With several bits given, one that is set is enough.
    bool Has(uint32_t bits) const { return (GetWindowStyle(window) & bits) != 0; }
    int OwnPicture() const { return static_cast<int>(GetWindowStyle(window) & 0xFF); }
    int edge() const { return Has(kBmpThinEdges) ? 1 : 2; }
    // A bare button has its background erased first: drawn down, its symbol moves to (1, 1) and
    // leaves the first row and column unpainted. A framed one covers its whole area itself.
    void Invalidate() const { InvalidateRect(window, nullptr, Has(kBmpBare)); }
    void Notify() const {
        SendMessage(GetParent(window), kWmCommand, static_cast<WParam>(GetControlId(window)),
                    MakeLParam(window, kBnClicked));
    }
};

// With 0 in the low byte of the style the window stays as it is. A framed button keeps its size
// and centres the picture; a bare or inert one takes the size of its symbol, the bare one with
// room for its shadow: a 20 by 20 symbol and an edge of 2 give 22 by 22.
void Create(BmpButton& button) {
    button.upPicture = button.downPicture = button.OwnPicture();
    if (button.upPicture == 0) return;
    const Size size = GetSymbolSize(kFirstSymbol + button.upPicture);
    if (!button.Has(kBmpBare | kBmpInert)) {
        button.pictureAt = CentredIn(GetClientRect(button.window), size).origin();
        return;
    }
    const int shadow = button.Has(kBmpBare) ? button.edge() : 0;
    SetWindowPos(button.window, kInsertAtTop, {0, 0, size.width + shadow, size.height + shadow},
                 kSwpNoMove | kSwpNoZOrder | kSwpNoActivate);
}

// --- Painting ---

void EraseBackground(const BmpButton& button, Canvas& canvas) {
    // The symbol is drawn masked, so what the parent painted has to stay behind it.
    if (button.Has(kBmpInert)) return;
    const WindowClass* parent = FindClass(GetClassName(GetParent(button.window)));
    const int color = parent != nullptr && parent->background > 0 ? parent->background : kColorWindow;
    canvas.FillRect(GetClientRect(button.window), GetSysColor(color));
}

void PaintFramed(const BmpButton& button, Canvas& canvas, const Rect& client, int picture) {
    const Color shadow = GetSysColor(kColorBtnShadow);
    Rect face = DrawBevel(canvas, client, kBlack, kBlack);
    if (button.isDown) face = DrawBevel(canvas, face, shadow, kWhite);
    // The bevels go from the outside in, each handing back the rectangle it leaves. A pressed
    // button has had its single reversed bevel already, so this loop makes no turn for it.
    for (int i = 0; i < button.edge() && !button.isDown; ++i) face = DrawBevel(canvas, face, kWhite, shadow);
    canvas.FillRect(face, GetSysColor(kColorBtnFace));

    constexpr size_t kTextSize = 65;
    const Point sunk = button.isDown ? Point(1, 1) : Point();
    const std::string text = StrCopyBounded(GetWindowText(button.window), kTextSize);
    canvas.state.font = GetWindowFont(GetParent(button.window));
    canvas.state.textColor = GetSysColor(kColorBtnText);
    canvas.state.backMode = BackMode::kTransparent;
    const Rect line = CentredIn(client, canvas.TextExtent(text));
    // Below a picture the text rests on the frame: with a client height of 40, an edge of 2 and a
    // line of 13 its top is 40 - 1 - 2 - 13 = 24, and it ends at 37, where the bevels begin.
    const int top = picture != 0 ? client.bottom - 1 - button.edge() - line.height() : line.top;
    canvas.TextOut(Point(line.left, top) + sunk, text);
    if (picture != 0)
        BlitSymbolMasked(canvas, kFirstSymbol + picture, button.pictureAt + sunk, SymbolMode::kCopy);
}

void Paint(const BmpButton& button, Canvas& canvas) {
    const Rect client = GetClientRect(button.window);
    const int picture = button.isDown ? button.downPicture : button.upPicture;
    // An inert button without a picture falls through to the framed look, unless it is bare too.
    if (button.Has(kBmpInert) && picture != 0) {
        BlitSymbolMasked(canvas, kFirstSymbol + picture, {}, SymbolMode::kCopy);
    } else if (!button.Has(kBmpBare)) {
        PaintFramed(button, canvas, client, picture);
    } else if (button.isDown) {
        BlitSymbol(canvas, kFirstSymbol + picture, {1, 1}, SymbolMode::kCopy);
    } else {
        const int edge = button.edge();
        BlitSymbol(canvas, kFirstSymbol + picture, {}, SymbolMode::kCopy);
        // The shadow starts one edge in from the corner, so that the symbol seems raised. In a 22
        // by 22 window with an edge of 2 it fills (2, 20) to (22, 22) and (20, 2) to (22, 22).
        canvas.FillRect({edge, client.bottom - edge, client.right, client.bottom}, kBlack);
        canvas.FillRect({client.right - edge, edge, client.right, client.bottom}, kBlack);
    }
    if (button.Has(kWsBorder)) canvas.FrameRect(client, kBlack);
    if (IsWindowEnabled(button.window)) return;
    constexpr Rect kGreyedPart(0, 0, 128, 128);
    // A checkerboard: where the pattern is black its inverse turns the pixel white, and where it
    // is white the pixel stays. Half of the picture is thus washed out.
    canvas.state.brush = Brush::Pattern({0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55});
    canvas.state.textColor = kBlack;
    canvas.state.backColor = kWhite;
    canvas.PatBlt(kGreyedPart, kDstOrNotPattern);
}

// --- The mouse ---

void SetDown(BmpButton& button, bool down) {
    // Captured mouse moves come through here one after another, so an unchanged state must not
    // repaint.
    if (std::exchange(button.isDown, down) == down) return;
    button.Invalidate();
    UpdateWindow(button.window);
}

// A group reaches from one window with kWsGroup up to the next.
void LetGroupUp(WindowId window) {
    auto opensGroup = [](WindowId other) { return (GetWindowStyle(other) & kWsGroup) != 0; };
    WindowId other = window;
    while (!opensGroup(other) && GetSibling(other, Sibling::kPrevious) != kNoWindow)
        other = GetSibling(other, Sibling::kPrevious);
    // The test comes after the step, because the first window may open the group itself and would
    // end the loop at once. With siblings A, B, C and D, where A and D have kWsGroup, a press on C
    // lets up A and B and stops at D.
    do {
        if (other != window) SendMessage(other, kBmpSetCheck, 0, 0);
        other = GetSibling(other, Sibling::kNext);
    } while (other != kNoWindow && !opensGroup(other));
}

void Press(BmpButton& button) {
    const bool tracks = button.Has(kBmpGrouped) || !button.Has(kBmpStaysDown);
    if (button.Has(kBmpStaysDown | kBmpGrouped)) {
        LetGroupUp(button.window);
        // The report goes out before the state changes, and also when the button is down already.
        // A button without kBmpStaysDown leaves it to Release.
        if (!tracks) button.Notify();
        if (button.isDown) return;
    }
    if (tracks) SetCapture(button.window);
    SetDown(button, true);
}

void Release(BmpButton& button, bool inside) {
    // Has to be read before ReleaseCapture clears it; a release without the capture reports
    // nothing.
    const bool wasCaptured = GetCapture() == button.window;
    if (wasCaptured) ReleaseCapture();
    if (button.Has(kBmpStaysDown)) return;
    SetDown(button, false);
    if (inside && wasCaptured) button.Notify();
}

void TakeMouse(BmpButton& button, MessageNumber message, Point point) {
    if (button.Has(kBmpInert)) return;
    const bool inside = GetClientRect(button.window).Contains(point);
    if (message == kWmLButtonUp) return Release(button, inside);
    if (message != kWmMouseMove) return Press(button);
    // Dragging out of the window lets the button up and dragging back pushes it down again, so a
    // click can be called off by releasing outside.
    if (GetCapture() == button.window && !button.Has(kBmpStaysDown)) SetDown(button, inside);
}

// `which` picks the up picture, the down picture or both. kBmpOwnPictures also sets both, but
// ignores `picture` and goes back to the number in the window style.
void SetPicture(BmpButton& button, int picture, LParam which) {
    const bool isOwn = (which & kBmpOwnPictures) != 0, both = isOwn || which >= kBmpBothPictures;
    if (isOwn) picture = button.OwnPicture();
    if (both || which == kBmpUpPicture) button.upPicture = picture;
    if (both || which != kBmpUpPicture) button.downPicture = picture;
    button.Invalidate();
}

LResult BmpButtonProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmCreate)
        SetWindowObject(window, std::make_shared<BmpButton>(BmpButton{.window = window, .pictureAt = {}}));
    BmpButton* button = WindowObject<BmpButton>(window);
    // Messages that arrive before kWmCreate find no object yet and get the default treatment.
    if (button == nullptr) return DefWindowProc(window, message, wParam, lParam);
    switch (message) {
        case kWmCreate: Create(*button); return 0;
        case kWmEraseBkgnd: EraseBackground(*button, *reinterpret_cast<Canvas*>(wParam)); return 1;
        case kWmPaint: {
            PaintCanvas paint(window);
            Paint(*button, paint.canvas);
            return 0;
        }
        case kWmLButtonDown:
        // With kCsDblClks the second press of a quick pair arrives as a double click. It has to
        // count as a press, or quick clicking would lose every other one.
        case kWmLButtonDblClk:
        case kWmLButtonUp:
        case kWmMouseMove: TakeMouse(*button, message, PointOf(lParam)); return 0;
        // Paint greys a disabled button, so the change has to be made visible.
        case kWmEnable: button->Invalidate(); return 0;
        case kWmClose: DestroyWindow(window); return 0;
        case kBmpGetDown:
        case kBmpGetCheck: return button->isDown;
        case kBmpSetDown:
        case kBmpSetCheck: SetDown(*button, wParam != 0); return 0;
        case kBmpSetPicture: SetPicture(*button, static_cast<uint16_t>(wParam), lParam); return 0;
        default: return DefWindowProc(window, message, wParam, lParam);
    }
}

}  // namespace

bool RegisterBmpButtonClass() {
    // A class that is registered already counts as success, so this may be called again.
    return FindClass(kBmpButtonClass) != nullptr || RegisterClass({.name = std::string(kBmpButtonClass),
                                                                   .procedure = BmpButtonProc,
                                                                   .style = kCsDblClks,
                                                                   .cursor = kCursorArrow});
}

}  // namespace player
