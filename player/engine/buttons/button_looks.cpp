/*
 * Draws the graphic of a button without its label. RenderButton finds the style in a table, places
 * the box and hands it to one method of a Painter made for that single drawing. The painter takes
 * its colours and its pressed, disabled and checked flags once, when it is made, and the methods
 * only read them. Apart from the Macintosh push button, the shapes are filled rectangles laid over
 * each other, so the order of the fills decides which pixels stay visible.
 */
#include "player/engine/buttons/button_looks.h"

#include "platform/windows/screen_palette.h"
#include "platform/windows/windows.h"
#include "player/engine/walk/kernel.h"

namespace player {

namespace {

using platform::kBlack;
using platform::kWhite;

// Small round things are runs of pixels, measured from the corner of their box.
constexpr Rect Row(int y, int from, int to) { return {from, y, to, y + 1}; }
// As in Row, the end is left out: Column(0, 4, 8) covers the four pixels with y from 4 to 7.
constexpr Rect Column(int x, int from, int to) { return {x, from, x + 1, to}; }

class Painter {
 public:
    Painter(Canvas& canvas, const ButtonLook& look) : canvas_(canvas), look_(look) {}

    void Win31Push(Rect rect);
    void Win31Check(Rect box);
    void Win31Radio(Rect box);
    void WindowsPush(Rect rect);
    void WindowsCheck(Rect box);
    void WindowsRadio(Rect box);
    void MacPush(Rect rect);
    void MacCheck(Rect box);
    void MacRadio(Rect box);

 private:
    void Fill(const Rect& box, Color color, std::initializer_list<Rect> parts);
    Rect SunkenBox(const Rect& box);
    void Cross(const Rect& rect, Color color);
    void Disc(const Rect& rect, Color color);
    Color Inside() const { return pressed_ || disabled_ ? colors_.face : colors_.window; }
    Color Mark() const { return disabled_ ? colors_.shadow : colors_.windowText; }
    Color MacInk() const { return disabled_ ? kDimmedGrey : kBlack; }

