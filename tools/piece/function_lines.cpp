/*
 * Stores `function` lines in four parallel tagged lists and prints them back from there. Name,
 * prototype, entry and library of a function lie in separate records under one shared id, which is
 * its place in making.scriptNames.functions. ReadFunction must therefore append the name before it
 * takes the id, and PrintFunctions walks the names and looks up the same id in the other three.
 */
#include "tools/piece/function_lines.h"

#include <algorithm>
#include <cstdio>

#include "player/store/files/file_spec_list.h"
#include "player/store/icons/node_world.h"
#include "player/store/records/record_store.h"
#include "player/store/records/record_types.h"
#include "tools/piece/piece_view.h"

namespace piece {

using namespace player;

void ReadFunction(const Statement& statement, Icon&, Making& making) {
    making.scriptNames.functions.push_back(statement.Name(1));
    // Taken after the append, so the first function has id 1.
    const auto id = static_cast<uint16_t>(making.scriptNames.functions.size());
    auto setItem = [&](int16_t type, std::span<const uint8_t> data) {
        FileRecords& records = making.piece.records;
        auto found =
            std::ranges::find_if(records, [&](const auto& entry) { return entry.second.type == type; });
        Bytes& stored = records[found != records.end() ? found->first : making.AddRecord(type, {})].bytes;
        // The bytes move out of the record into the list; until the assignment below brings them
        // back, nothing may read the record.
        TaggedItemList list(std::move(stored));
        ItemSet(list, id, data, true);
        stored = list.bytes();
    };
    auto setText = [&](int16_t type, const std::string& text) {
        ByteWriter item;
        item.ZeroEnded(text);
        // The text is tested, not the item, which holds at least the ending zero. An empty
        // prototype thus leaves no item under its id.
        if (!text.empty()) setItem(type, item.bytes());
    };

    setText(kFunctionNamesRecord, statement.Name(1));
    setText(kFunctionPrototypesRecord, statement.Name(2));
    // Words 0 to 2 are the keyword, name and prototype; from 3 on they come in pairs, the kind at
    // n and its value at n + 1.
    for (size_t n = 3; n < statement.size(); n += 2) {
        if (statement.Is(n, "entry")) {
            setText(kFunctionEntriesRecord, statement.Name(n + 1));
        } else if (statement.Is(n, "library")) {
            FileSpecList file;
            file.SetFromSpec(FileSpec(statement.Name(n + 1)));
            setItem(kFunctionLibrariesRecord, file.Store());
        } else {
            statement.Fail("only library and entry may follow the prototype");
        }
    }
}

// The given bytes only serve as a check; the names are loaded again by type, like the other lists.
// False means that nothing was printed.
bool PrintFunctions(uint32_t record, std::span<const uint8_t> bytes, int indent) {
    if (!TaggedItemList::IsSound(bytes) || !WorldSlotIsOpen(SlotOf(record))) return false;
    auto listOf = [record](int16_t type) {
        const RecordId id = WorldRecordOfType(SlotOf(record), type);
        // A record that is absent or cannot be loaded becomes an empty list, so its part is
        // missing from the lines instead of stopping the print.
        const RecordPtr loaded = id == 0 ? RecordPtr() : LoadRecord(id);
        return TaggedItemList(loaded ? loaded->bytes : Bytes());
    };
    auto quoted = [](const TaggedItemList& list, uint16_t id) {
        return Quoted(ItemGetString(list, id, kItemLengthLimit));
    };
    const TaggedItemList names = listOf(kFunctionNamesRecord);
    const TaggedItemList prototypes = listOf(kFunctionPrototypesRecord),
                         entries = listOf(kFunctionEntriesRecord),
                         libraries = listOf(kFunctionLibrariesRecord);
    ItemListForEach(names, [&](uint16_t id, std::span<const uint8_t>) {
        std::string line = "function " + quoted(names, id) + ' ' + quoted(prototypes, id);
        if (auto file = FileSpecList::Load(ItemDuplicate(libraries, id).value_or(Bytes()));
            file && file->Resolve())
            line += " library " + Quoted(file->Resolve()->Path());
        if (ItemGetLength(entries, id) != 0) line += " entry " + quoted(entries, id);
        std::printf("%*s%s  # %u\n", indent, "", line.c_str(), unsigned{id});
        return true;
    });
    return true;
}

}  // namespace piece
