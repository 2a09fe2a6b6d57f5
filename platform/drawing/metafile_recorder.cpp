/*
 * Turns drawing calls into metafile records that each stand on their own. Shape, Lines, Fill, Copy
 * and Text each make a Call, whose constructor writes the saved state, the clip, the colours and a
 * brush; then they add the drawing records, and the Call's destructor writes the undoing. Every
 * record goes through Add, which keeps the length of the longest, and Put, which appends to the
 * shared bytes. Finish needs the total and that longest length, so the header is made last and put
 * in front.
 */
#include "platform/drawing/metafile_recorder.h"

#include <algorithm>
#include <utility>

namespace platform {

namespace {

using enum MetaKind;

// Goes into the header. Each call deletes what it created, so a player's table never holds more
// than the objects of one call.
constexpr int kObjectsOfACall = 2;  // a brush, and a pen or font

int Low(size_t value) { return static_cast<int>(value & 0xFFFF); }
int High(size_t value) { return static_cast<int>(value >> 16 & 0xFFFF); }

std::span<const uint8_t> BytesOf(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// Such arguments are stored last one first: left 1, top 2, right 30, bottom 40 become 40, 30, 2,
// 1.
std::vector<int> Backward(const Rect& rect) { return {rect.bottom, rect.right, rect.top, rect.left}; }

}  // namespace

// The surroundings of one drawing call: clip, colours, modes and objects are set before it and undone behind it,
// so no call depends on another.
class MetafileRecorder::Call {
 public:
    Call(MetafileRecorder& recorder, const std::optional<Region>& clip, const Brush& brush)
        : recorder_(recorder) {
        const Canvas::State& state = recorder.canvas_.state;
        recorder.Add(kSaveState, {});
        if (clip) {
            recorder.Add(kIntersectClip, Backward(clip->Bounds()));
            // A clip record holds one rectangle, so a region is written as its bounds less the
            // parts that it lacks. A square without one corner gives one intersection and one
            // exclusion.
            Region holes(clip->Bounds());
            holes.Subtract(*clip);
            for (const Rect& hole : holes.rects()) recorder.Add(kExcludeClip, Backward(hole));
        }
        recorder.Add(kSetTextColor, {Low(state.textColor), High(state.textColor)});
        recorder.Add(kSetBackColor, {Low(state.backColor), High(state.backColor)});
        recorder.Add(kSetBackMode, {state.backMode == BackMode::kOpaque ? kMetaOpaque : kMetaTransparent});
        Use(brush);
    }
    ~Call() {
        // Restoring comes first, as it takes the objects out of use before they are deleted; -1
        // means the state saved last. Deleting frees the places from 0 on, which the next call
        // counts on.
        recorder_.Add(kRestoreState, {-1});
        for (int place = 0; place < objects_; ++place) recorder_.Add(kDeleteObject, {place});
    }
    Call(const Call&) = delete;
    Call& operator=(const Call&) = delete;

    void Use(MetaKind kind, const Words& description, std::span<const uint8_t> bytes = {}) {
        recorder_.Add(kind, description, bytes);
        // A player puts a new object into the lowest free place. Nothing is left over from earlier
        // calls, so the brush is at 0 and a pen or font at 1.
        recorder_.Add(kSelectObject, {objects_++});
    }

    void UsePen() {
        const Canvas::State& state = recorder_.canvas_.state;
        const Pen& pen = state.pen;
        Use(kCreatePen, {static_cast<int>(pen.style), pen.width, 0, Low(pen.color), High(pen.color)});
        recorder_.Add(kSetDrawMode, {StoredDrawMode(state.drawMode)});
        recorder_.Add(kSetFillMode, {state.fillMode == FillMode::kWinding ? kMetaWinding : kMetaAlternate});
    }

 private:
    void Use(const Brush& brush) {
        if (brush.style == BrushStyle::kPattern || brush.style == BrushStyle::kTile) {
            // In the colours and at the place that it has now.
            Surface tile(8, 8, 32);
            Canvas canvas(tile);
            const Canvas::State& state = recorder_.canvas_.state;
            canvas.state.textColor = state.textColor;
            canvas.state.backColor = state.backColor;
            // The origin is painted into the tile, so no record has to carry it.
            canvas.state.brushOrigin = state.brushOrigin;
            canvas.FillRect(tile.bounds(), brush);
            return Use(kCreateDibBrush, {kMetaDibBrush, 0}, MakeDib(tile, 24));
        }
        const int style = brush.style == BrushStyle::kNull    ? kMetaNullBrush
                          : brush.style == BrushStyle::kHatch ? kMetaHatchBrush
                                                              : kMetaSolidBrush;
        Use(kCreateBrush, {style, Low(brush.color), High(brush.color), static_cast<int>(brush.hatch)});
    }

