// The learner's records file: slot 23, whose record 1 holds the state of the run. Modules keep longer things in
// records of their own, whose numbers stand in their blocks.
#pragma once

#include <cstdint>
#include <optional>

#include "player/core/bytes.h"
#include "player/core/error_code.h"
#include "player/store/file_spec.h"

namespace player {

ErrorCode OpenRecordFile(const FileSpec* records);
void CloseRecordsFile();
ErrorCode FlushRecordsFile();

uint16_t NewRecord();  // an empty one; 0 when there is none
std::optional<Bytes> LoadRecordsRecord(uint16_t number);
ErrorCode WriteRecord(uint16_t number, Bytes bytes);

// A records session without a file of its own is saved into this one (jumps to other pieces).
void SetRecordsSaveTarget(const FileSpec* target);
bool RecordsFileHasNoHandle();

void SetRecordsFileExtension(FileSpec& file);

}  // namespace player
