// A set of pixels as a list of rectangles that never overlap, kept in bands from top to bottom and, within
// a band, from left to right; so two regions of the same pixels have the same list. Clips, the visible
// parts of windows and the areas that must be painted or shown again are regions.
#pragma once

#include <span>
#include <vector>

#include "platform/system/types.h"

namespace platform {

class Region {
 public:
    Region() = default;
    explicit Region(const Rect& rect);
    // Of rectangles that are one row high, in any order; they may overlap.
    static Region OfRuns(std::vector<Rect> runs);

    bool empty() const { return rects_.empty(); }
    Rect Bounds() const;
    std::span<const Rect> rects() const { return rects_; }
    bool Contains(Point point) const;
    bool Touches(const Rect& rect) const;  // whether they share a pixel

    void Add(const Rect& rect);
    void Add(const Region& other);
    void Subtract(const Rect& rect);
    void Subtract(const Region& other);
    void IntersectWith(const Rect& rect);
    void IntersectWith(const Region& other);
    void Offset(int dx, int dy);
    void Clear() { rects_.clear(); }

    friend bool operator==(const Region&, const Region&) = default;

 private:
    std::vector<Rect> rects_;
};

}  // namespace platform
