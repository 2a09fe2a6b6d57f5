// Which face and size of one platform stand for a face of the other. The map of the running piece comes from its font
// map record and from FONTMAP.TXT in its folder, whose lines win and may also change the character map:
//
//     Mac:Helvetica => Win:Arial Map All 10=>9      ; a face, and sizes that change
//     Mac:_Default_ => Win:"MS Sans Serif"          ; every other face
//     Mac: => Win: 128=>196 129=>197                ; characters
//
// A line that breaks these patterns is dropped. Face names are compared letter for letter.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "player/core/char_map.h"
#include "player/core/error_code.h"
#include "player/store/records/byte_swap.h"

namespace player {

constexpr size_t kFaceNameSize = 32;  // with the ending zero of stored names

struct MappedFont {
    std::string name;
    int size = 0;
    bool mapsCharacters = true;  // text in this face goes through the character map
};
// Targets that are not installed are passed over. Without an entry, name and size stay.
MappedFont MapFontName(std::string_view name, int size, int fromPlatform, int toPlatform);

ErrorCode LoadPieceFontMap(uint16_t slot);  // with the character map; does nothing until the next reset
void ResetFontMap();
void ReadFontMapText(std::string_view text);  // its entries come before those that the map has

void SwapFontMapItem(uint16_t item, ByteSwapper& data);

}  // namespace player
