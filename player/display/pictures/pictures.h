// What pictures need at start-up, and when a piece has closed.
#pragma once

namespace player {

void StartPictures();        // the bitmap cache, its share of the memory ceiling, the byte-order converter
void ForgetPiecePictures();  // the next piece's records will have the same numbers

}  // namespace player
