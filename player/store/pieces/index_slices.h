// What searches know of an icon: its word index and its keywords. Each page of 256 nodes has one record for either,
// which begins with a table of 32-bit offsets: the slice of the page's node n lies from entry n up to entry n + 1.
#pragma once

#include <string>

#include "player/core/bytes.h"
#include "player/store/records/record_id.h"

namespace player {

// Of kWordIndexPageRecord or kKeywordPageRecord; no bytes when there is none or it is damaged.
Bytes LoadIndexSlice(NodeId icon, int16_t recordType, bool followLink = true);

// The icon's keywords in our characters, each ended by a zero.
std::string LoadMappedStringList(NodeId icon);

}  // namespace player
