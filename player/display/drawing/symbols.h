// The small pictures from which the player draws its own marks and buttons. Each is a file resources/symbols/N.txt in
// the form of platform/drawing/art.h, read when first used: `none` gives it a mask, `hot` its anchor. One that has
// only black and white takes the canvas's text colour for black and its background colour for white. A number
// without a file draws nothing.
#pragma once

#include "platform/drawing/canvas.h"
#include "player/core/geometry.h"

namespace player {

// Symbols that are placed by their anchor. Their pictures have the numbers 500 higher.
enum class MarkSymbol { kClock = 51, kMatchedMark = 52, kUnmatchedMark = 53, kEntryMarker = 54 };
constexpr int SymbolBitmapId(MarkSymbol symbol) { return 500 + static_cast<int>(symbol); }

void DrawSymbolColored(platform::Canvas& canvas, MarkSymbol symbol, platform::Color color, Point at);

enum class SymbolMode { kAnd, kErase, kInverse, kCopy };

platform::Size GetSymbolSize(int id);
void BlitSymbol(platform::Canvas& canvas, int id, Point at, SymbolMode mode);
// With a mask only the symbol's own pixels are drawn, whatever the mode.
void BlitSymbolMasked(platform::Canvas& canvas, int id, Point at, SymbolMode mode);
// The symbol's own pixels turn white before it is drawn in that mode.
void StretchSymbolMasked(platform::Canvas& canvas, int id, const Rect& destination, const Rect& source,
                         SymbolMode mode);

}  // namespace player
