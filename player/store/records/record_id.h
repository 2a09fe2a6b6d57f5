// Records and icons of the open files are named by 32 bits: the file's slot (1 to 25) in the high word, the
// number within the file in the low word. A slot or a number of 0 names nothing. The ids stand in saved
// states and pass through scripts, so they stay plain numbers.
#pragma once

#include <cstdint>

namespace player {

using RecordId = uint32_t;
using NodeId = uint32_t;  // an icon: page and index of its node in the number's two bytes

constexpr uint32_t MakeId(unsigned slot, unsigned number) { return slot << 16 | (number & 0xFFFF); }
constexpr uint16_t SlotOf(uint32_t id) { return static_cast<uint16_t>(id >> 16); }
constexpr uint16_t NumberOf(uint32_t id) { return static_cast<uint16_t>(id); }

// Who opens which slot. Libraries take the slot behind their number, while it is free.
constexpr uint16_t kPieceSlot = 1;
constexpr uint16_t kDownloadSlot = 22;
constexpr uint16_t kLearnerSlot = 23;  // the learner's records file
constexpr uint16_t kWaitingSlot = 25;  // a learner's records that another file keeps out of their slot
constexpr uint16_t kLastSlot = 25;

constexpr bool IsSlot(unsigned slot) { return slot >= 1 && slot <= kLastSlot; }

}  // namespace player
