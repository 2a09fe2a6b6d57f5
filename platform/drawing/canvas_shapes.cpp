// Lines, polygons and curves. shapes.h finds their pixels; here the pen and brush meet them.
#include "platform/drawing/canvas.h"
#include "platform/drawing/raster.h"
#include "platform/drawing/shapes.h"

namespace platform {

namespace {

TruthTable TableOf(DrawMode mode) {
    switch (mode) {
        case DrawMode::kXor: return 0x5A;
        case DrawMode::kMerge: return 0xFA;
        case DrawMode::kMask: return 0xA0;
        case DrawMode::kNot: return 0x55;
        case DrawMode::kNop: return kTableTarget;
        default: return kTablePattern;
    }
}

}  // namespace

void Canvas::PaintShape(const Shape& shape) {
    const TruthTable table = TableOf(state.drawMode);
    Rect changed;
    if (state.brush.style != BrushStyle::kNull && !shape.interior.empty()) {
        changed = Paint(shape.interior, InkOf(state.brush), table);
    }
    if (!shape.outline.empty()) {
        changed = Union(changed, Paint(shape.outline, Ink::Solid(surface_->ValueOf(state.pen.color)), table));
    }
    if (state.backMode == BackMode::kOpaque && !shape.gaps.empty()) {
        changed = Union(changed, Paint(shape.gaps, Ink::Solid(surface_->ValueOf(state.backColor)), table));
    }
    surface_->MarkChanged(changed);
}

void Canvas::LineTo(Point to) {
    const Point ends[] = {state.position, to};
    Polyline(ends);
    state.position = to;
}

void Canvas::Polyline(std::span<const Point> points) {
    Stroke stroke(state.pen, EffectiveClip().Bounds());
    for (size_t i = 1; i < points.size(); ++i) stroke.LineTo(ToDevice(points[i - 1]), ToDevice(points[i]));
    Shape shape;
    stroke.DrawOn(shape);
    PaintShape(shape);
}

void Canvas::Polygon(std::span<const Point> points) {
    const std::vector<Point> polygon(points.begin(), points.end());
    PolyPolygon(std::span(&polygon, 1));
}

void Canvas::PolyPolygon(std::span<const std::vector<Point>> polygons) {
    const Rect bounds = EffectiveClip().Bounds();
    std::vector<std::vector<Point>> device(polygons.begin(), polygons.end());
    Stroke stroke(state.pen, bounds);
    for (std::vector<Point>& points : device) {
        for (Point& point : points) point = ToDevice(point);
        for (size_t i = 0; i < points.size(); ++i) stroke.LineTo(points[i], points[(i + 1) % points.size()]);
    }
    Shape shape;
    shape.interior = PolygonArea(device, bounds);
    stroke.DrawOn(shape);
    PaintShape(shape);
}

void Canvas::Rectangle(const Rect& rect) { RoundRect(rect, {}); }

void Canvas::RoundRect(const Rect& rect, Size corner) {
    const Rect area = Ordered(ToDevice(rect));
    // The corner keeps its share of the rectangle under any mapping.
    if (rect.width() != 0) corner.width = std::abs(corner.width * area.width() / rect.width());
    if (rect.height() != 0) corner.height = std::abs(corner.height * area.height() / rect.height());
    PaintShape(RoundShape(area, corner, state.pen, EffectiveClip().Bounds()));
}

void Canvas::Ellipse(const Rect& rect) {
    const Rect area = Ordered(ToDevice(rect));
    PaintShape(RoundShape(area, {area.width(), area.height()}, state.pen, EffectiveClip().Bounds()));
}

void Canvas::PaintSector(const Rect& rect, Point from, Point to, SectorKind kind) {
    PaintShape(SectorShape(Ordered(ToDevice(rect)), ToDevice(from), ToDevice(to), kind, state.pen,
                           EffectiveClip().Bounds()));
}

void Canvas::Arc(const Rect& rect, Point from, Point to) { PaintSector(rect, from, to, SectorKind::kArc); }
void Canvas::Pie(const Rect& rect, Point from, Point to) { PaintSector(rect, from, to, SectorKind::kPie); }
void Canvas::Chord(const Rect& rect, Point from, Point to) {
    PaintSector(rect, from, to, SectorKind::kChord);
}

void Canvas::FloodFill(Point from, Color color) {
    const Point start = ToDevice(from);
    if (!MayTouch(start)) return;
    const Region clip = EffectiveClip();
    const Rect bounds = clip.Bounds();
    const uint32_t own = surface_->PixelAt(start.x, start.y);
    // One byte for each pixel within the bounds: whether the flood may still enter it.
    std::vector<uint8_t> open(static_cast<size_t>(bounds.width()) * static_cast<size_t>(bounds.height()));
    auto at = [&](int x, int y) -> uint8_t& {
        return open[static_cast<size_t>(y - bounds.top) * static_cast<size_t>(bounds.width()) +
                    static_cast<size_t>(x - bounds.left)];
    };
    std::vector<uint32_t> line(static_cast<size_t>(bounds.width()));
    for (const Rect& part : clip.rects()) {
        for (int y = part.top; y < part.bottom; ++y) {
            ReadPixels(surface_->Row(y), surface_->bitsPerPixel(), part.left,
                       std::span(line).first(static_cast<size_t>(part.width())));
            for (int x = part.left; x < part.right; ++x)
                at(x, y) = line[static_cast<size_t>(x - part.left)] == own;
        }
    }
    // Whole stretches of a row at a time; each looks for new beginnings above and below itself.
    std::vector<Rect> runs;
    std::vector<Point> beginnings = {start};
    while (!beginnings.empty()) {
        const Point begin = beginnings.back();
        beginnings.pop_back();
        if (at(begin.x, begin.y) == 0) continue;
        int left = begin.x;
        int right = begin.x + 1;
        while (left > bounds.left && at(left - 1, begin.y) != 0) --left;
        while (right < bounds.right && at(right, begin.y) != 0) ++right;
        for (int x = left; x < right; ++x) at(x, begin.y) = 0;
        runs.emplace_back(left, begin.y, right, begin.y + 1);
        for (int y : {begin.y - 1, begin.y + 1}) {
            if (y < bounds.top || y >= bounds.bottom) continue;
            for (int x = left; x < right; ++x) {
                if (at(x, y) != 0 && (x == left || at(x - 1, y) == 0)) beginnings.emplace_back(x, y);
            }
        }
    }
    surface_->MarkChanged(
        Paint(Region::OfRuns(std::move(runs)), Ink::Solid(surface_->ValueOf(color)), kTablePattern));
}

}  // namespace platform
