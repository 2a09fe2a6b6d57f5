/*
 * Turns lines, polygons, rounded rectangles and parts of ellipses into regions. Each of them is
 * worked out row by row as runs one pixel high, cut to the bounds, which Region::OfRuns then
 * joins. A Stroke gathers runs over several calls of LineTo and hands them over in DrawOn, which
 * must come last. SectorShape builds on the rest: it takes the whole ellipse from RoundShape,
 * keeps the pixels in the wanted directions and draws the straight edges with a Stroke.
 */
#include "platform/drawing/shapes.h"

#include <algorithm>
#include <cmath>

namespace platform {

namespace {

// Lengths of dashes and the gaps behind them, in pixels. Every style repeats after the same distance.
constexpr int kDashPeriod = 24;

// Even places are dashes and odd places gaps, and each list must add up to kDashPeriod, such as 9
// + 6 + 3 + 6 = 24. Styles without a list give an empty span, which is how IsStyled tells them
// apart.
std::span<const int> DashesOf(PenStyle style) {
    static constexpr int kDash[] = {18, 6};
    static constexpr int kDot[] = {3, 3, 3, 3, 3, 3, 3, 3};
    static constexpr int kDashDot[] = {9, 6, 3, 6};
    static constexpr int kDashDotDot[] = {9, 3, 3, 3, 3, 3};
    switch (style) {
        case PenStyle::kDash: return kDash;
        case PenStyle::kDot: return kDot;
        case PenStyle::kDashDot: return kDashDot;
        case PenStyle::kDashDotDot: return kDashDotDot;
        default: return {};
    }
}

bool IsThin(const Pen& pen) { return pen.width <= 1; }
bool IsStyled(const Pen& pen) { return IsThin(pen) && !DashesOf(pen.style).empty(); }

bool IsGap(PenStyle style, int step) {
    const std::span<const int> dashes = DashesOf(style);
    if (dashes.empty()) return false;
    // The remainder is below 24 and the lengths add up to 24, so the loop stops before the list
    // ends. Step 40 of kDashDot becomes 16, then 7 behind the first dash and 1 behind the gap:
    // part 2, a dash.
    step %= kDashPeriod;
    size_t part = 0;
    while (step >= dashes[part]) step -= dashes[part++];
    return part % 2 == 1;
}

// Plain division rounds towards zero, which would shift lines on the negative side. The divisor
// must be positive: -7 by 4 gives -(10 / 4) = -2, and CeilDivide of 7 by 4 therefore gives 2.
int64_t FloorDivide(int64_t value, int64_t by) { return value >= 0 ? value / by : -((by - 1 - value) / by); }
int64_t CeilDivide(int64_t value, int64_t by) { return -FloorDivide(-value, by); }

}  // namespace

// The right end is exclusive. Cutting comes before the rectangle is stored, so callers may pass
// places far outside the bounds.
void Stroke::AddRun(int left, int right, int y, bool isGap) {
    left = std::max<int>(left, bounds_.left);
    right = std::min<int>(right, bounds_.right);
    if (left >= right || y < bounds_.top || y >= bounds_.bottom) return;
    (isGap ? gaps_ : runs_).emplace_back(left, y, right, y + 1);
}

void Stroke::LineTo(Point from, Point to) {
    if (pen_.style == PenStyle::kNull) return;
    if (IsThin(pen_)) {
        Thin(from, to);
    } else {
        Wide(from, to);
    }
}

// One pixel for each step along the longer side, nearest to the true line; halves go to the smaller
// coordinate, so that a line covers the same pixels in both directions.
void Stroke::Thin(Point from, Point to) {
    const int dx = to.x - from.x;
    const int dy = to.y - from.y;
    const bool flat = std::abs(dx) >= std::abs(dy);
    const int length = std::max(std::abs(dx), std::abs(dy));
    if (length == 0) return;
    // Only the steps within the bounds are walked.
    const int start = flat ? from.x : from.y;
    const int direction = (flat ? dx : dy) > 0 ? 1 : -1;
    const int low = flat ? bounds_.left : bounds_.top;
    const int high = (flat ? bounds_.right : bounds_.bottom) - 1;
    // The first step that reaches the bounds: a line from x = -5 to the right, with bounds from 0,
    // begins at step 5. The end is exclusive and at most the length, which leaves out the last
    // pixel.
    const int first = std::max(0, direction > 0 ? low - start : start - high);
    const int end = std::min(length, (direction > 0 ? high - start : start - low) + 1);

    const int64_t slope = 2 * int64_t{flat ? dy : dx};
    const int64_t unit = 2 * int64_t{length};
    int64_t rest = slope * first + length - 1;
    int side = static_cast<int>(FloorDivide(rest, unit));
    rest -= side * unit;
    side += flat ? from.y : from.x;
    const bool styled = IsStyled(pen_);
    int runStart = first;  // steps that lie in one row without a change of the pen
    for (int step = first; step < end; ++step) {
        const bool isGap = styled && IsGap(pen_.style, step_ + step);
        const int along = start + direction * step;
        rest += slope;
        int next = side;
        // The slope is never larger than the unit, so one correction brings the rest back between
        // 0 and the unit, and the line moves aside by at most one pixel.
        if (rest >= unit) {
            rest -= unit;
            ++next;
        } else if (rest < 0) {
            rest += unit;
            --next;
        }
        if (!flat) {
            AddRun(side, side + 1, along, isGap);
        } else if (next != side || step + 1 == end ||
                   (styled && IsGap(pen_.style, step_ + step + 1) != isGap)) {
            // A flat line stores a run only when the row or the pen changes or the line ends. When
            // it goes left, the current step is the smaller end, hence the minimum and maximum.
            const int other = start + direction * runStart;
            AddRun(std::min(along, other), std::max(along, other) + 1, side, isGap);
            runStart = step + 1;
        }
        side = next;
    }
    // Counts the whole length, even the steps outside the bounds, so that the dashes of the next
    // line don't depend on what is visible.
    step_ = (step_ + length) % kDashPeriod;
}

// All pixels whose centre is no farther from the line than half the pen's width.
void Stroke::Wide(Point from, Point to) {
    const double radius = pen_.width / 2.0;
    // Even pens reach one pixel more to the left and top.
    const double shift = pen_.width % 2 == 0 ? 0.5 : 0.0;
    // With width 4 around x = 10 the middle is 9.5 and the reach 7.5 to 11.5, so pixels 8 to 11
    // are covered. Width 3 stays at 10 and covers 9 to 11.
    const double x0 = from.x - shift;
    const double y0 = from.y - shift;
    const double x1 = to.x - shift;
    const double y1 = to.y - shift;
    const double length = std::hypot(x1 - x0, y1 - y0);
    // A vector across the line, as long as the radius. Its two signs at both ends give the corners
    // of the line's body; a line without length has no body and leaves just a round dot.
    const double sideX = length > 0 ? (y0 - y1) / length * radius : 0;
    const double sideY = length > 0 ? (x1 - x0) / length * radius : 0;
    const double corners[4][2] = {{x0 + sideX, y0 + sideY},
                                  {x1 + sideX, y1 + sideY},
                                  {x1 - sideX, y1 - sideY},
                                  {x0 - sideX, y0 - sideY}};
    const int top = std::max<int>(bounds_.top, static_cast<int>(std::floor(std::min(y0, y1) - radius)));
    const int bottom =
        std::min<int>(bounds_.bottom, static_cast<int>(std::ceil(std::max(y0, y1) + radius)) + 1);
    for (int y = top; y < bottom; ++y) {
        // The body with its round ends is convex, so each row needs only its leftmost and
        // rightmost reach. Left stays greater than right in a row that nothing touches.
        double left = 1e9;
        double right = -1e9;
        auto reach = [&](double x, double half) {
            left = std::min(left, x - half);
            right = std::max(right, x + half);
        };
        for (auto [x, centre] : {std::pair(x0, y0), std::pair(x1, y1)}) {
            const double square = radius * radius - (y - centre) * (y - centre);
            if (square >= 0) reach(x, std::sqrt(square));
        }
        for (int i = 0; i < 4 && length > 0; ++i) {
            const double* a = corners[i];
            const double* b = corners[(i + 1) % 4];
            // Counts a side only if exactly one of its ends is at or above the row. Level sides
            // never pass this test, so the division has no zero below it.
            if ((a[1] <= y) != (b[1] <= y)) reach(a[0] + (y - a[1]) * (b[0] - a[0]) / (b[1] - a[1]), 0);
        }
        // Keeps a pixel whose centre lies exactly on the edge from being lost to rounding in the
        // square root or the division.
        constexpr double kRounding = 1e-7;
        if (left <= right) {
            AddRun(static_cast<int>(std::ceil(left - kRounding)),
                   static_cast<int>(std::floor(right + kRounding)) + 1, y, false);
        }
    }
}

void Stroke::DrawOn(Shape& shape) {
    const Region runs = Region::OfRuns(std::move(runs_));
    Region gaps = Region::OfRuns(std::move(gaps_));
    // Where a dash of one line crosses a gap of another, the dash wins, so no pixel of this stroke
    // is in both. The runs have been moved out, so a second call would add nothing.
    gaps.Subtract(runs);
    shape.interior.Subtract(runs);
    shape.interior.Subtract(gaps);
    shape.outline.Add(runs);
    shape.gaps.Add(gaps);
}

Region PolygonArea(std::span<const std::vector<Point>> polygons, const Rect& bounds, FillMode mode) {
    struct Edge {
        Point top;
        Point bottom;
        int turn;  // 1 downwards, -1 upwards
    };
    std::vector<Edge> edges;
    int top = bounds.bottom;
    int bottom = bounds.top;
    for (const std::vector<Point>& points : polygons) {
        for (size_t i = 0; i < points.size(); ++i) {
            Point a = points[i];
            // The last point is joined to the first, so polygons need not repeat it.
            Point b = points[(i + 1) % points.size()];
            const int turn = a.y > b.y ? -1 : 1;
            if (turn < 0) std::swap(a, b);
            // Level edges add no crossing, as the edges beside them already bound the rows. Edges
            // wholly above or below the bounds are dropped, but not those to the left or right,
            // which still count for what is inside.
            if (a.y == b.y || b.y <= bounds.top || a.y >= bounds.bottom) continue;
            edges.push_back({a, b, turn});
            top = std::min<int>(top, a.y);
            bottom = std::max<int>(bottom, b.y);
        }
    }
    std::vector<Rect> runs;
    std::vector<std::pair<int, int>> crossings;  // place and turn
    for (int y = std::max<int>(top, bounds.top); y < std::min<int>(bottom, bounds.bottom); ++y) {
        crossings.clear();
        for (const Edge& edge : edges) {
            // The top row belongs to an edge and the bottom row doesn't, so a corner where one
            // edge continues another is counted once.
            if (y < edge.top.y || y >= edge.bottom.y) continue;
            const int64_t across = int64_t{edge.bottom.x - edge.top.x} * (y - edge.top.y);
            // Rounded up to the first pixel at or right of the edge. An edge from (0, 0) to (3, 2)
            // crosses row 1 at 1.5 and gives 2: as a left edge it starts the run at 2, as a right
            // edge it ends it behind 1.
            const int64_t x = edge.top.x + CeilDivide(across, edge.bottom.y - edge.top.y);
            crossings.emplace_back(static_cast<int>(std::clamp<int64_t>(x, bounds.left, bounds.right)),
                                   edge.turn);
        }
        std::sort(crossings.begin(), crossings.end());
        int turns = 0;
        for (size_t i = 0; i + 1 < crossings.size(); ++i) {
            turns += crossings[i].second;
            // Each crossing adds 1 or -1, so an odd sum means an odd number of crossings. Within
            // two nested squares of the same direction the sum is 2: filled by kWinding, left open
            // otherwise.
            const bool inside = mode == FillMode::kWinding ? turns != 0 : turns % 2 != 0;
            const int left = crossings[i].first;
            const int right = crossings[i + 1].first;
            if (inside && left < right) runs.emplace_back(left, y, right, y + 1);
        }
    }
    return Region::OfRuns(std::move(runs));
}

namespace {

// A rectangle that may pass the 16 bits of a coordinate.
struct Box {
    int left;
    int top;
    int right;
    int bottom;

