#include "tools/piece/script_view.h"

#include <cstdio>
#include <sstream>
#include <string>

#include "platform/system/codepage.h"
#include "player/core/item_list.h"
#include "player/script/language/code.h"
#include "player/script/language/host.h"
#include "player/script/variables/piece_variables.h"
#include "player/store/icons/node_record.h"
#include "player/store/icons/node_world.h"
#include "player/store/records/record_store.h"
#include "player/store/records/record_types.h"

namespace piece {
namespace {

using namespace player;

// The names of the piece that is shown; nothing runs here.
class ShownPiece : public ScriptHost {
 public:
    VariablePlace* FindPlace(NodeId, NodeId, uint16_t) override { return nullptr; }
    uint16_t FindVariable(NodeId, std::string_view) override { return 0; }
    std::string GetVariableName(NodeId icon, uint16_t id) override {
        return player::GetVariableName(SlotOf(icon), id);
    }
    bool IconIsValid(NodeId icon) override { return NodeIsValid(icon); }
    std::string GetIconTitle(NodeId icon) override { return NodeGetName(icon); }
    std::string GetExternalFunctionName(NodeId icon, uint16_t id) override {
        // Id 0 means that the piece has no record of function names. Then, and when the record
        // does not load, the name is empty.
        const RecordId names = WorldRecordOfType(SlotOf(icon), kFunctionNamesRecord);
        const RecordPtr record = names == 0 ? RecordPtr() : LoadRecord(names);
        return record ? ItemGetString(TaggedItemList(Bytes(record->bytes)), id, kItemLengthLimit)
                      : std::string();
    }
};

}  // namespace

bool PrintScript(uint32_t icon, std::span<const uint8_t> block, int indent) {
    ShownPiece names;
    SetScriptHost(&names);
    const std::string text = platform::Utf8FromAnsi(ExprDecompile(icon, block));
    // The host is a local object, so the pointer to it must be gone before this function returns.
    SetScriptHost(nullptr);
    if (text.empty()) return false;
    std::istringstream lines(text);
    // Script lines end in '\r', not '\n'.
    for (std::string line; std::getline(lines, line, '\r');) std::printf("%*s%s\n", indent, "", line.c_str());
    return true;
}

}  // namespace piece
