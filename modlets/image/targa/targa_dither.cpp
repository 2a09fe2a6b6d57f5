/*
 * Turns RGB rows into indices of a fixed palette by carrying the error of one pixel to its right
 * neighbour. DitherRowTo332 seeds the generator with the row number and draws new offsets for each
 * stretch of pixels. It measures errors with the same level functions that build FixedPalette, so
 * the two have to change together.
 */
#include "modlets/image/targa/targa_dither.h"

#include <algorithm>

namespace {

constexpr std::array<uint32_t, 32> kFirstState = {
    0x4C849220, 0x87144B93, 0x4120128F, 0x0F143130, 0xF71A1BFC, 0x357FBC5A, 0x02FBCD4F, 0x85750621,
    0xBC69F265, 0x0942DC06, 0x28738582, 0xE9BB466A, 0xFC80BE13, 0x3D2BD371, 0x04524A7C, 0x0E111600,
    0xE12656F1, 0xCE0C3F08, 0xAE6CFF55, 0x25B2116A, 0xDB7ACA58, 0xB1DCEC40, 0xFFF3F4EC, 0x5E06E22D,
    0x3D5DF972, 0x1DFC388C, 0x568C4396, 0x77616364, 0xB54C3950, 0x5B11BB37, 0x47D43398, 0x646C2D64};

constexpr uint8_t LevelOfThreeBits(int bits) { return static_cast<uint8_t>(bits * 36 + bits / 2); }
constexpr uint8_t LevelOfTwoBits(int bits) { return static_cast<uint8_t>(bits * 85); }

}  // namespace

Palette FixedPalette() {
    Palette palette;
    for (int i = 0; i < 256; ++i)
        palette[static_cast<size_t>(i)] =
            PaletteEntry(LevelOfThreeBits(i >> 5), LevelOfThreeBits(i >> 2 & 7), LevelOfTwoBits(i & 3));
    return palette;
}

uint32_t Dither::RandomNext() {
    const uint32_t value = state_[index_];
    state_[(index_ + 32 - 15) % 32] ^= value;
    state_[(index_ + 32 - 9) % 32] ^= value;
    index_ = (index_ + 1) % 32;
    return value;
}

void Dither::RandomSeed(int32_t count) {
    state_ = kFirstState;
    for (; count > 0; --count) RandomNext();
    // Drawn into an array of its own, because RandomNext still reads and changes state_ meanwhile.
    std::array<uint32_t, 32> drawn;
    for (uint32_t& value : drawn) value = RandomNext();
    state_ = drawn;
    index_ = 0;
}

void Dither::DitherRowTo332(int32_t rowNumber, const uint8_t* rgb, std::span<uint8_t> indices) {
    RandomSeed(rowNumber);
    int red = 0, green = 0, blue = 0;
    uint32_t pixelsLeft = 0;
    for (uint8_t& index : indices) {
        if (pixelsLeft == 0) {
            // Replaces the carried error by offsets smaller than one palette step: at most 31
            // against 36, and for blue 63 against 85.
            red = static_cast<int>(RandomNext() % 63) - 31;
            green = static_cast<int>(RandomNext() % 63) - 31;
            blue = static_cast<int>(RandomNext() % 127) - 63;
            pixelsLeft = (RandomNext() & 15) + 16;
        }
        --pixelsLeft;
        // Holding the sums to 0 to 255 keeps the shifted values below within three and two bits.
        red = std::clamp(red + *rgb++, 0, 255);
        green = std::clamp(green + *rgb++, 0, 255);
        blue = std::clamp(blue + *rgb++, 0, 255);
        index = static_cast<uint8_t>((red & 0xE0) | green >> 5 << 2 | blue >> 6);
        // A red of 100 takes level 3, which is 109, and carries -9; a second 100 then counts as
        // 91, takes level 2, which is 73, and carries 18.
        red -= LevelOfThreeBits(red >> 5);
        green -= LevelOfThreeBits(green >> 5);
        blue -= LevelOfTwoBits(blue >> 6);
    }
}
