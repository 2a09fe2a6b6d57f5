/*
 * These tests convert text between UTF-8 and the 8-bit or double-byte code page in force, and
 * check letter case, sorting and stepping through characters under different pages. The page is a
 * setting of the whole process: SetCodePage changes what the conversions and comparisons after it
 * mean. Tests that leave page 1252 therefore return to it at their end, because others expect its
 * bytes without setting it.
 */
#include "platform/system/codepage.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <utility>
#include <vector>

#include "platform/system/clock.h"
#include "platform/system/desktop_formats.h"

using namespace platform;

TEST(CodePage, EveryByteSurvivesTheWayToUtf8AndBack) {
    std::string all;
    // The counter is an int, since a byte would wrap at 255 and never end the loop.
    for (int c = 0; c < 256; ++c) all.push_back(static_cast<char>(c));
    EXPECT_EQ(AnsiFromUtf8(Utf8FromAnsi(all)), all);
    // These are the euro sign and the dash from the range 0x80 to 0x9F, where page 1252 differs
    // from Latin-1, with an ordinary umlaut between them.
    EXPECT_EQ(Utf8FromAnsi("\x80 \xE4\x96"), "\u20AC \u00E4\u2013");
}

TEST(CodePage, WhatTheCodePageLacksOrIsNoUtf8BecomesAQuestionMark) {
    struct Case {
        std::string utf8;
        std::string ansi;
    };
    // A character outside the page gives one mark, even one that needs two units in UTF-16. A
    // sequence cut short gives a mark for each of its bytes, but a complete one that is too long
    // gives a single mark.
    for (const Case& c : std::vector<Case>{{"a\u4E2Db", "a?b"},
                                           {"\U0001F600!", "?!"},
                                           {"\xC3", "?"},
                                           {"\xE2\x82", "??"},
                                           {"\xFFx", "?x"},
                                           {"\xC0\xAF", "?"},         // '/' written too long
                                           {"\xE0\x80\x80", "?"}}) {  // and an end of text
        EXPECT_EQ(AnsiFromUtf8(c.utf8), c.ansi);
    }
}

TEST(CodePage, LetterCase) {
    // Adding or taking 0x20 is not enough here: 0xFF and 0x9C have their capitals elsewhere, at
    // 0x9F and 0x8C. The division sign 0xF7 and the sharp s 0xDF stay as they are.
    EXPECT_EQ(AnsiUpper(std::string_view("caf\xE9 \xFF\x9C\xF7\xDF")), "CAF\xC9 \x9F\x8C\xF7\xDF");
    // The multiplication sign 0xD7 lies among the capitals but is no letter, so it must not become
    // 0xF7.
    EXPECT_EQ(AnsiLower(std::string_view("\xC0\xD7\xDE\x8A")), "\xE0\xD7\xFE\x9A");
    // A letter need not have a capital in the page to count as one.
    EXPECT_TRUE(IsAnsiAlpha(0xDF));
    EXPECT_FALSE(IsAnsiAlpha(0xF7));
    EXPECT_FALSE(IsAnsiAlpha('['));
}

TEST(CodePage, WordOrder) {
    // Each comes before the next.
    std::vector<std::string> words = {"",
                                      "-",
                                      "10",
                                      "a",
                                      "A",
                                      "\xE4",
                                      "ab",
                                      "\xE4"
                                      "c",
                                      "cote",
                                      "Cote",
                                      "cot\xE9",
                                      "c\xF4te",
                                      "coter",
                                      "zoo"};
    // Comparing each word with each, itself included, also proves that swapping the arguments
    // turns the sign. Letters decide first, then accents, then case: "cot\xE9" comes after "Cote",
    // yet both precede "coter".
    for (size_t i = 0; i < words.size(); ++i) {
        for (size_t j = 0; j < words.size(); ++j) {
            int order = CompareAnsi(words[i], words[j]);
            EXPECT_EQ(order < 0, i < j) << words[i] << " and " << words[j];
            EXPECT_EQ(order == 0, i == j) << words[i] << " and " << words[j];
        }
    }
    EXPECT_EQ(CompareAnsiNoCase("\xC9t\xE9", "\xE9T\xC9"), 0);
    // Ignoring case does not ignore accents.
    EXPECT_NE(CompareAnsiNoCase("ete", "\xE9t\xE9"), 0);
}

