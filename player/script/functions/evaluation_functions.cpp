// Eval and EvalAssign run a text as a script; CallTarget asks an authoring partner to run a function. They report
// in EvalStatus and EvalMessage and never stop the script that calls them.
#include "player/core/resources.h"
#include "player/script/functions/functions.h"
#include "player/script/language/compiler.h"
#include "player/script/language/function_table.h"
#include "player/script/language/interpreter.h"

namespace player {

namespace {

// Resource text that stands in for the function's name in the message about an internal error.
constexpr int kInCallTarget = 7754;

// Compiles the text, then runs it under the icon of the calling script. If it does not compile,
// nothing is run and the result stays empty.
ScriptValue Evaluate(const CallArguments& arguments, bool assignmentsAllowed) {
    SourceSeparators separators{arguments.Character(1), arguments.Character(2)};
    // A decimal comma cannot separate arguments as well. So when the script names no list
    // separator, "1,5" is a number and ";" stands between arguments.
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
    // Reported on success too, so that the status of an earlier evaluation does not remain.
    ReportEvaluation(error, text, part);
    return result;
}

ScriptValue Eval(const CallArguments& arguments) { return Evaluate(arguments, false); }
ScriptValue EvalAssign(const CallArguments& arguments) { return Evaluate(arguments, true); }

// Null until SetPartnerCaller is called; CallTarget then answers kNoTarget.
PartnerCaller callPartner = nullptr;

ScriptValue CallTarget(const CallArguments& arguments) {
    std::string_view name = arguments.Text(0);
    std::span<ScriptValue> rest = arguments.Rest(1);
    uint16_t id = FindSysFuncByName(name);
    // Checked here first, so a call with a wrong name or number of arguments never reaches the
    // partner.
    PartnerAnswer answer = {CheckPartnerCall(id, rest.size()), {}};
    if (answer.status == ScriptError::kNone)
        answer = callPartner ? callPartner(id, rest) : PartnerAnswer{ScriptError::kNoTarget, {}};

    // A text from the partner serves as the message, whatever the status. Otherwise the message is
    // made from the function's name.
    if (answer.value.IsString() && !answer.value.IsEmpty()) {
        ReportEvaluationAs(answer.status, answer.value.text());
    } else {
        bool isInternal = answer.status == ScriptError::kInternal;
        ReportEvaluation(answer.status, isInternal ? std::string_view(LoadResString(kInCallTarget)) : name);
    }
    // After an error the value may be the partner's message, so the script gets an empty value
    // instead.
    return answer.status == ScriptError::kNone ? answer.value : ScriptValue();
}

}  // namespace

void SetPartnerCaller(PartnerCaller caller) { callPartner = caller; }

// The id is tested first, because the flag and the limits mean something only for a known
// function. The first rule that is broken decides the error.
ScriptError CheckPartnerCall(uint16_t function, size_t argumentCount) {
    if (!IsSysFunc(function)) return ScriptError::kUnknownFunction;
    if (!SysFuncHasFlag(function, kForPartner)) return ScriptError::kNotOnTarget;
    if (static_cast<int>(argumentCount) < SysFuncMinArgs(function)) return ScriptError::kTooFewArguments;
    if (static_cast<int>(argumentCount) > SysFuncMaxArgs(function)) return ScriptError::kTooManyArguments;
    return ScriptError::kNone;
}

void StartEvaluationFunctions() {
    // This table ends with the function, so SetFunctionHandlers must take what it needs before it
    // returns.
    constexpr FunctionHandler kHandlers[] = {
        {FunctionId("Eval"), Eval},
        {FunctionId("EvalAssign"), EvalAssign},
        {FunctionId("CallTarget"), CallTarget},
    };
    SetFunctionHandlers(kHandlers);
}

}  // namespace player
