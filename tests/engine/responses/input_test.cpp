// Presses and keys on their way: none is lost, none is taken twice.
#include <gtest/gtest.h>

#include "tests/engine/played_piece.h"

namespace player {
namespace {

TEST(Clicks, OnTheGroundCountOnlyWithinFivePixels) {
    PlayedPiece piece(R"(
piece "P"
wait "W"
    ends_by_click
calculation "After"
    script
        Note("over")
)");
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
    EXPECT_EQ(
        piece.Play("wait 100\npress 20,20\nwait 100\nshot held.png\nfocus off\nwait 3000\nshot lost.png\n"
                   "focus on\nrelease 20,20\nwait 300\n"),
        "late");
    EXPECT_EQ(piece.Shot("held.png").At(40, 15), 0x000000u);
    EXPECT_EQ(piece.Shot("lost.png").At(40, 15), 0xFFFFFFu);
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
    EXPECT_EQ(piece.Play("wait 100\ntype xcat\nkey Enter\ntype dog\nkey Enter\nwait 100\n"), "<cat><dog>");
}

TEST(Fields, AreEditedByPointerAndPresetByScripts) {
    PlayedPiece piece(R"(
piece "P"
variable other
interaction "I"
    field = 20 20 120 40
    script
        if Tries = 1 then PresetEntry := "one two"
        other := Tries
    calculation "" text_entry
        any_text
        script
            Note("<" ^ EntryText ^ ">")
)");
    EXPECT_EQ(
        piece.Play("wait 100\ntype a\nkey Enter\nwait 100\ndouble 25,28\ntype six\nkey Enter\nwait 100\n"
                   "key End\ntype !\nkey Enter\nwait 100\n"),
        "<a><six two><six two!>");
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
    EXPECT_EQ(piece.Play("wait 100\ntype MMMMMMMMMMMMMMMM\nkey Enter\nwait 100\n"), "1");
}

TEST(Fields, ShareTheClipboardWithScripts) {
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
    EXPECT_EQ(piece.Play("wait 100\ntype ab\nkey ShiftHome\nwait 100\nkey F2\nwait 100\n"), "abab");
}

TEST(Fields, ShareTheClipboardWithOtherPrograms) {
    PlayedPiece piece(R"(
piece "P"
interaction "I"
    calculation "" conditional
        condition = "Key = \"F2\" & CharCount = 2 & TextCopy() = 0"
        auto_match = while_true
        branch = exit_interaction
    calculation "never" text_entry
interaction "J"
    calculation "" conditional
        condition = "Key = \"F3\" & TextPaste() = 0"
        auto_match = while_true
        branch = exit_interaction
        script
            Note(EntryText)
    calculation "never" text_entry
)");
    EXPECT_EQ(
        piece.Play("clipboard\nwait 100\ntype é!\nkey ShiftHome\nwait 100\nkey F2\nwait 100\nclipboard\n"
                   "copy no #1 für\nkey F3\nwait 100\n"),
        "no #1 f\xFCr");
    EXPECT_EQ(piece.output(), "clipboard \"\"\nclipboard \"é!\"\n");
}

}  // namespace
}  // namespace player
