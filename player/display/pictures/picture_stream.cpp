/*
 * Walks a picture's flat run of records in place and keeps the drawing settings gathered so far.
 * PigRun takes each record's size from the table of heads, cuts it out of the stream, lets
 * PigState::Apply take in what it sets, and only then hands both to the caller's handler. The
 * reads in PigRecord check no bounds; they rely on PigRun having refused records shorter than
 * their head. ForEachPictureItem is one such walk, for texts, OLE and media.
 */
#include "player/display/pictures/picture_stream.h"

#include <algorithm>

#include "player/display/drawing/piece_palette.h"

namespace player {

namespace {

// By opcode: the record's length, or below 0 the length of the head of one that tells its own. Opcodes without a
// name are reserved.
constexpr auto kLengths = [] {
    // The sign carries a second fact: {kPigPolygon, -16} is at least 16 bytes with the true length
    // stored at 2, while {kPigRect, 10} is exactly 10. Fields inside a head are read unchecked, so
    // a number made smaller here lets those reads pass the end. Each must fit an int8_t.
    constexpr std::pair<int, int8_t> kRows[] = {{kPigHeader, kPigHeaderSize},
                                                {kPigFillOn, 2},
                                                {kPigFillOff, 2},
                                                {3, 6},
                                                {4, 2},
                                                {kPigFillForeground, 8},
                                                {kPigHook, -8},
                                                {kPigFillPattern, 10},
                                                {12, -7},
                                                {kPigFillBackground, 8},
                                                {16, 2},
                                                {kPigPenOn, 2},
                                                {kPigPenOff, 2},
                                                {kPigPenSize, 6},
                                                {kPigPenColor, 8},
                                                {kPigPenPattern, 10},
                                                {44, -7},
                                                {kPigPenBackground, 8},
                                                {48, 2},
                                                {49, 2},
                                                {64, 2},
                                                {65, 2},
                                                {66, 2},
                                                {67, 2},
                                                {kPigLineEnds, 4},
                                                {kPigLineEndsOff, 2},
                                                {kPigInkMode, 4},
                                                {kPigPolygonStyle, 4},
                                                {82, 2},
                                                {kPigPaletteIndexMap, -14},
                                                {kPigColorTable, -10},
                                                {kPigDibRef, -74},
                                                {kPigDibInline, -58},
                                                {kPigRect, 10},
                                                {kPigLine, 10},
                                                {121, 10},
                                                {kPigEllipse, 10},
                                                {kPigRoundRect, 14},
                                                {kPigPie, 18},
                                                {kPigArc, 18},
                                                {kPigPolygon, -16},
                                                {kPigText, -14},
                                                {kPigOle, -14},
                                                {kPigMedia, -46}};
    // Opcodes without a row stay 0, which PigHeadOf takes for reserved. A row for 160 or above
    // needs a larger array; as this runs at compile time, it would not build.
    std::array<int8_t, 160> lengths = {};
    for (auto [opcode, length] : kRows) lengths[static_cast<size_t>(opcode)] = length;
    return lengths;
}();

// Both callers read eight bytes, the later ones at 34, so a full header of 42 is just enough.
Rect HeaderRect(std::span<const uint8_t> stream, size_t at) {
    return stream.size() < kPigHeaderSize ? Rect() : PigRecord{kPigHeader, stream}.RectAt(at);
}

}  // namespace

// Reserved opcodes, in the table or beyond it, get the default head: six bytes, with the length
// told by the record. So a walk can step over records it has no name for.
PigHead PigHeadOf(uint16_t opcode) {
    const int length = opcode < kLengths.size() ? kLengths[opcode] : 0;
    return length == 0 ? PigHead() : PigHead{static_cast<size_t>(std::abs(length)), length < 0};
}

bool PigRecord::isShape() const {
    constexpr uint16_t kShapes[] = {kPigRect, kPigLine, kPigEllipse, kPigRoundRect,
                                    kPigPie,  kPigArc,  kPigPolygon};
    return std::ranges::find(kShapes, opcode) != std::end(kShapes);
}

// Behind the opcode alone the rectangle starts at 2, behind opcode and length at 6. For records
// that are neither shapes nor items these bytes mean something else.
Rect PigRecord::rect() const { return RectAt(PigHeadOf(opcode).tellsLength ? 6 : 2); }

std::vector<Point> PigRecord::points() const {
    std::vector<Point> all;
    // Ends at the stored count or where the bytes run out: a count of 5 in a record of 28 bytes
    // gives the three points at 16, 20 and 24. A negative count gives none, as both sides compare
    // signed.
    for (size_t at = 16; std::ssize(all) < ShortAt(14) && at + 4 <= bytes.size(); at += 4)
        all.push_back(PointAt(at));
    return all;
}

void PigState::Apply(const PigRecord& record) {
    const std::span<const uint8_t> data = record.bytes.subspan(2);
    auto color = [&] { return platform::Rgb(data[0], data[1], data[2]); };
    switch (record.opcode) {
        case kPigFillOn: style.fillOn = true; break;
        case kPigFillOff: style.fillOn = false; break;
        case kPigFillForeground: style.fillForeground = color(); break;
        case kPigFillBackground: style.fillBackground = color(); break;
        // Copies all that follows the opcode. These are eight bytes only because PigRun has cut
        // the record to the table's ten.
        case kPigFillPattern: std::ranges::copy(data, style.fillPattern.begin()); break;
        case kPigPenOn: style.penOn = true; break;
        case kPigPenOff: style.penOn = false; break;
        case kPigPenSize:
            style.penWidth = record.ShortAt(2);
            style.penHeight = record.ShortAt(4);
            break;
        case kPigPenColor: style.penColor = color(); break;
        case kPigPenBackground: style.penBackground = color(); break;
        case kPigPenPattern: std::ranges::copy(data, style.penPattern.begin()); break;
        case kPigLineEnds: style.lineEnds = static_cast<LineEnds>(data[0]); break;
        case kPigLineEndsOff: style.lineEnds = kNoArrows; break;
        case kPigInkMode: style.mode = static_cast<InkMode>(data[0]); break;
        case kPigPolygonStyle: closesPolygons = (data[0] & kPigClosesPolygons) != 0; break;
        case kPigColorTable: {
            const std::span<const uint8_t> table = record.tail();
            // The stored count is not trusted alone: 300 with a tail of 40 bytes sets 10 colours.
            // Entries beyond those keep what an earlier table gave them.
            const size_t count =
                std::min({size_t{LoadU32(&record.bytes[6])}, colors.size(), table.size() / 4});
            for (size_t i = 0; i < count; ++i)
                colors[i] = platform::Rgb(table[4 * i + 2], table[4 * i + 1], table[4 * i]);
            hasColorTable = true;
            break;
        }
        case kPigPaletteIndexMap: {
            const std::span<const uint8_t> indexes = record.tail();
            const size_t count = std::min({size_t{LoadU32(&record.bytes[6])}, colors.size(), indexes.size()});
            // The map must follow its colour table. Without one, or when no palette answers to the
            // checksum, the colours already in the table stay in force.
            if (const Palette* palette =
                    hasColorTable ? PaletteOfIndexes(LoadU32(&record.bytes[10])) : nullptr)
                std::ranges::transform(indexes.first(count), colors.begin(),
                                       [&](uint8_t index) { return palette->ColorAt(index); });
            break;
        }
        default: break;
    }
}

PigResult PigRun(std::span<const uint8_t> stream,
                 const std::function<PigResult(const PigRecord&, const PigState&)>& handler) {
    if (stream.size() < kPigHeaderSize) return PigResult::kCannotOpen;
    const PigRecord header{kPigHeader, stream};
    // A negative length counts as 0 and one past the stream is cut to it. With 0 there is nothing
    // to walk, so a positive count then gives kEndsEarly.
    const auto length = static_cast<size_t>(std::max(header.LongAt(kPigLengthAt), 0));
    std::span<const uint8_t> rest = stream.first(std::min(length, stream.size()));
    PigState state;
    // The count includes the header, which is the first record cut from the rest. A count of 0 or
    // less calls no handler and gives kOk; bytes behind the last counted record are ignored.
    for (int32_t left = header.LongAt(kPigCountAt); left > 0; --left) {
        ByteReader reader(rest);
        const uint16_t opcode = reader.U16();
        const PigHead head = PigHeadOf(opcode);
        const size_t size = head.tellsLength ? reader.U32() : head.size;
        // Both tests must come before the cut: the first makes the unchecked reads of head fields
        // valid, the second keeps `first` and `subspan` in range.
        if (size < head.size || size > rest.size()) return PigResult::kEndsEarly;
        const PigRecord record{opcode, rest.first(size)};
        // One state serves the whole walk and the handler gets a reference to it, so a handler
        // that needs the settings later must copy them.
        state.Apply(record);
        if (PigResult result = handler(record, state); result != PigResult::kOk) return result;
        rest = rest.subspan(size);
    }
    return PigResult::kOk;
}

Rect GetPictFrame(std::span<const uint8_t> stream) { return HeaderRect(stream, kPigFrameAt); }
Rect GetPictBounds(std::span<const uint8_t> stream) { return HeaderRect(stream, kPigBoundsAt); }

// Meant for item records only. The style is copied, but the body still points into the caller's
// stream and must not outlive it.
PictureItem ReadPictureItem(const PigRecord& record, const PigState& state, uint16_t slot) {
    // The opcode is tested first because in a text or OLE record the head ends at 14, so that
    // offset is already body and may not exist.
    const bool hasSource = record.opcode == kPigMedia && record.ShortAt(14) != 0;
    return {record.opcode,
            record.rect(),
            record.tail(),
            state.style,
            slot,
            hasSource,
            hasSource ? record.RectAt(16) : Rect()};
}

PigResult ForEachPictureItem(const Picture& picture,
                             const std::function<PigResult(const PictureItem&)>& handler) {
    return PigRun(picture.stream, [&](const PigRecord& record, const PigState& state) {
        // Records that are not items answer kOk to keep the walk going; the handler's own answer
        // can end it.
        return record.isItem() ? handler(ReadPictureItem(record, state, picture.slot)) : PigResult::kOk;
    });
}

}  // namespace player
