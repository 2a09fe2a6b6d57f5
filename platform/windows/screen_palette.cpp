#include "platform/windows/screen_palette.h"

#include <algorithm>
#include <utility>

#include "platform/windows/screen.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

PaletteUse systemUse = PaletteUse::kKeepsSystemColors;
Palette shown;

// Entries stay in their order, so that a palette with other colours in the same places tints what is there. A palette of
// the table's size has left room for the system's colours; any other begins behind the first of them.
size_t PlaceOfFirstEntry() {
    return shown.colors.size() == kScreenColors ? 0 : SystemColorsAtEachEnd(systemUse);
}

void SetScreenColor(size_t place, Color color) {
    constexpr Color kNearlyWhite = Rgb(254, 254, 254);  // masks need the one white entry to be found
    const size_t kept = SystemColorsAtEachEnd(systemUse);
    if (place >= kept && place < kScreenColors - kept)
        ScreenColors()[place] = color == kWhite ? kNearlyWhite : color;
}

void SetScreenColors() {
    const size_t kept = SystemColorsAtEachEnd(systemUse);
    std::ranges::fill(ScreenColors(), kBlack);
    std::ranges::copy(SystemColors().first(kept), ScreenColors().begin());
    std::ranges::copy(SystemColors().last(kept), ScreenColors().end() - static_cast<ptrdiff_t>(kept));
    for (size_t i = 0; i < shown.colors.size(); ++i) SetScreenColor(PlaceOfFirstEntry() + i, shown.colors[i]);
}

}  // namespace

PaletteUse GetSystemPaletteUse() { return systemUse; }

void RealizePalette(WindowId window, const Palette& palette, PaletteUse use) {
    const std::vector<Color> before(ScreenColors().begin(), ScreenColors().end());
    const bool useChanges = std::exchange(systemUse, use) != use;
    shown = palette;
    SetScreenColors();
    if (!useChanges && std::ranges::equal(before, ScreenColors())) return;
    Surface& screen = ScreenSurface();
    screen.MarkChanged(screen.bounds());
    WindowWork work;
    if (useChanges)
        ResizeScreen({screen.width(), screen.height()});  // frames and controls have other colours
    for (WindowId other : NumbersOf(Windows().onScreen)) SendMessage(other, kWmPaletteChanged, window, 0);
}

void AnimatePalette(size_t first, std::span<const Color> colors) {
    for (size_t i = first; i < shown.flags.size() && i - first < colors.size(); ++i) {
        if ((shown.flags[i] & kAnimatedEntry) != 0)
            SetScreenColor(PlaceOfFirstEntry() + i, colors[i - first]);
    }
    ScreenSurface().MarkChanged(ScreenSurface().bounds());
}

}  // namespace platform
