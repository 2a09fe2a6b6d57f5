// Style records, fonts and the font map.
#include <gtest/gtest.h>

#include "player/store/icons/node_world.h"
#include "player/store/records/record_store.h"
#include "player/text/styles/font_map.h"
#include "player/ui/builtin_font.h"
#include "tests/store/test_pieces.h"
#include "tests/text/test_styles.h"

using namespace player;

namespace {

// Places in the record of the test styles.
constexpr size_t kFirstEntry = 24, kEntrySize = 84;
// The font area starts where the u32 at 6 says. After 4 bytes come entries of 64, counted from
// one, and the result lies 2 bytes into the entry: number 2 is at 4 + 64 + 2 = 70 from the start
// of the area.
size_t FontAt(const Bytes& record, int number) { return LoadU32(&record[6]) + 4 + (number - 1) * 64 + 2; }
// The names begin at the sum of two stored offsets. The number is not lowered by one here as it is
// for fonts, so name 1 lies 128 bytes past that sum.
size_t NameAt(const Bytes& record, int number) {
    return LoadU32(&record[6]) + LoadU32(&record[14]) + number * 128;
}

// The style lists and the font map outlive a test, so the destructor clears both slots that tests
// fill and resets the map. Otherwise one test's mappings would change the fonts of the next.
class Styles : public testing::Test {
 protected:
    ~Styles() override {
        WorldClose(kPieceSlot);
        for (uint16_t slot : {1, 2}) FreeStyleList(slot);
        ResetFontMap();
    }
    static std::pair<std::string, int> FromMac(std::string_view name, int size) {
        MappedFont font = MapFontName(name, size, kPlatformMac, kPlatformWin);
        return {font.name, font.size};
    }
    // A fresh copy for each test, which may damage or patch it before reading.
    Bytes record = piece::EncodeStyleRecord(TestStyles());
};

// The pairs are points times 4/3, rounded to the nearest pixel: 8 gives 10.67 and so 11, and 11
// times 3/4 is 8.25 and so 8 again.
TEST_F(Styles, PointsBecomePixels) {
    for (auto [points, pixels] :
         {std::pair(8, 11), {9, 12}, {10, 13}, {12, 16}, {14, 19}, {18, 24}, {24, 32}}) {
        EXPECT_EQ(PixelsOfPoints(points), pixels);
        EXPECT_EQ(PointsOfPixels(pixels), points);
    }
}

// Three copies of the hot style are stored under the numbers 1, 2 and 5. Reading takes the hot
// text from number 1, and the link from number 2.
TEST_F(Styles, GapsAreFreeAndTheBaseStyleIsNeverHot) {
    std::vector<piece::NamedStyle> styles(3, TestStyles()[kHotStyle - 1]);
    styles[1].style.defined |= kStyleLink;
    styles[1].style.link = 7;
    record = piece::EncodeStyleRecord(styles);
    // The third entry lies at 24 + 2 * 84 = 192 and begins with its style number, so 3 and 4
    // become gaps.
    StoreU16(&record[kFirstEntry + 2 * kEntrySize], 5);
    ASSERT_EQ(ReadStyleRecord(record, 1), ErrorCode::kOk);
    EXPECT_FALSE(GetStyle(1, 1).Defines(kStyleHotText));
    EXPECT_FALSE(GetStyle(2, 1).Defines(kStyleLink));  // no navigate icon
    EXPECT_TRUE(GetStyle(5, 1).Defines(kStyleHotText));
    // 15 points are 20 pixels, and the negative height asks for the height of the characters
    // rather than of the cell.
    EXPECT_EQ(GetStyleFont(GetStyle(5, 1))->request().height, -20);
    EXPECT_EQ(GetStyleFont(GetStyle(4, 1)), platform::GetFont(platform::StockFont::kSystem));
    // New styles fill the gaps first and then go on behind the highest number.
    for (int number : {3, 4, 6}) EXPECT_EQ(NewStyle({}, 1), number);

    // The same record in another slot leads to the same font, so fonts are shared between slots.
    ASSERT_EQ(ReadStyleRecord(record, 2), ErrorCode::kOk);
    EXPECT_EQ(GetStyle(5, 2).font, GetStyle(2, 1).font);
}

TEST_F(Styles, DamagedRecordsGiveTheirError) {
    // The header takes 24 bytes and an entry 84, so 100 bytes end inside the first entry. Nothing
    // of it may be left in the list.
    EXPECT_EQ(ReadStyleRecord(std::span(record).first(100), 1), ErrorCode::kRecordDamaged);
    EXPECT_EQ(GetStyle(1, 1).defined, 0u);
    StoreU16(&record[kFirstEntry + 2 + 38], 999);  // a font that the area lacks
    // A bad font number does not spoil the record: the style is read and has font 0. The changed
    // first byte below, however, refuses the whole record.
    ASSERT_EQ(ReadStyleRecord(record, 1), ErrorCode::kOk);
    EXPECT_EQ(GetStyle(1, 1).font, 0);
    record[0] = 18;
    EXPECT_EQ(Number(ReadStyleRecord(record, 1)), 5001);
}

TEST_F(Styles, MergingTakesWhatIsDefined) {
    LoadTestStyles();
    TextStyle target = GetStyle(kCenteredStyle, 1);
    TextStyle larger;
    // Italic is set in the attributes but not marked as defined, so the merge must leave it out;
    // bold has both.
    larger.defined = uint32_t{kStylePointSize} | kTextBold;
    larger.pointSize = 30;
    larger.attributes = kTextBold | kTextItalic;
    MergeStyle(larger, target);
    // The merge clears the font that was found for the old size, while the name of the face stays.
    EXPECT_EQ(target.font, 0);
    EXPECT_EQ(GetFontName(target.fontName).winName, "Courier New");
    EXPECT_EQ(target.attributes, kTextBold);
    EXPECT_EQ(StyleDifferences(target, GetStyle(kCenteredStyle, 1)), larger.defined);
    EXPECT_EQ(FindEqualStyle(GetStyle(kRightStyle, 1), 1), kRightStyle);
}

TEST_F(Styles, FontsOfTheOtherPlatformGoThroughTheMap) {
    // The second style is turned into one from the Mac: its name becomes Geneva, and its font
    // entry gets that platform, the size 10 and the ascent 30. The map must then give Arial at 9
    // points.
    ReadFontMapText("Mac:Geneva => Win:Arial 10=>9");
    size_t name = NameAt(record, 2), font = FontAt(record, 2);
    // The whole field is cleared first, so that nothing of the longer old name remains behind the
    // new one.
    std::fill_n(&record[name], 64, 0);
    std::ranges::copy(std::string_view("Geneva"), &record[name]);
    for (auto [at, value] : {std::pair<int, int>(4, kFontFromMac), {6, 10}, {16, 30}, {26, 0}, {60, 0}}) {
        StoreU16(&record[font + at], static_cast<uint16_t>(value));
    }
    ASSERT_EQ(ReadStyleRecord(record, 1), ErrorCode::kOk);
    const TextStyle& style = GetStyle(2, 1);
    EXPECT_EQ(GetStyleFont(style)->faceName(), "Arial");
    EXPECT_EQ(style.pointSize, 9);
    EXPECT_NE(GetFontName(style.fontName).flags & kFontMapsCharacters, 0);
    // With true the metrics are those stored in the record; without it they come from the font
    // that the map chose.
    EXPECT_EQ(GetStyleMetrics(style, true).ascent, 30);
    EXPECT_EQ(GetStyleMetrics(style).ascent, 11);
}

TEST_F(Styles, TheRecordComesBackFromTheOtherByteOrder) {
    Bytes turned = record;
    for (SwapDirection direction : {SwapDirection::kToFile, SwapDirection::kToNative}) {
        ByteSwapper swapper(turned, direction);
        SwapStyleRecords(swapper);
        ASSERT_TRUE(swapper.ok());
        if (direction == SwapDirection::kToFile) {
            // The places are worked out from the unturned record, because the offsets in the
            // turned one are swapped too. In the file's order the low byte of a u16 comes second,
            // hence 61 for the value at 60.
            EXPECT_EQ(turned[FontAt(record, kHotStyle) + 61], 15);  // the point size
            EXPECT_EQ(turned[NameAt(record, kHotStyle) + 65], kFontFromWindows);
        }
    }
    EXPECT_EQ(turned, record);
}

TEST_F(Styles, FontMapLines) {
    ReadFontMapText(
        "; Mac:Chicago => Win:Courier\r\n"
        "mac:Helvetica=>WIN:Arial Map All 10=>8 10=>9 -- 12=>11\n"
        "Mac:Helvetica => Win:Arial 12=>14\n"
        ";$!$:Mac:'New York' => Win:NoSuchFace\r"
        "Mac:\"New York\" => Win:\"MS Serif\" Map None\r"
        "Mac:Monaco => Mac:Courier\n"
        "Mac:Venice => Win:Courier 10=>\n"
        "Mac:" +
        std::string(100, 'x') +
        " => Win:Courier\n"
        "Mac: => Win: 128=>196 65=>66 129\n");
    using Font = std::pair<std::string, int>;
    // Of two sizes for 10 the later counts, what follows the two dashes is ignored, and a second
    // line for Helvetica changes nothing, so 12 stays 12.
    EXPECT_EQ(FromMac("Helvetica", 10), Font("Arial", 9));
    EXPECT_EQ(FromMac("Helvetica", 12), Font("Arial", 12));
    EXPECT_EQ(FromMac("New York", 12), Font("MS Serif", 12));
    EXPECT_FALSE(MapFontName("New York", 0, kPlatformMac, kPlatformWin).mapsCharacters);
    // A name of 100 characters is kept as its first 31.
    EXPECT_EQ(FromMac(std::string(31, 'x'), 9), Font("Courier", 9));
    // These come back unchanged: a line behind a semicolon, a map within one platform, a size
    // without its target, and a name whose case differs.
    for (const char* name : {"Chicago", "Monaco", "Venice", "helvetica"})
        EXPECT_EQ(FromMac(name, 10), Font(name, 10));
    // The literal is split because a hex escape takes every hex digit that follows, and A is one.
    std::string characters =
        "\x80\x81"
        "A";
    // 128=>196 turns 0x80 into 0xC4. The unpaired 129 and the pair for 65, an ASCII character,
    // have no effect.
    GetCharMap().MapCharactersInPlace(characters, kPlatformMac, kPlatformWin);
    EXPECT_EQ(characters,
              "\xC4\x81"
              "A");

    ReadFontMapText("Mac:_Default_ => Win:System");
    EXPECT_EQ(FromMac("Chicago", 10), Font("System", 10));
}

TEST_F(Styles, TheFileWinsOverTheStoredMap) {
    // The piece stores a map from Geneva to Helv with size 10 becoming 8. A line read later for
    // the same face replaces the whole entry, its sizes too, so 10 then stays 10.
    RecordStoreOpenParams params;
    params.slot = kPieceSlot;
    params.bytes = std::make_unique<MemoryFile>(MakeTestPiece(R"(
piece "Map"
    order big
style "any"
record "map" type font_map
    item 1 = u32 0 3 2 0
    item 2 = u32 0 25 text "Geneva" text "Helv" text "Helv"
    item 100 = u32 8 15 u16 0 0 u32 0 8 15 u16 10 8 u32 0
)"));
    ASSERT_EQ(OpenRecordStore(std::move(params)), ErrorCode::kOk);
    ASSERT_EQ(WorldOpen(kPieceSlot), ErrorCode::kOk);
    ASSERT_EQ(LoadTextStyles(kPieceSlot), ErrorCode::kOk);
    EXPECT_EQ(GetStyle(3, kPieceSlot).pointSize, 12);
    EXPECT_EQ(FromMac("Geneva", 10), std::pair(std::string("Helv"), 8));
    ReadFontMapText("Mac:Geneva => Win:Arial");
    EXPECT_EQ(FromMac("Geneva", 10), std::pair(std::string("Arial"), 10));
}

TEST_F(Styles, BuiltinFontsHaveTheCellsOfTheOldFaces) {
    for (auto [number, height] : {std::pair(1, 13), {8, 13}, {11, 12}, {15, 20}, {16, 24}})
        EXPECT_EQ(GetBuiltinFont(number)->metrics().height, height) << number;
    // Numbers without a builtin font give the system font, not null.
    for (int number : {0, 2, 13, 17})
        EXPECT_EQ(GetBuiltinFont(number), platform::GetFont(platform::StockFont::kSystem)) << number;
}

TEST_F(Styles, FacesOfSignsHaveNoEmptyBoxes) {
    for (const char* face : {"Wingdings", "Zapf Dingbats"}) {
        platform::FontRequest request;
        request.face = face;
        request.height = -24;
        FontPtr font = platform::GetFont(request);
        request.face = "Monotype Sorts";
        // A code that the face lacks is drawn as the empty box. It is taken at the same height as
        // the tested fonts, so that the coverages can be compared.
        std::vector<uint8_t> box =
            platform::GetFont(request)->GlyphOf(0x90).coverage;  // it has nothing there
        for (int character = 0x21; character < 0xFF; ++character) {
            if (character >= 0x7F && character <= 0xA0) continue;
            if (character == 0xF0 && face[0] == 'Z') continue;
            EXPECT_NE(font->GlyphOf(static_cast<uint8_t>(character)).coverage, box)
                << face << ' ' << character;
        }
    }
}

}  // namespace
