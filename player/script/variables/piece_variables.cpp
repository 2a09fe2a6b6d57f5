/*
 * Looks up the variables of a file by name or number and reads their first values. Names and
 * values lie in separate records, and an icon can hold values of its own; a variable exists for a
 * place only if a value cell of full size is stored there. An index of capitalised names serves
 * one slot at a time, filled when a file opens and dropped when it closes. Lookups in any other
 * slot walk the names record instead.
 */
#include "player/script/variables/piece_variables.h"

#include <algorithm>
#include <unordered_map>

#include "platform/system/codepage.h"
#include "player/core/item_list.h"
#include "player/core/str.h"
#include "player/script/language/property_value.h"
#include "player/script/variables/value_codec.h"
#include "player/store/icons/icon_items.h"
#include "player/store/icons/node_world.h"
#include "player/store/records/record_items.h"
#include "player/store/records/record_types.h"

namespace player {

namespace {

constexpr std::string_view kNotInUse = "%";

// Names in capitals, of one file.
struct VariableIndex {
    uint16_t slot = 0;
    // A multimap, since several ids may share a name, each with its value in a different place.
    // FindVariable picks the one that exists for the icon asked about.
    std::unordered_multimap<std::string, uint16_t> ids;
};
VariableIndex variableIndex;

std::string IndexKey(std::string_view name) { return platform::AnsiUpper(name); }

std::string NameIn(std::span<const uint8_t> item) {
    std::string name(item.begin(), item.end());
    // The name ends at the first zero byte; what follows it in the item is ignored.
    name = name.substr(0, name.find('\0'));
    return name == kNotInUse ? std::string() : name;
}

// Calls back with number and name of every name in use.
template <class Callback>
uint16_t ForEachName(uint16_t slot, const Callback& callback) {
    return ForEachRecordItem(WorldRecordOfType(slot, kVariableNamesRecord),
                             [&](uint16_t id, std::span<uint8_t> data, bool&) {
                                 std::string name = NameIn(data);
                                 // Unused names answer true and so keep the walk going. A callback
                                 // ends it by answering false, and FindVariable relies on getting
                                 // back the number where that happened.
                                 return name.empty() || callback(id, name);
                             });
}

// The stored first value; no bytes without one.
Bytes StoredValue(uint16_t slot, NodeId icon, uint16_t id) {
    // An icon is asked for its own values only; there is no falling back to those of the file.
    if (icon != 0) {
        std::span<const uint8_t> own = WorldGetNodeItemPtr(icon, kIconVariableValuesItem);
        const TaggedItemList values(Bytes(own.begin(), own.end()));
        std::span<const uint8_t> cell = values.Find(id);
        // Copied out, because the cell lies in values, which ends with this block.
        return Bytes(cell.begin(), cell.end());
    }
    return fg_get_hand_g(WorldRecordOfType(slot, kVariableValuesRecord), id).value_or(Bytes());
}

}  // namespace

void BuildVariableIndex(uint16_t slot) {
    // Replaces the index of whatever slot was held before, as there is room for only one.
    variableIndex = {slot, {}};
    ForEachName(slot, [](uint16_t id, const std::string& name) {
        variableIndex.ids.emplace(IndexKey(name), id);
        return true;
    });
}

void ForgetVariableIndex(uint16_t slot) {
    // Closing one file must not drop the index of another.
    if (variableIndex.slot == slot) variableIndex = {};
}

void StartPieceVariables() {
    auto open = [](uint16_t slot) {
        BuildVariableIndex(slot);
        return ErrorCode::kOk;
    };
    auto close = [](uint16_t slot) {
        ForgetVariableIndex(slot);
        ForgetKeptCode(slot);
    };
    SetWorldModule(WorldModule::kVariableNames, {open, close});
}

uint16_t FindVariable(uint16_t slot, NodeId icon, std::string_view name) {
    if (slot == variableIndex.slot) {
        auto [first, last] = variableIndex.ids.equal_range(IndexKey(name));
        auto found = std::find_if(first, last,
                                  [&](const auto& each) { return VariableExists(slot, icon, each.second); });
        // 0 stands for not found, in the walk below as well.
        return found == last ? uint16_t{0} : found->second;
    }
    return ForEachName(slot, [&](uint16_t id, const std::string& each) {
        // False, which ends the walk, only when the name matches and the variable exists for this
        // icon.
        return StrCompareNoCase(each, name) != 0 || !VariableExists(slot, icon, id);
    });
}

std::string GetVariableName(uint16_t slot, uint16_t id) {
    std::optional<Bytes> item = fg_get_hand_g(WorldRecordOfType(slot, kVariableNamesRecord), id);
    return item ? NameIn(*item) : std::string();
}

uint16_t GetHighestVariableId(uint16_t slot) {
    uint16_t highest = 0;
    ForEachRecordItem(WorldRecordOfType(slot, kVariableNamesRecord),
                      [&](uint16_t id, std::span<uint8_t>, bool&) {
                          // Names are not looked at, so numbers no longer in use count too.
                          highest = std::max(highest, id);
                          return true;
                      });
    return highest;
}

bool VariableExists(uint16_t slot, NodeId icon, uint16_t id) {
    return StoredValue(slot, icon, id).size() == kCellSize;
}

ScriptValue GetInitialValue(uint16_t slot, NodeId icon, uint16_t id) {
    Bytes cell = StoredValue(slot, icon, id);
    // Besides giving 0 for a missing variable, this makes sure that first<kCellSize>() has enough
    // bytes.
    if (cell.size() != kCellSize) return 0;
    return DecodeInitialValue(slot, icon, std::span<const uint8_t>(cell).first<kCellSize>());
}

uint16_t ForEachVariable(uint16_t slot, NodeId icon,
                         const std::function<bool(uint16_t id, const std::string& name)>& callback) {
    return ForEachName(slot, [&](uint16_t id, const std::string& name) {
        // Variables without a value for this icon are passed over; the callback ends the walk by
        // returning false.
        return !VariableExists(slot, icon, id) || callback(id, name);
    });
}

}  // namespace player
