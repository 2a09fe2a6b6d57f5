/*
 * Keeps the one presentation palette of the player and decides when the screen is to show it.
 * Palettes set by table, reset or restored run through ApplyPalette, which fits them and takes
 * their checksum; adopted ones go straight to SetPresentationPalette. Realizing needs a palette
 * screen, a current palette and a background count of 0. The listener learns of other colours
 * directly on a true-colour screen, and through OnPaletteChanged on a palette screen.
 */
#include "player/display/drawing/piece_palette.h"

#include <bit>
#include <optional>
#include <sstream>
#include <string>

#include "platform/drawing/pixels.h"
#include "platform/drawing/screen_colors.h"
#include "platform/windows/windows.h"
#include "player/display/drawing/draw_style.h"
#include "player/display/drawing/palette_fit.h"
#include "player/store/icons/icon_items.h"
#include "resources/resources.h"

namespace player {

using platform::PaletteUse;

namespace {

constexpr NodeId kRoot = MakeId(kPieceSlot, kPieceRootNumber);

// A checksum of 0 marks a palette that stored indexes must not be matched with. With isDefault
// set, the state is saved with an empty palette in place of these colours.
struct PresentationPalette {
    Palette palette;
    uint32_t checksum = 0;
    bool isDefault = false;
    PaletteUse use = PaletteUse::kKeepsSystemColors;
};
std::optional<PresentationPalette> current;
bool playerIsActive = false;
int backgroundCount = 0;
void (*tellChange)() = [] {};

Color RootColor(uint16_t item, Color otherwise) {
    // The mask drops the bits of the stored value that lie outside a colour.
    return WorldReadNodeItem4(kRoot, item).value_or(otherwise) & platform::kWhite;
}

bool HasPaletteScreen() { return platform::ScreenDepth() == platform::kPaletteDepth; }

PaletteUse UseOf(bool takesAllEntries) {
    return takesAllEntries ? PaletteUse::kTakesAllEntries : PaletteUse::kKeepsSystemColors;
}
PaletteUse UseByPiece() { return UseOf(Setting(kRoot, kPieceTakesAllColors)); }

// An empty table asks for the piece's own palette, and for the stock one of 256 colours if the
// piece has none that can be used.
Palette CreatePaletteFromTable(Palette table, PaletteUse use) {
    if (table.colors.empty()) {
        std::optional<Palette> own = platform::DecodePalette(WorldGetNodeItemPtr(kRoot, kPaletteItem));
        table = own && !own->colors.empty() ? std::move(*own) : StockPalette(256);
    }
    return HasPaletteScreen() ? FitPaletteToSystem(table, use) : table;
}

void RealizePresentationPalette(PaletteUse use) {
    if (HasPaletteScreen() && current && backgroundCount == 0)
        platform::RealizePalette(platform::GetMainWindow(), current->palette, use);
}

void ShowPaletteWhileActive() {
    if (playerIsActive && current) RealizePresentationPalette(current->use);
}

void SetPresentationPalette(PresentationPalette palette) {
    // Compared before `current` is overwritten; a change of use or flags alone does not count as
    // other colours.
    const bool differs = !current || current->palette.colors != palette.palette.colors;
    current = std::move(palette);
    ShowPaletteWhileActive();
    if (differs && !HasPaletteScreen()) tellChange();  // else the screen tells whether it shows other colours
}

void ApplyPalette(Palette table, PaletteUse use) {
    // Has to be asked before the table is moved away. For the same reason the checksum is taken
    // before the palette is moved into its record.
    const bool isDefault = table.colors.empty();
    Palette palette = CreatePaletteFromTable(std::move(table), use);
    const uint32_t checksum = PaletteChecksum(palette);
    SetPresentationPalette({std::move(palette), checksum, isDefault, use});
}

}  // namespace

Color PieceWindowColor() {
    if (Setting(kRoot, kPieceSystemBackground)) return platform::GetSysColor(platform::kColorWindow);
    return RootColor(kBackgroundColorItem, platform::kWhite);
}

Color PieceTransparentColor() { return RootColor(kTransparentColorItem, platform::Rgb(255, 0, 255)); }

const Palette* GetPiecePalette() { return current ? &current->palette : nullptr; }
uint32_t GetPaletteChecksum() { return current ? current->checksum : 0; }

const Palette* PaletteOfIndexes(uint32_t checksum) {
    // Without a palette, or with an adopted one, the current checksum is 0 too, so 0 must be ruled
    // out before the comparison.
    return HasPaletteScreen() && checksum != 0 && checksum == GetPaletteChecksum() ? GetPiecePalette()
                                                                                   : nullptr;
}

bool ChangePiecePalette(Palette palette, unsigned flags, bool adopt) {
    if (palette.colors.empty()) return false;
    // Without a flag the present use stays. Later tests override earlier ones: flags 4 and 1
    // together give kTakesAllEntries.
    PaletteUse use = current ? current->use : PaletteUse::kKeepsSystemColors;
    if ((flags & kPaletteAsThePieceSays) != 0) use = UseByPiece();
    if ((flags & kPaletteKeepsSystemColors) != 0) use = PaletteUse::kKeepsSystemColors;
    if ((flags & kPaletteTakesAllEntries) != 0) use = PaletteUse::kTakesAllEntries;
    if (adopt) {
        // Taken as it is, without fitting; the checksum keeps its default of 0.
        SetPresentationPalette({.palette = std::move(palette), .use = use});
    } else {
        ApplyPalette(std::move(palette), use);
    }
    return true;
}

void ResetPiecePalette() { ApplyPalette({}, UseByPiece()); }
void DeletePiecePalette() { current.reset(); }
void SetPaletteListener(void (*changed)()) { tellChange = changed; }

void OnQueryNewPalette() {
    playerIsActive = true;
    ShowPaletteWhileActive();
}

void OnDeactivatePalette() {
    playerIsActive = false;
    // Realized directly, since ShowPaletteWhileActive does nothing once the player is inactive.
    // The use in `current` is untouched and applies again on the next activation.
    RealizePresentationPalette(PaletteUse::kKeepsSystemColors);
}

// A change by the main window itself must not be answered by realizing again, which would set off
// the next change.
void OnPaletteChanged(platform::WindowId by) {
    by == platform::GetMainWindow() ? tellChange() : ShowPaletteWhileActive();
}

Palette CreatePiecePalette() { return CreatePaletteFromTable({}, UseByPiece()); }

Palette StockPalette(int size) {
    Palette palette;
    std::istringstream file{std::string(resources::File("palettes/" + std::to_string(size) + ".txt"))};
    for (std::string line; std::getline(file, line);) {
        // Text from # to the end of the line is a remark; without one, find gives npos and the
        // whole line is read as hexadecimal numbers.
        std::istringstream colors(line.substr(0, line.find('#')));
        for (uint32_t value = 0; colors >> std::hex >> value;)
            palette.colors.push_back(platform::ColorOfTrueValue(value));
    }
    return palette;
}

uint32_t PaletteChecksum(const Palette& palette) {
    uint32_t sum = 0;
    // The rotation makes the order of neighbouring bytes count: 1, 2 gives 0x01000002, but 2, 1
    // gives 0x02000001.
    for (uint8_t byte : EncodePalette(palette)) sum = std::rotr(sum, 8) ^ byte;
    return sum;
}

Bytes SavePaletteState() {
    ByteWriter state;
    state.U16(0);
    state.U16(!current || current->use == PaletteUse::kKeepsSystemColors);
    state.Raw(EncodePalette(!current || current->isDefault ? Palette() : current->palette));
    return state.Take();
}

void RestorePaletteState(std::span<const uint8_t> state) {
    ByteReader reader(state);
    const uint16_t form = reader.U16();
    const bool keepsSystemColors = reader.U16() != 0;
    std::optional<Palette> palette = platform::DecodePalette(reader.Span(reader.left()));
    // An empty palette is valid here: ApplyPalette turns it into the piece's own, with the saved
    // use. Another form or an undecodable palette falls back to the use that the piece names.
    if (form == 0 && palette) {
        ApplyPalette(std::move(*palette), UseOf(!keepsSystemColors));
    } else {
        ResetPiecePalette();
    }
}

// Calls must come in pairs. Above 0 the realizing is held back; the call that returns the count to
// 0 shows the palette again if the player is active.
void AdjustPaletteBackgroundCount(bool up) {
    backgroundCount += up ? 1 : -1;
    ShowPaletteWhileActive();
}
int GetPaletteBackgroundCount() { return backgroundCount; }

}  // namespace player
