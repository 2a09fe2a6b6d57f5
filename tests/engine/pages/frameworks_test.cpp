// Frameworks, links and the page history in the real program. The usual ways among pages are in tests/cases/input.
#include "tests/engine/played_piece.h"

namespace {

// An icon that notes an expression, indented by so many levels.
std::string Noting(int level, const std::string& title, const std::string& expression) {
    // Four spaces make one level, and the level decides which icon this one belongs to. When the
    // walk passes it, the value and a semicolon are added to the log that Play returns.
    std::string in(static_cast<size_t>(level) * 4, ' ');
    return in + "calculation \"" + title + "\"\n" + in + "    script\n" + in + "        Note(" + expression +
           " ^ \";\")\n";
}

// The rest of a response that a key takes from any page.
std::string TakenBy(char key) {
    // It begins in the middle of a line, since the caller has just written the response's title.
    // The indentation is fixed, so it fits responses whose own line is indented by twelve spaces.
    return std::string(
               " button\n                perpetual\n                branch = return\n                keys = "
               "text \"") +
           key + "\"\n";
}

// A framework of these pages, each of which notes its title, with keys in its entry pane.
std::string Book(const std::string& settings, int pages) {
    std::string text =
        "piece \"Book\"\n" + settings + "framework \"Book\"\n    list entry\n        interaction \"Keys\"\n";
    for (std::string link : {"next", "back", "exit_framework", "recent_pages"}) {
        // The first letter of the link becomes its key: n, b, e and r. A further link needs
        // another letter, and h is taken by the history below.
        text += "            navigate \"" + link + "\"" + TakenBy(link[0]) +
                "                destination = " + link + "\n";
    }
    // The limits lie far outside the list on both sides, so the line count is the length of the
    // whole history. The second number is the title of the hundredth entry, counted back from the
    // current page.
    text += "            calculation \"History\"" + TakenBy('h') +
            "                script\n                    Note(\"[\" ^ LineCount(PageHistoryTitle(-5, "
            "2147483647)) ^ \" \" ^ "
            "IconTitle(PageHistoryID(100)) ^ \"]\")\n";
    // The exit pane notes the page that was left, so a log shows both that the framework was left
    // and from where.
    text += "    list exit\n" + Noting(2, "Exit", "\"from \" ^ IconTitle(NavFrom)");
    for (int page = 1; page <= pages; ++page) text += Noting(1, "p" + std::to_string(page), "CurrentPageNum");
    return text + Noting(0, "After", "\"after\"") + "wait \"End\"\n    ends_by_key\n";
}

std::string Keys(std::string_view keys) {
    // The pauses before and after each key let the piece settle, so that a key meets the page its
    // predecessor led to.
    std::string steps = "wait 100\n";
    for (char key : keys) steps += std::string("type ") + key + "\nwait 100\n";
    return steps;
}

TEST(Frameworks, GoOnWithPageAndHistoryInTheNextSession) {
    PlayedPiece piece(Book("    resumes\n", 4));
    // Going back moves along the history without shortening it: 1, 2, 3, 4 is still there when
    // page 3 is shown again.
    EXPECT_EQ(piece.Play(Keys("nnnb")), "1;2;3;4;3;");
    // The steps go to 2 and 1, and two more find nothing. Then n adds page 2 after the 4, which is
    // why the next step back shows 4 and the exit pane names p4.
    EXPECT_EQ(piece.Play(Keys("bbbbnbe")), "2;1;2;4;from p4;after;");
}

TEST(Frameworks, LetTheLearnerStepBackOutOfAChapter) {
    // A single page, so that n leads from it into the chapter that is inserted behind it.
    std::string book = Book("    resumes\n", 1);
    const std::string chapter = "    framework \"Chapter\"\n" + Noting(2, "c1", "\"c1\"") +
                                "        map \"Part\"\n            framework \"Section\"\n" +
                                Noting(4, "s1", "\"s1\"") + Noting(4, "s2", "\"s2\"");
    const std::string onwards =
        "            navigate \"m\"" + TakenBy('m') + "                target = icon \"Part\"\n";
    // In front of the exit pane is the end of the entry pane's interaction, so this becomes one
    // more response there. Both insertions search afresh because the first one shifts the text.
    book.insert(book.find("    list exit"), onwards);
    PlayedPiece piece(book.insert(book.find("calculation \"After"), chapter));
    EXPECT_EQ(piece.Play(Keys("nmb")), "1;c1;s1;c1;");
    // The next session starts on c1. One step back leads out of the chapter to page 1, and the
    // other two have nowhere to go.
    EXPECT_EQ(piece.Play(Keys("bbb")), "1;");
}

TEST(Frameworks, StepBackPastTheGlossaryAsIfItHadNeverBeenOpened) {
    std::string book = Book("", 3);
    const std::string glossary = "framework \"Glossary\"\n    list entry\n        interaction \"Card\"\n" +
                                 std::string("            navigate \"more\"") + TakenBy('m') +
                                 "                destination = next\n            navigate \"close\"" +
                                 TakenBy('c') + "                destination = exit_framework\n" +
                                 Noting(1, "g1", "\"g1\"") + Noting(1, "g2", "\"g2\"");
    // The link calls the glossary, so closing it returns to the page it was opened from instead of
    // moving on.
    book.insert(book.find("    list exit"),
                "            navigate \"look up\"" + TakenBy('l') +
                    "                calls\n                target = icon \"g1\"\n");
    PlayedPiece piece(book + glossary);
    // The second visit is stepped through backwards: g2 to g1, then silently back to page 3, which
    // is not noted again. The last b shows 2 and passes over the first visit to the glossary.
    EXPECT_EQ(piece.Play(Keys("nlmcnlmbbb")), "1;2;g1;g2;3;g1;g2;g1;2;");
    // Here the glossary is opened after a step back from 3 to 2. When it is closed, b still leads
    // to 1, so the place in the history has survived the call.
    EXPECT_EQ(piece.Play(Keys("nnblblmcbn")), "1;2;3;2;g1;g1;g2;1;2;");
}

TEST(Frameworks, StepBackWithinTheCallThatShowsThemAlsoInTheNextSession) {
    std::string book = Book("    resumes\n", 2);
    book.insert(
        book.find("    list exit"),
        "            navigate \"look up\"" + TakenBy('l') +
            "                calls\n                target = icon \"Chapter\"\n" +
            "            navigate \"more help\"" + TakenBy('m') +
            "                target = icon \"h2\"\n            calculation \"forget\"" + TakenBy('f') +
            "                script\n                    PurgePageHistory()\n            map \"Help\"" +
            TakenBy('q') + "                framework \"Topics\"\n" + Noting(5, "h1", "\"h1\"") +
            Noting(5, "h2", "\"h2\""));
    const std::string glossary = "framework \"Glossary\"\n    framework \"Chapter\"\n";
    PlayedPiece piece(book + glossary + Noting(2, "c1", "\"c1\""));
    // The history is purged before q opens the help, so b finds no earlier page and adds nothing
    // to the log.
    EXPECT_EQ(piece.Play(Keys("fqb")), "1;h1;") << "nothing was before it";
    EXPECT_EQ(piece.Play(Keys("nlqmb")), "2;c1;h1;h2;h1;");
    // The first b goes from h1 to c1, and the second returns from the call to page 2 without a
    // note. That it was page 2 shows in the n, which wraps round to 1.
    EXPECT_EQ(piece.Play(Keys("bbn")), "c1;1;") << "the second step returns";
}

TEST(Frameworks, EraseThePageThatWasLeftAlsoInTheNextSession) {
    std::string book = Book("    resumes\n", 0);
    book.insert(book.find("    list exit"),
                "        display \"Head\"\n            rectangle 0,0 20,20 fill red\n");
    for (int left : {20, 40, 60}) {
        // The pages are squares side by side at 20, 40 and 60, next to the head at 0, so a page
        // that was not erased would show beside the current one.
        book.insert(book.find("calculation \"After"), "    display \"\"\n        rectangle " +
                                                          std::to_string(left) + ",0 " +
                                                          std::to_string(left + 20) + ",20 fill red\n");
    }
    PlayedPiece piece(book);
    auto shown = [&](std::string_view keys) {
        piece.Play(Keys(keys) + "shot page.png\n");
        std::string marks;
        // The middles of the four squares are sampled. The first belongs to the entry pane and
        // stays red; after it, one mark stands for the page shown.
        for (int x : {10, 30, 50, 70}) marks += piece.Shot("page.png").At(x, 10) == 0xFF0000 ? '#' : '.';
        return marks;
    };
    // From the first page four steps lead to 2, 3, 1 and 2, so the square at 40 is red and the
    // sample at 50 gives the third mark.
    EXPECT_EQ(shown("nnnn"), "#.#.");
    EXPECT_EQ(shown("nb"), "#.#.");
    // This session goes on from page 2, over 3 to 1, whose square lies at 20.
    EXPECT_EQ(shown("nn"), "##..");
}

TEST(Frameworks, EraseTheFirstPageThoughTheirEntryPaneHasDisplayedNothing) {
    PlayedPiece piece(R"(
piece "Slides"
framework "Slides"
    list entry
        calculation "Begin"
    map "First"
        display "Picture"
            rectangle 0,0 20,20 fill red
        navigate "On"
            destination = next
    wait "Second"
        ends_by_key
)");
    // The link "On" follows the picture without a pause, so by the time of the shot the second
    // page is showing and no red may be left.
    piece.Play("wait 100\nshot page.png\n");
    EXPECT_EQ(piece.Shot("page.png").Count(0xFF0000), 0);
}

TEST(Frameworks, RememberTheLastHundredPages) {
    std::string log = PlayedPiece(Book("", 3)).Play(Keys(std::string(100, 'n') + "h"));
    // The walk shows 101 pages and the history holds 100 of them. The opening p1 has dropped out,
    // which makes p2 the oldest.
    EXPECT_TRUE(log.ends_with("2;[100 p2]")) << log;
}

TEST(Frameworks, WithoutPagesHoldAfterTheirEntryPane) {
    PlayedPiece piece(Book("", 0));
    EXPECT_EQ(piece.Play(Keys("nb")), "");
    // With no page shown there is nothing to have come from, so the title in the exit note is
    // empty.
    EXPECT_EQ(piece.Play(Keys("e")), "from ;after;");
}

TEST(Frameworks, NeverTrapTheWalk) {
    PlayedPiece piece(R"(
piece "Odd"
framework "Empty"
navigate "No framework"
    destination = exit_framework
navigate "No page"
    destination = calculated
    calculated_target = "IconID@\"Last\""
framework "Left twice"
    list exit
        navigate "Again"
            destination = exit_framework
)" + Noting(2, "Once", "\"once\"") +
                      R"(
    navigate "Leave"
        destination = exit_framework
calculation "Into the exit pane"
    script
        GoTo(IconID@"Pane")
framework "Entered at its end"
    list exit
)" + Noting(2, "Pane", "\"pane\"") +
                      Noting(1, "Page", "\"page\"") + Noting(0, "Last", "\"last\""));
    // Neither link ahead of "Left twice" skips anything, or "once" would be missing. Leaving again
    // inside an exit pane does not start that pane over, and a jump into one runs it to its end
    // without showing "page".
    EXPECT_EQ(piece.Play("wait 100\n"), "once;pane;last;");
}

