// The nearest of up to 256 colours for each pixel of a picture in true colour; the same answers as NearestColor. The
// colour space is parted into cubes, and the first pixel that falls into one finds out which colours can be the nearest
// there, which are but a few.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "platform/system/types.h"

namespace platform {

class ColorFinder {
 public:
    // Kept as long as the same colours are asked for.
    static std::shared_ptr<ColorFinder> For(std::span<const Color> colors);

    explicit ColorFinder(std::span<const Color> colors);
    void ToIndexes(std::span<uint32_t> trueValues);

 private:
    static constexpr int kBits = 4, kSide = 256 >> kBits;  // of a cube

    uint32_t Find(int red, int green, int blue);
    uint32_t ListColorsNear(int red, int green, int blue);

    std::vector<Color> colors_;
    // Each begins with its length. An entry is a colour with its index in the highest byte.
    std::vector<uint32_t> lists_;
    std::vector<uint32_t> listOfCube_;  // 0: not made yet
};

}  // namespace platform
