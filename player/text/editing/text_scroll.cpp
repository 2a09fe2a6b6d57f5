/*
 * Keeps the scroll position, the bar and the tops of the lines in step. Every change of position
 * goes through `TextScrollTo`, which lets the bar decide what it accepts and moves the lines by
 * the difference. The functions read line tops, so the layout has to be current.
 */
#include "player/text/editing/text_scroll.h"

#include <algorithm>

#include "player/text/editing/text_layout.h"

namespace player {

namespace {

constexpr int kLineStep = 5, kPageStep = 30;

int TextHeight(const TextEditState& state) {
    return std::max(TextBottom(state) - state.lines.front().top, 0);
}

}  // namespace

void AttachTextScroll(TextEditState& state, int belowView, int position) {
    state.scroll = TextScrollState{{}, belowView, position};
    state.layoutRect.top = static_cast<int16_t>(state.viewRect.top - position);
    // The range is computed from the lines, so it waits while a layout is pending.
    if (!state.layoutFrom) SetTextScrollRange(state, TextVisibleRect(state).height());
}

void DetachTextScroll(TextEditState& state) {
    // Must come before the reset: without a scroll state nothing would move the lines back.
    TextScrollTo(state, 0);
    state.scroll.reset();
    state.layoutRect.bottom = state.viewRect.bottom;
}

void SetTextScrollRange(TextEditState& state, int visibleHeight) {
    if (!state.scroll) return;
    TextScrollState& scroll = *state.scroll;
    Rect& view = state.viewRect;
    int before = scroll.belowView;
    visibleHeight = std::max(visibleHeight, scroll.bar.SmallestHeight());
    view.bottom = static_cast<int16_t>(std::min(view.top + TextHeight(state), INT16_MAX));
    // A text 250 high with 100 showing gives -150, and so 150 as the first value of the bar's
    // range.
    scroll.belowView = visibleHeight - view.height();
    scroll.bar.rect = {view.right, view.top - 1, view.right + kScrollBarWidth, view.top + visibleHeight + 2};
    scroll.bar.SetRange({-scroll.belowView, visibleHeight, kLineStep, kPageStep});
    if (scroll.belowView != before) state.changed = Union(state.changed, scroll.bar.rect);
    // The old position may no longer fit the new range; the lines then follow the bar.
    TextScrollTo(state, scroll.position);
}

int SnapHeightToLines(const TextEditState& state, int height) {
    int top = state.lines.front().top;
    int line = TextLineAtHeight(state, top + height - 1);
    // Lines of 12 and a height of 30 give 36. Past the text, whole lines of the last height are
    // added: three lines and a height of 50 give 60.
    int snapped = state.lines[line + 1].top - top;
    int lineHeight = std::max(state.lines[line + 1].top - state.lines[line].top, 1);
    return snapped + (std::max(height - snapped, 0) + lineHeight - 1) / lineHeight * lineHeight;
}

void TextScrollTo(TextEditState& state, int position) {
    if (!state.scroll) return;
    TextScrollState& scroll = *state.scroll;
    scroll.bar.SetPosition(position);
    int distance = scroll.bar.position() - scroll.position;
    if (distance == 0) return;
    scroll.position += distance;
    MoveTextLines(state, 0, -distance);
    state.changed = Union(state.changed, TextEdGetFrameRect(state));
}

void TextScrollToLine(TextEditState& state, int line) {
    if (!state.scroll) return;
    Rect visible = TextVisibleRect(state);
    int below = std::max(state.lines[line + 1].top - visible.bottom, 0);
    // In a view from 100 to 200, a line from 210 to 222 scrolls by 22 and one at 80 by -20. A line
    // higher than the view stops with its top at the view's top.
    TextScrollTo(state, state.scroll->position + std::min(below, state.lines[line].top - visible.top));
}

int TextScrollPage(TextEditState& state, int pages) {
    if (state.scroll) TextScrollTo(state, state.scroll->position + pages * TextVisibleRect(state).height());
    int line = TextLineAtHeight(state, state.viewRect.top);
    // A line cut by the upper edge gives way to the next, unless it is the last.
    if (state.lines[line].top < state.viewRect.top && line + 1 < state.lineCount()) ++line;
    return TextLineRange(state, line).start;
}

}  // namespace player
