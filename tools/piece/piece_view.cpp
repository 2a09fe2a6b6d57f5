/*
 * Prints records and the items of icons in readable form, falling back to a hex dump. PrintRecord
 * and PrintIconItems choose a printer by number from a table through PrintBy. A printer that
 * returns false has declined the data, and the caller then tries the next form or PrintHex.
 */
#include "tools/piece/piece_view.h"

#include <cctype>
#include <cstdio>

#include "platform/system/codepage.h"
#include "player/store/icons/icon_items.h"
#include "player/store/records/record_types.h"
#include "tools/piece/function_lines.h"
#include "tools/piece/motion_lines.h"
#include "tools/piece/page_lines.h"
#include "tools/piece/picture_view.h"
#include "tools/piece/script_view.h"
#include "tools/piece/text_lines.h"

namespace piece {
namespace {

using namespace player;

// Soundness is tested before anything is printed, so that a refusal leaves no half-printed output
// ahead of the dump.
bool PrintItemList(uint32_t, std::span<const uint8_t> bytes, int indent) {
    if (!TaggedItemList::IsSound(bytes)) return false;
    ItemListForEach(TaggedItemList(Bytes(bytes.begin(), bytes.end())),
                    [indent](uint16_t id, std::span<const uint8_t> data) {
                        std::printf("%*sitem %u, %zu bytes\n", indent, "", unsigned{id}, data.size());
                        PrintHex(data, indent + 2);
                        return true;
                    });
    return true;
}

// The count includes number 0, so a piece with 5 icons shows 6. Types without a word in the table,
// and words that are 0, are passed over.
bool PrintNodeTable(uint32_t, std::span<const uint8_t> bytes, int indent) {
    if (bytes.size() < kPageEntries) return false;
    std::printf("%*s%u icon numbers\n", indent, "", unsigned{LoadU16(&bytes[kNodeCountWord])});
    for (int16_t type = kTitlesRecord; type <= kUnconvertedTitlesRecord; ++type) {
        unsigned number = NodeTableWord(type) == 0 ? 0U : LoadU16(&bytes[NodeTableWord(type)]);
        if (number == 0) continue;
        std::printf("%*srecord %u: type %d %s\n", indent, "", number, type,
                    std::string(WordOfRecordType(type)).c_str());
    }
    return true;
}

bool PrintText(uint32_t, std::span<const uint8_t> bytes, int indent) {
    std::string text(bytes.begin(), bytes.end());
    // c_str() makes the text end at its first zero, so a stored closing zero isn't shown.
    std::printf("%*stext %s\n", indent, "", Quoted(text.c_str()).c_str());
    return true;
}

bool PrintShorts(uint32_t, std::span<const uint8_t> bytes, int indent) {
    // An odd length is refused because the loop reads two bytes at a time. Values are shown
    // signed, FF FF as -1, in the form that a piece's text takes for its data.
    if (bytes.size() % 2 != 0) return false;
    std::printf("%*si16", indent, "");
    for (size_t at = 0; at < bytes.size(); at += 2)
        std::printf(" %d", static_cast<int16_t>(LoadU16(&bytes[at])));
    std::printf("\n");
    return true;
}

// A row's number is a record type in the first table and an item id in the second, so the two must
// not be mixed.
struct PrinterRow {
    int number;
    Printer print;
};

constexpr PrinterRow kRecordPrinters[] = {
    {kNodeTableRecord, PrintNodeTable},
    {kFunctionNamesRecord, PrintFunctions},
    {kPictureRecord, PrintPicture},
    {kTextStylesRecord, PrintTextStyles},
};

constexpr PrinterRow kItemPrinters[] = {
    {kPathItem, PrintPath},
    {kRangeRectItem, PrintShorts},
    {kPlacedObjectItem, PrintShorts},
    {kPieceNameItem, PrintText},
    {kKeyNamesItem, PrintText},
    {kPieceWindowItem, PrintShorts},
    {kPositionItem, PrintShorts},
    {kEraseListItem, PrintShorts},
    {kFieldRectItem, PrintShorts},
    {kFieldTextItem, PrintStyledText},
    {kIconVariableValuesItem, PrintItemList},
};

// False means either that no row has the number or that its printer declined; callers treat both
// alike.
bool PrintBy(std::span<const PrinterRow> rows, int number, uint32_t owner, std::span<const uint8_t> bytes,
             int indent) {
    for (const PrinterRow& row : rows) {
        if (row.number == number) return row.print(owner, bytes, indent);
    }
    return false;
}

}  // namespace

void PrintRecord(RecordId id, int16_t type, std::span<const uint8_t> bytes) {
    // The order matters: the printer for the type comes first, then any record that is a sound
    // item list is shown as one, and hex is left for the rest.
    if (!PrintBy(kRecordPrinters, type, id, bytes, 0) && !PrintItemList(id, bytes, 0)) PrintHex(bytes, 0);
}

void PrintIconItems(NodeId icon, Owners owners) {
    ItemListForEach(WorldNodeDataPtr(icon), [=](uint16_t id, std::span<const uint8_t> data) {
        // The meaning of an id depends on `owners`, and an id without a name gives null, so `name`
        // is tested before each use. Items known as expressions go to PrintScript, others to the
        // table.
        const ItemName* name = FindItem(id, owners);
        std::printf("item %u, %zu bytes%s\n", unsigned{id}, data.size(),
                    name ? (": " + std::string(name->word)).c_str() : "");
        const bool isPrinted = name && name->isExpression ? PrintScript(icon, data, 2)
                                                          : PrintBy(kItemPrinters, id, icon, data, 2);
        if (!isPrinted) PrintHex(data, 2);
        // True goes on to the next item, even after one that could only be dumped.
        return true;
    });
    PrintSearchData(icon);
}

// Returns are written as \r, which keeps the text on one line and is how ParseTokens reads them
// back.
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
        // Runs through all 16 columns even in a short last row, so that the characters on the
        // right stay aligned. With 20 bytes, row 000010 shows 4 values and then 12 gaps of three
        // spaces. Empty data print nothing.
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

}  // namespace piece
