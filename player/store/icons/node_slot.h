// What the node world keeps for one open file. Only the node_*.cpp files look inside.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "player/core/grow_buf.h"
#include "player/core/id_set.h"
#include "player/store/icons/node_page.h"

namespace player {

struct NodePage {
    Bytes bytes;
    std::vector<NodeRecord> nodes;  // their areas lie in the bytes
};

struct WorldSlot {
    bool open = false;
    bool library = false;
    Bytes nodeTable;  // record 1, at least kNodeTableSize bytes
    std::array<std::unique_ptr<NodePage>, kPageCount> nodePages;
    std::array<std::unique_ptr<std::vector<TaggedItemList>>, kPageCount> dataPages;

    std::optional<GrowBuf> titles;
    Bytes titleHashes;                   // u16 for each node number
    IdSet unconvertedTitles;             // still in the characters of the other platform
    std::optional<Bytes> linkNameIndex;  // u32 for each node number; loaded when first needed
    std::optional<GrowBuf> linkNames;
};

extern std::array<WorldSlot, kLastSlot + 1> worlds;  // the first stays closed
inline WorldSlot& WorldSlotOf(uint32_t id) { return worlds[IsSlot(SlotOf(id)) ? SlotOf(id) : 0]; }

void LoadTitles(uint16_t slot);
void LoadLinkNames(uint16_t slot);

}  // namespace player
