// The learner's records file: slot 23, whose record 1 holds the state of the run (run_state.h). Modules keep longer
// things in records of their own, whose numbers stand in their blocks.
//
// Whatever is written here reaches the disk with the next flush, all of it or nothing. A run whose records nobody
// keeps has the same records in memory only. A file that a piece cannot go on from is put aside as NAME.bak, one that is
// another piece's as piece_file.h says. Records that somebody puts there while the piece runs stay when they count more
// sessions than its own, which then become NAME.bak; else it is the other way round.
#pragma once

#include <cstdint>
#include <optional>

#include "player/core/bytes.h"
#include "player/core/error_code.h"
#include "player/store/files/file_spec.h"

namespace player {

ErrorCode OpenRecordFile(const FileSpec* records);  // null: in memory
void CloseRecordsFile();
bool RecordsFileIsOpen();
ErrorCode FlushRecordsFile();

// For a piece that closes before it is known whether the next one opens: all that was written waits in memory, while
// the file is free. What comes back reaches the disk with the next flush.
void LayRecordsBy();
void BringRecordsBack();
void DropLaidByRecords();

// A failure of these is told to the learner (ReportRecordsError).
uint16_t NewRecord();  // an empty one; 0 when there is none
std::optional<Bytes> LoadRecordsRecord(uint16_t number);
ErrorCode WriteRecord(uint16_t number, Bytes bytes);
void DropRecord(uint16_t number);  // its number is free again

// --- Which file ---
// In the folder that the settings name for the piece, or for all pieces, or in the player's own.
FileSpec LocateRecordsFile(const FileSpec& piece);
// After the piece. One that is opened by a short name, as INTROD~1.Q6R, goes on with the records of its long one. False
// when records cannot have the name.
bool NameRecordsFile(FileSpec& records, const FileSpec& piece);
// Of the running piece, also when its session keeps nothing.
void SetRecordsFile(const FileSpec& records);
const FileSpec& GetRecordsFile();

// While there is a target, records that live in memory are saved as well: into the file that they would have, or
// beside the target when that has no folder. A piece that is left for a while goes on from there.
void SetRecordsSaveTarget(const FileSpec* target);
bool RecordsFileHasNoHandle();

}  // namespace player
