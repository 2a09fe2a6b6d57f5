// The named styles of a piece being made, and their record.
#pragma once

#include <string>
#include <vector>

#include "player/core/bytes.h"
#include "player/text/styles/text_style.h"

namespace piece {

struct NamedStyle {
    std::string name;
    std::string face = "Arial";
    player::TextStyle style;  // without ids of fonts
};

struct StyleSheet {
    std::vector<NamedStyle> styles;  // number n stands at n - 1
    uint16_t record = 0;
};

// The fonts are left for the player to measure.
player::Bytes EncodeStyleRecord(const std::vector<NamedStyle>& styles);

}  // namespace piece
