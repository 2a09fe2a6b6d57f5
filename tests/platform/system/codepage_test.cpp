#include "platform/system/codepage.h"

#include <gtest/gtest.h>

#include <vector>

using namespace platform;

TEST(CodePage, EveryByteSurvivesTheWayToUtf8AndBack) {
    std::string all;
    for (int c = 0; c < 256; ++c) all.push_back(static_cast<char>(c));
    EXPECT_EQ(AnsiFromUtf8(Utf8FromAnsi(all)), all);
    EXPECT_EQ(Utf8FromAnsi("\x80 \xE4\x96"), "\u20AC \u00E4\u2013");
}

TEST(CodePage, WhatTheCodePageLacksOrIsNoUtf8BecomesAQuestionMark) {
    struct Case {
        std::string utf8;
        std::string ansi;
    };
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
    EXPECT_EQ(AnsiUpper(std::string_view("caf\xE9 \xFF\x9C\xF7\xDF")), "CAF\xC9 \x9F\x8C\xF7\xDF");
    EXPECT_EQ(AnsiLower(std::string_view("\xC0\xD7\xDE\x8A")), "\xE0\xD7\xFE\x9A");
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
    for (size_t i = 0; i < words.size(); ++i) {
        for (size_t j = 0; j < words.size(); ++j) {
            int order = CompareAnsi(words[i], words[j]);
            EXPECT_EQ(order < 0, i < j) << words[i] << " and " << words[j];
            EXPECT_EQ(order == 0, i == j) << words[i] << " and " << words[j];
        }
    }
    EXPECT_EQ(CompareAnsiNoCase("\xC9t\xE9", "\xE9T\xC9"), 0);
    EXPECT_NE(CompareAnsiNoCase("ete", "\xE9t\xE9"), 0);
}
