// Presses and keys on their way: none is lost, none is taken twice.
#include <gtest/gtest.h>

#include "platform/system/codepage.h"
#include "platform/windows/keyboard_layout.h"
#include "player/engine/responses/keys.h"
#include "tests/engine/piece_run.h"
#include "tests/engine/played_piece.h"

namespace player {
namespace {

// Plays small pieces against timed presses, moves and keys, and checks that input reaches the
// response it was meant for, once and in order. PlayedPiece drives the real player with a list of
// steps and returns what the scripts logged with Note; calling Play again on a piece that does not
// resume starts it afresh. PieceRun runs a piece inside the test, which then queues key records
// itself and reads variables. Screen shots show highlights and carets. The tests go from clicks
// through keys to text fields and the clipboard.
TEST(Clicks, OnTheGroundCountOnlyWithinFivePixels) {
    PlayedPiece piece(R"(
piece "P"
wait "W"
    ends_by_click
calculation "After"
    script
        Note("over")
)");
    // A move of 3 across and 4 down is exactly 5 pixels long and still counts. One of 4 and 4 is
    // about 5.7, so the next run logs nothing.
    EXPECT_EQ(piece.Play("wait 100\npress 50,50\nmove 53,54\nrelease 53,54\nwait 100\n"), "over");
    EXPECT_EQ(piece.Play("wait 100\npress 50,50\nmove 54,54\nrelease 54,54\nwait 100\n"), "");
}

TEST(Clicks, ThatLoseTheWindowTakeNothingAndLeaveTimeRunning) {
    PlayedPiece piece(R"(
piece "P"
interaction "I"
    calculation "Spot" hot_spot
        area = 10 10 50 50
        highlights
        script
            Note("taken ")
    calculation "Late" time_limit
        limit = "2"
        script
            Note("late")
)");
    // The window loses the focus while the button is held, so the release after its return takes
    // nothing. The 3 s without focus still count, which lets the limit of 2 s run out.
    EXPECT_EQ(
        piece.Play("wait 100\npress 20,20\nwait 100\nshot held.png\nfocus off\nwait 3000\nshot lost.png\n"
                   "focus on\nrelease 20,20\nwait 300\n"),
        "late");
    // The point lies inside the spot: black while the press highlights it, and white again once
    // the focus is gone.
    EXPECT_EQ(piece.Shot("held.png").At(40, 15), 0x000000u);
    EXPECT_EQ(piece.Shot("lost.png").At(40, 15), 0xFFFFFFu);
}

TEST(Clicks, ThatAreHeldBeforeTheTimeIsOverAreTaken) {
    PlayedPiece piece(R"(
piece "P"
interaction "I"
    calculation "Spot" hot_spot
        area = 10 10 50 50
        highlights
        branch = exit_interaction
        script
            Note("taken")
    calculation "Late" time_limit
        limit = "2"
        script
            Note("late")
)");
    // The press comes at 1.9 s and the limit ends at 2 s, while the button is down. The release at
    // 2.4 s still takes the spot and leaves the interaction, so "late" never comes.
    EXPECT_EQ(piece.Play("wait 1900\npress 20,20\nwait 500\nrelease 20,20\nwait 3000\nshot after.png\n"),
              "taken");
    // The highlight must be gone after the response, not only when the press is given up.
    EXPECT_EQ(piece.Shot("after.png").At(40, 15), 0xFFFFFFu);
}

TEST(Clicks, ThatAreHeldDoNotLeadBackIntoABookThatAKeyHasLeft) {
    PlayedPiece piece(R"(
piece "P"
framework "Book"
    list entry
        interaction "Bar"
            calculation "Spot" hot_spot
                area = 10 10 50 50
                highlights
                perpetual
                script
                    Note("taken ")
            calculation "Leave" button
                keys = "F5"
                perpetual
                script
                    GoTo(IconID@"Outside")
    calculation "Page"
        script
            Note("page ")
interaction "Outside"
    calculation "F6" keypress
        script
            Note("outside")
)");
    // F5 leaves the book while the spot is held. The later release must neither log "taken" nor
    // bring the flow back, and F6 proves that the interaction outside has the input.
    EXPECT_EQ(
        piece.Play("wait 100\npress 20,20\nkey F5\nwait 300\nrelease 20,20\nwait 300\nkey F6\nwait 100\n"),
        "page outside");
}

TEST(Clicks, MadeWhileThePlayerIsBusyAreJudgedInTheirTurn) {
    PlayedPiece piece(R"(
piece "P"
display "Cat"
    rectangle 10,10 70,50 fill red
    movable = freely
display "Dog"
    rectangle 10,70 70,110 fill green
    movable = freely
interaction "Sort"
    erased = on_exit
    calculation "Kennel" target_area
        area = 200 120 300 200
        drop_object = "Dog"
        script
            Note("dog ")
    calculation "Elsewhere" target_area
        area = 0 0 400 260
        any_object
        after_drop = put_back
        script
            Note("wrong ")
    calculation "Spot" hot_spot
        area = 300 10 380 40
        highlights
        script
            Note("spot ")
    calculation "k" keypress
        script
            Note("key ")
)");
    // The cat glides back for 1.5 s.
    const std::string drop = "wait 100\npress 30,30\nmove 150,100\nrelease 150,100\n";
    // The drop happens at about 100 ms and the glide lasts 1.5 s, so all three inputs fall into
    // it. They are judged after the drop and in the order they were made.
    std::string busy = "after 500 click 320,20\nafter 560 key k\nafter 620 click 320,20\n";
    EXPECT_EQ(piece.Play(busy + drop + "wait 4000\n"), "wrong spot key spot ");
    // The press, move and release of a whole drag are kept with their places: the dog is caught at
    // 30,90 and let go inside the kennel, 200 to 300 across and 120 to 200 down.
    busy = "after 500 press 30,90\nafter 700 move 220,150\nafter 800 release 220,150\n";
    EXPECT_EQ(piece.Play(busy + drop + "wait 4000\n"), "wrong dog ");
    // The drop is logged only after the glide, so closing at 500 ms leaves the log empty.
    EXPECT_EQ(piece.Play("after 500 close\n" + drop + "after 900 screen still.png\nwait 4000\n"), "");
}

// Four pictures wipe in, a second each; then a script waits.
TEST(Clicks, MadeWhileAPageBuildsUpAreAllAnsweredAndSoon) {
    std::string page = R"(
piece "P"
interaction "Bar"
    calculation "One" button
        perpetual
        branch = return
        area = 10 200 90 240
        script
            Note("one ")
    calculation "Two" hot_spot
        perpetual
        branch = return
        area = 110 200 190 240
        keys = "t"
        script
            Note("two ")
)";
    const std::pair<std::string, std::string> pictures[] = {
        {"red", "wipe_right"}, {"green", "wipe_down"}, {"blue", "wipe_right"}, {"grey", "wipe_down"}};
    // A script after each picture logs its colour, so the log shows between which pictures a click
    // was answered.
    for (const auto& [color, wipe] : pictures) {
        page += "display \"\"\n    rectangle 0,0 300,190 fill " + color + "\n    transition = " + wipe +
                "\n    transition_time = \"1\"\ncalculation \"\"\n    script\n        Note(\"" + color +
                " \")\n";
    }
    PlayedPiece piece(page + R"(calculation "Light"
    script
        SyncPoint(0)
        SyncWait(0.5)
)");
    // At 3.3 s the fourth and last wipe is under way.
    const std::string one = "after 3300 press 50,220\nafter 3330 release 50,220\n";
    // A press during the first wipe is answered after the second picture, with two still to come.
    // One during the fourth waits for that picture's end, and the second input, a click or the key
    // t, keeps its place behind it.
    const std::pair<std::string, std::string> cases[] = {
        {"after 300 press 50,220\nafter 380 release 50,220\n", "red green one blue grey "},
        {one + "after 3500 click 150,220\n", "red green blue grey one two "},
        {one + "after 3600 type t\n", "red green blue grey one two "}};
    for (const auto& [steps, log] : cases) EXPECT_EQ(piece.Play(steps + "wait 9000\n"), log) << steps;

