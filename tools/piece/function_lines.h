// Outside functions for the piece maker. A line at the left edge lets scripts call one:
//
//     function "Count" "LLS" library "TOOLS.UCD" entry "CountFrom"
//     function "Beep" "" library "TOOLS.UCD"      # the library knows the prototype
//     function "open" "XKemtrix"                  # a handler of that scripting plug-in
//
// outside/functions.h explains prototypes. The maker does not count the arguments of a call.
#pragma once

#include "tools/piece/piece_lines.h"

namespace piece {

void ReadFunction(const Statement& statement, Icon& icon, Making& making);

// For the viewer: the record of their names, with what the other three say of each.
bool PrintFunctions(uint32_t record, std::span<const uint8_t> bytes, int indent);

}  // namespace piece
