/*
 * Opens pieces from files on test drives and checks what the player then knows, reports and leaves
 * on the drive. TryOpenPiece reads a file into the record store and the icon world and binds its
 * libraries; ClosePiece takes all of this down again. Questions, messages and record sessions go
 * through the functions of a PieceHost, so a test changes them, calls SetPieceHost again and then
 * opens. The tests at the end take the piece maker and the search for lost records by themselves,
 * without a host.
 */
#include "player/store/pieces/piece_file.h"

#include <gmock/gmock.h>

#include "player/core/internal_error.h"
#include "player/store/files/file_layer.h"
#include "player/store/icons/node_record.h"
#include "player/store/pieces/library_links.h"
#include "player/store/records/record_file.h"
#include "player/store/records/record_store.h"
#include "tests/platform/test_drives.h"
#include "tests/store/quiet_piece_host.h"
#include "tests/store/test_pieces.h"
#include "tools/piece/lost_table.h"

namespace player {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class PieceFileTest : public testing::Test {
 protected:
    PieceFileTest() {
        host.showOpenFailure = [this](const std::string& file, const std::string& reason) {
            messages.push_back(file + ": " + reason);
        };
        // The records lie beside the piece: D:\KEEPS.Q6R has D:\KEEPS.rec.
        host.recordsFile = [](const FileSpec& piece) {
            FileSpec records = piece;
            EXPECT_EQ(records.SetExtension("rec"), ErrorCode::kOk);
            return records;
        };
        SetPieceHost(host);
    }
    ~PieceFileTest() override {
        // The piece is closed while its host is still there. The host then goes before the fixture
        // that its functions refer to.
        ClosePiece();
        SetPieceHost({});
    }
    static void Write(std::string_view path, const Bytes& bytes) {
        ASSERT_EQ(platform::ReplaceFile(path, bytes), platform::FileError::kNone);
    }

