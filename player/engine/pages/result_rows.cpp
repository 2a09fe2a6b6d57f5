/*
 * Draws one result row at a time: the background, the page's title and, where there is a context
 * column, the words around the hit. The context is first cut to the room left in the row, then
 * drawn as three runs, plain, bold and plain, each starting where the one before ended. Fonts and
 * colours are set on the row's own canvas, between a Save and a Restore. The cutting works on text
 * and font alone and needs no canvas.
 */
#include "player/engine/pages/result_rows.h"

#include <algorithm>

#include "player/core/str.h"
#include "player/engine/pages/page_dialogs.h"
#include "player/script/values/text_pattern.h"
#include "player/ui/builtin_font.h"

namespace player {

using namespace platform;

namespace {

constexpr int kPlainFont = 1, kBoldFont = 2;

// Gives the text's width. A limit that is not above 0 is none.
int DrawClippedRun(const FormRow& row, std::string_view text, int font, int x, int limit = 0) {
    Canvas& canvas = *row.canvas;
    canvas.state.font = GetBuiltinFont(font);
    const FontMetrics& metrics = GetBuiltinFont(kPlainFont)->metrics();  // one baseline for all runs
    // The limit counts from the row's left edge, as x does, and not from x.
    Rect run(row.rect.left + x, row.rect.top, limit > 0 ? row.rect.left + limit : row.rect.right,
             row.rect.bottom);
    // The plain line is centred in the row: with a row of 20, a line of 16 and an ascent of 13,
    // the baseline lies 2 + 13 = 15 below the top.
    canvas.TextOut(Point(run.left, run.top + (run.height() - metrics.height) / 2 + metrics.ascent), text, run,
                   false);
    return canvas.state.font->TextWidth(text);
}

void DrawContext(const FormRow& row, const SearchHit& hit, int x) {
    constexpr int kContextLength = 256, kMargin = 20;
    HitContext context = HitContextText(row.number, row.number, kContextLength);
    // The width is measured in the plain font though the found word is drawn in bold; the margin
    // leaves some room for that. The call also changes the context, so its text and matchAt may be
    // read only afterwards.
    auto length =
        static_cast<size_t>(FitHitContext(context, hit.match.range.end - hit.match.range.start,
                                          *GetBuiltinFont(kPlainFont), row.rect.right - x - kMargin));
    std::string_view text = context.text;
    auto word = static_cast<size_t>(context.matchAt);
    x += DrawClippedRun(row, text.substr(0, word), kPlainFont, x);
    x += DrawClippedRun(row, text.substr(word, length), kBoldFont, x);
    DrawClippedRun(row, text.substr(word + length), kPlainFont, x);
}

}  // namespace

int ResultLineHeight() { return GetBuiltinFont(kPlainFont)->metrics().height; }

int FitHitContext(HitContext& context, int wordLength, const Font& font, int width) {
    const std::string_view text = context.text;
    const int word = context.matchAt;
    int start = 0, end = static_cast<int>(text.size());
    auto isBlank = [text](int at) { return TextIsBlank(text, static_cast<size_t>(at)); };
    auto next = [text](int at) {
        return at + static_cast<int>(StrCharLength(text, static_cast<size_t>(at)));
    };
    auto previous = [text](int at) { return static_cast<int>(StrPrevChar(text, static_cast<size_t>(at))); };
    auto visible = [&] { return text.substr(static_cast<size_t>(start), static_cast<size_t>(end - start)); };
    // Compares the bytes before the word with those behind it. With the word at 10, four long, and
    // the text ending at 20, it is 10 against 6, and the front is cut.
    auto hasMoreBefore = [&] { return start < word && end - word - wordLength < word - start; };

    while (start < word && isBlank(start)) start = next(start);
    // Each pass takes at least one character away, so the loop ends. The sides are weighed again
    // after a cut at the end, and one pass may cut both. The found word is shortened last, from
    // its end.
    while (start < end && font.TextWidth(visible()) > width) {
        if (!hasMoreBefore()) {
            // Blanks laid bare by the cut go with it, but not beyond the start of the word.
            do end = previous(end);
            while (end > std::max(start, word) && isBlank(previous(end)));
        }
        if (hasMoreBefore()) {
            do start = next(start);
            while (start < word && isBlank(start));
        }
    }
    // The visible part is copied before the context is replaced, because text is a view into it.
    // That view must not be used from here on.
    context = {std::string(visible()), std::clamp(word - start, 0, end - start)};
    return std::clamp(wordLength, 0, end - start - context.matchAt);
}

void DrawResultItem(const FormRow& row, const SearchHit& hit, int titleX, int contextX) {
    constexpr int kGap = 8;
    Canvas& canvas = *row.canvas;
    canvas.Save();
    canvas.FillRect(row.rect, GetSysColor(row.selected ? kColorHighlight : kColorWindow));
    canvas.state.textColor = GetSysColor(row.selected ? kColorHighlightText : kColorWindowText);
    canvas.state.backMode = BackMode::kTransparent;
    canvas.state.textAlign = kAlignBaseline;
    // With a contextX of 0 the limit is -8, which counts as none, and the title may take the whole
    // row.
    DrawClippedRun(row, PageTitle(hit.reported), kPlainFont, titleX, contextX - kGap);
    // A keyword hit has no words in a text to show, so its row has the title alone.
    if (contextX != 0 && hit.match.kind != MatchKind::kKeyword) DrawContext(row, hit, contextX);
    canvas.Restore();
}

}  // namespace player
