// The piece viewer: prints what a piece, library or records file holds.
//
//     show_piece FILE             header, records, icon tree
//     show_piece FILE icon N      an icon's settings and data
//     show_piece FILE record N    what a record holds, or its bytes when its form is unknown
//     show_piece FILE hex N       a record's bytes
//
// A damaged file is shown as far as it goes. The status is 0 when everything could be read. Texts are in the code page
// that Q6_CODE_PAGE names.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>

#include "platform/desktops/machine.h"
#include "player/core/item_list.h"
#include "player/core/str.h"
#include "player/engine/buttons/button_definitions.h"
#include "player/script/language/code.h"
#include "player/store/icons/node_record.h"
#include "player/store/pieces/piece_file.h"
#include "player/store/records/record_file.h"
#include "player/store/records/record_store.h"
#include "tools/piece/lost_table.h"
#include "tools/piece/piece_records.h"
#include "tools/piece/piece_view.h"

namespace {

using namespace piece;
using namespace player;

// Cleared by PrintProblem and not set again; main turns it into the exit status.
bool allRead = true;

// Reports a problem without stopping, so that callers can go on to whatever else is readable. Even
// one call makes the final status 1.
void PrintProblem(const char* what, ErrorCode error) {
    allRead = false;
    std::printf("%s: error %u, %s\n", what, unsigned{Number(error)}, FileErrorText(error).c_str());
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
                    entry.storedSize, entry.position, std::string(WordOfRecordType(entry.type)).c_str(),
                    entry.packMethod == kZlibStream ? ", packed" : "",
                    entry.order == ByteOrder::kBig ? ", big-endian" : "");
    }
}

// The qualified name picks the function that works on a node record; this one finds the record and
// the parent's type for it.
Owners OwnersOf(NodeId icon) {
    return piece::OwnersOf(NodeRecordPtr(icon), NodeGetType(NodeGetParent(icon)));
}

// The settings that are not 0, as a piece's text has them.
std::string SettingsText(NodeId icon) {
    std::string text;
    for (const SettingName& setting : SettingNames()) {
        // A setting that this kind of icon does not own counts as 0, so its property is not read
        // and the setting is left out.
        uint16_t value = setting.owners & OwnersOf(icon) ? NodeGetProperty(icon, setting.id, setting.selector)
                                                         : uint16_t{0};
        if (value == 0) continue;
        text.append(", ").append(setting.word);
        // A bool needs no value, since being listed already means that it is set.
        if (setting.type != "bool") text += " = " + WordOfValue(setting, value);
    }
    return text;
}

void PrintIconLine(NodeId icon, int depth) {
    const NodeRecord& node = NodeRecordPtr(icon);
    std::string line(node.type == kNoIcon ? "none" : WordOfIconType(node.type));
    if (std::string title = NodeGetName(icon); !title.empty()) line += " " + Quoted(title);
    // Under a parent of type 4 the kind is shown as a response word, if it has one. Otherwise its
    // number is shown, unless that is 0.
    if (NodeParentIsType4(icon) && !WordOfResponseKind(node.kind).empty()) {
        line.append(" ").append(WordOfResponseKind(node.kind));
    } else if (node.kind != 0) {
        line += " kind " + std::to_string(node.kind);
    }
    line += SettingsText(icon);
    const TaggedItemList& data = WorldNodeDataPtr(icon);
    if (!data.empty()) line += "; items";
    ItemListForEach(data, [&](uint16_t id, std::span<const uint8_t>) {
        // An item without a known word for this icon's owners is listed by its number.
        const ItemName* name = FindItem(id, OwnersOf(icon));
        line += " " + (name ? std::string(name->word) : std::to_string(id));
        return true;
    });
    // The empty string is padded to twice the depth, so an icon at depth 3 is indented by 6
    // spaces.
    std::printf("%*s%u %s\n", 2 * depth, "", unsigned{NumberOf(icon)}, line.c_str());
}

// Prints an icon, then the icons of its lists, each one level deeper. The depth limit ends the
// recursion even if damaged links lead back to an icon above; an icon at depth 64 is still
// printed, but not what is below it.
void PrintTree(NodeId icon, int depth) {
    constexpr int kDeepest = 64;
    PrintIconLine(icon, depth);
    if (depth >= kDeepest) return;
    for (int list = kChildrenList; list <= kExitPaneList; ++list) {
        NodeId child = NodeListHead(icon, list);
        // Children follow without a heading; the entry and exit lists get one, unless they are
        // empty.
        if (child != 0 && list != kChildrenList)
            std::printf("%*slist %s\n", 2 * depth + 2, "", list == kEntryPaneList ? "entry" : "exit");
        // The walk ends at a link of 0 or after this many icons, whichever comes first.
        int count = NodeCountChildren(icon, list);
        for (; child != 0 && count > 0; --count, child = NodeNextSibling(child)) PrintTree(child, depth + 1);
    }
}

