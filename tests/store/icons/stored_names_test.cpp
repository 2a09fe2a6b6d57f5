/*
 * Checks the words that stand for numbers in the text of a piece. One piece written both ways must
 * give the same bytes, a word in the wrong place must be reported with its line, and for each kind
 * of icon a word may lead to one setting only.
 */
#include <gtest/gtest.h>

#include "tests/store/test_pieces.h"
#include "tools/piece/stored_names.h"

namespace player {
namespace {

TEST(StoredNames, WordsMakeTheSamePieceAsNumbers) {
    // The three words resumes, caption and size share one byte, written as 0xE8 below. The word
    // computed_area sets one bit for a button and another for a hot spot, so it can only be looked
    // up together with its icon.
    EXPECT_EQ(MakeTestPiece(R"(piece "P"
    resumes
    caption = no
    size = 832x624
    window = i16 0 0 400 300
record "r" type bitmap = u8 1
decision "D"
    repeat = until_key
    display "Path"
        pauses_after
        positioning = in_area
interaction "I"
    button "Yes"
        area = 1 2 3 4
        branch = return
        computed_area
    wait "Spot" hot_spot
        computed_area
        countdown
framework "F"
    list exit
        navigate "N"
            target = icon "D"
)"),
              MakeTestPiece(R"(piece "P"
    property 0x200 0xFF = 0xE8
    item 21 = i16 0 0 400 300
record "r" type 53 = u8 1
decision "D"
    property 0x400 1 = 0x80
    display "Path" kind 1
        property 0x300 1 = 0x20
        property 0x406 1 = 0x40
interaction "I"
    map "Yes" kind 7
        property 0x301 2 = 1
        property 0x303 2 = 2
        property 0x305 2 = 3
        property 0x307 2 = 4
        property 0x300 1 = 0x30
        property 0x30B 1 = 0x20
    wait "Spot" kind 3
        property 0x30B 1 = 0x04
        property 0x400 1 = 0x10
framework "F"
    list 4
        navigate "N"
            property 0x400 2 = 7
)"));
}

TEST(StoredNames, WordsOutOfPlaceAreMistakes) {
    for (const char* line : {"resumes", "repeat = sometimes", "repeat", "branch = return", "button \"B\""}) {
        auto made = piece::MakePiece(std::string("piece \"P\"\ndecision \"D\"\n    ") + line);
        ASSERT_FALSE(made) << line;
        EXPECT_EQ(made.error().line, 3) << line;
    }
}

// A word that two rows share would hide the second one.
TEST(StoredNames, NoIconHasAWordTwice) {
    for (uint8_t parent : {kNoIcon, kInteractionIcon, kDecisionIcon, kSoundIcon}) {
        // One number runs through the types 1 to 15, each with the kinds 0 to 15.
        for (unsigned each = 16; each < 256; ++each) {
            NodeRecord node;
            node.type = static_cast<uint8_t>(each / 16);
            node.kind = static_cast<uint8_t>(each % 16);
            piece::Owners icon = piece::OwnersOf(node, parent);
            for (const piece::SettingName& setting : piece::SettingNames()) {
                if ((setting.owners & icon) == 0) continue;
                // The rows are compared by address, so an earlier row with the same word fails
                // here.
                ASSERT_EQ(piece::FindSetting(setting.word, icon), &setting) << setting.word;
                ASSERT_EQ(piece::FindItem(setting.word, icon), nullptr) << setting.word;
            }
        }
    }
}

}  // namespace
}  // namespace player
