// Functions on variables as a whole: the script array, 2501 values that scripts reach by number, and putting
// variables back to their first values.
#include "player/script/functions/functions.h"
#include "player/script/language/function_table.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

bool IsInArray(int32_t index) { return index >= 0 && index < kScriptArraySize; }

ScriptValue ArrayGet(const CallArguments& arguments) {
    const std::vector<ScriptValue>& array = GetScriptHost().scriptArray();
    int32_t index = arguments.Integer(0);
    bool isSet = IsInArray(index) && static_cast<size_t>(index) < array.size();
    return isSet ? array[static_cast<size_t>(index)] : ScriptValue();
}

// It assigns, so it may not where assignments may not.
ScriptValue ArraySet(const CallArguments& arguments) {
    int32_t index = arguments.Integer(0);
    if (AssignmentsLocked()) {
        SetEvalError(ScriptError::kImproperAssignment);
        return {};
    }
    if (!IsInArray(index)) return {};
    std::vector<ScriptValue>& array = GetScriptHost().scriptArray();
    size_t place = static_cast<size_t>(index);
    if (place >= array.size()) array.resize(place + 1);
    array[place] = arguments[1];
    return arguments[1];
}

ScriptValue Initialize(const CallArguments& arguments) {
    ScriptHost& host = GetScriptHost();
    if (arguments.count() == 0) host.ReinitialiseVariables();
    for (int i = 0; i < arguments.count(); ++i) {
        VariableReference variable = arguments.Variable(i);
        if (variable.id == 0) continue;
        NodeId owner = variable.icon == 0 ? 0 : MakeId(SlotOf(arguments.icon()), variable.icon);
        SetVariable(arguments.icon(), owner, variable.id,
                    IsSysVar(variable.id) ? SysVarInitialValue(variable.id)
                                          : host.InitialValueOf(arguments.icon(), owner, variable.id));
    }
    return 0;
}

constexpr FunctionHandler kHandlers[] = {
    {FunctionId("ArrayGet"), ArrayGet},
    {FunctionId("ArraySet"), ArraySet},
    {FunctionId("Initialize"), Initialize},
};

}  // namespace

void StartVariableFunctions() { SetFunctionHandlers(kHandlers); }

}  // namespace player
