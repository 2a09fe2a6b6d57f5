// The stored form of a metafile, for its player and its recorder. All is made of little-endian words of 16 bits.
//
//   header   type (1 or 2), its own words (9), version, words of all (32 bits), object places, words of the
//            longest record (32 bits), 0
//   record   its words (32 bits), kind, arguments
//
// The arguments of a call stand last first: a point is y, x and a rectangle bottom, right, top, left. Only in lists
// and descriptions is a point x, y. A new pen, brush, font, palette or region takes the lowest free place in a
// table, and later records name it by that place.
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/drawing/canvas.h"

namespace platform {

constexpr size_t kMetaHeaderWords = 9;
constexpr size_t kMetaRecordHeadWords = 3;

enum class MetaKind : uint16_t {
    kEnd = 0x0000,
    kSaveState = 0x001E,
    kSetPaletteEntries = 0x0037,
    kCreatePalette = 0x00F7,
    kSetBackMode = 0x0102,
    kSetDrawMode = 0x0104,
    kSetFillMode = 0x0106,
    kSetStretchMode = 0x0107,
    kSetTextExtra = 0x0108,
    kRestoreState = 0x0127,
    kInvertRegion = 0x012A,
    kPaintRegion = 0x012B,
    kSelectClipRegion = 0x012C,
    kSelectObject = 0x012D,
    kSetTextAlign = 0x012E,
    kResizePalette = 0x0139,
    kCreateDibBrush = 0x0142,
    kDeleteObject = 0x01F0,
    kCreatePatternBrush = 0x01F9,
    kSetBackColor = 0x0201,
    kSetTextColor = 0x0209,
    kSetTextJustification = 0x020A,
    kSetWindowOrigin = 0x020B,
    kSetWindowSize = 0x020C,
    kSetViewportOrigin = 0x020D,
    kSetViewportSize = 0x020E,
    kOffsetWindow = 0x020F,
    kOffsetViewport = 0x0211,
    kLineTo = 0x0213,
    kMoveTo = 0x0214,
    kOffsetClip = 0x0220,
    kFillRegion = 0x0228,
    kSelectPalette = 0x0234,
    kCreatePen = 0x02FA,
    kCreateFont = 0x02FB,
    kCreateBrush = 0x02FC,
    kPolygon = 0x0324,
    kPolyline = 0x0325,
    kScaleWindow = 0x0410,
    kScaleViewport = 0x0412,
    kExcludeClip = 0x0415,
    kIntersectClip = 0x0416,
    kEllipse = 0x0418,
    kFloodFill = 0x0419,
    kRectangle = 0x041B,
    kSetPixel = 0x041F,
    kFrameRegion = 0x0429,
    kAnimatePalette = 0x0436,
    kTextOut = 0x0521,
    kPolyPolygon = 0x0538,
    kExtFloodFill = 0x0548,
    kRoundRect = 0x061C,
    kPatBlt = 0x061D,
    kCreateRegion = 0x06FF,
    kArc = 0x0817,
    kPie = 0x081A,
    kChord = 0x0830,
    kBitBlt = 0x0922,
    kDibBitBlt = 0x0940,
    kExtTextOut = 0x0A32,
    kStretchBlt = 0x0B23,
    kDibStretchBlt = 0x0B41,
    kSetDibToDevice = 0x0D33,
    kStretchDib = 0x0F43,
};

constexpr int kMetaTransparent = 1, kMetaOpaque = 2;
constexpr int kMetaAlternate = 1, kMetaWinding = 2;
constexpr int kMetaSolidBrush = 0, kMetaNullBrush = 1, kMetaHatchBrush = 2, kMetaMaskBrush = 3,
              kMetaDibBrush = 5;
constexpr int kMetaFloodsOverColor = 1;  // else kExtFloodFill floods up to its colour, as kFloodFill does
constexpr int kMetaDibColors = 0, kMetaDibIndexes = 1;  // a bitmap's table: colours, or places in the palette
constexpr int kMetaTextFills = 2, kMetaTextClips = 4;   // what kExtTextOut does with its rectangle

// A stored draw mode is 1 more than a truth table of four bits: bit (2 x pen + destination).
constexpr DrawMode DrawModeOfStored(int stored) {
    const int withoutPen = (stored - 1) & 3;
    const int withPen = (stored - 1) >> 2 & 3;
    return static_cast<DrawMode>(withoutPen * 0x05 | withPen * 0x50);
}
constexpr int StoredDrawMode(DrawMode mode) {
    const int table = static_cast<int>(mode);
    return 1 + ((table & 3) | (table >> 4 & 3) << 2);
}

}  // namespace platform
