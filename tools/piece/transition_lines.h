// Transitions of plug-ins in a piece's text, by the titles in modlets/transitions/catalog.h. Those of other plug-ins
// need their symbol too.
//
//     display "Picture"
//         modlet_transition "Wipe Right"              # takes its usual time and chunk size, unless these follow:
//         transition_time = "0.5"
//     interaction "Ask"
//         modlet_erase_transition "Ripple" "ripple1"
#pragma once

#include "tools/piece/piece_lines.h"

namespace piece {

void ReadModletTransition(const Statement& statement, Icon& icon, Making& making);

}  // namespace piece
