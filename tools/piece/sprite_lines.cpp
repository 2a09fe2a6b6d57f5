/*
 * Reads the lines that give a sprite its asset and a response its events. Each function works on
 * one parsed statement and puts the result into the icon's items or, for stored media, into a new
 * record that the icon links to.
 */
#include "tools/piece/sprite_lines.h"

#include "player/store/icons/icon_items.h"
#include "player/store/records/record_types.h"

namespace piece {

using namespace player;

void ReadAsset(const Statement& statement, Icon& icon, Making& making) {
    ItemSetString(icon.items, kAssetTypeItem, statement.Name(1));
    bool isStored = statement.size() > 2;
    making.Set(icon, kSpriteIsSetUp, isStored);
    if (isStored) SetItem(statement, icon, kAssetPropertiesItem, ParseData(statement.line(), making.names));
}

void ReadAssetMedia(const Statement& statement, Icon& icon, Making& making) {
    making.Set(icon, kSameFileLink,
               making.AddRecord(kAssetMediaRecord, ParseData(statement.line(), making.names)));
}

void ReadEvents(const Statement& statement, Icon& icon, Making& making) {
    bool isByName = statement.Is(1, "modlet");
    size_t at = isByName ? 2 : 1;
    ByteWriter source;
    if (isByName) {
        source.ZeroEnded("Modlet " + statement.Name(at));
    } else if (auto named = making.names.icons.find(statement.Name(at)); named != making.names.icons.end()) {
        source.U16(named->second);
    } else {
        statement.Fail("no icon is called \"" + statement.Name(at) + '"');
    }
    TaggedItemList entry;
    uint16_t id = 1;
    // Item 1 of an entry is the source, and the event names follow from item 2.
    ItemSet(entry, id, source.bytes());
    while (++at < statement.size()) ItemSetString(entry, ++id, statement.Name(at));

    uint16_t item = isByName ? kEventsByNameItem : kEventsByIconItem;
    TaggedItemList entries(ItemDuplicate(icon.items, item).value_or(Bytes()));
    // The entries already stored are kept, and the new one takes the first free id: after two
    // sources it is 3.
    for (id = 1; ItemGetLength(entries, id) != 0;) ++id;
    ItemSet(entries, id, entry.bytes());
    SetItem(statement, icon, item, entries.bytes());
}

}  // namespace piece
