// Any bytes as stored code and as the text of a script. Nothing may come of them but values and errors.
#include <cstdlib>

#include "player/script/functions/functions.h"
#include "player/script/language/compiler.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/plain_host.h"
#include "player/script/language/unserved_rows.h"

using namespace player;

namespace {

class ImpatientHost : public PlainHost {
 public:
    ImpatientHost() {
        for (std::string_view name : {"x", "y", "s", "a"}) DefineVariable(name);
        AddIcon("icon");
        SetScriptHost(this);
        SetCalculationContext(true);
        // The families that don't reach out of the player.
        StartEvaluationFunctions();
        StartMathFunctions();
        StartTextFunctions();
        StartListFunctions();
        StartRectFunctions();
        StartDateFunctions();
        RefuseUnservedRows();
    }
    bool ShouldStop() override { return true; }
};

ScriptError Run(const Bytes& block) {
    ScriptValue value;
    ScriptError error = EvalCompiled(PlainHost::kIcon, CompiledCode(block), value, true);
    (void)ValueToString(value);
    return error;
}

void CheckCode(Bytes block) {
    Run(block);
    (void)ExprDecompile(PlainHost::kIcon, block);
    (void)ExprDependencies(block);
    (void)ExprVisitRefs(block, [](CodeReference& reference) {
        reference.variable.id ^= 1;
        return true;
    });
    (void)ExprSwapCode(block, true);
}

// What compiles is not refused as damaged, and is printed as a text that compiles, too.
void CheckText(std::string_view text, SourceKind kind) {
    Bytes block;
    SourcePart part;
    ScriptError error = ExprCompileText(PlainHost::kIcon, text, kind, {}, block, part);
    if (error != ScriptError::kNone) {
        (void)ExprErrorText(error, text, part);
        return;
    }
    if (Run(block) == ScriptError::kInvalidCode) std::abort();
    std::string printed = ExprDecompile(PlainHost::kIcon, block);
    if (ExprCompileText(PlainHost::kIcon, printed, kind, {}, block, part) != ScriptError::kNone) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    ImpatientHost host;
    CheckCode(Bytes(data, data + size));
    std::string_view text(reinterpret_cast<const char*>(data), size);
    CheckText(text, SourceKind::kExpression);
    CheckText(text, SourceKind::kStatements);
    SetScriptHost(nullptr);
    return 0;
}
