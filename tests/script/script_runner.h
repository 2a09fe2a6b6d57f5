// Compiles and runs scripts in a host of its own, for the tests of the language.
#pragma once

#include <string>

#include "player/script/functions/functions.h"
#include "player/script/language/compiler.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/plain_host.h"
#include "player/script/language/unserved_rows.h"

namespace player {

// A failed compile travels as an empty block: Compile leaves the code in error and the text in
// message, and RunBlock turns both into the result. So tests compare plain strings, whether a
// script gave a value or failed. A failure while running gives the number without a text.
class ScriptRunner {
 public:
    explicit ScriptRunner(std::initializer_list<std::string_view> variables = {"x", "y", "n", "c", "i", "s",
                                                                               "a", "b"}) {
        StartScriptFunctions();
        RefuseUnservedRows();
        // The host is handed over by address, so scripts work on this runner's own member and a
        // test can reach their variables through it.
        SetScriptHost(&host);
        SetCalculationContext(true);
        // A caller's list replaces the default names, it does not add to them.
        for (std::string_view name : variables) host.DefineVariable(name);
    }

    Bytes Compile(std::string_view text, SourceKind kind = SourceKind::kExpression) {
        Bytes block;
        SourcePart part;
        error = ExprCompileText(PlainHost::kIcon, text, kind, {}, block, part);
        if (error == ScriptError::kNone) return block;
        message = ExprErrorText(error, text, part);
        return {};
    }

    // The value's text, or "error 22: ...".
    std::string Eval(std::string_view text) { return RunBlock(Compile(text)); }
    // Runs statements, then gives the value of an expression.
    std::string Run(std::string_view statements, std::string_view expression) {
        // Statements that succeed give an empty text. Anything else is taken for their error and
        // returned, and the expression is not evaluated.
        std::string result = RunBlock(Compile(statements, SourceKind::kStatements));
        return result.empty() ? Eval(expression) : result;
    }
    std::string RunBlock(Bytes block) {
        // This reads what the last Compile left in error and message, so a block has to be run
        // before the next one is compiled.
        if (block.empty()) return "error " + std::to_string(static_cast<int>(error)) + ": " + message;
        ScriptValue value;
        error = EvalCompiled(PlainHost::kIcon, CompiledCode(std::move(block)), value, true);
        if (error != ScriptError::kNone) return "error " + std::to_string(static_cast<int>(error));
        return ValueToString(value);
    }

    PlainHost host;
    ScriptError error = ScriptError::kNone;
    std::string message;
};

}  // namespace player