// Starts a tree at each icon in use that has no parent; the others are reached through the lists
// of their parents. Numbers begin at 1, because 0 stands for no icon in the links.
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
    std::printf("parent %u, next %u, first child %u\n", node.parent, node.nextSibling, node.firstChild);
    std::printf("kind area\n");
    PrintHex(node.kindArea, 2);
    std::printf("type area\n");
    PrintHex(node.typeArea, 2);
    PrintIconItems(icon, OwnersOf(icon));
}

void PrintRecord(RecordId id, bool inItsForm) {
    RecordPtr record = LoadRecord(id);
    // The store keeps the reason for a failed load, so it is asked for before anything else is
    // loaded.
    if (!record) return PrintProblem("record", RecordStoreLastError());
    if (inItsForm) {
        piece::PrintRecord(id, GetRecordType(id), record->bytes);
    } else {
        PrintHex(record->bytes, 0);
    }
}

// Loads each record just to find those that fail, and drops the copies. A failure is reported
// under the record's number and the loop goes on.
void CheckRecords(RecordFile& records) {
    for (uint16_t number : records.numbers()) {
        ErrorCode error = ErrorCode::kOk;
        if (!records.LoadCopy(number, error))
            PrintProblem(("record " + std::to_string(number)).c_str(), error);
    }
}

// Opens the bytes as the store in kPieceSlot. main may come here again with other bytes after a
// refusal.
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
    // With an end of 5000, a file of 3000 bytes gets 2000 zeros; a file longer than its end keeps
    // its length.
    bytes.resize(std::max<size_t>(bytes.size(), header.end));
    std::ranges::copy(EncodeOuterHeader(kPieceFile), bytes.begin());
    error = OpenBytes(bytes);
    // A store that opens but has no records is no use to the viewer. It is closed to leave the
    // slot free for the next attempt, and reported as damaged so that main makes one.
    if (error == ErrorCode::kOk && GetRecordFile(kPieceSlot)->numbers().empty()) {
        CloseRecordStore(kPieceSlot);
        error = ErrorCode::kRecordDamaged;
    }
    return error;
}

}  // namespace

// Opens the file in up to three ways, then prints what the command asks for. Status 2 means wrong
// arguments or a file that cannot be opened, 1 that something in it could not be read.
int main(int count, char** arguments) {
    // Stays empty when only a file is named, which stands for the full listing.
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
    platform::ChooseCodePage();
    StrInit();
    piece::StartConversions();
    StartButtonConversion();

    // Taken before any repair, so the listing shows the file's own first bytes. A file shorter
    // than 4 bytes gives a shorter type.
    std::string type(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(std::min<size_t>(4, fileSize)));
    bool hasIcons = type != "WSTU";
    ErrorCode error = OpenBytes(bytes);
    if (error != ErrorCode::kOk) {
        // The first refusal is reported even if a later attempt succeeds, so a repaired file still
        // ends with status 1.
        PrintProblem(arguments[1], error);
        // OpenDamaged changes a copy of its own; the bytes here stay as they were read, for the
        // search for records below.
        if (OpenDamaged(bytes) != ErrorCode::kOk) {
            std::printf("The record table is lost; what follows are the records that the data show.\n");
            hasIcons = false;
            if (OpenBytes(WithFoundRecords(bytes)) != ErrorCode::kOk) return 1;
        }
    }
    RecordFile& records = *GetRecordFile(kPieceSlot);
    RecordFileHeader header = records.header();
    // After a search for records the store's header describes the rebuilt bytes, so the file's own
    // is read again for printing. The result is dropped, as a refused file has already been
    // reported.
    if (!hasIcons) static_cast<void>(ReadRecordFileHeader(MemoryFile(bytes), kHeaderOffset, header));
    error = hasIcons ? WorldOpen(kPieceSlot) : ErrorCode::kOk;
    if (error != ErrorCode::kOk) PrintProblem("icons", error);
    if (command == "icon") {
        PrintIcon(MakeId(kPieceSlot, static_cast<unsigned>(std::atoi(arguments[3]))));
    } else if (!command.empty()) {
        // "record" prints the record in its form, "hex" its plain bytes.
        PrintRecord(MakeId(kPieceSlot, static_cast<unsigned>(std::atoi(arguments[3]))), command == "record");
    } else {
        std::printf("type %s, ", Quoted(type).c_str());
        PrintHeader(header, fileSize);
        PrintRecords(records);
        // Only the full listing tries each record; with a command, the status tells of opening the
        // file and of what was asked for.
        CheckRecords(records);
        // The slot is not open when the file has no icons or they could not be opened; the listing
        // then ends with the records.
        if (WorldSlotIsOpen(kPieceSlot)) PrintTree(kPieceSlot);
    }
    return allRead ? 0 : 1;
}
