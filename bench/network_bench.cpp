// Downloads from 127.0.0.1 beside the curl program, what waiting for a silent server costs, and what the bandwidth
// profile adds to each read of a file.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "platform/desktops/machine.h"
#include "player/core/net_profile.h"
#include "player/host/host.h"
#include "player/host/registry/session.h"
#include "player/media/internet/download.h"
#include "tests/platform/test_drives.h"
#include "tests/platform/test_server.h"

using namespace player;

namespace {

constexpr size_t kLarge = 20'000'000;

struct World {
    World() { ZelSessionInit(); }
    ~World() { ZelSessionShutdown(); }
    platform::MachineOptions Options() const {
        platform::MachineOptions options;
        options.userFolder = drives.Host("c");
        return options;
    }
    TestDrives drives;
    platform::Machine machine{Options()};
    TestServer server;
};

// Goal: at most 1.3 times the next.
void DownloadLarge(benchmark::State& state) {
    World world;
    const std::string url = world.server.PutFile("/large", std::string(kLarge, 'x'));
    (void)DownloadUrl(url);  // the first one loads the library
    for (auto _ : state) {
        if (DownloadUrl(url).block.length != kLarge) state.SkipWithError("not whole");
    }
}
BENCHMARK(DownloadLarge)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(20);

// By the program's own timing, so without its start; it keeps the data too, in a file.
void CurlLarge(benchmark::State& state) {
    World world;
    const std::string command = "curl -sf --noproxy '*' -w '%{time_total}' -o '" +
                                world.drives.Host("d/large") + "' " +
                                world.server.PutFile("/large", std::string(kLarge, 'x'));
    for (auto _ : state) {
        (void)platform::DeleteFile("D:\\large");
        FILE* const curl = popen(command.c_str(), "r");
        double seconds = 0;
        const bool isTimed = std::fscanf(curl, "%lf", &seconds) == 1;
        if (pclose(curl) != 0 || !isTimed) state.SkipWithError("curl failed");
        state.SetIterationTime(seconds);
    }
}
BENCHMARK(CurlLarge)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(20);

// Goal: the processor time is under 2 % of the real time.
void StalledDownload(benchmark::State& state) {
    World world;
    const std::string url = world.server.PutSilence("/silent");
    (void)DownloadUrl(world.server.PutFile("/small", "x"));  // the first one loads the library
    for (auto _ : state) {
        if (!DownloadUrl(url, {.timeout = 5000}).isCancelled) state.SkipWithError("not stalled");
    }
}
BENCHMARK(StalledDownload)->Unit(benchmark::kMillisecond)->Iterations(1);

void Read512Bytes(benchmark::State& state, bool isProfiled) {
    TestDrives drives;
    WriteText("D:\\DATA", std::string(512, 'x'));
    const auto file = platform::File::Open("D:\\DATA", platform::Access::kRead);
    uint8_t bytes[512];
    for (auto _ : state) {
        std::optional<NetProfTimer> timer;
        if (isProfiled) timer.emplace(NetProfKind::kFileRead);
        benchmark::DoNotOptimize(file->ReadAt(0, bytes));
        if (timer) timer->Update(sizeof bytes);
    }
}
BENCHMARK_CAPTURE(Read512Bytes, plain, false);
BENCHMARK_CAPTURE(Read512Bytes, profiled, true);

}  // namespace
