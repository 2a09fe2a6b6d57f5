// Which font file draws a face. Old face names stand for free faces of the same widths, always the same ones,
// whatever the user's font settings say; these are found at once in their usual folder. Only other names need
// the list of all installed fonts, which is read when first asked for.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "platform/drawing/font.h"
#include "platform/drawing/font_signs.h"

namespace platform {

// One size of an old bitmap face. Pieces were laid out with these measures, so they are kept.
struct BitmapSize {
    int em;
    int height;
    int ascent;
};

struct FaceChoice {
    std::string name;  // as asked for, or of the face taken instead
    std::string file;  // host path; empty when the machine has no font at all
    int index = 0;     // of the face in the file
    int weight = 400;  // of the file itself
    bool italic = false;
    SignOfByte signs = nullptr;         // when its characters are no letters
    std::string moreSigns;              // a second file for the signs that the first one lacks
    std::span<const BitmapSize> sizes;  // the only ones; empty for faces of any size
    int naturalWeight = 400;            // what a bitmap face calls its plain form
};

FaceChoice ChooseFace(const FontRequest& request);

// Where the characters of two bytes come from, whatever the face; host path, empty when the code page has none.
std::string WideCharactersFile();

}  // namespace platform
