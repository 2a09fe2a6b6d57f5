// The pixels of lines and curves as regions, in surface coordinates. What lies outside `bounds` is left out
// from the start, so the size of a shape costs nothing that nobody sees. A region counts every pixel once:
// inverting modes need no care where lines meet.
#pragma once

#include <span>
#include <vector>

#include "platform/drawing/canvas.h"
#include "platform/drawing/region.h"

namespace platform {

// An outline with its area within. `gaps` are the pixels between the dashes of a styled pen.
struct Shape {
    Region interior;
    Region outline;
    Region gaps;
};

// Lines drawn one after another with one pen. Thin ones leave out their last pixel, wide ones end round.
class Stroke {
 public:
    Stroke(const Pen& pen, const Rect& bounds) : pen_(pen), bounds_(bounds) {}

    void LineTo(Point from, Point to);
    void DrawOn(Shape& shape);  // adds the lines to the shape's outline and takes them off its interior

 private:
    void Thin(Point from, Point to);
    void Wide(Point from, Point to);
    void AddRun(int left, int right, int y, bool isGap);

    Pen pen_;
    Rect bounds_;
    int step_ = 0;  // pixels drawn so far; dashes go on over the corners
    std::vector<Rect> runs_;
    std::vector<Rect> gaps_;
};

// The inside: left and top edges belong to it, right and bottom edges do not.
Region PolygonArea(std::span<const std::vector<Point>> polygons, const Rect& bounds,
                   FillMode mode = FillMode::kAlternate);

// A rectangle with elliptic corners of the given size; a corner as large as the rectangle makes an ellipse.
Shape RoundShape(const Rect& box, Size corner, const Pen& pen, const Rect& bounds);

// What part of an ellipse is drawn. Directions lead from its centre through two points, counter-clockwise.
enum class SectorKind { kArc, kPie, kChord };
Shape SectorShape(const Rect& box, Point from, Point to, SectorKind kind, const Pen& pen, const Rect& bounds);

}  // namespace platform
