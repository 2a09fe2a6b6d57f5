// The piece viewer: prints what a piece, library or records file holds.
//
//     show_piece FILE             header, records, icon tree
//     show_piece FILE icon N      an icon's settings and data
//     show_piece FILE record N    a record's items, or its bytes when it holds none
//     show_piece FILE hex N       a record's bytes
//
// A damaged file is shown as far as it goes. The status is 0 when everything could be read.
#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>

#include "platform/system/codepage.h"
#include "player/core/item_list.h"
#include "player/script/functions/functions.h"
#include "player/store/pieces/library_links.h"
#include "player/store/icons/node_record.h"
#include "player/store/pieces/piece_file.h"
#include "player/store/records/record_file.h"
#include "player/store/records/record_store.h"
#include "tools/piece/lost_table.h"

namespace {

using namespace player;

bool allRead = true;

void PrintProblem(const char* what, ErrorCode error) {
    allRead = false;
    std::printf("%s: error %u, %s\n", what, unsigned{Number(error)}, FileErrorText(error).c_str());
}

std::string Quoted(std::string_view text) {
    std::string quoted = "\"";
    for (char character : platform::Utf8FromAnsi(text))
        quoted += character == '\r' ? std::string("\\r") : std::string(1, character);
    return quoted + "\"";
}

void PrintHex(std::span<const uint8_t> bytes, int indent) {
    for (size_t row = 0; row < bytes.size(); row += 16) {
        std::printf("%*s%06zx ", indent, "", row);
        std::string text;
        for (size_t i = row; i < row + 16; ++i) {
            if (i >= bytes.size()) {
                std::printf("   ");
                continue;
            }
            std::printf(" %02x", bytes[i]);
            text += std::isprint(bytes[i]) ? static_cast<char>(bytes[i]) : '.';
        }
        std::printf("  %s\n", text.c_str());
    }
}

void PrintItems(const TaggedItemList& list, int indent) {
    ItemListForEach(list, [indent](uint16_t id, std::span<const uint8_t> data) {
        std::printf("%*sitem %u, %zu bytes\n", indent, "", unsigned{id}, data.size());
        PrintHex(data, indent + 2);
        return true;
    });
}

const char* RecordTypeName(int16_t type) {
    switch (type) {
        case 1: return "node table";
        case 2: return "titles";
        case 4: return "index of link names";
        case 5: return "library links";
        case 6: return "names of library links";
        case 7: return "libraries";
        case 9: return "link names";
        case 10: return "library files";
        case 11: return "variable names";
        case 12: return "initial values";
        case 24: return "cursors";
        case 25: return "text styles";
        case 28: return "title hashes";
        case 29: return "icon flags";
        case 31: return "buttons";
        case 34: return "index of variable names";
        case 36: return "icons";
        case 37: return "icon data";
        case 38: return "word index";
        case 39: return "keywords";
        case 40: return "font map";
        case 52: return "picture";
        case 53: return "bitmap";
        default: return "";
    }
}

const char* IconTypeName(uint8_t type) {
    constexpr const char* kNames[] = {
        "none",        "display", "motion", "erase", "interaction", "decision", "map",    "wait",
        "calculation", "movie",   "sound",  "video", "framework",   "navigate", "sprite", "mentorix"};
    return kNames[type & 15];
}

void PrintHeader(const RecordFileHeader& header, size_t fileSize) {
    std::printf("%zu bytes, record format %u, %s, end %u\n", fileSize, header.version,
                header.order == ByteOrder::kLittle ? "little-endian" : "big-endian", header.end);
    std::printf("%s table of %u bytes at %u, %u records, %u bytes free\n",
                header.packagedTable ? "packaged" : "writable", header.tableSize, header.tablePosition,
                header.count, header.freeBytes);
}

void PrintRecords(const RecordFile& records) {
    std::printf("\nnumber type    size  stored      at\n");
    for (uint16_t number : records.numbers()) {
        const RecordEntry& entry = *records.Find(number);
        std::printf("%6u %4d %7u %7u %7u  %s%s%s\n", unsigned{number}, entry.type, entry.memorySize,
                    entry.storedSize, entry.position, RecordTypeName(entry.type),
                    entry.packMethod == kZlibStream ? ", packed" : "",
                    entry.order == ByteOrder::kBig ? ", big-endian" : "");
    }
}

void PrintIconLine(NodeId icon, int depth) {
    const NodeRecord& node = NodeRecordPtr(icon);
    std::printf("%*s%u %s", 2 * depth, "", unsigned{NumberOf(icon)}, IconTypeName(node.type));
    std::string title = NodeGetName(icon);
    if (!title.empty()) std::printf(" %s", Quoted(title).c_str());
    if (node.kind != 0) std::printf(", kind %u", unsigned{node.kind});
    if (NodeGetLibraryLink(icon) != 0) std::printf(", library link %u", unsigned{NodeGetLibraryLink(icon)});
    const TaggedItemList& data = WorldNodeDataPtr(icon);
    if (!data.empty()) std::printf(", items");
    ItemListForEach(
        data, [](uint16_t id, std::span<const uint8_t>) { return std::printf(" %u", unsigned{id}) > 0; });
    std::printf("\n");
}

void PrintTree(NodeId icon, int depth) {
    constexpr int kDeepest = 64;
    PrintIconLine(icon, depth);
    if (depth >= kDeepest) return;
    for (int list = 2; list <= 4; ++list) {
        NodeId child = NodeListHead(icon, list);
        if (child != 0 && list > 2) std::printf("%*slist %d\n", 2 * depth + 2, "", list);
        int count = NodeCountChildren(icon, list);
        for (; child != 0 && count > 0; --count, child = NodeNextSibling(child)) PrintTree(child, depth + 1);
    }
}

void PrintTree(uint16_t slot) {
    std::printf("\n%u icon numbers; piece title %s\n", WorldNodeCount(slot), Quoted(GetPieceTitle()).c_str());
    for (unsigned number = 1; number < WorldNodeCount(slot); ++number) {
        NodeId icon = MakeId(slot, number);
        if (NodeGetType(icon) != kNoIcon && NodeGetParent(icon) == 0) PrintTree(icon, 0);
    }
}

void PrintIcon(NodeId icon) {
    PrintIconLine(icon, 0);
    const NodeRecord& node = NodeRecordPtr(icon);
    std::printf("parent %u, next %u, first child %u, flag A %d, flag B %d\n", node.parent, node.nextSibling,
                node.firstChild, node.flagA, node.flagB);
    std::printf("kind area\n");
    PrintHex(node.kindArea, 2);
    std::printf("type area\n");
    PrintHex(node.typeArea, 2);
    PrintItems(WorldNodeDataPtr(icon), 0);
}

void PrintRecord(RecordId id, bool asItems) {
    RecordPtr record = LoadRecord(id);
    if (!record) return PrintProblem("record", RecordStoreLastError());
    if (asItems && TaggedItemList::IsSound(record->bytes)) {
        PrintItems(TaggedItemList(record->bytes), 0);
    } else {
        PrintHex(record->bytes, 0);
    }
}

void CheckRecords(RecordFile& records) {
    for (uint16_t number : records.numbers()) {
        ErrorCode error = ErrorCode::kOk;
        if (!records.LoadCopy(number, error))
            PrintProblem(("record " + std::to_string(number)).c_str(), error);
    }
}

ErrorCode OpenBytes(const Bytes& bytes) {
    RecordStoreOpenParams params;
    params.slot = kPieceSlot;
    params.bytes = std::make_unique<MemoryFile>(bytes);
    return OpenRecordStore(std::move(params));
}

// Shows what the player refuses: with a new outer header, zeros for what was cut off, and no more records than the
// table has.
ErrorCode OpenDamaged(Bytes bytes) {
    constexpr uint32_t kLargest = 1 << 30;
    RecordFileHeader header;
    ErrorCode error = ReadRecordFileHeader(MemoryFile(bytes), kHeaderOffset, header);
    if (error != ErrorCode::kOk && error != ErrorCode::kRecordDamaged) return error;
    if (header.end > kLargest) return error;
    header.count = std::min(header.count, header.tableSize / kPackagedEntrySize);
    std::ranges::copy(EncodeRecordFileHeader(header), bytes.begin() + kHeaderOffset);
    bytes.resize(std::max<size_t>(bytes.size(), header.end));
    std::ranges::copy(EncodeOuterHeader(kPieceFile), bytes.begin());
    error = OpenBytes(bytes);
    if (error == ErrorCode::kOk && GetRecordFile(kPieceSlot)->numbers().empty()) {
        CloseRecordStore(kPieceSlot);
        error = ErrorCode::kRecordDamaged;
    }
    return error;
}

}  // namespace

