// The words for colours, patterns, ink modes and arrows, as the piece maker reads and the piece viewer prints them.
#pragma once

#include <string_view>
#include <utility>

#include "player/display/pictures/picture_stream.h"

namespace piece {

// A word and its value. Reading searches these tables by word and printing by value, so one table
// serves both.
template <class Value>
using PictureWord = std::pair<std::string_view, Value>;

// Other colours are read and printed as 0xRRGGBB. Values should stay distinct, as printing takes
// the first match.
inline constexpr PictureWord<player::Color> kColorWords[] = {
    {"black", platform::kBlack},
    {"white", platform::kWhite},
    {"grey", platform::Rgb(128, 128, 128)},
    {"silver", platform::Rgb(192, 192, 192)},
    {"red", platform::Rgb(255, 0, 0)},
    {"green", platform::Rgb(0, 255, 0)},
    {"blue", platform::Rgb(0, 0, 255)},
    {"yellow", platform::Rgb(255, 255, 0)},
    {"cyan", platform::Rgb(0, 255, 255)},
    {"magenta", platform::Rgb(255, 0, 255)},
    {"maroon", platform::Rgb(128, 0, 0)},
    {"navy", platform::Rgb(0, 0, 128)},
    {"teal", platform::Rgb(0, 128, 128)},
    {"orange", platform::Rgb(255, 160, 0)},
};

// "solid" equals a default Pattern, which StyleWords does not print. A pattern without a name is
// written as eight numbers, one for each row.
inline constexpr PictureWord<player::Pattern> kPatternWords[] = {
    {"solid", {}},
    {"checks", {0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA}},
    {"dots", {0x77, 0xFF, 0xDD, 0xFF, 0x77, 0xFF, 0xDD, 0xFF}},
    {"rows", {0x00, 0xFF, 0xFF, 0xFF, 0x00, 0xFF, 0xFF, 0xFF}},
    {"columns", {0x77, 0x77, 0x77, 0x77, 0x77, 0x77, 0x77, 0x77}},
    {"slants", {0xEE, 0xDD, 0xBB, 0x77, 0xEE, 0xDD, 0xBB, 0x77}},
    {"grid", {0x00, 0x7F, 0x7F, 0x7F, 0x7F, 0x7F, 0x7F, 0x7F}},
    {"bricks", {0x00, 0x7F, 0x7F, 0x7F, 0x00, 0xF7, 0xF7, 0xF7}},
};

// Modes without a word are read and printed as numbers. "matted" is only needed for reading, since
// InkWords prints nothing for it.
inline constexpr PictureWord<player::InkMode> kInkWords[] = {
    {"matted", player::InkMode::kMatted},   {"transparent", player::InkMode::kTransparent},
    {"inverse", player::InkMode::kInverse}, {"erase", player::InkMode::kErase},
    {"opaque", player::InkMode::kOpaque},   {"alpha", player::InkMode{7}},
};

// There is no word for kNoArrows: leaving out `arrow` says it.
inline constexpr PictureWord<player::LineEnds> kArrowWords[] = {
    {"start", player::kArrowAtStart}, {"end", player::kArrowAtEnd}, {"both", player::kArrowsAtBoth}};

// The order of the first two counts. ReadShape takes the first "rectangle", the plain one, and
// switches to the rounded one at `corners`; the viewer searches by opcode and prints the same word
// for both.
inline constexpr PictureWord<uint16_t> kRecordWords[] = {
    {"rectangle", player::kPigRect},  {"rectangle", player::kPigRoundRect},
    {"line", player::kPigLine},       {"ellipse", player::kPigEllipse},
    {"pie", player::kPigPie},         {"arc", player::kPigArc},
    {"polygon", player::kPigPolygon}, {"text", player::kPigText},
    {"ole", player::kPigOle},         {"media", player::kPigMedia},
};

}  // namespace piece
