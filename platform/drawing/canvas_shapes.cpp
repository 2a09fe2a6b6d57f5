// Lines, polygons and curves. shapes.h finds their pixels; here the pen and brush meet them.
#include "platform/drawing/canvas.h"
#include "platform/drawing/metafile_recorder.h"
#include "platform/drawing/raster.h"
#include "platform/drawing/shapes.h"

namespace platform {

void Canvas::PaintShape(const Shape& shape) {
    // The values of DrawMode are truth tables themselves, so a cast is enough.
    const auto table = static_cast<TruthTable>(state.drawMode);
    Rect changed;
    if (state.brush.style != BrushStyle::kNull && !shape.interior.empty()) {
        changed = Paint(shape.interior, InkOf(state.brush), table);
    }
    if (!shape.outline.empty()) {
        changed = Union(changed, Paint(shape.outline, Ink::Solid(surface_->ValueOf(state.pen.color)), table));
    }
    // The gaps of a broken pen take the background colour in opaque mode; in transparent mode what
    // was there shows through.
    if (state.backMode == BackMode::kOpaque && !shape.gaps.empty()) {
        changed = Union(changed, Paint(shape.gaps, Ink::Solid(surface_->ValueOf(state.backColor)), table));
    }
    surface_->MarkChanged(changed);
}

void Canvas::LineTo(Point to) {
    // The points stay logical, since Polyline maps them itself. The position is copied here and
    // moves on only after the line is drawn.
    const Point ends[] = {state.position, to};
    Polyline(ends);
    state.position = to;
}

void Canvas::Polyline(std::span<const Point> points) {
    Stroke stroke(state.pen, EffectiveClip().Bounds());
    std::vector<Point> device(points.begin(), points.end());
    for (Point& point : device) point = ToDevice(point);
    // The recorder gets device points, so this must follow the mapping. It happens before painting
    // and whatever the clip is.
    if (recorder_ != nullptr) recorder_->Lines(MetaKind::kPolyline, std::span(&device, 1));
    for (size_t i = 1; i < device.size(); ++i) stroke.LineTo(device[i - 1], device[i]);
    Shape shape;
    // The segments are gathered into one shape and painted together. Painted one by one under
    // kXor, a pixel that two of them share would be inverted twice and vanish.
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
        // The whole polygon is mapped before its first edge is drawn, because an edge also reads
        // the point after its own.
        for (Point& point : points) point = ToDevice(point);
        // The remainder closes the polygon: in a triangle, i = 2 joins point 2 to point 0. Without
        // points the loop does not run, so there is no remainder by zero.
        for (size_t i = 0; i < points.size(); ++i) stroke.LineTo(points[i], points[(i + 1) % points.size()]);
    }
    if (recorder_ != nullptr) recorder_->Lines(MetaKind::kPolyPolygon, device);
    Shape shape;
    // The polygons are filled as one figure, so under kAlternate a small square inside a larger
    // one leaves a hole.
    shape.interior = PolygonArea(device, bounds, state.fillMode);
    stroke.DrawOn(shape);
    PaintShape(shape);
}

void Canvas::Rectangle(const Rect& rect) { RoundRect(rect, {}); }

void Canvas::RoundRect(const Rect& rect, Size corner) {
    // A mapping may flip the axes, so the area is put in order, and the corner below drops its
    // sign. A corner 10 wide in a rectangle of 100 that is shown 200 wide becomes 20.
    const Rect area = Ordered(ToDevice(rect));
    // The corner keeps its share of the rectangle under any mapping.
    if (rect.width() != 0)
        corner.width = static_cast<int>(std::abs(int64_t{corner.width} * area.width() / rect.width()));
    // Width and height are scaled apart, as the mapping may stretch them differently. A side of
    // length zero leaves its corner number as given, since it cannot be divided by.
    if (rect.height() != 0)
        corner.height = static_cast<int>(std::abs(int64_t{corner.height} * area.height() / rect.height()));
    // Tested after scaling: a 1 x 1 corner in a 100 x 100 rectangle shown at 50 x 50 becomes 0 x 0
    // and is recorded as a plain rectangle.
    if (recorder_ != nullptr && corner == Size()) {
        recorder_->Shape(MetaKind::kRectangle, area);
    } else if (recorder_ != nullptr) {
        recorder_->Shape(MetaKind::kRoundRect, area, {{corner.width, corner.height}});
    }
    PaintShape(RoundShape(area, corner, state.pen, EffectiveClip().Bounds()));
}

