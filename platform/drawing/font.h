// Fonts. Every advance is a whole number of pixels and the width of a text is the sum of its characters, so
// line breaks, carets and hit tests agree everywhere. Old face names that this machine lacks stand for free
// faces of the same widths; the system font has fixed measures of its own.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/codepage.h"
#include "platform/system/types.h"

namespace platform {

struct FontRequest {
    int height = 0;  // negative: of the em square; positive: of the whole cell; 0: the usual height
    int width = 0;   // average width, 0 for the face's own
    int weight = 400;
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;
    uint8_t charSet = 0;
    uint8_t pitchAndFamily = 0;
    std::string face;     // empty: chosen by family
    bool smooth = false;  // grey edges
    friend bool operator==(const FontRequest&, const FontRequest&) = default;
};

struct FontMetrics {
    int height = 0;  // ascent + descent
    int ascent = 0;
    int descent = 0;
    int internalLeading = 0;
    int externalLeading = 0;
    int averageWidth = 0;
    int maximumWidth = 0;
    int weight = 0;
    uint8_t charSet = 0;
    bool fixedPitch = false;
    bool outline = false;  // drawn from outlines at any size; the old bitmap faces have a few sizes only
    // 1 proportional, 2 and 4 outlines, 0x10 with serifs, 0x20 without, 0x30 of one width.
    uint8_t pitchAndFamily = 0;

    // The line measures that the face gives itself, beside those of its cell.
    int designAscent = 0;
    int designDescent = 0;
    int designLineGap = 0;

    // Rows from the baseline down to the underline and up to the strike-out line; both are as thick.
    int underlineTop = 1;
    int strikeOutTop = 4;
    int lineThickness = 1;
};

// Space before, ink, space after; the advance is their sum.
struct CharWidths {
    int before = 0;
    int ink = 0;
    int after = 0;
};

// A character's picture: one byte a pixel, 0 none to 255 full, rows without padding.
struct Glyph {
    int left = 0;  // from the pen position to the picture's first column
    int top = 0;   // from the baseline up to the picture's first row
    int width = 0;
    int height = 0;
    int advance = 0;
    std::vector<uint8_t> coverage;
};

class Font {
 public:
    virtual ~Font() = default;
    virtual const FontRequest& request() const = 0;
    virtual const FontMetrics& metrics() const = 0;
    virtual const std::string& faceName() const = 0;  // as asked for, or the face taken instead
    virtual int Advance(AnsiCharacter character) const = 0;
    virtual CharWidths Widths(AnsiCharacter character) const = 0;
    virtual const Glyph& GlyphOf(AnsiCharacter character) const = 0;

    int TextWidth(std::string_view text) const {
        int width = 0;
        ForEachCharacter(text, [&](AnsiCharacter character, size_t) { width += Advance(character); });
        return width;
    }
};

// Equal requests share one font; it stays until the last owner lets go and the cache needs room.
std::shared_ptr<const Font> GetFont(const FontRequest& request);

enum class StockFont { kSystem, kSystemFixed, kAnsiVariable, kAnsiFixed };
std::shared_ptr<const Font> GetFont(StockFont which);

// Whether a face of this name is installed or stands for one that is.
bool IsFaceInstalled(std::string_view face);

}  // namespace platform
