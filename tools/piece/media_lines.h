// Images and sounds in a piece's text. `image` stands below an icon that shows something, `audio` below a sound icon:
//
//     image 10,10 110,60 linked "ART\\LOGO.GIF"         # a file that the player looks for
//     image 10,10 110,60 named "folder ^ name"          # likewise, by an expression
//     image 10,10 110,60 embedded GIF file "logo.gif"   # in the picture; or `data "NAME"`
//     audio stored WAV file "bell.wav"                  # in records of the piece
//
// The word behind `embedded` or `stored` is the format: BMP, GIF, JPEG, TIFF, TGA, PXF, MetafilePict, WAV ... An image
// is scaled to its rectangle unless it is `cropped` or has its `own_size`; both may have `aligned 0` to `8`, row by row.
// `part L,T R,B` shows only that, and `ink`, `fill` and `ground` are those of picture_lines.h.
#pragma once

#include <span>

#include "tools/piece/picture_lines.h"

namespace piece {

void ReadImage(const Statement& statement, Icon& icon, Making& making);
void ReadAudio(const Statement& statement, Icon& icon, Making& making);

// For buttons: the words that follow `audio`. A `bare` sound has no media record, as in older pieces.
struct StoredSound {
    player::Bytes records;
    player::Bytes media;
};
StoredSound TakeStoredSound(const Statement& statement, PictureWords& words, Making& making);

bool PrintMediaRecord(uint32_t owner, std::span<const uint8_t> bytes, int indent);

}  // namespace piece
