// For files that have lost their record table: it alone tells where a record begins, but packed records can be found
// in the data by themselves.
#pragma once

#include "player/core/bytes.h"

namespace piece {

// The file with a new table behind it. Each packed record is one of its records, whatever lies between two of them
// another; they are numbered as they lie there, and their types are unknown.
player::Bytes WithFoundRecords(player::Bytes file);

}  // namespace piece
