// The colours of the screen. A pixel of a true-colour screen says itself what it looks like. On a screen of 256
// colours it is an index into one table, which the screen shares with all surfaces that are made for it
// (Surface::ForScreen): a changed entry changes what has been drawn long ago.
#pragma once

#include <span>

#include "platform/system/types.h"

namespace platform {

constexpr int kTrueColorDepth = 32;
constexpr int kPaletteDepth = 8;

int ScreenDepth();                      // bits of a pixel: one of the two
void SetScreenDepth(int bitsPerPixel);  // counts for the surfaces that are made from now on

// The table has 256 entries. Its first ten and its last ten belong to the system, so that windows keep their looks
// whatever a program does with the others. The very first is always black and the very last white: masks and inverting
// inks work on indexes.
constexpr size_t kScreenColors = 256, kSystemColors = 20;
std::span<const Color, kSystemColors> SystemColors();
std::span<Color> ScreenColors();

}  // namespace platform
