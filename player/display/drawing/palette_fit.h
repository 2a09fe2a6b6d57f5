// A palette made ready for a screen of 256 colours, where the system keeps entries at both ends of the table.
#pragma once

#include "platform/windows/screen_palette.h"

namespace player {

// As many entries as the screen has. The palette's own colours lie between those of the system, each but once; when
// there are too many of them, those go that the system's colours replace best.
platform::Palette FitPaletteToSystem(const platform::Palette& palette, platform::PaletteUse use);

}  // namespace player
