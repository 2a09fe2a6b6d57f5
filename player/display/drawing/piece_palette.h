// The colours of the open piece, and the presentation palette: the piece's own, the stock one, or whichever a script
// or plug-in has set. On the true-colour screen it is never fitted around system colours and changes no pixel. It
// gives palette indexes their meaning, and is saved with the run. PieceWindowColor stands in draw_style.h.
#pragma once

#include <cstdint>
#include <span>

#include "platform/drawing/palette.h"
#include "player/core/bytes.h"

namespace player {

using platform::Palette;

platform::Color PieceTransparentColor();  // magenta unless the piece names one

const Palette* GetPiecePalette();  // null until a piece has been opened
uint32_t GetPaletteChecksum();     // tells whether indexes made for a palette still hold; 0: they never do

enum PaletteFlags : unsigned {
    kPaletteTakesAllEntries = 1,
    kPaletteKeepsSystemColors = 4,
    kPaletteAsThePieceSays = 8,
};
// False for a palette without colours. An adopted one may still be changed by its maker and has no checksum.
bool ChangePiecePalette(Palette palette, unsigned flags, bool adopt);
void ResetPiecePalette();
void DeletePiecePalette();
void SetPaletteListener(void (*changed)());  // start-up: who is told when the colours have become others

Palette CreatePiecePalette();    // the one that ResetPiecePalette sets
Palette StockPalette(int size);  // of 16 or 256 colours
uint32_t PaletteChecksum(const Palette& palette);

// A word of 0, whether system colours are kept, and the stored palette, which is empty for the piece's own.
Bytes SavePaletteState();
void RestorePaletteState(std::span<const uint8_t> state);  // an unusable state gives the piece's own palette

// Movie drivers that bring a palette of their own count themselves here while they play.
void AdjustPaletteBackgroundCount(bool up);
int GetPaletteBackgroundCount();

}  // namespace player
