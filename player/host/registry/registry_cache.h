// The form in which the registry is kept between two runs, so that files that have not changed need not be
// loaded. Little-endian:
//
//   "ZelCacheWin16_32"
//   the key texts: i32 count; each i32 id (from 1), i16 length with the zero, the text and its zero
//   folders; behind each its files, behind each file its Modlets, behind each Modlet its entries; every such
//   list of dictionaries ends with an i32 -1
//
//   a dictionary: i32 count, i32 room; per value i32 key id, 4 bytes of the value, u16 size, u8 type, u8 1;
//   then in the same order, for values of more than 4 bytes, the bytes, and for dictionaries inside their form
//
// The 4 bytes of the very first value, a folder's name that does not fit there, hold a checksum of the file.
// Objects, keys that begin with "_rt_" and the player's own classes are not kept. Whoever wrote the file,
// reading it must be safe: a list that is damaged in any way is refused as a whole, and everything is
// registered afresh.
#pragma once

#include <span>
#include <vector>

#include "player/core/bytes.h"
#include "player/host/registry/registry.h"

namespace player {

Bytes EncodeRegistry(const std::vector<ZelRef<RegisteredFolder>>& folders, ZelStringPool& keys);

// kInputOutput for a file of another kind, kEndOfData and kWrongState for a damaged one.
ZelError DecodeRegistry(std::span<const uint8_t> bytes, ZelStringPool& keys,
                        std::vector<ZelRef<RegisteredFolder>>& folders);

}  // namespace player
