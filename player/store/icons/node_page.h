// Pages of icons as files keep them. Both kinds begin with a table of offsets whose first entry is the
// table's own length; the part of index i runs from its offset to the next one, and an empty part means that
// there is no such icon, or no data.
//
//   node page, 16-bit offsets; each part a node:
//     u32, from its low bit: 20 bits offset of the title, runs script, never erased, 2 further bits of the
//         title's offset, 4 bits kind, 4 bits type
//     u16 parent, u16 next sibling, u16 first child
//     kind area, its size given by the kind; type area, the rest
//   data page, 32-bit offsets; each part a TaggedItemList
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "player/core/item_list.h"
#include "player/store/icons/node_record.h"
#include "player/store/records/record_types.h"

namespace player {

constexpr size_t kNodesOnPage = 256;
constexpr size_t kNodeHeadSize = 10;
constexpr std::array<uint8_t, 16> kKindAreaSizes = {0, 1, 2, 12, 10, 1, 1, 14, 2, 2, 1, 12, 2, 0, 0, 7};

// The areas of the records point into the page's bytes, which must stay where they are.
std::vector<NodeRecord> DecodeNodePage(std::span<uint8_t> page);
Bytes EncodeNodePage(const std::vector<NodeRecord>& nodes);

std::vector<TaggedItemList> DecodeDataPage(std::span<const uint8_t> page);
Bytes EncodeDataPage(const std::vector<TaggedItemList>& lists);

}  // namespace player
