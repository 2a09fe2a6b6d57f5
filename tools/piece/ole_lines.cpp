/*
 * Turns an `ole` line into one picture record, and prints the body of such a record for the
 * viewer. Reading gathers the words into an OleObjectRecord, packs it into bytes and hands these
 * to AddPictureItem with the rectangle. Printing unpacks the same layout from the body.
 */
#include "tools/piece/ole_lines.h"

#include <cstdio>

#include "player/display/pictures/ole_record.h"
#include "tools/piece/picture_lines.h"

namespace piece {

using namespace player;

// The rectangle must come first. The words behind it may stand in any order, and a repeated one
// replaces what the earlier one set.
void ReadOleObject(const Statement& statement, Icon& icon, Making& making) {
    PictureWords words(statement);
    const auto takeData = [&] {
        const auto found = making.names.data.find(words.TakeText());
        if (found == making.names.data.end()) statement.Fail("no data have this name");
        return found->second;
    };
    OleObjectRecord record;
    record.rect = words.TakeRect();
    while (!words.atEnd()) {
        if (words.Take("data")) {
            record.data = takeData();
        } else if (words.Take("picture")) {
            record.picture = takeData();
        } else if (words.Take("trigger")) {
            record.trigger = static_cast<uint16_t>(words.TakeNumber());
        } else if (words.Take("verb")) {
            record.triggerVerb = words.TakeNumber();
        } else if (words.Take("iconic")) {
            record.iconic = 1;
        } else {
            words.FailAtNext();
        }
    }
    const Bytes body = SaveOleObjectRecord(record);
    PictureItem item;
    item.opcode = kPigOle;
    item.rect = record.rect;
    item.body = body;
    AddPictureItem(making, icon, item);
}

bool PrintOleObject(uint32_t, std::span<const uint8_t> bytes, int indent) {
    const std::optional<OleObjectRecord> record = LoadOleObjectRecord(bytes);
    // On false, PrintPicture shows the bytes in hex instead.
    if (!record) return false;
    std::printf("%*s%zu bytes of data, %zu of picture, trigger %d verb %d%s\n", indent, "",
                record->data.size(), record->picture.size(), record->trigger, record->triggerVerb,
                record->iconic ? " iconic" : "");
    return true;
}

}  // namespace piece
