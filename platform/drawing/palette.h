// A list of colours that are asked for by index: a plain value that pieces carry, and that scripts and plug-ins set
// and read. Only a screen of 256 colours shows any of it (windows/screen_palette.h).
//
// Stored form, little-endian: version 0x300, the number of entries, then red, green, blue and flags of each.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/system/types.h"

namespace platform {

// Flags of an entry: its colour will change; it is not to be one with an equal entry of the screen.
constexpr uint8_t kAnimatedEntry = 1, kEntryOfItsOwn = 4;

struct Palette {
    std::vector<Color> colors;
    std::vector<uint8_t> flags;  // of the first entries; the others have none

    Color ColorAt(size_t index) const { return index < colors.size() ? colors[index] : kBlack; }
    uint32_t NearestIndex(Color color) const;  // the first of equals
    friend bool operator==(const Palette&, const Palette&) = default;
};

std::optional<Palette> DecodePalette(std::span<const uint8_t> stored);  // nothing when entries are missing
std::vector<uint8_t> EncodePalette(const Palette& palette);

}  // namespace platform
