#include "tools/piece/function_lines.h"

#include <algorithm>

#include "player/store/files/file_spec_list.h"
#include "player/store/records/record_types.h"

namespace piece {

using namespace player;

void ReadFunction(const Statement& statement, Icon&, Making& making) {
    making.scriptNames.functions.push_back(statement.Name(1));
    const auto id = static_cast<uint16_t>(making.scriptNames.functions.size());
    auto setItem = [&](int16_t type, std::span<const uint8_t> data) {
        FileRecords& records = making.piece.records;
        auto found =
            std::ranges::find_if(records, [&](const auto& entry) { return entry.second.type == type; });
        Bytes& stored = records[found != records.end() ? found->first : making.AddRecord(type, {})].bytes;
        TaggedItemList list(std::move(stored));
        ItemSet(list, id, data, true);
        stored = list.bytes();
    };
    auto setText = [&](int16_t type, const std::string& text) {
        ByteWriter item;
        item.ZeroEnded(text);
        if (!text.empty()) setItem(type, item.bytes());
    };

    setText(kFunctionNamesRecord, statement.Name(1));
    setText(kFunctionPrototypesRecord, statement.Name(2));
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

}  // namespace piece
