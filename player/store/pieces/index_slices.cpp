/*
 * Finds one node's bytes inside the record that its whole page shares, first following the node's
 * link to a library if asked, and turns keyword bytes into text of the player's character set.
 */
#include "player/store/pieces/index_slices.h"

#include "player/core/char_map.h"
#include "player/store/icons/node_world.h"
#include "player/store/pieces/library_links.h"
#include "player/store/records/record_store.h"
#include "player/store/records/record_types.h"

namespace player {

Bytes LoadIndexSlice(NodeId icon, int16_t recordType, bool followLink) {
    constexpr size_t kNodesOfPage = 256;
    if (followLink) icon = ResolveIconLink(icon);
    RecordId id = WorldPageRecord(icon, recordType);
    RecordPtr record = id == 0 ? RecordPtr() : LoadRecord(id);
    if (!record) return {};
    ByteReader table(record->bytes);
    // Node 258 is entry 2 of its page: 8 bytes are skipped, and entries 2 and 3 are read.
    table.Skip(NumberOf(icon) % kNodesOfPage * sizeof(uint32_t));
    uint32_t start = table.U32(), end = table.U32();
    // An end equal to the record's size is still valid, and equal offsets give an empty slice.
    if (!table.ok() || start > end || end > record->bytes.size()) return {};
    return Bytes(record->bytes.begin() + start, record->bytes.begin() + end);
}

std::string LoadMappedStringList(NodeId icon) {
    Bytes slice = LoadIndexSlice(icon, kKeywordPageRecord);
    std::string list(slice.begin(), slice.end());
    if (GetCharMap().MapsIndexText()) GetCharMap().MapCharactersInPlace(list, kPlatformMac, kPlatformWin);
    return list;
}

}  // namespace player
