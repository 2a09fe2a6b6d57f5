// A piece's own buttons and cursors. Both stand at the left edge, and `record "NAME"` gives the number by which icons
// and scripts know them: `definition = record "Lamp"`, `cursor = record "Dot"`, `default_button = u16 record "Lamp" 0`.
//
//     button_look "Lamp" size 60,40 frames up over down checked toggles
//         rectangle 0,0 60,40 fill red      # a picture (picture_lines.h) of the frames, one below the other,
//         rectangle 0,41 60,81 fill green   # with one spare row behind the first
//     cursor_look "Dot" hot 1,1
//         .X.                               # X black, o white, ! inverts, . lets through; up to 32 x 32
//         XoX
//
// The states that frames may be for are up, over, down, disabled, checked, checked_over, checked_down and
// checked_disabled; the others borrow. `label` or `label smooth` writes the title on it, which `sinks` while it is
// pressed; with `holes` only its own pixels are hit; `see_through` draws what lies below anew with each state.
// `audio stored ...` (media_lines.h) is heard when it goes down.
#pragma once

#include "tools/piece/piece_lines.h"

namespace piece {

void ReadButtonLook(const Statement& statement, Icon& root, Making& making);
void ReadCursorLook(const Statement& statement, Icon& root, Making& making);

}  // namespace piece
