// Which structures a record of each type consists of, for its conversion between byte orders. Records whose
// bytes belong to other rooms are converted by those rooms: they hand in a converter for each of their parts
// at start-up. To meet a part without one is an internal error.
#pragma once

#include <cstdint>

#include "player/core/bytes.h"
#include "player/core/error_code.h"
#include "player/store/records/byte_swap.h"

namespace player {

// The player's own record types; others hold data that nobody converts or packs.
constexpr bool IsSystemRecordType(int16_t type) {
    return (type >= 1 && type <= 42) || (type >= 50 && type <= 62);
}
uint16_t GetTypeFlags(int16_t type);

// kNotConvertible for a type whose bytes the player doesn't know, kRecordDamaged when a structure would pass the
// record's end, kNothingToResolve for an untyped record.
ErrorCode SwapRecord(int16_t type, std::span<uint8_t> record, SwapDirection direction);

// Parts that their owners convert. `id` is the item's id in its list, 0 for a whole record.
enum class SwapPart {
    kNodePage,       // record 36
    kDataPage,       // record 37
    kTextStyles,     // record 25
    kFontMap,        // items of record 40
    kPicture,        // record 52
    kCompiledCode,   // items 1000 to 2999 of an icon's data
    kEngineItem,     // items 3000 to 4999
    kStyledText,     // item 17
    kButtonItem,     // items of record 31
    kButtonPicture,  // items of record 33
    kCount,
};
using SwapConverter = void (*)(uint16_t id, ByteSwapper& data);
void SetSwapConverter(SwapPart part, SwapConverter converter);
bool AllSwapConvertersAreSet();

// --- For converters ---
void SwapOwnedPart(SwapPart part, uint16_t id, ByteSwapper& data);
// The fields of a layout as far as the item has them: one that is too short must not spoil its whole record.
void SwapItemFields(ByteSwapper& item, std::string_view layout);
void SwapValueCell(ByteSwapper& cell);  // a script value as files keep it: its type stands in the second byte

}  // namespace player
