// The types of records, and the node table that tells where a piece or library has them. Each type is one row of
// record_types.inc, from which the piece maker and the piece viewer take their words too.
//
// The node table is record 1. It is a row of u16: the words named below, the number of the file's one record of
// type t in the word at NodeTableWord(t), and from kPageEntries on four for each page of icons, its records of
// the types kNodePageRecord to kKeywordPageRecord.
#pragma once

#include <cstddef>
#include <cstdint>

namespace player {

#define RECORD_TYPE(name, type, word) constexpr int16_t name = type;
#include "player/store/records/record_types.inc"
#undef RECORD_TYPE

constexpr uint16_t kNodeTableNumber = 1;
constexpr size_t kNodeTableSize = 1212;

// Places in the node table.
constexpr size_t kNodeCountWord = 0;  // the number of the last node + 1
constexpr size_t kNeedsOleWord = 2;
constexpr size_t kPageEntries = 188;
constexpr size_t kPageCount = 128;

constexpr size_t NodeTableWord(int16_t type) {  // 0: not there
    constexpr size_t kFontMapWord = 74;
    if (type >= kTitlesRecord && type < kNodePageRecord) return static_cast<size_t>(type) * 2;
    bool behindPages = type >= kFontMapRecord && type <= kUnconvertedTitlesRecord;
    return behindPages ? kFontMapWord + static_cast<size_t>(type - kFontMapRecord) * 2 : 0;
}

constexpr size_t PageTableWord(size_t page, int16_t type) {
    return kPageEntries + page * 8 + static_cast<size_t>(type - kNodePageRecord) * 2;
}

}  // namespace player
