// What the text room hands to the rooms below it: the styles of files that open, the byte-order converters of styles,
// font maps and packed texts, and the drawing of texts inside pictures that no display object holds.
//
// `styles` has one list of styles for each open file and the fonts that all files share (those of the player's own windows
// are in player/ui/builtin_font.h), `editing` the texts themselves, `search` finding and links.
#pragma once

namespace player {

void StartText();
void StartTextConversion();  // these alone, for programs that only read and write files

}  // namespace player
