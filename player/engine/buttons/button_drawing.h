// A button as a whole: where its graphic and its label lie in a rectangle, and from that its picture, its size and
// what a click hits. The buttons of the presentation and those that are windows all come here.
#pragma once

#include <string_view>

#include "player/engine/buttons/button_looks.h"

namespace player {

// The label has a text style of the button's file.
void DrawButton(Canvas& canvas, ButtonRef button, std::string_view label, const Rect& rect,
                const ButtonLook& look);
// Here the label has a built-in font; 0 is the usual one.
void DrawButtonInControl(Canvas& canvas, uint16_t number, std::string_view label, const Rect& rect,
                         ButtonState state, int font);
constexpr int kButtonLabelFont = 13;

// The rectangle around all that the button's states show, centred on the placement. With `fit` the button is laid out
// in the placement, else it takes the size that suits its label.
Rect ButtonBounds(ButtonRef button, std::string_view label, const Rect& placement, bool fit);
bool ButtonHitTest(Point point, const Rect& rect, ButtonState state, ButtonRef button);

}  // namespace player
