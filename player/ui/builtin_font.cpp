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

constexpr BuiltinFont kFonts[] = {
    {1, 13, 400, 0x22, "Helv"},           {7, 14, 700, 0x22, "Helv"},           {8, 14, 700, 0x22, "Helv"},
    {9, 14, 400, 0x22, "Helv"},           {10, 14, 700, 0x22, "Helv"},          {11, 12, 400, 0x12, ""},
    {15, 20, 400, 0x22, "MS Sans Serif"}, {16, 24, 400, 0x22, "MS Sans Serif"},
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
