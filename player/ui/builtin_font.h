// The fonts of the player's own user interface, by number: windoid captions are written in font 8, version text
// and lists in font 1, labels of drawn buttons in font 13.
#pragma once

#include <memory>

#include "platform/drawing/font.h"

namespace player {

// Never null: a number without a font of its own is the system font.
std::shared_ptr<const platform::Font> GetBuiltinFont(int number);

}  // namespace player
