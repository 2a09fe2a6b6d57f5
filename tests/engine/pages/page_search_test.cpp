// Searches in the real program: their highlight, their hits in the next session, the background and the Find dialog.
#include "player/engine/pages/hit_context.h"
#include "player/engine/pages/result_rows.h"
#include "tests/engine/piece_run.h"
#include "tests/engine/played_piece.h"

namespace {

// Most tests here build the text of a small piece, play it with scripted input, and compare what
// its scripts noted and which character cells were highlighted in a screenshot. The helpers fix
// the window, the font and the variable pet, so that a cell's place on the screen follows from the
// position of its character. The last two tests call the engine's own search and context functions
// directly, to check hits, their order and how their surroundings are cut.
constexpr uint32_t kGreen = 0x00FF00;
constexpr int kCell = 12;  // the width of a character

std::string Piece(const std::string& settings, const std::string& icons) {
    return "piece \"Search\"\n    size = own\n    window = i16 0 0 400 300\n" + settings +
           "style \"default\" font \"Courier New\" size 15\nvariable pet = \"dog\"\n" + icons;
}

// Just the start is indented, so the statements have to fit on one line.
std::string Script(const std::string& statements) {
    return "calculation \"\"\n    script\n        " + statements + "\n";
}
const std::string kWait = "wait \"\"\n    ends_by_key\n";

// The cells of the first line that are highlighted.
std::string Marked(const ShotPicture& shot) {
    // Fourteen cells are exactly the length of "cat dog bobcat", the longest line that the
    // highlight tests compare. One green pixel within the top 20 rows is enough to mark a cell.
    std::string cells;
    for (int cell = 0; cell < 14; ++cell)
        cells += shot.Count(kGreen, {cell * kCell, 0, (cell + 1) * kCell, 20}) > 0 ? '#' : '.';
    return cells;
}

TEST(PageSearch, HighlightsWhatItFoundUntilTheNextSearchOrLink) {
    PlayedPiece piece(Piece("    highlights_found\n    resumes\n",
                            "display \"Pets\"\n    text 0,0 300,30 \"cat {pet} bobcat\"\n" +
                                Script("FindText(\"cat | dog\", RootIcon, 0, 0, 1)") + kWait +
                                Script("Note(PageFoundTitle(2) ^ GetTextContaining(1, 1, 6))") +
                                Script("FindText(\"cat !fish\")") + kWait +
                                "navigate \"\"\n    destination = next\n" + kWait));
    // This session stops at the first wait, so the note about the results is made in the next one
    // and depends on the hits having been kept.
    piece.Play("wait 100\nshot places.png\n");
    EXPECT_EQ(
        piece.Play(
            "wait 100\nshot again.png\nkey F1\nwait 100\nshot words.png\nkey F1\nwait 100\nshot none.png\n"),
        "Pets\r\ndog");
    // The search for places marks "cat" and "dog" but not the end of "bobcat".
    EXPECT_EQ(Marked(piece.Shot("places.png")), "###.###.......");
    EXPECT_EQ(Marked(piece.Shot("again.png")), "###.###.......");
    // The second search leaves out "dog" and also marks the "cat" inside "bobcat", at cells 11 to
    // 13.
    EXPECT_EQ(Marked(piece.Shot("words.png")), "###........###");
    EXPECT_EQ(Marked(piece.Shot("none.png")), "..............");
}

TEST(PageSearch, HighlightsPlacesInATextThatShowedOldValues) {
    PlayedPiece piece(
        Piece("    highlights_found\n", "display \"Pets\"\n    text 0,0 300,30 \"{pet} cat\"\n" +
                                            Script("pet := \"horse\"") +
                                            Script("FindText(\"cat\", RootIcon, 0, 0, 1)") + kWait));
    piece.Play("wait 100\nshot a.png\n");
    // The picture first showed "dog cat", with the hit at cell 4. After the change the text is
    // "horse cat", so the marks must begin at cell 6.
    EXPECT_EQ(Marked(piece.Shot("a.png")), "......###.....");
}

TEST(PageSearch, LooksIntoLibrariesAndTakesOddArguments) {
    std::string sixty;
    // Sixty separate hits in one text, so that the sixtieth can be asked for by its number.
    for (int i = 0; i < 60; ++i) sixty += "x ";
    PlayedPiece piece(Piece(
        "",
        "display \"Linked\"\n    link \"LIB.Q6E\" 7\ndisplay \"Many\"\n    text 0,50 300,80 \"" + sixty +
            "\"\n" +
            Script(R"(Note(FindText("run") ^ PageFoundTitle(1) ^ FindText("runn*") ^ FindText("*") ^ ";"))") +
            Script(R"(Note(FindText("wide") ^ FindText("  ") ^ FindText("x", IconID@"Many") ^ ";"))") +
            Script(
                R"(Note(FindText("x", RootIcon, 0, 0, 1) ^ " " ^ CharCount(GetTextContaining(1, 60)) ^ ";"))") +
            Script(R"(Note(GetTextContaining(2, 1) ^ GetTextContaining(1, 1, -3) ^ PageFoundID(0) ^ ";"))") +
            Script(R"(Note(PageFoundTitle(0, 2) ^ FindText("x", 0) ^ ";"))") +
            Script(R"(Note(FindText("\"far running\"") ^ FindText("(a b") ^ LastSearchString))")));
    piece.Add("LIB.Q6E",
              "library \"Lib\"\ndisplay \"Text\"\n    text 0,0 300,30 \"running far\"\n    word_index\n    "
              "keywords \"wide\"\n");
    // In the first group "run" finds the linked icon through its library, "runn*" finds it as
    // well, and "*" finds both icons. The zeros come from searches without a hit and from hit
    // numbers that do not exist. The quoted "far running" fails because the text has the words the
    // other way round.
    EXPECT_EQ(piece.Play("wait 100\n"), "1Linked\r\n12;000;60 59;0;0;00(a b");
    // The open parenthesis makes that search find nothing, and the reason is reported in the
    // output and not in the log.
    EXPECT_NE(piece.output().find("Search Failed - missing right parenthesis."), std::string::npos);
}

// On the rehearsal's clock the first slice of a search covers some 20,000 icons.
std::string LongBook(const std::string& entryPane) {
    std::string text = "framework \"Book\"\n    list entry\n" + entryPane +
                       "    display \"First\"\n        text 0,0 99,30 \"dog\"\n    map \"Long\"\n";
    // The empty maps lie between the two hits, so the first slice ends after "First" and before
    // "Last" is reached.
    for (int i = 0; i < 30000; ++i) text += "        map \"\"\n";
    return text +
           "    display \"Last\"\n        text 0,0 99,30 \"a dog\"\n        script\n            Note(\"last "
           "\" ^ MatchCount)\n";
}

TEST(PageSearch, GoesOnInTheBackground) {
    PlayedPiece piece(Piece("    highlights_found\n", LongBook(R"(
        calculation "Search"
            script
                Note(FindText("dog", RootIcon, 0, 0, 0, 1, 1) ^ " " ^ (SearchPercentComplete < 100) ^ ";")
        wait "Meanwhile"
            time = "5"
        calculation "Found"
            script
                Note(MatchCount ^ " " ^ SearchPercentComplete ^ " " ^ PageFoundTitle(2))
)")));
    // At once there is one hit and less than 100 percent. After the five seconds of "Meanwhile"
    // both hits are there, and the second is "Last". The 9000 outlasts that wait and leaves time
    // for the shot.
    EXPECT_EQ(piece.Play("wait 9000\nshot found.png\n"), "1 1;2 100 Last\r\n");
    EXPECT_EQ(Marked(piece.Shot("found.png")), "###...........");
}

TEST(FindDialog, AddsRowsWhileItsSearchRunsAndCanPauseIt) {
    PlayedPiece piece(Piece("", LongBook(R"(
        navigate "Find"
            destination = find
            finds_at_once
            finds_in_framework
            find_text = "pet"
)") + "framework \"Other\"\n    display \"Outside\"\n        text 0,0 99,30 \"dog\"\n"));
    // One button both halts the search and sets it going again. The other two clicks choose the
    // second row and go to it, which does nothing as long as that row does not exist.
    const std::string pause = "click 310,170\n", goToLastRow = "click 240,106\nclick 240,170\nwait 100\n";
    // Halted early, the search has not reached "Last" even after the wait, so its script does not
    // run.
    EXPECT_EQ(piece.Play(pause + "wait 5000\n" + goToLastRow), "");
    // Continued, it adds the second row. The count is 2 and not 3 because "Outside" lies in
    // another framework; and since the pages contain "dog", the find text "pet" has been taken as
    // the variable.
    EXPECT_EQ(piece.Play(pause + "wait 5000\n" + pause + "wait 5000\n" + goToLastRow), "last 2");
}

TEST(Find, TakesDirectionLimitsAndLists) {
    using namespace player;
    PieceRun run(R"(
piece "Find"
display "A"
    text 0,0 300,30 "cat and (concatenate) cat"
    keywords "dog" "cat"
display "B"
    text 0,0 300,30 "Cat"
)");
    // Writes each hit as the icon's name, a k for a keyword, the start, the matched word if there
    // is one, and an exclamation mark for a punctuation hit.
    auto all = [](const FindRequest& request) {
        FindState state;
        std::string found = SearchIconText(state, request) ? "" : "refused";
        while (std::optional<FindMatch> match = FindNext(state)) {
            found += NodeGetName(match->icon) + (match->kind == MatchKind::kKeyword ? "k" : "") +
                     std::to_string(match->range.start) + match->matchedWord +
                     (match->punctuationHit ? "! " : " ");
        }
        return found;
    };
    const NodeId a = run.Icon("A"), b = run.Icon("B");
    // Whole words leave out the "cat" at 12 inside "concatenate". Keywords come after the text of
    // their icon, and case does not matter, so "Cat" in B counts.
    EXPECT_EQ(all({.text = "cat", .searchKeywords = true, .wholeWords = true}), "A0 A22 Ak0 B0 ");
    EXPECT_EQ(all({.text = "cat", .backwards = true, .searchKeywords = true, .wholeWords = true}),
              "B0 Ak0 A22 A0 ");
    // The search covers 20 characters from offset 1, so the hits at 0 and 22 fall outside and the
    // one at 12 remains.
    EXPECT_EQ(all({.text = "cat", .scopeIcon = a, .startOffset = 1, .maxLength = 20}), "A12 ");
    // The list sets the order and is not freed of duplicates: B is searched twice, and A has no
    // capital "Cat".
    EXPECT_EQ(all({.text = "Cat", .iconList = {b, a, b}, .caseSensitive = true}), "B0 B0 ");
    // The start is where "cate" begins, not the word at 8, while the matched word includes its
    // parentheses.
    EXPECT_EQ(all({.text = "cate*", .wholeWords = true}), "A12(concatenate)! ");
    EXPECT_EQ(all({.text = "cat", .scopeIcon = 0xFFFFFFFF}), "refused");
}

TEST(HitContext, IsCutAtWordsAndFittedToARow) {
    using player::CutContext;
    EXPECT_EQ(CutContext("Hello\rworld", {6, 11}, 200).text, "Hello world");
    // The cut falls between words, so the text ends after a complete "on".
    EXPECT_EQ(CutContext("a cat sat on the mat", {2, 5}, 16).text, "a cat sat on");
    // Here the hit is longer than the limit, so the word itself has to be cut.
    EXPECT_EQ(CutContext("a caterpillar", {2, 13}, 5).text, "cate");
    // A range beyond the end of the text is accepted and gives the text as it is.
    EXPECT_EQ(CutContext("short", {90, 99}, 50).text, "short");

    auto font = platform::GetFont(platform::StockFont::kSystemFixed);
    // The hit "cat" starts at 10. Fitting drops the six characters of ", one " in front, which
    // moves it to 4, and the end may be cut within a word to fill the row.
    player::HitContext context = {", one two cat three four five", 10};
    EXPECT_EQ(player::FitHitContext(context, 3, *font, font->TextWidth("two cat thre")), 3);
    EXPECT_EQ(context.text, "two cat thre");
    EXPECT_EQ(context.matchAt, 4);
    // The context is changed in place, so this call starts from the shortened text. A negative
    // width leaves no text and no visible part of the hit.
    EXPECT_EQ(player::FitHitContext(context, 3, *font, -20), 0);
    EXPECT_EQ(context.text, "");
}

}  // namespace
