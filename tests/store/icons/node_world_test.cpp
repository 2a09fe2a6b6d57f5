/*
 * Opens pieces from memory and checks what the icon world reads from them: the tree, settings,
 * items and titles. A test takes a stored sample, perhaps with some bytes changed, or has
 * MakeTestPiece turn a short text into a piece. Open then fills the record store and, on top of
 * it, the world, both of which are kept by slot for the whole process. The fixture therefore
 * closes the slots after each test.
 */
#include "player/store/icons/node_world.h"

#include <gmock/gmock.h>

#include <random>

#include "player/store/icons/node_page.h"
#include "player/store/pieces/piece_file.h"
#include "player/store/records/record_store.h"
#include "tests/store/test_pieces.h"

namespace player {
namespace {

using testing::ElementsAre;

class NodeWorldTest : public testing::Test {
 protected:
    ~NodeWorldTest() override {
        for (uint16_t slot = 1; slot <= kLastSlot; ++slot) WorldClose(slot);
    }
    // The world reads through the record store, so that one comes first. A failure in either
    // closes the slot again, and the test can open the next piece there.
    static ErrorCode Open(Bytes piece, uint16_t slot = kPieceSlot) {
        RecordStoreOpenParams params;
        params.slot = slot;
        params.bytes = std::make_unique<MemoryFile>(std::move(piece));
        ErrorCode error = OpenRecordStore(std::move(params));
        if (error == ErrorCode::kOk) error = WorldOpen(slot);
        if (error != ErrorCode::kOk) WorldClose(slot);
        return error;
    }
    static std::vector<unsigned> Walk(unsigned from, NodeWalk walk) {
        std::vector<unsigned> numbers;
        EXPECT_EQ(NodeForEachChild(MakeId(kPieceSlot, from), walk,
                                   [&numbers](NodeId icon) {
                                       numbers.push_back(NumberOf(icon));
                                       return true;
                                   }),
                  0U);
        return numbers;
    }
    static NodeId Icon(std::string_view title) { return NodeFindByName(kPieceSlot, title).icon; }
};

TEST_F(NodeWorldTest, FindsCursorsButNotLinksInARecordOfAnotherType) {
    // Both words name the same record, whose type 55 fits neither. It is taken for the cursors all
    // the same, but counts as missing for the links.
    ASSERT_EQ(Open(MakeTestPiece(R"(
        piece "Types"
            word 48 = record "Odd"
            word 10 = record "Odd"
        record "Odd" type 55 = u16 0
    )")),
              ErrorCode::kOk);
    EXPECT_NE(WorldRecordOfType(kPieceSlot, kCursorsRecord), 0U);
    EXPECT_EQ(WorldRecordOfType(kPieceSlot, kLinksRecord), 0U);
    EXPECT_EQ(WorldRecordOfType(kPieceSlot, kButtonsRecord), 0U);
}

TEST_F(NodeWorldTest, AllFormsOfAPieceReadAlike) {
    // The three files hold one piece: p0b with big-endian numbers, p0z with packed records.
    for (const char* name : {"p0.q6r", "p0z.q6r", "p0b.q6r"}) {
        ASSERT_EQ(Open(ReadCase(name)), ErrorCode::kOk) << name;
        EXPECT_EQ(GetPieceTitle(), "Demo") << name;
        NodeId intro = Icon("intro");
        EXPECT_EQ(intro, MakeId(kPieceSlot, 7)) << name;
        EXPECT_EQ(NodeGetType(intro), kMapIcon);
        EXPECT_EQ(NodeGetParent(intro), MakeId(kPieceSlot, 1));
        EXPECT_EQ(NodeFirstChild(MakeId(kPieceSlot, 1)), intro);
        EXPECT_EQ(NodeGetProperty(MakeId(kPieceSlot, 1), 0x200, 0x102), 1) << name;
        EXPECT_FALSE(NodeIsValid(MakeId(kPieceSlot, 8)));
        EXPECT_FALSE(NodeIsValid(MakeId(kPieceSlot, 0)));
        WorldClose(kPieceSlot);
    }
}

TEST_F(NodeWorldTest, DamagedPiecesAreRefusedOrReadAsFarAsTheyGo) {
    Bytes piece = ReadCase("p0.q6r");
    Bytes damaged = piece;
    damaged[1339] = 0;  // the root has no type
    EXPECT_EQ(Open(damaged), ErrorCode::kMemoryFull);
    damaged = ReadCase("p0z.q6r");
    damaged[277] = 0xBB;  // the node table's size is off by one
    EXPECT_EQ(Open(damaged), ErrorCode::kRecordMissing);

    damaged = piece;
    StoreU16(&damaged[1498], 7);  // the last icon is its own next sibling
    StoreU16(&damaged[1496], 7);  // and its own parent
    StoreU16(&damaged[1500], 7);  // and child
    ASSERT_EQ(Open(damaged), ErrorCode::kOk);
    // Links in a circle must not hold a walk for ever. Here it has to give up after nine visits at
    // most.
    for (int walk = 0; walk <= 9; ++walk) EXPECT_LE(Walk(7, static_cast<NodeWalk>(walk)).size(), 9U) << walk;
    EXPECT_EQ(NodeLastChild(MakeId(kPieceSlot, 7)), MakeId(kPieceSlot, 7));
    EXPECT_FALSE(NodeIsAncestor(MakeId(kPieceSlot, 7), MakeId(kPieceSlot, 1)));
    WorldClose(kPieceSlot);

    damaged = piece;
    StoreU16(&damaged[1344], 0xFFFF);  // the root's first child is on a page that isn't there
    ASSERT_EQ(Open(damaged), ErrorCode::kOk);
    NodeId nowhere = NodeFirstChild(MakeId(kPieceSlot, 1));
    EXPECT_EQ(NodeGetType(nowhere), kNoIcon);
    EXPECT_TRUE(WorldNodeDataPtr(nowhere).empty());
    NodeRecordPtr(nowhere).type = kMapIcon;  // lost at once
    // Writing to an icon that isn't there reports no error, though nothing is kept. The result
    // therefore doesn't tell a caller that the data is lost.
    EXPECT_EQ(WorldSetNodeItemData(nowhere, 5, piece), ErrorCode::kOk);
    EXPECT_EQ(NodeGetType(nowhere), kNoIcon);
    EXPECT_TRUE(WorldNodeDataPtr(nowhere).empty());
}

// Any byte may be anything: nothing crashes, hangs or reads outside (the sanitizers watch).
TEST_F(NodeWorldTest, RandomDamageDoesNoHarm) {
    // The fixed seed gives the same damage on each run, so a failing round can be repeated.
    std::mt19937 random(6);
    for (int round = 0; round < 3000; ++round) {
        Bytes piece = ReadCase(round % 3 == 0 ? "p0.q6r" : round % 3 == 1 ? "p0b.q6r" : "p0z.q6r");
        // The limit is drawn again before each pass, so one to four bytes are overwritten. The
        // first 32 bytes are spared.
        for (unsigned i = 0; i < 1 + random() % 4; ++i)
            piece[32 + random() % (piece.size() - 32)] = random() & 0xFF;
        if (Open(std::move(piece)) != ErrorCode::kOk) continue;
        for (unsigned number : {0U, 1U, 7U, 8U, 300U}) {
            NodeId icon = MakeId(kPieceSlot, number);
            for (int walk = 0; walk <= 9; ++walk)
                NodeForEachChild(icon, static_cast<NodeWalk>(walk), NodeIsValid);
            GetIconTitle(icon);
            NodeGetProperty(icon, 0x4FF, 2);
        }
        Icon("intro");
        WorldClose(kPieceSlot);
    }
}

TEST_F(NodeWorldTest, WalksTheTree) {
    // The numbers behind the titles are those the icons get. The pages of a framework are numbered
    // before its lists, so Page 1 is 12 although it's written after Exit, which is 16.
    ASSERT_EQ(Open(MakeTestPiece(R"(
        piece "Tree"
        map "A"                    # 7
            interaction "B"        # 8
                calculation "C"    # 9
                calculation "D"    # 10
            framework "Book"       # 11
                list 3
                    display "Entry"     # 14
                    erase "Entry 2"     # 15
                list 4
                    wait "Exit"         # 16
                display "Page 1"   # 12
                display "Page 2"   # 13
        map "Z"                    # 17
    )")),
              ErrorCode::kOk);
    EXPECT_THAT(Walk(1, NodeWalk::kChildren), ElementsAre(7, 17));
    EXPECT_THAT(Walk(7, NodeWalk::kBelow), ElementsAre(8, 9, 10, 11, 12, 13, 14, 15, 16));
    EXPECT_THAT(Walk(11, NodeWalk::kSelfAndBelow), ElementsAre(11, 12, 13, 14, 15, 16));
    // Here an icon comes after everything below it: 9 and 10 before 8, and 7 itself last.
    EXPECT_THAT(Walk(7, NodeWalk::kBelowUpwardsAndSelf), ElementsAre(9, 10, 8, 12, 13, 14, 15, 16, 11, 7));
    EXPECT_THAT(Walk(7, NodeWalk::kNextSiblings), ElementsAre(17));
    EXPECT_THAT(Walk(9, NodeWalk::kAncestors), ElementsAre(8, 7, 1));
    EXPECT_EQ(Walk(1, NodeWalk::kAll).size(), 17U);
    // Returning false ends the walk, and its result is the icon where it ended.
    EXPECT_EQ(NodeForEachChild(Icon("A"), NodeWalk::kBelow,
                               [](NodeId icon) { return NodeGetType(icon) != kWaitIcon; }),
              Icon("Exit"));

    EXPECT_EQ(NodePrevSibling(Icon("Entry 2")), Icon("Entry"));
    // Siblings are those of one list: Entry opens list 3, so the pages in the same framework don't
    // count.
    EXPECT_EQ(NodePrevSibling(Icon("Entry")), 0U);
    EXPECT_EQ(NodeBranchSlot(Icon("Book"), Icon("Exit")), 4);
    EXPECT_EQ(NodeBranchPosition(Icon("Entry 2")), 2);
    EXPECT_EQ(NodeCountChildren(Icon("Book"), 3), 2);
    // The position comes first and the list last: list 2 holds the two pages, so asking for a
    // third gives 0.
    EXPECT_EQ(NodeNthChild(2, Icon("Book"), 2), Icon("Page 2"));
    EXPECT_EQ(NodeNthChild(3, Icon("Book"), 2), 0U);
    EXPECT_EQ(NodeListHead(Icon("A"), 3), 0U);
    EXPECT_TRUE(NodeIsInBranch(Icon("Page 1")));
    EXPECT_FALSE(NodeIsInBranch(Icon("Exit")));
    EXPECT_TRUE(NodeHangsInContainer(Icon("C")));
    EXPECT_TRUE(NodeIsAncestor(Icon("C"), Icon("A")));
    EXPECT_TRUE(NodeIsAncestor(Icon("C"), Icon("C")));
    EXPECT_EQ(NodeContainerAncestor(Icon("D")), Icon("B"));
    EXPECT_EQ(NodeContainerAncestor(Icon("B")), 0U);
}

TEST_F(NodeWorldTest, ReadsAndWritesSettings) {
    ASSERT_EQ(Open(MakeTestPiece(R"(
        piece "Settings"
        interaction "Ask"
            property 0x208 0x430 = 3
            property 0x404 2 = icon "Shown"
            calculation "Spot" kind 3
                property 0x301 1 = 0x30      # a rectangle, byte for byte: -2000, 5, 100, -7
                property 0x302 1 = 0xF8
                property 0x303 2 = 5
                property 0x305 2 = 100
                property 0x307 2 = 0xFFF9
                property 0x10B 0x204 = 1
        display "Shown"
            property 0x200 0x80F = 0
            property 0x200 0xFF = 0x0A
            item 5 = u32 77
            item 6 = i16 1 2 3 4
    )")),
              ErrorCode::kOk);
    NodeId spot = Icon("Spot");
    // The edges are put right on reading: the bytes 0x30 and 0xF8 make -2000, which is raised to
    // -1000, and the bottom of -7 is moved to the top, 5, so the height is 0 and not negative.
    EXPECT_EQ(NodeGetKindRect(spot), platform::Rect(-1000, 5, 100, 5));
    EXPECT_TRUE(NodeGetKindFlag(spot));
    // With a first number of 0 the second one is the number of a known setting: 0 is the kind, and
    // 7 the bits that the text sets as 0x208 0x430.
    EXPECT_EQ(NodeGetProperty(spot, 0, 0), 3);
    EXPECT_EQ(NodeGetLinkedNode(Icon("Ask")), Icon("Shown"));
    EXPECT_EQ(NodeGetProperty(Icon("Ask"), 0, 7), 3);

    NodeId shown = Icon("Shown");
    // The low byte of 0x308 is a mask and the high one a shift: 0x0A & 0x08 is 8, and 8 >> 3 is 1.
    // The mask 0x04 of 0x204 meets no bit of 0x0A.
    EXPECT_EQ(NodeGetProperty(shown, 0x200, 0x308), 1);
    EXPECT_EQ(NodeGetProperty(shown, 0x200, 0x102), 1);
    EXPECT_EQ(NodeGetProperty(shown, 0x200, 0x204), 0);
    EXPECT_EQ(NodeGetProperty(shown, 0x100, 0xFF), 0);  // an icon without a kind
    // Putting 2 into the mask 0xC0 makes 2 << 6, or 0x80, in a byte that 0x403 reads as well.
    NodeSetProperty(shown, 0x203, 0x6C0, 2);
    EXPECT_EQ(NodeGetProperty(shown, 0x403, 1), 0x80);
    NodeSetProperty(shown, 0, 10, 1);
    EXPECT_EQ(NodeGetProperty(shown, 0x206, 0x204), 1);
    EXPECT_EQ(NodeGetProperty(shown, 0x4F0, 2), 0);  // behind its settings

    EXPECT_EQ(WorldReadNodeItem4(shown, 5), 77U);
    // Item 6 has eight bytes, and a read of four refuses it rather than give half.
    EXPECT_EQ(WorldReadNodeItem4(shown, 6), std::nullopt);
    EXPECT_EQ(WorldReadNodeObject(shown, 6), platform::Rect(1, 2, 3, 4));
    EXPECT_EQ(WorldSetNodeItemData(shown, 5, {}), ErrorCode::kOk);
    EXPECT_EQ(WorldReadNodeItem4(shown, 5), std::nullopt);
    EXPECT_EQ(WorldStoreNodeData(shown), ErrorCode::kPackagedTable);
}

TEST_F(NodeWorldTest, FindsTitles) {
    struct Case {
        const char* title;
        uint16_t hash;
    };
    // Case doesn't change a hash, not even for the accented letters 0xC9 and 0xE9. A byte above
    // 0x7F counts as a negative number, so 0xE9 alone gives 0xFFE9, and the empty title gives 1.
    for (auto [title, hash] : {Case{"intro", 0x8DF7},
                               {"menu", 0x23BD},
                               {"untitled", 0x7E9A},
                               {"lesson 12", 0xC8F0},
                               {"\xE9", 0xFFE9},
                               {"caf\xE9", 0x2051},
                               {"CAF\xC9", 0x2051},
                               {"", 1}}) {
        EXPECT_EQ(TitleHash(title), hash) << title;
    }
    EXPECT_TRUE(IsPlaceholderTitle("UNTITLED"));
    EXPECT_FALSE(IsPlaceholderTitle("Untitled 2"));
    // A piece with and without its hashes must give the same answers.
    for (const char* hashed : {"", "unhashed"}) {
        ASSERT_EQ(Open(MakeTestPiece(std::string("piece \"P\"\n  ") + hashed +
                                     "\nmap \"Menu\"\nmap \"MENU\"\nmap \"One\"\n")),
                  ErrorCode::kOk);
        // Menu and MENU both match, so the first find isn't unique. Searching on behind it finds
        // the second, which is unique because nothing after it matches.
        FoundNode menu = NodeFindByName(kPieceSlot, "menu");
        EXPECT_EQ(menu.icon, MakeId(kPieceSlot, 7));
        EXPECT_FALSE(menu.unique);
        menu = NodeFindByName(kPieceSlot, "menu", menu.icon);
        EXPECT_EQ(menu.icon, MakeId(kPieceSlot, 8));
        EXPECT_TRUE(menu.unique);
        EXPECT_EQ(Icon("two"), 0U);
        WorldClose(kPieceSlot);
    }
}

TEST_F(NodeWorldTest, ReadsPiecesOfManyPages) {
    std::string text = "piece \"Large\"\n";
    for (int i = 0; i < 1000; ++i)
        text += "display \"Icon " + std::to_string(i) + "\"\n    item 5 = u16 " + std::to_string(i) + "\n";
    ASSERT_EQ(Open(MakeTestPiece(text)), ErrorCode::kOk);
    // Several of these lie around multiples of 256: icon 249 is number 256 and icon 505 is 512.
    // Each item holds its own index, so data from a wrong place would show.
    for (int i : {0, 248, 249, 250, 505, 999}) {
        NodeId icon = Icon("Icon " + std::to_string(i));
        EXPECT_EQ(icon, MakeId(kPieceSlot, static_cast<unsigned>(7 + i)));
        EXPECT_EQ(LoadU16(WorldGetNodeItemPtr(icon, 5).data()), i);
    }
    EXPECT_EQ(NodeCountChildren(MakeId(kPieceSlot, 1), 2), 1000);
}

}  // namespace
}  // namespace player
