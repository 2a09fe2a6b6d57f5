// Reading and assigning the player's own variables. Most of them show something that another room owns, which
// hands in a getter, and a setter where scripts may assign:
//
//     constexpr VariableHandler kVariables[] = {
//         VARIABLE_ROW("Tries", TriesOf(call.icon)),
//         ASSIGNABLE_ROW("IconLog", GetIconLogDepth(), SetIconLogDepth(value.integer())),
//         {VariableId("EntryText"), GetEntryText, SetEntryText},
//     };
//     SetVariableHandlers(kVariables);
//
// The value is converted to the row's type on its way in and out. Variables that are simply kept need no
// handler: their values lie in the variable store (host.h) under the piece. A kept variable may still have a
// setter that acts on an assignment; the value is stored before it runs.
#pragma once

#include <span>

#include "player/script/language/host.h"
#include "player/script/language/variable_rows.h"

namespace player {

struct VariableCall {
    uint16_t id = 0;
    NodeId icon = 0;      // the icon that the variable refers to; 0 for none
    NodeId callIcon = 0;  // the icon whose code runs
};

using VariableGetter = ScriptValue (*)(const VariableCall& call);
using VariableSetter = void (*)(const VariableCall& call, const ScriptValue& value);

struct VariableHandler {
    uint16_t id;
    VariableGetter get = nullptr;
    VariableSetter set = nullptr;
};

consteval uint16_t VariableId(std::string_view name) {
    for (int row = 0; row < kSysVarCount; ++row) {
        if (kSysVarTable[row].name == name) return static_cast<uint16_t>(kFirstSysVar + row);
    }
    throw "no variable has this name";
}

// A row whose getter is one expression, which may use `call`.
#define VARIABLE_ROW(name, expression)                                                          \
    {                                                                                           \
        VariableId(name),                                                                       \
            []([[maybe_unused]] const VariableCall& call) -> ScriptValue { return expression; } \
    }
// The same with a statement that takes an assigned `value`.
#define ASSIGNABLE_ROW(name, expression, assignment)                                                   \
    {                                                                                                  \
        VariableId(name),                                                                              \
            []([[maybe_unused]] const VariableCall& call) -> ScriptValue { return expression; },       \
            []([[maybe_unused]] const VariableCall& call, [[maybe_unused]] const ScriptValue& value) { \
                assignment;                                                                            \
            }                                                                                          \
    }

void SetVariableHandlers(std::span<const VariableHandler> handlers);
bool SysVarHasHandler(uint16_t id);  // a getter, and a setter if scripts may assign; or it needs none

// Which icon a variable refers to: by its row's kind, the icon named with "@" (0: none) and the icon whose code
// runs. The engine hands this in; without it the named icon or the code's own serves.
using SysVarIconResolver = NodeId (*)(NodeId callIcon, const SysVarEntry& row, NodeId namedIcon);
void SetSysVarIconResolver(SysVarIconResolver resolver);

// The empty value of the row's type when the variable refers to an icon and there is none. A variable
// without a handler is an internal error (unserved_rows.h).
ScriptValue GetSysVarValue(NodeId callIcon, NodeId namedIcon, uint16_t id);
void SetSysVarValue(NodeId callIcon, NodeId namedIcon, uint16_t id, const ScriptValue& value);

ScriptValue SysVarInitialValue(uint16_t id);  // that the open piece gives it

// Back to the empty value, or to no kept value; some variables, such as the learner's name, stay as they are.
void ResetSysVar(uint16_t id);

// The kept value of a variable of the piece, and changing it without setter or conversion.
ScriptValue GetKeptVariable(uint16_t id);
void KeepVariable(uint16_t id, ScriptValue value);

constexpr bool IsSysVar(uint16_t id) { return id >= kFirstSysVar && id < kFirstSysVar + kSysVarCount; }
uint16_t FindSysVarByName(std::string_view name);  // 0: none
std::string_view GetSysVarName(uint16_t id);
bool SysVarIsReserved(uint16_t id);
bool SysVarIsAssignable(uint16_t id);
// Nothing in the player uses this.
bool SysVarHasFlag(uint16_t id, uint16_t mask);

}  // namespace player
