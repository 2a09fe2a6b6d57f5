/*
 * Builds a full screen table from a palette in three parts: the first system colours, the
 * palette's own, the last system colours. Own colours that the system already has, or that came
 * before, are dropped first. If the rest still exceeds the room in the middle, ReduceColors thins
 * it out.
 */
#include "player/display/drawing/palette_fit.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <ranges>
#include <vector>

namespace player {

using namespace platform;

namespace {

int ColorDistance(Color a, Color b) {
    return std::abs(Red(a) - Red(b)) + std::abs(Green(a) - Green(b)) + std::abs(Blue(a) - Blue(b));
}

// Removes the `count` colours that lie nearest to one of the others.
void ReduceColors(std::vector<Color>& colors, const std::vector<Color>& others, size_t count) {
    std::vector<int> distances;
    for (Color color : colors) {
        int nearest = INT32_MAX;
        for (Color other : others) nearest = std::min(nearest, ColorDistance(color, other));
        distances.push_back(nearest);
    }
    std::vector<size_t> order(colors.size());
    std::iota(order.begin(), order.end(), size_t{0});
    // The sort is stable, so of equally near colours the earlier one goes first.
    std::ranges::stable_sort(order, {}, [&](size_t i) { return distances[i]; });
    order.resize(count);
    // Erasing from the highest index down keeps the lower ones valid: for 2 and 5, erasing 2 first
    // would move the colour at 5 to 4.
    std::ranges::sort(order, std::greater());
    for (size_t i : order) colors.erase(colors.begin() + static_cast<ptrdiff_t>(i));
}

}  // namespace

Palette FitPaletteToSystem(const Palette& palette, PaletteUse use) {
    const size_t atEachEnd = SystemColorsAtEachEnd(use);
    const auto first = SystemColors().first(atEachEnd), last = SystemColors().last(atEachEnd);
    std::vector<Color> kept(first.begin(), first.end());
    kept.insert(kept.end(), last.begin(), last.end());

    std::vector<Color> own;
    for (Color color : palette.colors | std::views::take(kScreenColors)) {
        if (std::ranges::find(kept, color) == kept.end() && std::ranges::find(own, color) == own.end())
            own.push_back(color);
    }
    const size_t room = kScreenColors - kept.size();
    if (own.size() > room) ReduceColors(own, kept, own.size() - room);
    // If there are too few, zero entries fill the gap, so that the last system colours still end
    // the table.
    own.resize(room);

    Palette fitted;
    fitted.colors.assign(first.begin(), first.end());
    fitted.colors.insert(fitted.colors.end(), own.begin(), own.end());
    fitted.colors.insert(fitted.colors.end(), last.begin(), last.end());
    fitted.flags.resize(atEachEnd);
    fitted.flags.resize(atEachEnd + room, kEntryOfItsOwn);
    return fitted;
}

}  // namespace player
