// The small values that every room shares: points, rectangles, colours and window numbers of the virtual
// screen. Coordinates are 16 bits wide, as pieces store and script them; arithmetic on them is done in int
// and cut when it is put back.
#pragma once

#include <algorithm>
#include <cstdint>

namespace platform {

struct Point {
    int16_t x = 0;
    int16_t y = 0;

    constexpr Point() = default;
    constexpr Point(int px, int py) : x(static_cast<int16_t>(px)), y(static_cast<int16_t>(py)) {}
    friend constexpr bool operator==(const Point&, const Point&) = default;
    friend constexpr Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
};

struct Size {
    int width = 0;
    int height = 0;
    friend constexpr bool operator==(const Size&, const Size&) = default;
};

// Right and bottom lie just outside.
struct Rect {
    int16_t left = 0;
    int16_t top = 0;
    int16_t right = 0;
    int16_t bottom = 0;

    constexpr Rect() = default;
    constexpr Rect(int l, int t, int r, int b)
        : left(static_cast<int16_t>(l)),
          top(static_cast<int16_t>(t)),
          right(static_cast<int16_t>(r)),
          bottom(static_cast<int16_t>(b)) {}

    constexpr int width() const { return right - left; }
    constexpr int height() const { return bottom - top; }
    constexpr bool empty() const { return left >= right || top >= bottom; }
    constexpr Point origin() const { return {left, top}; }
    constexpr bool Contains(Point p) const {
        return p.x >= left && p.x < right && p.y >= top && p.y < bottom;
    }
    constexpr Rect Offset(int dx, int dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
    constexpr Rect Inset(int dx, int dy) const { return {left + dx, top + dy, right - dx, bottom - dy}; }
    friend constexpr bool operator==(const Rect&, const Rect&) = default;
};

// The common part; an empty rectangle (0, 0, 0, 0) when there is none.
constexpr Rect Intersect(const Rect& a, const Rect& b) {
    Rect common(std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                std::min(a.bottom, b.bottom));
    return common.empty() ? Rect() : common;
}

// The smallest rectangle around both; an empty one counts for nothing.
constexpr Rect Union(const Rect& a, const Rect& b) {
    if (a.empty()) return b;
    if (b.empty()) return a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
            std::max(a.bottom, b.bottom)};
}

// 0x00BBGGRR. The high byte of stored colours (palette-relative marks) is stripped by whoever reads them.
using Color = uint32_t;

constexpr Color Rgb(int red, int green, int blue) {
    return static_cast<Color>((red & 255) | (green & 255) << 8 | (blue & 255) << 16);
}
constexpr int Red(Color color) { return static_cast<int>(color & 255); }
constexpr int Green(Color color) { return static_cast<int>(color >> 8 & 255); }
constexpr int Blue(Color color) { return static_cast<int>(color >> 16 & 255); }

constexpr Color kBlack = 0x000000;
constexpr Color kWhite = 0xFFFFFF;

// A window's number has 16 bits, since pieces and records carry it so. 0 is no window.
using WindowId = uint16_t;
constexpr WindowId kNoWindow = 0;

}  // namespace platform
