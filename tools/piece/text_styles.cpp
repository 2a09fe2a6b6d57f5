/*
 * Builds the bytes of a record that holds text styles with their fonts and face names. Each style
 * adds one entry to each of three buffers, which are then joined behind a fixed head. The three
 * entries belong together by the style's number, counted from 1, so the buffers must be filled in
 * the same order.
 */
#include "tools/piece/text_styles.h"

#include "player/core/str.h"
#include "player/text/styles/font_map.h"

namespace piece {

using namespace player;

namespace {

constexpr uint16_t kFontEntrySize = 64, kNameEntrySize = 128;

void WriteWords(ByteWriter& out, std::initializer_list<int> words) {
    for (int word : words) out.U16(static_cast<uint16_t>(word));
}

// Each style has a font and a name entry of its own, under its own number.
void WriteStyle(ByteWriter& out, int number, const TextStyle& style) {
    constexpr int kInUse = 1;
    WriteWords(out, {number});
    for (uint32_t value : {style.defined, style.color, style.numberFormat}) out.U32(value);
    WriteWords(out,
               {kInUse, style.creator, static_cast<int>(style.hotTrigger), style.attributes,
                static_cast<int>(style.alignment), style.firstIndent, style.leftIndent, style.rightIndent,
                static_cast<int>(style.tabs.size()), style.cursor, 0, style.link, number, number});
    out.Zeros(42);
    for (int16_t tab : style.tabs) out.I16(tab);
}

// The fields add up to kFontEntrySize, 8 + 20 + 2 + 32 + 2 = 64 bytes; a change to one must be
// made up in another.
void WriteFont(ByteWriter& out, int pointSize) {
    constexpr int kVersion = 3;
    WriteWords(out, {0, kVersion, 0, kFontFromWindows});
    out.Zeros(20);
    WriteWords(out, {-PixelsOfPoints(pointSize)});
    out.Zeros(32);
    WriteWords(out, {pointSize});
}

void WriteFaceName(ByteWriter& out, const std::string& face) {
    // The first of two equal fields stays zero; the second takes the face, cut to fit.
    std::string names = std::string(kFaceNameSize, '\0') + StrCopyBounded(face, kFaceNameSize);
    names.resize(2 * kFaceNameSize);
    out.Text(names);
    out.U16(kFontFromWindows);
    out.Zeros(kNameEntrySize - names.size() - 2);
}

}  // namespace

Bytes EncodeStyleRecord(const std::vector<NamedStyle>& styles) {
    constexpr size_t kHeadSize = 24;
    int count = static_cast<int>(styles.size());
    ByteWriter entries, fonts, names;
    WriteWords(fonts, {count, kFontEntrySize});
    WriteWords(names, {0xFFFF, 1, count, kNameEntrySize});
    names.Zeros(kNameEntrySize - names.size());
    int number = 0;
    for (const NamedStyle& named : styles) {
        WriteStyle(entries, ++number, named.style);
        WriteFont(fonts, named.style.pointSize);
        WriteFaceName(names, named.face);
    }
    ByteWriter record;
    WriteWords(record, {kStyleRecordMark, count, 0});
    // Names are counted before fonts here, though fonts come first below. One style without tabs
    // takes 84 bytes, so this writes 24 + 84 = 108, 256 and 68.
    for (size_t value : {kHeadSize + entries.size(), names.size(), fonts.size()})
        record.U32(static_cast<uint32_t>(value));
    WriteWords(record, {kNewTextStyle, 0, 0});
    for (const ByteWriter* part : {&entries, &fonts, &names}) record.Raw(part->bytes());
    return record.Take();
}

}  // namespace piece
