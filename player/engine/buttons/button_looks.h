// The buttons that code draws: push button, check box and radio button, each in three looks. Only the graphic is drawn
// here; button_drawing.h puts the label on it.
#pragma once

#include "player/display/drawing/draw_style.h"
#include "player/engine/buttons/button_definitions.h"

namespace player {

struct ButtonColors {
    Color window = platform::kWhite;
    Color frame = platform::kBlack;
    Color face = platform::Rgb(192, 192, 192);
    Color highlight = platform::kWhite;
    Color shadow = platform::Rgb(128, 128, 128);
    Color buttonText = platform::kBlack;
    Color windowText = platform::kBlack;
};
ButtonColors GetButtonColors();  // those of the system when the piece asks for them

constexpr Color kDimmedGrey = platform::Rgb(127, 127, 127);
constexpr int kDefaultRing = 4;  // the rectangle of a Macintosh push button has this room around its face

struct ButtonLook {
    ButtonState state = ButtonState::kUp;
    bool isDefault = false;  // it has a ring
    bool isSlim = false;     // the older push button has square corners and thin edges
};
// A check box or radio button has a size of its own and stands in the middle of the rectangle.
void RenderButton(Canvas& canvas, ButtonStyle style, const Rect& rect, const ButtonLook& look);

// The edge is one pixel wide and lies inside the rectangle. Gives what is left within it.
Rect DrawBevel(Canvas& canvas, const Rect& rect, Color topLeft, Color bottomRight);
Rect CentredIn(const Rect& rect, platform::Size size);

}  // namespace player