int main(int count, char** arguments) {
    std::string command = count == 4 ? arguments[2] : "";
    if ((count != 2 && count != 4) ||
        (count == 4 && command != "icon" && command != "record" && command != "hex")) {
        std::fprintf(stderr, "show_piece FILE [icon N | record N | hex N]\n");
        return 2;
    }
    std::ifstream stream(arguments[1], std::ios::binary);
    if (!stream) {
        std::fprintf(stderr, "show_piece: cannot read %s\n", arguments[1]);
        return 2;
    }
    Bytes bytes{std::istreambuf_iterator<char>(stream), {}};
    size_t fileSize = bytes.size();
    StartCodeConversion();

    std::string type(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(std::min<size_t>(4, fileSize)));
    bool hasIcons = type != "WSTU";
    ErrorCode error = OpenBytes(bytes);
    if (error != ErrorCode::kOk) {
        PrintProblem(arguments[1], error);
        if (OpenDamaged(bytes) != ErrorCode::kOk) {
            std::printf("The record table is lost; what follows are the records that the data show.\n");
            hasIcons = false;
            if (OpenBytes(piece::WithFoundRecords(bytes)) != ErrorCode::kOk) return 1;
        }
    }
    RecordFile& records = *GetRecordFile(kPieceSlot);
    RecordFileHeader header = records.header();
    if (!hasIcons) static_cast<void>(ReadRecordFileHeader(MemoryFile(bytes), kHeaderOffset, header));
    error = hasIcons ? WorldOpen(kPieceSlot) : ErrorCode::kOk;
    if (error != ErrorCode::kOk) PrintProblem("icons", error);
    if (command == "icon") {
        PrintIcon(MakeId(kPieceSlot, static_cast<unsigned>(std::atoi(arguments[3]))));
    } else if (!command.empty()) {
        PrintRecord(MakeId(kPieceSlot, static_cast<unsigned>(std::atoi(arguments[3]))), command == "record");
    } else {
        std::printf("type %s, ", Quoted(type).c_str());
        PrintHeader(header, fileSize);
        PrintRecords(records);
        CheckRecords(records);
        if (WorldSlotIsOpen(kPieceSlot)) PrintTree(kPieceSlot);
    }
    return allRead ? 0 : 1;
}
