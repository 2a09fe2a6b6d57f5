/*
 * Prints a picture in the words that picture_lines.cpp reads. PigRun calls back with each record
 * and the state in force there, so records that only change the state get no line; their effect
 * appears in the words of the shapes and bitmaps behind them. The helpers return words that begin
 * with a space, so they can simply be joined, and `print` drops the first one. Bodies of texts,
 * OLE objects and media go to the printers in the table.
 */
#include "tools/piece/picture_view.h"

#include <cstdio>

#include "platform/drawing/pixels.h"
#include "player/display/drawing/dib_tools.h"
#include "player/display/pictures/picture_bitmap.h"
#include "tools/piece/media_lines.h"
#include "tools/piece/ole_lines.h"
#include "tools/piece/picture_words.h"
#include "tools/piece/text_lines.h"

namespace piece {

using namespace player;

namespace {

// Without a printer, a body is shown as bytes.
constexpr std::pair<PigOpcode, Printer> kBodyPrinters[] = {
    {kPigText, PrintStyledText},
    {kPigOle, PrintOleObject},
    {kPigMedia, PrintMediaRecord},
};

// The three forms build on each other: a rectangle becomes " 10,10 110,60", the four numbers that
// TakeRect reads.
std::string Words(int number) { return ' ' + std::to_string(number); }
std::string Words(Point point) { return Words(point.x) + ',' + std::to_string(point.y); }
std::string Words(const Rect& rect) { return Words(rect.origin()) + Words(Point(rect.right, rect.bottom)); }

// The first entry with this value wins. `otherwise` must bring its own leading space.
template <class Names, class Value>
std::string Named(const Names& names, const Value& value, const std::string& otherwise) {
    for (const auto& [word, named] : names) {
        if (named == value) return ' ' + std::string(word);
    }
    return otherwise;
}

// TrueValue gives the 0xRRGGBB order that TakeColor reads back. Space, prefix, at most 8 digits
// and the final zero need 12 of the 16 characters.
std::string ColorWords(Color color) {
    char number[16];
    std::snprintf(number, sizeof number, " 0x%06X", platform::TrueValue(color));
    return Named(kColorWords, color, number);
}

std::string InkWords(InkMode mode) {
    // Matted is what shapes and bitmaps start with when read, so it is left out. A mode without a
    // word appears as its number.
    return mode == InkMode::kMatted ? "" : " ink" + Named(kInkWords, mode, Words(static_cast<int>(mode)));
}

std::string StyleWords(const DrawStyle& style, bool isLine) {
    std::string words;
    const bool fills = style.fillOn && !isLine;
    if (fills) words += " fill" + ColorWords(style.fillForeground);
    // An empty pattern is solid and shows no ground, so neither is printed.
    if (fills && style.fillPattern != Pattern()) {
        std::string rows;
        for (uint8_t row : style.fillPattern) rows += Words(row);
        words += " pattern" + Named(kPatternWords, style.fillPattern, rows);
        words += " ground" + ColorWords(style.fillBackground);
    }
    // Printed even when black, because a `fill` before it would otherwise drop the outline on
    // reading.
    if (style.penOn) words += " pen" + ColorWords(style.penColor);
    if (style.penOn && (style.penWidth != 1 || style.penHeight != 1)) {
        words += " width" + Words(style.penWidth);
        if (style.penHeight != style.penWidth) words += Words(style.penHeight);
    }
    if (isLine && style.lineEnds != kNoArrows)
        words += " arrow" + Named(kArrowWords, style.lineEnds, Words(style.lineEnds));
    return words + InkWords(style.mode);
}

std::string ShapeWords(const PigRecord& record, const PigState& state) {
    std::string words;
    if (record.opcode == kPigPolygon) {
        // A polygon lists its points, since its rectangle is only the computed area around them.
        for (Point point : record.points()) words += Words(point);
        if (!state.closesPolygons) words += " open";
    } else {
        words = Words(record.rect());
    }
    // Offset 10 lies behind the rectangle's two points; a sector has its second point 4 bytes
    // further.
    if (record.opcode == kPigRoundRect) words += " corners" + Words(record.PointAt(10));
    if (record.opcode == kPigPie || record.opcode == kPigArc)
        words += " from" + Words(record.PointAt(10)) + " to" + Words(record.PointAt(14));
    return words + StyleWords(state.style, record.opcode == kPigLine);
}

// Taken by value, since Load works on the bitmap itself. The image's header is read only if Load
// succeeds; otherwise the line ends in "# unreadable", still with its place and part.
std::string BitmapWords(PictureBitmap bitmap, const PigState& state) {
    const Rect& place = bitmap.destination;
    std::string words = " bitmap at" + Words(place.origin()) + " size" +
                        Words(Point(place.width(), place.height())) + " part" + Words(bitmap.source) +
                        InkWords(state.style.mode);
    const std::optional<DibHeader> header = bitmap.Load() ? ReadDibHeader(bitmap.image) : std::nullopt;
    // Only a bitmap of two colours is drawn in the style's fill and ground.
    if (bitmap.isTwoColor())
        words += " fill" + ColorWords(state.style.fillForeground) + " ground" +
                 ColorWords(state.style.fillBackground);
    if (header) words += " bits" + Words(header->bitsPerPixel);
    if (bitmap.recordId != 0) words += " apart";
    words += header ? "  #" + Words(header->width) + " x" + Words(header->height) : "  # unreadable";
    if (header && header->compression != 0) words += ", packed";
    if (bitmap.mask) words += ", with a mask";
    if (bitmap.recordId != 0) words += ", in record" + Words(NumberOf(bitmap.recordId));
    return words;
}

}  // namespace

// False when the run through the records ended in an error; what came before it has been printed
// by then.
bool PrintPicture(uint32_t id, std::span<const uint8_t> bytes, int indent) {
    auto print = [indent](const std::string& words) {
        std::printf("%*s%s\n", indent, "", words.c_str() + 1);
    };
    const PigResult result = PigRun(bytes, [&](const PigRecord& record, const PigState& state) {
        const std::string word = Named(kRecordWords, record.opcode, "");
        if (record.isShape()) print(word + ShapeWords(record, state));
        if (record.isBitmap()) print(BitmapWords({record, SlotOf(id)}, state));
        for (auto [opcode, printer] : kBodyPrinters) {
            if (opcode != record.opcode) continue;
            print(word + Words(record.rect()) + InkWords(state.style.mode));
            // Hex stands in both for a missing printer and for one that rejects the body.
            if (!printer || !printer(id, record.tail(), indent + 2)) PrintHex(record.tail(), indent + 2);
        }
        return PigResult::kOk;
    });
    print(" frame" + Words(GetPictFrame(bytes)));
    return result == PigResult::kOk;
}

}  // namespace piece
