/*
 * Draws the classic grey look out of filled rectangles, single pixels and text. Most frames come
 * from one helper that paints a one-pixel edge and returns the rectangle within, so nested calls
 * build thicker borders and the caller gets the room left over. Marks and the radio ring are kept
 * as rows of characters and turned into pixels. Labels are first split into plain text and the
 * place of the marked letter, then measured and painted under the same rule for control
 * characters, which keeps underlines and line breaks in step with the glyphs. The text functions
 * change the canvas state and do not put it back.
 */
#include "platform/controls/control_paint.h"

#include <algorithm>

#include "platform/controls/dialog_state.h"
#include "platform/drawing/art.h"
#include "platform/system/codepage.h"

namespace platform {

namespace {

// One line along the left and top edges, another along the right and bottom; the corners between them
// belong to the second.
Rect PaintEdge(Canvas& canvas, const Rect& r, Color lit, Color dark) {
    canvas.FillRect({r.left, r.top, r.right - 1, r.top + 1}, lit);
    canvas.FillRect({r.left, r.top, r.left + 1, r.bottom - 1}, lit);
    canvas.FillRect({r.left, r.bottom - 1, r.right, r.bottom}, dark);
    canvas.FillRect({r.right - 1, r.top, r.right, r.bottom}, dark);
    return r.Inset(1, 1);
}

Color Face() { return GetSysColor(kColorBtnFace); }
Color Shadow() { return GetSysColor(kColorBtnShadow); }
Color Light() { return GetSysColor(kColorBtnHighlight); }

// Marks as rows of pixels.
struct MarkRows {
    // Equals the length of every string in rows; PaintMark centres by it.
    int width;
    std::vector<std::string_view> rows;
};

// The table is indexed by the value of Mark, so its entries must stay in the order of that enum.
// It is built once, on the first call.
const MarkRows& RowsOf(Mark mark) {
    static const MarkRows kMarks[] = {
        {7, {"......#", ".....##", "#...###", "##.###.", "#####..", ".###...", "..#...."}},
        {5, {".###.", "#####", "#####", "#####", ".###."}},
        {7, {"...#...", "..###..", ".#####.", "#######"}},
        {7, {"#######", ".#####.", "..###..", "...#..."}},
        {4, {"#...", "##..", "###.", "####", "###.", "##..", "#..."}},
    };
    return kMarks[static_cast<int>(mark)];
}

// The ring of a radio button: s shadow, k black, f face, w white.
constexpr std::string_view kRing[kCheckSize] = {
    "....sssss....", "..sskkkkkss..", ".skkiiiiikkw.", ".skiiiiiiifw.", "skiiiiiiiiifw",
    "skiiiiiiiiifw", "skiiiiiiiiifw", "skiiiiiiiiifw", "skiiiiiiiiifw", ".skiiiiiiifw.",
    ".sffiiiiiffw.", "..wwfffffww..", "....wwwww....",
};

// Turns anything below a blank into a blank, so that measuring agrees with PaintText, which does
// the same to the bytes it draws.
AnsiCharacter Printable(AnsiCharacter character) { return std::max<AnsiCharacter>(character, ' '); }

// Two lines, a button at rest.
Rect PaintRaised(Canvas& canvas, const Rect& rect) {
    Rect inner = PaintEdge(canvas, rect, Light(), Shadow());
    return PaintEdge(canvas, inner, Face(), Shadow());
}

}  // namespace

// Takes two pixels from each side, just as PaintRaised does, so a button's face keeps its size
// when it goes down.
Rect PaintPressed(Canvas& canvas, const Rect& rect) {
    Rect inner = PaintEdge(canvas, rect, Shadow(), Face());
    return PaintEdge(canvas, inner, Face(), Face());
}

Rect PaintSunken(Canvas& canvas, const Rect& rect) {
    Rect inner = PaintEdge(canvas, rect, Shadow(), Light());
    return PaintEdge(canvas, inner, kBlack, Face());
}

Rect PaintThinRaised(Canvas& canvas, const Rect& rect) { return PaintEdge(canvas, rect, Light(), Shadow()); }

// The second edge swaps the colours of the first. Dark beside light on every side reads as a cut
// line instead of a step.
Rect PaintEtched(Canvas& canvas, const Rect& rect) {
    Rect inner = PaintEdge(canvas, rect, Shadow(), Light());
    return PaintEdge(canvas, inner, Light(), Shadow());
}

// Returns the face, where the caller may put a mark or label. A plain 16 x 16 button loses one
// pixel of frame and two of edge on each side, which leaves 10 x 10; a default one leaves 8 x 8.
Rect PaintButton(Canvas& canvas, const Rect& rect, bool pressed, bool isDefault) {
    // The four corner pixels stay out: the frame looks rounded.
    canvas.FillRect({rect.left + 1, rect.top, rect.right - 1, rect.top + 1}, kBlack);
    canvas.FillRect({rect.left + 1, rect.bottom - 1, rect.right - 1, rect.bottom}, kBlack);
    canvas.FillRect({rect.left, rect.top + 1, rect.left + 1, rect.bottom - 1}, kBlack);
    canvas.FillRect({rect.right - 1, rect.top + 1, rect.right, rect.bottom - 1}, kBlack);
    Rect inner = rect.Inset(1, 1);
    if (isDefault) {
        canvas.FrameRect(inner, kBlack);
        inner = inner.Inset(1, 1);
    }
    inner = pressed ? PaintPressed(canvas, inner) : PaintRaised(canvas, inner);
    canvas.FillRect(inner, Face());
    return inner;
}

void PaintGroove(Canvas& canvas, int left, int right, int y) {
    canvas.FillRect({left, y, right, y + 1}, Shadow());
    canvas.FillRect({left, y + 1, right, y + 2}, Light());
}

// Paints each unbroken run of '#' as one rectangle, a pixel high. The row "#...###" gives two:
// columns 0 to 1 and 4 to 7, the ends not included.
void PaintMark(Canvas& canvas, const Rect& rect, Mark mark, Color color) {
    const MarkRows& picture = RowsOf(mark);
    int left = rect.left + (rect.width() - picture.width) / 2;
    int top = rect.top + (rect.height() - static_cast<int>(picture.rows.size())) / 2;
    for (std::string_view row : picture.rows) {
        size_t begin = row.find('#');
        while (begin != std::string_view::npos) {
            // A run that reaches the row's end finds no '.', and the minimum turns npos into the
            // row's length.
            size_t end = std::min(row.find('.', begin), row.size());
            canvas.FillRect({left + static_cast<int>(begin), top, left + static_cast<int>(end), top + 1},
                            color);
            begin = row.find('#', end);
        }
        ++top;
    }
}

void PaintCheckBox(Canvas& canvas, Point at, CheckState state, bool pressed, bool enabled) {
    // PaintSunken takes two pixels from each side, so 13 x 13 leaves 9 x 9 and the 7 x 7 check
    // mark sits one pixel in from each edge.
    Rect box(at.x, at.y, at.x + kCheckSize, at.y + kCheckSize);
    Rect inner = PaintSunken(canvas, box);
    bool isGrey = pressed || !enabled || state == CheckState::kGrey;
    canvas.FillRect(inner, isGrey ? Face() : GetSysColor(kColorWindow));
    if (state != CheckState::kOff) {
        // The ground and the mark are chosen apart: pressing greys only the ground, while kGrey
        // and a disabled box also make the mark pale.
        bool isPale = !enabled || state == CheckState::kGrey;
        PaintMark(canvas, inner, Mark::kCheck, isPale ? Shadow() : GetSysColor(kColorWindowText));
    }
}

void PaintRadio(Canvas& canvas, Point at, CheckState state, bool pressed, bool enabled) {
    Color inside = pressed || !enabled ? Face() : GetSysColor(kColorWindow);
    for (int y = 0; y < kCheckSize; ++y) {
        for (int x = 0; x < kCheckSize; ++x) {
            char c = kRing[y][static_cast<size_t>(x)];
            // Pixels outside the circle are left as they are, so the background must have been
            // painted before.
            if (c == '.') continue;
            Color color = c == 's'   ? Shadow()
                          : c == 'k' ? kBlack
                          : c == 'f' ? Face()
                          : c == 'w' ? Light()
                                     : inside;
            canvas.SetPixel(at.x + x, at.y + y, color);
        }
    }
    // Any state but kOff shows the same dot, kGrey included. The rectangle is 5 x 5, exactly the
    // dot's size, with four pixels of the ring's 13 on either side.
    if (state != CheckState::kOff) {
        PaintMark(canvas, {at.x + 4, at.y + 4, at.x + 9, at.y + 9}, Mark::kDot,
                  enabled ? GetSysColor(kColorWindowText) : Shadow());
    }
}

// "Save &As" becomes "Save As" with marked 5, and "R&&D" becomes "R&D" with nothing marked. The
// first mark counts; later ones are dropped from the text without effect, as is a single '&' at
// the very end.
Label ParseLabel(std::string_view withMarks) {
    Label label;
    for (size_t i = 0; i < withMarks.size(); ++i) {
        if (withMarks[i] == '&' && i + 1 < withMarks.size()) {
            ++i;
            // The length before appending is the place the letter is about to take, counted in
            // bytes of the cleaned text.
            if (withMarks[i] != '&' && label.marked < 0) label.marked = static_cast<int>(label.text.size());
        } else if (withMarks[i] == '&') {
            continue;
        }
        label.text += withMarks[i];
    }
    return label;
}

std::string WithoutMarks(std::string_view withMarks) { return ParseLabel(withMarks).text; }

uint8_t MarkedLetter(std::string_view withMarks) {
    Label label = ParseLabel(withMarks);
    if (label.marked < 0) return 0;
    AnsiCharacter marked = AnsiCharAt(label.text, static_cast<size_t>(label.marked));
    // A character of two bytes does not fit the result and counts as no letter.
    return marked > 0xFF ? uint8_t{0} : AnsiUpper(static_cast<uint8_t>(marked));
}

// The canvas must have a font selected, since it is used here to find the marked letter.
void PaintLabel(Canvas& canvas, Point at, const Label& label, LabelLook look) {
    auto paintOnce = [&](Point place, Color color) {
        canvas.state.textColor = color;
        PaintText(canvas, place, label.text);
        if (label.marked < 0) return;
        const Font& font = *canvas.state.font;
        std::string_view text = label.text;
        size_t marked = static_cast<size_t>(label.marked);
        int left = place.x + WidthOfText(font, text.substr(0, marked));
        // Measures the whole character, so that one of two bytes is underlined across its full
        // width.
        int right = left + WidthOfText(font, text.substr(marked, AnsiCharLength(text, marked)));
        int line = place.y + font.metrics().ascent + 1;
        canvas.FillRect({left, line, right, line + 1}, color);
    };
    switch (look) {
        case LabelLook::kNormal: paintOnce(at, GetSysColor(kColorBtnText)); break;
        case LabelLook::kHighlighted: paintOnce(at, GetSysColor(kColorHighlightText)); break;
        case LabelLook::kGreyed:
            // The light copy goes first, one pixel right and down, so that the grey text covers it
            // where they overlap.
            paintOnce(at + Point(1, 1), Light());
            paintOnce(at, Shadow());
            break;
    }
}

// Starts and lengths are bytes into text. With 10 pixels per character and a width of 50, "one two
// six" gives {0, 3}, {4, 3} and {8, 3}: five characters fit at first, "one t", and the cut goes
// back to the blank at 3.
std::vector<TextLine> BreakLines(const Font& font, std::string_view text, int width) {
    std::vector<TextLine> lines;
    size_t start = 0;
    while (true) {
        size_t end = std::min(text.find_first_of("\r\n", start), text.size());
        // One paragraph: cut off lines that fit until nothing is left.
        while (width > 0 && WidthOfText(font, text.substr(start, end - start)) > width) {
            size_t fits = start;
            int used = 0;
            while (fits < end) {
                used += font.Advance(Printable(AnsiCharAt(text, fits)));
                if (used > width) break;
                fits += AnsiCharLength(text, fits);
            }
            // Takes at least one character even if it is wider than the line; otherwise start
            // would not advance and the loop would not end.
            fits = std::max(fits, start + AnsiCharLength(text, start));
            size_t next = fits;
            auto isWide = [text](size_t at) { return AnsiCharLength(text, at) == 2; };
            // The cut would split a word, so it moves back to the last blank. Next to a character
            // of two bytes it may stay, as such text breaks between any two characters.
            if (fits < end && text[fits] != ' ' && !isWide(fits) && !isWide(AnsiPrevious(text, fits))) {
                size_t blank = text.rfind(' ', fits - 1);
                // A blank at start or before it is no use: the line would be empty or belong to an
                // earlier one.
                if (blank != std::string_view::npos && blank > start) next = fits = blank;
            }
            while (next < end && text[next] == ' ') ++next;
            while (fits > start + 1 && text[fits - 1] == ' ') --fits;
            if (next >= end) break;  // only blanks are left over
            lines.push_back({static_cast<int>(start), static_cast<int>(fits - start)});
            start = next;
        }
        lines.push_back({static_cast<int>(start), static_cast<int>(end - start)});
        // The test follows the push, so an empty text yields one empty line, and a text that ends
        // in a line end yields an empty last one.
        if (end == text.size()) return lines;
        start = end + (text.substr(end, 2) == "\r\n" ? 2 : 1);
    }
}

int WidthOfText(const Font& font, std::string_view text) {
    int width = 0;
    ForEachCharacter(text,
                     [&](AnsiCharacter character, size_t) { width += font.Advance(Printable(character)); });
    return width;
}

void PaintText(Canvas& canvas, Point at, std::string_view text) {
    std::string printable(text);
    // The cast matters where char is signed: bytes from 0x80 up would be negative there and be
    // blanked as well.
    std::ranges::replace_if(
        printable, [](char c) { return static_cast<uint8_t>(c) < ' '; }, ' ');
    canvas.state.backMode = BackMode::kTransparent;
    canvas.state.textAlign = kAlignLeft | kAlignTop;
    canvas.TextOut(at, printable);
}

// A window without a parent also gets the face colour, as does one whose parent's class is not
// found or has a negative background.
Color BackgroundBehind(WindowId control) {
    WindowId parent = GetParent(control);
    if (parent == kNoWindow || FindDialogState(parent) != nullptr) return Face();
    const WindowClass* parentClass = FindClass(GetClassName(parent));
    return parentClass != nullptr && parentClass->background >= 0 ? GetSysColor(parentClass->background)
                                                                  : Face();
}

}  // namespace platform
