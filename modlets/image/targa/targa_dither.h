// RGB rows as indices into a fixed palette with three bits of red, three of green and two of blue. What a pixel
// lacks is carried to the next, and every 16 to 31 pixels begin anew with random offsets, so that no pattern forms.
// The same image always gives the same indices.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "modlets/framework/pixel_rows.h"

Palette FixedPalette();

class Dither {
 public:
    void DitherRowTo332(int32_t rowNumber, const uint8_t* rgb, std::span<uint8_t> indices);

 private:
    uint32_t RandomNext();
    void RandomSeed(int32_t count);

    std::array<uint32_t, 32> state_ = {};
    size_t index_ = 0;
};