TEST(CodePage, TheNumberGivesCharactersCaseAndOrder) {
    // utf8 and bytes are one text in both forms, and capitals is its upper case in the page's
    // bytes. inOrder is kept in UTF-8 and converted once the page is set.
    struct Case {
        int number;
        uint8_t charSet;
        std::string utf8, bytes, capitals;
        std::vector<std::string> inOrder;
    };
    for (const Case& c : std::vector<Case>{
             {1250, 238, "żółw", "\xBF\xF3\xB3w", "\xAF\xD3\xA3W", {"čz", "ća", "lz", "Ła", "zz", "ża"}},
             {1251, 204, "ёж№", "\xB8\xE6\xB9", "\xA8\xC6\xB9", {"z", "е", "ё", "ж"}},
             {1253, 161, "άς", "\xDC\xF2", "\xA2\xD3", {"α", "ά", "β", "ςt"}},
             {1254, 162, "ış", "\xFD\xFE", "I\xDE", {"gz", "ğa", "hz", "ız", "i", "I", "İ", "j", "uz", "üa"}},
             {1257, 186, "šū", "\xF0\xFB", "\xD0\xDB", {"S", "sz", "š", "šu", "t"}}}) {
        ASSERT_TRUE(SetCodePage(c.number));
        EXPECT_EQ(SystemCharSet(), c.charSet);
        EXPECT_EQ(AnsiFromUtf8(c.utf8), c.bytes);
        EXPECT_EQ(Utf8FromAnsi(c.bytes), c.utf8);
        EXPECT_EQ(AnsiUpper(std::string_view(c.bytes)), c.capitals) << c.number;
        EXPECT_TRUE(IsAnsiAlpha(static_cast<uint8_t>(c.bytes[0])));
        for (size_t i = 1; i < c.inOrder.size(); ++i)
            EXPECT_LT(CompareAnsi(AnsiFromUtf8(c.inOrder[i - 1]), AnsiFromUtf8(c.inOrder[i])), 0)
                << c.inOrder[i];
        // Bytes the page leaves undefined must survive as well, so the upper half is tried without
        // gaps.
        for (int byte = 0x80; byte < 0x100; ++byte) {
            const std::string text(1, static_cast<char>(byte));
            EXPECT_EQ(AnsiFromUtf8(Utf8FromAnsi(text)), text) << c.number << ' ' << byte;
        }
    }
    SetCodePage(1250);
    // The page has these letters with a cedilla, not with the comma below, and the nearest form is
    // better than a question mark.
    EXPECT_EQ(AnsiFromUtf8("\u0219\u021A"), "\xBA\xDE") << "Romanian as it is typed today";
    SetCodePage(1252);
    EXPECT_EQ(AnsiFromUtf8("\u1E9E"), "\xDF") << "German with Caps Lock";
}

TEST(CodePage, FollowsTheLanguageOfTheDesktop) {
    // The encoding behind the dot does not matter, but the country can: Chinese gives 950 for
    // Taiwan and nothing for China. "csb" must not be taken for "cs", so the language is compared
    // whole. An empty result names no page.
    constexpr std::pair<const char*, const char*> kDesktops[] = {
        {"ru_RU.UTF-8", "1251"}, {"cs_CZ", "1250"}, {"sr", "1251"}, {"zh_TW.UTF-8", "950"},
        {"zh_CN.UTF-8", ""},     {"de_DE", ""},     {"csb_PL", ""}, {"C", ""}};
    for (auto [language, codePage] : kDesktops) {
        // LC_ALL outranks the other locale variables, so the machine's own settings do not disturb
        // the cases.
        setenv("LC_ALL", language, 1);
        EXPECT_EQ(DesktopCodePage(), codePage) << language;
    }
    // Russian would give 1251, so an empty answer in the child process can only come from the
    // rehearsal.
    setenv("LC_ALL", "ru_RU", 1);
    // A rehearsal has no desktop. In a process of its own, since nothing stops its clock.
    EXPECT_EXIT((StartRehearsalClock(0), std::exit(DesktopCodePage().empty() ? 0 : 1)),
                testing::ExitedWithCode(0), "");
    unsetenv("LC_ALL");
}

