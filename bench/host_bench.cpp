// The plug-in host: making objects, which every drawn sprite does, and a start with all plug-in files known.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "platform/system/files.h"
#include "platform/system/modules.h"
#include "platform/system/paths.h"
#include "player/host/registry/instance.h"
#include "player/host/registry/player_classes.h"
#include "player/host/registry/session.h"
#include "player/host/scripting/script_modlets.h"
#include "player/script/language/function_table.h"
#include "zel/stream.h"

using namespace player;

namespace {

// Times the plug-in host, from the start of a session to calls on its objects. Start adds the
// built-in classes and the plug-in folder before it starts the session. CacheFile also sets up the
// drives, so it has to run before anything uses a path on C:. OpenTextFile keeps a session, the
// script host and one plug-in object together for the two benchmarks that call methods by name.
std::string CacheFile() {
    static const bool isReady = [] {
        platform::StartDrives((std::filesystem::temp_directory_path() / "q6bench").string());
        return true;
    }();
    benchmark::DoNotOptimize(isReady);
    return "C:\\Bench.mch";
}

void Start(ZelSession& session) {
    (void)session.AddBuiltIn(PlayerEntryPoints());
    (void)session.AddFolder(platform::ProgramFolder() + "MODLETS\\", 5);
    (void)session.Start();
}

// The object leaves scope at the end of each turn, so its release is timed along with its
// creation.
void CreateQueryRelease(benchmark::State& state) {
    ZelSession session("");
    Start(session);
    for (auto _ : state) {
        const auto control = ZelCreate<IZelHandleControl>(session, kZelHandleStream);
        benchmark::DoNotOptimize(ZelQuery<IZelStream>(*control));
    }
}
BENCHMARK(CreateQueryRelease);

// The file plug-in with a text of 1 MB open, in lines of 50 bytes.
struct OpenTextFile {
    // CacheFile runs before the body, which needs the drive in order to write its text file.
    OpenTextFile() : session(CacheFile()) {
        Start(session);
        ScriptModletHostInit(session);
        Bytes text(1'000'000, 'x');
        // Returns at 49, 99 and so on up to 999,999 make 20,000 lines of 49 letters each.
        for (size_t at = 49; at < text.size(); at += 50) text[at] = '\r';
        (void)platform::ReplaceFile("C:\\Lines.txt", text);
        key = ScriptModletNewObject("kemtrix", {});
        Call("openFile", "C:\\Lines.txt", 1);
    }
    // Runs before the members are destroyed, so the script host shuts down while its session still
    // exists.
    ~OpenTextFile() { ScriptModletHostShutdown(); }
    // Puts the key and the method before the values: Call("setPosition", 0) passes key,
    // "setPosition", 0. The key must therefore be set before the first call.
    template <typename... Values>
    ScriptValue Call(const char* method, Values... values) {
        ScriptValue arguments[] = {key, method, values...};
        return CallSysFunc(0, FunctionId("CallObject"), arguments);
    }
    ZelSession session;
    int32_t key = 0;
};

void CallObject(benchmark::State& state) {
    OpenTextFile file;
    for (auto _ : state) benchmark::DoNotOptimize(file.Call("getPosition"));
}
BENCHMARK(CallObject);

void ReadLinesOfOneMegabyte(benchmark::State& state) {
    OpenTextFile file;
    int lines = 0;
    for (auto _ : state) {
        // The turn before left the position at the end, where no line would be found.
        file.Call("setPosition", 0);
        // An empty answer ends the loop. An empty line would do so too, but this text has none.
        for (lines = 0; !file.Call("readLine").IsEmpty();) ++lines;
    }
    state.counters["lines"] = lines;
}
BENCHMARK(ReadLinesOfOneMegabyte)->Unit(benchmark::kMillisecond);

void WarmStart(benchmark::State& state) {
    const std::string cache = CacheFile();
    {
        // This session is gone before the timing begins, so the timed ones start from the cache it
        // leaves.
        ZelSession first(cache);
        Start(first);
    }
    int64_t files = 0, loaded = 0;
    for (auto _ : state) {
        ZelSession session(cache);
        Start(session);
        // The counting is left out of the time; the end of the session, after the timing resumes,
        // is in it.
        state.PauseTiming();
        files = loaded = 0;
        for (const auto& library : session.libraries()) {
            // Libraries without a path have no file and are not counted.
            files += library->path().empty() ? 0 : 1;
            loaded += library->isLoaded() && !library->path().empty() ? 1 : 0;
        }
        state.ResumeTiming();
    }
    state.counters["files"] = static_cast<double>(files);
    state.counters["loaded"] = static_cast<double>(loaded);
}
BENCHMARK(WarmStart)->Unit(benchmark::kMicrosecond);

void WriteInSmallPieces(benchmark::State& state) {
    ZelSession session("");
    Start(session);
    const std::string piece(4096, 'x');
    for (auto _ : state) {
        const auto control = ZelCreate<IZelHandleControl>(session, kZelHandleStream);
        (void)control->AttachMemory(0, ZelStreamMode::kReadWrite, nullptr, 0, 1024);
        const auto stream = ZelQuery<IZelStream>(*control);
        (void)stream->Open(ZelStreamMode::kWrite, ZelStreamAccess::kSeekable);
        // An argument of 2 gives 512 writes of 4096 bytes, which is 2 MB.
        for (int64_t i = 0; i < state.range(0) * 256; ++i) (void)stream->Write(piece.data(), 4096, nullptr);
        void* block = nullptr;
        int32_t length = 0;
        (void)control->DetachMemory(&block, &length);
        // The detached block belongs to the caller and is freed in each turn, or memory would grow
        // by up to 20 MB a turn.
        std::free(block);
    }
    // The shift comes after the products: 3 iterations of 2 MB give 6 << 20 bytes.
    state.SetBytesProcessed(state.iterations() * state.range(0) << 20);
}
BENCHMARK(WriteInSmallPieces)->Arg(2)->Arg(20)->Unit(benchmark::kMillisecond);  // megabytes

}  // namespace
