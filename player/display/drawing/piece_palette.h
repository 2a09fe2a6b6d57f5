// The colours of the open piece, and the presentation palette: the piece's own, the stock one, or whichever a script
// or plug-in has set. It gives palette indexes their meaning, and is saved with the run. On a screen of 256 colours it
// is fitted around those of the system, and the screen shows it as long as the player is active; on a true-colour screen
// it changes no pixel. PieceWindowColor stands in draw_style.h.
#pragma once

#include <cstdint>
#include <span>

#include "platform/drawing/palette.h"
#include "player/core/bytes.h"

namespace player {

using platform::Palette;

platform::Color PieceTransparentColor();  // magenta unless the piece names one

const Palette* GetPiecePalette();  // null until a piece has been opened
uint32_t GetPaletteChecksum();     // 0: nothing may be kept for this palette
// What stored indexes name that were made for a palette of this checksum. Null when their colours count instead: on a
// true-colour screen, and when another palette is there.
const Palette* PaletteOfIndexes(uint32_t checksum);

enum PaletteFlags : unsigned {
    kPaletteTakesAllEntries = 1,  // all but black and white
    kPaletteKeepsSystemColors = 4,
    kPaletteAsThePieceSays = 8,
};
// False for a palette without colours. An adopted one may still be changed by its maker and has no checksum.
bool ChangePiecePalette(Palette palette, unsigned flags, bool adopt);
void ResetPiecePalette();
void DeletePiecePalette();
void SetPaletteListener(void (*changed)());  // start-up: who is told when the colours have become others

// The main window, on a screen of 256 colours: it has become active; it is active no more; a window has changed the
// colours of the screen.
void OnQueryNewPalette();
void OnDeactivatePalette();
void OnPaletteChanged(platform::WindowId by);

Palette CreatePiecePalette();    // the one that ResetPiecePalette sets
Palette StockPalette(int size);  // of 16 or 256 colours
uint32_t PaletteChecksum(const Palette& palette);

// A word of 0, whether system colours are kept, and the stored palette, which is empty for the piece's own.
Bytes SavePaletteState();
void RestorePaletteState(std::span<const uint8_t> state);  // an unusable state gives the piece's own palette

// Movie drivers that bring a palette of their own count themselves here while they play: the screen keeps its colours.
void AdjustPaletteBackgroundCount(bool up);
int GetPaletteBackgroundCount();

}  // namespace player
