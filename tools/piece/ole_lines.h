// Objects of other programs in a piece's text, below an icon that shows something:
//
//     ole 10,10 110,60 data "NAME" picture "NAME"   # its compound file, and a packed bitmap of its look
//
// It may have `trigger 1` (a click) or `2` (a double click), the `verb N` that this runs, and `iconic`. The player loads
// the OLE libraries only for a piece with `word 2 = 1`.
#pragma once

#include <span>

#include "tools/piece/piece_lines.h"

namespace piece {

void ReadOleObject(const Statement& statement, Icon& icon, Making& making);
bool PrintOleObject(uint32_t owner, std::span<const uint8_t> bytes, int indent);

}  // namespace piece
