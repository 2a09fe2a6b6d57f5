// Writes records as a record file, with the player's own codecs.
#pragma once

#include <cstdint>
#include <map>

#include "player/core/bytes.h"
#include "player/core/error_code.h"
#include "player/store/records/record_format.h"

namespace piece {

struct FileRecord {
    int16_t type = -1;
    player::Bytes bytes;  // little-endian
};
using FileRecords = std::map<uint16_t, FileRecord>;

struct FileForm {
    player::FileType type = player::kPieceFile;
    player::ByteOrder order = player::ByteOrder::kLittle;
    bool packed = false;    // zlib where it makes a record smaller
    bool writable = false;  // with a table that can grow
};

// kNotConvertible and others for a record that has no big-endian form.
player::ErrorCode EncodeRecordFile(const FileRecords& records, const FileForm& form, player::Bytes& file);

// Hands the record store the converters for big-endian files, but for those of buttons (StartButtonConversion).
void StartConversions();

}  // namespace piece
