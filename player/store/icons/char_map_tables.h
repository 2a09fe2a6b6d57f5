// The character map's tables as a piece brings them: two items of its font map record, and the options among the
// root icon's data.
#pragma once

#include <cstdint>

namespace player {

void LoadCharMapTables(uint16_t slot);  // into the running piece's character map

}  // namespace player
