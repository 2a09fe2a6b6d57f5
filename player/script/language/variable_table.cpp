/*
 * Reads and assigns the player's variables by id, through two parallel arrays: the constant row
 * table and the handlers that rooms hand in. A read or an assignment first settles which icon is
 * meant, then goes to the handler or the kept value, and converts to the row's type. Handlers and
 * the icon resolver are shared state without a lock, and they must be set before the variables
 * that need them are used.
 */
#include "player/script/language/variable_table.h"

#include <algorithm>

#include "player/core/internal_error.h"
#include "player/script/values/name_index.h"
#include "player/store/icons/icon_settings.h"

namespace player {

namespace {

struct Handlers {
    VariableGetter get = nullptr;
    VariableSetter set = nullptr;
};
// Lies parallel to kSysVarTable: the variable kFirstSysVar + 3 has its row and its handlers at
// place 3.
Handlers handlers[kSysVarCount];

// The id must have passed IsSysVar, for nothing is checked here.
const SysVarEntry& RowOf(uint16_t id) { return kSysVarTable[id - kFirstSysVar]; }

// With code in icon 3, naming icon 7 gives 7 and naming none gives 3; a kOnlyNamed row gives 0
// when none is named.
NodeId ResolvePlainly(NodeId callIcon, const SysVarEntry& row, NodeId namedIcon) {
    return namedIcon != 0 || row.iconKind == VariableOf::kOnlyNamed ? namedIcon : callIcon;
}
SysVarIconResolver resolveIcon = ResolvePlainly;

ScriptValue EmptyOf(ValueType type) {
    switch (type) {
        case ValueType::kString: return "";
        case ValueType::kReal: return 0.0;
        case ValueType::kLinearList:
        case ValueType::kEvent: return {};
        default: return 0;
    }
}

// Lists and events come and go as they are; a logical value is an integer.
void ConvertToRow(ScriptValue& value, const SysVarEntry& row) {
    if (!IsObjectType(row.type) && value.type() != row.type) {
        ValueConvert(value, row.type == ValueType::kLogical ? ValueType::kInteger : row.type);
    }
}

}  // namespace

// Each id must be a variable's, which VariableId ensures at compile time. A later entry replaces
// the getter and the setter together, so leaving one out clears it.
void SetVariableHandlers(std::span<const VariableHandler> list) {
    for (const VariableHandler& entry : list) handlers[entry.id - kFirstSysVar] = {entry.get, entry.set};
}

bool SysVarHasHandler(uint16_t id) {
    if (!IsSysVar(id)) return false;
    const auto [get, set] = handlers[id - kFirstSysVar];
    // A kept variable passes without handlers. Others need a getter, and those that scripts may
    // assign need a setter too.
    return (RowOf(id).flags & kKeptVariable) || (get != nullptr && (set != nullptr || !RowOf(id).assignable));
}

void SetSysVarIconResolver(SysVarIconResolver resolver) { resolveIcon = resolver; }

ScriptValue GetSysVarValue(NodeId callIcon, NodeId namedIcon, uint16_t id) {
    if (!IsSysVar(id)) return 0;
    const SysVarEntry& row = RowOf(id);
    VariableCall call{id, 0, callIcon};
    if (row.iconKind != VariableOf::kNoIcon) {
        call.icon = resolveIcon(callIcon, row, namedIcon);
        // A kOnlyNamed row goes on without an icon, so its getter must cope with call.icon being
        // 0.
        if (call.icon == 0 && row.iconKind != VariableOf::kOnlyNamed) return EmptyOf(row.type);
    }
    ScriptValue value;
    // The getter goes first, even for a kept variable; the store is read only when there is none.
    if (VariableGetter get = handlers[id - kFirstSysVar].get) {
        value = get(call);
    } else if (row.flags & kKeptVariable) {
        value = GetKeptVariable(id);
        // A cleared value means that nothing is kept, and the script sees the empty value of the
        // type instead.
        if (value.IsCleared()) return EmptyOf(row.type);
    } else {
        ReportInternalError("variable", id);
    }
    ConvertToRow(value, row);
    return value;
}

void SetSysVarValue(NodeId callIcon, NodeId namedIcon, uint16_t id, const ScriptValue& value) {
    if (!IsSysVar(id)) return;
    const SysVarEntry& row = RowOf(id);
    VariableCall call{id, namedIcon, callIcon};
    if (row.iconKind != VariableOf::kNoIcon) {
        call.icon = resolveIcon(callIcon, row, namedIcon);
        if (call.icon == 0 && row.iconKind != VariableOf::kOnlyNamed) return;
    }
    // The caller's value is const and conversion works in place, hence the copy. Store and setter
    // both get the converted value.
    ScriptValue converted = value;
    ConvertToRow(converted, row);
    if (row.flags & kKeptVariable) KeepVariable(id, converted);
    if (VariableSetter set = handlers[id - kFirstSysVar].set) {
        set(call, converted);
    } else if (!SysVarHasHandler(id)) {
        ReportInternalError("variable", id);
    }
    // Noted after the new value is in place. An assignment that was dropped above for want of an
    // icon is not noted.
    ChangedVariables::Note(id);
}

ScriptValue SysVarInitialValue(uint16_t id) {
    constexpr NodeId kRootIcon = MakeId(kPieceSlot, kPieceRootNumber);
    switch (id) {
        case VariableId("Resume"): return Setting(kRootIcon, kPieceResumes);
        case VariableId("CMITrackAllInteractions"): return Setting(kRootIcon, kPieceTracksInteractions);
        // A text begins empty: 0 would become "0".
        default: return IsSysVar(id) && RowOf(id).type == ValueType::kString ? ScriptValue("") : 0;
    }
}

void ResetSysVar(uint16_t id) {
    // VariableId runs at compile time, so a name that is not in the table breaks the build here.
    constexpr uint16_t kStay[] = {
        VariableId("EntryText"),
        VariableId("BranchPath"),
        VariableId("UserName"),
        VariableId("Movable"),
        VariableId("Resume"),
        VariableId("ObjectMatched"),
        VariableId("TimeOutLimit"),
        VariableId("ForceCaps"),
        VariableId("Layer"),
        VariableId("IconLog"),
        VariableId("Checked"),
        VariableId("DirectToScreen"),
        VariableId("CMITrackAllInteractions"),
        VariableId("CMITrackInteraction"),
    };
    if (!IsSysVar(id) || std::ranges::find(kStay, id) != std::end(kStay)) return;
    const SysVarEntry& row = RowOf(id);
    // A cleared value, not an empty one, goes into the store; GetSysVarValue turns it into the
    // empty value of the type when it is read.
    if (row.flags & kKeptVariable) KeepVariable(id, ScriptValue());
    // What acts on the value is told what the variable reads now.
    if (VariableSetter set = handlers[id - kFirstSysVar].set) {
        set({id, 0, 0}, row.flags & kKeptVariable ? GetSysVarValue(0, 0, id) : EmptyOf(row.type));
    }
}

ScriptValue GetKeptVariable(uint16_t id) {
    // Kept values lie under icon 0. Without a place the result is cleared, just as if nothing had
    // been kept.
    const VariablePlace* place = GetScriptHost().FindPlace(0, 0, id);
    return place == nullptr ? ScriptValue() : place->value;
}

void KeepVariable(uint16_t id, ScriptValue value) {
    VariablePlace* place = GetScriptHost().FindPlace(0, 0, id);
    // Without a place the value is dropped silently.
    if (place == nullptr) return;
    place->value = std::move(value);
    place->NoteChanged();
}

uint16_t FindSysVarByName(std::string_view name) {
    // Built at the first call and kept, which is sound because the table is constant.
    static const NameIndex index(kSysVarTable, kFirstSysVar);
    return index.Find(name);
}

std::string_view GetSysVarName(uint16_t id) { return IsSysVar(id) ? RowOf(id).name : std::string_view(); }
bool SysVarIsReserved(uint16_t id) { return IsSysVar(id) && RowOf(id).category == VariableGroup::kReserved; }
bool SysVarIsAssignable(uint16_t id) { return IsSysVar(id) && RowOf(id).assignable; }
bool SysVarHasFlag(uint16_t id, uint16_t mask) { return IsSysVar(id) && (RowOf(id).flags & mask) != 0; }

}  // namespace player
