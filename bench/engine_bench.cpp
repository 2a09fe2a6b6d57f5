// The walk along the flowline, beside the same work in one script's loop. The loop's time is measured first; the
// column "loops" says how many times as long the walk takes.
#include <benchmark/benchmark.h>

#include <ctime>

#include "platform/desktops/machine.h"
#include "player/engine/engine.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/kernel.h"
#include "player/script/functions/functions.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/names.h"
#include "player/store/files/byte_file.h"
#include "player/store/records/record_store.h"
#include "tools/piece/piece_maker.h"
#include "tools/piece/piece_scripts.h"

namespace player {
namespace {

// Plays the piece to its end; the processor seconds that it took.
double Play(const std::string& text) {
    piece::MakeOptions options;
    options.compile = piece::CompileScript;
    auto made = piece::MakePiece(text, options);
    // Play has no benchmark state to report an error to, so a piece that cannot be made or opened
    // ends the program.
    if (!made) std::abort();

    platform::Machine machine({});
    StartScriptFunctions();
    StartEngine();
    RecordStoreOpenParams params;
    params.slot = kPieceSlot;
    params.bytes = std::make_unique<MemoryFile>(std::move(*made));
    // The order matters: the store first, then the world in its slot, then the session. The chain
    // stops at the first step that fails.
    bool opened = OpenRecordStore(std::move(params)) == ErrorCode::kOk &&
                  WorldOpen(kPieceSlot) == ErrorCode::kOk && NewRecordSession(nullptr) == ErrorCode::kOk;
    if (!opened) std::abort();

    // The clock starts after compiling and opening and is read before closing, so only the
    // kernel's steps count.
    std::clock_t start = std::clock();
    while (!KernelIsEnded()) ExecKernelStep();
    double seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;

    // Closed from the inside out, since the next call in this process uses the same slot again.
    CloseRecordSession();
    WorldClose(kPieceSlot);
    StopEngine();
    return seconds;
}

// One calculation does all the additions, so next to no walking is in this time.
double PlayLoop(int count) {
    return Play("piece \"Loop\"\nvariable n\ncalculation \"C\"\n    script\n        repeat while n < " +
                std::to_string(count) + "\n            n := n + 1\n        end repeat\n");
}

// With a count of 10000, 0.02 s for a walk and 0.005 s for the loop, the columns show 500000
// icons/s and 4 loops. Only the seconds that Play returns are given to the library, not the set-up
// around them.
void Compare(benchmark::State& state, const std::string& text, int count) {
    double loop = PlayLoop(count);
    double total = 0;
    for (auto _ : state) {
        double seconds = Play(text);
        total += seconds;
        state.SetIterationTime(seconds);
    }
    double each = total / static_cast<double>(state.iterations());
    state.counters["icons/s"] = count / each;
    state.counters["loops"] = each / loop;
}

// Each icon holds a single addition, the same statement that PlayLoop repeats inside one icon.
void TenThousandCalculations(benchmark::State& state) {
    constexpr int kCount = 10000;
    std::string text = "piece \"Walk\"\nvariable n\n";
    for (int i = 0; i < kCount; ++i) text += "calculation \"\"\n    script\n        n := n + 1\n";
    Compare(state, text, kCount);
}
BENCHMARK(TenThousandCalculations)->UseManualTime()->Unit(benchmark::kMillisecond);

// One icon is visited again and again here, instead of many icons once. The number of times is
// written out in the text and must agree with kCount, or both columns come out wrong.
void DecisionRepeatsAMillionTimes(benchmark::State& state) {
    constexpr int kCount = 1000000;
    std::string text =
        "piece \"Decide\"\nvariable n\ndecision \"D\"\n    repeat = fixed\n    times = "
        "\"1000000\"\n"
        "    calculation \"P\"\n        script\n            n := n + 1\n";
    Compare(state, text, kCount);
}
BENCHMARK(DecisionRepeatsAMillionTimes)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
}  // namespace player
