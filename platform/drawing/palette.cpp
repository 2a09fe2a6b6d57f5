/*
 * Converts palettes to and from their stored form, a head of 4 bytes and then 4 bytes for each
 * entry. Decoding leaves the flags as short as possible, and encoding writes 0 for those not
 * there.
 */
#include "platform/drawing/palette.h"

#include "platform/drawing/pixels.h"

namespace platform {

namespace {

constexpr size_t kHeadSize = 4;
constexpr size_t kEntrySize = 4;

}  // namespace

uint32_t Palette::NearestIndex(Color color) const { return NearestColor(colors, color); }

std::optional<Palette> DecodePalette(std::span<const uint8_t> stored) {
    if (stored.size() < kHeadSize) return {};
    const auto count = static_cast<size_t>(stored[2] | stored[3] << 8);
    // Only whole entries count: 11 bytes hold one, since (11 - 4) / 4 is 1.
    if (count > (stored.size() - kHeadSize) / kEntrySize) return {};
    Palette palette;
    for (size_t i = 0; i < count; ++i) {
        const uint8_t* entry = &stored[kHeadSize + i * kEntrySize];
        palette.colors.push_back(Rgb(entry[0], entry[1], entry[2]));
        if (entry[3] == 0) continue;
        // Fills the gap with zeros. If only entry 3 has flags, the list becomes 0, 0, 0 and its
        // own; unflagged entries behind it add nothing.
        palette.flags.resize(i);
        palette.flags.push_back(entry[3]);
    }
    return palette;
}

std::vector<uint8_t> EncodePalette(const Palette& palette) {
    const size_t count = palette.colors.size();
    std::vector<uint8_t> stored = {0x00, 0x03, static_cast<uint8_t>(count), static_cast<uint8_t>(count >> 8)};
    for (size_t i = 0; i < count; ++i) {
        const Color color = palette.colors[i];
        for (int part : {Red(color), Green(color), Blue(color)}) stored.push_back(static_cast<uint8_t>(part));
        stored.push_back(i < palette.flags.size() ? palette.flags[i] : 0);
    }
    return stored;
}

}  // namespace platform
