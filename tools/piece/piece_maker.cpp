/*
 * Turns the text of a piece or library into the bytes of its record file, or into a TextError with
 * a line number and a message. Maker goes over the parsed lines twice: planning numbers the icons
 * and named records and ties the icons into a tree, and reading then fills them through ReadLine.
 * That order lets a line refer to an icon or record that comes later. MakePiece encodes the result
 * and loads every record back for comparison before it returns the file.
 */
#include "tools/piece/piece_maker.h"

#include <algorithm>

#include "player/store/icons/icon_items.h"
#include "player/store/records/record_file.h"
#include "tools/piece/piece_lines.h"

namespace piece {
namespace {

using namespace player;

constexpr size_t kTypeAreaSize = 16;
constexpr uint16_t kStyleLinksRoot = 3;
constexpr const char* kBeginning = "a piece begins with: piece \"TITLE\"";

// What a line says that begins an icon. A response's kind may stand in place of the type, which is then a map.
struct IconHead {
    // kNoIcon says that the line begins no icon and is left to ReadLine.
    uint8_t type = kNoIcon;
    uint8_t kind = 0;
};

IconHead HeadOf(const Statement& statement, uint8_t parentType) {
    // A "=" right behind the first word makes the line a setting, even if that word also names an
    // icon type.
    if (statement.empty() || (statement.size() > 1 && statement.At(1).kind == Token::Kind::kSign)) return {};
    if (uint8_t kind = ResponseKindOfWord(statement.Word()); kind != 0 && parentType == kInteractionIcon)
        return {kMapIcon, kind};
    IconHead head = {IconTypeOfWord(statement.Word()), 0};
    if (head.type == kNoIcon) return {};
    if (statement.Is(2, "kind")) {
        // Only the low four bits count, so 18 becomes 2. The kind later serves as an index into
        // kKindAreaSizes.
        head.kind = static_cast<uint8_t>(statement.Number(3) & 15);
    } else if (statement.size() > 2) {
        head.kind = ResponseKindOfWord(statement.At(2).text);
        if (head.kind == 0) statement.Fail("what kind is \"" + statement.At(2).text + "\"?");
    } else if (parentType == kDecisionIcon || parentType == kMovieIcon || parentType == kSoundIcon) {
        head.kind = kPlainBranchKind;
    }
    return head;
}

class Maker {
 public:
    Maker(const std::vector<Line>& lines, const MakeOptions& options) : lines_(lines), making_{options} {
        making_.names.readFile = options.readFile;
    }

    Piece Make() {
        // All names first: data and scripts may use what comes later.
        PlanFile();
        PlanBranches(lines_, piece_.root);
        for (const Line& line : lines_) {
            if (Statement(line).Is("links")) PlanBranches(line.block, kStyleLinksRoot);
        }
        // Icons take the numbers from 1 up, and records share the same numbering. Named records
        // follow here, and those made while reading come after them.
        piece_.lastNumber = static_cast<uint16_t>(piece_.icons.size());
        for (const Line& line : lines_) PlanNames(Statement(line));
        Icon& root = piece_.icons[piece_.root - 1u];
        // Lines at the left edge come before the icons' blocks, so the data and functions they
        // define are there when the icons need them.
        ReadLines(lines_, kAtLeftEdge, root);
        ReadBlock(root);
        // Starts behind the icons that PlanFile made. Those share the first line, and only the
        // root among them reads its block.
        for (size_t i = kFirstIcon - 1; i < piece_.icons.size(); ++i) ReadBlock(piece_.icons[i]);
        AddFileRecords(piece_);
        // piece_ is a reference to a member, so without the move the whole piece would be copied.
        // Make can therefore be called only once.
        return std::move(piece_);
    }

 private:
    void PlanFile() {
        auto first = std::ranges::find_if(lines_, [](const Line& line) { return !Statement(line).empty(); });
        if (first == lines_.end()) throw TextError{1, kBeginning};
        Statement file(*first);
        if (!file.Is("piece") && !file.Is("library")) file.Fail(kBeginning);
        if (file.Is("library")) {
            piece_.form.type = kLibraryFile;
            piece_.root = kLibraryRootNumber;
        }
        // The numbers below kFirstIcon are taken by maps, the root among them, so icons from the
        // text start at kFirstIcon.
        for (unsigned number = 1; number < kFirstIcon; ++number) AddIcon(*first, {kMapIcon, 0});
        ItemSetString(piece_.icons[piece_.root - 1u].items, kPieceNameItem, file.Name(1));
    }

    Icon& AddIcon(const Line& line, IconHead head) {
        // The number about to be given must stay below the count of nodes that all pages hold
        // together.
        if (piece_.icons.size() + 1 >= kPageCount * kNodesOnPage)
            throw TextError{line.number, "too many icons"};
        Icon& icon = piece_.icons.emplace_back();
        icon.line = &line;
        icon.number = static_cast<uint16_t>(piece_.icons.size());
        icon.node.type = head.type;
        icon.node.kind = head.kind;
        icon.kindArea.resize(kKindAreaSizes[head.kind]);
        icon.typeArea.resize(kTypeAreaSize);
        return icon;
    }

