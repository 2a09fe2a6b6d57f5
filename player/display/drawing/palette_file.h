// The files that scripts load a palette from: RIFF palettes, and bitmap files with a colour table.
#pragma once

#include <optional>
#include <span>

#include "platform/drawing/palette.h"

namespace player {

constexpr size_t kPaletteFileHead = 2048;  // the colours lie within so many bytes of the start

// Nothing for any other file, and for one that holds fewer colours than it says.
std::optional<platform::Palette> ReadPaletteFile(std::span<const uint8_t> head);

}  // namespace player
