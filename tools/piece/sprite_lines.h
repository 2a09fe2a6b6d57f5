// Sprite icons and Event responses in a piece's text:
//
//     sprite "Dial"
//         asset "Tally"                    # the symbol of its plug-in's class: a new asset
//         asset "Tally" = i32 3            # or one with stored properties
//         media = file "DIAL.BIN"          # and its stored media; or a linked file: `file = "\"DIAL.BIN\""`
//         position = i16 20 40             # and `shown_size`, `ink`, `fore_color = u8 255 0 0 0`, `back_color`
//     interaction "Wait"
//         event "Turned"
//             events "Dial" "turned" "hit"     # of the sprite icon of that title; one line for each source
//             events modlet "Clock" "tick"     # of the registered class that calls itself so
//             suspends_events
#pragma once

#include "tools/piece/piece_lines.h"

namespace piece {

void ReadAsset(const Statement& statement, Icon& icon, Making& making);
void ReadAssetMedia(const Statement& statement, Icon& icon, Making& making);
void ReadEvents(const Statement& statement, Icon& icon, Making& making);

}  // namespace piece
