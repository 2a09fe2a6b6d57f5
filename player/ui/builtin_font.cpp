/*
 * Turns a font number of the player's interface into a platform font, by a search through a small
 * fixed table.
 */
#include "player/ui/builtin_font.h"

namespace player {

namespace {

struct BuiltinFont {
    int number;
    int height;  // of the whole cell
    int weight;
    uint8_t pitchAndFamily;
    const char* face;
};

constexpr uint8_t kSans = 0x22, kSerif = 0x12;  // both of variable pitch

// The numbers have gaps, so entries are found by their number field and not by position. Heights
// are positive, which asks for the height of the cell; a negative one would mean the em square, as
// in FontEntry.
constexpr BuiltinFont kFonts[] = {
    {1, 13, 400, kSans, "Helv"},           {7, 14, 700, kSans, "Helv"},           {8, 14, 700, kSans, "Helv"},
    {9, 14, 400, kSans, "Helv"},           {10, 14, 700, kSans, "Helv"},          {11, 12, 400, kSerif, ""},
    {15, 20, 400, kSans, "MS Sans Serif"}, {16, 24, 400, kSans, "MS Sans Serif"},
};

}  // namespace

std::shared_ptr<const platform::Font> GetBuiltinFont(int number) {
    for (const BuiltinFont& font : kFonts) {
        if (font.number != number) continue;
        platform::FontRequest request;
        request.height = font.height;
        request.weight = font.weight;
        request.pitchAndFamily = font.pitchAndFamily;
        request.face = font.face;
        return platform::GetFont(request);
    }
    return platform::GetFont(platform::StockFont::kSystem);
}

}  // namespace player
