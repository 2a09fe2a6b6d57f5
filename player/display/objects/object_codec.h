// Small values as display objects write them into the learner's records.
#pragma once

#include "player/core/bytes.h"
#include "player/display/drawing/draw_style.h"

namespace player {

void SavePoint(Point point, ByteWriter& out);  // i16 x, y
Point RestorePoint(ByteReader& in);
void SaveRect(const Rect& rect, ByteWriter& out);  // i16 left, top, right, bottom
Rect RestoreRect(ByteReader& in);
void SaveDrawStyle(const DrawStyle& style, ByteWriter& out);  // 40 bytes
DrawStyle RestoreDrawStyle(ByteReader& in);

}  // namespace player
