/*
 * Checks how button states borrow from one another and how large a button comes out for its label.
 * The last test runs a small piece and registers a player that records which sound a state hands
 * over.
 */
#include "player/engine/buttons/button_definitions.h"

#include <gtest/gtest.h>

#include "player/engine/buttons/button_drawing.h"
#include "tests/engine/piece_run.h"

namespace player {
namespace {

using enum ButtonState;

TEST(ButtonDefinitions, CheckedStatesBorrowFromTheirTwinThenFromCheckedThenFromUp) {
    ButtonDef def = BorrowingButton(kPictureButton);
    auto lender = [&](ButtonState state) { return ResolveState(def, state, ButtonAspect::kPicture); };
    EXPECT_EQ(lender(kCheckedDisabled), kUp);
    // Once the checked up state owns a picture, the checked states prefer it to up, while the
    // unchecked over state still goes straight to up.
    def[kCheckedUp].OwnFrame(2);
    EXPECT_EQ(lender(kCheckedOver), kCheckedUp);
    EXPECT_EQ(lender(kOver), kUp);
    def[kOver].OwnFrame(1);
    EXPECT_EQ(lender(kCheckedOver), kOver);
    // Each aspect is resolved by itself: the frames set above do not affect the label.
    EXPECT_EQ(ResolveState(def, kCheckedOver, ButtonAspect::kLabel), kUp);
}

TEST(ButtonDefinitions, BoundsSuitTheLabel) {
    PieceRun run("piece \"Empty\"\n");
    auto bounds = [](uint16_t number, std::string_view label) {
        return ButtonBounds({kPieceSlot, number}, label, {}, false);
    };
    EXPECT_EQ(bounds(6, "").width(), 32);
    EXPECT_GE(bounds(6, "").height(), 20);
    EXPECT_GT(bounds(6, "A long label").width(), 80);
    // Button 1 is the same as button 6 with four more pixels on each side.
    EXPECT_EQ(bounds(1, "Label"), bounds(6, "Label").Inset(-4, -4));
    EXPECT_TRUE(bounds(13, "Label").empty());
}

TEST(ButtonDefinitions, BorrowedSoundIsHandedToItsPlayer) {
    // State 2 owns a sound, which state 6 borrows.
    PieceRun run(R"(
piece "Sounds"
record "Sound" type 35
    item 3 = u16 2 0 u32 0 9
    item 10 = u8 7 8
record "Buttons" type buttons
    item 52 = u8 1 0 u16 9 9 0 record "Sound" zeros 36 u8 8 zeros 71 u8 4 zeros 35
)");
    // Being static, the list can be used in the callback without a capture.
    static std::vector<std::pair<RecordId, Bytes>> played;
    SetButtonSoundPlayer([](IconRecordList records, Bytes media) {
        played.emplace_back(IconRecordListRecord(records, 1), media);
    });
    PlayButtonStateSound({kPieceSlot, 52}, kUp);
    PlayButtonStateSound({kPieceSlot, 52}, kCheckedDown);
    // The player stays registered beyond this test, so it is taken out here.
    SetButtonSoundPlayer(nullptr);
    // There is one entry: the up state has no sound to play, and the checked down state plays the
    // one it borrows.
    EXPECT_EQ(played, (decltype(played){{MakeId(kPieceSlot, 9), {7, 8}}}));
}

}  // namespace
}  // namespace player
