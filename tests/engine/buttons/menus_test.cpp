/*
 * Checks the menu bar that a piece builds from the menu responses of its interactions: titles, key
 * texts, graying, and when menus come and go. Some tests run a piece in the test process and
 * compare the whole bar as one line of text; others play the real program with mouse and keys and
 * compare its pictures. Pieces that resume are played several times, each session going on from
 * where the last one stopped.
 */
#include "player/engine/responses/menus.h"

#include <gtest/gtest.h>

#include "platform/controls/menus.h"
#include "tests/engine/piece_run.h"
#include "tests/engine/played_piece.h"

namespace player {
namespace {

const std::string kHead =
    "piece \"Menus\"\n    caption\n    menu_bar\n    size = own\n    window = i16 0 0 300 200\n";

// "File[Quit] Edit[Cut,~Paste]", with a tilde before what is grey.
std::string Bar() {
    std::string text;
    for (const platform::MenuItem& menu : platform::GetMenu(platform::GetMainWindow())->items) {
        text += (menu.picture ? "box" : menu.text) + "[";
        for (const platform::MenuItem& item : menu.popup->items)
            text += item.separator ? "|," : (item.grayed ? "~" : "") + item.text + ",";
        // Turns the comma after the last item into the closing bracket.
        text.back() = ']';
    }
    return text;
}

TEST(Menus, FollowTheirInteraction) {
    PieceRun run(kHead + R"(
variable live = 0
interaction "Edit--a remark"
    menu "Cut"
        keys = text "x"
        branch = exit_interaction
    menu "-"
    menu "(Never"
        keys = text "F2"
    menu "Paste"
        perpetual
        active = "live"
        keys = text "Tab"
interaction "fILE"
    menu ")" + std::string(54, 'a') +
                 R"("
        keys = text "a"
    menu ")" + std::string(55, 'b') +
                 R"("
        keys = text "b"
)");
    run.Run();
    // The title ends before "--", a lone "-" makes a separator, and "(" in front makes an item
    // gray but stays in its text. A one-letter key gets "Ctrl+", while F2 and Tab keep their
    // names.
    EXPECT_EQ(Bar(), "File[Quit\tCtrl+Q]Edit[Cut\tCtrl+X,|,~(Never\tF2,~Paste\tTab]");
    // Tab belongs to "Paste", which is gray while live is 0, and x without Ctrl is not the key of
    // "Cut". Both must be left for others to use.
    EXPECT_FALSE(MenuShortcut('\t'));
    EXPECT_FALSE(MenuShortcut('x'));
    run.Assign("live", 1);
    EXPECT_TRUE(MenuShortcut(kKeyCtrl | 'X'));
    run.Wait(20);
    // "Cut" has left the interaction, and only the perpetual "Paste" stays, now active. "fILE"
    // takes the place of the standard File menu whatever its case. A text of 54 characters leaves
    // room for "Ctrl" without its letter, and one of 55 for no key at all.
    EXPECT_EQ(Bar(), "Edit[Paste\tTab]fILE[" + std::string(54, 'a') + "\tCtrl," + std::string(55, 'b') + "]");
}

TEST(Menus, AreErasedOnlyByBeingListed) {
    for (const std::string choice : {"listed", "all_but_listed", "everything"}) {
        PieceRun run(kHead + R"(
interaction "Edit"
    menu "Cut"
        perpetual
erase "Away"
    erases = )" + choice +
                     (choice == "listed" ? "\n    objects = u16 icon \"Edit\" 7" : "") + R"(
wait "Stay"
    ends_by_click
)");
        run.Run();
        // Even "everything" leaves the menu in the bar; only naming its interaction removes it.
        EXPECT_EQ(Bar(), std::string("File[Quit\tCtrl+Q]") + (choice == "listed" ? "" : "Edit[Cut]"))
            << choice;
    }
}

TEST(Menus, AreChosenByMouseAndKeyAndComeBackWithTheSession) {
    PlayedPiece piece(kHead + R"(    resumes
interaction "Help"
    calculation "Hint" menu
        perpetual
        branch = return
        keys = text "h"
        script
            Note("hint ")
wait "Here"
    ends_by_click
calculation "Never"
    script
        Note("left")
)");
    // Negative heights lie above the window's contents, in the menu bar. The item is thus chosen
    // once by mouse and once by key, giving two hints a session. None of these clicks may end the
    // wait, or "left" would be noted.
    const std::string choose = "wait 50\nclick 60,-10\nwait 50\nclick 70,10\nwait 50\nkey CtrlH\nwait 50\n";
    EXPECT_EQ(piece.Play(choose), "hint hint ");
    EXPECT_EQ(piece.Play(choose), "hint hint ");
    // This opens the File menu and chooses Quit, so the program has ended before CtrlH could give
    // a hint.
    EXPECT_EQ(piece.Play("wait 50\nclick 15,-10\nwait 50\nclick 25,10\nwait 50\nkey CtrlH\nwait 50\n"),
              "");  // Quit
}

// "Done" is gone once its interaction is left, and gray while a response runs: its key then serves others.
TEST(Menus, ComeBackAsTheyWere) {
    PlayedPiece piece(kHead + R"(    resumes
interaction "Pick"
    calculation "Glossary" menu
        perpetual
        branch = return
    wait "Feedback" menu
        keys = text "f"
        branch = exit_interaction
        ends_by_click
    calculation "Done" menu
        keys = text "d"
        branch = exit_interaction
interaction "Next"
    calculation "CtrlD" keypress
        branch = exit_interaction
        script
            Note("answered")
wait "Stay"
    ends_by_click
)");
    const std::string look = "wait 50\nclick 60,-10\nwait 50\nshot ";
    // CtrlF starts "Feedback", which waits for a click. The session stops there, with "Done" gray
    // in the open menu.
    piece.Play("wait 50\nkey CtrlF\n" + look + "gray.png\n");
    // The second session must first show the same gray menu. Two Esc close it, then the click ends
    // "Feedback" and leaves the interaction, which takes "Done" out.
    piece.Play(look + "still gray.png\nkey Esc\nkey Esc\nclick 200,100\n" + look + "left.png\n");
    EXPECT_EQ(piece.Shot("still gray.png"), piece.Shot("gray.png"));
    // CtrlD now reaches the keypress response of "Next", as no menu item claims it any longer.
    EXPECT_EQ(piece.Play(look + "still left.png\nkey Esc\nkey Esc\nkey CtrlD\nwait 50\n"), "answered");
    EXPECT_EQ(piece.Shot("still left.png"), piece.Shot("left.png"));
    EXPECT_NE(piece.Shot("left.png"), piece.Shot("gray.png"));
}

TEST(Menus, ResponseMayHaveTheNumberOfQuit) {
    std::string text = kHead +
                       "interaction \"Last\"\n    calculation \"Choice\" menu\n        keys = text \"c\"\n"
                       "        script\n            chosen := 1\nvariable chosen\n";
    std::string fill;
    // This first run exists only to learn the number that "Choice" has without filling; it is gone
    // again at the end of the line.
    const unsigned number = NumberOf(PieceRun(text).Icon("Choice"));
    // Each empty map put in front raises that number by one, so exactly the difference to
    // kQuitCommand is needed.
    for (unsigned n = number; n < kQuitCommand; ++n) fill += "map \"\"\n";
    PieceRun run(text.insert(kHead.size(), fill));
    run.Run(200000);
    ASSERT_EQ(NumberOf(run.Icon("Choice")), kQuitCommand);
    EXPECT_TRUE(MenuShortcut(kKeyCtrl | 'C'));
    run.Run();
    // The shortcut must run the response rather than quit, with both items standing in the bar.
    EXPECT_EQ(run.Value("chosen"), "1");
    EXPECT_EQ(Bar(), "File[Quit\tCtrl+Q]Last[Choice\tCtrl+C]");
}

TEST(Menus, ScriptHidesTheBarAndThePictureKeepsItsPlace) {
    for (bool overlays : {false, true}) {
        PlayedPiece piece(kHead + (overlays ? "    menu_overlays\n" : "") + R"(    resumes
display "Mark"
    rectangle 0,50 10,60 fill 0xFF0000
wait "With"
    ends_by_key
calculation "Hide"
    script
        ShowMenuBar(0)
wait "Without"
    ends_by_click
)");
        piece.Play("wait 50\nshot with.png\nkey x\nwait 50\nshot without.png\n");
        piece.Play("wait 50\nshot resumed.png\n");
        const ShotPicture with = piece.Shot("with.png"), without = piece.Shot("without.png");
        // An overlaying bar hides the top 19 rows of the contents. Showing them again makes the
        // picture 19 rows higher, and the mark moves from row 31 to row 50 of it; otherwise
        // nothing shifts.
        const int covered = overlays ? 19 : 0;
        EXPECT_EQ(without.height(), with.height() + covered);
        EXPECT_EQ(with.Count(0xFF0000, {0, 50 - covered, 10, 60 - covered}), 100);
        EXPECT_EQ(without.Count(0xFF0000, {0, 50, 10, 60}), 100);
        // The hidden bar must stay hidden in a resumed session.
        EXPECT_EQ(piece.Shot("resumed.png"), without);
    }
}

TEST(Menus, PresentationWithoutCaptionHasTheSystemMenuInItsBar) {
    PlayedPiece piece(R"(
piece "Full"
    size = screen
    menu_bar
interaction "Keys"
    calculation "k" keypress
        script
            Note("k")
)");
    piece.Play("wait 50\nclick @8,8\nwait 50\nscreen open.png\nkey Esc\nkey Esc\nwait 50\nscreen shut.png\n");
    EXPECT_NE(piece.Shot("open.png"), piece.Shot("shut.png"));
    EXPECT_GT(piece.Shot("shut.png").Count(0xC0C0C0, {0, 0, 20, 19}), 200);
    // The first k is noted. The menu opened from the bar then closes the program, so the second k
    // is never heard.
    EXPECT_EQ(piece.Play("wait 50\nkey k\nclick @8,8\nwait 50\nkey c\nwait 50\nkey k\nwait 50\n"),
              "k");  // Close
}

}  // namespace
}  // namespace player
