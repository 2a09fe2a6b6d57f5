/*
 * Evaluates the compiled code that icons hold as data items and converts the result to the type
 * that the caller wants. The typed readers go through IconPropValue to RunIconCode, which gets the
 * code from CodeOf and hands it to EvalCompiled. CodeOf shares the map of kept code with
 * ForgetKeptCode, which drops the entries of one slot. StartPropertyValues gives the icon text
 * layer its callbacks for reading and setting file names.
 */
#include "player/script/language/property_value.h"

#include <algorithm>
#include <memory>
#include <unordered_map>

#include "player/core/str.h"
#include "player/script/language/compiler.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/variable_rows.h"
#include "player/store/icons/icon_file_spec.h"
#include "player/store/icons/icon_items.h"
#include "player/store/pieces/library_links.h"

namespace player {

namespace {

// Code that ran once stays ready to run, as long as the icon's data holds the same bytes. It outlives its place here
// while it runs.
std::unordered_map<uint64_t, std::shared_ptr<const CompiledCode>> kept;

// The key holds the icon above the low 16 bits and the property in them, which is why
// ForgetKeptCode shifts by 16 to get the icon back.
std::shared_ptr<const CompiledCode> CodeOf(NodeId icon, uint16_t property) {
    constexpr size_t kMostKept = 20000;
    std::span<const uint8_t> item = WorldGetNodeItemPtr(icon, property);
    if (item.empty()) return nullptr;
    std::shared_ptr<const CompiledCode>& code = kept[uint64_t{icon} << 16 | property];
    // The bytes are compared at each use, so a changed item replaces its entry without any notice
    // from whoever changed it.
    if (code == nullptr || !std::ranges::equal(code->block(), item)) {
        code = std::make_shared<const CompiledCode>(Bytes(item.begin(), item.end()));
    }
    // code refers into the map, so the pointer is copied before clear() can destroy the entry.
    std::shared_ptr<const CompiledCode> found = code;
    if (kept.size() > kMostKept) kept.clear();
    return found;
}

// A linked icon's files are named by the library's icon, whose variables stand for those of the piece.
std::optional<std::string> FileNameOf(NodeId icon, uint16_t property) {
    const NodeId holder = ResolveIconLinkForProperty(icon, property);
    ScriptHost& host = GetScriptHost();
    const NodeId outerContext = host.VariableContext();
    // The holder's code has to see the variables of the linking icon, so the context changes for
    // this one evaluation and is put back before the value is used.
    if (holder != icon) host.SetVariableContext(icon);
    const std::optional<ScriptValue> value = IconPropValue(holder, property);
    host.SetVariableContext(outerContext);
    return value ? std::optional(ValueToString(*value)) : std::nullopt;
}

bool SetExpression(NodeId icon, uint16_t property, const std::string& expression) {
    Bytes block;
    SourcePart part;
    ScriptError error = ExprCompileText(icon, expression, SourceKind::kExpression, {}, block, part);
    // The steps run in this order and stop at the first failure, so text that does not compile
    // leaves the icon's stored items as they were. The last write empties the dependency item that
    // belongs to the property.
    return error == ScriptError::kNone && WorldSetNodeItemData(icon, property, block) == ErrorCode::kOk &&
           WorldSetNodeItemData(icon, DependencyItemOf(property), {}) == ErrorCode::kOk;
}

}  // namespace

// Nothing is returned only when the holder has no such item, and then error is left untouched.
// Code that fails still yields a value, so a caller that must notice the failure has to pass
// error.
std::optional<ScriptValue> RunIconCode(NodeId icon, NodeId holder, uint16_t item, bool assignmentsAllowed,
                                       ScriptError* error) {
    std::shared_ptr<const CompiledCode> code = CodeOf(holder, item);
    if (code == nullptr) return std::nullopt;
    ScriptValue value;
    ScriptError result = EvalCompiled(icon, *code, value, assignmentsAllowed);
    if (error != nullptr) *error = result;
    return value;
}

std::optional<ScriptValue> IconPropValue(NodeId icon, uint16_t property, ScriptError* error) {
    // Only the calculation is there for what it does; the others may not assign.
    return RunIconCode(icon, icon, property, property == kScriptItem, error);
}

bool IconPropBool(NodeId icon, uint16_t property, bool missing) {
    std::optional<ScriptValue> value = IconPropValue(icon, property);
    return value ? ValueIsTrue(*value) : missing;
}

int32_t IconPropLong(NodeId icon, uint16_t property, int32_t missing) {
    std::optional<ScriptValue> value = IconPropValue(icon, property);
    return value ? ValueToInteger(*value) : missing;
}

double IconPropReal(NodeId icon, uint16_t property, double missing) {
    std::optional<ScriptValue> value = IconPropValue(icon, property);
    return value ? ValueToReal(*value) : missing;
}

bool IconPropIsExpression(NodeId icon, uint16_t property) {
    std::span<const uint8_t> code = WorldGetNodeItemPtr(icon, property);
    return !code.empty() && !ExprIsStringLiteral(code);
}

bool IconRunOnEnter(NodeId icon) {
    if (!Setting(icon, kIconRunsScript)) return false;
    bool before = SetCalculationContext(true);
    // Counts as run even when the calculation fails, since a value comes back either way.
    bool ran = IconPropValue(icon, kScriptItem).has_value();
    SetCalculationContext(before);
    return ran;
}

void ForgetKeptCode(uint16_t slot) {
    std::erase_if(kept,
                  [slot](const auto& each) { return SlotOf(static_cast<NodeId>(each.first >> 16)) == slot; });
}

void StartPropertyValues() {
    SetIconTextHost({
        .runtimeFile =
            [](NodeId icon) {
                const VariablePlace* place = GetScriptHost().FindPlace(icon, icon, kFileOfIcon);
                return place == nullptr ? std::string() : ValueToString(place->value);
            },
        .property = FileNameOf,
        .setProperty = SetExpression,
    });
}

}  // namespace player
