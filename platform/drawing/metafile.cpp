// The player. It maps all coordinates itself and gives the canvas pixels of the surface, since pens and fonts must
// scale too, and the metafile's own mapping must work within the caller's.
#include "platform/drawing/metafile.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

#include "platform/drawing/metafile_objects.h"
#include "platform/drawing/raster.h"

namespace platform {

namespace {

// Also serves as the place that no object can have: places run from 0 to one less, so Find gives
// null for it.
constexpr size_t kMostObjects = 0x10000;  // as many as a word can name
constexpr size_t kMostSaved = 256;
constexpr size_t kMostClipParts = 4096;        // each costs time at every later call
constexpr size_t kLongestText = 8192;          // so that no width passes 32 bits
constexpr int64_t kMostFloodPixels = 1 << 27;  // in one playing: each flood looks at all that is visible
constexpr int kLargestFont = 2048;

// To the nearest whole number that is a coordinate.
int Rounded(double value) { return static_cast<int>(std::floor(std::clamp(value, -32000.0, 32000.0) + 0.5)); }

// One direction of a mapping. Sizes are never 0.
struct Axis {
    struct Span {
        double origin = 0;
        double size = 1;

        // A size under 1 or beyond 32 bits is ignored and the old one stays, which keeps scale()
        // from dividing by 0. Negative sizes are taken and turn the axis round.
        void SetSize(double to) {
            if (std::abs(to) >= 1 && std::abs(to) <= INT32_MAX) size = to;
        }
    };
    Span window;
    Span viewport;

    double scale() const { return viewport.size / window.size; }
    // The result is not rounded, so two mappings can follow one another and be rounded once at the
    // end. With a window of 1000 and a viewport of 200, both from 0, 500 becomes 100.
    double Map(double at) const { return (at - window.origin) * scale() + viewport.origin; }
};

struct Mapping {
    Axis x;
    Axis y;
};

Axis::Span SpanOf(int origin, int size) { return {static_cast<double>(origin), size == 0 ? 1.0 : size}; }

// Plays records one at a time onto a canvas. A coordinate passes through two mappings:
// own_.mapping takes it from the metafile's units into the frame, and frame_ from there to pixels.
// For as long as the player lives it puts its own state in place of the caller's.
class Player {
 public:
    explicit Player(Canvas& canvas);
    // Gives the caller's state back however the playing ends, also when a damaged record stops it
    // early.
    ~Player() { canvas_.state = std::move(callers_); }
    Player(const Player&) = delete;
    Player& operator=(const Player&) = delete;

    void Play(MetaKind kind, MetaWords words);

 private:
    // What a metafile can save beside the canvas's state.
    struct State {
        // Lengths in here are in the metafile's units and are scaled when something is drawn,
        // because the mapping may change after they were set. The clip is the exception: it is
        // held in pixels.
        Mapping mapping;  // from its own units into the frame
        int penWidth = 0;
        int textExtra = 0;
        int blanksExtra = 0;  // shared out among so many blanks of a text
        int blanks = 0;
        std::optional<MetaFont> font;
        MetaPalette palette;
        size_t paletteAt = kMostObjects;  // its place
        std::optional<Region> clip;       // the metafile's own, within the caller's
    };

    int X(int x) const { return Rounded(frame_.x.Map(own_.mapping.x.Map(x))); }
    int Y(int y) const { return Rounded(frame_.y.Map(own_.mapping.y.Map(y))); }
    double ScaleX() const { return frame_.x.scale() * own_.mapping.x.scale(); }
    double ScaleY() const { return frame_.y.scale() * own_.mapping.y.scale(); }
    // Takes no notice of a turned axis, but keeps the sign of the length. A short length can
    // become 0, so callers that need at least a pixel see to that themselves.
    int Width(int length) const { return Rounded(length * std::abs(ScaleX())); }
    int Height(int length) const { return Rounded(length * std::abs(ScaleY())); }
    Point Map(Point at) const { return {X(at.x), Y(at.y)}; }
    // With a turned axis left may end up greater than right. Where a region is made of the result
    // it goes through Ordered first.
    Rect Map(const Rect& rect) const { return {X(rect.left), Y(rect.top), X(rect.right), Y(rect.bottom)}; }
    Rect Box(MetaWords& words) const { return Map(words.BackwardRect()); }
    Rect Target(MetaWords& words) const;
    std::vector<Point> Points(MetaWords& words, size_t count) const;

