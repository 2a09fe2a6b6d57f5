/*
 * Converts a record's bytes in place between byte orders, guided by its type. SwapRecord looks the
 * type up in two tables, one for records converted as a whole and one for item lists, whose
 * function runs for the items. Structures that belong to other parts of the player go through
 * SwapOwnedPart to converters which must be registered with SetSwapConverter before such a record
 * is met. The ByteSwapper carries the failure state, which SwapRecord turns into its answer at the
 * end.
 */
#include "player/store/records/record_swap.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "player/core/internal_error.h"
#include "player/store/records/record_types.h"

namespace player {
namespace {

// Static storage starts out as null pointers, which is how a part without a converter is
// recognised.
std::array<SwapConverter, static_cast<size_t>(SwapPart::kCount)> converters;

// --- The items of item-list records, by record type. Types that stand as numbers serve authoring alone. ---

void SwapPairs(uint16_t, ByteSwapper& data) { data.Structs("2s", 4); }
// Such a row still matters: it makes SwapRecord go through the list itself, though the items'
// bytes stay as they are.
void SwapNothing(uint16_t, ByteSwapper&) {}
void SwapValueItem(uint16_t, ByteSwapper& data) { SwapValueCell(data); }

void SwapItemOfType23(uint16_t id, ByteSwapper& data) {
    if (id == 1 && data.size() == 96) {
        // With 2 bytes for s, 4 for l and the dotted counts skipped, the layout adds up to the 96
        // bytes tested above.
        data.Struct(0, "4. s 3l 8. 3s 2l 8. 2s l 32. 4s");
    } else if (id == 2 || id == 5 || id == 7 || id == 9 || id == 11 || id == 13) {
        // Up to three bytes after the last whole long are left alone.
        data.Longs(0, data.size() / 4);
    } else if (id == 3) {
        data.Short(0);
    }
}

void SwapItemOfType18(uint16_t id, ByteSwapper& data) {
    if (id == 1 || id == 5) {
        data.Shorts(0, data.size() / 2);
    } else if (id == 2 && data.size() == 96) {
        data.Struct(0, "4. 4l s l 34. 2s l s l");
    } else if (id == 9) {
        data.Structs("4s", 8);
    } else if (id == 3 || id == 4 || id == 6 || id == 7) {
        SwapPairs(id, data);
    }
}

// A word, the hot spot as one number, width, height and a word that is not used.
void SwapCursor(uint16_t, ByteSwapper& data) { SwapItemFields(data, "s l 3s"); }

// Makes a plain function for a table row out of a part. The converter is looked up when the
// function runs, so the table can exist before any converter is set.
template <SwapPart part>
void SwapOwnedItem(uint16_t id, ByteSwapper& data) {
    SwapOwnedPart(part, id, data);
}

struct ItemListRow {
    int16_t type;
    void (*item)(uint16_t id, ByteSwapper& data);
};
constexpr ItemListRow kItemLists[] = {
    {kLibraryFilesRecord, SwapNothing},
    {kVariableNamesRecord, SwapNothing},
    {kVariableValuesRecord, SwapValueItem},
    {kFunctionEntriesRecord, SwapNothing},
    {14, SwapNothing},
    {kFunctionPrototypesRecord, SwapNothing},
    {kFunctionLibrariesRecord, SwapNothing},
    {kFunctionNamesRecord, SwapNothing},
    {18, SwapItemOfType18},
    {19, SwapPairs},
    {20, SwapPairs},
    {21, [](uint16_t, ByteSwapper& data) { SwapItemFields(data, "3s l"); }},
    {22, [](uint16_t, ByteSwapper& data) { SwapItemFields(data, "4s"); }},
    {23, SwapItemOfType23},
    {kCursorsRecord, SwapCursor},
    {26, SwapCursor},
    {27, SwapPairs},
    {kButtonsRecord, SwapOwnedItem<SwapPart::kButtonItem>},
    {kButtonPicturesRecord, SwapOwnedItem<SwapPart::kButtonPicture>},
    {35, SwapNothing},
    {kFontMapRecord, SwapOwnedItem<SwapPart::kFontMap>},
};

// --- Whole records ---

constexpr std::string_view kLibraryHead = "4s 2l s";  // of a library record's 512-byte elements

// Element 0 is a header that counts the others.
void SwapArray(ByteSwapper& record, size_t elementSize, std::string_view layout) {
    record.Short(0);
    record.Long(2);
    // Long swaps the count and also returns it for the loop. With a count of 3 and elements of 16
    // bytes, those at 16, 32 and 48 are converted; ok() ends the loop early when a count is too
    // large for the record.
    uint32_t count = record.Long(6);
    record.Long(10);
    for (size_t i = 1; i <= count && record.ok(); ++i) record.Struct(i * elementSize, layout);
}

void SwapIconRunState(ByteSwapper& record) {
    record.Long(0);
    for (size_t at = 4; at + 4 <= record.size(); at += 4) {
        // The numbers are widths of bit fields and add up to the 16 bits of the word:
        // 9+1+1+1+1+2+1 here, 8+1+1+1+1+1+1+2 in the next.
        record.Fields16(at, {9, 1, 1, 1, 1, 2, 1});
        record.Fields16(at + 2, {8, 1, 1, 1, 1, 1, 1, 2});
    }
}

void SwapValueCells(ByteSwapper& record) {
    for (size_t at = 0; at + 16 <= record.size(); at += 16) {
        // Each cell gets a swapper of its own, because SwapValueCell counts offsets from the
        // cell's start and tests for a size of 16.
        ByteSwapper cell(record.bytes().subspan(at, 16), record.direction());
        SwapValueCell(cell);
    }
}

// Two arrays of 32-byte elements and a bitmap header; where they lie and how many there are stands in front.
void SwapFrameMovie(ByteSwapper& record) {
    uint16_t firstCount = record.Short(0);
    uint16_t secondCount = record.Short(2);
    record.Shorts(4, 2);
    // The positions of both arrays and of the bitmap header come out of the record itself, so they
    // have to be swapped before they can be followed.
    uint32_t first = record.Long(8);
    uint32_t second = record.Long(12);
    uint32_t bitmap = record.Long(16);
    record.Struct(20, "l s 2l");
    constexpr std::string_view kElement = "s 2l 2s 2l s 2l";
    record.StructArray(first, kElement, firstCount);
    record.StructArray(second, kElement, secondCount);
    record.Struct(bitmap, "3l 2s 6l");
}

// Both in bytes: the colour table and the image that follow a bitmap header.
struct BitmapSizes {
    uint64_t colors;
    uint64_t rows;
};

BitmapSizes SwapBitmap(ByteSwapper& record, size_t at) {
    record.Long(at);
    uint64_t width = record.Long(at + 4) & 0x7FFFFFFF;
    uint64_t height = record.Long(at + 8) & 0x7FFFFFFF;
    record.Short(at + 12);
    uint64_t bits = record.Short(at + 14);
    record.Long(at + 16);
    uint64_t imageSize = record.Long(at + 20);
    record.Longs(at + 24, 2);
    uint64_t colors = record.Long(at + 32);
    record.Long(at + 36);
    // Only depths up to 8 bits have a colour table: 256 entries at 8 bits, none at 24. A count of
    // 0 or one above that limit means the full table, and 1-bit images get both entries whatever
    // the count says.
    const uint64_t mostColors = bits <= 8 ? uint64_t{1} << bits : 0;
    if (colors == 0 || colors > mostColors || bits == 1) colors = mostColors;
    // Rows are padded to 32 bits: 10 pixels of 24 bits are 240 bits, which take 8 longs or 32
    // bytes.
    if (imageSize == 0) imageSize = (width * bits + 31) / 32 * 4 * height;
    return {4 * colors, imageSize};
}

// A mask may follow the image. Images of pictures have their colours in the picture, not in front of their rows.
void SwapBitmaps(ByteSwapper& record) {
    constexpr uint32_t kHeaderSize = 40;
    const BitmapSizes image = SwapBitmap(record, 0);
    // Tries the place without a colour table first, then the one behind it. For an 8-bit image of
    // 10 by 5 with a full table these are 40 + 60 = 100 and 40 + 1024 + 60 = 1124.
    for (uint64_t at : {kHeaderSize + image.rows, kHeaderSize + image.colors + image.rows}) {
        // The second place is never before the first, so once one lies too far back the search is
        // over. The first test keeps the subtraction from wrapping.
        if (at > record.size() || record.size() - at < kHeaderSize) return;
        const uint32_t size = LoadU32(&record.bytes()[at]);
        // The bytes are still unconverted and may be in either order, so a header size of 40
        // counts both ways round.
        if (size != kHeaderSize && size != ReversedBytes(kHeaderSize)) continue;
        SwapBitmap(record, at);
        return;
    }
}

// The inner call runs first: it swaps the leading count and returns it as the number of words from
// byte 2 on.
void SwapWordCountList(ByteSwapper& record) { record.Shorts(2, record.Short(0)); }

void SwapLongSets(ByteSwapper& record) {
    record.ItemList(0, [](uint16_t id, ByteSwapper& data) {
        // The count is a word at 0, but the longs start at 4. Items with ids above 7 are left
        // alone.
        if (id <= 7) data.Longs(4, data.Short(0));
    });
}

template <SwapPart part>
void SwapOwnedRecord(ByteSwapper& record) {
    SwapOwnedPart(part, 0, record);
}

struct RecordRow {
    int16_t type;
    void (*convert)(ByteSwapper& record);
};
// The node table's row stops at kNodeTableSize even in a longer record, and at the record's end in
// a shorter one.
const RecordRow kRecords[] = {
    {kNodeTableRecord,
     [](ByteSwapper& record) { record.Shorts(0, std::min(kNodeTableSize, record.size()) / 2); }},
    {kTitlesRecord, [](ByteSwapper& record) { record.Longs(0, 2); }},
    {kAuthoringStateRecord,
     [](ByteSwapper& record) {
         for (size_t at = 0; at + 8 <= record.size(); at += 8) {
             record.Long(at);
             record.Fields32(at + 4, {1, 1, 4, 26});
         }
     }},
    {kLinkNameIndexRecord,
     [](ByteSwapper& record) {
         for (size_t at = 0; at + 4 <= record.size(); at += 4) record.Fields32(at, {1, 7, 24});
     }},
    {kLinksRecord, [](ByteSwapper& record) { SwapArray(record, 16, "6s l"); }},
    {kLinkedNamesRecord, [](ByteSwapper& record) { record.Longs(0, 2); }},
    {kLibrariesRecord, [](ByteSwapper& record) { SwapArray(record, 512, kLibraryHead); }},
    {kLibraryHeadRecord, [](ByteSwapper& record) { record.Struct(0, kLibraryHead); }},
    {kLinkNamesRecord, [](ByteSwapper& record) { record.Longs(0, 2); }},
    {kTextStylesRecord, SwapOwnedRecord<SwapPart::kTextStyles>},
    {kTitleHashesRecord, [](ByteSwapper& record) { record.Shorts(0, record.size() / 2); }},
    {kIconRunStateRecord, SwapIconRunState},
    {kValueCellsRecord, SwapValueCells},
    {kButtonSoundsRecord, [](ByteSwapper& record) { record.Structs("2s", 4); }},
    {34, [](ByteSwapper& record) { record.Shorts(0, record.size() / 2); }},
    {kNodePageRecord, SwapOwnedRecord<SwapPart::kNodePage>},
    {kDataPageRecord, SwapOwnedRecord<SwapPart::kDataPage>},
    {kWordIndexPageRecord,
     [](ByteSwapper& record) { record.LongOffsets([](ByteSwapper& part) { part.Short(0); }); }},
    {kKeywordPageRecord, [](ByteSwapper& record) { record.LongOffsets([](ByteSwapper&) {}); }},
    {kAccentedTitlesRecord, SwapWordCountList},
    {kUnconvertedTitlesRecord, SwapWordCountList},
    {kFrameMovieRecord, SwapFrameMovie},
    {kPictureRecord, SwapOwnedRecord<SwapPart::kPicture>},
    {kBitmapRecord, SwapBitmaps},
    {kSoundHeaderRecord, [](ByteSwapper& record) { record.Struct(0, "s 2l s 2l 2. s 4. d s l 3s"); }},
    {kLongSetsRecord, SwapLongSets},
};

}  // namespace

void SetSwapConverter(SwapPart part, SwapConverter converter) {
    converters[static_cast<size_t>(part)] = converter;
}

// Meant to be asked after registration, before SwapOwnedPart can come upon an empty entry.
bool AllSwapConvertersAreSet() { return std::ranges::find(converters, nullptr) == converters.end(); }

void SwapOwnedPart(SwapPart part, uint16_t id, ByteSwapper& data) {
    const SwapConverter converter = converters[static_cast<size_t>(part)];
    if (converter == nullptr) ReportInternalError("swap", static_cast<int>(part));
    converter(id, data);
}

void SwapItemFields(ByteSwapper& item, std::string_view layout) {
    // A temporary swapper over the same bytes takes the failure of a short item with it, so the
    // item's own swapper stays ok and the record isn't reported as damaged.
    ByteSwapper(item.bytes(), item.direction()).Struct(0, layout);
}

void SwapValueCell(ByteSwapper& cell) {
    // The stored types of values, and the two ways in which a text lies in a record.
    constexpr uint8_t kText = 0, kInteger = 1, kReal = 2, kSymbol = 4, kLastObject = 9, kListAsText = 19,
                      kSymbolAsText = 20;
    constexpr uint8_t kInPiece = 2, kInLearnerFile = 3;
    // The type in byte 1 and a long in bytes 2 to 5 need six bytes.
    if (cell.size() < 6) return;
    uint8_t type = cell.bytes()[1];
    bool whole = cell.size() == 16;
    // Types 4 to 9 are converted in shorter cells too; an integer, a real or a text needs all 16
    // bytes.
    if ((type == kInteger && whole) || (type >= kSymbol && type <= kLastObject)) {
        cell.Long(2);
    } else if (type == kReal && whole) {
        cell.Double(2);
    } else if ((type == kText || type == kListAsText || type == kSymbolAsText) && whole) {
        cell.Long(4);
        uint8_t storage = cell.bytes()[2];
        // Only for these two kinds of storage are bytes 8 to 11 two words; otherwise they stay
        // untouched.
        if (storage == kInPiece || storage == kInLearnerFile) cell.Shorts(8, 2);
    }
}

uint16_t GetTypeFlags(int16_t type) {
    // Type 42 gives 0x4001 and type 43 gives 1.
    return IsSystemRecordType(type) || type == -3 || type == -2 ? 0x4001 : 1;
}

ErrorCode SwapRecord(int16_t type, std::span<uint8_t> record, SwapDirection direction) {
    if (type == -1) return ErrorCode::kNothingToResolve;
    if (type == kUnconvertibleRecord) return ErrorCode::kNotConvertible;
    ByteSwapper swapper(record, direction);
    // The search doesn't stop at a match, so a type may have one row in the two tables together; a
    // second would swap its bytes again.
    for (const RecordRow& row : kRecords) {
        if (row.type == type) row.convert(swapper);
    }
    for (const ItemListRow& row : kItemLists) {
        if (row.type == type) swapper.ItemList(0, row.item);
    }
    // A type in neither table passes unchanged with kOk. After kRecordDamaged the record may be
    // partly converted, as the work is done in place.
    return swapper.ok() ? ErrorCode::kOk : ErrorCode::kRecordDamaged;
}

}  // namespace player