    PlayedPiece curtain(R"(
piece "P"
display "Curtain"
    rectangle 0,0 300,190 fill silver
    transition = wipe_right
    transition_time = "1"
interaction "Question"
    calculation "Spot" hot_spot
        area = 10 200 90 240
        branch = exit_interaction
        script
            SyncPoint(0)
            SyncWait(0.2)
calculation "Next"
    script
        Note("goes on without more input")
)");
    // The click comes halfway through the wipe. The response's own script then waits 0.2 s, and
    // the flow must leave the interaction after it without needing another event to wake it.
    EXPECT_EQ(curtain.Play("after 500 click 50,220\nwait 9000\n"), "goes on without more input");
}

TEST(Clicks, ReachAPieceThatNeverRests) {
    PlayedPiece piece(R"(
piece "P"
variable done
interaction "Always"
    calculation "Stop" hot_spot
        perpetual
        branch = return
        area = 10 10 50 50
        script
            done := done + 1
            Note(done)
decision "Loop"
    repeat = until_true
    until = "done = 3"
    calculation "Lap"
calculation "After"
    script
        Note(" over")
)");
    // The empty "Lap" repeats without a pause, so the piece never stops to wait for input. Each of
    // the three quick clicks must still be counted once, and the third ends the loop.
    EXPECT_EQ(piece.Play("wait 100\nclick 20,20\nclick 20,20\nclick 20,20\nwait 1000\n"), "123 over");
}

TEST(Clicks, LeaveNothingInvertedWhatIsDrawnMeanwhile) {
    // The text shows where the last click was, so a press on the spot redraws it inside the area
    // that is inverted at that moment. Taking the highlight back by inverting again would leave
    // the new text wrong.
    PlayedPiece piece(R"(
piece "P"
interaction "Ask"
    updates_variables
    text 20,20 300,40 "Last click at {ClickX}"
    calculation "Spot" hot_spot
        area = 10 10 310 110
        highlights
)");
    piece.Play(
        "wait 100\npress 60,85\nwait 200\nmove 350,200\nrelease 350,200\nwait 100\nshot a.png\n"
        "press 60,200\nrelease 60,200\nwait 100\nshot b.png\n");
    // Both presses are at 60 across, so the text is the same in both shots. The second one is
    // outside the spot and highlights nothing, which makes it the picture to compare with.
    EXPECT_EQ(piece.Shot("a.png"), piece.Shot("b.png"));
}

TEST(Responses, GetTheirObjectsFromScripts) {
    PlayedPiece piece(R"(
piece "P"
display "Ball"
    rectangle 10,10 50,50 fill red
display "Lamp"
    rectangle 100,10 140,50 fill blue
display "Stone"
    rectangle 200,10 240,50 fill green
    movable = freely
calculation "Prepare"
    script
        Note(SetTargetObject(IconID@"Basket", IconID@"Ball") ^ SetHotObject(IconID@"Switch", IconID@"Lamp"))
        Note(SetHotObject(IconID@"Switch", 9999) ^ " ")
interaction "I"
    calculation "Basket" target_area
        area = 0 100 300 200
        drop_object = "Stone"
        script
            Note(ObjectMatched ^ " ")
    calculation "Switch" hot_object
        hot_objects = "Stone" "Ball"
        script
            Note(ObjectMatched)
)");
    // The first two calls return 1 and the one with the unknown icon 9999 returns 0. The stone
    // dropped in the basket logs nothing, because the script has made the ball the object wanted
    // there; the ball can be dragged although it is not marked as movable. The lamp has likewise
    // replaced the hot objects in the piece.
    EXPECT_EQ(piece.Play("wait 100\npress 220,30\nmove 220,150\nrelease 220,150\nwait 600\n"
                         "press 30,30\nmove 30,150\nrelease 30,150\nwait 600\nclick 120,30\nwait 100\n"),
              "110 Ball Lamp");
}

TEST(Keys, TypedAheadReachTheFieldThatComes) {
    PlayedPiece piece(R"(
piece "P"
wait "W"
    ends_by_key
interaction "I"
    calculation "*" text_entry
        script
            Note("<" ^ EntryText ^ ">")
)");
    // The x ends the wait, and the letters after it must go to the field that does not exist yet
    // when they are typed.
    EXPECT_EQ(piece.Play("wait 100\ntype xcat\nkey Enter\ntype dog\nkey Enter\nwait 100\n"), "<cat><dog>");
}

TEST(Keys, HeldBeforeTheFlowlineCanTakeThemCountOnceMore) {
    PieceRun run(R"(
piece "P"
variable count
interaction "I"
    calculation "a" keypress
        script
            count := count + 1
)");
    // The first record is a fresh press and the other 29 are repeats of the held key, all queued
    // before the flow runs.
    for (int i = 0; i < 30; ++i) QueueKeyRecord({KeyEvent::Kind::kDown, 'a', i > 0});
    run.Wait(100);
    // The press counts once and the 29 repeats together once more, so the result is 2 and not 30.
    EXPECT_EQ(run.Value("count"), "2");
}

TEST(Keys, WithCtrlGoByTheirLatinLetterOrByTheOneTheyType) {
    platform::SetCodePage(1251);
    PieceRun run(R"(
piece "P"
variable taken
interaction "I"
    calculation "CtrlK" keypress
        script
            taken := taken * 10 + 1
    calculation "CtrlЩ" keypress
        script
            taken := taken * 10 + 2
)");
    // The letters л and щ as bytes of code page 1251.
    constexpr uint8_t kEl = 0xEB, kShcha = 0xF9;
    // The K key types л here but must still match "CtrlK" by its Latin letter. The O key matches
    // "CtrlЩ" by the letter it types, though that is a small one.
    platform::LearnKey('K', false, kEl);
    platform::LearnKey('O', false, kShcha);
    for (int key : {'K', 'O', 'L'}) {
        QueueKeyRecord({KeyEvent::Kind::kDown, TranslateVirtualKey(key, kKeyCtrl)});
        run.Wait(100);
    }
    // K adds 1 and O turns it into 1 * 10 + 2 = 12. L matches neither response and leaves the
    // number alone.
    EXPECT_EQ(run.Value("taken"), "12");
    // The learned keys and the code page belong to the whole process, so both are put back for the
    // tests that follow.
    platform::StartKeyboardLayout();
    platform::SetCodePage(1252);
}

TEST(Keys, ThatNobodyTakesDoNotBlockTheWayOutAndCanBeForgotten) {
    PlayedPiece piece(R"(
piece "P"
display "Ball"
    ellipse 10,30 50,70 fill red
motion "Slow"
    target "Ball" to 350,30
    time = "5"
calculation "After"
    script
        Note("went on")
        FlushKeys()
wait "W"
    ends_by_key
calculation "Behind"
    script
        Note(" too far")
)");
    // The x is pressed during the motion, where nothing takes it. It must not hold up CtrlQ behind
    // it, which ends the run before "After" is reached.
    EXPECT_EQ(piece.Play("wait 100\nkey x\nwait 100\nkey CtrlQ\nwait 9000\n"), "");
    // Without CtrlQ the x waits until FlushKeys drops it. If it were kept, it would end the wait
    // and log "too far".
    EXPECT_EQ(piece.Play("wait 100\nkey x\nwait 9000\n"), "went on");
}

TEST(Keys, ThatNobodyTakesWaitForAFieldWhileShortcutsWork) {
    PlayedPiece piece(R"(
piece "P"
display "Ball"
    ellipse 10,30 50,70 fill red
framework "Book"
    list entry
        interaction "Bar"
            navigate "Next" button
                perpetual
                branch = return
                area = 10 200 90 220
                keys = "RightArrow"
                destination = next
    motion "One"
        target "Ball" to 350,30
        time = "20"
    motion "Two"
        target "Ball" to 20,30
        time = "20"
    interaction "Three"
        calculation "*" text_entry
            script
                Note("<" ^ EntryText ^ ">")
)");
    // Letters typed during the two motions are kept, while RightArrow passes them and turns the
    // page at once. The field on the third page then gets xx, z and ! in the order typed.
    EXPECT_EQ(piece.Play("wait 300\ntype xx\nkey RightArrow\nwait 300\ntype z\nkey RightArrow\nwait 300\n"
                         "type !\nkey Enter\nwait 300\n"),
              "<xxz!>");
}

TEST(Fields, AreEditedByPointerAndPresetByScripts) {
    PlayedPiece piece(R"(
piece "P"
variable other
interaction "I"
    field = 20 20 120 40
    field_length = "8"
    script
        if Tries = 1 then PresetEntry := "one two!"
        other := Tries
    calculation "" text_entry
        any_text
        script
            Note("<" ^ EntryText ^ ">")
)");
    // The first entry is a. The script then presets "one two!", where the double click selects the
    // first word and six replaces it. On the last pass the field still has that text; at 8
    // characters it is full, so the ! is dropped.
    EXPECT_EQ(
        piece.Play("wait 100\ntype a\nkey Enter\nwait 100\ndouble 25,28\ntype six\nkey Enter\nwait 100\n"
                   "key End\ntype !\nkey Enter\nwait 100\n"),
        "<a><six two!><six two!>");
}

TEST(Fields, LeaveTheCaretToADialogAndGetItBack) {
    PlayedPiece piece(R"(
piece "P"
    size = 640x480
interaction "Always"
    navigate "Find" button
        perpetual
        branch = return
        area = 20 280 100 310
        destination = find
interaction "I"
    field = 320 340 540 370
    calculation "" text_entry
        any_text
)");
    // Each pair of shots is taken half a second apart, so that a blinking caret is on in one and
    // off in the other.
    piece.Play(
        "wait 100\nclick 60,295\nwait 300\ntype cat\nshot dialog-1.png\nwait 500\nshot dialog-2.png\n"
        "key Esc\nwait 50\nshot field-1.png\nwait 500\nshot field-2.png\n");
    // The part of the lesson left of the dialog, and the field with a small margin around it.
    const platform::Rect lesson(0, 0, 200, 480), field(310, 335, 540, 370);
    // A caret changes the number of black pixels in its area, so unequal counts mean that it
    // blinks there.
    const auto blinks = [&](const std::string& name, const platform::Rect& area) {
        return piece.Shot(name + "-1.png").Count(0, area) != piece.Shot(name + "-2.png").Count(0, area);
    };
    // While the dialog is open its caret blinks and the field's does not; after Esc it is the
    // other way round. The dialog's area ends at 335, just above the field.
    EXPECT_TRUE(blinks("dialog", {200, 0, 640, 335}));
    EXPECT_FALSE(blinks("dialog", lesson) || blinks("dialog", field));
    EXPECT_TRUE(blinks("field", field));
}

TEST(Fields, KeepWhatWasTypedIntoThemDuringACall) {
    // One visit clicks the hot text, which calls "Word", and then the hot text there, which leaves
    // the framework and returns to the field.
    const std::string visit = "wait 100\nclick 6,12\nwait 600\nclick 6,212\nwait 600\n";
    // The book erases either the listed icon or everything on entry; the half-typed text must
    // survive both.
    for (const char* erased : {"listed", "everything"}) {
        PlayedPiece piece(std::string(R"(
piece "P"
    resumes
style "default" font "Courier New" size 15
style "hot" hot click
calculation "Before"
    script
        PresetEntry := "your name"
interaction "I"
    field = 20 120 220 140
    text 0,0 300,100 "<hot: calls \"Word\">x"
    calculation "*" text_entry
        any_text
        script
            Note("<" ^ EntryText ^ ">")
framework "Glossary"
    list entry
        erase "First"
            erases = )") + erased +
                          R"(
    display "Word"
        text 0,200 300,230 "<hot: exit_framework>x"
)");
        // The letters bob replace the preset "your name", and by is typed after the return.
        // Nothing is entered yet, so the log is empty and the unfinished text must be saved with
        // the run.
        EXPECT_EQ(piece.Play("wait 100\ntype bob\n" + visit + "type by\n"), "") << erased;
        // The resumed run makes the visit again before Enter, so the text has come through two
        // calls and a new session.
        EXPECT_EQ(piece.Play(visit + "key Enter\nwait 100\n"), "<bobby>") << erased;
    }
}

TEST(Fields, TakeNoMoreThanFits) {
    PlayedPiece piece(R"(
piece "P"
interaction "I"
    field = 20 20 80 25
    calculation "*" text_entry
        script
            Note(CharCount > 2 & CharCount < 8)
)");
    // The field is 60 pixels wide, so of sixteen wide letters only three to seven may be taken.
    // The script logs 1 for true, which does not depend on the exact width of the font.
    EXPECT_EQ(piece.Play("wait 100\ntype MMMMMMMMMMMMMMMM\nkey Enter\nwait 100\n"), "1");
}

TEST(Fields, AreCutAndPastedIntoWhileTheyHaveTheKeyboard) {
    PlayedPiece piece(R"(
piece "P"
interaction "I"
    calculation "" conditional
        condition = "Key = \"F2\" & CharCount = 2 & TextCut() + TextPaste() + TextPaste() = 0"
        auto_match = while_true
        branch = exit_interaction
        script
            Note(EntryText)
    calculation "never" text_entry
)");
    // ShiftHome selects ab, the cut empties the field and the two pastes put it in twice. The
    // calls stand in the condition and not in the script, so they run while the field still has
    // the keyboard.
    EXPECT_EQ(piece.Play("wait 100\ntype ab\nkey ShiftHome\nwait 100\nkey F2\nwait 100\n"), "abab");
}

// As an Edit menu does it: taking a response, also that of another interaction, takes the keyboard from the field.
TEST(Fields, ShareTheClipboardWithMenusAndOtherPrograms) {
    PlayedPiece piece(R"(
piece "P"
interaction "Edit"
    calculation "Copy" menu
        keys = "C"
        perpetual
        branch = return
        script
            TextCopy()
    calculation "Paste" menu
        keys = "V"
        perpetual
        branch = return
        script
            TextPaste()
interaction "I"
    field = 20 20 320 40
    calculation "F2" keypress
        script
            TextCut()
    calculation "*" text_entry
        branch = exit_interaction
        script
            Note(EntryText ^ ".")
calculation "After"
    script
        TextPaste()
        Note(EntryText@"I")
wait "Stay"
    ends_by_click
)");
    // CtrlC copies é! through a menu of another interaction. Then another program's text is pasted
    // at the start, which leaves the caret before é!, so ShiftEnd and F2 cut just that and put it
    // back on the clipboard. After this the entry starts anew with a and two pastes. The TextPaste
    // in "After" has no field to go to and changes nothing, so the same text is logged twice.
    EXPECT_EQ(piece.Play("wait 100\ntype é!\nkey ShiftHome\nkey CtrlC\nwait 100\nclipboard\ncopy no #1 für \n"
                         "key Home\nkey CtrlV\nwait 100\nkey ShiftEnd\nkey F2\nwait 100\nclipboard\n"
                         "type a\nkey CtrlV\nkey CtrlV\nwait 100\nkey Enter\nwait 100\n"),
              "a\xE9!\xE9!.a\xE9!\xE9!");
    // The two lines are the clipboard after the copy and after the cut. The second shows that the
    // cut has replaced the other program's text.
    EXPECT_EQ(piece.output(), "clipboard \"é!\"\nclipboard \"é!\"\n");
}

}  // namespace
}  // namespace player
