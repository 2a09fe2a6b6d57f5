/*
 * Turns pixels in true colour into indexes of the nearest table colour. `ToIndexes` asks `Find`
 * whenever the value changes; `Find` compares the colours listed for the pixel's cube and has
 * `ListColorsNear` make that list on the first visit. All lists are appended to one vector and
 * stay there, so `For` hands out the last finder again while the colours match.
 */
#include "platform/drawing/color_finder.h"

#include <algorithm>

#include "platform/drawing/pixels.h"

namespace platform {

namespace {

constexpr int Square(int value) { return value * value; }

// From a point to the nearest and to the farthest place of the stretch that begins at `from`.
constexpr auto kNearest = [](int at, int from, int length) {
    // For the 16 places from 32 on, a point at 50 is 50 - 32 - 15 = 3 away; one at 40 lies inside,
    // so 0 wins.
    return std::max(std::max(from - at, at - from - length + 1), 0);
};
constexpr auto kFarthest = [](int at, int from, int length) {
    return std::max(at - from, from + length - 1 - at);
};

}  // namespace

std::shared_ptr<ColorFinder> ColorFinder::For(std::span<const Color> colors) {
    static std::shared_ptr<ColorFinder> last;
    if (!last || !std::ranges::equal(colors, last->colors_)) last = std::make_shared<ColorFinder>(colors);
    return last;
}

// `lists_` starts with an unused element, so no list begins at 0.
ColorFinder::ColorFinder(std::span<const Color> colors)
    : colors_(colors.begin(), colors.end()), lists_(1), listOfCube_(size_t{1} << 3 * kBits) {}

void ColorFinder::ToIndexes(std::span<uint32_t> trueValues) {
    uint32_t lastValue = 0xFFFFFFFF, lastIndex = 0;  // no pixel has this value
    for (uint32_t& value : trueValues) {
        if (value != lastValue) {
            lastValue = value;
            lastIndex = Find(static_cast<int>(value >> 16 & 255), static_cast<int>(value >> 8 & 255),
                             static_cast<int>(value & 255));
        }
        value = lastIndex;
    }
}

uint32_t ColorFinder::Find(int red, int green, int blue) {
    // Red 200, green 100 and blue 50 fall into steps 12, 6 and 3: (12 * 16 + 6) * 16 + 3 = 3171.
    const int cube = (red / kSide << kBits | green / kSide) << kBits | blue / kSide;
    uint32_t& list = listOfCube_[static_cast<size_t>(cube)];
    if (list == 0) list = ListColorsNear(red / kSide * kSide, green / kSide * kSide, blue / kSide * kSide);
    uint32_t nearest = UINT32_MAX;  // distance, and index in the lowest byte
    for (uint32_t entry : std::span(lists_).subspan(list + 1, lists_[list])) {
        const int distance =
            Square(Red(entry) - red) + Square(Green(entry) - green) + Square(Blue(entry) - blue);
        // The distance is at most 3 * 255 * 255 = 195075 and fits above the index; of equal
        // distances the lowest index wins.
        nearest = std::min(nearest, static_cast<uint32_t>(distance) << 8 | entry >> 24);
    }
    return nearest & 255;
}

// Where in `lists_` it begins. A colour counts unless another one is nearer to every place of the cube.
uint32_t ColorFinder::ListColorsNear(int red, int green, int blue) {
    const auto distance = [&](Color color, auto along) {
        return Square(along(Red(color), red, kSide)) + Square(along(Green(color), green, kSide)) +
               Square(along(Blue(color), blue, kSide));
    };
    // Some colour is within `reach` of every place of the cube, so one that is farther off even at
    // its nearest place cannot win. Equality stays in, because ties go by the index.
    int reach = INT32_MAX;
    for (Color color : colors_) reach = std::min(reach, distance(color, kFarthest));
    const size_t begin = lists_.size();
    lists_.push_back(0);
    for (size_t i = 0; i < colors_.size(); ++i) {
        if (distance(colors_[i], kNearest) > reach) continue;
        const bool isThere = std::any_of(lists_.begin() + static_cast<ptrdiff_t>(begin) + 1, lists_.end(),
                                         [&](uint32_t other) { return (other & kWhite) == colors_[i]; });
        if (!isThere) lists_.push_back(colors_[i] | static_cast<uint32_t>(i) << 24);
    }
    lists_[begin] = static_cast<uint32_t>(lists_.size() - begin - 1);
    return static_cast<uint32_t>(begin);
}

}  // namespace platform