    template <class Object>
    const Object* Find(size_t place) const {
        // Null for a place out of range, for a deleted object and for one of another type. The
        // pointer leads into objects_, so it must not be kept across Create.
        return place < objects_.size() ? std::get_if<Object>(&objects_[place]) : nullptr;
    }

    // Each takes the kinds that are its own, and says whether this is one.
    bool ChangeMapping(MetaKind kind, MetaWords& words);
    bool ChangeState(MetaKind kind, MetaWords& words);
    bool DrawShape(MetaKind kind, MetaWords& words);
    bool DrawOther(MetaKind kind, MetaWords& words);

    void Create(MetaObject object);
    void Select(size_t place);
    void Delete(size_t place);
    void Restore(int level);
    std::optional<Region> MappedRegion(size_t place) const;
    void SelectClip(size_t place);
    void ChangeClip(std::optional<Region> clip);
    Region ClipSoFar() const { return own_.clip.value_or(Region(canvas_.surface().bounds())); }
    void ChangePalette(MetaKind kind, MetaWords& words);
    void PolyPolygon(MetaWords& words);
    void FillRegion(size_t place, const Brush* brush, RasterOp op);
    void FrameRegion(MetaWords& words);
    void Flood(MetaWords& words, bool overColor);
    void Paint(Region area, const Brush& brush);
    std::vector<int> JustifiedSteps(std::span<const uint8_t> text) const;
    void Text(Point at, std::span<const uint8_t> bytes, MetaWords advances);
    void ExtText(MetaWords& words);
    void Blt(MetaKind kind, MetaWords& words);
    void StretchDib(MetaKind kind, MetaWords& words);

