// The hot paths of the scripting language. Each benchmark runs one script; "items" are turns of its loop.
#include <benchmark/benchmark.h>

#include "platform/system/heap.h"
#include "player/engine/responses/typed_answers.h"
#include "player/script/functions/functions.h"
#include "player/script/language/compiler.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/plain_host.h"
#include "player/script/values/text_pattern.h"

namespace player {
namespace {

// The host is set up once and shared, so variables keep their values from one benchmark to the
// next. That is why each has a setup script.
PlainHost& Host() {
    static PlainHost host;
    static const bool isReady = [] {
        platform::KeepFreedMemory();
        StartScriptFunctions();
        SetScriptHost(&host);
        SetCalculationContext(true);
        // A script here can use these names only; one that needs another variable has to have it
        // added.
        for (const char* name : {"i", "n", "s", "x", "list", "names"}) host.DefineVariable(name);
        return true;
    }();
    benchmark::DoNotOptimize(isReady);
    return host;
}

// Host() is called for its effect: the names have to be defined before a text that uses them is
// compiled. A script that does not compile aborts the program.
CompiledCode Compile(const char* text, SourceKind kind) {
    Host();
    Bytes block;
    SourcePart part;
    if (ExprCompileText(PlainHost::kIcon, text, kind, {}, block, part) != ScriptError::kNone) std::abort();
    return CompiledCode(std::move(block));
}

void Run(const CompiledCode& code) {
    ScriptValue value;
    if (EvalCompiled(PlainHost::kIcon, code, value, true) != ScriptError::kNone) std::abort();
    benchmark::DoNotOptimize(value);
}

// `body` in a loop of so many turns, after `setup`.
void Loop(benchmark::State& state, int turns, const char* setup, const std::string& body) {
    // Runs once, outside the timing, so what the body leaves in the variables is still there in
    // the next iteration.
    Run(Compile(setup, SourceKind::kStatements));
    // A carriage return ends a line of script. For `sum` this gives "repeat with i := 1 to
    // 1000000", "n := n + i" and "end repeat". As i is the loop's own, a body should only read it.
    std::string text = "repeat with i := 1 to " + std::to_string(turns) + "\r" + body + "\rend repeat";
    CompiledCode code = Compile(text.c_str(), SourceKind::kStatements);
    for (auto _ : state) Run(code);
    // Three iterations of a million turns count as 3,000,000 items, which makes loops of different
    // lengths comparable.
    state.SetItemsProcessed(state.iterations() * turns);
}

#define LOOP(name, turns, setup, body) \
    BENCHMARK_CAPTURE(Loop, name, turns, setup, body)->Unit(benchmark::kMillisecond)

LOOP(sum, 1000000, "n := 0", "n := n + i");
LOOP(assign_text, 1000000, "s := \"\"", "s := \"twelve chars\"");
LOOP(append, 30000, "s := \"\"", "s := s ^ \"x\"");
LOOP(text_to_number, 1000000, "s := \"12\"", "n := s + 1");
LOOP(number_to_text, 1000000, "s := \"\"", "s := i ^ \"\"");
LOOP(call, 1000000, "n := 0", "n := ABS(i)");
LOOP(read_own_variable, 1000000, "n := 0", "n := Month");
// The index stays within 1 to 1000: turn 1 sets element 2, turn 999 element 1000, and turn 1000
// element 1.
LOOP(set_elements, 100000, "list := Array(0, 1000)", "list[MOD(i, 1000) + 1] := i");
LOOP(eval_text, 100000, "x := 1", "n := Eval(\"x + 1\")");

void SortReversedTexts(benchmark::State& state) {
    // Runs from "name 99999" down to "name 67233". All the numbers have five digits, so the order
    // as text is the order as numbers, exactly reversed.
    Run(Compile("names := []\rrepeat with i := 1 to 32767\r names[i] := \"name \" ^ (100000 - i)\rend repeat",
                SourceKind::kStatements));
    // Sorts a fresh copy each time, since a second sort of the same list would find it in order.
    // The time includes the copying.
    CompiledCode code = Compile("list := CopyList(names)\rSortByValue(list)", SourceKind::kStatements);
    for (auto _ : state) Run(code);
}
BENCHMARK(SortReversedTexts)->Unit(benchmark::kMillisecond);

// What a trigger does at each step of the engine.
void EvaluateCondition(benchmark::State& state) {
    Run(Compile("x := 5", SourceKind::kStatements));
    // With x at 5 both comparisons hold, so the first does not settle the result by itself.
    CompiledCode code = Compile("x > 1 & < 10", SourceKind::kExpression);
    for (auto _ : state) Run(code);
}
BENCHMARK(EvaluateCondition);

void ManyAsterisks(benchmark::State& state) {
    // The text has no b, so the pattern cannot match, and the search has to rule out every way of
    // sharing 5,000 letters among the asterisks. Naive backtracking would take far too long.
    std::string text(5000, 'a');
    bool longest = state.range(0) != 0;
    for (auto _ : state) benchmark::DoNotOptimize(TextFind(text, "*a*a*a*a*a*b", {.longest = longest}));
}
BENCHMARK(ManyAsterisks)->Arg(0)->Arg(1);

}  // namespace
}  // namespace player
