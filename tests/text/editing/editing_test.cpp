// Changing a text, by operations, keys and the pointer; and its stored form.
#include <gtest/gtest.h>

#include "platform/windows/clipboard.h"
#include "platform/windows/messages.h"
#include "player/text/editing/embedded_text.h"
#include "player/text/editing/packed_text.h"
#include "player/text/editing/text_input.h"
#include "tests/platform/window_fixture.h"
#include "tests/text/test_styles.h"

using namespace player;
using namespace platform;

namespace {

// Edits small texts and compares their characters, runs and selection with written-out results.
// The fixture brings a window and loads the test styles before each test, so the bodies can name
// styles by number. A test makes a text, sends it operations, keys, pointer places or clipboard
// calls, and reads back the same TextEditState, so later checks in a body depend on the earlier
// ones. The last tests pack such a text into a record, change single bytes or the byte order, and
// unpack it again.
class Editing : public WindowTest {
 protected:
    Editing() { LoadTestStyles(); }
};

// With each run's style before it.
std::string Styled(const TextEditState& text) {
    // TwoParagraphs() comes out as "2ab\r5cd": style 2 from the start, style 5 from position 3. A
    // run without characters still shows its number, so a text that was emptied gives "2" and not
    // nothing.
    std::string all;
    for (size_t i = 0; i < text.runs.size(); ++i) {
        all += std::to_string(text.runs[i].style) +
               std::string(TextEditRange(text, {text.runs[i].start, TextRunEnd(text, i)}));
    }
    return all;
}

TextEditState TwoParagraphs() {
    TextEditState text = MakeText("ab\rcd");
    // The second run starts at 3, just behind the return at 2, so the change of style falls
    // exactly between the paragraphs.
    text.runs.push_back({3, 0, kJustifiedStyle});
    return text;
}

TEST_F(Editing, NewTextTakesItsNeighboursStyle) {
    struct Case {
        TextRange selection;
        const char* text;
        const char* result;
    };
    // At 3, behind the return, new text takes the style that follows; at 2, before the return, the
    // one that precedes. Replacing {2, 3} removes the return itself, yet the two runs stay apart.
    // Deleting {0, 4} drops the first run whole, while deleting everything must leave one run to
    // type with.
    for (const Case& each : std::initializer_list<Case>{{{3, 3}, "x", "2ab\r5xcd"},
                                                        {{2, 2}, "x", "2abx\r5cd"},
                                                        {{5, 5}, "x", "2ab\r5cdx"},
                                                        {{2, 3}, "x", "2abx5cd"},
                                                        {{0, 4}, "", "5d"},
                                                        {{0, 5}, "", "2"}}) {
        TextEditState text = TwoParagraphs();
        text.selection = each.selection;
        TextEditReplaceSelection(text, each.text);
        EXPECT_EQ(Styled(text), each.result);
    }
}

TEST_F(Editing, NothingPassesTheLongestText) {
    TextEditState text = MakeText(std::string(kLongestText - 2, 'a'));
    // Only two places are free, so of the record's five characters just "ab" goes in, at the end.
    // Its second run would start behind that cut and must be dropped, which the last check makes
    // sure of.
    ASSERT_TRUE(UnpackTextToEdit(PackTextEdit(TwoParagraphs()), text));
    TextEditInsertText(text, "more");
    // The range {0, 1} gives up one character, which leaves room for the "v" of "value" alone.
    InsertTextRun(text, "value", {0, 1});
    EXPECT_EQ(text.length(), kLongestText);
    EXPECT_TRUE(text.text.starts_with("va") && text.text.ends_with("aab"));
    EXPECT_LT(text.runs.back().start, text.length());
}

TEST_F(Editing, KeysMoveAndSelect) {
    struct Case {
        int from;
        int key;
        bool control;
        int to;
    };
    // The lines are "one two " from 0, "three\r" from 8 and "four" from 14. End from 2 therefore
    // stops at 7, before the space, because 8 already begins the next line. Down from 2 keeps the
    // column and reaches 10.
    TextEditState text = MakeText("one two three\rfour");
    TextEditActivate(text, true);
    for (const Case& each : std::initializer_list<Case>{{0, kVkLeft, false, 0},
                                                        {18, kVkRight, false, 18},
                                                        {2, kVkEnd, false, 7},
                                                        {2, kVkEnd, true, 18},
                                                        {10, kVkHome, false, 8},
                                                        {10, kVkHome, true, 0},
                                                        {2, kVkDown, false, 10},
                                                        {16, kVkDown, false, 16},
                                                        {2, kVkUp, false, 2},
                                                        {8, kVkLeft, true, 4},
                                                        {1, kVkRight, true, 4},
                                                        {5, kVkNext, false, 5}}) {
        TextEditSelect(text, each.from, each.from);
        // The answer is false for keys that only move; further down, keys that change the text
        // give true.
        EXPECT_FALSE(TextEditKey(text, each.key, false, each.control));
        EXPECT_EQ(text.selection, (TextRange{each.to, each.to})) << each.from << ' ' << each.key;
    }
    // Without shift an arrow only collapses a selection to the edge on its side and goes no
    // further.
    for (const auto& [key, edge] : {std::pair(kVkLeft, 5), std::pair(kVkRight, 7)}) {
        TextEditSelect(text, 5, 7);
        TextEditKey(text, key);
        EXPECT_EQ(text.selection, (TextRange{edge, edge}));
    }
    TextEditSelect(text, 5, 5);
    // Position 5 stays fixed while the other end goes to 6, 5, 4 and 3. Delete then removes " t",
    // Back the "e" before it, and the typed character lands at 2.
    for (int key : {kVkRight, kVkLeft, kVkLeft, kVkLeft}) TextEditKey(text, key, true);
    EXPECT_EQ(text.selection, (TextRange{3, 5}));
    EXPECT_TRUE(TextEditKey(text, kVkDelete));
    EXPECT_TRUE(TextEditKey(text, kVkBack));
    EXPECT_TRUE(TextEditTypeChar(text, 0xE9));
    EXPECT_FALSE(TextEditTypeChar(text, 27));
    EXPECT_EQ(text.text, "on\xE9wo three\rfour");
    TextEditSelect(text, 0, 0);
    EXPECT_FALSE(TextEditKey(text, kVkBack));
}

TEST_F(Editing, ThePointerSelects) {
    TextEditState text = MakeText("one two three");
    // A double click takes the word under the pointer, and the drag that follows goes on by whole
    // words. The later click with the third argument set extends to the exact character instead: 8
    // for the first line and 2 cells make 10.
    TextEditClick(text, {5 * kCell, 5}, false, true);
    EXPECT_EQ(TextEditRange(text, text.selection), "two");
    TextEditDrag(text, {kCell, 5});
    EXPECT_EQ(TextEditRange(text, text.selection), "one two");
    TextEditClick(text, {2 * kCell, kRow + 5}, true, false);
    EXPECT_EQ(TextEditRange(text, text.selection), "one two th");
}

TEST_F(Editing, TheClipboardHasBothLineEnds) {
    TextEditState text = TwoParagraphs();
    TextEditSelect(text, 0, kLongestText);
    // The two paragraphs differ in alignment, so this bit must not be told as uniform.
    EXPECT_EQ(TextEditGetInfo(text).uniform & kStyleAlignment, 0u);
    TextEditCopy(text);
    EXPECT_EQ(GetClipboardText(), "ab\r\ncd");
    // Only "b" is replaced; the pasted line end must come back as a single return.
    TextEditSelect(text, 1, 2);
    TextEditPaste(text);
    EXPECT_EQ(text.text, "aab\rcd\rcd");
}

TEST_F(Editing, EmbeddedValuesKeepTheirPlaceWhenEmpty) {
    TextEditState text = MakeText("a{{b");
    text.runs = {{0}, {1}, {2}, {3}};
    text.spans = {{1, 2, 2000, SpanKind::kEmbedded}, {2, 3, 2001, SpanKind::kEmbedded}};
    EmbedEvalAt(text, 2000, 123);
    EmbedEvalAt(text, 2001, std::string("xy"));
    // Reads as the runs "2a", "2123", "2xy" and "2b": both values have grown beyond their one
    // character without running into their neighbours.
    EXPECT_EQ(Styled(text), "2a21232xy2b");
    EmbedRefreshAll(text, 0, EmbedMode::kBlank);
    // Blank values take no width, so only "a" and "b" count. The second span can still be found
    // afterwards, and its "7" makes the third cell.
    EXPECT_EQ(MeasureTextWidth(text, {0, 4}), 2 * kCell);
    EmbedEvalAt(text, 2001, 7);
    EXPECT_EQ(MeasureTextWidth(text, {0, 4}), 3 * kCell);
}

TEST_F(Editing, PackedSizesAndDamage) {
    // Odd lengths are filled up to even ones: three characters take four bytes, 102 + 4 = 106.
    for (auto [characters, size] : {std::pair("", 102u), {"Hi", 104u}, {"Hey", 106u}}) {
        EXPECT_EQ(PackTextEdit(MakeText(characters)).size(), size);
    }
    Bytes record = PackTextEdit(MakeText("Hi"));
    EXPECT_EQ(TextRecordChunkStart(record), "Hi");
    // Each round spoils one byte of a fresh copy, so a refusal is owed to that byte alone.
    for (auto [at, value] : {std::pair(0, 9), {76, 0}, {38, 3}, {67, 255}}) {
        Bytes damaged = record;
        damaged[at] = static_cast<uint8_t>(value);
        EXPECT_FALSE(UnpackTextToState(damaged, kPieceSlot)) << at;
    }
}

TEST_F(Editing, StoredLinesCountOnlyFromThisPlatform) {
    TextEditState text = MakeText("abc");
    // No layout would give a plain line this left edge, so 55 shows that the stored lines were
    // used, and 0 that they were worked out anew.
    text.lines[0].left = 55;
    Bytes record = PackTextEdit(text);
    EXPECT_EQ(UnpackTextToState(record, kPieceSlot)->lines[0].left, 55);
    record[72] = 2;
    EXPECT_EQ(UnpackTextToState(record, kPieceSlot)->lines[0].left, 0);
}

TEST_F(Editing, AnInsertedRecordSplitsRunsAndSpans) {
    TextEditState text = MakeText("wxyz", kHotStyle);
    text.spans = {{0, 4, kHotStyle, SpanKind::kStyle}};
    text.selection = {2, 2};
    // The record holds only "b\rc", characters 1 to 4, with both of their styles. Three characters
    // go in at 2, so the caret ends at 5 and the hot span is left as {0, 2} and {5, 7}.
    ASSERT_TRUE(UnpackTextToEdit(PackTextEdit(TwoParagraphs(), {1, 4}), text));
    EXPECT_EQ(Styled(text), "9wx2b\r5c9yz");
    EXPECT_EQ(text.selection, (TextRange{5, 5}));
    EXPECT_EQ(TextEdHotTextSpanAt(text, 5), (TextRange{5, 7}));
    EXPECT_FALSE(TextEdHotTextSpanAt(text, 3));
}

TEST_F(Editing, PackedTextInTheOtherByteOrder) {
    TextEditState text = MakeText("ab");
    text.spans = {{0, 1, 0x01020304, SpanKind::kLinkOptions}, {0, 1, 0x01020304, SpanKind::kLinkTarget}};
    const Bytes record = PackTextEdit(text);
    Bytes turned = record;
    // Both swappers work on the same bytes, one after the other.
    ByteSwapper out(turned, SwapDirection::kToFile), in(turned, SwapDirection::kToNative);
    TextEdSwapRecord(out);
    EXPECT_EQ(turned[9], 4 * kRow);  // the bottom stands before the right edge
    // Both spans hold 0x01020304, yet their bytes come out differently: the kind of a span decides
    // how its value is turned.
    EXPECT_EQ(std::pair(turned[106], turned[116]), std::pair(uint8_t{4}, uint8_t{1}));
    turned[3] = 9;
    TextEdSwapRecord(in);
    turned[73] = record[73];  // the older form has no flags
    EXPECT_EQ(turned, record);
}

}  // namespace