    int width() const { return right - left; }
    int height() const { return bottom - top; }
    Box Grown(int before, int behind) const {
        return {left - before, top - before, right + behind, bottom + behind};
    }
};

// The rows of pixels whose centres lie within the rounded rectangle, one run each.
std::vector<Rect> RoundRuns(const Box& box, Size corner, const Rect& bounds) {
    // The inner maximum keeps the upper limit from falling below 0 when a wide pen has shrunk the
    // box to less than nothing; std::clamp needs ordered limits.
    const double width = std::clamp(corner.width, 0, std::max(box.width(), 0));
    const double height = std::clamp(corner.height, 0, std::max(box.height(), 0));
    std::vector<Rect> runs;
    for (int y = std::max<int>(box.top, bounds.top); y < std::min<int>(box.bottom, bounds.bottom); ++y) {
        // How far the row's centre lies beyond the middle of the nearer corner's ellipse.
        const double edge = std::min(y - box.top, box.bottom - 1 - y) + 0.5;
        int inset = 0;
        if (edge <= height / 2 - 1 && width > 0) {  // the middle rows reach both sides
            // The ellipse's equation, solved for the row. In a circle 10 wide the top row has edge
            // 0.5 and part 0.9, so the inset is 2.82 - 0.5, rounded up to 3, and 4 pixels remain.
            const double part = 1 - edge / (height / 2);
            inset = static_cast<int>(std::ceil(width / 2 * (1 - std::sqrt(1 - part * part)) - 0.5));
            inset = std::min(inset, static_cast<int>(width - 1) / 2);  // the tip of a slender one
        }
        const int left = std::max<int>(box.left + inset, bounds.left);
        const int right = std::min<int>(box.right - inset, bounds.right);
        if (left < right) runs.emplace_back(left, y, right, y + 1);
    }
    return runs;
}

// What is left of such rows when every pixel must have all four neighbours.
std::vector<Rect> Eroded(const std::vector<Rect>& runs) {
    std::vector<Rect> inner;
    for (size_t i = 1; i + 1 < runs.size(); ++i) {
        const Rect& above = runs[i - 1];
        const Rect& row = runs[i];
        const Rect& below = runs[i + 1];
        const int left = std::max({row.left + 1, int{above.left}, int{below.left}});
        const int right = std::min({row.right - 1, int{above.right}, int{below.right}});
        // RoundRuns leaves out empty rows, so neighbours in the list need not touch; without this
        // test, pixels beside a missing row would count as inner ones. The first and last rows are
        // never inner.
        if (above.bottom == row.top && below.top == row.bottom && left < right) {
            inner.emplace_back(left, row.top, right, row.bottom);
        }
    }
    return inner;
}

// Dashes run around the middle: the outline's pixels are taken in the order of their direction from there.
void DashOutline(Shape& shape, const Rect& box, const Pen& pen) {
    struct Pixel {
        double direction;
        int x;
        int y;
    };
    std::vector<Pixel> pixels;
    for (const Rect& part : shape.outline.rects()) {
        for (int y = part.top; y < part.bottom; ++y) {
            for (int x = part.left; x < part.right; ++x) {
                // Twice the distance from the middle to the pixel's centre, which keeps the values
                // whole. As y grows downwards, the sorted angles start at the left and go over the
                // top to the right.
                const double dx = 2 * x + 1 - (box.left + box.right);
                const double dy = 2 * y + 1 - (box.top + box.bottom);
                pixels.push_back({std::atan2(dy, dx), x, y});
            }
        }
    }
    std::stable_sort(pixels.begin(), pixels.end(),
                     [](const Pixel& a, const Pixel& b) { return a.direction < b.direction; });
    std::vector<Rect> gaps;
    for (size_t i = 0; i < pixels.size(); ++i) {
        const Pixel& at = pixels[i];
        if (IsGap(pen.style, static_cast<int>(i))) gaps.emplace_back(at.x, at.y, at.x + 1, at.y + 1);
    }
    shape.gaps = Region::OfRuns(std::move(gaps));
    shape.outline.Subtract(shape.gaps);
}

}  // namespace

Shape RoundShape(const Rect& rect, Size corner, const Pen& pen, const Rect& bounds) {
    const Box box{rect.left, rect.top, rect.right, rect.bottom};
    const bool square = corner.width <= 0 || corner.height <= 0;
    // Corners grow and shrink with their rectangle.
    auto runsOf = [&](const Box& area, const Rect& reach) {
        // Growing the box by a pen keeps an ellipse an ellipse: 100 x 60 with a pen of 5 becomes
        // 104 x 64 outside and 94 x 54 inside, and its corners change by the same amounts.
        const Size own{corner.width + area.width() - box.width(),
                       corner.height + area.height() - box.height()};
        return RoundRuns(area, own, reach);
    };
    auto areaOf = [&](const Box& area, const Rect& reach) {
        if (!square) return Region::OfRuns(runsOf(area, reach));
        return Region({std::max<int>(area.left, reach.left), std::max<int>(area.top, reach.top),
                       std::min<int>(area.right, reach.right), std::min<int>(area.bottom, reach.bottom)});
    };
    // Without a pen the area ends one pixel earlier at the right and the bottom.
    if (pen.style == PenStyle::kNull) return {areaOf(box.Grown(0, -1), bounds), {}, {}};

    // A wide pen runs with its middle on the edge, unless it is to stay inside.
    const int width = std::clamp<int>(pen.width, 1, INT16_MAX);
    // With width 4, a box from 10 to 20 grows to 8 and 21, and the inner one runs from 12 to 17.
    // The extra pixel lies to the left and top, as in Stroke::Wide.
    const Box outer = pen.style == PenStyle::kInsideFrame ? box : box.Grown(width / 2, (width - 1) / 2);
    const Box inner = outer.Grown(-width, -width);
    // Neighbours beyond the bounds count as well, and dashes from their beginning on.
    constexpr Rect kEverywhere(INT16_MIN + 1, INT16_MIN + 1, INT16_MAX - 1, INT16_MAX - 1);
    const Rect reach = IsStyled(pen) ? kEverywhere : bounds.Inset(-1, -1);
    Shape shape;
    if (square) {
        shape.interior = areaOf(inner, reach);
        shape.outline = areaOf(outer, reach);
    } else {
        // However thin, the border has no holes: only pixels with all neighbours lie within.
        std::vector<Rect> whole = runsOf(outer, reach);
        shape.interior = Region::OfRuns(Eroded(whole));
        if (!IsThin(pen)) shape.interior.IntersectWith(areaOf(inner, reach));
        shape.outline = Region::OfRuns(std::move(whole));
    }
    shape.outline.Subtract(shape.interior);
    // Dashing sorts all pixels of the outline, so it is skipped when none of them can be seen. It
    // must run before the cut to the bounds, or the dashes would shift with them.
    if (IsStyled(pen) && shape.outline.Touches(bounds)) DashOutline(shape, rect, pen);
    for (Region* part : {&shape.interior, &shape.outline, &shape.gaps}) part->IntersectWith(bounds);
    return shape;
}

namespace {

// A vector from the middle of an ellipse, in half pixels, y upwards.
struct Direction {
    int64_t x;
    int64_t y;
    Direction(const Rect& box, int px, int py)
        : x(2 * px - (box.left + box.right - 1)), y(box.top + box.bottom - 1 - 2 * py) {}
};

// Positive if b lies counter-clockwise from a by less than half a turn, 0 if both lie on one line
// through the middle.
int64_t Cross(const Direction& a, const Direction& b) { return a.x * b.y - a.y * b.x; }

// Whether a direction is met on the way counter-clockwise from one to the other. Two equal ones enclose all.
bool IsBetween(const Direction& from, const Direction& to, const Direction& at) {
    const int64_t turn = Cross(from, to);
    // Up to half a turn, the direction must lie past the first and before the second. Beyond that,
    // everything counts but the smaller sector on the other side. Opposite directions leave the
    // half that lies counter-clockwise from the first.
    if (turn > 0) return Cross(from, at) >= 0 && Cross(at, to) >= 0;
    if (turn < 0) return !(Cross(to, at) > 0 && Cross(at, from) > 0);
    return from.x * to.x + from.y * to.y >= 0 || Cross(from, at) >= 0;
}

template <class Keep>
Region Filtered(const Region& area, Keep keep) {
    std::vector<Rect> runs;
    for (const Rect& part : area.rects()) {
        for (int y = part.top; y < part.bottom; ++y) {
            int start = part.left;
            // Goes one past the right end, so that the last run is closed by the same lines as the
            // others.
            for (int x = part.left; x <= part.right; ++x) {
                if (x < part.right && keep(x, y)) continue;
                if (start < x) runs.emplace_back(start, y, x, y + 1);
                start = x + 1;
            }
        }
    }
    return Region::OfRuns(std::move(runs));
}

// The pixel of the ellipse's outline that lies in the direction.
Point OnEllipse(const Rect& box, const Direction& to) {
    const double width = std::max(box.width() - 1, 1);
    const double height = std::max(box.height() - 1, 1);
    // Scaled to a circle, brought to length 1 and scaled back, the point stays on the same ray.
    // The lower limits avoid a division by zero; a point exactly in the middle gives the middle.
    const double x = static_cast<double>(to.x) / width;
    const double y = static_cast<double>(to.y) / height;
    const double length = std::max(std::hypot(x, y), 1e-9);
    return {static_cast<int>(std::lround((box.left + box.right - 1 + x / length * width) / 2)),
            static_cast<int>(std::lround((box.top + box.bottom - 1 - y / length * height) / 2))};
}

}  // namespace

Shape SectorShape(const Rect& box, Point from, Point to, SectorKind kind, const Pen& pen,
                  const Rect& bounds) {
    if (box.empty()) return {};
    const Direction start(box, from.x, from.y);
    const Direction end(box, to.x, to.y);
    auto isBetween = [&](int x, int y) { return IsBetween(start, end, Direction(box, x, y)); };
    Shape shape = RoundShape(box, {box.width(), box.height()}, pen, bounds);
    shape.outline = Filtered(shape.outline, isBetween);
    shape.gaps = Filtered(shape.gaps, isBetween);
    if (kind == SectorKind::kArc) {
        shape.interior.Clear();
        return shape;
    }
    const Point first = OnEllipse(box, start);
    const Point last = OnEllipse(box, end);
    Stroke edges(pen, bounds);
    if (kind == SectorKind::kPie) {
        const Point middle((box.left + box.right - 1) / 2, (box.top + box.bottom - 1) / 2);
        shape.interior = Filtered(shape.interior, isBetween);
        // Both edges go through one Stroke, so dashes run on over the middle.
        edges.LineTo(first, middle);
        edges.LineTo(middle, last);
    } else {
        const Direction a(box, first.x, first.y);
        const Direction b(box, last.x, last.y);
        shape.interior = Filtered(shape.interior, [&](int x, int y) {
            const Direction at(box, x, y);
            // Keeps what lies on the chord or to its right when looking from the first point to
            // the last, with y upwards; the counter-clockwise arc is on that side. Two equal
            // directions give 0 everywhere and keep the whole interior.
            return (b.x - a.x) * (at.y - a.y) - (b.y - a.y) * (at.x - a.x) <= 0;
        });
        edges.LineTo(first, last);
    }
    edges.DrawOn(shape);
    return shape;
}

}  // namespace platform
