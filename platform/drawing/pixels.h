// Pixels as words. Whatever the depth of a picture, drawing works on runs of 32-bit words, each holding one
// stored pixel value; here are the ways from rows of a picture to such words and back, the rule by which
// source, pattern and target combine, and the translation of one picture's values into another's.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/drawing/surface.h"

namespace platform {

// Runs are handled in pieces of this many pixels, so that the words in between stay on the stack.
constexpr int kPixelRun = 512;

// Four pixels at a time: operators work on these as on single words.
using FourWords [[gnu::vector_size(16)]] = uint32_t;

// The high byte of 32-bit words is 0 in surfaces; that of foreign bitmaps comes as it is.
void ReadPixels(const uint8_t* row, int bitsPerPixel, int x, std::span<uint32_t> values);
void WritePixels(uint8_t* row, int bitsPerPixel, int x, std::span<const uint32_t> values);

// The word of a pixel of 24 or 32 bits, and back.
constexpr uint32_t TrueValue(Color color) {
    return (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}
constexpr Color ColorOfTrueValue(uint32_t value) { return TrueValue(value); }

constexpr uint32_t LargestValue(int bitsPerPixel) {
    return bitsPerPixel >= 24 ? 0xFFFFFF : (1U << bitsPerPixel) - 1;
}

// The entry nearest to the colour; the first of equals.
uint32_t NearestColor(std::span<const Color> colors, Color color);

// How the bits of pattern, source and target make the new target: bit (4 x pattern + 2 x source + target).
using TruthTable = uint8_t;

constexpr TruthTable kTableSource = 0xCC;
constexpr TruthTable kTablePattern = 0xF0;
constexpr TruthTable kTableTarget = 0xAA;

constexpr TruthTable TableOf(uint32_t rasterOp) { return static_cast<TruthTable>(rasterOp >> 16); }

constexpr bool UsesPattern(TruthTable table) { return ((table >> 4 ^ table) & 0x0F) != 0; }
constexpr bool UsesSource(TruthTable table) { return ((table >> 2 ^ table) & 0x33) != 0; }
constexpr bool UsesTarget(TruthTable table) { return ((table >> 1 ^ table) & 0x55) != 0; }

// Combines `count` words in place. Source and pattern are read only where the table uses them.
void CombinePixels(uint32_t* target, const uint32_t* source, const uint32_t* pattern, int count,
                   TruthTable table, uint32_t largestValue);

}  // namespace platform