class WideCharacters : public testing::Test {
 protected:
    // The fixture is built and destroyed around each test, so 1252 returns even when an ASSERT
    // leaves the body early.
    WideCharacters() { SetCodePage(932); }
    ~WideCharacters() override { SetCodePage(1252); }
};

TEST_F(WideCharacters, AnyBytesSurviveTheWayToUtf8AndBack) {
    for (int codePage : {932, 949, 950}) {
        ASSERT_TRUE(SetCodePage(codePage));
        for (int first = 1; first < 256; ++first) {
            for (int second = 0x20; second < 256; second += 3) {
                // The x behind the pair shows whether a lead byte has swallowed a character that
                // is not its own.
                const std::string text = {static_cast<char>(first), static_cast<char>(second), 'x'};
                const std::string utf8 = Utf8FromAnsi(text);
                // Some signs are there twice; either number will do.
                ASSERT_EQ(Utf8FromAnsi(AnsiFromUtf8(utf8)), utf8)
                    << codePage << ' ' << first << ' ' << second;
            }
        }
    }
    // A refused number leaves the page as it was, here the last one of the loop.
    EXPECT_FALSE(SetCodePage(933));
    EXPECT_EQ(CodePage(), 950);
}

TEST_F(WideCharacters, HalfACharacterIsNoCharacter) {
    // The bytes are 83 5C, 61, 5C, 95 5C: four characters in six bytes, and only the backslash at
    // 3 stands for itself.
    const std::string text = "\x83\\a\\\x95\\";  // the first and the last backslash are halves
    EXPECT_EQ(AnsiFromUtf8("\u30BDa\\\u8868"), text);
    EXPECT_EQ(AnsiFind(text, "\\"), 3u);
    EXPECT_EQ(AnsiFind(text, "\\", 4), std::string::npos);
    EXPECT_EQ(AnsiFindLast(text, "\\"), 3u);
    EXPECT_FALSE(AnsiEndsWith(text, "\\"));
    EXPECT_TRUE(AnsiEndsWith(text + '\\', "\\"));
    // 0x61 is the second half of a character here, though alone it would be an a.
    EXPECT_EQ(AnsiUpper(std::string_view("\x83\x61 b")), "\x83\x61 B");
    // Five bytes would cut the last character in two, so the text is shortened to four.
    EXPECT_EQ(AnsiFit(text, 5), 4u);
    EXPECT_LT(CompareAnsi("z", "\xB1"), 0);
    EXPECT_LT(CompareAnsi("\xB1", "\x83\x41"), 0);

    // Walking back meets the same characters as walking forwards, also behind a lead byte that was left alone.
    const std::string damaged = "a\x83\x83\x83\x83\\\x95 \x83\x95\x95";
    size_t before = 0;
    // The steps are 1, 2, 2, 1, 1, 1, 2, 1. The 0x95 at 6 stays alone because a space cannot be a
    // second half. Whether the backslash at 5 is a character depends on the run of four 0x83
    // before it, so looking one byte back is not enough.
    for (size_t at = 0; at < damaged.size(); at += AnsiCharLength(damaged, at)) {
        EXPECT_EQ(AnsiPrevious(damaged, at), before) << at;
        before = at;
    }
    // A lead byte at the end counts as one byte, so a walk cannot step past the text.
    EXPECT_EQ(AnsiCharLength(damaged, damaged.size() - 1), 1u);
}