    Canvas& canvas_;
    // The flags below are worked out from this reference, so it has to stay declared before them:
    // members are initialized in the order of their declaration.
    const ButtonLook& look_;
    ButtonColors colors_ = GetButtonColors();
    bool pressed_ = IsDown(look_.state);
    bool disabled_ = IsDisabled(look_.state);
    bool checked_ = IsChecked(look_.state);
};

void Painter::Fill(const Rect& box, Color color, std::initializer_list<Rect> parts) {
    for (const Rect& part : parts) canvas_.FillRect(part.Offset(box.left, box.top), color);
}

// Each bevel takes one pixel off every side, so a box of 13 leaves an inside of 9 for the mark.
Rect Painter::SunkenBox(const Rect& box) {
    Rect inside = DrawBevel(canvas_, box, colors_.shadow, colors_.highlight);
    inside = DrawBevel(canvas_, inside, colors_.frame, colors_.face);
    canvas_.FillRect(inside, Inside());
    return inside;
}

// --- The older look ---

void Painter::Win31Push(Rect rect) {
    // With a corner of 1 the top and bottom rows stop a pixel short at both ends, and since the
    // columns start at 1 too, the four corner pixels keep what the canvas had there. With 0 the
    // rows fill them.
    const int width = rect.width(), height = rect.height(), corner = look_.isSlim ? 0 : 1;
    Fill(rect, colors_.frame,
         {Row(0, corner, width - corner), Row(height - 1, corner, width - corner), Column(0, 1, height - 1),
          Column(width - 1, 1, height - 1)});
    rect = rect.Inset(1, 1);
    if (look_.isDefault) rect = DrawBevel(canvas_, rect, colors_.frame, colors_.frame);
    if (pressed_) {
        // Only the first row and column of this shadow stay visible, because the face then covers
        // all that lies below and to the right of them.
        canvas_.FillRect(rect, colors_.shadow);
        canvas_.FillRect({rect.left + 1, rect.top + 1, rect.right, rect.bottom}, colors_.face);
        return;
    }
    rect = DrawBevel(canvas_, rect, colors_.highlight, colors_.shadow);
    if (!look_.isSlim) rect = DrawBevel(canvas_, rect, colors_.highlight, colors_.shadow);
    canvas_.FillRect(rect, colors_.face);
}

void Painter::Cross(const Rect& rect, Color color) {
    // Two diagonals of squares, 2 by 2 pixels each. The last ones, at i = 5, end at 7, so the
    // cross takes up 7 by 7 pixels.
    for (int i = 0; i < 6; ++i) Fill(rect, color, {{i, i, i + 2, i + 2}, {i, 5 - i, i + 2, 7 - i}});
}

void Painter::Win31Check(Rect box) {
    // The inside of 9 less this inset gives the 7 that the cross needs. The pixel left around it
    // is room for the highlight of a disabled mark, which lies one to the right and one down and
    // must be drawn before the mark.
    Rect mark = SunkenBox(box).Inset(1, 1);
    if (!checked_) return;
    if (disabled_) Cross(mark.Offset(1, 1), colors_.highlight);
    Cross(mark, Mark());
}

void Painter::Win31Radio(Rect box) {
    // These arcs overlap and each later fill cuts back the earlier ones, so they can't change
    // places. The coordinates run from 0 to 12 and suit only a box of 13.
    Fill(box, colors_.shadow,
         {Column(0, 4, 8), Column(1, 2, 10), Column(2, 1, 11), Column(9, 1, 11), Column(10, 2, 10),
          Column(11, 4, 9), Row(0, 4, 8), Row(2, 1, 11), Row(10, 2, 10), Row(11, 4, 9)});
    Fill(box, colors_.frame, {Row(9, 2, 3), Column(1, 3, 9), Row(2, 2, 3), Row(1, 3, 9), Row(2, 9, 10)});
    Fill(box, colors_.highlight, {Row(12, 4, 9), Row(11, 9, 11), Column(11, 9, 11), Column(12, 4, 9)});
    // These two pixels lie outside the three rectangles of the inside and would otherwise keep the
    // shadow colour.
    if (!checked_ && (pressed_ || disabled_)) Fill(box, colors_.face, {Row(2, 3, 4), Row(3, 2, 3)});
    Fill(box, Inside(), {{2, 4, 11, 9}, {3, 3, 10, 10}, {4, 2, 9, 11}});
    if (!checked_) return;
    if (disabled_)
        Fill(box, colors_.highlight, {Row(10, 5, 9), Row(9, 8, 10), Row(8, 9, 11), Column(10, 6, 9)});
    // The square of 5 drawn next covers the middle of this plus sign of 7, which leaves a rim
    // three pixels long on each side. On a disabled button both have the shadow colour, and the
    // dot is plain.
    Fill(box, colors_.shadow, {{3, 5, 10, 8}, {5, 3, 8, 10}});
    Fill(box, Mark(), {{4, 4, 9, 9}});
}

// --- The three-dimensional look ---

void Painter::WindowsPush(Rect rect) {
    if (look_.isDefault) rect = DrawBevel(canvas_, rect, colors_.frame, colors_.frame);
    // Each ring shrinks `rect`, so the second lies within the first. Swapping light and dark is
    // all that tells a pressed button from a raised one.
    auto ring = [&](Color light, Color dark) {
        rect = pressed_ ? DrawBevel(canvas_, rect, dark, light) : DrawBevel(canvas_, rect, light, dark);
    };
    ring(colors_.highlight, colors_.frame);
    ring(colors_.face, colors_.shadow);
    canvas_.FillRect(rect, colors_.face);
}

void Painter::WindowsCheck(Rect box) {
    Rect inside = SunkenBox(box);
    if (!checked_) return;
    int x = 1;
    // The tick is seven columns, three pixels high, at x = 1 to 7. Their tops go down from 3 to 5
    // and then up to 1.
    for (int top : {3, 4, 5, 4, 3, 2, 1}) Fill(inside, colors_.buttonText, {Column(x++, top, top + 3)});
}

void Painter::WindowsRadio(Rect box) {
    // The outer ring comes first. The inner one replaces the middle of its lines at 1 and 10, and
    // the inside then trims the inner one, so the order matters here too.
    Fill(box, colors_.shadow, {Column(0, 4, 8), Column(1, 2, 10), Row(0, 4, 8), Row(1, 2, 10)});
    Fill(box, colors_.highlight, {Column(11, 4, 8), Column(10, 2, 10), Row(11, 4, 8), Row(10, 2, 10)});
    Fill(box, colors_.frame, {Column(1, 4, 8), Column(2, 2, 10), Row(1, 4, 8), Row(2, 2, 10)});
    Fill(box, colors_.face, {Column(10, 4, 8), Column(9, 2, 10), Row(10, 4, 8), Row(9, 2, 10)});
    Fill(box, Inside(), {{2, 4, 10, 8}, {3, 3, 9, 9}, {4, 2, 8, 10}});
    if (checked_) Fill(box, colors_.buttonText, {{4, 5, 8, 7}, {5, 4, 7, 8}});
}

// --- The flat look of the other platform ---

void Painter::MacPush(Rect rect) {
    if (look_.isDefault) {
        DrawStyle ring = {.fillOn = false, .penWidth = 3, .penHeight = 3, .penColor = MacInk()};
        DrawRoundRectObject(canvas_, ring, rect, {15, 15}, kWhite);
    }
    DrawStyle face = {.fillForeground = pressed_ ? kBlack : kWhite, .penColor = MacInk()};
    // The face is inset with or without the ring, so it keeps its place when a button becomes the
    // default: a rectangle of 100 by 30 has a face of 92 by 22.
    DrawRoundRectObject(canvas_, face, rect.Inset(kDefaultRing, kDefaultRing), {9, 9}, kWhite);
}

void Painter::MacCheck(Rect box) {
    canvas_.FillRect(box, MacInk());
    // The ink already covers the whole box, so taking a pixel off first makes the frame two pixels
    // thick instead of one. The cross then spans 10 pixels rather than 12.
    if (pressed_) box = box.Inset(1, 1);
    canvas_.FillRect(box.Inset(1, 1), kWhite);
    if (!checked_) return;
    for (int i = 0; i < box.width(); ++i)
        Fill(box, MacInk(), {Row(i, i, i + 1), Row(box.height() - 1 - i, i, i + 1)});
}

// Bands that grow higher and narrower.
void Painter::Disc(const Rect& rect, Color color) {
    // The bands share a centre, and each is made from the one before. A height of 12 gives a curve
    // of 4 and bands of 12 by 4, 10 by 8, 8 by 10 and 4 by 12. The steps upwards add up to the
    // curve, so the last band reaches the full height. They are made for the heights 12, 10, 8 and
    // 6 that MacRadio needs.
    const int curve = (rect.height() - 4) / 2;
    Rect band = rect;
    auto fill = [&](int narrower, int higher) {
        canvas_.FillRect(band = band.Inset(narrower, -higher), color);
    };
    fill(0, -curve);
    if (curve > 2) fill(1, 2);
    if (curve == 4 || curve == 2) fill(1, 1);
    fill(curve > 2 ? 2 : 1, 1);
}

void Painter::MacRadio(Rect box) {
    // What the white disc leaves of the first one is the ring. The mark is a disc of 6 in the
    // middle of the 12.
    const int ring = pressed_ ? 2 : 1;
    Disc(box, MacInk());
    Disc(box.Inset(ring, ring), kWhite);
    if (checked_) Disc(box.Inset(3, 3), MacInk());
}

struct Renderer {
    ButtonStyle style;
    void (Painter::*draw)(Rect);
    int box;  // 0: it fills the rectangle
};
// A box size has to match the coordinates written into its method: Win31Radio reaches pixel 12 and
// WindowsRadio pixel 11.
constexpr Renderer kRenderers[] = {
    {ButtonStyle::kWin31Push, &Painter::Win31Push, 0},
    {ButtonStyle::kWin31Check, &Painter::Win31Check, 13},
    {ButtonStyle::kWin31Radio, &Painter::Win31Radio, 13},
    {ButtonStyle::kWindowsPush, &Painter::WindowsPush, 0},
    {ButtonStyle::kWindowsCheck, &Painter::WindowsCheck, 13},
    {ButtonStyle::kWindowsRadio, &Painter::WindowsRadio, 12},
    {ButtonStyle::kMacPush, &Painter::MacPush, 0},
    {ButtonStyle::kMacCheck, &Painter::MacCheck, 12},
    {ButtonStyle::kMacRadio, &Painter::MacRadio, 12},
};

}  // namespace

ButtonColors GetButtonColors() {
    using namespace platform;
    const bool areSystemColorsGone = GetSystemPaletteUse() == PaletteUse::kTakesAllEntries;
    // The empty braces give the defaults of ButtonColors. They also apply, whatever the piece asks
    // for, while the palette has no entries reserved for the system's colours.
    if (areSystemColorsGone || !Setting(kRootIcon, kPieceSystemButtonColors)) return {};
    // These go by position and must follow the order of the fields in ButtonColors.
    return {GetSysColor(kColorWindow),       GetSysColor(kColorWindowFrame), GetSysColor(kColorBtnFace),
            GetSysColor(kColorBtnHighlight), GetSysColor(kColorBtnShadow),   GetSysColor(kColorBtnText),
            GetSysColor(kColorWindowText)};
}

// A style without an entry in the table draws nothing.
void RenderButton(Canvas& canvas, ButtonStyle style, const Rect& rect, const ButtonLook& look) {
    for (const Renderer& renderer : kRenderers) {
        if (renderer.style != style) continue;
        Painter painter(canvas, look);
        (painter.*renderer.draw)(renderer.box == 0 ? rect : CentredIn(rect, {renderer.box, renderer.box}));
    }
}

Rect DrawBevel(Canvas& canvas, const Rect& rect, Color topLeft, Color bottomRight) {
    // Bevels are nested, and on a very small button the inner ones may have no room left; they
    // pass the empty rectangle on.
    if (rect.empty()) return {};
    canvas.FillRect(Row(rect.top, rect.left, rect.right), topLeft);
    canvas.FillRect(Column(rect.left, rect.top, rect.bottom), topLeft);
    // The top right and bottom left pixels belong to both edges and get this second colour, as it
    // is painted later.
    canvas.FillRect(Row(rect.bottom - 1, rect.left, rect.right), bottomRight);
    canvas.FillRect(Column(rect.right - 1, rect.top, rect.bottom), bottomRight);
    return rect.Inset(1, 1);
}

Rect CentredIn(const Rect& rect, platform::Size size) {
    // An odd remainder goes to the right and the bottom: 13 in a height of 20 leaves 3 above and 4
    // below. A size larger than the rectangle hangs over its edges.
    const int left = rect.left + (rect.width() - size.width) / 2,
              top = rect.top + (rect.height() - size.height) / 2;
    return {left, top, left + size.width, top + size.height};
}

}  // namespace player
