/*
 * Fixes the behaviour of the text formatter, the bounded string helpers, the double-byte handling
 * and the character map between Mac and Windows. Sizes passed to the bounded functions include
 * room for a terminating zero, so a size of 5 leaves four bytes of text. Plain integer directives
 * work on 16 bits unless marked long. The double-byte tests share a fixture, while the formatter's
 * value writer is global and has to be taken out again after use.
 */
#include <gtest/gtest.h>

#include "player/core/char_map.h"
#include "player/core/format.h"
#include "player/core/str.h"
#include "player/core/str_width.h"
#include "tests/japanese_texts.h"

namespace player {
namespace {

TEST(FormatString, Directives) {
    // Width counts the digits without the sign, and the sign goes in front of the padding, even
    // when that is spaces.
    EXPECT_EQ(FormatString("%04d|%4d", -42, -42), "-0042|-  42");
    EXPECT_EQ(FormatString("%#x %x %04X", 255, -1, 10), "0xFF FFFF 000A");
    // Kilobytes round up, so 1025 bytes make 2.
    EXPECT_EQ(FormatString("%k %#k", 1025, 0), "2 0K");
    EXPECT_EQ(FormatString("%u %d %lu", 0xFFFF, 0xFFFF, 0xFFFFFFFF), "65535 -1 4294967295");
    // Without the l the value is cut to 16 bits: 70000 - 65536 = 4464.
    EXPECT_EQ(FormatString("%d %ld", 70000, 70000), "4464 70000");
    // An unknown directive is copied as it stands and takes no argument, so the 1 is still there
    // for %d.
    EXPECT_EQ(FormatString("%q%d%", 1), "%q1%");
    EXPECT_EQ(FormatString("%s %s", nullptr, "x"), "<null> x");
    EXPECT_EQ(FormatString("%5s%%%c %Fs %p", "a", 'b', "far", 0x12AB0034), "a%b far 12AB:0034");
    // A leading %$ prints nothing and announces numbered arguments, which may then be used in any
    // order.
    EXPECT_EQ(FormatString("%$%2$ld %1$s %3$03d", "a", 70000, 5), "70000 a 005");
    EXPECT_EQ(FormatString("%$%m %1$s", "a"), "%m a");
    EXPECT_EQ(FormatString("%s %d"), "<null> 0");  // arguments that are not there
}

TEST(FormatString, StaysWithinItsSize) {
    // The explicit size_t selects the form with a size limit; a size of 1 has room for the
    // terminator alone.
    EXPECT_EQ(FormatString(size_t{1}, "abc"), "");
    EXPECT_EQ(FormatString(size_t{5}, "%s", "abcdefgh"), "abcd");
    // A huge width must end at the limit, here three spaces, before the digit is reached.
    EXPECT_EQ(FormatString(size_t{4}, "%999999999d", 1), "   ");
}

TEST(FormatString, PluginValues) {
    int value = 5;
    // The writer calls FormatString while an outer call is still running, so the formatter must
    // not keep its progress in shared state.
    SetFormatValueWriter([](const void* given, size_t room) {
        std::string text = FormatString("<%d>", *static_cast<const int*>(given));  // may format in turn
        return text.substr(0, room);
    });
    const void* pointer = &value;
    const void* none = nullptr;
    // The null pointer is answered with <null> by the formatter itself, since the writer would
    // dereference it.
    EXPECT_EQ(FormatString("a%vb%v", pointer, none), "a<5>b<null>");
    // The writer is global, so leaving it set would affect later tests.
    SetFormatValueWriter(nullptr);
}

TEST(Str, Numbers) {
    EXPECT_EQ(StrScanNumber("  -12x"), -12);
    EXPECT_EQ(StrScanNumber("70000"), 4464);
    // One sign is accepted; a second one ends the number before any digit.
    EXPECT_EQ(StrScanNumber("+-3"), 0);
    EXPECT_EQ(StrScanNumber(""), 0);
    EXPECT_EQ(StrNormalizeNumber("$ 1,234.5 -"), "1234.5-");
    EXPECT_EQ(StrNormalizeNumber("123456", 4), "123");
}

TEST(Str, Sizes) {
    EXPECT_EQ(StrFitLength("abc", 2), 1u);
    EXPECT_EQ(StrFitLength("abc", 4), 3u);
    EXPECT_EQ(StrCopyBounded("abc", 3), "ab");
    EXPECT_EQ(StrCopyBounded("abc", 0), "");
    std::string text = "abc";
    StrAppendBounded(text, "defg", 6);
    EXPECT_EQ(text, "abcde");
    // The text is already longer than this limit allows, and is left alone instead of being
    // shortened.
    StrAppendBounded(text, "x", 2);
    EXPECT_EQ(text, "abcde");
}

TEST(Str, Rewriting) {
    EXPECT_EQ(StrQuote("a\"b\\"), "\"a\\\"b\\\\\"");
    // The quoted ab takes four characters and the terminator a fifth. The escaped quote would need
    // two more, seven in all, so the closing quote follows right away.
    EXPECT_EQ(StrQuote("ab\"c", 6), "\"ab\"");  // an escaped quote does not fit any more
    EXPECT_EQ(StrEscape("a\tb\"\r"), "a\\tb\\\"\\r");
    EXPECT_EQ(StrReplaceChar("a.b.c", '.', '-'), "a-b-c");
    // Replacing with a zero byte ends the string at the first match.
    EXPECT_EQ(StrReplaceChar("a.b.c", '.', 0), "a");
    EXPECT_EQ(StrCrLfToCr("a\r\nb\nc"), "a\rb\nc");
    EXPECT_EQ(StrCrLfToCr("a\r\nb\nc", true), "a\rb\rc");
    EXPECT_EQ(StrCrToCrLf("a\rb\r\nc\r"), "a\r\nb\r\nc\r\n");
    // Five characters fit, so the last line end loses its second half.
    EXPECT_EQ(StrCrToCrLf("\r\r\r", 6), "\r\n\r\n\r");
    std::string_view rest = ",a, b";
    // Each call advances rest. Leading and repeated separators are skipped, so an empty token
    // means that the text is used up.
    EXPECT_EQ(StrToken(rest, ", "), "a");
    EXPECT_EQ(StrToken(rest, ", "), "b");
    EXPECT_EQ(StrToken(rest, ", "), "");
}

TEST(Str, Comparing) {
    EXPECT_LT(StrCompareNoCaseAscii("abc", "ABD"), 0);
    EXPECT_EQ(StrCompareNoCase("caf\xE9", "CAF\xC9"), 0);
    // Comparison stops at a zero byte, even inside a view whose length goes further.
    EXPECT_EQ(StrCompareNoCase("", std::string_view("\0\xE9", 2)), 0);
    EXPECT_NE(StrCompareNoCaseAscii("caf\xE9", "CAF\xC9"), 0);
    EXPECT_GT(StrCompareLocale("b", "B"), 0);      // bytes
    // As bytes 0xE9 would sort after f; as words the accented e comes before it.
    EXPECT_LT(StrCompareLocale("\xE9", "f"), 0);   // words
    // Bytes compare as signed values, so 0x80 is -128 and less than 1.
    EXPECT_LT(StrNCompare("\x80", "\x01", 1), 0);  // signed
    EXPECT_EQ(StrNCompare("abc", "abd", 2), 0);
    EXPECT_GT(StrNCompare("abc", "ab", 9), 0);
}

class DoubleByte : public testing::Test {
 protected:
    // Lives as long as one test, since gtest builds a new fixture for each.
    JapaneseTexts japanese_;
};

TEST_F(DoubleByte, CharactersAreNeverCut) {
    // The literal is split because the e would otherwise be read as another hex digit of the
    // escape before it.
    const std::string_view text =
        "abcd\x82\xA0"
        "e";  // the sixth byte is a trail byte
    // Five bytes would fit, but the fifth is a lead byte whose other half would be lost, so the
    // copy ends after four.
    EXPECT_EQ(StrCopyBounded(text, 6), "abcd");
    EXPECT_EQ(StrCopyBounded(text, 7), "abcd\x82\xA0");
    EXPECT_EQ(StrLenChars(text), 6u);
    EXPECT_EQ(StrCharsToBytes(text, 5), 6u);
    EXPECT_EQ(StrBytesToChars(text, 5), 4u);
    EXPECT_EQ(StrPrevChar(text, 6), 4u);
    // The trail byte 0x5C has the same value as a backslash, so a bytewise search would stop at 1,
    // in the middle of a character.
    EXPECT_EQ(StrFindChar("\x83\x5C\\", '\\'), 2u);  // the first one is half of a character
    EXPECT_EQ(StrFindLastChar("a\\\x83\x5C", '\\'), 1u);
    EXPECT_EQ(StrQuote("\x83\x5C"), "\"\x83\x5C\"");
    EXPECT_EQ(StrLenChars("a\x82"), 2u);  // a lead byte that was cut off from its other half
}

TEST_F(DoubleByte, Widths) {
    // The lead byte is in the low half of the result: 0x6082 is the bytes 82 60.
    EXPECT_EQ(FullWidthOfChar("a", kWidthLetters), 0x6082);
    EXPECT_EQ(HalfWidthOfChar("\x82\x81", kWidthLetters), 'a');
    EXPECT_EQ(StrCopyFullWidth("1?\xB1", 15), "\x82\x50\x81\x48\x83\x41");
    EXPECT_EQ(StrCopyHalfWidth("\x82\x50\x81\x48\x83\x41", 15), "1?\xB1");
    // Two wide characters and the terminator take five bytes; a third would need seven.
    EXPECT_EQ(StrCopyFullWidth("123", 15, 6), "\x82\x50\x82\x51");
    EXPECT_EQ(StrScanNumber("\x81\x40-\x82\x50\x82\x51"), -12);
    EXPECT_EQ(GetCharClass("\x88\x9F"), kCharKanji);
    EXPECT_EQ(GetCharClass("\x82\x4F"), kCharWideDigit);
    // A lead byte without its trail byte cannot be classified as a pair and counts as a plain high
    // byte.
    EXPECT_EQ(GetCharClass("\x88"), kCharHigh);
    EXPECT_EQ(GetCharClass("7"), kCharDigit);
}

TEST(CharMap, TablesOfAPiece) {
    // The filler x would show up in the text if bytes below 0x80 went through the table, yet c, a
    // and f come out unchanged.
    Bytes toWin(256, 'x');
    toWin[0x8E] = 0xE9;
    CharMap map;
    map.Load(std::nullopt, toWin, Bytes(255, 'y'));  // the second has the wrong size
    EXPECT_TRUE(map.MapsTitles() && map.MapsScriptText() && map.MapsStringValues() && map.MapsIndexText());
    std::string text = "caf\x8E";
    map.MapCharactersInPlace(text, kPlatformMac, kPlatformWin);
    EXPECT_EQ(text, "caf\xE9");
    // The table for this direction had 255 entries and was not taken, so nothing changes, just as
    // when both platforms are the same.
    map.MapCharactersInPlace(text, kPlatformWin, kPlatformMac);
    map.MapCharactersInPlace(text, kPlatformMac, kPlatformMac);
    EXPECT_EQ(text, "caf\xE9");
    map.SetPair(kPlatformWin, kPlatformMac, 0xE9, 0x8E);
    map.SetPair(kPlatformWin, kPlatformMac, 'c', 'k');  // plain characters stay
    map.MapCharactersInPlace(text, kPlatformWin, kPlatformMac);
    EXPECT_EQ(text, "caf\x8E");

    GrowBuf store;
    uint32_t first = store.AppendString(text), second = store.AppendString(text);
    // Both strings have the same content, so the two reads below show that the block at the given
    // offset is changed and no other.
    map.MapTextBlock(store, second, kPlatformMac, kPlatformWin);
    EXPECT_EQ(store.ReadString(first), "caf\x8E");
    EXPECT_EQ(store.ReadString(second), "caf\xE9");

    map.Load(0x2F, {}, {});
    EXPECT_TRUE(map.MapsTitles() && map.MapsScriptText() && !map.MapsStringValues());
    // Loading again without tables has dropped the earlier ones: 0x8E no longer becomes 0xE9.
    map.MapCharactersInPlace(text, kPlatformMac, kPlatformWin);
    EXPECT_EQ(text, "caf\x8E");
    EXPECT_TRUE(HasHighCharacters(text));
    EXPECT_FALSE(HasHighCharacters("cafe"));
}

}  // namespace
}  // namespace player
