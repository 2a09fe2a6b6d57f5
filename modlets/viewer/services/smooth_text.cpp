// RenderAntiAliasedText of blending.h. Characters keep the advances of the canvas's own font; each one is drawn
// large, squeezed into four times that room and reduced.
#include "modlets/viewer/services/blending.h"

using namespace platform;

namespace {

constexpr int kScale = 4;
enum Style : uint32_t { kSmooth = 0, kHard = 1, kInverting = 2 };

// The widths of what hangs over to the left, of the advance, and of what hangs over to the right.
using Parts = std::array<int, 3>;
constexpr int Sum(const Parts& parts) { return parts[0] + parts[1] + parts[2]; }
constexpr int DividedUp(int value, int divisor) { return (value + divisor - 1) / divisor; }

std::shared_ptr<const Font> CreateTextFont(const Font& font) {
    FontRequest request = font.request();
    request.face = font.faceName();
    request.height = kScale * font.metrics().height;
    request.width = kScale * font.metrics().averageWidth;
    request.strikeOut = request.smooth = false;
    return GetFont(request);
}

// Black on white, with its parts as wide as `wanted` says, times the scale.
Surface DrawLarge(const Canvas& large, std::string_view character, const Parts& own, const Parts& wanted,
                  int ascent, int height) {
    Surface drawn(Sum(own), height, 1);
    Canvas canvas(drawn);
    canvas.state.font = large.state.font;
    canvas.state.textAlign = kAlignBaseline;
    canvas.TextOut({own[0], ascent}, character, drawn.bounds(), true);

    Surface fitted(kScale * Sum(wanted), height, 1);
    Canvas fitting(fitted);
    for (int part = 0, from = 0, to = 0; const int width : own) {
        const int room = kScale * wanted[static_cast<size_t>(part++)];
        fitting.StretchBlt({to, 0, to + room, height}, drawn, {from, 0, from + width, height});
        from += width;
        to += room;
    }
    return fitted;
}

// 16 for each black pixel of a cell of 4 x 4, and 255 for all of them.
Surface ReduceMonoToCoverage(const Surface& mono, bool hasHardEdges) {
    constexpr uint8_t kOnesOfFourBits[] = {0, 1, 1, 2, 1, 2, 2, 3, 1, 2, 2, 3, 2, 3, 3, 4};
    Surface coverage(mono.width() / kScale, mono.height() / kScale, 8);
    for (int y = 0; y < coverage.height(); ++y) {
        for (int x = 0; x < coverage.width(); ++x) {
            int black = kScale * kScale;
            for (int row = 0; row < kScale; ++row)
                black -= kOnesOfFourBits[mono.Row(kScale * y + row)[x / 2] >> (x % 2 == 0 ? 4 : 0) & 15];
            coverage.Row(y)[x] =
                static_cast<uint8_t>(hasHardEdges && black > 0 ? 255 : std::min(16 * black, 255));
        }
    }
    return coverage;
}

}  // namespace

int32_t RenderAntiAliasedText(Canvas& canvas, Point at, std::string_view text, ZelFontCallback chooseFont,
                              void* argument, uint32_t style, Color color) {
    if (text.empty()) return 0;
    Surface nothing(1, 1, 1);
    Canvas large(nothing);
    if (chooseFont == nullptr || chooseFont(&large, &canvas, kScale, argument) == 0)
        large.state.font = CreateTextFont(*canvas.state.font);
    const Font& font = *large.state.font;
    const int ascent = DividedUp(font.metrics().ascent, kScale);
    const int height = ascent + DividedUp(font.metrics().descent, kScale);

    BlendSource source;
    source.kind = style == kInverting ? BlendSource::Kind::kInverse : BlendSource::Kind::kColor;
    source.color = style == kHard ? color & kWhite : canvas.state.textColor;
    int32_t total = 0;
    for (size_t length = 0; !text.empty(); text.remove_prefix(length)) {
        length = AnsiCharLength(text, 0);
        const AnsiCharacter code = AnsiCharAt(text, 0);
        // A blank that a justified line stretches takes all the room, so that its underline runs through it.
        const int room = canvas.state.font->Advance(code) + canvas.state.textExtra;
        const int advance = code == ' ' ? room : canvas.state.font->Advance(code);
        const int x = at.x + total;
        total += room;
        const CharWidths widths =
            font.metrics().outline ? font.Widths(code) : CharWidths{0, font.Advance(code), 0};
        const Parts own = {std::max(-widths.before, 0), widths.before + widths.ink + widths.after,
                           std::max(-widths.after, 0)};
        if (style > kInverting || own[1] <= 0) continue;
        const Parts wanted = {DividedUp(own[0] * advance, own[1]), advance,
                              DividedUp(own[2] * advance, own[1])};
        const Rect cell = Rect(0, 0, Sum(wanted), height).Offset(x - wanted[0], at.y - ascent);
        if (cell.empty() || !canvas.IsVisible(cell)) continue;
        const Surface coverage = ReduceMonoToCoverage(
            DrawLarge(large, text.substr(0, length), own, wanted, kScale * ascent, kScale * height),
            style == kHard);
        source.alpha = ViewOf(coverage);
        if (!AlphaBlendToDC(canvas, cell, coverage.bounds(), source)) return 0;
    }
    return total;
}
