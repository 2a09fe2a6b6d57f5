// How the piece viewer prints records and the items of icons: as bytes, unless a printer knows their form. A printer
// is a function in a file of its own and one row in a table of piece_view.cpp. The file is open in kPieceSlot.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "player/store/records/record_id.h"
#include "tools/piece/stored_names.h"

namespace piece {

// Prints whole lines to standard output. False when the bytes are not what they should be: they are then shown.
// `owner` is the record, or the icon that has the item.
using Printer = bool (*)(uint32_t owner, std::span<const uint8_t> bytes, int indent);

void PrintRecord(player::RecordId id, int16_t type, std::span<const uint8_t> bytes);
void PrintIconItems(player::NodeId icon, Owners owners);
void PrintHex(std::span<const uint8_t> bytes, int indent);
std::string Quoted(std::string_view text);

}  // namespace piece