    Canvas& canvas_;
    // The canvas's live state: whatever is set here takes effect at the next call to the canvas.
    Canvas::State& state_;
    Canvas::State callers_;
    Mapping frame_;  // from the frame to the surface
    bool hasViewport_ = false;
    int64_t floodPixels_ = 0;
    State own_;
    // Both halves are saved together, since pen, font and clip each have a part in either one.
    std::vector<std::pair<State, Canvas::State>> saved_;
    std::vector<MetaObject> objects_;
    // Sorted, so that Create finds the lowest free place at the front.
    std::set<size_t> freePlaces_;
};

Player::Player(Canvas& canvas) : canvas_(canvas), state_(canvas.state), callers_(canvas.state) {
    frame_.x = {SpanOf(state_.windowOrigin.x, state_.windowSize.width),
                SpanOf(state_.viewportOrigin.x, state_.viewportSize.width)};
    frame_.y = {SpanOf(state_.windowOrigin.y, state_.windowSize.height),
                SpanOf(state_.viewportOrigin.y, state_.viewportSize.height)};
    // The caller's mapping is split in two. The metafile starts with the caller's window, moved to
    // begin at 0, and the frame does the rest. With a window from 100 of size 200 and a viewport
    // from 10 of size 50, 140 becomes 40 in the frame and pixel 20, as the caller's mapping alone
    // would have it.
    own_.mapping = {{frame_.x.window, {0, frame_.x.window.size}},
                    {frame_.y.window, {0, frame_.y.window.size}}};
    // Must follow the copy above: own_.mapping now takes the window's origin off, and doing it
    // here again would shift the picture.
    frame_.x.window.origin = frame_.y.window.origin = 0;
    // A fresh canvas supplies the starting pen, brush, font and colours, so the picture does not
    // depend on what the caller had selected. Only the caller's clip is carried over.
    state_ = Canvas(canvas.surface()).state;
    state_.clip = callers_.clip;
    state_.position = Map(Point());
}

void Player::Play(MetaKind kind, MetaWords words) {
    // Worked out before each record, as the scale may have changed since the pen was selected. A
    // thin pen in a small picture still gets one pixel.
    state_.pen.width = std::max(1, Width(std::abs(own_.penWidth)));
    // A function that does not know the kind returns before it reads any words, so the next one
    // finds them untouched. What none of them takes may be a record that creates an object.
    if (DrawShape(kind, words) || ChangeState(kind, words) || ChangeMapping(kind, words) ||
        DrawOther(kind, words))
        return;
    if (std::optional<MetaObject> object = ReadMetaObject(kind, words, own_.palette))
        Create(std::move(*object));
}

// --- State ---

// Map modes are not among these: with measures of its own a picture would leave its frame.
bool Player::ChangeMapping(MetaKind kind, MetaWords& words) {
    using enum MetaKind;
    using Change = void (*)(Axis::Span&, MetaWords&);
    constexpr Change kSetOrigin = [](Axis::Span& span, MetaWords& from) { span.origin = from.Signed(); };
    constexpr Change kOffset = [](Axis::Span& span, MetaWords& from) { span.origin += from.Signed(); };
    constexpr Change kSetSize = [](Axis::Span& span, MetaWords& from) { span.SetSize(from.Signed()); };
    // Divisor and factor are both read before the test, so that a divisor of 0 for y does not put
    // x out of step. A size of 1000 with factor 1 and divisor 2 becomes 500; a factor of 0 is
    // turned down by SetSize.
    constexpr Change kScale = [](Axis::Span& span, MetaWords& from) {
        const int divisor = from.Signed();
        const int factor = from.Signed();
        if (divisor != 0) span.SetSize(span.size * factor / divisor);
    };
    static constexpr struct {
        MetaKind ofWindow, ofViewport;
        Change change;
    } kChanges[] = {{kSetWindowOrigin, kSetViewportOrigin, kSetOrigin},
                    {kOffsetWindow, kOffsetViewport, kOffset},
                    {kSetWindowSize, kSetViewportSize, kSetSize},
                    {kScaleWindow, kScaleViewport, kScale}};
    for (const auto& row : kChanges) {
        if (kind != row.ofWindow && kind != row.ofViewport) continue;
        // The words for y come before those for x.
        for (Axis* axis : {&own_.mapping.y, &own_.mapping.x}) {
            row.change(kind == row.ofWindow ? axis->window : axis->viewport, words);
        }
        // The first viewport is the device that the whole picture was drawn for: the frame stands in for it.
        if (kind == kSetViewportSize && saved_.empty() && !std::exchange(hasViewport_, true)) {
            // Played into 320 pixels, a picture made for a viewport of 640 gets a scale of one
            // half. The absolute value leaves a turned axis to own_.mapping alone. Viewports set
            // inside a saved state do not count as the first.
            frame_.x.window.size = std::abs(own_.mapping.x.viewport.size);
            frame_.y.window.size = std::abs(own_.mapping.y.viewport.size);
        }
        return true;
    }
    return false;
}

bool Player::ChangeState(MetaKind kind, MetaWords& words) {
    using enum MetaKind;
    switch (kind) {
        case kSelectObject:
        case kSelectPalette: Select(words.Unsigned()); break;
        case kDeleteObject: Delete(words.Unsigned()); break;
        case kSetBackColor: state_.backColor = ReadMetaColor(words, own_.palette); break;
        case kSetTextColor: state_.textColor = ReadMetaColor(words, own_.palette); break;
        case kSetDrawMode: state_.drawMode = DrawModeOfStored(words.Unsigned()); break;
        case kSetTextAlign: state_.textAlign = words.Unsigned(); break;
        case kSetTextExtra: own_.textExtra = words.Signed(); break;
        case kSetTextJustification:
            own_.blanks = words.Unsigned();
            own_.blanksExtra = words.Signed();
            break;
        case kSetPaletteEntries:
        case kAnimatePalette:
        case kResizePalette: ChangePalette(kind, words); break;
        case kSetStretchMode:
            // Brings the stored number into 1 to 3 before the cast, whatever the record holds.
            state_.stretchMode = static_cast<StretchMode>(std::clamp(words.Signed(), 1, 3));
            break;
        case kSetBackMode:
            state_.backMode = words.Signed() == kMetaTransparent ? BackMode::kTransparent : BackMode::kOpaque;
            break;
        case kSetFillMode:
            state_.fillMode = words.Signed() == kMetaWinding ? FillMode::kWinding : FillMode::kAlternate;
            break;
        case kSaveState:
            // Beyond the limit a save is ignored and playing goes on.
            if (saved_.size() < kMostSaved) saved_.emplace_back(own_, state_);
            break;
        case kRestoreState: Restore(words.Signed()); break;
        case kIntersectClip: {
            Region clip = ClipSoFar();
            // A turned axis swaps the sides of the box, and a region needs them in order.
            clip.IntersectWith(Ordered(Box(words)));
            ChangeClip(std::move(clip));
            break;
        }
        case kExcludeClip: {
            Region clip = ClipSoFar();
            // Once the clip has too many parts, a further exclusion is left out; the clip then
            // stays as it is.
            if (clip.rects().size() < kMostClipParts) clip.Subtract(Ordered(Box(words)));
            ChangeClip(std::move(clip));
            break;
        }
        case kOffsetClip: {
            const Point by = words.YX();
            const int width = canvas_.surface().width(), height = canvas_.surface().height();
            if (!own_.clip) break;
            // Further than that nothing is left of it.
            Region clip = *own_.clip;
            clip.Offset(std::clamp(Rounded(by.x * ScaleX()), -width, width),
                        std::clamp(Rounded(by.y * ScaleY()), -height, height));
            // Cuts off what has left the surface, so that repeated offsets cannot carry the
            // coordinates further and further away.
            clip.IntersectWith(canvas_.surface().bounds());
            ChangeClip(std::move(clip));
            break;
        }
        case kSelectClipRegion: SelectClip(words.Unsigned()); break;
        default: return false;
    }
    return true;
}

void Player::Create(MetaObject object) {
    if (!freePlaces_.empty()) {
        // Later records name an object by its place, and a new object takes the lowest free one.
        // After places 1 and 3 are deleted the next object goes to 1. Another order would make
        // those records select the wrong objects.
        objects_[freePlaces_.extract(freePlaces_.begin()).value()] = std::move(object);
    } else if (objects_.size() < kMostObjects) {
        objects_.push_back(std::move(object));
    }
}

// What is selected is a copy, and so outlives its deletion.
void Player::Select(size_t place) {
    if (const Pen* pen = Find<Pen>(place)) {
        state_.pen = *pen;
        // Keeps the width in the metafile's units; the one in state_.pen is replaced by pixels
        // before the next record.
        own_.penWidth = pen->width;
    }
    if (const Brush* brush = Find<Brush>(place)) state_.brush = *brush;
    if (const MetaFont* font = Find<MetaFont>(place)) own_.font = *font;
    if (const MetaPalette* palette = Find<MetaPalette>(place)) {
        own_.palette = *palette;
        own_.paletteAt = place;
    }
    if (Find<MetaRegion>(place) != nullptr) SelectClip(place);
}

void Player::Delete(size_t place) {
    if (place >= objects_.size()) return;
    // The place is emptied but not removed, because the objects behind it must keep their numbers.
    // Deleting it twice does no harm, since the set holds a place once.
    objects_[place] = std::monostate();
    freePlaces_.insert(place);
}

void Player::Restore(int level) {
    const int depth = static_cast<int>(saved_.size());
    // A negative level counts back from the newest: with three saved, -1 becomes 3 and takes
    // saved_[2]. A positive one counts from the oldest. Levels outside that range change nothing.
    if (level < 0) level += depth + 1;
    if (level < 1 || level > depth) return;
    std::tie(own_, state_) = std::move(saved_[static_cast<size_t>(level - 1)]);
    // Drops the level just restored along with those saved after it.
    saved_.resize(static_cast<size_t>(level - 1));
}

std::optional<Region> Player::MappedRegion(size_t place) const {
    const MetaRegion* parts = Find<MetaRegion>(place);
    // A region of too many parts is treated like no region at all, so selecting it takes the
    // metafile's clip away.
    if (parts == nullptr || parts->size() > kMostClipParts) return {};
    Region region;
    for (const Rect& part : *parts) region.Add(Ordered(Map(part)));
    return region;
}

// Whatever is no region takes the metafile's own clip away.
void Player::SelectClip(size_t place) { ChangeClip(MappedRegion(place)); }

void Player::ChangeClip(std::optional<Region> clip) {
    own_.clip = std::move(clip);
    // The canvas gets the part that both clips share, while own_.clip stays free of the caller's.
    // Every change of the clip must come through here, or the metafile could draw outside what the
    // caller allows.
    state_.clip = own_.clip ? own_.clip : callers_.clip;
    if (own_.clip && callers_.clip) state_.clip->IntersectWith(*callers_.clip);
}

// Of the selected palette. Colours that are drawn already stay.
void Player::ChangePalette(MetaKind kind, MetaWords& words) {
    MetaPalette& palette = own_.palette;
    const size_t first = words.Unsigned();
    if (kind == MetaKind::kResizePalette) {
        palette.resize(std::min(first, kMostPaletteEntries));
    } else {
        words.Unsigned();  // how many follow
        // Stops at the end of the palette or of the record, whichever comes first, so the count in
        // the record is read but not relied on.
        for (size_t i = first; i < palette.size() && words.left() >= 2; ++i)
            palette[i] = words.Long() & kWhite;
    }
    // own_.palette is a copy, so the change is written back for later selections. The test is
    // needed because the object may have been deleted in the meantime.
    if (Find<MetaPalette>(own_.paletteAt) != nullptr) objects_[own_.paletteAt] = palette;
}

// --- Shapes ---

std::vector<Point> Player::Points(MetaWords& words, size_t count) const {
    // The count is held to what the record can supply, two words a point: a count of 65535 with 10
    // words left gives 5 points.
    std::vector<Point> points(std::min(count, words.left() / 2));
    for (Point& point : points) point = Map(words.XY());
    return points;
}

bool Player::DrawShape(MetaKind kind, MetaWords& words) {
    using enum MetaKind;
    switch (kind) {
        case kMoveTo: canvas_.MoveTo(Map(words.YX())); break;
        case kLineTo: canvas_.LineTo(Map(words.YX())); break;
        case kPolyline: canvas_.Polyline(Points(words, words.Unsigned())); break;
        case kPolygon: canvas_.Polygon(Points(words, words.Unsigned())); break;
        case kPolyPolygon: PolyPolygon(words); break;
        case kRectangle: canvas_.Rectangle(Box(words)); break;
        case kEllipse: canvas_.Ellipse(Box(words)); break;
        case kRoundRect: {
            // Read in a statement of its own because the corner is stored before the box, and C++
            // does not fix the order in which arguments are evaluated.
            const Point corner = words.YX();
            canvas_.RoundRect(Box(words), {Width(corner.x), Height(corner.y)});
            break;
        }
        case kArc:
        case kPie:
        case kChord: {
            // The end of the arc is stored before its start, and both before the box.
            const Point to = Map(words.YX());
            const Point from = Map(words.YX());
            const auto draw = kind == kArc ? &Canvas::Arc : kind == kPie ? &Canvas::Pie : &Canvas::Chord;
            (canvas_.*draw)(Box(words), from, to);
            break;
        }
        default: return false;
    }
    return true;
}

void Player::PolyPolygon(MetaWords& words) {
    // All counts come first, two bytes each, and the points of all polygons follow. Counts of 4
    // and 3 fill 4 bytes, and then come 7 points. Reading the counts through a reader of their own
    // leaves words at the first point.
    MetaWords counts(words.Bytes(size_t{2} * words.Unsigned()));
    std::vector<std::vector<Point>> polygons;
    while (counts.left() > 0) polygons.push_back(Points(words, counts.Unsigned()));
    canvas_.PolyPolygon(polygons);
}

// --- Areas, text and bitmaps ---

// Stored as height, width, y, x.
Rect Player::Target(MetaWords& words) const {
    const Point size = words.YX();
    const Point at = words.YX();
    // Both corners are mapped, not the size, so neighbours still meet. At a scale of one half,
    // blocks from 0 to 3 and from 3 to 6 become 0 to 2 and 2 to 3.
    return {X(at.x), Y(at.y), X(at.x + size.x), Y(at.y + size.y)};
}

bool Player::DrawOther(MetaKind kind, MetaWords& words) {
    using enum MetaKind;
    switch (kind) {
        case kSetPixel: {
            const Color color = ReadMetaColor(words, own_.palette);
            const Point at = Map(words.YX());
            canvas_.SetPixel(at.x, at.y, color);
            break;
        }
        case kPatBlt: {
            const RasterOp op = words.Long();
            canvas_.PatBlt(Target(words), op);
            break;
        }
        case kFillRegion: {
            const size_t region = words.Unsigned();
            FillRegion(region, Find<Brush>(words.Unsigned()), kPatCopy);
            break;
        }
        case kPaintRegion: FillRegion(words.Unsigned(), &state_.brush, kPatCopy); break;
        case kInvertRegion: FillRegion(words.Unsigned(), &state_.brush, kDstInvert); break;
        case kFrameRegion: FrameRegion(words); break;
        case kFloodFill: Flood(words, false); break;
        // The mode is the first word. Flood takes the reader by reference and goes on behind it.
        case kExtFloodFill: Flood(words, words.Unsigned() == kMetaFloodsOverColor); break;
        case kTextOut: {
            const std::span<const uint8_t> text = words.Bytes(words.Unsigned());
            // An empty reader stands for no stored advances, so Text uses the font's or the
            // justified ones.
            Text(words.YX(), text, MetaWords({}));
            break;
        }
        case kExtTextOut: ExtText(words); break;
        case kBitBlt:
        case kDibBitBlt:
        case kStretchBlt:
        case kDibStretchBlt: Blt(kind, words); break;
        case kStretchDib:
        case kSetDibToDevice: StretchDib(kind, words); break;
        default: return false;
    }
    return true;
}

void Player::FillRegion(size_t place, const Brush* brush, RasterOp op) {
    const MetaRegion* parts = Find<MetaRegion>(place);
    if (parts == nullptr || brush == nullptr) return;
    // The brush may be state_.brush itself, as it is for painting and inverting. The copy is made
    // before the exchange empties the original.
    const Brush selected = std::exchange(state_.brush, Brush(*brush));
    for (const Rect& part : *parts) canvas_.PatBlt(Map(part), op);
    state_.brush = selected;
}

// Fills an area of any shape by making it the clip for a moment and filling its bounds. The
// current clip still holds, as the area is cut down to it first.
void Player::Paint(Region area, const Brush& brush) {
    if (state_.clip) area.IntersectWith(*state_.clip);
    // Must be taken before the next line moves the area away.
    const Rect bounds = area.Bounds();
    std::optional<Region> clip = std::exchange(state_.clip, std::move(area));
    canvas_.FillRect(bounds, brush);
    state_.clip = std::move(clip);
}

// The frame lies inside the region.
void Player::FrameRegion(MetaWords& words) {
    std::optional<Region> frame = MappedRegion(words.Unsigned());
    const Brush* brush = Find<Brush>(words.Unsigned());
    if (!frame || brush == nullptr) return;
    const Point thickness = words.YX();
    const int dx = std::max(1, Width(thickness.x)), dy = std::max(1, Height(thickness.y));
    Region inner = *frame;
    // Shrinks the region by keeping what it shares with copies of itself moved each way. A row
    // from 0 to 10 with dx 2 becomes 2 to 10, then 2 to 8. Taken from the whole, that leaves a
    // frame of 0 to 2 and 8 to 10.
    for (Point step : {Point(dx, 0), Point(-dx, 0), Point(0, dy), Point(0, -dy)}) {
        Region moved = inner;
        moved.Offset(step.x, step.y);
        inner.IntersectWith(moved);
    }
    frame->Subtract(inner);
    Paint(std::move(*frame), *brush);
}

// The brush may have any colours, so the flood first runs on a map of where it may go.
void Player::Flood(MetaWords& words, bool overColor) {
    constexpr Color kReached = Rgb(0, 0, 255);
    const Color color = ReadMetaColor(words, own_.palette);
    const Point from = Map(words.YX());
    if (canvas_.PixelAt(from.x, from.y) == kNoColor) return;
    // With overColor the flood runs over pixels of the given colour; without it that colour is the
    // border and all others are open.
    auto isOpen = [&](int x, int y) { return (canvas_.surface().ColorAt(x, y) == color) == overColor; };
    if (!isOpen(from.x, from.y)) return;
    const Rect box = canvas_.ClipBox();
    // Counted before the map is made, so a flood beyond the limit costs no memory. A visible area
    // of 1024 by 1024 allows 128 floods in one playing; the next one is ignored.
    floodPixels_ += int64_t{box.width()} * box.height();
    if (floodPixels_ > kMostFloodPixels) return;
    Surface map(box.width(), box.height(), 4);
    const uint32_t open = map.ValueOf(kWhite), closed = map.ValueOf(kBlack);
    for (int y = 0; y < map.height(); ++y) {
        for (int x = 0; x < map.width(); ++x)
            map.SetPixelAt(x, y, isOpen(box.left + x, box.top + y) ? open : closed);
    }
    // The map begins at the corner of the clip box, so the starting point is moved to match. The
    // colour of the reached pixels differs from both black and white, which tells them from open
    // ones that the flood did not get to.
    Canvas(map).FloodFill(from - box.origin(), kReached);
    std::vector<Rect> runs;
    for (int y = 0; y < map.height(); ++y) {
        for (int x = 0; x < map.width(); ++x) {
            // The inner loop moves x to the end of the run, and the outer step then passes over a
            // pixel known not to be reached. Runs therefore come row by row, from left to right,
            // and do not touch within a row.
            const int left = x;
            while (x < map.width() && map.ColorAt(x, y) == kReached) ++x;
            if (x > left) runs.push_back(Rect(left, y, x, y + 1).Offset(box.left, box.top));
        }
    }
    Paint(Region::OfRuns(std::move(runs)), state_.brush);
}

std::vector<int> Player::JustifiedSteps(std::span<const uint8_t> text) const {
    std::vector<int> steps;
    int blanks = 0;
    // The extra for all blanks so far, and each blank gets the difference to the one before. At
    // full scale 10 over 3 blanks gives sums of 3, 6 and 10, so steps of 3, 3 and 4 with nothing
    // lost. own_.blanks must be above 0, which Text checks.
    auto extraOf = [this](int count) { return Width(own_.blanksExtra * count / own_.blanks); };
    for (uint8_t character : text) {
        // Needs the scaled font and the extra in pixels, so Text sets both before it calls this.
        steps.push_back(state_.font->Advance(character) + state_.textExtra);
        if (character != ' ') continue;
        steps.back() += extraOf(blanks + 1) - extraOf(blanks);
        ++blanks;
    }
    return steps;
}

// Makes the font for the present scale, then settles the step of each character: stored advances
// if there are enough, otherwise justified ones, otherwise none, which leaves the spacing to the
// canvas.
void Player::Text(Point at, std::span<const uint8_t> bytes, MetaWords advances) {
    if (own_.font) {
        FontRequest request = own_.font->request;
        // Too small a font must not become the usual one, which 0 asks for.
        auto atLeastOne = [](int scaled, int length) {
            return length == 0 ? 0 : std::clamp(std::abs(scaled), 1, kLargestFont);
        };
        // The sign is put back after scaling, since a negative height measures the em square. At a
        // quarter of the size -12 becomes -3, and at a hundredth -1.
        request.height = atLeastOne(Height(request.height), request.height) * (request.height < 0 ? -1 : 1);
        request.width = atLeastOne(Width(request.width), request.width);
        state_.font = GetFont(request);
        // In a picture that is squeezed or stretched the letters are, too.
        constexpr double kNoticeable = 0.1;
        // Twice as wide as high gives 2, and an average width of 6 becomes 12. The font is fetched
        // once before this because its average width is needed. Turned text and fonts with a width
        // of their own are left alone.
        const double stretch = std::abs(ScaleX() / ScaleY());
        if (request.width == 0 && own_.font->angle == 0 && std::abs(stretch - 1) > kNoticeable) {
            request.width =
                std::clamp(Rounded(state_.font->metrics().averageWidth * stretch), 1, kLargestFont);
            state_.font = GetFont(request);
        }
        // With just one axis turned round the picture is mirrored, and the angle runs the other
        // way.
        state_.textAngle = ScaleX() * ScaleY() < 0 ? -own_.font->angle : own_.font->angle;
    }
    bytes = bytes.first(std::min(bytes.size(), kLongestText));
    state_.textExtra = Width(own_.textExtra);
    // Rounded as places, not as distances, so that a long line ends where it should.
    std::vector<int> steps(advances.left() >= bytes.size() ? bytes.size() : 0);
    int along = 0;
    for (int& step : steps) {
        // At half size three advances of 3 end at 2, 3 and 5, so the steps are 2, 1 and 2.
        // Rounding each by itself would give 6 in all.
        const int before = Width(along);
        along += advances.Signed();
        step = Width(along) - before;
    }
    if (steps.empty() && own_.blanks > 0) steps = JustifiedSteps(bytes);
    std::string text(bytes.begin(), bytes.end());
    // Control characters are drawn as blanks, but only after the steps are settled, so they take
    // no share of the justification. The length stays the same and the steps still fit.
    std::ranges::replace_if(
        text, [](char character) { return static_cast<uint8_t>(character) < ' '; }, ' ');
    canvas_.TextOut(Map(at), text, steps);
}

void Player::ExtText(MetaWords& words) {
    const Point at = words.YX();
    const size_t length = words.Unsigned();
    const int options = words.Unsigned();
    const std::optional<Region> clip = state_.clip;
    // The box is stored only when one of these options is set. Reading it otherwise would eat into
    // the text.
    if ((options & (kMetaTextFills | kMetaTextClips)) != 0) {
        const Rect box = Map(words.ForwardRect());
        if ((options & kMetaTextFills) != 0) canvas_.FillRect(box, state_.backColor);
        if ((options & kMetaTextClips) != 0) canvas_.IntersectClip(box);
    }
    const std::span<const uint8_t> text = words.Bytes(length);
    Text(at, text, words);
    // The box clips this one text, so the clip from before comes back.
    state_.clip = clip;
}

// Without a bitmap such a record has as many arguments as the high byte of its kind says, and paints with the
// brush.
void Player::Blt(MetaKind kind, MetaWords& words) {
    const bool hasBitmap = words.left() != static_cast<size_t>(kind) >> 8;
    const bool stretches = kind == MetaKind::kStretchBlt || kind == MetaKind::kDibStretchBlt;
    const RasterOp op = words.Long();
    Point size = stretches ? words.YX() : Point();
    const Point from = words.YX();
    // Without a bitmap there is an unused word here, which must be passed over before the size is
    // read.
    if (!hasBitmap) words.Unsigned();
    // Without stretching the size is stored once, as part of the target. A copy of the reader
    // looks ahead, so that Target can read the same words again.
    if (!stretches) size = MetaWords(words).YX();
    const Rect target = Target(words);
    // An operation that needs no source is done with the brush, and a bitmap in the record is then
    // not even read.
    if (!UsesSource(TableOf(op))) return canvas_.PatBlt(target, op);
    const Rect source = {from.x, from.y, from.x + size.x, from.y + size.y};
    if (kind == MetaKind::kBitBlt || kind == MetaKind::kStretchBlt) {
        if (const std::optional<Surface> bitmap = ReadMetaDeviceBitmap(words))
            canvas_.StretchBlt(target, *bitmap, source, op);
    } else if (const std::optional<DibView> dib = ReadMetaDib(words, kMetaDibColors, own_.palette)) {
        canvas_.DrawDib(target, *dib, source, op);
    }
}

// These count the source's rows in stored order, as a rule from the bottom.
void Player::StretchDib(MetaKind kind, MetaWords& words) {
    const bool stretches = kind == MetaKind::kStretchDib;
    const RasterOp op = stretches ? words.Long() : kSrcCopy;
    const int table = words.Unsigned();
    Point size = words.YX();  // without stretching: which of its rows the bitmap has; the size follows behind
    const Point from = words.YX();
    // Looks ahead through a copy of the reader, as Target reads these words again.
    if (!stretches) size = MetaWords(words).YX();
    const Rect target = Target(words);
    const std::optional<DibView> dib = ReadMetaDib(words, table, own_.palette);
    if (!dib) return;
    // Turns a row counted from the bottom into one from the top: in a bitmap 100 high, 20 rows
    // from 10 begin at 100 - 10 - 20 = 70. Bitmaps stored from the top down need no change.
    const int top = dib->topDown ? from.y : dib->height - from.y - size.y;
    canvas_.DrawDib(target, *dib, {from.x, top, from.x + size.x, top + size.y}, op);
}

}  // namespace

std::optional<Metafile> Metafile::FromBytes(std::vector<uint8_t> bytes) {
    MetaWords header(bytes);
    // The length is tested first, so the two reads behind it have words to take.
    if (header.left() < kMetaHeaderWords || header.Unsigned() > 2 || header.Unsigned() != kMetaHeaderWords)
        return {};
    return Metafile(std::move(bytes));
}

// The sizes in the header are often wrong, and so not used.
void Metafile::Play(Canvas& canvas) const {
    Player player(canvas);
    MetaWords words(bytes_);
    words.Bytes(2 * kMetaHeaderWords);
    while (words.left() >= kMetaRecordHeadWords) {
        // Counted in words and including the record's own head, which is why the head is taken off
        // below.
        const size_t size = words.Long();
        const auto kind = static_cast<MetaKind>(words.Unsigned());
        // A size smaller than the head would make the subtraction wrap round, so it is tested
        // first. A record that does not fit ends the playing, and what is drawn by then stays.
        if (kind == MetaKind::kEnd || size < kMetaRecordHeadWords ||
            size - kMetaRecordHeadWords > words.left())
            return;
        // The player gets a reader for just this record, so it cannot run into the next one, and
        // the loop goes on at the right place however many words were used.
        player.Play(kind, MetaWords(words.Bytes(2 * (size - kMetaRecordHeadWords))));
    }
}

}  // namespace platform
