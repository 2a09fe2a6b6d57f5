/*
 * Keeps one list of styles per open file, in an array indexed by slot, and reads, merges, compares
 * and frees them. A stored record in the other byte order goes through SwapStyleRecords first;
 * ReadStyleRecord then builds a list and turns the record's own font numbers into ids of the
 * shared font tables. Later calls find a style by number and pass its font id on to fonts.h.
 * Because all lists share those tables, the tables are freed only once no list holds a style.
 */
#include "player/text/styles/text_style.h"

#include <algorithm>
#include <array>
#include <optional>

#include "player/store/icons/node_record.h"
#include "player/store/records/record_store.h"
#include "player/store/records/record_types.h"
#include "player/text/styles/font_map.h"

namespace player {

namespace {

struct StyleList {
    // Style n stands at index n - 1. Numbers that the record leaves out are filled with entries
    // whose inUse is false, so that later styles keep their numbers.
    std::vector<TextStyle> styles;
    int defaultStyle = 0;
};
std::array<StyleList, kLastSlot + 1> lists;  // the first stays empty

// A slot out of range falls back to list 0, which nothing may ever fill.
const StyleList& ListOf(uint16_t slot) { return lists[IsSlot(slot) ? slot : 0]; }

// Three shorts, three longs, the default style and 4 more bytes: 6 + 12 + 2 + 4 = 24.
constexpr size_t kHeadSize = 24;

// Calls back for each field that is merged and compared as a whole, with its bit and its place in a style.
template <class Visit>
void ForEachField(Visit visit) {
    // The font id and the link are not visited here; MergeStyle copies them by rules of its own.
    visit(kStyleFace, &TextStyle::fontName);
    visit(kStylePointSize, &TextStyle::pointSize);
    visit(kStyleAlignment, &TextStyle::alignment);
    visit(kStyleNumberFormat, &TextStyle::numberFormat);
    visit(kStyleColor, &TextStyle::color);
    visit(kStyleLeftIndent, &TextStyle::leftIndent);
    visit(kStyleRightIndent, &TextStyle::rightIndent);
    visit(kStyleFirstIndent, &TextStyle::firstIndent);
    visit(kStyleTabs, &TextStyle::tabs);
    visit(kStyleCursor, &TextStyle::cursor);
    visit(kStyleHotText, &TextStyle::hotTrigger);
}

// Without a face of its own a style gets id 0, and so the system font, whatever its font field
// holds.
int OwnFont(const TextStyle& style) { return style.Defines(kStyleFace) ? style.font : 0; }

// Its font and font name are still those of the record's areas.
TextStyle ReadStyle(ByteReader& in) {
    constexpr uint8_t kInUse = 1;
    constexpr size_t kReservedSize = 42;
    TextStyle style;
    style.defined = in.U32();
    style.color = in.U32() & platform::kWhite;
    style.numberFormat = in.U32();
    style.inUse = (in.U16() & kInUse) != 0;
    style.creator = in.I16();
    style.hotTrigger = static_cast<HotTrigger>(in.U8());
    in.Skip(1);
    style.attributes = in.U16();
    style.alignment = static_cast<TextAlignment>(in.I16());
    for (int16_t* indent : {&style.firstIndent, &style.leftIndent, &style.rightIndent}) *indent = in.I16();
    int tabCount = in.I16();
    style.cursor = in.I16();
    in.Skip(2);
    style.link = in.U16();
    style.fontName = in.I16();
    style.font = in.I16();
    in.Skip(kReservedSize);
    // A negative count reads no tabs, and a count beyond the end of the data stops at the first
    // failed read.
    for (int i = 0; i < tabCount && in.ok(); ++i) style.tabs.push_back(in.I16());
    return style;
}

// The links of hot text are navigate icons that hang under a node of their own.
bool IsSoundLink(uint16_t link, uint16_t slot) {
    constexpr uint16_t kLinksNode = 3, kFirstUncheckedSlot = 24;
    NodeId icon = MakeId(slot, link);
    // Below slot 24 the link must name an existing navigate icon whose parent is node 3; from slot
    // 24 on, any link is accepted.
    return slot >= kFirstUncheckedSlot || (NodeIsValid(icon) && NodeGetType(icon) == kNavigateIcon &&
                                           NumberOf(NodeGetParent(icon)) == kLinksNode);
}

}  // namespace

const TextStyle& GetStyle(int style, uint16_t slot) {
    static const TextStyle none;
    const std::vector<TextStyle>& styles = ListOf(slot).styles;
    return style >= 1 && style <= std::ssize(styles) ? styles[style - 1] : none;
}

int GetDefaultStyle(uint16_t slot) { return ListOf(slot).defaultStyle; }

const FontPtr& GetStyleFont(const TextStyle& style) {
    return CreateFontForStyle(OwnFont(style), style.attributes);
}

LineMetrics GetStyleMetrics(const TextStyle& style, bool asWritten) {
    return GetFontMetrics(OwnFont(style), asWritten);
}

void MergeStyle(const TextStyle& source, TextStyle& target) {
    constexpr uint32_t kFont = kStyleFace | kStylePointSize;
    // A font id stands for a face and a size together. If the source gives just one of the two,
    // neither its id nor the target's fits the merged style, so the id becomes 0.
    if ((source.defined & kFont) != 0) target.font = source.Defines(kFont) ? source.font : 0;
    ForEachField([&](StyleField bit, auto field) {
        if (source.Defines(bit)) target.*field = source.*field;
    });
    if (source.Defines(kStyleLink)) target.link = source.link;
    // Attributes merge bit by bit. With target bold and italic (0x03) and a source that defines
    // only bold (0x01) and has it off, the result is italic alone (0x02).
    uint32_t given = source.defined & kAllTextAttributes;
    target.attributes = static_cast<uint16_t>((target.attributes & ~given) | (source.attributes & given));
    target.defined |= source.defined;
}

uint32_t StyleDifferences(const TextStyle& a, const TextStyle& b) {
    uint32_t unequal = (a.attributes ^ b.attributes) & kAllTextAttributes;
    ForEachField([&](StyleField bit, auto field) {
        if (a.*field != b.*field) unequal |= bit;
    });
    // Values count only where both styles define the field. If a defines 0x300, b defines 0x100
    // and their faces differ, the answer is 0x200 for the size that only a gives, plus 0x100:
    // 0x300.
    return (a.defined ^ b.defined) | (unequal & a.defined & b.defined);
}

int FindEqualStyle(const TextStyle& style, uint16_t slot) {
    const StyleList& list = ListOf(slot);
    for (int number = 1; number <= std::ssize(list.styles); ++number) {
        const TextStyle& other = list.styles[number - 1];
        // Styles of another creator never match, even when they look the same.
        if (!other.inUse || number == list.defaultStyle || other.creator != style.creator) continue;
        if (StyleDifferences(style, other) == 0) return number;
    }
    return 0;
}

// Returns 0 for a bad slot. Growing the vector moves its elements, so references from GetStyle
// must not be used after this call.
int NewStyle(TextStyle style, uint16_t slot) {
    if (!IsSlot(slot)) return 0;
    std::vector<TextStyle>& styles = lists[slot].styles;
    auto place = std::ranges::find(styles, false, &TextStyle::inUse);
    if (place == styles.end()) place = styles.emplace(place);
    *place = std::move(style);
    // Set after the assignment, since the style passed in may itself be marked as not in use.
    place->inUse = true;
    return static_cast<int>(place - styles.begin()) + 1;
}

ErrorCode LoadTextStyles(uint16_t slot) {
    // The map has to be in place before the styles are read, because registering their font names
    // can draw on it.
    if (slot == kPieceSlot) ResetFontMap();
    if (ErrorCode error = LoadPieceFontMap(slot); error != ErrorCode::kOk) return error;
    RecordId id = WorldRecordOfType(slot, kTextStylesRecord);
    if (NumberOf(id) == 0) return ErrorCode::kRecordMissing;
    if (RecordPtr record = LoadRecord(id)) return ReadStyleRecord(record->bytes, slot);
    return RecordStoreLastError() == ErrorCode::kOk ? ErrorCode::kRecordMissing : RecordStoreLastError();
}

ErrorCode ReadStyleRecord(std::span<const uint8_t> record, uint16_t slot) {
    ByteReader in(record);
    if (in.U16() != kStyleRecordMark || !IsSlot(slot)) return ErrorCode::kWrongSize;
    size_t count = in.U16();
    in.Skip(2);
    ByteReader areas(record);
    areas.Seek(in.U32());
    size_t namesSize = in.U32();
    std::span<const uint8_t> fonts = areas.Span(in.U32());
    // The names area follows the fonts area directly. A stored size that runs past the end of the
    // record is cut to what is left.
    std::span<const uint8_t> names = areas.Span(std::min(namesSize, areas.left()));
    StyleList list;
    list.defaultStyle = in.I16();
    in.Seek(kHeadSize);

    for (size_t i = 0; i < count && in.ok(); ++i) {
        // With 3 styles read and 6 as the next number, the list grows to 5 entries and the new
        // style becomes the sixth. A number that isn't ahead of the list leaves no gap, and the
        // style is simply appended.
        if (size_t number = in.U16(); number > list.styles.size() + 1) list.styles.resize(number - 1);
        TextStyle& style = list.styles.emplace_back(ReadStyle(in));
        bool hasFont = (style.defined & (kStyleFace | kStylePointSize)) != 0;
        style.fontName = hasFont ? RegisterStoredFontName(names, style.fontName) : 0;
        style.font = hasFont ? RegisterStoredFont(style.font, fonts, style.fontName) : 0;
        style.pointSize = GetFontPointSize(style.font);
        // Every merge starts from the base style, so a link or hot text defined there would spread
        // to all text.
        if (list.styles.size() == kBaseStyle) {
            style.defined &= ~(kStyleCursor | kStyleHotText | kStyleHighlights | kStyleLink);
        }
        if (!style.Defines(kStyleLink) || !IsSoundLink(style.link, slot)) {
            style.link = 0;
            style.defined &= ~kStyleLink;
        }
    }
    // The new list replaces the old one only after a complete read; a damaged record leaves the
    // slot's list as it was.
    if (!in.ok()) return ErrorCode::kRecordDamaged;
    lists[slot] = std::move(list);
    return ErrorCode::kOk;
}

void FreeStyleList(uint16_t slot) {
    if (IsSlot(slot)) lists[slot] = {};
    if (std::ranges::all_of(lists, [](const StyleList& list) { return list.styles.empty(); }))
        FreeFontTables();
}

void SwapStyleRecords(ByteSwapper& record) {
    if (record.Short(0) != kStyleRecordMark) return;
    size_t count = record.Short(2);
    record.Short(4);
    size_t fontsAt = record.Long(6);
    size_t namesSize = record.Long(10);
    size_t fontsSize = record.Long(14);
    size_t at = record.Struct(18, "3s");
    for (size_t i = 0; i < count && record.ok(); ++i) {
        at = record.Struct(at, "s 3l 2s 2. 5s");
        // The tab count sits 32 bytes into an entry: 2 for the number and 30 of style. It is read
        // on its own, because the length of the entry depends on it.
        size_t tabCount = std::max<int16_t>(static_cast<int16_t>(record.Short(at)), 0);
        at = record.StructArray(record.Struct(at + 2, "5s 42."), "s", tabCount);
    }
    SwapFontsArea(record, fontsAt, fontsSize);
    SwapFontNamesArea(record, fontsAt + fontsSize, namesSize);
}

}  // namespace player
