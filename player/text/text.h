// What the text room hands to the rooms below it: the styles of files that open, the byte-order converters of styles,
// font maps and packed texts, and the drawing of texts inside pictures that no display object holds.
#pragma once

namespace player {

void StartText();
void StartTextConversion();  // these alone, for programs that only read and write files

}  // namespace player
