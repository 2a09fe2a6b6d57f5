// Prints the scripts and expressions of icons as text, with the names of the piece that is open in kPieceSlot.
#pragma once

#include <cstdint>
#include <span>

namespace piece {

bool PrintScript(uint32_t icon, std::span<const uint8_t> block, int indent);  // a Printer (piece_view.h)

}  // namespace piece
