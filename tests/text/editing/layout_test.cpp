// Lines, places within them, scrolling and painting.
#include <gmock/gmock.h>

#include <random>

#include "player/text/editing/text_paint.h"
#include "player/text/editing/text_scroll.h"
#include "player/text/editing/word_breaks.h"
#include "tests/japanese_texts.h"
#include "tests/text/test_styles.h"

using namespace player;
using testing::ElementsAre;

namespace {

// Checks where lines break and lie, and how places, scrolling and painting follow from that. The
// fixture loads the test styles, and MakeText gives a text whose lines can be read at once. After
// a direct change of the text or its fields, a test calls LayoutTextEdit before it looks at lines
// again. The numbers rest on a line of ten cells, each 12 wide, and on rows 24 high.
class Layout : public testing::Test {
 protected:
    Layout() { LoadTestStyles(); }
};

// Each line behind the x at which it begins.
std::string Lines(const TextEditState& text) {
    std::string all;
    for (int line = 0; line < text.lineCount(); ++line) {
        all += '[' + std::to_string(text.lines[line].left) + ']' +
               std::string(TextEditRange(text, TextLineRange(text, line)));
    }
    return all;
}

TEST_F(Layout, BreaksAndAligns) {
    struct Case {
        const char* text;
        int style;
        const char* lines;
    };
    // Spaces at a line's end do not count for width: centred "abcd " starts at (120 - 48) / 2 =
    // 36, and five spaces may hang over the edge without a break. A word longer than ten cells is
    // cut after the tenth. The indented first line of a paragraph starts at 36 and its next lines
    // at 12. A tab that finds no room moves to the next line.
    for (const Case& each : std::initializer_list<Case>{
             {"", kIndentStyle, "[36]"},
             {"a\r", kPlainStyle, "[0]a\r[0]"},
             {"abcd efghi jk", kPlainStyle, "[0]abcd efghi [0]jk"},
             {"abcdefgh     ij", kPlainStyle, "[0]abcdefgh     [0]ij"},
             {"a bcdefghijklm", kPlainStyle, "[0]a [0]bcdefghijk[0]lm"},
             {"abcd efghij", kCenteredStyle, "[36]abcd [24]efghij"},
             {"abcd efghij", kRightStyle, "[72]abcd [48]efghij"},
             {"abcd efgh\rx", kIndentStyle, "[36]abcd [12]efgh\r[36]x"},
             {"a\tb\tc\td", kTabStyle, "[0]a\tb\tc[0]\td"},
             {"abcd\tefghi", kPlainStyle, "[0]abcd\tefghi"},
         }) {
        EXPECT_EQ(Lines(MakeText(each.text, each.style)), each.lines);
    }
}

TEST_F(Layout, TabsAndJustifiedGaps) {
    // There is one x more than characters, the last being the line's end. "b" comes to lie centred
    // on 36, and the point of "12.5" at 90.
    EXPECT_THAT(PlaceTextLine(MakeText("a\tb\t12.5", kTabStyle), 0),
                ElementsAre(0, 12, 30, 42, 66, 78, 90, 102, 114));
    TextEditState text = MakeText("a b c d efghijklmnop q r", kJustifiedStyle);
    // "a b c d" fills 84 of 120, and the 36 left over are shared by three gaps, so each grows from
    // 12 to 24. The space at the end keeps its 12 and reaches 132.
    EXPECT_THAT(PlaceTextLine(text, 0), ElementsAre(0, 12, 36, 48, 72, 84, 108, 120, 132));
    EXPECT_EQ(PlaceTextLine(text, 1).back(), 120);        // no gaps
    EXPECT_EQ(PlaceTextLine(text, 2).back(), 6 * kCell);  // the last
    // In the widened line "b" begins at 36; without the widening, 37 would already hit the space
    // behind it.
    EXPECT_EQ(TextHitTest(text, {37, 5}), 2);
}

TEST_F(Layout, LineHeights) {
    // The values from 0x7000 on scale the row of 24 by half rows, while small ones are added to
    // it: 24 + 3 = 27, 24 - 2 = 22.
    for (auto [spacing, height] : {std::pair(0x7000, 24), {0x7001, 36}, {0x7002, 48}, {3, 27}, {-2, 22}}) {
        TextEditState text = MakeText("a");
        text.lineSpacing = spacing;
        // The field is set directly, so the layout has to be told that its lines no longer hold.
        InvalidateTextLayout(text);
        ASSERT_EQ(LayoutTextEdit(text), ErrorCode::kOk);
        EXPECT_EQ(TextBottom(text), height);
    }
    TextEditState text = MakeText("x");
    TextEditInsertStyled(text, MakeText("2", kRaisedStyle));
    ASSERT_EQ(LayoutTextEdit(text), ErrorCode::kOk);
    EXPECT_EQ(text.runs[1].raise, 8);
    // The raised digit needs 8 more above the line, which pushes the baseline down for the whole
    // line.
    EXPECT_EQ(text.lines[0].baseline, 17 + 8);
}

TEST_F(Layout, PlacesAndPositionsAgree) {
    TextEditState text = MakeText("abcd efghij\rk");
    // The first line's text ends at 60, so a strict hit at 100 finds nothing, while the nearest
    // place always gives a position. At 19 the second line's second letter is more than half
    // passed, hence 5 + 2 = 7.
    EXPECT_EQ(TextHitTest(text, {100, 5}), std::nullopt);
    EXPECT_EQ(TextNearestPlace(text, {19, 30}).position, 7);
    EXPECT_EQ(TextNearestPlace(text, {110, 30}).position, 11);  // before the return
    // Position 5 is both the end of the first line and the start of the second. The place also
    // remembers which one was meant; a bare position is shown at the start of the second.
    CaretPlace lineEnd = TextNearestPlace(text, {110, 5});
    EXPECT_EQ(TextCaretRect(text, lineEnd), Rect(60, 0, 61, kRow));
    EXPECT_EQ(TextCaretRect(text, {lineEnd.position}), Rect(0, kRow, 1, 2 * kRow));
    auto hit = TextEditHitInfo(text, {30, 30});
    ASSERT_TRUE(hit);
    EXPECT_EQ(std::tie(hit->paragraph, hit->line, hit->word), std::tuple(1, 2, "efghij"));
}

TEST_F(Layout, AfterEditsItIsAsIfLaidOutAnew) {
    // The fixed seed makes each run the same, so a step that fails can be reached again.
    std::mt19937 random(1);
    TextEditState text = MakeText("");
    const char* bits[] = {"ab ", "\r", "cdefg", "\t", "  ", "x\ry z\r"};
    for (int step = 0; step < 2000; ++step) {
        int start = static_cast<int>(random() % (text.length() + 1));
        text.selection = {start, std::min<int>(start + random() % 6, text.length())};
        TextEditDeleteSelection(text);
        TextEditInsertStyled(text, MakeText(bits[random() % 6], kPlainStyle + random() % 5));
        // About half of the steps go without layout, so that one layout also has to take in
        // several edits at once.
        if (random() % 2 == 0) continue;
        ASSERT_EQ(LayoutTextEdit(text), ErrorCode::kOk);
        TextEditState anew = text;
        // The copy forgets its lines and is laid out from nothing; both ways must agree.
        InvalidateTextLayout(anew);
        ASSERT_EQ(LayoutTextEdit(anew), ErrorCode::kOk);
        ASSERT_EQ(Lines(text), Lines(anew)) << step;
        ASSERT_EQ(TextBottom(text), TextBottom(anew));
    }
}

TEST_F(Layout, AChangeTouchesOnlyTheLinesAroundIt) {
    TextEditState text = MakeText("a\rb\rc\r1\re\rf\rg");
    // What MakeText marked as changed must be cleared first, or it would hide how little the
    // insertion touches.
    text.changed = {};
    InsertTextRun(text, "22", {6, 7});
    ASSERT_EQ(LayoutTextEdit(text), ErrorCode::kOk);
    // Only the fourth line, from 72 to 96, gets new characters, so the lines far above and below
    // need no repainting. Still, the start of the last line must move from 12 to 13.
    EXPECT_GT(text.changed.top, 0);
    EXPECT_LT(text.changed.bottom, 5 * kRow + 5);
    EXPECT_EQ(text.lines[6].start, 13);
}

TEST_F(Layout, ATextThatIsTooHighShowsItsBeginning) {
    TextEditState text = MakeText("abc");
    text.selection = {0, 3};
    TextEditReplaceSelection(text, std::string(1400, '\r'));
    EXPECT_EQ(LayoutTextEdit(text), ErrorCode::kTextTooLong);
    // Heights end at INT16_MAX, which leaves 32767 / 24 = 1365 whole rows for the 1401 lines.
    EXPECT_EQ(text.lineCount(), INT16_MAX / kRow);
    // An edit behind the last line that was laid out must neither add lines nor clear the error.
    text.selection = {1400, 1400};
    TextEditReplaceSelection(text, "\rabc");
    EXPECT_EQ(LayoutTextEdit(text), ErrorCode::kTextTooLong);
    EXPECT_EQ(text.lineCount(), INT16_MAX / kRow);
    // One return is left, and with it two lines: the text must recover once it fits again.
    text.selection = {1, 1404};
    TextEditDeleteSelection(text);
    EXPECT_EQ(LayoutTextEdit(text), ErrorCode::kOk);
    EXPECT_EQ(text.lineCount(), 2);
}

TEST_F(Layout, IdeographsBreakAnywhereAndStayWhole) {
    JapaneseTexts japanese;
    std::string kanji;
    // The second byte of this character is also the letter A, so a break that looked at single
    // bytes would split it.
    for (int i = 0; i < 8; ++i) kanji += "\x8A\x41";
    TextEditState text = MakeText("abc" + kanji);
    // Three letters and four characters of two bytes make 11; a start of 10 or 12 would lie within
    // a character.
    EXPECT_EQ(text.lines[1].start, 11);
    constexpr const char *kKanji = "\x8A\x41", *kComma = "\x81\x41", *kOpening = "\x81\x75";
    // A comma may not begin a line and an opening bracket may not end one.
    EXPECT_FALSE(TextBreakAllowed(kKanji, kComma, kBreakRules));
    EXPECT_TRUE(TextBreakAllowed(kComma, kKanji, kBreakRules));
    EXPECT_FALSE(TextBreakAllowed(kOpening, kKanji, kBreakRules));
    // The change from letters to ideographs at 3 bounds a word from both sides, though no space
    // stands there.
    EXPECT_EQ(TextEditWordBoundary(text.text, 5, WordSide::kStart), 3);
    EXPECT_EQ(TextEditWordBoundary(text.text, 1, WordSide::kEnd), 3);
}

TEST_F(Layout, ScrollingStaysWithinTheText) {
    TextEditState text = MakeText("0\r1\r2\r3\r4\r5\r6\r7\r8\r9");
    text.wantsScrollBar = true;
    AttachTextScroll(text);
    // Ten rows in a view of four leave six below it.
    EXPECT_EQ(text.scroll->belowView, -6 * kRow);
    TextScrollTo(text, 1000);
    EXPECT_EQ(TextBottom(text), 4 * kRow);
    TextScrollToLine(text, 5);
    EXPECT_EQ(text.lines[5].top, 0);
    EXPECT_EQ(TextScrollPage(text, -1), 2);
    EXPECT_EQ(SnapHeightToLines(text, 50), 3 * kRow);

    // The two lines left fit into the view, so the layout must take back the scrolling, or they
    // would stay out of sight above it.
    text.selection = {3, text.length()};
    TextEditDeleteSelection(text);
    ASSERT_EQ(LayoutTextEdit(text), ErrorCode::kOk);
    EXPECT_EQ(text.lines[0].top, 0);
    EXPECT_EQ(TextEdGetFrameRect(text), Rect(0, 0, 10 * kCell + kScrollBarWidth, 4 * kRow));
}

TEST_F(Layout, SelectionAndHighlightsArePainted) {
    constexpr platform::Color kYellow = platform::Rgb(255, 255, 0);
    // Spaces leave no glyph in the way of the sampled points.
    TextEditState text = MakeText("    \r    \r    ");
    text.active = true;
    text.selection = {2, 6};
    TextEditHighlightRange(text, {11, 12}, kYellow);
    platform::Surface surface(130, 100, 32);
    platform::Canvas canvas(surface);
    TextEditPaint(text, canvas, surface.bounds());
    std::vector<platform::Color> seen;
    // The selection starts at x 24 in the first line and, as it includes the return, goes on to
    // the right edge, past the text's end at 48. In the second line it covers only 0 to 12. The
    // highlight lies from 12 to 24 in the third.
    for (Point at : {Point(20, 5), {110, 5}, {5, 30}, {15, 30}, {15, 50}})
        seen.push_back(surface.ColorAt(at.x, at.y));
    using platform::kBlack, platform::kWhite;
    EXPECT_THAT(seen, ElementsAre(kWhite, kBlack, kBlack, kWhite, kYellow));
}

}  // namespace