// A bookmark: who has been here before goes on at the third page, which needs the keys of the entry pane.
TEST(Frameworks, AreEnteredWholeByAJumpThatHasWaitedForThem) {
    std::string book = Book("", 3);
    // The first "framework" in the text is the line that opens Book, so the bookmark lands just
    // ahead of it.
    book.insert(book.find("framework"), R"(interaction "Bookmark"
    navigate "" conditional
        perpetual
        branch = return
        condition = "Within@\"Book\""
        target = icon "p3"
)");
    // No 1 comes before the 3, so the jump is taken before the first page shows. The n then wraps
    // from 3 to 1, which shows that the entry pane's keys are in force.
    EXPECT_EQ(PlayedPiece(book).Play(Keys("n")), "3;1;");
}

// Entering a chapter shows its first page, and both are in the history.
TEST(Frameworks, GoBackFromChapterToChapter) {
    std::string book = Book("", 0);
    for (std::string chapter : {"a", "b", "c"}) {
        // Inserting in front of "After" puts each chapter behind the one before, so they stand in
        // the order a, b, c.
        book.insert(book.find("calculation \"After"),
                    "    framework \"" + chapter + "\"\n" + Noting(2, "Page", "\"" + chapter + "\""));
    }
    // The opening and five keys leave five notes, so one of the three steps back adds nothing to
    // the log.
    EXPECT_EQ(PlayedPiece(book).Play(Keys("nnbbb")), "a;b;c;b;a;");
}

