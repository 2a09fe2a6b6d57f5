// Eval and EvalAssign run a text as a script; CallTarget asks an authoring partner to run a function. They report
// in EvalStatus and EvalMessage and never stop the script that calls them.
#include "player/core/resources.h"
#include "player/script/language/compiler.h"
#include "player/script/language/function_table.h"
#include "player/script/functions/functions.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

constexpr int kInCallTarget = 7754;

void ReportEvaluation(ScriptError status, const std::string& message) {
    KeepVariable(VariableId("EvalStatus"), static_cast<int32_t>(status));
    KeepVariable(VariableId("EvalMessage"), message);
}

char FirstCharacter(std::string_view text) { return text.empty() ? '\0' : text[0]; }

ScriptValue Evaluate(const CallArguments& arguments, bool assignmentsAllowed) {
    SourceSeparators separators{FirstCharacter(arguments.Text(1)), FirstCharacter(arguments.Text(2))};
    if (separators.decimal == ',' && separators.list == 0) separators.list = ';';
    std::string_view text = arguments.Text(0);
    Bytes block;
    SourcePart part;
    ScriptError error =
        ExprCompileText(arguments.icon(), text, SourceKind::kExpression, separators, block, part);
    ScriptValue result;
    if (error == ScriptError::kNone) {
        error = EvalCompiled(arguments.icon(), CompiledCode(std::move(block)), result, assignmentsAllowed);
    }
    ReportEvaluation(error, error == ScriptError::kNone ? std::string() : ExprErrorText(error, text, part));
    return result;
}

ScriptValue Eval(const CallArguments& arguments) { return Evaluate(arguments, false); }
ScriptValue EvalAssign(const CallArguments& arguments) { return Evaluate(arguments, true); }

PartnerCaller callPartner = nullptr;

ScriptValue CallTarget(const CallArguments& arguments) {
    std::string_view name = arguments.Text(0);
    std::span<ScriptValue> rest = arguments.Rest(1);
    uint16_t id = FindSysFuncByName(name);
    PartnerAnswer answer;
    if (id == 0) {
        answer.status = ScriptError::kUnknownFunction;
    } else if (!SysFuncHasFlag(id, kFunctionForPartner)) {
        answer.status = ScriptError::kNotOnTarget;
    } else if (static_cast<int>(rest.size()) < SysFuncMinArgs(id)) {
        answer.status = ScriptError::kTooFewArguments;
    } else if (static_cast<int>(rest.size()) > SysFuncMaxArgs(id)) {
        answer.status = ScriptError::kTooManyArguments;
    } else if (callPartner == nullptr) {
        answer.status = ScriptError::kNoTarget;
    } else {
        answer = callPartner(id, rest);
    }

    std::string message;
    if (answer.value.IsString()) message = answer.value.text();
    if (message.empty()) {
        bool isInternal = answer.status == ScriptError::kInternal;
        std::string_view subject = isInternal ? std::string_view(LoadResString(kInCallTarget)) : name;
        message = answer.status == ScriptError::kNone ? std::string() : ExprErrorText(answer.status, subject);
    }
    ReportEvaluation(answer.status, message);
    return answer.value;
}

}  // namespace

void SetPartnerCaller(PartnerCaller caller) { callPartner = caller; }

void StartEvaluationFunctions() {
    constexpr FunctionHandler kHandlers[] = {
        {FunctionId("Eval"), Eval},
        {FunctionId("EvalAssign"), EvalAssign},
        {FunctionId("CallTarget"), CallTarget},
    };
    SetFunctionHandlers(kHandlers);
}

}  // namespace player
