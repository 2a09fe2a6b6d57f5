// Areas that have to be drawn again. Rectangles that come near each other are merged, so a list stays short and its
// clip region simple.
#pragma once

#include <span>
#include <vector>

#include "platform/drawing/canvas.h"
#include "player/core/geometry.h"

namespace player {

class RList {
 public:
    void AddRect(const Rect& rect);   // merged with the first one that lies within 20 pixels
    void Append(const RList& other);  // as they are
    void Coalesce();                  // merges until no two lie within 20 pixels
    void Clear() { rects_.clear(); }
    void MoveFrom(RList& other);  // appends, and leaves the other one empty

    bool empty() const { return rects_.empty(); }
    std::span<const Rect> rects() const { return rects_; }
    Rect Bounds() const;
    Rect Intersect(const Rect& rect) const;   // the bounds of what the list covers of it; empty when nothing
    RList Outside(const Rect& bounds) const;  // without the rectangles that lie wholly inside

    // Makes what the list covers of `area` the canvas's clip; false when that is nothing.
    bool SelectClip(const Rect& area, platform::Canvas& canvas) const;

 private:
    std::vector<Rect> rects_;
};

}  // namespace player