TEST(Frameworks, RecentPagesListsAsManyAsThePieceSays) {
    PlayedPiece piece(Book("    size = own\n    window = i16 0 0 400 300\n    recent_pages = 2\n", 4));
    // After r opens the list, the double click falls on its second row, the page before the
    // current one, and page 3 is shown.
    EXPECT_EQ(piece.Play(Keys("nnnr") + "double 320,43\nwait 1000\nshot two.png\n"), "1;2;3;4;3;");
    // The strip lies where a third row would be, and every pixel of it has to be white.
    EXPECT_EQ(piece.Shot("two.png").Count(0xFFFFFF, {245, 50, 345, 62}), 100 * 12) << "no third row";
}

TEST(HotText, FollowsItsOwnLinkOrThatOfItsStyle) {
    PlayedPiece piece(R"(
piece "Hot"
    order big
links
    navigate "Home"
        target = icon "One"
style "default" font "Courier New" size 15
style "hot" hot click
style "home" hot click link "Home"
framework "Book"
    list entry
        display "Links"
            text 0,0 300,100
                <hot: next>a<> <home>b<> <hot: "Three">c<> <hot: calculated "PageHistoryID(2) ">d<> <hot: calls "Word">e
)" + Noting(1, "One", "1") +
                      Noting(1, "Two", "2") + Noting(1, "Three", "3") + R"(
framework "Glossary"
    display "Word"
        text 0,100 300,130 "<hot: exit_framework>x"
        script
            Note(IconTitle(CalledFrom) ^ " " ^ HotTextClicked ^ ";")
)");
    // The letters a to e stand 24 pixels apart, so the first five clicks hit one link each. The
    // fourth asks for the second latest page: after 1, 2, 1, 3 that is page 1. The first click at
    // 6,112 closes the glossary, the repeated one finds nothing there, and the last follows "next"
    // once more.
    std::string steps = "wait 100\n";
    for (const char* place : {"6,12", "30,12", "54,12", "78,12", "102,12", "6,112", "6,112", "6,12"})
        steps += std::string("click ") + place + "\nwait 1000\n";
    EXPECT_EQ(piece.Play(steps), "1;2;1;3;1;One e;2;");
}

