// Motions in a piece's text. A transition goes by its name: `transition = wipe_down`; stored_names.cpp lists them.
//
//     motion "Fly"
//         target "Bird"                          # the display that it moves; `to 10,20` names a top-left corner
//         moves = to_path_end
//         path 0,0 100,100 smooth 200,0 200,50   # centres; the path bends through a smooth one
#pragma once

#include "tools/piece/piece_lines.h"

namespace piece {

void ReadPath(const Statement& statement, Icon& icon, Making& making);
void ReadTarget(const Statement& statement, Icon& icon, Making& making);
bool PrintPath(uint32_t icon, std::span<const uint8_t> bytes, int indent);

}  // namespace piece
