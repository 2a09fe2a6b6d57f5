// The plug-in host: making objects, which every drawn sprite does, and a start with all plug-in files known.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "platform/system/modules.h"
#include "platform/system/paths.h"
#include "player/host/runtime/instance.h"
#include "player/host/services/player_classes.h"
#include "player/host/registry/session.h"
#include "zel/stream.h"

using namespace player;

namespace {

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

void CreateQueryRelease(benchmark::State& state) {
    ZelSession session("");
    Start(session);
    for (auto _ : state) {
        const auto control = ZelCreate<IZelHandleControl>(session, kZelHandleStream);
        benchmark::DoNotOptimize(ZelQuery<IZelStream>(*control));
    }
}
BENCHMARK(CreateQueryRelease);

void WarmStart(benchmark::State& state) {
    const std::string cache = CacheFile();
    {
        ZelSession first(cache);
        Start(first);
    }
    int64_t files = 0, loaded = 0;
    for (auto _ : state) {
        ZelSession session(cache);
        Start(session);
        state.PauseTiming();
        files = loaded = 0;
        for (const auto& library : session.libraries()) {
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
        for (int64_t i = 0; i < state.range(0) * 256; ++i) (void)stream->Write(piece.data(), 4096, nullptr);
        void* block = nullptr;
        int32_t length = 0;
        (void)control->DetachMemory(&block, &length);
        std::free(block);
    }
    state.SetBytesProcessed(state.iterations() * state.range(0) << 20);
}
BENCHMARK(WriteInSmallPieces)->Arg(2)->Arg(20)->Unit(benchmark::kMillisecond);  // megabytes

}  // namespace
