// Prints a picture record in the words of picture_lines.h. Whoever knows the bodies of texts, OLE objects or media
// names a printer in the table of picture_view.cpp.
#pragma once

#include "tools/piece/piece_view.h"

namespace piece {

bool PrintPicture(uint32_t record, std::span<const uint8_t> bytes, int indent);

}  // namespace piece
