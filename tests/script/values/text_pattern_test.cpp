/*
 * Checks pattern matching, where TextFind gives the length of what matched or kNoMatch, and the
 * helpers that prepare a pattern first. Lengths count bytes in the current code page, so the tests
 * with other alphabets switch that page before they match.
 */
#include "player/script/values/text_pattern.h"

#include <gtest/gtest.h>

#include "tests/japanese_texts.h"

namespace player {
namespace {

TEST(TextPattern, Matches) {
    EXPECT_EQ(TextFind("cut", "c?t"), 3u);
    EXPECT_EQ(TextFind("cart", "c?t"), kNoMatch);
    EXPECT_EQ(TextFind("abcbc", "a*c"), 3u);
    // Without longest, a star stops at the first c, after 3 bytes; with it, at the last, after 5.
    EXPECT_EQ(TextFind("abcbc", "a*c", {.longest = true}), 5u);
    EXPECT_EQ(TextFind("abc", "a*"), 3u);
    EXPECT_EQ(TextFind("a*c", "a\\*c"), 3u);
    EXPECT_EQ(TextFind("abc", "a\\"), kNoMatch);
    EXPECT_EQ(TextFind("HELLO, you", "hello you", {.ignoreCase = true}), kNoMatch);
    EXPECT_EQ(TextFind("HELLO, you", "hello you", {.ignoreCase = true, .skipPunct = true}), 10u);
    // Trying each way to share 5000 letters among the stars would practically never end, so a
    // failing match must not do that.
    EXPECT_EQ(TextFind(std::string(5000, 'a'), "*a*a*a*a*a*b"), kNoMatch);
    EXPECT_EQ(TextFind(std::string(5000, 'a'), "*a*a*a*a*a*b", {.longest = true}), kNoMatch);
    EXPECT_EQ(PreparePattern("a\\|b -- note"), "a|b ");
}

TEST(TextPattern, ALetterMayHaveTwoOtherCases) {
    constexpr struct {
        int codePage;
        const char *text, *pattern;
        bool isSame;
    } kRows[] = {{1254, "ısparta", "Isparta", true}, {1254, "KIRMIZI", "kırmızı", true},
                 {1254, "izmir", "İzmir", true},     {1254, "ısı", "isi", false},
                 {1253, "ΦΩΣ", "φως", true},         {1253, "φως", "ΦΩΣ", true}};
    for (const auto& row : kRows) {
        platform::SetCodePage(row.codePage);
        const std::string text = platform::AnsiFromUtf8(row.text);
        const size_t length = TextFind(text, platform::AnsiFromUtf8(row.pattern), {.ignoreCase = true});
        EXPECT_EQ(length, row.isSame ? text.size() : kNoMatch) << row.text;
    }
    // The code page outlives the test, so it is set back for those that follow.
    platform::SetCodePage(1252);
}

TEST(TextPattern, SecondBytesAreNoSigns) {
    JapaneseTexts japanese;
    // In Japanese text 0x83 and 0x95 begin characters of two bytes. The bar at 1 and the backslash
    // at 3 are second bytes, so the bar at 4 is the first real one, and nothing escapes it.
    EXPECT_EQ(FindUnescaped("\x83|\x95\\|a", '|'), 4u);
    EXPECT_EQ(PreparePattern("\x95\\\\\x83\\-- note"), "\x95\\\x83\\");
}

}  // namespace
}  // namespace player
