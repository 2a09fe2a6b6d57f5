/*
 * Fills the running piece's character map from the piece in the given slot: items 200 and 201 of
 * its font map record are the two tables, and the options come from its root icon.
 */
#include "player/store/icons/char_map_tables.h"

#include "player/core/char_map.h"
#include "player/store/icons/icon_items.h"
#include "player/store/records/record_items.h"
#include "player/store/records/record_types.h"

namespace player {

namespace {

constexpr uint16_t kTableToWin = 200;
constexpr uint16_t kTableToMac = 201;

}  // namespace

void LoadCharMapTables(uint16_t slot) {
    RecordId fontMap = WorldRecordOfType(slot, kFontMapRecord);
    RecordItem toWin = GetRecordItemPtr(fontMap, kTableToWin);
    RecordItem toMac = GetRecordItemPtr(fontMap, kTableToMac);
    GetCharMap().Load(WorldReadNodeItem4(MakeId(slot, kPieceRootNumber), kCharMapOptionsItem), toWin.data,
                      toMac.data);
}

}  // namespace player
