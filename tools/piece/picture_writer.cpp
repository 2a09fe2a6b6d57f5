/*
 * Appends records to a picture stream owned by the caller and patches the count, length and frame
 * in the stream's header after each one. SetStyle and SetClosesPolygons compare the wanted
 * settings with state_, which starts as what the stream's existing records leave behind, and pass
 * only the differences on. Every record goes through Add, the header of a new stream included.
 */
#include "tools/piece/picture_writer.h"

#include <algorithm>

#include "platform/drawing/pixels.h"

namespace piece {

using namespace player;
using namespace std::string_view_literals;

PictureWriter::PictureWriter(Bytes& stream) : stream_(stream) {
    if (stream_.size() < kPigHeaderSize) {
        stream_.clear();
        ByteWriter header;
        header.Text(
            "PIG\0WIN\0"
            "001\0"sv);
        // Reserves the count, length and frame fields, which Add overwrites in place as soon as
        // the header record is in the stream.
        header.Zeros(kPigHeaderSize - kPigCountAt);
        Add(kPigHeader, header.bytes());
    }
    PigRun(stream_, [this](const PigRecord&, const PigState& state) {
        state_ = state;
        return PigResult::kOk;
    });
}

void PictureWriter::SetStyle(const DrawStyle& style) {
    const DrawStyle old = std::exchange(state_.style, style);
    auto color = [&](PigOpcode opcode, Color DrawStyle::*field) {
        ByteWriter fields;
        fields.U32(style.*field);
        fields.U16(0);
        if (style.*field != old.*field) Add(opcode, fields.bytes());
    };
    if (style.mode != old.mode) Add(kPigInkMode, Bytes{static_cast<uint8_t>(style.mode), 0});
    if (style.lineEnds != old.lineEnds) Add(kPigLineEnds, Bytes{style.lineEnds, 0});
    if (style.fillOn != old.fillOn) Add(style.fillOn ? kPigFillOn : kPigFillOff);
    color(kPigFillForeground, &DrawStyle::fillForeground);
    color(kPigFillBackground, &DrawStyle::fillBackground);
    if (style.fillPattern != old.fillPattern) Add(kPigFillPattern, style.fillPattern);
    if (style.penOn != old.penOn) Add(style.penOn ? kPigPenOn : kPigPenOff);
    if (style.penWidth != old.penWidth || style.penHeight != old.penHeight) {
        ByteWriter fields;
        WritePoint(fields, {style.penWidth, style.penHeight});
        Add(kPigPenSize, fields.bytes());
    }
    color(kPigPenColor, &DrawStyle::penColor);
    color(kPigPenBackground, &DrawStyle::penBackground);
    if (style.penPattern != old.penPattern) Add(kPigPenPattern, style.penPattern);
}

void PictureWriter::SetClosesPolygons(bool closes) {
    if (std::exchange(state_.closesPolygons, closes) == closes) return;
    Add(kPigPolygonStyle, Bytes{closes ? kPigClosesPolygons : uint8_t{0}, 0});
}

void PictureWriter::SetColorTable(std::span<const Color> colors) {
    ByteWriter fields;
    // The count comes first. No table is remembered for comparison, so every call writes a record,
    // even for the same colors.
    fields.U32(static_cast<uint32_t>(colors.size()));
    for (Color color : colors) fields.U32(platform::TrueValue(color));
    Add(kPigColorTable, fields.bytes());
}

void PictureWriter::Add(PigOpcode opcode, std::span<const uint8_t> fields, const Rect& area) {
    ByteWriter record;
    record.U16(opcode);
    // The length counts the opcode's 2 bytes and its own 4 as well: 4 bytes of fields give 10.
    if (PigHeadOf(opcode).tellsLength) record.U32(static_cast<uint32_t>(6 + fields.size()));
    record.Raw(fields);
    stream_.insert(stream_.end(), record.bytes().begin(), record.bytes().end());
    // These fields can be patched only after the insertion: in a new stream the header itself has
    // just been appended, and it counts as the first record.
    StoreU32(&stream_[kPigCountAt], LoadU32(&stream_[kPigCountAt]) + 1);
    StoreU32(&stream_[kPigLengthAt], static_cast<uint32_t>(stream_.size()));
    SetFrame(Union(area, GetPictFrame(stream_)));
}

void PictureWriter::SetFrame(const Rect& frame) {
    ByteWriter rect;
    WriteRect(rect, frame);
    // Both places get the same 8 bytes, four 16-bit values, so bounds and frame agree.
    for (size_t at : {kPigBoundsAt, kPigFrameAt}) std::ranges::copy(rect.bytes(), &stream_[at]);
}

void WritePoint(ByteWriter& fields, Point point) {
    fields.I16(point.x);
    fields.I16(point.y);
}

void WriteRect(ByteWriter& fields, const Rect& rect) {
    WritePoint(fields, rect.origin());
    WritePoint(fields, {rect.right, rect.bottom});
}

}  // namespace piece
