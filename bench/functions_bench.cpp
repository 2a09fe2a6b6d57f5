// What scripts do in loops with texts, lists and properties; one turn of each benchmark is a whole loop.
#include <benchmark/benchmark.h>

#include "player/script/language/property_value.h"
#include "player/script/variables/variables_store.h"
#include "player/store/icons/node_record.h"
#include "player/store/records/record_store.h"
#include "tests/script/script_runner.h"
#include "tools/piece/piece_maker.h"
#include "tools/piece/piece_scripts.h"

using namespace player;

namespace {

// Times what scripts do in loops, and the evaluation of many properties. RunScript takes a row of
// the table by its index, runs the preparation and compiles the loop outside the timing, then
// evaluates the compiled code in each turn. The other benchmark opens a piece of 500 icons from
// memory and makes a local variables store the script host while it runs. Both report failures
// through SkipWithError.
struct Script {
    const char* name;
    const char* prepare;
    const char* loop;
};
// The loop finds the variables that the preparation left and runs many times on them, so it must
// leave them fit for the next turn. That is why the sort works on a copy: b stays in reverse
// order, from "text 99998" down to "text 67232".
constexpr Script kScripts[] = {
    {"Find an asterisk pattern in 5000 characters", "s := RepeatString(\"a\", 5000)",
     "x := Find(\"*a*a*a*a*a*b\", s)"},
    {"Read 2000 lines one by one", "s := RepeatString(\"a line of text\" ^ Return, 2000)",
     "repeat with i := 1 to 2000\rx := GetLine(s, i)\rend repeat"},
    {"Take 30000 characters one by one", "s := RepeatString(\"abc\", 10000)",
     "repeat with i := 1 to 30000\rx := SubStr(s, i, i)\rend repeat"},
    {"Write 100000 elements of a list", "a := Array(0, 1000)",
     "repeat with i := 1 to 100000\ra[MOD(i, 1000) + 1] := i\rend repeat"},
    {"Sort 32767 texts in reverse order",
     "b := []\rrepeat with i := 1 to 32767\rAddLinear(b, \"text \" ^ (99999 - i))\rend repeat",
     "a := CopyList(b)\rSortByValue(a)"},
    {"Eval 100000 times", "x := 1", "repeat with i := 1 to 100000\ry := Eval(\"x + 1\")\rend repeat"},
};

void RunScript(benchmark::State& run) {
    const Script& script = kScripts[run.range(0)];
    ScriptRunner runner;
    runner.Run(script.prepare, "0");
    CompiledCode loop(runner.Compile(script.loop, SourceKind::kStatements));
    for (auto _ : run) {
        ScriptValue value;
        if (EvalCompiled(PlainHost::kIcon, loop, value, true) != ScriptError::kNone)
            run.SkipWithError("script failed");
    }
    run.SetLabel(script.name);
}
// DenseRange includes its upper end, hence the minus one: six rows give the arguments 0 to 5.
BENCHMARK(RunScript)->DenseRange(0, std::size(kScripts) - 1)->Unit(benchmark::kMillisecond);

// As triggers do that all depend on one variable, which changes at each of 1000 steps.
void Evaluate500Properties1000Times(benchmark::State& run) {
    std::string text = "piece \"Many\"\nvariable score = 5\n";
    for (int i = 0; i < 500; ++i)
        text += "wait \"W" + std::to_string(i) + "\"\n    time = \"score > " + std::to_string(i) + "\"\n";
    piece::MakeOptions options;
    options.compile = piece::CompileScript;
    auto made = piece::MakePiece(text, options);
    RecordStoreOpenParams params;
    params.slot = kPieceSlot;
    // A piece that could not be made goes on as empty bytes, which leaves the report to the check
    // on opening below.
    params.bytes = std::make_unique<MemoryFile>(made ? *made : Bytes());
    if (OpenRecordStore(std::move(params)) != ErrorCode::kOk || WorldOpen(kPieceSlot) != ErrorCode::kOk) {
        return run.SkipWithError("the piece does not open");
    }
    VariablesStore variables;
    SetScriptHost(&variables);
    uint16_t score = variables.FindVariable(0, "score");
    for (auto _ : run) {
        for (int step = 0; step < 1000; ++step) {
            // At step 250 the conditions of icons 0 to 249 hold and the other 250 do not; from
            // step 500 on all hold.
            SetVariable(0, 0, score, step);
            benchmark::DoNotOptimize(variables.TakeChangedVariables());
            // Follows the siblings until the id 0. One turn of the benchmark evaluates 500 * 1000
            // = 500,000 properties.
            for (NodeId icon = NodeFirstChild(MakeId(kPieceSlot, 1)); icon != 0;
                 icon = NodeNextSibling(icon)) {
                benchmark::DoNotOptimize(IconPropBool(icon, 1007, false));
            }
        }
    }
    // The host points to the local store, so it is taken back before that store goes out of scope.
    SetScriptHost(nullptr);
    WorldClose(kPieceSlot);
}
BENCHMARK(Evaluate500Properties1000Times)->Unit(benchmark::kMillisecond);

}  // namespace
