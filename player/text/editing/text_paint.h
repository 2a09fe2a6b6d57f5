// Draws a laid-out text: its background, highlights, characters and selection. The canvas keeps its state.
#pragma once

#include <optional>
#include <string_view>

#include "platform/drawing/canvas.h"
#include "player/text/editing/text_edit.h"

namespace player {

void TextEditPaint(const TextEditState& state, platform::Canvas& canvas, const Rect& clip);
void TextEditInvertRange(const TextEditState& state, platform::Canvas& canvas, TextRange range);

// Who draws the pieces of anti-aliased texts that are not being edited. A piece is of one style and has no tabs; its
// baseline begins at the point. With an answer of false it is drawn plain.
using SmoothTextDrawer = bool (*)(platform::Canvas& canvas, Point at, std::string_view piece,
                                  const TextStyle& style, TextDrawMode mode);
void SetSmoothTextDrawer(SmoothTextDrawer drawer);
// For labels outside any text; false when nothing was drawn.
bool DrawSmoothText(platform::Canvas& canvas, Point at, std::string_view piece, const TextStyle& style);

// On a double-byte system fonts draw no underline. It is one pixel below the baseline, under all characters alike.
void DrawTextUnderline(platform::Canvas& canvas, Point at, int width, const TextStyle& style);

}  // namespace player
