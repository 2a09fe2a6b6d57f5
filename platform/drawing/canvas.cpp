/*
 * Draws on a surface through a changeable state of mapping, clip, colours and brush, which can be
 * saved and restored. Callers give logical coordinates; these are mapped to device pixels, put in
 * order and made into a region. Most drawing then meets in Fill, which tells the recorder, if
 * there is one, and has Paint cut the region to the clip and fill it. What was touched is reported
 * to the surface as changed.
 */
#include "platform/drawing/canvas.h"

#include "platform/drawing/metafile_recorder.h"
#include "platform/drawing/raster.h"

namespace platform {

namespace {

int Saturated(int64_t value) { return static_cast<int>(std::clamp<int64_t>(value, INT16_MIN, INT16_MAX)); }

// distance x numerator / denominator, to the nearest whole number.
int64_t Scaled(int64_t distance, int64_t numerator, int64_t denominator) {
    // A denominator of 0 leaves the distance as it is instead of dividing by it.
    if (numerator == denominator || denominator == 0) return distance;
    const int64_t product = distance * numerator * (denominator < 0 ? -1 : 1);
    const int64_t size = denominator < 0 ? -denominator : denominator;
    const int64_t half = size / 2;
    // Division drops the fraction towards 0, so the sign is set aside and half the divisor added
    // first. Halves go away from 0: -3 x 1 / 2 becomes -((3 + 1) / 2) = -2.
    return product < 0 ? -((-product + half) / size) : (product + half) / size;
}

// Rows of the six hatches.
constexpr std::array<std::array<uint8_t, 8>, 6> kHatches = {{
    {0x00, 0x00, 0x00, 0xFF, 0x00, 0x00, 0x00, 0x00},
    {0x08, 0x08, 0x08, 0x08, 0x08, 0x08, 0x08, 0x08},
    {0x80, 0x40, 0x20, 0x10, 0x08, 0x04, 0x02, 0x01},
    {0x01, 0x02, 0x04, 0x08, 0x10, 0x20, 0x40, 0x80},
    {0x08, 0x08, 0x08, 0xFF, 0x08, 0x08, 0x08, 0x08},
    {0x81, 0x42, 0x24, 0x18, 0x18, 0x24, 0x42, 0x81},
}};

// The ink is always 8 by 8 and holds values of the target surface. The & 7 also wraps negative
// distances: with the origin at 3, column 0 takes (0 - 3) & 7 = 5, which in a tile 4 wide is
// column 1. Of a larger tile only the first 8 rows and columns are used.
Ink InkOfTile(const Surface& tile, Point origin, const Surface& target) {
    Ink ink;
    ink.solid = false;
    for (int y = 0; y < 8; ++y) {
        for (int x = 0; x < 8; ++x) {
            const Color color =
                tile.ColorAt(((x - origin.x) & 7) % tile.width(), ((y - origin.y) & 7) % tile.height());
            ink.tile[static_cast<size_t>(y)][static_cast<size_t>(x)] = target.ValueOf(color);
        }
    }
    return ink;
}

// The outermost pixels of the rectangle.
Region FrameOf(const Rect& rect) {
    Region frame(rect);
    frame.Subtract(rect.Inset(1, 1));
    return frame;
}

}  // namespace

// Only the address of the surface is kept, so the surface must outlive the canvas.
Canvas::Canvas(Surface& surface) : surface_(&surface) { state.font = GetFont(StockFont::kSystem); }

// Returns the new depth, which is the level Restore takes to come back to this state; the first
// Save gives 1.
int Canvas::Save() {
    saved_.push_back(state);
    return static_cast<int>(saved_.size());
}

void Canvas::Restore(int level) {
    const int depth = static_cast<int>(saved_.size());
    // Negative levels count from the latest: at depth 3, -1 becomes 3 and -3 becomes 1. Levels
    // that don't exist, 0 included, change nothing.
    if (level < 0) level += depth + 1;
    if (level < 1 || level > depth) return;
    state = std::move(saved_[static_cast<size_t>(level - 1)]);
    // The restored level and all saved after it are gone.
    saved_.resize(static_cast<size_t>(level - 1));
}

// With window origin 10 and width 100, viewport origin 5 and width 200, x = 60 gives 50 x 200 /
// 100 + 5 = 105.
Point Canvas::ToDevice(Point logical) const {
    return {
        Saturated(Scaled(logical.x - state.windowOrigin.x, state.viewportSize.width, state.windowSize.width) +
                  state.viewportOrigin.x),
        Saturated(
            Scaled(logical.y - state.windowOrigin.y, state.viewportSize.height, state.windowSize.height) +
            state.viewportOrigin.y)};
}

// Swaps the sizes and origins of ToDevice, but rounding can keep it from leading back: at 200
// logical units to 100 pixels, 1 goes to 1 and comes back as 2.
Point Canvas::ToLogical(Point device) const {
    return {Saturated(
                Scaled(device.x - state.viewportOrigin.x, state.windowSize.width, state.viewportSize.width) +
                state.windowOrigin.x),
            Saturated(Scaled(device.y - state.viewportOrigin.y, state.windowSize.height,
                             state.viewportSize.height) +
                      state.windowOrigin.y)};
}

// Sizes of opposite sign mirror the picture and leave left greater than right, so callers that
// need a proper rectangle wrap this in Ordered.
Rect Canvas::ToDevice(const Rect& logical) const {
    const Point topLeft = ToDevice(Point(logical.left, logical.top));
    const Point bottomRight = ToDevice(Point(logical.right, logical.bottom));
    return {topLeft.x, topLeft.y, bottomRight.x, bottomRight.y};
}

void Canvas::IntersectClip(const Rect& logical) {
    // No clip means the whole surface, so there must be a region to cut from first. It is kept in
    // device pixels: a later change of the mapping does not move it.
    if (!state.clip) state.clip = Region(surface_->bounds());
    state.clip->IntersectWith(Ordered(ToDevice(logical)));
}

void Canvas::ExcludeClip(const Rect& logical) {
    if (!state.clip) state.clip = Region(surface_->bounds());
    state.clip->Subtract(Ordered(ToDevice(logical)));
}

Region Canvas::EffectiveClip() const {
    Region clip(surface_->bounds());
    // limit_ is not part of the state, so Save and Restore leave it alone, and no change of the
    // clip can reach beyond it.
    if (limit_) clip.IntersectWith(*limit_);
    if (state.clip) clip.IntersectWith(*state.clip);
    return clip;
}

// The same three conditions as in EffectiveClip, asked for one pixel without building a region.
bool Canvas::MayTouch(Point device) const {
    return surface_->bounds().Contains(device) && (!limit_ || limit_->Contains(device)) &&
           (!state.clip || state.clip->Contains(device));
}

Rect Canvas::ClipBox() const {
    const Rect bounds = EffectiveClip().Bounds();
    const Point topLeft = ToLogical(Point(bounds.left, bounds.top));
    const Point bottomRight = ToLogical(Point(bounds.right, bounds.bottom));
    return Ordered({topLeft.x, topLeft.y, bottomRight.x, bottomRight.y});
}

bool Canvas::IsVisible(const Rect& logical) const {
    return EffectiveClip().Touches(Ordered(ToDevice(logical)));
}

Color Canvas::PixelAt(int x, int y) const {
    const Point device = ToDevice(Point(x, y));
    return MayTouch(device) ? surface_->ColorAt(device.x, device.y) : kNoColor;
}

void Canvas::SetPixel(int x, int y, Color color) {
    const Point device = ToDevice(Point(x, y));
    if (!MayTouch(device)) return;
    // The recorder is told in Fill, so a pixel has to go that way when one is present.
    if (recorder_ != nullptr) return FillRect({x, y, x + 1, y + 1}, color);
    surface_->SetPixelAt(device.x, device.y, surface_->ValueOf(color));
    surface_->MarkChanged({device.x, device.y, device.x + 1, device.y + 1});
}

Ink Canvas::InkOf(const Brush& brush) const {
    if (brush.style == BrushStyle::kTile) return InkOfTile(*brush.tile, state.brushOrigin, *surface_);
    // A null brush gets an ink as well, because PatBlt still comes here with one when its
    // operation uses no pattern.
    if (brush.style == BrushStyle::kSolid || brush.style == BrushStyle::kNull) {
        return Ink::Solid(surface_->ValueOf(brush.color));
    }
    // Set bits of a hatch are its lines; those of a pattern show the background colour, like those of a mask.
    const bool isHatch = brush.style == BrushStyle::kHatch;
    const auto& rows = isHatch ? kHatches[static_cast<size_t>(brush.hatch)] : brush.pattern;
    const uint32_t back = surface_->ValueOf(state.backColor);
    const uint32_t one = isHatch ? surface_->ValueOf(brush.color) : back;
    const uint32_t zero = isHatch ? back : surface_->ValueOf(state.textColor);
    Ink ink;
    ink.solid = false;
    // Only a hatch on a transparent background leaves pixels out; the clear bits of a pattern are
    // painted in the text colour.
    ink.hasHoles = isHatch && state.backMode == BackMode::kTransparent;
    for (int y = 0; y < 8; ++y) {
        for (int x = 0; x < 8; ++x) {
            const int row = rows[static_cast<size_t>((y - state.brushOrigin.y) & 7)];
            // The highest bit is the leftmost pixel: with the brush origin at 2, x = 2 reads bit 7
            // and x = 3 bit 6.
            const bool set = (row >> (7 - ((x - state.brushOrigin.x) & 7)) & 1) != 0;
            ink.tile[static_cast<size_t>(y)][static_cast<size_t>(x)] = set ? one : zero;
            ink.painted[static_cast<size_t>(y)][static_cast<size_t>(x)] = set ? 0xFFFFFFFF : 0;
        }
    }
    return ink;
}

Rect Canvas::Paint(Region area, const Ink& ink, TruthTable table) {
    area.IntersectWith(EffectiveClip());
    FillArea(*surface_, area.rects(), ink, table);
    return area.Bounds();
}

void Canvas::Fill(Region area, const Brush& brush, TruthTable table) {
    // The recorder gets the area before it is clipped, and before it is moved away into Paint.
    if (recorder_ != nullptr) recorder_->Fill(area, brush, table);
    surface_->MarkChanged(Paint(std::move(area), InkOf(brush), table));
}

void Canvas::FillRect(const Rect& rect, const Brush& brush) {
    if (brush.style == BrushStyle::kNull) return;
    Fill(Region(Ordered(ToDevice(rect))), brush, kTablePattern);
}

void Canvas::FrameRect(const Rect& rect, Color color) {
    // The frame is taken after the mapping, so it is one device pixel wide at any scale.
    Fill(FrameOf(Ordered(ToDevice(rect))), Brush::Solid(color), kTablePattern);
}

// The operation looks only at what is already there, so an empty brush will do.
void Canvas::InvertRect(const Rect& rect) { Fill(Region(Ordered(ToDevice(rect))), {}, TableOf(kDstInvert)); }

// Every second pixel of the frame, counted on the surface, so that frames drawn in parts fit together.
void Canvas::DrawFocusRect(const Rect& rect) {
    Ink ink;
    ink.solid = false;
    for (size_t y = 0; y < 8; ++y) {
        for (size_t x = 0; x < 8; ++x) ink.tile[y][x] = (x + y) % 2 == 0 ? 0xFFFFFFFF : 0;
    }
    // Ones flip a pixel and zeros leave it, so drawing the same frame again removes it. This goes
    // to Paint directly, and the recorder hears nothing of it.
    surface_->MarkChanged(Paint(FrameOf(Ordered(ToDevice(rect))), ink, TableOf(kPatInvert)));
}

void Canvas::PatBlt(const Rect& target, RasterOp op) {
    const TruthTable table = TableOf(op);
    // A null brush draws nothing, but an operation without a pattern, such as inverting, must
    // still run.
    if (state.brush.style == BrushStyle::kNull && UsesPattern(table)) return;
    Fill(Region(Ordered(ToDevice(target))), state.brush, table);
}

}  // namespace platform