TEST(Clocks, ShowTheTimeThatHasPassedAlsoInTheNextSession) {
    PlayedPiece piece(R"(
piece "Clock"
    resumes
wait "Limit"
    time = "8"
    countdown
    clock_place = i16 50 50
wait "End"
    ends_by_key
)");
    auto dark = [&piece](const std::string& shot) {
        ShotPicture picture = piece.Shot(shot);
        std::string quarters;
        // The samples run clockwise round the clock's centre at 50,50, starting at the upper
        // right, so the string fills from the left as time passes.
        for (auto [x, y] : {std::pair(55, 45), {55, 55}, {45, 55}, {45, 45}})
            quarters += picture.At(x, y) == 0 ? '#' : '.';
        return quarters;
    };
    piece.Play("wait 100\nshot start.png\nwait 2000\nshot quarter.png\n");
    piece.Play("wait 4000\nshot later.png\nwait 2500\nshot over.png\n");
    // Of 8 seconds, 0.1 have passed at the first shot, 2.1 at the second and, with the next
    // session added, 6.1 at the third: no quarter, one and three.
    EXPECT_EQ(dark("start.png") + dark("quarter.png") + dark("later.png"), "....#...###.");
    // Another 2.5 seconds make 8.6, past the limit, and the clock must have gone from the screen.
    EXPECT_EQ(piece.Shot("over.png").Count(0, {30, 30, 70, 70}), 0);
}

}  // namespace
