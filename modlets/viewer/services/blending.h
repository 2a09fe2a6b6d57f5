// Drawing through an alpha picture of 8 bits: images that bring one along, and text that is drawn four times its
// size and reduced. The pixels below are fetched, mixed and put back, so any canvas will do.
#pragma once

#include <string_view>

#include "platform/drawing/canvas.h"
#include "platform/drawing/raster.h"
#include "zel/viewers.h"

// What shows where the alpha picture is 255.
struct BlendSource {
    enum class Kind { kImage, kColor, kInverse };  // the last: of what was there
    Kind kind = Kind::kImage;
    platform::PixelView alpha = {};
    platform::PixelView image = {};  // true colour, as large as the alpha picture
    platform::Color color = 0;
};

// Each pixel of `to` takes one of `from`; what lies outside the source changes nothing. False, with nothing drawn,
// when a rectangle is mirrored.
bool AlphaBlendToDC(platform::Canvas& canvas, const platform::Rect& to, const platform::Rect& from,
                    const BlendSource& source);

// With its baseline at `at`; answers how far it advances. The low word of the style: 0 smooth in the canvas's text
// colour, 1 with hard edges in `color`, 2 inverting. Other styles draw nothing.
int32_t RenderAntiAliasedText(platform::Canvas& canvas, platform::Point at, std::string_view text,
                              ZelFontCallback chooseFont, void* argument, uint32_t style,
                              platform::Color color);
