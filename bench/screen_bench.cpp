// The screen pass while something moves, and mouse moves, on the objects of a real piece.
#include <benchmark/benchmark.h>

#include <cstring>
#include <ctime>
#include <optional>

#include "bench/scene.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/clicks.h"
#include "player/engine/showing/drawing_functions.h"
#include "player/engine/showing/motion.h"

namespace player {
namespace {

constexpr int kMoverWidth = 100, kMoverHeight = 80;

// A picture over the whole window, so many small ones on it, and one that is to move.
std::string Pictures(int count) {
    std::string text = "piece \"Scene\"\n" + BitmapIcon("Ground", 0, 0, 640, 480);
    for (int i = 0; i < count; ++i) text += BitmapIcon("", i % 10 * 62, i / 10 * 78, 56, 70);
    return text + BitmapIcon("Mover", 0, 200, kMoverWidth, kMoverHeight) + "    layer = \"1\"\n";
}

// Processor seconds for copying the moving object's pixels once.
double MemcpyTime() {
    constexpr int kRounds = 100000;
    std::vector<uint32_t> from(kMoverWidth * kMoverHeight, 1), to(from.size());
    std::clock_t start = std::clock();
    for (int i = 0; i < kRounds; ++i) {
        std::memcpy(to.data(), from.data(), from.size() * sizeof from[0]);
        benchmark::DoNotOptimize(to.data());
        benchmark::ClobberMemory();
    }
    return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / kRounds;
}

// Goals: under 0.2 ms a pass, and to_memcpy under 10.
void MovingAmongSixty(benchmark::State& state) {
    Scene scene(Pictures(58));
    NodeId mover = NodeFindByName(kPieceSlot, "Mover").icon;
    double unit = MemcpyTime();
    int step = 0;
    std::clock_t start = std::clock();
    for (auto _ : state) {
        PlaceIconObjectAt(ObjectKind::kDisplay, mover, {50 + std::abs(++step % 1000 - 500), 240});
        FlushDisplay();
    }
    state.counters["to_memcpy"] = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / step / unit;
}
BENCHMARK(MovingAmongSixty)->Unit(benchmark::kMicrosecond);

// Goal: under 20 ms.
void ThousandMovesOverFifty(benchmark::State& state) {
    Scene scene(Pictures(48));
    for (auto _ : state) {
        for (int i = 0; i < 1000; ++i) MouseDispatch(platform::kWmMouseMove, {i * 37 % 640, i * 53 % 480});
    }
}
BENCHMARK(ThousandMovesOverFifty)->Unit(benchmark::kMillisecond);

// A plotted curve, as a script draws it: each line shows at once. Goal: four times the lines in five times the time.
void Plot(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        std::optional<Scene> scene(Pictures(8));
        NodeId icon = NodeFindByName(kPieceSlot, "Ground").icon;
        state.ResumeTiming();
        for (int i = 0; i < state.range(0); ++i) {
            int x = i % 600, y = i * 7 % 400;
            AddScriptShape(icon, ShapeKind::kLine, {}, {x, y}, {x + 1, y + 7});
        }
        state.PauseTiming();
        scene.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(Plot)->Arg(4000)->Arg(16000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace player
