// A styled text: its characters, the runs that give them styles, the laid-out lines, spans that mark embedded values,
// links and highlights, and the selection. Texts of display icons, entry fields and texts inside pictures are all this.
//
// Positions are byte offsets from 0 to the length; a carriage return ends a paragraph. The operations here change the
// content and note from where the layout is out of date. text_layout.h brings it up to date, text_input.h is what a
// learner does to a text, text_paint.h draws it. Only painting draws: everything else adds what has to be drawn again to
// `changed`, which the text's owner takes from there.
#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "player/core/geometry.h"
#include "player/text/editing/scroll_bar.h"
#include "player/text/styles/text_style.h"

namespace player {

constexpr int kLongestText = 32766;
constexpr int kNoBottom = 32000;         // as the bottom of layoutRect
constexpr int kSingleSpacing = 0x7000;   // each one more is half a line more; below it: pixels between lines
constexpr uint16_t kPlaceholderRun = 1;  // its characters have no width and don't show

struct TextRun {
    int start = 0;
    int raise = 0;  // of its baseline, by the layout
    int style = kNewTextStyle;
    uint16_t flags = 0;

    bool IsPlaceholder() const { return (flags & kPlaceholderRun) != 0; }
};

struct TextLine {
    int start = 0;
    int top = 0;
    int left = 0;
    int baseline = 0;
};

// By what the value is.
enum class SpanKind : uint8_t {
    kStyle = 1,        // a style whose link or hot text applies
    kLinkTarget = 2,   // a node number
    kLinkOptions = 3,  // four bytes, the same in both byte orders
    kEmbedded = 4,     // the item of the icon's data that holds the expression; 0: none
    kLinkExpression = 5,
    kHighlight = 6,  // the colour behind the characters
};

struct TextSpan {
    int start = 0;
    int end = 0;
    uint32_t value = 0;
    SpanKind kind = SpanKind::kStyle;
};

struct TextRange {
    int start = 0;
    int end = 0;

    bool empty() const { return start >= end; }
    bool Contains(int position) const { return position >= start && position < end; }
    friend bool operator==(const TextRange&, const TextRange&) = default;
};

// Every other number fills the cells of the characters.
enum class TextDrawMode : uint16_t {
    kMatted = 0,
    kTransparent = 1,
    kInverse = 2,
    kErase = 3,
    kOpaque = 4,
    kFilled = 7
};

// The view of a scrolling text is as high as the whole text; what shows is that and `belowView`, which is negative when
// there is something to scroll.
struct TextScrollState {
    ScrollBar bar;
    int belowView = 0;
    int position = 0;  // pixels above the view
};

struct TextEditState {
    TextEditState(const Rect& view, uint16_t slot);

    std::string text;
    std::vector<TextRun> runs = {TextRun()};  // in order, the first at 0
    std::vector<TextSpan> spans;              // may overlap
    uint16_t styleSlot;                       // the file whose styles the runs name
    std::set<int> pendingStyles;              // of an empty record that was inserted: for the next text
    bool keepRuns = false;                    // equal neighbours are not joined

    // --- Looks ---
    Rect viewRect;    // its sides are the margins
    Rect layoutRect;  // its top is that of the first line
    int lineSpacing = kSingleSpacing;
    TextDrawMode drawMode = TextDrawMode::kOpaque;
    platform::Color background = platform::kWhite;
    int frameStyle = 1;  // above 1: a frame around the view
    bool antialiased = false;
    bool wantsScrollBar = false;
    std::optional<TextScrollState> scroll;

    // --- Layout ---
    std::vector<TextLine> lines;        // and one more, which holds the end of the text and its bottom
    std::optional<int> layoutFrom = 0;  // the first position that is out of date
    int unchangedTail = 0;  // bytes at the end that the edits since the last layout have left alone
    int storedLines = 0;    // so many of the first lines were not laid out here
    // A text of the other platform may keep that one's line heights until it is edited.
    bool storedMetrics = false;
    bool foreign = false;
    Rect changed;

    // --- Editing ---
    bool active = false;  // open for editing: caret and selection show
    TextRange selection;
    TextRange anchor;             // what the last click or key has fixed; the other end moves
    bool wordMode = false;        // the pointer selects whole words
    bool caretAtLineEnd = false;  // a caret between two lines shows at the end of the first
    char leadByte = 0;            // of a double-byte character that is being typed

    int length() const { return static_cast<int>(text.size()); }
    int lineCount() const { return static_cast<int>(lines.size()) - 1; }
    bool Scrolls() const { return wantsScrollBar && scroll; }
    bool IsOpaque() const { return drawMode == TextDrawMode::kMatted || drawMode == TextDrawMode::kOpaque; }
    bool StartsParagraph(int position) const { return position == 0 || text[position - 1] == '\r'; }
    const TextStyle& StyleOf(const TextRun& run) const { return GetStyle(run.style, styleSlot); }
};

// --- Changing the content. What would pass kLongestText is cut off. ---
void TextEditInsertText(TextEditState& state, std::string_view text);  // at the selection's start
void TextEditDeleteSelection(TextEditState& state);
void TextEditReplaceSelection(TextEditState& state, std::string_view text);
void TextEditInsertStyled(TextEditState& state, const TextEditState& source);  // with its runs and spans
// Replaces the characters of a run, for embedded values. An empty text leaves a placeholder that can be found again.
void InsertTextRun(TextEditState& state, std::string_view text, TextRange range);
void InvalidateTextLayout(TextEditState& state);  // after a change of styles, margins or spacing

// Without a colour it removes the highlights within the range.
void TextEditHighlightRange(TextEditState& state, TextRange range, std::optional<platform::Color> color);

// --- Asking ---
size_t TextRunAt(const TextEditState& state, int position);
int TextRunEnd(const TextEditState& state, size_t run);
const TextStyle& TextEdStyleAt(const TextEditState& state, int position);
// All spans of hot-text styles at the position, joined.
std::optional<TextRange> TextEdHotTextSpanAt(const TextEditState& state, int position);
std::string_view TextEditRange(const TextEditState& state, TextRange range);  // cut to the text
TextStyle PendingTextStyle(const TextEditState& state);                       // over the base style

// Nothing in the player uses this.
struct SelectionStyle {
    TextStyle style;       // at its fixed end
    uint32_t uniform = 0;  // the fields that are the same all through it
};
SelectionStyle TextEditGetInfo(const TextEditState& state);

}  // namespace player
