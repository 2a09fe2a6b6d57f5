// What the player of metafiles reads out of single records: arguments, and the objects that records create.
#pragma once

#include <optional>
#include <span>
#include <variant>
#include <vector>

#include "platform/drawing/canvas.h"
#include "platform/drawing/metafile_format.h"

namespace platform {

// The arguments of one record, read in stored order. Behind their end all is 0.
class MetaWords {
 public:
    explicit MetaWords(std::span<const uint8_t> bytes) : bytes_(bytes) {}

    size_t left() const { return bytes_.size() / 2; }
    std::span<const uint8_t> rest() const { return bytes_; }
    // As many as there are; the filling to a whole word is skipped.
    std::span<const uint8_t> Bytes(size_t count);
    uint16_t Unsigned();
    int Signed() { return static_cast<int16_t>(Unsigned()); }
    uint32_t Long();
    Point YX();
    Point XY();
    Rect BackwardRect();
    Rect ForwardRect();

 private:
    std::span<const uint8_t> bytes_;
};

// Lengths are in the metafile's own units.
struct MetaFont {
    FontRequest request;
    int angle = 0;
};
using MetaPalette = std::vector<Color>;
constexpr size_t kMostPaletteEntries = 256;
using MetaRegion = std::vector<Rect>;
using MetaObject = std::variant<std::monostate, Pen, Brush, MetaFont, MetaPalette, MetaRegion>;

Color ReadMetaColor(MetaWords& words, const MetaPalette& palette);
// The rest of the record; `table` is kMetaDibColors or kMetaDibIndexes.
std::optional<DibView> ReadMetaDib(const MetaWords& words, int table, const MetaPalette& palette);
// The rest of the record: a bitmap in the form of the display that it was made for. Nothing unless it means the same
// here, as masks and true colours do.
std::optional<Surface> ReadMetaDeviceBitmap(MetaWords& words);

// Nothing for a kind of record that creates no object.
std::optional<MetaObject> ReadMetaObject(MetaKind kind, MetaWords& words, const MetaPalette& palette);

}  // namespace platform
