// The bytes of a record file. All numbers are little-endian unless the file's header says otherwise; all
// positions are counted from the start of the file (or of the player program that carries the file behind its
// code).
//
//   at P         16 bytes  outer header: what the file is for
//   P + 16       16 bytes  kept as they are
//   P + 32       74 bytes  record file header ("base" is its position)
//   base + 74              records and free space, and somewhere the record table
//
// Files that are written to have a table of 30-byte entries, packaged ones a table of 10-byte entries.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "player/core/bytes.h"
#include "player/core/error_code.h"
#include "player/store/files/byte_file.h"

namespace player {

using FileType = uint32_t;  // four characters, the first in the low byte

constexpr FileType FileTypeOf(std::string_view characters) {
    FileType type = 0;
    for (size_t i = 0; i < 4; ++i)
        type |= static_cast<FileType>(static_cast<uint8_t>(characters[i])) << 8 * i;
    return type;
}
constexpr FileType kAnyFileType = FileTypeOf("    ");
constexpr FileType kPieceFile = FileTypeOf("PCRS");
constexpr FileType kLibraryFile = FileTypeOf("PLIB");
constexpr FileType kLearnerFile = FileTypeOf("WSTU");

constexpr uint32_t kOuterHeaderSize = 16;
constexpr uint32_t kHeaderOffset = 32;  // of the record file header behind the outer one
constexpr uint32_t kHeaderSize = 74;

// Where a piece begins that is bound into a copy of the player program; 0 for any other file. Programs of old have
// the place in their header; ours end with { u64 place, kBoundPieceMark }.
uint32_t GetExeHeaderOffset(const ByteFile& file);
constexpr std::string_view kBoundPieceMark = "Q6-PIECE";

ErrorCode CheckOuterHeader(const ByteFile& file, uint64_t position, FileType wanted);
Bytes EncodeOuterHeader(FileType type, ByteOrder order = ByteOrder::kLittle);

struct RecordFileHeader {
    uint32_t version = 6;
    uint32_t end = 0;  // of the used space
    uint32_t dataSize = 0;
    uint32_t tableSize = 0;
    uint32_t count = 0;
    uint32_t tablePosition = 0;
    uint32_t freeBytes = 0;
    uint32_t liveBytes = 0;
    std::array<uint8_t, 20> reserved{};
    bool packagedTable = false;
    ByteOrder order = ByteOrder::kLittle;
    std::array<uint8_t, 17> reservedEnd{};
};

// Reads and checks the header at the base, against the length of the file.
ErrorCode ReadRecordFileHeader(const ByteFile& file, uint32_t base, RecordFileHeader& header);
Bytes EncodeRecordFileHeader(const RecordFileHeader& header);

constexpr uint16_t kStoredAsIs = 1;
constexpr uint16_t kZlibStream = 2;

struct RecordEntry {
    uint32_t position = 0;
    uint32_t storedSize = 0;
    uint32_t memorySize = 0;
    int16_t type = -1;
    uint16_t packMethod = kStoredAsIs;
    ByteOrder order = ByteOrder::kLittle;
};
struct NumberedEntry {
    uint16_t number = 0;
    RecordEntry entry;
};

// Reads the table of any version. Entries may name bytes outside the file: that is found when they are
// loaded.
ErrorCode ReadRecordTable(const ByteFile& file, uint32_t base, const RecordFileHeader& header,
                          std::vector<NumberedEntry>& entries);
constexpr uint32_t kTableEntrySize = 30;
Bytes EncodeRecordTable(const std::vector<NumberedEntry>& entries);  // entries by ascending number

// The packaged form has an entry for every number up to the last, and one more that ends the last record. The
// records must lie in the order of their numbers.
constexpr uint32_t kPackagedEntrySize = 10;
Bytes EncodePackagedTable(const std::vector<NumberedEntry>& entries, ByteOrder order);

}  // namespace player