    // The icons among the lines, and what hangs on them. Gives the first.
    uint16_t PlanSiblings(const std::vector<Line>& lines, uint16_t parent) {
        uint16_t first = 0;
        Icon* previous = nullptr;
        for (const Line& line : lines) {
            Statement statement(line);
            IconHead head = HeadOf(statement, piece_.icons[parent - 1u].node.type);
            if (head.type == kNoIcon) continue;
            Icon& icon = AddIcon(line, head);
            icon.node.parent = parent;
            if (statement.size() > 1) icon.title = statement.Name(1);
            if (!icon.title.empty()) {
                // If several icons share a title, emplace keeps the first, and data that name the
                // title get that one. The compiler is told of all of them.
                making_.names.icons.emplace(icon.title, icon.number);
                making_.scriptNames.icons.push_back({MakeId(kPieceSlot, icon.number), icon.title});
            }
            (previous ? previous->node.nextSibling : first) = icon.number;
            // The pointer is used again after the recursion below has added more icons, so the
            // container of icons must leave its elements in place when it grows.
            previous = &icon;
            // An icon's branches are numbered before its next sibling: A with a child B, followed
            // by C, get n, n + 1 and n + 2.
            PlanBranches(line.block, icon.number);
        }
        return first;
    }

    void PlanBranches(const std::vector<Line>& lines, uint16_t number) {
        uint16_t first = PlanSiblings(lines, number);
        Icon& icon = piece_.icons[number - 1u];
        icon.node.firstChild = first;
        for (const Line& line : lines) {
            Statement list(line);
            if (!list.Is("list")) continue;
            // A list is named by "entry" or "exit" or by its number. Its icons have the framework
            // as parent but hang on a head of their own, apart from firstChild.
            int which = list.Is(1, "entry")  ? kEntryPaneList
                        : list.Is(1, "exit") ? kExitPaneList
                                             : list.Number(1);
            if (icon.node.type != kFrameworkIcon || (which != kEntryPaneList && which != kExitPaneList))
                list.Fail("only a framework has lists, entry and exit");
            making_.Set(icon, which == kEntryPaneList ? kFrameworkEntryHead : kFrameworkExitHead,
                        PlanSiblings(line.block, number));
        }
    }

    void PlanNames(const Statement& statement) {
        if (statement.Is("record")) making_.names.records[statement.Name(1)] = ++piece_.lastNumber;
        if (statement.Is("variable")) {
            if (statement.size() < 2) statement.Fail("the variable's name is missing");
            making_.scriptNames.variables.push_back(statement.At(1).text);
        }
    }

    void ReadBlock(Icon& icon) {
        ReadLines(icon.line->block, OwnersOf(icon.node, making_.ParentType(icon)), icon);
    }

    // Those that are not part of the tree.
    void ReadLines(const std::vector<Line>& lines, Owners place, Icon& icon) {
        for (const Line& line : lines) {
            Statement statement(line);
            // The line that began the icon is among these lines when the left edge is read for the
            // root, and it must not be taken for a setting. Lists and links were dealt with in
            // planning.
            if (statement.empty() || &line == icon.line || statement.Is("list") || statement.Is("links"))
                continue;
            // HeadOf gets the same parent type here as in planning, so both passes agree on which
            // lines are icons.
            if (HeadOf(statement, icon.node.type).type == kNoIcon) ReadLine(statement, place, icon, making_);
        }
    }

    const std::vector<Line>& lines_;
    Making making_;
    // Must stay below making_, since members are initialized in the order of their declaration and
    // this one refers into it.
    Piece& piece_ = making_.piece;
};

// What the store reads back must be what went in.
void CompareWithStore(const Piece& piece, const Bytes& file) {
    auto records = RecordFile::Open(std::make_unique<MemoryFile>(file), {.type = piece.form.type});
    for (const auto& [number, record] : piece.records) {
        ErrorCode error = records ? ErrorCode::kOk : records.error();
        // If the file doesn't open, the error from opening it is what the message for the record
        // reports.
        std::optional<Bytes> read = records ? (*records)->LoadCopy(number, error) : std::nullopt;
        if (read.value_or(Bytes()) != record.bytes) {
            throw TextError{0, "record " + std::to_string(number) + " does not read back, error " +
                                   std::to_string(Number(error))};
        }
    }
}

}  // namespace

platform::Result<Bytes, TextError> MakePiece(std::string_view text, const MakeOptions& options) {
    try {
        // The icons keep pointers to these lines, so the lines must live until Make is done.
        std::vector<Line> lines = ParseLines(text);
        Piece piece = Maker(lines, options).Make();
        Bytes file;
        StartConversions();
        ErrorCode error = EncodeRecordFile(piece.records, piece.form, file);
        if (error != ErrorCode::kOk) {
            return TextError{1, "a record has no big-endian form, error " + std::to_string(Number(error))};
        }
        CompareWithStore(piece, file);
        return file;
    } catch (const TextError& error) {
        // Mistakes found at whatever depth of parsing, planning or reading arrive here and become
        // the result. Other exceptions pass through to the caller.
        return error;
    }
}

}  // namespace piece
