/*
 * Recognises a palette file by its first bytes and turns its colours into a palette.
 * ReadPaletteFile picks the reader by signature, and both readers check the length before they
 * look at a field. What they return must then pass one common test on the number of colours.
 */
#include "player/display/drawing/palette_file.h"

#include <algorithm>

#include "player/core/bytes.h"
#include "player/display/drawing/dib_tools.h"

namespace player {

using platform::Palette;

namespace {

constexpr size_t kMostColors = 256;

bool HasAt(std::span<const uint8_t> head, size_t at, std::string_view text) {
    return head.size() >= at + text.size() && std::ranges::equal(head.subspan(at, text.size()), text);
}

std::optional<Palette> ReadRiffPalette(std::span<const uint8_t> head) {
    constexpr size_t kPaletteAt = 20;
    if (head.size() < kPaletteAt || !HasAt(head, 8, "PAL ") || !HasAt(head, 12, "data")) return std::nullopt;
    return platform::DecodePalette(head.subspan(kPaletteAt));
}

// Just one header length is accepted, because the colour table is looked for directly behind a
// header of that length.
std::optional<Palette> ReadBitmapPalette(std::span<const uint8_t> head) {
    constexpr size_t kHeaderAt = 14, kTableAt = kHeaderAt + kDibHeaderSize;
    if (head.size() < kTableAt || LoadU32(&head[kHeaderAt]) != kDibHeaderSize) return std::nullopt;
    auto count = static_cast<size_t>(DibColorCount(*ReadDibHeader(head.subspan(kHeaderAt))));

    Palette palette;
    for (ByteReader table(head.subspan(kTableAt)); palette.colors.size() < count;) {
        std::span<const uint8_t> entry = table.Span(4);
        if (!table.ok()) return std::nullopt;
        // Blue comes first in the file and the fourth byte is ignored: 10 20 30 0 becomes Rgb(30,
        // 20, 10).
        palette.colors.push_back(platform::Rgb(entry[2], entry[1], entry[0]));
    }
    return palette;
}

}  // namespace

std::optional<Palette> ReadPaletteFile(std::span<const uint8_t> head) {
    std::optional<Palette> palette;
    if (HasAt(head, 0, "RIFF")) palette = ReadRiffPalette(head);
    if (HasAt(head, 0, "BM")) palette = ReadBitmapPalette(head);
    // No colours, or 257 and more, count as no palette.
    return palette && !palette->colors.empty() && palette->colors.size() <= kMostColors ? palette
                                                                                        : std::nullopt;
}

}  // namespace player
