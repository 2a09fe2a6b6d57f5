// Where the characters of a text stand. The layout breaks paragraphs into lines and keeps only each line's start, top,
// left and baseline, which is also what pieces store. Within a line, `PlaceTextLine` alone knows tabs and justification,
// so painting, the caret and hit tests always agree. Lines that a piece stores are drawn as they are until the text changes.
#pragma once

#include <optional>
#include <vector>

#include "player/core/error_code.h"
#include "player/text/editing/text_edit.h"

namespace player {

// Lays out what is out of date: from the line before the first change, until a paragraph stands where it stood. What
// comes after 8190 lines, or lower than coordinates reach, has no line and doesn't show; it gives kTextTooLong then.
ErrorCode LayoutTextEdit(TextEditState& state);
inline int TextBottom(const TextEditState& state) { return state.lines.back().top; }
void FitViewToText(TextEditState& state);                  // the view ends where the text does
void TextEdMoveBy(TextEditState& state, int dx, int dy);   // the layout stays
void MoveTextLines(TextEditState& state, int dx, int dy);  // and the view stays too

// --- Rectangles ---
Rect TextVisibleRect(const TextEditState& state);
Rect TextEdGetFrameRect(const TextEditState& state);  // with frame and scroll bar

// --- Positions and places; these take the lines as they are ---
struct ParagraphFormat {
    TextAlignment alignment;
    int left;
    int right;
    int firstIndent;
    std::span<const int16_t> tabs;
};
ParagraphFormat ParagraphFormatAt(const TextEditState& state, int position);

int TextLineAt(const TextEditState& state, int position);
int TextLineAtHeight(const TextEditState& state, int y);  // the nearest
TextRange TextLineRange(const TextEditState& state, int line);
// The x of each byte, and of the line's end.
std::vector<int> PlaceTextLine(const TextEditState& state, int line);
int MeasureTextWidth(const TextEditState& state, TextRange range);

std::optional<int> TextHitTest(const TextEditState& state, Point point);  // the character there
struct CaretPlace {
    int position = 0;
    bool atLineEnd = false;
};
CaretPlace TextNearestPlace(const TextEditState& state, Point point);
Rect TextCaretRect(const TextEditState& state, CaretPlace place);
// What a range covers in the view: the rest of its first line, the lines between, the start of its last line.
std::vector<Rect> TextRangeRects(const TextEditState& state, TextRange range, int left, int right);
void NoteTextChanged(TextEditState& state, TextRange range);  // its lines are to be drawn again

struct TextHitInfo {
    int paragraph = 0;  // both count from 1
    int line = 0;
    std::string word;
};
std::optional<TextHitInfo> TextEditHitInfo(const TextEditState& state, Point point);

}  // namespace player
