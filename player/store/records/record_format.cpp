/*
 * Turns the headers and tables of a record file into structures and back. Reading goes in steps:
 * CheckOuterHeader tells what the file is for, ReadRecordFileHeader fills and checks a
 * RecordFileHeader, and ReadRecordTable relies on its version, byte order, position and sizes to
 * pick one of four entry layouts. The encoders return bytes and leave the writing to their caller.
 * Nothing is kept between calls, and failures come back as error codes.
 */
#include "player/store/records/record_format.h"

#include <algorithm>

#include "player/store/records/record_swap.h"

namespace player {
namespace {

constexpr uint32_t kPlayerStamp = 22;  // which player wrote the file; nobody checks it
constexpr int32_t kPieceVersion = -9;
constexpr int32_t kLearnerVersion = -7;
constexpr uint16_t kHasPackagedTable = 2;              // of the header's flags
constexpr uint8_t kIsPacked = 1, kIsLittleEndian = 2;  // of a packaged entry's flags
constexpr uint8_t kLittleEndianMark = 1, kBigEndianMark = 2;

// A mark of 0 also counts as little-endian, and everything above 1 as big-endian.
ByteOrder OrderOfMark(uint8_t mark) {
    return mark <= kLittleEndianMark ? ByteOrder::kLittle : ByteOrder::kBig;
}
uint8_t MarkOfOrder(ByteOrder order) {
    return order == ByteOrder::kLittle ? kLittleEndianMark : kBigEndianMark;
}

// Every type but the learner's file, libraries included, shares the piece version.
int32_t OuterVersionOf(FileType type) { return type == kLearnerFile ? kLearnerVersion : kPieceVersion; }

// Exactly the bytes asked for. A file that ends before was cut off.
ErrorCode ReadWhole(const ByteFile& file, uint64_t position, std::span<uint8_t> into) {
    auto count = file.ReadAt(position, into);
    if (!count) return count.error();
    return *count == into.size() ? ErrorCode::kOk : ErrorCode::kRecordDamaged;
}

// Versions are negative and count down: where -9 is wanted, -8 is too old and -10 too new.
ErrorCode CompareOuterVersion(int32_t stored, int32_t wanted) {
    if (stored == wanted) return ErrorCode::kOk;
    return stored > wanted ? ErrorCode::kFileTooOld : ErrorCode::kFileTooNew;
}

}  // namespace

uint32_t GetExeHeaderOffset(const ByteFile& file) {
    Bytes start(64);
    bool whole = ReadWhole(file, 0, start) == ErrorCode::kOk;
    if (whole && start[0] == 'M' && start[1] == 'Z') return LoadU32(&start[0x20]);

    Bytes end(8 + kBoundPieceMark.size());
    // A shorter file has no room for the place and the mark, and the subtraction below would wrap.
    if (file.size() < end.size()) return 0;
    static_cast<void>(ReadWhole(file, file.size() - end.size(), end));
    ByteReader reader(end);
    uint64_t place = reader.U64();
    // The mark fills the last 8 of the 16 bytes, so a read that was cut short doesn't match. A
    // place at or behind the end of the file counts as none.
    return reader.Text(kBoundPieceMark.size()) == kBoundPieceMark && place < file.size()
               ? static_cast<uint32_t>(place)
               : 0;
}

ErrorCode CheckOuterHeader(const ByteFile& file, uint64_t position, FileType wanted) {
    Bytes bytes(kOuterHeaderSize);
    ErrorCode error = ReadWhole(file, position, bytes);
    if (error != ErrorCode::kOk) return error;

    ByteReader reader(bytes);
    FileType type = reader.U32();
    // The type is followed by its complement: "PCRS" is 50 43 52 53, then AF BC AD AC. With
    // kAnyFileType this pair is all that gets checked, not the version.
    if (reader.U32() != ~type) {
        bool crossPlatform = std::string_view(reinterpret_cast<const char*>(bytes.data()), 8) == "Copyrigh";
        return crossPlatform ? ErrorCode::kOldCrossPlatformFile : ErrorCode::kRecordDamaged;
    }
    if (wanted == kAnyFileType) return ErrorCode::kOk;
    if (type != wanted) return ErrorCode::kWrongFileType;

    reader.Skip(4);  // the player stamp
    int32_t version = reader.I32();
    error = CompareOuterVersion(version, OuterVersionOf(wanted));
    if (error == ErrorCode::kFileTooNew) {  // or written by a big-endian machine
        // A big-endian -9 is stored as FF FF FF F7 and read here as -134217729, which looks too
        // new. Reversed it is -9 again. The second result counts unless it is too new as well.
        int32_t reversed = static_cast<int32_t>(ReversedBytes(static_cast<uint32_t>(version)));
        ErrorCode again = CompareOuterVersion(reversed, OuterVersionOf(wanted));
        if (again != ErrorCode::kFileTooNew) error = again;
    }
    return error;
}

Bytes EncodeOuterHeader(FileType type, ByteOrder order) {
    ByteWriter characters;  // these keep their order on every machine
    characters.U32(type);
    characters.U32(~type);
    ByteWriter numbers(order);
    numbers.U32(kPlayerStamp);
    numbers.I32(OuterVersionOf(type));
    characters.Raw(numbers.bytes());
    return characters.Take();
}

ErrorCode ReadRecordFileHeader(const ByteFile& file, uint32_t base, RecordFileHeader& header) {
    Bytes bytes(kHeaderSize);
    ErrorCode error = ReadWhole(file, base, bytes);
    if (error != ErrorCode::kOk) return error;

    // The mark stands behind the numbers whose order it decides, so it is fetched first: 32 bytes
    // of numbers, 2 of zero, 20 reserved and 2 of flags come before it.
    constexpr size_t kOrderMarkAt = 56;
    header.order = OrderOfMark(bytes[kOrderMarkAt]);
    ByteReader reader(bytes, header.order);
    for (uint32_t* field : {&header.version, &header.end, &header.dataSize, &header.tableSize, &header.count,
                            &header.tablePosition, &header.freeBytes, &header.liveBytes}) {
        *field = reader.U32();
    }
    uint16_t mustBeZero = reader.U16();
    // Both reserved blocks are carried along, so that EncodeRecordFileHeader can write them back
    // unchanged.
    std::ranges::copy(reader.Span(header.reserved.size()), header.reserved.begin());
    header.packagedTable = reader.U16() & kHasPackagedTable;
    reader.Skip(1);
    std::ranges::copy(reader.Span(header.reservedEnd.size()), header.reservedEnd.begin());

    if (header.version < 2) return ErrorCode::kFileTooOld;
    if (header.version > 6) return ErrorCode::kFileTooNew;
    if (header.version <= 4 && header.order == ByteOrder::kBig) return ErrorCode::kOldCrossPlatformFile;
    bool placed = true;
    // Up to version 3 the table lies directly behind the data and the stored position is replaced.
    // With base 32 and 1000 bytes of data it is at 32 + 74 + 1000 = 1106, and a table of 160 bytes
    // must end exactly at 1266. The sums take 64 bits so that large sizes can't wrap.
    if (header.version <= 3) {
        uint64_t table = uint64_t{base} + kHeaderSize + header.dataSize;
        placed = table + header.tableSize == header.end;
        header.tablePosition = static_cast<uint32_t>(table);
    } else {
        placed = uint64_t{header.tablePosition} + header.tableSize <= header.end;
    }
    // With the end inside the file and the table before the end, ReadRecordTable may allocate
    // tableSize bytes without a further check.
    if (!placed || mustBeZero != 0 || header.end > file.size()) return ErrorCode::kRecordDamaged;
    return ErrorCode::kOk;
}

Bytes EncodeRecordFileHeader(const RecordFileHeader& header) {
    ByteWriter writer(header.order);
    for (uint32_t field : {header.version, header.end, header.dataSize, header.tableSize, header.count,
                           header.tablePosition, header.freeBytes, header.liveBytes}) {
        writer.U32(field);
    }
    writer.U16(0);
    writer.Raw(header.reserved);
    writer.U16(header.packagedTable ? kHasPackagedTable : 0);
    writer.U8(MarkOfOrder(header.order));
    writer.Raw(header.reservedEnd);
    return writer.Take();
}

namespace {

// Entry n - 1 tells where record n begins, entry n where it ends.
void ReadPackagedTable(ByteReader& reader, std::vector<NumberedEntry>& entries) {
    // The number of places follows from the table's length. The limit leaves numbers 1 to 65535
    // and an end mark, whose number wraps to 0 but which is removed below.
    size_t places = std::min<size_t>(reader.left() / kPackagedEntrySize, 0x10000);
    for (size_t i = 0; i < places; ++i) {
        NumberedEntry next{static_cast<uint16_t>(i + 1), {}};
        next.entry.position = reader.U32();
        next.entry.memorySize = reader.U32();
        next.entry.type = reader.U8();
        // The type is one byte here: 253 to 255 stand for -3 to -1, smaller values for themselves.
        if (next.entry.type >= 253) next.entry.type = static_cast<int16_t>(next.entry.type - 256);
        uint8_t flags = reader.U8();
        next.entry.packMethod = flags & kIsPacked ? kZlibStream : kStoredAsIs;
        next.entry.order = flags & kIsLittleEndian ? ByteOrder::kLittle : ByteOrder::kBig;
        if (!entries.empty()) {
            // An end before the start wraps to a size that no file has; loading the record then fails.
            entries.back().entry.storedSize = next.entry.position - entries.back().entry.position;
        }
        entries.push_back(next);
    }
    if (!entries.empty()) entries.pop_back();  // the end mark
    // Numbers without a record may go only now, because their positions were needed to get the
    // size of the record before them.
    std::erase_if(entries, [](const NumberedEntry& numbered) { return numbered.entry.memorySize == 0; });
}

NumberedEntry ReadTableEntry(ByteReader& reader, uint32_t version, uint32_t base) {
    NumberedEntry result;
    RecordEntry& entry = result.entry;
    // Old entries have neither type nor packing, so the defaults stay. Version 2 takes 10 bytes an
    // entry; versions 3 and 4 have 6 more behind the number.
    if (version <= 4) {
        result.number = reader.U16();
        if (version >= 3) reader.Skip(6);
        entry.position = reader.U32();
        // Version 2 counts positions as if the header were at 32. With the base at 1032, 1000 is
        // added.
        if (version == 2) entry.position += base - kHeaderOffset;
        entry.storedSize = entry.memorySize = reader.U32();
        return result;
    }
    uint32_t number = reader.U32();
    // A number that doesn't fit becomes 0, which the check for ascending order in ReadRecordTable
    // refuses.
    result.number = number <= 0xFFFF ? static_cast<uint16_t>(number) : uint16_t{0};
    entry.type = reader.I16();
    reader.Skip(2);  // flags that follow from the type
    entry.storedSize = reader.U32();
    entry.memorySize = reader.U32();
    entry.packMethod = reader.U16();
    entry.order = OrderOfMark(reader.U8());
    reader.Skip(5);
    entry.position = reader.U32();
    reader.Skip(2);  // flags with a meaning only in memory
    return result;
}

}  // namespace

ErrorCode ReadRecordTable(const ByteFile& file, uint32_t base, const RecordFileHeader& header,
                          std::vector<NumberedEntry>& entries) {
    entries.clear();
    bool packaged = header.packagedTable && header.version >= 5;
    uint32_t entrySize = header.version == 2   ? 10
                         : header.version <= 4 ? 16
                         : packaged            ? kPackagedEntrySize
                                               : kTableEntrySize;
    // Multiplied in 64 bits, so a huge count can't wrap and pass. This also bounds the reserve
    // below.
    if (uint64_t{header.count} * entrySize > header.tableSize) return ErrorCode::kRecordDamaged;

    Bytes bytes(header.tableSize);  // no more than the file has
    ErrorCode error = ReadWhole(file, header.tablePosition, bytes);
    if (error != ErrorCode::kOk) return error;
    ByteReader reader(bytes, header.order);
    if (packaged) {
        ReadPackagedTable(reader, entries);
        return ErrorCode::kOk;
    }
    entries.reserve(header.count);
    for (uint32_t i = 0; i < header.count; ++i) {
        entries.push_back(ReadTableEntry(reader, header.version, base));
        // The first number is compared with 0, so this refuses a number of 0 as well as duplicates
        // and wrong order. The entries read so far then remain in the list.
        uint16_t before = i == 0 ? uint16_t{0} : entries[i - 1].number;
        if (entries.back().number <= before) return ErrorCode::kRecordDamaged;
    }
    return ErrorCode::kOk;
}

Bytes EncodeRecordTable(const std::vector<NumberedEntry>& entries) {
    ByteWriter writer;
    for (const auto& [number, entry] : entries) {
        writer.U32(number);
        writer.I16(entry.type);
        writer.U16(GetTypeFlags(entry.type));
        writer.U32(entry.storedSize);
        writer.U32(entry.memorySize);
        writer.U16(entry.packMethod);
        writer.U8(MarkOfOrder(entry.order));
        writer.Zeros(5);
        // An empty record occupies no space, so its position says nothing and is written as 0.
        writer.U32(entry.storedSize == 0 ? 0 : entry.position);
        writer.U16(0);
    }
    return writer.Take();
}

Bytes EncodePackagedTable(const std::vector<NumberedEntry>& entries, ByteOrder order) {
    ByteWriter writer(order);
    uint8_t orderFlag = order == ByteOrder::kLittle ? kIsLittleEndian : 0;
    unsigned next = 1;
    uint32_t end = 0;
    for (const auto& [number, entry] : entries) {
        // A missing number gets the position of the next record, which keeps the end of the one
        // before it right. With record 1 at 106 (50 bytes) and record 4 at 156, entries 2 and 3
        // both say 156, and record 1 reads back as 156 - 106 = 50 bytes. So the records must also
        // lie without gaps, or a gap would count as part of a record.
        for (; next < number; ++next) {  // numbers without a record
            writer.U32(entry.position);
            writer.U32(0);
            writer.U8(255);
            writer.U8(orderFlag);
        }
        writer.U32(entry.position);
        writer.U32(entry.memorySize);
        writer.U8(static_cast<uint8_t>(entry.type));
        writer.U8(static_cast<uint8_t>(orderFlag | (entry.packMethod == kZlibStream ? kIsPacked : 0)));
        end = entry.position + entry.storedSize;
        ++next;
    }
    // The end mark is a whole entry of 4 + 6 bytes of which only the position matters. Without
    // records it is the entire table, with position 0.
    writer.U32(end);
    writer.Zeros(6);
    return writer.Take();
}

}  // namespace player
