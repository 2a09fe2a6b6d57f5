// The classic look, painted line by line: every control, menu and box draws its edges, marks and labels with
// these functions, so that all of them agree. Light falls from the upper left.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/drawing/canvas.h"
#include "platform/windows/windows.h"

namespace platform {

// --- Edges: each is painted just inside the rectangle and returns what is left within ---

Rect PaintPressed(Canvas& canvas, const Rect& rect);     // a button held down
Rect PaintSunken(Canvas& canvas, const Rect& rect);      // two lines, a field to write or choose in
Rect PaintThinRaised(Canvas& canvas, const Rect& rect);  // one line, pop-up menus
Rect PaintEtched(Canvas& canvas, const Rect& rect);      // a groove, group boxes

// A push button's body: black frame (doubled for the default button) and face.
Rect PaintButton(Canvas& canvas, const Rect& rect, bool pressed, bool isDefault);

// A line of two pixels, separators of menus.
void PaintGroove(Canvas& canvas, int left, int right, int y);

// --- Marks, centred in the rectangle ---

enum class Mark { kCheck, kDot, kArrowUp, kArrowDown, kArrowRight };
void PaintMark(Canvas& canvas, const Rect& rect, Mark mark, Color color);
// The square and the circle that hold a check mark and a dot, 13 x 13.
constexpr int kCheckSize = 13;
enum class CheckState { kOff = 0, kOn = 1, kGrey = 2 };
void PaintCheckBox(Canvas& canvas, Point at, CheckState state, bool pressed, bool enabled);
void PaintRadio(Canvas& canvas, Point at, CheckState state, bool pressed, bool enabled);

// --- Labels ---

// A text whose '&' marks the letter that chooses it; "&&" is one '&'.
struct Label {
    std::string text;
    int marked = -1;  // place of the letter in `text`, -1 none
};
Label ParseLabel(std::string_view withMarks);
std::string WithoutMarks(std::string_view withMarks);
uint8_t MarkedLetter(std::string_view withMarks);  // in capitals, 0 none

// Greyed labels are drawn in grey with a white shadow, as if carved.
enum class LabelLook { kNormal, kHighlighted, kGreyed };
void PaintLabel(Canvas& canvas, Point at, const Label& label, LabelLook look);

// --- Lines of text ---

// A part of a text that makes one line; the white space or line end that follows belongs to no line.
struct TextLine {
    int start = 0;
    int length = 0;
};
// Breaks at line ends (CR LF, CR or LF) and, with a width above 0, between words; a word that is too long is
// cut. There is always at least one line.
std::vector<TextLine> BreakLines(const Font& font, std::string_view text, int width);
// Control characters take the room of a blank and show nothing.
int WidthOfText(const Font& font, std::string_view text);
void PaintText(Canvas& canvas, Point at, std::string_view text);

// What lies behind a control: grey in dialogs, else the background of its parent's class.
Color BackgroundBehind(WindowId control);

}  // namespace platform
