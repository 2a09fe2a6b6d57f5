/*
 * Walks the tables of functions and variables by id and either lists the rows without a full
 * handler or gives them handlers that fail. Both walks ask SysFuncHasHandler and SysVarHasHandler,
 * so what is listed is what would be refused. The refusing handlers raise a script error and
 * return a cleared value.
 */
#include "player/script/language/unserved_rows.h"

#include "player/script/language/function_table.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

ScriptValue RefuseCall(const CallArguments&) {
    SetEvalError(ScriptError::kUnknownFunction);
    return {};
}

ScriptValue RefuseReading(const VariableCall&) {
    SetEvalError(ScriptError::kUnknownVariable);
    return {};
}

// Raises the same error as reading; the value that comes back is dropped.
void RefuseAssignment(const VariableCall& call, const ScriptValue&) { RefuseReading(call); }

std::string Line(std::string_view kind, uint16_t id, std::string_view name) {
    return std::string(kind) + ' ' + std::to_string(id) + ' ' + std::string(name);
}

}  // namespace

std::vector<std::string> UnservedRows() {
    std::vector<std::string> lines;
    for (uint16_t id = kFirstSysFunc; IsSysFunc(id); ++id) {
        if (!SysFuncHasHandler(id)) lines.push_back(Line("function", id, GetSysFuncName(id)));
    }
    for (uint16_t id = kFirstSysVar; IsSysVar(id); ++id) {
        if (!SysVarHasHandler(id)) lines.push_back(Line("variable", id, GetSysVarName(id)));
    }
    return lines;
}

void RefuseUnservedRows() {
    for (uint16_t id = kFirstSysFunc; IsSysFunc(id); ++id) {
        const FunctionHandler refusal[] = {{id, RefuseCall}};
        if (!SysFuncHasHandler(id)) SetFunctionHandlers(refusal);
    }
    for (uint16_t id = kFirstSysVar; IsSysVar(id); ++id) {
        // Both halves of the row are replaced, so an assignable variable that had only a getter
        // refuses reading as well.
        const VariableHandler refusal[] = {{id, RefuseReading, RefuseAssignment}};
        if (!SysVarHasHandler(id)) SetVariableHandlers(refusal);
    }
}

}  // namespace player
