#include "player/display/drawing/piece_palette.h"

#include <bit>
#include <optional>
#include <sstream>
#include <string>

#include "platform/drawing/pixels.h"
#include "platform/windows/windows.h"
#include "player/display/drawing/draw_style.h"
#include "player/store/icons/icon_items.h"
#include "resources/resources.h"

namespace player {

namespace {

constexpr NodeId kRoot = MakeId(kPieceSlot, kPieceRootNumber);

struct PresentationPalette {
    Palette palette;
    uint32_t checksum = 0;
    bool isDefault = false;
    bool keepsSystemColors = true;
};
std::optional<PresentationPalette> current;
int backgroundCount = 0;
void (*tellChange)() = [] {};

Color RootColor(uint16_t item, Color otherwise) {
    return WorldReadNodeItem4(kRoot, item).value_or(otherwise) & platform::kWhite;
}

void ApplyPalette(Palette palette, bool keepsSystemColors) {
    const bool isDefault = palette.colors.empty();
    if (isDefault) palette = CreatePiecePalette();
    const uint32_t checksum = PaletteChecksum(palette);
    const bool differs = !current || current->palette.colors != palette.colors;
    current = {std::move(palette), checksum, isDefault, keepsSystemColors};
    if (differs) tellChange();
}

}  // namespace

Color PieceWindowColor() {
    if (Setting(kRoot, kPieceSystemBackground)) return platform::GetSysColor(platform::kColorWindow);
    return RootColor(kBackgroundColorItem, platform::kWhite);
}

Color PieceTransparentColor() { return RootColor(kTransparentColorItem, platform::Rgb(255, 0, 255)); }

const Palette* GetPiecePalette() { return current ? &current->palette : nullptr; }
uint32_t GetPaletteChecksum() { return current ? current->checksum : 0; }

bool ChangePiecePalette(Palette palette, unsigned flags, bool adopt) {
    if (palette.colors.empty()) return false;
    bool keeps = !current || current->keepsSystemColors;
    if ((flags & (kPaletteKeepsSystemColors | kPaletteAsThePieceSays)) != 0) keeps = true;
    if ((flags & kPaletteTakesAllEntries) != 0) keeps = false;
    ApplyPalette(std::move(palette), keeps);
    if (adopt) current->checksum = 0;
    return true;
}

void ResetPiecePalette() { ApplyPalette({}, true); }
void DeletePiecePalette() { current.reset(); }
void SetPaletteListener(void (*changed)()) { tellChange = changed; }

Palette CreatePiecePalette() {
    std::optional<Palette> own = platform::DecodePalette(WorldGetNodeItemPtr(kRoot, kPaletteItem));
    return own && !own->colors.empty() ? std::move(*own) : StockPalette(256);
}

Palette StockPalette(int size) {
    Palette palette;
    std::istringstream file{std::string(resources::File("palettes/" + std::to_string(size) + ".txt"))};
    for (std::string line; std::getline(file, line);) {
        std::istringstream colors(line.substr(0, line.find('#')));
        for (uint32_t value = 0; colors >> std::hex >> value;)
            palette.colors.push_back(platform::ColorOfTrueValue(value));
    }
    return palette;
}

uint32_t PaletteChecksum(const Palette& palette) {
    uint32_t sum = 0;
    for (uint8_t byte : EncodePalette(palette)) sum = std::rotr(sum, 8) ^ byte;
    return sum;
}

Bytes SavePaletteState() {
    ByteWriter state;
    state.U16(0);
    state.U16(!current || current->keepsSystemColors);
    state.Raw(EncodePalette(!current || current->isDefault ? Palette() : current->palette));
    return state.Take();
}

void RestorePaletteState(std::span<const uint8_t> state) {
    ByteReader reader(state);
    const uint16_t form = reader.U16();
    const bool keepsSystemColors = reader.U16() != 0;
    std::optional<Palette> palette = platform::DecodePalette(reader.Span(reader.left()));
    if (form == 0 && palette) {
        ApplyPalette(std::move(*palette), keepsSystemColors);
    } else {
        ResetPiecePalette();
    }
}

void AdjustPaletteBackgroundCount(bool up) { backgroundCount += up ? 1 : -1; }
int GetPaletteBackgroundCount() { return backgroundCount; }

}  // namespace player
