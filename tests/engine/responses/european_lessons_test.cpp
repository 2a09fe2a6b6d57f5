// Lessons as machines of Russia, Poland and Turkey play them, with their code page in the user's settings.
#include <gtest/gtest.h>

#include "platform/system/codepage.h"
#include "tests/engine/played_piece.h"

namespace {

// Plays one lesson in three languages, each with the code page that the player reads from its
// settings file. Lesson builds the piece from a Language, whose words turn up as title, menu,
// search text, answers and file name. The test then clicks and types through it, compares the log
// and the screen, and plays it again to see the saved run come back. The code page of the test
// process is shared, so it is set before each piece is made and put back at the end.
struct Language {
    int codePage;
    std::string text, title;
    std::string found;  // a word of the text in capitals
    // The answer is a pattern with alternatives and a wildcard; typed must match it without regard
    // to case, and capitals is what UpperCase makes of typed.
    std::string answer, typed, capitals;
    std::string picture, hostFile;  // the same file
};

std::string Lesson(const Language& language) {
    return "piece \"" + language.title + R"("
    resumes
    window = i16 0 0 400 300
    menu_bar
display ")" +
           language.title + R"("
    text 10,10 190,100 ")" +
           language.text + R"("
    word_index
    image 200,10 300,60 linked "C:\\)" +
           language.picture + R"("
calculation "C"
    script
        Note("found " ^ FindText(")" +
           language.found + R"(") ^ PageFoundTitle(1))
interaction ")" +
           language.title + R"("
    calculation ")" +
           language.title + R"(" menu
        perpetual
        branch = return
        script
            Note(" menu")
interaction "I"
    field = 20 150 220 172
    calculation ")" +
           language.title + R"(" button
        area = 300 150 390 180
        script
            Note(" next " ^ Sessions ^ EntryText)
    calculation ")" +
           language.answer + R"(" text_entry
        ignores_case
        script
            Note(" right " ^ UpperCase(EntryText))
)";
}

TEST(EuropeanLessons, AreShownSearchedJudgedAndResumed) {
    // Each row needs the case rules of its language. In Turkish the dotless "ısparta" becomes
    // "ISPARTA", and "izmir'e" must find "İzmir'e" with its dot. The picture paths differ from the
    // host files in case, and the Polish one also uses a short name. Their four backslashes reach
    // the piece as two, which stand for one.
    const Language languages[] = {{1251, "Ёж и кот живут у реки.", "Обложка", "РЕКИ", "ёжик|кот*", "Коты",
                                   "КОТЫ", "РИСУНКИ\\\\ЁЖ.BMP", "рисунки/ёж.bmp"},
                                  {1250, "Żółw i jeż śpią.", "Okładka", "ŚPIĄ", "jeż|żółw*", "Żółwie",
                                   "ŻÓŁWIE", "ŹRÓDŁA\\\\ŁĄKAWM~1.BMP", "źródła/Łąka w maju.bmp"},
                                  {1254, "Isparta İzmir'e uzak.", "Kapak", "izmir'e", "Isparta", "ısparta",
                                   "ISPARTA", "GÜL.BMP", "gül.bmp"}};
    for (const Language& language : languages) {
        platform::SetCodePage(language.codePage);  // the piece is made in it
        PlayedPiece piece(Lesson(language));
        piece.Write("c/WINDOWS/Q6W.INI",
                    "[System]\r\nCodePage=" + std::to_string(language.codePage) + "\r\n");
        // One blue pixel.
        std::string bitmap("BM\x3A\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\x01\0\0\0\x01\0\0\0\x01\0\x18\0", 30);
        // The first 30 bytes and 24 zeros make the 54 bytes of head that a bitmap of this kind
        // has. The pixel follows as blue, green, red and one byte of padding, 58 in all.
        piece.Write("c/" + language.hostFile, bitmap + std::string(24, '\0') + "\xFF" + std::string(3, '\0'));

        const std::string answer = "click 40,160\ntype " + language.typed + "\nkey Enter\nwait 200\n";
        // The log comes in the code page of the player and is turned into UTF-8 before it is
        // compared. The clicks at 60,-10 and 70,10 open the menu and take its entry; the negative
        // height lies above the window's contents.
        EXPECT_EQ(
            platform::Utf8FromAnsi(
                piece.Play("wait 300\nshot a.png\nclick 60,-10\nwait 50\nclick 70,10\nwait 50\n" + answer +
                           "click 340,165\nwait 200\nshot end.png\n")),
            "found 1" + language.title + "\r\n menu right " + language.capitals + " next 1" + language.typed);
        EXPECT_EQ(piece.Shot("a.png").Count(0x0000FF, {200, 10, 300, 60}), 100 * 50) << "the linked picture";
        // The button logs a session number of 2 together with the entry typed in the first
        // session.
        EXPECT_EQ(platform::Utf8FromAnsi(piece.Play("wait 300\nshot a.png\nclick 340,165\nwait 200\n")),
                  " next 2" + language.typed);
        EXPECT_EQ(piece.Shot("a.png"), piece.Shot("end.png"));
    }
    // Later tests in this process expect the Western code page.
    platform::SetCodePage(1252);
}

}  // namespace
