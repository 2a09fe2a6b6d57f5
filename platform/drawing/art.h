// Pictures drawn as text, so that anybody can mend them: icons, cursors, marks.
//
//   # any remark
//   o = 000080            a character and its colour, red first; also `none` and `invert`
//   hot 4,0               a cursor's hot spot
//
//   ..oo..                after an empty line the rows, one character a pixel
//   .oooo.
//
// The picture is a surface of 8 bits: value 0 lets through what lies below, kArtInvert inverts it, all others
// are colours of the surface's table. Short rows are filled with 0.
#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "platform/drawing/canvas.h"
#include "platform/drawing/surface.h"
#include "platform/system/types.h"

namespace platform {

constexpr uint32_t kArtInvert = 255;

struct Art {
    Surface picture;
    Point hotSpot;
};

std::optional<Art> ReadArt(std::string_view text);  // nothing when the text breaks the rules above
std::optional<Art> LoadArt(std::string_view file);  // of the folder resources/

void DrawArt(Canvas& canvas, Point at, const Surface& picture);

}  // namespace platform
