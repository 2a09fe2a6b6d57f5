// Frame movies in a piece's text:
//
//     movie "Blink"
//         frames 15                # its own rate
//             frame "open.bmp"     # a bitmap as in picture_lines.h: a file, `data "NAME"`, or drawn below it
//             frame "shut.bmp"
//         transparency = 1         # opaque unless this follows: 0 white lets through, 1 what is drawn as `none`, 2 inverse
//
// All frames have one size and at most 256 colours each. Every sixteenth is a key frame; the others hold what changed.
#pragma once

#include "tools/piece/piece_lines.h"

namespace piece {

void ReadFrames(const Statement& statement, Icon& icon, Making& making);

}  // namespace piece
