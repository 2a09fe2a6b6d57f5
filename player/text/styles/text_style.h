// How text looks. Every open file has a list of styles, numbered from 1, which the runs of its texts name. A style is a
// plain value; `defined` says which of its fields are given, which matters when styles are merged or compared.
//
// The style record:
//     { u16 19, u16 count, u16 flags, u32 place of the fonts area, u32 size of the names area, u32 size of the fonts
//       area, u16 default style, 4 bytes }, entries { u16 number, 82 bytes of style, tab stops }, fonts area, names area
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "player/core/error_code.h"
#include "player/text/styles/fonts.h"

namespace player {

// The lowest seven bits are those of the attributes.
enum StyleField : uint32_t {
    kStyleFace = 0x100,
    kStylePointSize = 0x200,
    kStyleAlignment = 0x800,
    kStyleNumberFormat = 0x1000,
    kStyleColor = 0x4000,
    kStyleLeftIndent = 0x10'0000,
    kStyleRightIndent = 0x20'0000,
    kStyleFirstIndent = 0x40'0000,
    kStyleTabs = 0x80'0000,
    kStyleCursor = 0x100'0000,
    kStyleHotText = 0x200'0000,
    kStyleHighlights = 0x400'0000,  // hot text is inverted while it is pressed
    kStyleLink = 0x1000'0000,
};

enum class TextAlignment : int16_t { kLeft, kCenter, kRight, kJustified };
enum class HotTrigger : uint8_t { kClick, kDoubleClick, kRollover };

struct TextStyle {
    bool inUse = false;
    int16_t creator = 0;
    uint32_t defined = 0;

    int fontName = 0;  // ids of fonts.h
    int font = 0;
    int pointSize = 0;
    uint16_t attributes = 0;
    platform::Color color = platform::kBlack;
    uint32_t numberFormat = 0;  // of embedded values

    TextAlignment alignment = TextAlignment::kLeft;
    int16_t firstIndent = 0;
    int16_t leftIndent = 0;
    int16_t rightIndent = 0;
    std::vector<int16_t> tabs;  // from the text's left edge; negative: the decimal point stands there

    HotTrigger hotTrigger = HotTrigger::kClick;
    int16_t cursor = 0;
    uint16_t link = 0;  // node number of a navigate icon

    bool Defines(uint32_t fields) const { return (defined & fields) == fields; }
};

constexpr int kBaseStyle = 1;     // what other styles are merged into
constexpr int kNewTextStyle = 2;  // of a text that has none yet
constexpr uint16_t kStyleRecordMark = 19;

// Valid until the file's list changes. A style that isn't there has nothing defined and draws in the system font.
const TextStyle& GetStyle(int style, uint16_t slot);
int GetDefaultStyle(uint16_t slot);  // for text without a style of its own, as labels of buttons
const FontPtr& GetStyleFont(const TextStyle& style);  // with its attributes; never null
LineMetrics GetStyleMetrics(const TextStyle& style, bool asWritten = false);

// --- Making styles ---
void MergeStyle(const TextStyle& source, TextStyle& target);  // all that the source defines
// The fields that only one of them gives, or that they give differently.
uint32_t StyleDifferences(const TextStyle& a, const TextStyle& b);
int FindEqualStyle(const TextStyle& style, uint16_t slot);  // 0 when none; never the default style
int NewStyle(TextStyle style, uint16_t slot);               // under the first free number

// --- A file's list ---
ErrorCode LoadTextStyles(uint16_t slot);  // and the piece's font map before them
ErrorCode ReadStyleRecord(std::span<const uint8_t> record, uint16_t slot);
void FreeStyleList(uint16_t slot);
void SwapStyleRecords(ByteSwapper& record);

}  // namespace player
