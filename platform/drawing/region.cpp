/*
 * Keeps a set of pixels as rectangles and joins, cuts and intersects such sets. The list is sorted
 * from top to bottom in bands: rectangles of a band share top and bottom, go from left to right
 * and do not touch, and equal bands that touch are melted into one. Combine walks two lists at
 * once and lets AppendBand build each band of the result; the operations differ only in the `keep`
 * they pass. Simple cases are settled without this walk. Other code here relies on the order, so
 * changes must keep it.
 */
#include "platform/drawing/region.h"

namespace platform {

namespace {

using Rects = std::vector<Rect>;

// The rectangles of one band: they share top and bottom.
std::span<const Rect> BandAt(std::span<const Rect> rects, size_t first) {
    // Past the end of the list this gives an empty span, which Combine takes as the end.
    size_t end = first;
    while (end < rects.size() && rects[end].top == rects[first].top) ++end;
    return rects.subspan(first, end - first);
}

// Appends the band top..bottom, made of the stretches where `keep` holds for the two bands, and melts it into
// the band above when they touch and look alike.
template <class Keep>
void AppendBand(Rects& out, size_t& lastBand, int top, int bottom, std::span<const Rect> a,
                std::span<const Rect> b, Keep keep) {
    const size_t start = out.size();
    bool inA = false;
    bool inB = false;
    bool open = false;
    int left = 0;
    size_t i = 0;
    size_t j = 0;
    while (i < a.size() || j < b.size()) {
        // The next edge of each list: a right one while inside a rectangle, else a left one.
        // INT32_MAX stands for a used-up list and cannot be the smaller edge while the loop runs.
        const int nextA = i < a.size() ? (inA ? a[i].right : a[i].left) : INT32_MAX;
        const int nextB = j < b.size() ? (inB ? b[j].right : b[j].left) : INT32_MAX;
        const int x = std::min(nextA, nextB);
        if (nextA == x) {
            if (inA) ++i;
            inA = !inA;
        }
        if (nextB == x) {
            if (inB) ++j;
            inB = !inB;
        }
        // Edges of both lists at the same x are taken together before this test, so 0..5 joined
        // with 5..9 stays open at 5. `keep` must be false outside both lists, or the last stretch
        // would not be closed.
        if (keep(inA, inB) == open) continue;
        open = !open;
        // Two rectangles of one list that touch close and open at the same x; the stretch just
        // written is taken back and goes on. The test against `start` protects the band above.
        if (open && out.size() > start && out.back().right == x) {
            left = out.back().left;
            out.pop_back();
        } else if (open) {
            left = x;
        } else {
            out.emplace_back(left, top, x, bottom);
        }
    }
    const size_t count = out.size() - start;
    if (count == 0) return;
    // `lastBand` is where the band above begins. For the first band it equals `start`, so the
    // counts differ and nothing before it is read.
    const bool alike =
        start - lastBand == count && out[lastBand].bottom == top &&
        std::equal(out.begin() + static_cast<ptrdiff_t>(start), out.end(),
                   out.begin() + static_cast<ptrdiff_t>(lastBand),
                   [](const Rect& x, const Rect& y) { return x.left == y.left && x.right == y.right; });
    if (!alike) {
        lastBand = start;
        return;
    }
    // The new band is dropped and the one above grows down over its rows.
    out.resize(start);
    for (size_t k = lastBand; k < start; ++k) out[k].bottom = static_cast<int16_t>(bottom);
}

// Walks both lists from top to bottom, cut into stretches of rows in which neither changes.
template <class Keep>
Rects Combine(std::span<const Rect> a, std::span<const Rect> b, Keep keep) {
    Rects out;
    out.reserve(a.size() + b.size());
    size_t lastBand = 0;
    std::span<const Rect> bandA = BandAt(a, 0);
    std::span<const Rect> bandB = BandAt(b, 0);
    size_t nextA = bandA.size();
    size_t nextB = bandB.size();
    int y = INT16_MIN;
    while (!bandA.empty() || !bandB.empty()) {
        const int topA = bandA.empty() ? INT32_MAX : bandA[0].top;
        const int topB = bandB.empty() ? INT32_MAX : bandB[0].top;
        // Goes on where the last stretch ended, or jumps over rows that neither list has.
        y = std::max(y, std::min(topA, topB));
        const bool onA = topA <= y;
        const bool onB = topB <= y;
        // The stretch ends at the next change: the bottom of a band being crossed or the top of
        // one still ahead. Rows 0..10 without 4..6 are cut into 0..4, 4..6 and 6..10.
        int bottom = INT32_MAX;
        if (!bandA.empty()) bottom = std::min<int>(bottom, onA ? bandA[0].bottom : topA);
        if (!bandB.empty()) bottom = std::min<int>(bottom, onB ? bandB[0].bottom : topB);
        const std::span<const Rect> none;
        AppendBand(out, lastBand, y, bottom, onA ? bandA : none, onB ? bandB : none, keep);
        y = bottom;
        // A band is left only when its last row is done; until then it takes part in further
        // stretches.
        if (onA && bandA[0].bottom <= y) {
            bandA = BandAt(a, nextA);
            nextA += bandA.size();
        }
        if (onB && bandB[0].bottom <= y) {
            bandB = BandAt(b, nextB);
            nextB += bandB.size();
        }
    }
    return out;
}

bool Covers(const Rect& outer, const Rect& inner) {
    return outer.left <= inner.left && outer.top <= inner.top && outer.right >= inner.right &&
           outer.bottom >= inner.bottom;
}

}  // namespace

Region::Region(const Rect& rect) {
    // An empty rectangle is not stored, so an empty region has an empty list.
    if (!rect.empty()) rects_.push_back(rect);
}

// Each run counts as one row high, whatever its bottom says. Rows that look alike are melted by
// AppendBand, so ten equal runs below each other end as one rectangle.
Region Region::OfRuns(std::vector<Rect> runs) {
    auto before = [](const Rect& a, const Rect& b) {
        return a.top != b.top ? a.top < b.top : a.left < b.left;
    };
    if (!std::is_sorted(runs.begin(), runs.end(), before)) std::sort(runs.begin(), runs.end(), before);
    Region region;
    size_t lastBand = 0;
    Rects row;
    for (size_t i = 0; i < runs.size();) {
        const Rect first = runs[i];
        row.clear();
        for (; i < runs.size() && runs[i].top == first.top; ++i) {
            if (!row.empty() && runs[i].left <= row.back().right) {
                // Overlapping and touching runs become one: 2..5 and 5..8 give 2..8. The maximum
                // keeps 2..9 whole when 3..4 follows.
                row.back().right = std::max(row.back().right, runs[i].right);
            } else {
                row.push_back(runs[i]);
            }
        }
        AppendBand(region.rects_, lastBand, first.top, first.top + 1, row, {},
                   [](bool a, bool) { return a; });
    }
    return region;
}

Rect Region::Bounds() const {
    if (rects_.empty()) return {};
    Rect bounds = rects_.front();
    // The order of bands gives top and bottom at once; left and right can come from any rectangle.
    bounds.bottom = rects_.back().bottom;
    for (const Rect& rect : rects_) {
        bounds.left = std::min(bounds.left, rect.left);
        bounds.right = std::max(bounds.right, rect.right);
    }
    return bounds;
}

bool Region::Contains(Point point) const {
    return std::any_of(rects_.begin(), rects_.end(),
                       [point](const Rect& rect) { return rect.Contains(point); });
}

bool Region::Touches(const Rect& rect) const {
    return std::any_of(rects_.begin(), rects_.end(),
                       [&rect](const Rect& own) { return !Intersect(own, rect).empty(); });
}

void Region::Add(const Rect& rect) {
    if (rect.empty()) return;
    // What is already there, or swallows all that is there, needs no walk: most drawing is of this kind.
    if (std::any_of(rects_.begin(), rects_.end(), [&rect](const Rect& own) { return Covers(own, rect); }))
        return;
    // The new rectangle hides everything there, so it becomes the whole list.
    if (rects_.empty() || Covers(rect, Bounds())) {
        rects_.assign(1, rect);
        return;
    }
    rects_ = Combine(rects_, std::span(&rect, 1), [](bool a, bool b) { return a || b; });
}

void Region::Add(const Region& other) {
    if (other.rects_.size() == 1) {
        Add(other.rects_.front());
    } else if (empty()) {
        rects_ = other.rects_;
    } else if (!other.empty()) {
        rects_ = Combine(rects_, other.rects_, [](bool a, bool b) { return a || b; });
    }
}

void Region::Subtract(const Rect& rect) {
    // Without a common pixel nothing changes; this also stops an empty rectangle before the walk.
    if (!Touches(rect)) return;
    rects_ = Combine(rects_, std::span(&rect, 1), [](bool a, bool b) { return a && !b; });
}

void Region::Subtract(const Region& other) {
    if (other.empty() || empty()) return;
    rects_ = Combine(rects_, other.rects_, [](bool a, bool b) { return a && !b; });
}

void Region::IntersectWith(const Rect& rect) {
    if (rect.empty()) {
        rects_.clear();
    } else if (rects_.size() == 1) {
        rects_.front() = Intersect(rects_.front(), rect);
        // Rectangles without a common pixel leave an empty one, which must not stay in the list.
        if (rects_.front().empty()) rects_.clear();
    } else if (!empty() && !Covers(rect, Bounds())) {
        rects_ = Combine(rects_, std::span(&rect, 1), [](bool a, bool b) { return a && b; });
    }
}

void Region::IntersectWith(const Region& other) {
    if (other.rects_.size() == 1) {
        IntersectWith(other.rects_.front());
    } else {
        // An empty `other` needs no case of its own: no stretch is kept, and the result is empty.
        rects_ = Combine(rects_, other.rects_, [](bool a, bool b) { return a && b; });
    }
}

void Region::Offset(int dx, int dy) {
    // All rectangles move alike, so their order and bands hold and no walk is needed.
    for (Rect& rect : rects_) rect = rect.Offset(dx, dy);
}

}  // namespace platform
