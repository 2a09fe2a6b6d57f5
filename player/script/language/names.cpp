/*
 * Turns the names that scripts use into references to variables and icons, and turns references
 * back into text. ExprResolveName tries run-time variables first, then those of the named icon,
 * then those of the piece and last the system's; VariableRefText goes the other way.
 */
#include "player/script/language/names.h"

#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/script/language/function_table.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

constexpr int kFirstReservedTitle = 1232;
constexpr int kReservedTitles = 5;
constexpr int kDeletedIcon = 1234;
constexpr int kDeletedVariable = 1236;

// Titles are compared letter for letter. An empty one counts as reserved too, so ExprFindIcon
// never asks the host for it.
bool IsReservedTitle(std::string_view title) {
    for (int i = 0; i < kReservedTitles; ++i) {
        if (title == LoadResString(i, kFirstReservedTitle)) return true;
    }
    return title.empty();
}

// IsSysVar must be tested first, as it keeps the index within the table.
bool AllowsIcon(uint16_t id) {
    return IsSysVar(id) && kSysVarTable[id - kFirstSysVar].iconKind != VariableOf::kNoIcon;
}

}  // namespace

// A variable of the piece hides a system variable of the same name.
uint16_t FindVariableOrSysVar(NodeId icon, std::string_view name) {
    uint16_t id = GetScriptHost().FindVariable(icon, name);
    return id != 0 ? id : FindSysVarByName(name);
}

// Number 0 and those above 16383 are no variables, so they cannot be assigned.
bool VariableIsAssignable(VariableReference reference) {
    VariableClass kind = ClassifyVariableId(reference.id);
    return kind == VariableClass::kSystem ? SysVarIsAssignable(reference.id) : kind != VariableClass::kNone;
}

ScriptError ExprFindIcon(NodeId icon, std::string_view title, NodeId& found) {
    if (IsReservedTitle(title)) return ScriptError::kReservedTitle;
    return GetScriptHost().FindIcon(icon, title, found);
}

ScriptError ExprResolveName(NodeId icon, std::string_view name, std::optional<std::string_view> title,
                            VariableReference& reference) {
    ScriptHost& host = GetScriptHost();
    if (name.size() > kNameLimit) return ScriptError::kNameTooLong;
    reference = {};
    // A run-time variable takes no icon, so even an empty title is an error once one is found.
    if (!name.empty() && !host.IsPaused() && !host.IconIsInLibrary(icon)) {
        if (uint16_t id = host.FindRuntimeVariable(icon, name)) {
            reference.id = id;
            return title ? ScriptError::kUserVariableWithIcon : ScriptError::kNone;
        }
    }
    // A title that is given but empty means an icon worked out at run time; named then stays 0.
    NodeId named = 0;
    if (title && !title->empty()) {
        ScriptError error = ExprFindIcon(icon, *title, named);
        if (error != ScriptError::kNone) return error;
    }
    // If the named icon has no such variable of its own, the name is looked up as if no icon were
    // given.
    uint16_t id = name.empty() ? kIconItself : named != 0 ? host.FindIconVariable(named, name) : uint16_t{0};
    if (id == 0) id = FindVariableOrSysVar(icon, name);
    if (IsSysVar(id)) {
        if (SysVarIsReserved(id)) return ScriptError::kReservedWord;
        if (title && !AllowsIcon(id)) return ScriptError::kNoIconAllowed;
    }
    if (named != 0 && named != icon && host.IconIsInLibrary(icon)) return ScriptError::kIconInLibrary;
    if (id == 0) return ScriptError::kUnknownVariable;
    reference.id = id;
    reference.iconAtRunTime = title && title->empty();
    reference.icon = NumberOf(named);
    return ScriptError::kNone;
}

std::string VariableRefText(NodeId icon, VariableReference reference) {
    ScriptHost& host = GetScriptHost();
    uint16_t id = reference.id;
    if (reference.icon != 0 || reference.iconAtRunTime) {
        // With an icon named, ExecutingIconID is written as IconID, as in IconID@"Map".
        if (id == VariableId("ExecutingIconID")) id = VariableId("IconID");
        if (id == VariableId("ExecutingIconTitle")) id = VariableId("IconTitle");
    }
    std::string text = IsSysVar(id) ? std::string(GetSysVarName(id)) : host.GetVariableName(icon, id);
    // The icon itself may have an empty name; for other variables that means deleted.
    if (text.empty() && id != kIconItself) text = LoadResString(kDeletedVariable);
    if (reference.iconAtRunTime) return text + "@";
    if (reference.icon == 0) return text;
    NodeId named = MakeId(SlotOf(icon), reference.icon);
    return text + "@" +
           StrQuote(host.IconIsValid(named) ? host.GetIconTitle(named) : LoadResString(kDeletedIcon));
}

}  // namespace player
