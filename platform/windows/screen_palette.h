// Which program's colours a screen of 256 colours shows (screen_colors.h). On a true-colour screen nobody asks.
#pragma once

#include <span>

#include "platform/drawing/palette.h"
#include "platform/drawing/screen_colors.h"
#include "platform/system/types.h"

namespace platform {

enum class PaletteUse {
    kKeepsSystemColors,
    kTakesAllEntries,  // all but black and white, in which windows are then drawn
};
PaletteUse GetSystemPaletteUse();
// So many entries at each end of the screen's table stay the system's.
constexpr size_t SystemColorsAtEachEnd(PaletteUse use) {
    return use == PaletteUse::kKeepsSystemColors ? kSystemColors / 2 : 1;
}

// Gives the palette's colours the entries that are not the system's, in their order and as far as they reach. When that
// has changed what is seen, every top-level window hears of it (kWmPaletteChanged, with the window whose palette it is).
void RealizePalette(WindowId window, const Palette& palette, PaletteUse use);

// For plug-ins that let colours cycle: the animated entries of that palette, from `first` on, get other colours, and so
// does at once whatever shows them. Nobody is told, and nothing is drawn anew.
void AnimatePalette(size_t first, std::span<const Color> colors);

}  // namespace platform