    TestDrives drives;
    PieceHost host = QuietPieceHost();
    std::vector<std::string> messages;
};

TEST_F(PieceFileTest, OpensAndNamesAPiece) {
    Write("D:\\Lesson.q6r", ReadCase("p0.q6r"));
    // The titles keep the spelling asked for here and not that of the file, and the folder comes
    // from the current drive.
    EXPECT_TRUE(TryOpenPiece(FileSpec("lesson.Q6R")));
    EXPECT_TRUE(PieceIsOpen());
    EXPECT_EQ(GetPieceTitle(), "Demo");
    EXPECT_EQ(GetPieceFileTitle(), "lesson");
    EXPECT_EQ(GetIconTitle(MakeId(kPieceSlot, 1)), "lesson.Q6R");
    EXPECT_EQ(PieceFile().GetFolder(), "D:\\");
    ClosePiece();
    EXPECT_FALSE(PieceIsOpen());
    EXPECT_TRUE(PieceFile().empty());
    EXPECT_FALSE(WorldSlotIsOpen(kPieceSlot));
    EXPECT_THAT(messages, IsEmpty());
}

// The positions of its header and of its packaged table count from the start of the program.
TEST_F(PieceFileTest, OpensAPieceBehindAProgram) {
    // An odd start shows that no position is taken for a multiple of two or four.
    constexpr uint32_t kStart = 1001;
    Bytes piece = ReadCase("p0z.q6r");
    const uint32_t tableSize = LoadU32(&piece[44]), table = LoadU32(&piece[52]);
    std::vector<size_t> positions = {36, 52};
    // An entry begins with the position of its record, so its first four bytes move too: 100
    // becomes 1101.
    for (size_t at = table; at < table + tableSize; at += kPackagedEntrySize) positions.push_back(at);
    for (size_t at : positions) StoreU32(&piece[at], LoadU32(&piece[at]) + kStart);
    Bytes program = {'M', 'Z'};
    program.resize(kStart);
    // The number at 0x20 tells the reader where in the program the piece begins.
    StoreU32(&program[0x20], kStart);
    program.insert(program.end(), piece.begin(), piece.end());
    Write("D:\\BOUND.EXE", program);
    ASSERT_TRUE(TryOpenPiece(FileSpec("BOUND.EXE")));
    EXPECT_TRUE(GetRecordFile(kPieceSlot)->header().packagedTable);
    EXPECT_EQ(GetPieceTitle(), "Demo");
    EXPECT_EQ(GetPieceFileTitle(), "BOUND");
}

TEST_F(PieceFileTest, SaysWhyAPieceDoesNotOpen) {
    Bytes piece = ReadCase("p0.q6r");
    Write("D:\\CUT.Q6R", Bytes(piece.begin(), piece.begin() + 60));
    // CUT is already written, so each of the two files has a single fault.
    piece[12] = 0xF9;
    Write("D:\\OLD.Q6R", piece);
    EXPECT_FALSE(TryOpenPiece(FileSpec("D:\\NONE.Q6R")));
    EXPECT_FALSE(TryOpenPiece(FileSpec("D:\\CUT.Q6R")));
    EXPECT_FALSE(TryOpenPiece(FileSpec("D:\\OLD.Q6R")));
    EXPECT_THAT(messages, ElementsAre("NONE.Q6R: no such file or directory",
                                      "CUT.Q6R: file is damaged or not a Tessaly file",
                                      "OLD.Q6R: file format is too old"));
    EXPECT_FALSE(PieceIsOpen());
    EXPECT_TRUE(PieceFile().empty());
}

// What becomes of the learner's file when it can't be resumed from.
TEST_F(PieceFileTest, NeverLosesRecordsOfOthers) {
    std::string keeps = "piece \"Keeps records\"\n    resumes\n";
    Write("D:\\KEEPS.Q6R", MakeTestPiece(keeps));
    Write("D:\\PLAIN.Q6R", MakeTestPiece("piece \"Plain\"\n"));
    ErrorCode opening = ErrorCode::kOk;
    std::vector<std::string> fresh;
    host.openRecordSession = [&opening](const FileSpec&, bool) { return opening; };
    host.newRecordSession = [&fresh](const FileSpec* records) {
        fresh.push_back(records ? records->GetName() : "none");
        return ErrorCode::kOk;
    };
    SetPieceHost(host);

    struct Case {
        ErrorCode error;
        const char* piece;
        bool opens;
        const char* fresh;
        bool putAside;
    };
    // Damaged records are moved to .bak and a new file is begun. Those that are too new or can't
    // be opened may be whole, so the piece stays shut rather than write over them. A piece that
    // doesn't resume opens in any case, and after an error its new session has no file.
    for (const Case& each : {Case{ErrorCode::kOk, "KEEPS", true, "", false},
                             {ErrorCode::kRecordDamaged, "KEEPS", true, "KEEPS.rec", true},
                             {ErrorCode::kFileTooNew, "KEEPS", false, "", false},
                             {ErrorCode::kPermissionDenied, "KEEPS", false, "", false},
                             {ErrorCode::kPermissionDenied, "PLAIN", true, "none", false},
                             {ErrorCode::kRecordDamaged, "PLAIN", true, "none", false}}) {
        std::string records = std::string("D:\\") + each.piece + ".rec";
        std::string aside = std::string("D:\\") + each.piece + ".bak";
        // With both files in place it shows which one is lost: putting aside replaces older, and
        // otherwise precious must stay in the records.
        ASSERT_TRUE(WriteText(records, "precious"));
        ASSERT_TRUE(WriteText(aside, "older"));
        opening = each.error;
        fresh.clear();
        EXPECT_EQ(TryOpenPiece(FileSpec(std::string("D:\\") + each.piece + ".Q6R")), each.opens);
        EXPECT_EQ(fresh.empty() ? "" : fresh[0], each.fresh);
        EXPECT_EQ(TextOf(each.putAside ? aside : records), "precious");
        ClosePiece();
    }

    // A kill during the first save leaves records behind a header of zeros.
    ASSERT_TRUE(WriteText("D:\\KEEPS.rec", std::string(200, '\0') + "half"));
    ASSERT_TRUE(WriteText("D:\\KEEPS.bak", "older"));
    opening = ErrorCode::kRecordMissing;
    EXPECT_TRUE(TryOpenPiece(FileSpec("D:\\KEEPS.Q6R")));
    // A file without a header isn't put aside, or it would push out the older copy.
    EXPECT_EQ(TextOf("D:\\KEEPS.bak"), "older");
    ClosePiece();
}

// Without records a learner would lose the session, and nobody would know.
TEST_F(PieceFileTest, AMissingPartOfTheHostIsAnInternalError) {
    Write("D:\\KEEPS.Q6R", MakeTestPiece("piece \"Keeps records\"\n    resumes\n"));
    host.openRecordSession = nullptr;
    SetPieceHost(host);
    // The piece resumes, so the missing function is needed at once. A plain false would look like
    // a file that can't be opened.
    EXPECT_THROW(TryOpenPiece(FileSpec("D:\\KEEPS.Q6R")), InternalError);
}

TEST_F(PieceFileTest, ForgetsTheLibrariesOfAPieceThatDoesNotOpen) {
    Write("D:\\P.Q6R", MakeTestPiece("piece \"P\"\ndisplay \"Logo\"\n    link \"SHARED.Q6E\" 7 \"Logo\"\n"));
    // The module refuses the piece when its link to SHARED.Q6E may already have been noted, so the
    // failed opening has to clear that name too.
    SetWorldModule(WorldModule::kTextStyles, {.opened = [](uint16_t) { return ErrorCode::kFileTooOld; }});
    EXPECT_FALSE(TryOpenPiece(FileSpec("D:\\P.Q6R")));
    // A module is set for the whole process and would refuse the pieces of later tests.
    SetWorldModule(WorldModule::kTextStyles, {});
    EXPECT_FALSE(GetLibraryName(1));
}

TEST_F(PieceFileTest, BindsLinksToLibraries) {
    platform::FileError made = platform::MakeFolder("D:\\LIBS");
    ASSERT_EQ(made, platform::FileError::kNone);
    Write("D:\\LIBS\\SHARED.Q6E", MakeTestPiece(R"(
        library "Shared"
        display "Logo"           # 7
            linked_file = u8 1
            same_file_link = icon "Second"
        calculation "Sum"        # 8
        display "Second"         # 9
    )"));
    // Each linked display is one way for a link to end: found, found under another path, moved, or
    // in a file that is missing or no library. Only the line given as byName differs between the
    // two pieces made from this.
    auto piece = [](const char* byName) {
        return MakeTestPiece(std::string("piece \"P\"\n") + byName + R"(
display "Plain"
display "Linked"
    link "LIBS\\SHARED.Q6E" 7 "Logo"
display "Again by another path"
    link "D:\\LIBS\\SHARED.Q6E" 9 "Second"
display "Moved"
    link "LIBS\\SHARED.Q6E" 8 "second"
display "In a lost library"
    link "LOST.Q6E" 7 "Logo"
display "In a file that is no library"
    link "P.Q6R" 7 "Plain"
)");
    };
    std::vector<std::string> asked;
    // No file is given back, so the libraries asked for stay lost while the piece opens all the
    // same.
    host.askForLibrary = [&asked](const std::string& name) {
        asked.push_back(name);
        return std::optional<FileSpec>();
    };
    SetPieceHost(host);
    auto icon = [](const char* title) { return NodeFindByName(kPieceSlot, title).icon; };

    Write("D:\\P.Q6R", piece(""));
    ASSERT_TRUE(TryOpenPiece(FileSpec("D:\\P.Q6R")));
    EXPECT_THAT(asked, ElementsAre("LOST.Q6E", "P.Q6R"));
    EXPECT_THAT(messages,
                ElementsAre("P.Q6R: file has bad or wrong type"));  // a lost one is asked for without
    constexpr uint16_t kLibrarySlot = 2;
    // ResolveIconLink stops at Logo, the icon linked to. ResolveIconRef goes on through its
    // same_file_link to Second.
    EXPECT_EQ(ResolveIconLink(icon("Linked")), MakeId(kLibrarySlot, 7));
    EXPECT_EQ(ResolveIconRef(icon("Linked")), MakeId(kLibrarySlot, 9));
    EXPECT_TRUE(NodeHasItem73(icon("Linked")));
    // The number decides whose property it is: 1599 still belongs to the icon in the piece, 1600
    // to the one in the library.
    EXPECT_EQ(ResolveIconLinkForProperty(icon("Linked"), 1599), icon("Linked"));
    EXPECT_EQ(ResolveIconLinkForProperty(icon("Linked"), 1600), MakeId(kLibrarySlot, 7));
    // Both paths lead to one file, so both links must share its slot.
    EXPECT_EQ(ResolveIconLink(icon("Again by another path")), MakeId(kLibrarySlot, 9));
    EXPECT_EQ(ResolveIconLink(icon("Moved")), 0U);  // number 8 is of another type
    EXPECT_EQ(ResolveIconLink(icon("In a lost library")), 0U);
    EXPECT_EQ(ResolveIconLink(icon("Plain")), icon("Plain"));
    EXPECT_EQ(LibraryIconOf(icon("Plain")), 0U);
    EXPECT_TRUE(WorldSlotIsLibrary(kLibrarySlot));
    EXPECT_EQ(QueryLibraryFileOpen(FileSpec("D:\\libs\\shared.q6e")), 0);
    EXPECT_EQ(QueryLibraryFileOpen(FileSpec("D:\\P.Q6R")), 2);
    EXPECT_EQ(LibraryDisplayName(1), "SHARED.Q6E");
    ClosePiece();
    EXPECT_FALSE(WorldSlotIsOpen(kLibrarySlot));

    // A piece that asks for it finds moved icons again by name.
    Write("D:\\P.Q6R", piece("    links_by_name\n"));
    ASSERT_TRUE(TryOpenPiece(FileSpec("D:\\P.Q6R")));
    // The number 8 leads to Sum, so the title decides: second matches Second, which is 9.
    EXPECT_EQ(ResolveIconLink(icon("Moved")), MakeId(kLibrarySlot, 9));
}

TEST(PieceMakerTest, WritesTheKnownPieceByteForByte) {
    std::string demo = "piece \"Demo\"\n    caption\n    unhashed\n    order little\nmap \"Intro\"\n";
    EXPECT_EQ(MakeTestPiece(demo), ReadCase("p0.q6r"));

    demo.replace(demo.find("little"), 6, "big");
    EXPECT_EQ(MakeTestPiece(demo), ReadCase("p0b.q6r"));
}

// The maker reads back what it wrote; a part that nobody converts would be refused before.
TEST(PieceMakerTest, ScriptsAndTextsHaveABigEndianForm) {
    EXPECT_FALSE(MakeTestPiece(R"(
        piece "P"
            order big
        variable count = 3
        variable long = "kept in a record of its own"
        calculation "Go"
            script
                count := CharCount(long)
    )")
                     .empty());
}

TEST(LostTableTest, PackedRecordsAreFoundAgain) {
    Bytes file = ReadCase("p0z.q6r");
    auto whole = RecordFile::Open(std::make_unique<MemoryFile>(file), {});
    // Cutting at the table leaves the records without anything that says where they lie, so
    // WithFoundRecords has to search the bytes for them.
    file.resize((*whole)->header().tablePosition);
    auto found = RecordFile::Open(std::make_unique<MemoryFile>(piece::WithFoundRecords(file)), {});
    ASSERT_TRUE(found);
    EXPECT_THAT((*found)->numbers(), ElementsAre(1, 2, 3));  // the third is all that isn't packed
    ErrorCode error = ErrorCode::kOk;
    // Equal copies show that both the place and the size of a packed record were found.
    for (uint16_t number : {1, 2})
        EXPECT_EQ((*found)->LoadCopy(number, error), (*whole)->LoadCopy(number, error));
}

TEST(PieceMakerTest, AScriptMayBeginDeeperThanItGoesOn) {
    // The lines are indented by five and four, and both are deeper than script with two, so both
    // belong to it.
    EXPECT_FALSE(
        MakeTestPiece("piece \"P\"\ncalculation \"C\"\n  script\n     Beep()\n    Beep()\n").empty());
}

TEST(PieceMakerTest, NamesTheLineOfAMistake) {
    struct Case {
        const char* text;
        int line;
    };
    for (auto [text, line] : {Case{"", 1},
                              {"map \"A\"", 1},
                              {"piece \"P\"\nmap \"A", 2},
                              {"piece \"P\"\nmap \"A\"\n  what", 3},
                              {"piece \"P\"\nmap \"A\"\n  item 5 = 3", 3},
                              {"piece \"P\"\nmap \"A\"\n  item 5 = u8 icon \"B\"", 3},
                              {"piece \"P\"\nmap \"A\"\n  list 3\n", 3}}) {
        auto made = piece::MakePiece(text);
        ASSERT_FALSE(made) << text;
        EXPECT_EQ(made.error().line, line) << made.error().text;
    }
}

}  // namespace
}  // namespace player
