// A lesson as a Japanese machine plays it: code page 932 by the user's settings, texts of characters of two bytes.
#include <gtest/gtest.h>

#include "tests/engine/played_piece.h"
#include "tests/japanese_texts.h"

namespace {

// In code page 932 the second byte of 能, ソ and 表 is the same as a backslash. Code that walks the
// path or a title byte by byte would cut it in the middle of a character.
constexpr const char* kLesson = R"(
piece "動物"
    resumes
    window = i16 0 0 400 300

style "default" font "ＭＳ 明朝" size 12
style "本文" like "default"
style "下線" like "本文" underline color red

display "表紙"
    text 10,10 170,100 style "本文"
        日本語の文章は<下線>どこでも<>折り返します。
    image 200,10 300,60 linked "C:\\能力\\ソ表.BMP"
calculation "数える"
    script
        Note("found " ^ FindText("文章") ^ PageFoundTitle(1))
interaction "問題"
    field = 20 150 220 172
    calculation "次へ" button
        area = 300 150 390 180
        script
            Note(" next " ^ Sessions ^ EntryText)
    map "猫|ねこ" text_entry
        calculation "正解"
            script
                Note(" right " ^ CharCount ^ SubStr(EntryText, 1, 1))
    calculation "" text_entry
        any_text
        script
            Note(" wrong")
)";

// The log comes back in the code page of the piece, while the literals here are UTF-8.
std::string Readable(const std::string& text) { return platform::Utf8FromAnsi(text); }

class JapaneseLesson : public testing::Test {
 protected:
    JapaneseLesson() : piece_(kLesson) {
        piece_.Write("c/WINDOWS/Q6W.INI", "[System]\r\nCodePage=932\r\n");
        // Two blue pixels side by side.
        std::string bitmap("BM\x3E\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\x02\0\0\0\x01\0\0\0\x01\0\x18\0", 30);
        // The pixels begin after 30 + 24 = 54 bytes. Blue is stored first in each three-byte
        // pixel, and the row of six bytes is padded to eight.
        bitmap += std::string(24, '\0') + "\xFF" + std::string(2, '\0') + "\xFF" + std::string(4, '\0');
        piece_.Write("c/能力/ソ表.BMP", bitmap);
    }
    JapaneseTexts japanese_;  // the piece is made in them
    PlayedPiece piece_;
};

// Counts go by characters, not bytes: ねこ is four bytes long but CharCount gives 2, and SubStr
// returns a whole ね. 時刻表 matches neither word and falls through to the response for any text.
TEST_F(JapaneseLesson, IsShownSearchedJudgedAndResumed) {
    EXPECT_EQ(
        Readable(piece_.Play("wait 300\nshot a.png\ntype ねこ\nkey Enter\nwait 200\ntype 時刻表\nkey Enter\n"
                             "wait 200\nclick 340,165\nwait 200\nshot end.png\n")),
        "found 1表紙\r\n right 2ね wrong next 1時刻表");
    ShotPicture shot = piece_.Shot("a.png");
    // The picture of two pixels is stretched over its whole frame, so every one of the 5000 points
    // must be blue.
    EXPECT_EQ(shot.Count(0x0000FF, {200, 10, 300, 60}), 100 * 50) << "the linked picture";
    EXPECT_GT(shot.Count(0x000000, {10, 30, 170, 50}), 100) << "a second line";
    // A straight line below the baseline, under the end of the first line.
    EXPECT_GT(shot.Count(0xFF0000, {120, 26, 170, 27}), 40);

    // Sessions has risen to 2 and the last entry is still there. "found" is missing because the
    // lesson goes on in the interaction instead of starting over.
    EXPECT_EQ(Readable(piece_.Play("wait 300\nshot a.png\nclick 340,165\nwait 200\n")), " next 2時刻表");
    // Compares across sessions: a.png has just been taken anew, while end.png is the last screen
    // of the first session.
    EXPECT_EQ(piece_.Shot("a.png"), piece_.Shot("end.png"));
}

TEST_F(JapaneseLesson, TakesATypedCharacterAsAKeyWhateverWasPressedBefore) {
    piece_.Add("PIECE.Q6R", R"(
piece "鍵"
interaction "I"
    calculation "表|Ａ|ｱ" keypress
        script
            Note("taken ")
)");
    // Ctrl+R comes before a character of two bytes, and Shift is held during the full-width one.
    // Neither may cling to the character and turn it into another key. ｱ is a single byte above
    // the ASCII range.
    EXPECT_EQ(
        piece_.Play(
            "wait 300\nkey CtrlR\ntype 表\nwait 100\nhold Shift\ntype Ａ\nlet Shift\ntype ｱ\nwait 100\n"),
        "taken taken taken ");
}

// Japanese puts no blanks between words, so the asterisk has to cover the rest of the sentence.
// 犬です。 does not begin with 猫 and satisfies the negated title; 猫です。 is refused there and goes on to
// the second response.
TEST_F(JapaneseLesson, AnAsteriskStandsForSeveralWords) {
    piece_.Add("PIECE.Q6R", R"(
piece "答え"
interaction "I"
    calculation "~猫*" text_entry
        script
            Note("no ")
    calculation "*。" text_entry
        script
            Note("yes ")
)");
    EXPECT_EQ(
        piece_.Play("wait 300\ntype 犬です。\nkey Enter\nwait 100\ntype 猫です。\nkey Enter\nwait 100\n"),
        "no yes ");
}

TEST_F(JapaneseLesson, AnUnknownCodePageIsToldAndLeftAlone) {
    // Replaces the settings written by the fixture, before the piece is played and reads them.
    piece_.Write("c/WINDOWS/Q6W.INI", "[System]\r\nCodePage=933\r\n[Debug]\r\nShowErrors=yes\r\n");
    piece_.Play("wait 300\n");
    EXPECT_NE(piece_.Read("c/WINDOWS/Q6W.LOG").find("There is no code page 933."), std::string::npos);
}

}  // namespace
