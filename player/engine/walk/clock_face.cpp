/*
 * Draws a shown clock as a black symbol holding either a slice for the time passed or a single
 * upright hand. ShowClockFace makes the object at the place stored with the icon and hands it to
 * the icon objects. Draw looks the clock up afresh through the icon in its trailer, so a face
 * holds no pointer to a clock that may be gone. RedrawClockFace merely invalidates; the picture
 * changes at the next drawing.
 */
#include "player/engine/walk/clock_face.h"

#include "player/display/drawing/symbols.h"
#include "player/display/objects/object_codec.h"
#include "player/engine/presentation/icon_objects.h"
#include "player/engine/walk/clocks.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

constexpr int kCaseRadius = 17, kFaceRadius = 13;

// A square with sides of twice the radius: 17 around (100, 100) gives 83 to 117.
Rect Around(Point center, int radius) {
    return Rect(center.x - radius, center.y - radius, center.x + radius, center.y + radius);
}

// Far out, so that small steps of time differ in direction.
Point HandAt(Point center, Fixed fraction) {
    // Cosine is taken as the sine a quarter turn on. Fraction 0 gives (0, -256), straight up; a
    // quarter gives (256, 0), to the right, so the hand turns clockwise.
    constexpr int kLength = 256;
    Fixed angle = FixMul(fraction, kFullTurn);
    return center + Point(FixMul(FixSin(angle), kLength), -FixMul(FixSin(angle + kQuarterTurn), kLength));
}

class ClockFace : public DisplayObject {
 public:
    void Draw(Canvas& canvas, DrawPasses) override {
        const Clock* clock = trailer ? ShownClockOf(TrailerOf(*this).icon) : nullptr;
        if (clock == nullptr || !redrawSelf.SelectClip(bounds, canvas)) return;
        Point center = GetRectCenter(bounds);
        DrawSymbolColored(canvas, MarkSymbol::kClock, platform::kBlack, center);

        canvas.Save();
        canvas.state.pen = {};
        canvas.state.brush = platform::Brush::Solid(platform::kBlack);
        canvas.state.drawMode = platform::DrawMode::kCopy;
        Fixed passed = TimerElapsedScaled(clock->timer, clock->duration);
        // Near the start and from the end on, both hands point almost the same way and bound no
        // clear slice, so a plain hand is drawn. For 60 seconds the first slice appears after
        // about 234 ms.
        constexpr Fixed kLeastSeen = kFixedOne / 256;
        if (passed >= kLeastSeen && passed < kFixedOne) {
            canvas.Pie(Around(center, kFaceRadius), HandAt(center, passed), HandAt(center, 0));
        } else {
            canvas.MoveTo(center);
            canvas.LineTo(Point(center.x, center.y - kFaceRadius - 1));
        }
        canvas.Restore();
    }

    bool HitTest(Point point) override { return PointDistance(point, GetRectCenter(bounds)) <= kFaceRadius; }
    ObjectClass objectClass() const override { return ObjectClass::kClock; }
};

}  // namespace

void ShowClockFace(NodeId icon) {
    ByteReader place(WorldGetNodeItemPtr(icon, kClockPositionItem));
    auto face = std::make_shared<ClockFace>();
    face->bounds = face->natural = Around(RestorePoint(place), kCaseRadius);
    AddIconObject(face, ObjectKind::kClock, icon, kMiddlePass, kTopmostLayer);
}

void RedrawClockFace(NodeId icon) {
    if (DisplayObjectPtr face = FindIconObject(ObjectKind::kClock, icon)) face->InvalidateSelf();
}

void StartClockFaces() {
    SetObjectMaker(ObjectClass::kClock, []() -> DisplayObjectPtr { return std::make_shared<ClockFace>(); });
}

}  // namespace player
