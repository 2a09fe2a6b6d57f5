/*
 * Gathers the fonts that pieces store into two tables, one of face names and one of fonts, and
 * opens them on the platform when text needs them. An id is a place in its table counted from 1,
 * and 0 means none. RegisterStoredFontName comes first, because its id goes into
 * RegisterStoredFont. Both consult the font map while registering, so the map must be loaded by
 * then. Equal names and fonts share one entry. The Swap functions change the byte order of the
 * same stored areas and must agree with the offsets the readers use.
 */
#include "player/text/styles/fonts.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <vector>

#include "player/core/bytes.h"
#include "player/core/str.h"
#include "player/text/styles/font_map.h"

namespace player {

namespace {

constexpr int kLargestHeight = 0x4000;

constexpr uint16_t kNewerNames = 0xFFFF;
constexpr size_t kAreaHeadSize = 4, kNewerHeadSize = 128, kNewerNameSize = 128, kOlderNameSize = 64;

// Places in a stored font.
constexpr int kNewestVersion = 3;
constexpr size_t kFlagsAt = 4, kMacAscentAt = 16;
constexpr size_t kPointSizeInMeasures = 34;
// Version 1 has two bytes fewer before these measures.
constexpr size_t WindowsMeasuresAt(int version) { return version == 1 ? 24 : 26; }

std::vector<FontNameEntry> names;
std::vector<FontEntry> fonts;

template <class Entry>
Entry* EntryOf(std::vector<Entry>& table, int id) {
    // The pointer is good until the table grows or is cleared, so it must not be kept across a
    // registration.
    return id >= 1 && id <= std::ssize(table) ? &table[id - 1] : nullptr;
}

// The id of the first entry that `same` accepts; 0 when none.
template <class Entry, class Test>
int IdOf(const std::vector<Entry>& table, Test same) {
    auto found = std::ranges::find_if(table, same);
    return found == table.end() ? 0 : static_cast<int>(found - table.begin()) + 1;
}

std::string ReadFaceName(ByteReader& in) {
    std::string field = in.Text(kFaceNameSize);
    // c_str() ends the name at its first zero, whatever the rest of the field holds.
    return StrCopyBounded(field.c_str(), kFaceNameSize);
}

std::optional<FontEntry> ReadStoredFont(std::span<const uint8_t> stored) {
    ByteReader in(stored);
    FontEntry font;
    int version = in.U16();
    in.Seek(kFlagsAt);
    font.flags = in.U16();
    font.macPointSize = in.I16();
    in.Seek(kMacAscentAt);
    // Values in braces are read from left to right, so the three reads follow the stored order. As
    // arguments in parentheses they might not.
    font.macMetrics = {in.I16(), in.I16(), in.I16()};
    in.Seek(WindowsMeasuresAt(version));
    font.height = in.I16();
    bool measured = in.U8() != 0;
    // Version 3 stores the point size, at 26 + 34 = 60. Older ones get it from the height, if that
    // was measured; RegisterStoredFont fills in a size that is still 0.
    if (version == kNewestVersion) {
        in.Seek(WindowsMeasuresAt(version) + kPointSizeInMeasures);
        font.pointSize = in.I16();
    } else if (measured) {
        font.pointSize = PointsOfPixels(std::abs(font.height));
    }
    // One test for all the reads above, and for a version whose offsets were only assumed.
    if (!in.ok() || version < 1 || version > kNewestVersion) return std::nullopt;
    return font;
}

// For a font that has never been on this platform.
void DeriveHeight(FontEntry& font) {
    int size =
        (font.flags & kFontFromMac) != 0 && font.macPointSize != 0 ? font.macPointSize : font.pointSize;
    const std::string& macName = GetFontName(font.name).macName;
    if (!macName.empty()) size = MapFontName(macName, size, kPlatformMac, kPlatformWin).size;
    // Heights made here are negative and not 0, since 0 means that none has been derived. 12
    // points give -16.
    font.height = size <= 0 ? -1 : -std::min(PixelsOfPoints(size), kLargestHeight);
}

}  // namespace

// 87381 / 65536 is 4/3, rounded to the nearest pixel: 10 points give 13 pixels, and PointsOfPixels
// turns 13 back into 10. The product is taken in 64 bits so that it cannot overflow.
int PixelsOfPoints(int points) { return static_cast<int>((int64_t{points} * 87381 + 0x8000) >> 16); }
int PointsOfPixels(int pixels) { return (pixels * 3 + 2) / 4; }

const FontNameEntry& GetFontName(int name) {
    static const FontNameEntry none;
    const FontNameEntry* entry = EntryOf(names, name);
    // The reference for a known id points into the table and is lost when another name is
    // registered.
    return entry ? *entry : none;
}

int GetFontPointSize(int font) {
    const FontEntry* entry = EntryOf(fonts, font);
    return entry ? entry->pointSize : 0;
}

const FontPtr& CreateFontForStyle(int font, uint16_t attributes) {
    static const FontPtr system = platform::GetFont(platform::StockFont::kSystem);
    FontEntry* entry = EntryOf(fonts, font);
    if (entry == nullptr) return system;
    // Cleared before the lookup, so that plain and underlined text share one opened font.
    if (GetStrSettings().doubleByte) attributes &= ~kTextUnderline;  // drawn by itself
    // Each mix of bold, italic and underline has its own place and is opened at its first use.
    // Other attributes are masked out, because they would lead outside these places.
    FontPtr& opened = entry->opened[attributes & (kTextBold | kTextItalic | kTextUnderline)];
    if (opened) return opened;
    platform::FontRequest request;
    request.face = GetFontName(entry->name).winName;
    request.height = entry->height;
    // The system face is bold already.
    bool isSystem =
        StrCompareNoCase(request.face, "System") == 0 || StrCompareNoCase(request.face, "@System") == 0;
    if ((attributes & kTextBold) != 0) request.weight = isSystem ? 900 : 700;
    request.italic = (attributes & kTextItalic) != 0;
    request.underline = (attributes & kTextUnderline) != 0;
    return opened = platform::GetFont(request);
}

LineMetrics GetFontMetrics(int font, bool asWritten) {
    const FontEntry* entry = EntryOf(fonts, font);
    if (entry && asWritten && (entry->flags & kFontFromMac) != 0) return entry->macMetrics;
    // An unknown id gives the system font here, so there is always something to measure. Bold and
    // italic do not count.
    const platform::FontMetrics& metrics = CreateFontForStyle(font, 0)->metrics();
    return {metrics.ascent, metrics.descent, metrics.externalLeading};
}

int RegisterStoredFontName(std::span<const uint8_t> area, int index) {
    if (index < 1) return 0;
    ByteReader in(area);
    bool newer = in.U16() == kNewerNames;
    size_t before = static_cast<size_t>(index) - 1;
    // The third name is at 128 + 2 * 128 = 384 in the newer form and at 4 + 2 * 64 = 132 in the
    // older.
    in.Seek(newer ? kNewerHeadSize + before * kNewerNameSize : kAreaHeadSize + before * kOlderNameSize);
    FontNameEntry entry;
    entry.macName = ReadFaceName(in);
    entry.winName = ReadFaceName(in);
    // An entry without a Windows name comes from the Macintosh. It is compared by its Macintosh
    // name, others by their Windows name.
    bool fromMac = entry.winName.empty();
    entry.flags = newer ? in.U16() : static_cast<uint16_t>(fromMac ? kFontFromMac : kFontFromWindows);
    if (!in.ok() || (fromMac && entry.macName.empty())) return 0;

    auto key = fromMac ? &FontNameEntry::macName : &FontNameEntry::winName;
    int known =
        IdOf(names, [&](const FontNameEntry& old) { return StrCompareNoCase(old.*key, entry.*key) == 0; });
    if (known != 0) return known;
    if (fromMac) {
        // Size 0 asks for the face alone. The result is kept in the entry, so a later change of
        // the font map does not reach it.
        MappedFont mapped = MapFontName(entry.macName, 0, kPlatformMac, kPlatformWin);
        entry.winName = mapped.name;
        entry.flags |= kFontNameDerived;
        if (mapped.mapsCharacters) entry.flags |= kFontMapsCharacters;
    }
    names.push_back(entry);
    return static_cast<int>(names.size());
}

int RegisterStoredFont(int index, std::span<const uint8_t> area, int name) {
    ByteReader in(area);
    if (int count = in.U16(); index < 1 || index > count) return 0;
    size_t entrySize = in.U16();
    // The 2 passes the short that opens an entry, before the font's version. With entries of 72
    // bytes the second font starts at 4 + 72 + 2 = 78.
    in.Skip((static_cast<size_t>(index) - 1) * entrySize + 2);
    std::optional<FontEntry> font = ReadStoredFont(in.Span(in.left()));
    if (!font) return 0;
    font->name = name;
    // The order matters: DeriveHeight needs the name, the point size may come from the derived
    // height, and the comparison below needs the point size.
    if (font->height == 0) DeriveHeight(*font);
    if (font->pointSize == 0) font->pointSize = PointsOfPixels(std::abs(font->height));

    auto size = (font->flags & kFontFromMac) != 0 ? &FontEntry::macPointSize : &FontEntry::pointSize;
    int known =
        IdOf(fonts, [&](const FontEntry& old) { return old.name == name && old.*size == *font.*size; });
    if (known != 0) return known;
    fonts.push_back(*font);
    return static_cast<int>(fonts.size());
}

void FreeFontTables() {
    // All ids handed out so far lose their meaning, and new entries start again at 1.
    names.clear();
    fonts.clear();
}

void SwapFontsArea(ByteSwapper& record, size_t at, size_t size) {
    if (size < kAreaHeadSize) return;
    size_t count = record.Short(at);
    size_t entrySize = record.Short(at + 2);
    // Checked before any entry is touched, so that a wrong count cannot lead the loop out of the
    // area.
    if (kAreaHeadSize + count * entrySize > size) return record.Fail();
    for (size_t i = 0; i < count && record.ok(); ++i) {
        size_t font = record.Struct(at + kAreaHeadSize + i * entrySize, "s");
        int version = record.Short(font);
        // The fields of an unknown version stay as they are; ReadStoredFont rejects such a font
        // anyway.
        if (version < 1 || version > kNewestVersion) continue;
        // These fields end at 24, where the Windows measures of version 1 begin. The measures take
        // 34 bytes, so for version 3 the end is 60, the place of the point size.
        record.Struct(font + 2, "3s 4. 6s");
        size_t end = record.Struct(font + WindowsMeasuresAt(version), "s 4. 8s 2. 5s");
        if (version == kNewestVersion) record.Short(end);
    }
}

void SwapFontNamesArea(ByteSwapper& record, size_t at, size_t size) {
    if (size < kAreaHeadSize) return;
    bool newer = record.Short(at) == kNewerNames;
    record.Shorts(at + 2, newer ? 3 : 1);
    // Entries of the older form are names alone, with no numbers to swap.
    if (!newer) return;
    for (size_t entry = kNewerHeadSize; entry + kNewerNameSize <= size && record.ok();
         entry += kNewerNameSize) {
        // The flags follow the two names of 32 bytes.
        record.Short(at + entry + 2 * kFaceNameSize);
    }
}

}  // namespace player
