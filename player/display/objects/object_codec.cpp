/*
 * Writes points, rectangles and draw styles as plain fields and reads them back in the same order,
 * so each pair of functions must change together.
 */
#include "player/display/objects/object_codec.h"

namespace player {

void SavePoint(Point point, ByteWriter& out) {
    out.I16(point.x);
    out.I16(point.y);
}

// The braces matter: they guarantee that x is read before y, which the arguments of an ordinary
// call would not.
Point RestorePoint(ByteReader& in) { return {in.I16(), in.I16()}; }

void SaveRect(const Rect& rect, ByteWriter& out) {
    SavePoint(rect.origin(), out);
    SavePoint({rect.right, rect.bottom}, out);
}

Rect RestoreRect(ByteReader& in) { return {in.I16(), in.I16(), in.I16(), in.I16()}; }

void SaveDrawStyle(const DrawStyle& style, ByteWriter& out) {
    out.U8(static_cast<uint8_t>(style.mode));
    out.U8(style.lineEnds);
    out.U8(style.fillOn);
    out.U8(style.penOn);
    out.I16(style.penWidth);
    out.I16(style.penHeight);
    for (Color color : {style.fillForeground, style.fillBackground, style.penColor, style.penBackground}) {
        out.U32(color);
    }
    out.Raw(style.fillPattern);
    out.Raw(style.penPattern);
}

// Reads the 40 bytes of SaveDrawStyle: four single bytes, two 16-bit sizes, four 32-bit colours
// and the two patterns. It reports no failure itself, so the caller has to ask the reader.
DrawStyle RestoreDrawStyle(ByteReader& in) {
    DrawStyle style;
    style.mode = static_cast<InkMode>(in.U8());
    style.lineEnds = static_cast<LineEnds>(in.U8());
    style.fillOn = in.U8() != 0;
    style.penOn = in.U8() != 0;
    style.penWidth = in.I16();
    style.penHeight = in.I16();
    for (Color* color :
         {&style.fillForeground, &style.fillBackground, &style.penColor, &style.penBackground}) {
        *color = in.U32() & platform::kWhite;
    }
    for (uint8_t& row : style.fillPattern) row = in.U8();
    for (uint8_t& row : style.penPattern) row = in.U8();
    return style;
}

}  // namespace player
