// Keeping a run's state: saving the learner's records, and looking after expressions whose variables change.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>

#include "platform/desktops/machine.h"
#include "player/engine/engine.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/triggers.h"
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

// A piece with that many variables, every other one a text that needs a record of its own.
class Run {
 public:
    // Leaves the engine running with a record session open and each x variable assigned. Any step
    // that fails aborts, so a benchmark never measures a half-open run.
    explicit Run(int variables) {
        piece::MakeOptions options;
        options.compile = piece::CompileScript;
        std::string text = "piece \"Run\"\nvariable v\n";
        for (int i = 0; i < variables; ++i) text += "variable x" + std::to_string(i) + "\n";
        // Expression 1040 of icon A depends on v alone. The triggers below are attached to it, so
        // assigning v concerns them and the x variables are only ballast.
        auto made = piece::MakePiece(text + "display \"A\"\n    expression 1040 = \"v + 1\"\n", options);
        if (!made) std::abort();
        StartScriptFunctions();
        StartEngine();
        RecordStoreOpenParams params;
        params.slot = kPieceSlot;
        params.bytes = std::make_unique<MemoryFile>(std::move(*made));
        FileSpec records("C:\\RUN.REC");
        // Each step needs the one before it: the store, then the world in its slot, then the
        // session on the records file. The && stops at the first failure.
        bool opened = OpenRecordStore(std::move(params)) == ErrorCode::kOk &&
                      WorldOpen(kPieceSlot) == ErrorCode::kOk && NewRecordSession(&records) == ErrorCode::kOk;
        if (!opened) std::abort();
        for (int i = 0; i < variables; ++i) {
            std::string name = "x" + std::to_string(i);
            // Even numbers hold integers, so x2 is 2, while x3 is "the answer to x3". The session
            // has to be open by now, as this goes through the running engine.
            Assign(name, i % 2 == 0 ? ScriptValue(i) : ScriptValue("the answer to " + name));
        }
    }
    // Undoes the constructor from the last step to the first. The machine is a member and outlives
    // this body, so it still exists while the session closes. The error code keeps a failed
    // removal from throwing out of a destructor.
    ~Run() {
        CloseRecordSession();
        WorldClose(kPieceSlot);
        StopEngine();
        std::error_code ignored;
        std::filesystem::remove_all(folder_, ignored);
    }
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;

    static void Assign(std::string_view name, const ScriptValue& value) {
        SetVariable(kRootIcon, 0, FindVariableOrSysVar(kRootIcon, name), value);
    }

 private:
    // Has to stay above machine_: members are initialized in order of declaration, and the
    // machine's initializer creates this folder and passes it on.
    std::string folder_ = (std::filesystem::temp_directory_path() / "q6_run_state_bench").string();
    platform::Machine machine_{[this] {
        std::filesystem::create_directories(folder_);
        platform::MachineOptions options;
        options.userFolder = folder_;
        return options;
    }()};
};

void SaveFiveThousandVariables(benchmark::State& state) {
    Run run(5000);
    int n = 0;
    for (auto _ : state) {
        // A new value before each save, so that no save finds the state unchanged.
        Run::Assign("v", ++n);
        if (SaveRecordSession(true) != ErrorCode::kOk) state.SkipWithError("not saved");
    }
}
BENCHMARK(SaveFiveThousandVariables)->Unit(benchmark::kMillisecond);

// The argument is the number of other variables.
void FiveHundredTriggersOnOneVariable(benchmark::State& state) {
    Run run(static_cast<int>(state.range(0)));
    // Static because the handler is a lambda without captures and could not reach a local
    // variable.
    static int64_t told = 0;
    SetTriggerHandler(TriggerKind::kMotion, [](NodeId, uint16_t, const ScriptValue&, uint32_t) { ++told; });
    NodeId icon = NodeFindByName(kPieceSlot, "A").icon;
    for (uint32_t i = 1; i <= 500; ++i) {
        if (!AttachIconTrigger(TriggerKind::kMotion, icon, 1040, 0, i)) state.SkipWithError("no room");
    }
    int n = 0;
    for (auto _ : state) {
        Run::Assign("v", ++n);
        if (TriggersArePending()) RunPendingTriggers();
    }
    // A rate is the count divided by the time: 500 triggers in each round of 100 us would show as
    // 5 million a second.
    state.counters["triggers/s"] = benchmark::Counter(static_cast<double>(told), benchmark::Counter::kIsRate);
    // The function may be called several times, for other arguments or to settle the number of
    // iterations, and each call has to count from zero.
    told = 0;
}
BENCHMARK(FiveHundredTriggersOnOneVariable)->Arg(0)->Arg(5000)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace player
