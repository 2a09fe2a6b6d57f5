// A white surface to draw on, and ways to tell what it shows.
#pragma once

#include <algorithm>
#include <string>

#include "platform/drawing/canvas.h"

namespace player {

constexpr platform::Color kRed = platform::Rgb(255, 0, 0);
constexpr platform::Color kGreen = platform::Rgb(0, 255, 0);
constexpr platform::Color kBlue = platform::Rgb(0, 0, 255);

// The canvas draws on the surface, and the counts, bounds and rows are read from the surface
// itself, so the canvas's clip and origin do not affect them.
struct Sheet {
    explicit Sheet(platform::Color ground = platform::kWhite, int side = 100) : surface(side, side, 32) {
        canvas.FillRect(surface.bounds(), ground);
    }
    // A copied canvas would still refer to the surface of the sheet it came from.
    Sheet(const Sheet&) = delete;

    int Count(platform::Color color) const {
        int count = 0;
        ForEach(color, [&](int, int) { ++count; });
        return count;
    }
    // Each matching pixel widens the box by a square of one pixel. A colour that is absent gives
    // an empty rectangle.
    platform::Rect BoundsOf(platform::Color color) const {
        platform::Rect bounds;
        ForEach(color, [&](int x, int y) { bounds = Union(bounds, {x, y, x + 1, y + 1}); });
        return bounds;
    }
    // The first pixels of a row, by the initials of their colours; k is black and ? any other.
    std::string Row(int y, int count) const {
        // The order matches the letters below. Red is in the lowest byte, so 0xFFFF00 is cyan. A
        // colour not found gives index 8, the question mark.
        const platform::Color colors[] = {platform::kBlack, kRed,     kGreen,   kBlue,
                                          platform::kWhite, 0xFFFF00, 0xFF00FF, 0x00FFFF};
        std::string row;
        for (int x = 0; x < count; ++x)
            row += "krgbwcmy?"[std::ranges::find(colors, surface.ColorAt(x, y)) - colors];
        return row;
    }
    // Compares the pixels from the first row to the end of the last, so both sheets must have the
    // same size.
    bool operator==(const Sheet& other) const {
        return std::equal(surface.Row(0), surface.Row(surface.height()), other.surface.Row(0));
    }

    platform::Surface surface;
    // Built from the surface, so it has to be declared after it.
    platform::Canvas canvas{surface};

 private:
    template <class Visit>
    void ForEach(platform::Color color, Visit visit) const {
        for (int y = 0; y < surface.height(); ++y) {
            for (int x = 0; x < surface.width(); ++x) {
                if (surface.ColorAt(x, y) == color) visit(x, y);
            }
        }
    }
};

}  // namespace player
