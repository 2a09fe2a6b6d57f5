// The faces and fonts that text styles name: two tables that all open files share, with ids from 1. A name entry pairs
// a face's names on both platforms; a font entry is such a face at one size. A font is opened when first drawn or
// measured. The tables live as long as any file's styles do.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "platform/drawing/font.h"
#include "player/store/records/byte_swap.h"

namespace player {

using FontPtr = std::shared_ptr<const platform::Font>;

enum TextAttribute : uint16_t {
    kTextBold = 0x01,
    kTextItalic = 0x02,
    kTextUnderline = 0x04,
    kTextSuperscript = 0x20,
    kTextSubscript = 0x40,
    kAllTextAttributes = 0x7F,
};

enum FontFlags : uint16_t {
    kFontFromMac = 0x10,
    kFontFromWindows = 0x20,
    kFontMapsCharacters = 0x40,  // of names: text of the other platform goes through the character map
    kFontNameDerived = 0x80,     // of names: the font map gave the second one
};

struct FontNameEntry {
    std::string macName;
    std::string winName;
    uint16_t flags = 0;
};

struct LineMetrics {
    int ascent = 0;
    int descent = 0;
    int leading = 0;
};

struct FontEntry {
    int name = 0;
    int height = 0;  // minus the pixels of the em square
    int pointSize = 0;
    uint16_t flags = 0;
    int macPointSize = 0;
    LineMetrics macMetrics;
    std::array<FontPtr, 8> opened;  // by bold, italic and underline
};

// --- Using them. An id that names nothing is an empty name and the system font. ---
const FontNameEntry& GetFontName(int name);
int GetFontPointSize(int font);
const FontPtr& CreateFontForStyle(int font, uint16_t attributes);  // never null
// Those of the plain form. `asWritten`: as measured where the piece was written, if that was the other platform.
LineMetrics GetFontMetrics(int font, bool asWritten);

int PixelsOfPoints(int points);
int PointsOfPixels(int pixels);

// --- The two areas of a file's style record. Entries count from 1; one that isn't there gives id 0. ---
//   names   { u16 0xFFFF, u16 version, u16 count, u16 entry size } to 128 bytes, entries { Mac name, Windows name, u16
//           flags }; or the older { u16 count, u16 64 } and entries without flags
//   fonts   { u16 count, u16 entry size }, entries { u16, u16 version, u16 attributes, u16 flags, 20 bytes (version 1:
//           18) of Macintosh measures, 34 bytes of Windows measures, in version 3 the point size }
int RegisterStoredFontName(std::span<const uint8_t> names, int index);
int RegisterStoredFont(int index, std::span<const uint8_t> fonts, int name);
void FreeFontTables();

void SwapFontsArea(ByteSwapper& record, size_t at, size_t size);
void SwapFontNamesArea(ByteSwapper& record, size_t at, size_t size);

}  // namespace player
