// Scrolling a text moves its lines; nothing is laid out again. All of this leaves a text without a scroll state alone.
#pragma once

#include "player/text/editing/text_edit.h"

namespace player {

// The lines are taken to stand where that position puts them.
void AttachTextScroll(TextEditState& state, int belowView = 0, int position = 0);
void DetachTextScroll(TextEditState& state);

// So many pixels show of the text as it is laid out now, but no fewer than the scroll bar needs.
void SetTextScrollRange(TextEditState& state, int visibleHeight);
int SnapHeightToLines(const TextEditState& state, int height);  // the next at which no line is cut

void TextScrollTo(TextEditState& state, int position);
void TextScrollToLine(TextEditState& state, int line);  // by the least move
int TextScrollPage(TextEditState& state, int pages);    // gives the start of the first line that shows then

}  // namespace player