    MetafileRecorder& recorder_;
    int objects_ = 0;
};

MetafileRecorder::MetafileRecorder(Size size)
    : surface_(std::clamp(size.width, 1, kLargestSide), std::clamp(size.height, 1, kLargestSide), 32),
      canvas_(surface_) {
    // Painted before recording starts, so the white ground does not become a record.
    canvas_.FillRect(surface_.bounds(), kWhite);
    canvas_.RecordWith(this);
    Add(kSetWindowOrigin, {0, 0});
    // The window keeps the size asked for, even where the surface was clamped: for a width of
    // 10000 the surface has 8192 columns.
    Add(kSetWindowSize, {size.height, size.width});
}

Metafile MetafileRecorder::Finish() {
    constexpr int kInMemory = 1, kVersion = 0x300;
    canvas_.RecordWith(nullptr);
    Add(kEnd, {});
    // Put only appends, so the records are taken out, the header is written into the empty list,
    // and they follow it. Add pads each record to whole words, so halving the bytes is exact.
    const std::vector<uint8_t> records = std::exchange(records_, {});
    const size_t size = kMetaHeaderWords + records.size() / 2;
    Put({kInMemory, kMetaHeaderWords, kVersion, Low(size), High(size), kObjectsOfACall, Low(longest_),
         High(longest_), 0});
    records_.insert(records_.end(), records.begin(), records.end());
    return Metafile(std::move(records_));
}

void MetafileRecorder::Put(const Words& words) {
    for (int word : words) {
        // Low byte first, and only 16 bits are kept: -1 becomes FF FF, 0x300 becomes 00 03.
        records_.push_back(static_cast<uint8_t>(word));
        records_.push_back(static_cast<uint8_t>(word >> 8));
    }
}

void MetafileRecorder::Add(MetaKind kind, const Words& arguments, std::span<const uint8_t> bytes,
                           const Words& behind) {
    // Counted in words, with an odd byte rounded up: 4 arguments, 5 letters and 5 advances take 4
    // + 3 + 5 = 12 words besides the head.
    const size_t size = kMetaRecordHeadWords + arguments.size() + (bytes.size() + 1) / 2 + behind.size();
    longest_ = std::max(longest_, size);
    Put({Low(size), High(size), static_cast<int>(kind)});
    Put(arguments);
    records_.insert(records_.end(), bytes.begin(), bytes.end());
    if (bytes.size() % 2 != 0) records_.push_back(0);
    Put(behind);
}

void MetafileRecorder::Shape(MetaKind kind, const Rect& box, std::initializer_list<Point> more) {
    Call call(*this, canvas_.state.clip, canvas_.state.brush);
    call.UsePen();
    Words words = Backward(box);
    // Each point goes in front of the earlier ones, so the last one given is stored first, y
    // before x, and the box comes at the end.
    for (Point point : more) words.insert(words.begin(), {point.y, point.x});
    Add(kind, words);
}

void MetafileRecorder::Lines(MetaKind kind, std::span<const std::vector<Point>> lines) {
    Call call(*this, canvas_.state.clip, canvas_.state.brush);
    call.UsePen();
    Words words;
    // Two triangles give 2, 3, 3 and then 12 coordinates; a polyline has just its number of points
    // in front. Points are stored x first, unlike single arguments.
    if (kind == kPolyPolygon) words.push_back(Low(lines.size()));
    for (const std::vector<Point>& line : lines) words.push_back(Low(line.size()));
    for (const std::vector<Point>& line : lines) {
        for (Point point : line) words.insert(words.end(), {point.x, point.y});
    }
    Add(kind, words);
}

void MetafileRecorder::Fill(const Region& area, const Brush& brush, uint8_t truthTable) {
    Call call(*this, canvas_.state.clip, brush);
    // Other players want the whole code of the operations that have a name.
    RasterOp op = RasterOp{truthTable} << 16;
    for (RasterOp named : {kPatCopy, kPatInvert, kDstInvert, kBlackness, kWhiteness}) {
        // Only the high word, the truth table, is compared; the low word comes with the name. For
        // other tables it stays 0.
        if (High(named) == truthTable) op = named;
    }
    for (const Rect& rect : area.rects())
        Add(kPatBlt, {Low(op), High(op), rect.height(), rect.width(), rect.top, rect.left});
}

void MetafileRecorder::Copy(const Surface& picture, const Rect& target, RasterOp op) {
    Call call(*this, canvas_.state.clip, canvas_.state.brush);
    Add(kStretchDib,
        {Low(op), High(op), 0, picture.height(), picture.width(), 0, 0, target.height(), target.width(),
         target.top, target.left},
        MakeDib(picture, 24));
}

void MetafileRecorder::Text(const Region& clip, Point at, std::string_view text, const Font& font,
                            std::span<const int> advances) {
    constexpr size_t kFaceSize = 32;
    const Canvas::State& state = canvas_.state;
    // A clip of the whole surface is left out, so no clip records are written. Call always makes a
    // brush, here one that paints nothing.
    Call call(*this, clip == Region(surface_.bounds()) ? std::nullopt : std::optional(clip), Brush::Null());
    const FontRequest& request = font.request();
    std::string face = request.face.substr(0, kFaceSize - 1);
    // At most 31 bytes of the name are kept and the rest is filled with zeros, so the field always
    // ends in one.
    face.resize(kFaceSize);
    call.Use(kCreateFont,
             {request.height, request.width, state.textAngle, state.textAngle, request.weight,
              request.italic | request.underline << 8, request.strikeOut | request.charSet << 8, 0,
              request.pitchAndFamily << 8},
             BytesOf(face));
    // The place is given in the text record itself, so the player must not take its current
    // position instead.
    Add(kSetTextAlign, {static_cast<int>(state.textAlign & ~kAlignUpdatePosition)});
    Add(kExtTextOut, {at.y, at.x, Low(text.size()), 0}, BytesOf(text),
        Words(advances.begin(), advances.end()));
}

}  // namespace platform