void Canvas::Ellipse(const Rect& rect) {
    const Rect area = Ordered(ToDevice(rect));
    if (recorder_ != nullptr) recorder_->Shape(MetaKind::kEllipse, area);
    // Corners as large as the area itself leave no straight edge between them, which makes the
    // rounded rectangle an ellipse.
    PaintShape(RoundShape(area, {area.width(), area.height()}, state.pen, EffectiveClip().Bounds()));
}

void Canvas::PaintSector(const Rect& rect, Point from, Point to, SectorKind kind) {
    if (recorder_ != nullptr) {
        const MetaKind record = kind == SectorKind::kArc   ? MetaKind::kArc
                                : kind == SectorKind::kPie ? MetaKind::kPie
                                                           : MetaKind::kChord;
        recorder_->Shape(record, Ordered(ToDevice(rect)), {ToDevice(from), ToDevice(to)});
    }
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
    // The start must lie within the clip, because at() below counts from the corner of the clip's
    // bounds and does not check its arguments.
    if (!MayTouch(start)) return;
    const Region clip = EffectiveClip();
    const Rect bounds = clip.Bounds();
    const uint32_t own = surface_->PixelAt(start.x, start.y);
    // One byte for each pixel within the bounds: whether the flood may still enter it.
    std::vector<uint8_t> open(static_cast<size_t>(bounds.width()) * static_cast<size_t>(bounds.height()));
    // With bounds starting at (10, 5) and 20 wide, the pixel (12, 6) has the index 1 x 20 + 2 =
    // 22.
    auto at = [&](int x, int y) -> uint8_t& {
        return open[static_cast<size_t>(y - bounds.top) * static_cast<size_t>(bounds.width()) +
                    static_cast<size_t>(x - bounds.left)];
    };
    std::vector<uint32_t> line(static_cast<size_t>(bounds.width()));
    // Pixels within the bounds but outside the clip's rectangles keep their zero, so the flood
    // cannot pass through them.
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
        // A stretch may be noted from several neighbours; whoever comes second finds it closed.
        if (at(begin.x, begin.y) == 0) continue;
        int left = begin.x;
        int right = begin.x + 1;
        while (left > bounds.left && at(left - 1, begin.y) != 0) --left;
        while (right < bounds.right && at(right, begin.y) != 0) ++right;
        // Closing the stretch before looking around puts a pixel into one run at most, and so the
        // search comes to an end.
        for (int x = left; x < right; ++x) at(x, begin.y) = 0;
        runs.emplace_back(left, begin.y, right, begin.y + 1);
        for (int y : {begin.y - 1, begin.y + 1}) {
            if (y < bounds.top || y >= bounds.bottom) continue;
            for (int x = left; x < right; ++x) {
                // One beginning for each open stretch is enough, at its first pixel within
                // left..right. With 3..9 and a neighbour row open at 2..4 and 7..8, these are 3
                // and 7, and the walk to the left finds 2 later. Testing x == left first keeps x -
                // 1 within the bounds.
                if (at(x, y) != 0 && (x == left || at(x - 1, y) == 0)) beginnings.emplace_back(x, y);
            }
        }
    }
    // Painting waits until the search is over. The colour replaces what is there, whatever brush
    // and draw mode the state holds.
    Fill(Region::OfRuns(std::move(runs)), Brush::Solid(color), kTablePattern);
}

}  // namespace platform
