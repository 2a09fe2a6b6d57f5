/*
 * Draws lines, rectangles and ellipses through one class that switches on its kind. A shape is
 * held as its bounds and the corner where it starts, so a line's ends are worked out from the
 * bounds each time and follow them when they move. StartShapeObjects registers a maker for each
 * kind; it makes an empty shape, which Restore then fills.
 */
#include "player/display/objects/shape_objects.h"

#include "player/display/drawing/hit_tests.h"
#include "player/display/objects/object_codec.h"

namespace player {

namespace {

class ShapeObject : public DisplayObject {
 public:
    ShapeObject(ShapeKind kind, const DrawStyle& style, Point start, Point end)
        : kind_(kind), style_(style), startHandle_(CornerHandleOf(start, end)) {
        bounds = RectFromPoints(start, end);
    }

    void Draw(Canvas& canvas, DrawPasses) override {
        // Confines drawing to the noted parts of the painted area; if none of them touches it,
        // there is nothing to draw.
        if (!redrawSelf.SelectClip(PaintedArea(), canvas)) return;
        switch (kind_) {
            case ShapeKind::kLine: return DrawLineObject(canvas, style_, start(), end(), PieceWindowColor());
            case ShapeKind::kRectangle:
                return DrawRectangleObject(canvas, style_, bounds, PieceWindowColor());
            case ShapeKind::kEllipse: return DrawEllipseObject(canvas, style_, bounds, PieceWindowColor());
        }
    }

    bool HitTest(Point point) override {
        Rect box = HitBoxAround(point);
        platform::Size pen = {style_.penWidth, style_.penHeight};
        if (kind_ == ShapeKind::kLine) return HitSegment(box, start(), end(), pen);
        // Passes on whether the shape is filled, since that decides if its inside counts as well
        // as its outline.
        return (kind_ == ShapeKind::kRectangle ? HitRectFrame : HitEllipse)(box, bounds, pen, style_.fillOn);
    }

    // Only a filled rectangle in one of these two modes hides all that lies beneath. An ellipse
    // leaves its corners open, and a line most of its frame.
    bool CoversFrame() const override {
        return kind_ == ShapeKind::kRectangle && style_.fillOn &&
               (style_.mode == InkMode::kOpaque || style_.mode == InkMode::kMatted);
    }
    Rect Frame() const override { return Around(false); }
    // Arrowheads can reach beyond the line's frame, so they count here but not in Frame.
    Rect PaintedArea() const override { return Around(style_.lineEnds != kNoArrows); }
    // Leaves the bounds to IsSameShape. The starting corner counts for every kind, so equal
    // rectangles drawn from opposite corners are not the same.
    bool DrawsSameAs(const ShapeObject& other) const {
        return style_.mode != InkMode::kInverse && kind_ == other.kind_ && style_ == other.style_ &&
               startHandle_ == other.startHandle_;
    }

    ObjectClass objectClass() const override { return ClassOf(kind_); }
    void Save(ByteWriter& out) const override {
        DisplayObject::Save(out);
        SaveDrawStyle(style_, out);
        out.U8(static_cast<uint8_t>(startHandle_));
    }
    // Reads in the order of Save. The reader is asked once at the end, so after a false answer the
    // members may already have changed. The kind is not stored: it comes from the maker.
    bool Restore(ByteReader& in) override {
        if (!DisplayObject::Restore(in)) return false;
        style_ = RestoreDrawStyle(in);
        startHandle_ = in.U8();
        return in.ok();
    }

    // Shared by objectClass and HandInMaker, so a shape is saved under the same class for which
    // its maker is registered.
    static constexpr ObjectClass ClassOf(ShapeKind kind) {
        return kind == ShapeKind::kLine        ? ObjectClass::kLine
               : kind == ShapeKind::kRectangle ? ObjectClass::kRectangle
                                               : ObjectClass::kEllipse;
    }

 private:
    Point Corner(int handle) const {
        return CombineHandlePoint({bounds.right, bounds.bottom}, bounds.origin(), handle);
    }
    Point start() const { return Corner(startHandle_); }
    Point end() const { return Corner(OppositeHandle(startHandle_)); }
    Rect Around(bool arrows) const {
        return kind_ == ShapeKind::kLine ? LineObjectBounds(start(), end(), style_.penHeight, arrows)
                                         : bounds;
    }

    ShapeKind kind_;
    DrawStyle style_;
    int startHandle_;  // the corner of the bounds at which a line starts
};

template <ShapeKind kind>
void HandInMaker() {
    // The kind is a template argument, so the lambda needs no capture.
    SetObjectMaker(ShapeObject::ClassOf(kind), [] { return MakeShapeObject(kind, {}, {}, {}); });
}

}  // namespace

DisplayObjectPtr MakeShapeObject(ShapeKind kind, const DrawStyle& style, Point start, Point end) {
    return std::make_shared<ShapeObject>(kind, style, start, end);
}

bool IsSameShape(const DisplayObject& one, const DisplayObject& other) {
    if (one.bounds != other.bounds) return false;
    const auto* shape = dynamic_cast<const ShapeObject*>(&one);
    const auto* otherShape = dynamic_cast<const ShapeObject*>(&other);
    return shape != nullptr && otherShape != nullptr && shape->DrawsSameAs(*otherShape);
}

void StartShapeObjects() {
    HandInMaker<ShapeKind::kLine>();
    HandInMaker<ShapeKind::kRectangle>();
    HandInMaker<ShapeKind::kEllipse>();
}

}  // namespace player
