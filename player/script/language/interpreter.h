// Running compiled code. Each evaluation runs for an icon and leaves one value: that of an expression, or the
// empty value after statements and after every failure.
//
// Evaluations nest: a function may run other code. All of them share a stack of 40 values (kStackCells); code
// that needs more fails with kTooComplex. An evaluation that is started for its value alone, such as a condition,
// may not assign, and neither may whatever it calls.
//
// Damaged code gives the empty value. It never runs outside of its block, and a script that loops for ever ends
// when the host says so (ScriptHost::ShouldStop). One that takes too much memory (script_memory.h) ends with
// kOutOfMemory.
#pragma once

#include "player/script/language/code.h"
#include "player/script/values/script_error.h"

namespace player {

constexpr int kStackCells = 40;

// kNone also when the script ended because the run changed.
ScriptError EvalCompiled(NodeId icon, const CompiledCode& code, ScriptValue& result, bool assignmentsAllowed);

NodeId GetEvalIcon();  // whose code the innermost evaluation runs

// For functions and variables that a script calls: an error ends the running evaluation before its next step.
void SetEvalError(ScriptError error);
bool AssignmentsLocked();

// Variables as scripts see them, by the rules of the interpreter; `owner` is the icon named with "@", 0 for none.
ScriptValue GetVariable(NodeId icon, NodeId owner, uint16_t id);
void SetVariable(NodeId icon, NodeId owner, uint16_t id, const ScriptValue& value);

}  // namespace player
