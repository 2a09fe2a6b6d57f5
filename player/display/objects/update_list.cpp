/*
 * Keeps a list of rectangles to redraw and joins those that lie close together, trading some extra
 * area for fewer rectangles.
 */
#include "player/display/objects/update_list.h"

namespace player {

namespace {

constexpr int kMergeDistance = 20;

// A gap of 19 counts as near on either axis, one of 20 does not; both axes must agree.
bool AreNear(const Rect& a, const Rect& b) {
    return a.right > b.left - kMergeDistance && a.left < b.right + kMergeDistance &&
           a.bottom > b.top - kMergeDistance && a.top < b.bottom + kMergeDistance;
}

}  // namespace

void RList::AddRect(const Rect& rect) {
    if (rect.empty()) return;
    for (Rect& each : rects_) {
        if (!AreNear(each, rect)) continue;
        each = Union(each, rect);
        return;
    }
    rects_.push_back(rect);
}

void RList::Append(const RList& other) {
    rects_.insert(rects_.end(), other.rects_.begin(), other.rects_.end());
}

void RList::MoveFrom(RList& other) {
    if (empty()) return rects_.swap(other.rects_);
    Append(other);
    other.Clear();
}

void RList::Coalesce() {
    // A rectangle that grows may come near one already passed over. With spans 0-10, 60-70 and
    // 25-45 in one row, the first round makes 0-45 and only the second joins 60-70, so rounds go
    // on until the count stays the same.
    for (size_t before = 0; before != rects_.size();) {
        before = rects_.size();
        for (size_t i = 0; i < rects_.size(); ++i) {
            size_t kept = i + 1;
            for (size_t later = kept; later < rects_.size(); ++later) {
                if (AreNear(rects_[i], rects_[later])) {
                    rects_[i] = Union(rects_[i], rects_[later]);
                } else {
                    rects_[kept++] = rects_[later];
                }
            }
            rects_.resize(kept);
        }
    }
}

Rect RList::Bounds() const {
    Rect bounds;
    for (const Rect& each : rects_) bounds = Union(bounds, each);
    return bounds;
}

Rect RList::Intersect(const Rect& rect) const {
    Rect common;
    for (const Rect& each : rects_) common = Union(common, platform::Intersect(each, rect));
    return common;
}

// Keeps whole each rectangle that sticks out of the bounds, without cutting off the part inside.
RList RList::Outside(const Rect& bounds) const {
    RList outside;
    for (const Rect& each : rects_) {
        if (platform::Intersect(each, bounds) != each) outside.AddRect(each);
    }
    return outside;
}

// On false the canvas keeps the clip it had, so the caller must not go on to draw.
bool RList::SelectClip(const Rect& area, platform::Canvas& canvas) const {
    platform::Region clip;
    for (const Rect& each : rects_) {
        if (Rect part = platform::Intersect(each, area); !part.empty()) clip.Add(canvas.ToDevice(part));
    }
    if (clip.empty()) return false;
    canvas.state.clip = std::move(clip);
    return true;
}

}  // namespace player
