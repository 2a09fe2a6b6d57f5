// A text as pictures, icons and the learner's records keep it: a head of 76 bytes, five chunks, and a zero when the length
// would be odd. Its style numbers are those of the file that it stands in.
//
//      0 u32 10 (once 9)    4 viewRect        12 layoutRect       22 u16 line spacing   24 u16 draw mode
//     26 u32 size of runs  38 u32 of text     42 u32 background   48 u16 frame style    50 i16 belowView
//     52 u16 scroll state  54 i16 position    56 u16 wants bar    60 u32 size of lines  64 u32 of spans
//     68 u32 of reserved   72 u8 platform     73 u8 flags         74 u16 anti-aliased
//
//     runs      u16 8, { i16 start, raise, style, flags } ...
//     lines     { i16 start, top, left, baseline } ...; none: the reader lays it out
//     spans     { i16 start, end, u32 value, u8 kind, u8 0 } ...
//     reserved
//     text
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "player/core/bytes.h"
#include "player/store/records/byte_swap.h"
#include "player/text/editing/text_edit.h"

namespace player {

// Laid out, as stored or anew. Nothing when the record is damaged.
std::optional<TextEditState> UnpackTextToState(std::span<const uint8_t> record, uint16_t styleSlot);
// The same without laying it out, for those who only read it.
std::optional<TextEditState> UnpackTextContent(std::span<const uint8_t> record, uint16_t styleSlot);
// Its characters, runs and spans go in at the selection's start. Nothing in the player uses this.
bool UnpackTextToEdit(std::span<const uint8_t> record, TextEditState& state);
// The characters alone, as they are stored.
std::optional<std::string_view> TextRecordChunkStart(std::span<const uint8_t> record);

// With the lines, when the range is the whole text and its layout is up to date.
Bytes PackTextEdit(const TextEditState& state, TextRange range = {0, kLongestText});

void TextEdSwapRecord(ByteSwapper& record);

}  // namespace player
