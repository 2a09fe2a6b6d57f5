// The graphics of an icon: a kPictureRecord that holds a flat run of opcode records, settings of pen and fill
// between shapes, bitmaps, texts and objects of other programs. It is read in place. Whoever draws, tests or searches
// it walks it with a handler of his own, so runs may nest.
//
// Every record begins with its opcode (16 bits). Most have a length that follows from it; the others tell theirs in
// the next 32 bits, counted from the opcode. The first is the header:
//
//   2  "PIG", "WIN", "001", each with a zero     14  number of records     18  length of the stream
//   26 bounds     34 frame
//
// Rectangles are left, top, right, bottom and points x, y, in the picture's own coordinates.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "player/core/bytes.h"
#include "player/display/drawing/draw_style.h"
#include "player/store/records/record_id.h"

namespace player {

// Looks into a record that the caller holds. Its bitmap records lie in the same file.
struct Picture {
    std::span<const uint8_t> stream;
    uint16_t slot = 0;
};

enum PigOpcode : uint16_t {
    kPigHeader = 0,
    kPigFillOn = 1,
    kPigFillOff = 2,
    kPigFillForeground = 6,  // all colours: red, green, blue and three spare bytes
    kPigHook = 7,
    kPigFillPattern = 10,
    kPigFillBackground = 14,
    kPigPenOn = 33,
    kPigPenOff = 34,
    kPigPenSize = 35,
    kPigPenColor = 38,
    kPigPenPattern = 42,
    kPigPenBackground = 46,
    kPigLineEnds = 72,
    kPigLineEndsOff = 73,
    kPigInkMode = 80,
    kPigPolygonStyle = 81,
    kPigPaletteIndexMap = 84,  // 6 count, 10 the palette's checksum, 14 an index for each colour of the table
    kPigColorTable = 86,       // 6 count, 10 blue, green, red and a spare byte of each colour
    kPigDibRef = 96,           // both: picture_bitmap.h
    kPigDibInline = 101,
    kPigRect = 113,  // 2 rectangle
    kPigLine = 117,  // 2 start, 6 end
    kPigEllipse = 125,
    kPigRoundRect = 129,  // 2 rectangle, 10 size of the corners
    kPigPie = 133,        // 2 rectangle, 10 start, 14 end
    kPigArc = 137,
    kPigPolygon = 141,  // 6 bounds, 14 count, 16 points
    kPigText = 152,     // 6 rectangle, 14 body
    kPigOle = 153,
    kPigMedia = 154,  // 6 rectangle, 14 whether 16 holds a source rectangle, 46 body
};
constexpr uint8_t kPigClosesPolygons = 8;  // in the byte of kPigPolygonStyle

// Alerts show these numbers.
enum class PigResult {
    kOk = 0,
    kNoStream = 2,
    kCannotOpen = 3,
    kCannotDraw = 4,  // or no memory
    kFound = 8,       // for handlers that end a search
    kEndsEarly = 11,
    kHit = 13,
    kBitmapMissing = 15,
    kOverBudget = 20,
    kMemberFailed = 22,
    kMediaPluginFailed = 23,
    kMediaPluginMissing = 24,
    kMediaUnusable = 25,
    kMediaFileMissing = 26,
};

constexpr size_t kPigHeaderSize = 42;
constexpr size_t kPigCountAt = 14;
constexpr size_t kPigLengthAt = 18;
constexpr size_t kPigBoundsAt = 26;
constexpr size_t kPigFrameAt = 34;

// What every record of an opcode holds at least.
struct PigHead {
    size_t size = 6;
    bool tellsLength = true;
};
PigHead PigHeadOf(uint16_t opcode);

// One record. Its head is always there, and only that may be read with the calls below.
struct PigRecord {
    uint16_t opcode = 0;
    std::span<const uint8_t> bytes;

    int16_t ShortAt(size_t at) const { return static_cast<int16_t>(LoadU16(&bytes[at])); }
    int32_t LongAt(size_t at) const { return static_cast<int32_t>(LoadU32(&bytes[at])); }
    Point PointAt(size_t at) const { return {ShortAt(at), ShortAt(at + 2)}; }
    Rect RectAt(size_t at) const { return {ShortAt(at), ShortAt(at + 2), ShortAt(at + 4), ShortAt(at + 6)}; }
    std::span<const uint8_t> tail() const { return bytes.subspan(PigHeadOf(opcode).size); }

    bool isShape() const;
    bool isBitmap() const { return opcode == kPigDibRef || opcode == kPigDibInline; }
    bool isItem() const { return opcode >= kPigText && opcode <= kPigMedia; }
    Rect rect() const;                  // of a shape or an item; of a line, its two ends
    std::vector<Point> points() const;  // of a polygon: as many as it counts and holds
};

// What the records so far have set.
struct PigState {
    DrawStyle style = {.mode = InkMode::kMatted};
    bool closesPolygons = false;
    bool hasColorTable = false;
    std::array<Color, 256> colors = {};  // of the images that follow

    void Apply(const PigRecord& record);
};

// Calls the handler for each record, the header too, until one answers other than kOk; gives that answer. A record
// that is shorter than its head or passes the end gives kEndsEarly, a stream without a header kCannotOpen.
PigResult PigRun(std::span<const uint8_t> stream,
                 const std::function<PigResult(const PigRecord& record, const PigState& state)>& handler);

// Placements are relative to the frame. Both are empty for a stream without a header.
Rect GetPictFrame(std::span<const uint8_t> stream);
Rect GetPictBounds(std::span<const uint8_t> stream);

// A text, OLE or media record. Their bodies belong to higher rooms.
struct PictureItem {
    uint16_t opcode = kPigText;
    Rect rect;
    std::span<const uint8_t> body;
    DrawStyle style;    // in force at its place
    uint16_t slot = 0;  // of the picture's file
    bool hasSource = false;
    Rect source;  // of media, when they have one
};
PictureItem ReadPictureItem(const PigRecord& record, const PigState& state, uint16_t slot);
PigResult ForEachPictureItem(const Picture& picture,
                             const std::function<PigResult(const PictureItem&)>& handler);

}  // namespace player
